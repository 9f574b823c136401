// Two lists of places on a map, each with a number and the way that one faces there.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Engine/Services/MsOwned.h"

struct LocPoint;

struct LocSet;
void LocDestroy(LocSet* places);
using OwnedLoc = MsOwned<LocSet, LocDestroy>;

OwnedLoc LocCreate();
OwnedLoc LocImport(std::span<const uint8_t> bytes);     // the full form; null: damaged
bool LocBloat(std::span<const uint8_t> bytes, ByteWriter& out);

constexpr uint32_t LOC_LISTS = 2;
std::span<const LocPoint> LocGetPoints(const LocSet& places, uint32_t list);
