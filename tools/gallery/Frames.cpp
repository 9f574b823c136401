#include "Scene.h"

#include "Graphics/Core/GrTex.h"
#include "Graphics/Image/GrImage.h"
#include "Ui/Frame/FrInt.h"
#include "Win/File.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

// Frames with what they can show: panels, texts in every alignment, outlines, cells of image lists, fades, and the
// backdrop of a modal window.

namespace
{
constexpr ImgSize FRAMES_SIZE = {800, 600};
constexpr uint32_t PANEL_LAYER = 0, PICTURE_LAYER = 4;

// A picture of a panel with round corners, in a file as all pictures of panels are.
class PanelPicture
{
public:
    static constexpr uint32_t SIDE = 32;

    PanelPicture()
    {
        const ImgView image = {GrImageAlloc(IMG_ARGB_8888, {SIDE, SIDE}, 1), nullptr, IMG_ARGB_8888, {SIDE, SIDE}, 1};
        for (uint32_t i = 0; i < SIDE * SIDE; ++i)
            reinterpret_cast<uint32_t*>(image.levels[0])[i] = ColorAt(i % SIDE, i / SIDE);
        Array<uint8_t> bytes;
        GrImageEncode(bytes, u".tga", image);
        GrImageFree(image.levels);
        std::ofstream(m_path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.Data()), bytes.Count());
        m_name = WinPathFromHost(m_path.string());
    }
    ~PanelPicture() { std::filesystem::remove(m_path); }

    FrTexture Get() const { return {m_name.c_str(), {SIDE, SIDE}}; }

private:
    static uint32_t ColorAt(uint32_t x, uint32_t y)
    {
        constexpr float RADIUS = 8, HALF = SIDE / 2;
        const auto beyond = [](uint32_t at)
        { return std::max(std::abs(float(at) + 0.5f - HALF) - HALF + RADIUS, 0.0f); };
        const float edge = RADIUS - std::hypot(beyond(x), beyond(y));     // how far inside
        const auto alpha = uint32_t(std::clamp(edge, 0.0f, 1.0f) * 255);
        return alpha << 24 | (edge < 2 ? 0xC8A060 : y < SIDE / 2 ? 0x38485C : 0x303E50);
    }

    std::filesystem::path m_path = TemporaryFile("panel.tga");
    std::u16string m_name;
};
const PanelPicture& GetPanelPicture()
{
    static const PanelPicture picture;
    return picture;
}

// --- Classes ---

// A panel with a text.
struct PanelParam
{
    const char16_t* text;
    uint32_t flags = 0;     // FrTextFlags
    uint32_t style = 0;
};
class Panel : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { m_param = in.Get<PanelParam>(); }
    void Build(const FrBuildMsg& in)
    {
        constexpr float MARGIN = 7;
        const Rect& rect = in.rect;
        FrContentAddTextureFramed(Frame(), GetPanelPicture().Get(), rect, PANEL_LAYER);
        FrContentAddText(Frame(), {.text = m_param.text,
                                   .rect = {rect.x0 + MARGIN, rect.y0 + MARGIN, rect.x1 - MARGIN, rect.y1 - MARGIN},
                                   .flags = m_param.flags,
                                   .style = m_param.style});
    }

private:
    PanelParam m_param{};
};
constexpr FrRow<Panel> PANEL_ROWS[] = {
    FrOn<FrCreateMsg, &Panel::Create>,
    FrOn<FrBuildMsg, &Panel::Build>,
};
constinit const FrClass PANEL = {.rows = PANEL_ROWS};

// Outlines of several patterns, one within the other.
class Outlines : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        constexpr float GAP = 6;
        Rect rect = in.rect;
        for (const uint32_t pattern : {0xFFFFFFFFu, 0xFCFCFCFCu, 0xF0F0F0F0u, 0xCCCCCCCCu, 0xAAAAAAAAu})
        {
            FrContentAddRect(Frame(), rect, 0xFFF0D080, PICTURE_LAYER, pattern);
            rect = {rect.x0 + GAP, rect.y0 + GAP, rect.x1 - GAP, rect.y1 - GAP};
        }
    }
};
constexpr FrRow<Outlines> OUTLINE_ROWS[] = {
    FrOn<FrBuildMsg, &Outlines::Build>,
};
constinit const FrClass OUTLINES = {.rows = OUTLINE_ROWS};

// Cells of an image list in a row: discs, and every other one with a mark in the second layer.
class Icons : public CtlInstance
{
public:
    void Create()
    {
        FrImageListAddPage(m_list.get(), LAYER);
        for (uint32_t i = 0; i < std::size(COLORS); ++i)
        {
            const uint32_t cell = FrImageListAllocCell(m_list.get());
            FrImageListBlitTexture(m_list.get(), cell, MakeDisc(SIDE / 2 - 1, COLORS[i]).get());
            if (i % 2)
                FrImageListBlitTexture(m_list.get(), cell, MakeDisc(SIDE / 5, 0xFFFFFF).get(), {}, FR_IMAGE_SECOND);
        }
    }
    void Build()
    {
        const float side = SIDE * FrGetPixelSize();
        for (uint32_t i = 0; i < std::size(COLORS); ++i)
        {
            const Vec2 corner = FrSnapPointToPixel({float(i * (SIDE + 6)), 0});
            FrContentAddImageListCell(Frame(), m_list.get(), i, RectFromPosSize(corner, {side, side}), PICTURE_LAYER);
        }
    }

private:
    static constexpr uint32_t COLORS[] = {0xE04838, 0xE89830, 0xE8D848, 0x58B850, 0x4890D8, 0x8860C8};
    static constexpr uint32_t SIDE = 28;
    static constexpr FrImageLayer LAYER = {IMG_ARGB_8888};

    static Owned<HGrTexture> MakeDisc(uint32_t radius, uint32_t rgb)
    {
        constexpr float MIDDLE = SIDE / 2.0f;
        std::vector<uint32_t> pixels(32 * 32);
        for (uint32_t i = 0; i < pixels.size(); ++i)
        {
            const float distance = std::hypot(float(i % 32) + 0.5f - MIDDLE, float(i / 32) + 0.5f - MIDDLE);
            pixels[i] = uint32_t(std::clamp(float(radius) - distance, 0.0f, 1.0f) * 255) << 24 | rgb;
        }
        auto* level = reinterpret_cast<uint8_t*>(pixels.data());
        return Owned<HGrTexture>(GrTextureCreate({&level, nullptr, IMG_ARGB_8888, {32, 32}, 1, nullptr}));
    }

    Owned<HFrameImageList> m_list = FrImageListCreate(LAYER, {SIDE, SIDE});
};
constexpr FrRow<Icons> ICON_ROWS[] = {
    FrOn<FrCreateMsg, &Icons::Create>,
    FrOn<FrBuildMsg, &Icons::Build>,
};
constinit const FrClass ICONS = {.rows = ICON_ROWS};

// --- The scene ---

class Frames : public Scene
{
public:
    Frames()
    {
        FrFontDefineTables();
        FrCreateRoot();
        FrSetScreenSize(FRAMES_SIZE);

        AddTexts();
        AddList();
        Add({600, 540, 760, 640}, {.proc = &OUTLINES});
        Add({600, 495, 800, 525}, {.proc = &ICONS});
        AddWindows();
    }
    ~Frames() override
    {
        FrDestroyRoot();
        FrFontRelease();
    }

    void Draw(HGrDevice, float seconds) override
    {
        FrLayoutPending();
        FrContentUpdate(seconds);
        FrCacheRender(seconds);
    }

private:
    static FrameId Add(const Rect& rect, const FrNew& frame, FrameId parent = FR_ROOT)
    {
        const FrameId made = FrCreate(parent, frame);
        FrSetPlacement(made, rect);
        return made;
    }
    static FrameId AddPanel(const Rect& rect, const PanelParam& param, uint32_t style = 0, FrameId parent = FR_ROOT)
    {
        return Add(rect, {.proc = &PANEL, .style = style, .parameter = param}, parent);
    }

    // In every alignment, and in scripts that break in their own ways.
    static void AddTexts()
    {
        static constexpr const char16_t* TEXTS[] = {
            u"The traveller who crossed the wide valley before the rain came home late.",
            u"谷を越えて旅する人は、「橋が落ちた」と聞いて、ゆっくりと引き返した。",
            u"Où est l’élève naïf ? « À bientôt », dit-il ; puis il s’en alla.",
        };
        constexpr uint32_t ACROSS[] = {0, FR_TEXT_CENTRE, FR_TEXT_RIGHT}, DOWN[] = {0, FR_TEXT_MIDDLE, FR_TEXT_BOTTOM};
        for (uint32_t row = 0; row < 3; ++row)
            for (uint32_t column = 0; column < 3; ++column)
                AddPanel(RectFromPosSize({15 + 190.0f * float(column), 560 - 94.0f * float(row)}, {180, 86}),
                         {TEXTS[row], ACROSS[column] | DOWN[row]});
    }

    // Rows that are scrolled, and cut where their parent ends.
    static void AddList()
    {
        constexpr float ROW = 30;
        static constexpr const char16_t* NAMES[] = {u"First", u"Second", u"Third", u"Fourth", u"Fifth", u"Sixth"};
        const FrameId list = AddPanel({600, 310, 780, 470}, {u""});
        for (size_t i = 0; i < std::size(NAMES); ++i)
            AddPanel(RectFromPosSize({20, 120 - ROW * float(i)}, {200, ROW}), {NAMES[i], FR_TEXT_MIDDLE}, 0, list);
        FrSetChildOffset(list, {0, 45});
    }

    // Over each other, two of them more or less clear, and a modal one that dims all below it.
    static void AddWindows()
    {
        AddPanel({40, 60, 280, 220}, {u"The lowest window", 0, 7}, FR_STYLE_WINDOW);
        FrSetAlpha(AddPanel({160, 90, 400, 250}, {u"Half clear", FR_TEXT_RIGHT, 7}, FR_STYLE_WINDOW), 0.5f);
        FrFade(AddPanel({280, 30, 520, 190}, {u"Fading", FR_TEXT_CENTRE | FR_TEXT_MIDDLE, 7}, FR_STYLE_WINDOW), 0, 1,
               0.3f, 4);
        AddPanel({0, 0, 270, 50}, {u"A modal window", FR_TEXT_CENTRE | FR_TEXT_MIDDLE, 7},
                 FR_STYLE_WINDOW | FR_STYLE_MODAL);
    }

    Owned<HArchive> m_archive = OpenArchive();
};

const SceneEntry s_frames("frames", MakeSceneOfArchive<Frames>, FRAMES_SIZE);
}
