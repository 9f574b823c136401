#include "Ui/Frame/FrLine.h"

#include <algorithm>
#include <cmath>

namespace
{
// Characters that no line begins with, and those that none ends with, by their codes.
constexpr std::u16string_view NEVER_FIRST = u"!\"%'),.:;?]}°·–—’”•‥…‧′″、。〉》」』】〕〞"
                                            u"ぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮ・ー"
                                            u"！％），．：；？］｝｡､ｰﾞﾟ￠";
constexpr std::u16string_view NEVER_LAST = u"([\\{¥‘’“‵〈《「『【〔〝＄（［｛￡￥￦";

// Behind white space the others may begin a word, but French has a space before these.
constexpr std::u16string_view NEVER_FIRST_AFTER_SPACE = u"!%:;?»";

constexpr bool IsIn(std::u16string_view characters, char16_t character)
{
    return std::ranges::binary_search(characters, character);
}
static_assert(std::ranges::is_sorted(NEVER_FIRST) && std::ranges::is_sorted(NEVER_LAST) &&
              std::ranges::is_sorted(NEVER_FIRST_AFTER_SPACE));

constexpr char16_t LINE_FEED = u'\n';
constexpr size_t NOWHERE = std::u16string_view::npos;

// Between lines: what is counted for their number, in units of the screen, and what is drawn, in pixels.
constexpr float LINE_GAP = 2, LINE_GAP_PIXELS = 2;

constexpr float ENDLESS_HEIGHT = 4194303;
constexpr size_t MOST_LINES = 1000;

// Control characters are white space too.
bool IsSpace(char16_t character)
{
    return character <= u' ';
}

// The last place up to the end where the next line may begin.
size_t FindBreak(std::u16string_view text, size_t end)
{
    for (size_t place = end + 1; place-- > 0;)
        if (FrTextCanBreakAt(text, place))
            return place;
    return NOWHERE;
}
size_t FindSpace(std::u16string_view text, size_t end)
{
    for (size_t place = end + 1; place-- > 0;)
        if (IsSpace(text[place]))
            return place;
    return NOWHERE;
}

FrLineExtent LineOfAll(const GrFontExtent& fit)
{
    return {static_cast<uint32_t>(fit.count), static_cast<uint32_t>(fit.count), fit.width};
}

size_t CountLineSlots(const FrLineBlock& block, float height)
{
    if (block.flags & FR_TEXT_SINGLE_LINE)
        return 1;
    if (height > ENDLESS_HEIGHT)
        return MOST_LINES;
    const float fitting = std::round((height + LINE_GAP) / (block.lineHeight + LINE_GAP));
    return std::max(static_cast<size_t>(fitting), size_t{1});
}

float PlaceFirstLine(const FrLineBlock& block, const Rect& rect, size_t count)
{
    const float advance = block.lineHeight + LINE_GAP, lines = static_cast<float>(count);
    float y = rect.y1 - block.lineHeight;
    if (block.flags & FR_TEXT_BOTTOM)
        y = rect.y0 + (lines - 1) * advance;
    else if (block.flags & FR_TEXT_MIDDLE)
        y = (advance * lines - LINE_GAP + rect.y0 + rect.y1) * 0.5f - block.lineHeight;
    return std::min(y, rect.y1);
}
}

bool FrTextIsCjk(char16_t character)
{
    struct Range
    {
        char16_t first, last;
    };
    static constexpr Range RANGES[] = {{0x3000, 0x9FAF}, {0xAC00, 0xD7A3}, {0xF900, 0xFAFF}, {0xFF00, 0xFFDC}};
    return character >= RANGES[0].first &&
           std::ranges::any_of(RANGES, [character](const Range& range)
                               { return range.first <= character && character <= range.last; });
}

bool FrTextCanBreakAt(std::u16string_view text, size_t place)
{
    const char16_t next = text[place];
    if (next == LINE_FEED)
        return true;
    if (place == 0 && !IsSpace(next))
        return false;
    const char16_t last = place ? text[place - 1] : next;
    const bool isInWord = !IsSpace(next) && !FrTextIsCjk(next) && !FrTextIsCjk(last);
    if (isInWord || IsIn(NEVER_LAST, last))
        return false;
    if (!IsSpace(next))
        return !IsIn(NEVER_FIRST, next);
    const size_t word = text.find_first_not_of(u' ', place);
    return word == NOWHERE || !IsIn(NEVER_FIRST_AFTER_SPACE, text[word]);
}

FrLineExtent FrTextBreakLine(std::u16string_view text, float width, float indent, FrRuler& ruler)
{
    if (width <= 0)
        return {};
    const GrFontExtent fit = ruler.Measure(text, width - indent);
    const size_t feed = text.substr(0, fit.count + 1).find(LINE_FEED);
    if (feed == NOWHERE && fit.count == text.size())
        return LineOfAll(fit);

    size_t end = feed != NOWHERE ? feed : FindBreak(text, fit.count);
    if (end == NOWHERE && indent > 0)
        return {};
    if (end == NOWHERE)
        end = FindSpace(text, fit.count);     // where none should be, but better than the middle of a word
    if (end == NOWHERE)
        end = std::max(fit.count, size_t{1});

    FrLineExtent line = {static_cast<uint32_t>(end), static_cast<uint32_t>(end), fit.width};
    while (line.drawn > 0 && IsSpace(text[line.drawn - 1]))
        --line.drawn;
    if (line.drawn < fit.count)
        line.width = ruler.WidthOf(line.drawn);
    else if (line.drawn > fit.count)
        line.width = ruler.Measure(text.substr(0, line.drawn), GR_FONT_ANY_WIDTH).width;

    // All white space up to the end of the paragraph: what is left of it would begin the next line, or fill one alone.
    while (line.consumed < text.size() && IsSpace(text[line.consumed]))
        if (text[line.consumed++] == LINE_FEED)
            break;
    return line;
}

namespace
{
void BreakLines(std::u16string_view text, const FrLineBlock& block, const Rect& rect, FrRuler& ruler,
                Array<FrTextLine>& lines)
{
    const bool isValid = RectIsValid(rect);
    const float width = isValid ? rect.x1 - rect.x0 : 0, height = isValid ? rect.y1 - rect.y0 : 0;
    const bool isSingle = block.flags & FR_TEXT_SINGLE_LINE;
    float indent = block.pen ? block.pen->x : 0;
    size_t left = 0;     // of the paragraph: lines that measured all that follows would take for ever
    for (size_t slots = CountLineSlots(block, height); slots && !text.empty(); --slots)
    {
        if (!left)
            left = isSingle ? text.size() : std::min(text.find(LINE_FEED), text.size() - 1) + 1;
        const std::u16string_view paragraph = text.substr(0, left);
        const FrLineExtent line = isSingle ? LineOfAll(ruler.Measure(paragraph, width - indent))
                                           : FrTextBreakLine(paragraph, width, indent, ruler);
        lines.Append({text.data(), line.drawn, line.consumed, {0, 0, line.width, 0}});
        if (!line.consumed && (indent <= 0 || width <= 0))
            break;
        text.remove_prefix(line.consumed);
        left -= line.consumed;
        indent = 0;
    }
}

// The lines know only their widths so far.
void PlaceLines(std::span<FrTextLine> lines, const FrLineBlock& block, const Rect& rect)
{
    const float side = block.flags & FR_TEXT_RIGHT ? 1 : block.flags & FR_TEXT_CENTRE ? 0.5f : 0;
    const float advance = block.lineHeight + LINE_GAP_PIXELS * block.pixelSize;
    const auto snap = [&](float value) { return std::round(value / block.pixelSize) * block.pixelSize; };
    float y = PlaceFirstLine(block, rect, lines.size());
    for (FrTextLine& line : lines)
    {
        const float width = line.box.x1;
        float x = rect.x0 + side * (rect.x1 - rect.x0 - width);
        if (block.pen)
        {
            const bool isFirst = &line == &lines.front();
            x += isFirst ? (1 - side) * block.pen->x : 0;
            block.pen->y -= isFirst ? 0 : advance;
            block.pen->x = x + width - rect.x0;
        }
        line.box = RectFromPosSize({snap(x), snap(y)}, {width, block.lineHeight});
        y -= advance;
    }
}
}

void FrLinesMake(std::u16string_view text, const FrLineBlock& block, FrRuler& ruler, Array<FrTextLine>& lines)
{
    Rect rect = block.rect;
    if (block.pen)
        rect.y1 = std::max(rect.y0, rect.y1 + block.pen->y);
    const size_t first = lines.Count();
    BreakLines(text, block, rect, ruler, lines);
    PlaceLines(std::span(lines.Data(), lines.Count()).subspan(first), block, rect);
}
