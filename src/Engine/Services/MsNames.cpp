#include "Engine/Services/MsNames.h"

#include "Base/rtl/Str.h"

#include <set>
#include <string>

namespace
{
// In order, and not by their hashes: files may hold any number with the same one.
struct NameLess
{
    bool operator()(const std::u16string& a, const std::u16string& b) const
    {
        return StrCompareIW(a.c_str(), b.c_str()) < 0;
    }
};
using Names = std::set<std::u16string, NameLess>;
}

const char16_t* MsNameIntern(std::u16string_view name)
{
    static Names& names = *new Names;     // whoever has a name may keep it to the end of the program
    return name.empty() ? nullptr : names.emplace(name).first->c_str();
}
