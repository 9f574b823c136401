// Whether this copy of the program may run, or the installed one instead.
#pragma once

#include <cstdint>

// False: the process must end. The parameter is for the program that takes over.
bool MainCheckInstall(uintptr_t parameter);
