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
    /// A shape or text. It keeps its form where the line bends, and turns with the place where it begins.
    struct Symbol {
        std::vector<Mark> Strokes;
        double From, To;   ///< along the line
        double DashBefore; ///< where that ends: it goes on to the line's end when the symbol has no room there
        bool operator==(const Symbol&) const = default;
    };
    /// What repeats along a line. Nothing: the line has no gaps.
    struct Pattern {
        std::vector<Mark> Marks;
        std::vector<Symbol> Symbols; ///< ascending
        /// Points of all of it.
        std::size_t PointCount() const;
        bool IsEmpty() const { return Marks.empty() && Symbols.empty(); }
        bool operator==(const Pattern&) const = default;
    };

    LineStyle(Pattern, double period, ESymbolWrapMode mode, bool screen);
    ~LineStyle() override;
    const Pattern& Whole() const { return mSeen.front(); }
    /// Length after which the pattern repeats.
    double Period() const { return mPeriod; }
    ESymbolWrapMode WrapMode() const { return mMode; }
    /// Marks and period are in pixels.
    bool IsScreen() const { return mScreen; }
    /// How far symbols show beside the line.
    double Reach() const { return mReach; }

    /// As it looks where nobody sees anything smaller than a grain. Grains are powers of two of the pattern's unit.
    const Pattern& Seen(int grain) const;
    /// The patterns differ between these grains. Equal: it always looks the same.
    int FinestGrain() const { return mFinest; }
    int CoarsestGrain() const { return mFinest + static_cast<int>(mSeen.size()) - 1; }

private:
    std::vector<Pattern> mSeen; ///< from the finest grain on, where it is whole
    int mFinest = 0;
    double mPeriod, mReach = 0;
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
