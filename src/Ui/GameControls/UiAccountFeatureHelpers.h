// What the account may still use, by kind. Some kinds have two numbers at the server.
#pragma once

#include "Base/rtl/Ids.h"

constexpr uint32_t UI_ACCOUNT_FEATURE_KINDS = 5;

uint32_t UiAccountFeatureKind(uint32_t feature);     // UI_ACCOUNT_FEATURE_KINDS: none of them
TextId UiAccountFeatureTextId(uint32_t kind);
uint32_t UiAccountFeatureCount(uint32_t kind);
