#include "Text/TextInt.h"

#include "Base/rtl/Log.h"

#include <iterator>

namespace
{
using Words = Array<char16_t>;
using Form = TextParam::Form;

// Most significant digit first, each but the last marked.
void TextEncodeNumber(Words& words, uint32_t value)
{
    char16_t digits[3];     // enough for any 32-bit value
    char16_t* first = std::end(digits);
    char16_t mark = 0;
    do
    {
        *--first = static_cast<char16_t>((WORD_VALUE_BASE + value % WORD_VALUE_RANGE) | mark);
        mark = WORD_BIT_MORE;
        value /= WORD_VALUE_RANGE;
    } while (value);
    words.Append(std::span(first, std::end(digits)));
}

// Players' names and words must neither act as tags, nor end the string early, nor keep it from being shown.
void EncodeLiteral(Words& words, const char16_t* text)
{
    for (; *text; ++text)
    {
        if (*text >= u'[' && *text <= u']')
            words.Append(u'\\');
        words.Append(TextIsControl(*text) ? u' ' : *text);
    }
    words.Append(TERM_INTERMEDIATE);
}

void EncodeParam(Words& words, const TextParam& param)
{
    if (!ED_CHECK(param.kind != 0 && param.kind < PARAM_KINDS && param.form == TextFormOfKind(param.kind)))
        return;
    words.Append(static_cast<char16_t>(WORD_VALUE_BASE + param.kind));
    if (param.form == Form::NUMBER)
        return TextEncodeNumber(words, param.number);

    const char16_t* text = ED_CHECK(param.text != nullptr) ? param.text : u"";
    if (param.form == Form::LITERAL)
        return EncodeLiteral(words, text);
    words.Append(std::span(text, StrLenW(text)));
    words.Append(TERM_INTERMEDIATE);
}

// Opens the words' coded string for what begins with that word. Literal text needs no join word before it, and at the
// start of a string one would make it unfit for decoding.
void OpenForMore(Words& words, char16_t next)
{
    if (words.IsEmpty())
        return;
    if (ED_CHECK(words.Last() == WORD_END))
        words.Pop();
    if (!words.IsEmpty() && next != CONCAT_LITERAL && next != WORD_JOIN)
        words.Append(WORD_JOIN);
}

// Ends the string and answers it. One that breaks a rule is not let out: text 0 stands for it.
CodedText TextEncodeFinish(Words& words)
{
    if (ED_CHECK(!words.IsEmpty()))
        words.Append(WORD_END);
    if (words.IsEmpty() || !TextParseSkipChecked(words.begin(), words.end(), true))
    {
        words.Clear();
        words.Append(std::span(CODED_ZERO));
    }
    return CodedText(words.Data());
}

CodedText FinishWithParams(Words& words, TextParams params)
{
    for (const TextParam& param : params)
        EncodeParam(words, param);
    return TextEncodeFinish(words);
}

CodedText TextEncodeRun(const TextContext& context, Words& words, TextId text, TextParams params)
{
    OpenForMore(words, WORD_VALUE_BASE);
    if (TextIsEncrypted(context, text))
    {
        LogPrintW(LOG_FAILURE, u"Text: Encoding encrypted string (%u). Check this string's security field.",
                  IdNumber(text));
        text = TextId{};
    }
    TextEncodeNumber(words, IdNumber(text));
    return FinishWithParams(words, params);
}

CodedText TextEncodeJoinCoded(Words& words, const char16_t* coded)
{
    OpenForMore(words, *coded);
    words.Append(std::span(coded, StrLenW(coded)));
    return TextEncodeFinish(words);
}

// The digits of a number that a coded string holds.
const char16_t* CopyNumber(Words& words, const char16_t* digits)
{
    bool more = true;
    while (more && ED_CHECK(TextIsValueWord(*digits)))
    {
        words.Append(*digits);
        more = *digits++ & WORD_BIT_MORE;
    }
    return more ? nullptr : digits;
}

// Copies what a string is to continue; empty, or refused, it leaves the words empty.
void CopyGiven(Words& words, const char16_t* coded)
{
    if (coded && *coded && TextIsWellFormed(coded, true))
        words.Append(std::span(coded, StrLenW(coded) + 1));
}

bool IsGiven(const char16_t* coded)
{
    return ED_CHECK(coded && *coded) && TextIsWellFormed(coded, true);
}

// Whoever appends to a buffer answers for what it holds.
void RefuseDamaged(Words& buffer)
{
    if (!buffer.IsEmpty() && !TextParseSkipChecked(buffer.begin(), buffer.end(), true))
        buffer.Clear();
}
}

bool TextIsEncrypted(const TextContext& context, TextId text)
{
    const auto bit = IdNumber(text);
    return bit < context.encryptedBits && (context.encryptedWords[bit / 32] >> bit % 32 & 1);
}

CodedText TextEncodeString(TextId text, TextParams params)
{
    TextContext* context = TextGetContext();
    return context ? TextEncodeRun(*context, TextTakeScratch(*context), text, params) : CodedText(CODED_ZERO);
}

CodedText TextEncodeFromCoded(CodedText codedId, TextParams params)
{
    TextContext* context = TextGetContext();
    if (!context || !ED_CHECK(codedId != nullptr))
        return CodedText(CODED_ZERO);
    Words& words = TextTakeScratch(*context);
    const char16_t* key = CopyNumber(words, codedId);
    if (key && (*key & WORD_BIT_MORE))
        key = CopyNumber(words, key);
    return key ? FinishWithParams(words, params) : CodedText(CODED_ZERO);
}

CodedText TextEncodeAppend(CodedText coded, TextId text, TextParams params)
{
    TextContext* context = TextGetContext();
    if (!context)
        return CodedText(CODED_ZERO);
    Words& words = TextTakeScratch(*context);
    CopyGiven(words, coded);
    return TextEncodeRun(*context, words, text, params);
}

CodedText TextConcat(CodedText first, CodedText second)
{
    TextContext* context = TextGetContext();
    if (!context || !IsGiven(second))
        return CodedText(CODED_ZERO);
    Words& words = TextTakeScratch(*context);
    CopyGiven(words, first);
    return TextEncodeJoinCoded(words, second);
}

CodedText TextJoin(CodedText first, TextId between, CodedText second)
{
    if (!first || !second)
        return first ? first : second;
    return TextConcat(TextEncodeAppend(first, between), second);
}

CodedText TextMapParams(CodedText coded, TextMapProc proc)
{
    TextContext* context = TextGetContext();
    if (!context || !ED_CHECK(coded && proc) || !TextIsWellFormed(coded, false))
        return CodedText(CODED_ZERO);
    Words& words = TextTakeScratch(*context);
    TextParseMapParams(coded, proc, words);
    return CodedText(TextParseSkipChecked(words.begin(), words.end(), false) ? words.Data() : CODED_ZERO);
}

CodedText TextBufferSetString(TextBuffer& buffer, TextId text, TextParams params)
{
    buffer.Clear();
    return TextBufferAppendString(buffer, text, params);
}

CodedText TextBufferAppendString(TextBuffer& buffer, TextId text, TextParams params)
{
    const TextContext* context = TextGetContext();
    if (!context)
        return CodedText(CODED_ZERO);
    RefuseDamaged(buffer);
    return TextEncodeRun(*context, buffer, text, params);
}

CodedText TextBufferAppendCoded(TextBuffer& buffer, CodedText coded)
{
    RefuseDamaged(buffer);
    return IsGiven(coded) ? TextEncodeJoinCoded(buffer, coded) : CodedText(buffer.Data());
}

bool TextIsCoded(const char16_t* text)
{
    return text && TextIsValueWord(*text) && TextIsWellFormed(text, false, CODED_MOST_NESTING_OUTSIDE);
}
