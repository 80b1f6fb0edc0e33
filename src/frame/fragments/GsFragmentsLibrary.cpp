/*
 * Turns a name into a new fragment, building its prototype on the first request. A name that the
 * class factory knows is instanced at once; one without the "QUOR_" prefix is loaded on the frame
 * thread; the rest are sought in the list of fixed names and then in the tables of graphs with
 * flags. Names are interned, so they are compared as pointers throughout. What gets built is noted
 * in a locked list, which unregisterFragments empties at the end.
 */
#include "frame/fragments/GsFragmentsLibrary.h"

#include "common/GsNames.h"
#include "frame/GsFrameThread.h"
#include "render/device/Sys.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/FragmentManager.h"
#include "render/objects/ObjModel.h"

#include <algorithm>
#include <mutex>
#include <vector>

using VYR::Objects::Intern;
using VYR::Objects::ObjModel;

namespace GsFragmentsLibrary {

namespace {
// A fixed name and the function that registers its prototype. The same function may stand under
// several names.
struct NamedFragment {
    const UString* name;
    bool (*init)();
};
const std::vector<NamedFragment>& namedFragments() {
    // Filled at the first call and not at program start, because the entries need interned names
    // that exist only at run time.
    static const std::vector<NamedFragment> all = {
        {GsName::QUOR_AutoAllocateFinal, initAutoAllocateFinal},
        {GsName::QUOR_DrawDirectPaneFragment, initDrawDirectPaneFragment},
        {GsName::QUOR_FinalFragment, initFinalFragment},
        {GsName::QUOR_ReflectCameraFragment, initReflectCamera},
        {GsName::QUOR_ReflectionPlaneFragment, initGroundPlane},
        {GsName::QUOR_RegionClearingFragment, initRegionClearingFragment},
        {GsName::QUOR_ShadowPlaneFragment, initGroundPlane},
        {GsName::QUOR_StylizedEdges, initStylizedEdges},
        {GsName::QUOR_SymbolPaneFragment, initSymbolPaneFragment},
        {Intern(L"QUOR_ToneMappingMaskFragment"), initToneMappingMaskFragment},
        {GsName::QUOR_DepthOnlyFragment, initDepthOnlyFragment},
        {GsName::QUOR_CaptureBackgroundFragment, initCaptureBackground},
        {selectionGraphName(), buildSelectionGraph},
    };
    return all;
}

// Holds the function that makes the name, not the name, which lets the table be constexpr. The
// flag means transparency for some rows and draw order for others; both functions of a row must
// read it alike.
struct OneFlagGraph {
    const UString* (*name)(bool);
    bool (*build)(bool);
};
constexpr OneFlagGraph kOneFlagGraphs[] = {
    {draw3DRenderGraphName, buildDraw3DRenderGraph},
    {transparencyRenderGraphName, buildTransparencyRenderGraph},
    {directGraphName, buildDirectGraph},
    {groundEffectsGraphName, buildGroundEffectsGraph},
    {symbolGraphName, buildSymbolGraph},
};

struct TwoFlagGraph {
    const UString* (*name)(bool drawOrder, bool transparency);
    bool (*build)(bool drawOrder, bool transparency);
};
constexpr TwoFlagGraph kTwoFlagGraphs[] = {
    {dynamicStdGraphName, buildDynamicStdGraph},
    {haloGapGraphName, buildHaloGapGraph},
    {nprGraphName, buildNprGraph},
    {standardGraphName, buildStandardGraph},
};

// Finds the builder by making each possible name and comparing: QUOR_NPRDO is met at
// nprGraphName(true, false), which then runs buildNprGraph(true, false). False means that no name
// matched or that the build failed.
bool buildGraph(const UString* name) {
    for (const OneFlagGraph& graph : kOneFlagGraphs)
        for (const bool flag : {false, true})
            if (name == graph.name(flag) && graph.build(flag))
                return true;
    // The pair {true, true} is left out, as draw order wins and its name would equal that of
    // {true, false}.
    constexpr bool kFlags[][2] = {{false, false}, {true, false}, {false, true}};
    for (const TwoFlagGraph& graph : kTwoFlagGraphs)
        for (const auto& [drawOrder, transparency] : kFlags)
            if (name == graph.name(drawOrder, transparency) && graph.build(drawOrder, transparency))
                return true;
    return false;
}

/// Prototypes that have to leave the class factory at the kernel's end.
struct RemovalList {
    std::mutex lock;
    std::vector<const UString*> names;
};
RemovalList& removalList() {
    static RemovalList list;
    return list;
}
// A name is kept once, even if a failed build brings the same request here again. The lock allows
// calls from several threads.
void remember(const UString* name) {
    const std::lock_guard lock(removalList().lock);
    std::vector<const UString*>& names = removalList().names;
    if (std::find(names.begin(), names.end(), name) == names.end())
        names.push_back(name);
}

AutoPtr<AFragment> instance(const UString* name) { return ObjModel::Factory().Create<AFragment>(name); }
} // namespace

AutoPtr<AFragment> createFragment(const UString* name) {
    if (!name)
        return nullptr;
    // After the first successful build each request ends here, so a prototype is built once and
    // then only instanced.
    if (ObjModel::Factory().Find(name))
        return instance(name);
    if (!name->Text().starts_with(L"QUOR_"))
        return onFrameThread("load a fragment",
                             [&] { return VYR::Devices::Sys::DefaultFragmentManager()->LoadFragment(name); });
    const std::vector<NamedFragment>& named = namedFragments();
    const auto found =
        std::find_if(named.begin(), named.end(), [&](const NamedFragment& entry) { return entry.name == name; });
    if (found == named.end()) {
        buildGraph(name);
        remember(name);
    } else {
        // initGroundPlane stands under both the reflection plane and the shadow plane. A request
        // for one also notes the other, provided the factory now has it; otherwise the second name
        // would later be found ready made and never be noted for removal.
        found->init();
        for (const NamedFragment& entry : named) // one may register several
            if (entry.init == found->init && ObjModel::Factory().Find(entry.name))
                remember(entry.name);
    }
    return instance(name);
}

void unregisterFragments() {
    // The names are swapped out so that the lock is not held during the calls to the factory. The
    // shared list is empty afterwards, and a second call would take out only the two event names.
    std::vector<const UString*> names;
    {
        const std::lock_guard lock(removalList().lock);
        names.swap(removalList().names);
    }
    names.insert(names.end(), {GsName::GsPixBeginEvent, GsName::GsPixEndEvent});
    for (const UString* name : names)
        ObjModel::Factory().RemoveObject(name);
}

// For the base HaloGap, (true, true) gives QUOR_HaloGapDO, (false, true) QUOR_HaloGapOIT and
// (false, false) QUOR_HaloGap. Interning makes equal texts the same pointer, on which the
// comparisons in buildGraph rely.
const UString* graphName(std::wstring_view base, bool drawOrder, bool transparency) {
    return Intern(L"QUOR_" + std::wstring(base) + (drawOrder ? L"DO" : transparency ? L"OIT" : L""));
}
const UString* selectionGraphName() { return graphName(L"SelectionGraph", false, false); }
// The single flag goes in the third place here and yields OIT; in directGraphName and its like it
// goes in the second and yields DO.
const UString* draw3DRenderGraphName(bool transparency) { return graphName(L"Draw3DRender", false, transparency); }
const UString* transparencyRenderGraphName(bool transparency) {
    return graphName(L"TransparencyRender", false, transparency);
}
const UString* directGraphName(bool drawOrder) { return graphName(L"Direct", drawOrder, false); }
const UString* groundEffectsGraphName(bool drawOrder) { return graphName(L"GroundEffects", drawOrder, false); }
const UString* symbolGraphName(bool drawOrder) { return graphName(L"SymbolGraph", drawOrder, false); }
const UString* dynamicStdGraphName(bool drawOrder, bool transparency) {
    return graphName(L"DynamicStdGraph", drawOrder, transparency);
}
const UString* haloGapGraphName(bool drawOrder, bool transparency) {
    return graphName(L"HaloGap", drawOrder, transparency);
}
const UString* nprGraphName(bool drawOrder, bool transparency) { return graphName(L"NPR", drawOrder, transparency); }
const UString* standardGraphName(bool drawOrder, bool transparency) {
    return graphName(L"StandardGraph", drawOrder, transparency);
}

} // namespace GsFragmentsLibrary
