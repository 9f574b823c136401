// A line comes to a chat log that is full.

#include "Base/rtl/Time.h"
#include "Client/Chat/CtChat.h"
#include "Events/ChatEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"
#include "Support/BenchDevice.h"
#include "Support/BenchText.h"
#include "Support/EmptyArchive.h"
#include "Support/Figure.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Game/Chat/GmChatLog.h"
#include "Ui/GameControls/UiControls.h"

BENCH(ChatLog)
{
    constexpr uint32_t LINES = 256;
    constexpr float WIDTH = 320;
    constexpr TextName<0x1> HAS_FOUND{0};
    const EmptyArchive archive;
    PropContext* const context = PropContextCreate(PROP_INTERACTIVE);
    PropSetContext(context);
    TimeSetVirtual(TimeGetRealMs(), TIME_EPOCH_FILE_TIME);
    const BenchDevice device;
    FrInit(device.device.get());
    FrSetScreenSize({1920, 1080});
    BenchSetText(u"Mira has found %num1% old coins under the bridge and asks whose they are.");
    PrInitialize();
    CtChatInit();

    const FrameId log = FrCreate(FR_ROOT, {.id = 0, .proc = &GmChatLogProc});
    const FrameId alone = FrCreate(FR_ROOT, {.id = 1, .proc = &CtlTextMlProc});
    FrSetPlacement(log, {0, 0, WIDTH, 200});
    FrSetPlacement(alone, {WIDTH, 0, 2 * WIDTH, 200});
    FrSendMessage(log, GmChatLogActiveMsg{true});
    FrSendMessage(alone, CtlTextMlEffectsMsg{FNT_EFFECT_OUTLINE | FNT_EFFECT_SHADOW});
    const auto show = []
    {
        FrLayoutPending();
        FrContentUpdate(0);
    };
    uint32_t coins = 0;
    const auto ours = [&]
    {
        GamePost(ChatLine{CHAT_GAME, CodedText(HAS_FOUND, Num1(++coins))});
        show();
    };
    const auto rival = [&]
    {
        CtlTextMlSetText(alone, {HAS_FOUND, Num1(++coins)});
        Keep(FrMeasure(alone, {WIDTH, 0}));
        show();
    };
    for (uint32_t line = 0; line < LINES; ++line)
        ours();
    rival();
    Require(std::u16string_view(CtlTextMlGetLastPart(alone)).starts_with(u"Mira has found 257"), "the text is there");
    CompareSpeed<ProcessorClock>("a line for a log of 256 lines, against laying out that line", 0.2, ours, rival);

    FrDestroyChildren(FR_ROOT);
    CtChatExit();
    FrShutdown();
    PropSetContext(nullptr);
    PropContextDestroy(context);
}
