#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmCtlSkListInt.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/Game/Shared/Window/GmCtlSelection.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <cmath>

// --- An entry ---

namespace
{
struct EntryParam
{
    GmSkListItem item;
    AgentId agent{};
    GmSkListView view{};
};
FR_MESSAGE(65, SkEntryChosenMsg, bool isChosen;);
FR_MESSAGE(67, SkEntryGetFlagsMsg, uint32_t flags;);

// Most of a long list is never seen, so an entry stays empty until it comes into view.
class SkEntry : public GmSkDragged
{
public:
    enum : uint32_t
    {
        LIGHT,
        IMAGE,
        COST,
        ACTIVATION,
        RECHARGE,
        OTHER,
        NAME,
        TAG
    };

    void Create(const FrCreateMsg& in)
    {
        const auto& param = in.Get<EntryParam>();
        m_item = param.item;
        m_isRow = param.view == GmSkListView::ROWS;
        Follow({param.agent});
    }
    void FillIfSeen()
    {
        if (m_isFilled || !FrIsVisible(Frame()))
            return;
        m_isFilled = true;
        const FrameId image = FrCreate(Frame(), {.id = IMAGE, .proc = &GmCtlSkImageProc});
        FrIgnoreMouse(image);
        FrSendMessage(image, GmSkImageSkillMsg{m_item.skill});
        ShowState(image);
        if (m_isRow)
            CreateRow();
        Refresh();
        ShowChosen();
        FrInvalidateRect(Frame());
    }
    void Refresh() override
    {
        if (!m_isFilled)
            return;
        const GmTipSkillRank mode = Agent() == AgentId{} ? GmTipSkillRank::ALL : GmTipSkillRank::OF_AGENT;
        FrTipSet(Frame(), &GmTipSkillProc, GmTipSkillParam{.skill = m_item.skill, .mode = mode, .agent = Agent()});
    }

    void Placed()
    {
        FillIfSeen();
        if (!m_isFilled)
            return;
        if (!m_isRow)
            FrTipSetPlacement(Frame());
        else if (GmSideOnScreen(Frame()).isLeft)
            FrTipSetPlacement(Frame(), FR_TIP_BOTTOM | FR_TIP_RIGHT, FR_TIP_TOP | FR_TIP_LEFT);
        else
            FrTipSetPlacement(Frame(), FR_TIP_BOTTOM | FR_TIP_LEFT, FR_TIP_TOP | FR_TIP_RIGHT);
    }
    void Layout(const FrLayoutMsg& in);
    void MakeRoom() { FrInvalidateRect(Frame()); }

    void Hover(const FrHoverMsg& in)
    {
        if (m_isRow)
            FrSendMessage(Child(LIGHT), GmSelectionHoverMsg{in.isOver});
        else
            FrSendMessage(Child(IMAGE), GmSkImageHoverMsg{in.isOver});
    }
    void SetChosen(const SkEntryChosenMsg& in)
    {
        m_isChosen = in.isChosen;
        ShowChosen();
    }
    void Press(const FrPressMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            return;
        FrNotifyParent(Frame(), GmSkListItemPressed{m_item});
        if (!FrIsDestroying(Frame()))
            ShowState(Drag(in.button, m_item.skill));
    }
    void TellFlags(SkEntryGetFlagsMsg& in) const { in.flags = m_item.flags; }

private:
    void ShowChosen() const
    {
        if (m_isRow)
            FrSendMessage(Child(LIGHT), GmSelectionChosenMsg{m_isChosen});
        else
            FrSendMessage(Child(IMAGE), GmSkImageChosenMsg{m_isChosen});
    }
    bool IsDimmed() const { return m_item.flags & GM_SK_ENTRY_DIMMED; }
    void ShowState(FrameId image) const
    {
        FrSendMessage(image, GmSkImageBarredMsg{!GmSkIsSkillAllowed(m_item.skill)});
        FrSendMessage(image, GmSkImageGreyMsg{IsDimmed()});
    }
    TextId Tag() const
    {
        return m_item.flags & GM_SK_ENTRY_TAG_KNOWN         ? TEXT_SKILL_IS_KNOWN
               : m_item.flags & GM_SK_ENTRY_TAG_NOT_LEARNED ? TEXT_SKILL_NOT_LEARNED
                                                            : TEXT_NONE;
    }
    void CreateRow();
    void CreateStat(uint32_t child, GmSkStat stat);

    GmSkListItem m_item;
    bool m_isRow = false, m_isFilled = false, m_isChosen = false;
};

// A skill that can't be had says why in place of its numbers.
void SkEntry::CreateRow()
{
    constexpr uint32_t ELITE = 0xFFE6B932;
    const ConstSkill& skill = ConstSkillGet(m_item.skill);
    FrSetDrawOrder(FrCreate(Frame(), {.id = LIGHT, .proc = &GmCtlSelectionProc}), -1);
    const TextId tag = Tag();
    const CodedText name =
        tag != TEXT_NONE && !IsDimmed() ? CodedText{TEXT_TITLE_WITH_RANK_2, Str1(skill.name), Str2(tag)} : skill.name;
    // A row is high enough for two lines, which long names take.
    const FrameId label =
        FrCreate(Frame(), {.id = NAME, .proc = &CtlTextProc, .style = CTL_TEXT_MIDDLE, .parameter = name});
    if (skill.flags & SKILL_ELITE)
        FrSendMessage(label, CtlTextColorMsg{ELITE});
    if (tag != TEXT_NONE && IsDimmed())
    {
        const FrameId reason = FrCreate(Frame(), {.id = TAG,
                                                  .proc = &CtlTextProc,
                                                  .style = CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE | CTL_TEXT_RIGHT,
                                                  .parameter = tag});
        return FrSetFont(reason, TXT_BODY_DEEMPHASIS);
    }
    const GmSkStats stats = GmSkFindStats(m_item.skill);
    CreateStat(COST, stats.cost);
    CreateStat(ACTIVATION, stats.activation);
    CreateStat(RECHARGE, stats.recharge);
    CreateStat(OTHER, stats.other);
}

void SkEntry::CreateStat(uint32_t child, GmSkStat stat)
{
    if (stat != GmSkStat::NONE)
        FrIgnoreMouse(
            FrCreate(Frame(), {.id = child, .proc = &GmCtlSkStatProc, .parameter = GmSkStatParam{m_item.skill, stat}}));
}

void SkEntry::Layout(const FrLayoutMsg& in)
{
    constexpr float EDGE = 2, COLUMN = 35, GAP = 4;
    if (!m_isRow)
        return FrSetPlacement(Child(IMAGE), {EDGE, EDGE, in.width - EDGE, in.height - EDGE});
    const float side = std::max(in.height - EDGE, 0.0f);
    FrSetPlacement(Child(LIGHT), {0, 1, in.width, in.height});
    FrSetPlacement(Child(IMAGE), {1, 1, 1 + side, 1 + side});
    float right = in.width;
    if (const FrameId tag = Child(TAG); FrIsValid(tag))
    {
        const float width = FrMeasure(tag).width;
        FrSetPlacement(tag, {right - width - GAP, 0, right - GAP, in.height});
        right -= width + GAP;
    }
    else
        // The columns of all rows stand below one another, also where a number is missing.
        for (const uint32_t column : {RECHARGE, ACTIVATION, COST, OTHER})
            if (FrIsValid(Child(column)) || column != OTHER)
            {
                FrSetPlacement(Child(column), {right - COLUMN, 0, right, in.height});
                right -= COLUMN;
            }
    FrSetPlacement(Child(NAME), {side + 2 * GAP, 0, std::max(right - GAP, side + 2 * GAP), in.height});
}

constexpr FrRow<SkEntry> ENTRY_ROWS[] = {
    FrOn<FrCreateMsg, &SkEntry::Create>,
    FrOn<FrPlacedMsg, &SkEntry::Placed>,
    FrOn<FrBuildMsg, &SkEntry::FillIfSeen>,
    FrOn<FrLayoutMsg, &SkEntry::Layout>,
    FrOn<SkEntryChosenMsg, &SkEntry::SetChosen>,
    FrOn<SkEntryGetFlagsMsg, &SkEntry::TellFlags>,
    FrFrom<SkEntry::TAG, CtlTextReady, &SkEntry::MakeRoom>,
    // the player
    FrOn<FrHoverMsg, &SkEntry::Hover>,
    FrOn<FrPressMsg, &SkEntry::Press>,
    FrOn<FrDragMoveMsg, &SkEntry::ShowDrag>,
    FrOn<FrDragEndMsg, &SkEntry::EndDrag>,
};
constinit const FrClass ENTRY = {.rows = ENTRY_ROWS};

// --- The group ---

constexpr uint32_t HEADER = 0;
uint32_t ChildOf(const GmSkListItem& item)
{
    constexpr uint32_t COPY = 8192;     // more than there are skills
    return IdNumber(item.skill) + COPY * item.copy;
}

class SkGroup : public CtlInstance
{
public:
    void Create() { FrCreate(Frame(), {.id = HEADER, .proc = &UiCtlGroupHeaderProc, .style = FR_STYLE_ARRANGED}); }
    void Show(const GmSkListGroupMsg& in);
    void Choose(const GmSkListGroupChosenMsg& in) { SetChosen(in); }
    void GetTitle(GmSkListGroupTitleMsg& in) const
    {
        in.title = FrSendMessage(Child(HEADER), UiCtlGroupHeaderGetNameMsg{}).name;
    }

    void Arrange(FrRoom& in);

    void Toggle() { FrNotifyParent(Frame(), GmSkListGroupToggled{}); }
    void PassOn(const FrNotifyMsg& in)
    {
        if (!in.As<FrCreatedNote>() && !in.As<FrDestroyedNote>() && !in.As<FrResizedNote>() && !in.As<FrPressedNote>())
            FrNotifyParent(Frame(), in);
    }

private:
    void SetChosen(const GmSkListItem& chosen)
    {
        if (FrTestStyle(Frame(), GM_SK_LIST_COMPACT) || chosen == m_chosen)
            return;
        FrSendMessage(Child(ChildOf(m_chosen)), SkEntryChosenMsg{false});
        m_chosen = chosen;
        FrSendMessage(Child(ChildOf(m_chosen)), SkEntryChosenMsg{true});
    }

    std::u16string m_title;     // coded, with the number of skills
    AgentId m_agent{};
    GmSkListView m_view = GmSkListView::COUNT;
    GmSkListItem m_chosen;
};

void SkGroup::Show(const GmSkListGroupMsg& in)
{
    // The same group is called otherwise for somebody else.
    const CodedText title = {TEXT_PARTY_WITH_POINTS, Str1(in.title), Num1(static_cast<uint32_t>(in.items.size()))};
    if (m_title != static_cast<const char16_t*>(title))
    {
        m_title = title;
        FrSendMessage(Child(HEADER), UiCtlGroupHeaderNameMsg{title});
    }
    FrSendMessage(Child(HEADER), UiCtlGroupHeaderOpenMsg{in.isOpen});
    SetChosen({});

    // Frames stay as long as their skill is here and as it was. The user value tells which ones have been found again.
    const bool isNewLook = std::exchange(m_view, in.view) != in.view;
    m_agent = in.agent;
    const std::span<const GmSkListItem> shown = in.isOpen ? in.items : std::span<const GmSkListItem>();
    for (const FrameId child : FrGetChildren(Frame()))
        if (isNewLook && FrGetChildId(child) != HEADER)
            FrDestroy(child);
        else
            FrSetUserValue(child, FrGetChildId(child) == HEADER);
    for (const GmSkListItem& item : shown)
    {
        FrameId entry = Child(ChildOf(item));
        if (FrIsValid(entry) && FrSendMessage(entry, SkEntryGetFlagsMsg{}).flags != item.flags)
            FrDestroy(std::exchange(entry, {}));
        if (!FrIsValid(entry))
            entry = FrCreate(Frame(),
                             {.id = ChildOf(item), .proc = &ENTRY, .parameter = EntryParam{item, m_agent, m_view}});
        else
            FrSendMessage(entry, GmAgentMsg{m_agent});
        FrSetUserValue(entry, 1);
        FrMoveInSiblings(entry, FrPlace::BEFORE);
    }
    for (const FrameId child : FrGetChildren(Frame()))
        if (!FrGetUserValue(child))
            FrDestroy(child);
    SetChosen(in.chosen);
    FrUpdateRect(Frame());
    FrInvalidateRect(Frame());
}

void SkGroup::Arrange(FrRoom& in)
{
    constexpr float ROW = 26, INDENT = 10;
    constexpr float ICONS[] = {84, 44};
    const bool isRows = m_view == GmSkListView::ROWS;
    const float cell = isRows ? ROW : ICONS[m_view == GmSkListView::SMALL_ICONS];
    const float width = std::max(in.width - INDENT, 0.0f);
    const auto columns = isRows ? 1u : std::max(static_cast<uint32_t>(width / cell), 1u);
    const float left = isRows ? INDENT : INDENT + std::max(width - static_cast<float>(columns) * cell, 0.0f) / 2;

    float top = in.height;
    uint32_t column = 0;
    for (const FrameId child : FrGetChildren(Frame()))
    {
        if (FrGetChildId(child) == HEADER)
        {
            const float height = FrMeasure(child, {in.width, 0}).height;
            if (!in.isMeasured)
                FrSetPlacement(child, {0, top - height, in.width, top});
            top -= height;
            continue;
        }
        const float x = left + static_cast<float>(column) * cell;
        if (!in.isMeasured)
            FrSetPlacement(child, {x, top - cell, isRows ? in.width : x + cell, top});
        column = (column + 1) % columns;
        top -= column ? 0 : cell;
    }
    in.needed = {in.width, in.height - top + (column ? cell : 0)};
}

constexpr FrRow<SkGroup> GROUP_ROWS[] = {
    FrOn<FrCreateMsg, &SkGroup::Create>,
    FrOn<FrLayoutMsg, &SkGroup::Arrange>,
    FrOn<FrMeasureMsg, &SkGroup::Arrange>,
    // from the list
    FrOn<GmSkListGroupMsg, &SkGroup::Show>,
    FrOn<GmSkListGroupChosenMsg, &SkGroup::Choose>,
    FrOn<GmSkListGroupTitleMsg, &SkGroup::GetTitle>,
    // from the children
    FrFrom<HEADER, UiCtlGroupOpened, &SkGroup::Toggle>,
    FrOn<FrNotifyMsg, &SkGroup::PassOn>,
};
}

constinit const FrClass GmSkListGroupProc = {.rows = GROUP_ROWS, .style = FR_STYLE_ARRANGED};
