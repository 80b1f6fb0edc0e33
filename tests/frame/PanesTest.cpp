#include "Frame.h"

#include "frame/GsGraphicsPane.h"
#include "view/GsWorldTypes.h"

using namespace GsWorldType;

TEST(Panes, showTheirWorldsInOrder) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 64, 40, 50, kRed);
    frame.rectangle(Main, 0, 0, 20, 20, 10, kGreen);        // behind
    frame.rectangle(MainOnTop, 0, 30, 64, 64, 60, kGreen);  // in front
    frame.rectangle(Direct, 30, 10, 50, 20, -500, kBlue);   // over it, however deep
    frame.rectangle(DirectTopMostSymbols, 40, 10, 60, 20, 0, kGreen);
    frame.draw();
    EXPECT_EQ(frame.at(5, 5), kRed);
    EXPECT_EQ(frame.at(5, 35), kGreen);
    EXPECT_EQ(frame.at(5, 60), kGreen);
    EXPECT_EQ(frame.at(35, 15), kBlue);
    EXPECT_EQ(frame.at(45, 15), kGreen);
}

TEST(Panes, drawOnlyWhatChanged) {
    Frame frame;
    frame.rectangle(Main, 0, 0, 64, 64, 0, kRed);
    const AutoPtr<GeometryNodeDouble> direct = frame.rectangle(Direct, 10, 10, 20, 20, 0, kBlue);
    frame.draw();
    EXPECT_EQ(frame.at(15, 15), kBlue);
    {
        RunCounter unchanged;
        frame.draw();
        EXPECT_EQ(unchanged.fragments, 1); // the copy to the window
        EXPECT_EQ(frame.at(15, 15), kBlue);
    }
    frame.view.objectManager(Direct)->renderManager()->RemoveNode(direct.Get());
    frame.rectangle(Direct, 30, 30, 40, 40, 0, kGreen);
    {
        RunCounter changed;
        frame.draw();
        EXPECT_EQ(changed.worlds, 2); // opaque and transparent content of the direct pane; the scene is kept
    }
    EXPECT_EQ(frame.at(15, 15), kRed);
    EXPECT_EQ(frame.at(35, 35), kGreen);
    frame.rectangle(Main, 0, 0, 64, 64, 1, kGreen);
    frame.draw();
    EXPECT_EQ(frame.at(15, 15), kGreen);
    frame.device.setSize(32, 32);
    frame.view.setViewport({0, 1, 31, 32});
    frame.draw();
    EXPECT_EQ(frame.view.panes()->colorTarget()->Width(), 32);
}
