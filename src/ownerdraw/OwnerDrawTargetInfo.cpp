/*
 * Describes the target of one draw for content that draws itself, and maps world points onto its
 * pixels. The constructor reads size and viewport from the context's device and the background
 * from the view; computeOwnerDrawWorldToDevice builds its matrix from that rectangle and the
 * view's camera. clipPicture cuts pictures with this matrix, so the clip has to be set before it
 * is called.
 */
#include "ownerdraw/OwnerDrawTargetInfo.h"

#include "common/GsMatrixHelpers.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "ownerdraw/GsOwnerDrawClip.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"

#include <algorithm>

namespace {

// The render matrices are transposed against the host's: m[3][0] lands in row 0, column 3.
ZxGeMatrix3d toHostMatrix(const VYR::Objects::Matrix4<double>& matrix) {
    ZxGeMatrix3d result;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            result(row, column) = matrix.m[column][row];
    return result;
}

} // namespace

OwnerDrawTargetInfo::OwnerDrawTargetInfo(GsDrawView& view, const VYR::Devices::ADrawContext& context) : drawView(view) {
    if (const VYR::Devices::AVirtualDevice* device = context.VirtualDevice()) {
        targetWidth = uint32_t(std::max(device->TargetWidth(), 0));
        targetHeight = uint32_t(std::max(device->TargetHeight(), 0));
        const VYR::Objects::SBox2 part = device->Viewport();
        left = part.minX;
        right = part.maxX;
        // The viewport counts y down, the rectangle counts it up: in a target 600 high, minY 100
        // and maxY 400 give bottom 200 and top 500.
        bottom = targetHeight - double(part.maxY);
        top = targetHeight - double(part.minY);
    }
    offscreen = view.device() && view.device()->kind() == 1;
    const auto byte = [](float value) { return uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    const std::array<float, 4> color = view.frameColors().background;
    background = {byte(color[2]), byte(color[1]), byte(color[0]), 0xFF};
}

void OwnerDrawTargetInfo::clipPicture(KV_Shared_Image& picture, int x, int y) const {
    if (!clip || clip->isEmpty())
        return;
    const ZxGeMatrix3d toDevice = computeOwnerDrawWorldToDevice(*this);
    clip->cut(picture, x, y, [&](const ZxGePoint3d& point) {
        const ZxGePoint3d place = toDevice * point;
        // Back to y down, as the picture's corner is counted.
        return ZxGePoint2d(place.x, targetHeight - place.y);
    });
}

ZxGeMatrix3d computeOwnerDrawWorldToDevice(const OwnerDrawTargetInfo& target) {
    const double width = target.right - target.left, height = target.top - target.bottom;
    const GsDrawCameraGeometry& geometry = target.drawView.camera().geometry();
    constexpr int kDepthBits = 16;
    const KV_Matrix window =
        buildDeviceMatrix(kDepthBits, int(target.left), int(target.top), int(target.right), int(target.bottom), 1,
                          width > 0 ? height / width : 1, geometry.nearFraction, true, geometry.perspective);
    const VYR::Devices::ARenderCamera& camera = *target.drawView.camera().renderCamera();
    // Applied from the right: view, projection, then window.
    return copyKvMatrixToGeMatrix(window) * toHostMatrix(camera.ProjectionMatrix()) * toHostMatrix(camera.ViewMatrix());
}
