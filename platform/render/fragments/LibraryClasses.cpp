/*
 * Fills the class factory with prototypes, keyed by interned name. The shade fragments are built
 * here from a table of port names and types, while the other families have functions of their own.
 * AddLibraryClasses runs all the families and then adds the script pipe renderer, and InitToolkit
 * calls it on the factory of ObjModel behind a once flag.
 */
#include "render/fragments/LibraryClasses.h"

#include <mutex>

#include "render/effects/ShadeFragment.h"
#include "render/fragments/VYRGlobals.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "render/traversal/ScriptPipeRenderer.h"

namespace VYR::Graphics {

void AddShadeFragments(ClassFactory& factory) {
    struct Port {
        const wchar_t* Name;
        int Type;
    };
    struct Shade {
        const wchar_t* Name;
        std::vector<Port> Inputs, Outputs;
    };
    // The six shadower rows share these ports, so a change here alters the signature of all of
    // them.
    const std::vector<Port> map{
        {L"shadowSamp", kTexture}, {L"shadowMapSize", kInt}, {L"lightPosition", kFloat3}, {L"range", kFloat2}};
    const std::vector<Port> shadow{{L"shadow", kFloat}};
    // Spelling and type agree between rows: HVector gives Lw's partner Hw as a float3, shaderGeom
    // takes both and gives NL_NV_NH_VH, and lambertianDiffuse takes that as a float4.
    const std::vector<Shade> shades{
        {L"shadowerPCF4", map, shadow},
        {L"shadowerVar4", map, shadow},
        {L"shadowerExpVar4", map, shadow},
        {L"shadowerOmni", map, shadow},
        {L"shadowerVar4Cube", map, shadow},
        {L"shadowerExpVar4Cube", map, shadow},
        {L"lightSelector8", {}, {{L"irradiance", kFloat4}}},
        {L"irradiance", {{L"irradiance", kFloat4}}, {{L"L", kFloat3}, {L"shadowFrac", kFloat}, {L"diffuseI", kFloat3}}},
        {L"HVector", {{L"Lw", kFloat3}}, {{L"Hw", kFloat3}}},
        {L"shaderGeom", {{L"Lw", kFloat3}, {L"Hw", kFloat3}, {L"Nw", kFloat3}}, {{L"NL_NV_NH_VH", kFloat4}}},
        {L"lambertianDiffuse", {{L"diffuseI", kFloat3}, {L"NL_NV_NH_VH", kFloat4}}, {{L"diffuse", kFloat3}}},
        {L"alphaTest", {{L"value", kFloat}}, {{L"alpha", kFloat}}},
        {L"faceForwardIntrinsicConditional", {}, {{L"normal", kFloat3}}}};
    for (const Shade& shade : shades) {
        AutoPtr<ShadeFragment> fragment = new ShadeFragment;
        fragment->Name(Intern(shade.Name));
        fragment->FragmentType(13);
        // Ports are added in the table's order, which therefore fixes their places in the
        // fragment.
        for (const Port& port : shade.Inputs)
            fragment->Inputs()->Add(new InParameter(fragment.Get(), Intern(port.Name), port.Type));
        for (const Port& port : shade.Outputs)
            fragment->Outputs()->Add(new OutParameter(fragment.Get(), Intern(port.Name), port.Type));
        factory.AddObject(Intern(shade.Name), fragment.Get());
    }
}

void AddLibraryClasses(ClassFactory& factory) {
    AddDrawingAgents(factory);
    AddPickingAgents(factory);
    AddStyleFragments(factory);
    AddShadeFragments(factory);
    AddFrameFragments(factory);
    AddSceneEffects(factory);
    AddIntersectionEdges(factory);
    factory.AddObject(Intern(L"ScriptPipeRenderer"), new ScriptPipeRenderer);
}

} // namespace VYR::Graphics

namespace VYR::Tessaro {

// Callers that arrive while the first one is still filling the factory wait for it, and later ones
// return at once. If filling throws, the flag stays unset and the next call starts again from the
// first family.
void VYRGlobals::InitToolkit() {
    static std::once_flag once;
    std::call_once(once, [] { Graphics::AddLibraryClasses(Objects::ObjModel::Factory()); });
}

} // namespace VYR::Tessaro
