#include "Win/Com.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <string_view>
#include <vector>

#include <sys/random.h>

namespace
{
struct Class
{
    GUID id;
    WinCreateObject create;
};

constinit std::mutex s_lock;
std::vector<Class>& Classes()
{
    static auto* const classes = new std::vector<Class>;
    return *classes;
}
}

HRESULT CoInitialize(void*)
{
    return S_OK;
}

void CoUninitialize()
{
}

HRESULT CoCreateInstance(const GUID& classId, void*, DWORD, const GUID&, void** object)
{
    const std::lock_guard guard(s_lock);
    const auto found = std::ranges::find(Classes(), classId, &Class::id);
    *object = found == Classes().end() ? nullptr : found->create();
    return *object ? S_OK : REGDB_E_CLASSNOTREG;
}

void WinProvideClass(const GUID& classId, WinCreateObject create)
{
    const std::lock_guard guard(s_lock);
    std::erase_if(Classes(), [&classId](const Class& known) { return known.id == classId; });
    if (create)
        Classes().push_back({classId, create});
}

HRESULT CoCreateGuid(GUID* guid)
{
    if (getrandom(guid, sizeof(*guid), 0) != sizeof(*guid))
        return E_FAIL;
    guid->Data3 = static_cast<uint16_t>((guid->Data3 & 0x0FFF) | 0x4000);     // made from random numbers
    guid->Data4[0] = static_cast<uint8_t>((guid->Data4[0] & 0x3F) | 0x80);
    return S_OK;
}

BSTR SysAllocString(const WCHAR* text)
{
    const std::u16string_view whole = text;
    auto* copy = static_cast<BSTR>(malloc((whole.size() + 1) * sizeof(WCHAR)));
    if (copy)
        copy[whole.copy(copy, whole.size())] = 0;
    return copy;
}

void SysFreeString(BSTR text)
{
    free(text);
}
