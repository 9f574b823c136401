#include "Engine/Services/MsNames.h"

#include "Base/rtl/Str.h"

#include <string>
#include <unordered_set>

namespace
{
struct NameHash
{
    size_t operator()(const std::u16string& name) const { return StrHashIW(name.c_str()); }
};
struct NameEqual
{
    bool operator()(const std::u16string& a, const std::u16string& b) const
    {
        return !StrCompareIW(a.c_str(), b.c_str());
    }
};
using Names = std::unordered_set<std::u16string, NameHash, NameEqual>;
}

const char16_t* MsNameIntern(std::u16string_view name)
{
    static Names& names = *new Names;     // whoever has a name may keep it to the end of the program
    return name.empty() ? nullptr : names.emplace(name).first->c_str();
}
