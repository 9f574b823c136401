// A long text with many tags, measured and drawn, beside the same text without them.

#include "../../tools/texts/TextRecordWriter.h"
#include "Base/rtl/Prop.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/EvtGr.h"
#include "Graphics/Core/GrDev.h"
#include "Support/Figure.h"
#include "Text/TextInt.h"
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

// The text service of the benchmark has this one text.
void SetText(std::u16string_view text)
{
    static constexpr const char16_t* NO_FILE[] = {u"C:\\none"};
    PropSetSlot(PropSlot::TEXT, new TextContext);
    TextSetLoadCallback(nullptr, 1);
    TextSetGroupFiles(LANGUAGE_ENGLISH, NO_FILE);
    const std::string file = TextWriteRecord(text);
    TextCache& cache = PropGet<TextContext>(PropSlot::TEXT)->cache;
    TextCacheStoreFile(cache, cache.groups[LANGUAGE_ENGLISH].files[0],
                       {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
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
    DdiRecorder layer;
    layer.keepsPackets = false;
    const Owned<HGrDevice> device(GrDeviceCreate(GrApi::DIRECT3D_9, 0));
    GrDeviceSelectSettingBank(device.get(), GrBank::WINDOWED);
    GrDeviceApplySettings(device.get());
    FrInit(device.get());
    FrSetScreenSize({1920, 1080});
    const Texts texts = MakeTexts();
    SetText(texts.marked);
    const FrameId marked = FrCreate(FR_ROOT, {.proc = &CtlTextMlProc, .parameter = TextId{0}}),
                  plain = FrCreate(FR_ROOT, {.proc = &CtlTextProc});
    CtlTextSetTextMarked(plain, texts.plain.c_str());
    Require(texts.marked == CtlTextMlGetLastPart(marked), "the text is there");
    const auto ours = MakeWork(marked), rival = MakeWork(plain);
    CompareSpeed<ProcessorClock>("markup of 10,000 characters with 300 tags, against a plain text", 0.5, ours, rival);
    FrShutdown();
    EvtGrReleaseDevice();
}
