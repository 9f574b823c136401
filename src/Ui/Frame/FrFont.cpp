#include "Graphics/Core/GrFont.h"
#include "Platform/Evt/EvtOs.h"
#include "Text/Const/ConstFont.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Ui/Frame/FrInt.h"

#include <map>
#include <string>
#include <vector>

namespace
{
constexpr uint32_t BUILT_IN_HEIGHT = 14;     // where no font is defined
constexpr int32_t LEAST_TEXT_SIZE = -9;

struct Range
{
    uint32_t first, end;
    std::u16string file;
};
struct Definition
{
    uint32_t effects = 0;
    ImgSize cell = {0, 0};     // 0 high: not defined
    std::vector<Range> ranges;
};
using Row = std::vector<Definition>;     // by the font's number

struct Module
{
    std::vector<std::vector<Row>> tables;     // by table and step
    std::vector<FrTextStyle> styles;
    uint32_t table = 0;
    int32_t step = 0;

    std::map<uint32_t, FrFont> fonts;     // of the present row, by number, once they are needed
};
Module& GetModule()
{
    static Module& module = *new Module;
    return module;
}

template <typename T>
T& GrownTo(std::vector<T>& list, size_t index, const T& filling = {})
{
    if (index >= list.size())
        list.resize(index + 1, filling);
    return list[index];
}

// The nearest row that there is; null without any.
const Row* FindRow(uint32_t table, int32_t step)
{
    const auto& tables = GetModule().tables;
    if (table >= tables.size() || tables[table].empty())
        table = 0;
    if (tables.empty() || tables[table].empty())
        return nullptr;
    const auto last = static_cast<int32_t>(tables[table].size()) - 1;
    return &tables[table][static_cast<size_t>(std::clamp(step, 0, last))];
}

// The last font up to this one that is defined, and its number; null without any.
const Definition* FindDefinition(const Row& row, uint32_t& font)
{
    for (size_t i = std::min(size_t{font} + 1, row.size()); i-- > 0;)
        if (row[i].cell.height)
        {
            font = static_cast<uint32_t>(i);
            return &row[i];
        }
    return nullptr;
}

FrFont MakeFont(const Definition& definition)
{
    FrFont font = {nullptr, definition.effects, definition.cell.height};
    font.handle.reset(definition.ranges.empty() ? GrFontCreateDefault() : GrFontCreate(true, definition.cell));
    for (const Range& range : definition.ranges)
        if (!range.file.empty())
            GrFontAddRange(font.handle.get(), range.first, range.end, range.file.c_str());
    return font;
}

// Texts that are shown keep what they were made of; everything is laid out and built again.
void ChangeFonts()
{
    GetModule().fonts.clear();
    const EvtPair window = EvtOsGetWindowSize();
    if (window.a && window.b)     // else it tells its size when it has one
        FrSetScreenSize({window.a, window.b});
    FrRectResetAll();
}
}

void FrSetFont(FrameId id, uint32_t style)
{
    FrFrame* frame = FrFind(id);
    if (!frame)
        return;
    frame->textStyle = style;
    FrSendMessage(id, FrFontMsg{});
}

float FrGetFontHeight(FrameId id)
{
    const FrFrame* frame = FrFind(id);
    return frame ? FrFontGetHeight(frame->textStyle) : 0;
}

float FrFontGetHeight(uint32_t style)
{
    if (!ED_CHECK(style != FR_TEXT_STYLE_OWN))
        return 0;
    return static_cast<float>(FrFontGet(FrTextStyleGet(style).font).height) * FrGetPixelSize();
}

void FrSetFontTable(uint32_t table, uint32_t flags)
{
    if (!(flags & FR_FONT_TABLE_KEEP))
    {
        GetModule().table = table;
        ChangeFonts();
    }
    FrLabelDecodeAll();
    FrBroadcast(FrFontTableMsg{table, flags & FR_FONT_TABLE_COOKIE ? 1u : 0});
}

void FrSetTextSize(int32_t step)
{
    GetModule().step = step;
    ChangeFonts();
}

int32_t FrGetTextSize()
{
    return GetModule().step;
}

bool FrIsTextSizeAuto()
{
    return false;
}

float FrGetTextScale()
{
    const Module& module = GetModule();
    if (!ED_CHECK(module.step >= LEAST_TEXT_SIZE))
        return 1;
    if (module.step < 0)
        return 1 + 0.1f * static_cast<float>(module.step);
    const Row *row = FindRow(module.table, module.step), *designed = FindRow(0, 0);
    const auto heightOf = [](const Row* r)
    { return r && !r->empty() ? static_cast<float>(r->front().cell.height) : 0; };
    return row != designed && heightOf(row) > 0 && heightOf(designed) > 0 ? heightOf(row) / heightOf(designed) : 1;
}

void FrFontDefine(uint32_t table, uint32_t step, uint32_t font, const FrFontDefinition& definition)
{
    Definition& slot = GrownTo(GrownTo(GrownTo(GetModule().tables, table), step), font);
    if (!ED_CHECK(definition.height && definition.width) || !ED_CHECK(!slot.cell.height))
        return;
    slot.effects = definition.effects;
    slot.cell = {definition.width, definition.height};
    for (const FrFontRange& range : definition.ranges)
        slot.ranges.push_back({range.first, range.end, range.file ? range.file : u""});
    GetModule().fonts.clear();     // another one may have stood in for it
}

void FrTextStyleDefine(uint32_t index, const FrTextStyle& style)
{
    static constexpr FrTextStyle UNDEFINED = {.color = 0};
    if (ED_CHECK(style.color >> 24))
        GrownTo(GetModule().styles, index, UNDEFINED) = style;
}

uint32_t FrTextStyleFind(const char16_t* name)
{
    if (!ED_CHECK(name))
        return FR_TEXT_STYLE_OWN;
    const auto& styles = GetModule().styles;
    for (size_t i = 0; i < styles.size(); ++i)
        if (styles[i].name && StrCompareW(styles[i].name, name) == 0)
            return static_cast<uint32_t>(i);
    return FR_TEXT_STYLE_OWN;
}

void FrFontDefineTables()
{
    const auto& glyphRanges = ConstFontGetGlyphRanges();
    for (uint32_t i = 0; i < FONT_COUNT; ++i)
    {
        const ConstFont& font = ConstFontGet(i);
        FrFontRange ranges[GLYPH_RANGES];
        for (uint32_t j = 0; j < GLYPH_RANGES; ++j)
            ranges[j] = {glyphRanges[j].first, glyphRanges[j].end, font.glyphs[j]};
        FrFontDefine(font.languageSet, font.sizeSetting, font.font, {font.flag, font.size, font.size2, ranges});
    }
    for (uint32_t i = 0; i < TXT_STYLES; ++i)
    {
        const ConstTxtStyle& style = ConstTxtStyleGet(i);
        const uint32_t color = 0xFF000000 | style.red << 16 | style.green << 8 | style.blue;
        FrTextStyleDefine(style.style, {style.font, style.flags, color, style.name});
    }
}

const FrFont& FrFontGet(uint32_t number)
{
    static const Definition BUILT_IN = {0, {BUILT_IN_HEIGHT, BUILT_IN_HEIGHT}, {}};
    const Row* row = FindRow(GetModule().table, GetModule().step);
    const Definition* definition = row ? FindDefinition(*row, number) : nullptr;
    FrFont& font = GetModule().fonts[definition ? number : 0];
    if (!font.handle)
        font = MakeFont(definition ? *definition : BUILT_IN);
    return font;
}

const FrTextStyle& FrTextStyleGet(uint32_t index)
{
    static constexpr FrTextStyle PLAIN;
    const auto& styles = GetModule().styles;
    for (size_t i = std::min(size_t{index} + 1, styles.size()); i-- > 0;)
        if (styles[i].color >> 24)
            return styles[i];
    return PLAIN;
}

void FrFontRelease()
{
    GetModule() = {};
}
