#include "Text/TextInt.h"

namespace
{
void* TextCreateContext()
{
    return new TextContext;
}

void TextDestroyContext(void* context)
{
    delete static_cast<TextContext*>(context);
}

const PropModule s_module(PropSlot::TEXT, TextCreateContext, TextDestroyContext);

template <typename List>
void DeleteAll(List& list)
{
    while (auto* object = list.PopFirst())
        delete object;
}
}

// Whoever asked for a text has cancelled it by now.
TextContext::~TextContext()
{
    ED_CHECK(requests.IsEmpty());
    DeleteAll(active);
    DeleteAll(free);
    DeleteAll(scratchInUse);
    DeleteAll(scratchFree);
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
