#include "Platform/Main/Param.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Cmd.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Win/Process.h"
#include "Win/System.h"

namespace
{
constexpr CmdOption Row(uint32_t kind, const char16_t* name, ParamSlot slot)
{
    return {kind, name, static_cast<uint32_t>(slot)};
}

constexpr CmdOption OPTIONS[] = {
    Row(CMD_STRING, u"authsrv", ParamSlot::AUTHSRV),
    Row(CMD_SWITCH, u"bmp", ParamSlot::BMP),
    Row(CMD_STRING, u"character", ParamSlot::CHARACTER),
    Row(CMD_SWITCH, u"diag", ParamSlot::DIAG),
    Row(CMD_SWITCH, u"dsound", ParamSlot::DSOUND),
    Row(CMD_SWITCH, u"dx8", ParamSlot::DX8),
    Row(CMD_STRING, u"email", ParamSlot::EMAIL),
    Row(CMD_SWITCH, u"exit", ParamSlot::EXIT),
    Row(CMD_UINT, u"fps", ParamSlot::FPS),
    Row(CMD_SWITCH, u"fqdn", ParamSlot::FQDN),
    Row(CMD_SWITCH, u"lodfull", ParamSlot::LODFULL),
    Row(CMD_SWITCH, u"image", ParamSlot::IMAGE),
    Row(CMD_STRING, u"map", ParamSlot::MAP),
    Row(CMD_SWITCH, u"mce", ParamSlot::MCE),
    Row(CMD_SWITCH, u"mute", ParamSlot::MUTE),
    Row(CMD_SWITCH, u"newauth", ParamSlot::NEWAUTH),
    Row(CMD_SWITCH, u"oldauth", ParamSlot::OLDAUTH),
    Row(CMD_STRING, u"password", ParamSlot::PASSWORD),
    Row(CMD_SWITCH, u"perf", ParamSlot::PERF),
    Row(CMD_UINT, u"port", ParamSlot::PORT),
    Row(CMD_STRING, u"portal", ParamSlot::PORTAL),
    Row(CMD_STRING, u"portaldll", ParamSlot::PORTALDLL),
    Row(CMD_SWITCH, u"repair", ParamSlot::REPAIR),
    Row(CMD_SWITCH, u"resetmap", ParamSlot::RESETMAP),
    Row(CMD_SWITCH, u"nofqdn", ParamSlot::NOFQDN),
    Row(CMD_SWITCH, u"noshaders", ParamSlot::NOSHADERS),
    Row(CMD_SWITCH, u"nosound", ParamSlot::NOSOUND),
    Row(CMD_SWITCH, u"noui", ParamSlot::NOUI),
    Row(CMD_SWITCH, u"sndasio", ParamSlot::SNDASIO),
    Row(CMD_SWITCH, u"sndfastbuf", ParamSlot::SNDFASTBUF),
    Row(CMD_SWITCH, u"sndwinmm", ParamSlot::SNDWINMM),
    Row(CMD_SWITCH, u"uninstall", ParamSlot::UNINSTALL),
    Row(CMD_SWITCH, u"update", ParamSlot::UPDATE),
    Row(CMD_SWITCH, u"windowed", ParamSlot::WINDOWED),

    // For tests and for work on maps.
    Row(CMD_SWITCH, u"nodownload", ParamSlot::NODOWNLOAD),
    Row(CMD_STRING, u"playback", ParamSlot::PLAYBACK),
    Row(CMD_STRING, u"record", ParamSlot::RECORD),
    Row(CMD_UINT, u"startmap", ParamSlot::STARTMAP),
};

constexpr uint32_t FIRST_TEXT = PARAM_SWITCHES;
constexpr uint32_t FIRST_NUMBER = PARAM_TEXTS_END;

struct State
{
    bool isParsed = false;
    bool switches[PARAM_SWITCHES] = {};
    char16_t texts[PARAM_TEXTS_END - FIRST_TEXT][PARAM_TEXT_SIZE] = {};
    uint32_t numbers[PARAM_SLOTS - FIRST_NUMBER] = {};
};
constinit State s_state;

// Each group's place of a slot; null when the slot is of another group.
bool* Switch(uint32_t slot)
{
    return slot < PARAM_SWITCHES ? &s_state.switches[slot] : nullptr;
}

char16_t* Text(uint32_t slot)
{
    return slot >= FIRST_TEXT && slot < PARAM_TEXTS_END ? s_state.texts[slot - FIRST_TEXT] : nullptr;
}

uint32_t* Number(uint32_t slot)
{
    return slot >= FIRST_NUMBER && slot < PARAM_SLOTS ? &s_state.numbers[slot - FIRST_NUMBER] : nullptr;
}

void Store(HCmdParser parser, const CmdOption& option)
{
    const uint32_t slot = option.index;
    switch (option.kind & CMD_TYPE_MASK)
    {
    case CMD_SWITCH:
        if (bool* place = Switch(slot); ED_CHECK(place))
            *place = CmdParserGetValue<bool>(parser, slot);
        break;
    case CMD_STRING:
        if (char16_t* place = Text(slot); ED_CHECK(place))
            StrCopyW(place, CmdParserGetValue<const char16_t*>(parser, slot), PARAM_TEXT_SIZE);
        break;
    case CMD_UINT:
        if (uint32_t* place = Number(slot); ED_CHECK(place))
            *place = CmdParserGetValue<uint32_t>(parser, slot);
        break;
    default:
        ED_FAIL("Options are switches, texts or numbers");
    }
}
}

void ParamParse()
{
    if (s_state.isParsed)
        return;
    ParamParseLine(nullptr);
    WinForgetOption("password");
    // It counts more than the option: a program that this one starts in its place gets that wiped.
    const DWORD size = GetEnvironmentVariableW(PARAM_PASSWORD_VARIABLE, nullptr, 0);
    if (size > 1 && size <= PARAM_TEXT_SIZE)
        GetEnvironmentVariableW(PARAM_PASSWORD_VARIABLE, Text(static_cast<uint32_t>(ParamSlot::PASSWORD)),
                                PARAM_TEXT_SIZE);
    SetEnvironmentVariableW(PARAM_PASSWORD_VARIABLE, nullptr);     // which programs that this one starts would have
}

void ParamParseLine(const char16_t* commandLine)
{
    s_state.isParsed = true;
    const HCmdParser parser = CmdParserCreate(OPTIONS);
    if (!ED_CHECK(parser))
        return;
    CmdParserParse(parser, nullptr, nullptr, commandLine, nullptr);
    for (const CmdOption& option : OPTIONS)
        Store(parser, option);
    HandleClose(parser);
}

bool ParamGetSwitch(ParamSlot slot)
{
    const bool* place = Switch(static_cast<uint32_t>(slot));
    return ED_CHECK(place) && *place;
}

bool ParamSetSwitch(ParamSlot slot, bool on)
{
    bool* place = Switch(static_cast<uint32_t>(slot));
    if (!ED_CHECK(place))
        return false;
    *place = on;
    return true;
}

const char16_t* ParamGetString(ParamSlot slot)
{
    const char16_t* place = Text(static_cast<uint32_t>(slot));
    return ED_CHECK(place) ? place : nullptr;
}

uint32_t ParamGetInt(ParamSlot slot)
{
    const uint32_t* place = Number(static_cast<uint32_t>(slot));
    return ED_CHECK(place) ? *place : 0;
}

void ParamForgetString(ParamSlot slot)
{
    if (char16_t* place = Text(static_cast<uint32_t>(slot)); ED_CHECK(place))
        MemWipe(place, PARAM_TEXT_SIZE * sizeof(char16_t));
}
