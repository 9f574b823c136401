// Textures that come from files: read a little each frame, and once for all who ask for the same file.
//
// A loader stays with the data it fills, so that a reloadable texture can have its pixels again. Files of the archive
// may still be on their way; their loaders wait.
#pragma once

#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Base/rtl/PendingFile.h"

class CIGrTextureData;

// What can be wrong with a file.
enum GrLoadError : uint32_t
{
    GR_LOAD_NOT_FOUND,
    GR_LOAD_UNRECOGNIZED,
    GR_LOAD_TOO_SMALL,
    GR_LOAD_NOT_POWER_OF_TWO,
    GR_LOAD_TOO_MUCH,     // together with all others
    GR_LOAD_ERRORS,
    GR_LOAD_OK = GR_LOAD_ERRORS
};

class CIGrTextureLoader
{
public:
    // Enters the cache and the list of those that have a load to do.
    CIGrTextureLoader(class GrTextureCache& cache, const FileRef& file, bool hasMips, CIGrTextureData& data);
    CIGrTextureLoader(const CIGrTextureLoader&) = delete;
    CIGrTextureLoader& operator=(const CIGrTextureLoader&) = delete;

    // Goes on with the load; one that is to end now waits for the file's content. False when there is no such file,
    // and then the data is a placeholder. The data, and with it the loader, may end meanwhile.
    bool Load(bool now, size_t* bytesRead = nullptr);

    void Restart();
    bool IsLoading() const { return m_inLoading.IsLinked(); }
    bool HasOpenFile() const { return m_file.IsOpen(); }
    void LeaveCache() { m_inCache.Unlink(); }
    CIGrTextureData& Data() const { return m_data; }
    FileRef File() const { return m_file.File(); }

private:
    friend class GrTextureCache;

    void Fail(GrLoadError error);

    class GrTextureCache& m_cache;
    PendingFile m_file;
    const bool m_hasMips;
    uint32_t m_lastPoll;     // pass of the cache
    CIGrTextureData& m_data;
    HashLink m_inCache;
    ListLink m_inLoading;
};

// The loaders of one kind of texture.
class GrTextureCache
{
public:
    using Messages = const char16_t* const[GR_LOAD_ERRORS];
    explicit GrTextureCache(const Messages& messages) : m_messages(messages) {}

    CIGrTextureLoader* Find(const FileRef& file, bool hasMips) const;

    // Once a frame.
    void Poll();
    static void SetHurry(bool on);     // frames may take longer

private:
    friend class CIGrTextureLoader;

    static uint32_t HashOf(const FileRef& file, bool hasMips) { return HashByFile::Hash(file) ^ hasMips; }

    const Messages& m_messages;
    Hash<CIGrTextureLoader, &CIGrTextureLoader::m_inCache, &CIGrTextureLoader::File, HashByFile> m_loaders;
    List<CIGrTextureLoader, &CIGrTextureLoader::m_inLoading> m_loading;     // longest unpolled first
    uint32_t m_pass = 0;
};
