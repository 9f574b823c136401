#include "Text/Rules/CiCommand.h"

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

    constexpr void Set(std::initializer_list<uint8_t> numbers, std::initializer_list<CiArgument> arguments)
    {
        for (const uint8_t number : numbers)
        {
            commands[number].Add({{T::COMMAND, BYTE}, {T::OPTIONAL, BYTE}, {T::SLOT_1, BYTE}, {T::TIME, DWORD}});
            commands[number].Add(arguments);
        }
    }
};

constexpr CommandTable CiCommandTableInit()
{
    CommandTable table;
    table.Set({1, 27, 54}, {{T::A, DWORD}});
    table.commands[8].Add(
        {{T::COMMAND, BYTE}, {T::A_19, BYTE}, {T::B_FLOAT, DWORD}, {T::C_FLOAT, DWORD}, {T::D_FLOAT, DWORD}});
    table.commands[9].Add({{T::COMMAND, BYTE}, {T::A_19, BYTE}, {T::B_FLOAT, DWORD}, {T::C_FLOAT, DWORD}});
    table.Set({10, 11, 82, 85}, {{T::A, WORD}});
    table.Set({12}, {{T::A, WORD}, {T::B, BYTE}});
    table.Set({13}, {{T::A, BYTE}, {T::B, BYTE}, {T::C, WORD}});
    table.Set({14, 16, 18}, {{T::A, DWORD_VALUE}, {T::B, BYTE}});
    table.Set({15, 17, 19}, {{T::A, DWORD}, {T::B, DWORD_VALUE}, {T::C, BYTE}});
    table.Set({20}, {{T::A, WORD}, {T::B, WORD}, {T::C, WORD}});
    table.Set({21}, {{T::A, BYTE}, {T::B, DWORD}});
    table.Set({22}, {{T::A, BYTE}, {T::B, BYTE}, {T::C, DWORD}});
    table.Set({23}, {{T::A_FLOAT, WORD}, {T::B_ANGLE_16, WORD}, {T::C_ANGLE_8, BYTE}, {T::D, BYTE}});
    table.Set({24}, {{T::D, BYTE}});
    table.Set({25}, {{T::A_ANGLE_8, BYTE}, {T::B_12, BYTE}});
    table.Set({26}, {{T::B_12, BYTE}});
    table.Set({28}, {});
    table.Set({29, 30}, {{T::A_14, BYTE}, {T::B_13, BYTE}});
    table.Set({31}, {{T::A_14, BYTE}, {T::B_13, BYTE}, {T::C_15, BYTE}});
    table.Set({32}, {{T::B_13, BYTE}});
    table.Set({33}, {{T::A_14, BYTE}});
    table.Set({34}, {{T::A, STRING}, {T::B, BYTE}});
    table.Set({37}, {{T::A, DWORD}, {T::B, BYTE}, {T::C, WORD}});
    table.Set({40}, {{T::A, DWORD}, {T::B, STRING}});
    table.Set({41}, {{T::A, DWORD}, {T::B, STRING}, {T::C, STRING}});
    table.Set({44}, {{T::A, DWORD}, {T::B, BYTE}});
    table.Set({50, 51, 55, 56, 58}, {{T::A, DWORD}, {T::B, DWORD}});
    table.Set({52, 53}, {{T::A, DWORD}, {T::B, DWORD}, {T::C, DWORD}});
    table.Set({57}, {{T::A, DWORD}, {T::B, DWORD}, {T::C, BYTE}});
    table.Set({76}, {{T::A, STRING}, {T::B, STRING}, {T::C, WORD}});
    table.Set({83, 89, 90}, {{T::A, BYTE}});
    table.Set({84}, {{T::A, BYTE}, {T::B, BYTE}});
    table.Set({86}, {{T::A, BYTE}, {T::B, BYTE}, {T::C, BYTE}});
    return table;
}
constexpr CommandTable TABLE = CiCommandTableInit();
}

std::span<const CiArgument> CiCommandGet(uint32_t command)
{
    const Descriptor& descriptor = ConstRow(TABLE.commands, command);
    return {descriptor.arguments, descriptor.count};
}
