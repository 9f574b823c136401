// A character typed into a long text, up to the new picture, beside measuring that text once.

#include "Graphics/Core/EvtGr.h"
#include "Support/BenchDevice.h"
#include "Support/Figure.h"
#include "Ui/BareControls/CtlEdit.h"
#include "Ui/Frame/FrInt.h"

#include <string>

namespace
{
constexpr size_t CHARACTERS = 20'000;
constexpr float WIDTH = 400, HEIGHT = 120;

std::u16string MakeText()
{
    std::u16string text;
    while (text.size() < CHARACTERS)
        text += u"the traveller who crossed a wide valley before the rain came back home by the old road ";
    text.resize(CHARACTERS);
    return text;
}

void Compare(const char* name, uint32_t style)
{
    const std::u16string text = MakeText();
    const FrameId edit = FrCreate(FR_ROOT, {.proc = &CtlEditProc, .style = style});
    FrSetPlacement(edit, {0, 0, WIDTH, HEIGHT});
    FrLayoutPending();
    CtlEditSetText(edit, text.c_str());
    FrSendMessage(edit, CtlEditSelectMsg{CHARACTERS / 2, CHARACTERS / 2});

    // Typed and deleted in turn, so that the text stays as long as it is.
    bool isTyped = false;
    const auto ours = [&]
    {
        isTyped = !isTyped;
        if (isTyped)
            FrSendMessage(edit, FrCharMsg{u'x'});
        else
            FrSendMessage(edit, FrKeyDownMsg{{KEY_BACKSPACE}});
        FrLayoutPending();
        FrContentUpdate(0);
    };
    const bool hasLines = style & CTL_EDIT_LINES;
    const FrTextLayoutRequest request = {.text = text,
                                         .rect = {0, 0, hasLines ? WIDTH : FR_TEXT_ANY_HEIGHT, FR_TEXT_ANY_HEIGHT},
                                         .flags = hasLines ? 0 : uint32_t{FR_TEXT_SINGLE_LINE}};
    const auto rival = [&] { Keep(FrTextMeasure(edit, request)); };
    ours();
    Require(CtlEditGetText(edit).size() == CHARACTERS + 1, "the character is typed");
    ours();
    CompareSpeed<ProcessorClock>(name, 0.7, ours, rival);
    FrDestroy(edit);
}
}

BENCH(TypedCharacter)
{
    const BenchDevice device;
    FrInit(device.device.get());
    FrSetScreenSize({1920, 1080});
    Compare("a character typed into 20,000 on one line, against measuring them", 0);
    Compare("a character typed into 20,000 on many lines, against measuring them", CTL_EDIT_LINES);
    FrShutdown();
    EvtGrReleaseDevice();
}
