// Text boxes of several lines. The view is the number of its first line.
#include "Ui/BareControls/CtlEditInt.h"
#include "Ui/BareControls/CtlScroll.h"

namespace
{
struct Line
{
    uint32_t start, next;     // where it and the following one begin
    uint32_t end;             // the caret's last place on it
};

// The one that holds a place of the text.
uint32_t FindLine(const Array<Line>& lines, uint32_t place)
{
    const Line* behind = std::ranges::upper_bound(lines, place, {}, &Line::start);
    return static_cast<uint32_t>(std::max(behind - lines.begin(), ptrdiff_t{1}) - 1);
}

class EditLines final : public CtlEditBox
{
public:
    using CtlEditBox::CtlEditBox;

    void Create() override;
    void Wheel(const FrWheelMsg& in) override { Scroll(in.delta < 0 ? 1 : -1); }
    void ScrollBy(const CtlScrollBy& in) override;
    void ScrollTo(const CtlScrollTo& in) override;

private:
    struct Bar
    {
        uint32_t page = 0, maximum = 0, position = 0;
        bool operator==(const Bar&) const = default;
    };

    void Arrange(const std::u16string& text, const Same& same) override;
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
    float FindTop(uint32_t line) const     // in the client area
    {
        return GetArea().height - m_advance * (static_cast<float>(line) - static_cast<float>(m_view));
    }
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
    float m_advance = 1;     // from one to the next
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

// A change moves words to the line before at most. The lines behind it stay as soon as one begins where it began before.
void EditLines::Arrange(const std::u16string& text, const Same& same)
{
    constexpr uint32_t MOST_LINES = 1000, LINES_BEFORE = 2;
    const float height = FrGetFontHeight(Frame());
    m_advance = FrTextMeasure(Frame(), {.text = u"\n\n", .rect = {0, 0, 1, 4 * height}}).height - height;

    const Array<Line> old = std::move(m_lines);
    m_lines = {};
    const uint32_t changed = FindLine(old, static_cast<uint32_t>(same.before));
    m_lines.Append(std::span(old.Data(), changed - std::min(changed, LINES_BEFORE)));
    uint32_t start = m_lines.IsEmpty() ? 0 : m_lines.Last().next;

    // One more line feed, and there is always a line for the caret, also behind the last one of the text.
    const std::u16string all = text + u'\n';
    const bool isWhole = !old.IsEmpty() && old.Count() < MOST_LINES;
    const size_t behind = isWhole ? text.size() - same.behind : all.size();
    static Array<FrTextLine>& lines = *new Array<FrTextLine>;     // keeps its room
    const float width = GetLineWidth();
    const uint32_t shift = static_cast<uint32_t>(text.size()) - (old.IsEmpty() ? 0 : old.Last().next);
    while (start < all.size() && m_lines.Count() < MOST_LINES)
    {
        if (start >= behind)
            if (const uint32_t number = FindLine(old, start - shift); old[number].start == start - shift)
            {
                for (const Line& line : std::span(old.Data(), old.Count()).subspan(number))
                    m_lines.Append({line.start + shift, line.next + shift, line.end + shift});
                break;
            }
        lines.Clear();
        FrTextMeasure(Frame(), {.text = std::u16string_view(all).substr(start), .rect = {0, 0, width, height}}, &lines);
        const uint32_t next = start + (lines.IsEmpty() ? 0 : lines.First().consumed);
        if (next == start)
            break;
        m_lines.Append({start, next, next - 1});
        start = next;
    }
    if (m_lines.IsEmpty())
        m_lines.Append({0, 0, 0});
    m_lines.Truncate(std::min<size_t>(m_lines.Count(), MOST_LINES));
    m_lines.Last().next = m_lines.Last().end = static_cast<uint32_t>(text.size());
    m_view = std::min(m_view, FindLastView());
}

uint32_t EditLines::CountFitting() const
{
    constexpr float TOLERANCE = 0.01f;
    const float gap = m_advance - FrGetFontHeight(Frame()), lines = (GetArea().height + gap + TOLERANCE) / m_advance;
    return static_cast<uint32_t>(std::clamp(lines, 1.0f, static_cast<float>(Count())));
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
    uint32_t line = m_view;
    while (IsSeen(line + 1) && line + 1 < Count() && FindTop(line + 1) > point.y)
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
    const uint32_t line = FindLine(m_lines, highlight.from);
    const float x = FindX(m_lines[line], highlight.from), top = FindTop(line), bottom = top - FrGetFontHeight(Frame());
    if (highlight.hasCaret && IsSeen(line))
        PaintCaret(x, bottom, top);
    PaintSign(in.outer.x0, room.y1);
    m_imeAnchor = {x, IsSeen(line) ? bottom : room.y0};
    m_imeLineHeight = top - bottom;
}

void EditLines::PaintBehind(uint32_t part, uint32_t layer, uint32_t start, uint32_t end, const Rect& border)
{
    const float height = FrGetFontHeight(Frame());
    for (uint32_t number = m_view; IsSeen(number); ++number)
    {
        const Line& line = m_lines[number];
        const uint32_t from = std::max(start, line.start), to = std::min(end, line.next);
        if (from < to)
            PaintPart(part,
                      Rect{FindX(line, from), FindTop(number) - height, FindX(line, to), FindTop(number)} + border,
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
    const uint32_t line = FindLine(m_lines, m_text.Caret()), page = CountFitting();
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
    const uint32_t line = FindLine(m_lines, m_text.Caret());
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
