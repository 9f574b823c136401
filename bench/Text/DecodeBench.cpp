#include "../../tools/texts/TextRecordWriter.h"
#include "Base/rtl/Prop.h"
#include "Support/Allocations.h"
#include "Support/Figure.h"
#include "Text/TextInt.h"

#include <string>
#include <unicode/msgfmt.h>

namespace
{
// Both sides have their parameter ready: ours in the coded string, the rival's as its argument.
void CompareDecoding(const std::string& name, CodedText given, const char16_t* pattern,
                     const icu::Formattable& argument)
{
    const std::u16string coded(given);
    UErrorCode error = U_ZERO_ERROR;
    const icu::MessageFormat message(pattern, icu::Locale::getUS(), error);
    icu::UnicodeString text;     // used again, so that its memory is there already
    const auto format = [&]() -> const icu::UnicodeString&
    {
        text.remove();
        icu::FieldPosition position;
        message.format(&argument, 1, text, position, error);
        return text;
    };

    icu::UnicodeString shown;
    TextDecodeStart(
        coded.c_str(),
        [](uintptr_t param, const char16_t* text) { *reinterpret_cast<icu::UnicodeString*>(param) = text; },
        reinterpret_cast<uintptr_t>(&shown));
    Require(shown == format() && U_SUCCESS(error), "showing the text that ICU shows");

    const auto ours = [&]
    {
        TextDecodeStart(
            coded.c_str(), [](uintptr_t, const char16_t* text) { Keep(*text); }, 0);
    };
    const auto rival = [&] { Keep(format().length()); };
    CompareSpeed(name.c_str(), 5, ours, rival);
    constexpr int CALLS = 100;
    PrintNone((name + ": allocations").c_str(), CountAllocations(ours, CALLS), CountAllocations(rival, CALLS),
              "in 100 texts");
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

    CompareDecoding("text with a number, against ICU", TextEncodeString(TextId{0}, {Num1(1250)}),
                    u"You receive {0,number,integer} gold for your help.", int32_t(1250));
    CompareDecoding("text with a name, against ICU", TextEncodeString(TextId{1}, {Lit1(u"Ann of the Hill")}),
                    u"{0} has joined the party.", icu::UnicodeString(u"Ann of the Hill"));

    PropSetContext(nullptr);
    PropContextDestroy(context);
}
