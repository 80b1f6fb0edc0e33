#pragma once

#include "scene/GsAttributeNode.h"
#include "shading/GsMaterial.h"

/// The node of a host material: what it draws puts the material into force. Main thread.
class GsMaterialNode : public GsAttributeNode {
public:
    enum MaterialKind : uint16_t { kOrdinary = 0, kByLayer = 1, kByBlock = 2, kGlobal = 3, kNone = 4 };

    GsMaterialNode(ZxDbObjectId id, MaterialKind kind);
    /// Stands for no material at all; made once.
    static const GsPtr<GsNode>& nullNode();
    /// The kind that a material of a database is.
    static MaterialKind kindOf(ZxDbObjectId id);

    uint32_t drawableType() const noexcept override { return GsDrawableType::MaterialNode; }
    std::string className() const override { return "GsMaterialNode"; }
    void accept(GsVisitor& visitor) override;
    uint32_t attributeKind() const override { return kMaterialNode; }
    void draw(GsViewState& view) override;
    bool regenerate(GsViewState& view) override;
    void invalidateSelf(uint32_t mode) override;

    GsDrawable* findChildByType(uint32_t code) const override {
        return code == GsDrawableType::Material ? m_material.get() : nullptr;
    }

protected:
    void applyToView(GsViewState& view) override;

private:
    GsPtr<GsMaterial> m_material;
    const MaterialKind m_kind;
};

class GsNullMaterialNode final : public GsMaterialNode {
public:
    GsNullMaterialNode() : GsMaterialNode(ZxDbObjectId(), kNone) {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::NullMaterialNode; }
    std::string className() const override { return "GsNullMaterialNode"; }
    void draw(GsViewState&) override {}
};
