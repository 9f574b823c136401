// The options of the command line, read once at the start.
//
// Everyone asks by slot. A slot belongs to one of three groups, and each group has its own function.
#pragma once

#include "Base/rtl/Types.h"

enum class ParamSlot : uint32_t
{
    // switches
    BMP = 1,      // screenshots as BMP files
    DIAG = 3,     // the network diagnosis instead of the game
    DSOUND = 4,
    IMAGE = 5,
    DX8 = 6,
    WAIT_LAYOUT = 7,
    NOFQDN = 8,
    FQDN = 9,     // fully qualified names of the servers
    LODFULL = 11,
    MUTE = 13,
    START_FLAG_0 = 14,
    NODOWNLOAD = 15,
    NOSHADERS = 16,
    NOSOUND = 17,
    NOUI = 18,
    PERF = 19,
    OLDAUTH = 20,
    START_FLAG_1 = 21,
    MCE = 22,
    REPAIR = 23,
    RESETMAP = 24,
    SNDASIO = 25,
    SNDFASTBUF = 26,
    SNDWINMM = 27,
    UNINSTALL = 30,
    UPDATE = 31,
    NEWAUTH = 32,
    WINDOWED = 33,
    EXIT = 34,

    // texts
    AUTHSRV = 36,
    CHARACTER = 37,
    EMAIL = 38,
    MAP = 39,
    PASSWORD = 41,
    PLAYBACK = 42,     // a recording to replay
    NOSTART = 43,
    PORTALDLL = 44,
    PORTAL = 45,
    RECORD = 46,     // where to record to

    // numbers
    PORT = 47,
    FPS = 48,
    STARTMAP = 49
};

constexpr uint32_t PARAM_SWITCHES = 35;     // the slots below it
constexpr uint32_t PARAM_TEXTS_END = 47;
constexpr uint32_t PARAM_SLOTS = 50;
constexpr size_t PARAM_TEXT_SIZE = 260;

// The password may also come by this variable, which counts more than the option: everybody on the machine may read with which
// options a program was started.
constexpr const char16_t* PARAM_PASSWORD_VARIABLE = u"KY_PASSWORD";

// Reads the command line of the process; later calls do nothing. An unknown option ends the reading.
void ParamParse();

// Reads this command line in its place, and anew, for tests.
void ParamParseLine(const char16_t* commandLine);

bool ParamGetSwitch(ParamSlot slot);
bool ParamSetSwitch(ParamSlot slot, bool on);       // false when the slot is no switch
const char16_t* ParamGetString(ParamSlot slot);     // empty when not given; null when the slot holds no text
uint32_t ParamGetInt(ParamSlot slot);               // 0 when not given

// Wipes a text that must not stay in memory, once it has been used.
void ParamForgetString(ParamSlot slot);
