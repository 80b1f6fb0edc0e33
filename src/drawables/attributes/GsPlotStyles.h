#pragma once

#include "host/ZxCmEntityColor.h"
#include "host/ZxGiStyleAttributes.h"

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class GsViewState;
struct GsPlotStyleSource;
struct KV_Plot_Style_Record;

/// Line settings of a plot style, packed into one word. A plain value behind the host's interface.
class GsLineAttributes final : public ZxGiLineAttributes {
public:
    explicit GsLineAttributes(uint32_t word = 0) : m_word(word) {}
    explicit GsLineAttributes(const ZxGiLineAttributes& other);

    int lineWeight() const override;
    void setLineWeight(int weight) override;
    uint32_t style1() const override { return get(8, 2); }
    void setStyle1(uint32_t style) override { put(8, 2, style); }
    uint32_t style2() const override { return get(16, 2); }
    void setStyle2(uint32_t style) override { put(16, 2, style); }
    uint32_t linetype() const override { return get(10, 6); }
    void setLinetype(uint32_t code) override { put(10, 6, code); }
    uint32_t fillCode() const override { return get(18, 6); }
    void setFillCode(uint32_t code) override { put(18, 6, code); }
    bool switch24() const override { return get(24, 1); }
    void setSwitch24(bool on) override { put(24, 1, on); }
    bool switch5() const override { return get(5, 1); }
    void setSwitch5(bool on) override { put(5, 1, on); }
    bool switch26() const override { return get(26, 1); }
    void setSwitch26(bool on) override { put(26, 1, on); }
    bool isDefault() const override { return get(0, 8) == 0; }
    void reset() override { put(0, 8, 0); }
    std::unique_ptr<ZxGiLineAttributes> clone() const override { return std::make_unique<GsLineAttributes>(m_word); }

private:
    uint32_t get(int bit, int width) const { return m_word >> bit & ((1u << width) - 1); }
    void put(int bit, int width, uint32_t value) {
        const uint32_t mask = ((1u << width) - 1) << bit;
        m_word = (m_word & ~mask) | (value << bit & mask);
    }

    uint32_t m_word;
};

/// What one plot style comes to in one view: colour and line settings, and whether the entity's own ones stay in force.
/// Owned by the view's plot-style table. Main thread.
class GsPlotStyleAttributes final : public ZxGiStyleAttributes {
public:
    static constexpr uint32_t kObjectLinetype = 31;

    GsPlotStyleAttributes();
    GsPlotStyleAttributes(const GsPlotStyleAttributes& other);

    const ZxGiLineAttributes* lineAttributes() const override { return m_lineAttributes.get(); }
    /// Made on first use.
    ZxGiLineAttributes* lineAttributes() override;
    void setLineAttributes(const ZxGiLineAttributes* attributes) override;
    void slot4() override {}

    ZxCmEntityColor color;
    uint64_t styleKey = 0;
    uint32_t kind = 2;
    bool useObjectColor = true;
    bool useObjectLineWeight = true;

private:
    std::unique_ptr<GsLineAttributes> m_lineAttributes;
};

/// The plot styles of a view. Either named ones, whose keys are object ids, or one for each colour index. Owned by the
/// view, main thread.
struct GsPlotStyleTable {
    GsPlotStyleTable();
    ~GsPlotStyleTable();

    bool namedStyles = false;
    std::wstring name;
    std::vector<std::shared_ptr<const KV_Plot_Style_Record>> records;
    /// What the styles come to, by key.
    std::unordered_map<uint64_t, std::unique_ptr<GsPlotStyleAttributes>> resolved;
};

std::shared_ptr<const KV_Plot_Style_Record> findPlotStyleRecord(const GsPlotStyleTable& table, uint64_t key);
std::shared_ptr<const KV_Plot_Style_Record> findPlotStyleByName(const GsPlotStyleTable& table, const wchar_t* name);
/// The plot style for the walk's present state, or null. A source by layer learns the layer's key.
const GsPlotStyleAttributes* resolvePlotStyle(GsViewState& view, GsPlotStyleSource& source);
