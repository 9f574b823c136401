#include "Ui/Screens/Character/UiChSelect.h"

#include "Base/rtl/Str.h"
#include "Client/Mission/MsCli.h"
#include "Events/MissionEvents.h"
#include "Events/ShellEvents.h"
#include "Messages/AccountFeature.h"
#include "Messages/CharacterState.h"
#include "Messages/FriendStatus.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstChapter.h"
#include "Text/Const/ConstChar.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Screens/Account/ActEdit.h"
#include "Ui/Screens/Character/UiChDelete.h"
#include "Ui/Screens/Character/UiChInfo.h"
#include "Ui/Screens/Character/UiChOrder.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Screens/Character/UiStoreOffer.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    TITLE,
    ACCOUNT_NOTICE,
    CHAPTER_NOTICE,
    LOG_OUT = 6,
    PLAY,
    PLAY_NOBODY,     // in place of PLAY while no character is chosen, and its card's place is free
    OFFER,
    CREATE,
    CREATE_FIRST,
    DELETE_IT,
    ACCOUNT,
    INFO,
    DELETE_DIALOG,
    RENAME,
    STATUS,
    PAID_RENAME = 19,
    FREE_RENAME,
    CARDS,
    COUNT,
    SORT,
    DELETE_WAIT,
    PLAY_WAIT,
    REFUSAL,
};

constexpr uint32_t BUTTON = CTL_BTN_ART | CTL_BTN_WIDER;
constexpr FrChild BUTTONS[] = {
    {LOG_OUT, u"Logout", &UiCtlBtnProc, BUTTON | CTL_BTN_CANCEL, TEXT_LOG_OUT},
    {PLAY, u"Play", &UiCtlBtnProc, BUTTON | CTL_BTN_ENTER, TEXT_PLAY},
    {PLAY_NOBODY, u"PlayNoChar", &UiCtlBtnProc, BUTTON, TEXT_PLAY},
    {CREATE, u"CharCreate", &UiCtlBtnProc, BUTTON, TEXT_CREATE},
    {CREATE_FIRST, u"CharCreateNoChar", &UiCtlBtnProc, BUTTON | CTL_BTN_ENTER, TEXT_CREATE},
    {DELETE_IT, u"CharDelete", &UiCtlBtnProc, BUTTON, TEXT_DELETE},
    {ACCOUNT, u"EditAcct", &UiCtlBtnProc, BUTTON, TEXT_ACCOUNT_BUTTON},
    {RENAME, u"CharRename", &UiCtlBtnProc, BUTTON, TEXT_RENAME_2},
};

struct Status
{
    TextId text;
    FriendStatus value;
};
constexpr Status STATUSES[] = {{TEXT_ONLINE, FriendStatus::ONLINE},
                               {TEXT_BUSY, FriendStatus::BUSY},
                               {TEXT_AWAY, FriendStatus::AWAY},
                               {TEXT_OFFLINE, FriendStatus::OFFLINE}};

constexpr uint32_t FREE_SLOTS = 2;
constexpr float FADE_SECONDS = 0.25f;

uint32_t CountSlots()
{
    return std::min(GcGetAccountFeatureCount(FEATURE_CHARACTER_SLOTS) + FREE_SLOTS, UI_CH_MOST_SLOTS);
}
bool OwnsAnyChapter()
{
    return MsCliGetStoryChapters() || MsCliGetMatchChapters();
}

// Why the character's chapter keeps it from some of the game; none when nothing does.
CodedText GetChapterNotice(const UiChInfoAskMsg& character)
{
    if (!character.isValid || character.profession >= PROFESSION_UNKNOWN)
        return nullptr;
    const uint32_t chapter = character.isPvp ? ConstCharGetProfessionChapter(character.profession)
                                             : static_cast<uint32_t>(character.chapter);
    const uint32_t owned = character.isPvp ? MsCliGetMatchChapters() : MsCliGetStoryChapters();
    if (chapter < 32 && owned >> chapter & 1)
        return nullptr;
    if (chapter == 0)
        return TEXT_NEEDS_ANY_CHAPTER;
    if (chapter >= CHAPTER_COUNT)
        return TEXT_CHAPTER_NEEDED;
    return {TEXT_NEEDS_CHAPTER, Str1(ConstChapterGetName(chapter))};
}

void FadeIn(FrameId frame, bool isNew)
{
    FrFade(frame, isNew ? uint32_t{FR_FADE_JUMP} : 0u, 0, 1, FADE_SECONDS);
}
void FadeOut(FrameId frame)
{
    FrFade(frame, 0, 1, 0, FADE_SECONDS);
}

// Behind the character's lines.
class InfoBack : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        constexpr float ABOVE = 24;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), ART_PERSON_INFO, {in.rect.x0, in.rect.y0, in.rect.x1, in.rect.y1 + ABOVE}, LAYER);
    }
};
constexpr FrRow<InfoBack> INFO_BACK_ROWS[] = {FrOn<FrBuildMsg, &InfoBack::Build>};
constinit const FrClass InfoBackProc = {.rows = INFO_BACK_ROWS};

// --- The screen ---

class UiChSelect : public CtlInstance
{
public:
    void Create();
    void ShowCards(const FrShowMsg& in) { FrShow(Child(CARDS), in.isShown); }

    // From the controller of the scene.
    void TellSlot(UiChSelectGetSlotMsg& in) { in.slot = m_slot; }
    void PlayNow(const UiChSelectPlayMsg& in)
    {
        Choose(in.name, false);
        FrSendMessage(Child(PLAY), CtlBtnClickMsg{});
    }
    void ChooseNow(const UiChSelectChooseMsg& in) { Choose(in.name, false); }
    void Refresh() { List(); }

    // From the buttons.
    void LogOut() { Click(UiChLogOutWanted{}); }
    void EditAccount() { Click(UiAccountEditWanted{}); }
    void CreateCharacter();
    void AskDelete() { OpenDialog(DELETE_DIALOG, UiChDeleteProc); }
    void AskRename() { OpenDialog(PAID_RENAME, UiChPaidRenameProc); }
    void Play();
    void OpenStore()
    {
        UiPlaySound(UI_SOUND_CLICK);
        UiOpenUrlById(UI_URL_STORE);
    }
    void Sort(const CtlChanged& in)
    {
        PrSetEnum(PR_ENUM_CHAR_SORT_ORDER, in.value);
        List();
    }
    void ChooseCard(const UiChSelectorChosen& in);

    // From the dialogs and the server.
    void Delete(const UiChDeleteWanted& in);
    void OnDeleted(const char16_t* deleted);
    void EndDeletion(const UiWaitDone& in) { OnDeleted(in.Get<GcCharacterReply>().name); }
    void DeleteAgain(const UiWaitFailed& in)
    {
        if (in.wantsAgain)
            Delete({std::u16string(m_deleted).c_str()});
    }
    void OnPlayed(const UiWaitDone&) { Enter(); }
    void PlayAgain(const UiWaitFailed& in)
    {
        if (in.wantsAgain && m_name == m_asked)     // who had to log in once more has asked for it already
            Play();
        else if (in.wantsAgain)
            UiErrorCreateCodeDialog(Frame(), REFUSAL, RESULT_CHARACTER_IS_GONE);
    }
    void OnRenamed(const UiChNameChanged& in);
    void Hear(const FrAppMsg& in);
    void ChangeAccount();
    void TellOffer(CreationOfferAsked& in) { in.offer = {0, m_offer, 0}; }
    void UpdateButtons();

private:
    template <typename Note>
    void Click(const Note& note)
    {
        UiPlaySound(UI_SOUND_CLICK);
        FrNotifyParent(Frame(), note);
    }
    void Place() { FrFormApply(Frame(), u"UiCharSelect"); }     // after new children
    void ShowTitle();
    void ShowCount();
    void OpenDialog(uint32_t child, const FrClass& proc);

    void List();
    bool IsListed(const char16_t* name) const
    {
        return std::ranges::any_of(m_known,
                                   [&](const Known& known) { return !StrCompareW(known.character.name, name); });
    }
    UiChFigure FindFigure(const GcCharacterSummary& character);
    void Choose(const char16_t* name, bool isTold);
    void ShowChosen(const char16_t* name, bool isTold);
    void ShowInfo();
    void ShowChapterNotice();
    void Enter();

    struct Known
    {
        GcCharacterSummary character;
        UiChFigure figure;
    };
    std::vector<Known> m_known;     // of the last list, who are dressed already
    std::u16string m_name;          // of the chosen character; empty: none
    std::u16string m_asked;         // whom the server was asked to let play last
    std::u16string m_deleted;       // and whom to delete
    uint32_t m_slot = 0;
    uint32_t m_count = 0;      // of characters
    uint32_t m_places = 0;     // in the list; 0 until there is one
    uint32_t m_offer = 0;
    bool m_hasChapter = true;
};

void UiChSelect::Create()
{
    constexpr uint32_t REGIONS_WITH_STORE = 4;
    FrSetMouseMask(Frame(), 0, FR_MOUSE_ALL);
    m_hasChapter = OwnsAnyChapter();
    ShowTitle();
    FrCreateChildren(Frame(), BUTTONS);
    FrCreate(Frame(), {.id = STATUS, .proc = &UiCtlDropListProc, .name = u"StatusOverride"});
    for (const Status& status : STATUSES)
        CtlDropListAddItem(Child(STATUS), status.text, uint32_t(status.value));
    CtlDropListChoose(Child(STATUS), 0);
    FrCreate(Frame(), {.id = CARDS, .proc = &UiChSelectorProc, .name = u"Selector"});
    FrSetDrawOrder(Child(CARDS), -1);
    FrCreate(Frame(), {.id = SORT, .proc = &UiChSortPanelProc, .style = FR_STYLE_ARRANGED, .name = u"Sort"});
    FrSetDrawOrder(Child(SORT), 2);
    FrCreate(Frame(), {.id = COUNT, .proc = &CtlTextProc, .style = CTL_TEXT_CENTRE, .name = u"SlotCount"});
    CtlTextSetLook(Child(COUNT), {TXT_HEADER_1, FNT_EFFECT_SHADOW});
    ChangeAccount();
    List();
    if (GcGetAccountRegion() < REGIONS_WITH_STORE)
        GcRequestCharacterSelectQuery();

    FrFade(Frame(), FR_FADE_JUMP, 0, 1, FADE_SECONDS);
    FrFormApply(Frame(), u"UiCharSelect");
    if (!m_count && m_hasChapter)
        FrSendMessage(Child(CREATE_FIRST), CtlBtnClickMsg{});
}

void UiChSelect::ShowTitle()
{
    FrDestroy(Child(TITLE));
    FrDestroy(Child(ACCOUNT_NOTICE));
    if (m_hasChapter)
    {
        FrCreate(Frame(), {.id = TITLE,
                           .proc = &CtlTextProc,
                           .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE,
                           .parameter = TEXT_YOUR_CHARACTERS,
                           .name = u"Title"});
        CtlTextSetLook(Child(TITLE), {TXT_CINECAPTION, FNT_EFFECT_SHADOW});
        return;
    }
    const FrameId notice = FrCreate(Frame(), {.id = ACCOUNT_NOTICE,
                                              .proc = &CtlTextProc,
                                              .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE,
                                              .parameter = ActAccountKindNotice(),
                                              .name = u"TxtAcctRestrict"});
    FrHandlerPush(notice, &UiCtlHintProc);
    FrSetDrawOrder(notice, 3);
}

void UiChSelect::ShowCount()
{
    CtlTextSetText(Child(COUNT), {TEXT_CHARACTER_COUNT, Num1(std::max(CountSlots(), m_count)), Num2(m_count)});
}

// The account's chapters, slots or name changes may have changed.
void UiChSelect::ChangeAccount()
{
    m_hasChapter = OwnsAnyChapter();
    const bool canRename = UiChCountRenames() > 0;
    ShowTitle();
    Place();
    FrSetAlpha(Child(RENAME), canRename ? 1.0f : 0.0f);
    FrShow(Child(RENAME), canRename);
    for (; m_places && m_places < CountSlots(); ++m_places)     // bought meanwhile
    {
        FrNotifyParent(Frame(), UiChListed{});
        FrSendMessage(Child(CARDS), UiChSelectorAddMsg{});
    }
    ShowCount();
    UpdateButtons();
}

void UiChSelect::UpdateButtons()
{
    const bool isOn = FrIsEnabled(Frame()), isChosen = !m_name.empty();
    for (const uint32_t button : {PLAY, CREATE})
        FrShow(Child(button), isChosen);
    for (const uint32_t button : {PLAY_NOBODY, CREATE_FIRST})
        FrShow(Child(button), !isChosen);
    for (const uint32_t button : {CREATE, CREATE_FIRST})
        FrEnable(Child(button), isOn && m_hasChapter && m_count < CountSlots());
    for (const uint32_t button : {DELETE_IT, RENAME})
        FrEnable(Child(button), isOn && isChosen);
    for (const uint32_t button : {ACCOUNT, LOG_OUT})
        FrEnable(Child(button), isOn);
    for (const uint32_t button : {PLAY, PLAY_NOBODY, STATUS})
        FrEnable(Child(button), isOn && isChosen && m_hasChapter);
}

// --- The list ---

// Who hasn't changed keeps the figure, which is dressed already.
UiChFigure UiChSelect::FindFigure(const GcCharacterSummary& character)
{
    for (const Known& known : m_known)
        if (!StrCompareW(known.character.name, character.name) && known.character.size == character.size &&
            std::ranges::equal(known.character.data, character.data))
            return known.figure;
    return UiChModelCreate();
}

void UiChSelect::List()
{
    const std::vector<GcCharacterSummary> places =
        UiChOrderList(UiChSort(PrGetEnum(PR_ENUM_CHAR_SORT_ORDER)), CountSlots());
    FrNotifyParent(Frame(), UiChListCleared{});
    FrSendMessage(Child(CARDS), UiChSelectorClearMsg{});
    std::vector<Known> known;
    for (const GcCharacterSummary& character : places)
    {
        UiChSlotRecord slot;
        if (character.name[0])
        {
            known.push_back({character, FindFigure(character)});
            slot = {&character, known.back().figure};
        }
        FrNotifyParent(Frame(), UiChListed{slot});
        FrSendMessage(Child(CARDS), UiChSelectorAddMsg{slot});
    }
    m_known = std::move(known);
    m_count = static_cast<uint32_t>(m_known.size());
    m_places = static_cast<uint32_t>(places.size());

    std::u16string name = m_name;
    if (!IsListed(name.c_str()))
        name = GcGetCharacterByName(nullptr).name;
    Choose(IsListed(name.c_str()) ? name.c_str() : nullptr, true);

    // The log-in screen fills in the name of a character whom the account has, and nobody of another one.
    const char16_t* atLogin = PrGetString(PR_STRING_SECURITY_CHARACTER);
    if (m_count && atLogin[0] && !IsListed(atLogin))
        PrSetString(PR_STRING_SECURITY_CHARACTER, m_known.front().character.name);
    m_slot = static_cast<uint32_t>(std::max(FrSendMessage(Child(CARDS), UiChSelectorGetChosenMsg{}).slot, 0));
    ShowCount();
}

void UiChSelect::Choose(const char16_t* name, bool isTold)
{
    ShowChosen(name, isTold);
    FrSendMessage(Child(CARDS), UiChSelectorChooseMsg{m_name.empty() ? nullptr : m_name.c_str()});
}

void UiChSelect::ShowChosen(const char16_t* name, bool isTold)
{
    const bool hadInfo = !m_name.empty();
    m_name = name ? name : u"";
    if (!m_name.empty())
        ShowInfo();
    else if (hadInfo)
    {
        FadeOut(Child(INFO));
        FadeOut(Child(CHAPTER_NOTICE));
    }
    UpdateButtons();
    if (isTold)
        FrNotifyParent(Frame(), UiChChosen{m_name.empty() ? nullptr : m_name.c_str()});
}

void UiChSelect::ChooseCard(const UiChSelectorChosen& in)
{
    const bool isFree = !in.name;
    m_slot = in.slot;
    ShowChosen(in.name, true);     // the card itself is chosen already, also a free one
    if (in.isDouble)
        FrSendMessage(Child(isFree ? CREATE_FIRST : PLAY), CtlBtnClickMsg{});
}

void UiChSelect::ShowInfo()
{
    const bool isNew = Child(INFO) == FrameId{};
    if (isNew)
    {
        FrCreate(Frame(),
                 {.id = INFO, .proc = &UiChInfoProc, .parameter = UiChInfoParam{m_name.c_str()}, .name = u"Info"});
        FrHandlerPush(Child(INFO), &InfoBackProc);
        FrSetDrawOrder(Child(INFO), 1);
        Place();
    }
    else
        FrSendMessage(Child(INFO), UiChInfoShowMsg{m_name.c_str()});
    FadeIn(Child(INFO), isNew);
    ShowChapterNotice();
}

void UiChSelect::ShowChapterNotice()
{
    const CodedText text = GetChapterNotice(FrSendMessage(Child(INFO), UiChInfoAskMsg{}));
    if (!m_hasChapter)
        return;
    if (!text)
        return FadeOut(Child(CHAPTER_NOTICE));
    const bool isNew = Child(CHAPTER_NOTICE) == FrameId{};
    if (isNew)
    {
        FrCreate(Frame(), {.id = CHAPTER_NOTICE,
                           .proc = &CtlTextProc,
                           .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE,
                           .name = u"TxtCharRestrict"});
        FrHandlerPush(Child(CHAPTER_NOTICE), &UiCtlHintProc);
        FrSetDrawOrder(Child(CHAPTER_NOTICE), 1);
        Place();
    }
    CtlTextSetText(Child(CHAPTER_NOTICE), text);
    FadeIn(Child(CHAPTER_NOTICE), isNew);
}

// --- What the player does with them ---

void UiChSelect::CreateCharacter()
{
    UiPlaySound(UI_SOUND_CLICK);
    const int32_t chosen = FrSendMessage(Child(CARDS), UiChSelectorGetChosenMsg{}).slot;
    const uint32_t slot = chosen >= 0 ? static_cast<uint32_t>(chosen) : m_slot;
    FrNotifyParent(Frame(), UiChCreateWanted{slot});
}

void UiChSelect::Play()
{
    UiPlaySound(UI_SOUND_CLICK);
    if (m_name.empty())
        return;
    const GcCharacterSummary character = GcGetCharacterByName(m_name.c_str());
    if (character.status == CHARACTER_NEEDS_NAME)
        return OpenDialog(FREE_RENAME, UiChRenameProc);
    if (character.status)
        return (void)UiErrorCreateCodeDialog(Frame(), REFUSAL, character.status);
    if (!StrCompareW(GcGetCharacterByName(nullptr).name, m_name.c_str()))
        return Enter();
    UiWaitFor(Frame(), PLAY_WAIT, GcEvent::SELECT_CHARACTER, GcKind::SELECT_CHARACTER);
    GamePost(PlayingChanged{false, 0});
    m_asked = m_name;
    GcRequestSelectCharacter(m_asked.c_str());
}

void UiChSelect::Enter()
{
    const GcCharacterSummary character = GcGetCharacterByName(m_name.c_str());
    if (!character.name[0])
        return;
    const std::span<const uint8_t> summary = UiChSummaryRecord(character);
    FrNotifyParent(Frame(), UiPlayWanted{{character.block, m_name, {summary.begin(), summary.end()}},
                                         CtlDropListGetChosenValue(Child(STATUS), uint32_t(FriendStatus::ONLINE))});
}

void UiChSelect::OpenDialog(uint32_t child, const FrClass& proc)
{
    if (m_name.empty() || Child(child) != FrameId{})
        return;
    const FrameId dialog = FrCreate(Frame(), {.id = child,
                                              .proc = &proc,
                                              .style = FR_STYLE_MODAL | FR_STYLE_WINDOW,
                                              .parameter = UiChNameParam{m_name.c_str()}});
    FrHandlerPush(dialog, &UiCtlDlgProc);
}

void UiChSelect::Delete(const UiChDeleteWanted& in)
{
    m_deleted = in.name;
    UiWaitFor(Frame(), DELETE_WAIT, GcEvent::CHARACTER_FLAG, GcKind::CHARACTER_FLAG, TEXT_WAIT_CANCEL_MAY_FAIL);
    GcRequestCharacterFlag(m_deleted.c_str());
}

void UiChSelect::OnDeleted(const char16_t* deleted)
{
    const std::u16string name = deleted;
    if (!IsListed(name.c_str()))
        return;
    UiChOrderRemove(name.c_str());
    FrNotifyParent(Frame(), UiChDeleted{name.c_str()});
    FrSendMessage(Child(CARDS), UiChSelectorRemoveMsg{name.c_str()});
    if (!FrIsValid(Frame()))
        return;
    Choose(nullptr, false);
    List();
    if (m_count)
        return;
    PrSetString(PR_STRING_SECURITY_CHARACTER, u"");
    FrNotifyParent(Frame(), UiChCreateWanted{0});
}

void UiChSelect::OnRenamed(const UiChNameChanged& in)
{
    const std::u16string oldName = in.oldName, newName = in.newName;
    if (!IsListed(oldName.c_str()))
        return;
    UiChOrderRename(oldName.c_str(), newName.c_str());
    for (Known& known : m_known)
        if (!StrCompareW(known.character.name, oldName.c_str()))
            StrCopyW(known.character.name, newName.c_str(), std::size(known.character.name));
    FrNotifyParent(Frame(), UiChRenamed{oldName.c_str(), newName.c_str()});
    FrSendMessage(Child(CARDS), UiChSelectorRenameMsg{oldName.c_str(), newName.c_str()});
    Choose(newName.c_str(), false);
    if (oldName == PrGetString(PR_STRING_SECURITY_CHARACTER))
        PrSetString(PR_STRING_SECURITY_CHARACTER, newName.c_str());
    ChangeAccount();
}

// Another client of the account has deleted the character, or given it another name.
template <typename... Replies>
bool IsGone(const EvtApp* event)
{
    return ((GcEventAs<Replies>(event) && GcEventAs<Replies>(event)->result == RESULT_CHARACTER_IS_GONE) || ...);
}

void UiChSelect::Hear(const FrAppMsg& in)
{
    if (IsGone<GcSelectCharacterReply, GcCharacterReply, GcRenameReply, GcRenameReply2, GcTransferReply>(in.event))
        return GcRequestRelogin();     // only a log-in brings the list
    switch (static_cast<GcEvent>(in.event->code))
    {
    case GcEvent::MASKS:
        return ChangeAccount();
    case GcEvent::LOGIN:     // anew
        ChangeAccount();
        return List();
    case GcEvent::STORE_CHARACTER_DATA:
        return List();
    default:
        break;
    }
    // Also what the player has given up waiting for.
    if (const auto* deleted = GcEventAs<GcCharacterReply>(in.event); deleted && !deleted->result)
        return OnDeleted(deleted->name);
    if (const auto* renamed = GcEventAs<GcRenameReply>(in.event); renamed && !renamed->result)
        return OnRenamed({renamed->oldName, renamed->newName});
    if (const auto* renamed = GcEventAs<GcRenameReply2>(in.event); renamed && !renamed->result)
        return OnRenamed({renamed->oldName, renamed->newName});
    const auto* offer = GcEventAs<GcSelectQueryReply>(in.event);
    if (!offer)
        return;
    m_offer = offer->value;
    if (Child(OFFER) == FrameId{})
    {
        FrCreate(Frame(), {.id = OFFER, .proc = &UiStoreOfferProc, .style = FR_STYLE_ARRANGED, .name = u"Purchase"});
        Place();
    }
    FrSendMessage(Child(OFFER), UiStoreOfferFlagsMsg{m_offer});
}

constexpr FrRow<UiChSelect> ROWS[] = {
    FrOn<FrCreateMsg, &UiChSelect::Create>,
    FrOn<FrShowMsg, &UiChSelect::ShowCards>,
    FrOn<FrEnableMsg, &UiChSelect::UpdateButtons>,
    FrOn<UiChSelectGetSlotMsg, &UiChSelect::TellSlot>,
    FrOn<UiChSelectPlayMsg, &UiChSelect::PlayNow>,
    FrOn<UiChSelectChooseMsg, &UiChSelect::ChooseNow>,
    FrOn<UiChSelectRefreshMsg, &UiChSelect::Refresh>,
    // buttons
    FrFrom<LOG_OUT, CtlClicked, &UiChSelect::LogOut>,
    FrFrom<PLAY, CtlClicked, &UiChSelect::Play>,
    FrFrom<PLAY_NOBODY, CtlClicked, &UiChSelect::Play>,
    FrFrom<CREATE, CtlClicked, &UiChSelect::CreateCharacter>,
    FrFrom<CREATE_FIRST, CtlClicked, &UiChSelect::CreateCharacter>,
    FrFrom<DELETE_IT, CtlClicked, &UiChSelect::AskDelete>,
    FrFrom<ACCOUNT, CtlClicked, &UiChSelect::EditAccount>,
    FrFrom<RENAME, CtlClicked, &UiChSelect::AskRename>,
    FrFrom<OFFER, CtlClicked, &UiChSelect::OpenStore>,
    FrFrom<SORT, CtlChanged, &UiChSelect::Sort>,
    FrFrom<CARDS, UiChSelectorChosen, &UiChSelect::ChooseCard>,
    // dialogs and the server
    FrFrom<DELETE_DIALOG, UiChDeleteWanted, &UiChSelect::Delete>,
    FrFrom<DELETE_WAIT, UiWaitDone, &UiChSelect::EndDeletion>,
    FrFrom<DELETE_WAIT, UiWaitFailed, &UiChSelect::DeleteAgain>,
    FrFrom<PLAY_WAIT, UiWaitDone, &UiChSelect::OnPlayed>,
    FrFrom<PLAY_WAIT, UiWaitFailed, &UiChSelect::PlayAgain>,
    FrFrom<PAID_RENAME, UiChNameChanged, &UiChSelect::OnRenamed>,
    FrFrom<FREE_RENAME, UiChNameChanged, &UiChSelect::OnRenamed>,
    FrHear<FrAppMsg, &UiChSelect::Hear>,
    FrHear<ChapterMasksChanged, &UiChSelect::ChangeAccount>,
    FrHear<CreationOfferAsked, &UiChSelect::TellOffer>,
};

// --- How they are sorted ---

enum : uint32_t
{
    ORDER,
    LABEL
};

class SortPanel : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = ORDER, .proc = &UiCtlDropListProc, .style = FR_STYLE_ARRANGED});
        for (const TextId order : {TEXT_SORT_BY_HAND, TEXT_SORT_BY_NAME, TEXT_SORT_TOURNAMENT_FIRST})
            CtlDropListAddItem(Child(ORDER), order);
        CtlDropListChoose(Child(ORDER), PrGetEnum(PR_ENUM_CHAR_SORT_ORDER));
        FrCreate(Frame(), {.id = LABEL,
                           .proc = &CtlTextProc,
                           .style = FR_STYLE_ARRANGED | CTL_TEXT_RIGHT,
                           .parameter = TEXT_SORT_BY});
        CtlTextSetLook(Child(LABEL), {TXT_HEADER_2});
    }
    void Tell(const FrNotifyMsg& in)
    {
        if (in.child == ORDER)
            FrNotifyParent(Frame(), in);
    }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Place(Child(LABEL), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        room.Inset(MARGINS_LEFT, FrGetFontHeight(Frame()) / 2);
        room.Place(Child(ORDER), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
    }
};
constexpr FrRow<SortPanel> SORT_ROWS[] = {
    FrOn<FrCreateMsg, &SortPanel::Create>,
    FrOn<FrNotifyMsg, &SortPanel::Tell>,
    FrOn<FrLayoutMsg, &SortPanel::Arrange>,
    FrOn<FrMeasureMsg, &SortPanel::Arrange>,
};
}

constinit const FrClass UiChSelectProc = {.rows = ROWS, .base = &CtlDefProc};
constinit const FrClass UiChSortPanelProc = {.rows = SORT_ROWS};
