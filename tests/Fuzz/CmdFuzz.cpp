#include "Fuzz/Fuzz.h"

#include "Base/rtl/Cmd.h"
#include "Support/TestRoot.h"

#include <cstring>

namespace
{
constexpr CmdOption OPTIONS[] = {
    {CMD_SWITCH, u"a", 0},
    {CMD_SWITCH | CMD_DEFAULT_ON, u"ab", 1},
    {CMD_SWITCH | CMD_CASE_SENSITIVE, u"Abc", 2},
    {CMD_FLOAT, u"f", 3},
    {CMD_INT, u"int", 4},
    {CMD_UINT, u"uint", 5},
    {CMD_STRING, u"s", 6},
    {CMD_STRING | CMD_REQUIRED, nullptr, 7},
    {CMD_UINT | CMD_OPTIONAL, nullptr, 8},
};
}

// UTF-16 text: up to the first 0 the command line, then the bytes of the response file C:\r.
void FuzzOne(std::span<const uint8_t> input)
{
    static const TestRoot root;
    std::u16string commandLine(input.size() / 2, u'\0');
    if (!commandLine.empty())
        std::memcpy(commandLine.data(), input.data(), commandLine.size() * 2);
    const size_t end = std::min(commandLine.find(u'\0'), commandLine.size());
    commandLine.resize(end);
    const std::span<const uint8_t> file = input.subspan(std::min(end * 2 + 2, input.size()));
    if (commandLine.find(u'@') != std::u16string::npos)
        root.Write("r", std::string(file.begin(), file.end()));

    const HCmdParser parser = CmdParserCreate(OPTIONS);
    const auto onError = [](const char16_t* message, CmdError, const char16_t*, const char16_t*, void*)
    {
        if (!*message)
            std::abort();
    };
    CmdParserParse(parser, onError, nullptr, commandLine.c_str(), nullptr);
    HandleClose(parser);
}
