// Not built yet.
#include "Ui/Shell/UiLanguage.h"

uint32_t UiLanguageGet(UiLanguageSlot)
{
    return LANGUAGE_ENGLISH;
}
uint32_t UiLanguageGetChosen(UiLanguageSlot)
{
    return LANGUAGE_ENGLISH;
}
bool UiLanguageIsAllowed(uint32_t, UiLanguageSlot, UiLanguageRefusal*)
{
    return true;
}
void UiLanguageSet(uint32_t, UiLanguageSlot)
{
}
bool UiLanguageTrySet(uint32_t, UiLanguageSlot, UiLanguageRefusal*)
{
    return true;
}
bool UiLanguageOverride(uint32_t, uint32_t, UiLanguageSlot)
{
    return false;
}
void UiLanguageRestore(UiLanguageSlot)
{
}
void UiLanguageRestoreBoth()
{
}
uint32_t UiLanguageDefault()
{
    return LANGUAGE_ENGLISH;
}
void UiLanguageToggleEnglish()
{
}
void UiLanguageUseDefault()
{
}
void UiLanguageReset()
{
}
void UiLanguageInitTextGroups()
{
}
