#include "Ui/Game/Chat/GmChat.h"

#include "AgentView/AvApi.h"
#include "Client/Chat/CtChat.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/ChatEvents.h"
#include "Events/GuildEvents.h"
#include "Events/WindowEvents.h"
#include "Net/Client/GcApi.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrApi.h"
#include "Text/ActionNames.h"
#include "Text/Rules/GmChatText.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlEditAutoComplete.h"
#include "Ui/Game/Chat/GmChatEdit.h"
#include "Ui/Game/Chat/GmChatLine.h"
#include "Ui/Game/Chat/GmChatLog.h"
#include "Ui/Game/Chat/GmChatTabs.h"
#include "Ui/Game/Shared/Window/GmChild.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiUrl.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

namespace
{
using enum GmChatTab;

enum : uint32_t
{
    MODE,
    MESSAGE,
    NAME,
    FILTERS,
    LOG,
    TABS
};
constexpr uint32_t MESSAGE_STYLE = CTL_EDIT_IME | CTL_EDIT_KEEPS_SELECTION;
constexpr uint32_t NAME_STYLE = CTL_EDIT_IME | CTL_EDIT_LETTERS | CTL_EDIT_CAPITALS | CTL_EDIT_SINGLE_SPACES |
                                CTL_EDIT_DIGITS | CTL_EDIT_OFFERS_ALL;
constexpr FrChild CHILDREN[] = {
    {MODE, u"BtnStateSwitch", &GmChatBtnProc, CTL_BTN_ON_PRESS},
    {MESSAGE, u"EditMessage", &UiCtlEditProc, MESSAGE_STYLE},
    {NAME, u"EditName", &UiCtlAutoCompleteSkinProc, NAME_STYLE},
    {FILTERS, u"Filters", &GmChatFiltersProc},
    {LOG, u"Log", &GmChatLogProc},
    {TABS, u"Tabs", &GmChatPageProc},
};

enum class Needs : uint8_t
{
    NOTHING,
    PLAYING,     // whoever watches a match writes to the others who do
    GUILD
};
struct Tab
{
    GmChatTab tab;
    TextId text, observerText;
    uint32_t key;     // with Shift, while nobody writes
    Needs needs = Needs::NOTHING;
};
constexpr Tab TABS_IN_ORDER[] = {
    {ALL, TEXT_TAB_ALL, TEXT_TAB_ALL, KEY_0 + 1, Needs::PLAYING},
    {GUILD, TEXT_TAB_GUILD, TEXT_TAB_GUILD, KEY_0 + 2, Needs::GUILD},
    {TEAM, TEXT_TAB_PARTY, TEXT_TAB_TEAM, KEY_0 + 3},
    {TRADE, TEXT_TAB_TRADE, TEXT_TAB_TRADE, KEY_0 + 4, Needs::PLAYING},
    {ALLIANCE, TEXT_CHANNEL_ALLIANCE, TEXT_CHANNEL_ALLIANCE, KEY_0 + 5, Needs::GUILD},
    {WHISPER, TEXT_TAB_WHISPER, TEXT_TAB_WHISPER, KEY_APOSTROPHE},
};

enum : uint32_t     // timers
{
    LEFT_BOX,
    LEFT_GUILD
};
constinit const FrClass NO_PAGE{};     // tabs alone

// While the chat isn't open, the world is seen and clicked through it.
class Glass : public CtlInstance
{
public:
    FrFlow Stop() { return FrFlow::STOP; }
    FrFlow Miss(FrHit& in)
    {
        in.zone = FrZone::NONE;
        return FrFlow::STOP;
    }
};
constexpr FrRow<Glass> GLASS_ROWS[] = {
    FrOn<FrPaintMsg, &Glass::Stop>,
    FrOn<FrBuildMsg, &Glass::Stop>,
    FrOn<FrHitMsg, &Glass::Miss>,
    FrOn<FrEdgeHitMsg, &Glass::Miss>,
};
constinit const FrClass GLASS = {.rows = GLASS_ROWS};

class Chat : public CtlInstance
{
public:
    void Create();
    void Measure(FrMeasureMsg& in) { in.needed = in; }     // as large as the player wants it

    // --- Keys and other windows ---
    void KeyDown(const FrKeyDownMsg& in);
    void BindTabs();
    void Close() { SetState(GmChatMode::CLOSED, m_tab); }
    void Focus()
    {
        if (FrIsShown(Child(NAME)) && GetText(NAME).empty())
            FrSetKeyFocus(Child(NAME));
        else if (FrIsShown(Child(MESSAGE)))
            FrSetKeyFocus(Child(MESSAGE));
    }
    void FocusByKey()
    {
        Reveal(true);
        Focus();
    }
    void TellClosed(GmChatIsClosedMsg& in) { in.isClosed = m_mode == GmChatMode::CLOSED; }
    void Open() { OpenAs(GmChatMode::OPEN); }
    void OpenQuickly() { OpenAs(GmChatMode::QUICK); }
    void WhisperFor(const GmChatWhisperMsg& in)
    {
        Reveal(true);
        Whisper(in.name);
    }
    void Insert(const ChatTextWanted& in);

    // --- The player ---
    void ToggleMode() { SetState(m_mode == GmChatMode::CLOSED ? GmChatMode::OPEN : GmChatMode::CLOSED, m_tab); }
    void ChooseTab(const CtlChanged& in)
    {
        SetState(m_mode, GmChatTab(in.value));
        FrSetKeyFocus(Child(m_tab == WHISPER ? NAME : MESSAGE));
    }
    void WhisperTo(const GmChatNameClicked& in) { Whisper(in.name); }
    void LeaveBox() { FrTimerSet(Frame(), LEFT_BOX, 0); }     // perhaps only for the other one
    void EndLeaving(const FrTimerMsg& in)
    {
        if (in.timer == LEFT_GUILD)
            SetGuild(false);
        else if (!IsWriting() && !CiCliIsRunning())     // the player writes on after a scene
        {
            if (const std::u16string text = GetText(MESSAGE); text.size() == 1 && GmChatTabFind(text.front()))
                Write({});     // or it would lead the next message there, whichever tab is chosen then
            Reveal(false);
            if (!FrIsAncestor(Frame(), FrGetHoverFrame()))     // else the player chooses a tab
                PutAway();
        }
    }
    // Closes a line that was opened for one message, of which nothing is written.
    void PutAway()
    {
        if (m_mode == GmChatMode::QUICK && !IsWriting() && GetText(MESSAGE).empty())
            Close();
    }
    void MessageKey(GmChatEditKey& in);
    void NameKey(GmChatEditKey& in);
    // Words that the box offers come without CtlChanged.
    void EndName()
    {
        ChangeName();
        FrSetKeyFocus(Child(MESSAGE));
    }
    void ChooseBySign(GmChatEditCharacter& in);
    void TypeName(GmChatEditCharacter& in);
    void TypeMessage(GmChatEditCharacter& in);
    // A box that is hidden loses the focus, and may tell of a change before the first tab is chosen: SetState looks at both then.
    // The one for names offers nothing behind a whole name.
    void ChangeName()
    {
        if (m_tab == COUNT)
            return;
        if (const std::u16string typed = GetTypedName(); typed != GetText(NAME) && CtNameIsKnown(typed))
            SetText(NAME, typed);
        UpdateLimit(m_tab);
        Check(m_tab);
    }
    void ChangeMessage()
    {
        if (m_tab != COUNT)
            Check(m_tab);
    }
    void TellColor(GmChatEditAsksColor& in);

    // --- What others bring ---
    void SetNames(const NamesOffered& in) { OfferNames(in.names); }
    void JoinGuild()
    {
        FrTimerKill(Frame(), LEFT_GUILD);
        SetGuild(true);
    }
    void LeaveGuild()     // or only hears of it anew, as in another language
    {
        constexpr float SECONDS = 0.5f;
        FrTimerSet(Frame(), LEFT_GUILD, SECONDS);
    }

    // --- What was typed goes on after the next map ---
    template <uint32_t CHILD, CtDraftBox BOX>
    void KeepDraft()
    {
        const bool hasFocus = FrHasKeyFocus(Child(CHILD));
        const std::u16string text = CHILD == NAME && hasFocus ? GetTypedName() : GetText(CHILD);
        CtDraftSet(BOX, text.c_str(), hasFocus);
        // It stays for the same readers, also where that tab wasn't the player's choice.
        if (CHILD == MESSAGE && (hasFocus || !text.empty()))
            PrSetNumber(PR_NUMBER_CHAT_TAB, uint32_t(m_tab));
    }

private:
    bool IsWriting() const { return FrHasKeyFocus(Child(MESSAGE)) || FrHasKeyFocus(Child(NAME)); }
    std::u16string GetText(uint32_t child) const { return std::u16string(CtlEditGetText(Child(child))); }
    std::u16string GetTypedName() const;
    void SetText(uint32_t child, const std::u16string& text) const
    {
        CtlEditSetText(Child(child), text.c_str());
        const auto end = static_cast<uint32_t>(GetText(child).size());     // a long name isn't taken whole
        FrSendMessage(Child(child), CtlEditSelectMsg{end, end});
    }
    void Write(const std::u16string& message)
    {
        SetText(MESSAGE, message);
        Check(m_tab);
    }
    void OfferNames(std::span<const char16_t> names) const;

    void OpenAs(GmChatMode mode)
    {
        if (m_mode == GmChatMode::CLOSED)
            SetState(mode, m_tab);
    }
    GmChatMode ModeForWriting() const { return m_mode == GmChatMode::CLOSED ? GmChatMode::QUICK : m_mode; }
    void SetState(GmChatMode mode, GmChatTab tab);
    void MakeTabs() const;
    void SetGuild(bool isMember);
    void KeepMeant(GmChatTab tab) const;
    void UpdateTabs() const;
    bool CanUse(GmChatTab tab) const;
    GmChatTab FindUsable(GmChatTab wanted) const;

    void OpenTab(GmChatTab tab);
    void Whisper(const char16_t* name);
    void Recall(const char16_t* line);
    void Enter();
    bool ShowOtherReaders(const std::u16string& message);
    bool Obey(const std::u16string& message) const;
    // Whoever writes sees the chat, though he has hidden it.
    static void Reveal(bool isWriting)
    {
        const PrWindow place = MsCliIsObserving() ? PR_WINDOW_OBSERVER_CHAT : PR_WINDOW_CHAT;
        GmViewShow(GmChild::CHAT, isWriting || PrIsWindowVisible(place), GmHiddenBy::PLACEMENT);
    }
    // Whoever writes on a channel sees it, and what others answer, though he has hidden it.
    static void ShowChannelOf(std::u16string_view line)
    {
        const std::optional<GmChatTab> tab = GmChatTabFind(line.front());
        const uint32_t channel = tab ? GmChatTabGetChannel(*tab) : uint32_t{CHAT_WHISPER};
        if (CtChannelHidden(channel))
            PrSetFlag(PrFlag(CtChannelPreference(channel)), 0);
    }
    void EndInput()
    {
        FrSetKeyFocus({});
        Reveal(false);
        if (m_mode == GmChatMode::QUICK)
            Close();
    }

    void UpdateLimit(GmChatTab tab) const
    {
        FrSendMessage(Child(MESSAGE), CtlEditLimitMsg{GmChatLineGetLimit(tab, GetText(NAME)) + 1});
    }
    void Check(GmChatTab tab);
    static bool HasHint() { return MsCliGetInstanceKind() == InstanceKind::TOWN && PrGetFlag(PR_FLAG_CHAT_HINT); }

    GmChatMode m_mode = GmChatMode::NONE;
    GmChatTab m_tab = COUNT;     // none yet
    uint32_t m_glass = 0;        // a place among the classes
    uint32_t m_problems = 0;     // GmChatProblem, of what is typed
    bool m_isMember = false;     // of a guild
    bool m_hasSent = false;
};

// --- How it is shown ---

void Chat::Create()
{
    FrCreateChildren(Frame(), CHILDREN, u"GmChat");
    for (const uint32_t box : {MESSAGE, NAME})
        FrHandlerPush(Child(box), &GmChatEditHook);
    for (const uint32_t behind : {LOG, TABS})
        FrSetDrawOrder(Child(behind), -1);
    UiTipSetText(Child(MODE), TEXT_CHAT);
    FrSendMessage(Child(NAME), CtlEditLimitMsg{20});
    FrSendMessage(Child(NAME), CtlEditHintMsg{TEXT_TO_WHOM});
    MakeTabs();
    FrHandlerPush(Frame(), &UiCtlFrameArtProc, UI_CTL_FRAME_ART_PLAIN);
    m_glass = FrHandlerPush(Frame(), &GLASS);
    FrSetMouseMask(Frame(), FR_MOUSE_WHEEL);     // over the whole open chat, not only where it scrolls

    const CtDraft message = CtDraftGet(CtDraftBox::MESSAGE), name = CtDraftGet(CtDraftBox::NAME);
    SetText(MESSAGE, message.text);
    SetText(NAME, name.text);
    if (const char16_t* last = CtWhisperPartnerLast(); last && GetText(NAME).empty() && GetText(MESSAGE).empty())
        SetText(NAME, last);
    OfferNames(CtNameListCopy());
    if (message.hasFocus || name.hasFocus)
        FrSetKeyFocus(Child(message.hasFocus ? MESSAGE : NAME));

    m_isMember = GuCliGetOwnGuildId() != GuildId{};
    UpdateTabs();
    const uint32_t storedMode = PrGetNumber(PR_NUMBER_CHAT_STATE), storedTab = PrGetNumber(PR_NUMBER_CHAT_TAB);
    GmChatMode mode = storedMode < uint32_t(GmChatMode::NONE) ? GmChatMode(storedMode) : GmChatMode::CLOSED;
    if (mode == GmChatMode::CLOSED && HasHint())
        mode = GmChatMode::QUICK;
    const bool lacksName =
        GmChatTab(storedTab) == WHISPER && !IsWriting() && GetText(NAME).empty() && GetText(MESSAGE).empty();
    const GmChatTab tab = FindUsable(lacksName ? ALL : GmChatTab(storedTab));
    if (storedTab != uint32_t(tab) && storedTab < uint32_t(COUNT))
        KeepMeant(GmChatTab(storedTab));
    SetState(mode, tab);

    BindTabs();
    FrKeyBind(Frame(), ACTION_COMMAND, FR_KEY_ANY);
}

// Whoever walks by Shift uses skills meanwhile.
void Chat::BindTabs()
{
    const uint32_t use = FrKeyMapGet()[KEY_SHIFT];
    const auto change = use == ACTION_HOLD_SKILLS || use == KEY_SHIFT ? FrKeyBind : FrKeyUnbind;
    for (const Tab& row : TABS_IN_ORDER)
        change(Frame(), row.key, FR_KEY_SHIFT);
}

void Chat::SetState(GmChatMode mode, GmChatTab tab)
{
    if (mode == m_mode && tab == m_tab)
        return;
    const bool isOpen = mode == GmChatMode::OPEN, writes = mode != GmChatMode::CLOSED;
    const bool whispers = tab == WHISPER;
    FrShow(Child(FILTERS), isOpen);
    FrShow(Child(TABS), writes);
    FrShow(Child(MESSAGE), writes);
    FrShow(Child(NAME), writes && whispers);
    FrSendMessage(Child(LOG), GmChatLogActiveMsg{isOpen});
    FrFormApply(Frame(), isOpen ? u"GmChat-Open" : u"GmChat-NotOpen");
    if (writes)
        FrFormApply(Frame(), whispers ? u"GmChat-NameAndMessage" : u"GmChat-MessageOnly");
    FrHandlerReplace(Frame(), m_glass, isOpen ? nullptr : &GLASS);
    FrInvalidate(Frame());

    FrSendMessage(Child(MODE), GmChatBtnModeMsg{mode});
    FrSendMessage(Child(TABS), GmChatPageModeMsg{mode});
    const TextId hint = whispers ? TextId{TEXT_WRITE_WHISPER} : HasHint() ? TextId{TEXT_WRITE_MESSAGE} : TEXT_NONE;
    FrSendMessage(Child(MESSAGE), CtlEditHintMsg{hint == TEXT_NONE ? CodedText() : CodedText(hint)});
    UpdateLimit(tab);
    Check(tab);
    FrInvalidate(Child(MESSAGE));     // its text has the channel's colour
    CtlPageShow(Child(TABS), int32_t(tab));

    if (mode != m_mode && m_mode != GmChatMode::NONE)     // the hint in towns is no choice of the player's
        PrSetNumber(PR_NUMBER_CHAT_STATE, uint32_t(mode));
    if (tab != m_tab && m_tab != COUNT)
        PrSetNumber(PR_NUMBER_CHAT_TAB, uint32_t(tab));
    m_mode = mode;
    m_tab = tab;
}

// --- Tabs ---

void Chat::MakeTabs() const
{
    for (const Tab& row : TABS_IN_ORDER)
        FrIgnoreMouse(CtlPageAdd(Child(TABS), MsCliIsObserving() ? row.observerText : row.text,
                                 {.id = uint32_t(row.tab), .proc = &NO_PAGE}));
}

bool Chat::CanUse(GmChatTab tab) const
{
    const auto row = std::ranges::find(TABS_IN_ORDER, tab, &Tab::tab);
    if (row == std::end(TABS_IN_ORDER))
        return false;
    return row->needs == Needs::NOTHING || (row->needs == Needs::GUILD ? m_isMember : !MsCliIsObserving());
}

GmChatTab Chat::FindUsable(GmChatTab wanted) const
{
    if (CanUse(wanted))
        return wanted;
    for (uint32_t tab = 0; tab < uint32_t(COUNT); ++tab)
        if (CanUse(GmChatTab(tab)))
            return GmChatTab(tab);
    return TEAM;
}

void Chat::UpdateTabs() const
{
    for (const Tab& row : TABS_IN_ORDER)
        if (CanUse(row.tab))
            FrSendMessage(Child(TABS), CtlPageEnableMsg{int32_t(row.tab)});
        else
            FrSendMessage(Child(TABS), CtlPageDisableMsg{int32_t(row.tab)});
}

void Chat::SetGuild(bool isMember)
{
    m_isMember = isMember;
    UpdateTabs();
    const GmChatTab tab = FindUsable(m_tab);
    if (tab != m_tab)
        KeepMeant(m_tab);
    SetState(m_mode, tab);
}

// What was begun on a tab that goes has the channel's sign from then on: without it, others would read it. Whoever has only
// clicked there is about to write.
void Chat::KeepMeant(GmChatTab tab) const
{
    if (const std::u16string line = GmChatLineBuild(tab, GetText(NAME), GetText(MESSAGE)); !line.empty())
        SetText(MESSAGE, line);
    else if (FrHasKeyFocus(Child(MESSAGE)))
        SetText(MESSAGE, {GmChatTabGetSign(tab)});
}

void Chat::OpenTab(GmChatTab tab)
{
    if (!CanUse(tab))
        return;
    if (tab == WHISPER)
        return Whisper(nullptr);
    SetState(ModeForWriting(), tab);
    Write({});
    FrSetKeyFocus(Child(MESSAGE));
}

// Without a name the player is asked for one, and offered the last. Another one that is typed replaces it: behind the name,
// it would be part of a message that the last one reads.
void Chat::Whisper(const char16_t* name)
{
    std::u16string to = name ? CtParseToken(name) : u"";     // the name may belong to a line that ends here
    const uint32_t next = to.empty() ? NAME : MESSAGE;
    if (to.empty())
        to = GetText(NAME);
    if (const char16_t* last = CtWhisperPartnerLast(); last && to.empty())
        to = last;
    SetState(ModeForWriting(), WHISPER);
    SetText(NAME, to);
    UpdateLimit(WHISPER);
    Write({});
    FrSetKeyFocus(Child(next));
}

// --- Keys ---

void Chat::KeyDown(const FrKeyDownMsg& in)
{
    if (in.key == ACTION_COMMAND)
    {
        Reveal(true);
        SetState(ModeForWriting(), m_tab);
        Write(u"/");
        FrSetKeyFocus(Child(MESSAGE));
    }
    else if (const auto row = std::ranges::find(TABS_IN_ORDER, in.key, &Tab::key); row != std::end(TABS_IN_ORDER))
        OpenTab(row->tab);
}

// Before a message, the channel's sign chooses the channel, and isn't typed. That of one that can't be used stays in the
// line: without it others would read what isn't for them.
void Chat::ChooseBySign(GmChatEditCharacter& in)
{
    const std::optional<GmChatTab> tab = GmChatTabFind(in.character);
    in.isTaken = tab && GetText(MESSAGE).empty() && CanUse(*tab);
    if (in.isTaken)
        OpenTab(*tab);
}

// Without the end that the box offers, which is selected, as is what an input method still composes.
std::u16string Chat::GetTypedName() const
{
    const CtlEditGetTextMsg name = FrSendMessage(Child(NAME), CtlEditGetTextMsg{});
    const bool hasOffer = !name.isComposing && name.text != name.selected && name.text.ends_with(name.selected);
    return std::u16string(name.text.substr(0, name.text.size() - (hasOffer ? name.selected.size() : 0)));
}

// A comma ends the name of who hears a whisper, as far as it was typed: "Mira," isn't for Miranda, whom the box offers.
void Chat::TypeName(GmChatEditCharacter& in)
{
    in.isTaken = in.character == GmChatTabGetSign(WHISPER);     // which asks for a name, as this box does
    if (in.isTaken)
        return;
    ChooseBySign(in);
    if (in.character != u',' || GetText(NAME).empty())
        return;
    in.isTaken = true;
    SetText(NAME, GetTypedName());
    EndName();
}
// Blanks before a message say nothing, and would hide the sign behind them.
void Chat::TypeMessage(GmChatEditCharacter& in)
{
    ChooseBySign(in);
    in.isTaken |= in.character == u' ' && GetText(MESSAGE).empty();
}

void Chat::MessageKey(GmChatEditKey& in)
{
    in.isTaken = true;
    switch (in.key)
    {
    case KEY_ESCAPE:
        Write({});
        CtHistoryRewind();
        return EndInput();
    case KEY_ENTER:
    case KEY_PAD_ENTER:
        return Enter();
    case KEY_TAB:
        FrSetKeyFocus(Child(NAME));
        return;
    case KEY_DOWN:
        return Recall(CtHistoryNewer());
    case KEY_UP:
        return Recall(CtHistoryOlder());
    default:
        in.isTaken = false;
    }
}

void Chat::NameKey(GmChatEditKey& in)
{
    in.isTaken = true;
    switch (in.key)
    {
    case KEY_ESCAPE:
        return EndInput();
    case KEY_ENTER:
    case KEY_PAD_ENTER:
        if (GetText(NAME).empty())
            return EndInput();
        [[fallthrough]];
    case KEY_TAB:
        return EndName();
    default:
        in.isTaken = false;
    }
}

void Chat::Recall(const char16_t* line)
{
    if (line)
        Write(line);
}

// --- What is typed ---

void Chat::Enter()
{
    const std::u16string message = GetText(MESSAGE), name = GetText(NAME);
    const std::u16string line = GmChatLineBuild(m_tab, name, message);
    if (m_problems)
        return;
    if (!line.empty() && m_tab == WHISPER && name.empty() && !GmChatLineNamesChannel(message))
        return (void)FrSetKeyFocus(Child(NAME));
    if (!line.empty() && ShowOtherReaders(message))
        return;
    Write({});
    if (!line.empty())
    {
        CtHistoryAdd(message.c_str());
        if (!Obey(message))
        {
            const bool isCommand = message.starts_with(u'/') && AvSelectGetTarget() != AgentId{};
            if (!std::exchange(m_hasSent, true))
                PrSetNumber(PR_NUMBER_CHAT_TAB, uint32_t(m_tab));
            ShowChannelOf(line);
            CommCliSendChat(line.c_str(), isCommand ? AvSelectGetActive() : AgentId{});
            if (HasHint())
            {
                PrSetFlag(PR_FLAG_CHAT_HINT, 0);
                FrSendMessage(Child(MESSAGE), CtlEditHintMsg{});
            }
        }
    }
    CtHistoryRewind();
    EndInput();
}

// A sign that is typed has chosen its tab by now. One that was pasted, or comes first since what stood before it has gone,
// would lead what is for a few to others, while the window still shows those few: the player sees first who would read it.
bool Chat::ShowOtherReaders(const std::u16string& message)
{
    const std::optional<GmChatTab> tab = GmChatTabFind(message.front());
    if (m_tab == ALL || m_tab == TRADE || !tab || !CanUse(*tab))
        return false;
    size_t end = 0;     // of what says who reads it
    if (*tab == WHISPER && (end = message.find(u',')) != message.npos)
        Whisper(message.substr(1, end - 1).c_str());
    else if (*tab != WHISPER && *tab != m_tab)
        SetState(m_mode, *tab);
    else
        return false;
    const std::u16string rest = message.substr(end + 1);
    Write(GmChatLineNamesChannel(rest) ? u' ' + rest : rest);     // it stays on the tab that the player chooses now
    return true;
}

// False for what the server is to hear.
bool Chat::Obey(const std::u16string& message) const
{
    constexpr uint32_t WIKI_LINK = 20;
    const auto [command, argument] = GmChatLineFindCommand(message);
    switch (command)
    {
    case GmChatCommand::DUMP:
        if (MsCliIsStaff())
            CtChatDump();
        return MsCliIsStaff();
    case GmChatCommand::EXAMINE:
        if (!MsCliIsStaff() || AvSelectGetTarget() == AgentId{} || !argument.empty())
            return false;
        GamePost(ExamineTarget{});
        return true;
    case GmChatCommand::TOGGLE_EXAMINE:
        if (MsCliIsStaff())
            GamePost(ExamineToggled{});
        return MsCliIsStaff();
    case GmChatCommand::WIKI:
        if (argument.empty())
            UiOpenUrlById(WIKI_LINK);
        else if (char address[256]; OsUrlWikiSearch(argument.c_str(), sizeof address, address), *address)
            UiOpenUrl(address);
        return true;
    case GmChatCommand::HELP:
        GamePost(HelpWanted{});
        return true;
    case GmChatCommand::NONE:
        break;
    }
    return false;
}

void Chat::Insert(const ChatTextWanted& in)
{
    Reveal(true);
    OpenAs(GmChatMode::OPEN);
    Focus();     // Enter sends it
    const std::u16string text = GetText(MESSAGE) + in.text;
    if (text.size() > GmChatLineGetLimit(m_tab, GetText(NAME)))
        return CommCliShowText(CHAT_ERROR, TEXT_MESSAGE_IS_TOO_LONG);
    Write(text);
}

// Marks what players here couldn't read, or what can't be sent at all.
void Chat::Check(GmChatTab tab)
{
    constexpr uint32_t OPEN_TO_STRANGERS = 1 << CHAT_ALL | 1 << CHAT_PARTY | 1 << CHAT_TRADE;
    const std::u16string typed = GetText(MESSAGE);
    if (!typed.empty())
        tab = GmChatTabFind(typed.front()).value_or(tab);
    const bool allowsAll =
        !(OPEN_TO_STRANGERS >> GmChatTabGetChannel(tab) & 1) || MsCliIsObserving() || MsCliGetChatRule();
    std::vector<char16_t> taken(typed.size() + 1);
    const uint32_t problems = GmChatTextFilter(taken, typed.c_str(), GcGetDistrictRegion(), allowsAll).problems;

    std::vector<uint32_t> marks(typed.size());
    std::ranges::transform(typed, taken, marks.begin(), std::not_equal_to());
    if (std::ranges::find(marks, 1u) == marks.end())
        marks.clear();
    FrSendMessage(Child(MESSAGE), CtlEditMarksMsg{marks});
    if (std::exchange(m_problems, problems) == problems)
        return;
    const TextId warning = problems & GM_CHAT_NO_TEXT        ? TextId{TEXT_CHARACTERS_NOT_SENT}
                           : problems & GM_CHAT_OTHER_SCRIPT ? TextId{TEXT_CHARACTERS_NOT_SHOWN}
                                                             : TEXT_NONE;
    FrSendMessage(Child(MESSAGE), GmChatEditWarningMsg{warning});
}

void Chat::TellColor(GmChatEditAsksColor& in)
{
    const GmChatTab tab = m_problems || GetText(MESSAGE).starts_with(u'/') ? ALL : m_tab;
    const uint32_t channel = GmChatTabGetChannel(tab);
    in.color = tab == ALL || tab == WHISPER ? GmChatChannelTextColor(channel) : GmChatChannelLinkColor(channel);
}

void Chat::OfferNames(std::span<const char16_t> names) const
{
    std::vector<const char16_t*> words;
    for (size_t at = 0; at < names.size(); at += std::u16string_view(&names[at]).size() + 1)
        words.push_back(&names[at]);
    FrSendMessage(Child(NAME), CtlEditWordsMsg{words});
}

constexpr FrRow<Chat> ROWS[] = {
    FrOn<FrCreateMsg, &Chat::Create>,
    FrOn<FrMeasureMsg, &Chat::Measure>,
    FrOn<FrKeyDownMsg, &Chat::KeyDown>,
    FrHear<FrKeyMapMsg, &Chat::BindTabs>,
    // the view's keys and other windows
    FrOn<GmChatCloseMsg, &Chat::Close>,
    FrOn<GmChatFocusMsg, &Chat::FocusByKey>,
    FrOn<GmChatIsClosedMsg, &Chat::TellClosed>,
    FrOn<GmChatOpenMsg, &Chat::Open>,
    FrOn<GmChatQuickMsg, &Chat::OpenQuickly>,
    FrOn<GmChatPutAwayMsg, &Chat::PutAway>,
    FrOn<GmChatWhisperMsg, &Chat::WhisperFor>,
    FrHear<ChatTextWanted, &Chat::Insert>,
    // the player
    FrFrom<MODE, CtlClicked, &Chat::ToggleMode>,
    FrFrom<TABS, CtlChanged, &Chat::ChooseTab>,
    FrFrom<LOG, GmChatNameClicked, &Chat::WhisperTo>,
    FrFrom<MESSAGE, GmChatEditKey, &Chat::MessageKey>,
    FrFrom<MESSAGE, GmChatEditCharacter, &Chat::TypeMessage>,
    FrFrom<MESSAGE, CtlChanged, &Chat::ChangeMessage>,
    FrFrom<MESSAGE, CtlEditLeft, &Chat::LeaveBox>,
    FrFrom<MESSAGE, GmChatEditAsksColor, &Chat::TellColor>,
    FrFrom<MESSAGE, FrDestroyedNote, &Chat::KeepDraft<MESSAGE, CtDraftBox::MESSAGE>>,
    FrFrom<NAME, GmChatEditKey, &Chat::NameKey>,
    FrFrom<NAME, GmChatEditCharacter, &Chat::TypeName>,
    FrFrom<NAME, CtlChanged, &Chat::ChangeName>,
    FrFrom<NAME, CtlEditWordClicked, &Chat::EndName>,
    FrFrom<NAME, CtlEditLeft, &Chat::LeaveBox>,
    FrOn<FrTimerMsg, &Chat::EndLeaving>,
    FrFrom<NAME, FrDestroyedNote, &Chat::KeepDraft<NAME, CtDraftBox::NAME>>,
    // what others bring
    FrHear<NamesOffered, &Chat::SetNames>,
    FrHear<OwnGuildSet, &Chat::JoinGuild>,
    FrHear<OwnGuildCleared, &Chat::LeaveGuild>,
};
}

constinit const FrClass GmChatProc = {.rows = ROWS};
