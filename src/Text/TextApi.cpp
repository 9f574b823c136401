#include "Text/TextInt.h"

#include "Base/rtl/Prop.h"
#include "Text/LangApi.h"

namespace
{
const PropModule s_module(
    PropSlot::TEXT, []() -> void* { return new TextContext; },
    [](void* context) { delete static_cast<TextContext*>(context); });
}

TextContext::~TextContext()
{
    TextReleaseScratch();
    while (TextScratch* scratch = scratchFree.PopFirst())
        delete scratch;
}

TextContext* TextGetContext()
{
    TextContext* context = PropGet<TextContext>(PropSlot::TEXT);
    return ED_CHECK(context != nullptr) ? context : nullptr;
}

void TextSetLanguage(uint32_t language)
{
    TextContext* context = TextGetContext();
    if (context && ED_CHECK(language < LANGUAGE_IDS))
        context->language = language;
}

uint32_t TextGetLanguage()
{
    const TextContext* context = TextGetContext();
    return context ? context->language : LANGUAGE_ENGLISH;
}

void TextSetPlayerSex(uint32_t sex)
{
    TextContext* context = TextGetContext();
    if (context && ED_CHECK(sex <= 1))
        context->playerSex = sex;
}

void TextSetEncryptedMask(uint32_t bitCount, const uint32_t* words)
{
    TextContext* context = TextGetContext();
    if (!context || !ED_CHECK(words || bitCount == 0))
        return;
    ED_CHECK(!context->encryptedWords || context->encryptedBits == bitCount);
    context->encryptedBits = bitCount;
    context->encryptedWords = words;
}

void TextSetLoadCallback(TextLoadProc, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}

void TextSetGroupFiles(uint32_t, std::span<const char16_t* const>)
{
    ED_NOT_IMPLEMENTED();
}

void TextUpdate(TimeMs)
{
    ED_NOT_IMPLEMENTED();
}

void TextDecodeStart(const char16_t*, TextDecodeProc, uintptr_t)
{
    ED_NOT_IMPLEMENTED();
}

void TextDecodeCancel(TextDecodeProc, uintptr_t)
{
    ED_NOT_IMPLEMENTED();
}
