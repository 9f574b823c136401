// Bars that fill and borders that run around what is selected, among controls that stay as they are.

#include "Graphics/Core/EvtGr.h"
#include "Support/Allocations.h"
#include "Support/BenchDevice.h"
#include "Support/EmptyArchive.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlAnimSelection.h"

namespace
{
constexpr uint32_t CONTROLS = 200, BARS = 20, MARQUEES = 8;

const FrClass& ChooseClass(uint32_t control)
{
    static constexpr const FrClass* STILL[] = {&CtlBtnProc, &CtlTextProc, &CtlSliderProc, &CtlScrollProc};
    static constexpr const FrClass* MOVING[] = {&CtlProgressProc, &UiCtlProgressLoadProc, &UiCtlProgressMissionProc,
                                                &UiCtlProgressSmoothProc, &UiCtlProgressStatusProc};
    if (control < BARS)
        return *MOVING[control % std::size(MOVING)];
    return control < BARS + MARQUEES ? UiCtlAnimSelectionProc : *STILL[control % std::size(STILL)];
}

void MakeControls()
{
    for (uint32_t i = 0; i < CONTROLS; ++i)
    {
        const FrameId control = FrCreate(FR_ROOT, {.id = i, .proc = &ChooseClass(i)});
        const float x = static_cast<float>(i % 10) * 100, y = static_cast<float>(i / 10) * 40;
        FrSetPlacement(control, {x, y, x + 90, y + 30});
        if (i >= BARS)
            continue;
        constexpr uint32_t MAXIMUM = 4'000'000'000;
        constexpr float PER_SECOND = 100'000;
        CtlProgressSet(control, MAXIMUM / 2, MAXIMUM);
        FrSendMessage(control, CtlProgressRateMsg{PER_SECOND});
        if (&ChooseClass(i) == &UiCtlProgressStatusProc)
            FrSendMessage(control, UiCtlProgressKindMsg{i % 9});
        if (&ChooseClass(i) == &UiCtlProgressLoadProc)
            FrSendMessage(control, UiCtlProgressLoadColorMsg{i % 4});
    }
}
}

BENCH(SteadyControls)
{
    const EmptyArchive archive;
    const BenchDevice device;
    FrInit(device.device.get());
    FrSetScreenSize({1920, 1080});
    MakeControls();

    const auto show = []
    {
        constexpr float SECONDS = 1.0f / 60;
        FrTimerAdvance(SECONDS);
        FrBroadcast(FrTickMsg{SECONDS, SECONDS});
        FrRender(SECONDS);
    };
    constexpr double HISTORY = 1.5;     // seconds of figures that the core keeps
    SecondsPerCall(show, HISTORY);
    const auto getValue = [] { return FrSendMessage(FrGetChild(FR_ROOT, 0), CtlProgressGetValueMsg{}).value; };
    const uint32_t before = getValue();
    PrintNone("20 moving bars and 8 marquees among 200 controls, allocations", CountAllocations(show, 100), 0,
              "blocks");
    Require(getValue() > before, "the bars move");
    FrShutdown();
    EvtGrReleaseDevice();
}
