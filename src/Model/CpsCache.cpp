#include "Base/rtl/Log.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgCalc.h"
#include "Model/CpsInt.h"

#include <bit>
#include <map>

namespace
{
// What enlarged textures may take together, without their smaller levels: as much as those of a hundred people who all wear
// something else. A file can name any number of clothes whose own textures never come.
constexpr uint64_t MOST_ENLARGED_BYTES = 64 << 20;

struct Cached
{
    Owned<HGrTexture> texture;
    bool isSubstitute = false;
    uint64_t enlargedBytes = 0;

    CompositeCached Share() const { return {Owned<HGrTexture>(HandleDuplicate(texture.get())), isSubstitute}; }
};
struct State
{
    std::map<std::pair<FileId, bool>, Cached> textures;     // by file, and whether half its size is meant
    std::map<uint32_t, Owned<HGrTexture>> skins;            // by definition
    uint64_t enlargedBytes = 0;
};
State& Caches()
{
    static State& caches = *new State;     // outlives all handles
    return caches;
}

FileId NextFile(FileId file)
{
    return FileId{IdNumber(file) + 1};
}

// Twice as large, it would fit into the largest texture of a character. A file can say any size.
bool IsHalf(ImgSize size)
{
    constexpr uint32_t LEAST = 2, MOST = 256;
    const auto fits = [](uint32_t side) { return std::has_single_bit(side) && side >= LEAST && side <= MOST; };
    return fits(size.width) && fits(size.height);
}

// Twice as large as a file, whose own pixels become the lower levels. No texture without a file that can be enlarged, or without
// room for it.
Cached CompositeTextureSynthesize(FileId halfFile)
{
    if (!FileArchiveFindStream(nullptr, halfFile, 0))
        return {};
    ImgView half;
    const FileContent content(halfFile);
    if (!GrImageDecode(content.Bytes(), half, GrImageWant::SIZE) || !IsHalf(half.size))
        return {};
    if (Caches().enlargedBytes > MOST_ENLARGED_BYTES)
        return {nullptr, true};
    if (!GrImageDecode(content.Bytes(), half))
        return {};
    const ImgSize size = {half.size.width * 2, half.size.height * 2};
    const ImgView full = {GrImageAlloc(half.format, size, half.levelCount + 1), nullptr, half.format, size,
                          half.levelCount + 1};
    GrImageResize(full, half, GR_IMAGE_FILTER_CRISP);
    GrImageBlt({full.levels + 1, nullptr, half.format, half.size, half.levelCount}, half, half.levelCount);
    Cached made = {Owned<HGrTexture>(GrTextureCreate(full, GR_TEX_MODIFIABLE)), true,
                   ImgCalcLevelBytes(full.format, size, 0)};
    GrImageFree(full.levels);
    GrImageFree(half.levels);
    Caches().enlargedBytes += made.enlargedBytes;
    return made;
}
}

CompositeCached CompositeTextureCacheGet(FileId file, uint32_t flags)
{
    if (!ED_CHECK(file != FILE_ID_NONE))
        return {};
    const bool isHalf = flags & COMPOSITE_CACHE_HALF, hasFlag = flags & COMPOSITE_CACHE_FROM_FULL;
    const FileId source = isHalf && !hasFlag ? NextFile(file) : file;
    const bool isThere = FileArchiveFindStream(nullptr, source, 0);
    auto& textures = Caches().textures;
    if (const auto known = textures.find({file, isHalf}); known != textures.end())
    {
        if (!known->second.isSubstitute || isHalf || !isThere)
            return known->second.Share();
        Caches().enlargedBytes -= known->second.enlargedBytes;
        textures.erase(known);     // the full one has arrived
    }

    Cached cached;
    if (hasFlag && !isHalf && !isThere)
        cached = CompositeTextureSynthesize(NextFile(file));
    if (!cached.texture)
    {
        if (!isThere)
            LogPrint(LOG_FAILURE, "Composite texture file %u missing.", IdNumber(source));
        cached.texture.reset(GrTextureLoad(source, GR_TEX_MODIFIABLE | GR_TEX_ONLY_SOURCE));
        if (isHalf && hasFlag && isThere)
            GrTextureRemoveLevel(cached.texture.get(), false);
    }
    return textures.emplace(std::pair(file, isHalf), std::move(cached)).first->second.Share();
}

void CompositeCachesFlush()
{
    Caches() = {};
}

HGrTexture CompositeSkinCacheFind(uint32_t definition)
{
    const auto known = Caches().skins.find(definition);
    return known != Caches().skins.end() ? HandleDuplicate(known->second.get()) : nullptr;
}

void CompositeSkinCacheAdd(uint32_t definition, HGrTexture skin)
{
    Caches().skins[definition].reset(HandleDuplicate(skin));
}

bool CompositeSkinCacheHasRoom()
{
    constexpr size_t MOST = 256;     // more than any place has
    return Caches().skins.size() < MOST;
}
