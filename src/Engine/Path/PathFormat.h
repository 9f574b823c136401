// The compact form of a map's path chunk, as maps are shipped: from where one can walk. Building the path maps makes the
// full form of it.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsChunk.h"

constexpr uint32_t PATH_MAGIC = 0xEEFE704C;
constexpr uint32_t PATH_VERSION = 12;

struct PathCompactHeader
{
    MsStored<uint32_t> magic = PATH_MAGIC;
    uint8_t version = PATH_VERSION;
    MsStored<uint32_t> changed = 0;     // any number but 0xFFFFFFFF
};
static_assert(sizeof(PathCompactHeader) == 9);

enum PathCompactChunk : uint8_t
{
    PATH_COMPACT_SEEDS = 7,        // u16 count, then a Vec2 for each: one on every piece of ground that is to be walked
    PATH_COMPACT_CHECKSUM = 14     // PathCompactChecksum
};

struct PathCompactChecksum
{
    MsStored<uint32_t> checksum = 0;     // of the path maps that come out; servers compare theirs
    uint8_t unused = 0;
};
static_assert(sizeof(PathCompactChecksum) == 5);
