#include "Ui/GameControls/UiUrl.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Str.h"
#include "Events/ControlEvents.h"
#include "Platform/Os/OsUrl.h"

void UiOpenUrl(const char* address)
{
    if (ED_CHECK(address && *address))
        GamePost(UrlWanted{address});
}

void UiOpenUrlWide(const char16_t* address)
{
    if (!ED_CHECK(address && *address))
        return;
    Array<char> text;
    text.Resize(StrUtf8MaxSize(address));
    StrToUtf8(text.Data(), address, text.Count());
    UiOpenUrl(text.Data());
}

void UiOpenUrlById(uint32_t link)
{
    constexpr size_t LONGEST = 512;
    char address[LONGEST];
    if (!ED_CHECK(link > 0 && link < OS_URL_LINKS))
        return;
    OsUrlBuild(link, sizeof address, address);
    if (*address)     // else it opens nothing
        UiOpenUrl(address);
}
