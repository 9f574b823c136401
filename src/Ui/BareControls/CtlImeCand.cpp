#include "Ui/BareControls/CtlImeCand.h"

#include "Base/rtl/Str.h"
#include "Graphics/Core/GrDev.h"
#include "Ui/BareControls/CtlBtn.h"
#include "Ui/BareControls/CtlScroll.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/BareControls/CtlTextSelectable.h"

#include <limits>

namespace
{
enum : uint32_t
{
    NEXT,
    PREVIOUS,
    FIRST_ROW,
    BAR = 13,
    PAGE
};
constexpr uint32_t MOST_ROWS = 10;

// --- The look without a skin ---

template <char16_t SIGN>
class Arrow : public CtlInstance
{
public:
    void Create()
    {
        constexpr char16_t LABEL[] = {SIGN, 0};
        CtlBtnSetPlainText(Frame(), LABEL);
    }
};
template <char16_t SIGN>
constexpr FrRow<Arrow<SIGN>> ARROW_ROWS[] = {FrOn<FrReadyMsg, &Arrow<SIGN>::Create>};
constinit const FrClass NEXT_BUTTON = {.rows = ARROW_ROWS<u'>'>, .base = &CtlBtnProc};
constinit const FrClass PREVIOUS_BUTTON = {.rows = ARROW_ROWS<u'<'>, .base = &CtlBtnProc};

constexpr CtlImeCandLook PLAIN = {
    .next = &NEXT_BUTTON,
    .previous = &PREVIOUS_BUTTON,
    .row = &CtlTextSelectableProc,
    .bar = &CtlScrollProc,
    .page = &CtlTextProc,
    .gapBeforePrevious = 2,
    .gapBeforeBar = 0,
    .gapBeforePage = 6,
    .numberWidthLying = 16,
    .minimumWidth = 60,
    .numberWidthUpright = 24,
};

// --- The window ---

// Pushed on each row. A number in the middle of its room can't be taken for the end of the candidate before it.
class Number : public CtlInstance
{
public:
    void Draw(CtlDrawTextMsg& in)
    {
        if (in.part == CtlTextPart::NUMBER)
            in.flags |= FR_TEXT_CENTRE;
    }
};
constexpr FrRow<Number> NUMBER_ROWS[] = {FrOn<CtlDrawTextMsg, &Number::Draw>};
constinit const FrClass NUMBER = {.rows = NUMBER_ROWS};

class Candidates : public CtlInstance
{
public:
    void Create();
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t BACKGROUND = 0x80000000;
        if (in.mask & 1)
            FrContentAddModel(Frame(), FrModelColorMaterial(BACKGROUND), in.outer, 0);
    }
    void Arrange(FrRoom& in);
    void Set(const CtlImeCandMsg& in);

    // The input method answers with other candidates.
    void PageDown() { OsInputPressPageDown(); }
    void PageUp() { OsInputPressPageUp(); }
    void Choose(const FrNotifyMsg& in);
    void ScrollBy(const CtlScrollBy& in)
    {
        Scroll(m_pageStart + in.lines + in.pages * std::max(int64_t{m_pageSize} - 1, int64_t{1}));
    }
    void ScrollTo(const CtlScrollTo& in) { Scroll(in.position); }

private:
    CtlImeCandLook AskLook() const { return FrSendMessage(Frame(), CtlImeCandLookMsg{PLAIN}); }
    FrameId GetRow(uint32_t row) const { return Child(FIRST_ROW + row); }
    void ShowRows(const FrCandidates& in);
    void ShowPage(const FrCandidates& in);
    void Highlight(int64_t row);
    void Scroll(int64_t pageStart);

    uint32_t m_pageStart = 0, m_pageSize = 1;
    int64_t m_highlighted = -1;     // a row
    bool m_isVertical = false;
};

void Candidates::Create()
{
    const CtlImeCandLook look = AskLook();
    const auto add = [this](uint32_t id, const FrClass* proc, uint32_t style)
    { FrCreate(Frame(), {.id = id, .proc = proc, .style = style}); };
    add(NEXT, look.next, CTL_BTN_ART);
    add(PREVIOUS, look.previous, CTL_BTN_ART);
    for (uint32_t row = 0; row < MOST_ROWS; ++row)
    {
        add(FIRST_ROW + row, look.row, CTL_TEXT_SELECTABLE_SINGLE_LINE | FR_STYLE_ARRANGED);
        FrHandlerPush(GetRow(row), &NUMBER);
    }
    add(BAR, look.bar, 0);
    add(PAGE, look.page, CTL_TEXT_SINGLE_LINE | CTL_TEXT_BOTTOM);
}

// What pages stands at the right, as high as the candidates, which have the rest.
void Candidates::Arrange(FrRoom& in)
{
    const CtlImeCandLook look = AskLook();
    const struct
    {
        uint32_t child;
        float gap;
    } BESIDE[] = {{PAGE, look.gapBeforePage}, {NEXT, 0}, {PREVIOUS, look.gapBeforePrevious}, {BAR, look.gapBeforeBar}};
    Margins room(in);
    for (const auto& [child, gap] : BESIDE)
        if (FrIsShown(Child(child)))
        {
            room.Place(Child(child), MARGINS_RIGHT | MARGINS_FILL_HEIGHT | MARGINS_CUT_WIDTH, {MARGINS_MOST_HEIGHT});
            room.Inset(MARGINS_RIGHT, gap);
        }
    for (uint32_t row = 0; row < MOST_ROWS; ++row)
        if (!FrIsShown(GetRow(row)))
            break;
        else if (m_isVertical)
            room.Place(GetRow(row), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT,
                       {MARGINS_LEAST_WIDTH, look.minimumWidth});
        else
            room.Place(GetRow(row), MARGINS_LEFT | MARGINS_FILL_HEIGHT | MARGINS_CUT_WIDTH);
}

void Candidates::Set(const CtlImeCandMsg& in)
{
    FrCandidates shown = in;     // an input method may tell anything
    shown.pageSize = std::clamp(in.pageSize, 1u, MOST_ROWS);
    shown.count = std::min(in.count, shown.pageSize);
    m_isVertical = shown.isVertical;
    m_pageStart = shown.pageStart;
    m_pageSize = shown.pageSize;
    ShowRows(shown);
    ShowPage(shown);
    const int64_t row = int64_t{shown.selected} - shown.pageStart;
    Highlight(shown.selected >= 0 && row >= 0 && row < shown.count ? row : -1);
    FrInvalidateRect(Frame());
    FrUpdateRect(Frame());
}

void Candidates::ShowRows(const FrCandidates& in)
{
    const CtlImeCandLook look = AskLook();
    const float width = in.isVertical ? look.numberWidthUpright : look.numberWidthLying;
    const char16_t* text = in.strings;
    for (uint32_t i = 0; i < MOST_ROWS; ++i)
    {
        const FrameId row = GetRow(i);
        FrShow(row, i < in.pageSize);
        if (i >= in.pageSize)
            continue;
        const bool isThere = i < in.count;
        FrEnable(row, isThere);
        FrSendMessage(row, CtlTextSelectableSelectableMsg{in.selected >= 0});
        CtlTextSelectableSetNumber(row, static_cast<int32_t>((in.firstLabel + i) % 10), width);     // as the keys
        if (!isThere)
        {
            FrSendMessage(row, CtlTextSelectableMsg{});
            continue;
        }
        FrSendMessage(row, CtlTextSelectablePlainMsg{text});
        text += StrLenW(text) + 1;
    }
}

void Candidates::ShowPage(const FrCandidates& in)
{
    const bool isSelected = in.selected >= 0, hasButtons = isSelected && !in.isVertical,
               hasBar = isSelected && in.isVertical;
    FrShow(Child(NEXT), hasButtons);
    FrShow(Child(PREVIOUS), hasButtons);
    FrEnable(Child(NEXT), uint64_t{in.pageStart} + in.count < in.total);
    FrEnable(Child(PREVIOUS), in.pageStart != 0);

    const FrameId bar = Child(BAR);
    const auto toPosition = [](uint32_t count)
    { return static_cast<int32_t>(std::min<uint32_t>(count, std::numeric_limits<int32_t>::max())); };
    FrShow(bar, hasBar);
    FrSendMessage(bar, CtlScrollRangeMsg{0, std::max(toPosition(in.total) - 1, 0)});
    FrSendMessage(bar, CtlScrollPageMsg{in.pageSize});
    FrSendMessage(bar, CtlScrollPositionMsg{toPosition(in.pageStart)});

    char16_t text[24];
    const auto number = isSelected ? static_cast<uint32_t>(in.selected) + 1 : in.pageStart / in.pageSize + 1;
    const uint32_t pages = in.total / in.pageSize + (in.total % in.pageSize > 0);
    StrPrintfW(text, std::size(text), u"%u/%u", number, isSelected ? in.total : pages);
    FrShow(Child(PAGE), !in.isVertical);
    CtlTextSetTextMarked(Child(PAGE), text);
}

void Candidates::Highlight(int64_t row)
{
    const int64_t before = std::exchange(m_highlighted, row);
    if (before == row)
        return;
    if (before >= 0)
        FrSendMessage(GetRow(static_cast<uint32_t>(before)), CtlDeselectMsg{});
    if (row >= 0)
        FrSendMessage(GetRow(static_cast<uint32_t>(row)), CtlSelectMsg{});
}

void Candidates::Choose(const FrNotifyMsg& in)
{
    if (!in.As<CtlItemClicked>())
        return;
    GrDeviceImeCommand(nullptr, DdiImeOperation::SELECT_CANDIDATE, m_pageStart + in.child - FIRST_ROW);
    GrDeviceImeCommand(nullptr, DdiImeOperation::CLOSE_CANDIDATES);
}

// The bar knows how far one can go.
void Candidates::Scroll(int64_t pageStart)
{
    const auto position = std::clamp<int64_t>(pageStart, 0, std::numeric_limits<int32_t>::max());
    FrSendMessage(Child(BAR), CtlScrollPositionMsg{static_cast<int32_t>(position)});
    GrDeviceImeCommand(nullptr, DdiImeOperation::SELECT_PAGE,
                       static_cast<uint32_t>(CtlScrollGetRange(Child(BAR)).position));
}

constexpr FrRow<Candidates> ROWS[] = {
    FrOn<FrBuildMsg, &Candidates::Build>,
    FrOn<FrReadyMsg, &Candidates::Create>,
    FrOn<FrLayoutMsg, &Candidates::Arrange>,
    FrOn<FrMeasureMsg, &Candidates::Arrange>,
    // from its children
    FrFrom<NEXT, CtlClicked, &Candidates::PageDown>,
    FrFrom<PREVIOUS, CtlClicked, &Candidates::PageUp>,
    FrFrom<BAR, CtlScrollBy, &Candidates::ScrollBy>,
    FrFrom<BAR, CtlScrollTo, &Candidates::ScrollTo>,
    FrOn<FrNotifyMsg, &Candidates::Choose>,
    // from the text box
    FrOn<CtlImeCandMsg, &Candidates::Set>,
};
}

constinit const FrClass CtlImeCandProc = {.rows = ROWS};
