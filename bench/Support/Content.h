// The client's own content, which the build puts beside this program. It is the default archive while the object lives.
#pragma once

#include "Base/rtl/File.h"
#include "Support/Figure.h"
#include "Win/File.h"

#include <filesystem>

struct Content
{
    Content()
    {
        const auto file = std::filesystem::read_symlink("/proc/self/exe").replace_filename("Ky.dat");
        archive.reset(FileOpenArchive(WinPathFromHost(file.string()).c_str(), FILE_ACCESS_READ));
        Require(archive != nullptr, "the archive Ky.dat: build the target content");
        FileSetDefaultArchive(archive.get());
    }
    ~Content() { FileSetDefaultArchive(nullptr); }

    Owned<HArchive> archive;
};
