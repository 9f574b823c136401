// Who may use a file.
#pragma once

#include "Win/Types.h"

// Opens a new file for writing that only its owner can open. There must be none of that name.
HANDLE OsFileCreatePrivate(const char16_t* path);
void OsFilePreparePrivate(const char16_t* path);     // makes such a file, which somebody else writes next

void OsFileGrantEveryone(const char16_t* path);     // everybody who may write to its folder has full access from now on
bool OsFileAllowRunning(const char16_t* path);      // its owner may change it, everyone may run it

// Whether the same file stands elsewhere, too. Where others may add files, they can give any file of the user such a name.
bool OsFileHasOtherNames(const char16_t* path);
