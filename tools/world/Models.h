// The models that stand on a world, in an archive as the client has them: whoever expands a map asks where one can't walk
// or look through them.
#pragma once

#include "Base/rtl/File.h"

#include <filesystem>

class ModelArchive
{
public:
    // Takes all files of a folder that are named by their ids.
    explicit ModelArchive(const std::filesystem::path& folder);
    ~ModelArchive();
    ModelArchive(const ModelArchive&) = delete;
    ModelArchive& operator=(const ModelArchive&) = delete;

private:
    Owned<HArchive> m_archive;
};
