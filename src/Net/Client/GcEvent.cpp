#include "Net/Client/GcEvent.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Str.h"

#include <algorithm>

namespace
{
template <typename Notice>
void PostWithTexts(const Notice& notice, std::initializer_list<const char16_t*> texts)
{
    const auto* bytes = reinterpret_cast<const uint8_t*>(&notice);
    Array<uint8_t> data;
    data.Append(std::span(bytes, offsetof(Notice, text)));
    for (const char16_t* text : texts)
        data.Append(std::span(reinterpret_cast<const uint8_t*>(text), (StrLenW(text) + 1) * sizeof(char16_t)));
    data.Resize(std::max(data.Count(), sizeof(Notice)));
    GcPostData(Notice::EVENT, data);
}
}

bool GcHasTexts(std::span<const uint8_t> data, uint32_t count)
{
    const std::span units(reinterpret_cast<const char16_t*>(data.data()), data.size() / sizeof(char16_t));
    return std::ranges::count(units, u'\0') >= static_cast<ptrdiff_t>(count);
}

void GcPostData(GcEvent event, std::span<const uint8_t> data)
{
    EvtPost(EvtGetContext(), 0, static_cast<uint32_t>(event), data.data(), static_cast<uint32_t>(data.size()));
}

const char16_t* GcGetSecondText(const GcTextsNotice& notice)
{
    return notice.text + StrLenW(notice.text) + 1;
}

void GcPostText(uint32_t value, const char16_t* name, const char16_t* text)
{
    GcTextNotice notice{.value = value};
    StrCopyW(notice.name, name, std::size(notice.name));
    PostWithTexts(notice, {text});
}

void GcPostTexts(uint32_t value1, uint32_t value2, const char16_t* text1, const char16_t* text2, bool isFromGame)
{
    PostWithTexts(GcTextsNotice{.value1 = value1, .value2 = value2, .isFromGame = isFromGame}, {text1, text2});
}
