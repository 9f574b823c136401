// The text service's state, and what its sources share.
#pragma once

#include "Base/rtl/List.h"
#include "Text/TextParser.h"

struct TextScratch
{
    Array<char16_t> words{ArrayStep(128)};
    ListLink link;
};

struct TextContext
{
    TextContext() = default;
    TextContext(const TextContext&) = delete;
    TextContext& operator=(const TextContext&) = delete;
    ~TextContext();

    List<TextScratch, &TextScratch::link> scratchInUse;
    List<TextScratch, &TextScratch::link> scratchFree;
    uint32_t scratchFreeCount = 0;

    uint32_t playerSex = 0;
    uint32_t language = 0;

    uint32_t encryptedBits = 0;
    const uint32_t* encryptedWords = nullptr;
};

// The calling thread's service; using texts on a thread without one is a failed check, and then this is null.
TextContext* TextGetContext();

// An empty buffer that nobody uses until the next TextReleaseScratch.
Array<char16_t>& TextTakeScratch(TextContext& context);

// Whether the text is stored enciphered.
bool TextIsEncrypted(const TextContext& context, TextId text);
