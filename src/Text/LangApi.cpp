#include "Text/LangApi.h"

#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrApi.h"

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
    {LANGUAGE_ENGLISH, true, 2563, 57796},
    {LANGUAGE_KOREAN, true, 2564, 57797},
    {LANGUAGE_FRENCH, true, 2565, 57798},
    {LANGUAGE_GERMAN, true, 2566, 57799},
    {LANGUAGE_ITALIAN, true, 2567, 57800},
    {LANGUAGE_SPANISH, true, 2568, 57801},
    {LANGUAGE_CHINESE_TRADITIONAL, false, 2569, 57802},
    {LANGUAGE_CHINESE_SIMPLIFIED, true, 2570, 57803},
    {LANGUAGE_JAPANESE, false, 57795, 57804},
    {LANGUAGE_POLISH, false, 44179, 57805},
    {LANGUAGE_RUSSIAN, false, 58781, 58782},
    {LANGUAGE_EXTRA, false, 2572, 57806},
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
