#include "Ui/Shell/UiLanguage.h"

#include "Base/Error/Check.h"
#include "Client/Mission/MsCli.h"
#include "Download/Dn/DnApi.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstText.h"
#include "Text/Rules/GmRegion.h"
#include "Text/TextFiles.h"
#include "Ui/Frame/FrFont.h"
#include "Ui/Shell/UiApi.h"

#include <optional>

namespace
{
constexpr uint32_t SLOTS = 2, NO_LANGUAGE = ~0u;

struct Slot
{
    uint32_t chosen = NO_LANGUAGE;
    std::optional<uint32_t> override;     // for as long as a key is held

    uint32_t Get() const { return override.value_or(chosen); }
};
Slot s_slots[SLOTS];

Slot& Of(UiLanguageSlot slot)
{
    return s_slots[ED_CHECK(static_cast<uint32_t>(slot) < SLOTS) ? static_cast<uint32_t>(slot) : 0];
}

bool IsOfferedInChina(uint32_t language, UiLanguageSlot slot)
{
    return language == LANGUAGE_CHINESE_SIMPLIFIED || (slot == UiLanguageSlot::VOICE && language == LANGUAGE_ENGLISH);
}

UiLanguageRefusal FindRefusal(uint32_t language, UiLanguageSlot slot)
{
    if (!(slot == UiLanguageSlot::TEXT ? LangIsTextLanguage : LangIsAudioLanguage)(language))
        return UiLanguageRefusal::NOT_ONE;
    const UiScreen screen = UiGetState();
    if (screen == UiScreen::LOGIN || screen == UiScreen::NONE)
    {
        const bool isAllowed =
            !GmRegionIsChina(static_cast<uint32_t>(InGetTerritory())) || IsOfferedInChina(language, slot);
        return isAllowed ? UiLanguageRefusal::NONE : UiLanguageRefusal::REGION_GROUP;
    }
    if (MsCliIsStaff())
        return UiLanguageRefusal::NONE;
    if (screen == UiScreen::STORE && (language == LANGUAGE_CHINESE_TRADITIONAL || language > LANGUAGE_RUSSIAN))
        return UiLanguageRefusal::STORE;
    if (GmRegionIsChina(GcGetAccountRegion()))
        return IsOfferedInChina(language, slot) ? UiLanguageRefusal::NONE : UiLanguageRefusal::REGION_GROUP;
    return language == LANGUAGE_CHINESE_SIMPLIFIED ? UiLanguageRefusal::REGION : UiLanguageRefusal::NONE;
}

void ShowTexts(uint32_t language, uint32_t fontFlags)
{
    TextSetLanguage(language);
    FrSetFontTable(language, fontFlags);
}
}

uint32_t UiLanguageGet(UiLanguageSlot slot)
{
    return Of(slot).Get();
}

uint32_t UiLanguageGetChosen(UiLanguageSlot slot)
{
    return Of(slot).chosen;
}

bool UiLanguageIsAllowed(uint32_t language, UiLanguageSlot slot, UiLanguageRefusal* reason)
{
    const UiLanguageRefusal refusal = FindRefusal(language, slot);
    if (reason)
        *reason = refusal;
    return refusal == UiLanguageRefusal::NONE;
}

void UiLanguageSet(uint32_t language, UiLanguageSlot slot)
{
    if (!ED_CHECK(language < LANGUAGE_IDS) || Of(slot).chosen == language)
        return;
    Of(slot) = {language, {}};
    if (slot == UiLanguageSlot::VOICE)
    {
        MsCliSetAudioLanguage(language);
        return PrSetNumber(PR_NUMBER_LANGUAGE_AUDIO, language);
    }
    PrSetNumber(PR_NUMBER_LANGUAGE, language);
    GcAuthSetLanguage(language);
    OsUrlSetLanguage(language);
    MsCliSetTextLanguage(language == LANGUAGE_EXTRA ? uint32_t{LANGUAGE_ENGLISH} : language);     // which servers know
    ShowTexts(language, 0);
}

bool UiLanguageTrySet(uint32_t language, UiLanguageSlot slot, UiLanguageRefusal* reason)
{
    if (!UiLanguageIsAllowed(language, slot, reason))
        return false;
    UiLanguageSet(language, slot);
    return true;
}

bool UiLanguageOverride(uint32_t first, uint32_t second, UiLanguageSlot slot)
{
    if (!ED_CHECK(first < LANGUAGE_IDS && second < LANGUAGE_IDS))
        return false;
    Slot& of = Of(slot);
    const uint32_t language = of.Get() == first ? second : first;
    if (of.Get() == language || !UiLanguageIsAllowed(language, slot))
        return false;
    of.override = language;
    if (slot == UiLanguageSlot::TEXT)
        ShowTexts(language,
                  language == LANGUAGE_ENGLISH ? FR_FONT_TABLE_COOKIE | FR_FONT_TABLE_KEEP : FR_FONT_TABLE_COOKIE);
    return true;
}

void UiLanguageRestore(UiLanguageSlot slot)
{
    Slot& of = Of(slot);
    if (!of.override || of.chosen >= LANGUAGE_IDS || !UiLanguageIsAllowed(of.chosen, slot))
        return;
    of.override.reset();
    if (slot == UiLanguageSlot::TEXT)
        ShowTexts(of.chosen, FR_FONT_TABLE_COOKIE);
}

void UiLanguageRestoreBoth()
{
    UiLanguageRestore(UiLanguageSlot::TEXT);
    UiLanguageRestore(UiLanguageSlot::VOICE);
}

uint32_t UiLanguageDefault()
{
    const uint32_t own = OsGetUserLanguage();
    if (UiLanguageIsAllowed(own, UiLanguageSlot::TEXT))
        return own;
    for (uint32_t language = LANGUAGE_ENGLISH; language <= LANGUAGE_RUSSIAN; ++language)
        if (UiLanguageIsAllowed(language, UiLanguageSlot::TEXT))
            return language;
    return LangIsTextLanguage(own) ? own : uint32_t{LANGUAGE_ENGLISH};     // some regions allow none that there is
}

void UiLanguageToggleEnglish()
{
    UiLanguageOverride(LANGUAGE_ENGLISH, UiLanguageDefault(), UiLanguageSlot::TEXT);
}

void UiLanguageUseDefault()
{
    const uint32_t language = UiLanguageDefault();
    UiLanguageOverride(language, language, UiLanguageSlot::TEXT);
}

void UiLanguageReset()
{
    UiLanguageSet(UiLanguageDefault(), UiLanguageSlot::TEXT);
    UiLanguageSet(LangValidateAudio(UiLanguageGetChosen(UiLanguageSlot::TEXT)), UiLanguageSlot::VOICE);
}

void UiLanguageInitTextGroups()
{
    TextSetLoadCallback([](FileId file) { DnRequestFiles({&file, 1}, DN_HIGH); }, STRINGS_PER_FILE);
    for (uint32_t language = 0; language < LANGUAGE_IDS; ++language)
        if (const auto files = ConstTextGetLanguageFiles(language); !files.empty() && files[0])
            TextSetGroupFiles(language, files);
}
