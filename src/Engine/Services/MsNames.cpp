#include "Engine/Services/MsNames.h"

#include "Base/rtl/Str.h"

#include <map>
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
using Names = std::map<std::u16string, std::weak_ptr<const char16_t>, NameLess>;
}

MsName MsNameIntern(std::u16string_view name)
{
    static Names& names = *new Names;     // a map may end with the program
    if (name.empty())
        return nullptr;
    const auto place = names.try_emplace(std::u16string(name)).first;
    MsName shared = place->second.lock();
    if (!shared)
        place->second = shared = MsName(place->first.c_str(), [place](const char16_t*) { names.erase(place); });
    return shared;
}
