#include "Platform/Os/OsReg.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsPath.h"

HKEY OsRegCreateKey(HKEY root, const char16_t* path, uint32_t access)
{
    HKEY key = nullptr;
    if (!ED_CHECK(path) || RegCreateKeyExW(root, path, 0, nullptr, 0, access, nullptr, &key, nullptr) != 0)
        return nullptr;
    return key;
}

HKEY OsRegOpenKey(HKEY root, const char16_t* path, uint32_t access)
{
    HKEY key = nullptr;
    if (!ED_CHECK(path) || RegOpenKeyExW(root, path, 0, access, &key) != 0)
        return nullptr;
    return key;
}

void OsRegDeleteKey(HKEY root, const char16_t* path)
{
    if (root && ED_CHECK(path))
        RegDeleteKeyW(root, path);
}

void OsRegCloseKey(HKEY key)
{
    if (key)
        RegCloseKey(key);
}

void OsRegGetString(HKEY key, const char16_t* name, uint32_t size, char16_t* text)
{
    if (!ED_CHECK(name && text && size > 0))
        return;
    text[0] = 0;
    DWORD type = 0;
    DWORD bytes = 0;
    if (!key || RegQueryValueExW(key, name, nullptr, &type, nullptr, &bytes) != 0 || type != REG_SZ)
        return;
    // Read whole, then cut: the system gives nothing of a value that is longer than its buffer.
    Array<char16_t> value;
    value.Resize(bytes / sizeof(char16_t) + 1, u'\0');
    if (RegQueryValueExW(key, name, nullptr, &type, reinterpret_cast<BYTE*>(value.Data()), &bytes) == 0 &&
        type == REG_SZ)
        StrCopyW(text, value.Data(), size);
}

bool OsRegGetNumber(HKEY key, const char16_t* name, uint32_t* number)
{
    if (!ED_CHECK(name && number) || !key)
        return false;
    DWORD type = 0;
    DWORD value = 0;
    DWORD size = sizeof(value);
    const bool found =
        RegQueryValueExW(key, name, nullptr, &type, reinterpret_cast<BYTE*>(&value), &size) == 0 && type == REG_DWORD;
    *number = found ? value : 0;
    return found;
}

void OsRegSetString(HKEY key, const char16_t* name, const char16_t* text)
{
    if (ED_CHECK(name && text) && key)
        RegSetValueExW(key, name, 0, REG_SZ, reinterpret_cast<const BYTE*>(text), static_cast<DWORD>(StrSizeW(text)));
}

void OsRegSetNumber(HKEY key, const char16_t* name, uint32_t number)
{
    if (ED_CHECK(name) && key)
        RegSetValueExW(key, name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&number), sizeof(number));
}

void OsRegDeleteValue(HKEY key, const char16_t* name)
{
    if (ED_CHECK(name) && key)
        RegDeleteValueW(key, name);
}

void OsRegReadSoftwareString(const char16_t* subKey, const char16_t* name, char16_t* text, uint32_t size)
{
    if (!ED_CHECK(subKey && name && text && size > 0))
        return;
    text[0] = 0;
    char16_t path[PATH_SIZE];
    PathJoin(path, u"Software", subKey, PATH_SIZE);
    HKEY key = OsRegOpenKey(HKEY_LOCAL_MACHINE, path, KEY_READ);
    if (!key)
        key = OsRegOpenKey(HKEY_CURRENT_USER, path, KEY_READ);
    if (!key)
        return;
    OsRegGetString(key, name, size, text);
    OsRegCloseKey(key);
}
