#include "Ui/Game/Shared/Skill/GmIcons.h"

#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrDev.h"

#include <memory>

namespace
{
constexpr size_t KEPT = 100;

struct Icon
{
    FileId file;
    Owned<HGrTexture> texture;
    uint32_t users = 0;     // 0: only kept
    HashLink byFile{};
    ListLink byUse{};
};

// Devices without shaders get all icons in one small form.
Owned<HGrTexture> LoadIcon(FileId file)
{
    constexpr uint32_t FLAGS = GR_TEX_FULL_DETAIL | GR_TEX_ONE_LEVEL;
    constexpr ImgSize SIZE = {64, 64};
    Owned<HGrTexture> loaded(GrTextureLoad(file, FLAGS));
    constexpr uint32_t SHADERS = DDI_CAP_PIXEL_SHADERS | DDI_CAP_DIRECT3D_8;
    if (!GrDeviceExists() || (GrDeviceGetSetting(nullptr, GR_SET_CAPS) & SHADERS) == DDI_CAP_PIXEL_SHADERS)
        return loaded;
    Owned<HGrTexture> small(GrTextureCreateEmpty(IMG_DXT1, SIZE, 0, FLAGS | GR_TEX_MODIFIABLE));
    GrTextureBlt(small.get(), {}, loaded.get());
    return small;
}

class IconCache
{
public:
    IconCache() = default;
    IconCache(const IconCache&) = delete;
    IconCache& operator=(const IconCache&) = delete;
    ~IconCache()
    {
        while (Icon* icon = m_order.First())
        {
            ED_CHECK(icon->users == 0);
            delete icon;
        }
    }

    Icon& Demand(FileId file)
    {
        if (Icon* icon = m_icons.Find(file))
            return *icon;
        Icon& icon = *new Icon{file, LoadIcon(file)};
        m_icons.Insert(icon);
        m_order.Append(icon);
        return icon;
    }

    Owned<HGrTexture> Show(FileId file)
    {
        Icon* icon = m_icons.Find(file);
        if (!ED_CHECK(icon && icon->users > 0))
            return nullptr;
        m_order.Append(*icon);
        return Owned<HGrTexture>(HandleDuplicate(icon->texture.get()));
    }

    void Release(FileId file)
    {
        Icon* icon = m_icons.Find(file);
        if (ED_CHECK(icon && icon->users > 0))
            --icon->users;
    }

    void Trim(size_t most)
    {
        for (Icon* icon = m_order.First(); icon && m_icons.Count() > most;)
        {
            Icon* next = m_order.Next(*icon);
            if (icon->users == 0)
                delete icon;
            icon = next;
        }
    }

private:
    Hash<Icon, &Icon::byFile, &Icon::file> m_icons;
    List<Icon, &Icon::byUse> m_order;     // what was shown last stands at the end
};

std::unique_ptr<IconCache> s_cache;
uint32_t s_users = 0;
}

void GmTextureCacheAcquire()
{
    if (s_users++ == 0)
        s_cache = std::make_unique<IconCache>();
}

void GmTextureCacheRelease()
{
    if (ED_CHECK(s_users > 0) && --s_users == 0)
        s_cache.reset();
}

void GmTextureCachePreloadList(std::span<const FileId> files)
{
    if (!ED_CHECK(s_cache))
        return;
    for (const FileId file : files)
        if (file != FILE_ID_NONE)
            s_cache->Demand(file);
}

void GmTextureCacheTrim()
{
    if (ED_CHECK(s_cache))
        s_cache->Trim(KEPT);
}

GmIconRef::GmIconRef(FileId file) : m_file(file)
{
    if (m_file == FILE_ID_NONE)
        return;
    GmTextureCacheAcquire();     // so the cache outlives whoever holds an icon
    ++s_cache->Demand(m_file).users;
}

GmIconRef::~GmIconRef()
{
    if (m_file == FILE_ID_NONE)
        return;
    s_cache->Release(m_file);
    GmTextureCacheRelease();
}

Owned<HGrTexture> GmIconRef::Texture() const
{
    return m_file == FILE_ID_NONE ? nullptr : s_cache->Show(m_file);
}
