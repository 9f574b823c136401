#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Messages/TitleFlags.h"
#include "Text/Const/ConstTitle.h"
#include "Text/TextNames.h"
#include "Ui/Frame/Margins.h"
#include "Ui/Game/Character/AttribEntry.h"
#include "Ui/Game/Character/Attributes.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
constexpr uint32_t HIGHEST_REACHED = UINT32_MAX;     // instead of the points for the next rank

bool IsComplete(const CharCliTitle& title)
{
    return title.nextPoints == HIGHEST_REACHED;
}

struct Progress
{
    uint32_t value, most;
    float Part() const { return most ? static_cast<float>(value) / static_cast<float>(most) : 0; }
};
Progress GetProgress(const CharCliTitle& title)
{
    constexpr uint32_t MOST_TENTHS = 1000;
    if (title.flags & TITLE_IN_TENTHS)
        return {std::min(title.points, MOST_TENTHS), MOST_TENTHS};
    if (IsComplete(title) || title.nextPoints <= title.tierPoints)
        return {1, 1};
    return {title.points - std::min(title.points, title.tierPoints), title.nextPoints - title.tierPoints};
}

// What is reached comes first, then what has got farthest; equal ones go behind one another.
bool StandsBehind(FrameId a, FrameId b)
{
    const CharCliTitle *first = CharCliTitleGet(TitleId{FrGetChildId(a)}),
                       *second = CharCliTitleGet(TitleId{FrGetChildId(b)});
    if (!first || !second)
        return !first;
    const auto rankOf = [](const CharCliTitle& title)
    { return title.tierPoints == 0 ? 2 : title.flags & TITLE_IN_TENTHS; };
    if (IsComplete(*first) != IsComplete(*second))
        return IsComplete(*second);
    if (rankOf(*first) != rankOf(*second))
        return rankOf(*first) > rankOf(*second);
    if (first->tierPoints != second->tierPoints)
        return first->tierPoints < second->tierPoints;
    return GetProgress(*first).Part() <= GetProgress(*second).Part();
}

uint32_t OwnSex()
{
    return CharCliAppearanceGetField(APPEARANCE_SEX, CharCliPlayerGetRecord(MsCliGetPlayerNumber()).appearance);
}
CodedText TierName(uint32_t tier, bool withRank)
{
    const CodedText name = CharCliTitleTierGetName(tier, OwnSex(), withRank);
    return name ? name : CodedText(TEXT_UNNAMED);
}
CodedText TrackName(TitleId title)
{
    return IdNumber(title) < TITLE_COUNT ? ConstTitleGet(title).name : TEXT_UNNAMED;
}
CodedText Fill(const std::u16string& shape, TextParams params, CodedText otherwise)
{
    return shape.empty() ? otherwise : TextEncodeFromCoded(CodedText(shape.c_str()), params);
}

CodedText GetTip(const TitleId& id)
{
    const CharCliTitle* title = CharCliTitleGet(id);
    if (!title)
        return {};
    if (IsComplete(*title))
        return {TEXT_TWO_LINES, Str1(TierName(title->tier, false)), Str2(TrackName(id))};
    const CodedText next = TierName(title->nextTier, false);
    const CodedText tip =
        Fill(title->tip, {Str1(next), Str2(CharCliTitleFormatRank(title->flags, title->nextPoints))}, next);
    if (title->tierPoints == 0 || title->tier >= title->lowestShownTier)
        return tip;
    return TextJoin(tip, TEXT_LINE_BREAK_2, {TEXT_SHOWN_FROM_RANK, Str1(TierName(title->lowestShownTier, false))});
}

class TitleEntry : public AttribBarEntry
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr FrArea BOX = {20, 20};
        constexpr uint32_t KIND = 6;
        m_title = TitleId{in.Number()};
        FrCreate(Frame(), {.id = ATTRIB_SIGN, .proc = &UiCtlBtnProc, .style = CTL_BTN_CHECK | FR_STYLE_LAYS_OUT});
        CreateParts(BOX, TEXT_EMPTY, KIND);
        UiTipSetLive<&GetTip, TitleChanged>(Frame(), m_title);
        FrTipSetPlacement(Frame(), FR_TIP_TOP | FR_TIP_LEFT, FR_TIP_BOTTOM | FR_TIP_LEFT);
        Refresh();
    }
    void Refresh() override;
    void HearTitle(const TitleChanged& in)
    {
        if (in.title == m_title)
            Later();
    }

    void Press(const FrPressMsg& in)
    {
        if (in.button == OsMouseButton::LEFT && FrIsShown(Child(ATTRIB_SIGN)))
            FrSendMessage(Child(ATTRIB_SIGN), CtlBtnClickMsg{});
    }
    void Choose(const CtlChecked& in)
    {
        if (in.isChecked)
            CharCliTitleSelect(m_title);
        else
            CharCliTitleClear();
    }

private:
    TitleId m_title = TITLE_NONE;
};

void TitleEntry::Refresh()
{
    const CharCliTitle* title = CharCliTitleGet(m_title);
    if (!title)
        return;
    const bool canBeShown = title->tier >= title->lowestShownTier;
    FrShow(Child(ATTRIB_SIGN), canBeShown);
    CtlBtnSetChecked(Child(ATTRIB_SIGN), CharCliPlayerGetTitleTier(MsCliGetPlayerNumber()) == title->tier);
    CtlTextSetText(Child(ATTRIB_NAME), title->tierPoints != 0 ? TierName(title->tier, true)
                                                              : CodedText{TEXT_TITLE_NAMED, Str1(TrackName(m_title))});

    const bool withNext = title->flags & TITLE_SHOWS_NEXT && !(title->flags & TITLE_IN_TENTHS);
    const CodedText points = withNext ? CodedText{TEXT_PROGRESS_2, Num1(title->points),
                                                  Num2(IsComplete(*title) ? title->tierPoints : title->nextPoints)}
                                      : CharCliTitleFormatRank(title->flags, title->points);
    const Progress progress = GetProgress(*title);
    SetBar(progress.value, progress.most, Fill(title->label, {Str1(points)}, points));
}

constexpr FrRow<TitleEntry> ENTRY_ROWS[] = {
    FrOn<FrCreateMsg, &TitleEntry::Create>,
    FrOn<FrPressMsg, &TitleEntry::Press>,
    FrFrom<ATTRIB_SIGN, CtlChecked, &TitleEntry::Choose>,
    FrHear<TitleChanged, &TitleEntry::HearTitle>,
    FrHear<PlayerTitleChanged, &TitleEntry::Later>,
};
constinit const FrClass TITLE_ENTRY = {.rows = ENTRY_ROWS};

class TitlesPage : public CtlInstance
{
public:
    void Create()
    {
        m_list = AttribCreateList(Frame(), LIST);
        FrSendMessage(m_list, CtlFrameListOrderMsg{StandsBehind});
        const FrameId nothing = FrCreate(
            Frame(), {.id = NOTHING, .proc = &CtlTextProc, .style = FR_STYLE_LAYS_OUT, .parameter = TEXT_NO_TITLES});
        FrSetDrawOrder(nothing, 1);     // over the empty list
        Update();
    }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float EDGE = 12;
        FrRoom all = in;
        Margins room(all);
        room.Inset(MARGINS_TOP | MARGINS_LEFT | MARGINS_RIGHT, EDGE);
        room.Place(Child(NOTHING), MARGINS_TOP | MARGINS_FILL_WIDTH);
    }
    void Update()
    {
        FrShow(Child(NOTHING), CharCliTitleEnum().empty());
        for (const CharCliTitle* title : CharCliTitleEnum())
            if (const uint32_t id = IdNumber(title->title); CtlFrameListGetItem(m_list, id) == FrameId{})
                CtlFrameListAddItem(m_list, {.id = id, .proc = &TITLE_ENTRY, .parameter = id});
        AttribPlaceEntries(m_list);
    }
    void HearTitle(const TitleChanged& in)
    {
        Update();
        if (CtlFrameListGetItem(m_list, IdNumber(in.title)) != FrameId{})
            FrSendMessage(m_list, CtlFrameListSortItemMsg{IdNumber(in.title)});
        AttribPlaceEntries(m_list);
    }

private:
    enum : uint32_t
    {
        LIST,
        NOTHING
    };
    FrameId m_list{};
};

constexpr FrRow<TitlesPage> ROWS[] = {
    FrOn<FrCreateMsg, &TitlesPage::Create>,
    FrOn<FrLayoutMsg, &TitlesPage::Arrange>,
    FrHear<TitleChanged, &TitlesPage::HearTitle>,
};
}

constinit const FrClass AttribTitlesPageProc = {.rows = ROWS};
