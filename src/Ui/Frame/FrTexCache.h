// Textures by the names of their files, so that what is built again finds them loaded.
#pragma once

#include "Base/rtl/Hash.h"
#include "Graphics/Core/GrTex.h"

#include <string>

class FrTextureCache
{
public:
    explicit FrTextureCache(uint32_t textureFlags) : m_flags(textureFlags) {}
    ~FrTextureCache() { Clear(); }

    // The texture stays the cache's. Names differ in more than a-z and A-Z.
    HGrTexture Get(const char16_t* name)
    {
        Entry* entry = m_entries.Find(name);
        if (!entry)
        {
            entry = new Entry{name, Owned<HGrTexture>(GrTextureLoad(name, m_flags)), {}};
            m_entries.Insert(*entry);
        }
        return entry->texture.get();
    }
    void Clear()
    {
        for (Entry& entry : m_entries)
            delete &entry;
    }

private:
    struct Entry
    {
        std::u16string name;
        Owned<HGrTexture> texture;
        HashLink byName;

        const char16_t* Name() const { return name.c_str(); }
    };

    Hash<Entry, &Entry::byName, &Entry::Name, HashByTextIW> m_entries;
    uint32_t m_flags;
};
