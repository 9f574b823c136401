#include "Ui/GameControls/Ctl3dModel.h"

#include "GameControls/SkinsFixture.h"
#include "Graphics/Core/GrDev.h"

namespace
{
class Ctl3dModelTest : public SkinsTest
{
protected:
    Ctl3dModelTest() : SkinsTest(CONTENT) {}

    static constexpr Rect PLACE = {0, 0, 100, 100};

    bool IsSeen(FrameId frame)
    {
        GrDeviceFlush(nullptr);
        m_device.layer.Take();
        FrSendMessage(frame, FrDrawMsg{0, {0, 0, 1, 1}});
        GrDeviceFlush(nullptr);
        return !m_device.layer.Take(DdiOp::DRAW_GEOSET).empty();
    }
};
}

TEST_F(Ctl3dModelTest, IsSeenInItsOwnLight)
{
    const FrameId frame = Add(Ctl3dModelProc, PLACE);
    FrSendMessage(frame, Ctl3dModelEyeMsg{{0, -200, -36}});
    FrSendMessage(frame, Ctl3dModelTargetMsg{{0, 0, -36}});
    EXPECT_FALSE(IsSeen(frame));
    constexpr FileId PERSON{420000}, ARRIVING{1};
    for (const FileId model : {PERSON, ARRIVING})
    {
        FrSendMessage(frame, Ctl3dModelMsg{model});
        for (const float intensity : {0.0f, 1.0f, 0.0f})
        {
            FrSendMessage(frame, Ctl3dModelLightMsg{{{0, 1, 0}, 0xFFFFFFFF, 0, 0xFFFFFFFF, intensity}});
            EXPECT_EQ(IsSeen(frame), intensity > 0 && model != ARRIVING);
        }
    }
}

TEST_F(Ctl3dModelTest, ADraggedOneLetsTheMouseThrough)
{
    Owned<HGrModel> model = FrModelQuad(PLACE, FrModelColorMaterial(0xFFFFFFFF));
    const FrameId dragged = Add(CtlDragModelProc, PLACE, 0, CtlDragModel{model.get()});
    model.reset();
    FrInvalidate(dragged);
    Show();
    constexpr uint32_t LAYER = 4;
    EXPECT_EQ(FrFind(dragged)->layers[LAYER].Count(), 1u) << "it outlives its maker's handle";
    Move(50, 50);
    EXPECT_FALSE(FrIsHovered(dragged));
    FrSendMessage(dragged, CtlDragModelMsg{});
    Show();
    EXPECT_EQ(FrFind(dragged)->layers[LAYER].Count(), 0u);
}
