#include "Frame/ShapeFixture.h"

#include "Support/CheckRecorder.h"

using FrContentTest = ShapeFixture;

TEST_F(FrContentTest, OnlyWhatIsInvalidIsBuilt)
{
    const FrameId frame = Add({'a', 1 << 0 | 1 << 5});
    EXPECT_EQ(Draw(), "a0 | a5");
    EXPECT_EQ(TakeTrace(), "a:paint a:-1");
    EXPECT_EQ(Draw(), "a0 | a5");
    EXPECT_EQ(TakeTrace(), "") << "nothing has changed";

    FrInvalidateMask(frame, 1 << 5);
    EXPECT_EQ(Draw(), "a0 | a5");
    EXPECT_EQ(TakeTrace(), "a:32");
    FrSetPosition(frame, {50, 50});
    EXPECT_EQ(Draw(), "a0 | a5");
    EXPECT_EQ(TakeTrace(), "") << "it has only moved";
    FrSetWidth(frame, 50);
    EXPECT_EQ(Draw(), "a0 | a5");
    EXPECT_EQ(TakeTrace(), "a:paint a:-1");
}

TEST_F(FrContentTest, HiddenFramesShowNothingAndAreBuiltWhenTheyComeBack)
{
    const FrameId parent = Add({'a'});
    Add({'b'}, {0, 0, 10, 10}, 0, parent);
    Add({'c'}, {0, 0, 0, 10});
    EXPECT_EQ(Draw(), "a0 | b0");
    FrShow(parent, false);
    EXPECT_EQ(Draw(), "");
    FrInvalidate(parent);
    TakeTrace();
    EXPECT_EQ(Draw(), "");
    EXPECT_EQ(TakeTrace(), "");
    FrShow(parent, true);
    EXPECT_EQ(Draw(), "a0 | b0");
}

// One that invalidates itself or others while it is built comes back with the next picture, and isn't built for ever.
TEST_F(FrContentTest, WhatIsInvalidatedMeanwhileIsBuiltOnceInEachPicture)
{
    const FrameId first = Add({'a'}), last = Add({'b'});
    Shape::s_onBuild = [&](FrameId frame, char)
    {
        FrInvalidateMask(frame, 1 << 4);
        FrInvalidateMask(frame == first ? last : first, 1 << 5);
    };
    Draw();
    EXPECT_EQ(TakeTrace(), "a:paint a:-1 b:paint b:-1");
    Draw();
    EXPECT_EQ(TakeTrace(), "a:48 b:48");
    Shape::s_onBuild = {};
    Draw();
    EXPECT_EQ(TakeTrace(), "a:48 b:16");
    Draw();
    EXPECT_EQ(TakeTrace(), "");
}

TEST_F(FrContentTest, FramesMayEndWhileTheyAreBuilt)
{
    const FrameId first = Add({'a'}), last = Add({'b'});
    Shape::s_onBuild = [&](FrameId, char)
    {
        FrDestroy(last);
        FrDestroy(first);
        EXPECT_FALSE(FrContentAddRect(first, {0, 0, 1, 1}, 0xFFFFFFFF, 0));
    };
    EXPECT_EQ(Draw(), "");
    EXPECT_EQ(TakeTrace(), "a:paint a:-1");
}

TEST_F(FrContentTest, OnlyTheFrameThatIsBuiltTakesModels)
{
    const FrameId frame = Add({'a'}), other = Add({'b'});
    const Owned<HGrModel> model = FrModelOutline({0, 0, 9, 9}, 0xFFFFFFFF);
    const HGrModel models[] = {model.get()};
    Draw();
    FrInvalidateMask(frame, 1 << 3);
    Shape::s_onBuild = [&](FrameId, char)
    {
        FrContentAddModels(frame, models, 3);
        CheckRecorder checks;
        FrContentAddModels(frame, models, 0);
        FrContentAddModels(other, models, 3);
        FrContentAddModels(frame, models, FR_LAYERS);
        EXPECT_EQ(checks.Take(), 3u);
    };
    GrModelSetId(model.get(), 'm' << 8);
    EXPECT_EQ(Draw(), "a0 b0 | m0");
}

TEST_F(FrContentTest, EmptyLinesOfATextAreNothingToDraw)
{
    const FrameId frame = Add({'a'});
    Shape::s_onBuild = [&](FrameId, char)
    {
        for (const std::u16string_view text : {u"", u" ", u"one\n\nthree", u"\n"})
        {
            const FrContentText added = FrContentAddText(frame, {.text = text, .rect = {0, 0, 100, 100}});
            EXPECT_EQ(added.layout.consumed, text.size());
        }
    };
    Draw();
}
