// What the execution layer keeps for the whole process: the user folder, counters, and what the program calls itself.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/Str.h"

// Counters of the layer; those without a name here are never changed.
enum class ExeStat : uint32_t
{
    THREADS_RUNNING = 1,
    THREADS_STARTED = 2,
    LOOKUPS_RUNNING = 14,
    LOOKUPS_STARTED = 15
};
constexpr uint32_t EXE_STATS = 17;

uint32_t ExeGetStat(uint32_t index);
uint32_t ExeGetStat(ExeStat stat);
void ExeCountStat(ExeStat stat, int32_t change);

// The folder of the user's files. The first call sets it and creates the folder; later ones change nothing.
void ExeSetUserDir(const char16_t* path);
void ExeSetDefaultUserDir(const char16_t* subfolder);     // below the program's folder
void ExeGetUserDir(uint32_t size, char16_t* path);        // the default one when none was set

void ExeSetAppInfo(const char* name, uint32_t programId);
const char* ExeGetAppName();
uint32_t ExeGetProgramId();

// A system call failed that nobody can do without: the formatted text becomes that of a failed check.
template <typename... Args>
void ExeReportSystemError(StrFormatA<Args...> format, Args... args)
{
    char text[256];
    StrPrintfA(text, sizeof text, format, args...);
    EdAssertFailed(text, nullptr, 0);
}
