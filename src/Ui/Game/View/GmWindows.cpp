#include "Ui/Game/View/GmWindows.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/ControlEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PrefEvents.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/GrDev.h"
#include "Net/Client/GcApi.h"
#include "Text/Const/ConstKey.h"
#include "Ui/Game/Map/MpWorld.h"
#include "Ui/Game/Menu/GmStartMenu.h"
#include "Ui/Game/Menu/GmStartMenuBar.h"
#include "Ui/Game/Menu/GmStartMenuIcon.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/View/GmParties.h"
#include "Ui/Game/View/GmSounds.h"
#include "Ui/Game/View/GmTags.h"
#include "Ui/Game/View/GmWindowTable.h"
#include "Ui/GameControls/UiCtlDistrict.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiFrameQueue.h"
#include "Ui/Shell/UiApi.h"

#include <array>
#include <vector>

namespace
{
// A server may want a window by the thousand, each time with something else in it.
constexpr uint8_t MOST_IN_A_FRAME = 4;
constinit std::array<uint8_t, size_t(GmWindow::COUNT)> s_opened = {};     // since the last frame

bool IsNow(GmHudWhen when)
{
    return when == GmHudWhen::ALWAYS || (when == GmHudWhen::OBSERVING) == MsCliIsObserving();
}
bool IsWanted(const GmHudRow& row)
{
    return IsNow(row.when) && (!row.isWanted || row.isWanted());
}
bool StaysShown(const GmHudRow& row)
{
    return row.staysShown && IsNow(*row.staysShown);
}

PrWindow PlaceOf(const GmHudRow& row)
{
    return MsCliIsObserving() ? row.observerPlace : row.place;
}

// Where the player last put it. A direction in which it can't be resized is left to the window.
void ApplyPlace(FrameId frame, PrWindow place, bool keepsWidth, bool keepsHeight)
{
    if (place == PR_WINDOW_NONE)
        return;
    PrWindowPlacement stored;
    PrGetWindowPlacement(place, &stored);
    FrPlacementRecord record;
    PrWindowPlacementToFrame(stored, &record);
    FrSetPlacementRecord(frame, record);
    if (!keepsWidth)
        FrSetWidth(frame, 0);
    if (!keepsHeight)
        FrSetHeight(frame, 0);
}

// A window that was moved keeps its distance to the left, which isn't where one wants it on a wider screen.
void KeepNearRight(FrameId frame)
{
    const auto [position, size, parent, anchors] = FrGetMetrics(frame);
    const uint32_t nearest =
        PrChooseAnchors({position.x, position.y}, {size.width, size.height}, {parent.width, parent.height});
    constexpr uint32_t BOTH = FR_ANCHOR_LEFT | FR_ANCHOR_RIGHT;
    if (!(nearest & FR_ANCHOR_RIGHT) || (anchors & BOTH) != FR_ANCHOR_LEFT)
        return;
    FrPlacementRecord record = FrGetPlacementRecord(frame);
    record.anchors ^= BOTH;
    record.left = parent.width - record.left;
    record.right = parent.width - record.right;
    FrSetPlacementRecord(frame, record);
}

void ApplyHudPlace(FrameId view, const GmHudRow& row)
{
    const FrameId frame = FrGetChild(view, uint32_t(row.child));
    const PrWindow place = PlaceOf(row);
    if (!FrIsValid(frame) || place == PR_WINDOW_NONE)
        return;
    ApplyPlace(frame, place, true, true);     // by default that of the form
    if (row.child == GmChild::START_MENU)
        FrSetSize(frame, FrMeasure(frame));     // whatever is stored: with it the player puts all others back
    // Whoever writes in a chat that is hidden else sees it until the end.
    const bool isWriting = row.child == GmChild::CHAT && FrIsAncestor(frame, FrGetKeyFocus());
    GmViewShow(row.child, StaysShown(row) || isWriting || PrIsWindowVisible(place), GmHiddenBy::PLACEMENT);
}

// Its title, and the key that opens it.
void Label(FrameId frame, const GmWindowRow& row)
{
    if (row.title != TEXT_NONE)
        FrSetLabel(frame, row.title);
    if (row.key)
        if (const uint32_t key = FrKeyMapFind(row.key); key < KEY_CODES)
            FrSetShortcutText(frame, ConstKeyGetName(key));
}

// Those that were open when the player left come back without a sound.
bool s_isHeard = false;
void PlayOpened(bool isOpened)
{
    if (s_isHeard)
        UiPlaySound(isOpened ? UI_SOUND_OPENED : UI_SOUND_CLOSED, true);
}

// A window has the keys when it opens, and when the player clicks into it. When another one in front of it goes, such as
// the loading screen or a notice, it only gets back what that one had taken: the player may have left its fields since.
class KeepsKeys : public CtlInstance
{
public:
    FrFlow Activate(const FrActivateMsg& in)
    {
        if (!in.isActive)
            m_hadKeys = HasKeys();
        return in.isActive && !(m_hadKeys && FrIsDestroying(s_endsWithKeys)) ? FrFlow::STOP : FrFlow::GO_ON;
    }
    void HearOwn(const FrOwnNoteMsg& in)
    {
        if (in.As<FrDestroyedNote>() && HasKeys())
            s_endsWithKeys = Frame();
    }

private:
    bool HasKeys() const { return FrIsAncestor(Frame(), FrGetKeyFocus()); }

    static inline FrameId s_endsWithKeys{};     // by now its fields are gone, and nobody has them
    bool m_hadKeys = false;
};
constexpr FrRow<KeepsKeys> KEYS_ROWS[] = {
    FrOn<FrActivateMsg, &KeepsKeys::Activate>,
    FrOn<FrOwnNoteMsg, &KeepsKeys::HearOwn>,
};
constinit const FrClass KEYS = {.rows = KEYS_ROWS};

FrameId Create(GmWindow window, const FrParam& parameter)
{
    const FrameId view = GmViewGetFrame();
    const GmWindowRow& row = GmWindowGetRow(window);
    const uint32_t child = GmChildId(window);
    const FrameId frame =
        FrCreate(view, {.id = child,
                        .proc = row.proc,
                        .style = FR_STYLE_WINDOW | (row.flags & GM_WINDOW_MODAL ? uint32_t(FR_STYLE_MODAL) : 0),
                        .parameter = parameter,
                        .name = row.name});
    if (!FrIsValid(frame))
        return {};
    FrHandlerPush(frame, &KEYS);
    FrSetMouseMask(frame, FR_MOUSE_DROP);     // nothing falls through it to the ground
    FrShow(frame, !GmViewIsHidden(GmChild(child)));
    UiCtlDlgDress(frame, row.title != TEXT_NONE ? CodedText(row.title) : CodedText(), row.skin);
    Label(frame, row);
    FrFormApplyTo(frame, u"GmView-Dialog");
    if (row.place != PR_WINDOW_NONE && !PrIsWindowPlacementDefault(row.place))
        ApplyPlace(frame, row.place, row.skin & UI_CTL_DLG_WIDTH, row.skin & UI_CTL_DLG_HEIGHT);
    PlayOpened(true);
    return frame;
}

void Remember(GmWindow window, bool isOpen)
{
    const GmWindowRow& row = GmWindowGetRow(window);
    if (row.flags & GM_WINDOW_REMEMBERED && row.place != PR_WINDOW_NONE)
        PrSetWindowVisible(row.place, isOpen);
}

class GmWindows : public CtlInstance
{
public:
    void Create()
    {
        BeginFrame();
        for (const GmHudRow& row : GmHudGetRows())
        {
            if (!IsWanted(row))
                continue;
            const bool isQueue = row.proc == &UiFrameQueueProc;
            const uint32_t style = row.style | (MsCliGetInstanceKind() == InstanceKind::TOWN ? row.townStyle : 0);
            const FrameId frame = FrCreate(Frame(), {.id = uint32_t(row.child),
                                                     .proc = row.proc,
                                                     .style = isQueue ? 0 : style,
                                                     .parameter = isQueue ? row.style : 0,
                                                     .name = row.name});
            FrSetLabel(frame, row.label);
            FrSetDrawOrder(frame, row.order);
        }
        FrFormApply(Frame(), u"GmView");
        FrHandlerPush(Frame(), &GmSoundsProc);
        TellOwn();
        TellDistrict();
        AvTagsTell();
        for (const GmHudRow& row : GmHudGetRows())
            ApplyHudPlace(Frame(), row);
        AddIcons();
    }
    // Those that were open when the player left. They lie above what the view itself shows.
    void OpenRemembered()
    {
        s_isHeard = false;
        const FrameId focus = FrGetKeyFocus();
        if (MsCliIsObserving())
            Remember(GmWindow::OBSERVE_SELECT, false);     // the match is found
        for (uint32_t entry = 0; entry < GM_START_ENTRIES; ++entry)
            if (const GmWindow window = GmStartMenuGetWindow(entry);
                window != GmWindow::COUNT && GmStartMenuIsAvailable(entry))
                if (const GmWindowRow& row = GmWindowGetRow(window);
                    row.flags & GM_WINDOW_REMEMBERED && PrIsWindowVisible(row.place))
                    GmWindowOpen(window);
        // Keys are the game's until the player chooses a field, unless he was writing when the last map went, or still does.
        const bool isWriting = FrIsAncestor(Child(uint32_t(GmChild::CHAT)), focus) || !FrIsAncestor(Frame(), focus);
        FrSetKeyFocus(isWriting ? focus : FrameId{});
        s_isHeard = true;
    }
    void Place()
    {
        const bool isFull = GrDeviceGetSettingBank(nullptr) == GrBank::FULL_SCREEN;
        FrFormApply(Frame(), isFull ? u"GmView-FullScreen" : u"GmView-Windowed");
    }

    // Those that are about the own character.
    void TellOwn()
    {
        constexpr GmChild ABOUT_OWN[] = {GmChild::SKILL_BAR, GmChild::ENERGY, GmChild::HEALTH, GmChild::EFFECTS,
                                         GmChild::SKILL_UPKEEP};
        for (const GmChild child : ABOUT_OWN)
            FrSendMessage(Child(uint32_t(child)), GmAgentMsg{CharCliPlayerGetAgent()});
    }

    void TellDistrict()
    {
        FrSendMessage(Child(uint32_t(GmChild::DISTRICT)),
                      UiCtlDistrictMsg{{MsCliGetMapId(), static_cast<int32_t>(GcGetDistrictRegion()),
                                        MsCliGetDistrictRegion(), static_cast<uint32_t>(MsCliGetDistrictNumber())}});
    }

    // --- The player moves and closes them ---
    void StorePlace(const DialogMoved& in)
    {
        const uint32_t child = FrGetChildId(in.frame);
        const uint32_t number = child - uint32_t(GmChild::FIRST_WINDOW);
        if (FrGetParent(in.frame) != Frame())
            return;
        const PrWindow place = child == uint32_t(GmChild::PARTY)    ? PR_WINDOW_PARTY
                               : number < uint32_t(GmWindow::COUNT) ? GmWindowGetRow(GmWindow(number)).place
                                                                    : PR_WINDOW_NONE;
        if (place == PR_WINDOW_NONE)
            return;
        KeepNearRight(in.frame);
        PrWindowPlacement placement;
        PrWindowPlacementFromFrame(place, FrGetPlacementRecord(in.frame), &placement);
        PrSetWindowPlacement(place, placement);
    }
    void ChangePlace(const PlacementChanged& in)
    {
        for (const GmHudRow& row : GmHudGetRows())
            if (PlaceOf(row) == in.row)
                ApplyHudPlace(Frame(), row);
    }
    void ListParts(CustomTableAsked& in)
    {
        constexpr uint32_t FIRST_HANDLE = 1000;
        m_parts.clear();
        for (const GmHudRow& row : GmHudGetRows())
            if (PlaceOf(row) != PR_WINDOW_NONE)
                m_parts.push_back({uint32_t(row.child), PlaceOf(row), StaysShown(row)});
        in = {.view = Frame(), .parts = m_parts, .firstHandle = FIRST_HANDLE};
    }
    void Hear(const FrNotifyMsg& in)
    {
        const uint32_t number = in.child - uint32_t(GmChild::FIRST_WINDOW);
        if (in.As<FrCloseNote>() && in.child == uint32_t(GmChild::PARTY))
            PlayOpened(false);
        else if (in.As<FrCloseNote>() && number < uint32_t(GmWindow::COUNT))
        {
            Remember(GmWindow(number), false);
            PlayOpened(false);
        }
        else if (const uint32_t entry = in.child - uint32_t(GmChild::FIRST_START_BUTTON); entry < GM_START_ENTRIES)
            HearIcon(entry, in);
    }

    // --- The start menu, and its icons on the screen ---
    void AddIcons()
    {
        for (uint32_t entry = GM_START_ENTRIES; entry-- > 0;)
            if (GmStartMenuIsVisible(entry) && GmStartMenuHasShortcut(entry) && !FrIsValid(Child(IconOf(entry))))
                GmStartMenuRestoreShortcut(entry, Frame(), IconOf(entry));
    }
    void TakeIcon(FrDragOverMsg& in)
    {
        if (in.As<GmDragMenuEntry>())
            in.answer = GM_DRAG_TO_SCREEN;
    }
    void PlaceIcon(const GmStartMenuDropped& in)
    {
        GmStartMenuPlaceShortcut(in.entry, Frame(), IconOf(in.entry), in.position);
    }
    void HearIcon(uint32_t entry, const FrNotifyMsg& in)
    {
        if (in.As<CtlClicked>())
            ChooseEntry({entry});
        else if (const auto* moved = in.As<GmStartIconMoved>())
            PlaceIcon({entry, moved->position});
        else if (in.As<GmStartIconRemoved>())
            GmStartMenuRemoveShortcut(entry, Frame(), IconOf(entry));
    }
    void ChooseEntry(const GmStartMenuChosen& in)
    {
        if (!GmStartMenuIsAvailable(in.entry))
            return;
        if (const GmWindow window = GmStartMenuGetWindow(in.entry); window != GmWindow::COUNT)
            GmWindowToggle(window);
        else if (in.entry == GM_START_WORLD_MAP)
            MpWorldToggle();
        else if (in.entry == GM_START_LOG_OUT)
            GamePost(LogOutWanted{});
        else if (in.entry == GM_START_OPTIONS)
            GamePost(OptionsWanted{});
        else if (in.entry == GM_START_PARTY)
            GmPartyToggle();
        else if (in.entry == GM_START_LEAVE_MATCH)
            GmObservingToggle();
    }
    void CloseWorldMap() { MpWorldToggle(); }
    void BeginFrame() { s_opened = {}; }
    void ChangeKeys()
    {
        for (uint32_t i = 0; i < uint32_t(GmWindow::COUNT); ++i)
            if (const FrameId frame = GmWindowFind(GmWindow(i)); FrIsValid(frame))
                Label(frame, GmWindowGetRow(GmWindow(i)));
    }

private:
    static uint32_t IconOf(uint32_t entry) { return uint32_t(GmChild::FIRST_START_BUTTON) + entry; }

    std::vector<CustomPart> m_parts;     // that the options list
};

constexpr FrRow<GmWindows> ROWS[] = {
    FrOn<FrCreateMsg, &GmWindows::Create>,
    FrOn<FrReadyMsg, &GmWindows::OpenRemembered>,
    FrOn<FrLayoutMsg, &GmWindows::Place>,
    FrOn<FrNotifyMsg, &GmWindows::Hear>,
    FrHear<FrUpdateMsg, &GmWindows::BeginFrame>,
    FrHear<FrKeyMapMsg, &GmWindows::ChangeKeys>,
    FrHear<ControlGained, &GmWindows::TellOwn>,
    FrHear<DistrictChanged, &GmWindows::TellDistrict>,
    FrHear<DialogMoved, &GmWindows::StorePlace>,
    FrHear<PlacementChanged, &GmWindows::ChangePlace>,
    FrFrom<uint32_t(GmChild::WORLD_MAP), MpWorldGivenUp, &GmWindows::CloseWorldMap>,
    FrHear<CustomTableAsked, &GmWindows::ListParts>,
    // the start menu
    FrFrom<uint32_t(GmChild::START_MENU), GmStartMenuChosen, &GmWindows::ChooseEntry>,
    FrFrom<uint32_t(GmChild::START_MENU), GmStartMenuDropped, &GmWindows::PlaceIcon>,
    FrOn<FrDragOverMsg, &GmWindows::TakeIcon>,
    FrHear<ServerOptionsChanged, &GmWindows::AddIcons>,
};
}

constinit const FrClass GmWindowsProc = {.rows = ROWS, .base = &GmTagsProc};

void GmWindowRestorePlace(FrameId window, PrWindow place)
{
    if (!PrIsWindowPlacementDefault(place))
        ApplyPlace(window, place, true, false);
}

FrameId GmWindowFind(GmWindow window)
{
    return FrGetChild(GmViewGetFrame(), GmChildId(window));
}

FrameId GmWindowOpen(GmWindow window)
{
    const FrameId open = GmWindowFind(window);
    if (!FrIsValid(open))
        return GmWindowOpen(window, {});
    Remember(window, true);
    FrActivate(open);
    return open;
}

FrameId GmWindowOpen(GmWindow window, const FrParam& parameter)
{
    if (!FrIsValid(GmViewGetFrame()) || s_opened[size_t(window)] == MOST_IN_A_FRAME)
        return {};
    ++s_opened[size_t(window)];
    Remember(window, true);
    FrDestroy(GmWindowFind(window));
    return Create(window, parameter);
}

void GmWindowClose(GmWindow window)
{
    const FrameId open = GmWindowFind(window);
    if (!FrIsValid(open))
        return;
    Remember(window, false);
    FrDestroy(open);
    PlayOpened(false);
}

void GmWindowClosePersons()
{
    GmWindowClose(GmWindow::NPC_INTERACT);
    GmWindowClose(GmWindow::MERCHANT);
}

void GmWindowCloseAll()
{
    for (uint32_t i = 0; i < uint32_t(GmWindow::COUNT); ++i)
        if (GmWindow(i) != GmWindow::TRADE)
            FrClose(GmWindowFind(GmWindow(i)));
}

void GmWindowToggle(GmWindow window)
{
    if (FrIsValid(GmWindowFind(window)))
        GmWindowClose(window);
    else
        GmWindowOpen(window);
}
