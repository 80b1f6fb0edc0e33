/*
 * Changes traits through the recording's world draw and compares the text of what was recorded
 * with the expected lines. The getters are asked right after their setters, inside the recorded
 * script, so a change has to be visible before the recording ends. The last test makes its changes
 * outside a recording, where they must hold at once.
 */
#include "capture/Recording.h"
#include "host/ZxGiMapper.h"

#include <gtest/gtest.h>

TEST(SubEntityTraits, everyChangeIsRecordedAndAnswered) {
    Recording recording;
    ZxGiDrawableTraits& traits = *recording.worldDraw.traits;
    // Wraps one change as a script of a single step. The step ignores the arguments it is given,
    // so the change goes through the traits taken from the recording above.
    const auto recorded = [&](auto&& change) { return recording.record({[&](auto&, auto&) { change(); }}); };
    EXPECT_EQ(recorded([&] { traits.setColor(7); }), "GsColorAttribute 3:7\n");
    EXPECT_EQ(traits.color(), 7);
    EXPECT_EQ(recorded([&] { traits.setColor(0); }), "GsColorAttribute 1:0\n");
    // The low bytes 0A 14 1E are recorded in reverse as 1e140a, below a full ff.
    EXPECT_EQ(recorded([&] { traits.setTrueColor(ZxCmEntityColor(0xC20A141E)); }), "GsColorAttribute 4:ff1e140a\n");
    EXPECT_EQ(recorded([&] { traits.setLineWeight(50); }), "GsLineWeight 50\n");
    EXPECT_EQ(traits.lineWeight(), 50);
    // Several changes in one script appear in the order of their calls, one line each.
    EXPECT_EQ(recorded([&] {
                  traits.setLineTypeScale(2);
                  EXPECT_EQ(traits.lineTypeScale(), 2);
                  traits.setThickness(3);
                  EXPECT_EQ(traits.thickness(), 3);
                  traits.setSectionable(true);
                  EXPECT_TRUE(traits.sectionable());
                  traits.setShadowFlags(2);
                  EXPECT_EQ(traits.shadowFlags(), 2u);
                  traits.setTransparency(ZxCmTransparency(0x02000080));
                  EXPECT_EQ(traits.transparency(), ZxCmTransparency(0x02000080));
                  traits.setDrawFlags(4);
                  EXPECT_EQ(traits.drawFlags(), 4u);
                  traits.setLinePattern(32);
                  EXPECT_EQ(traits.linePattern(), 32u);
                  traits.setSelectionFlags(1);
                  EXPECT_EQ(traits.selectionFlags(), 1u);
              }),
              "GsLinetypeScale\nGsThickness\nGsSectionableAttribute\nGsShadowAttribute\nGsTransparency\n"
              "GsDrawFlagsAttribute\nGsLinePattern\nGsSelectionFlagsAttribute\n");
    // Of all these changes two leave a line. The assertion on the mapper returns from this lambda
    // alone, so the comparison of the record still runs after a failure.
    EXPECT_EQ(recorded([&] {
                  ZxGiMapper mapper;
                  mapper.setProjection(2);
                  traits.setMapper(&mapper);
                  ASSERT_TRUE(traits.mapper());
                  EXPECT_EQ(traits.mapper()->projection(), 2);
                  traits.setMapper(nullptr);
                  traits.setSelectionMarker(5);
                  traits.setLayer({});
                  traits.setColor(300);
                  traits.setFillType(kFillNever);
                  EXPECT_EQ(traits.fillType(), kFillNever);
              }),
              "GsAttribute\nGsAttribute\n");
}

TEST(SubEntityTraits, anOverrideGivesItsMarkerToEverything) {
    Recording recording;
    // The marker is captured by value because the step runs after this function has returned.
    const auto override = [](int64_t marker) {
        return [=](ZxGiSubEntityTraits& traits, auto&) { traits.pushMarkerOverride(true, marker); };
    };
    const auto pop = [](ZxGiSubEntityTraits& traits, auto&) { traits.popMarkerOverride(); };
    // The polyline brings marker 50 but is recorded with 8. There is one pop more than there are
    // pushes; both are recorded, and the line after them has marker 3 again, set before the
    // override.
    EXPECT_EQ(recording.record({script::marker(3), override(8), script::polyline({{0, 0, 0}, {1, 0, 0}}, 50), pop, pop,
                                script::line({0, 0, 0}, {1, 0, 0})}),
              "GsPushOverrideGsMarker\nGsPolyline 0,0 1,0#8\nGsPopOverrideGsMarker\nGsPopOverrideGsMarker\n"
              "GsPolyline 0,0 1,0#3\n");
}

TEST(SubEntityTraits, holdAtOnceWhenNothingIsRecorded) {
    Recording recording;
    ZxGiDrawableTraits& traits = *recording.worldDraw.traits;
    traits.setThickness(4);
    EXPECT_EQ(traits.thickness(), 4);
    // Highlighting is off once, and can't be more on than on.
    traits.setSelectionMarker(-2147483646);
    traits.setSelectionMarker(-2147483647);
    // If the first marker had taken the count below zero, the second would only have brought it
    // back to 0.
    EXPECT_EQ(recording.view.walk().rolloverOff, 1);
}
