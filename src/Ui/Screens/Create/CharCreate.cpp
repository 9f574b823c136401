#include "Ui/Screens/Create/CharCreate.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/ItemEvents.h"
#include "Events/MissionEvents.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/GrFont.h"
#include "Net/Client/GcApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiIcon.h"
#include "Ui/Screens/Character/UiChOrder.h"
#include "Ui/Screens/Create/CrContext.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiPages.h"
#include "Ui/Shell/UiSkins.h"
#include "Ui/Shell/UiWait.h"

#include <cstring>

namespace
{
enum : uint32_t
{
    APPEARANCE,
    BODY_SCALE,
    CAMERA_HELP,
    CHAPTER,
    DOLL,
    ITEM_COLOR,
    NAME,
    PROFESSION,
    SEX,
    STATE,
    CANCEL,
    CREATE,
    NEXT,
    PREVIOUS,
    TITLE,
    CHILDREN,
    PLAY_WAIT = 16,
    NAME_REFUSED,
    CREATE_WAIT
};

constexpr uint32_t ALL =
    UiStates(CrState::CHAPTER, CrState::PROFESSION, CrState::SEX, CrState::APPEARANCE, CrState::BODY, CrState::NAME);
constexpr uint32_t BUTTON = CTL_BTN_ART;

constexpr UiPage PAGES[] = {
    {APPEARANCE, u"Appearance", &CrAppearancePageProc, UiStates(CrState::APPEARANCE)},
    {BODY_SCALE, u"BodyScale", &CrBodyScalePageProc, UiStates(CrState::BODY)},
    {CAMERA_HELP, u"CameraHelp", &CharCreateCameraHelpProc, UiStates(CrState::NAME)},
    {CHAPTER, u"Chapter", &CrChapterProc, UiStates(CrState::CHAPTER)},
    {DOLL, u"Doll", &CrDollProc, UiStates(CrState::APPEARANCE, CrState::BODY, CrState::NAME)},
    {ITEM_COLOR, u"ItemColor", &CrItemColorPageProc, UiStates(CrState::BODY)},
    {NAME, u"Name", &CrNameProc, UiStates(CrState::NAME), FR_STYLE_TAB_STOP},
    {PROFESSION, u"Profession", &CrProfessionProc, UiStates(CrState::PROFESSION)},
    {SEX, u"Sex", &CrSexProc, UiStates(CrState::SEX), FR_STYLE_TAB_STOP},
    {STATE, u"State", &CrStateStripProc, ALL},
    {CANCEL, u"StateCancel", &UiCtlBtnProc, UiStates(CrState::CHAPTER), BUTTON | CTL_BTN_CANCEL, TEXT_BACK},
    {CREATE, u"StateCreate", &UiCtlBtnProc, UiStates(CrState::NAME), BUTTON | CTL_BTN_DEFAULT, TEXT_CREATE},
    {NEXT, u"StateNext", &UiCtlBtnProc, ALL & ~UiStates(CrState::NAME), BUTTON | CTL_BTN_DEFAULT, TEXT_NEXT},
    {PREVIOUS, u"StatePrev", &UiCtlBtnProc, ALL & ~UiStates(CrState::CHAPTER), BUTTON | CTL_BTN_CANCEL, TEXT_BACK},
    {TITLE, u"StateTitle", &CtlTextProc, ALL, CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE, TEXT_CHAPTER},
};

// Of children that overlap.
constexpr std::pair<uint32_t, int32_t> DRAW_ORDER[] = {{STATE, 1},  {TITLE, 1}, {CANCEL, 2},
                                                       {CREATE, 2}, {NEXT, 2},  {PREVIOUS, 2}};

struct Step
{
    TextId title;
    const char16_t* form;
};
constexpr Step STEPS[] = {
    {TEXT_CHAPTER_2, u"CharCreate-StateChapterSelection"},
    {TEXT_PROFESSION_2, u"CharCreate-StateProfession"},
    {TEXT_SEX_2, u"CharCreate-StateSex"},
    {TEXT_APPEARANCE_2, u"CharCreate-StateAppearance"},
    {TEXT_BODY_2, u"CharCreate-StateBody"},
    {TEXT_NAME_2, u"CharCreate-StateName"},
};

class CharCreate : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void End()
    {
        UiIconShutdown();
        CrContextDestroy();
    }
    void Update() { CrContextUpdate(); }
    void ShowStep();

    // --- The player ---
    void GoOn() { Go(1); }
    void GoBack() { Go(-1); }
    void Cancel()
    {
        UiPlaySound(UI_SOUND_CLICK);
        m_isCancelled = true;
        FrNotifyParent(Frame(), CrCancelled{m_isAsked});
    }
    void Submit();
    void GiveUp()
    {
        FrDestroy(Child(CREATE_WAIT));
        Cancel();
    }
    void ChooseAnotherName() { EnableAll(true); }

    // --- The game server ---
    void ChangeProfession(const ProfessionsChanged& in)
    {
        if (in.agent == CharCliPlayerGetAgent())
            CrContextConfirmProfession(in.primary);
    }
    void OnCreated(const CharacterCreated& in);
    void OnRefused(const CreationRefused& in);

    // --- The log-in server ---
    void OnPlayed(const UiWaitDone&)
    {
        m_isPlayAsked = false;
        FrNotifyParent(Frame(), m_created);
    }
    void OnNotPlayed(const UiWaitFailed&)
    {
        m_isPlayAsked = false;
        FrNotifyParent(Frame(), CrEnded{});
    }

    void TakeItem(const CreationItemAdded& in) { CrContextTakeItem(in.item); }
    void DropItem(const CreationItemRemoved& in) { CrContextDropItem(in.item); }
    void MoveItem(const CreationItemTouched& in) { ChangeItem(in.item); }
    void KeepItem(const CreationItemKept& in) { ChangeItem(in.item); }
    void ChangeReady() { FrEnable(Child(CREATE), !m_isOff && CrContextCanCreate()); }
    void TellCancelled(IsCreationCancelled& in) { in.answer = m_isCancelled; }
    void TellPlayAsked(IsPlayAsked& in) { in.answer = m_isPlayAsked; }

private:
    static void ChangeItem(ItemId item)
    {
        CrContextDropItem(item);
        CrContextTakeItem(item);
    }
    void Go(int32_t steps);
    void EnableAll(bool isOn);
    std::u16string Name() const { return std::u16string(FrSendMessage(Child(NAME), CrNameGetMsg{}).name); }

    bool m_isCancelled = false, m_isPlayAsked = false, m_isOff = false;
    bool m_isAsked = false;     // the server, for the character
    CrCreated m_created;
};

void CharCreate::Create(const FrCreateMsg& in)
{
    const auto& param = in.Get<CharCreateParam>();
    UiIconOverlayCreate();
    CrContextCreate(param.pregame);
    CrContextSetPvpMode(param.isPvp);
    FrCreate(Frame(), {.id = DOLL, .proc = &CrDollProc, .name = u"Doll"});
    ShowStep();
}

void CharCreate::ShowStep()
{
    const auto step = static_cast<size_t>(CrContextGetState());
    if (step >= std::size(STEPS))
        return;
    UiPagesShow(Frame(), PAGES, static_cast<uint32_t>(step), STEPS[step].form);
    for (const auto& [child, order] : DRAW_ORDER)
        FrSetDrawOrder(Child(child), order);
    CtlTextSetText(Child(TITLE), STEPS[step].title);
    CtlTextSetLook(Child(TITLE), {TXT_HEADER_2, FNT_EFFECT_SHADOW, 0xFFFFFFFF});
    ChangeReady();
}

void CharCreate::Go(int32_t steps)
{
    const int32_t state = static_cast<int32_t>(CrContextGetState()) + steps;
    if (state < 0 || state >= static_cast<int32_t>(std::size(STEPS)))
        return;
    UiPlaySound(UI_SOUND_CLICK);
    CrContextSetState(CrState(state));
}

void CharCreate::EnableAll(bool isOn)
{
    m_isOff = !isOn;
    for (uint32_t child = 0; child < CHILDREN; ++child)
        FrEnable(Child(child), isOn);
    ChangeReady();
}

void CharCreate::Submit()
{
    const uint32_t appearance = CrContextGetAppearance();
    std::array<uint8_t, 8> block = {};
    std::memcpy(block.data(), &appearance, sizeof appearance);
    UiPlaySound(UI_SOUND_CLICK);
    const std::u16string name = Name();
    EnableAll(false);
    FrDestroy(Child(CREATE_WAIT));
    FrSendMessage(FrCreate(Frame(), {.id = CREATE_WAIT, .proc = &DlgNetCancelProc}),
                  DlgMsgTextMsg{TEXT_WAIT_CANCEL_MAY_FAIL});
    m_isAsked = true;
    MsCliSendCreateCharacter(name.c_str(), block);
}

// The character exists from now on, and has its place.
void CharCreate::OnCreated(const CharacterCreated& in)
{
    if (!m_isAsked || m_isPlayAsked)
        return;     // a server may say it of nobody, or twice
    const std::u16string name = in.name;
    const GcCharacterSummary known = GcGetCharacterByName(name.c_str());
    if (known.name[0] && !known.flag && name != Name())
        return;     // the new one's record would take the place of that one's
    FrDestroy(Child(CREATE_WAIT));
    PrSetString(PR_STRING_SECURITY_CHARACTER, name.c_str());
    if (const int32_t slot = FrSendMessage(CrContextGetPregame(), UiPregameNewSlotMsg{}).slot; slot >= 0)
        UiChOrderInsert(name.c_str(), static_cast<uint32_t>(slot));
    EnableAll(false);
    CrContextMarkSubmitted();
    m_created.key = in.key;
    m_created.name = name;
    m_created.map = MapId{in.value};
    if (in.summary.size() <= sizeof GcCharacterSummary::data)
        m_created.summary.assign(in.summary.begin(), in.summary.end());
    GcRequestStoreCharacterData(name.c_str(), in.key, m_created.summary);     // and so the account's list has it
    if (m_isCancelled)
        return;
    GamePost(PlayingChanged{false, 0});
    m_isPlayAsked = true;
    UiWaitFor(Frame(), PLAY_WAIT, GcEvent::SELECT_CHARACTER, GcKind::SELECT_CHARACTER);
    GcRequestSelectCharacter(name.c_str());
}

void CharCreate::OnRefused(const CreationRefused& in)
{
    m_isAsked = false;
    FrDestroy(Child(CREATE_WAIT));
    UiErrorCreateNameDialog(Frame(), NAME_REFUSED, in.result, Name().c_str());
}

constexpr FrRow<CharCreate> ROWS[] = {
    FrOn<FrCreateMsg, &CharCreate::Create>,
    FrOn<FrDestroyMsg, &CharCreate::End>,
    FrHear<FrUpdateMsg, &CharCreate::Update>,
    // the player
    FrFrom<CHAPTER, CrNextWanted, &CharCreate::GoOn>,
    FrFrom<PROFESSION, CrNextWanted, &CharCreate::GoOn>,
    FrFrom<SEX, CrNextWanted, &CharCreate::GoOn>,
    FrFrom<NEXT, CtlClicked, &CharCreate::GoOn>,
    FrFrom<PREVIOUS, CtlClicked, &CharCreate::GoBack>,
    FrFrom<CANCEL, CtlClicked, &CharCreate::Cancel>,
    FrFrom<CREATE, CtlClicked, &CharCreate::Submit>,
    FrFrom<CREATE_WAIT, UiWaitGivenUp, &CharCreate::GiveUp>,
    FrFrom<NAME_REFUSED, UiErrorClosed, &CharCreate::ChooseAnotherName>,
    FrFrom<NAME_REFUSED, UiErrorRetried, &CharCreate::Submit>,
    // the game server
    FrHear<ProfessionsChanged, &CharCreate::ChangeProfession>,
    FrHear<CharacterCreated, &CharCreate::OnCreated>,
    FrHear<CreationRefused, &CharCreate::OnRefused>,
    FrHear<CreationItemAdded, &CharCreate::TakeItem>,
    FrHear<CreationItemRemoved, &CharCreate::DropItem>,
    FrHear<CreationItemTouched, &CharCreate::MoveItem>,
    FrHear<CreationItemKept, &CharCreate::KeepItem>,
    // the log-in server
    FrFrom<PLAY_WAIT, UiWaitDone, &CharCreate::OnPlayed>,
    FrFrom<PLAY_WAIT, UiWaitFailed, &CharCreate::OnNotPlayed>,
    // the context
    FrHear<CrStateChanged, &CharCreate::ShowStep>,
    FrHear<CrReadyChanged, &CharCreate::ChangeReady>,
    FrHear<IsCreationCancelled, &CharCreate::TellCancelled>,
    FrHear<IsPlayAsked, &CharCreate::TellPlayAsked>,
};

// --- How one turns the character ---

class CameraHelp : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t TEXT = 0, IMAGE = 1;
        FrIgnoreMouse(Frame());
        FrCreate(Frame(), {.id = TEXT,
                           .proc = &CtlTextProc,
                           .style = FR_STYLE_LAYS_OUT,
                           .parameter = TEXT_TURN_CHARACTER_HELP,
                           .name = u"TxtHelp"});
        CtlTextSetLook(Child(TEXT), {.effects = FNT_EFFECT_SHADOW, .color = 0xFFFFFFFF});
        const Owned<HGrMaterial> mouse = FrModelTextureMaterial(ART_MOUSE_HELP);
        FrCreate(Frame(),
                 {.id = IMAGE, .proc = &CtlImgProc, .parameter = CtlImage{mouse.get(), {64, 128}}, .name = u"ImgHelp"});
        FrHandlerPush(Frame(), &UiArtPanelProc);
        FrFormApply(Frame(), u"CharCreate-CameraHelp");
    }
};
constexpr FrRow<CameraHelp> HELP_ROWS[] = {FrOn<FrCreateMsg, &CameraHelp::Create>};
}

constinit const FrClass CharCreateProc = {.rows = ROWS, .base = &CtlDefProc};
constinit const FrClass CharCreateCameraHelpProc = {.rows = HELP_ROWS};
