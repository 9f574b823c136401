// Files that the player's own paths name, or the program's.
//
// Maps, models and sounds come from servers, and name files as well. To read one on another machine, the system would log in
// there, with what it keeps of the player's password: so FileOpen reads none there, and this does.
#pragma once

#include "Base/rtl/File.h"

HFile FileOpenOwn(const char16_t* path, uint32_t access, FileError* error = nullptr);

inline FileContent FileReadOwn(const char16_t* path, FileError* error = nullptr)
{
    return FileContent(Owned<HFile>(FileOpenOwn(path, FILE_ACCESS_READ | FILE_ACCESS_NOW, error)));
}
