// Whether this copy of the program may run, or the installed one instead.
#pragma once

#include "Platform/Os/OsPath.h"

// Where the data archive belongs: beside the program. False when the program's folder isn't known.
bool MainGetArchivePath(char16_t (&path)[PATH_SIZE]);

// False: the process must end. The parameter is for the program that takes over.
bool MainCheckInstall(uintptr_t parameter);
