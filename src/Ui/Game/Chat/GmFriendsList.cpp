#include "Ui/Game/Chat/GmFriendsList.h"

#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Friend/Friend.h"
#include "Client/Mission/MsCli.h"
#include "Events/FriendEvents.h"
#include "Events/WindowEvents.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcEvent.h"
#include "Text/Const/ConstMission.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Chat/GmCharAction.h"
#include "Ui/Game/Shared/Window/GmEditField.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiReauth.h"

#include <algorithm>
#include <bitset>
#include <string>

namespace
{
// --- Groups ---

constexpr uint32_t Bits(std::initializer_list<GmCharActionKind> actions)
{
    uint32_t bits = 0;
    for (const GmCharActionKind action : actions)
        bits |= 1u << uint32_t(action);
    return bits;
}

using enum GmCharActionKind;
struct GroupRow
{
    TextId name;
    FriendKind kind;
    uint32_t actions;
    uint32_t color;
    bool whispers;         // with a click
    bool hasDetails;       // what character they play, and where
    TextId hint;           // of the box to add somebody
    uint32_t most = 0;     // that can be added
};
constexpr GroupRow GROUPS[] = {
    {TEXT_FRIENDS_HERE, FriendKind::FRIEND, Bits({WHISPER, UNFRIEND, IGNORE}), CTL_COLOR_LABEL, true, true,
     TEXT_ADD_A_FRIEND, 50},
    {TEXT_FRIENDS_AWAY, FriendKind::FRIEND, Bits({UNFRIEND, IGNORE}), CTL_COLOR_DISABLED, false, false, TEXT_NONE},
    {TEXT_IGNORED, FriendKind::IGNORED, Bits({BEFRIEND, STOP_IGNORING}), CTL_COLOR_TEXT, false, false,
     TEXT_IGNORE_A_PLAYER, 10},
    {TEXT_LATELY_IN_PARTY, FriendKind::MET, Bits({WHISPER, BEFRIEND, IGNORE}), CTL_COLOR_TEXT, true, true, TEXT_NONE},
    {TEXT_LATELY_IN_TRADE, FriendKind::TRADED, Bits({WHISPER, BEFRIEND, IGNORE}), CTL_COLOR_TEXT, true, true,
     TEXT_NONE},
};
constexpr uint32_t GROUP_COUNT = std::size(GROUPS), HERE = 0, AWAY = 1;

std::bitset<GROUP_COUNT> s_open("11111");     // as long as the program runs

bool IsIn(const FriendEntry& entry, uint32_t group)
{
    const bool isAway = entry.status == FriendStatus::OFFLINE || entry.status == FriendStatus::UNKNOWN;
    return entry.kind == GROUPS[group].kind && (entry.kind != FriendKind::FRIEND || group == (isAway ? AWAY : HERE));
}

// --- Somebody ---

FR_MESSAGE(64, PersonMsg, const FriendEntry* entry;);
FR_MESSAGE(65, PersonGetNameMsg, std::u16string_view name;);

class Person : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { m_group = in.Number(); }
    void Set(const PersonMsg& in);
    void GetName(PersonGetNameMsg& in) { in.name = m_name; }

    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 1, 0, 1}); }
    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 4;
        Margins room(in);
        room.Place(Child(ACTIONS), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Inset(MARGINS_LEFT, GAP);
        room.Place(Child(STATUS), MARGINS_RIGHT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Inset(MARGINS_RIGHT, GAP);
        room.Place(Child(NAME), MARGINS_FILL);
    }
    void Hover(const FrHoverMsg& in)
    {
        FrSendMessage(Child(NAME), CtlTextColorMsg{in.isOver ? CTL_COLOR_HOVER : GROUPS[m_group].color});
    }
    void Press(const FrPressMsg& in)
    {
        if (in.button == OsMouseButton::LEFT && GROUPS[m_group].whispers)
            FrNotifyParent(Frame(), GmCharActionChosen{WHISPER});
    }
    void Choose(const GmCharActionChosen& in) { FrNotifyParent(Frame(), in); }

    static constexpr uint32_t ACTIONS = 0, NAME = 1, STATUS = 2;

private:
    CodedText Describe(const FriendEntry& entry) const;

    uint32_t m_group = 0;
    std::u16string m_name;
};

CodedText Person::Describe(const FriendEntry& entry) const
{
    if (!GROUPS[m_group].hasDetails)
        return {TEXT_STRING, Lit1(entry.name)};
    const bool hasOtherName = *entry.character && StrCompareW(entry.character, entry.name);
    const CodedText name = hasOtherName ? CodedText{TEXT_FRIEND_WITH_CHARACTER, Lit1(entry.name), Lit2(entry.character)}
                                        : CodedText{TEXT_STRING, Lit1(entry.name)};
    if (entry.location == 0 || entry.location >= MISSION_COUNT)
        return name;
    const TextId place = ConstMissionGet(MapId{entry.location}).name;
    return TextEncodeAppend(name, TEXT_NAME_WITH_TITLE, {Lit1(u""), Str2(place)});
}

void Person::Set(const PersonMsg& in)
{
    constexpr uint32_t LABEL = CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE | FR_STYLE_ARRANGED;
    const FriendEntry& entry = *in.entry;
    if (m_name != entry.name)
    {
        m_name = entry.name;
        FrDestroy(Child(ACTIONS));
        FrCreate(Frame(), {.id = ACTIONS,
                           .proc = &GmCharActionProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = GmCharActionParam{GROUPS[m_group].actions, m_name.c_str()}});
    }
    if (Child(NAME) == FrameId{})
        for (const uint32_t label : {NAME, STATUS})
        {
            FrCreate(Frame(), {.id = label, .proc = &CtlTextProc, .style = LABEL});
            CtlTextSetLook(Child(label), {.effects = FNT_EFFECT_SHADOW,
                                          .color = label == NAME ? GROUPS[m_group].color : CTL_COLOR_TEXT});
        }
    CtlTextSetText(Child(NAME), Describe(entry));
    if (entry.status == FriendStatus::BUSY || entry.status == FriendStatus::AWAY)
        CtlTextSetText(Child(STATUS),
                       entry.status == FriendStatus::BUSY ? TextId{TEXT_FRIEND_IS_BUSY} : TextId{TEXT_FRIEND_IS_AWAY});
    else
        CtlTextSetTextMarked(Child(STATUS), u"");
}

constexpr FrRow<Person> PERSON_ROWS[] = {
    FrOn<FrCreateMsg, &Person::Create>,
    FrOn<PersonMsg, &Person::Set>,
    FrOn<PersonGetNameMsg, &Person::GetName>,
    FrOn<FrMarginsMsg, &Person::GetMargins>,
    FrOn<FrLayoutMsg, &Person::Arrange>,
    FrOn<FrMeasureMsg, &Person::Arrange>,
    FrOn<FrHoverMsg, &Person::Hover>,
    FrOn<FrPressMsg, &Person::Press>,
    FrFrom<Person::ACTIONS, GmCharActionChosen, &Person::Choose>,
};
constinit const FrClass PERSON_PROC = {.rows = PERSON_ROWS};

bool IsBehind(FrameId a, FrameId b)
{
    const std::u16string first(FrSendMessage(a, PersonGetNameMsg{}).name);
    const std::u16string second(FrSendMessage(b, PersonGetNameMsg{}).name);
    return StrCompareIW(first.c_str(), second.c_str()) > 0;
}

// --- A group ---

// Several names may be typed one after the other. Whoever types on after Tab would play.
constinit const FrClass NAME_FIELD = {.base = &GmEditFieldProc,
                                      .baseFlags = GM_EDIT_FIELD_KEEPS_ON_ENTER | GM_EDIT_FIELD_KEEPS_ON_TAB};

class Group : public GmPlain
{
public:
    void Create(const FrCreateMsg& in);
    void Refresh() override;
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Place(Child(LIST), MARGINS_FILL);
    }

    void HearItem(const CtlFrameListNote& in);
    void HearNew(const FriendAdded& in) { Answer(*in.entry, FriendKind::NONE); }
    void HearChange(const FriendChanged& in) { Answer(*in.entry, FriendKind(in.oldKind)); }
    // The player may correct it, unless he is typing the next one.
    void HearRefusal()
    {
        if (const std::u16string name = std::exchange(m_asked, {}); !name.empty() && CtlEditGetText(Item(ADD)).empty())
            CtlEditSetText(Item(ADD), name.c_str());
        Later();
    }

    static constexpr uint32_t LIST = 0;

private:
    enum : uint32_t     // items of the list
    {
        HEADER,
        ADD,
        PEOPLE
    };

    const GroupRow& Row() const { return GROUPS[m_group]; }
    FrameId Item(uint32_t id) const { return CtlFrameListGetItem(Child(LIST), id); }
    void Answer(const FriendEntry& entry, FriendKind before);
    void AddTyped();
    void Do(GmCharActionKind action, uint32_t row) const;

    uint32_t m_group = 0;
    std::u16string m_asked;     // who was typed, until the server has answered
};

void Group::Create(const FrCreateMsg& in)
{
    constexpr uint32_t NAME_STYLE =
        CTL_EDIT_IME | CTL_EDIT_LETTERS | CTL_EDIT_CAPITALS | CTL_EDIT_SINGLE_SPACES | CTL_EDIT_DIGITS;
    m_group = in.Number();
    const FrameId list = FrCreate(Frame(), {.id = LIST, .proc = &CtlFrameListProc, .style = FR_STYLE_ARRANGED});
    CtlFrameListAddItem(list, {.id = HEADER, .proc = &UiCtlGroupHeaderProc, .parameter = Row().name});
    FrSendMessage(Item(HEADER), UiCtlGroupHeaderOpenMsg{s_open[m_group]});
    if (Row().most)
    {
        CtlFrameListAddItem(list, {.id = ADD, .proc = &NAME_FIELD, .style = NAME_STYLE});
        FrSendMessage(Item(ADD), CtlEditHintMsg{Row().hint});
        FrSendMessage(Item(ADD), CtlEditLimitMsg{FRIEND_NAME});
    }
    CtlFrameListAddItem(list, {.id = PEOPLE, .proc = &CtlFrameListProc});
}

// Whoever belongs here has a row, and nobody else.
void Group::Refresh()
{
    const FrameId people = Item(PEOPLE);
    FrSendMessage(people, CtlFrameListOrderMsg{nullptr});     // all are sorted at once, however many are new
    std::vector<uint32_t> slots;                              // in their order
    uint32_t cursor = 0;
    while (const FriendEntry* entry = FriendListEnum(cursor))
    {
        if (!IsIn(*entry, m_group))
            continue;
        slots.push_back(entry->slot);
        if (FrGetChild(people, entry->slot) == FrameId{})
            CtlFrameListAddItem(people, {.id = entry->slot, .proc = &PERSON_PROC, .parameter = m_group});
        FrSendMessage(FrGetChild(people, entry->slot), PersonMsg{entry});
    }
    for (const FrameId person : FrGetChildren(people))
        if (!std::ranges::binary_search(slots, FrGetChildId(person)))
            FrDestroy(person);
    FrSendMessage(people, CtlFrameListOrderMsg{IsBehind});

    const bool canAdd = FriendListCount(Row().kind) < Row().most;
    if (Row().most)
        FrEnable(Item(ADD), canAdd);
    for (const uint32_t item : {ADD, PEOPLE})
        if (item != ADD || Row().most)
            FrSendMessage(Child(LIST), CtlFrameListShowMsg{item, s_open[m_group] && (item != ADD || canAdd)});
    FrShow(Frame(), canAdd || !slots.empty());
}

// Whoever is new in the list is the one that was asked for.
void Group::Answer(const FriendEntry& entry, FriendKind before)
{
    if (entry.kind == Row().kind && before != entry.kind)
        m_asked.clear();
    Later();
}

void Group::AddTyped()
{
    char16_t name[FRIEND_NAME];
    StrCopyW(name, std::u16string(CtlEditGetText(Item(ADD))).c_str(), std::size(name));
    GmNameNormalize(name);
    if (!*name)
        return;
    CtlEditSetText(Item(ADD), u"");
    const FriendEntry* known = FriendListFind(name);
    if (known && known->kind == Row().kind)
        return;
    m_asked = name;
    if (known)
        FriendListMove(known->slot, Row().kind);
    else
        FriendListAdd(name, name, Row().kind);
}

// Who is shown there: the slot may be somebody else's already.
void Group::Do(GmCharActionKind action, uint32_t row) const
{
    const std::u16string name(FrSendMessage(FrGetChild(Item(PEOPLE), row), PersonGetNameMsg{}).name);
    const FriendEntry* entry = FriendListFind(name.c_str());
    if (!entry)
        return;
    switch (action)
    {
    case WHISPER:
        return (void)GamePost(WhisperWanted{name.c_str()});
    case BEFRIEND:
        return FriendListMove(entry->slot, FriendKind::FRIEND);
    case IGNORE:
        return FriendListMove(entry->slot, FriendKind::IGNORED);
    case UNFRIEND:
    case STOP_IGNORING:
        return FriendListRemove(entry->slot);
    }
}

void Group::HearItem(const CtlFrameListNote& in)
{
    if (const auto* header = in.item.As<UiCtlGroupOpened>())
    {
        s_open[m_group] = header->isOpen;
        Refresh();
    }
    else if (in.item.As<CtlEditEntered>())
        AddTyped();
    else if (in.item.As<CtlEditEscaped>())
        CtlEditSetText(Item(ADD), u"");
    else if (const auto* person = in.item.As<CtlFrameListNote>())
        if (const auto* chosen = person->item.As<GmCharActionChosen>())
            Do(chosen->action, person->item.child);
}

constexpr FrRow<Group> GROUP_ROWS[] = {
    FrOn<FrCreateMsg, &Group::Create>,    FrOn<FrLayoutMsg, &Group::Arrange>,
    FrOn<FrMeasureMsg, &Group::Arrange>,  FrFrom<Group::LIST, CtlFrameListNote, &Group::HearItem>,
    FrHear<FriendAdded, &Group::HearNew>, FrHear<FriendChanged, &Group::HearChange>,
    FrHear<FriendRemoved, &Group::Later>, FrHear<FriendRefused, &Group::HearRefusal>,
};
constinit const FrClass GROUP_PROC = {.rows = GROUP_ROWS};

// --- How others see the player ---

class Status : public CtlInstance
{
public:
    void Create();
    void Choose() { FriendSetPlayerStatus(FriendStatus(CtlDropListGetChosenValue(Child(LIST)))); }

    enum : uint32_t
    {
        CHARACTER,
        LABEL,
        LIST
    };
};
constexpr FrChild STATUS_CHILDREN[] = {
    {Status::CHARACTER, u"CharName", &CtlTextProc, CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE},
    {Status::LABEL, u"StatusLabel", &CtlTextProc, CTL_TEXT_SINGLE_LINE | CTL_TEXT_MIDDLE, TEXT_MY_STATUS},
    {Status::LIST, u"StatusList", &UiCtlDropListProc},
};

void Status::Create()
{
    struct Choice
    {
        TextId text;
        FriendStatus status;
    };
    constexpr Choice CHOICES[] = {{TEXT_STATUS_ONLINE, FriendStatus::ONLINE},
                                  {TEXT_STATUS_AWAY, FriendStatus::AWAY},
                                  {TEXT_STATUS_BUSY, FriendStatus::BUSY},
                                  {TEXT_STATUS_OFFLINE, FriendStatus::OFFLINE}};
    FrCreateChildren(Frame(), STATUS_CHILDREN, u"FriendsListStatus");
    CtlTextSetLook(Child(CHARACTER), {TXT_HEADER_2, FNT_EFFECT_SHADOW, CTL_COLOR_LABEL});
    if (const CodedText name = CharCliPlayerGetName(MsCliGetPlayerNumber()))
        CtlTextSetText(Child(CHARACTER), name);
    for (const Choice& choice : CHOICES)
        CtlDropListAddItem(Child(LIST), choice.text, uint32_t(choice.status));
    CtlDropListChooseValue(Child(LIST), uint32_t(FriendGetPlayerStatus()));
}
constexpr FrRow<Status> STATUS_ROWS[] = {
    FrOn<FrCreateMsg, &Status::Create>,
    FrFrom<Status::LIST, CtlChanged, &Status::Choose>,
};
constinit const FrClass STATUS_PROC = {.rows = STATUS_ROWS};

// --- The window ---

class Panel : public CtlInstance
{
public:
    void Create()
    {
        const FrameId list = FrCreate(Frame(), {.proc = &UiCtlViewProc,
                                                .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_FILL | FR_STYLE_MEASURES,
                                                .parameter = CtlViewContent{&CtlFrameListProc}});
        CtlFrameListAddItem(list, {.id = GROUP_COUNT, .proc = &STATUS_PROC});
        for (uint32_t group = 0; group < GROUP_COUNT; ++group)
            CtlFrameListAddItem(list, {.id = group, .proc = &GROUP_PROC, .parameter = group});
    }
};
constexpr FrRow<Panel> PANEL_ROWS[] = {FrOn<FrCreateMsg, &Panel::Create>};

enum : uint32_t
{
    PANEL
};

class Friends : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = PANEL,
                           .proc = GcGetAuthStatus() == GC_SUCCESS ? &GmFriendsPanelProc : &UiReauthProc,
                           .style = FR_STYLE_FILL | FR_STYLE_MEASURES});
    }
    void Renew()
    {
        FrDestroyChildren(Frame());
        Create();
    }
    // The client also logs in by itself.
    void HearLogIn(const FrAppMsg& in)
    {
        if (GcEventAs<GcLoggedIn>(in.event))
            Renew();
    }
};
constexpr FrRow<Friends> ROWS[] = {
    FrOn<FrCreateMsg, &Friends::Create>,
    FrHear<FrAppMsg, &Friends::HearLogIn>,
};
}

constinit const FrClass GmFriendsProc = {.rows = ROWS};
constinit const FrClass GmFriendsPanelProc = {.rows = PANEL_ROWS};
