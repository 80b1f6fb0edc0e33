// Places coordinates relative to the cells of a grid. Here there is one cell at the origin, so every conversion is the
// identity; precision comes from matrices that stay double until they are multiplied with the view.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Objects {

class ALocale : public ARefCounted {
public:
    explicit ALocale(ALocaleStrategy* strategy) : mStrategy(strategy) {}

    ALocaleStrategy* Strategy() const { return mStrategy; }
    SBox3 TransformBox(const SBox3& box) const { return box; }
    double3 TransformPoint(const double3& point) const { return point; }
    ADevMatrix ViewMatrix(const Matrix4<double>& view) const { return ADevMatrix(view); }

private:
    ALocaleStrategy* mStrategy; // owns this object
};

class ALocaleStrategy : public ARefCounted {
public:
    ALocaleStrategy() : mLocale(new ALocale(this)) {}
    ALocaleStrategy(const ALocaleStrategy&) = delete;
    ALocaleStrategy& operator=(const ALocaleStrategy&) = delete;

    virtual SBox3 TransformBox(const SBox3& box, const ALocale* from, const ALocale* to) const { return box; }
    virtual int LocaleValue(const double3& point) const { return 0; }
    ALocale* Locale() { return mLocale; }

private:
    AutoPtr<ALocale> mLocale;
};

class GridLocaleStrategy : public ALocaleStrategy {
public:
    static AutoPtr<GridLocaleStrategy> MakeStrategy(double cellSize, const double3& centre = {}, int option = 0) {
        return new GridLocaleStrategy(cellSize);
    }
    double CellSize() const { return mCellSize; }

private:
    explicit GridLocaleStrategy(double cellSize) : mCellSize(cellSize) {}

    double mCellSize;
};

} // namespace VYR::Objects
