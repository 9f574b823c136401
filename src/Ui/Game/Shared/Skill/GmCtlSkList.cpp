#include "Ui/Game/Shared/Skill/GmCtlSkList.h"

#include "Base/rtl/Str.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/PrefEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstSealedDeck.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkListInt.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <vector>

namespace
{
// --- A button that opens a menu of choices, each with a sign ---

constexpr uint32_t SIGNS = 13;

class SignButton : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        if (const uint32_t sign = in.Number())
            FrSendMessage(Frame(), UiCtlMenuToggleIconMsg{sign});
    }
    FrFlow Paint(FrPaintMsg& in)
    {
        enum : uint32_t
        {
            STILL,
            LIT,
            OFF
        };
        const uint32_t look = !FrIsEnabled(Frame()) ? OFF : in.part == UI_CTL_MENU_ICON_ON ? LIT : STILL;
        if (in.part >= UI_CTL_MENU_ICON_ON)
            in.model = UiArtAdd(Frame(), ART_ORDER_SIGNS, in.rect, in.layer, look * SIGNS + in.value);
        else if (in.part == UI_CTL_MENU_LIGHT)
            UiArtDrawHighlight(Frame(), in.rect, in.layer, false, true);
        return FrFlow::STOP;
    }
};
constexpr FrRow<SignButton> SIGN_ROWS[] = {FrOn<FrCreateMsg, &SignButton::Create>,
                                           FrOn<FrPaintMsg, &SignButton::Paint>};
constinit const FrClass SIGN_BUTTON = {.rows = SIGN_ROWS, .base = &UiCtlMenuToggleProc};

struct Choice
{
    uint32_t value, sign;
    TextId label, tip;
};
// In the order of the menu.
const Choice SORT_CHOICES[] = {
    {0, 0, TEXT_SORT_BY_ATTRIBUTE, TEXT_SORT_BY_ATTRIBUTE_HELP},
    {4, 4, TEXT_SORT_BY_PROFESSION, TEXT_SORT_BY_PROFESSION_HELP},
    {6, 6, TEXT_SORT_BY_TYPE, TEXT_SORT_BY_TYPE_HELP},
    {2, 2, TEXT_SORT_BY_COST, TEXT_SORT_BY_COST_HELP},
    {7, 7, TEXT_SORT_BY_ACTIVATION, TEXT_SORT_BY_ACTIVATION_HELP},
    {5, 5, TEXT_SORT_BY_RECHARGE, TEXT_SORT_BY_RECHARGE_HELP},
    {3, 3, TEXT_SORT_BY_RANK, TEXT_SORT_ELITE_FIRST},
    {1, 1, TEXT_SORT_BY_CHAPTER, TEXT_SORT_BY_CHAPTER_HELP},
};
const Choice VIEW_CHOICES[] = {{0, 8, TEXT_VIEW_LARGE_ICONS, TEXT_VIEW_LARGE_ICONS_HELP},
                               {1, 9, TEXT_VIEW_SMALL_ICONS, TEXT_VIEW_SMALL_ICONS_HELP},
                               {2, 10, TEXT_VIEW_ROWS, TEXT_VIEW_ROWS_HELP}};
const Choice SEALED_CHOICES[] = {{1, 11, TEXT_DECK_ONLY, TEXT_DECK_ONLY_HELP},
                                 {0, 12, TEXT_ALL_SKILLS, TEXT_ALL_SKILLS_HELP}};

struct PickerParam
{
    const Choice* choices = nullptr;
    size_t count = 0;
};
FR_MESSAGE(66, SkPickerMsg, uint32_t value;);
FR_MESSAGE(6, SkPicked, uint32_t value;);

class Picker : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& param = in.Get<PickerParam>();
        m_choices = {param.choices, param.count};
        FrCreate(Frame(), {.proc = &UiCtlDropMenuProc,
                           .style = FR_STYLE_FILL | FR_STYLE_ARRANGED,
                           .parameter = UiCtlDropMenuButton{&SIGN_BUTTON}});
    }
    void Measure(FrMeasureMsg& in) const { in.needed = {24, 24}; }
    void Set(const SkPickerMsg& in)
    {
        const auto choice = std::ranges::find(m_choices, in.value, &Choice::value);
        if (choice == m_choices.end())
            return;
        FrSendMessage(Child(0), UiCtlDropMenuIconMsg{choice->sign});
        UiTipSetText(UiCtlDropMenuGetButton(Child(0)), choice->tip);
    }
    void Fill()
    {
        for (const Choice& choice : m_choices)
            FrSendMessage(Child(0), UiCtlDropMenuAddMsg{{.value = choice.value,
                                                         .label = choice.label,
                                                         .icon = &SIGN_BUTTON,
                                                         .iconParameter = choice.sign}});
    }
    void Choose(const UiCtlDropMenuChosen& in)
    {
        Set({in.value});
        FrNotifyParent(Frame(), SkPicked{in.value});
    }

private:
    std::span<const Choice> m_choices;
};
constexpr FrRow<Picker> PICKER_ROWS[] = {
    FrOn<FrCreateMsg, &Picker::Create>,
    FrOn<FrMeasureMsg, &Picker::Measure>,
    FrOn<SkPickerMsg, &Picker::Set>,
    FrFrom<0, UiCtlDropMenuOpened, &Picker::Fill>,
    FrFrom<0, UiCtlDropMenuChosen, &Picker::Choose>,
};
constinit const FrClass PICKER = {.rows = PICKER_ROWS};

// --- The list ---

enum : uint32_t
{
    LIST,
    SEALED,
    SORT,
    VIEW,
    CARD,
    CAPTION
};

bool IsGroupBehind(FrameId a, FrameId b)
{
    const uint32_t placeA = FrGetUserValue(a), placeB = FrGetUserValue(b);
    if (placeA != placeB)
        return placeA > placeB;
    return StrCompareIW(FrSendMessage(a, GmSkListGroupTitleMsg{}).title,
                        FrSendMessage(b, GmSkListGroupTitleMsg{}).title) > 0;
}

// It keeps all skills, and makes groups of them when it is laid out next.
class SkList : public GmFollower
{
public:
    void Create();
    void Refresh() override
    {
        FrSendMessage(Child(CARD), GmAgentMsg{Agent()});
        Refill();
    }
    void Layout(const FrLayoutMsg& in);

    // --- What is in it ---
    void Clear()
    {
        m_items.clear();
        Refill();
    }
    void Add(const GmSkListAddMsg& in)
    {
        constexpr size_t MOST = SKILL_COUNT + 1000;     // a server may name hundreds of copies of each
        if (IdNumber(in.skill) == 0 || IdNumber(in.skill) >= SKILL_COUNT || m_items.size() >= MOST)
            return;
        m_items.push_back({in, Count(in.skill)});
        AskName(in.skill);
        Refill();
    }
    void Remove(const GmSkListRemoveMsg& in)
    {
        const auto last = std::ranges::find(m_items.rbegin(), m_items.rend(), in.skill, &GmSkListItem::skill);
        if (last == m_items.rend())
            return;
        m_items.erase(std::next(last).base());
        Refill();
    }
    void TellEmpty(GmSkListIsEmptyMsg& in) const { in.isEmpty = m_items.empty(); }
    void TellCount(GmSkListCountMsg& in) const { in.copies = Count(in.skill); }

    // --- Which one is chosen ---
    void TellChosen(GmSkListGetChosenMsg& in)
    {
        FillNow();
        static_cast<GmSkListEntry&>(in) = m_chosen;
    }
    void ChooseSkill(const GmSkListChooseMsg& in)
    {
        if (const auto item = std::ranges::find(m_items, in.skill, &GmSkListItem::skill); item != m_items.end())
            Pick(*item);
    }

    void SetKind(const GmSkListKindMsg& in)
    {
        m_kind = in.kind;
        Refill();
    }
    void SetCaption(const GmSkListCaptionMsg& in) { CtlTextSetText(Child(CAPTION), in.text); }

    // --- How it is shown ---
    void SetSort(const SkPicked& in) { PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, in.value); }
    void SetView(const SkPicked& in) { PrSetNumber(PR_NUMBER_SKILL_LIST_VIEW, in.value); }
    void SetSealed(const SkPicked& in);
    void ChangeNumber(const NumberChanged& in)
    {
        if (in.row == PR_NUMBER_SKILL_LIST_SORT || in.row == PR_NUMBER_SKILL_LIST_VIEW)
            ReadLook();
    }
    void ChangeGroup(const SkillGroupChanged& in)
    {
        if (in.agent == Agent() && in.list == uint32_t(m_kind))
            Refill();
    }
    void Refill()
    {
        m_isStale = true;
        FrInvalidateRect(Frame());
    }

    // --- Names, which come when they are decoded ---
    void TakeName(const FrTextMsg& in)
    {
        m_names[in.cookie] = in.text;
        Refill();
    }
    void AskNamesAnew()
    {
        m_names.clear();
        for (const GmSkListItem& item : std::vector(m_items))
            AskName(item.skill);
    }

    // --- From the groups and the card ---
    void Hear(const FrNotifyMsg& in);

private:
    bool IsCompact() const { return FrTestStyle(Frame(), GM_SK_LIST_COMPACT); }
    uint32_t Count(SkillId skill) const
    {
        return static_cast<uint32_t>(std::ranges::count(m_items, skill, &GmSkListItem::skill));
    }
    void AskName(SkillId skill)
    {
        if (m_names.try_emplace(IdNumber(skill)).second)
            FrTextRequest(Frame(), ConstSkillGet(skill).name, IdNumber(skill));
    }
    void ReadLook();
    void FillNow();
    void Choose(const GmSkListItem& item);
    void Pick(const GmSkListItem& item)
    {
        m_isPicked = true;
        Choose(item);
    }

    std::vector<GmSkListItem> m_items;     // as they were added
    std::unordered_map<uint32_t, std::u16string> m_names;
    GmSkListItem m_chosen;
    bool m_isPicked = false;     // by the player or the owner, not by the list itself
    GmSkListKind m_kind = GmSkListKind::NONE;
    uint32_t m_order = GM_SK_ORDERS;
    GmSkListView m_view = GmSkListView::COUNT;
    bool m_isStale = false;
};

void SkList::Create()
{
    const FrameId list = FrCreate(Frame(), {.id = LIST,
                                            .proc = &UiCtlViewProc,
                                            .style = CTL_VIEW_BAR_RIGHT,
                                            .parameter = CtlViewContent{&CtlFrameListProc}});
    FrSendMessage(list, CtlFrameListOrderMsg{IsGroupBehind});
    const auto addPicker = [&](uint32_t child, std::span<const Choice> choices)
    {
        FrCreate(Frame(), {.id = child,
                           .proc = &PICKER,
                           .style = FR_STYLE_LAYS_OUT,
                           .parameter = PickerParam{choices.data(), choices.size()}});
    };
    if (const MapId map = MsCliGetMapId(); ConstSealedDeckIsSealedMap(map))
    {
        addPicker(SEALED, SEALED_CHOICES);
        FrSendMessage(Child(SEALED), SkPickerMsg{0});
    }
    addPicker(SORT, SORT_CHOICES);
    addPicker(VIEW, VIEW_CHOICES);
    if (!IsCompact())
        FrCreate(Frame(), {.id = CARD, .proc = &GmCtlSkCardProc});
    FrCreate(Frame(), {.id = CAPTION, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE});
    ReadLook();
}

void SkList::ReadLook()
{
    const uint32_t order = std::min(PrGetNumber(PR_NUMBER_SKILL_LIST_SORT), GM_SK_ORDERS - 1);
    m_view = GmSkListView(std::min(PrGetNumber(PR_NUMBER_SKILL_LIST_VIEW), uint32_t(GmSkListView::COUNT) - 1));
    FrSendMessage(Child(SORT), SkPickerMsg{order});
    FrSendMessage(Child(VIEW), SkPickerMsg{uint32_t(m_view)});
    if (std::exchange(m_order, order) != order)
    {
        FrSendMessage(Child(LIST), CtlFrameListClearMsg{});     // the numbers of groups mean something else
        m_isPicked = m_chosen.skill != SkillId{};               // and the chosen skill stays
    }
    Refill();
}

void SkList::FillNow()
{
    if (!std::exchange(m_isStale, false))
        return;
    std::vector<GmSkSorted> sorted;
    sorted.reserve(m_items.size());
    for (const GmSkListItem& item : m_items)
        sorted.push_back({item, &m_names[IdNumber(item.skill)]});
    GmSkOrderSort(m_order, Agent(), sorted);

    const FrameId list = CtlViewGetContent(Child(LIST));
    for (const FrameId group : FrGetChildren(list))
        if (std::ranges::none_of(sorted, [&](const GmSkSorted& one) { return one.key.group == FrGetChildId(group); }))
            FrDestroy(group);
    std::vector<GmSkListItem> items;
    for (size_t first = 0, end; first < sorted.size(); first = end)
    {
        const GmSkGroupKey key = sorted[first].key;
        items.clear();
        for (end = first; end < sorted.size() && sorted[end].key.group == key.group; ++end)
            items.push_back(sorted[end].item);
        FrameId group = CtlFrameListGetItem(list, key.group);
        if (!FrIsValid(group))
            group = CtlFrameListAddItem(
                list, {.id = key.group, .proc = &GmSkListGroupProc, .style = FrTestStyle(Frame(), GM_SK_LIST_COMPACT)});
        FrSetUserValue(group, key.place);
        const bool isOpen = GmSkGroupIsOpen({Agent(), m_kind, m_order, key.group});
        const CodedText title = GmSkOrderGetTitle(m_order, items.front().skill, Agent());
        FrSendMessage(group, GmSkListGroupMsg{{title, items, Agent(), m_view, isOpen, m_chosen}});
    }
    FrSendMessage(list, CtlFrameListSortMsg{});

    // While nobody picks one, the first is chosen by itself, once all names are there.
    const auto known = std::ranges::find(m_items, m_chosen);
    const bool isThere = known != m_items.end();
    if (isThere && known->flags != m_chosen.flags)
        Choose(GmSkListItem(*known));     // it was learnt meanwhile
    m_isPicked = m_isPicked && isThere;
    if (m_isPicked)
        return;
    const FrameId first = FrGetRelative(list, FrRelative::FIRST);
    const auto item =
        std::ranges::find(sorted, FrGetChildId(first), [](const GmSkSorted& one) { return one.key.group; });
    const bool isSettled = std::ranges::none_of(sorted, [](const GmSkSorted& one) { return one.name->empty(); }) &&
                           std::ranges::none_of(FrGetChildren(list), [](FrameId group)
                                                { return !*FrSendMessage(group, GmSkListGroupTitleMsg{}).title; });
    if (isThere && !isSettled)
        return;
    const GmSkListItem chosen = isSettled && item != sorted.end() ? item->item : GmSkListItem{};
    if (chosen != m_chosen)
        Choose(chosen);
}

void SkList::Choose(const GmSkListItem& item)
{
    m_chosen = item;
    FrSendMessage(Child(CARD), GmSkCardSkillMsg{item.skill});
    FrSendMessage(Child(CARD), GmSkCardFlagsMsg{item.flags});
    GmTellChildren(CtlViewGetContent(Child(LIST)), GmSkListGroupChosenMsg{item});
    FrNotifyParent(Frame(), GmSkListChosen{item});
}

void SkList::Hear(const FrNotifyMsg& in)
{
    const auto* list = in.As<CtlFrameListNote>();
    const FrNotifyMsg& note = list ? list->item : in;
    if (const auto* pressed = note.As<GmSkListItemPressed>())
        Pick(*pressed);
    else if (note.As<GmSkListGroupToggled>())
        GmSkGroupToggle({Agent(), m_kind, m_order, note.child});
    else if (list && note.As<CtlTextReady>())
        Refill();
    else if (note.As<GmSkDragNote>() || note.As<GmSkDragSizeNote>())
        FrNotifyParent(Frame(), note);
}

void SkList::SetSealed(const SkPicked& in)
{
    SealedDeckChosen chosen{
        .seed = PrGetNumber(PR_NUMBER_SEALED_SEED), .count = PrGetNumber(PR_NUMBER_SEALED_COUNT), .value = in.value};
    for (uint32_t chapter = 0; chapter < chosen.chapters.size(); ++chapter)
        chosen.chapters[chapter] = PrGetFlag(PrFlag(PR_FLAG_SEALED_0 + chapter));
    GamePost(chosen);
}

// The card gives way where there is no room for a few skills besides it.
void SkList::Layout(const FrLayoutMsg& in)
{
    constexpr float GAP = 2, CARD_HEIGHT = 145, CARD_GAP = 3, LEAST = 60;
    FillNow();
    FrRoom all = in;
    Margins band(all);
    float height = 0;
    for (const uint32_t picker : {VIEW, SORT, SEALED})
        if (FrIsValid(Child(picker)))
        {
            const Rect rect = band.Place(Child(picker), MARGINS_RIGHT | MARGINS_TOP | MARGINS_CUT_WIDTH);
            height = std::max(height, rect.y1 - rect.y0);
        }
    const float top = in.height - height;
    FrSetPlacement(Child(CAPTION), {2 * GAP, top, std::max(band.Free().x1 - GAP, 2 * GAP), in.height});

    const bool hasCard = !IsCompact() && top - GAP - CARD_HEIGHT - CARD_GAP >= LEAST;
    FrShow(Child(CARD), hasCard);
    FrSetPlacement(Child(CARD), {0, 0, in.width, CARD_HEIGHT});
    FrSetPlacement(Child(LIST), {0, hasCard ? CARD_HEIGHT + CARD_GAP : 0, in.width, std::max(top - GAP, 0.0f)});
}

constexpr FrRow<SkList> ROWS[] = {
    FrOn<FrCreateMsg, &SkList::Create>,
    FrOn<FrLayoutMsg, &SkList::Layout>,
    FrOn<FrTextMsg, &SkList::TakeName>,
    // from its owner
    FrOn<GmSkListClearMsg, &SkList::Clear>,
    FrOn<GmSkListAddMsg, &SkList::Add>,
    FrOn<GmSkListRemoveMsg, &SkList::Remove>,
    FrOn<GmSkListIsEmptyMsg, &SkList::TellEmpty>,
    FrOn<GmSkListGetChosenMsg, &SkList::TellChosen>,
    FrOn<GmSkListCountMsg, &SkList::TellCount>,
    FrOn<GmSkListChooseMsg, &SkList::ChooseSkill>,
    FrOn<GmSkListKindMsg, &SkList::SetKind>,
    FrOn<GmSkListCaptionMsg, &SkList::SetCaption>,
    // from its children
    FrFrom<SORT, SkPicked, &SkList::SetSort>,
    FrFrom<VIEW, SkPicked, &SkList::SetView>,
    FrFrom<SEALED, SkPicked, &SkList::SetSealed>,
    FrOn<FrNotifyMsg, &SkList::Hear>,
    // what changes the groups
    GmAbout<AttributeChanged, &SkList::Refill>,
    GmAbout<ProfessionsChanged, &SkList::Refill>,
    FrHear<SkillGroupChanged, &SkList::ChangeGroup>,
    FrHear<NumberChanged, &SkList::ChangeNumber>,
    FrHear<FrFontTableMsg, &SkList::AskNamesAnew>,
};
}

constinit const FrClass GmCtlSkListProc = {.rows = ROWS};
