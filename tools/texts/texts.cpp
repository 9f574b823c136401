// Writes the string files of the data archive from the texts in data/texts, and names every mistake in them.

#include "Composer.h"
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

  texts FOLDER                      look for mistakes
  texts FOLDER OUT                  write the string files of all languages to the folder OUT, named by their file ids
  texts FOLDER say LANGUAGE TEXT... print texts as the client shows them: fr '#793(#45226)' is text 793 with text 45226 in
                                    it, and Composer.h tells the rest
  texts FOLDER compare FILE...      look whether texts come out as a file says, which is named after its language: each
                                    line is such a text, a tab and what shall be shown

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

// The character before a tag, or before several; 0 at the start.
char16_t WhatStandsBefore(std::u16string_view text, size_t tag)
{
    while (tag > 0 && text[tag - 1] == u']')
        tag = text.rfind(u'[', tag - 1);
    return tag > 0 ? text[tag - 1] : u'\0';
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
        // What a placeholder ends with isn't known.
        const char16_t before = WhatStandsBefore(text, i);
        const bool isWord = before == u'%' || TextFixupIsWord(before), isOther = before == u'%' || !isWord;
        if (!(isWord && TextFixupLookup(name, language, true)) && !(isOther && TextFixupLookup(name, language, false)))
            throw Failure{"it has an unknown tag, or one that can't stand there"};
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
    if (error != std::errc{} || next == end || *next != '\t' || parsed.last < parsed.first)
        throw Failure{"a line is a text's number, a tab and the text"};
    if (parsed.last >= IdNumber(TEXT_NONE))
        throw Failure{"texts have numbers below " + std::to_string(IdNumber(TEXT_NONE)) + ", which is none"};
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

std::string MakeFile(uint32_t index, const Texts& texts, const Texts& english)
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
    return content;
}

void WriteFiles(const fs::path& folder, uint32_t language, const Texts& texts, const Texts& english)
{
    for (uint32_t index = 0; index < STRING_FILES; ++index)
    {
        const std::string content = MakeFile(index, texts, english);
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

// As the client shows it; a text that can't be composed is a failure.
std::string Compose(Composer& composer, std::string_view text)
{
    const auto formula = FromUtf8(text);
    const std::u16string shown = formula ? composer.Compose(*formula) : u"";
    if (shown.empty())
        throw Failure{std::string(text) + " isn't a text, or an empty one"};
    char utf8[4096];
    StrToUtf8(utf8, shown.c_str(), std::size(utf8));
    return utf8;
}

Composer MakeComposer(const fs::path& source, const std::string& name)
{
    const Language* const language =
        std::ranges::find_if(LANGUAGES, [&](const Language& l) { return l.file && l.file == name + ".txt"; });
    if (language == std::end(LANGUAGES))
        throw Failure{"there is no language " + name};
    const Texts english = Read(source / "en.txt", LANGUAGE_ENGLISH);
    const Texts texts =
        language->id == LANGUAGE_ENGLISH ? english : Read(source / language->file, language->id, &english);
    return Composer(language->id, [&](uint32_t index) { return MakeFile(index, texts, english); });
}

void Say(const fs::path& source, const std::string& language, std::span<char*> texts)
{
    Composer composer = MakeComposer(source, language);
    for (const char* text : texts)
        std::printf("%s\n", Compose(composer, text).c_str());
}

// Answers how many texts differ.
int Compare(const fs::path& source, const fs::path& path)
{
    std::ifstream in(path);
    if (!in)
        throw Failure{path.string() + " can't be read"};
    Composer composer = MakeComposer(source, path.stem());
    int differing = 0;
    std::string line;
    for (int number = 1; std::getline(in, line); ++number)
    {
        if (line.empty() || line.starts_with("# "))
            continue;
        const size_t tab = line.find('\t');
        const std::string shown = Compose(composer, line.substr(0, tab));
        if (tab != line.npos && shown == line.substr(tab + 1))
            continue;
        ++differing;
        std::printf("%s:%d: \"%s\"\n", path.c_str(), number, shown.c_str());
    }
    return differing;
}
}

int main(int argc, char** argv)
{
    const std::span<char*> arguments(argv, static_cast<size_t>(argc));
    const std::string_view deed = argc > 3 ? argv[2] : "";
    const bool wantsHelp = argc == 2 && argv[1][0] == '-';
    if (wantsHelp || argc < 2 || (argc > 3 && deed != "say" && deed != "compare") || (deed == "say" && argc < 5))
    {
        std::fputs(USAGE, wantsHelp ? stdout : stderr);
        return wantsHelp ? 0 : 2;
    }
    try
    {
        int differing = 0;
        if (deed == "say")
            Say(argv[1], argv[3], arguments.subspan(4));
        else if (deed == "compare")
            for (const char* file : arguments.subspan(3))
                differing += Compare(argv[1], file);
        else
            Run(argv[1], argc == 3 ? argv[2] : "");
        return differing ? 1 : 0;
    }
    catch (const Failure& failure)
    {
        std::fprintf(stderr, "texts: %s\n", failure.text.c_str());
    }
    catch (const fs::filesystem_error& failure)
    {
        std::fprintf(stderr, "texts: %s\n", failure.what());
    }
    return 1;
}
