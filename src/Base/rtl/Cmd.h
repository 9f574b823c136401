// Command lines, read against a table of options.
//
//   -name /name            a switch is turned over; for other options the next word is the value
//   -name=value -name:value -namevalue
//   -name+ -name-          a switch on or off
//   -ab                    the switches a and b, unless there is one named ab
//   @file                  more of the command line, from a text file
//
// Words are separated by blanks; double quotes keep blanks inside one word. Reading stops at the first error, but
// for a wrong value, which only its own option misses.
#pragma once

#include "Base/rtl/Handle.h"
#include "Base/rtl/Types.h"

#include <span>

using HCmdParser = HandleTo<struct CmdParser>*;

// An option's kind: one of the value types, with the flags that apply.
enum CmdKind : uint32_t
{
    CMD_SWITCH = 0x000,
    CMD_FLOAT = 0x100,
    CMD_INT = 0x200,
    CMD_STRING = 0x300,
    CMD_UINT = 0x400,
    CMD_TYPE_MASK = 0xFF00,

    // These have no name and take the words that belong to no option, in table order, the required ones first.
    CMD_OPTIONAL = 0x01,
    CMD_REQUIRED = 0x02,
    CMD_POSITION_MASK = 0xFF,

    CMD_DEFAULT_ON = 0x20000,     // a switch that is on until it is given
    CMD_CASE_SENSITIVE = 0x1000000
};

struct CmdOption
{
    uint32_t kind;
    const char16_t* name;
    uint32_t index;     // by which the value is asked for
};

enum class CmdError : uint32_t
{
    INVALID_ARGUMENT,
    INVALID_FILE,
    INVALID_VALUE,
    TOO_FEW_ARGUMENTS,
    TOO_MANY_ARGUMENTS
};

// Told about each error, with the texts that the message names; they last until it returns.
using CmdErrorProc = void (*)(const char16_t* message, CmdError error, const char16_t* first, const char16_t* second,
                              void* user);

// Asked about a word that no option takes; true when it is welcome.
using CmdUnknownProc = bool (*)(const char16_t* word, void* user);

// The names must last as long as the parser, which its owner closes.
HCmdParser CmdParserCreate(std::span<const CmdOption> options);

// Reads a command line; null stands for that of the process, without the program's name. False after any error.
bool CmdParserParse(HCmdParser parser, CmdErrorProc onError, CmdUnknownProc onUnknown, const char16_t* commandLine,
                    void* user);

// An option's row and whether it was given.
struct CmdOptionState
{
    CmdOption option;
    bool given;
};
CmdOptionState CmdParserGetOption(HCmdParser parser, uint32_t index);

// The value of an option, or its default: a bool, int32_t, uint32_t, float or const char16_t*, as its kind says.
template <typename Value>
Value CmdParserGetValue(HCmdParser parser, uint32_t index);
