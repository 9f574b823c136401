#include "Frame/ShapeFixture.h"

#include "Support/Allocations.h"

using FrCacheTest = ShapeFixture;

// Layer by layer, so that many buttons take few calls.
TEST_F(FrCacheTest, SiblingsOfOnePriorityAreDrawnTogether)
{
    constexpr uint32_t BACK_AND_TEXT = 1 << 0 | 1 << FR_LAYER_TEXT;
    const FrameId first = Add({'a', BACK_AND_TEXT});
    Add({'b', BACK_AND_TEXT}, {100, 0, 200, 100});
    Add({'c'}, {10, 10, 20, 20}, 0, first);
    EXPECT_EQ(Draw(), "a0 b0 | a6 b6 | c0");

    // One that is raised lies above all that its siblings contain.
    FrSetDrawOrder(first, 1);
    EXPECT_EQ(Draw(), "b0 | b6 | a0 | a6 | c0");
    Add({'w'}, {0, 0, 10, 10}, FR_STYLE_WINDOW, first);
    Add({'x', 1 << 9 | 1 << 4});
    EXPECT_EQ(Draw(), "b0 x4 | b6 x9 | a0 | a6 | c0 | w0");
}

TEST_F(FrCacheTest, WhatDoesntBelongToTheInterfaceStaysWithoutIt)
{
    const FrameId window = Add({'a'}), world = Add({'b'}, {0, 0, 10, 10}, 0, window);
    FrSetInterfaceFrame(world, false);
    FrShowInterface(false);
    EXPECT_EQ(Draw(), "b0");
    FrShowInterface(true);
    EXPECT_EQ(Draw(), "a0 | b0");
}

// The picture that is being drawn is finished as it was planned.
TEST_F(FrCacheTest, FramesMayEndWhileTheyAreDrawn)
{
    const FrameId view = Add({'a', 1 << 0 | 1 << 4}, {0, 0, 100, 100}, FR_STYLE_VIEWPORT);
    const FrameId child = Add({'b'}, {0, 0, 50, 50}, 0, view);
    Add({'c'}, {0, 0, 50, 50}, 0, view);
    EXPECT_EQ(Draw(), "a0 | a4 | b0 c0");
    EXPECT_EQ(TakeTrace(), "a:paint a:-1 b:paint b:-1 c:paint c:-1 a:draw");
    FrEnableCacheMessage(view, false);
    Draw();
    EXPECT_EQ(TakeTrace(), "");

    FrEnableCacheMessage(view, true);
    Shape::s_onDraw = [&](FrameId, char)
    {
        FrDestroy(child);
        FrCacheGetHitList();
    };
    EXPECT_EQ(Draw(), "a0 | a4 | b0 c0");
    EXPECT_EQ(Draw(), "a0 | a4 | c0");
    Shape::s_onDraw = [](FrameId frame, char) { FrDestroy(frame); };
    EXPECT_EQ(Draw(), "a0 | a4 | c0");
    EXPECT_EQ(Draw(), "");
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(FrCacheTest, ASteadyPictureTakesNoMemory)
{
    const FrameId view = Add({'a'}, {0, 0, 100, 100}, FR_STYLE_VIEWPORT);
    for (char name = 'b'; name < 'z'; ++name)
        Add({name, 1 << 0 | 1 << 6}, {0, 0, 50, 50}, 0, view);
    device.layer.keepsPackets = false;
    EXPECT_EQ(CountSteadyAllocations(
                  [&]
                  {
                      FrLayoutPending();
                      FrContentUpdate(0.02f);
                      FrCacheRender(0.02f);
                      GrDeviceEndFrame(device.device);
                  }),
              0u);
}
#endif
