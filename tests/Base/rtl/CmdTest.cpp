#include "Base/rtl/Cmd.h"

#include "Platform/Exe/ExeThread.h"
#include "Platform/Os/OsPath.h"
#include "Support/CheckRecorder.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
enum : uint32_t
{
    WINDOWED,
    SOUND,
    A,
    AB,
    CASED,
    SND_ASIO,
    SND_WINMM,
    FPS,
    OFFSET,
    SCALE,
    EMAIL
};

constexpr CmdOption OPTIONS[] = {
    {CMD_SWITCH, u"windowed", WINDOWED},
    {CMD_SWITCH | CMD_DEFAULT_ON, u"sound", SOUND},
    {CMD_SWITCH, u"a", A},
    {CMD_SWITCH, u"ab", AB},
    {CMD_SWITCH | CMD_CASE_SENSITIVE, u"Cased", CASED},
    {CMD_SWITCH, u"sndasio", SND_ASIO},
    {CMD_SWITCH, u"sndwinmm", SND_WINMM},
    {CMD_UINT, u"fps", FPS},
    {CMD_INT, u"offset", OFFSET},
    {CMD_FLOAT, u"scale", SCALE},
    {CMD_STRING, u"email", EMAIL},
};

// A command line's values that differ from the defaults, and its errors, as one text.
std::string Read(const std::u16string& commandLine, std::span<const CmdOption> options = OPTIONS)
{
    std::u16string result;
    const auto onError = [](const char16_t* message, CmdError error, const char16_t*, const char16_t*, void* user) {
        *static_cast<std::u16string*>(user) += char16_t(u'0' + uint32_t(error)) + std::u16string(u":") + message + u" ";
    };
    const HCmdParser parser = CmdParserCreate(options);
    const bool whole = CmdParserParse(parser, onError, nullptr, commandLine.c_str(), &result);
    EXPECT_EQ(whole, result.empty());

    std::string text;
    for (const CmdOption& option : options)
    {
        if (!CmdParserGetOption(parser, option.index).given)
            continue;
        text += option.name ? WinTextToHost(option.name) : "#" + std::to_string(option.index);
        switch (option.kind & CMD_TYPE_MASK)
        {
        case CMD_SWITCH:
            text += CmdParserGetValue<bool>(parser, option.index) ? "+" : "-";
            break;
        case CMD_UINT:
            text += "=" + std::to_string(CmdParserGetValue<uint32_t>(parser, option.index));
            break;
        case CMD_INT:
            text += "=" + std::to_string(CmdParserGetValue<int32_t>(parser, option.index));
            break;
        case CMD_FLOAT:
            text += "=" + std::to_string(CmdParserGetValue<float>(parser, option.index));
            break;
        case CMD_STRING:
            text += "=" + WinTextToHost(CmdParserGetValue<const char16_t*>(parser, option.index));
            break;
        }
        text += " ";
    }
    HandleClose(parser);
    return text + WinTextToHost(result);
}

std::string Utf16(const std::u16string& text)
{
    const std::u16string marked = u"\uFEFF" + text;
    return {reinterpret_cast<const char*>(marked.data()), marked.size() * 2};
}
}

TEST(Cmd, ReadsOptionsHoweverTheyAreWritten)
{
    const struct
    {
        const char16_t* line;
        const char* values;
    } cases[] = {
        {u"-windowed", "windowed+ "},
        {u"/windowed", "windowed+ "},
        {u"-WINDOWED+", "windowed+ "},
        {u"-windowed-", "windowed- "},
        {u"-sound", "sound- "},
        {u"-sound+", "sound+ "},
        {u"-windowed/sound", "windowed+ sound- "},
        {u"-windowed=x -a", "windowed- a+ 2:Argument windowed invalid value: x "},
        {u"-ab", "ab+ "},
        {u"-aab", "a+ ab+ "},
        {u"-ac -fps 60", "a+ 0:Invalid argument: c "},
        {u"-cased", "0:Invalid argument: cased "},
        {u"-Cased", "Cased+ "},
        {u"-sndasiowinmm", "sndasio+ sndwinmm+ "},
        {u"-fps 60", "fps=60 "},
        {u"-fps=0x3C", "fps=60 "},
        {u"-fps:60", "fps=60 "},
        {u"-fps60", "fps=60 "},
        {u"-fps 6x -a", "a+ fps=6 2:Argument fps invalid value: 6x "},
        {u"-fps", ""},
        {u"-offset -5", "offset=-5 "},
        {u"-offset=-5", "offset=-5 "},
        {u"-scale 1.5", "scale=1.500000 "},
        {u"-email \"a b\" -a", "a+ email=a b "},
        {u"\"-email=a b\"", "email=a b "},
        {u"-email=", "email= "},
        {u"- / -a", "a+ "},
        {u"-a word -fps 5", "a+ 4:Too many arguments: word "},
        {u"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Read(c.line), c.values) << WinTextToHost(c.line);
}

TEST(Cmd, GivesWordsToPositionsRequiredOnesFirst)
{
    const CmdOption options[] = {
        {CMD_STRING | CMD_OPTIONAL, nullptr, 1}, {CMD_UINT | CMD_REQUIRED, nullptr, 2}, {CMD_SWITCH, u"a", 3}};
    EXPECT_EQ(Read(u"5 -a word", options), "#1=word #2=5 a+ ");
    EXPECT_EQ(Read(u"5", options), "#2=5 ");
    EXPECT_EQ(Read(u"-a", options), "a+ 3:Too few arguments ");
    EXPECT_EQ(Read(u"5 word more", options), "#1=word #2=5 4:Too many arguments: more ");

    std::u16string unknown;
    const auto onUnknown = [](const char16_t* word, void* user)
    {
        *static_cast<std::u16string*>(user) += word;
        return true;
    };
    const HCmdParser parser = CmdParserCreate(options);
    EXPECT_TRUE(CmdParserParse(parser, nullptr, onUnknown, u"5 word more", &unknown));
    EXPECT_EQ(unknown, u"more");
    HandleClose(parser);
}

TEST(Cmd, ReadsResponseFiles)
{
    TestRoot root;
    root.Write("args.txt", Utf16(u"-a\r\n-fps"));
    root.Write("self.txt", Utf16(u"-a @C:\\self.txt"));
    root.Write("plain.txt", "-a\n-email \"a b\"");
    root.Write("empty.txt");
    root.Write("\u53C2\u6570", "-ab");
    EXPECT_EQ(Read(u"@C:\\args.txt 60 -ab"), "a+ ab+ fps=60 ");     // the option waits across the file's end
    EXPECT_EQ(Read(u"@C:\\plain.txt @C:\\empty.txt"), "a+ email=a b ");
    ASSERT_TRUE(SetDir(u"C:\\"));
    EXPECT_EQ(Read(u"@\u53C2\u6570"), "ab+ ");     // no name of an archive file
    EXPECT_EQ(Read(u"@C:\\self.txt -ab"), "a+ 1:Invalid file: C:\\self.txt ");
    EXPECT_EQ(Read(u"@C:\\none.txt"), "1:Invalid file: C:\\none.txt ");
    ExeShutdown();
}

TEST(Cmd, ChecksWhatIsAskedFor)
{
    CheckRecorder checks;
    const HCmdParser parser = CmdParserCreate(OPTIONS);
    EXPECT_EQ(CmdParserGetValue<uint32_t>(parser, 99), 0u);
    EXPECT_EQ(CmdParserGetValue<uint32_t>(parser, EMAIL), 0u);
    EXPECT_EQ(checks.Take(), 2u);
    HandleClose(parser);
}
