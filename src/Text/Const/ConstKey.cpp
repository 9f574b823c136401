#include "Text/Const/ConstKey.h"

#include "Platform/Os/OsInput.h"
#include "Platform/Pref/PrApi.h"
#include "Platform/Pref/PrRecord.h"
#include "Text/Const/ConstTable.h"
#include "Text/TextNames.h"

namespace
{
struct ConstAction
{
    TextId name;
    TextId description;
};
#include "Tables/Action.inc"
#include "Tables/KeyDefault.inc"
#include "Tables/KeyName.inc"
static_assert(std::size(KEY_NAME) == KEY_CODES && std::size(KEY_DEFAULT) == KEY_CODES);
static_assert(std::size(ACTION) == KEY_ACTIONS && KEY_CODES == PR_KEY_COUNT);
static_assert(KEY_ACTION_FIRST == PR_FIRST_ACTION);
static_assert(ACTION_END <= PR_ACTION_END,
              "The last actions have no number in stored records (PrRecord.h): the player's keys for "
              "them would be forgotten at the next log-in.");

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_prServices.defaultKeyMap = ConstKeyGetDefaultMap;
    g_prServices.actionEnd = ACTION_END;
    return true;
}();

// Codes that share a text, which shows their number. Those of one group among several show the group too.
struct NumberedRun
{
    uint32_t first;
    uint32_t last;
    uint32_t firstNumber;
    uint32_t group;
};
constexpr NumberedRun NUMBERED[] = {
    {KEY_F1, KEY_F1 + 11, 1, 0},
    {KEY_PAD_0, KEY_PAD_0 + 9, 0, 0},
    {107, 111, 1, 0},     // buttons of the mouse
    {ACTION_WEAPON_SET, ACTION_WEAPON_SET + 3, 1, 0},
    {ACTION_PARTY_MEMBER, ACTION_PARTY_MEMBER + 7, 1, 0},
    {ACTION_USE_SKILL, ACTION_USE_SKILL + 7, 1, 0},
    {ACTION_BAG, ACTION_BAG + 1, 1, 0},
    {ACTION_PARTY_MEMBER_9, ACTION_PARTY_MEMBER_9 + 3, 9, 0},
    {ACTION_USE_SKILL_OF_HERO_1, ACTION_USE_SKILL_OF_HERO_1 + 7, 1, 1},
    {ACTION_USE_SKILL_OF_HERO_2, ACTION_USE_SKILL_OF_HERO_2 + 7, 1, 2},
    {ACTION_USE_SKILL_OF_HERO_3, ACTION_USE_SKILL_OF_HERO_3 + 7, 1, 3},
};

CodedText Encode(TextId text, uint32_t code)
{
    const auto run = std::ranges::find_if(NUMBERED, [code](const NumberedRun& candidate)
                                          { return code >= candidate.first && code <= candidate.last; });
    if (run == std::end(NUMBERED))
        return text;
    const TextParam number = Num1(code - run->first + run->firstNumber);
    return run->group ? TextEncodeString(text, {number, Num2(run->group)}) : TextEncodeString(text, {number});
}

// The character that stands on the key, or 0. Keys of the number pad are called by their texts.
char16_t KeyCharacter(uint32_t key)
{
    if (key >= KEY_PAD_ADD && key <= KEY_PAD_SUBTRACT)
        return 0;
    const char16_t character = OsInputKeyCodeToChar(key);
    return character > u' ' && character != 127 ? character : 0;
}
}

CodedText ConstKeyGetName(uint32_t code)
{
    if (code >= KEY_CODES)
        return Encode(ConstRow(ACTION, code - KEY_ACTION_FIRST).name, code);
    if (const char16_t character = KeyCharacter(code))
    {
        const char16_t name[] = {character, 0};
        return {TEXT_STRING, Lit1(name)};
    }
    return Encode(KEY_NAME[code], code);
}

CodedText ConstKeyGetActionDescription(uint32_t code)
{
    return Encode(ConstRow(ACTION, code - KEY_ACTION_FIRST).description, code);
}

const uint32_t* ConstKeyGetDefaultMap()
{
    return KEY_DEFAULT;
}
