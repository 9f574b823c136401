#include "Ui/Game/View/GmControl.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CtChat.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/CinematicEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PrefEvents.h"
#include "Events/ShellEvents.h"
#include "Events/WindowEvents.h"
#include "Net/Client/GcSrv.h"
#include "Platform/Evt/EvtRecall.h"
#include "Platform/Pref/PrApi.h"
#include "Text/ActionNames.h"
#include "Text/Const/ConstMission.h"
#include "Text/TextNames.h"
#include "Ui/Game/Chat/GmChat.h"
#include "Ui/Game/Item/GmWeaponBar.h"
#include "Ui/Game/Item/Inv.h"
#include "Ui/Game/Map/MpCompass.h"
#include "Ui/Game/Map/MpFlags.h"
#include "Ui/Game/Map/MpWorld.h"
#include "Ui/Game/Menu/GmStartMenu.h"
#include "Ui/Game/Shared/Action/GmCoreAction.h"
#include "Ui/Game/Shared/Action/GmSkUse.h"
#include "Ui/Game/Shared/Action/GmWalk.h"
#include "Ui/Game/Shared/Agent/GmApi.h"
#include "Ui/Game/Shared/Agent/GmHeroCommander.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmHud.h"
#include "Ui/Game/View/GmParties.h"
#include "Ui/Game/View/GmTools.h"
#include "Ui/Game/View/GmWindowTable.h"
#include "Ui/Game/View/GmWorld.h"

#include <algorithm>
#include <cmath>

namespace
{
class GmControl;

// What a row of keys is told: which of its actions, from 0 on, and what else is held.
struct KeyPress
{
    uint32_t number;
    bool withCtrl, withShift;
};
enum class KeyWhen : uint8_t
{
    ALWAYS,
    PLAYING     // not while one only watches
};
struct KeyRow
{
    uint32_t first, last;     // actions of the key map
    KeyWhen when;
    void (GmControl::*down)(const KeyPress& press);
    void (GmControl::*up)(const KeyPress& press) = nullptr;
};

// Classes of agents, as keys name and choose them.
enum class Group : uint8_t
{
    FOES,
    FRIENDS,
    THINGS
};

class GmControl : public CtlInstance
{
public:
    void Create();
    void End();

    // --- Keys ---
    void KeyDown(const FrKeyDownMsg& in);
    void KeyUp(const FrKeyUpMsg& in);
    void BindKeys();
    void BindAnew()
    {
        FrKeyUnbindAll(Frame());
        BindKeys();
    }

    void ToggleObserving(const KeyPress&) { GmObservingToggle(); }
    void ToggleParty(const KeyPress&)
    {
        if (MsCliGetInstanceKind() == InstanceKind::TOWN)
            GmWindowToggle(GmWindow::PARTY_SEARCH);
        else
            GmPartyToggle();
    }

    void ToggleWorldMap(const KeyPress&) { MpWorldToggle(); }

    void LookBack(const KeyPress&) { GmCamSetLookBehind(true); }
    void LookAhead(const KeyPress&) { GmCamSetLookBehind(false); }
    void LookFreely(const KeyPress&) { GmCamSetFreeLook(true); }
    void LookAlong(const KeyPress&) { GmCamSetFreeLook(false); }
    void ZoomIn(const KeyPress&) { GmCamWheel(1); }
    void ZoomOut(const KeyPress&) { GmCamWheel(-1); }

    template <Group GROUP>
    void ShowNames(const KeyPress&)
    {
        m_named[size_t(GROUP)] = true;
        UpdateNames();
    }
    template <Group GROUP>
    void HideNames(const KeyPress&)
    {
        m_named[size_t(GROUP)] = false;
        UpdateNames();
    }
    template <Group GROUP>
    void ChooseNearest(const KeyPress&)
    {
        AvSelectTargetNearest(FilterOf(GROUP) & ~NotChosen(GROUP));
        WatchTarget();
    }
    template <Group GROUP>
    void ChooseNext(const KeyPress& press)
    {
        Cycle(GROUP, !press.withShift);
    }
    template <Group GROUP>
    void ChoosePrevious(const KeyPress& press)
    {
        Cycle(GROUP, press.withShift);
    }
    void ChooseMember(const KeyPress& press) { ChooseInParty(press.number); }
    void ChooseLaterMember(const KeyPress& press) { ChooseInParty(8 + press.number); }
    void ChooseNextMember(const KeyPress& press) { CycleParty(press.withShift ? -1 : 1); }
    void ChoosePreviousMember(const KeyPress& press) { CycleParty(press.withShift ? 1 : -1); }
    void ChooseMarked(const KeyPress&);
    void ChooseOwn(const KeyPress&);
    void ChooseNobody(const KeyPress&) { AvSelectSetTarget({}); }

    void ActOnTarget(const KeyPress&) { Interact(AvSelectGetActive(), false, 0); }
    void GoToTarget(const KeyPress&) { Interact(AvSelectGetActive(), true, 0); }
    void Cancel(const KeyPress&);
    void DropBundle(const KeyPress&) { CharCliPlayerDropBundle(); }
    void SelectOnly(const KeyPress&) { m_selectsOnly = true; }
    void SelectAndAct(const KeyPress&) { m_selectsOnly = false; }

    void TakeWeaponSet(const KeyPress& press)
    {
        FrSendMessage(GmViewFind(GmChild::WEAPON_BAR), GmWeaponBarSelectMsg{press.number});
    }
    void CycleWeaponSet(const KeyPress& press)
    {
        FrSendMessage(GmViewFind(GmChild::WEAPON_BAR), GmWeaponBarCycleMsg{!press.withShift});
    }
    void UseSkill(const KeyPress& press) { GmSkUseOwnSlot(press.number); }
    void UseHeroSkill(const KeyPress& press);
    void ToggleCommander(const KeyPress& press);
    void OpenBag(const KeyPress& press);
    void ToggleLaterCommander(const KeyPress& press) { ToggleCommander({3 + press.number, false, false}); }
    void ToggleOwnPet(const KeyPress&) { TogglePetOf(CharCliPlayerGetAgent()); }
    void ToggleHeroPet(const KeyPress& press) { TogglePetOf(AgentOfHero(GmHeroCommanderGetBySlot(press.number))); }
    void ToggleLaterHeroPet(const KeyPress& press) { ToggleHeroPet({3 + press.number, false, false}); }

    void Write(const KeyPress& press);
    void ToggleChat(const KeyPress&)
    {
        const FrameId chat = GmViewFind(GmChild::CHAT);
        const PrWindow place = m_isObserving ? PR_WINDOW_OBSERVER_CHAT : PR_WINDOW_CHAT;
        const bool wasHidden = !PrIsWindowVisible(place);     // by the options
        if (wasHidden)
            PrSetWindowVisible(place, true);
        if (wasHidden || FrSendMessage(chat, GmChatIsClosedMsg{}).isClosed)
            FrSendMessage(chat, GmChatOpenMsg{});
        else
            FrSendMessage(chat, GmChatCloseMsg{});
    }
    // The chat has this key itself, but hears none while it is hidden.
    void WriteCommand(const KeyPress&)
    {
        FrSendMessage(GmViewFind(GmChild::CHAT), FrKeyDownMsg{{.key = ACTION_COMMAND}});
    }
    void Reply(const KeyPress&) { FrSendMessage(GmViewFind(GmChild::CHAT), GmChatWhisperMsg{CtWhisperPartnerLast()}); }

    void CloseWindows(const KeyPress&)
    {
        GmWindowCloseAll();
        FrSendMessage(GmViewFind(GmChild::CHAT), GmChatCloseMsg{});
        GamePost(WindowsClosed{});
    }
    void ToggleTemplates(const KeyPress& press);
    void ToggleMatchItems(const KeyPress&);

    // --- Flags for heroes, which the mouse drops on the ground ---
    void TakeFlag(const KeyPress& press)
    {
        FrSendMessage(GmViewFind(GmChild::COMPASS), MpCompassFlagMsg{press.number});
    }
    void TakeFlagsBack(const KeyPress&) { FrSendMessage(GmViewFind(GmChild::COMPASS), MpCompassFlagsBackMsg{}); }
    void JudgeFlag(FrDragOverMsg& in);
    void DropFlag(const FrDropMsg& in);

    // --- The mouse ---
    void Press(const FrPressMsg& in);
    void Release(const FrReleaseMsg& in);
    void Move(const FrMouseMoveMsg& in);
    void Look(const FrMouseLookMsg& in) { GmCamDrag(in.held, {in.x, in.y}); }
    void Wheel(const FrWheelMsg& in);

    // --- What comes of both ---
    void TellToggleKey(IsSkillToggleHeld& in) const { in.answer = m_selectsOnly; }
    void ChooseAgent(const AgentChosen& in);
    void ChoosePlayer(const PlayerChosen& in);
    void Choose(const AgentChosen& in, PlayerId player);
    void Update(const FrUpdateMsg& in);
    void ChangeFlag(const FlagChanged& in) { ReadFlag(in.row); }
    void TakeControl(const ControlGained& in)
    {
        if (m_isObserving)
            return;
        GmWalkStart(in.player);
        ReadFlag(PR_FLAG_DOUBLE_TAP);     // the walker is a new one
    }
    void BeginScene() { GmWalkReset(); }     // nobody runs on through it

private:
    void ReadFlag(PrFlag row);
    void ClickWorld(const FrMouse& in);
    void Select(AgentId agent, PlayerId player);
    void Interact(AgentId agent, bool goes, uint32_t flags);
    bool IsRepeated();

    void ChooseInParty(uint32_t place);
    void CycleParty(int32_t step);
    void Cycle(Group group, bool isForward);
    void WatchTarget();
    void UpdateNames();
    uint32_t FilterOf(Group group) const;
    // Keys only name gadgets, items and animals, unless things are meant: whoever looks for a friend would strike an animal next.
    static uint32_t NotChosen(Group group) { return group == Group::THINGS ? 0 : FILTER_THINGS | FILTER_ANIMALS; }
    static AgentId AgentOfHero(HeroId hero);
    static void TogglePetOf(AgentId owner);

    AgentId m_clicked{};
    bool m_clickLeads = false;     // to a place, or to a deed that running would break off
    bool m_isObserving = false;
    bool m_named[2] = {};           // groups whose names a key shows
    bool m_selectsOnly = false;     // a key is held
    bool m_clicksAct = true;        // single ones on foes
    bool m_clicksWalk = true;
    float m_repeats = 0;     // of clicks on a foe, less as time goes by
};

// All but those that only open and close a window: these stand in the table of windows.
constexpr KeyRow KEYS[] = {
    {ACTION_INTERACT, ACTION_INTERACT, KeyWhen::ALWAYS, &GmControl::ActOnTarget},
    {ACTION_WEAPON_SET, ACTION_WEAPON_SET + 3, KeyWhen::PLAYING, &GmControl::TakeWeaponSet},
    {ACTION_CLOSE_WINDOWS, ACTION_CLOSE_WINDOWS, KeyWhen::ALWAYS, &GmControl::CloseWindows},
    {ACTION_NEXT_WEAPON_SET, ACTION_NEXT_WEAPON_SET, KeyWhen::PLAYING, &GmControl::CycleWeaponSet},
    {ACTION_CHAT, ACTION_CHAT, KeyWhen::ALWAYS, &GmControl::Write},
    {ACTION_SHOW_FRIENDS_NAMES, ACTION_SHOW_FRIENDS_NAMES, KeyWhen::ALWAYS, &GmControl::ShowNames<Group::FRIENDS>,
     &GmControl::HideNames<Group::FRIENDS>},
    {ACTION_WORLD_MAP, ACTION_WORLD_MAP, KeyWhen::ALWAYS, &GmControl::ToggleWorldMap},
    {ACTION_LOOK_BACK, ACTION_LOOK_BACK, KeyWhen::ALWAYS, &GmControl::LookBack, &GmControl::LookAhead},
    {ACTION_NEAREST_ENEMY, ACTION_NEAREST_ENEMY, KeyWhen::ALWAYS, &GmControl::ChooseNearest<Group::FOES>},
    {ACTION_SHOW_ENEMIES_NAMES, ACTION_SHOW_ENEMIES_NAMES, KeyWhen::ALWAYS, &GmControl::ShowNames<Group::FOES>,
     &GmControl::HideNames<Group::FOES>},
    {ACTION_NEXT_ENEMY, ACTION_NEXT_ENEMY, KeyWhen::ALWAYS, &GmControl::ChooseNext<Group::FOES>},
    {ACTION_PARTY_MEMBER, ACTION_PARTY_MEMBER + 7, KeyWhen::ALWAYS, &GmControl::ChooseMember},
    {ACTION_PREVIOUS_ENEMY, ACTION_PREVIOUS_ENEMY, KeyWhen::ALWAYS, &GmControl::ChoosePrevious<Group::FOES>},
    {ACTION_CALLED_TARGET, ACTION_CALLED_TARGET, KeyWhen::ALWAYS, &GmControl::ChooseMarked},
    {ACTION_YOURSELF, ACTION_YOURSELF, KeyWhen::ALWAYS, &GmControl::ChooseOwn},
    {ACTION_SHOW_CHAT, ACTION_SHOW_CHAT, KeyWhen::ALWAYS, &GmControl::ToggleChat},
    {ACTION_USE_SKILL, ACTION_USE_SKILL + 7, KeyWhen::PLAYING, &GmControl::UseSkill},
    {ACTION_STOP, ACTION_STOP, KeyWhen::PLAYING, &GmControl::Cancel},
    {ACTION_LOOK_AROUND, ACTION_LOOK_AROUND, KeyWhen::ALWAYS, &GmControl::LookFreely, &GmControl::LookAlong},
    {ACTION_BACKPACK, ACTION_BAG + 1, KeyWhen::PLAYING, &GmControl::OpenBag},
    {ACTION_NEAREST_FRIEND, ACTION_NEAREST_FRIEND, KeyWhen::ALWAYS, &GmControl::ChooseNearest<Group::FRIENDS>},
    {ACTION_REPLY, ACTION_REPLY, KeyWhen::ALWAYS, &GmControl::Reply},
    {ACTION_PARTY, ACTION_PARTY, KeyWhen::ALWAYS, &GmControl::ToggleParty},
    {ACTION_COMMAND, ACTION_COMMAND, KeyWhen::ALWAYS, &GmControl::WriteCommand},
    {ACTION_WATCH_MATCHES, ACTION_WATCH_MATCHES, KeyWhen::ALWAYS, &GmControl::ToggleObserving},
    {ACTION_NEAREST_ITEM, ACTION_NEAREST_ITEM, KeyWhen::ALWAYS, &GmControl::ChooseNearest<Group::THINGS>},
    {ACTION_NEXT_ITEM, ACTION_NEXT_ITEM, KeyWhen::ALWAYS, &GmControl::ChooseNext<Group::THINGS>},
    {ACTION_PREVIOUS_ITEM, ACTION_PREVIOUS_ITEM, KeyWhen::ALWAYS, &GmControl::ChoosePrevious<Group::THINGS>},
    {ACTION_PARTY_MEMBER_9, ACTION_PARTY_MEMBER_9 + 3, KeyWhen::ALWAYS, &GmControl::ChooseLaterMember},
    {ACTION_NEXT_PARTY_MEMBER, ACTION_NEXT_PARTY_MEMBER, KeyWhen::PLAYING, &GmControl::ChooseNextMember},
    {ACTION_PREVIOUS_PARTY_MEMBER, ACTION_PREVIOUS_PARTY_MEMBER, KeyWhen::PLAYING, &GmControl::ChoosePreviousMember},
    {ACTION_ATTACK, ACTION_ATTACK, KeyWhen::PLAYING, &GmControl::GoToTarget},
    {ACTION_DROP, ACTION_DROP, KeyWhen::PLAYING, &GmControl::DropBundle},
    {ACTION_CLOSER, ACTION_CLOSER, KeyWhen::ALWAYS, &GmControl::ZoomIn},
    {ACTION_FARTHER, ACTION_FARTHER, KeyWhen::ALWAYS, &GmControl::ZoomOut},
    {ACTION_HOLD_SKILLS, ACTION_HOLD_SKILLS, KeyWhen::ALWAYS, &GmControl::SelectOnly, &GmControl::SelectAndAct},
    {ACTION_LOAD_EQUIPMENT, ACTION_SAVE_SKILLS, KeyWhen::ALWAYS, &GmControl::ToggleTemplates},
    {ACTION_FLAG_ALL, ACTION_FLAG_HERO_3, KeyWhen::PLAYING, &GmControl::TakeFlag},
    {ACTION_MATCH_EQUIPMENT, ACTION_MATCH_EQUIPMENT, KeyWhen::ALWAYS, &GmControl::ToggleMatchItems},
    {ACTION_CLEAR_FLAGS, ACTION_CLEAR_FLAGS, KeyWhen::PLAYING, &GmControl::TakeFlagsBack},
    {ACTION_COMMAND_HERO_1, ACTION_COMMAND_HERO_3, KeyWhen::ALWAYS, &GmControl::ToggleCommander},
    {ACTION_COMMAND_PET, ACTION_COMMAND_PET, KeyWhen::ALWAYS, &GmControl::ToggleOwnPet},
    {ACTION_COMMAND_PET_OF_HERO_1, ACTION_COMMAND_PET_OF_HERO_3, KeyWhen::ALWAYS, &GmControl::ToggleHeroPet},
    {ACTION_NOTHING, ACTION_NOTHING, KeyWhen::ALWAYS, &GmControl::ChooseNobody},
    {ACTION_USE_SKILL_OF_HERO_1, ACTION_USE_SKILL_OF_HERO_3 + 7, KeyWhen::PLAYING, &GmControl::UseHeroSkill},
    {ACTION_COMMAND_PET_OF_HERO_4, ACTION_COMMAND_PET_OF_HERO_7, KeyWhen::ALWAYS, &GmControl::ToggleLaterHeroPet},
    {ACTION_COMMAND_HERO_4, ACTION_COMMAND_HERO_7, KeyWhen::ALWAYS, &GmControl::ToggleLaterCommander},
};

const KeyRow* FindKey(uint32_t action)
{
    const auto* row = std::ranges::find_if(KEYS, [&](const KeyRow& row) { return action <= row.last; });
    return row != std::end(KEYS) && action >= row->first ? row : nullptr;
}
static_assert(std::ranges::is_sorted(KEYS, {}, &KeyRow::first));

GmWindow FindWindow(uint32_t action)
{
    for (uint32_t window = 0; window < uint32_t(GmWindow::COUNT); ++window)
        if (const uint32_t key = GmWindowGetRow(GmWindow(window)).key; key && key == action)
            return GmWindow(window);
    return GmWindow::COUNT;
}

// A key of the start menu does nothing while none of its entries can be chosen.
bool IsOffered(uint32_t action)
{
    uint32_t found = 0;
    for (uint32_t entry; (entry = GmStartMenuFindByAction(action, found)) < GM_START_ENTRIES;)
        if (GmStartMenuIsAvailable(entry))
            return true;
    return found == 0;
}

KeyPress PressOf(const KeyRow& row, const FrKey& in)
{
    return {in.key - row.first, (in.modifiers >> KEY_CTRL & 1) != 0, (in.modifiers >> KEY_SHIFT & 1) != 0};
}

// --- The life of the view ---

void GmControl::Create()
{
    m_isObserving = MsCliIsObserving();
    FrSetMouseMask(Frame(),
                   FR_MOUSE_LEFT | FR_MOUSE_MIDDLE | FR_MOUSE_RIGHT | FR_MOUSE_DROP | FR_MOUSE_HOVER | FR_MOUSE_WHEEL);
    for (const PrFlag row : {PR_FLAG_MOUSE_ACTION, PR_FLAG_MOUSE_WALK, PR_FLAG_AUTO_TARGET_COMBAT,
                             PR_FLAG_AUTO_TARGET_OTHER, PR_FLAG_TARGET_HIGHLIGHT, PR_FLAG_FLOATER_SKILL_TEXT})
        ReadFlag(row);
    if (!m_isObserving)
        GmWalkStart(MsCliGetPlayerNumber());
    ReadFlag(PR_FLAG_DOUBLE_TAP);
    BindKeys();
}

void GmControl::End()
{
    GmWalkShutdown();
}

void GmControl::ReadFlag(PrFlag row)
{
    const bool isOn = PrGetFlag(row);
    switch (row)
    {
    case PR_FLAG_MOUSE_ACTION:
        m_clicksAct = isOn;
        break;
    case PR_FLAG_MOUSE_WALK:
        m_clicksWalk = isOn;
        break;
    case PR_FLAG_DOUBLE_TAP:
        GmWalkSetDoubleTap(isOn);
        break;
    case PR_FLAG_AUTO_TARGET_COMBAT:
        AvSelectSetAutoTarget(isOn);
        break;
    case PR_FLAG_AUTO_TARGET_OTHER:
        AvSelectSetNearby(isOn);
        break;
    case PR_FLAG_FLOATER_SKILL_TEXT:
        AvSetCameraMode(isOn);
        break;
    case PR_FLAG_TARGET_HIGHLIGHT:
    {
        constexpr uint32_t USUAL = FILTER_BANG | FILTER_ITEMS;
        constexpr uint32_t ALL_OBSERVED =
            USUAL | (FILTER_CHARACTERS & ~FILTER_ALLIES_5) | FILTER_NO_DEAD_ENEMIES | FILTER_NPCS_LAST;
        constexpr uint32_t ALL = ALL_OBSERVED | FILTER_NOT_VIEW_AGENT;
        const bool isMatch = MsCliGetInstanceKind() == InstanceKind::FIELD && MsCliGetMapFlags() & MISSION_HAS_MATCHES;
        AvManagerSetNearTagFilter(!isMatch || !isOn ? USUAL : m_isObserving ? ALL_OBSERVED : ALL);
        break;
    }
    default:
        break;
    }
}

// Behind the events of the frame: before them, keys and buttons would count that were let go of during a long one.
void GmControl::Update(const FrUpdateMsg& in)
{
    if (!m_isObserving)
    {
        GmWalkUpdate(in.seconds);
        GcFlushSends();     // the server hears of it before the picture is drawn
    }
    m_repeats = std::max(m_repeats - in.seconds, 0.0f);
}

// --- Keys ---

void GmControl::BindKeys()
{
    for (const KeyRow& row : KEYS)
        if (row.when == KeyWhen::ALWAYS || !m_isObserving)
            for (uint32_t action = row.first; action <= row.last; ++action)
                FrKeyBind(Frame(), action, FR_KEY_ANY);
    for (uint32_t window = 0; window < uint32_t(GmWindow::COUNT); ++window)
        if (const GmWindowRow& row = GmWindowGetRow(GmWindow(window));
            row.key && !(row.flags & GM_WINDOW_OWN && m_isObserving))
            FrKeyBind(Frame(), row.key, FR_KEY_ANY);
    GmToolsBindKeys(Frame());
    if (!m_isObserving)
        GmWalkBindKeys(Frame());
    if (GmCamGetRequest(GmCamRequest::FREE_FLIGHT))
        GmCamBindFreeKeys(Frame());
}

void GmControl::KeyDown(const FrKeyDownMsg& in)
{
    if (GmCamGetRequest(GmCamRequest::FREE_FLIGHT) && GmCamFreeKeyDown(in.key))
        return;
    if (CiCliIsRunning() || (in.key != ACTION_WORLD_MAP && MpWorldIsOpen()))
        return;
    if (!IsOffered(in.key))
    {
        // Advice names this key, and nothing else tells why it does nothing here.
        if (in.key == ACTION_PARTY && MsCliGetMapFlags() & MISSION_HAS_BATTLES)
            GamePost(NoticeLine{CodedText(TEXT_NO_HENCHMEN)});
        return;
    }
    if (!m_isObserving && !GmCamGetRequest(GmCamRequest::FREE_FLIGHT) && GmWalkOnKeyDown(in.key))
        return GmWindowClosePersons();
    if (const KeyRow* row = FindKey(in.key))
        (this->*row->down)(PressOf(*row, in));
    else if (const GmWindow window = FindWindow(in.key); window != GmWindow::COUNT)
        GmWindowToggle(window);
}

void GmControl::KeyUp(const FrKeyUpMsg& in)
{
    if (const KeyRow* row = FindKey(in.key); row && row->up)
        (this->*row->up)(PressOf(*row, in));
    GmCamFreeKeyUp(in.key);
    if (!m_isObserving)
        GmWalkOnKeyUp(in.key);
}

void GmControl::Cancel(const KeyPress&)
{
    if (!(AvCharGetFlags(CharCliPlayerGetAgent()) & CHAR_DEAD))
        CharCliCancelAction();
    CharCliPlayerSyncPosition();
    GmWalkSuspend();
    TakeFlag({MP_FLAG_CANCEL, false, false});
    FrSendMessage(GmViewFind(GmChild::CHAT), GmChatPutAwayMsg{});
}

void GmControl::JudgeFlag(FrDragOverMsg& in)
{
    if (in.As<MpDragFlag>())
        in.answer = GmWalkFindGround({in.x, in.y}) ? GM_DRAG_TAKEN : GM_DRAG_REFUSED;
}

void GmControl::DropFlag(const FrDropMsg& in)
{
    if (const auto* drag = in.As<MpDragFlag>())
        if (const std::optional<PathPos> ground = GmWalkFindGround({in.x, in.y}))
            MpFlagPlace(drag->flag, *ground);
}

// With Ctrl to the target.
void GmControl::Write(const KeyPress& press)
{
    const FrameId chat = GmViewFind(GmChild::CHAT);
    const PlayerId player = press.withCtrl ? AvCharGetPlayerNumber(AvSelectGetTarget()) : PlayerId{};
    if (const char16_t* name = player != PlayerId{} ? CharCliPlayerGetPlainName(player) : nullptr)
        return (void)FrSendMessage(chat, GmChatWhisperMsg{name});
    FrSendMessage(chat, GmChatQuickMsg{});
    FrSendMessage(chat, GmChatFocusMsg{});
}

// --- Heroes, pets and their windows ---

AgentId GmControl::AgentOfHero(HeroId hero)
{
    const HeroData* data = CharCliHeroFind(hero);
    return data ? data->agent : AgentId{};
}

// Eight slots for each of the first three heroes of the party.
void GmControl::UseHeroSkill(const KeyPress& press)
{
    constexpr uint32_t SLOTS = 8;
    constexpr HeroId CHOOSES_ITSELF{38};
    const HeroId number = GmHeroCommanderGetByNumber(press.number / SLOTS);
    const AgentId hero = AgentOfHero(number);
    const uint32_t slot = press.number % SLOTS;
    if (hero == AgentId{} || number == CHOOSES_ITSELF)
        return;
    if (m_selectsOnly && CharCliSkillBarGetSlot(hero, slot).skill != SkillId{})
        CharCliSkillBarToggleSlot(hero, slot);
    else if (!m_selectsOnly)
        GmSkUseHeroSlot(hero, slot);
}

void GmControl::ToggleCommander(const KeyPress& press)
{
    if (const HeroId hero = GmHeroCommanderGetBySlot(press.number); hero != HeroId{})
        GamePost(CommanderToggle{hero});
}

void GmControl::TogglePetOf(AgentId owner)
{
    const std::span<const PetData> pets = CharCliPetEnum();
    const auto pet = std::ranges::find(pets, owner, &PetData::owner);
    if (owner != AgentId{} && pet != pets.end())
        GamePost(PetCommanderToggle{AgentId(pet->pet)});
}

void GmControl::ToggleTemplates(const KeyPress& press)
{
    enum : uint32_t     // kinds of windows, in the order of their keys
    {
        LOAD_EQUIPMENT = 2,
        LOAD_SKILLS,
        MANAGE,
        SAVE_EQUIPMENT,
        SAVE_SKILLS
    };
    constexpr uint32_t SKILLS_FIRST = 2;     // what the manager shows
    const uint32_t kind = LOAD_EQUIPMENT + press.number;
    const bool isEquipment = kind == LOAD_EQUIPMENT || kind == SAVE_EQUIPMENT;
    const AgentId own = CharCliPlayerGetAgent();
    if (own == AgentId{} || (isEquipment && !CharCliPlayerIsForMatches()))
        return;
    if (GamePost(IsTemplateOpen{.kind = kind}).answer)
        GamePost(TemplateClose{kind});
    else if (kind == MANAGE)
        GamePost(TemplatesWanted{SKILLS_FIRST});
    else if (kind < MANAGE)
        GamePost(TemplateLoadWanted{isEquipment, own});
    else
        GamePost(TemplateSaveWanted{isEquipment, own});
}

// An open inventory takes the key itself.
void GmControl::OpenBag(const KeyPress& press)
{
    if (!FrIsValid(GmWindowFind(GmWindow::INVENTORY)) && !MsCliHasFixedSkills())
        FrSendMessage(GmWindowOpen(GmWindow::INVENTORY), InvShowBagMsg{press.number});
}

void GmControl::ToggleMatchItems(const KeyPress&)
{
    if (CharCliPlayerIsForMatches() && MsCliGetInstanceKind() == InstanceKind::TOWN)
        GmWindowToggle(GmWindow::PVP_ITEM_CREATE);
}

// --- Names and choices by keys ---

uint32_t GmControl::FilterOf(Group group) const
{
    constexpr uint32_t FRIENDS =
        FILTER_FRIENDS | FILTER_ANIMALS | FILTER_ALLIES | FILTER_NPCS | FILTER_THINGS | FILTER_NPCS_LAST;
    const bool isField = MsCliGetInstanceKind() == InstanceKind::FIELD;
    switch (group)
    {
    case Group::FOES:
        return isField ? FILTER_ENEMIES | FILTER_NO_DEAD_ENEMIES : FILTER_FRIENDS | FILTER_NOT_VIEW_AGENT;
    case Group::FRIENDS:
        return !isField        ? FILTER_NPCS | FILTER_HENCHMEN | FILTER_THINGS
               : m_isObserving ? FRIENDS
                               : FRIENDS | FILTER_NOT_VIEW_AGENT;
    case Group::THINGS:
        return FILTER_THINGS | FILTER_NOT_RESERVED;
    }
    return 0;
}

void GmControl::UpdateNames()
{
    uint32_t filter = 0;
    for (const Group group : {Group::FOES, Group::FRIENDS})
        if (m_named[size_t(group)])
            filter |= FilterOf(group);
    AvManagerSetTagFilter(filter);
}

void GmControl::Cycle(Group group, bool isForward)
{
    const uint32_t filter = FilterOf(group) & ~NotChosen(group);
    isForward ? AvSelectTargetNext(filter) : AvSelectTargetPrevious(filter);
    WatchTarget();
}

// Whoever watches a match sees whom the keys have chosen, as after a click.
void GmControl::WatchTarget()
{
    if (const AgentId target = AvSelectGetTarget(); m_isObserving && AvAgentIsValid(target))
        Select(target, AvCharGetPlayerNumber(target));
}

// By windows and keys alike: everybody hears of it, and this view, too.
void ChooseMemberOf(const PyCliRosterEntry& entry)
{
    if (entry.player != PlayerId{})
        GamePost(PlayerChosen{CHOSEN_ONLY, entry.player});
    else
        GamePost(AgentChosen{CHOSEN_ONLY, entry.agent});
}

void GmControl::ChooseInParty(uint32_t place)
{
    const std::span<const PyCliRosterEntry> members = PyCliRosterGet({});
    if (place < members.size())
        ChooseMemberOf(PyCliRosterEntry(members[place]));
}

void GmControl::CycleParty(int32_t step)
{
    const std::span<const PyCliRosterEntry> members = PyCliRosterGet({});
    const auto count = static_cast<int32_t>(members.size());
    const bool isDead = AvCharGetFlags(CharCliPlayerGetAgent()) & CHAR_DEAD;
    const auto agentOf = [](const PyCliRosterEntry& entry)
    { return entry.player != PlayerId{} ? CharCliPlayerGetAgentId(entry.player) : entry.agent; };
    const AgentId now = isDead ? AvGetViewAgent() : AvSelectGetTarget();
    const auto found = std::ranges::find(members, now, agentOf);
    const int32_t start = found != members.end() ? static_cast<int32_t>(found - members.begin())
                          : step > 0             ? -1
                                                 : count;
    for (int32_t i = 1; i <= count; ++i)
    {
        const PyCliRosterEntry& entry = members[static_cast<size_t>((start + i * step + 2 * count) % count)];
        if (isDead || AvAgentIsValid(agentOf(entry)))
            return ChooseMemberOf(PyCliRosterEntry(entry));
    }
}

// What was called last and still stands: nobody takes a call back.
void GmControl::ChooseMarked(const KeyPress&)
{
    const auto stands = [](AgentId agent) { return AvAgentIsValid(agent) && !(AvCharGetFlags(agent) & CHAR_DEAD); };
    uint32_t calls = 0;
    const PyCliPlayer* caller = PyCliGetMarkedPlayer(calls);
    while (caller && !stands(AgentId{caller->mark}))
        caller = PyCliGetMarkedPlayer(++calls);
    if (caller)
        GamePost(AgentChosen{CHOSEN_ONLY, AgentId{caller->mark}});
}

void GmControl::ChooseOwn(const KeyPress&)
{
    if (const AgentId own = CharCliPlayerGetAgent(); AvAgentIsValid(own))
        AvSelectSetTarget(own);
}

// --- The mouse ---

void GmControl::Press(const FrPressMsg& in)
{
    if (CiCliIsRunning() || MpWorldIsOpen())
        return;
    if (in.button != OsMouseButton::LEFT)
    {
        const uint32_t other = in.button == OsMouseButton::RIGHT ? FR_MOUSE_MIDDLE : FR_MOUSE_RIGHT;
        if (!(in.held & other))
        {
            GmCamSetRequest(GmCamRequest::TURNING, true);
            FrMouseBeginRelative(in.button);
        }
        // Whoever presses both at once hits either first.
        const bool isSecond = in.button == OsMouseButton::RIGHT && in.held & FR_MOUSE_LEFT;
        if (isSecond && !m_clickLeads && !m_isObserving)
            GmWalkMouseWalkBegin();
    }
    else if (in.held == FR_MOUSE_LEFT)
    {
        // First, as a press sets keys going that are held, and what the click does may stop them.
        if (!m_isObserving)
            GmWalkSetMouseButtons(in.held, true);
        ClickWorld(in);
        return;
    }
    else if (!m_isObserving)
    {
        GmWindowClosePersons();
        GmWalkMouseWalkBegin();
    }
    if (!m_isObserving)
        GmWalkSetMouseButtons(in.held, true);
}

void GmControl::Release(const FrReleaseMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        GmCamSetRequest(GmCamRequest::TURNING, false);
    else if (!m_isObserving)
        GmWalkOnPrimaryRelease();
    if (!m_isObserving)
        GmWalkSetMouseButtons(in.held, false);
}

void GmControl::Move(const FrMouseMoveMsg& in)
{
    if (!m_isObserving && m_clicksWalk)
        GmWalkOnMouseMove({in.x, in.y});
}

void GmControl::Wheel(const FrWheelMsg& in)
{
    constexpr int32_t NOTCH = 120;
    if (!CiCliIsRunning() && !MpWorldIsOpen())
        GmCamWheel(in.delta / NOTCH);
}

void GmControl::ClickWorld(const FrMouse& in)
{
    constexpr uint32_t ALL_KEYS = 0x7;
    constexpr MapId NO_WALKING{467};
    if (!std::isfinite(in.x) || !std::isfinite(in.y))
        return;
    m_clickLeads = false;
    GmWindowClosePersons();
    FrSetKeyFocus({});
    GmCamAim();
    const Vec2 point = {in.x, in.y};
    if (in.modifiers == ALL_KEYS && MsCliMayFilm())
    {
        if (const AgentId agent = EvtRecall(FourCc("foll"), AvPickAgent(AV_KIND_CHARACTER, point));
            AvAgentIsValid(agent))
            GmCamFollowAgent(agent);
        return;
    }
    constexpr uint32_t OTHERS = FILTER_UNDER_MOUSE | FILTER_NOT_VIEW_AGENT;
    const auto pick = [&] { return AvPickAgent(m_isObserving ? FILTER_UNDER_MOUSE : OTHERS, point); };
    // The second click of two means what the first one met: the view moves as soon as one sets out, and items are taken.
    const bool isSame = in.isDouble && m_clicked != AgentId{};
    const AgentId agent = m_clicked = EvtRecall(FourCc("pick"), isSame ? m_clicked : pick());
    if (AvAgentIsValid(agent))
        GamePost(AgentChosen{CHOSEN_BY_CLICK | (in.isDouble ? CHOSEN_TWICE : 0u), agent});
    else if (!isSame && !m_isObserving && !m_selectsOnly && m_clicksWalk && MsCliGetMapId() != NO_WALKING)
    {
        m_clickLeads = true;
        GmCamNoteActionMove();
        GmWalkClickToMove(point);
    }
}

// --- Who is chosen, and what is done then ---

void GmControl::ChoosePlayer(const PlayerChosen& in)
{
    Choose({in.flags, CharCliPlayerGetAgentId(in.player)}, in.player);
}

// Names move with the view and with each other: the second click of two means whom the first one met here, too.
void GmControl::ChooseAgent(const AgentChosen& in)
{
    const AgentId agent = in.flags & CHOSEN_TWICE && AvAgentIsValid(m_clicked) ? m_clicked : in.agent;
    Choose({in.flags, agent}, AvCharGetPlayerNumber(agent));
}

// Members of the party may be too far away to be seen, and can be followed all the same.
void GmControl::Choose(const AgentChosen& in, PlayerId player)
{
    Select(in.agent, player);
    if (in.flags & CHOSEN_BY_CLICK)
    {
        m_clicked = in.agent;     // perhaps by its name
        GmCamNoteMoveOrder();
    }
    if (!(in.flags & CHOSEN_ONLY))
        Interact(in.agent, false, in.flags);
}

void GmControl::Select(AgentId agent, PlayerId player)
{
    if (AvAgentIsValid(agent))
        AvSelectSetTarget(agent);
    if (m_selectsOnly)
        return;
    if (GmPlayerIsOnOwnSide(player))
        CharCliFollowPlayer(player);
    else if (GmAgentIsOnOwnSide(agent))
        CharCliFollowAgent(agent);
}

// Friends are only chosen by a click; whatever else can be done with them takes a second one, or a key.
void GmControl::Interact(AgentId agent, bool goes, uint32_t flags)
{
    const bool isClicked = flags & CHOSEN_BY_CLICK && !(flags & CHOSEN_TWICE);
    const AgentId own = CharCliPlayerGetAgent();
    if (m_isObserving || !AvAgentIsValid(agent))
        return;
    if (!m_selectsOnly && (m_clicksAct || !isClicked) && own != AgentId{} && agent != own &&
        !(AvCharGetFlags(own) & CHAR_DEAD))
    {
        if (isClicked && AvAgentGetKind(agent) == AV_KIND_CHARACTER && AvCharGetAllegiance(agent) != Allegiance::ENEMY)
            return;
        GmCoreAction action = GmCoreActionGetDefault(agent);
        if (goes && action != GmCoreAction::TRADE)
            action = GmCoreAction::GO_TO;
        if (action != GmCoreAction::NONE)
        {
            if (action == GmCoreAction::ATTACK && m_clicksAct && IsRepeated())
                GamePost(HintWanted{HINT_OF_CLIENT, CodedText(TEXT_ONE_CLICK_IS_ENOUGH), 0, 15000, HINT_PLAIN});
            if (flags & CHOSEN_BY_CLICK)
            {
                m_clickLeads = true;
                GmCamNoteActionMove();
            }
            return GmCoreActionPerform(action, agent, isClicked);
        }
    }
    if (!isClicked && GmIsActionKeyHeld())
        GmCoreActionCall(agent);
}

// On maps for beginners, who think that each blow takes a click.
bool GmControl::IsRepeated()
{
    constexpr uint32_t KINDS = 1 << MISSION_FOR_TWO_PARTIES | 1 << MISSION_CHALLENGE, NOT_THERE = MISSION_HAS_MATCHES;
    constexpr float MANY = 5;
    const ConstMission& map = ConstMissionGet(MsCliGetMapId());
    if (!(KINDS >> map.kind & 1) || map.flags & NOT_THERE || ++m_repeats < MANY)
        return false;
    m_repeats = 0;
    return true;
}

constexpr FrRow<GmControl> ROWS[] = {
    FrOn<FrCreateMsg, &GmControl::Create>,
    FrOn<FrDestroyMsg, &GmControl::End>,
    FrHear<FrUpdateMsg, &GmControl::Update>,
    // keys
    FrOn<FrKeyDownMsg, &GmControl::KeyDown>,
    FrOn<FrKeyUpMsg, &GmControl::KeyUp>,
    FrOn<GmControlBindKeysMsg, &GmControl::BindAnew>,
    FrHear<ServerOptionsChanged, &GmControl::BindAnew>,
    // the mouse
    FrOn<FrPressMsg, &GmControl::Press>,
    FrOn<FrReleaseMsg, &GmControl::Release>,
    FrOn<FrMouseMoveMsg, &GmControl::Move>,
    FrOn<FrMouseLookMsg, &GmControl::Look>,
    FrOn<FrWheelMsg, &GmControl::Wheel>,
    FrOn<FrDragOverMsg, &GmControl::JudgeFlag>,
    FrOn<FrDropMsg, &GmControl::DropFlag>,
    // what comes of both
    FrHear<IsSkillToggleHeld, &GmControl::TellToggleKey>,
    FrHear<AgentChosen, &GmControl::ChooseAgent>,
    FrHear<PlayerChosen, &GmControl::ChoosePlayer>,
    FrHear<FlagChanged, &GmControl::ChangeFlag>,
    FrHear<ControlGained, &GmControl::TakeControl>,
    FrHear<CinematicStarted, &GmControl::BeginScene>,
};
}

constinit const FrClass GmControlProc = {.rows = ROWS, .base = &GmWorldProc};
