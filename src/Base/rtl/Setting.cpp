#include "Base/rtl/Setting.h"

const char16_t* SettingGet(const char16_t* section, const char16_t* key)
{
    (void)section, (void)key;
    return u"";
}
