#include "Ui/BareControls/CtlMarkup.h"

#include "Graphics/Core/GrFont.h"
#include "Ui/BareControls/CtlMarkupTag.h"
#include "Ui/Frame/FrLine.h"
#include "Ui/Frame/FrScreen.h"

#include <algorithm>
#include <cmath>

namespace
{
using Kind = CtlMarkupTagKind;
using Tag = CtlMarkupTag;

constexpr float LINE_GAP = 2;
constexpr float TOLERANCE = 0.01f;
constexpr size_t MOST_OPEN_TAGS = 256;     // each one that ends applies all that are left

bool IsSpace(char16_t character)
{
    return character <= u' ';
}

// A picture that text flows around.
struct Float
{
    bool isLeft;
    float edge;       // where the room for text begins or ends, without the indent that the picture has
    float border;     // of the picture itself: text without that indent begins there, too
    float bottom;     // the text has its whole width again below it,
    bool ends;        // unless it keeps the margin to its end
};

// The room for a line.
struct Column
{
    float left, right;
    float indent;     // which the left edge contains
};

class Layouter
{
public:
    Layouter(const CtlMarkupRequest& in, CtlMarkupRuler& ruler, CtlMarkupLayout& out)
        : m_in(in), m_ruler(ruler), m_out(out), m_style(in.style), m_ownHeight(ruler.LineHeight(FR_TEXT_STYLE_OWN)),
          m_height(ruler.LineHeight(in.style.textStyle)), m_top(in.rect.y1)
    {
    }
    void Run();

private:
    void Handle(const Tag& tag);
    void Open(const Tag& tag);
    void Close(Kind kind);
    void Apply(const Tag& tag);
    void ChangeHeight();

    void BreakLine(float height);
    void FinishLine();     // unless it is empty
    Column FindColumn() const;
    void EndFloats();
    void GoBelowFloat();
    bool HasRoomForLetter(std::u16string_view text);

    bool Place(std::u16string_view text);
    bool PlaceLines(std::u16string_view& text);
    bool TakeWordAlong(std::u16string_view text);
    bool IsInLine(const CtlMarkupRun& run) const { return std::abs(run.rect.y1 - m_top) < m_height / 2; }
    float MeasureLine(std::u16string_view text, const CtlMarkupStyle& style);
    void PlaceImage(const Tag& tag);
    void PlaceBullet(const Tag& tag);
    void Add(CtlMarkupImage image);
    void Cover(const Rect& rect);

    static constexpr float INDENT_LINES = 3;

    const CtlMarkupRequest& m_in;
    CtlMarkupRuler& m_ruler;
    CtlMarkupLayout& m_out;

    Array<Tag> m_tags;     // that are open
    CtlMarkupStyle m_style;
    uint32_t m_indents = 0;
    float m_ownHeight;     // of a line in the control's text style
    float m_height;        // of a line in the present text style

    float m_top;                 // of the line
    float m_x = 0;               // where it goes on,
    bool m_isEmpty = true;       // if it has begun
    bool m_isItem = false;       // a list item begins with it
    bool m_endsWord = false;     // the text so far, with white space that may have had no room in its line
    Array<Float> m_floats;
    Array<FrTextLine> m_lines, m_measured;
};

void Layouter::Run()
{
    const char16_t* const end = m_in.text + StrLenW(m_in.text);     // once: texts may have many tags
    for (const char16_t* at = m_in.text; *at;)
    {
        std::u16string_view text(at, end);
        if (*at == u'<')
        {
            Tag tag;
            at = CtlMarkupReadTag(at, tag);
            if (tag.kind != Kind::QUOTE)
            {
                Handle(tag);
                continue;
            }
            text = std::u16string_view(at, end).substr(0, tag.Number(Tag::VALUE, 0xFFFFFFFF));
        }
        else
            text = text.substr(0, text.find(u'<'));
        if (!Place(text))
            return;
        at += text.size();
    }
}

// --- Tags ---

void Layouter::Handle(const Tag& tag)
{
    switch (tag.kind)
    {
    case Kind::LINE_BREAK:
        return BreakLine(m_height);
    case Kind::LONG_LINE_BREAK:
        return BreakLine(FrSnapToPixel(1.5f * m_height));
    case Kind::PARAGRAPH:
        return BreakLine(2 * m_height);
    case Kind::IMAGE:
        return PlaceImage(tag);
    case Kind::UNKNOWN:
        return;
    default:
        tag.closes ? Close(tag.kind) : Open(tag);
    }
}

void Layouter::Open(const Tag& tag)
{
    if (m_tags.Count() == MOST_OPEN_TAGS)
        return;
    if (tag.kind == Kind::ITEM)
        PlaceBullet(tag);
    m_tags.Append(tag);
    Apply(tag);
    ChangeHeight();
}

// The last one of its kind. Those that were opened in it stay.
void Layouter::Close(Kind kind)
{
    size_t place = m_tags.Count();
    while (place > 0 && m_tags[place - 1].kind != kind)
        --place;
    if (!place)
        return;
    m_tags.Remove(place - 1);
    m_style = m_in.style;
    m_indents = 0;
    for (const Tag& tag : m_tags)
        Apply(tag);
    ChangeHeight();
}

uint32_t Lighten(uint32_t argb)
{
    constexpr uint32_t AMOUNT = 30, MOST = 255;
    uint32_t light = argb & 0xFF000000;
    for (const int shift : {0, 8, 16})
        light |= std::min((argb >> shift & MOST) + AMOUNT, MOST) << shift;
    return light;
}

void Layouter::Apply(const Tag& tag)
{
    switch (tag.kind)
    {
    case Kind::LINK:
        m_style.isLink = true;
        m_style.link = tag.Number(Tag::VALUE, CtlMarkupStyle().link);
        if (tag.Has(Tag::COLOR))
        {
            m_style.linkColor = tag.values[Tag::COLOR].number;
            m_style.linkHoverColor = Lighten(m_style.linkColor);
        }
        m_style.linkHoverColor = tag.Number(Tag::HOVER_COLOR, m_style.linkHoverColor);
        break;
    case Kind::BOLD:
        m_style.effects |= FNT_EFFECT_WIDE;
        break;
    case Kind::COLOR:
        m_style.color = tag.Number(Tag::VALUE, 0xFFFFFFFF);
        break;
    case Kind::FONT:
        m_style.textStyle = tag.Number(Tag::VALUE, FR_TEXT_STYLE_OWN);
        break;
    case Kind::INDENT:
    case Kind::ITEM:
        ++m_indents;
        break;
    case Kind::UNDERLINE:
        m_style.effects |= GR_FONT_UNDERLINE;
        break;
    case Kind::STRIKE:
        m_style.effects |= GR_FONT_STRIKE;
        break;
    default:
        break;
    }
}

// All text of a line is equally high.
void Layouter::ChangeHeight()
{
    const float height = m_ruler.LineHeight(m_style.textStyle);
    if (height != m_height)
        FinishLine();
    m_height = height;
}

// --- Lines ---

void Layouter::BreakLine(float height)
{
    m_top -= height;
    m_isEmpty = true;
    m_isItem = false;
}

void Layouter::FinishLine()
{
    if (!m_isEmpty)
        BreakLine(m_height);
}

Column Layouter::FindColumn() const
{
    constexpr float LEAST_LINES = 2;     // the width that indents always leave, in heights of a line
    Column column = {m_in.rect.x0, m_in.rect.x1, 0};
    for (const Float& picture : m_floats)
        if (picture.isLeft)
            column.left = std::max(column.left, picture.edge);
        else
            column.right = std::min(column.right, picture.edge);
    const float most = std::max(column.right - column.left - LEAST_LINES * m_height, 0.0f);
    column.indent = std::min(INDENT_LINES * m_ownHeight * static_cast<float>(m_indents), most);
    column.left += column.indent;
    for (const Float& picture : m_floats)
        if (picture.isLeft)
            column.left = std::max(column.left, picture.border);
    return column;
}

void Layouter::EndFloats()
{
    const auto hasEnded = [this](const Float& picture) { return picture.ends && picture.bottom >= m_top - TOLERANCE; };
    m_floats.Truncate(
        static_cast<size_t>(std::remove_if(m_floats.begin(), m_floats.end(), hasEnded) - m_floats.begin()));
}

// Where there is no room for text beside the pictures.
void Layouter::GoBelowFloat()
{
    const Float* next = std::ranges::max_element(m_floats, {}, &Float::bottom);
    m_top = std::min(m_top, next->bottom);
    m_floats.Remove(static_cast<size_t>(next - m_floats.begin()));
}

bool Layouter::HasRoomForLetter(std::u16string_view text)
{
    const Column column = FindColumn();
    return MeasureLine(text.substr(0, 1), m_style) <= column.right - column.left;
}

float Layouter::MeasureLine(std::u16string_view text, const CtlMarkupStyle& style)
{
    m_measured.Clear();
    const Rect line = m_ruler
                          .Layout({.text = text,
                                   .rect = {0, 0, GR_FONT_ANY_WIDTH, m_height},
                                   .flags = FR_TEXT_SINGLE_LINE,
                                   .style = style.textStyle,
                                   .effects = style.effects},
                                  m_measured)
                          .extents;
    return line.x1 - line.x0;
}

// --- What is placed ---

// False when the rectangle is full.
bool Layouter::Place(std::u16string_view text)
{
    if (m_in.skipsLinks && m_style.isLink)
        return true;
    while (!text.empty())
        if (!PlaceLines(text))
            return false;
    return true;
}

// As many lines as have the same width.
bool Layouter::PlaceLines(std::u16string_view& text)
{
    if (m_isEmpty)
        EndFloats();
    if (m_isEmpty && !m_floats.IsEmpty() && !HasRoomForLetter(text))
    {
        GoBelowFloat();
        return true;
    }
    const Column column = FindColumn();
    if (m_isEmpty)
        m_x = column.left;

    const float advance = m_height + LINE_GAP;
    float height = m_top - m_in.rect.y0;
    bool isBeside = false;
    for (const Float& picture : m_floats)
        if (picture.ends && picture.bottom < m_top)
        {
            isBeside = true;
            height = std::min(height, std::ceil((m_top - picture.bottom) / advance) * advance - LINE_GAP);
        }
    if (m_isEmpty && std::round((height + LINE_GAP) / advance) < 1)
        return false;

    m_lines.Clear();
    Vec2 pen = {m_x - column.left, 0};
    const uint32_t linkEffects = m_style.isLink ? m_style.linkEffects : 0;
    const size_t consumed = m_ruler
                                .Layout({.text = text,
                                         .rect = {column.left, m_top - std::max(height, 0.0f), column.right, m_top},
                                         .flags = m_in.isSingleLine ? uint32_t{FR_TEXT_SINGLE_LINE} : 0,
                                         .style = m_style.textStyle,
                                         .effects = m_style.effects | linkEffects,
                                         .pen = &pen},
                                        m_lines)
                                .consumed;
    if (!m_isEmpty && !m_in.isSingleLine && !m_lines.IsEmpty() && !m_lines[0].consumed && TakeWordAlong(text))
        return true;
    for (const FrTextLine& line : m_lines)
        if (line.count)
        {
            m_out.runs.Append({{line.text, line.count}, line.box, m_style});
            Cover(line.box);
        }
    m_top += pen.y;
    m_x = column.left + pen.x;
    const bool wasEmpty = m_isEmpty;
    m_isEmpty = wasEmpty && !consumed;
    if (consumed)
        m_endsWord = IsSpace(text[consumed - 1]);
    const bool endsLine = consumed && text[consumed - 1] == u'\n';
    text.remove_prefix(consumed);
    // There may be room for more lines than the ruler makes at once.
    const bool goesOn = !text.empty() && !m_in.isSingleLine && (isBeside || consumed);
    if (endsLine || goesOn)
        BreakLine(advance);
    return text.empty() || endsLine || goesOn;
}

// A word may have several styles, or a mark behind its coloured part. When its end has no room in a line, its beginning
// goes into the next one, too. False when it can stay, or would fit in no line.
bool Layouter::TakeWordAlong(std::u16string_view text)
{
    const auto ends = [](std::u16string_view all, size_t at)
    { return IsSpace(all[at]) || IsSpace(all[at - 1]) || FrTextCanBreakAt(all, at); };
    if (m_out.runs.IsEmpty() || !IsInLine(m_out.runs.Last()))
        return false;
    const CtlMarkupRun last = m_out.runs.Last();
    if (m_endsWord || FrTextCanBreakAt(last.text.back() + std::u16string(text), 1))
        return false;

    size_t begin = last.text.size() - 1;
    while (begin > 0 && !ends(last.text, begin))
        --begin;
    size_t end = 1;
    while (end < text.size() && !ends(text, end))
        ++end;
    const Column column = FindColumn();
    if (MeasureLine(last.text.substr(begin), last.style) + MeasureLine(text.substr(0, end), m_style) >
        column.right - column.left)
        return false;
    m_out.runs.Truncate(m_out.runs.Count() - 1);
    if (begin > 0)
    {
        CtlMarkupRun rest = last;
        rest.text = last.text.substr(0, begin);
        rest.rect.x1 = rest.rect.x0 + MeasureLine(rest.text, last.style);
        m_out.runs.Append(rest);
    }
    else if (m_out.runs.IsEmpty() || !IsInLine(m_out.runs.Last()) || !IsSpace(m_out.runs.Last().text.back()))
    {
        m_out.runs.Append(last);     // the next line would have no more room
        return false;
    }
    BreakLine(m_height + LINE_GAP);
    const CtlMarkupStyle style = std::exchange(m_style, last.style);
    Place(last.text.substr(begin));
    m_style = style;
    return true;
}

void Layouter::PlaceImage(const Tag& tag)
{
    if (tag.Has(Tag::VIEW_SIZE) && !tag.Has(Tag::ART_SIZE))
        CtlMarkupReport(u"CtlTextMl::MarkupTagImage() WARNING: It does not make sense to specify a view size without "
                        u"also specifying the artwork size. Context: \"%s\".",
                        tag.text);
    if (tag.Has(Tag::FILE_ID) && tag.Has(Tag::VALUE))
        CtlMarkupReport(u"CtlTextMl::MarkupTagImage() WARNING: It does not make sense to specify both an image index "
                        u"and a file ID. Only one will be used. Context: \"%s\".",
                        tag.text);

    CtlMarkupImage image = {.style = m_style};
    if (tag.Has(Tag::VALUE))
    {
        image.source = CtlMarkupImage::LIST;
        image.index = tag.values[Tag::VALUE].number;
        if (image.index >= m_in.images)
            return CtlMarkupReport(u"CtlTextMl::MarkupTagImage() ERROR: The image index of an image tag is %u, but "
                                   u"only %u image filenames have been specified (max image index = %u). Context: "
                                   u"\"%s\".",
                                   image.index, m_in.images, std::max(m_in.images, 1u) - 1, tag.text);
    }
    else if (tag.Has(Tag::FILE_ID))
    {
        const uint32_t file = tag.values[Tag::FILE_ID].number;
        image.source = CtlMarkupImage::FILE;
        image.file = FileId{file};
        if (image.file == FILE_ID_NONE || !m_ruler.HasFile(image.file))
            return CtlMarkupReport(u"CtlTextMl::MarkupTagImage() ERROR: The image file specified using file ID %u does "
                                   u"not exist in this client's archive. Context: \"%s\".",
                                   file, tag.text);
    }
    else
        return CtlMarkupReport(u"CtlTextMl::MarkupTagImage() ERROR: Either the image index or file ID of an image tag "
                               u"must be specified. Examples: \"img=3\" or \"img fileId=1337\". Context: \"%s\".",
                               tag.text);

    if (!tag.Has(Tag::SIZE))
        return CtlMarkupReport(u"CtlTextMl::MarkupTagImage() ERROR: The placement size of an image tag must be "
                               u"specified. Example: \"size=(32,32)\" Context: \"%s\".",
                               tag.text);
    const Vec2 size = tag.Pair(Tag::SIZE, {});
    image.art = tag.Pair(Tag::ART_SIZE, size);
    image.view = tag.Pair(Tag::VIEW_POS, {});
    image.viewSize = tag.Pair(Tag::VIEW_SIZE, size);
    for (const Vec2& each : {size, image.art, image.viewSize})
        if (each.x <= 0 || each.y <= 0)
            return CtlMarkupReport(u"CtlTextMl::MarkupTagImage() ERROR: All size parameters must have dimensions "
                                   u"greater than zero. Context: \"%s\".",
                                   tag.text);

    FinishLine();
    EndFloats();
    const Column column = FindColumn();
    const auto align =
        static_cast<CtlMarkupAlign>(tag.Number(Tag::HALIGN, static_cast<uint32_t>(CtlMarkupAlign::LEFT)));
    const bool isLeft = align == CtlMarkupAlign::LEFT, isRight = align == CtlMarkupAlign::RIGHT;
    const float x = isLeft ? column.left : isRight ? column.right - size.x : (column.left + column.right - size.x) / 2;
    image.rect = {x, m_top - size.y, x + size.x, m_top};
    Add(image);

    const bool hasRoomBeside = (isLeft || isRight) && size.x < column.right - column.left;
    if (hasRoomBeside)
        m_floats.Append({isLeft, isLeft ? image.rect.x1 - column.indent : x, isLeft ? image.rect.x1 : x, image.rect.y0,
                         tag.Number(Tag::TEXT_FLOW, 1) != 0});
    if (!hasRoomBeside || tag.Number(Tag::CONSUME_V, 0))
        BreakLine(size.y);
}

void Layouter::PlaceBullet(const Tag& tag)
{
    if (!m_isEmpty || m_isItem)     // which may have no text
        BreakLine(m_height);
    m_isItem = true;
    if (!m_in.bullet)
        return;
    EndFloats();
    const Vec2 size = tag.Pair(Tag::SIZE, m_in.bullet->size), offset = m_in.bullet->offset;
    const float step = INDENT_LINES * m_ownHeight;
    const float x = FindColumn().left + step - size.x - m_height / 2 + offset.x, y = m_top - size.y + offset.y;
    Add({.source = CtlMarkupImage::BULLET,
         .rect = {x, y, x + size.x, y + size.y},
         .art = m_in.bullet->art,
         .view = m_in.bullet->view,
         .viewSize = m_in.bullet->size,
         .style = m_style});
}

void Layouter::Add(CtlMarkupImage image)
{
    m_out.images.Append(image);
    Cover(image.rect);
}

void Layouter::Cover(const Rect& rect)
{
    Rect& all = m_out.extents;
    const bool isFirst = m_out.runs.Count() + m_out.images.Count() == 1;
    all = isFirst ? rect
                  : Rect{std::min(all.x0, rect.x0), std::min(all.y0, rect.y0), std::max(all.x1, rect.x1),
                         std::max(all.y1, rect.y1)};
}
}

void CtlMarkup(const CtlMarkupRequest& request, CtlMarkupRuler& ruler, CtlMarkupLayout& layout)
{
    layout.runs.Clear();
    layout.images.Clear();
    layout.extents = {};
    Layouter(request, ruler, layout).Run();
}
