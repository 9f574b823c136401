// Web pages, which the player's browser shows once he agrees.
#pragma once

#include "Base/rtl/Types.h"

void UiOpenUrl(const char* address);
void UiOpenUrlWide(const char16_t* address);
void UiOpenUrlById(uint32_t link);     // 1 to 51, as OsUrlBuild knows them
constexpr uint32_t UI_URL_ACCOUNT_SAFETY = 10, UI_URL_STORE = 48;
