#include "Text/Rules/GmChatText.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Char.h"

namespace
{
struct ChatScripts
{
    uint32_t scripts;     // a bit for each CharScript
    uint32_t cjk;         // CharCjkFlags of the ideographs
};
constexpr ChatScripts ALL_SCRIPTS = {~0u, ~0u};
constexpr ChatScripts REGIONS[] = {
    {0x1E, 0},       {0x17C76, 0x03}, {0x1E, 0},       {0x16A76, 0x10},
    {0x1E9FE, 0x0C}, {0x16856, 0xC0}, {0x16856, 0xC0}, ALL_SCRIPTS,
};

uint32_t FindProblem(char16_t character, const ChatScripts& allowed)
{
    const CharScript script = CharGetScript(character);
    if (script == CharScript::NONE || script == CharScript::CONTROL)
        return GM_CHAT_NO_TEXT;
    const uint32_t isAllowed = script == CharScript::IDEOGRAPHS ? allowed.cjk & CharGetCjkFlags(character)
                                                                : allowed.scripts >> static_cast<uint32_t>(script) & 1;
    return isAllowed ? 0u : uint32_t{GM_CHAT_OTHER_SCRIPT};
}
}

GmChatResult GmChatTextFilter(std::span<char16_t> output, const char16_t* line, uint32_t region, bool allowAll)
{
    if (!ED_CHECK(line && !output.empty()))
        return {GM_TEXT_CHAT_REFUSED, 0};
    const ChatScripts& allowed = allowAll ? ALL_SCRIPTS : REGIONS[region < std::size(REGIONS) ? region : 0];
    uint32_t problems = 0;
    size_t length = 0;
    for (; length < output.size() && line[length]; ++length)
    {
        const uint32_t problem = FindProblem(line[length], allowed);
        output[length] = problem ? u'#' : line[length];
        problems |= problem;
    }
    if (length == output.size())
    {
        --length;
        problems |= GM_CHAT_TOO_LONG;
    }
    output[length] = 0;
    return {problems ? GM_TEXT_CHAT_REFUSED : GM_TEXT_OK, problems};
}
