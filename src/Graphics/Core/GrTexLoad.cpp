#include "Graphics/Core/GrTexLoad.h"

#include "Base/rtl/Log.h"
#include "Graphics/Core/GrTexData.h"

namespace
{
// How much of their loads a frame does. The file that passes the bytes is read to its end.
struct Pace
{
    uint32_t passes;     // between two looks at the same file
    size_t mostBytes;
};
constexpr Pace USUAL = {10, 0xFFFF}, HURRIED = {1, 0x200000};
constinit Pace s_pace = USUAL;
constinit bool s_waits = false;     // for what is being read, and reads itself what nobody has begun to

constexpr FileRetry RETRY = {.archiveFilesCome = true};
}

// ---- Loader --------------------------------------------------------------------------------------------------------

CIGrTextureLoader::CIGrTextureLoader(GrTextureCache& cache, const FileRef& file, bool hasMips, CIGrTextureData& data)
    : m_cache(cache), m_file(file, RETRY), m_hasMips(hasMips), m_lastPoll(cache.m_pass), m_data(data)
{
    cache.m_loaders.InsertHashed(*this, GrTextureCache::HashOf(file, hasMips));
    cache.m_loading.Append(*this);
}

void CIGrTextureLoader::Restart()
{
    m_cache.m_loading.Append(*this);
}

bool CIGrTextureLoader::Load(bool now, size_t* bytesRead)
{
    if (!IsLoading())
        return true;
    const GrRef<CIGrTextureData> hold(&m_data);     // a request may hold the data alone, and end with the load

    const FileState state = m_file.Look();
    if (state == FileState::MISSING)
    {
        // Asking again would find no more, and report it again.
        m_inLoading.Unlink();
        Fail(GR_LOAD_NOT_FOUND);
        return false;
    }
    if (state == FileState::WAITING || (state == FileState::OPEN && !now))
        return true;

    const FileContent content = m_file.Take();
    if (bytesRead)
        *bytesRead += content.Bytes().size();
    m_inLoading.Unlink();
    if (const GrLoadError error = m_data.TakeFile(content.Bytes()); error != GR_LOAD_OK)
        Fail(error);
    return true;
}

void CIGrTextureLoader::Fail(GrLoadError error)
{
    LogPrintW(LOG_FAILURE, m_cache.m_messages[error], FileShownName(File()).Text());
    m_data.TakePlaceholder();
}

// ---- Cache ---------------------------------------------------------------------------------------------------------

CIGrTextureLoader* GrTextureCache::Find(const FileRef& file, bool hasMips) const
{
    return m_loaders.FindHashed(HashOf(file, hasMips), [&](const CIGrTextureLoader& loader)
                                { return loader.m_hasMips == hasMips && HashByFile::Equal(loader.File(), file); });
}

void GrTextureCache::Poll()
{
    ++m_pass;
    size_t bytes = 0;
    while (CIGrTextureLoader* loader = m_loading.First())
    {
        if (m_pass - loader->m_lastPoll < s_pace.passes || bytes > s_pace.mostBytes)
            return;
        loader->m_lastPoll = m_pass;
        m_loading.Append(*loader);
        loader->Load(s_waits && loader->HasOpenFile(), &bytes);
    }
}

void GrTextureCache::SetHurry(bool on)
{
    s_pace = on ? HURRIED : USUAL;
}

void GrTextureWaitForFiles(bool on)
{
    s_waits = on;
}
