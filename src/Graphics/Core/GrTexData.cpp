#include "Graphics/Core/GrTexData.h"

#include "Graphics/Image/ImgMip.h"

#include <bit>
#include <utility>

namespace
{
constexpr uint32_t LEAST_SIDE = 4;
constexpr uint32_t PLACEHOLDER_BYTES = 8;

// Pixels that images from files may have together, without their smaller levels: a third more than the whole game has.
// Small files can say that they are large, and there can be any number of them. Software devices keep four bytes for
// each pixel, whatever the format.
constexpr uint64_t MOST_FILE_PIXELS = 96 << 20;
constinit uint64_t s_filePixels = 0;

uint32_t NormalizeFlags(uint32_t flags)
{
    flags &= ~GR_TEX_TAKE_PIXELS;
    if (flags & (GR_TEX_CURSOR | GR_TEX_RENDER_TARGET))
        flags |= GR_TEX_ONE_LEVEL;
    if (flags & GR_TEX_ONE_LEVEL)
        flags |= GR_TEX_FULL_DETAIL;
    if (flags & GR_TEX_MODIFIABLE)
        flags |= GR_TEX_KEEP_SOURCE;
    if (flags & GR_TEX_KEEP_SOURCE)
        flags &= ~GR_TEX_RELOADABLE;
    return flags;
}

bool HasPowerOfTwoSides(ImgSize size)
{
    return std::has_single_bit(size.width) && std::has_single_bit(size.height);
}
}

CIGrTextureData::CIGrTextureData(uint32_t flags) : GrIdObject(GR_ID_TEXTURE), m_flags(NormalizeFlags(flags))
{
}

CIGrTextureData::~CIGrTextureData()
{
    s_filePixels -= m_filePixels;
}

void CIGrTextureData::AttachTexture(CIGrTexture& texture, bool exclusive)
{
    ED_CHECK(m_flags & GR_TEX_MODIFIABLE || m_users == 0);
    AddRef();
    ++m_users;
    if (exclusive && ED_CHECK(!m_primary))
        m_primary = &texture;
}

void CIGrTextureData::DetachTexture(CIGrTexture& texture)
{
    if (!ED_CHECK(m_users > 0))
        return;
    if (m_primary == &texture)
        m_primary = nullptr;
    if (--m_users == 0)
        OnUnused();
    Release();
}

DdiTextureInfo CIGrTextureData::GetInfo()
{
    const GrRef<CIGrTextureData> hold(this);
    if (!IsIdle())
    {
        LoadNow();
        FinishPending();
    }
    m_isChanged = false;
    WantPixels();
    if (!IsShown())
        return {{GR_PLACEHOLDER_SIZE.width, GR_PLACEHOLDER_SIZE.height}, 1, m_flags};
    return {{m_size.width, m_size.height}, m_levelCount, m_flags};
}

ImgPixelFormat CIGrTextureData::GetFormat()
{
    WantPixels();
    return IsShown() ? m_format : GR_PLACEHOLDER_FORMAT;
}

CIGrTextureData* CIGrTextureData::Clone(uint32_t)
{
    ED_FAIL("This kind of texture can't be cloned");
    return nullptr;
}

void CIGrTextureData::SetLoader(std::unique_ptr<CIGrTextureLoader> loader)
{
    if (ED_CHECK(!m_loader))
        m_loader = std::move(loader);
}

void CIGrTextureData::TakePlaceholder()
{
    m_isValid = false;
    SetPlaceholder();
}

bool CIGrTextureData::LoadNow()
{
    if (m_isReady || !m_loader || !m_loader->HasOpenFile())
        return false;
    m_loader->Load(true);
    return true;
}

uint32_t CIGrTextureData::CountLevels(ImgPixelFormat format, ImgSize size, uint32_t given, uint32_t wanted) const
{
    // A cursor whose file was none has no size.
    if (!size.width || !size.height)
        return 0;
    const uint32_t chain = ImgCalcLevelCount(size);
    uint32_t count = m_flags & GR_TEX_ONE_LEVEL ? 1 : chain;
    if (wanted && m_flags & GR_TEX_KEEP_LEVEL_COUNT)
        count = std::min(wanted, chain);
    // What can't be made from the levels above must be given.
    return ImgMipCanGenerate(format) ? count : std::min(std::max(given, 1u), count);
}

void CIGrTextureData::MarkChanged()
{
    if (std::exchange(m_isChanged, true))
        return;
    GrIdReleaseResources(GR_ID_TEXTURE, Id());
}

// ---- Shared by the kinds of textures -------------------------------------------------------------------------------

uint8_t* GrTexturePlaceholder()
{
    // Equal end colours and index 3 everywhere.
    static constinit uint8_t s_block[PLACEHOLDER_BYTES] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
    return s_block;
}

void GrTextureCopyLevel(void* pixels, const DdiLevelTarget& target, const GrTextureLevel& level)
{
    if (!ED_CHECK(pixels) || !ED_CHECK(target.format < IMG_FORMAT_COUNT))
        return;
    GrTextureLevel from = level;
    if (!from.pixels)
        from = {GrTexturePlaceholder(),
                GR_PLACEHOLDER_FORMAT,
                {std::min(level.size.width, GR_PLACEHOLDER_SIZE.width),
                 std::min(level.size.height, GR_PLACEHOLDER_SIZE.height)}};
    auto* to = static_cast<uint8_t*>(pixels);
    ImgBltLevels({&to, nullptr, target.format, from.size, 1, &target.pitch},
                 {&from.pixels, nullptr, from.format, from.size, 1});
}

bool GrTextureCheckImage(ImgPixelFormat format, ImgSize size, uint32_t levelCount)
{
    return ED_CHECK(format < IMG_FORMAT_COUNT) && ED_CHECK(!(ImgFmtGetFlags(format) & IMG_FMT_PALETTE)) &&
           ED_CHECK(HasPowerOfTwoSides(size)) && ED_CHECK(size.width >= LEAST_SIDE && size.height >= LEAST_SIDE) &&
           ED_CHECK(size.width <= IMG_SIDE_LIMIT && size.height <= IMG_SIDE_LIMIT) && ED_CHECK(levelCount > 0);
}

GrLoadError CIGrTextureData::JudgeFile(ImgSize size, uint32_t faces)
{
    if (size.width < LEAST_SIDE || size.height < LEAST_SIDE)
        return GR_LOAD_TOO_SMALL;
    if (!HasPowerOfTwoSides(size))
        return GR_LOAD_NOT_POWER_OF_TWO;
    s_filePixels -= std::exchange(m_filePixels, 0);     // it may be loaded again
    const uint64_t pixels = uint64_t{size.width} * size.height * faces;
    const bool isTooLarge = m_flags & GR_TEX_MODIFIABLE && pixels > GR_MOST_CHANGED_PIXELS;
    if (isTooLarge || pixels > MOST_FILE_PIXELS - s_filePixels)
        return GR_LOAD_TOO_MUCH;
    m_filePixels = pixels;
    s_filePixels += pixels;
    return GR_LOAD_OK;
}

GrRef<CIGrTexture> GrTextureForLoad(CIGrTextureData& data, uint32_t flags)
{
    if (!(flags & GR_TEX_MODIFIABLE) && data.Primary())
        return GrRef(data.Primary());
    return GrRef(new CIGrTexture(data, !(flags & GR_TEX_MODIFIABLE)));
}
