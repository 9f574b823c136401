// What the client tells about the computer that it runs on: the record that the log-in sends, and its parts.
//
// Nothing here fails: what the system doesn't tell stays 0 or empty.
#pragma once

#include "Base/rtl/Types.h"

enum OsSystemInfoFlags : uint32_t
{
    OS_INFO_MODEM = 1,
    OS_INFO_CONNECTION_UNKNOWN = 2,
    OS_INFO_DVD = 4,
    OS_INFO_DRIVES_UNKNOWN = 8
};

// As the server reads it.
struct OsSystemInfoRecord
{
    uint8_t version;     // of this format
    uint8_t reserved1;
    uint16_t size;
    uint8_t processors;
    uint8_t reserved2;
    uint16_t cpuFeatures;
    uint16_t cpuMhz;
    uint16_t cpuSignature;     // family, model and stepping
    char cpuVendor[12];        // not terminated
    uint8_t windowsMajor;
    uint8_t windowsMinor;
    uint16_t memoryMb;
    uint32_t flags;
    uint32_t adapterDevice;
    uint32_t adapterDriver;
    uint32_t adapterVendor;
    uint16_t videoMemoryMb;
    uint16_t directXCode;
    char soundName[24];
    char soundDriver[16];
    uint32_t soundWord;
};
static_assert(sizeof(OsSystemInfoRecord) == 92);

// Takes some milliseconds, while it measures the processor.
void OsSystemInfoGet(OsSystemInfoRecord* record);

// What later records say about the sound device; the meaning of the numbers is the device's.
void OsSystemInfoSetSound(const char* name, const char* driver, uint32_t a, uint32_t b, uint32_t c);

struct OsCpuIdentity
{
    uint16_t features;
    char vendor[12];     // not terminated
    uint16_t signature;
};
constexpr uint16_t OS_CPU_HAS_COUNTER = 0x200;     // the feature that measuring the speed needs

OsCpuIdentity OsGetCpuIdentity();
uint32_t OsGetCpuSpeed();        // in MHz
uint64_t OsGetVideoMemory();     // bytes

struct OsAdapterIds
{
    uint32_t vendor;
    uint32_t device;
    uint32_t driverBuild;
};
OsAdapterIds OsGetAdapterIds();

// The DirectX generation that the system's libraries make up, as a number that rises.
uint16_t OsGetDirectXCode();

struct OsFileVersion
{
    uint32_t high;     // major and minor
    uint32_t low;      // build and revision
};
OsFileVersion OsGetFileVersion(const char* file);

// These answer whether the system could tell.
bool OsFindDvdDrive(bool* found);
bool OsSystemInfoIsModemConnection(bool* byModem);

// What the user may still write to the disk of a folder.
uint64_t OsGetDiskFreeBytes(const char16_t* path);

void OsGetUserName(size_t size, char16_t* name);
void OsGetComputerName(size_t size, char16_t* name);

// A new 16-byte id; false and zeros when the system has none to give.
bool OsCreateGuid(uint8_t (&guid)[16]);
