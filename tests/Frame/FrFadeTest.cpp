#include "Frame/ShapeFixture.h"

using FrFadeTest = ShapeFixture;

TEST_F(FrFadeTest, ChildrenFadeWithTheirParentButWindowsDont)
{
    const FrameId parent = Add({'a'}), child = Add({'b'}, {0, 0, 10, 10}, 0, parent);
    const FrameId window = Add({'w'}, {0, 0, 10, 10}, FR_STYLE_WINDOW, parent);
    Draw();
    FrSetAlpha(parent, 0.5f);
    FrSetAlpha(child, 0.5f);
    EXPECT_EQ(Draw(), "a0@128 | b0@64 | w0");
    EXPECT_FLOAT_EQ(FrGetAlpha(child), 0.5f);
    FrInvalidate(child);
    EXPECT_EQ(Draw(), "a0@128 | b0@64 | w0") << "new models, too";
    FrSetAlpha(window, 0.25f);
    FrSetAlpha(parent, 1);
    EXPECT_EQ(Draw(), "a0 | b0@128 | w0@64");

    // What can't be seen any more is hidden.
    FrSetAlpha(parent, 0.001f);
    EXPECT_FALSE(FrIsVisible(child));
    EXPECT_EQ(Draw(), "");
    FrSetAlpha(parent, 1);
    EXPECT_EQ(Draw(), "a0 | b0@128 | w0@64");
}

TEST_F(FrFadeTest, WhatShinesThroughDoesSoAfterAFade)
{
    const FrameId frame = Add({'a'});
    HGrModel pane = nullptr;     // the frame's, which keeps it
    Shape::s_onBuild = [&](FrameId built, char)
    {
        pane = FrContentAddModel(built, Shape::s_material.get(), {0, 0, 10, 10}, 0);
        GrModelSetId(pane, 'p' << 8);
        GrModelSetAlpha(pane, 100);
    };
    EXPECT_EQ(Draw(), "a0 p0@100");
    FrFade(frame, 0, 1, 0.5f, 1);
    EXPECT_EQ(Draw(1), "a0@128 p0@50");
    GrModelSetColor(pane, 0xC8FF0000);
    EXPECT_EQ(Draw(), "a0@128 p0@100");
    FrSetAlpha(frame, 1);
    EXPECT_EQ(Draw(), "a0 p0@200");
}

TEST_F(FrFadeTest, FadesGoOnFromThePresentAlpha)
{
    const FrameId frame = Add({'a'});
    Draw();
    struct Case
    {
        float alpha;
        uint32_t flags;
        float start, end, seconds, step, then;
    };
    for (const Case& fade : std::initializer_list<Case>{
             {1, FR_FADE_JUMP, 0, 1, 2, 0.5f, 0.25f},
             {0.5f, 0, 0, 1, 2, 0.5f, 0.75f},
             {0.5f, 0, 0, 1, 2, 1, 1},
             {0.5f, 0, 1, 0, 1, 0.25f, 0.25f},
             {1, 0, 0.5f, 0.5f, 9, 0.01f, 0.5f},
             {1, 0, 0, 0.25f, 0, 0, 0.25f},
         })
    {
        FrSetAlpha(frame, fade.alpha);
        FrFade(frame, fade.flags, fade.start, fade.end, fade.seconds);
        Draw(fade.step);
        EXPECT_FLOAT_EQ(FrGetAlpha(frame), fade.then) << fade.start << " to " << fade.end;
    }
}

TEST_F(FrFadeTest, AFrameEndsInThePictureAfterItsFade)
{
    const FrameId frame = Add({'a'}), saved = Add({'b'});
    FrFade(frame, FR_FADE_DESTROY | FR_FADE_FOCUS, 1, 0.5f, 1);
    FrFade(saved, FR_FADE_DESTROY, 1, 0.5f, 1);
    Draw(0.5f);
    EXPECT_EQ(Draw(0.5f), "a0@128 b0@128");
    EXPECT_EQ(FrGetKeyFocus(), frame);
    FrFade(saved, 0, 0, 1, 1);
    Draw(0.1f);
    EXPECT_FALSE(FrIsValid(frame));
    EXPECT_TRUE(FrIsValid(saved));
}

TEST_F(FrFadeTest, TheCaretBlinksWhileItsFrameHasTheFocus)
{
    const FrameId frame = Add({'a', 1 << 0 | 1 << FR_LAYER_CARET});
    EXPECT_EQ(Draw(), "a0");
    FrStateChange(*FrFind(frame), FR_STATE_FOCUSED);
    EXPECT_EQ(Draw(0.4f), "a0 | a7");
    FrInvalidate(frame);
    EXPECT_EQ(Draw(), "a0 | a7");
    EXPECT_EQ(Draw(0.2f), "a0");
    FrInvalidate(frame);
    EXPECT_EQ(Draw(0.4f), "a0");
    EXPECT_EQ(Draw(0.2f), "a0 | a7");
    FrStateChange(*FrFind(frame), 0, FR_STATE_FOCUSED);
    EXPECT_EQ(Draw(0.6f), "a0");
}

TEST_F(FrFadeTest, AModalFrameDimsAllBelowIt)
{
    Add({'a'});
    const FrameId modal = Add({'m'}, {0, 0, 10, 10}, FR_STYLE_MODAL | FR_STYLE_WINDOW);
    Add({'b'}, {0, 0, 10, 10}, 0, modal);
    EXPECT_EQ(Draw(0), "a0 | dim@0 | m0 | b0");
    EXPECT_EQ(Draw(0.125f), "a0 | dim@38 | m0 | b0");
    EXPECT_EQ(Draw(1), "a0 | dim@51 | m0 | b0");
    FrInvalidate(modal);
    EXPECT_EQ(Draw(1), "a0 | dim@51 | m0 | b0");
    FrDestroy(modal);
    EXPECT_EQ(Draw(1), "a0");
}

// Classes that fade by themselves are told, and their models left alone.
TEST_F(FrFadeTest, ClassesCanFadeByThemselves)
{
    struct Own : CtlInstance
    {
        void Fade(const FrAlphaMsg& in) { FrameFixture::Note(std::to_string(in.alpha)); }
    };
    static constexpr FrRow<Own> ROWS[] = {FrOn<FrAlphaMsg, &Own::Fade>};
    static constinit const FrClass OWN = {.rows = ROWS, .base = &SHAPE};
    const FrameId frame = FrCreate(FR_ROOT, {.proc = &OWN, .parameter = ShapeParam{'a'}});
    FrSetPlacement(frame, {0, 0, 10, 10});
    FrSetOwnAlpha(frame, true);
    Draw();
    TakeTrace();
    FrSetAlpha(frame, 0.5f);
    FrSetAlpha(frame, 0.5f);
    EXPECT_EQ(TakeTrace(), "0.500000");
    FrInvalidate(frame);
    EXPECT_EQ(Draw(), "a0");
}
