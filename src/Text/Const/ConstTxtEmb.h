// The texts that must show before the archive can be read: those of the installer, the downloader, the crash report
// and of device errors.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t EMBEDDED_TEXTS = 71;

// In the user's language, as plain windows show it (OsStrToShown); in English what isn't translated.
const char* ConstTxtEmbGet(uint32_t text);
