// The text service's state, and what its sources share.
//
// Callbacks run in the midst of decoding and may start and cancel other decodes. So whoever calls out first brings the
// state into order and afterwards looks at it afresh: no pointer to a cached text outlives such a call.
#pragma once

#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Base/rtl/PendingFile.h"
#include "Base/rtl/Prop.h"
#include "Text/LangApi.h"
#include "Text/TextFixup.h"
#include "Text/TextParser.h"

#include <memory>
#include <vector>

struct TextScratch
{
    Array<char16_t> words{ArrayStep(128)};
    ListLink link;
};

// --------------------------------------------------------------------------------------------------------- string files

// A text as its string file holds it. The character data follow the header.
struct TextRecord
{
    uint16_t size;              // in bytes, with the header
    uint16_t baseCharacter;     // the one that code 32 stands for
    uint8_t bitsPerCharacter;
    uint8_t reserved;
};
static_assert(sizeof(TextRecord) == 6);

constexpr uint32_t RECORD_MOST_BITS = 16;

// What a record holds that spends 16 bits on each. With one bit there could be half a million, on every label.
constexpr size_t RECORD_MOST_CHARACTERS = 1 << 15;

// One decode that waits for a text.
struct TextWait
{
    TextWait* next;
    struct TextDecodeRequest* request;
};

// A text of one language, from its first request until nobody has used it for a minute. Without a record it waits for
// its file.
struct TextString
{
    TextId text;
    uint32_t language;
    TimeMs lastUse = 0;
    TextWait* waits = nullptr;
    uint8_t* record = nullptr;
    TextTemplate plain;     // once it was needed; secured texts are deciphered anew with each key
    bool hasPlain = false;

    HashLink byKey;
    ListLink byUse;
    ListLink ready;     // while it has a record and decodes that wait for it

    static constexpr uint64_t KeyOf(TextId text, uint32_t language)
    {
        return uint64_t{language} << 32 | IdNumber(text);
    }
    uint64_t Key() const { return KeyOf(text, language); }
};

struct TextFile
{
    PendingFile file;
    uint32_t language = 0;
    TextId first{};
    TextId end{};
    ListLink pending;

    // What was loaded, until nobody has found a text there for a minute. Most texts of a file are never asked for.
    std::vector<uint8_t> records;
    std::vector<uint32_t> places;     // of the texts in there, up to a damaged one
    TimeMs lastUse = 0;
    ListLink byUse;     // while it has them
};

struct TextCache
{
    TextLoadProc load = nullptr;
    uint32_t stringsPerFile = 0;
    TimeMs clock = 0;

    struct Group
    {
        std::unique_ptr<TextFile[]> files;
        uint32_t count = 0;
    };
    Group groups[LANGUAGE_IDS];
    List<TextFile, &TextFile::pending> pending;

    Hash<TextString, &TextString::byKey, &TextString::Key> strings{HashTable::LEAST_BUCKETS, 1 << 16};
    List<TextFile, &TextFile::byUse> loaded;        // longest unused first
    List<TextString, &TextString::byUse> byUse;     // longest unused first
    List<TextString, &TextString::ready> ready;
    BlockPool<TextString> stringPool;
    BlockPool<TextWait> waitPool;

    ~TextCache();

    TextString* Find(uint32_t language, TextId text) const { return strings.Find(TextString::KeyOf(text, language)); }
    void MarkUsed(TextFile& file)
    {
        file.lastUse = clock;
        loaded.Append(file);
    }
    void MarkUsed(TextString& string)
    {
        if (string.lastUse == clock && string.byUse.IsLinked())
            return;     // it stands among the latest already
        string.lastUse = clock;
        byUse.Append(string);
    }
};

// ------------------------------------------------------------------------------------------------------------- decoding

// A coded string on its way to display text. Each text that arrives replaces its references, until only literal text
// is left.
struct TextDecodeRequest
{
    TextDecodeProc proc = nullptr;     // null once it was cancelled
    uintptr_t param = 0;
    Array<char16_t> words;     // the string as it stands
    size_t copied = 0;         // words so far
    uint32_t language = 0;
    uint32_t sex = 0;
    uint32_t pending = 0;     // texts that it waits for, and one while its first step runs

    HashLink byCaller;     // while it waits
    ListLink link;         // among the active or the free ones

    uintptr_t Caller() const { return reinterpret_cast<uintptr_t>(proc) ^ param; }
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

    TextCache cache;

    List<TextDecodeRequest, &TextDecodeRequest::link> active;
    List<TextDecodeRequest, &TextDecodeRequest::link> free;
    Hash<TextDecodeRequest, &TextDecodeRequest::byCaller, &TextDecodeRequest::Caller> requests;
    uint32_t cancelled = 0;     // of those that waited, since they were looked for

    // Work areas, each used only between two calls to the outside.
    Array<TextId> leaves;     // texts that the string at work can take in now
    Array<uint8_t> recordBytes;
    Array<char16_t> characters{ArrayStep(128)};
    TextTemplate secured;
    Array<char16_t> output{ArrayStep(128)};
    Array<TextSegment> segments;
};

// The calling thread's service; using texts on a thread without one is a failed check, and then this is null.
inline TextContext* TextGetContext()
{
    TextContext* context = PropGet<TextContext>(PropSlot::TEXT);
    return ED_CHECK(context != nullptr) ? context : nullptr;
}

// An empty buffer that nobody uses until the next TextReleaseScratch.
Array<char16_t>& TextTakeScratch(TextContext& context);

// Whether the text is stored enciphered.
bool TextIsEncrypted(const TextContext& context, TextId text);

// The text when it has been loaded; else null, and it is delivered to the request as soon as it is there.
TextString* TextCacheRequest(TextContext& context, TextId text, TextDecodeRequest& request);

// Takes in the texts of a string file, up to a damaged one.
void TextCacheStoreFile(TextCache& cache, TextFile& file, std::span<const uint8_t> data);

// Loads what it can and delivers what is there.
void TextCacheUpdate(TextContext& context, TimeMs elapsed);

// Checks the string and decodes it as a request, whatever it holds.
void TextDecodeBegin(TextContext& context, const char16_t* coded, TextDecodeProc proc, uintptr_t param);

// Puts the text in place of its references. When it was the last one, the caller gets the display text.
void TextDecodeDeliver(TextContext& context, TextDecodeRequest& request, TextString& string);

// The template that a record holds. A key other than 0 deciphers it first.
void TextRecordDecode(TextContext& context, const uint8_t* record, uint64_t key, TextTemplate& result);
