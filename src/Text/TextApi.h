// Texts: whatever the user reads travels as a coded string until it is shown.
//
// A coded string names texts by their ids and carries their parameters, so it is the same in every language; servers
// send them too. They are built here, and TextDecodeStart turns them into display text in the player's language. What
// a building function answers lies in a scratch buffer that lasts until the next TextReleaseScratch: whoever keeps one
// longer copies it. Each module context has a text service of its own, for the one thread that runs the context.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Types.h"

#include <initializer_list>
#include <span>

// The number of a text in the string files. TEXT_NONE, one past the last, stands for no text.
using TextId = uint32_t;
constexpr TextId TEXT_EMPTY = 1;
constexpr TextId TEXT_NONE = 100267;

// --- Parameters. Their kind says which placeholder of the text they fill. ---

// Make them with the functions below, which fit the value to the kind.
struct TextParam
{
    enum class Form : uint8_t
    {
        NUMBER,
        LITERAL,
        CODED
    };

    uint32_t kind;
    Form form;
    uint32_t number;
    const char16_t* text;
};

// Kinds 1 to 6 fill %num1% to %num6%. Kinds 13 to 15 are never shown: they wait for TextMapParams.
constexpr TextParam TextNum(uint32_t kind, uint32_t number)
{
    return {kind, TextParam::Form::NUMBER, number, nullptr};
}

// Plain text; kinds 7 to 9 fill %str1% to %str3%. Nothing in it acts as a grammatical tag.
constexpr TextParam TextLit(uint32_t kind, const char16_t* text)
{
    return {kind, TextParam::Form::LITERAL, 0, text};
}

// A coded string; kinds 10 to 12 fill %str1% to %str3%.
constexpr TextParam TextCoded(uint32_t kind, const char16_t* coded)
{
    return {kind, TextParam::Form::CODED, 0, coded};
}

// What the functions below take:  TextEncodeStringArgs(id, {TextNum(1, count), TextLit(7, name)})
class TextParams : public std::span<const TextParam>
{
public:
    constexpr TextParams() = default;
    constexpr TextParams(std::span<const TextParam> params) : span(params) {}
    constexpr TextParams(std::initializer_list<TextParam> params) : span(std::data(params), params.size()) {}
};

// --- Building coded strings in scratch buffers ---

const char16_t* TextEncodeString(TextId text);
const char16_t* TextEncodeStringArgs(TextId text, TextParams params);

// The text comes as a coded string tells it, with the key of a secured one; the parameters are new.
const char16_t* TextEncodeFromCoded(const char16_t* codedId, TextParams params);

// The coded string, which may be empty, followed by a text.
const char16_t* TextEncodeAppend(const char16_t* coded, TextId text);
const char16_t* TextEncodeAppendArgs(const char16_t* coded, TextId text, TextParams params);

// Two coded strings, of which the first may be empty, one after the other.
const char16_t* TextConcat(const char16_t* first, const char16_t* second);

// Turns each number of the three kinds from lowest on into what the procedure answers for it: a coded string, or null
// for no text. The numbers of players so become their names.
using TextMapProc = const char16_t* (*)(uint32_t number);
const char16_t* TextMapParams(const char16_t* coded, uint32_t lowestKind, uint32_t highestKind, TextMapProc proc);

// --- The same in arrays of the caller's own, which count the end word. They answer the array's first word. ---

using TextBuffer = Array<char16_t>;
const char16_t* TextBufferSetString(TextBuffer& buffer, TextId text);
const char16_t* TextBufferSetStringArgs(TextBuffer& buffer, TextId text, TextParams params);
const char16_t* TextBufferAppendString(TextBuffer& buffer, TextId text);
const char16_t* TextBufferAppendStringArgs(TextBuffer& buffer, TextId text, TextParams params);
const char16_t* TextBufferAppendCoded(TextBuffer& buffer, const char16_t* coded);

// Whether a text from outside is a coded string that may be decoded. Null and the empty string are none.
bool TextIsCoded(const char16_t* text);

// --- Decoding ---

// Called on the thread that runs the context, from inside TextDecodeStart or TextUpdate; it may start and cancel other
// decodes. The text lasts only as long as the call.
using TextDecodeProc = void (*)(uintptr_t param, const char16_t* text);

// Decodes a coded string and hands the display text over once all that it names is there; when that is the case
// already, before this returns.
void TextDecodeStart(const char16_t* coded, TextDecodeProc proc, uintptr_t param);

// Nothing is called any more for any decode with that pair.
void TextDecodeCancel(TextDecodeProc proc, uintptr_t param);

// --- The service ---

// Languages are those of LangApi.h. Decodes that already run keep theirs.
void TextSetLanguage(uint32_t language);
uint32_t TextGetLanguage();

// 0 male, 1 female: whom texts speak about when they don't say it themselves.
void TextSetPlayerSex(uint32_t sex);

// One bit for each text, the first one lowest, set for those that are stored enciphered. The words stay the caller's.
void TextSetEncryptedMask(uint32_t bitCount, const uint32_t* words);

// Asked once for each string file that is needed and has an id in the archive.
using TextLoadProc = void (*)(FileId file);
void TextSetLoadCallback(TextLoadProc proc, uint32_t stringsPerFile);

// The string files of a language, in the order of their texts. The names stay the caller's.
void TextSetGroupFiles(uint32_t language, std::span<const char16_t* const> names);

// Once in each frame: loads what is wanted, hands over what has arrived, and forgets what nobody used for a minute.
void TextUpdate(TimeMs elapsed);

// Once in each frame, after TextUpdate: the scratch buffers are free again.
void TextReleaseScratch();
