#include "Frame/FrameFixture.h"

#include "Core/TestDevice.h"
#include "Core/TestImage.h"
#include "Support/TestRoot.h"

namespace
{
constexpr uint32_t RED = 0xFFFF0000, BLUE = 0xFF0000FF, CLEAR = 0;

class FrCursorTest : public FrameFixture
{
protected:
    FrCursorTest()
    {
        WriteImage("red", [](uint32_t, uint32_t) { return RED; });
        WriteImage("mark", [](uint32_t x, uint32_t) { return x < 16 ? BLUE : CLEAR; });
    }
    void SetUp() override
    {
        FrameFixture::SetUp();
        SetCaps(DDI_CAP_HARDWARE);
        FrCursorInit();
        Show();
    }
    void TearDown() override
    {
        FrameFixture::TearDown();
        FrCursorRelease();
    }

    void SetCaps(uint32_t caps)
    {
        m_device.layer.answer = [caps](uint32_t, const DdiPacket& packet)
        {
            if (packet.op == DdiOp::ENUMERATE)
                *DdiAs<DdiEnumerate>(packet).caps = caps;
            return DdiResult::OK;
        };
    }

    // Where the model that was drawn has its corner; nowhere without one.
    Vec2 DrawnAt()
    {
        GrDeviceFlush(m_device.device);
        for (const DdiRecorder::Packet& packet : m_device.layer.Take(DdiOp::DRAW_GEOSET))
        {
            const DdiDrawPart& part = packet.Draw();
            const GrMatrix& matrix = *m_device.layer.Callbacks()->modelGetTransforms(part.model, part.part);
            return {matrix.rows[0][3], matrix.rows[1][3]};
        }
        return {};
    }

    // What the device got since the last time: the hot spot, and the colours of two pixels of the image.
    struct Shown
    {
        bool isNew = false;
        ImgPoint hotSpot = {};
        uint32_t left = 0, right = 0;
        bool operator==(const Shown&) const = default;
    };
    Shown Show()
    {
        FrCursorApplyHardware();
        GrDeviceFlush(m_device.device);
        Shown shown;
        for (const DdiRecorder::Packet& packet : m_device.layer.Take(DdiOp::CURSOR))
        {
            const DdiCursor& cursor = *packet.As<DdiCursor>();
            shown = {true, {uint32_t(cursor.hotSpotX), uint32_t(cursor.hotSpotY)}};
            if (cursor.texture == GR_ID_NONE)
                continue;
            std::vector<uint32_t> pixels(32 * 32);
            DdiTextureBlt(cursor.texture, pixels.data(), {IMG_ARGB_8888, 32 * 4, 0});
            shown.left = pixels[31 * 32];
            shown.right = pixels[31 * 32 + 31];
        }
        return shown;
    }

private:
    void WriteImage(const std::string& name, const TestImage::Color& color)
    {
        Array<uint8_t> bytes;
        ASSERT_TRUE(GrImageEncode(bytes, u".tga", TestImage({32, 32}, color).view));
        m_root.Write(name + ".tga", std::string(bytes.begin(), bytes.end()));
    }

    TestRoot m_root;
    TestDevice m_device;
};
}

TEST_F(FrCursorTest, FramesShowTheirOwnCursorWhileTheMouseIsOverThem)
{
    FrCursorRegister(FrCursor::HAND, u"C:\\red.tga", {8, 0});
    EXPECT_FALSE(Show().isNew);
    const FrameId frame = FrCreate(FR_ROOT, {}), plain = FrCreate(FR_ROOT, {});
    FrCursorSetStandard(frame, FrCursor::HAND);
    EXPECT_FALSE(Show().isNew);

    FrCursorSelect(FrFind(frame));
    EXPECT_EQ(Show(), (Shown{true, {8, 0}, RED, RED}));
    FrCursorSelect(FrFind(plain));
    EXPECT_EQ(Show(), (Shown{true, {0, 0}, CLEAR, CLEAR})) << "the pointer";

    // Marks lie over the frame's image; it falls back to the pointer when it has none any more.
    FrCursorSelect(FrFind(frame));
    FrCursorSetNamed(frame, u"C:\\mark.tga");
    EXPECT_EQ(Show(), (Shown{true, {8, 0}, BLUE, RED}));
    FrCursorSetDefault(FrCursor::HAND);
    EXPECT_FALSE(Show().isNew) << "a frame has chosen";
    FrCursorReset(frame);
    EXPECT_EQ(Show(), (Shown{true, {0, 0}, CLEAR, CLEAR}));
    FrDestroy(frame);
    EXPECT_EQ(Show(), (Shown{true, {8, 0}, RED, RED})) << "the default one";
}

TEST_F(FrCursorTest, AnImageIsShownAtOnceAndAMissingOneLeavesThePointer)
{
    const FrameId frame = FrCreate(FR_ROOT, {});
    FrCursorSetImage(frame, u"C:\\red.tga", {31, 31});
    EXPECT_EQ(Show(), (Shown{true, {31, 31}, RED, RED}));
    FrCursorSetImage(frame, u"C:\\missing.tga");
    EXPECT_EQ(Show(), (Shown{true, {0, 0}, RED, RED}));
    FrCursorRegister(FrCursor::POINTER, u"C:\\missing.tga");
    FrCursorReset(frame);
    EXPECT_EQ(Show(), (Shown{true, {0, 0}, CLEAR, CLEAR}));
}

TEST_F(FrCursorTest, WhatIsHiddenTwiceIsShownAfterTheSecondCall)
{
    FrCursorShow(false);
    EXPECT_TRUE(Show().isNew) << "taken from the device";
    FrCursorShow(false);
    FrCursorShow(true);
    EXPECT_FALSE(Show().isNew);
    FrCursorShow(true);
    EXPECT_TRUE(Show().isNew);
}

// Without a cursor of the device a quad is drawn, whose hot spot lies where the mouse is.
TEST_F(FrCursorTest, IsDrawnWhereTheDeviceHasNone)
{
    FrCursorRelease();
    SetCaps(0);
    FrSetScreenSize({1024, 768});
    FrLayoutPending();
    FrCursorRegister(FrCursor::POINTER, u"C:\\red.tga", {8, 4});
    FrCursorFollowMouse({0.5f, 0.25f});
    EXPECT_FALSE(Show().isNew);
    FrCursorDrawSoftware();
    const Vec2 corner = DrawnAt();
    const float pixel = FrGetPixelSize();
    const FrArea screen = FrGetScreenSize();
    EXPECT_FLOAT_EQ(corner.x, screen.width / 2 - 8.5f * pixel);
    EXPECT_FLOAT_EQ(corner.y, screen.height / 4 - 27.5f * pixel);

    FrCursorShow(false);
    FrCursorDrawSoftware();
    EXPECT_EQ(DrawnAt(), Vec2{}) << "nothing";
}
