#include "Net/Client/DnsName.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Setting.h"
#include "Base/rtl/Str.h"

#include <iterator>

void DnsNameBuild(uint32_t index, const char16_t* prefix, uint32_t number, uint32_t variant, size_t size,
                  char16_t* buffer, bool fullyQualified)
{
    if (!ED_CHECK(buffer && size))
        return;
    buffer[0] = 0;
    const char16_t* domain = SettingGet(u"Servers", u"Domain");
    const char16_t* topLevel = SettingGet(u"Servers", u"TopLevel");
    if (!ED_CHECK(index == 0 && prefix) || !domain[0] || !topLevel[0])
        return;
    char16_t variantText[16] = {};
    if (variant != 1)
        StrPrintfW(variantText, std::size(variantText), u".%u", variant);
    StrPrintfW(buffer, size, u"%s%u%s.%s.%s%s", prefix, number, variantText, domain, topLevel,
               fullyQualified ? u"." : u"");
}
