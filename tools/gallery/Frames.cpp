#include "Scene.h"

#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Image/GrImage.h"
#include "Ui/Frame/FrInt.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

// Frames with what they can show: panels, texts in every alignment, outlines and cells of image lists.

namespace
{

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
        m_name = u"C:" + m_path.u16string();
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

    std::filesystem::path m_path = std::filesystem::temp_directory_path() / "ky-gallery-panel.tga";
    std::u16string m_name;
};
const PanelPicture& GetPanelPicture()
{
    static const PanelPicture picture;
    return picture;
}

using Models = Array<Owned<HGrModel>>;

// --- What frames show. Each procedure builds it for an area of that size. ---

// A panel with a text.
struct Panel
{
    const char16_t* text;
    uint32_t flags = 0;     // FrTextFlags
    uint32_t style = 0;

    void Build(FrameId frame, FrArea area, Models& models) const
    {
        constexpr float MARGIN = 7, BORDER = PanelPicture::SIDE / 3.0f;
        models.Append(FrModelNineSlice({0, 0, area.width, area.height}, GetPanelPicture().Get(),
                                       {BORDER, BORDER, BORDER, BORDER}));
        FrTextLayout(frame,
                     {.text = text,
                      .rect = {MARGIN, MARGIN, area.width - MARGIN, area.height - MARGIN},
                      .flags = flags,
                      .style = style},
                     &models);
    }
};

// Outlines of several patterns, one within the other.
struct Outlines
{
    void Build(FrameId, FrArea area, Models& models) const
    {
        constexpr float GAP = 6;
        float inset = 0;
        for (const uint32_t pattern : {0xFFFFFFFFu, 0xFCFCFCFCu, 0xF0F0F0F0u, 0xCCCCCCCCu, 0xAAAAAAAAu})
        {
            models.Append(FrModelOutline({inset, inset, area.width - inset, area.height - inset}, 0xFFF0D080, pattern));
            inset += GAP;
        }
    }
};

// Cells of an image list: discs, and every other one with a mark in the second layer.
struct Icons
{
    void Build(FrameId, FrArea, Models& models) const
    {
        constexpr uint32_t COLORS[] = {0xE04838, 0xE89830, 0xE8D848, 0x58B850, 0x4890D8, 0x8860C8};
        constexpr FrImageLayer LAYER = {IMG_ARGB_8888};
        const Owned<HFrameImageList> list = FrImageListCreate(LAYER, {SIDE, SIDE});
        FrImageListAddPage(list.get(), LAYER);
        for (uint32_t i = 0; i < std::size(COLORS); ++i)
        {
            const uint32_t cell = FrImageListAllocCell(list.get());
            FrImageListBlitTexture(list.get(), cell, MakeDisc(SIDE / 2 - 1, COLORS[i]).get());
            if (i % 2)
                FrImageListBlitTexture(list.get(), cell, MakeDisc(SIDE / 5, 0xFFFFFF).get(), {}, FR_IMAGE_SECOND);
            const FrImageCell shown = FrImageListGetCell(list.get(), cell);
            const Vec2 corner = FrSnapPointToPixel({float(i * (SIDE + 6)), 0});
            const float side = SIDE * FrGetPixelSize();
            models.Append(FrModelQuad(RectFromPosSize(corner, {side, side}), shown.material.get(), shown.texture));
        }
    }

private:
    static constexpr uint32_t SIDE = 28;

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
};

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
        Add(FR_ROOT, {600, 540, 760, 640}, Outlines{});
        Add(FR_ROOT, {600, 495, 800, 525}, Icons{});
        AddWindows();
    }
    ~Frames() override
    {
        m_shown.clear();
        FrDestroyRoot();
        FrFontRelease();
    }

    void Draw(HGrDevice device, float) override
    {
        FrLayoutPending();
        const FrArea screen = FrGetScreenSize();
        for (Shown& shown : m_shown)
        {
            const FrFrame& frame = *FrFind(shown.frame);
            if (shown.models.IsEmpty())
                shown.build(shown.frame, FrGetSize(shown.frame), shown.models);
            const Rect& seen = frame.seen;
            if (seen.x0 >= seen.x1 || seen.y0 >= seen.y1)
                continue;
            FrBeginDrawClient(frame);
            GrDeviceSetViewport(device, {seen.x0 / screen.width, 1 - seen.y1 / screen.height, seen.x1 / screen.width,
                                         1 - seen.y0 / screen.height});
            Array<HGrModel> models;
            for (const Owned<HGrModel>& model : shown.models)
                models.Append(model.get());
            GrModelBindCurrentViewMany({models.Data(), models.Count()});
            GrDeviceRenderModels(device, {models.Data(), models.Count()});
        }
        GrDeviceSetViewport(device, {0, 0, 1, 1});
    }

private:
    struct Shown
    {
        FrameId frame;
        std::function<void(FrameId frame, FrArea area, Models& models)> build;
        Models models;
    };

    template <typename What>
    FrameId Add(FrameId parent, const Rect& rect, const What& what, uint32_t style = 0)
    {
        const FrameId frame = FrCreate(parent, {.style = style});
        FrSetPlacement(frame, rect);
        m_shown.push_back(
            {frame, [what](FrameId id, FrArea area, Models& models) { what.Build(id, area, models); }, {}});
        return frame;
    }

    // In every alignment, and in scripts that break in their own ways.
    void AddTexts()
    {
        static constexpr const char16_t* TEXTS[] = {
            u"The traveller who crossed the wide valley before the rain came home late.",
            u"谷を越えて旅する人は、「橋が落ちた」と聞いて、ゆっくりと引き返した。",
            u"Où est l’élève naïf ? « À bientôt », dit-il ; puis il s’en alla.",
        };
        constexpr uint32_t ACROSS[] = {0, FR_TEXT_CENTRE, FR_TEXT_RIGHT}, DOWN[] = {0, FR_TEXT_MIDDLE, FR_TEXT_BOTTOM};
        for (uint32_t row = 0; row < 3; ++row)
            for (uint32_t column = 0; column < 3; ++column)
                Add(FR_ROOT, RectFromPosSize({15 + 190.0f * float(column), 540 - 115.0f * float(row)}, {180, 105}),
                    Panel{TEXTS[row], ACROSS[column] | DOWN[row]});
    }

    // Rows that are scrolled, and cut where their parent ends.
    void AddList()
    {
        constexpr float ROW = 30;
        static constexpr const char16_t* NAMES[] = {u"First", u"Second", u"Third", u"Fourth", u"Fifth", u"Sixth"};
        const FrameId list = Add(FR_ROOT, {600, 310, 780, 470}, Panel{u""});
        for (size_t i = 0; i < std::size(NAMES); ++i)
            Add(list, RectFromPosSize({20, 120 - ROW * float(i)}, {200, ROW}), Panel{NAMES[i], FR_TEXT_MIDDLE});
        FrSetChildOffset(list, {0, 45});
    }

    void AddWindows()
    {
        Add(FR_ROOT, {40, 60, 280, 220}, Panel{u"The lowest window", 0, 7}, FR_STYLE_WINDOW);
        Add(FR_ROOT, {160, 90, 400, 250}, Panel{u"The next one", FR_TEXT_RIGHT, 7}, FR_STYLE_WINDOW);
        Add(FR_ROOT, {280, 30, 520, 190}, Panel{u"The one in front", FR_TEXT_CENTRE | FR_TEXT_MIDDLE, 7},
            FR_STYLE_WINDOW);
    }

    Owned<HArchive> m_archive = OpenArchive();
    std::vector<Shown> m_shown;     // from back to front
};
}

std::unique_ptr<Scene> MakeFrames()
{
    return std::make_unique<Frames>();
}
