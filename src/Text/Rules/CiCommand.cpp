#include "Text/Rules/CiCommand.h"

#include "Messages/SceneCommand.h"
#include "Text/Const/ConstTable.h"

#include <initializer_list>

namespace
{
using enum CiEncoding;
using T = CiTarget;

struct Descriptor
{
    CiArgument arguments[8] = {};
    uint8_t count = 0;

    constexpr void Add(std::initializer_list<CiArgument> more)
    {
        for (const CiArgument& argument : more)
            arguments[count++] = argument;
    }
};

struct CommandTable
{
    Descriptor commands[CI_COMMANDS];

    constexpr Descriptor& operator[](SceneCommand command) { return commands[static_cast<uint32_t>(command)]; }

    constexpr void Set(std::initializer_list<SceneCommand> like, std::initializer_list<CiArgument> arguments)
    {
        for (const SceneCommand command : like)
        {
            (*this)[command].Add({{T::COMMAND, BYTE}, {T::OPTIONAL, BYTE}, {T::SLOT_1, BYTE}, {T::TIME, DWORD}});
            (*this)[command].Add(arguments);
        }
    }
};

constexpr CommandTable CiCommandTableInit()
{
    using enum SceneCommand;
    CommandTable table;
    table.Set({WAIT, RISE_TO, STOP}, {{T::A, DWORD}});
    table[PLACE].Add(
        {{T::COMMAND, BYTE}, {T::A_19, BYTE}, {T::B_FLOAT, DWORD}, {T::C_FLOAT, DWORD}, {T::D_FLOAT, DWORD}});
    table[PLACE_ON_GROUND].Add({{T::COMMAND, BYTE}, {T::A_19, BYTE}, {T::B_FLOAT, DWORD}, {T::C_FLOAT, DWORD}});
    table.Set({CLEAR, BLACK, EFFECTS_IN, EFFECTS_OUT}, {{T::A, WORD}});
    table.Set({TINT}, {{T::A, WORD}, {T::B, BYTE}});
    table.Set({VOLUME}, {{T::A, BYTE}, {T::B, BYTE}, {T::C, WORD}});
    table.Set({SOUND, MUSIC, VOICE}, {{T::A, DWORD_VALUE}, {T::B, BYTE}});
    table.Set({SOUND_OF, SOUND_FROM, VOICE_OF}, {{T::A, DWORD}, {T::B, DWORD_VALUE}, {T::C, BYTE}});
    table.Set({AIR}, {{T::A, WORD}, {T::B, WORD}, {T::C, WORD}});
    table.Set({SHAKE}, {{T::A, BYTE}, {T::B, DWORD}});
    table.Set({SWAY}, {{T::A, BYTE}, {T::B, BYTE}, {T::C, DWORD}});
    table.Set({ORBIT}, {{T::A_FLOAT, WORD}, {T::B_ANGLE_16, WORD}, {T::C_ANGLE_8, BYTE}, {T::D, BYTE}});
    table.Set({ORBIT_BACK}, {{T::D, BYTE}});
    table.Set({ANGLE}, {{T::A_ANGLE_8, BYTE}, {T::B_12, BYTE}});
    table.Set({ANGLE_BACK}, {{T::B_12, BYTE}});
    table.Set({RISE_BACK}, {});
    table.Set({LOOK_AT, LOOK_PLACE}, {{T::A_14, BYTE}, {T::B_13, BYTE}});
    table.Set({LOOK_OVER}, {{T::A_14, BYTE}, {T::B_13, BYTE}, {T::C_15, BYTE}});
    table.Set({LOOK_BACK}, {{T::B_13, BYTE}});
    table.Set({FOLLOW}, {{T::A_14, BYTE}});
    table.Set({LINE}, {{T::A, STRING}, {T::B, BYTE}});
    table.Set({FADE_ACTOR}, {{T::A, DWORD}, {T::B, BYTE}, {T::C, WORD}});
    table.Set({SAYS}, {{T::A, DWORD}, {T::B, STRING}});
    table.Set({SAYS_LATER}, {{T::A, DWORD}, {T::B, STRING}, {T::C, STRING}});
    table.Set({WEAPONS}, {{T::A, DWORD}, {T::B, BYTE}});
    table.Set({PLAY, LOOP, LAYER, LAYER_ENDS, LAYER_ONCE}, {{T::A, DWORD}, {T::B, DWORD}});
    table.Set({PLAY_VARIANT, LOOP_VARIANT}, {{T::A, DWORD}, {T::B, DWORD}, {T::C, DWORD}});
    table.Set({LAYER_AT}, {{T::A, DWORD}, {T::B, DWORD}, {T::C, BYTE}});
    table.Set({TITLE}, {{T::A, STRING}, {T::B, STRING}, {T::C, WORD}});
    table.Set({GLOW, TERRAIN, AGAIN}, {{T::A, BYTE}});
    table.Set({TRAILS}, {{T::A, BYTE}, {T::B, BYTE}});
    table.Set({COLOR}, {{T::A, BYTE}, {T::B, BYTE}, {T::C, BYTE}});
    return table;
}
constexpr CommandTable TABLE = CiCommandTableInit();
}

std::span<const CiArgument> CiCommandGet(uint32_t command)
{
    const Descriptor& descriptor = ConstRow(TABLE.commands, command);
    return {descriptor.arguments, descriptor.count};
}
