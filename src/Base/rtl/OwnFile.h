// Files that the player's own paths name, or the program's.
//
// Maps, models and sounds come from servers, and name files as well. None of them has any but in the archive. What they could
// name besides is the player's, a device that keeps the game waiting, or on another machine, where the system would log in with
// what it keeps of the player's password. So in the client FileOpen takes no paths, and this does.
#pragma once

#include "Base/rtl/File.h"

HFile FileOpenOwn(const char16_t* path, uint32_t access, FileError* error = nullptr);

inline FileContent FileReadOwn(const char16_t* path, FileError* error = nullptr)
{
    return FileContent(Owned<HFile>(FileOpenOwn(path, FILE_ACCESS_READ | FILE_ACCESS_NOW, error)));
}

// From now on FileOpen opens only files of the archive. The client begins with it; tools read whatever they are told.
void FileRefusePaths();
