#include "../../tools/texts/TextRecordWriter.h"
#include "Base/rtl/Prop.h"
#include "Support/Figure.h"
#include "Text/TextInt.h"

#include <cstdlib>
#include <unicode/msgfmt.h>

// Every allocation of the program, ours and the rival's, is counted on its way to the C library.
extern "C" void* __libc_malloc(size_t size);
extern "C" void* __libc_realloc(void* block, size_t size);
static size_t s_allocations = 0;
extern "C" void* malloc(size_t size)
{
    ++s_allocations;
    return __libc_malloc(size);
}
extern "C" void* realloc(void* block, size_t size)
{
    ++s_allocations;
    return __libc_realloc(block, size);
}

namespace
{
template <typename Work>
double AllocationsPerCall(Work&& work)
{
    constexpr int CALLS = 1000;
    work();
    const size_t before = s_allocations;
    for (int i = 0; i < CALLS; ++i)
        work();
    return static_cast<double>(s_allocations - before) / CALLS;
}

template <typename Ours, typename Rival>
void CompareDecoding(const char* name, Ours&& ours, Rival&& rival)
{
    CompareSpeed(name, 5.0, ours, rival);
    const double allocations = AllocationsPerCall(ours);
    PrintFigure("  its memory", allocations, AllocationsPerCall(rival), "allocations", allocations, 0, Better::LOWER);
}
}

// A cached text with one parameter, from the coded string to the display text, beside ICU's message format, which has
// read its pattern beforehand.
BENCH(TextDecode)
{
    PropContext* const context = PropContextCreate(PROP_EMPTY);
    PropSetContext(context);
    PropSetSlot(PropSlot::TEXT, new TextContext);
    static constexpr const char16_t* NO_FILE[] = {u"C:\\none"};
    TextSetLoadCallback(nullptr, 2);
    TextSetGroupFiles(LANGUAGE_ENGLISH, NO_FILE);
    const std::string file =
        TextWriteRecord(u"You receive %num1% gold for your help.") + TextWriteRecord(u"%str1% has joined the party.");
    TextCacheStoreFile(PropGet<TextContext>(PropSlot::TEXT)->cache,
                       PropGet<TextContext>(PropSlot::TEXT)->cache.groups[LANGUAGE_ENGLISH].files[0],
                       {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    const auto receive = [](uintptr_t, const char16_t* text) { Keep(*text); };

    UErrorCode error = U_ZERO_ERROR;
    const icu::MessageFormat gold(u"You receive {0,number,integer} gold for your help.", icu::Locale::getUS(), error);
    const icu::MessageFormat joined(u"{0} has joined the party.", icu::Locale::getUS(), error);
    const auto format = [&](const icu::MessageFormat& message, const icu::Formattable& argument)
    {
        icu::UnicodeString text;
        icu::FieldPosition position;
        message.format(&argument, 1, text, position, error);
        Keep(text.length());
    };

    std::u16string coded = TextEncodeStringArgs(0, {TextNum(1, 1250)});
    CompareDecoding(
        "text with a number, against ICU", [&] { TextDecodeStart(coded.c_str(), receive, 0); },
        [&] { format(gold, icu::Formattable(int32_t(1250))); });
    coded = TextEncodeStringArgs(1, {TextLit(7, u"Ann of the Hill")});
    CompareDecoding(
        "text with a name, against ICU", [&] { TextDecodeStart(coded.c_str(), receive, 0); },
        [&] { format(joined, icu::Formattable(icu::UnicodeString(u"Ann of the Hill"))); });

    PropSetContext(nullptr);
    PropContextDestroy(context);
}
