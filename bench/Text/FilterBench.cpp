#include "Support/Figure.h"
#include "Text/Const/ConstFilterChat.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

namespace
{
struct ConstFilterWord
{
    const char16_t* word;
    uint32_t actions[3];
};
#include "Tables/FilterWord.inc"

std::string ToUtf8(const char16_t* text)
{
    std::string utf8;
    for (; *text; ++text)
    {
        const uint32_t c = *text;
        const auto add = [&utf8](uint32_t byte) { utf8 += static_cast<char>(byte); };
        if (c < 0x80)
        {
            add(c);
            continue;
        }
        add(c < 0x800 ? 0xC0 | c >> 6 : 0xE0 | c >> 12);
        if (c >= 0x800)
            add(0x80 | (c >> 6 & 63));
        add(0x80 | (c & 63));
    }
    return utf8;
}

// Lines of ordinary chat, each as long as the chat window lets it be; one in fifty holds a word of the list.
std::vector<std::u16string> MakeLines(size_t count)
{
    static constexpr const char16_t* WORDS[] = {u"the",   u"party", u"needs",   u"a",    u"healer", u"for",  u"bridge",
                                                u"quest", u"who",   u"sells",   u"iron", u"at",     u"good", u"price",
                                                u"meet",  u"me",    u"harbor,", u"see",  u"you",    u"there"};
    std::vector<std::u16string> lines(count);
    uint32_t random = 1;
    for (size_t i = 0; i < count; ++i)
    {
        while (lines[i].size() < 110)
        {
            random = random * 1664525 + 1013904223;
            lines[i] += WORDS[(random >> 16) % std::size(WORDS)];
            lines[i] += u' ';
        }
        if (i % 50 == 0)
            lines[i] += u"bastard";
    }
    return lines;
}
}

// Filtering chat lines, beside grep -F that looks for the same words in the same lines.
BENCH(ChatFilter)
{
    const std::vector<std::u16string> lines = MakeLines(400'000);
    std::string name = (std::filesystem::temp_directory_path() / "ky-bench-XXXXXX").string();
    const std::filesystem::path folder = mkdtemp(name.data());
    {
        std::ofstream words(folder / "words"), text(folder / "lines");
        for (const ConstFilterWord& word : FILTER_WORD)
            words << ToUtf8(word.word) << '\n';
        for (const std::u16string& line : lines)
            text << std::string(line.begin(), line.end()) << '\n';
    }
    // It is fastest on plain bytes.
    const std::string command = "cd " + folder.string() + " && LC_ALL=C grep -F -c -f words lines >count";

    // The filter writes into its line, so each run works on a copy.
    char16_t line[256];
    size_t hidden = 0;
    CompareSpeed(
        "chat filter, against grep -F", 1.0,
        [&]
        {
            hidden = 0;
            for (const std::u16string& source : lines)
            {
                std::copy_n(source.c_str(), source.size() + 1, line);
                ConstFilterChatApply(line, 3);
                hidden += line[source.size() - 1] == u'-';
            }
            Keep(hidden);
        },
        [&] { Require(std::system(command.c_str()) == 0, "grep"); });
    size_t found = 0;
    std::ifstream(folder / "count") >> found;
    std::filesystem::remove_all(folder);
    Require(found == hidden, "finding the lines that grep finds");
}
