// What the screens before the game cost, with the client's own content.

#include "../../tools/Support/Studio.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Image/GrImage.h"
#include "Model/CpsApi.h"
#include "Net/Client/GcAccount.h"
#include "Net/Client/GcApi.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Pref/PrApi.h"
#include "Support/Allocations.h"
#include "Support/OpenedFiles.h"
#include "Text/Rules/CharData.h"
#include "Ui/ArtNames.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Screens/Character/UiChModel.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Screens/Character/UiPortrait.h"
#include "Ui/Screens/UiScreens.h"
#include "Ui/Shell/UiContext.h"
#include "Ui/Shell/UiLanguage.h"

#include <array>
#include <cmath>
#include <cstring>
#include <optional>
#include <thread>

namespace
{
constexpr ImgSize SCREEN = {1024, 768};
constexpr float FRAME = 1.0f / 60;

// The client up to its interface. Its device draws pictures of the size given, or none at all.
class Client
{
public:
    explicit Client(ImgSize picture = {}) : m_picture(picture)
    {
        Require(m_archive != nullptr, "the archive Ky.dat: build the target content");
        [[maybe_unused]] static const bool IS_KNOWN = []
        {
            static const char* const TEXTS[IN_STRING_COUNT] = {"Kyrovan"};
            InInitialize(TEXTS, {});
            return true;
        }();
        PropSetContext(m_context);
        PropFillSlots();
        TimeSetVirtual(TimeGetRealMs(), TIME_EPOCH_FILE_TIME);
        if (!m_picture.width)
        {
            m_layer.emplace();
            m_layer->keepsPackets = false;
        }
        m_device.reset(GrDeviceCreate(GrApi::DIRECT3D_9, 0));
        const GrBank bank = m_layer ? GrBank::WINDOWED : GrBank::IMAGE;
        GrDeviceSelectSettingBank(m_device.get(), bank);
        if (m_layer)
            GrDeviceSetSetting(m_device.get(), bank, GR_SET_CAPS, DDI_CAP_VERTEX_SHADERS | DDI_CAP_TARGETS);
        else
            for (const auto& [kind, value] :
                 {std::pair{GR_SET_LOCKABLE, 1u}, {GR_SET_WIDTH, m_picture.width}, {GR_SET_HEIGHT, m_picture.height}})
                GrDeviceSetSetting(m_device.get(), bank, kind, value);
        GrDeviceApplySettings(m_device.get());
        PrInitialize();
        CompositeInitialize(FileId{13290});
    }
    ~Client()
    {
        FrDestroyChildren(FR_ROOT);
        UiContextDestroy();
        CompositeShutdown();
        FrShutdown();
        m_device.reset();
        EvtGrReleaseDevice();
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }
    Client(const Client&) = delete;
    Client& operator=(const Client&) = delete;

    void StartInterface()
    {
        UiContextCreate();
        FrInit(m_device.get());
        FrSetScreenSize(SCREEN);
        UiLanguageInitTextGroups();
        FrFontDefineTables();
        UiLanguageTrySet(LANGUAGE_ENGLISH, UiLanguageSlot::TEXT);
        LoadForms();
    }
    static void ShowFrame()
    {
        TimeAdvance(17);
        TextUpdate(17);
        FrBroadcast(FrTickMsg{FRAME, FRAME});
        FrTimerAdvance(FRAME);
        FrRender(FRAME);
        TextReleaseScratch();
    }
    static void Settle()
    {
        constexpr int SECONDS = 8;     // until everything has faded in
        for (int i = 0; i < SECONDS * 60; ++i)
        {
            ShowFrame();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));     // files are read meanwhile
        }
    }

private:
    const Owned<HArchive> m_archive = OpenArchive();
    PropContext* const m_context = PropContextCreate(PROP_INTERACTIVE);
    const ImgSize m_picture;
    std::optional<DdiRecorder> m_layer;
    Owned<HGrDevice> m_device;
};

// People of all professions that there are clothes for.
uint32_t LookOf(uint32_t number)
{
    constexpr uint32_t PROFESSIONS = 6;
    return CharDataMakeField(APPEARANCE_PROFESSION, 1 + number % PROFESSIONS) |
           CharDataMakeField(APPEARANCE_SEX, number % 2) | CharDataMakeField(APPEARANCE_HAIR_COLOR, number % 5);
}
void AddCharacters(uint32_t count)
{
    constexpr uint16_t FIRST_CLOTHES = 4011;     // of knights; ten further on those of the next profession
    for (uint32_t i = 0; i < count; ++i)
    {
        CharSummary summary = UiChSummaryReset(MapId{1});
        summary.character = LookOf(i);
        summary.itemCount = 4;
        const uint32_t profession = CharDataGetField(APPEARANCE_PROFESSION, summary.character);
        for (uint32_t piece = 0; piece < summary.itemCount; ++piece)
            summary.items[piece] = {static_cast<uint16_t>(FIRST_CLOTHES + (profession - 1) * 10 + piece),
                                    static_cast<uint16_t>(2 + i % 8), 1};
        const char16_t name[] = {u'H', u'e', static_cast<char16_t>(u'a' + i / 26), static_cast<char16_t>(u'a' + i % 26),
                                 0};
        Array<uint8_t> record;
        CharSummaryWrite(summary, record);
        GcCharacterSummary& character = *GcAccountAddCharacter(name);
        character.size = record.Count();
        std::memcpy(character.data, record.Data(), record.Count());
    }
}
void OwnEverything(uint8_t places)
{
    GcAccountReset();
    GcGetAccount().characters.Clear();
    GcAccountSetMasks({~0ull, ~0ull});
    const uint8_t slots[] = {1, 0, places, 0};
    GcAccountSetFeatures(slots);
}

FrameId ShowPregame(const char16_t* account)
{
    FrDestroyChildren(FR_ROOT);
    return FrCreate(FR_ROOT, {.proc = &UiPregameProc, .style = FR_STYLE_FILL, .parameter = UiPregameParam{account}});
}
}

// --- What a frame takes from the heap once nothing changes ---

BENCH(SteadyScreens)
{
    constexpr int FRAMES = 60;
    Client client;
    client.StartInterface();
    OwnEverything(8);
    AddCharacters(8);

    FrameId pregame = ShowPregame(u"mira@example.org");
    Client::Settle();
    PrintNone("log-in, allocations in steady frames", CountAllocations(Client::ShowFrame, FRAMES), 0, "allocations");

    pregame = ShowPregame(nullptr);
    Client::Settle();
    PrintNone("choosing among 8 characters, allocations in steady frames", CountAllocations(Client::ShowFrame, FRAMES),
              0, "allocations");

    FrSendMessage(pregame, UiPregameHideMsg{});
    FrCreate(FR_ROOT,
             {.id = 1, .proc = &CharCreateProc, .style = FR_STYLE_FILL, .parameter = CharCreateParam{false, pregame}});
    Client::Settle();
    PrintNone("creating a character, allocations in steady frames", CountAllocations(Client::ShowFrame, FRAMES), 0,
              "allocations");
}

// --- The list of characters ---

BENCH(SortedCharacters)
{
    constexpr uint32_t COUNT = 50;
    constexpr int ROUNDS = 7;
    Client client;
    client.StartInterface();
    OwnEverything(COUNT);
    AddCharacters(COUNT);
    std::vector<double> first, again;
    for (int round = 0; round < ROUNDS; ++round)
    {
        FrameId pregame{};
        first.push_back(SecondsOf([&] { pregame = ShowPregame(nullptr); }));
        Client::Settle();
        PrSetEnum(PR_ENUM_CHAR_SORT_ORDER, 1 + round % 2);
        again.push_back(SecondsOf([&] { FrSendMessage(pregame, UiPregameRefreshMsg{}); }));
        Client::ShowFrame();
    }
    PrintFigure("50 characters sorted anew, against their first listing", Median(again) * 1000, Median(first) * 1000,
                "ms", Median(again) / Median(first), 0.1, Better::LOWER);
}

// --- Live pictures on cards ---

namespace
{
constexpr uint32_t PORTRAITS = 8;
constexpr ImgSize PORTRAIT = {128, 128};
constexpr Vec3 EYE = {0, 60, -60}, TARGET = {0, 0, -60};
constexpr float FIELD_OF_VIEW = 0.5f;

struct Gallery
{
    std::array<UiChFigure, PORTRAITS> figures;
    std::array<std::unique_ptr<UiPortrait>, PORTRAITS> portraits;
    Owned<HGrModel> back = UiPortraitMakeBack(ART_PORTRAIT0);
    bool drawsPortraits = false;

    void Draw() const
    {
        std::vector<HGrModel> models;
        for (uint32_t i = 0; i < PORTRAITS; ++i)
        {
            models.clear();
            UiChModelAppendModels(figures[i], models);
            if (drawsPortraits)
                portraits[i]->Draw(EYE, TARGET, FIELD_OF_VIEW, models, back.get());
            else
                DrawToWindow(models);
        }
    }

private:
    static void DrawToWindow(std::span<const HGrModel> models)
    {
        constexpr float FAR = 1000;
        const float side = FAR * std::tan(FIELD_OF_VIEW / 2);
        GrTransPush(GR_TRANS_PROJECTION);
        GrTransPush(GR_TRANS_VIEW);
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransFrustum(GR_TRANS_PROJECTION, {-side, -side, side, side}, FAR);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransLookAt(GR_TRANS_VIEW, EYE, TARGET, {0, 0, -1});
        GrModelBindCurrentViewMany(models);
        GrDeviceRenderModels(nullptr, models);
        GrTransPop(GR_TRANS_VIEW);
        GrTransPop(GR_TRANS_PROJECTION);
    }
};
Gallery* s_gallery = nullptr;

class Wall : public CtlInstance
{
public:
    void Draw() { s_gallery->Draw(); }
    void Wait() { Keep(TakeScreenPicture(nullptr, PORTRAIT).pixels[0]); }     // until all is drawn
};
constexpr FrRow<Wall> WALL_ROWS[] = {FrHear<FrRenderMsg, &Wall::Draw>, FrHear<FrRenderEndMsg, &Wall::Wait>};
constinit const FrClass WALL = {.rows = WALL_ROWS};
}

BENCH(Portraits)
{
    Client client(PORTRAIT);     // a window as large as each of them
    client.StartInterface();
    Gallery gallery;
    for (uint32_t i = 0; i < PORTRAITS; ++i)
    {
        gallery.portraits[i] = UiPortrait::Create(PORTRAIT);
        Require(gallery.portraits[i] != nullptr, "a texture to draw to");
        gallery.figures[i] = UiChModelCreate();
        UiChModelSetAppearance(gallery.figures[i], LookOf(i));
        UiChModelSetStartingOutfit(gallery.figures[i], 1, 0);
    }
    const auto isSeen = [](const UiChFigure& figure) { return UiChModelGetHeights(figure).now > 0; };
    while (!std::ranges::all_of(gallery.figures, isSeen))
    {
        CompositeProcessPending();
        ModelAdvanceTime(FRAME);
        for (const UiChFigure& figure : gallery.figures)
            UiChModelAnimate(figure, FRAME);
        Client::ShowFrame();     // pictures are loaded behind it
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    s_gallery = &gallery;
    FrCreate(FR_ROOT, {.proc = &WALL});
    const auto draw = [&](bool drawsPortraits)
    {
        return [&, drawsPortraits]
        {
            gallery.drawsPortraits = drawsPortraits;
            FrRender(FRAME);
        };
    };
    constexpr double MOST = 1.5;
    CompareSpeed("8 portraits, against the same figures drawn into the window", 1 / MOST, draw(true), draw(false));
    FrDestroyChildren(FR_ROOT);
    s_gallery = nullptr;
}

// --- The start ---

namespace
{
// Reads each file, and makes pixels of those that are pictures.
void ReadAll(const std::set<FileStream>& files)
{
    for (const auto& [id, stream] : files)
    {
        const Owned<HFile> file(FileOpen({id, stream}, FILE_ACCESS_READ));
        if (!file)
            continue;
        const std::span<const uint8_t> bytes = FileRead(file.get());
        ImgView image = {};
        if (GrImageDecode(bytes, image))
            GrImageFree(image.levels);
        FileFreeData(file.get(), bytes.data());
    }
}

double SecondsUntilLogin()
{
    Client client;
    return SecondsOf(
        [&]
        {
            client.StartInterface();
            const FrameId pregame = ShowPregame(u"mira@example.org");
            const auto takesKeys = [&]
            {
                const FrameId focus = FrGetKeyFocus();
                return focus != FrameId{} && FrIsAncestor(pregame, focus) && FrIsEnabled(focus);
            };
            do
                Client::ShowFrame();
            while (!takesKeys());
        });
}
}

BENCH(Start)
{
    constexpr int ROUNDS = 5;
    TakeOpenedFiles();
    SecondsUntilLogin();
    const std::set<FileStream> files = TakeOpenedFiles();
    Require(files.size() > 20, "files of the start");
    std::vector<double> ours, rival;
    for (int round = 0; round < ROUNDS; ++round)
    {
        ours.push_back(SecondsUntilLogin());
        const Owned<HArchive> archive = OpenArchive();
        rival.push_back(SecondsOf([&] { ReadAll(files); }));
    }
    PrintFigure("from the start until the log-in takes keys, against reading the same files", Median(ours) * 1000,
                Median(rival) * 1000, "ms", Median(ours) / Median(rival), 2, Better::LOWER);
}
