// Writes the string files of the data archive from the texts in data/texts, and names every mistake in them.

#include "Languages.h"
#include "TextRecordWriter.h"

#include "Text/TextFiles.h"
#include "Text/TextNames.h"

#include <charconv>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <set>
#include <vector>

namespace
{
namespace fs = std::filesystem;

constexpr const char* USAGE =
    R"(String files of the data archive.

  texts FOLDER         look for mistakes
  texts FOLDER OUT     write the string files of all languages to the folder OUT, named by their file ids

FOLDER holds a file of UTF-8 text for each language, such as en.txt. A line is a text's number, or the first and last of
several, a tab and the text. In English the texts that code shows have a name between them, here TEXT_CANCEL:

  24<tab>CANCEL<tab>Cancel
  39372-39488<tab>The store could not take the order.
  297<tab>A password needs at least %num1% character[s].

%num1% to %num6% and %str1% to %str3% are filled in by who shows the text (TextApi.h), so all languages have the same ones.
Tags in brackets follow the grammar of the language: here the s is left out behind a 1, and party["parties"] has a plural
of its own; TextFixup.cpp lists them.
\n is a line break and \\ a backslash. Empty lines and those that begin with # are skipped. A language shows English
where it lacks a text, and what English lacks shows as its number with its parameters.
)";

constexpr uint32_t TEXTS = STRING_FILES * STRINGS_PER_FILE;

// What went wrong, for the user.
struct Failure
{
    std::string text;
};

using Texts = std::map<uint32_t, std::u16string>;     // by their numbers

// Nothing for damaged UTF-8.
std::optional<std::u16string> FromUtf8(std::string_view bytes)
{
    std::u16string text;
    for (size_t i = 0; i < bytes.size();)
    {
        const uint8_t first = static_cast<uint8_t>(bytes[i++]);
        const int following = first < 0x80 ? 0 : first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC2 ? 1 : -1;
        if (following < 0 || bytes.size() - i < static_cast<size_t>(following))
            return std::nullopt;
        uint32_t code = following == 0 ? first : first & (0x3F >> following);
        for (int k = 0; k < following; ++k)
        {
            const uint8_t next = static_cast<uint8_t>(bytes[i++]);
            if ((next & 0xC0) != 0x80)
                return std::nullopt;
            code = code << 6 | (next & 0x3F);
        }
        if (code >= 0x10000)
        {
            text += static_cast<char16_t>(0xD7C0 + (code >> 10));
            code = 0xDC00 + (code & 0x3FF);
        }
        text += static_cast<char16_t>(code);
    }
    return text;
}

std::u16string Unescape(const std::u16string& text)
{
    std::u16string plain;
    for (size_t i = 0; i < text.size(); ++i)
    {
        if (text[i] != u'\\')
            plain += text[i];
        else if (++i < text.size() && (text[i] == u'n' || text[i] == u'\\'))
            plain += text[i] == u'n' ? u'\n' : u'\\';
        else
            throw Failure{"a backslash must stand before n or another one"};
    }
    return plain;
}

// Mistakes would show only in the game, and there perhaps only in rare texts.
void Check(const std::u16string& text, uint32_t language)
{
    for (size_t i = 0; (i = text.find(u'%', i)) != text.npos; ++i)
    {
        if (text.compare(i, 2, u"%%") == 0)
        {
            ++i;
            continue;
        }
        const std::u16string_view name = std::u16string_view(text).substr(i, 6);
        const bool isNumber = name.starts_with(u"%num") && name.size() == 6 && name[4] >= u'1' && name[4] <= u'6';
        const bool isText = name.starts_with(u"%str") && name.size() == 6 && name[4] >= u'1' && name[4] <= u'3';
        if ((!isNumber && !isText) || name[5] != u'%')
            throw Failure{"% must begin a placeholder such as %num1%, or be doubled"};
        i += 5;
    }
    for (size_t i = 0; (i = text.find(u'[', i)) != text.npos; ++i)
    {
        const size_t end = text.find(u']', i);
        if (end == text.npos)
            throw Failure{"a [ has no ]"};
        std::u16string_view name = std::u16string_view(text).substr(i + 1, end - i - 1);
        if (name.size() > 1 && name.back() == u'"')
            name = name.substr(0, name.find(u'"') + 1);
        const auto knows = [&](uint32_t id)
        { return TextFixupLookup(name, id, true) || TextFixupLookup(name, id, false); };
        if (!knows(language) && !knows(LANGUAGE_ENGLISH))
            throw Failure{"it has an unknown tag"};
    }
}

// A bit for each placeholder.
uint32_t Placeholders(const std::u16string& text)
{
    TextTemplate parsed;
    TextParseTemplate(text, parsed);
    uint32_t slots = 0;
    for (const TextTemplate::Gap& gap : parsed.gaps)
        slots |= 1u << gap.slot;
    return slots;
}

// A translation would show nothing for a placeholder that nobody fills.
void CheckTranslation(uint32_t id, const std::u16string& text, const Texts& english)
{
    if (TextId{id} == TEXT_CLOCK)
        return;     // of 12 or of 24 hours
    const auto original = english.find(id);
    if (original == english.end())
        throw Failure{"English lacks it"};
    if (Placeholders(text) != Placeholders(original->second))
        throw Failure{"it has other placeholders than in English"};
}

struct Line
{
    uint32_t first;
    uint32_t last;
    std::string name;     // if it has one
    std::u16string text;
};

bool IsName(std::string_view name)
{
    constexpr std::string_view LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZ", OTHERS = "0123456789_";
    return !name.empty() && LETTERS.find(name[0]) != LETTERS.npos &&
           std::ranges::all_of(name, [&](char c) { return (LETTERS.find(c) & OTHERS.find(c)) != LETTERS.npos; });
}

Line Parse(const std::string& line, uint32_t language)
{
    Line parsed{};
    const char* const end = line.data() + line.size();
    auto [next, error] = std::from_chars(line.data(), end, parsed.first);
    parsed.last = parsed.first;
    if (error == std::errc{} && next != end && *next == '-')
    {
        const auto second = std::from_chars(next + 1, end, parsed.last);
        next = second.ptr;
        error = second.ec;
    }
    if (error != std::errc{} || next == end || *next != '\t' || parsed.last < parsed.first || parsed.last >= TEXTS)
        throw Failure{"a line is a text's number, a tab and the text"};
    std::string_view rest(next + 1, end);
    if (const size_t tab = rest.find('\t'); tab != rest.npos)
    {
        parsed.name = rest.substr(0, tab);
        rest = rest.substr(tab + 1);
        if (language != LANGUAGE_ENGLISH || parsed.first != parsed.last || !IsName(parsed.name))
            throw Failure{"only a single text in English has a name, of capital letters, digits and _"};
    }
    const auto text = FromUtf8(rest);
    if (!text)
        throw Failure{"it is no UTF-8"};
    parsed.text = Unescape(*text);
    Check(parsed.text, language);
    if (TextWriteRecord(parsed.text).empty())
        throw Failure{"it is too long"};
    return parsed;
}

// Without the English texts it reads these.
Texts Read(const fs::path& path, uint32_t language, const Texts* english = nullptr)
{
    std::ifstream in(path, std::ios::binary);
    if (!in)
        throw Failure{path.string() + " can't be read"};
    Texts texts;
    std::set<std::string> names;
    std::string line;
    for (int number = 1; std::getline(in, line); ++number)
    {
        if (line.empty() || line[0] == '#')
            continue;
        try
        {
            const Line parsed = Parse(line, language);
            if (!parsed.name.empty() && !names.insert(parsed.name).second)
                throw Failure{"another text is named " + parsed.name};
            for (uint32_t id = parsed.first; id <= parsed.last; ++id)
            {
                if (!texts.emplace(id, parsed.text).second)
                    throw Failure{std::to_string(id) + " has a text already"};
                if (english)
                    CheckTranslation(id, parsed.text, *english);
            }
        }
        catch (const Failure& failure)
        {
            throw Failure{path.string() + ":" + std::to_string(number) + ": " + failure.text};
        }
    }
    return texts;
}

std::u16string StandIn(uint32_t id)
{
    const std::string number = std::to_string(id);
    return u'#' + std::u16string(number.begin(), number.end()) + u" %num1% %num2% %str1% %str2% %str3%";
}

void WriteFiles(const fs::path& folder, uint32_t language, const Texts& texts, const Texts& english)
{
    for (uint32_t index = 0; index < STRING_FILES; ++index)
    {
        std::string content;
        for (uint32_t id = index * STRINGS_PER_FILE; id < (index + 1) * STRINGS_PER_FILE; ++id)
        {
            const auto own = texts.find(id);
            const auto other = own == texts.end() ? english.find(id) : own;
            content += TextWriteRecord(id >= IdNumber(TEXT_NONE) ? u""
                                       : other == english.end()  ? StandIn(id)
                                                                 : other->second);
        }
        std::ofstream out(folder / std::to_string(IdNumber(TextFileId(language, index))), std::ios::binary);
        out.write(content.data(), static_cast<std::streamsize>(content.size()));
        if (!out.flush())
            throw Failure{"the string files can't be written to " + folder.string()};
    }
}

// Without a target nothing is written.
void Run(const fs::path& source, const fs::path& target)
{
    if (!target.empty())
        fs::create_directories(target);
    const Texts english = Read(source / "en.txt", LANGUAGE_ENGLISH);
    for (const Language& language : LANGUAGES)
    {
        const bool isOwn = language.id != LANGUAGE_ENGLISH && language.file && fs::exists(source / language.file);
        const Texts texts = isOwn ? Read(source / language.file, language.id, &english) : Texts();
        if (!target.empty())
            WriteFiles(target, language.id, texts, english);
        if (isOwn || language.id == LANGUAGE_ENGLISH)
            std::printf("%s: %zu texts\n", language.file, isOwn ? texts.size() : english.size());
    }
}
}

int main(int argc, char** argv)
{
    const bool wantsHelp = argc == 2 && std::string_view(argv[1]) == "--help";
    if (wantsHelp || argc < 2 || argc > 3)
    {
        std::fputs(USAGE, wantsHelp ? stdout : stderr);
        return wantsHelp ? 0 : 2;
    }
    try
    {
        Run(argv[1], argc == 3 ? argv[2] : "");
    }
    catch (const Failure& failure)
    {
        std::fprintf(stderr, "texts: %s\n", failure.text.c_str());
        return 1;
    }
    catch (const fs::filesystem_error& failure)
    {
        std::fprintf(stderr, "texts: %s\n", failure.what());
        return 1;
    }
    return 0;
}
