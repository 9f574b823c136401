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

constexpr const char* EmbeddedText::*LANGUAGES[] = {
    &EmbeddedText::english,
    &EmbeddedText::korean,
    &EmbeddedText::french,
    &EmbeddedText::german,
    &EmbeddedText::italian,
    &EmbeddedText::spanish,
    &EmbeddedText::chineseTraditional,
    &EmbeddedText::chineseSimplified,
    &EmbeddedText::japanese,
    &EmbeddedText::polish,
    &EmbeddedText::russian,
};
static_assert(std::size(LANGUAGES) == static_cast<size_t>(OsLanguage::COUNT));
}

const char* ConstTxtEmbGet(uint32_t text)
{
    const EmbeddedText& row = ConstRow(TXT_EMB, text);
    const uint32_t language = OsGetUserLanguage();
    const char* translated = language < std::size(LANGUAGES) ? row.*LANGUAGES[language] : nullptr;
    return translated ? translated : row.english;
}
