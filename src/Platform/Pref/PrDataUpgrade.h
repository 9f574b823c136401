// Records that earlier versions of the client have stored.
#pragma once

#include "Base/rtl/Array.h"
#include "Platform/Pref/PrConst.h"

#include <cstdint>
#include <span>

// Brings a record up to the current version and answers the version reached: below the current one, it can't be used.
uint32_t PrDataUpgrade(PrGroup group, std::span<const uint8_t> record, uint32_t storedVersion, uint32_t currentVersion,
                       Array<uint8_t>& upgraded);
