#include "../../tools/texts/TextRecordWriter.h"
#include "Base/rtl/Prop.h"
#include "Fuzz/Fuzz.h"
#include "Text/TextInt.h"

#include <cstring>
#include <functional>

namespace
{
constexpr uint32_t STRINGS = 18;

// Templates that use their parameters in all ways, with the tags of every language.
TextContext& CreateContext()
{
    PropSetContext(PropContextCreate(PROP_EMPTY));
    auto* context = new TextContext;
    PropSetSlot(PropSlot::TEXT, context);
    TextSetLoadCallback(nullptr, STRINGS);

    std::string file;
    for (const std::u16string_view text :
         {u"-", u"%str1%%str1%%num1%", u"[%str1%", u"%str2%]", u"<%str1%>[f:\"%str2%\"]%str3%[\"%str1%\"]",
          u"[an] [the] [un] [le] [il] [el] %str1%[s][es][al][_][hi][e]",
          u"[ein] [einen] [der] [dem] %str1%[en][n] %num2%", u"%str1%[이가][은는][으로로] %num1%[sep]%num2%",
          u"[nosep]%num3%[m][pf]%str1%[proper][u]\\", u"%%%str3%[male]%", u"[female]%str1%[pl:\"%str2%\"]", u"a", u"b ",
          u"1[sing]", u"[b]", u"%str1% finds %num1% of %num1%, %str2%", u"plain"})
        file += TextWriteRecord(text);
    file += TextWriteRecord(u"last");
    static constexpr const char16_t* NO_FILE[] = {u"C:\\none"};
    for (uint32_t language = 0; language <= LANGUAGE_RUSSIAN; ++language)
    {
        TextSetGroupFiles(language, NO_FILE);
        TextCacheStoreFile(context->cache, context->cache.groups[language].files[0],
                           {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    }
    return *context;
}
}

// The bytes are a coded string from a server: whatever is accepted decodes at once. As a player's words they make a
// sound string too.
void FuzzOne(std::span<const uint8_t> input)
{
    static TextContext& context = CreateContext();
    if (input.empty())
        return;
    TextSetLanguage(input[0] % (LANGUAGE_RUSSIAN + 1));
    TextSetPlayerSex(input[0] >> 7);
    std::u16string words(input.size() / 2, u'\0');
    std::memcpy(words.data(), input.data() + 1, (input.size() - 1) / 2 * 2);

    const auto show = [](auto start, const char16_t* coded)
    {
        std::u16string text = u"\x1";     // no display text has that
        start(
            coded, [](uintptr_t param, const char16_t* shown) { *reinterpret_cast<std::u16string*>(param) = shown; },
            reinterpret_cast<uintptr_t>(&text));
        if (text == u"\x1")
            std::abort();
        return text;
    };
    // Simple texts that were shown before take a short way.
    const auto decode = [&show](const char16_t* coded)
    {
        const std::u16string longWay = show(std::bind_front(TextDecodeBegin, std::ref(context)), coded);
        if (show(TextDecodeStart, coded) != longWay)
            std::abort();
    };
    if (TextIsCoded(words.c_str()))
    {
        decode(words.c_str());
        decode(TextMapParams(CodedText(words.c_str()),
                             [](uint32_t number) -> CodedText
                             { return number % 2 ? TextEncodeString(TextId{number % STRINGS}) : nullptr; }));
    }
    decode(TextEncodeString(TextId{4}, {Lit1(words.c_str()), Lit2(words.c_str())}));
    TextReleaseScratch();
    TextUpdate(0);
    for (const TextString& string : context.cache.strings)
        if (string.waits)
            std::abort();
}
