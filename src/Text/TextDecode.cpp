#include "Text/TextInt.h"

#include "Base/Crypt/CptApi.h"
#include "Base/rtl/Log.h"

#include <algorithm>
#include <utility>

namespace
{
// The characters that the lowest codes of a record stand for.
constexpr char16_t CODE_CHARACTERS[] = u"\0"
                                       u"0123456"
                                       u"strnum"
                                       u"()[]<>"
                                       u"%#/:-'\""
                                       u" ,.!\n";
constexpr uint32_t FIRST_BASE_CODE = 32;
static_assert(std::size(CODE_CHARACTERS) == FIRST_BASE_CODE + 1);

// What is left of a string that grew too long.
constexpr char16_t EMPTY_LITERAL[] = {CONCAT_LITERAL, TERM_INTERMEDIATE, WORD_END};

TextDecodeRequest& TakeRequest(TextContext& context)
{
    TextDecodeRequest* request = context.free.PopFirst();
    if (!request)
        request = new TextDecodeRequest;
    context.active.Append(*request);
    return *request;
}

const TextTemplate& PlainTemplate(TextContext& context, TextString& string)
{
    if (!string.hasPlain)
        TextRecordDecode(context, string.record, 0, string.plain);
    string.hasPlain = true;
    return string.plain;
}

// The template of a loaded text, until the next call.
const TextTemplate& TemplateOf(TextContext& context, TextString& string, uint64_t key)
{
    if (key == 0)
        return PlainTemplate(context, string);
    TextRecordDecode(context, string.record, key, context.secured);
    return context.secured;
}

// Adds the references that become leaves by it to those of the context.
void PutInPlace(TextContext& context, TextDecodeRequest& request, TextString& string)
{
    const uint64_t key = TextParseFindKey(request.words.Data(), string.text);
    Array<char16_t>& target = context.output;
    target.Clear();
    request.copied += request.words.Count();
    if (request.copied > CODED_MOST_COPIED ||
        !TextParseSubstitute(request.words, string.text, TemplateOf(context, string, key), target, context.leaves))
    {
        LogPrint(LOG_FAILURE, "Text %u makes a string too long", IdNumber(string.text));
        target.Clear();
        target.Append(std::span(EMPTY_LITERAL));
        context.leaves.Clear();
    }
    std::swap(target, request.words);
}

// A text replaces all its leaves at once, so it is needed only once.
void RemoveRepeats(Array<TextId>& leaves)
{
    if (leaves.Count() < 2)
        return;
    std::sort(leaves.begin(), leaves.end());
    leaves.Truncate(static_cast<size_t>(std::unique(leaves.begin(), leaves.end()) - leaves.begin()));
}

// Puts in place what has been loaded, and waits for the rest.
void TakeInTexts(TextContext& context, TextDecodeRequest& request)
{
    Array<TextId>& leaves = context.leaves;
    for (size_t sorted = 0; !leaves.IsEmpty();)
    {
        if (leaves.Count() > sorted)     // there are new ones
            RemoveRepeats(leaves);
        const TextId text = leaves.Pop();
        sorted = leaves.Count();
        if (TextString* string = TextCacheRequest(context, text, request))
            PutInPlace(context, request, *string);
    }
}

// The literal text that the request has come to, with its grammar resolved. Damaged text shows as none.
const char16_t* ResolveDisplayText(TextContext& context, TextDecodeRequest& request)
{
    Array<char16_t>& display = context.output;
    display.Clear();
    TextFixupRun(display, request.words.Data(), request.language, request.sex, context.segments);
    if (std::any_of(display.begin(), display.end() - 1, TextIsControl))
    {
        LogPrint(LOG_FAILURE, "Invalid string:");
        TextLogWords(display.begin(), display.end() - 1);
        display.Data()[0] = 0;
    }
    // The work area serves the decodes that the callback may start; the request's own words last until its end.
    std::swap(display, request.words);
    return request.words.Data();
}

// Ends a step of the request, and the request with its last one. From then on nobody finds it, so that cancelling it
// in its own callback does nothing.
void TextDecodeStepDone(TextContext& context, TextDecodeRequest& request)
{
    if (--request.pending != 0)
        return;
    request.byCaller.Unlink();
    const char16_t* display = ResolveDisplayText(context, request);
    if (const TextDecodeProc proc = std::exchange(request.proc, nullptr))
        proc(request.param, display);
    context.free.Append(request);
}

// --- Records ---

void Decipher(Array<uint8_t>& bytes, std::span<const uint8_t> data, uint64_t key)
{
    uint8_t keyBytes[sizeof(key)];
    for (uint8_t& byte : keyBytes)
    {
        byte = static_cast<uint8_t>(key);
        key >>= 8;
    }
    const HCryptKey cipher = CptCreateKey(CptKeyType::RC4, CptDeriveKey(CptKeyType::RC4, keyBytes));
    CptCrypt(cipher, bytes, data);
    HandleClose(cipher);
}

void CopyUtf16(Array<char16_t>& characters, std::span<const uint8_t> data)
{
    characters.Resize(data.size() / 2);
    for (size_t i = 0; i < characters.Count(); ++i)
        characters.Data()[i] = static_cast<char16_t>(data[2 * i] | data[2 * i + 1] << 8);
}

// Codes stand lowest bit first, one behind the other; a code 0 ends the text.
void Unpack(Array<char16_t>& characters, std::span<const uint8_t> data, uint32_t bits, uint32_t base)
{
    const size_t most = data.size() * 8 / bits + 1;
    characters.Resize(most);
    const uint32_t mask = (1u << bits) - 1;
    const uint8_t* next = data.data();
    const uint8_t* const end = next + data.size();
    uint64_t window = 0;
    uint32_t windowBits = 0;
    size_t count = 0;
    for (; count < most; ++count)
    {
        for (; windowBits < bits; windowBits += 8)
            window |= uint64_t(next < end ? *next++ : 0) << windowBits;
        const uint32_t code = static_cast<uint32_t>(window) & mask;
        window >>= bits;
        windowBits -= bits;
        if (code == 0)
            break;
        characters.Data()[count] =
            code < FIRST_BASE_CODE ? CODE_CHARACTERS[code] : static_cast<char16_t>(base + code - FIRST_BASE_CODE);
    }
    characters.Truncate(count);
}
}

void TextDecodeBegin(TextContext& context, const char16_t* coded, TextDecodeProc proc, uintptr_t param)
{
    const size_t length = StrLenW(coded) + 1;
    if (!ED_CHECK(TextIsValueWord(*coded)) || !TextParseSkipChecked(coded, coded + length, true) ||
        !ED_CHECK(context.cache.groups[context.language].count))
        return;

    TextDecodeRequest& request = TakeRequest(context);
    request.proc = proc;
    request.param = param;
    request.language = context.language;
    request.sex = context.playerSex;
    request.words.Clear();
    request.words.Append(std::span(coded, length));
    request.copied = 0;

    request.pending = 1;     // this step's own, so that the request lasts until it is done
    TextParseCollectLeaves(request.words.Data(), context.leaves);
    TakeInTexts(context, request);
    if (request.pending > 1)
    {
        // Perhaps the files are here and only have to be read.
        context.requests.Insert(request);
        TextCacheUpdate(context, 0);
    }
    TextDecodeStepDone(context, request);
}

void TextDecodeCancel(TextDecodeProc proc, uintptr_t param)
{
    TextContext* context = TextGetContext();
    if (!context)
        return;
    const auto isSame = [&](const TextDecodeRequest& request)
    { return request.proc == proc && request.param == param; };
    const uintptr_t caller = reinterpret_cast<uintptr_t>(proc) ^ param;
    while (TextDecodeRequest* request = context->requests.FindHashed(HashByValue::Hash(caller), isSame))
    {
        // It still waits for its texts, and ends when the last one is there, or many have been cancelled.
        request->byCaller.Unlink();
        request->proc = nullptr;
        ++context->cancelled;
    }
}

void TextDecodeDeliver(TextContext& context, TextDecodeRequest& request, TextString& string)
{
    PutInPlace(context, request, string);
    TakeInTexts(context, request);
    TextDecodeStepDone(context, request);
}

void TextRecordDecode(TextContext& context, const uint8_t* record, uint64_t key, TextTemplate& result)
{
    TextRecord header;
    MemCopy(&header, record, sizeof(header));
    std::span<const uint8_t> data(record + sizeof(header), record + header.size);
    const uint32_t bits = header.bitsPerCharacter;
    if (bits == 0)
        return TextParseTemplate({}, result);
    if (key != 0)
    {
        context.recordBytes.Clear();
        Decipher(context.recordBytes, data, key);
        data = context.recordBytes;
    }
    Array<char16_t>& characters = context.characters;
    if (header.baseCharacter == 0 && bits == 16 && data.size() % 2 == 0)
        CopyUtf16(characters, data);
    else
        Unpack(characters, data, bits, header.baseCharacter);

    // A wrong key gives any characters at all, and the lowest ones have a meaning in coded strings.
    const char16_t* end = std::find_if(characters.begin(), characters.end(),
                                       [](char16_t character) { return character < STRING_CHAR_FIRST; });
    const bool isDamaged = end != characters.end() && *end != 0;
    if (isDamaged)
        LogPrint(LOG_FAILURE, "Invalid characters in a text record");
    TextParseTemplate({characters.begin(), isDamaged ? characters.begin() : end}, result);
}
