#include "Graphics/Core/GrFont.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Base/rtl/TypedText.h"
#include "Graphics/Core/GrGeoInt.h"
#include "Graphics/Core/GrMatInt.h"
#include "Graphics/Core/GrModelInt.h"
#include "Graphics/Image/Font/FntBuiltin.h"
#include "Graphics/Image/Font/FntColor.h"
#include "Graphics/Image/Font/FntGeo.h"
#include "Graphics/Image/Font/FntHist.h"
#include "Graphics/Image/ImgMem.h"

#include <memory>
#include <string>
#include <vector>

namespace
{
constexpr ImgPixelFormat PAGE_FORMAT = IMG_ARGB_4444;
constexpr uint32_t PAGE_SIDE = FNT_TEXTURE_SIDE;
constexpr uint32_t MOST_CHARACTERS = 0x10000;
constexpr uint32_t UNUSED_MS = 300'000;
constexpr char16_t MARK = u'_';

// What a font works out by itself.
enum Automatic : uint32_t
{
    FIND_EDGE_START = 0x1,
    FIND_EDGE_END = 0x2,
    FIND_CORE_START = 0x4,
    FIND_CORE_END = 0x8,
    FIND_LEVELS = 0xF,
    FIND_EFFECT_SIZE = 0x10,
    FIND_SPACE_WIDTH = 0x20
};

enum class RangeState
{
    LOADED,
    FAILED,
    REGISTERED,
    BUILT_IN,
    UNLOADED
};

struct Range
{
    RangeState state = RangeState::REGISTERED;
    std::u16string fileName;
    uint32_t first = 0;
    uint32_t end = 0;
    TimeMs lastUse = 0;
    Array<uint8_t> data;
    FntGlyphTable glyphs;
    FntHistogram histogram;     // of the data: it takes as long as reading them

    bool Holds(uint32_t character) const { return first <= character && character < end; }
    bool IsLoadable() const { return state == RangeState::REGISTERED || state == RangeState::UNLOADED; }
};

struct PlacedGlyph
{
    const FntGlyph* glyph;
    int32_t x;     // of its left edge on the line, in columns
    bool isUnderlined;
};

struct Line
{
    size_t count;       // of characters
    uint32_t width;     // in columns
};

constexpr char16_t GetShown(char16_t character)
{
    return character == TYPED_LESS ? u'<' : character;
}

bool IsLetter(uint32_t character)
{
    return (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z') ||
           (character >= 0xC0 && character < 0x180);
}
}

class CIGrFont final : public HandleObject
{
public:
    CIGrFont(ImgSize cellSize, uint32_t automatic);
    ~CIGrFont() override;

    void AddRange(uint32_t first, uint32_t end, const char16_t* fileName);
    void AddBuiltin(const FntBuiltinDesc& builtin);
    void Expire();

    // Reads the glyphs that the text needs, and measures those that are new.
    void Prepare(std::u16string_view text);

    // Places as many characters as fit. The glyphs are added to the list, if there is one. The line's width after each
    // character goes to the other, which has room for all. The text must be prepared.
    Line Place(std::u16string_view text, uint32_t maxWidth, uint32_t effects, Array<PlacedGlyph>* placed,
               uint32_t* widths = nullptr);

    void Draw(const PlacedGlyph& placed, uint8_t* coverages, uint32_t pitch, const FntWindow& window) const;
    const FntThresholds& Thresholds() const { return m_thresholds; }

    const ImgSize cell;

private:
    Range* FindRange(uint32_t character);
    void Load(Range& range);
    void ReadGlyphs(Range& range);
    void UpdateMetrics();
    void FindThresholds(const FntHistogram& histogram);

    std::vector<Range> m_ranges;
    size_t m_recent[2] = {};     // indices of the ranges used last
    bool m_isDirty = true;       // glyphs came that are not measured yet
    uint32_t m_automatic;
    FntThresholds m_thresholds = {0, 255, 255, 255};
    uint32_t m_effectSize = 0;     // room around outlined glyphs
    uint32_t m_spaceWidth = 0;
};

namespace
{
// Textures that all text shares.
class GlyphPages
{
public:
    ~GlyphPages()
    {
        for (CIGrTextureSheet* page : m_pages)
            GrTextureSheetRelease(page);
    }

    GrRef<CIGrTexture> Upload(ImgSize size, const ImgView& image, ImgRect& rect)
    {
        for (CIGrTextureSheet* page : m_pages)
            if (GrRef<CIGrTexture> texture = GrTextureSheetUpload(*page, size, image, rect))
                return texture;
        CIGrTextureSheet* page = GrTextureSheetCreateObject({PAGE_SIDE, PAGE_SIDE}, PAGE_FORMAT, GR_TEX_ONE_LEVEL);
        if (!ED_CHECK(page))
            return {};
        m_pages.push_back(page);
        return GrTextureSheetUpload(*page, size, image, rect);
    }
    uint32_t Count() const { return static_cast<uint32_t>(m_pages.size()); }

private:
    std::vector<CIGrTextureSheet*> m_pages;
};

// Tells when text is rebuilt far more often than it changes.
struct CallWatch
{
    uint32_t calls = 0;          // in this frame
    uint32_t busyFrames = 0;     // the first one is forgiven
    uint32_t excess = 0;

    void EndFrame(TimeMs now, TimeMs before);
};

struct Module
{
    std::vector<CIGrFont*> fonts;
    std::unique_ptr<GlyphPages> pages;     // as long as there are fonts
    CallWatch watch;
    TimeMs frameTime = 0;
};
Module& GetModule()
{
    static Module& module = *new Module;
    return module;
}

void CallWatch::EndFrame(TimeMs now, TimeMs before)
{
    constexpr uint32_t BUSY_CALLS = 50, TOO_MUCH = 800, PAUSE_MS = 100;
    uint32_t counted = calls;
    calls = 0;
    if (counted > BUSY_CALLS)
    {
        if (busyFrames++ == 0)
            counted = 0;
    }
    else if (busyFrames)
        --busyFrames;

    excess += counted;
    if (excess >= TOO_MUCH)
    {
        LogPrint(LOG_DETAIL, "GrFontBuildModel(): Extremely frequent calls. %u pages allocated.",
                 GetModule().pages ? GetModule().pages->Count() : 0);
        excess = 0;
    }
    else if (before && TimeDiff(now, before) > static_cast<int32_t>(PAUSE_MS))
        excess = 0;
    else if (excess)
        --excess;
}
}

// --- The font ---

CIGrFont::CIGrFont(ImgSize cellSize, uint32_t automatic) : cell(cellSize), m_automatic(automatic)
{
    Module& module = GetModule();
    module.fonts.push_back(this);
    if (!module.pages)
        module.pages = std::make_unique<GlyphPages>();
}

CIGrFont::~CIGrFont()
{
    FntColorFlush(true);
    Module& module = GetModule();
    std::erase(module.fonts, this);
    if (module.fonts.empty())
        module.pages.reset();
}

void CIGrFont::AddRange(uint32_t first, uint32_t end, const char16_t* fileName)
{
    Range& range = m_ranges.emplace_back();
    range.fileName = fileName;
    range.first = first;
    range.end = end;
    range.lastUse = GetModule().frameTime;
    m_recent[0] = m_recent[1] = 0;
}

void CIGrFont::AddBuiltin(const FntBuiltinDesc& builtin)
{
    Range& range = m_ranges.emplace_back();
    range.state = RangeState::BUILT_IN;
    range.first = builtin.firstCodePoint;
    range.end = MOST_CHARACTERS;
    range.data.Append(builtin.glyphs);
    ReadGlyphs(range);
}

Range* CIGrFont::FindRange(uint32_t character)
{
    const auto use = [this](size_t index) { return &m_ranges[index]; };
    if (m_ranges.empty())
        return nullptr;
    if (m_ranges[m_recent[0]].Holds(character))
        return use(m_recent[0]);
    size_t found = m_recent[1];
    if (!m_ranges[found].Holds(character))
        for (found = 0; found < m_ranges.size() && !m_ranges[found].Holds(character); ++found)
            ;
    if (found == m_ranges.size())
        return nullptr;
    m_recent[1] = m_recent[0];
    m_recent[0] = found;
    return use(found);
}

void CIGrFont::Load(Range& range)
{
    const FileContent content(range.fileName.c_str());
    if (!content)
    {
        LogPrint(LOG_FAILURE, "Failed to load font range 0x%x - 0x%x", range.first, range.end);
        range.state = RangeState::FAILED;
        return;
    }
    range.data.Append(content.Bytes());
    ReadGlyphs(range);
    range.state = RangeState::LOADED;
}

// The file holds one glyph behind the other. What follows a damaged one can't be found.
void CIGrFont::ReadGlyphs(Range& range)
{
    const auto index = static_cast<uint32_t>(&range - m_ranges.data());
    FntGlyphTableInit(range.glyphs);
    if (range.state != RangeState::BUILT_IN)
        FntGlyphTableSetSize(range.glyphs, range.end - range.first + 1);
    uint32_t character = range.first;
    for (size_t offset = 0; offset < range.data.Count(); ++character)
    {
        FntGlyph glyph = {};
        const size_t length =
            character < range.end ? FntGlyphMeasureStream(glyph, range.data, static_cast<uint32_t>(offset), index) : 0;
        if (!length)
        {
            LogPrint(LOG_FAILURE, "Font range 0x%x - 0x%x is damaged behind 0x%x", range.first, range.end, character);
            break;
        }
        if (character)
            FntGlyphTableInsert(range.glyphs, static_cast<uint16_t>(character), glyph);
        offset += length;
    }
    if (range.state == RangeState::BUILT_IN)
        range.end = character;
    if (m_automatic & FIND_LEVELS)
        FntHistBuild(range.histogram, range.data);
    m_isDirty = true;
}

void CIGrFont::Expire()
{
    for (Range& range : m_ranges)
        if (range.state == RangeState::LOADED && TimeDiff(GetModule().frameTime, range.lastUse) > int32_t{UNUSED_MS})
        {
            range.glyphs = {};
            range.data.Free();
            range.state = RangeState::UNLOADED;
        }
}

void CIGrFont::FindThresholds(const FntHistogram& histogram)
{
    FntThresholds& t = m_thresholds;
    if (m_automatic & FIND_CORE_START)
        t.coreStart = std::min(t.coreStart, FntHistFindPeak(histogram, FntHistPercentile(histogram, 1, 254, 50), 254));
    if (m_automatic & FIND_EDGE_START)
        t.edgeStart = 0;
    if (m_automatic & FIND_EDGE_END)
        t.edgeEnd = std::max(t.edgeEnd, FntHistPercentile(histogram, 1, std::max(t.coreStart - 1, 1), 90));
    if (m_automatic & FIND_CORE_END)
        t.coreEnd = std::max(t.coreEnd, FntHistPercentile(histogram, std::min(t.coreStart + 1, 255), 255, 95));
}

void CIGrFont::UpdateMetrics()
{
    m_isDirty = false;
    FntThresholds& t = m_thresholds;
    if (m_automatic & FIND_CORE_START)
        t.coreStart = 255;
    if (m_automatic & FIND_EDGE_END)
        t.edgeEnd = 0;
    if (m_automatic & FIND_CORE_END)
        t.coreEnd = 0;
    if (m_automatic & FIND_LEVELS)
        for (const Range& range : m_ranges)
            if (!range.data.IsEmpty())
                FindThresholds(range.histogram);
    const uint32_t middle = (t.edgeStart + t.edgeEnd) / 2;
    t.edgeEnd = std::max(t.edgeStart, t.edgeEnd);
    t.coreStart = std::max<uint8_t>(t.coreStart, 1);
    t.coreEnd = std::max(t.coreStart, t.coreEnd);

    for (Range& range : m_ranges)
        for (FntGlyph* glyph = nullptr; (glyph = FntGlyphTableNext(range.glyphs, glyph));)
            FntGlyphSetProfile(*glyph, range.data, cell, middle, IsLetter(glyph->codePoint));
    if (m_automatic & FIND_EFFECT_SIZE)
        m_effectSize = FntLetterGap(cell.height);
    if (m_automatic & FIND_SPACE_WIDTH)
        m_spaceWidth = (cell.height + 3) / 4;
}

void CIGrFont::Prepare(std::u16string_view text)
{
    const Range* last = nullptr;     // the next characters are nearly always in it, too
    for (const char16_t written : text)
    {
        const char16_t character = GetShown(written);
        if (character == u' ' || (last && last->Holds(character)))
            continue;
        if (Range* range = FindRange(character))
        {
            range->lastUse = GetModule().frameTime;
            if (range->IsLoadable())
                Load(*range);
            last = range;
        }
    }
    if (m_isDirty)
        UpdateMetrics();
}

Line CIGrFont::Place(std::u16string_view text, uint32_t maxWidth, uint32_t effects, Array<PlacedGlyph>* placed,
                     uint32_t* widths)
{
    const uint32_t plainSpace = effects & FNT_EFFECT_WIDE ? 1 : 0;
    const uint32_t shapedSpace = m_effectSize + plainSpace;
    FntPen pen;
    Line line = {0, 0};
    bool wasShaped = true, isMarked = false;
    for (size_t i = 0; i < text.size(); ++i)
    {
        const char16_t character = GetShown(text[i]);
        if (effects & GR_FONT_MARKS && character == MARK && !isMarked)
        {
            isMarked = true;
            if (widths)
                widths[i] = line.width;
            continue;
        }
        const bool isUnderlined = std::exchange(isMarked, false) && character != MARK;

        Range* range = character == u' ' ? nullptr : FindRange(character);
        const FntGlyph* glyph = range ? FntGlyphTableFind(range->glyphs, character) : nullptr;
        uint32_t width;
        if (glyph)
        {
            // Letters reach into each other's gaps, so they keep the room of their outlines between them.
            const FntProfile& profile = glyph->profile;
            const auto x = FntPenPlace(pen, profile, profile.isShaped && !wasShaped ? shapedSpace : 0, false);
            width = FntPenCommit(pen, profile, profile.isShaped ? shapedSpace : plainSpace);
            if (placed && width <= maxWidth)
                placed->Append({glyph, static_cast<int32_t>(x), isUnderlined});
            wasShaped = profile.isShaped;
        }
        else
        {
            width = FntPenAdvanceBlank(pen, m_spaceWidth) + m_spaceWidth;
            wasShaped = true;
        }
        if (width > maxWidth)
            return line;
        line = {i + 1, width};
        if (widths)
            widths[i] = width;
    }
    line.count = text.size();     // a last mark too
    return line;
}

void CIGrFont::Draw(const PlacedGlyph& placed, uint8_t* coverages, uint32_t pitch, const FntWindow& window) const
{
    const Array<uint8_t>& data = m_ranges[placed.glyph->rangeIndex].data;
    FntGlyphDraw(*placed.glyph, coverages, data, pitch,
                 {window.x0 - placed.x, window.y0, window.x1 - placed.x, window.y1});
    if (placed.isUnderlined)
    {
        const auto width = static_cast<int32_t>(FntGlyphGetSize(*placed.glyph, data).width);
        const int32_t from = std::max(placed.x, window.x0), to = std::min(placed.x + width, window.x1);
        uint8_t* lastRow = coverages + size_t(window.y1 - window.y0 - 1) * pitch;
        if (from < to)
            std::fill(lastRow + (from - window.x0), lastRow + (to - window.x0), FNT_FULL_COVERAGE);
    }
}

// --- Text models ---

namespace
{
// The images of a line's bands, which stand on their way into the pages.
class TextImages
{
public:
    explicit TextImages(const FntBand& band) : m_textures(FntBandLayout(band))
    {
        for (uint32_t i = 0; i < m_textures.count; ++i)
        {
            const ImgSize size = Size(i);
            m_images.push_back(ImgMemAlloc(PAGE_FORMAT, size, 1));
            MemZero(m_images.back()[0], size_t(ImgCalcLevelBytes(PAGE_FORMAT, size, 0)));
        }
    }
    ~TextImages()
    {
        for (uint8_t** image : m_images)
            MemFree(image);
    }
    TextImages(const TextImages&) = delete;
    TextImages& operator=(const TextImages&) = delete;

    uint32_t Count() const { return m_textures.count; }
    uint8_t** Image(uint32_t index) const { return m_images[index]; }
    ImgSize Size(uint32_t index) const
    {
        return index + 1 == m_textures.count ? m_textures.lastSize : m_textures.fullSize;
    }

private:
    FntBandTextures m_textures;
    std::vector<uint8_t**> m_images;
};

// Those that are drawn as coverage; the others are a matter of colour.
constexpr uint32_t TEXT_EFFECTS = GR_FONT_MARKS | GR_FONT_STRIKE | GR_FONT_UNDERLINE;

void DrawLines(uint8_t* coverages, uint32_t pitch, const FntWindow& window, const ImgSize& text, uint32_t effects)
{
    const int32_t from = std::max(window.x0, 0), to = std::min(window.x1, static_cast<int32_t>(text.width));
    const auto draw = [&](int32_t row)
    {
        uint8_t* start = coverages + size_t(row) * pitch - window.x0;
        if (from < to)
            std::fill(start + from, start + to, FNT_FULL_COVERAGE);
    };
    const int32_t rows = window.y1 - window.y0;
    if (effects & GR_FONT_UNDERLINE)
        draw(rows - 1);
    if (effects & GR_FONT_STRIKE)
        draw(rows / 2);
}

// Answers how many bands there are.
uint32_t DrawBands(const CIGrFont& font, const Array<PlacedGlyph>& glyphs, FntBand& band, const ImgSize& text,
                   const TextImages& images, uint32_t argb, uint32_t effects)
{
    const uint32_t* colors = FntColorGet(PAGE_FORMAT, argb, font.Thresholds());
    FntBandRect rect;
    uint32_t count = 0;
    for (; FntBandGetRect(band, count, rect); ++count)
    {
        uint8_t* coverages = FntBandClear(band, rect.buffer);
        for (const PlacedGlyph& glyph : glyphs)
            font.Draw(glyph, coverages, rect.buffer.width, rect.window);
        DrawLines(coverages, rect.buffer.width, rect.window, text, effects);
        const FntBandSlot slot = FntBandGetSlot(band, count);
        FontConvert({images.Image(slot.texture), images.Size(slot.texture).width, slot.at, 2}, &coverages, rect.buffer,
                    1, effects & ~TEXT_EFFECTS, colors);
    }
    return count;
}

// From the image's own texture coordinates to those of the page.
void MoveToPage(std::span<FntVertex> vertices, const ImgSize& image, const ImgRect& region)
{
    constexpr float HALF_TEXEL = 0.5f / PAGE_SIDE;
    const auto move = [](float place, uint32_t side, uint32_t start)
    { return (static_cast<float>(side) * place + static_cast<float>(start)) / PAGE_SIDE; };
    for (size_t i = 0; i < vertices.size(); ++i)
    {
        const bool isRight = i % 2;
        vertices[i].u = move(vertices[i].u, image.width, region.x0) + (isRight ? -HALF_TEXEL : HALF_TEXEL);
        vertices[i].v = move(vertices[i].v, image.height, region.y0) + HALF_TEXEL;
    }
}

GrRef<CIGrMaterial> MakeMaterial(CIGrTexture* texture)
{
    GrMatObjectLayer layer;
    layer.texture = texture;
    layer.operation = GR_OP_BLEND;
    layer.flags =
        GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V;
    return GrMaterialCreateObject({&layer, 1}, GR_MATERIAL_OVERLAY);
}

HGrModel BuildModel(const TextImages& images, FntQuads& quads, uint32_t visibleRows, uint32_t bandCount)
{
    std::vector<GrGeometry*> geosets;
    std::vector<GrRef<CIGrMaterial>> materials;
    std::vector<CIGrMaterial*> materialObjects;
    for (uint32_t i = 0; i < images.Count(); ++i)
    {
        ImgView view;
        view.levels = images.Image(i);
        view.format = PAGE_FORMAT;
        view.size = images.Size(i);
        view.levelCount = 1;

        // Of a single band only the rows that it uses go into the page, and one more for the filter.
        ImgSize region = view.size;
        if (bandCount <= 1)
            region.height = std::clamp((visibleRows + 4) & ~3u, 4u, region.height);
        ImgRect rect = {};
        const GrRef<CIGrTexture> texture = GetModule().pages->Upload(region, view, rect);

        const std::span vertices = std::span(quads.vertices.Data(), quads.vertices.Count())
                                       .subspan(quads.ends[i], quads.ends[i + 1] - quads.ends[i]);
        MoveToPage(vertices, view.size, rect);
        const auto vertexCount = static_cast<uint32_t>(vertices.size());
        GrGeometry* geoset = GrGeosetCreateObject(vertexCount, GR_FVF_POSITION | GR_FVF_TEXCOORD0, vertices.data(),
                                                  vertexCount * 3 / 2, quads.indices.Data() + quads.ends[i] * 3 / 2, 0);
        GrRef<CIGrMaterial> material = MakeMaterial(texture.Get());
        if (geoset && material)
        {
            geosets.push_back(geoset);
            materialObjects.push_back(material.Get());
            materials.push_back(std::move(material));
        }
        else if (geoset)
            geoset->Release();
    }

    constexpr uint32_t TEXT_CATEGORY = 6;
    HGrModel handle = nullptr;
    if (GrModel* model = GrModelCreateFromParts(geosets, materialObjects))
    {
        GrModelSetCategory(*model, TEXT_CATEGORY);
        GrModelResetTransform(*model, 0);
        handle = HandleCreate(model, "HGrModel", GR_KEY_MODEL);
        model->Release();
    }
    for (GrGeometry* geoset : geosets)
        geoset->Release();
    return handle;
}

CIGrFont* FromHandle(HGrFont handle)
{
    CIGrFont* font = HandleGetObject(handle, GR_KEY_FONT);
    return ED_CHECK(font) ? font : nullptr;
}
}

HGrFont GrFontCreate(bool hasSoftEdges, ImgSize cell)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(cell.width && cell.height))
        return nullptr;
    const uint32_t automatic = FIND_EFFECT_SIZE | FIND_SPACE_WIDTH | (hasSoftEdges ? uint32_t{FIND_LEVELS} : 0);
    return HandleCreate(new CIGrFont(cell, automatic), "HGrFont", GR_KEY_FONT);
}

HGrFont GrFontCreateDefault()
{
    const FntBuiltinDesc builtin = FntBuiltinGetDesc();
    const HGrFont font = GrFontCreate(false, builtin.cell);
    if (font)
        FromHandle(font)->AddBuiltin(builtin);
    return font;
}

void GrFontAddRange(HGrFont font, uint32_t first, uint32_t end, const char16_t* fileName)
{
    CIGrFont* object = FromHandle(font);
    if (object && ED_CHECK(fileName && first < end && end <= MOST_CHARACTERS))
        object->AddRange(first, end, fileName);
}

ImgSize GrFontGetSize(HGrFont font)
{
    const CIGrFont* object = FromHandle(font);
    return object ? object->cell : ImgSize{};
}

GrFontExtent GrFontMeasure(HGrFont font, std::u16string_view text, float maxWidth, float size, uint32_t effects,
                           GrFontWidths* widths)
{
    CIGrFont* object = FromHandle(font);
    if (!object || !ED_CHECK(size > 0))
        return {};
    const float columnWidth = size / static_cast<float>(object->cell.height);
    const double columns = std::max(double(maxWidth) / double(columnWidth) + 0.5, 0.0);
    const uint32_t limit = columns < 4294967295.0 ? static_cast<uint32_t>(columns) : 0xFFFFFFFF;

    // Of a long text only the beginning is looked at, which nearly always holds more than fits.
    for (size_t count = size_t{limit} * 2 / object->cell.height + 24;; count *= 2)
    {
        const std::u16string_view start = text.substr(0, count);
        object->Prepare(start);
        if (widths)
            widths->columns.Resize(start.size());
        const Line line = object->Place(start, limit, effects, nullptr, widths ? widths->columns.Data() : nullptr);
        if (line.count == start.size() && start.size() < text.size())
            continue;
        if (widths)
            widths->columnWidth = columnWidth;
        return {line.count, columnWidth * static_cast<float>(line.width)};
    }
}

HGrModel GrFontBuildModel(HGrFont font, std::u16string_view text, float size, const Vec2& position, const Rect& clip,
                          uint32_t argb, uint32_t effects)
{
    // Kept from call to call, so that text that changes each frame needs no new memory.
    static FntBand& s_band = *new FntBand;
    static FntQuads& s_quads = *new FntQuads;
    static Array<PlacedGlyph>& s_glyphs = *new Array<PlacedGlyph>;

    CIGrFont* object = FromHandle(font);
    if (!object || !ED_CHECK(size > 0) || !ED_CHECK(PropIsInteractive()))
        return nullptr;
    ++GetModule().watch.calls;
    object->Prepare(text);
    s_glyphs.Clear();
    const ImgSize line = {object->Place(text, 0xFFFFFFFF, effects, &s_glyphs).width, object->cell.height};

    FntBandInit(s_band, size, position, clip, line);
    const TextImages images(s_band);
    const uint32_t bandCount = DrawBands(*object, s_glyphs, s_band, line, images, argb, effects);
    FntGeoBuild(s_quads, {position.x, position.y, 0}, clip, size, line, s_band, bandCount);
    return BuildModel(images, s_quads, s_band.window.y1 - s_band.window.y0, bandCount);
}

void GrFontFrameUpdate()
{
    Module& module = GetModule();
    if (module.pages)
        GrPerfCount(GR_PERF_FONT_CACHE, module.pages->Count());
    const TimeMs now = TimeGetMs();
    module.watch.EndFrame(now, module.frameTime);
    module.frameTime = now;
}

void GrFontExpireRanges()
{
    for (CIGrFont* font : GetModule().fonts)
        font->Expire();
}
