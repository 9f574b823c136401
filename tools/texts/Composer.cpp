#include "Composer.h"

#include "Text/TextFiles.h"

#include <algorithm>
#include <deque>
#include <vector>

namespace
{
// Reads a formula from its start on, and stops where it is wrong.
class Formula
{
public:
    explicit Formula(std::u16string_view rest) : m_rest(rest) {}

    bool Take(std::u16string_view word)
    {
        if (!m_rest.starts_with(word))
            return false;
        m_rest.remove_prefix(word.size());
        return true;
    }
    bool IsRead() const { return m_rest.empty(); }

    // None when there is no text here.
    CodedText ReadTexts()
    {
        CodedText all = ReadText();
        while (all && Take(u" + "))
        {
            const CodedText next = ReadText();
            all = next ? TextConcat(all, next) : next;
        }
        return all;
    }

private:
    static constexpr uint32_t FIRST_LITERAL = 7, FIRST_CODED = 10;     // kinds of parameters

    CodedText ReadText()
    {
        if (!Take(u"#") || !HasDigit())
            return nullptr;
        const TextId text{ReadNumber()};
        if (!Take(u"("))
            return text;
        std::vector<TextParam> params;
        uint32_t numbers = 0, strings = 0;     // each kind fills its own placeholders, in their order
        do
        {
            if (HasDigit())
                params.push_back({++numbers, TextParam::Form::NUMBER, ReadNumber(), nullptr});
            else if (Take(u"\""))
                params.push_back({FIRST_LITERAL + strings++, TextParam::Form::LITERAL, 0, ReadName()});
            else if (const CodedText inner = ReadTexts())
                params.push_back({FIRST_CODED + strings++, TextParam::Form::CODED, 0, inner});
            else
                return nullptr;
        } while (Take(u", "));
        return Take(u")") ? TextEncodeString(text, TextParams(std::span(params))) : CodedText();
    }

    bool HasDigit() const { return !m_rest.empty() && m_rest[0] >= u'0' && m_rest[0] <= u'9'; }
    uint32_t ReadNumber()
    {
        uint32_t number = 0;
        for (; HasDigit(); m_rest.remove_prefix(1))
            number = number * 10 + (m_rest[0] - u'0');
        return number;
    }
    const char16_t* ReadName()
    {
        const size_t end = std::min(m_rest.find(u'"'), m_rest.size());
        m_names.emplace_back(m_rest.substr(0, end));
        m_rest.remove_prefix(end);
        Take(u"\"");
        return m_names.back().c_str();
    }

    std::u16string_view m_rest;
    std::deque<std::u16string> m_names;
};
}

Composer::Composer(uint32_t language, const std::function<std::string(uint32_t index)>& getFile)
{
    PropSetContext(m_context);
    auto* const context = new TextContext;
    PropSetSlot(PropSlot::TEXT, context);
    TextSetLoadCallback(nullptr, STRINGS_PER_FILE);
    const std::vector<const char16_t*> nowhere(STRING_FILES, u"C:\\none");
    TextSetGroupFiles(language, nowhere);
    for (uint32_t index = 0; index < STRING_FILES; ++index)
    {
        const std::string file = getFile(index);
        TextCacheStoreFile(context->cache, context->cache.groups[language].files[index],
                           {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    }
    TextSetLanguage(language);
}

Composer::~Composer()
{
    PropSetContext(nullptr);
    PropContextDestroy(m_context);
}

std::u16string Composer::Compose(const std::u16string& formula)
{
    Formula read(formula);
    TextSetPlayerSex(read.Take(u"she "));
    std::u16string shown;
    const CodedText text = read.ReadTexts();
    if (text && read.IsRead())
        TextDecodeStart(
            text, [](uintptr_t param, const char16_t* display) { *reinterpret_cast<std::u16string*>(param) = display; },
            reinterpret_cast<uintptr_t>(&shown));
    TextReleaseScratch();
    return shown;
}
