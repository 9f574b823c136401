// The screen on which characters are chosen: a steady frame, the list in another order, and live pictures on the cards.

#include "../../tests/Support/TestRoot.h"
#include "../../tools/Support/Studio.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/CpsApi.h"
#include "Platform/Pref/PrApi.h"
#include "Support/Allocations.h"
#include "Support/BenchDevice.h"
#include "Ui/Controls/UiArt.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Screens/Character/UiChSelect.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Screens/Character/UiPortrait.h"

#include <cstring>

namespace
{
constexpr uint32_t CHOOSING = 1;     // among the children of the scene
constexpr float SECONDS = 1.0f / 60;

void FillAccount(uint32_t characters)
{
    GcAccountReset();
    GcGetAccount().characters.Clear();
    GcAccountSetMasks({~0ull, ~0ull});
    for (uint32_t i = 0; i < characters; ++i)
    {
        const std::u16string name = {u'A', static_cast<char16_t>(u'a' + i % 26), static_cast<char16_t>(u'a' + i / 26)};
        GcCharacterSummary& character = *GcAccountAddCharacter(name.c_str());
        CharSummary summary = UiChSummaryReset(MapId{1});
        const uint32_t profession = 1 + i % 6;
        summary.character = 0x00028842 | profession << 20;
        summary.itemCount = 4;
        for (uint16_t piece = 0; piece < 4; ++piece)
            summary.items[piece] = {static_cast<uint16_t>(4001 + 10 * profession + piece), 3, 1};
        Array<uint8_t> record;
        CharSummaryWrite(summary, record);
        character.size = record.Count();
        std::memcpy(character.data, record.Data(), record.Count());
    }
}

void ShowFrame()
{
    FrTimerAdvance(SECONDS);
    FrBroadcast(FrTickMsg{SECONDS, SECONDS});
    FrRender(SECONDS);
}
}

BENCH(ChoosingCharacters)
{
    constexpr uint32_t CHARACTERS = 50, CARDS = 8;
    constexpr FileId COMPOSITES{13290};
    const Owned<HArchive> archive = OpenArchive();
    Require(archive != nullptr, "Ky.dat beside the program");
    const BenchDevice device;
    PrInitialize();
    FrInit(device.device.get());
    FrSetScreenSize({1920, 1080});
    FrFontDefineTables();
    LoadForms();
    CompositeInitialize(COMPOSITES);
    FillAccount(CHARACTERS);

    const double first = SecondsOf([] { FrCreate(FR_ROOT, {.proc = &UiPregameProc, .style = FR_STYLE_FILL}); });
    const FrameId list = FrGetChild(FrGetChild(FR_ROOT, 0), CHOOSING);
    const double again = SecondsPerCall([=] { FrSendMessage(list, UiChSelectRefreshMsg{}); });
    PrintFigure("50 characters in another order", again * 1000, first * 1000, "ms", again / first, 0.1, Better::LOWER);

    FillAccount(CARDS);
    FrSendMessage(list, UiChSelectRefreshMsg{});
    constexpr double SETTLED = 2;     // seconds until all cards are dealt
    SecondsPerCall(ShowFrame, SETTLED);
    PrintNone("choosing among 8 characters, allocations", CountAllocations(ShowFrame, 100), 0, "blocks");

    // The same figures, into textures and straight into the window.
    std::vector<std::unique_ptr<UiPortrait>> portraits;
    std::vector<UiChFigure> figures;
    std::vector<std::vector<HGrModel>> models(CARDS);
    for (uint32_t i = 0; i < CARDS; ++i)
    {
        portraits.push_back(UiPortrait::Create({128, 128}));
        figures.push_back(UiChModelCreate());
        UiChModelSetAppearance(figures[i], 0x00128842);
    }
    CompositeProcessPending();
    for (uint32_t i = 0; i < CARDS; ++i)
        UiChModelAnimate(figures[i], SECONDS, &models[i]);
    if (portraits[0])
    {
        const Owned<HGrModel> back = UiPortraitMakeBack(ART_NONE);
        constexpr Vec3 EYE = {0, 80, -65}, TARGET = {0, 0, -65};
        const auto paint = [&]
        {
            for (uint32_t i = 0; i < CARDS; ++i)
                portraits[i]->Draw(EYE, TARGET, 0.3f, models[i], back.get());
            GrDeviceEndFrame(nullptr);
        };
        const auto draw = [&]
        {
            GrTransLoadIdentity(GR_TRANS_VIEW);
            GrTransLookAt(GR_TRANS_VIEW, EYE, TARGET, {0, 0, -1});
            GrTransLoadIdentity(GR_TRANS_PROJECTION);
            GrTransPerspective(GR_TRANS_PROJECTION, 1, 1000);
            for (const std::vector<HGrModel>& figure : models)
            {
                GrModelBindCurrentViewMany(figure);
                GrDeviceRenderModels(nullptr, figure);
            }
            GrDeviceEndFrame(nullptr);
        };
        CompareSpeed("8 live pictures, beside the figures alone", 1 / 1.5, paint, draw);
    }
    portraits.clear();
    figures.clear();
    FrShutdown();
    CompositeShutdown();
    EvtGrReleaseDevice();
}
