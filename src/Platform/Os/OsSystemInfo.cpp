#include "Platform/Os/OsSystemInfo.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsTime.h"
#include "Win/Com.h"
#include "Win/File.h"
#include "Win/Kernel.h"
#include "Win/Machine.h"
#include "Win/Memory.h"
#include "Win/System.h"

#include <algorithm>
#include <cpuid.h>
#include <cstring>
#include <x86intrin.h>

namespace
{
constexpr uint8_t RECORD_VERSION = 3;

// The game waits for the measurement of the processor's speed, so it must be too short to be seen.
constexpr double MEASURE_SECONDS = 0.002;

struct CpuLeaf
{
    uint32_t eax, ebx, ecx, edx;
};

CpuLeaf ReadCpu(uint32_t leaf)
{
    CpuLeaf result{};
    __get_cpuid(leaf, &result.eax, &result.ebx, &result.ecx, &result.edx);
    return result;
}

// The record's features and the processor's own bits for them, in the registers of leaf 1.
constexpr struct
{
    uint16_t feature;
    uint32_t CpuLeaf::*bits;
    int bit;
} CPU_FEATURES[] = {
    {0x0002, &CpuLeaf::edx, 15}, {0x0004, &CpuLeaf::ecx, 7},  {0x0008, &CpuLeaf::edx, 28},
    {0x0010, &CpuLeaf::edx, 23}, {0x0020, &CpuLeaf::edx, 18}, {0x0040, &CpuLeaf::edx, 25},
    {0x0080, &CpuLeaf::edx, 26}, {0x0100, &CpuLeaf::ecx, 0},  {OS_CPU_HAS_COUNTER, &CpuLeaf::edx, 4},
};
constexpr uint16_t FEATURE_AMD_EXTENSIONS = 0x0001;

// The least version of a library that makes up a DirectX generation; newest first.
constexpr struct
{
    const char* file;
    OsFileVersion least;
    uint16_t code;
} DIRECTX[] = {
    {"d3d8.dll", {4 << 16 | 8, 1 << 16 | 901}, 0x8161},  {"d3d8.dll", {5 << 16 | 1, 2600 << 16 | 901}, 0x8161},
    {"d3d8.dll", {4 << 16 | 8, 1 << 16 | 881}, 0x8120},  {"d3d8.dll", {5 << 16 | 1, 2600 << 16 | 881}, 0x8120},
    {"ddraw.dll", {4 << 16 | 8, 0 << 16 | 400}, 0x8020}, {"ddraw.dll", {5 << 16 | 1, 2258 << 16 | 400}, 0x8020},
};
constexpr uint16_t DIRECTX_9 = 0x9020;

// Versions compare only within the same major number: 4 and 5 are libraries of different systems.
bool IsAtLeast(const OsFileVersion& version, const OsFileVersion& least)
{
    return version.high >> 16 == least.high >> 16 &&
           (version.high > least.high || (version.high == least.high && version.low >= least.low));
}

// Rounded to the nearest; more than the field holds counts as the most that it does.
uint16_t Megabytes(uint64_t bytes)
{
    return static_cast<uint16_t>(std::min<uint64_t>((bytes + 0x80000) >> 20, UINT16_MAX));
}

// The processor's cycles and the system's counter at one moment.
struct Moment
{
    uint64_t cycles;
    uint64_t count;
};

// Of several readings the one with the least between its halves: others may have been interrupted.
Moment ReadMoment()
{
    constexpr int READINGS = 5;
    Moment moment{};
    uint64_t least = UINT64_MAX;
    for (int i = 0; i < READINGS; ++i)
    {
        const uint64_t before = __rdtsc();
        const uint64_t count = OsTimeGetCounter();
        const uint64_t taken = __rdtsc() - before;
        if (taken >= least)
            continue;
        least = taken;
        moment = {before + taken / 2, count};
    }
    return moment;
}

struct Sound
{
    char name[24];
    char driver[16];
    uint32_t word;
};
constinit Sound s_sound = {};
}

void OsSystemInfoGet(OsSystemInfoRecord* record)
{
    if (!ED_CHECK(record))
        return;
    *record = {};
    record->version = RECORD_VERSION;
    record->size = sizeof(OsSystemInfoRecord);

    SYSTEM_INFO system{};
    GetSystemInfo(&system);
    record->processors = static_cast<uint8_t>(system.dwNumberOfProcessors);
    const OsCpuIdentity cpu = OsGetCpuIdentity();
    record->cpuFeatures = cpu.features;
    record->cpuSignature = cpu.signature;
    std::memcpy(record->cpuVendor, cpu.vendor, sizeof(cpu.vendor));
    if (cpu.features & OS_CPU_HAS_COUNTER)
        record->cpuMhz = static_cast<uint16_t>(std::min<uint32_t>(OsGetCpuSpeed(), UINT16_MAX));

    const DWORD windows = GetVersion();
    record->windowsMajor = static_cast<uint8_t>(windows);
    record->windowsMinor = static_cast<uint8_t>(windows >> 8);
    MEMORYSTATUSEX memory{};
    memory.dwLength = sizeof(memory);
    GlobalMemoryStatusEx(&memory);
    record->memoryMb = Megabytes(memory.ullTotalPhys);

    bool answer = false;
    if (!OsSystemInfoIsModemConnection(&answer))
        record->flags |= OS_INFO_CONNECTION_UNKNOWN;
    else if (answer)
        record->flags |= OS_INFO_MODEM;
    if (!OsFindDvdDrive(&answer))
        record->flags |= OS_INFO_DRIVES_UNKNOWN;
    else if (answer)
        record->flags |= OS_INFO_DVD;

    const OsAdapterIds adapter = OsGetAdapterIds();
    record->adapterVendor = adapter.vendor;
    record->adapterDevice = adapter.device;
    record->adapterDriver = adapter.driverBuild;
    record->videoMemoryMb = Megabytes(OsGetVideoMemory());
    record->directXCode = OsGetDirectXCode();

    std::memcpy(record->soundName, s_sound.name, sizeof(s_sound.name));
    std::memcpy(record->soundDriver, s_sound.driver, sizeof(s_sound.driver));
    record->soundWord = s_sound.word;
}

void OsSystemInfoSetSound(const char* name, const char* driver, uint32_t a, uint32_t b, uint32_t c)
{
    if (!ED_CHECK(name && driver))
        return;
    s_sound = {};
    StrCopyA(s_sound.name, name, sizeof(s_sound.name));
    StrCopyA(s_sound.driver, driver, sizeof(s_sound.driver));
    s_sound.word = c | (a | b << 12) << 4;
}

OsCpuIdentity OsGetCpuIdentity()
{
    constexpr uint32_t EXTENDED = 0x80000001;
    constexpr uint32_t AMD_EXTENSIONS_BIT = 31;

    OsCpuIdentity identity{};
    const CpuLeaf names = ReadCpu(0);
    const uint32_t vendor[] = {names.ebx, names.edx, names.ecx};
    std::memcpy(identity.vendor, vendor, sizeof(identity.vendor));

    const CpuLeaf features = ReadCpu(1);
    for (const auto& row : CPU_FEATURES)
        if (features.*row.bits >> row.bit & 1)
            identity.features |= row.feature;
    const bool isAmd = std::memcmp(identity.vendor, "AuthenticAMD", sizeof(identity.vendor)) == 0;
    if (isAmd && ReadCpu(EXTENDED).edx >> AMD_EXTENSIONS_BIT)
        identity.features |= FEATURE_AMD_EXTENSIONS;
    identity.signature = features.eax & 0xFFF;
    return identity;
}

uint32_t OsGetCpuSpeed()
{
    LARGE_INTEGER countsPerSecond = {};
    if (!ED_CHECK(QueryPerformanceFrequency(&countsPerSecond) && countsPerSecond.QuadPart > 0))
        return 0;
    const auto least = static_cast<uint64_t>(static_cast<double>(countsPerSecond.QuadPart) * MEASURE_SECONDS);
    const Moment start = ReadMoment();
    Moment end = start;
    while (end.count - start.count < least)
        end = ReadMoment();
    const double seconds = static_cast<double>(end.count - start.count) / static_cast<double>(countsPerSecond.QuadPart);
    const double megahertz = static_cast<double>(end.cycles - start.cycles) / seconds / 1e6;
    return static_cast<uint32_t>(megahertz + 0.1);
}

uint64_t OsGetVideoMemory()
{
    return WinGetDisplayAdapter().localMemory;
}

OsAdapterIds OsGetAdapterIds()
{
    const WinDisplayAdapter adapter = WinGetDisplayAdapter();
    return {adapter.vendorId, adapter.deviceId, adapter.driverBuild};
}

uint16_t OsGetDirectXCode()
{
    const OsFileVersion nine = OsGetFileVersion("d3d9.dll");
    if (nine.high || nine.low)
        return DIRECTX_9;
    for (const auto& row : DIRECTX)
        if (IsAtLeast(OsGetFileVersion(row.file), row.least))
            return row.code;
    return 0;
}

OsFileVersion OsGetFileVersion(const char* file)
{
    const uint64_t version = WinGetLibraryVersion(file);
    return {static_cast<uint32_t>(version >> 32), static_cast<uint32_t>(version)};
}

bool OsFindDvdDrive(bool* found)
{
    const WinOpticalDrives drives = WinGetOpticalDrives();
    *found = drives.readDvd;
    return drives.count != 0;
}

bool OsSystemInfoIsModemConnection(bool* byModem)
{
    DWORD flags = 0;
    *byModem = InternetGetConnectedState(&flags, 0) && (flags & INTERNET_CONNECTION_MODEM);
    return true;
}

uint64_t OsGetDiskFreeBytes(const char16_t* path)
{
    char16_t folder[PATH_SIZE];
    StrCopyW(folder, path, PATH_SIZE);
    const size_t length = StrLenW(folder);
    if (length == 0 || (folder[length - 1] != '\\' && folder[length - 1] != '/'))
        StrAppendW(folder, u"\\", PATH_SIZE);
    ULARGE_INTEGER available = {};
    ULARGE_INTEGER free = {};
    return GetDiskFreeSpaceExW(folder, &available, nullptr, &free) ? std::min(available.QuadPart, free.QuadPart) : 0;
}

void OsGetUserName(size_t size, char16_t* name)
{
    char16_t user[257];
    DWORD length = std::size(user);
    StrCopyW(name, GetUserNameW(user, &length) ? user : u"", size);
}

void OsGetComputerName(size_t size, char16_t* name)
{
    // Servers know computers by the short form of their names.
    constexpr size_t SHORT_NAME_SIZE = 16;
    char16_t computer[256];
    DWORD length = std::size(computer);
    StrCopyW(name, GetComputerNameW(computer, &length) ? computer : u"", std::min(size, SHORT_NAME_SIZE));
}

bool OsCreateGuid(uint8_t (&guid)[16])
{
    GUID created{};
    const bool isNew = CoCreateGuid(&created) == S_OK;
    if (!isNew)
        created = {};
    std::memcpy(guid, &created, sizeof(guid));
    return isNew;
}
