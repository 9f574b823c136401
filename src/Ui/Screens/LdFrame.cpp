#include "Ui/Screens/LdFrame.h"

#include "Base/rtl/Time.h"
#include "Client/Mission/MsCli.h"
#include "Download/Dn/DnApi.h"
#include "Engine/Map/Map.h"
#include "Engine/Terrain/Terrain.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/ModelArriving.h"
#include "Platform/Evt/EvtApi.h"
#include "Text/Const/ConstKey.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Frame/FrLoop.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiSkins.h"
#include "Win/Memory.h"

#include <algorithm>
#include <bit>

namespace
{
enum : uint32_t
{
    SERVER = 1,
    BAR,
    MAP_NAME,
    STATE,
    LEFT
};

constexpr uint32_t FRAMES_PER_SECOND = 25;     // while there is no world yet
constexpr float LONGEST_FRAME = 0.25f;         // that counts as waiting: a map is loaded within one
constexpr GrBank BANKS[] = {GrBank::FULL_SCREEN, GrBank::WINDOWED};
constexpr uint32_t PICTURE_LAYER = 0, BAND_LAYER = 2;

// One for each region.
constexpr UiArt PICTURES[] = {
    ART_LOADING0,  ART_LOADING1,  ART_LOADING2,  ART_LOADING3,  ART_LOADING4,  ART_LOADING5,  ART_LOADING6,
    ART_LOADING7,  ART_LOADING8,  ART_LOADING9,  ART_LOADING10, ART_LOADING11, ART_LOADING12, ART_LOADING13,
    ART_LOADING14, ART_LOADING15, ART_LOADING16, ART_LOADING17, ART_LOADING18, ART_LOADING19, ART_LOADING20,
    ART_LOADING21, ART_LOADING22, ART_LOADING23, ART_LOADING24, ART_LOADING25, ART_LOADING26,
};

const UiArt& PictureOf(MapId map)
{
    const uint32_t region = IdNumber(map) < MISSION_COUNT ? ConstMissionGet(map).region : 0;
    return PICTURES[region < std::size(PICTURES) ? region : 0];
}

// Application events, since a playback has its content sooner or later than the recording had, but what the player did
// behind this screen must find the same one.
constexpr uint32_t WORLD_IS_THERE = FourCc("wrld"), IS_STUCK = FourCc("stck"), GOES_ON = FourCc("goon");

// Where the player is still, when the map stays. Null: it can't be drawn.
Owned<HGrMaterial> DrawMap(const LdParam& to)
{
    constexpr MapId NEVER_DRAWN{855};
    constexpr float ANGLE = 1.3089969f, FAR = 48000;
    constexpr ImgSize SIZE = {1024, 1024};
    if (!to.isSameMap || to.map == NEVER_DRAWN || !(GrDeviceGetSetting(nullptr, GR_SET_CAPS) & DDI_CAP_TARGETS))
        return nullptr;
    const MapMissionCamera camera = MapGetMissionCamera();
    if (camera.eye == camera.target)
        return nullptr;
    const Owned<HGrTexture> picture(GrTextureCreateRenderTarget(SIZE, false));
    if (!picture)
        return nullptr;
    GrTransPerspective(GR_TRANS_PROJECTION, ANGLE, FAR);
    MapDrawLoadingFrame(camera.eye, camera.target, {0, 0, -1}, picture.get());
    const GrMatLayer layer = {picture.get(), GR_OP_REPLACE};
    return Owned<HGrMaterial>(GrMaterialCreate({&layer, 1}));
}

class LdFrame : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_to = in.Get<LdParam>();
        FrSetMouseMask(Frame(), FR_MOUSE_ALL);     // else it would meet the windows behind
        FrKeyBind(Frame(), ACTION_LOG_OUT, FR_KEY_PRIORITY | FR_KEY_ANY);
        m_frameRate = GrDeviceGetBankSetting(nullptr, GrBank::WINDOWED, GR_SET_FRAME_RATE);
        SetFrameRate(0);     // each answer of a server would wait for the next picture
        FrLimitPictures(FRAMES_PER_SECOND);
        Hurry(true);
        m_material = DrawMap(m_to);
        DnReleaseRequests();
        DnTrackBegin(m_to.isNewTransfer, true);

        AddText(SERVER, u"ServerIp", TXT_BODY, CTL_TEXT_RIGHT, 0xFF7F7F7F);
        FrShow(Child(SERVER), false);
        AddText(MAP_NAME, u"Mission", TXT_HEADER_2, CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE, 0xFFFFFFFF);
        if (IdNumber(m_to.map) < MISSION_COUNT)
            CtlTextSetText(Child(MAP_NAME), ConstMissionGet(m_to.map).name);
        const FrameId bar =
            FrCreate(Frame(), {.id = BAR, .proc = &UiCtlProgressLoadProc, .style = CTL_PROGRESS_PERCENT});
        FrSendMessage(bar, UiCtlProgressLoadColorMsg{1});
        FrSetDrawOrder(bar, 1);
        CtlProgressSet(bar, 0, 100);
        AddText(STATE, nullptr, TXT_BODY, CTL_TEXT_SINGLE_LINE | FR_STYLE_LAYS_OUT, 0xFFFFFFFF);
        AddText(LEFT, nullptr, TXT_BODY, CTL_TEXT_SINGLE_LINE | CTL_TEXT_RIGHT | FR_STYLE_LAYS_OUT, 0xFFFFFFFF);
        CtlTextSetText(Child(STATE), TEXT_CONNECTING);
        FrFormApply(Frame(), u"Loading");
    }
    // At once: the next loading screen would take this one's limit for the usual one.
    void End()
    {
        if (!m_isFading)
            EndHaste();
        DnTrackEnd();
        _heapmin();     // loading takes much that playing doesn't need
    }

    FrFlow Press(const FrKeyDownMsg& in)
    {
        if (in.key != ACTION_LOG_OUT)
            return FrFlow::GO_ON;
        FrNotifyParent(Frame(), LdLeaveWanted{});
        return FrFlow::STOP;
    }

    void Draw(const FrBuildMsg& in)
    {
        constexpr float BAND_HEIGHT = 0.13020833f;
        if (in.Has(PICTURE_LAYER) && m_material)
            FrContentAddModel(Frame(), m_material.get(), in.rect, PICTURE_LAYER);
        else if (in.Has(PICTURE_LAYER))
            UiArtAdd(Frame(), PictureOf(m_to.map), Cover(in.rect), PICTURE_LAYER);
        if (!in.Has(BAND_LAYER))
            return;
        const float height = in.rect.y1 * BAND_HEIGHT, beyond = height / 16;     // their outer edges are soft
        UiArtAdd(Frame(), ART_BAND_LOWER, {0, -beyond, in.rect.x1, height}, BAND_LAYER);
        UiArtAdd(Frame(), ART_BAND_UPPER, {0, in.rect.y1 - height, in.rect.x1, in.rect.y1 + beyond}, BAND_LAYER);
    }
    void Arrange(const FrLayoutMsg& in);

    void Tick(const FrTickMsg& in);
    void LookAtWorld(const FrRenderMsg& in);
    void Hear(const FrAppMsg& in);
    void Close()
    {
        m_isClosing = true;
        FrKeyUnbindAll(Frame());     // one logs out of the game from now on
        if (m_isFading)              // the map was changed meanwhile
        {
            FrNotifyParent(Frame(), LdFades{});
            return;
        }
        Hurry(true);            // there is a map now
        FrLimitPictures(0);     // what is missing comes with the pictures of the world, and nobody sees those
    }

private:
    // Pictures are 4 to 3, and keep that: what is too much lies outside.
    static Rect Cover(const Rect& rect)
    {
        constexpr float ASPECT = 4.0f / 3;
        const float width = std::max(rect.x1, rect.y1 * ASPECT), height = width / ASPECT;
        const float left = (rect.x1 - width) / 2, bottom = (rect.y1 - height) / 2;
        return {left, bottom, left + width, bottom + height};
    }

    void AddText(uint32_t id, const char16_t* name, TxtStyle look, uint32_t style, uint32_t color)
    {
        const FrameId text = FrCreate(Frame(), {.id = id, .proc = &CtlTextProc, .style = style, .name = name});
        CtlTextSetLook(text, {look, 0, color});
        FrSetDrawOrder(text, 2);
    }
    static void SetFrameRate(uint32_t rate)
    {
        for (const GrBank bank : BANKS)
            GrDeviceSetSetting(nullptr, bank, GR_SET_FRAME_RATE, rate);
    }

    // While nobody sees the world, what is missing may take all of a frame's time.
    static void Hurry(bool on)
    {
        MapSetTerrainRange(static_cast<uint32_t>(on ? TrnBudget::ALL : TrnBudget::PLAY));
        GrTextureSetWorkBudget(!on);
        GrTextureWaitForFiles(on);
        ModelSetUnseen(on);
    }

    void EndHaste()
    {
        SetFrameRate(m_frameRate);
        FrLimitPictures(0);
        Hurry(false);
    }

    void ShowServer();
    void ShowProgress();
    void LookWhetherStuck(float seconds);
    bool IsWorldThere(float seconds);
    void TellWorld();

    LdParam m_to;
    Owned<HGrMaterial> m_material;     // the map as it was; else there is a painted picture
    uint32_t m_frameRate = 0;          // the player's limit

    bool m_isClosing = false, m_isFading = false;
    bool m_hasToldWorld = false;
    float m_waited = 0;            // seconds since the world may be seen
    float m_unseen = 0;            // seconds since the last picture
    uint32_t m_calmFrames = 0;     // in which nothing was missing
    uint32_t m_mostMissing = 1, m_worldPercent = 0;

    TimeMs m_refreshed = 0;
    DnProgress m_shown = {.state = DnState::CONNECTING, .percent = 0};

    uint32_t m_mostBytes = 0, m_mostFraction = 0;
    float m_still = 0;     // seconds since these grew
    bool m_isStuck = false;
};

void LdFrame::Arrange(const FrLayoutMsg& in)
{
    constexpr float BAR_WIDTH = 0.8f, BAR_BOTTOM = 0.020833334f, GAP = 4;
    const FrArea bar = FrMeasure(Child(BAR), {in.width * BAR_WIDTH, 0});
    const float width = in.width * BAR_WIDTH, x = (in.width - width) / 2, y = in.height * BAR_BOTTOM;
    FrSetPlacement(Child(BAR), {x, y, x + width, y + bar.height});

    const float bottom = y + bar.height + GAP;
    const FrArea state = FrMeasure(Child(STATE), {}), left = FrMeasure(Child(LEFT), {});
    FrSetPlacement(Child(STATE), {x, bottom, x + state.width, bottom + state.height});
    FrSetPlacement(Child(LEFT), {x + width - left.width, bottom, x + width, bottom + left.height});
    FrShow(Child(LEFT), state.width + left.width <= width);
}

void LdFrame::ShowServer()
{
    if (FrIsShown(Child(SERVER)))
        return;
    const ExeAddress address = MsCliGetServerAddress();
    if (!address.ip)
        return;
    char16_t text[64];
    ExeAddrToString(address, text, std::size(text), ExeAddrStyle::IP);
    CtlTextSetText(Child(SERVER), {TEXT_STRING, Lit1(text)});
    FrShow(Child(SERVER), true);
}

CodedText Describe(const DnProgress& now)
{
    constexpr uint32_t KILO = 1024, MEGA = 1024000;
    const uint32_t rate = (now.bytesPerSecond + KILO / 2) / KILO;
    switch (now.state)
    {
    case DnState::ARRIVING:
        if (now.bytes < MEGA)
            return {TEXT_DOWNLOADING_KILOBYTES, Num1(now.bytes / KILO), Num2(rate)};
        return {TEXT_DOWNLOADING_MEGABYTES, Num1(now.bytes / MEGA), Num2(now.bytes / (MEGA / 10) % 10), Num3(rate)};
    case DnState::UNPACKING:
        return TEXT_UNPACKING;
    case DnState::LOADING:
        return TEXT_LOADING;
    case DnState::FAILED:
        return TEXT_LOADING_FAILED;
    case DnState::NO_ROOM:
        return TEXT_LOADING_LACKS_ROOM;
    case DnState::OUTDATED:
        return TEXT_CLIENT_IS_OLD;
    default:
        return TEXT_CONNECTING;
    }
}

void LdFrame::ShowProgress()
{
    constexpr TimeMs REFRESH_MS = 200;
    const TimeMs now = TimeGetMs();
    if (now - m_refreshed < REFRESH_MS)
        return;
    m_refreshed = now;
    DnProgress progress = DnGetProgressInfo();
    if (progress.bytes > m_mostBytes || progress.fraction > m_mostFraction)
        m_still = 0;
    m_mostBytes = std::max(m_mostBytes, progress.bytes);
    m_mostFraction = std::max(m_mostFraction, progress.fraction);
    const bool isThere = progress.state == DnState::LOADING || progress.state == DnState::CONNECTING;
    if (m_isClosing || (isThere && !DnIsBusy()))
    {
        // Nobody waits for what still arrives from afar: the bar tells how much of the world is there.
        progress = {.state = MsCliIsGameConnected() ? DnState::LOADING : DnState::CONNECTING,
                    .percent = m_worldPercent};
    }
    if (std::exchange(m_shown, progress) == progress)
        return;
    CtlProgressSet(Child(BAR), progress.percent, 100);
    CtlTextSetText(Child(STATE), Describe(progress));
    const auto left = static_cast<uint32_t>(std::max(progress.filesLeft, 0));
    CtlTextSetText(Child(LEFT), left ? CodedText{TEXT_FILES_LEFT, Num1(left)} : CodedText{TEXT_EMPTY});
}

// Then the player may want to go elsewhere. While the client connects, others look after that.
void LdFrame::LookWhetherStuck(float seconds)
{
    constexpr float PATIENCE = 15;
    const bool isConnected = MsCliIsGameConnected() && !MsCliIsTransferPending();
    m_still = isConnected ? m_still + std::min(seconds, LONGEST_FRAME) : 0;
    const bool isStuck = m_still > PATIENCE;
    if (std::exchange(m_isStuck, isStuck) != isStuck)
        EvtPost(EvtGetContext(), 0, isStuck ? IS_STUCK : GOES_ON, nullptr, 0);
}

// People and things would appear one after the other, so it waits for them; but not for ever, since some may never come.
bool LdFrame::IsWorldThere(float seconds)
{
    constexpr float LONGEST = 20;
    constexpr uint32_t CALM_FRAMES = 5, CALM_FRAME_PERCENT = 4, MODELS_PERCENT = 100 - CALM_FRAMES * CALM_FRAME_PERCENT;
    const uint32_t missing = ModelCountArriving();
    m_waited += std::min(seconds, LONGEST_FRAME);
    m_calmFrames = missing == 0 ? m_calmFrames + 1 : 0;
    m_mostMissing = std::max(m_mostMissing, missing);
    const uint32_t models = MODELS_PERCENT * (m_mostMissing - missing) / m_mostMissing;
    m_worldPercent = std::max(m_worldPercent, models + CALM_FRAME_PERCENT * m_calmFrames);
    return m_calmFrames >= CALM_FRAMES || m_waited >= LONGEST;
}

void LdFrame::TellWorld()
{
    if (!m_hasToldWorld)
        m_hasToldWorld = EvtPost(EvtGetContext(), 0, WORLD_IS_THERE, nullptr, 0);
}

void LdFrame::Tick(const FrTickMsg& in)
{
    constexpr float MINIMISED = 1;     // there are no pictures, and whoever comes back wants to play
    if (m_isClosing)
    {
        m_unseen += std::min(in.seconds, LONGEST_FRAME);
        if (m_unseen > MINIMISED)
            TellWorld();
    }
    if (m_isFading)
        return;
    ShowServer();
    ShowProgress();
    if (!m_isClosing)
        LookWhetherStuck(in.seconds);
}

void LdFrame::LookAtWorld(const FrRenderMsg& in)
{
    constexpr float LONGEST_HASTE = 1;     // what is missing then comes from afar
    m_unseen = 0;
    if (!m_isClosing)
        return;
    FrActivate(Frame());     // in each picture: windows of the game open behind it
    if (m_isFading)
        return;
    if (IsWorldThere(in.seconds))
        TellWorld();
    if (m_waited > LONGEST_HASTE)
        FrLimitPictures(FRAMES_PER_SECOND);     // whatever is missing: a playback makes as many pictures
}

void LdFrame::Hear(const FrAppMsg& in)
{
    constexpr float FADE_SECONDS = 3;
    const uint32_t code = in.event->code;
    if (!m_isClosing && (code == IS_STUCK || code == GOES_ON))
        FrNotifyParent(Frame(), LdStuck{code == IS_STUCK});
    if (code != WORLD_IS_THERE || !m_isClosing || m_isFading)
        return;
    m_isFading = true;
    FrIgnoreMouse(Frame());
    EndHaste();
    FrFade(Frame(), FR_FADE_DESTROY, 1, 0, FADE_SECONDS);
    FrNotifyParent(Frame(), LdFades{});
}

constexpr FrRow<LdFrame> ROWS[] = {
    FrOn<FrCreateMsg, &LdFrame::Create>,  FrOn<FrDestroyMsg, &LdFrame::End>, FrOn<FrBuildMsg, &LdFrame::Draw>,
    FrOn<FrLayoutMsg, &LdFrame::Arrange>, FrHear<FrTickMsg, &LdFrame::Tick>, FrHear<FrAppMsg, &LdFrame::Hear>,
    FrOn<FrKeyDownMsg, &LdFrame::Press>,  FrOn<LdCloseMsg, &LdFrame::Close>, FrHear<FrRenderMsg, &LdFrame::LookAtWorld>,
};
}

constinit const FrClass LdFrameProc = {.rows = ROWS};
