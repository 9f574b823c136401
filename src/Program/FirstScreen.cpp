// The first screen: shows that the whole client works, from the archive to the servers. The user interface will take its
// place.
//
// It logs in with the account of the options and shows the characters. Enter goes to the game server, Escape comes back,
// and quits where there is no game to come back from. A connection that is lost is made again.

#include "Base/rtl/Array.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Path.h"
#include "Client/Chat/CtChat.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Map/Map.h"
#include "Events/CharEvents.h"
#include "Events/MissionEvents.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/PostProc.h"
#include "Model/CpsApi.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcGameCmd.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Pref/PrApi.h"
#include "Program/Door.h"
#include "Sound/SndApi.h"
#include "Text/Const/ConstKey.h"
#include "Text/Const/ConstText.h"
#include "Text/LangApi.h"
#include "Text/Rules/CharData.h"
#include "Text/Rules/CharSummary.h"
#include "Text/TextFiles.h"
#include "Text/TextNames.h"
#include "Ui/Frame/FrLoop.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/GmContext.h"
#include "Win/Window.h"

#include <algorithm>
#include <bit>
#include <string>
#include <utility>
#include <vector>

namespace
{
constexpr uint32_t WIDTH = 960, HEIGHT = 600, FRAMES_PER_SECOND = 60;
constexpr uint32_t SKY = 0xFF5878A0;
constexpr float GLOW = 0.15f;

constexpr float MARGIN = 24, LINE_HEIGHT = 28;
constexpr uint32_t TEXT_STYLE = 11;
constexpr FileId CLICK{175328};     // of buttons

constexpr float RETRY_SECONDS = 3;
constexpr float SILENCE_SECONDS = 10;     // after which a server won't answer any more
constexpr float REFRESH_SECONDS = 0.5f;

// --- The scene: a monument that turns, on a plain that ends in the fog, and beside it the first character ---

// In the archive, from tools/textures.
constexpr FileId GRASS{405000}, STONE{405001}, GOLD{405002};
constexpr FileId MODEL_EFFECTS{206255};

bool ReadSummary(const GcCharacterSummary& character, CharSummary& summary)
{
    return CharSummaryRead({character.data, std::min<size_t>(character.size, sizeof character.data)}, summary);
}

// Stands in the scene as soon as somebody has logged in.
class Hero
{
public:
    void Update(float seconds)
    {
        ModelAdvanceTime(seconds);
        m_seconds += seconds;
        GcCharacterSummary character;
        CharSummary summary;
        const bool isThere = GcGetCharacter(0, &character) && ReadSummary(character, summary);
        if (isThere == m_isThere && (!isThere || summary == m_summary))
            return;
        m_isThere = isThere;
        m_made = {};
        if (isThere)
            Dress(m_summary = summary);
    }
    // What is to be drawn.
    const std::vector<HGrModel>& Animate(const Vec3& eye, const Vec3& direction)
    {
        m_models.clear();
        const float seconds = std::exchange(m_seconds, 0.0f);
        if (m_made.model)
        {
            CompositeProcessPending();
            ModelViewChanged(eye, direction);
            ModelAnimate(m_made.model.get(), &m_models, seconds);
        }
        return m_models;
    }

private:
    void Dress(const CharSummary& summary)
    {
        constexpr Vec3 PLACE = {3.8f, -6, 4}, TO_VIEWER = {-0.45f, -0.9f, 0};
        constexpr float UNITS = 0.13f;     // of the scene in one of models
        constexpr ModelSequenceId STAND{1};
        m_made = CompositePlayerCreate(COMPOSITE_FULL_DETAIL, CompositeResolution::FULL, summary.character, PLACE);
        for (const CharSummaryItem& item : std::span(summary.items, summary.itemCount))
            CompositePlayerSetItem(m_made.composite.get(), item.id, item.color, item.flags);
        HModel model = m_made.model.get();
        ModelSetScale(model, m_made.scale * UNITS);
        ModelSetPosition(model, PLACE, TO_VIEWER);
        ModelPlaySequence(model, STAND, MODEL_PLAY_AT_ONCE);
    }

    bool m_isThere = false;
    CharSummary m_summary = {};
    CompositeMade<HCompositePlayer> m_made;
    float m_seconds = 0;     // since the last picture
    std::vector<HGrModel> m_models;
};

Owned<HGrMaterial> MakeLitMaterial(FileId file)
{
    const Owned<HGrTexture> texture(GrTextureLoad(file));
    const GrMatLayer layer = {texture.get(), GR_OP_REPLACE, GR_LAYER_LIT};
    return Owned<HGrMaterial>(GrMaterialCreate({&layer, 1}));
}

class Scene : public CtlInstance
{
public:
    void Create()
    {
        FrSetInterfaceFrame(Frame(), false);
        GrLightSetDirection(m_sun.get(), {0.5f, 0.8f, 0.6f}, false);
        GrLightSetSecondColor(m_sun.get(), 0xFFB0C8E0, 0.35f);
        const Owned<HGrGeoset> block(GrBuildBoxGeoset({-2.5f, -2.5f, -9}, {2.5f, 2.5f, -4}));
        HGrGeoset geosets[] = {block.get()};
        HGrMaterial materials[] = {m_gold.get()};
        m_block.reset(GrModelCreate(geosets, materials));
    }

    // A replay must come to the same angle in the same frame.
    void Update(const FrUpdateMsg& in)
    {
        constexpr float RADIANS_PER_SECOND = 0.4f;
        m_angle += RADIANS_PER_SECOND * in.seconds;
        in.frame->check ^= uint64_t{std::bit_cast<uint32_t>(m_angle)} << 32;
        m_hero.Update(in.seconds);
    }

    void Draw(const FrRenderMsg& in)
    {
        PostProcUpdate(in.seconds);
        constexpr float FOG_START = 40, FOG_END = 160;
        constexpr Vec3 EYE = {-9, -38, -14}, TARGET = {-9, 0, -3};
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 1.0f, 1000);
        GrTransLookAt(GR_TRANS_VIEW, EYE, TARGET, {0, 0, -1});     // z grows downward
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrModelSetTransform(m_plain.get(), 0);
        GrTransRotate(GR_TRANS_MODEL, {0, 0, 1}, m_angle);
        for (HGrModel model : {m_base.get(), m_column.get(), m_block.get()})
            GrModelSetTransform(model, 0);

        std::vector<HGrModel> models = {m_plain.get(), m_base.get(), m_column.get(), m_block.get()};
        const std::vector<HGrModel>& hero = m_hero.Animate(EYE, TARGET - EYE);
        models.insert(models.end(), hero.begin(), hero.end());
        GrModelBindCurrentViewMany(models);
        GrDeviceSetFog(nullptr, SKY, FOG_START, FOG_END);
        PostProcRender(models, nullptr, true, SKY);
    }

private:
    Owned<HGrMaterial> m_grass = MakeLitMaterial(GRASS);
    Owned<HGrMaterial> m_stone = MakeLitMaterial(STONE);
    Owned<HGrMaterial> m_gold = MakeLitMaterial(GOLD);
    Owned<HGrLight> m_sun{GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFFFFFFF, 0.9f)};
    Owned<HGrModel> m_plain{GrBuildFlatDiscModel({0, 0, 4}, 64, 400, GrBuildTexture::ONCE, m_grass.get())};
    Owned<HGrModel> m_base{GrBuildDiscModel({{0, 0}, 2, 4, 6, 32}, m_stone.get())};
    Owned<HGrModel> m_column{GrBuildDiscModel({{0, 0}, -4, 2, 2, 24}, m_stone.get())};
    Owned<HGrModel> m_block;
    float m_angle = 0;
    Hero m_hero;
};

constexpr FrRow<Scene> SCENE_ROWS[] = {
    FrOn<FrCreateMsg, &Scene::Create>,
    FrHear<FrUpdateMsg, &Scene::Update>,
    FrHear<FrRenderMsg, &Scene::Draw>,
};
constinit const FrClass SceneProc = {.rows = SCENE_ROWS};

// --- Text ---

CodedText WithRemark(CodedText text, CodedText remark)
{
    return {TEXT_WITH_REMARK, Str1(text), Str2(remark)};
}

CodedText KeyHint(TextId what, uint32_t key)
{
    return WithRemark(what, ConstKeyGetName(key));
}

CodedText Describe(const GcCharacterSummary& character)
{
    CharSummary summary;
    if (!ReadSummary(character, summary))
        return {TEXT_WITH_REMARK, Lit1(character.name), Lit2(u"?")};
    const uint32_t profession = CharDataGetField(APPEARANCE_PROFESSION, summary.character);
    const CodedText remark = TextJoin(ConstCharGetProfessionName(std::min(profession, PROFESSION_COUNT - 1)),
                                      TEXT_COMMA, {TEXT_LEVEL, Num1(summary.level)});
    return {TEXT_WITH_REMARK, Lit1(character.name), Str2(remark)};
}

CodedText DescribeFailure(uint32_t result)
{
    constexpr uint32_t WRONG_PASSWORD = 11;
    switch (result)
    {
    case GC_CONNECTION_LOST:
    case GC_CONNECTION_ENDS:
        return TEXT_TRYING_AGAIN;
    case GC_CANCELLED:
    case GC_UNREACHABLE:
    case GC_NO_ADDRESS:
        return TEXT_SERVER_IS_SILENT;
    case WRONG_PASSWORD:
        return TEXT_WRONG_PASSWORD;
    default:
        return {TEXT_ERROR_WITH_CODE, Str1(TEXT_SOMETHING_WENT_WRONG), Str2({TEXT_NUMBER, Num1(result)})};
    }
}

// --- The connections ---

// String files that the archive lacks; where there is a downloader, it brings them.
constinit uint32_t s_missingFiles = 0;

void OnTextFileWanted(FileId file)
{
    const Owned<HFile> handle(FileOpenId(file, FILE_ACCESS_READ));
    s_missingFiles += !handle;
}

class Session
{
public:
    enum class State
    {
        OFFLINE,
        CONNECTING,
        CHOOSING,     // the characters are there
        ENTERING,
        PLAYING,
    };

    Session() = default;
    ~Session() { StopTimers(); }
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    void Start(const MainStartRecord& start)
    {
        m_account = start.email;
        m_character = start.character;
        LogIn(start.password);
    }

    State GetState() const { return m_state; }
    bool HasAccount() const { return !m_account.empty(); }
    const char16_t* Account() const { return m_account.c_str(); }
    uint32_t Failure() const { return m_failure; }     // GC_SUCCESS when all is well

    bool WantsGame() const { return m_wantsGame; }

    // What the user wants; the session gets there when it can.
    void Play()
    {
        m_wantsGame = HasAccount();
        if (m_state == State::OFFLINE)
            LogInAgain();
        else if (m_state == State::CHOOSING)
            EnterGame();
    }
    void Leave()
    {
        m_wantsGame = false;
        if (m_state == State::PLAYING)
            GcGameLeave();
    }

    // To the first map, or from one to the next.
    void Travel() { Await(State::ENTERING, GcKind::GAME_CONNECT); }

    void OnEvent(const void* event)
    {
        if (const auto* login = GcEventAs<GcLoginReply>(event))
            OnLogin(login->result);
        else if (const auto* loggedIn = GcEventAs<GcLoggedIn>(event))
        {
            if (!loggedIn->isLoggedIn && m_state == State::CHOOSING)
                Fail(GC_CONNECTION_LOST);
        }
        else if (const auto* transfer = GcEventAs<GcTransferReply>(event))
            OnTransfer(*transfer);
        else if (const auto* connect = GcEventAs<GcGameConnectReply>(event))
            OnGameConnect(connect->result);
        else if (const auto* closed = GcEventAs<GcGameClosed>(event))
            OnGameClosed(closed->status);
    }

private:
    void LogIn(const char16_t* password)
    {
        if (!HasAccount())
            return;
        GcRequestLogin(m_account.c_str(), password, m_character.c_str(), u"", false);
        Await(State::CONNECTING, GcKind::LOGIN);
    }

    // The network layer keeps the password.
    void LogInAgain() { LogIn(GcGetAccount().password); }

    void EnterGame()
    {
        MsCliRequestReturn(false);
        Await(State::ENTERING, GcKind::TRANSFER);
    }

    void OnLogin(uint32_t result)
    {
        if (result)
            return Fail(result);
        Choose();
    }

    void Choose()
    {
        Reach(State::CHOOSING);
        if (m_wantsGame)
            EnterGame();
    }

    // The mission client goes on to the game server.
    void OnTransfer(const GcTransferReply& reply)
    {
        if (reply.result)
            return Fail(reply.result);
        Await(State::ENTERING, GcKind::GAME_CONNECT);
    }

    void OnGameConnect(uint32_t result)
    {
        if (result)
            return Fail(result == GC_GAME_CONNECT_FAILED ? GC_UNREACHABLE : result);
        Reach(State::PLAYING);
        if (!m_wantsGame)
            GcGameLeave();
    }

    void OnGameClosed(uint32_t status)
    {
        if (m_state == State::ENTERING)
            return;     // the last map's
        if (status != GC_GAME_GIVEN_UP)
            Fail(status == GC_GAME_CLOSED ? GC_CONNECTION_LOST : status);
        else if (GcIsLoggedIn())
            Choose();
        else
            LogInAgain();
    }

    void Await(State state, GcKind request)
    {
        StopTimers();
        m_state = state;
        m_request = request;
        EvtTimerAdd(OnSilence, Self(), SILENCE_SECONDS);
    }

    void Reach(State state)
    {
        StopTimers();
        m_state = state;
        m_failure = GC_SUCCESS;
    }

    // What the server refused would be refused again; the user may try it.
    void Fail(uint32_t result)
    {
        StopTimers();
        m_state = State::OFFLINE;
        m_failure = result;
        constexpr uint32_t LOST[] = {GC_CANCELLED, GC_CONNECTION_LOST, GC_CONNECTION_ENDS, GC_NO_ADDRESS,
                                     GC_UNREACHABLE};
        if (std::ranges::find(LOST, result) != std::end(LOST))
            EvtTimerAdd(OnRetry, Self(), RETRY_SECONDS);
    }

    void StopTimers()
    {
        EvtTimerRemove(OnSilence, Self());
        EvtTimerRemove(OnRetry, Self());
    }

    static void OnSilence(uintptr_t self, float) { GcCancelRequests(reinterpret_cast<Session*>(self)->m_request); }
    static void OnRetry(uintptr_t self, float) { reinterpret_cast<Session*>(self)->LogInAgain(); }
    uintptr_t Self() { return reinterpret_cast<uintptr_t>(this); }

    std::u16string m_account;
    std::u16string m_character;
    State m_state = State::OFFLINE;
    GcKind m_request = GcKind::LOGIN;
    uint32_t m_failure = GC_SUCCESS;
    bool m_wantsGame = false;
};

// --- The screen ---

void PlayInterfaceSound(FileId file)
{
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(file, name);
    SndPlay(name, SND_CATEGORY_INTERFACE | SND_OF_PLAYER | SND_FORGET);
}

class FirstScreen : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrSetFont(Frame(), TEXT_STYLE);
        FrIgnoreMouse(Frame());
        FrSetDrawOrder(Frame(), 1);     // over the game
        FrKeyBind(Frame(), KEY_ENTER);
        FrKeyBind(Frame(), KEY_ESCAPE);
        m_session.Start(in.Get<MainStartRecord>());
    }

    void Update(const FrUpdateMsg& in)
    {
        SndUpdate();
        ++m_frames;
        m_sinceRefresh += in.realSeconds;
        if (m_sinceRefresh >= REFRESH_SECONDS)
        {
            m_framesPerSecond = static_cast<uint32_t>(static_cast<float>(m_frames) / m_sinceRefresh + 0.5f);
            m_frameMs = static_cast<uint32_t>(1000 * m_sinceRefresh / static_cast<float>(m_frames) + 0.5f);
            m_frames = 0;
            m_sinceRefresh = 0;
        }
        Write();
        TextUpdate(static_cast<uint32_t>(in.realSeconds * 1000 + 0.5f));
        TextReleaseScratch();
        in.frame->check ^= ComputeCheck();
    }

    void Build(const FrBuildMsg& in)
    {
        float top = in.rect.y1 - MARGIN;
        for (const Line& line : m_lines)
        {
            FrContentAddText(Frame(), {.text = line.shown,
                                       .rect = {MARGIN, top - LINE_HEIGHT, in.rect.x1, top},
                                       .flags = FR_TEXT_SINGLE_LINE});
            top -= LINE_HEIGHT;
        }
    }

    void Show(const FrTextMsg& in)
    {
        Line& line = m_lines[in.cookie];
        line.shown = line.coded.empty() ? u"" : in.text;
        FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
    }

    void Press(const FrKeyDownMsg& in)
    {
        PlayInterfaceSound(CLICK);
        if (in.key == KEY_ENTER)
            m_session.Play();
        else if (m_session.WantsGame())
            m_session.Leave();
        else
            EvtPostQuit();
    }

    void Hear(const FrAppMsg& in) { m_session.OnEvent(in.event); }
    void Travel() { m_session.Travel(); }

    // In the game, Enter belongs to the chat.
    void BeginGame() { FrKeyUnbind(Frame(), KEY_ENTER); }
    void EndGame()
    {
        FrKeyUnbind(Frame(), KEY_ENTER);
        FrKeyBind(Frame(), KEY_ENTER);
    }

private:
    // A coded string on the screen. It is decoded when it changes, and shown when its string files are there.
    struct Line
    {
        std::u16string coded, shown;
    };

    // What a replay must come to in the same frame: the connections, and what the user is told. How soon the wording of
    // that is there depends on the disk, so the coded strings count.
    uint32_t ComputeCheck() const
    {
        const Session::State state = m_session.GetState();
        uint32_t crc = CrcCompute(0, &state, sizeof state);
        for (const Line& line : m_lines)
            crc = CrcCompute(crc, line.coded.data(), line.coded.size() * sizeof(char16_t));
        return crc;
    }

    // Lines that are the same as before cost nothing.
    void Write()
    {
        using State = Session::State;
        const State state = m_session.GetState();
        const TextId connection = state == State::OFFLINE                                  ? TEXT_OFFLINE
                                  : state == State::CONNECTING || state == State::ENTERING ? TEXT_CONNECTING
                                                                                           : TEXT_ONLINE;
        m_next = 0;
        if (MapIsLoaded())
            return WriteInGame();
        Add({TEXT_WITH_REMARK, Lit1(u"Ky.dat"), Str2({TEXT_FILES_LEFT, Num1(s_missingFiles)})});
        Add({TEXT_SERVER, Str1(connection)});
        if (m_session.HasAccount())
            Add({TEXT_WITH_REMARK, Str1(TEXT_ACCOUNT), Lit2(m_session.Account())});
        Add(WithRemark({TEXT_FRAMES_PER_SECOND, Num1(m_framesPerSecond)}, {TEXT_MILLISECONDS, Num1(m_frameMs)}));
        Add(nullptr);
        if (m_session.Failure())
            Add(DescribeFailure(m_session.Failure()));
        if (state >= State::CHOOSING)
            WriteCharacters();
        if (state == State::PLAYING)
            WritePing();
        Add(nullptr);
        if (m_session.HasAccount() && !m_session.WantsGame())
            Add(KeyHint(TEXT_PLAY, KEY_ENTER));
        Add(KeyHint(m_session.WantsGame() ? TEXT_BACK : TEXT_EXIT, KEY_ESCAPE));
        ClearRest();
    }

    void WriteInGame()
    {
        Add(WithRemark({TEXT_FRAMES_PER_SECOND, Num1(m_framesPerSecond)}, {TEXT_MILLISECONDS, Num1(m_frameMs)}));
        ClearRest();
    }

    void ClearRest()
    {
        while (m_next < std::size(m_lines))
            Add(nullptr);
    }

    void WriteCharacters()
    {
        Add(TEXT_YOUR_CHARACTERS);
        GcCharacterSummary character;
        for (uint32_t i = 0; i < MOST_CHARACTERS && GcGetCharacter(i, &character); ++i)
            Add(Describe(character));
    }

    void WritePing()
    {
        uint32_t latest, average;
        GcGetLatency(&latest, &average);
        Add({TEXT_PING, Num1(latest), Num2(average)});
    }

    void Add(CodedText text)
    {
        const uint32_t number = m_next++;
        Line& line = m_lines[number];
        const std::u16string_view coded = text ? text : u"";
        if (line.coded == coded)
            return;
        line.coded = coded;
        if (text)
            FrTextRequest(Frame(), text, number);
        else
            Show({number, u""});
    }

    static constexpr uint32_t MOST_CHARACTERS = 8;

    Session m_session;
    Line m_lines[MOST_CHARACTERS + 12];
    uint32_t m_next = 0;     // line to write
    uint32_t m_frames = 0;
    uint32_t m_framesPerSecond = 0;
    uint32_t m_frameMs = 0;
    float m_sinceRefresh = 0;
};

constexpr FrRow<FirstScreen> ROWS[] = {
    FrOn<FrCreateMsg, &FirstScreen::Create>,
    FrOn<FrBuildMsg, &FirstScreen::Build>,
    FrOn<FrTextMsg, &FirstScreen::Show>,
    // From outside
    FrOn<FrKeyDownMsg, &FirstScreen::Press>,
    FrHear<FrAppMsg, &FirstScreen::Hear>,
    FrHear<GameConnecting, &FirstScreen::Travel>,
    FrHear<WorldReported, &FirstScreen::BeginGame>,
    FrHear<GameConnectionClosed, &FirstScreen::EndGame>,
    FrHear<FrUpdateMsg, &FirstScreen::Update>,
};
constinit const FrClass FirstScreenProc = {.rows = ROWS};

// --- Start and end ---

// The volumes of the options are in percent. The reverb comes behind the hardware, which turns it off.
void ApplySoundOptions(const MainStartRecord& start)
{
    const std::pair<SndVolume, uint32_t> VOLUMES[] = {{SndVolume::BACKGROUND, start.volumeBackground},
                                                      {SndVolume::EFFECTS, start.volumeEffect},
                                                      {SndVolume::INTERFACE, start.volumeUi},
                                                      {SndVolume::MUSIC, start.volumeMusic},
                                                      {SndVolume::DIALOG, start.volumeDialog}};
    for (const auto& [category, percent] : VOLUMES)
        SndSetCategoryVolume(category, static_cast<float>(percent) * 0.01f);
    SndSetQuality(static_cast<int32_t>(start.soundQuality));
    SndSetHardware3d(start.soundHardware3d);
    SndSetReverbEnabled(start.soundEax);
    SndSetGlobalFocus(start.soundGlobalFocus);
}

MainStartRecord s_start;     // until the frames are made

Owned<HGrDevice> OpenWindow()
{
    Owned<HGrDevice> device(GrDeviceCreate(GrDeviceChooseApi(), 0));
    if (!device)
        return nullptr;
    GrDeviceSelectSettingBank(device.get(), GrBank::WINDOWED);
    GrDeviceSetSetting(device.get(), GrBank::WINDOWED, GR_SET_WIDTH, WIDTH);
    GrDeviceSetSetting(device.get(), GrBank::WINDOWED, GR_SET_HEIGHT, HEIGHT);
    GrDeviceSetSetting(device.get(), GrBank::WINDOWED, GR_SET_FRAME_RATE, FRAMES_PER_SECOND);
    GrDeviceSetWindowTitle(device.get(), AppGetProductName());
    return device;
}

void LoadForms()
{
    constexpr FileId FORMS{96337};
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(FORMS, name);
    FrFormLoad(name);
}

void StartTexts()
{
    const uint32_t wanted = PrGetNumber(PR_NUMBER_LANGUAGE);
    const uint32_t language = LangIsTextLanguage(wanted) ? wanted : uint32_t(LANGUAGE_ENGLISH);
    TextSetLoadCallback(OnTextFileWanted, STRINGS_PER_FILE);
    TextSetGroupFiles(language, ConstTextGetLanguageFiles(language));
    TextSetLanguage(language);
    FrFontDefineTables();
    LoadForms();
    FrSetFontTable(language, 0);
}

// Once: what follows differs as well.
void OnOutOfStep(const EvtInfo& info, const void*)
{
    EvtUnregisterHandler(info.type, OnOutOfStep);
    MessageBoxW(0, u"From here on, the playback differs from what was recorded.", AppGetProductName(),
                MB_OK | MB_ICONERROR);
}

bool StartScreen(const MainStartRecord& start)
{
    Owned<HGrDevice> device = OpenWindow();
    if (!device)
    {
        MessageBoxW(0, u"There is no graphics device that the game can draw with.", AppGetProductName(),
                    MB_OK | MB_ICONERROR);
        EvtPostQuit();
        return false;
    }
    FrInit(device.get());
    ModelEffectsInitialize(MODEL_EFFECTS);
    ModelImpostorsCreate();
    SndSetWindow(GrDeviceGetWindow(device.get()));
    ApplySoundOptions(start);
    StartTexts();
    FrKeyMapSet(FrKeyMap(ConstKeyGetDefaultMap(), KEY_CODES));
    MsCliRegisterEvents();
    CtChatInit();
    GmContextCreate();
    if (start.postProcess)
    {
        PostProcEnable();
        PostProcSetBase(PostProcMode::NORMAL, GLOW);
    }
    EvtRegisterHandler(EvtType::OUT_OF_STEP, OnOutOfStep, 0);
    s_start = start;
    return true;
}

void CreateFrames()
{
    FrCreate(FR_ROOT, {.id = 0, .proc = &DoorProc, .style = FR_STYLE_FILL, .parameter = DoorParam{&SceneProc}});
    FrCreate(FR_ROOT, {.id = 1, .proc = &FirstScreenProc, .style = FR_STYLE_FILL, .parameter = s_start});
    MemWipe(&s_start, sizeof s_start);     // it holds the password
}

void StopScreen()
{
    FrDestroyChildren(FR_ROOT);
    GmContextDestroy();
    CtChatExit();
    MsCliUnregisterEvents();
    SndSetWindow(0);
    if (PostProcIsEnabled())
        PostProcDisable();
    ModelImpostorsRelease();
    FrShutdown();
}

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.startInterface = StartScreen;
    g_mainServices.createRootFrame = CreateFrames;
    g_mainServices.stopInterface = StopScreen;
    return true;
}();
}
