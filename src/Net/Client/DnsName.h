// Host names of the servers, such as "Auth1.kyrovan.example.".
#pragma once

#include "Base/rtl/Types.h"

// Cut to the buffer; empty when the settings name no domain. Variant 1 is not written, another one stands behind the
// number as in "File1.2". The index is 0.
void DnsNameBuild(uint32_t index, const char16_t* prefix, uint32_t number, uint32_t variant, size_t size,
                  char16_t* buffer, bool fullyQualified);
