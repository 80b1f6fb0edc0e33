// Dash patterns, made from symbol definitions or files, and their cache. The cache locks itself.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"
#include "render/objects/SceneFlags.h"

namespace QsdModel {
class SymbolDefinition;
}

namespace VYR::Graphics {

class LineStyle : public ARefCounted {
    VYR_INTERFACE(LineStyle, ARefCounted, L"LineStyle")
    /// A dash, a dot (one point) or a stroke of a glyph; x along the line, y across.
    struct Mark {
        std::vector<double2> Points;
        bool operator==(const Mark&) const = default;
    };
    LineStyle(std::vector<Mark> marks, double period, ESymbolWrapMode mode, bool screen);
    ~LineStyle() override;
    const std::vector<Mark>& Marks() const { return mMarks; }
    /// Points of all marks.
    std::size_t PointCount() const { return mPointCount; }
    /// Length after which the pattern repeats.
    double Period() const { return mPeriod; }
    ESymbolWrapMode WrapMode() const { return mMode; }
    /// Marks and period are in pixels.
    bool IsScreen() const { return mScreen; }

private:
    std::vector<Mark> mMarks;
    std::size_t mPointCount = 0;
    double mPeriod;
    ESymbolWrapMode mMode;
    bool mScreen;
};

/// Those of lines with pens of their own, by the numbers of these. Null: lines without gaps.
class LineStyles : public ARefCounted {
    VYR_INTERFACE(LineStyles, ARefCounted, L"LineStyles")
    explicit LineStyles(std::vector<AutoPtr<LineStyle>> all) : All(std::move(all)) {}
    const std::vector<AutoPtr<LineStyle>> All;
};

class LineStyleCache {
public:
    LineStyleCache();
    ~LineStyleCache();
    LineStyle* Acquire(const QsdModel::SymbolDefinition*, double scaleX, double scaleY, ESymbolWrapMode, bool screen);
    /// Null when the file is absent or unreadable.
    LineStyle* Acquire(const std::wstring& path, double scaleX, double scaleY, ESymbolWrapMode, bool, bool screen);
    /// The key is the address of the definition's interned name.
    LineStyle* Find(std::uint64_t key);
    /// Drops all scales and modes of the key.
    void Remove(std::uint64_t key);

private:
    struct Data;
    std::unique_ptr<Data> mData;
};

} // namespace VYR::Graphics
