// What is seen is what is hit: random frames, each of one colour, on the real layer.
#include "Device/SmallScreen.h"
#include "Frame/FrameFixture.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrTex.h"

#include <random>
#include <vector>

namespace
{
constexpr ImgSize WINDOW_SIZE = {800, 600};     // in pixels
constexpr int TREES = 12, CHANGES = 4, POINTS = 300;
constexpr uint32_t FRAMES = 26, MOST_MODAL = 2;
constexpr uint32_t NOTHING = 0xFF000000;

// Colours that none of them becomes when it is dimmed once or twice.
uint32_t ColorOf(uint32_t frame)
{
    constexpr uint32_t LEVELS[] = {85, 170, 255};
    return 0xFF000000 | LEVELS[frame % 3] << 16 | LEVELS[frame / 3 % 3] << 8 | LEVELS[frame / 9 % 3];
}

// The device may round a little.
bool IsAlike(uint32_t a, uint32_t b)
{
    for (int shift = 0; shift < 24; shift += 8)
        if (std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)) > 2)
            return false;
    return true;
}

class Plain : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_material.reset(GrBuildColorMaterialEx(in.Number(), GR_MATERIAL_OVERLAY, GR_TEX_ONE_LEVEL));
        m_layer = in.Number() % 5 * 2;
    }
    void Build(const FrBuildMsg& in) { FrContentAddModel(Frame(), m_material.get(), in.rect, m_layer); }

private:
    Owned<HGrMaterial> m_material;
    uint32_t m_layer = 0;
};
constexpr FrRow<Plain> ROWS[] = {
    FrOn<FrCreateMsg, &Plain::Create>,
    FrOn<FrBuildMsg, &Plain::Build>,
};
constinit const FrClass PLAIN = {.rows = ROWS};

class FrPictureTest : public SmallScreen
{
protected:
    void SetUp() override
    {
        SmallScreen::SetUp();
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_WIDTH, WINDOW_SIZE.width);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_HEIGHT, WINDOW_SIZE.height);
        ASSERT_TRUE(GrDeviceApplySettings(device));
        FrCreateRoot();
        FrSetScreenSize(WINDOW_SIZE);
    }
    void TearDown() override
    {
        FrDestroyRoot();
        SmallScreen::TearDown();
    }

    uint32_t Random(uint32_t count) { return m_random() % count; }

    // Edges lie between pixels, also when the frame stands in the middle: none is half covered.
    Vec2 RandomPlace()
    {
        return Vec2{float(Random(WINDOW_SIZE.width)) - 50, float(Random(WINDOW_SIZE.height)) - 50} * FrGetPixelSize();
    }
    Rect RandomRect()
    {
        const Vec2 half = Vec2{float(10 + Random(200)), float(10 + Random(200))} * FrGetPixelSize();
        return RectFromPosSize(RandomPlace(), half * 2);
    }
    Vec2 RandomOffset()
    {
        constexpr float WHOLE_PIXELS = 10;     // and whole units
        return Vec2{float(Random(10)), float(Random(10)) - 5} * WHOLE_PIXELS;
    }

    // Siblings may lie over each other, so each has a priority of its own.
    void MakeTree()
    {
        m_frames = {FR_ROOT};
        uint32_t modal = 0;
        for (uint32_t i = 0; i < FRAMES; ++i)
        {
            uint32_t style = Random(3) ? 0 : uint32_t{FR_STYLE_VIEWPORT};
            if (Random(5) == 0)
                style |= FR_STYLE_WINDOW;
            if (Random(12) == 0 && modal < MOST_MODAL)
            {
                style |= FR_STYLE_MODAL;
                ++modal;
            }
            const FrameId parent = m_frames[Random(uint32_t(m_frames.size()))];
            const FrameId frame = FrCreate(parent, {.proc = &PLAIN, .style = style, .parameter = ColorOf(i)});
            FrSetPlacement(frame, RandomRect());
            FrSetDrawOrder(frame, int32_t(i * 37 % 100));
            FrSetUserValue(frame, ColorOf(i));
            m_frames.push_back(frame);
        }
    }

    void Change()
    {
        const FrameId frame = m_frames[1 + Random(FRAMES)];
        switch (Random(6))
        {
        case 0:
            FrSetPlacement(frame, RandomRect());
            break;
        case 1:
            FrSetChildOffset(frame, RandomOffset());
            break;
        case 2:
            FrShow(frame, !FrIsShown(frame));
            break;
        case 3:
            FrActivate(frame);
            break;
        case 4:
            FrSetDrawOrder(frame, int32_t(100 + Random(1'000'000)));
            break;
        default:
            FrSetPosition(frame, RandomPlace());
            break;
        }
    }

    void Draw()
    {
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, NOTHING);
        FrLayoutPending();
        FrContentUpdate(1);
        FrCacheRender(1);
        m_picture.resize(size_t{WINDOW_SIZE.width} * WINDOW_SIZE.height);
        GrDeviceCaptureBackBuffer(device, IMG_ARGB_8888, {WINDOW_SIZE.width, WINDOW_SIZE.height}, m_picture.data());
        GrDeviceEndFrame(device);
    }

    // The uppermost frame there, unless a modal one lies between.
    static uint32_t HitColor(Vec2 point)
    {
        const std::span<FrFrame* const> frames = FrCacheGetHitList();
        for (size_t i = frames.size(); i-- > 0;)
        {
            if (FrRectHitTest(*frames[i], point) != FrZone::NONE)
                return frames[i]->id == FR_ROOT ? NOTHING : frames[i]->userValue;
            if (frames[i]->style & FR_STYLE_MODAL)
                break;
        }
        return 0;
    }

    bool IsColorOfFrame(uint32_t color) const
    {
        for (uint32_t i = 0; i < FRAMES; ++i)
            if (IsAlike(ColorOf(i), color))
                return true;
        return false;
    }

    std::mt19937 m_random{5};
    std::vector<FrameId> m_frames;
    std::vector<uint32_t> m_picture;
};
}

TEST_F(FrPictureTest, WhatIsSeenIsWhatIsHit)
{
    uint32_t hits = 0;
    for (int tree = 0; tree < TREES; ++tree)
    {
        FrDestroyChildren(FR_ROOT);
        MakeTree();
        for (int change = 0; change < CHANGES; ++change)
        {
            for (int i = 0; i < change * 3; ++i)
                Change();
            Draw();
            for (int i = 0; i < POINTS; ++i)
            {
                const uint32_t x = Random(WINDOW_SIZE.width), y = Random(WINDOW_SIZE.height);
                const uint32_t seen = m_picture[size_t{y} * WINDOW_SIZE.width + x];
                const uint32_t hit =
                    HitColor(Vec2{float(x) + 0.5f, float(WINDOW_SIZE.height - y) - 0.5f} * FrGetPixelSize());
                hits += hit > NOTHING;
                if (hit ? !IsAlike(seen, hit) : IsColorOfFrame(seen))
                {
                    ADD_FAILURE() << "tree " << tree << ", change " << change << ", at " << x << ", " << y << std::hex
                                  << ": seen " << seen << ", hit " << hit;
                    return;
                }
            }
        }
    }
    EXPECT_GT(hits, uint32_t(TREES * CHANGES * POINTS / 10));
}
