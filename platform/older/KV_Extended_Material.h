/*
 * Passes a host material around as a bare pointer: copies name the same asset, and two wrappers
 * are equal when their pointers are, whatever the asset holds.
 */
#pragma once

namespace veltrane::platform::assets {
class IAssetInstance;
}

/// Wraps the host's material asset, which it does not own.
class KV_Extended_Material {
public:
    KV_Extended_Material() = default;
    explicit KV_Extended_Material(veltrane::platform::assets::IAssetInstance* asset) : m_asset(asset) {}
    veltrane::platform::assets::IAssetInstance* asset() const { return m_asset; }
    explicit operator bool() const { return m_asset != nullptr; }
    bool operator==(const KV_Extended_Material&) const = default;

private:
    veltrane::platform::assets::IAssetInstance* m_asset = nullptr;
};
