/*
 * Tries the services that the other host code leans on: the class registry, visual style
 * properties and variants, shared parameters, feature settings, environment and guarded calls, the
 * log and the memory compressor. Several work on state shared by the whole process, so the tests
 * of the class registry and the abort hook put things back before they end. The rest mainly check
 * how values convert, when copies part from their source, and what happens at limits.
 */
#include "host/PAL.h"
#include "host/PerfLog.h"
#include "host/Spanlet.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiParameter.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxRxVariablesDictionary.h"

#include <gtest/gtest.h>

#include <numeric>
#include <stdexcept>

using namespace Veltrane::Tessaro;
using Quor::ErrorStatus;

TEST(RxClass, derivationFollowsRegisteredNames) {
    ZxDbPolyline polyline;
    EXPECT_TRUE(polyline.isKindOf(ZxGiDrawable::desc()));
    EXPECT_FALSE(polyline.isKindOf(ZxDbHatch::desc()));
    // A null class is an ordinary question with the answer false.
    EXPECT_FALSE(polyline.isKindOf(nullptr));

    ZxRxClass* own = newZxRxClass(L"OwnWorldDraw", L"ZxGiWorldDraw", 0, nullptr, nullptr, nullptr);
    ASSERT_NE(own, nullptr);
    // A name can be registered once; a second attempt gives null and leaves the first parent in
    // force, as the next check shows.
    EXPECT_EQ(newZxRxClass(L"OwnWorldDraw", L"ZxGiDrawable", 0, nullptr, nullptr, nullptr), nullptr);
    EXPECT_TRUE(own->isDerivedFrom(ZxGiWorldDraw::desc()));
    EXPECT_FALSE(ZxGiWorldDraw::desc()->isDerivedFrom(own));
    deleteZxRxClass(own);
    EXPECT_EQ(zxrxFindZxRxClass(L"OwnWorldDraw"), nullptr);

    // A module that isn't loaded takes its class away.
    deleteZxRxClass(ZxDbSubDMesh::desc());
    // Kinship is looked up in the registry, so an object whose class has been removed isn't even
    // of its own kind.
    EXPECT_FALSE(ZxDbSubDMesh().isKindOf(ZxDbSubDMesh::desc()));
    // Registers the name again with its parent. That is enough for existing code to find the
    // class, and later tests need it back.
    EXPECT_NE(newZxRxClass(L"ZxDbSubDMesh", L"ZxDbEntity", 0, nullptr, nullptr, nullptr), nullptr);
    EXPECT_TRUE(ZxDbSubDMesh().isKindOf(ZxDbEntity::desc()));
}

TEST(RxClass, abortCanBeCaught) {
    // The hook leaves zxrx_abort by an exception, which is what lets a caller survive the abort.
    zxrxSetAbortHook([](const wchar_t*) { throw std::runtime_error("stopped"); });
    EXPECT_THROW(zxrx_abort(L"Class mismatch"), std::runtime_error);
    // An empty function takes the hook away, so that it doesn't act in later tests.
    zxrxSetAbortHook({});
}

TEST(VisualStyle, propertiesConvertAndBitsAddUp) {
    using Style = ZxGiVisualStyle;
    Style style;
    EXPECT_EQ(style.operation(Style::kFaces), Style::kSet);
    EXPECT_EQ(style.operation(Style::kOverrideColor), Style::kNotSet);
    EXPECT_EQ(style.trait(Style::kHighlight).asDouble(), 30);
    EXPECT_EQ(Style(Style::kRendered).trait(Style::kDisplay).asInt(),
              Style::kBackgrounds | Style::kMaterials | Style::kTextures);
    // kBitsOn adds to the bits already there, where a plain set would leave only the last one. All
    // three give 14; taking kIntersections away leaves 6.
    for (int bits : {Style::kSilhouettes, Style::kIntersections, Style::kHiddenEdges})
        style.setTrait(Style::kEdgeDisplay, bits, Style::kBitsOn);
    EXPECT_EQ(style.trait(Style::kEdgeDisplay).asInt(), 14);
    style.setTrait(Style::kEdgeDisplay, Style::kIntersections, Style::kBitsOff);
    EXPECT_TRUE(style.testBits(Style::kEdgeDisplay, Style::kSilhouettes));
    EXPECT_EQ(style.trait(Style::kEdgeDisplay).asInt(), 6);

    style.setTrait(Style::kStrokeTexture, L"Brass.png");
    style.setTrait(Style::kFaceColor, ZxCmColor(1, 2, 3));
    // An int goes in, but the property keeps its own type and stores a double, as the type check
    // below shows.
    style.setTrait(Style::kFaceOpacity, 7);
    const ZxGiVisualStyle copy = style;
    EXPECT_EQ(copy.trait(Style::kStrokeTexture).asString(), L"Brass.png");
    // Red takes the highest of the three bytes: 1, 2, 3 become 0x010203.
    EXPECT_EQ(copy.trait(Style::kFaceColor).asInt(), 0x010203);
    EXPECT_EQ(copy.trait(Style::kFaceOpacity).type(), ZxGiVariant::kDouble);
    EXPECT_EQ(copy.trait(99).type(), ZxGiVariant::kUndefined);
}

TEST(Variant, readsAnyTypeAsAnyOther) {
    EXPECT_EQ(ZxGiVariant(L"12.5").asInt(), 12);
    // Numbers out of range stop at the limit. A plain cast of such a double is undefined in C++,
    // and 70000 cut down to 16 bits would read 4464 instead of 32767.
    EXPECT_EQ(ZxGiVariant(1e300).asInt(), INT32_MAX);
    EXPECT_EQ(ZxGiVariant(70000).asShort(), INT16_MAX);
    EXPECT_EQ(ZxGiVariant(0x102030).asColor().green(), 0x20);
    EXPECT_EQ(ZxGiVariant(true).asString(), L"1");
    ZxGiVariant table;
    table.set(L"b", ZxGiVariant(1));
    // The table stores a copy of itself as it is now, with b = 1. The later change of b must not
    // reach into that copy.
    table.set(L"a", table);
    table.set(L"b", ZxGiVariant(2));
    ASSERT_EQ(table.elements().size(), 2u);
    // Elements keep the order in which they first came, and a repeated name replaces its value in
    // place, so b stays ahead of a.
    EXPECT_EQ(table.elements()[0].second.asInt(), 2);
    EXPECT_EQ(table.elements()[1].second.elements()[0].second.asInt(), 1);
}

TEST(Parameter, aWriteWhileSharedTakesACopy) {
    struct Imp : ZxGiParameterImpBase {
        int value = 1;
        // Gives a fresh Imp whose value is 1; carrying the content over is the task of copyFrom,
        // which relies on the other being an Imp too.
        std::unique_ptr<ZxGiParameterImpBase> clone() const override { return std::make_unique<Imp>(); }
        void copyFrom(const ZxGiParameterImpBase* other) override { value = static_cast<const Imp*>(other)->value; }
    };
    struct Parameter : ZxGiParameter {
        Parameter() : ZxGiParameter(std::make_shared<Imp>()) {}
        int value() const { return static_cast<const Imp*>(imp())->value; }
        // Writing has to go through impForWrite, which parts shared data first. A write through
        // imp would change every parameter that shares it.
        void set(int value) { static_cast<Imp*>(impForWrite())->value = value; }
    };
    Parameter first;
    first.set(5);
    Parameter second = first;
    // Reads 5 from the data shared with first, then writes 6 to a copy of its own, so first stays
    // at 5.
    second.set(second.value() + 1);
    EXPECT_EQ(first.value(), 5);
    EXPECT_EQ(second.value(), 6);
}

TEST(Spanlet, settingsCopyAndFeaturesAreFoundByHash) {
    // What newConfig made goes back through deleteConfig, so the pointer carries that function as
    // its deleter.
    std::unique_ptr<Spanlet::Config, void (*)(Spanlet::Config*)> own(Spanlet::newConfig(), Spanlet::deleteConfig);
    own->fadeFactor = 0.5;
    own->setEntry(L"QUOR_FullShadows", true);
    Spanlet::Config copy;
    copy = *own;
    EXPECT_EQ(copy.fadeFactor, 0.5);
    // Of "quor_fullshadows", two bytes a character.
    uint64_t hash = 0xcbf29ce484222325;
    // This is 64-bit FNV-1a over the name in lower case, the low byte of each character first and
    // then a zero. The entry was set in mixed case, so the settings must fold case before hashing.
    for (char c : std::string("quor_fullshadows"))
        for (unsigned byte : {unsigned(c), 0u})
            hash = (hash ^ byte) * 0x100000001b3;
    EXPECT_TRUE(copy.hasEntry(hash));
    EXPECT_FALSE(Spanlet::global()->config()->hasEntry(hash));
}

TEST(PAL, environmentAndGuardedCalls) {
    auto& variables = PAL::Settings::envVars();
    EXPECT_TRUE(variables.exists(L"PATH"));
    // An empty optional removes the variable, after which reading it gives the caller's default.
    variables.set(L"PATH", std::nullopt);
    EXPECT_FALSE(variables.exists(L"PATH"));
    EXPECT_EQ(variables.getString(L"PATH", L"none"), L"none");
    variables.set(L"QOR_INIT", L"a;b");
    EXPECT_EQ(variables.getString(L"QOR_INIT"), L"a;b");

    int runs = 0;
    // Counts from zero: one call goes through, the next fails without running its function, and
    // later ones run again. Hence three calls but two runs.
    PAL::SEH::failAt = 1;
    EXPECT_TRUE(PAL::SEH::callWithSEH([&] { ++runs; }));
    EXPECT_FALSE(PAL::SEH::callWithSEH([&] { ++runs; }));
    EXPECT_TRUE(PAL::SEH::callWithSEH([&] { ++runs; }));
    EXPECT_EQ(runs, 2);
    // A C++ exception doesn't escape either; it is reported as a failed call.
    EXPECT_FALSE(PAL::SEH::callWithSEH([] { throw 1; }));
}

TEST(PerfLog, keepsTheLatestLines) {
    for (int i = 0; i < 5000; ++i)
        PerfLog_WriteText(std::to_string(i).c_str());
    const std::vector<std::string> lines = PerfLog_TakeLines();
    // The log is bounded: of 5000 lines fewer than 2000 are kept, and the newest stands last.
    EXPECT_LT(lines.size(), 2000u);
    EXPECT_EQ(lines.back(), "4999");
}

TEST(MemoryCompressor, roundTrip) {
    std::vector<uint8_t> data(100000);
    // The bytes count up and wrap from 255 to 0, which is well defined for unsigned types.
    std::iota(data.begin(), data.end(), uint8_t(0));
    for (size_t length : {size_t(0), size_t(1), data.size()}) {
        size_t size = 0;
        // A null destination only asks for the size. The second call does the work into a buffer
        // of that size; decompression goes the same two ways.
        ASSERT_EQ(ZxDbMemoryCompress(data.data(), length, nullptr, size), ErrorStatus::eOk);
        // One byte longer than needed, so that data() isn't null for a length of 0, which would
        // read as a question for the size.
        std::vector<uint8_t> packed(size), back(length + 1);
        ASSERT_EQ(ZxDbMemoryCompress(data.data(), length, packed.data(), size), ErrorStatus::eOk);
        size_t unpacked = 0;
        ASSERT_EQ(ZxDbMemoryDecompress(packed.data(), nullptr, unpacked), ErrorStatus::eOk);
        ASSERT_EQ(unpacked, length);
        ASSERT_EQ(ZxDbMemoryDecompress(packed.data(), back.data(), unpacked), ErrorStatus::eOk);
        EXPECT_TRUE(std::equal(data.begin(), data.begin() + length, back.begin()));
        if (length > 1) {
            // On the way in this is the room in the destination. One byte too few must be refused
            // and not overrun.
            unpacked = length - 1;
            EXPECT_NE(ZxDbMemoryDecompress(packed.data(), back.data(), unpacked), ErrorStatus::eOk);
        }
    }
}
