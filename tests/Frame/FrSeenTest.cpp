// Frames on the real layer: what the user sees at a place is what the mouse meets there.

#include "../../tools/font/GlyphWriter.h"
#include "Frame/SeenFixture.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Support/TestRoot.h"

#include <random>
#include <string>
#include <vector>

namespace
{
constexpr uint32_t PURE = 0xFF;     // blue of every frame, until something dims it

// In one colour, which tells its number.
class Plain : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_material.reset(GrBuildColorMaterialEx(ColorOf(in.Number()), GR_MATERIAL_OVERLAY, GR_TEX_ONE_LEVEL));
    }
    void Paint(const FrPaintMsg& in) { FrContentAddModel(Frame(), m_material.get(), in.rect, in.layer); }

    static constexpr uint32_t ColorOf(uint32_t number)
    {
        return 0xFF000000 | number % 8 * STEP << 16 | number / 8 * STEP << 8 | PURE;
    }
    // Textures keep fewer bits.
    static constexpr uint32_t NumberOf(uint32_t color)
    {
        return ((color >> 16 & 0xFF) + STEP / 2) / STEP + ((color >> 8 & 0xFF) + STEP / 2) / STEP * 8;
    }

private:
    static constexpr uint32_t STEP = 36;

    Owned<HGrMaterial> m_material;
};
constexpr FrRow<Plain> ROWS[] = {
    FrOn<FrCreateMsg, &Plain::Create>,
    FrOn<FrPaintMsg, &Plain::Paint>,
};
constinit const FrClass PLAIN = {.rows = ROWS};

class FrSeen : public SeenFixture
{
protected:
    uint32_t Random(uint32_t count) { return static_cast<uint32_t>(m_random() % count); }
    Vec2 RandomCorner() { return {float(Random(500)) - 50, float(Random(400)) - 50}; }

    void MakeFrames()
    {
        constexpr uint32_t STYLES[] = {0,
                                       0,
                                       0,
                                       FR_STYLE_VIEWPORT,
                                       FR_STYLE_WINDOW,
                                       FR_STYLE_HIDDEN,
                                       FR_STYLE_MODAL,
                                       FR_STYLE_MODAL | FR_STYLE_WINDOW};
        m_frames = {FR_ROOT};
        for (uint32_t i = 1; i <= FRAMES; ++i)
        {
            // Few are modal, since nothing below them is hit.
            const uint32_t style = STYLES[Random(Random(8) ? 6 : 8)];
            const FrameId frame = FrCreate(m_frames[Random(i)], {.proc = &PLAIN, .style = style, .parameter = i});
            FrSetPlacement(frame, RectFromPosSize(RandomCorner(), {float(20 + Random(300)), float(20 + Random(300))}));
            FrSetDrawOrder(frame, static_cast<int32_t>(Random(3) * FRAMES + i));     // equal ones are drawn together
            if (Random(5) == 0)
                FrSetChildOffset(frame, {float(Random(60)), float(Random(60))});
            m_frames.push_back(frame);
        }
    }

    void ChangeOne()
    {
        const uint32_t number = 1 + Random(FRAMES);
        const FrameId frame = m_frames[number];
        switch (Random(5))
        {
        case 0:
            FrSetPosition(frame, RandomCorner());
            break;
        case 1:
            FrSetChildOffset(frame, {float(Random(60)), float(Random(60))});
            break;
        case 2:
            FrShow(frame, !FrIsShown(frame));
            break;
        case 3:
            FrActivate(frame);
            break;
        default:
            FrSetDrawOrder(frame, static_cast<int32_t>(Random(3) * FRAMES + number));
            break;
        }
    }

    // Answers how many of the points met a frame.
    uint32_t Compare(uint32_t points)
    {
        uint32_t hits = 0;
        const std::vector<uint32_t> pixels = Draw();
        for (uint32_t i = 0; i < points; ++i)
        {
            const uint32_t x = 1 + Random(SCREEN.width - 2), y = 1 + Random(SCREEN.height - 2);
            const uint32_t* pixel = &pixels[y * SCREEN.width + x];
            if (pixel[-1] != *pixel || pixel[1] != *pixel || *(pixel - SCREEN.width) != *pixel ||
                pixel[SCREEN.width] != *pixel)
                continue;     // edges move to whole pixels
            const EvtMouse mouse = {
                0, 0, (float(x) + 0.5f) / float(SCREEN.width), 1 - (float(y) + 0.5f) / float(SCREEN.height), 0, 0};
            const FrFrame* hit = FrMouseFind(mouse, FR_MOUSE_HOVER).frame;
            const size_t number = hit ? std::ranges::find(m_frames, hit->id) - m_frames.begin() : 0;
            hits += number > 0;
            const uint32_t seen = (*pixel & 0xFF) == PURE ? Plain::NumberOf(*pixel) : 0;
            EXPECT_EQ(seen, number) << "at " << x << ", " << y;
        }
        return hits;
    }

private:
    static constexpr uint32_t FRAMES = 40;

    std::mt19937 m_random{5};
    std::vector<FrameId> m_frames;
};
}

// Also after changes, of which the frame system draws anew only what it must.
TEST_F(FrSeen, WhatIsSeenIsWhatIsHit)
{
    constexpr uint32_t TREES = 12, PICTURES = 4, POINTS = 1000;
    uint32_t hits = 0;
    for (uint32_t tree = 0; tree < TREES && !HasFailure(); ++tree)
    {
        MakeFrames();
        for (uint32_t picture = 0; picture < PICTURES; ++picture)
        {
            SCOPED_TRACE("tree " + std::to_string(tree) + ", picture " + std::to_string(picture));
            for (uint32_t i = 0; i < picture * 2; ++i)
                ChangeOne();
            hits += Compare(POINTS);
        }
        FrDestroyChildren(FR_ROOT);
    }
    EXPECT_GT(hits, TREES * PICTURES * POINTS / 6);
}

// Else what clips its children cuts the last sign.
TEST_F(FrSeen, TextFillsJustTheRoomThatItNeeds)
{
    struct Writer : CtlInstance
    {
        void Build(const FrBuildMsg& in) { FrContentAddText(Frame(), {.text = u"000", .rect = in.rect}); }
    };
    static constexpr FrRow<Writer> ROWS[] = {FrOn<FrBuildMsg, &Writer::Build>};
    static constinit const FrClass WRITER = {.rows = ROWS};

    // A zero is a full box.
    constexpr uint32_t SIDE = 6, CELL = 14, X = 90;
    const TestRoot root;
    GlyphWriter writer;
    writer.Write({0, SIDE, SIDE, std::vector<uint8_t>(SIDE * SIDE, 15)});
    root.Write("digits", std::string(writer.Bytes().begin(), writer.Bytes().end()));
    const FrFontRange ranges[] = {{u'0', u'0' + 1, u"C:\\digits"}};
    FrFontDefine(0, 0, 0, {0, CELL, CELL, ranges});

    const FrameId frame = FrCreate(FR_ROOT, {.proc = &WRITER});
    FrSetPlacement(frame, {X * FrGetPixelSize(), 0, 400, 400});
    const std::vector<uint32_t> pixels = Draw();
    uint32_t first = SCREEN.width, last = 0;
    for (uint32_t i = 0; i < pixels.size(); ++i)
        if (pixels[i] & 0xFFFFFF)
        {
            first = std::min(first, i % SCREEN.width);
            last = std::max(last, i % SCREEN.width);
        }
    EXPECT_EQ(first, X);
    EXPECT_EQ(last, X + 3 * SIDE - 1);
    FrFontRelease();
}

// Also where it is all of one colour, as the sea of a map.
TEST_F(FrSeen, WhatFadesLetsOneSeeThrough)
{
    struct Sea : CtlInstance
    {
        void Build(const FrBuildMsg& in)
        {
            if (in.Has(0))
                FrContentAddModel(Frame(), FrModelColorMaterial(0xFFFFFFFF), in.rect, 0);
        }
    };
    static constexpr FrRow<Sea> ROWS[] = {FrOn<FrBuildMsg, &Sea::Build>};
    static constinit const FrClass SEA = {.rows = ROWS};
    const FrameId frame = FrCreate(FR_ROOT, {.proc = &SEA, .style = FR_STYLE_FILL});
    const auto brightness = [&] { return Draw()[SCREEN.width * SCREEN.height / 2 + SCREEN.width / 2] & 0xFF; };
    EXPECT_EQ(brightness(), 0xFFu);
    FrSetAlpha(frame, 0.5f);
    EXPECT_NEAR(static_cast<int>(brightness()), 0x80, 2);
}
