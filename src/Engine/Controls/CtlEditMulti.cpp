// Text boxes of several lines. The view is the number of its first line.
#include "Engine/Controls/CtlEditInt.h"
#include "Engine/Controls/CtlScroll.h"

namespace
{
class EditLines final : public CtlEditBox
{
public:
    using CtlEditBox::CtlEditBox;

    void Create() override;
    void Wheel(const FrWheelMsg& in) override { Scroll(in.delta < 0 ? 1 : -1); }
    void ScrollBy(const CtlScrollBy& in) override;
    void ScrollTo(const CtlScrollTo& in) override;

private:
    struct Line
    {
        uint32_t start, next;     // where it and the following one begin
        uint32_t end;             // the caret's last place on it
        float bottom, top;        // below the beginning of the text
    };

    struct Bar
    {
        uint32_t page = 0, maximum = 0, position = 0;
        bool operator==(const Bar&) const = default;
    };

    void Arrange(const std::u16string& text) override;
    float GetLineWidth() override;
    void Draw(const FrBuildMsg& in, const Highlight& highlight) override;
    void PaintBehind(uint32_t part, uint32_t layer, uint32_t start, uint32_t end, const Rect& border) override;
    uint32_t FindPlace(Vec2 point) override;
    uint32_t GetLayoutFlags() const override { return 0; }
    void HandleKey(const FrKey& in) override;
    void OnCaret() override;
    void OnNewText() override;

    Rect FindRoom() const;     // for the text
    uint32_t Count() const { return static_cast<uint32_t>(m_lines.Count()); }
    uint32_t CountFitting() const;     // how many lines are seen at once, at least 1
    uint32_t FindLastView() const { return Count() - CountFitting(); }
    uint32_t FindLine(uint32_t place) const;
    uint32_t FindPlaceOn(const Line& line, float x);
    float FindX(const Line& line, uint32_t place);
    bool IsSeen(uint32_t line) const { return line >= m_view && line - m_view < CountFitting(); }

    void Scroll(int64_t lines);
    void ScrollPage(bool isBack);
    void ShowInBar();
    void GoTo(uint32_t place, bool selects);
    void GoToPage(bool isBack, bool selects);
    void GoToLine(uint32_t line, bool selects);

    Array<Line> m_lines;
    uint32_t m_view = 0;     // its first line
    float m_column = 0;      // that the caret keeps on its way up and down
    Bar m_bar;               // as it was told last
};

void EditLines::Create()
{
    CtlEditBox::Create();
    const FrameId bar = FrCreate(Frame(), {.id = CTL_EDIT_BAR, .proc = AskWindows().bar});
    FrShow(bar, !FrTestStyle(Frame(), CTL_EDIT_NO_BAR));
    FrLayoutAddRule(Frame(), CTL_EDIT_BAR, FR_LAYOUT_IN_PARENT | FR_LAYOUT_RIGHT);
    FrSetMouseMask(Frame(), FR_MOUSE_WHEEL);
}

// --- Where the text stands ---

Rect EditLines::FindRoom() const
{
    const FrArea area = GetArea();
    const float x0 = std::min(GetSignWidth(), area.width);
    float x1 = area.width;
    if (const FrameId bar = Child(CTL_EDIT_BAR); FrIsShown(bar))
        x1 -= FrMeasure(bar).width + FrGetFontHeight(Frame()) / 4;
    return {x0, 0, std::max(x1, x0), area.height};
}

float EditLines::GetLineWidth()
{
    const Rect room = FindRoom();
    return room.x1 - room.x0;
}

void EditLines::Arrange(const std::u16string& text)
{
    // One more line feed, and there is always a line for the caret, also behind the last one of the text.
    const std::u16string all = text + u'\n';
    static Array<FrTextLine>& lines = *new Array<FrTextLine>;     // keeps its room
    lines.Clear();
    FrTextMeasure(Frame(), {.text = all, .rect = {0, -FR_TEXT_ANY_HEIGHT, GetLineWidth(), 0}}, &lines);

    m_lines.Clear();
    for (const FrTextLine& line : lines)
    {
        const auto start = static_cast<uint32_t>(line.text - all.data()), next = start + line.consumed;
        m_lines.Append({start, next, std::max(next, start + 1) - 1, line.box.y0, line.box.y1});
    }
    if (m_lines.IsEmpty())
        m_lines.Append({0, 0, 0, 0, 0});
    m_lines.Last().next = m_lines.Last().end = static_cast<uint32_t>(text.size());
    m_view = std::min(m_view, FindLastView());
}

uint32_t EditLines::CountFitting() const
{
    constexpr float TOLERANCE = 0.01f;
    const float height = GetArea().height + TOLERANCE;
    uint32_t count = 1;
    while (count < Count() && -m_lines[count].bottom <= height)
        ++count;
    return count;
}

uint32_t EditLines::FindLine(uint32_t place) const
{
    const Line* behind = std::ranges::upper_bound(m_lines, place, {}, &Line::start);
    return static_cast<uint32_t>(std::max(behind - m_lines.begin(), ptrdiff_t{1}) - 1);
}

float EditLines::FindX(const Line& line, uint32_t place)
{
    const Rect room = FindRoom();
    const std::u16string_view before = std::u16string_view(Shown()).substr(line.start, place - line.start);
    const float width =
        FrTextMeasure(Frame(), {.text = before, .rect = {0, 0, GR_FONT_ANY_WIDTH, 0}, .flags = FR_TEXT_SINGLE_LINE})
            .width;
    return std::min(room.x0 + width, room.x1);
}

uint32_t EditLines::FindPlaceOn(const Line& line, float x)
{
    GrFontWidths widths;
    FrTextMeasureWidths(Frame(), {.text = std::u16string_view(Shown()).substr(line.start, line.end - line.start)},
                        widths);
    return line.start + CtlEditFindPlace(widths, x);
}

uint32_t EditLines::FindPlace(Vec2 point)
{
    Shown();
    if (IsHintShown())
        return 0;
    const float fromTop = point.y - GetArea().height + m_lines[m_view].top;
    uint32_t line = m_view;
    while (IsSeen(line + 1) && line + 1 < Count() && m_lines[line].bottom >= fromTop)
        ++line;
    return FindPlaceOn(m_lines[line], point.x - FindRoom().x0);
}

// --- What is drawn ---

void EditLines::Draw(const FrBuildMsg& in, const Highlight& highlight)
{
    const std::u16string& text = Shown();
    const Rect room = FindRoom();
    m_view = std::min(m_view, FindLastView());     // the frame may be higher now
    ShowInBar();
    const uint32_t start = m_lines[m_view].start, end = m_lines[m_view + CountFitting() - 1].next;
    DrawText(std::u16string_view(text).substr(start, end - start), room);

    if (highlight.from != highlight.to)
        PaintBehind(CTL_EDIT_SELECTION, highlight.layer, std::min(highlight.from, highlight.to),
                    std::max(highlight.from, highlight.to), {});
    const uint32_t number = FindLine(highlight.from);
    const Line& line = m_lines[number];
    const float x = FindX(line, highlight.from), shift = room.y1 - m_lines[m_view].top;
    if (highlight.hasCaret && IsSeen(number))
        PaintPart(CTL_EDIT_CARET, {x - 1, line.bottom + shift, x + 1, line.top + shift}, FR_LAYER_CARET);
    PaintSign(in.outer.x0, room.y1);
    m_imeAnchor = {x, IsSeen(number) ? line.bottom + shift : room.y0};
}

void EditLines::PaintBehind(uint32_t part, uint32_t layer, uint32_t start, uint32_t end, const Rect& border)
{
    const float shift = GetArea().height - m_lines[m_view].top;
    for (uint32_t number = m_view; IsSeen(number); ++number)
    {
        const Line& line = m_lines[number];
        const uint32_t from = std::max(start, line.start), to = std::min(end, line.next);
        if (from < to)
            PaintPart(part, Rect{FindX(line, from), line.bottom + shift, FindX(line, to), line.top + shift} + border,
                      layer);
    }
}

// --- Scrolling ---

// When everything is seen at once the bar can't move.
void EditLines::ShowInBar()
{
    const uint32_t last = FindLastView();
    const Bar bar = {last ? 1 : Count(), last ? last : Count() - 1, m_view};
    if (bar == m_bar)
        return;
    m_bar = bar;
    const FrameId frame = Child(CTL_EDIT_BAR);
    FrSendMessage(frame, CtlScrollPageMsg{bar.page});
    FrSendMessage(frame, CtlScrollRangeMsg{0, static_cast<int32_t>(bar.maximum)});
    FrSendMessage(frame, CtlScrollPositionMsg{static_cast<int32_t>(bar.position)});
}

void EditLines::Scroll(int64_t lines)
{
    Shown();
    const auto view = static_cast<uint32_t>(std::clamp(m_view + lines, int64_t{0}, int64_t{FindLastView()}));
    if (std::exchange(m_view, view) != view)
        FrInvalidate(Frame());
}

// Back, the line that was the first one is still seen.
void EditLines::ScrollPage(bool isBack)
{
    Shown();
    const int64_t page = CountFitting();
    Scroll(isBack ? -std::max(page - 1, int64_t{1}) : page);
}

void EditLines::ScrollBy(const CtlScrollBy& in)
{
    if (in.lines)
        Scroll(in.lines);
    if (in.pages)
        ScrollPage(in.pages < 0);
}

void EditLines::ScrollTo(const CtlScrollTo& in)
{
    if (ED_CHECK(in.position >= 0))
        Scroll(int64_t{in.position} - m_view);
}

// --- The caret ---

void EditLines::OnNewText()
{
    m_text.Select(0, 0);
    m_view = 0;
    m_column = 0;
}

void EditLines::OnCaret()
{
    Shown();
    const uint32_t line = FindLine(m_text.Caret()), page = CountFitting();
    if (line == m_view + page)
        Scroll(1);
    else if (!IsSeen(line))
        Scroll(int64_t{line} - (page - 1) / 2 - m_view);
    m_column = FindX(m_lines[line], m_text.Caret()) - FindRoom().x0;
}

void EditLines::GoTo(uint32_t place, bool selects)
{
    m_text.MoveTo(place, selects);
    ShowCaret();
}

void EditLines::GoToLine(uint32_t line, bool selects)
{
    const float column = m_column;
    GoTo(FindPlaceOn(m_lines[line], column), selects);
    m_column = column;
}

void EditLines::GoToPage(bool isBack, bool selects)
{
    const uint32_t next = m_view + CountFitting();
    ScrollPage(isBack);
    if (isBack)
        GoTo(m_lines[m_view].start, selects);
    else
        GoTo(next < Count() ? m_lines[next].start : m_text.Length(), selects);
}

void EditLines::HandleKey(const FrKey& in)
{
    Shown();
    const bool hasCtrl = in.modifiers >> KEY_CTRL & 1, selects = in.modifiers >> KEY_SHIFT & 1;
    const uint32_t line = FindLine(m_text.Caret());
    switch (in.key)
    {
    case KEY_ENTER:
    case KEY_PAD_ENTER:
        Write(u'\n');
        FrNotifyParent(Frame(), CtlEditEntered{});
        break;
    case KEY_END:
        GoTo(hasCtrl ? m_text.Length() : m_lines[line].end, selects);
        m_column = GetLineWidth();
        break;
    case KEY_HOME:
        GoTo(hasCtrl ? 0 : m_lines[line].start, selects);
        break;
    case KEY_PAGE_DOWN:
        GoToPage(false, selects);
        break;
    case KEY_PAGE_UP:
        if (m_text.Caret())
            GoToPage(true, selects);
        break;
    case KEY_DOWN:
        GoToLine(std::min(line + 1, Count() - 1), selects);
        break;
    case KEY_UP:
        GoToLine(line - (line > 0), selects);
        break;
    default:
        CtlEditBox::HandleKey(in);
    }
}
}

CtlInstance* CtlEditMakeLines(uint32_t style)
{
    return new EditLines(style);
}
