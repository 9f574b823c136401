#include "Graphics/Core/GrTexCube.h"

#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrTexData.h"
#include "Graphics/Image/ImgMip.h"

namespace
{
constexpr GrTextureCache::Messages MESSAGES = {
    u"Cube texture '%s' file not found",
    u"Cube texture '%s' format unrecognized",
    u"Cube texture '%s' dimensions too small",
    u"Cube texture '%s' dimensions not a power of two",
    u"Cube texture '%s' has no room beside the others",
};

GrTextureCache& Cache()
{
    static auto& cache = *new GrTextureCache(MESSAGES);
    return cache;
}

// Devices know one side only.
bool IsSquare(ImgSize size)
{
    return size.width == size.height;
}

class CIGrTextureCubeData final : public CIGrTextureData
{
public:
    explicit CIGrTextureCubeData(uint32_t flags) : CIGrTextureData(flags) {}

    void SetData(const ImgCube& cube, uint32_t wantedLevels, bool take)
    {
        if (!ED_CHECK(!m_faces))
            return;
        m_format = cube.format;
        m_size = cube.size;
        m_levelCount = CountLevels(cube.format, cube.size, cube.levelCount, wantedLevels);
        const bool adopts = take && ImgMemValidateCube(cube.faces, m_format, m_size, m_levelCount);
        m_faces = adopts ? cube.faces : ImgMemAllocCube(m_format, m_size, m_levelCount);
        const uint32_t given = std::min(m_levelCount, cube.levelCount);
        for (uint32_t face = 0; face < IMG_CUBE_FACES; ++face)
        {
            const ImgView to = {m_faces[face], nullptr, m_format, m_size, m_levelCount};
            if (!adopts)
                ImgBltLevels({m_faces[face], nullptr, m_format, m_size, given},
                             {cube.faces[face], nullptr, cube.format, cube.size, cube.levelCount});
            if (given < m_levelCount)
                ImgMipGenerate(to, given, m_levelCount);
        }
        if (take && !adopts)
            MemFree(cube.faces);
        m_isReady = true;
        MarkChanged();
    }

    GrTextureLevel GetFaceLevel(uint32_t face, uint32_t level) const
    {
        if (!m_faces || !ED_CHECK(face < IMG_CUBE_FACES) || !ED_CHECK(level < m_levelCount))
            return {nullptr, IMG_FORMAT_NONE, ImgLevelSize(GR_PLACEHOLDER_SIZE, level)};
        return {m_faces[face][level], m_format, ImgLevelSize(m_size, level)};
    }

    GrTextureKind GetKind() const override { return GrTextureKind::CUBE; }

    GrLoadError TakeFile(std::span<const uint8_t> bytes) override
    {
        ImgCube cube;
        if (!GrImageLoadDds(bytes, cube))
            return GR_LOAD_UNRECOGNIZED;
        const GrLoadError error = IsSquare(cube.size) ? JudgeFile(cube.size, IMG_CUBE_FACES) : GR_LOAD_UNRECOGNIZED;
        if (error != GR_LOAD_OK)
        {
            GrImageFree(cube.faces);
            return error;
        }
        SetData(cube, cube.levelCount, true);
        return GR_LOAD_OK;
    }

private:
    ~CIGrTextureCubeData() override { MemFree(m_faces); }

    bool HasPixels() const override { return m_faces; }

    void SetPlaceholder() override
    {
        uint8_t* block = GrTexturePlaceholder();
        uint8_t** faces[IMG_CUBE_FACES];
        std::fill(std::begin(faces), std::end(faces), &block);
        MemFree(std::exchange(m_faces, nullptr));
        SetData({faces, GR_PLACEHOLDER_FORMAT, GR_PLACEHOLDER_SIZE, 1}, 0, false);
    }

    uint8_t*** m_faces = nullptr;     // each the table of its levels
};

HGrTextureCube MakeHandle(const GrRef<CIGrTexture>& texture)
{
    return static_cast<HGrTextureCube>(HandleCreate(texture.Get(), "HGrTextureCube", GR_KEY_TEXTURE));
}
}

HGrTextureCube GrTextureCubeCreate(const ImgCube& cube, uint32_t flags)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(cube.faces) ||
        !GrTextureCheckImage(cube.format, cube.size, cube.levelCount) || !ED_CHECK(IsSquare(cube.size)) ||
        !ED_CHECK(!(flags & GR_TEX_MODIFIABLE)))
        return nullptr;
    auto* data = new CIGrTextureCubeData(flags);
    const GrRef texture(new CIGrTexture(*data, true));
    data->SetData(cube, cube.levelCount, flags & GR_TEX_TAKE_PIXELS);
    return MakeHandle(texture);
}

HGrTextureCube GrTextureCubeRead(std::span<const uint8_t> file)
{
    if (!ED_CHECK(PropIsInteractive()))
        return nullptr;
    auto* data = new CIGrTextureCubeData(0);
    const GrRef texture(new CIGrTexture(*data, true));
    return data->TakeFile(file) == GR_LOAD_OK ? MakeHandle(texture) : nullptr;
}

HGrTextureCube GrTextureCubeLoad(const FileRef& file, uint32_t flags)
{
    if (!ED_CHECK(PropIsInteractive()) ||
        !ED_CHECK(!(flags & (GR_TEX_CURSOR | GR_TEX_TAKE_PIXELS | GR_TEX_MODIFIABLE))))
        return nullptr;
    const bool hasMips = !(flags & GR_TEX_ONE_LEVEL);
    if (const CIGrTextureLoader* loader = Cache().Find(file, hasMips))
    {
        loader->Data().ApplyFlags(flags);
        return MakeHandle(GrTextureForLoad(loader->Data(), flags));
    }

    auto* data = new CIGrTextureCubeData(flags);
    auto loader = std::make_unique<CIGrTextureLoader>(Cache(), file, hasMips, *data);
    const HGrTextureCube texture = MakeHandle(GrTextureForLoad(*data, flags));
    if (loader->Load(false))
        data->SetLoader(std::move(loader));
    return texture;
}

void GrTextureCubeFrameUpdate()
{
    Cache().Poll();
}

void DdiTextureCubeBlt(uint32_t texture, uint32_t face, void* pixels, const DdiLevelTarget& target)
{
    auto* data = GrIdGetAs<CIGrTextureData>(GR_ID_TEXTURE, texture);
    if (data && ED_CHECK(data->GetKind() == GrTextureKind::CUBE))
        GrTextureCopyLevel(pixels, target, static_cast<CIGrTextureCubeData*>(data)->GetFaceLevel(face, target.level));
}
