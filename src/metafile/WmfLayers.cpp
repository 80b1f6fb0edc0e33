#include "metafile/WmfLayers.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

using VYR::Objects::double3;
using VYR::Objects::double4;
using windows::Point;

WmfHeights::WmfHeights(const double3& normal, const VYR::Objects::Matrix4<double>& worldToPage) {
    const VYR::Objects::Matrix4<double> back = worldToPage.Inverse();
    for (int row = 0; row < 4; ++row) {
        m_above[row] = back.m[row][0] * normal.x + back.m[row][1] * normal.y + back.m[row][2] * normal.z;
        m_weight[row] = back.m[row][3];
    }
    m_isPerspective = std::abs(m_weight.z) > 1e-12 * std::abs(m_weight.w);
    if (m_isPerspective)
        m_eye = m_above.z / m_weight.z;
    else if (m_above.z * m_weight.w > 0)
        m_above = m_above * -1.0;
    if (!m_isPerspective)
        m_same *= std::abs(m_above.z / m_weight.w);
}

double WmfHeights::operator()(const double3& place) const {
    const double4 p(place, 1);
    const double height = Dot(m_above, p) / Dot(m_weight, p);
    return m_isPerspective ? -std::abs(height - m_eye) : height;
}

double3 WmfHeights::levelWith(const double3& other, double x, double y) const {
    const double4 p(other, 1);
    const double4 plane = m_above - m_weight * (Dot(m_above, p) / Dot(m_weight, p));
    return {x, y, plane.z == 0 ? other.z : -(plane.x * x + plane.y * y + plane.w) / plane.z};
}

void WmfLayers::paint() {
    std::vector<uint32_t> order(m_calls.size());
    std::iota(order.begin(), order.end(), 0);
    const auto heightOf = [&](uint32_t call) { return m_calls[call].height; };
    if (!std::ranges::is_sorted(order, {}, heightOf)) {
        std::ranges::stable_sort(order, {}, heightOf);
        for (auto first = order.begin(); first != order.end();) {
            const auto end = std::find_if(first, order.end(), [&](uint32_t call) {
                return heightOf(call) != heightOf(*first) && !m_heights.isSame(heightOf(*first), heightOf(call));
            });
            std::sort(first, end);
            first = end;
        }
    }
    const windows::SavedState saved(m_paper);
    for (const uint32_t call : order) {
        m_paper.state = std::move(m_calls[call].state);
        m_calls[call].paint(m_paper);
    }
}

void WmfLayers::Polyline(const Point* points, int count) {
    keep([all = std::vector(points, points + count)](DeviceContext& paper) {
        paper.Polyline(all.data(), int(all.size()));
    });
}
void WmfLayers::Polygon(const Point* points, int count) {
    keep([all = std::vector(points, points + count)](DeviceContext& paper) {
        paper.Polygon(all.data(), int(all.size()));
    });
}
void WmfLayers::PolyPolygon(const Point* points, const int* counts, int polygons) {
    const int count = std::accumulate(counts, counts + polygons, 0);
    keep([all = std::vector(points, points + count), sizes = std::vector(counts, counts + polygons)](
             DeviceContext& paper) { paper.PolyPolygon(all.data(), sizes.data(), int(sizes.size())); });
}
void WmfLayers::SetPixel(int x, int y, uint32_t color) {
    keep([=](DeviceContext& paper) { paper.SetPixel(x, y, color); });
}
void WmfLayers::MoveToEx(int x, int y) {
    keep([=](DeviceContext& paper) { paper.MoveToEx(x, y); });
    state.position = {x, y};
}
void WmfLayers::LineTo(int x, int y) {
    keep([=](DeviceContext& paper) { paper.LineTo(x, y); });
    state.position = {x, y};
}
void WmfLayers::FillRect(int x, int y, int width, int height, uint32_t color) {
    keep([=](DeviceContext& paper) { paper.FillRect(x, y, width, height, color); });
}
void WmfLayers::ExtTextOutW(int x, int y, int options, const std::wstring& text) {
    keep([=](DeviceContext& paper) { paper.ExtTextOutW(x, y, options, text); });
}
void WmfLayers::StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                              int sourceHeight, const windows::Bitmap& bitmap) {
    std::vector<uint8_t> bits;
    if (bitmap.bits)
        bits.assign(bitmap.bits, bitmap.bits + size_t(bitmap.rowBytes) * size_t(std::abs(bitmap.height)));
    keep([=, bits = std::move(bits)](DeviceContext& paper) {
        windows::Bitmap own = bitmap;
        own.bits = bits.empty() ? nullptr : bits.data();
        paper.StretchDIBits(x, y, width, height, sourceX, sourceY, sourceWidth, sourceHeight, own);
    });
}
