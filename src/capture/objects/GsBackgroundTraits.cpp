/*
 * Lets a host background object describe itself into a GsBackground whose kind is already fixed.
 * readBackground picks the traits class by that kind, and read wraps it around the background and
 * passes it to the object through callSetAttributes. The object's setter calls then write straight
 * into the background, with no buffer between, so a field whose setter isn't called keeps what it
 * held. The solid, sky and image-light traits answer getters from the background; the gradient,
 * image and ground plane ones answer with fixed values.
 */
#include "capture/objects/GsBackgroundTraits.h"

#include "common/GsHostQueries.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxGiBackgroundTraits.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxString.h"
#include "shading/GsBackground.h"

namespace {

/// Most values can't be read back: those getters answer these.
const ZxCmEntityColor kBlack;

// Takes the color by value, so that makeRGB converts a copy and leaves the caller's color alone.
// The top byte is forced to 0xFF: if getRGB gives 0x204060, the word is 0xFF204060.
uint32_t toWord(ZxCmEntityColor color) {
    color.makeRGB();
    return 0xFF000000 | color.getRGB();
}

// Joins a host traits interface to the concrete background that its setters fill, so that the
// derived classes hold only the mapping from setters to fields.
template <typename Host, typename Background>
class BackgroundBaseTraits : public Host {
public:
    // The cast is unchecked: the background must really be of type Background. readBackground
    // ensures that by choosing the traits from backgroundType.
    explicit BackgroundBaseTraits(GsBackground& background) : m_background(static_cast<Background&>(background)) {}

protected:
    // Not owned; the background must outlive the traits.
    Background& m_background;
};

class SolidBackgroundTraits final : public BackgroundBaseTraits<ZxGiSolidBackgroundTraits, GsBackgroundSolid> {
public:
    using BackgroundBaseTraits::BackgroundBaseTraits;
    void setSolidColor(const ZxCmEntityColor& color) override { m_background.color = toWord(color); }
    ZxCmEntityColor solidColor() const override {
        // Keeps the low 24 bits of the stored word and puts 0xC2 in the top byte in place of the
        // 0xFF from toWord: 0xFF204060 is answered as 0xC2204060.
        return ZxCmEntityColor(0xC2000000 | (m_background.color & 0xFFFFFF));
    }
};

// Takes three colors as packed words and three numbers as given, without range checks or unit
// changes; the rotation stays in degrees.
class GradientBackgroundTraits final : public BackgroundBaseTraits<ZxGiGradientBackgroundTraits, GsBackgroundGradient> {
public:
    using BackgroundBaseTraits::BackgroundBaseTraits;
    void setColorTop(const ZxCmEntityColor& color) override { m_background.top = toWord(color); }
    void setColorMiddle(const ZxCmEntityColor& color) override { m_background.middle = toWord(color); }
    void setColorBottom(const ZxCmEntityColor& color) override { m_background.bottom = toWord(color); }
    void setHorizon(double value) override { m_background.horizon = value; }
    void setHeight(double value) override { m_background.height = value; }
    void setRotation(double degrees) override { m_background.rotation = degrees; }
    // This and the getters below don't look at the background, so an object that reads a value,
    // changes it and writes it back starts from black or 0, not from what was set.
    ZxCmEntityColor colorTop() const override { return kBlack; }
    ZxCmEntityColor colorMiddle() const override { return kBlack; }
    ZxCmEntityColor colorBottom() const override { return kBlack; }
    double horizon() const override { return 0; }
    double height() const override { return 0; }
    double rotation() const override { return 0; }
};

class ImageBackgroundTraits final : public BackgroundBaseTraits<ZxGiImageBackgroundTraits, GsBackgroundImage> {
public:
    using BackgroundBaseTraits::BackgroundBaseTraits;
    // The path goes through setImageFile instead of a plain field, unlike the other settings here.
    void setImageFilename(const wchar_t* path) override { m_background.setImageFile(path); }
    void setFitToScreen(bool on) override { m_background.fitToScreen = on; }
    void setFixedAspectRatio(bool on) override { m_background.keepAspect = on; }
    void setUseTiling(bool on) override { m_background.tiling = on; }
    // Offsets and scales are held as float, so digits beyond float precision are lost from here
    // on.
    void setXOffset(double value) override { m_background.xOffset = float(value); }
    void setYOffset(double value) override { m_background.yOffset = float(value); }
    void setXScale(double value) override { m_background.xScale = float(value); }
    void setYScale(double value) override { m_background.yScale = float(value); }
    // Null even after setImageFilename, so a caller must check before using the result as a
    // string.
    const wchar_t* imageFilename() const override { return nullptr; }
    bool fitToScreen() const override { return false; }
    bool fixedAspectRatio() const override { return false; }
    bool useTiling() const override { return false; }
    double xOffset() const override { return 0; }
    double yOffset() const override { return 0; }
    double xScale() const override { return 0; }
    double yScale() const override { return 0; }
};

class GroundPlaneBackgroundTraits final
    : public BackgroundBaseTraits<ZxGiGroundPlaneBackgroundTraits, GsBackgroundGroundPlane> {
public:
    using BackgroundBaseTraits::BackgroundBaseTraits;
    // The host counts colors from 1 and the array from 0, so setColor1 fills place 0 and setColor6
    // place 5.
    void setColor1(const ZxCmEntityColor& color) override { set(0, color); }
    void setColor2(const ZxCmEntityColor& color) override { set(1, color); }
    void setColor3(const ZxCmEntityColor& color) override { set(2, color); }
    void setColor4(const ZxCmEntityColor& color) override { set(3, color); }
    void setColor5(const ZxCmEntityColor& color) override { set(4, color); }
    void setColor6(const ZxCmEntityColor& color) override { set(5, color); }
    ZxCmEntityColor color1() const override { return kBlack; }
    ZxCmEntityColor color2() const override { return kBlack; }
    ZxCmEntityColor color3() const override { return kBlack; }
    ZxCmEntityColor color4() const override { return kBlack; }
    ZxCmEntityColor color5() const override { return kBlack; }
    ZxCmEntityColor color6() const override { return kBlack; }

private:
    // The place isn't checked here; the six setters above are the callers and pass 0 to 5.
    void set(size_t place, const ZxCmEntityColor& color) { m_background.colors[place] = toWord(color); }
};

class SkyBackgroundTraits final : public BackgroundBaseTraits<ZxGiSkyBackgroundTraits, GsBackgroundSky> {
public:
    using BackgroundBaseTraits::BackgroundBaseTraits;
    // The parameters are copied whole in both directions, so an object can fetch them, change one
    // member and set them again without losing the rest.
    void setSkyParameters(const ZxGiSkyParameters& sky) override { m_background.sky = sky; }
    void skyParameters(ZxGiSkyParameters& sky) const override { sky = m_background.sky; }
};

// Its getters answer from the background itself, so they give the last value set or, before that,
// whatever the background started with.
class IBLBackgroundTraits final : public BackgroundBaseTraits<ZxGiIBLBackgroundTraits, GsBackgroundIBL2> {
public:
    using BackgroundBaseTraits::BackgroundBaseTraits;
    void setEnable(bool on) override { m_background.isEnabled = on; }
    bool enable() const override { return m_background.isEnabled; }
    void setIBLImageName(const ZxString& name) override { m_background.imageName = name; }
    void IBLImageName(ZxString& name) const override { name = m_background.imageName; }
    void setRotation(double degrees) override { m_background.rotation = degrees; }
    double rotation() const override { return m_background.rotation; }
    void setDisplayImage(bool on) override { m_background.displaysImage = on; }
    bool displayImage() const override { return m_background.displaysImage; }
    // Just the id is stored; the background that it names isn't opened or read here.
    void setSecondaryBackground(ZxDbObjectId id) override { m_background.secondary = id; }
    ZxDbObjectId secondaryBackground() const override { return m_background.secondary; }
};

template <typename Traits>
void read(ZxGiDrawable& object, GsBackground& background) {
    // The traits live on the stack for this one call, so a reference to them must not be kept
    // after callSetAttributes returns.
    Traits traits(background);
    callSetAttributes(object, traits);
}

} // namespace

// Each case pairs a kind with the traits whose constructor casts to that kind's class, so a new
// kind needs a matching pair here. There is no default: for a kind that isn't listed, the object
// isn't asked and the background stays as it was.
void readBackground(ZxGiDrawable& object, GsBackground& background) {
    switch (background.backgroundType()) {
    case GsBackground::kSolid:
        return read<SolidBackgroundTraits>(object, background);
    case GsBackground::kGradient:
        return read<GradientBackgroundTraits>(object, background);
    case GsBackground::kImage:
        return read<ImageBackgroundTraits>(object, background);
    case GsBackground::kGroundPlane:
        return read<GroundPlaneBackgroundTraits>(object, background);
    case GsBackground::kSky:
        return read<SkyBackgroundTraits>(object, background);
    case GsBackground::kImageLight:
        return read<IBLBackgroundTraits>(object, background);
    }
}
