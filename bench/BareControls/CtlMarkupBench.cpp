// A long text with many tags, measured and drawn, beside the same text without them.

#include "Graphics/Core/EvtGr.h"
#include "Support/BenchDevice.h"
#include "Support/BenchText.h"
#include "Support/Figure.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Frame/FrInt.h"

#include <string>

namespace
{
constexpr size_t CHARACTERS = 10'000, TAGS = 300;
constexpr Rect PLACE = {0, 0, 600, 4000};

struct Texts
{
    std::u16string plain, marked;
};
Texts MakeTexts()
{
    static constexpr std::u16string_view WORDS[] = {u"the ",  u"traveller ", u"who ", u"crossed ", u"a ",
                                                    u"wide ", u"valley ",    u"by ",  u"night "};
    static constexpr std::u16string_view OPEN[] = {u"<b>", u"<c=@Quest>", u"<u>"},
                                         CLOSE[] = {u"</b>", u"</c>", u"</u>"};
    Texts texts;
    for (size_t i = 0, tags = 0; texts.plain.size() < CHARACTERS; ++i)
    {
        const std::u16string_view word = WORDS[i * 7 % std::size(WORDS)];
        const bool isMarked = texts.plain.size() * TAGS / CHARACTERS > tags;
        const size_t kind = tags / 2 % std::size(OPEN);
        texts.marked += isMarked ? OPEN[kind] : u"";
        texts.marked += word;
        texts.marked += isMarked ? CLOSE[kind] : u"";
        tags += isMarked ? 2 : 0;
        texts.plain += word;
    }
    return texts;
}

// As whoever places a text does it: asks for its height first.
auto MakeWork(FrameId text)
{
    FrSetPlacement(text, PLACE);
    FrLayoutPending();
    return [text]
    {
        FrSendMessage(text, FrFontMsg{});     // nothing that it knows holds any more
        Keep(FrMeasure(text, {PLACE.x1, 0}));
        FrLayoutPending();
        FrContentUpdate(0);
    };
}
}

BENCH(Markup)
{
    const BenchDevice device;
    FrInit(device.device.get());
    FrSetScreenSize({1920, 1080});
    const Texts texts = MakeTexts();
    BenchSetText(texts.marked);
    const FrameId marked = FrCreate(FR_ROOT, {.proc = &CtlTextMlProc, .parameter = TextId{0}}),
                  plain = FrCreate(FR_ROOT, {.proc = &CtlTextProc});
    CtlTextSetTextMarked(plain, texts.plain.c_str());
    Require(texts.marked == CtlTextMlGetLastPart(marked), "the text is there");
    const auto ours = MakeWork(marked), rival = MakeWork(plain);
    CompareSpeed<ProcessorClock>("markup of 10,000 characters with 300 tags, against a plain text", 0.5, ours, rival);
    FrShutdown();
    EvtGrReleaseDevice();
}
