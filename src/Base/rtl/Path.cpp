#include "Base/rtl/Path.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsPath.h"

namespace
{
struct Parts
{
    explicit Parts(const char16_t* path) { PathSplit(path, drive, folder, name, extension); }

    char16_t drive[PATH_PART_SIZE];
    char16_t folder[PATH_PART_SIZE];
    char16_t name[PATH_PART_SIZE];
    char16_t extension[PATH_PART_SIZE];
};

bool IsValid(const char16_t* out, size_t n)
{
    return ED_CHECK(out != nullptr) && ED_CHECK(n != 0);
}
}

const char16_t* AppGetShortName()
{
    return u"Ky";
}

const char16_t* AppGetProductName()
{
    return u"Kyrovan";
}

uint32_t AppGetBuild()
{
    return 36675;
}

void PathGetExeFolder(char16_t* out, size_t n)
{
    if (!IsValid(out, n))
        return;
    char16_t program[PATH_SIZE];
    GetModuleName(nullptr, program, PATH_SIZE);
    PathGetFolder(out, program, n);
}

void PathJoin(char16_t* out, const char16_t* folder, const char16_t* fileName, size_t n)
{
    if (!IsValid(out, n))
        return;
    char16_t copy[PATH_SIZE];
    if (folder == out || fileName == out)
        StrCopyW(copy, out, PATH_SIZE);
    PathMake(out, n, nullptr, folder == out ? copy : folder, fileName == out ? copy : fileName, nullptr);
}

void PathGetFolder(char16_t* out, const char16_t* path, size_t n)
{
    if (!IsValid(out, n))
        return;
    const Parts parts(path);
    PathMake(out, n, parts.drive, parts.folder, nullptr, nullptr);
}

void PathRemoveExt(char16_t* out, const char16_t* path, size_t n)
{
    if (!IsValid(out, n))
        return;
    const Parts parts(path);
    PathMake(out, n, parts.drive, parts.folder, parts.name, nullptr);
}

void PathSetExt(char16_t* out, const char16_t* path, const char16_t* extension, size_t n)
{
    if (!IsValid(out, n) || !ED_CHECK(out != extension))
        return;
    const Parts parts(path);
    PathMake(out, n, parts.drive, parts.folder, parts.name, extension);
}

void PathDefaultExt(char16_t* out, const char16_t* path, const char16_t* extension, size_t n)
{
    if (!IsValid(out, n) || !ED_CHECK(out != extension))
        return;
    const Parts parts(path);
    PathMake(out, n, parts.drive, parts.folder, parts.name, parts.extension[0] ? parts.extension : extension);
}
