/*
 * Composes the pictures of several panes in shared colour and depth targets and copies the result
 * into the device's target. Draw first makes sure of the interpreter and the targets, then sorts
 * out empty panes, redraws from the highest usable copy upwards and finally copies. The flag
 * m_composed and the valid flags of the panes decide together whether drawing can be left out;
 * whatever spoils the shared picture has to clear one of them. The panes find the targets in the
 * context, which is filled anew in each frame.
 */
#include "frame/panes/PaneList.h"

#include "common/GsNames.h"
#include "frame/fragments/FragmentParameters.h"
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/effects/Lights.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/geometry/XPlaneSet.h"
#include "render/lines/StyleEngine.h"
#include "render/scene/PixelBasedLODStrategy.h"

#include <algorithm>

namespace VYR::Tessaro {

namespace {
/// Inputs of the fragment that copies the finished picture.
struct CopyNames {
    const UString* fadeAmount = Intern(L"fadeAmount");
    const UString* srcTarget = Intern(L"srcTarget");
    const UString* hasTransparency = Intern(L"hasTransparency");
    const UString* srcTargetRegion = Intern(L"srcTargetRegion");
    const UString* destTargetRegion = Intern(L"destTargetRegion");
    const UString* useBoundaryList = Intern(L"useBoundaryList");
    const UString* ViewportPolygon = Intern(L"ViewportPolygon");
    const UString* lodStrategy = Intern(L"::gLODStrategy");
    // On the draw context, for what hides without being shown.
    const UString* BackgroundAttachment = Intern(L"BackgroundAttachment");
    const UString* TransparentBackground = Intern(L"TransparentBackground");
};
const CopyNames& names() {
    // Built on the first call, so the names are interned once and not in each frame.
    static const CopyNames all;
    return all;
}

// A fragment without an input of that name is left as it is.
void setBox(AFragment& fragment, const UString* name, const SBox2& box) {
    if (InParameter* input = fragment.Input(name))
        input->AsBox2(box);
}
} // namespace

PaneList::PaneList(AVirtualDevice* device, AutoPtr<AFragment> copyFragment)
    : m_device(device), m_copy(std::move(copyFragment)) {}

PaneList::~PaneList() {
    for (AutoPtr<ATarget>* target : {&m_color, &m_depth, &m_background})
        giveBack(*target);
}

// The order of the calls is the drawing order. Null and panes that are in the list already are
// ignored.
void PaneList::Add(Pane* pane) {
    if (!pane || std::find(m_panes.begin(), m_panes.end(), pane) != m_panes.end())
        return;
    m_panes.push_back(pane);
    m_composed = false;
}

void PaneList::Remove(Pane* pane) {
    if (std::erase(m_panes, pane))
        m_composed = false;
}

void PaneList::ClippingPlanes(APlaneSetBase* planes) {
    m_planes = planes;
    m_composed = false;
}

bool PaneList::prepareInterpreter() {
    const EFormat format = context->frameDepth->Format();
    // The interpreter is made for one depth format and is replaced when that changes. The format
    // is noted before the test for kNoFormat, so further frames with it skip this block and return
    // false for the missing interpreter.
    if (format != m_depthFormat) {
        m_depthFormat = format;
        m_interpreter.reset();
        if (format == kNoFormat)
            return false;
        const AutoPtr<ADrawContext> drawContext = new ADrawContext(m_device);
        drawContext->Switch(true);
        m_interpreter = std::make_unique<ScriptInterpreter>(drawContext.Get(), format);
        if (AParameter* strategy = (*m_interpreter->Parameters())[names().lodStrategy]) {
            const AutoPtr<PixelBasedLODStrategy> all = new PixelBasedLODStrategy;
            all->InvisibleThreshold(0);
            strategy->AsCountedObject(all.Get());
        }
    }
    return m_interpreter != nullptr;
}

bool PaneList::prepareTargets() {
    const std::array<float, 4>& region = context->region;
    // Both ends belong to the region: 10 to 109 makes 100 pixels. An end that lies one below its
    // start makes 0, and the frame is given up.
    const int width = int(region[2] - region[0] + 1), height = int(region[3] - region[1] + 1);
    if (width <= 0 || height <= 0)
        return false;
    /// True when a target had to go.
    const auto prepare = [&](AutoPtr<ATarget>& target, const ATarget& pattern) {
        const bool outdated =
            target && (target->Width() != width || target->Height() != height ||
                       target->MultisampleType() != pattern.MultisampleType() || target->Format() != pattern.Format());
        if (outdated) {
            // Given back before the next one is acquired, while the pointer still holds it.
            target->ReleaseToCache();
            target = nullptr;
        }
        if (!target) {
            // A newly acquired target doesn't hold the composed picture, even if the panes are all
            // valid.
            m_composed = false;
            target = m_device->Caches()->Targets()->AcquireTarget(width, height, pattern.Format(),
                                                                  pattern.MultisampleType());
        }
        return outdated;
    };
    // The picture that the panes had drawn went with the old colour target, so each has to draw
    // again. The first acquisition returns false and leaves their flags alone.
    if (prepare(m_color, *context->finalTarget))
        for (Pane* pane : m_panes)
            pane->Invalidate();
    if (!m_color)
        return false;
    prepare(m_depth, *context->frameDepth);
    if (!m_depth)
        return false;
    context->paneColor = m_color;
    context->paneDepth = m_depth;
    return true;
}

void PaneList::collectPanes() {
    m_working.clear();
    bool emptied = false; // what lies above was drawn over content that is gone
    for (Pane* pane : m_panes) {
        // The first one draws the background too.
        if (pane != m_panes.front() && pane->IsEmpty()) {
            // An enabled pane that is empty but not valid has lost its content since it was last
            // drawn. Skip makes it valid, so this is noticed in one frame only. The test has to
            // come before Skip for that reason.
            emptied = emptied || (pane->IsEnabled() && !pane->IsValid());
            pane->Skip();
            continue;
        }
        // Its kept copy may still show the content that is gone from below.
        if (emptied)
            pane->Invalidate();
        m_working.push_back(pane);
    }
    // Needed when the emptied pane was the topmost one: no pane is invalid then, and Draw would
    // show the old picture again.
    if (emptied)
        m_composed = false;
}

// Looks from the bottom up to the first enabled pane that is invalid, as copies from there on
// contain outdated content. With panes 0 to 3, where 1 caches colour and 3 is invalid, pane 1 is
// restored, 2 and 3 are drawn, and 0 isn't touched.
void PaneList::drawPanes() {
    int lastColor = -1, lastDepth = -1;
    for (int i = 0; i < int(m_working.size()); ++i) {
        const Pane& pane = *m_working[i];
        if (!pane.IsEnabled())
            continue;
        if (!pane.IsValid())
            break;
        if (pane.CachesColor())
            lastColor = i;
        if (pane.CachesDepth())
            lastDepth = i;
    }
    // Depth from a lower pane comes first, because its Draw may bring back an older colour picture
    // too, which the copy from lastColor then has to cover.
    if (lastDepth >= 0 && lastDepth < lastColor)
        m_working[lastDepth]->Draw(*m_interpreter, *context);
    if (lastColor >= 0) {
        const Pane& pane = *m_working[lastColor];
        m_working[lastColor]->Draw(*m_interpreter, *context);
        // The pane has given up caching because a copy failed. There is nothing to build upon, so
        // all panes are drawn from the first one.
        if (!pane.IsEnabled() || !(pane.CachesColor() || pane.CachesDepth()))
            lastColor = -1;
    }
    bool sceneStands = lastColor >= 0;
    for (int i = lastColor + 1; i < int(m_working.size()); ++i) {
        Pane& pane = *m_working[i];
        // Read before Invalidate clears the flag. Once an invalid pane that hides others was met,
        // nothing above it stands still any more, even if it is valid itself.
        context->standsStill = sceneStands && pane.IsValid();
        sceneStands = sceneStands && (pane.IsValid() || !pane.Hides());
        // Makes Draw really draw instead of restoring a copy, and renew the copy afterwards.
        pane.Invalidate();
        pane.Draw(*m_interpreter, *context);
    }
}

void PaneList::Draw(float fade) {
    if (!context || !context->finalTarget || !context->frameDepth || !context->camera || !m_copy)
        return;
    if (!prepareInterpreter() || !prepareTargets())
        return;
    collectPanes();
    ADrawContext& drawContext = *m_interpreter->DrawContext();
    // The first value is the view's extent for one pixel: 10 units over 500 pixels give 0.02.
    Sys::StyleEngine()->SetView(context->camera->HorizontalExtent() / double(m_color->Width()),
                                context->camera->ViewMatrix());
    // Set in each frame, since copyToFinal removes the planes from the draw context.
    drawContext.ClippingPlanes(m_planes.Get());
    drawContext.AddVoidAttachment(GsName::PaneContext, context.get());
    if (context->hasTransparency)
        drawContext.AddVoidAttachment(names().TransparentBackground, std::intptr_t(1));
    m_interpreter->BeginFrame();
    // While nothing changed, the last frame's picture still stands and only goes to the device again.
    if (!m_composed || std::any_of(m_working.begin(), m_working.end(),
                                   [](const Pane* pane) { return pane->IsEnabled() && !pane->IsValid(); })) {
        drawPanes();
        m_composed = true;
    }
    copyToFinal(fade);
    keepBackground();
    m_interpreter->EndFrame();
    // The attachment is a bare pointer to the context, which the draw context must not keep beyond
    // the frame.
    drawContext.RemoveAttachment(GsName::PaneContext);
    drawContext.RemoveAttachment(names().TransparentBackground);
}

void PaneList::keepBackground() {
    // The cast gives null when nothing is attached or it isn't a target; a background held until
    // now is then given back.
    auto* captured =
        dynamic_cast<ATarget*>(m_interpreter->DrawContext()->RefCountedAttachment(names().BackgroundAttachment));
    if (captured == m_background)
        return;
    giveBack(m_background);
    m_background = captured;
    m_interpreter->Keep(captured);
}

void PaneList::copyToFinal(float fade) {
    setFragmentParameterFloat(*m_copy, names().fadeAmount, fade);
    setFragmentParameterTarget(*m_copy, GsName::final, context->finalTarget.Get());
    setFragmentParameterTarget(*m_copy, names().srcTarget, m_color.Get());
    setFragmentParameterBool(*m_copy, names().hasTransparency, context->hasTransparency);

    const std::array<float, 4>& region = context->region;
    // Turns the inclusive region into edges, so that x1 - x0 and y1 - y0 equal the size of the
    // colour target.
    float x0 = region[0], y0 = region[1] - 1, x1 = region[2] + 1, y1 = region[3];
    float sourceX = 0, sourceY = 0, width = float(m_color->Width()), height = float(m_color->Height());
    // Cuts what lies left of or above the device's target. With low -10 and size 100 the offset
    // becomes 10, the size 90 and low 0.
    const auto clipLow = [](float& low, float& offset, float& size) {
        if (low < 0) {
            offset = -low;
            size += low;
            low = 0;
        }
    };
    const auto clipHigh = [](float& high, float limit, float& size) {
        if (high > limit) {
            size -= high - limit;
            high = limit;
        }
    };
    clipLow(x0, sourceX, width);
    clipLow(y0, sourceY, height);
    const float finalWidth = float(context->finalTarget->Width()), finalHeight = float(context->finalTarget->Height());
    // The region begins beyond the device's target, so there is nothing to copy.
    if (x0 >= finalWidth || y0 >= finalHeight)
        return;
    // The planes are meant for the worlds and must not cut the copied picture.
    m_interpreter->DrawContext()->ClippingPlanes(nullptr);
    clipHigh(x1, finalWidth, width);
    clipHigh(y1, finalHeight, height);
    setBox(*m_copy, names().srcTargetRegion, {sourceX, sourceY, width, height});
    setBox(*m_copy, names().destTargetRegion, {x0, y0, x1, y1});
    const bool outlined = context->boundaries && context->boundaries->Count() > 0;
    setFragmentParameterBool(*m_copy, names().useBoundaryList, outlined);
    if (!outlined) {
        m_interpreter->RenderFragment(m_copy.Get());
        return;
    }
    // The same copy is run once for each outline; only the polygon differs.
    for (const AutoPtr<Curve<float>>& outline : *context->boundaries) {
        if (InParameter* polygon = m_copy->Input(names().ViewportPolygon))
            polygon->AsCountedObject(outline.Get());
        m_interpreter->RenderFragment(m_copy.Get());
    }
}

} // namespace VYR::Tessaro
