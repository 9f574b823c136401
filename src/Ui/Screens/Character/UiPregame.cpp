#include "Ui/Screens/Character/UiPregame.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Download/Dn/DnApi.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/PostProc.h"
#include "Model/CpsApi.h"
#include "Model/ModelLocation.h"
#include "Net/Client/GcApi.h"
#include "Platform/Pref/PrApi.h"
#include "Sound/SndApi.h"
#include "Text/Rules/CharData.h"
#include "Ui/BareControls/CtlProtocol.h"
#include "Ui/Screens/Account/ActCtlLogin.h"
#include "Ui/Screens/Character/UiChFiles.h"
#include "Ui/Screens/Character/UiChSelect.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Screens/Character/UiKindPage.h"
#include "Ui/Screens/Character/UiPregameScene.h"
#include "Ui/Shell/DnStat.h"

#include <algorithm>
#include <optional>

namespace
{
enum : uint32_t
{
    LOGIN,
    CHOOSING,
    KIND,
    STATUS
};
enum Timer : uint32_t
{
    CLOTHES = 1,
    BACKGROUND
};
constexpr float POLL_SECONDS = 1;
constexpr FileId LOOP{134812};     // the music behind the screen

void PlayBehind(FileId file, uint32_t category)
{
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(file, name);
    SndPlay(name, category | SND_FORGET);
}

// --- What a character wears ---

bool IsSeen(const CharSummary& summary, const CharSummaryItem& item)
{
    constexpr uint32_t HEADGEAR = 17, MASK = 19;
    const uint32_t itemClass = CompositeGetClass(item.id);
    return summary.showsAll || (itemClass != HEADGEAR && itemClass != MASK);
}

std::vector<FileId> FilesOf(const CharSummary& summary)
{
    std::vector<uint32_t> ids;
    for (const CharSummaryItem& item : std::span(summary.items, summary.itemCount))
        ids.push_back(item.id);
    std::vector<FileId> files;
    CompositeEnumManifestFiles(ids, files);
    return files;
}

void Dress(const UiChFigure& figure, const CharSummary& summary)
{
    constexpr uint32_t HEADGEAR = 17;
    UiChModelRemoveAllItems(figure);
    for (const CharSummaryItem& item : std::span(summary.items, summary.itemCount))
    {
        if (!IsSeen(summary, item))
            continue;
        if (CompositeIsItem(item.id))
            UiChModelSetItem(figure, item);
        else if (CompositeMatches(item.id, UiChSummaryGetProfession(summary), HEADGEAR))
            UiChModelAttachProp(figure, FileId{item.id});
    }
}

// Until its own clothes have arrived.
void DressAsBeginner(const UiChFigure& figure, const CharSummary& summary)
{
    constexpr uint32_t COLOR = 14;
    uint32_t chapter = summary.chapter;
    if (!chapter || chapter > BODY_SETS)
        chapter = ConstCharGetProfessionChapter(
            std::min(UiChSummaryGetProfession(summary), ProfessionId{PROFESSION_COUNT - 1}));
    UiChModelSetStartingOutfit(figure, std::max(chapter, 1u), COLOR);
}

struct Slot
{
    UiChFigure figure;     // none: the place is free
    std::u16string name;
    std::optional<GcCharacterSummary> undressed;     // who is to be seen as soon as somebody looks
    std::optional<CharSummary> waitsFor;             // whose clothes haven't arrived
};
constexpr int32_t NOBODY = -1;

// --- The controller ---

class UiPregame : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);

    // --- The player ---
    void Press(const FrPressMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            FrMouseBeginRelative(in.button);
    }
    void Turn(const FrMouseLookMsg& in);
    void Zoom(const FrWheelMsg& in)
    {
        constexpr float SPEED = -0.114583336f;
        ZoomBy(static_cast<float>(in.delta) * SPEED);
    }

    // --- Each frame ---
    void Update(const FrRenderMsg& in);
    void Draw(const FrDrawMsg& in) { m_scene->Draw(Frame(), m_camera.Now(m_scene->Stand()), in.seconds, Shown()); }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float CARDS_HEIGHT = 256, MOST = 0.5f;
        m_aspect = in.height > 0 ? in.width / in.height : 1;
        m_covered = in.height > 0 ? std::min(CARDS_HEIGHT / in.height, MOST) : 0;
        FrameFigure();
    }
    void Wait(const FrTimerMsg& in);
    void BeginSounds();
    void Enable(const FrEnableMsg&)
    {
        for (const FrameId child : FrGetChildren(Frame()))
            FrEnable(child, FrIsEnabled(Frame()));
    }

    // --- The game controller ---
    void TellState(UiPregameStateMsg& in) { in.answer = State(); }
    void LogIn(const UiPregameLogInMsg& in) { FrSendMessage(Child(LOGIN), ActLogInMsg{in.password}); }
    void ShowChoosing();
    void LeaveLogin();
    void Refresh() { FrSendMessage(Child(CHOOSING), UiChSelectRefreshMsg{}); }
    void ShowScreen(const UiPregameShowMsg& in);
    void BeginCreation();
    void EndCreation();
    void Leave(const LeaveWanted& in)
    {
        if (in.isWanted)
            LogOut();
    }
    void StayHere() { GamePost(LeaveWanted{false, false}); }

    // --- The creation ---
    void SetCamera(const UiPregameCameraMsg& in)
    {
        m_camera.Show(in.camera);
        CompositeProcessPending();
        FrameFigure();
    }
    void SetAppearance(const UiPregameAppearanceMsg& in);
    void SetItem(const UiPregameItemMsg& in)
    {
        if (m_new.figure)
            UiChModelSetSlotItem(m_new.figure, in.item, in.slot);
    }
    void ShowNew(const UiPregameShowNewMsg& in)
    {
        m_new.isShown = in.isShown;
        Choose(NOBODY);
    }
    void TellNewSlot(UiPregameNewSlotMsg& in) { in.slot = m_new.slot; }
    void TellHeight(UiPregameHeightMsg& in) { in.height = HeightsOf(m_new.figure).now; }
    void TellHead(UiPregameHeadMsg& in);

    // --- The choice ---
    void ClearList();
    void AddToList(const UiChListed& in);
    void ChooseByName(const UiChChosen& in);
    void Delete(const UiChDeleted& in);
    void Rename(const UiChRenamed& in)
    {
        if (const int32_t slot = Find(in.oldName); slot != NOBODY)
            m_slots[static_cast<size_t>(slot)].name = in.newName;
    }
    void AskKind(const UiChCreateWanted& in);
    void ReturnToChoosing();
    void LogOut();
    void Tell(const FrNotifyMsg& in)
    {
        if (in.type->code >= CTL_FIRST_NOTE)
            FrNotifyParent(Frame(), in);
    }

private:
    UiScreen State() const;
    UiChFigure FigureAt(int32_t slot) const
    {
        return slot >= 0 && static_cast<size_t>(slot) < m_slots.size() ? m_slots[static_cast<size_t>(slot)].figure
                                                                       : nullptr;
    }
    UiChFigure Shown() const { return m_new.isShown ? m_new.figure : FigureAt(m_chosen); }
    static UiChHeights HeightsOf(const UiChFigure& figure)
    {
        return figure ? UiChModelGetHeights(figure) : UiChHeights{};
    }
    UiChHeights FramedHeights() const { return HeightsOf(m_chosen != NOBODY ? FigureAt(m_chosen) : m_new.figure); }
    int32_t Find(const char16_t* name) const;
    void Choose(int32_t slot);
    void FrameFigure();
    void ZoomBy(float distance)
    {
        m_camera.Zoom(distance);
        if (m_camera.Preset() == UiPregameCamera::CHOOSING)
            FrameFigure();
    }
    void PlaceFigure(const UiChFigure& figure);
    void DressSlot(Slot& slot);
    void ShowLogin(const char16_t* account);

    std::unique_ptr<UiPregameScene> m_scene;
    UiPregameCam m_camera;
    std::vector<Slot> m_slots;
    std::vector<Slot> m_before;                       // the last list, whose figures are taken over
    int32_t m_chosen = NOBODY, m_wanted = NOBODY;     // wanted: the place for a new character
    int32_t m_hidden = NOBODY;                        // who was chosen before the screen was hidden
    struct
    {
        UiChFigure figure;
        int32_t slot = NOBODY;     // its place, once it is in the list
        bool isShown = false;
    } m_new;     // who is being made: the list may change meanwhile
    float m_aspect = 1, m_height = 0;
    float m_covered = 0;     // by the cards: that part of the screen, from below
};

void UiPregame::Create(const FrCreateMsg& in)
{
    constexpr uint32_t FADE_MS = 500;
    SndStopAll(FADE_MS);
    FrSetInterfaceFrame(Frame(), false);
    FrSetMouseMask(Frame(), FR_MOUSE_MIDDLE | FR_MOUSE_RIGHT | FR_MOUSE_WHEEL, FR_MOUSE_LEFT);
    m_scene = std::make_unique<UiPregameScene>();
    if (const char16_t* account = in.Get<UiPregameParam>().account)
        ShowLogin(account);
    else
        ShowChoosing();
    FrCreate(Frame(), {.id = STATUS, .proc = &DnStatProc, .name = u"DnStat"});
    FrSetDrawOrder(Child(STATUS), 1);
    FrFormApply(Frame(), u"UiPregame");
    DnRequestFiles(std::array{LOOP}, DN_TRACKED | DN_HIGH);
    BeginSounds();
}

UiScreen UiPregame::State() const
{
    if (Child(KIND) != FrameId{})
        return UiScreen::NEW_KIND;
    if (Child(CHOOSING) != FrameId{})
        return UiScreen::CHOOSING;
    return Child(LOGIN) != FrameId{} ? UiScreen::LOGIN : UiScreen::PREGAME;
}

// --- Screens ---

void UiPregame::ShowLogin(const char16_t* account)
{
    FrCreate(Frame(), {.id = LOGIN,
                       .proc = &ActFrLoginProc,
                       .style = FR_STYLE_FILL,
                       .parameter = ActLoginDefaults{account, ActLoginGetDefaults().character}});
    m_camera.Show(UiPregameCamera::LOGIN);
    FrameFigure();
}

void UiPregame::ShowChoosing()
{
    GamePost(ChoosingShown{});
    PrResetCharacter();
    m_camera.Show(UiPregameCamera::CHOOSING);
    FrDestroy(Child(CHOOSING));
    FrCreate(Frame(), {.id = CHOOSING, .proc = &UiChSelectProc, .style = FR_STYLE_FILL});
    FrameFigure();
}

void UiPregame::LeaveLogin()
{
    constexpr float SECONDS = 0.25f;
    FrEnable(Child(LOGIN), false);
    FrFade(Child(LOGIN), FR_FADE_DESTROY, 1, 0, SECONDS);
    ShowChoosing();
}

void UiPregame::LogOut()
{
    FrTimerKill(Frame(), CLOTHES);
    for (const uint32_t child : {LOGIN, CHOOSING, KIND})
        FrDestroy(Child(child));
    m_slots.clear();
    m_before.clear();
    m_new = {};
    m_chosen = m_wanted = m_hidden = NOBODY;
    const std::u16string account = GcGetAccount().name;
    PrSaveChanges();     // while there is an account that keeps them
    GcClearAccount();
    ShowLogin(account.c_str());
    GamePost(LoginShown{});
}

// The characters are hidden while the player says what kind the new one shall be.
void UiPregame::AskKind(const UiChCreateWanted& in)
{
    m_wanted = static_cast<int32_t>(in.slot);
    m_hidden = m_chosen;
    Choose(NOBODY);
    FrEnable(Child(CHOOSING), false);
    FrShow(Child(CHOOSING), false);
    FrDestroy(Child(KIND));
    FrCreate(Frame(), {.id = KIND, .proc = &CrPvpPvmProc, .style = FR_STYLE_FILL});
    m_camera.Show(UiPregameCamera::LOGIN);
    FrameFigure();
}

// Without characters, choosing anew would lead right back to a new one.
void UiPregame::ReturnToChoosing()
{
    FrDestroy(Child(KIND));
    m_wanted = NOBODY;
    if (Child(CHOOSING) == FrameId{})
        return ShowChoosing();
    PrResetCharacter();
    m_camera.Show(UiPregameCamera::CHOOSING);
    FrEnable(Child(CHOOSING), true);
    FrShow(Child(CHOOSING), true);
    Choose(std::exchange(m_hidden, NOBODY));
}

void UiPregame::ShowScreen(const UiPregameShowMsg& in)
{
    if (!in.isShown && State() == UiScreen::CHOOSING)
    {
        m_hidden = m_chosen;
        Choose(NOBODY);
    }
    const uint32_t screen = Child(KIND) != FrameId{} ? KIND : Child(CHOOSING) != FrameId{} ? CHOOSING : LOGIN;
    FrShow(Child(screen), in.isShown);
    if (in.isShown && screen == CHOOSING)
        Choose(std::exchange(m_hidden, NOBODY));
}

// --- A new character ---

void UiPregame::BeginCreation()
{
    if (m_wanted == NOBODY)
        return;
    for (const uint32_t child : {KIND, CHOOSING})
    {
        FrEnable(Child(child), false);
        FrShow(Child(child), false);
    }
    if (!m_new.figure)
    {
        const auto free = std::ranges::find(m_slots, nullptr, &Slot::figure);
        m_new = {UiChModelCreate(), FigureAt(m_wanted) ? static_cast<int32_t>(free - m_slots.begin()) : m_wanted};
        UiChModelMakeCurrent(m_new.figure);
        PlaceFigure(m_new.figure);
    }
    Choose(NOBODY);
}

void UiPregame::EndCreation()
{
    m_new = {};
    Choose(NOBODY);
    if (Child(KIND) == FrameId{})
        return ReturnToChoosing();
    FrEnable(Child(KIND), true);
    FrShow(Child(KIND), true);
    m_camera.Show(UiPregameCamera::LOGIN);
    FrameFigure();
}

void UiPregame::SetAppearance(const UiPregameAppearanceMsg& in)
{
    if (!m_new.figure)
        return;
    UiChModelSetAppearance(m_new.figure, in.appearance);
    CompositeProcessPending();
    UiChModelAnimate(m_new.figure, 0);
    m_scene->SetScale(UiChModelGetScale(m_new.figure));
    if (m_camera.Preset() != UiPregameCamera::BODY && m_camera.Preset() != UiPregameCamera::FACE)
        FrameFigure();
}

// Its head as the camera will see it when it has arrived.
void UiPregame::TellHead(UiPregameHeadMsg& in)
{
    const UiChHeights heights = HeightsOf(m_new.figure);
    if (heights.least == 0 && heights.most == 0)
        return;
    const UiChPlace& stand = m_scene->Stand();
    const UiPregameCam::View view = m_camera.Wanted(stand);
    // The heights are those of a cylinder around the whole figure, with all that it could wear.
    const std::optional<UiChPlace> head = UiChModelQueryLink(m_new.figure, MODEL_HEAD);
    const float part = head ? (stand.position.z - head->position.z) / heights.now : 1;
    in.low = view.HeightOnScreen(stand.position - Vec3{0, 0, heights.least * part}, m_aspect);
    in.high = view.HeightOnScreen(stand.position - Vec3{0, 0, heights.most * part}, m_aspect);
}

// --- The characters ---

int32_t UiPregame::Find(const char16_t* name) const
{
    const auto slot = std::ranges::find(m_slots, name, &Slot::name);
    return *name && slot != m_slots.end() ? static_cast<int32_t>(slot - m_slots.begin()) : NOBODY;
}

void UiPregame::Choose(int32_t slot)
{
    m_chosen = slot;
    if (FigureAt(slot))
        DressSlot(m_slots[static_cast<size_t>(slot)]);
    if (const UiChFigure figure = Shown())
        m_scene->SetScale(UiChModelGetScale(figure));
    FrameFigure();
}

// The list is made anew whenever the account changes, also behind another screen.
void UiPregame::ChooseByName(const UiChChosen& in)
{
    const int32_t slot = in.name ? Find(in.name) : NOBODY;
    if (FrIsShown(Child(CHOOSING)))
        Choose(slot);
    else
        m_hidden = slot;
}

void UiPregame::ClearList()
{
    m_chosen = NOBODY;
    m_before = std::move(m_slots);
    m_slots.clear();
}

void UiPregame::AddToList(const UiChListed& in)
{
    Slot& slot = m_slots.emplace_back();
    if (!in.character || !in.figure)
        return;
    const auto before = std::ranges::find(m_before, in.figure, &Slot::figure);
    if (before != m_before.end())
    {
        slot = std::move(*before);
        return;
    }
    slot.figure = in.figure;
    slot.name = in.character->name;
    slot.undressed = *in.character;
}

void UiPregame::PlaceFigure(const UiChFigure& figure)
{
    UiChModelSetPosition(figure, m_scene->Stand().position, m_scene->Stand().direction);
    UiChModelRequestRandomStart(figure);
}

void UiPregame::DressSlot(Slot& slot)
{
    if (!slot.undressed)
        return;
    const GcCharacterSummary character = *std::exchange(slot.undressed, std::nullopt);
    PlaceFigure(slot.figure);
    const std::optional<UiChLoaded> loaded = UiChSummaryLoad(UiChSummaryRecord(character));
    if (!loaded)
        LogPrintW(LOG_FAILURE,
                  u"Character summary invalid for '%s'.  Please log in with this character to correct the problem.",
                  character.name);
    const CharSummary summary = loaded ? static_cast<const CharSummary&>(*loaded) : UiChSummaryReset();
    const bool isKnown = CharDataGetField(APPEARANCE_BODY_SET, summary.character) < BODY_SETS;
    UiChModelSetAppearance(slot.figure, isKnown ? summary.character : 0);
    if (UiChFilesRequest(FilesOf(summary)))
        return Dress(slot.figure, summary);
    slot.waitsFor = summary;
    DressAsBeginner(slot.figure, summary);
    FrTimerKill(Frame(), CLOTHES);
    FrTimerSet(Frame(), CLOTHES, POLL_SECONDS);
}

void UiPregame::Delete(const UiChDeleted& in)
{
    const int32_t slot = Find(in.name);
    if (slot == NOBODY)
        return;
    m_slots[static_cast<size_t>(slot)] = {};
    if (m_chosen == slot)
        Choose(NOBODY);
}

// --- Timers and frames ---

void UiPregame::BeginSounds()
{
    constexpr FileId PLACE{96693};
    PlayBehind(PLACE, SND_CATEGORY_EFFECT);
    FrTimerSet(Frame(), BACKGROUND, 0);
}

void UiPregame::Wait(const FrTimerMsg& in)
{
    if (in.timer == BACKGROUND)
    {
        const Owned<HFile> file(FileOpenId(LOOP, FILE_ACCESS_READ));
        if (!file)
            return FrTimerSet(Frame(), BACKGROUND, POLL_SECONDS);
        return PlayBehind(LOOP, SND_CATEGORY_MUSIC);
    }
    bool isWaiting = false;
    for (Slot& slot : m_slots)
    {
        if (slot.waitsFor && UiChFilesAreThere(FilesOf(*slot.waitsFor)))
            Dress(slot.figure, *std::exchange(slot.waitsFor, std::nullopt));
        isWaiting |= slot.waitsFor.has_value();
    }
    if (isWaiting)
        FrTimerSet(Frame(), CLOTHES, POLL_SECONDS);
}

void UiPregame::Turn(const FrMouseLookMsg& in)
{
    constexpr float ZOOM = -750;
    if (in.held & FR_MOUSE_RIGHT)
        m_camera.Turn(in.x, in.y);
    if (in.held & FR_MOUSE_MIDDLE)
        ZoomBy(in.y * ZOOM);
}

void UiPregame::FrameFigure()
{
    constexpr UiChHeights USUAL = {70, 70, 70};
    const UiChHeights heights = FramedHeights();
    m_height = heights.now;
    m_camera.Frame(heights.most > 0 ? heights : USUAL, m_aspect, m_covered);
}

void UiPregame::Update(const FrRenderMsg& in)
{
    constexpr float CHANGE = 1;
    if (const float height = FramedHeights().now; std::abs(height - m_height) > CHANGE)
        FrameFigure();
    m_scene->Update(in.seconds);
    m_camera.Update(in.seconds);
    CompositeProcessPending();
    ModelAdvanceTime(in.seconds);
    PostProcUpdate(in.seconds);
    for (Slot& slot : m_slots)
        if (slot.figure)
        {
            if (UiChModelIsWanted(slot.figure))
                DressSlot(slot);
            UiChModelAnimate(slot.figure, in.seconds);
        }
    if (m_new.figure)
        UiChModelAnimate(m_new.figure, in.seconds);
}

constexpr FrRow<UiPregame> ROWS[] = {
    FrOn<FrCreateMsg, &UiPregame::Create>,
    // the player
    FrOn<FrPressMsg, &UiPregame::Press>,
    FrOn<FrMouseLookMsg, &UiPregame::Turn>,
    FrOn<FrWheelMsg, &UiPregame::Zoom>,
    // each frame
    FrHear<FrRenderMsg, &UiPregame::Update>,
    FrOn<FrDrawMsg, &UiPregame::Draw>,
    FrOn<FrLayoutMsg, &UiPregame::Arrange>,
    FrOn<FrTimerMsg, &UiPregame::Wait>,
    FrOn<FrEnableMsg, &UiPregame::Enable>,
    // the game controller
    FrOn<UiPregameStateMsg, &UiPregame::TellState>,
    FrOn<UiPregameLogInMsg, &UiPregame::LogIn>,
    FrOn<UiPregameLoggedInMsg, &UiPregame::LeaveLogin>,
    FrOn<UiPregameRefreshMsg, &UiPregame::Refresh>,
    FrOn<UiPregameShowMsg, &UiPregame::ShowScreen>,
    FrOn<UiPregameHideMsg, &UiPregame::BeginCreation>,
    FrOn<UiPregameReturnMsg, &UiPregame::EndCreation>,
    FrHear<LeaveWanted, &UiPregame::Leave>,
    FrHear<TravelCancelled, &UiPregame::StayHere>,
    FrHear<SoundsStopped, &UiPregame::BeginSounds>,
    // the creation
    FrOn<UiPregameCameraMsg, &UiPregame::SetCamera>,
    FrOn<UiPregameAppearanceMsg, &UiPregame::SetAppearance>,
    FrOn<UiPregameItemMsg, &UiPregame::SetItem>,
    FrOn<UiPregameShowNewMsg, &UiPregame::ShowNew>,
    FrOn<UiPregameNewSlotMsg, &UiPregame::TellNewSlot>,
    FrOn<UiPregameHeightMsg, &UiPregame::TellHeight>,
    FrOn<UiPregameHeadMsg, &UiPregame::TellHead>,
    // the choice of a character, and of the kind of a new one
    FrFrom<CHOOSING, UiChListCleared, &UiPregame::ClearList>,
    FrFrom<CHOOSING, UiChListed, &UiPregame::AddToList>,
    FrFrom<CHOOSING, UiChChosen, &UiPregame::ChooseByName>,
    FrFrom<CHOOSING, UiChDeleted, &UiPregame::Delete>,
    FrFrom<CHOOSING, UiChRenamed, &UiPregame::Rename>,
    FrFrom<CHOOSING, UiChCreateWanted, &UiPregame::AskKind>,
    FrFrom<CHOOSING, UiChLogOutWanted, &UiPregame::LogOut>,
    FrFrom<KIND, UiKindBack, &UiPregame::ReturnToChoosing>,
    // all else is the game controller's
    FrOn<FrNotifyMsg, &UiPregame::Tell>,
};
}

constinit const FrClass UiPregameProc = {.rows = ROWS, .style = FR_STYLE_VIEWPORT};
