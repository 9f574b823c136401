#include "Text/Const/ConstTxtEmb.h"

#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsUrl.h"
#include "Text/Const/ConstTable.h"

namespace
{
// One text in every language, in the order of their ids. Those that aren't translated are null.
struct EmbeddedText
{
    const char* english;
    const char* korean;
    const char* french;
    const char* german;
    const char* italian;
    const char* spanish;
    const char* chineseTraditional;
    const char* chineseSimplified;
    const char* japanese;
    const char* polish;
    const char* russian;
};
#include "Tables/TxtEmb.inc"
static_assert(std::size(TXT_EMB) == EMBEDDED_TEXTS);

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.embeddedText = ConstTxtEmbGet;
    return true;
}();

struct Language
{
    const char* EmbeddedText::*text;
    uint32_t codePage;     // as OsGetCodePageLanguage numbers them
};
constexpr Language LANGUAGES[] = {
    {&EmbeddedText::english, 0},
    {&EmbeddedText::korean, 2},
    {&EmbeddedText::french, 1},
    {&EmbeddedText::german, 1},
    {&EmbeddedText::italian, 1},
    {&EmbeddedText::spanish, 1},
    {&EmbeddedText::chineseTraditional, 3},
    {&EmbeddedText::chineseSimplified, 4},
    {&EmbeddedText::japanese, 5},
    {&EmbeddedText::polish, 6},
    {&EmbeddedText::russian, 7},
};
static_assert(std::size(LANGUAGES) == static_cast<size_t>(OsLanguage::COUNT));
}

const char* ConstTxtEmbGet(uint32_t text)
{
    const EmbeddedText& row = ConstRow(TXT_EMB, text);
    const uint32_t language = OsGetUserLanguage();
    if (language >= std::size(LANGUAGES) || LANGUAGES[language].codePage != OsGetCodePageLanguage())
        return row.english;
    const char* translated = row.*LANGUAGES[language].text;
    return translated ? translated : row.english;
}
