// An archive without files, which is the default one while the object lives: pictures are transparent.
#pragma once

#include "Base/rtl/File.h"
#include "Support/Figure.h"
#include "Win/File.h"

#include <filesystem>

struct EmptyArchive
{
    EmptyArchive()
        : handle(FileOpenArchive(WinPathFromHost(file.string()).c_str(), FILE_ACCESS_READ | FILE_ACCESS_WRITE))
    {
        Require(handle != nullptr, "an archive");
        FileSetDefaultArchive(handle.get());
    }
    ~EmptyArchive()
    {
        FileSetDefaultArchive(nullptr);
        handle.reset();
        std::filesystem::remove(file);
    }

    const std::filesystem::path file = std::filesystem::current_path() / "bench.dat";
    Owned<HArchive> handle;
};
