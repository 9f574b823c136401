// The languages that the player reads and hears.
#pragma once

#include "Text/LangApi.h"

enum class UiLanguageSlot : uint32_t
{
    TEXT,
    VOICE
};

enum class UiLanguageRefusal : uint32_t
{
    NONE,
    REGION,      // not offered where the account is
    NOT_ONE,     // there are no such texts, or no such voices
    STORE,       // not while the store is open
    REGION_GROUP
};

uint32_t UiLanguageGet(UiLanguageSlot slot);           // at the moment
uint32_t UiLanguageGetChosen(UiLanguageSlot slot);     // by the player

bool UiLanguageIsAllowed(uint32_t language, UiLanguageSlot slot, UiLanguageRefusal* reason = nullptr);
void UiLanguageSet(uint32_t language, UiLanguageSlot slot);
bool UiLanguageTrySet(uint32_t language, UiLanguageSlot slot, UiLanguageRefusal* reason = nullptr);

// For a while: the first language, or the second one where that is what the player has already.
bool UiLanguageOverride(uint32_t first, uint32_t second, UiLanguageSlot slot);
void UiLanguageRestore(UiLanguageSlot slot);
void UiLanguageRestoreBoth();

uint32_t UiLanguageDefault();
void UiLanguageToggleEnglish();
void UiLanguageUseDefault();
void UiLanguageReset();     // both to what suits the player's system

void UiLanguageInitTextGroups();     // once at the start: where the texts are, and who fetches them
