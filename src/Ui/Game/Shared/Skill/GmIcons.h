// Textures of skill icons, shared by all who show them. Those that nobody shows stay for a while.
#pragma once

#include "Base/rtl/Ids.h"
#include "Graphics/Core/GrTex.h"

#include <span>
#include <utility>

// The cache lives while somebody uses it.
void GmTextureCacheAcquire();
void GmTextureCacheRelease();
void GmTextureCachePreloadList(std::span<const FileId> files);
void GmTextureCacheTrim();     // to the hundred that were shown last, and all that are shown

// One user's hold on an icon.
class GmIconRef
{
public:
    GmIconRef() = default;
    explicit GmIconRef(FileId file);     // no icon for FILE_ID_NONE
    ~GmIconRef();
    GmIconRef(GmIconRef&& other) noexcept : m_file(std::exchange(other.m_file, FILE_ID_NONE)) {}
    GmIconRef& operator=(GmIconRef&& other) noexcept
    {
        std::swap(m_file, other.m_file);
        return *this;
    }

    FileId File() const { return m_file; }
    Owned<HGrTexture> Texture() const;     // null without an icon

private:
    FileId m_file = FILE_ID_NONE;
};
