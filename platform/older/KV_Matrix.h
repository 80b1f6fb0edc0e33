#pragma once

#include "older/KV_Handle.h"
#include "older/KV_Values.h"

class KV_Matrix;

/// Elements of a 4 x 4 matrix for row vectors: the translation stands in the last row, and A x B applies A first. The
/// class tells the precision.
class KV_Matrix_Data : public KV_Shared_Data {
public:
    KV_Matrix_Data() = default;
    KV_Matrix_Data(const KV_Matrix_Data& other) : KV_Shared_Data(other), m_flags(other.m_flags) {}
    ~KV_Matrix_Data() override;
    /// 0 single, 1 double.
    virtual int precision() const = 0;
    /// 0 exactly for the identity.
    uint32_t flags() const { return m_flags; }
    virtual double element(int row, int column) const = 0;
    virtual void set_identity() = 0;
    /// target[i] = source[i] x matrix, without division by the weight; both may be the same array.
    virtual void transform(int count, const KV_Point_D* source, KV_Point_D* target, void* unused = nullptr,
                           double unusedValue = 0.0) const = 0;
    virtual void transform(int count, const KV_Point* source, KV_Point* target, void* unused = nullptr,
                           double unusedValue = 0.0) const = 0;
    /// The exact inverse, kept after the first use; the adjugate of a singular matrix. Any thread.
    KV_Matrix validate_adjoint() const;
    /// Turns a direction forwards (through the adjoint); not normalised.
    KV_Vector_D transform_normal(const KV_Vector_D& vector) const;

protected:
    /// Whoever changes elements calls it.
    void changed();

private:
    void dropAdjoint();

    uint32_t m_flags = 0;
    mutable std::atomic<KV_Matrix_Data*> m_adjoint{nullptr};
};

/// Double precision. Operations act after what the matrix already does.
class KV_Matrix_Double_Data : public KV_Matrix_Data {
public:
    KV_Shared_Data* copy() const override { return new KV_Matrix_Double_Data(*this); }
    int precision() const override { return 1; }
    double element(int row, int column) const override { return m_elements[row][column]; }
    void set_identity() override;
    void transform(int count, const KV_Point_D* source, KV_Point_D* target, void* unused = nullptr,
                   double unusedValue = 0.0) const override;
    void transform(int count, const KV_Point* source, KV_Point* target, void* unused = nullptr,
                   double unusedValue = 0.0) const override;

    /// Takes a new stamp.
    void set(const double elements[4][4]);
    void translate(double x, double y, double z);
    void scale(double x, double y, double z);
    /// Radians, right-handed.
    void rotate(double angle, const KV_Vector_D& axis);
    /// About x, then y, then z.
    void rotate(double aboutX, double aboutY, double aboutZ);
    /// A point p becomes (p x, p y, p z).
    void change_basis(const KV_Vector_D& x, const KV_Vector_D& y, const KV_Vector_D& z);
    /// Puts x and y into -1 to 1 across the field at the target, which gets depth 0.
    void project(double fieldWidth, double fieldHeight, double distance, bool perspective);

private:
    void apply(const double (&operation)[4][4]);

    double m_elements[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

/// Single precision.
class KV_Matrix_Single_Data : public KV_Matrix_Data {
public:
    KV_Shared_Data* copy() const override { return new KV_Matrix_Single_Data(*this); }
    int precision() const override { return 0; }
    double element(int row, int column) const override { return m_elements[row][column]; }
    void set_identity() override;
    void transform(int count, const KV_Point_D* source, KV_Point_D* target, void* unused = nullptr,
                   double unusedValue = 0.0) const override;
    void transform(int count, const KV_Point* source, KV_Point* target, void* unused = nullptr,
                   double unusedValue = 0.0) const override;
    void set(const float elements[4][4]);

private:
    float m_elements[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

/// A matrix by value. An empty one counts as the identity.
class KV_Matrix : public KV_Handle<KV_Matrix_Data> {
public:
    KV_Matrix() = default;
    explicit KV_Matrix(KV_Matrix_Data* data) : KV_Handle(data) {}
    /// 0 single, 1 double; all zero without the flag.
    static KV_Matrix allocate(int precision = 0, bool identity = true);
    /// result = this x second; double precision when either operand is. `result` may be an operand. Where the other one
    /// is the identity, an operand's record is the result's, too.
    void multiply(const KV_Matrix& second, KV_Matrix& result) const;
    /// The same matrix in that precision: the same record when it has it already.
    KV_Matrix single() const;
    KV_Matrix to_double() const;
    /// Makes this an unshared matrix of double precision: the first step of every operation in place.
    KV_Matrix_Double_Data& writable_double();
    /// False for a singular matrix.
    bool inverse(KV_Matrix& result) const;
};
