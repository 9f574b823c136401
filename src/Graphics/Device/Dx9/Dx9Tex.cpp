#include "Base/rtl/Log.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Device/Dx9/Dx9Int.h"

#include <algorithm>
#include <limits>

namespace
{
struct Format
{
    D3DFORMAT device;     // D3DFMT_UNKNOWN: devices have no such format
    bool alpha;
};
constexpr Format FORMATS[IMG_FORMAT_COUNT] = {
    {D3DFMT_A8R8G8B8, true}, {D3DFMT_X8R8G8B8, false}, {D3DFMT_A4R4G4B4, true},  {D3DFMT_A1R5G5B5, true},
    {D3DFMT_R8G8B8, false},  {D3DFMT_R5G6B5, false},   {D3DFMT_X1R5G5B5, false}, {D3DFMT_R32F, false},
    {D3DFMT_A8L8, true},     {D3DFMT_A4L4, true},      {D3DFMT_UNKNOWN, false},  {D3DFMT_L8, false},
    {D3DFMT_A8, true},       {D3DFMT_UNKNOWN, false},  {D3DFMT_V8U8, false},     {D3DFMT_DXT1, true},
    {D3DFMT_DXT2, true},     {D3DFMT_DXT3, true},      {D3DFMT_DXT4, true},      {D3DFMT_DXT5, true},
    {D3DFMT_UNKNOWN, true},  {D3DFMT_DXT5, false},     {D3DFMT_DXT5, false},
};

// Stands in for textures in formats that the device lacks.
constexpr uint32_t PLACEHOLDER_SIDE = 4;
constexpr D3DFORMAT PLACEHOLDER_FORMAT = D3DFMT_A4R4G4B4;

// Small textures gain nothing from leaving levels out.
constexpr uint32_t SMALL_SIDE = 4;

constexpr uint32_t MOST_REDUCED_A_FRAME = 4;
constexpr uint32_t QUIET_FRAMES = 600;     // without a reduction, before detail comes back
constexpr uint64_t RESERVE = 1024 * 1024;

constexpr uint32_t MOST_LEVELS = 32;

uint32_t BitsPerPixel(D3DFORMAT format)
{
    switch (format)
    {
    case D3DFMT_A8R8G8B8:
    case D3DFMT_X8R8G8B8:
    case D3DFMT_G16R16:
    case D3DFMT_V16U16:
        return 32;
    case D3DFMT_R8G8B8:
        return 24;
    case D3DFMT_R5G6B5:
    case D3DFMT_X1R5G5B5:
    case D3DFMT_A1R5G5B5:
    case D3DFMT_A4R4G4B4:
    case D3DFMT_A8R3G3B2:
    case D3DFMT_X4R4G4B4:
    case D3DFMT_A8P8:
    case D3DFMT_V8U8:
        return 16;
    case D3DFMT_R3G3B2:
    case D3DFMT_A8:
    case D3DFMT_DXT2:
    case D3DFMT_DXT3:
    case D3DFMT_DXT4:
    case D3DFMT_DXT5:
        return 8;
    case D3DFMT_DXT1:
        return 4;
    default:
        return 0;
    }
}

bool Is16Bit(D3DFORMAT format)
{
    return format == D3DFMT_R5G6B5 || format == D3DFMT_X1R5G5B5 || format == D3DFMT_A1R5G5B5 ||
           format == D3DFMT_A4R4G4B4 || format == D3DFMT_X4R4G4B4;
}

uint32_t Dx9TextureBytes(const Dx9Texture& texture, uint32_t skipped)
{
    if (texture.levelCount == 1)
        skipped = 0;
    const uint64_t width = std::max(texture.size.width >> skipped, 1u);
    const uint64_t height = std::max(texture.size.height >> skipped, 1u);
    const uint64_t bytes = width * height * texture.bitsPerPixel / 8;
    return static_cast<uint32_t>(texture.levelCount > 1 ? bytes * 4 / 3 : bytes);
}

IDirect3DTexture9* Plain(const Dx9Texture& texture)
{
    return texture.isCube ? nullptr : static_cast<IDirect3DTexture9*>(texture.texture);
}

IDirect3DCubeTexture9* Cube(const Dx9Texture& texture)
{
    return texture.isCube ? static_cast<IDirect3DCubeTexture9*>(texture.texture) : nullptr;
}

bool CanLoseLevels(const Dx9Texture& texture)
{
    return texture.texture && !texture.isTarget && !(texture.flags & GR_TEX_FULL_DETAIL) &&
           (texture.size.width > SMALL_SIDE || texture.size.height > SMALL_SIDE);
}

// What the player's setting asks of this texture.
uint32_t WantedSkip(const Dx9Device& device, const Dx9Texture& texture)
{
    const uint32_t levels = device.textures.levelReduction;
    return levels && (texture.flags & GR_TEX_MORE_DETAIL) ? levels - 1 : levels;
}

// True when the texture changed.
bool SkipLevels(Dx9Device& device, Dx9Texture& texture, uint32_t skip)
{
    skip = std::min(skip, texture.levelCount - 1);
    if (!CanLoseLevels(texture) || skip == texture.skippedLevels)
        return false;
    const uint32_t usual = device.textures.levelReduction;
    device.textures.reducedFurther += (skip > usual ? 1 : 0);
    device.textures.reducedFurther -= (texture.skippedLevels > usual ? 1 : 0);
    texture.skippedLevels = skip;
    texture.texture->SetLOD(skip);
    texture.bytes = Dx9TextureBytes(texture, skip);
    return true;
}

// --- Making a device copy

bool IsUsable(const Dx9Device& device, const Dx9Texture& texture, ImgPixelFormat format, uint32_t bitsPerPixel)
{
    if (format >= IMG_FORMAT_COUNT)
        return false;
    if (format == IMG_DXT1 && (texture.flags & GR_TEX_AVOID_DXT1) && (device.adapter.compat & DX9_NO_DXT1))
        return false;
    if (!texture.isTarget)
        return device.textures.formats >> format & 1;
    if (bitsPerPixel == 16 && (device.adapter.compat & DX9_NO_16_BIT_TARGETS) &&
        !Is16Bit(device.life.displayMode.Format))
        return false;
    return device.textures.targetFormats >> format & 1;
}

// The first of the core's wishes that the device can fulfil.
void ChooseFormat(const Dx9Device& device, Dx9Texture& texture)
{
    for (uint32_t n = 0; g_dx9Core.textureGetDeviceFormat(texture.id, n, &texture.format, &texture.bitsPerPixel); ++n)
        if (IsUsable(device, texture, texture.format, texture.bitsPerPixel))
        {
            const bool isPacked =
                texture.format == IMG_DXT1 || texture.format == IMG_DXT3 || texture.format == IMG_DXT5;
            if (isPacked && device.adapter.wantsUnpacked)
            {
                texture.format = IMG_ARGB_8888;
                texture.bitsPerPixel = 32;
            }
            return;
        }
    texture.format = IMG_FORMAT_NONE;
    texture.bitsPerPixel = BitsPerPixel(PLACEHOLDER_FORMAT);
}

struct Shape
{
    DdiSize size;
    uint32_t levels;
    D3DFORMAT format;
};

void CreateOnDevice(Dx9Device& device, Dx9Texture& texture, const Shape& shape)
{
    const DWORD usage = texture.isTarget ? D3DUSAGE_RENDERTARGET : 0;
    const D3DPOOL pool = texture.isTarget ? D3DPOOL_DEFAULT : D3DPOOL_MANAGED;
    const auto create = [&]
    {
        if (texture.isCube)
        {
            IDirect3DCubeTexture9* cube = nullptr;
            device.d3d->CreateCubeTexture(shape.size.width, shape.levels, usage, shape.format, pool, &cube, nullptr);
            texture.texture = cube;
            return;
        }
        IDirect3DTexture9* plain = nullptr;
        device.d3d->CreateTexture(shape.size.width, shape.size.height, shape.levels, usage, shape.format, pool, &plain,
                                  nullptr);
        texture.texture = plain;
    };
    create();
    if (texture.texture || !texture.isTarget)
        return;
    // Targets can't give way to each other, but everything else can.
    device.d3d->EvictManagedResources();
    if (!device.batch.executing)
        Dx9BufferReleaseAll(device);
    create();
}

void Fill(const Dx9Texture& texture)
{
    const uint32_t faces = texture.isCube ? 6 : 1;
    for (uint32_t face = 0; face < faces; ++face)
        for (uint32_t level = 0; level < texture.levelCount; ++level)
        {
            const auto side = static_cast<D3DCUBEMAP_FACES>(face);
            D3DLOCKED_RECT locked = {};
            const HRESULT result = texture.isCube ? Cube(texture)->LockRect(side, level, &locked, nullptr, 0)
                                                  : Plain(texture)->LockRect(level, &locked, nullptr, 0);
            if (FAILED(result))
                continue;
            const DdiLevelTarget target = {texture.format, static_cast<uint32_t>(locked.Pitch), level};
            if (texture.isCube)
            {
                g_dx9Core.textureCubeBlt(texture.id, face, locked.pBits, target);
                Cube(texture)->UnlockRect(side, level);
            }
            else
            {
                g_dx9Core.textureBlt(texture.id, locked.pBits, target);
                Plain(texture)->UnlockRect(level);
            }
        }
    if (texture.flags & GR_TEX_RELOADABLE)
        g_dx9Core.textureReleaseSource(texture.id);
}

Dx9Texture* Dx9TextureCreate(Dx9Device& device, uint32_t id)
{
    const DdiTextureInfo info = g_dx9Core.textureGetInfo(id);
    auto* texture = new Dx9Texture;
    texture->id = id;
    texture->isCube = g_dx9Core.textureGetKind(id) == GrTextureKind::CUBE;
    texture->flags = info.flags;
    texture->isTarget = (info.flags & GR_TEX_RENDER_TARGET) != 0;
    texture->size = info.size;
    texture->levelCount =
        texture->isCube && !(device.adapter.caps & DDI_CAP_CUBE_MIPS) ? 1 : std::max(info.levelCount, 1u);
    texture->usedFrame = device.life.frame;
    texture->drawnFrame = device.life.frame;
    texture->priority = std::numeric_limits<float>::infinity();
    ChooseFormat(device, *texture);

    const bool isPlaceholder = texture->format == IMG_FORMAT_NONE;
    if (isPlaceholder)
    {
        texture->isTarget = false;
        CreateOnDevice(device, *texture, {{PLACEHOLDER_SIDE, PLACEHOLDER_SIDE}, 1, PLACEHOLDER_FORMAT});
    }
    else
        CreateOnDevice(device, *texture, {texture->size, texture->levelCount, FORMATS[texture->format].device});

    texture->bytes = Dx9TextureBytes(*texture, 0);
    device.textures.byId[id] = texture;
    device.textures.byUse.Append(*texture);
    if (texture->texture && !texture->isTarget && !isPlaceholder)
    {
        if (texture->flags & GR_TEX_PRIORITY)
        {
            texture->texture->SetPriority(1);
            texture->texture->PreLoad();
        }
        SkipLevels(device, *texture, WantedSkip(device, *texture));
        Fill(*texture);
    }
    g_dx9Core.idMarkResident(device.id, GR_ID_TEXTURE, id);
    return texture;
}

// The copy, made when there is none.
Dx9Texture* Get(Dx9Device& device, uint32_t id)
{
    Array<Dx9Texture*>& table = device.textures.byId;
    if (id >= table.Count())
        table.Resize(id + size_t(1), nullptr);
    return table[id] ? table[id] : Dx9TextureCreate(device, id);
}

Dx9Texture* Find(const Dx9Device& device, uint32_t id)
{
    const Array<Dx9Texture*>& table = device.textures.byId;
    return id < table.Count() ? table[id] : nullptr;
}

void ReleaseOnDevice(Dx9Device& device, Dx9Texture& texture)
{
    // A stage must not go on believing that it shows this id: the next texture may get it.
    for (uint32_t stage = 0; stage < device.textures.stageCount; ++stage)
        if (device.textures.stages[stage] == texture.id)
        {
            device.d3d->SetTexture(stage, nullptr);
            device.textures.stages[stage] = GR_ID_NONE;
        }
    Dx9ReleaseInterface(texture.texture);
    Dx9ReleaseInterface(texture.staging);
}

void Dx9TextureDestroy(Dx9Device& device, Dx9Texture* texture)
{
    device.textures.byId[texture->id] = nullptr;
    if (texture->skippedLevels > device.textures.levelReduction)
        --device.textures.reducedFurther;
    ReleaseOnDevice(device, *texture);
    delete texture;
}

void Touch(Dx9Device& device, Dx9Texture& texture)
{
    if (texture.usedFrame != device.life.frame)
    {
        texture.usedFrame = device.life.frame;
        device.life.frameBytes += texture.bytes;
    }
    device.textures.byUse.Append(texture);
}

// Most textures were touched before the frame's first draw, so that tells nothing of their priority.
void TouchAt(Dx9Device& device, Dx9Texture& texture, float priority)
{
    const bool wasDrawn = std::exchange(texture.drawnFrame, device.life.frame) == device.life.frame;
    texture.priority = wasDrawn ? std::min(texture.priority, priority) : priority;
    Touch(device, texture);
}

IDirect3DTexture9* Staging(Dx9Device& device, Dx9Texture& texture)
{
    if (!texture.staging)
        device.d3d->CreateTexture(texture.size.width, texture.size.height, texture.levelCount, 0,
                                  FORMATS[texture.format].device, D3DPOOL_SYSTEMMEM, &texture.staging, nullptr);
    return texture.staging;
}

// --- Scanning formats

bool Accepts(const Dx9Device& device, DWORD usage, D3DFORMAT format)
{
    const HRESULT result = Dx9BindGetInterface()->CheckDeviceFormat(
        device.adapter.ordinal, device.adapter.type, device.life.displayMode.Format, usage, D3DRTYPE_TEXTURE, format);
    ED_CHECK(SUCCEEDED(result) || result == D3DERR_NOTAVAILABLE);
    return SUCCEEDED(result);
}

void ScanFormats(Dx9Device& device)
{
    Dx9Textures& textures = device.textures;
    textures.formats = textures.targetFormats = 0;
    device.adapter.caps &= ~(DDI_CAP_TARGETS | DDI_CAP_ALPHA_TARGETS);
    for (uint32_t n = 0; n < IMG_FORMAT_COUNT; ++n)
    {
        const Format& format = FORMATS[n];
        const bool trueColor = n == IMG_ARGB_8888 || n == IMG_XRGB_8888 || n == IMG_RGB_888;
        if (format.device == D3DFMT_UNKNOWN || (trueColor && (device.adapter.compat & DX9_NO_TRUE_COLOR_TEXTURES)))
            continue;
        if (Accepts(device, 0, format.device))
            textures.formats |= 1u << n;
        if ((device.adapter.compat & DX9_NO_TARGET_FORMATS) || !Accepts(device, D3DUSAGE_RENDERTARGET, format.device) ||
            FAILED(Dx9BindGetInterface()->CheckDepthStencilMatch(device.adapter.ordinal, device.adapter.type,
                                                                 device.life.displayMode.Format, format.device,
                                                                 device.life.depthFormat)))
            continue;
        textures.targetFormats |= 1u << n;
        device.adapter.caps |= DDI_CAP_TARGETS | (format.alpha ? DDI_CAP_ALPHA_TARGETS : 0u);
    }
}

// --- Video memory

// Those that were used in this frame and may change, the first to change first.
template <typename Accept, typename Before>
Array<Dx9Texture*> Candidates(Dx9Device& device, Accept accept, Before before)
{
    Array<Dx9Texture*> found;
    for (Dx9Texture* texture = device.textures.byUse.Last(); texture && texture->usedFrame == device.life.frame;
         texture = device.textures.byUse.Prev(*texture))
        if (!(texture->flags & (GR_TEX_FULL_DETAIL | GR_TEX_ONE_LEVEL)) && !texture->isTarget && accept(*texture))
            found.Add(texture);
    std::ranges::sort(found, [&](const Dx9Texture* a, const Dx9Texture* b) { return before(*a, *b); });
    return found;
}

void ReduceDetail(Dx9Device& device, uint64_t used, uint64_t budget)
{
    device.textures.lastReduction = device.life.frame;
    const Array<Dx9Texture*> candidates = Candidates(
        device, [](const Dx9Texture& t) { return t.skippedLevels + 1 < t.levelCount; },
        [](const Dx9Texture& a, const Dx9Texture& b)
        { return a.skippedLevels != b.skippedLevels ? a.skippedLevels < b.skippedLevels : a.priority > b.priority; });
    uint32_t reduced = 0;
    for (Dx9Texture* texture : candidates)
    {
        if (reduced == MOST_REDUCED_A_FRAME || used <= budget)
            return;
        const uint32_t before = texture->bytes;
        if (SkipLevels(device, *texture, texture->skippedLevels + 1))
        {
            used -= before - texture->bytes;
            ++reduced;
        }
    }
}

void RestoreDetail(Dx9Device& device, uint64_t used, uint64_t budget)
{
    const Dx9Textures& textures = device.textures;
    if (!textures.reducedFurther || device.life.frame - textures.lastReduction <= QUIET_FRAMES ||
        used + RESERVE >= budget)
        return;
    const Array<Dx9Texture*> candidates = Candidates(
        device, [&](const Dx9Texture& t) { return t.skippedLevels > textures.levelReduction; },
        [](const Dx9Texture& a, const Dx9Texture& b)
        { return a.skippedLevels != b.skippedLevels ? a.skippedLevels > b.skippedLevels : a.priority < b.priority; });
    if (candidates.IsEmpty())
        return;
    Dx9Texture& texture = *candidates.First();
    const uint64_t more = Dx9TextureBytes(texture, texture.skippedLevels - 1) - texture.bytes;
    if (used + more + RESERVE < budget)
        SkipLevels(device, texture, texture.skippedLevels - 1);
}
}

uint64_t Dx9SurfaceBytes(const D3DSURFACE_DESC& surface)
{
    return uint64_t(surface.Width) * surface.Height * BitsPerPixel(surface.Format) / 8;
}

DdiResult Dx9TextureGet(Dx9Device& device, uint32_t id, Dx9TextureUse use, Dx9TextureSurface& answer)
{
    Dx9Texture& texture = *Get(device, id);
    answer = {nullptr, texture.format, texture.size};
    if (use == Dx9TextureUse::TARGET && !texture.isTarget)
        return DdiResult::FAILED;
    if (!ED_CHECK(!texture.isCube))
        return DdiResult::FAILED;
    if (!texture.texture)
        return DdiResult::OUT_OF_VIDEO_MEMORY;
    IDirect3DSurface9* surface = nullptr;
    if (!Dx9Check(Plain(texture)->GetSurfaceLevel(0, &surface)))
        return DdiResult::FAILED;
    if (use != Dx9TextureUse::READ_BACK || !texture.isTarget)
    {
        answer.surface = surface;
        return DdiResult::OK;
    }

    IDirect3DSurface9* copy = nullptr;
    if (!Staging(device, texture) || !Dx9Check(texture.staging->GetSurfaceLevel(0, &copy)))
    {
        surface->Release();
        return DdiResult::OUT_OF_VIDEO_MEMORY;
    }
    const HRESULT result = device.d3d->GetRenderTargetData(surface, copy);
    surface->Release();
    if (SUCCEEDED(result))
    {
        answer.surface = copy;
        return DdiResult::OK;
    }
    copy->Release();
    if (result == D3DERR_DEVICELOST)
        return DdiResult::BUSY;
    if (result != D3DERR_DRIVERINTERNALERROR)
        return DdiResult::FAILED;
    Dx9DeviceSetDriverError(device);
    return DdiResult::DRIVER_ERROR;
}

DdiSize Dx9TextureGetSize(const Dx9Device& device, uint32_t id)
{
    const Dx9Texture* texture = Find(device, id);
    return texture ? texture->size : DdiSize{};
}

void Dx9TextureTouchBits(Dx9Device& device, const DdiTouchedTextures& packet)
{
    for (uint32_t word = 0; word < packet.wordCount; ++word)
        for (uint32_t bits = packet.Words()[word]; bits; bits &= bits - 1)
        {
            // Releases travel ahead of this packet, so a texture may be gone already.
            const uint32_t id = word * 32 + static_cast<uint32_t>(std::countr_zero(bits));
            if (g_dx9Core.textureExists(id))
                Touch(device, *Get(device, id));
        }
}

void Dx9TextureBindStages(Dx9Device& device, std::span<const uint32_t> ids, float priority)
{
    Dx9Textures& textures = device.textures;
    if (!ED_CHECK(ids.size() <= DX9_STAGES))
        return;
    const auto count = static_cast<uint32_t>(ids.size());
    while (textures.stageCount < count)
        textures.stages[textures.stageCount++] = GR_ID_NONE;
    for (uint32_t stage = textures.stageCount; stage-- > 0;)
    {
        const uint32_t id = stage < count ? ids[stage] : GR_ID_NONE;
        Dx9Texture* texture = id != GR_ID_NONE ? Get(device, id) : nullptr;
        if (texture)
            TouchAt(device, *texture, priority);
        if (textures.stages[stage] == id)
            continue;
        device.d3d->SetTexture(stage, texture ? texture->texture : nullptr);
        textures.stages[stage] = id;
    }
}

void Dx9TextureUnbindAll(Dx9Device& device)
{
    Dx9Textures& textures = device.textures;
    for (uint32_t stage = textures.stageCount; stage-- > 0;)
        if (textures.stages[stage] != GR_ID_NONE)
            device.d3d->SetTexture(stage, nullptr);
    textures.stageCount = 0;
}

void Dx9TextureUpdateRect(Dx9Device& device, const DdiTextureChanged& packet)
{
    Dx9Texture* texture = Find(device, packet.texture);
    // A placeholder shows nothing of the texture.
    if (!texture || !texture->texture || texture->format == IMG_FORMAT_NONE || !ED_CHECK(!texture->isCube))
        return;
    IDirect3DTexture9* written = texture->isTarget ? Staging(device, *texture) : Plain(*texture);
    const DdiRect rect = {std::max(packet.rect.x0, 0), std::max(packet.rect.y0, 0),
                          std::min(packet.rect.x1, static_cast<int32_t>(texture->size.width)),
                          std::min(packet.rect.y1, static_cast<int32_t>(texture->size.height))};
    if (!written || rect.x0 >= rect.x1 || rect.y0 >= rect.y1 || !ED_CHECK(texture->levelCount <= MOST_LEVELS))
        return;

    void* levels[MOST_LEVELS] = {};
    uint32_t pitches[MOST_LEVELS] = {};
    uint32_t locked = 0;
    for (; locked < texture->levelCount; ++locked)
    {
        D3DLOCKED_RECT level = {};
        if (!Dx9Check(written->LockRect(locked, &level, nullptr, D3DLOCK_NO_DIRTY_UPDATE)))
            break;
        levels[locked] = level.pBits;
        pitches[locked] = static_cast<uint32_t>(level.Pitch);
    }
    if (locked == texture->levelCount)
        g_dx9Core.textureBltRect(texture->id, levels, texture->format, {rect.x0, rect.y0}, texture->size, pitches, rect,
                                 locked);
    const bool whole = locked == texture->levelCount;
    while (locked > 0)
        written->UnlockRect(--locked);
    if (!whole)
        return;
    const RECT dirty = {rect.x0, rect.y0, rect.x1, rect.y1};
    Dx9Check(written->AddDirtyRect(&dirty));
    if (written != texture->texture)
        Dx9Check(device.d3d->UpdateTexture(written, texture->texture));
}

void Dx9TextureRelease(Dx9Device& device, uint32_t id)
{
    Dx9Texture* texture = Find(device, id);
    if (texture && ED_CHECK(!texture->isTarget || device.frame.target != id))
        Dx9TextureDestroy(device, texture);
}

void Dx9TextureSetLevelReduction(Dx9Device& device, uint32_t levels)
{
    Dx9Textures& textures = device.textures;
    if (levels == textures.levelReduction)
        return;
    textures.levelReduction = levels;
    textures.reducedFurther = 0;
    for (const Dx9Texture& texture : textures.byUse)
        textures.reducedFurther += texture.skippedLevels > levels ? 1 : 0;
    if (device.life.lost)
        return;
    for (Dx9Texture& texture : textures.byUse)
        SkipLevels(device, texture, WantedSkip(device, texture));
}

void Dx9TextureReleaseAll(Dx9Device& device, bool all)
{
    if (device.d3d)
        Dx9TextureUnbindAll(device);
    for (Dx9Texture& texture : device.textures.byUse)
    {
        if (all)
            Dx9TextureDestroy(device, &texture);
        else if (texture.isTarget)
            ReleaseOnDevice(device, texture);
    }
    if (all)
        device.textures.byId.Free();
}

void Dx9TextureRestore(Dx9Device& device)
{
    ScanFormats(device);
    Array<Dx9Texture*> lost;
    for (Dx9Texture& texture : device.textures.byUse)
        if (!texture.texture)
            lost.Add(&texture);

    // The largest first, while there is room in one piece.
    const auto rank = [](const Dx9Texture* t)
    { return std::tuple(t->isTarget, (t->flags & GR_TEX_PRIORITY) != 0, t->bytes); };
    std::ranges::sort(lost, std::greater(), rank);
    for (Dx9Texture* texture : lost)
    {
        const uint32_t id = texture->id;
        Dx9TextureDestroy(device, texture);
        if (g_dx9Core.textureExists(id))
            Dx9TextureCreate(device, id);
    }
}

void Dx9TextureManageMemory(Dx9Device& device, uint64_t surfaceBytes)
{
    const uint64_t budget = device.life.videoMemory;
    if (surfaceBytes >= budget * 7 / 8)
        return;
    const uint64_t used = device.life.frameBytes + surfaceBytes;
    if (used > budget)
        ReduceDetail(device, used, budget);
    else
        RestoreDetail(device, used, budget);
}
