#include "Models.h"

#include "Platform/Exe/ExeThread.h"
#include "Win/File.h"

#include <charconv>
#include <cstdlib>
#include <fstream>
#include <vector>

namespace
{
void Add(const std::filesystem::path& path)
{
    const std::string name = path.filename().string();
    uint32_t id = 0;
    if (std::from_chars(name.data(), name.data() + name.size(), id).ptr != name.data() + name.size())
        return;
    std::ifstream in(path, std::ios::binary);
    const std::vector<char> bytes((std::istreambuf_iterator<char>(in)), {});
    const Owned<HFile> file(FileOpenId(FileId{id}, FILE_ACCESS_WRITE));
    FileWrite(file.get(), bytes.data(), bytes.size());
}
}

ModelArchive::ModelArchive(const std::filesystem::path& folder)
{
    std::string place = (std::filesystem::temp_directory_path() / "world-XXXXXX").string();
    const std::filesystem::path own = mkdtemp(place.data());
    m_archive.reset(FileOpenArchive(WinPathFromHost(own / "models.dat").c_str(), FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    std::filesystem::remove_all(own);     // the open file goes on, and nothing stays when this is killed
    FileSetDefaultArchive(m_archive.get());
    FileArchiveSetWriteThrough(m_archive.get(), false);
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        Add(entry.path());
}

ModelArchive::~ModelArchive()
{
    m_archive.reset();
    ExeShutdown();
}
