#include "Client/Chat/CommCli.h"

#include "Client/Character/ChCli.h"
#include "Client/ClientModule.h"
#include "Events/ChatEvents.h"
#include "Messages/ChatMsg.h"
#include "Net/Client/GcApi.h"
#include "Text/TextNames.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace
{
// The last lines that were sent, in a ring, whole even where the message cut them. They outlive module contexts.
constexpr uint32_t LINES_KEPT = 16;
std::array<std::u16string, LINES_KEPT> s_lines;
uint32_t s_nextLine = 0;
std::vector<std::u16string> s_waiting;     // for the log-in server, whose connection was lost

struct Result
{
    uint32_t code;
    TextId text;
};
constexpr Result RESULTS[] = {
    {2, TEXT_IS_NOT_ONLINE},   {23, TEXT_NO_SUCH_CHARACTER}, {36, TEXT_IS_ON_LIST},
    {37, TEXT_LIST_IS_FULL},   {44, TEXT_CHAT_SUSPENDED},    {52, TEXT_NO_WHISPER_TO_YOURSELF},
    {53, TEXT_NOT_IN_PARTY},   {54, TEXT_WRITING_TOO_FAST},  {55, TEXT_NOT_IN_GUILD},
    {65, TEXT_IGNORES_YOU},    {91, TEXT_NOT_YOURSELF},      {117, TEXT_ACCEPTS_NO_MESSAGES},
    {118, TEXT_IS_NOT_ONLINE}, {123, TEXT_LOGGED_IN_AGAIN},  {231, TEXT_MORE_EXPERIENCE_TO_WRITE},
};

struct Receiver
{
    // The game server has found that a line is for somebody elsewhere, who gets it once, however often it says so.
    static void On(const In::ChatForward& in)
    {
        if (in.line >= LINES_KEPT || s_lines[in.line].empty())
            return;
        std::u16string line = std::exchange(s_lines[in.line], {});
        if (GcIsLoggedIn())
            return (void)GcSendChatText(line.c_str());
        s_waiting.push_back(std::move(line));
        GcEnsureLogin();
    }
};
const GameReceiver<Receiver> s_receiver;
}

void CommCliShowText(uint32_t channel, CodedText text)
{
    if (!ED_CHECK(TextIsCoded(text)))
        return;
    const CodedText named =
        TextMapParams(text, [](uint32_t player) { return CharCliPlayerGetName(static_cast<PlayerId>(player)); });
    GamePost(ChatLine{channel, named});
}

void CommCliSendChat(const char16_t* text, AgentId agent)
{
    if (!ED_CHECK(text))
        return;
    s_lines[s_nextLine] = text;
    s_nextLine = (s_nextLine + 1) % LINES_KEPT;
    GameSend(Out::ChatSend{.text = text, .agent = agent});
}

void CommCliForwardAgain()
{
    const std::vector<std::u16string> lines = std::exchange(s_waiting, {});
    if (!lines.empty() && !GcIsLoggedIn())
        return CommCliShowText(CHAT_ERROR, TEXT_SERVER_CONNECTION_LOST);
    for (const std::u16string& line : lines)
        GcSendChatText(line.c_str());
}

TextId CommCliResultText(uint32_t code)
{
    const Result* found = std::ranges::find(RESULTS, code, &Result::code);
    return found == std::end(RESULTS) ? TextId{} : found->text;
}

void CommCliFreeRing()
{
    s_lines = {};
}

void CommCliReset()
{
    s_nextLine = 0;
    CommCliFreeRing();
}
