/*
 * Builds, multiplies, inverts and applies 4 x 4 matrices, doing the matrix arithmetic in double
 * whatever precision is stored. KV_Matrix methods read their operands into plain arrays, compute,
 * and let make() wrap the answer in a new record. Operations such as translate() and rotate() go
 * through apply(), which puts them behind the present elements. A write of elements must be
 * followed by changed(): it renews the flags that multiply() needs for its shortcut and drops the
 * cached inverse that transform_normal() reads.
 */
#include "older/KV_Matrix.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {
using Elements = double[4][4];

void setIdentity(Elements& elements) {
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            elements[i][j] = i == j;
}

/// Matrices are multiplied for every place of a scene: the class is asked for once, not for each element.
template <class Data>
void readAs(const KV_Matrix_Data& matrix, Elements& elements) {
    // The qualified call to element() isn't dispatched virtually, so Data must be the object's
    // real class; read() picks it by precision().
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            elements[i][j] = static_cast<const Data&>(matrix).Data::element(i, j);
}
void read(const KV_Matrix_Data* matrix, Elements& elements) {
    // A null matrix reads as the identity, so callers pass an empty handle's pointer without a
    // check.
    if (!matrix)
        setIdentity(elements);
    else if (matrix->precision())
        readAs<KV_Matrix_Double_Data>(*matrix, elements);
    else
        readAs<KV_Matrix_Single_Data>(*matrix, elements);
}

void product(const Elements& a, const Elements& b, Elements& result) {
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            result[i][j] = a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j] + a[i][3] * b[3][j];
}

double minor(const Elements& m, int row, int column) {
    int r[3], c[3];
    for (int i = 0, k = 0; i < 4; ++i)
        if (i != row)
            r[k++] = i;
    for (int j = 0, k = 0; j < 4; ++j)
        if (j != column)
            c[k++] = j;
    return m[r[0]][c[0]] * (m[r[1]][c[1]] * m[r[2]][c[2]] - m[r[1]][c[2]] * m[r[2]][c[1]]) -
           m[r[0]][c[1]] * (m[r[1]][c[0]] * m[r[2]][c[2]] - m[r[1]][c[2]] * m[r[2]][c[0]]) +
           m[r[0]][c[2]] * (m[r[1]][c[0]] * m[r[2]][c[1]] - m[r[1]][c[1]] * m[r[2]][c[0]]);
}

// Signed minors go to the transposed place, which gives the inverse times the determinant without
// a division, so it exists for singular matrices too. For diag(2, 3, 0, 1) only element [2][2] is
// left: 2 * 3 * 1 = 6.
void adjugate(const Elements& m, Elements& result) {
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            result[j][i] = (i + j) % 2 ? -minor(m, i, j) : minor(m, i, j);
}

// Gauss-Jordan with pivoting; false for a singular matrix. Small scales are no reason to refuse.
bool invert(const Elements& matrix, Elements& result) {
    Elements left;
    std::copy_n(&matrix[0][0], 16, &left[0][0]);
    setIdentity(result);
    for (int column = 0; column < 4; ++column) {
        // The largest remaining element of the column becomes the pivot, which limits rounding
        // errors and finds a usable row when the diagonal holds 0.
        int pivot = column;
        for (int row = column + 1; row < 4; ++row)
            if (std::abs(left[row][column]) > std::abs(left[pivot][column]))
                pivot = row;
        const double value = left[pivot][column];
        // On this exit result holds a half-finished elimination: validate_adjoint() overwrites it,
        // and inverse() returns without using it.
        if (value == 0 || !std::isfinite(value))
            return false;
        std::swap(left[pivot], left[column]);
        std::swap(result[pivot], result[column]);
        for (int j = 0; j < 4; ++j) {
            left[column][j] /= value;
            result[column][j] /= value;
        }
        for (int row = 0; row < 4; ++row) {
            // Kept in a constant because the inner loop changes left[row][column] itself midway.
            const double factor = left[row][column];
            if (row == column || factor == 0)
                continue;
            for (int j = 0; j < 4; ++j) {
                left[row][j] -= factor * left[column][j];
                result[row][j] -= factor * result[column][j];
            }
        }
    }
    // Dividing by a tiny pivot can overflow to infinity, which counts as failure as well.
    return std::all_of(&result[0][0], &result[0][0] + 16, [](double value) { return std::isfinite(value); });
}

template <class Number, class Point>
void transformPoints(const Number (&m)[4][4], int count, const Point* source, Point* target) {
    for (int i = 0; i < count; ++i) {
        const double x = source[i].x, y = source[i].y, z = source[i].z;
        const auto column = [&](int j) { return x * m[0][j] + y * m[1][j] + z * m[2][j] + m[3][j]; };
        using Coordinate = decltype(Point::x);
        target[i] = {Coordinate(column(0)), Coordinate(column(1)), Coordinate(column(2))};
    }
}

KV_Matrix make(const Elements& elements, int precision) {
    if (precision) {
        auto* data = new KV_Matrix_Double_Data;
        data->set(elements);
        return KV_Matrix(data);
    }
    float single[4][4];
    std::transform(&elements[0][0], &elements[0][0] + 16, &single[0][0], [](double value) { return float(value); });
    auto* data = new KV_Matrix_Single_Data;
    data->set(single);
    return KV_Matrix(data);
}
} // namespace

KV_Matrix_Data::~KV_Matrix_Data() { dropAdjoint(); }

void KV_Matrix_Data::dropAdjoint() {
    KV_Matrix_Data* kept = m_adjoint.exchange(nullptr);
    if (kept && kept->refCount.fetch_sub(1) == 1)
        delete kept;
}

void KV_Matrix_Data::changed() {
    dropAdjoint();
    m_flags = 0;
    Elements elements;
    read(this, elements);
    // Row i sets bit i if it differs from the identity: a pure translation gives 8, an all-zero
    // matrix 15.
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            if (elements[i][j] != (i == j))
                m_flags |= 1u << i;
}

KV_Matrix KV_Matrix_Data::validate_adjoint() const {
    KV_Matrix_Data* kept = m_adjoint.load();
    if (!kept) {
        Elements elements, result;
        read(this, elements);
        if (!invert(elements, result))
            adjugate(elements, result);
        const KV_Matrix made = make(result, precision());
        // The reference that the record keeps; another thread may have been faster.
        if (m_adjoint.compare_exchange_strong(kept, made.object())) {
            // The handle `made` gives up its own reference at the end of the block, so one is
            // added for m_adjoint. When the exchange fails, kept has become the other thread's
            // record and `made` is released.
            kept = made.object();
            kept->refCount.fetch_add(1);
        }
    }
    return KV_Matrix(kept);
}

KV_Vector_D KV_Matrix_Data::transform_normal(const KV_Vector_D& v) const {
    const KV_Matrix adjoint = validate_adjoint();
    // Each row of the inverse is multiplied by v as a column, which keeps normals perpendicular to
    // their surfaces under uneven scaling. After scale(2, 1, 1), (1, 1, 0) becomes (0.5, 1, 0).
    const auto row = [&](int i) {
        return adjoint->element(i, 0) * v.x + adjoint->element(i, 1) * v.y + adjoint->element(i, 2) * v.z;
    };
    return {row(0), row(1), row(2)};
}

void KV_Matrix_Double_Data::set_identity() {
    setIdentity(m_elements);
    changed();
}
void KV_Matrix_Double_Data::transform(int count, const KV_Point_D* source, KV_Point_D* target, void*, double) const {
    transformPoints(m_elements, count, source, target);
}
void KV_Matrix_Double_Data::transform(int count, const KV_Point* source, KV_Point* target, void*, double) const {
    transformPoints(m_elements, count, source, target);
}

void KV_Matrix_Double_Data::set(const double elements[4][4]) {
    std::copy_n(&elements[0][0], 16, &m_elements[0][0]);
    changed();
    changeStamp = ++PAVON;
}

void KV_Matrix_Double_Data::apply(const double (&operation)[4][4]) {
    // A separate array is needed because product() still reads elements of a row after writing its
    // first ones. The operation stands on the right, so it acts last.
    Elements result;
    product(m_elements, operation, result);
    set(result);
}

void KV_Matrix_Double_Data::translate(double x, double y, double z) {
    apply({{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}});
}
void KV_Matrix_Double_Data::scale(double x, double y, double z) {
    apply({{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}});
}
void KV_Matrix_Double_Data::rotate(double angle, const KV_Vector_D& axis) {
    KV_Vector_D a = axis;
    a.normalize();
    const double c = std::cos(angle), s = std::sin(angle), d = 1 - c;
    // Rodrigues' formula laid out for row vectors: a quarter turn about z takes (1, 0, 0) to (0,
    // 1, 0).
    apply({{c + a.x * a.x * d, a.x * a.y * d + a.z * s, a.x * a.z * d - a.y * s, 0},
           {a.x * a.y * d - a.z * s, c + a.y * a.y * d, a.y * a.z * d + a.x * s, 0},
           {a.x * a.z * d + a.y * s, a.y * a.z * d - a.x * s, c + a.z * a.z * d, 0},
           {0, 0, 0, 1}});
}
void KV_Matrix_Double_Data::rotate(double aboutX, double aboutY, double aboutZ) {
    rotate(aboutX, {1, 0, 0});
    rotate(aboutY, {0, 1, 0});
    rotate(aboutZ, {0, 0, 1});
}
void KV_Matrix_Double_Data::change_basis(const KV_Vector_D& x, const KV_Vector_D& y, const KV_Vector_D& z) {
    apply({{x.x, y.x, z.x, 0}, {x.y, y.y, z.y, 0}, {x.z, y.z, z.z, 0}, {0, 0, 0, 1}});
}
void KV_Matrix_Double_Data::project(double fieldWidth, double fieldHeight, double distance, bool perspective) {
    // With perspective this matrix makes the weight 1 + z / distance: 1 at the target, 0 at z =
    // -distance. For distance 10, a point at z = 10 has weight 2 and shrinks to half once divided
    // by it, which transform() leaves to its caller.
    apply({{2 / fieldWidth, 0, 0, 0},
           {0, 2 / fieldHeight, 0, 0},
           {0, 0, 1 / distance, perspective ? 1 / distance : 0},
           {0, 0, 0, 1}});
}

void KV_Matrix_Single_Data::set_identity() {
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            m_elements[i][j] = i == j;
    changed();
}
void KV_Matrix_Single_Data::transform(int count, const KV_Point_D* source, KV_Point_D* target, void*, double) const {
    transformPoints(m_elements, count, source, target);
}
void KV_Matrix_Single_Data::transform(int count, const KV_Point* source, KV_Point* target, void*, double) const {
    transformPoints(m_elements, count, source, target);
}
void KV_Matrix_Single_Data::set(const float elements[4][4]) {
    std::copy_n(&elements[0][0], 16, &m_elements[0][0]);
    changed();
    changeStamp = ++PAVON;
}

KV_Matrix KV_Matrix::allocate(int precision, bool identity) {
    Elements elements = {};
    if (identity)
        setIdentity(elements);
    return make(elements, precision);
}

void KV_Matrix::multiply(const KV_Matrix& second, KV_Matrix& result) const {
    // Most places of a scene aren't moved within the one around them: no new record for what is there already.
    const auto isWhole = [](const KV_Matrix& product, const KV_Matrix& other) {
        // An identity may be skipped only if it isn't the more precise operand: a single matrix
        // times a double identity must still give a double result.
        return product && (!other || (other->flags() == 0 && other->precision() <= product->precision()));
    };
    if (isWhole(*this, second) || isWhole(second, *this)) {
        // The operand is copied into a temporary handle before result changes, so result may be
        // either operand.
        result = isWhole(*this, second) ? KV_Matrix(*this) : KV_Matrix(second);
        return;
    }
    Elements a, b, c;
    read(get(), a);
    read(second.get(), b);
    product(a, b, c);
    const bool precise = (get() && get()->precision()) || (second.get() && second->precision());
    result = make(c, precise);
}

KV_Matrix KV_Matrix::single() const {
    // An empty handle doesn't return here; it comes back as a new identity record.
    if (get() && get()->precision() == 0)
        return *this;
    Elements elements;
    read(get(), elements);
    return make(elements, 0);
}
KV_Matrix KV_Matrix::to_double() const {
    if (get() && get()->precision() == 1)
        return *this;
    Elements elements;
    read(get(), elements);
    return make(elements, 1);
}

KV_Matrix_Double_Data& KV_Matrix::writable_double() {
    *this = to_double();
    // The conversion has to come first: it makes the cast valid, and writable() then copies the
    // record if another handle shares it.
    return static_cast<KV_Matrix_Double_Data&>(writable());
}

bool KV_Matrix::inverse(KV_Matrix& result) const {
    Elements elements, inverted;
    read(get(), elements);
    if (!invert(elements, inverted))
        return false;
    // Written only on success; result may be this very matrix, as its elements were read before.
    // An empty handle gives a single-precision identity.
    result = make(inverted, get() ? get()->precision() : 0);
    return true;
}
