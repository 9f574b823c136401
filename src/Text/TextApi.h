// Texts: whatever the user reads travels as a coded string until it is shown.
//
// A coded string names texts by their ids and carries their parameters, so it is the same in every language; servers
// send them too. They are built here, and TextDecodeStart turns them into display text in the player's language. What
// a building function answers lies in a scratch buffer that lasts until the next TextReleaseScratch: whoever keeps one
// longer copies it. Each module context has a text service of its own, for the one thread that runs the context.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Ids.h"

#include <cstddef>
#include <initializer_list>
#include <span>

// Texts that code shows have names, TEXT_CANCEL and the like: a new one gets its name in data/texts/en.txt, and
// Text/TextNames.h is made from there.
constexpr TextId TEXT_NONE{100267};     // no text; one past the last

// A text of several that stand in the order of what they name:  TEXT_SUNDAY + weekday
constexpr TextId operator+(TextId first, uint32_t index)
{
    return TextId{IdNumber(first) + index};
}

// --- Parameters, named as the placeholders that they fill ---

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

// Its type says which placeholder it fills: a bit for each of %num1% to %num6% and %str1% to %str3%.
template <uint32_t PLACEHOLDER>
struct TextParamFor : TextParam
{
};

// A text with a name, which knows its placeholders.
template <uint32_t PLACEHOLDERS>
class TextName
{
public:
    explicit constexpr TextName(uint32_t id) : m_id{id} {}
    constexpr operator TextId() const { return m_id; }

private:
    TextId m_id;
};

// A coded string that somebody keeps: a record, a buffer of the caller or, for one that is built here, a scratch buffer.
// Functions that show texts take it, and so a text can be written where it is needed:
//
//     FrSetLabel(title, TEXT_GUILD);
//     FrSetLabel(level, {TEXT_LEVEL, Num1(character.level)});
//     FrSetLabel(error, {TEXT_ERROR_WITH_CODE, Str1(TEXT_SOMETHING_WENT_WRONG), Str2({TEXT_NUMBER, Num1(code)})});
//
// The compiler refuses parameters that the text has no placeholders for, missing ones, and plain text in place of coded.
class CodedText
{
public:
    constexpr CodedText(std::nullptr_t = nullptr) {}     // no text
    CodedText(TextId text);
    template <uint32_t PLACEHOLDERS, uint32_t... GIVEN>
    CodedText(TextName<PLACEHOLDERS> text, const TextParamFor<GIVEN>&... params);

    // Only for words that are known to be a coded string; see TextIsCoded.
    explicit constexpr CodedText(const char16_t* words) : m_words(words) {}
    constexpr operator const char16_t*() const { return m_words; }

private:
    const char16_t* m_words = nullptr;
};

// Any text but a coded one.
class PlainText
{
public:
    constexpr PlainText(const char16_t* text) : m_text(text) {}
    PlainText(CodedText) = delete;
    constexpr operator const char16_t*() const { return m_text; }

private:
    const char16_t* m_text;
};

template <uint32_t NUMBER>
constexpr TextParamFor<1 << (NUMBER - 1)> TextNum(uint32_t number)
{
    return {{NUMBER, TextParam::Form::NUMBER, number, nullptr}};
}
template <uint32_t NUMBER>
constexpr TextParamFor<1 << (NUMBER + 5)> TextLit(PlainText text)
{
    return {{6 + NUMBER, TextParam::Form::LITERAL, 0, text}};
}
template <uint32_t NUMBER>
constexpr TextParamFor<1 << (NUMBER + 5)> TextStr(CodedText text)
{
    return {{9 + NUMBER, TextParam::Form::CODED, 0, text}};
}

constexpr auto Num1 = TextNum<1>;
constexpr auto Num2 = TextNum<2>;
constexpr auto Num3 = TextNum<3>;
constexpr auto Num4 = TextNum<4>;
constexpr auto Num5 = TextNum<5>;
constexpr auto Num6 = TextNum<6>;

// Another text.
constexpr auto Str1 = TextStr<1>;
constexpr auto Str2 = TextStr<2>;
constexpr auto Str3 = TextStr<3>;

// Names and whatever players type. Nothing in it acts as a grammatical tag.
constexpr auto Lit1 = TextLit<1>;
constexpr auto Lit2 = TextLit<2>;
constexpr auto Lit3 = TextLit<3>;

// Parameters for a text that is chosen while the program runs.
class TextParams : public std::span<const TextParam>
{
public:
    constexpr TextParams() = default;
    constexpr TextParams(std::span<const TextParam> params) : span(params) {}
    constexpr TextParams(std::initializer_list<TextParam> params) : span(std::data(params), params.size()) {}
};

// --- Building coded strings in scratch buffers ---

CodedText TextEncodeString(TextId text, TextParams params = {});

inline CodedText::CodedText(TextId text) : CodedText(TextEncodeString(text))
{
}

template <uint32_t PLACEHOLDERS, uint32_t... GIVEN>
CodedText::CodedText(TextName<PLACEHOLDERS> text, const TextParamFor<GIVEN>&... params)
    : CodedText(TextEncodeString(text, {params...}))
{
    static_assert((GIVEN | ... | 0u) == PLACEHOLDERS, "the text has other placeholders: see data/texts/en.txt");
}

// The text comes as a coded string tells it, with the key of a secured one; the parameters are new.
CodedText TextEncodeFromCoded(CodedText codedId, TextParams params);

// The coded string, if any, followed by a text.
CodedText TextEncodeAppend(CodedText coded, TextId text, TextParams params = {});

// Two coded strings, of which the first may be none, one after the other.
CodedText TextConcat(CodedText first, CodedText second);

// The same with a text between them, such as a comma or a line break. Where one of them is none, the other stands alone.
CodedText TextJoin(CodedText first, TextId between, CodedText second);

// Servers name players by their numbers: each becomes the text that the procedure answers for it, or nothing.
using TextMapProc = CodedText (*)(uint32_t number);
CodedText TextMapParams(CodedText coded, TextMapProc proc);

// --- The same in arrays of the caller's own, which count the end word. They answer the array's first word. ---

using TextBuffer = Array<char16_t>;
CodedText TextBufferSetString(TextBuffer& buffer, TextId text, TextParams params = {});
CodedText TextBufferAppendString(TextBuffer& buffer, TextId text, TextParams params = {});
CodedText TextBufferAppendCoded(TextBuffer& buffer, CodedText coded);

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
