// News of friends and guild members for the chat: what is learned about somebody within a moment becomes one line, and
// whoever comes and goes all the time fills no chat.
#pragma once

#include "Base/rtl/Types.h"

enum class GmPersonNews : uint32_t
{
    HAS_GONE,
    IS_HERE
};

// All names are plain. Without a known name nothing happens.
void GmPersonSetOtherName(GmPersonNews news, const char16_t* person, const char16_t* name);
void GmPersonSetThirdName(GmPersonNews news, const char16_t* person, const char16_t* name);

void GmPersonForgetStrangers();     // who are on no list of friends any more
void GmPersonUpdate(float seconds);
void GmPersonClear();
