// The commands of the cinematic scripts that servers send: which arguments each has, and where their values go.
//
// A command begins with its number; its arguments follow in the order of its list, the number itself among them.
#pragma once

#include <cstdint>
#include <span>

enum class CiEncoding : uint8_t
{
    BYTE = 0,
    WORD = 1,           // 16 bits, lowest byte first
    DWORD = 2,          // 32 bits
    STRING = 3,         // UTF-16 with its end; the value is its place in the script's texts
    DWORD_VALUE = 4     // 32 bits
};

// Slots of the interpreter's command record, with how the value is turned into them.
enum class CiTarget : uint8_t
{
    COMMAND = 0,
    SLOT_1 = 1,
    TIME = 2,     // milliseconds, as seconds
    A_FLOAT = 7,
    B_ANGLE_16 = 8,     // signed degrees, as radians in (-pi, pi]
    C_ANGLE_8 = 9,
    D = 10,
    A_ANGLE_8 = 11,
    B_12 = 12,
    B_13 = 13,
    A_14 = 14,
    C_15 = 15,
    A = 16,
    B = 17,
    C = 18,
    A_19 = 19,
    B_FLOAT = 20,
    C_FLOAT = 21,
    D_FLOAT = 22,
    OPTIONAL = 23     // only in scripts whose flags say so
};

struct CiArgument
{
    CiTarget target;
    CiEncoding encoding;
    bool operator==(const CiArgument&) const = default;
};

constexpr uint32_t CI_COMMANDS = 95;

// Empty for a number that no script may use.
std::span<const CiArgument> CiCommandGet(uint32_t command);
