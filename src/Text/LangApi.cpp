#include "Text/LangApi.h"

#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"

#include <algorithm>
#include <array>

namespace
{
// What the preferences ask of the languages.
[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_prServices.isTextLanguage = LangIsTextLanguage;
    g_prServices.isAudioLanguage = LangIsAudioLanguage;
    g_prServices.validateAudioLanguage = LangValidateAudio;
    return true;
}();

struct Language
{
    uint32_t id;
    bool hasSpeech;
    TextId name;
    TextId altName;
};

constexpr Language LANGUAGES[] = {
    {LANGUAGE_ENGLISH, true, TEXT_ENGLISH, TEXT_ENGLISH_2},
    {LANGUAGE_KOREAN, true, TEXT_KOREAN, TEXT_KOREAN_2},
    {LANGUAGE_FRENCH, true, TEXT_FRENCH, TEXT_FRENCH_2},
    {LANGUAGE_GERMAN, true, TEXT_GERMAN, TEXT_GERMAN_2},
    {LANGUAGE_ITALIAN, true, TEXT_ITALIAN, TEXT_ITALIAN_2},
    {LANGUAGE_SPANISH, true, TEXT_SPANISH, TEXT_SPANISH_2},
    {LANGUAGE_CHINESE_TRADITIONAL, false, TEXT_TRADITIONAL_CHINESE, TEXT_TRADITIONAL_CHINESE_2},
    {LANGUAGE_CHINESE_SIMPLIFIED, true, TEXT_SIMPLIFIED_CHINESE, TEXT_SIMPLIFIED_CHINESE_2},
    {LANGUAGE_JAPANESE, false, TEXT_JAPANESE, TEXT_JAPANESE_2},
    {LANGUAGE_POLISH, false, TEXT_POLISH, TEXT_POLISH_2},
    {LANGUAGE_RUSSIAN, false, TEXT_RUSSIAN, TEXT_RUSSIAN_2},
    {LANGUAGE_EXTRA, false, TEXT_OTHER_ENGLISH, TEXT_OTHER_ENGLISH_2},
};

const Language* Find(uint32_t id)
{
    const auto* language = std::find_if(std::begin(LANGUAGES), std::end(LANGUAGES),
                                        [id](const Language& candidate) { return candidate.id == id; });
    return language == std::end(LANGUAGES) ? nullptr : language;
}

using Order = std::array<uint32_t, std::size(LANGUAGES)>;

Order OrderFor(uint32_t userLanguage)
{
    Order order;
    std::transform(std::begin(LANGUAGES), std::end(LANGUAGES), order.begin(),
                   [](const Language& language) { return language.id; });
    if (const auto own = std::find(order.begin(), order.end(), userLanguage); own != order.end())
        std::rotate(order.begin(), own, own + 1);
    return order;
}
}

uint32_t LangGetCount()
{
    return std::size(LANGUAGES);
}

uint32_t LangGetOrdered(uint32_t index)
{
    static const Order s_order = OrderFor(OsGetUserLanguage());
    return ED_CHECK(index < s_order.size()) ? s_order[index] : uint32_t(LANGUAGE_ENGLISH);
}

bool LangIsTextLanguage(uint32_t language)
{
    return language != LANGUAGE_CHINESE_SIMPLIFIED;
}

bool LangIsAudioLanguage(uint32_t language)
{
    const Language* known = Find(language);
    return known && known->hasSpeech;
}

uint32_t LangValidateAudio(uint32_t language)
{
    if (LangIsAudioLanguage(language))
        return language;
    const uint32_t own = OsGetUserLanguage();
    return LangIsAudioLanguage(own) ? own : uint32_t(LANGUAGE_ENGLISH);
}

TextId LangGetNameText(uint32_t language)
{
    const Language* known = Find(language);
    return known ? known->name : TEXT_NONE;
}

TextId LangGetAltNameText(uint32_t language)
{
    const Language* known = Find(language);
    return known ? known->altName : TEXT_NONE;
}
