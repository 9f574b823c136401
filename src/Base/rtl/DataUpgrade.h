// Brings stored records that an older version wrote up to the current one, step by step.
#pragma once

#include "Base/rtl/Array.h"

// Converts a record from one version to the next into the output, which is empty. False when it can't.
using DataUpgradeStep = bool (*)(uint32_t size, const uint8_t* data, void* context, Array<uint8_t>& output);

// Runs the steps from the stored version on; each stands in the table at the version that it starts from, null where
// there is none. Answers the version reached, which is that of the record in the output: below the current one, a step
// was missing or failed. The data must not lie in the output.
uint32_t DataUpgrade(uint32_t size, const uint8_t* data, uint32_t storedVersion, uint32_t currentVersion,
                     const DataUpgradeStep* steps, void* context, Array<uint8_t>& output);
