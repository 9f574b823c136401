// File paths from parts, without a look at the file system; and the program's own name and build.
//
// Sizes count characters with the terminator. The output may be the path that is read.
#pragma once

#include "Base/rtl/Types.h"

const char16_t* AppGetShortName();       // in file and folder names
const char16_t* AppGetProductName();     // for people
uint32_t AppGetBuild();                  // servers, crash reports and recordings know it

// The folder of the running program, with its separator at the end.
void PathGetExeFolder(char16_t* out, size_t n);

void PathJoin(char16_t* out, const char16_t* folder, const char16_t* fileName, size_t n);

// The folder ends with its separator; a bare file name has none.
void PathGetFolder(char16_t* out, const char16_t* path, size_t n);
void PathRemoveExt(char16_t* out, const char16_t* path, size_t n);
void PathSetExt(char16_t* out, const char16_t* path, const char16_t* extension, size_t n);

// Gives the path that extension unless it has one.
void PathDefaultExt(char16_t* out, const char16_t* path, const char16_t* extension, size_t n);
