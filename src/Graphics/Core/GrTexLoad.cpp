#include "Graphics/Core/GrTexLoad.h"

#include "Base/rtl/Log.h"
#include "Graphics/Core/GrTexData.h"

namespace
{
constexpr uint32_t POLL_PASSES = 10;             // between two looks at a loader
constexpr size_t MOST_BYTES_A_PASS = 0xFFFF;     // the file that passes this is read to its end
}

// ---- Loader --------------------------------------------------------------------------------------------------------

CIGrTextureLoader::CIGrTextureLoader(GrTextureCache& cache, const char16_t* fileName, bool hasMips,
                                     CIGrTextureData& data)
    : m_cache(cache), m_name(StrDupW(fileName)), m_hasMips(hasMips), m_lastPoll(cache.m_pass), m_data(data)
{
    cache.m_loaders.InsertHashed(*this, GrTextureCache::HashOf(fileName, hasMips));
    cache.m_loading.Append(*this);
}

CIGrTextureLoader::~CIGrTextureLoader()
{
    CloseFile();
    MemFree(m_name);
}

void CIGrTextureLoader::CloseFile()
{
    HandleCloseSafe(std::exchange(m_file, nullptr));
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

    if (!m_file)
    {
        m_file = FileOpen(m_name, FILE_ACCESS_READ);
        if (!m_file && FileNameToId(m_name))
            return true;     // not in the archive yet
        if (!m_file)
        {
            // Asking again would find no more, and report it again.
            m_inLoading.Unlink();
            Fail(GR_LOAD_NOT_FOUND);
            return false;
        }
        m_cache.m_loading.Append(*this);
    }
    if (!now && !FileGetSize(m_file))
        return true;

    const std::span<const uint8_t> bytes = FileRead(m_file);
    if (bytesRead)
        *bytesRead += bytes.size();
    m_inLoading.Unlink();
    const GrLoadError error = m_data.TakeFile(bytes);
    FileFreeData(m_file, bytes.data());
    CloseFile();
    if (error != GR_LOAD_OK)
        Fail(error);
    return true;
}

void CIGrTextureLoader::Fail(GrLoadError error)
{
    LogPrintW(LOG_FAILURE, m_cache.m_messages[error], FileShownName(m_name).Text());
    m_data.TakePlaceholder();
}

// ---- Cache ---------------------------------------------------------------------------------------------------------

CIGrTextureLoader* GrTextureCache::Find(const char16_t* fileName, bool hasMips) const
{
    return m_loaders.FindHashed(HashOf(fileName, hasMips),
                                [&](const CIGrTextureLoader& loader) {
                                    return loader.m_hasMips == hasMips && HashByTextIW::Equal(loader.m_name, fileName);
                                });
}

void GrTextureCache::Poll()
{
    ++m_pass;
    size_t bytes = 0;
    while (CIGrTextureLoader* loader = m_loading.First())
    {
        if (m_pass - loader->m_lastPoll < POLL_PASSES || bytes > MOST_BYTES_A_PASS)
            return;
        loader->m_lastPoll = m_pass;
        m_loading.Append(*loader);
        loader->Load(false, &bytes);
    }
}
