// An archive without files, for the whole run: whatever the inputs name is missing.
#pragma once

#include "Base/rtl/File.h"
#include "Support/TestRoot.h"

struct FuzzArchive
{
    FuzzArchive() { FileSetDefaultArchive(handle); }

    TestRoot root;
    HArchive handle = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
};
