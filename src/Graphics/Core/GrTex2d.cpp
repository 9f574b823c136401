#include "Graphics/Core/GrTexData.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Graphics/Image/ImgAdj.h"
#include "Graphics/Image/ImgCalc.h"
#include "Graphics/Image/ImgMip.h"

namespace
{
constexpr ImgSize CURSOR_SIZE = {32, 32};

// What changes may cost in a frame, and what they cost. Those not named here cost nothing.
constexpr uint32_t WORK_BUDGET = 60;
constexpr uint32_t COLOR_WORK = 1;
constexpr uint32_t BLEND_WORK = 1;
constexpr uint32_t LARGE_BLEND_WORK = 10;
constexpr uint32_t LARGE_SIDE = 64;     // from above here on

constinit uint32_t s_work = 0;
constinit uint32_t s_budget = WORK_BUDGET;

// Data whose changes wait, the longest first, and data of which a rectangle changed.
List<CIGrTexture2dData, &CIGrTexture2dData::inPending>& Pending()
{
    static auto& list = *new List<CIGrTexture2dData, &CIGrTexture2dData::inPending>;
    return list;
}
List<CIGrTexture2dData, &CIGrTexture2dData::inChanged>& Changed()
{
    static auto& list = *new List<CIGrTexture2dData, &CIGrTexture2dData::inChanged>;
    return list;
}

// What only others are made from, the longest unread first. Who wants it again waits for its file, so that should be rare.
constexpr TimeMs KEPT_UNREAD = 600000;
List<CIGrTexture2dData, &CIGrTexture2dData::inRead>& Read()
{
    static auto& list = *new List<CIGrTexture2dData, &CIGrTexture2dData::inRead>;
    return list;
}

// What copies may take together, without their smaller levels: more than hundreds of people who are dyed at once. Any number
// of creatures can have a large texture, each in its own colour.
constexpr uint64_t MOST_COPIED_BYTES = 384 << 20;
constinit uint64_t s_copiedBytes = 0;

bool HasTime()
{
    return s_work < s_budget;
}

ImgRect Clamp(const ImgRect& rect, ImgSize size)
{
    return {std::min(rect.x0, size.width), std::min(rect.y0, size.height), std::min(rect.x1, size.width),
            std::min(rect.y1, size.height)};
}

bool IsEmpty(const ImgRect& rect)
{
    return rect.x0 >= rect.x1 || rect.y0 >= rect.y1;
}

// Which format a texture has may be up to its file: what a format can't do is left out, and is nobody's mistake.

bool HasColorsToAdjust(ImgPixelFormat format)
{
    constexpr uint32_t WITHOUT = 1u << IMG_R_32F | 1u << IMG_A_8 | 1u << IMG_VU_88 | 1u << IMG_DXTA | 1u << IMG_DXTN;
    return !(WITHOUT >> format & 1);
}

uint32_t ModeFor(ImgPixelFormat format, uint32_t mode)
{
    const uint32_t flags = ImgFmtGetFlags(format);
    if (!(flags & IMG_FMT_ALPHA))
        mode &= ~IMG_BLT_KEEP_ALPHA;
    if (!(flags & IMG_FMT_COLOR))
        mode &= ~IMG_BLT_KEEP_COLOR;
    return mode;
}

bool IsInWholeBlocks(ImgPixelFormat format, const ImgRect& rect)
{
    const ImgSize block = ImgFmtGetBlockSize(format);
    return (rect.x0 | rect.x1) % block.width == 0 && (rect.y0 | rect.y1) % block.height == 0;
}

ImgView LevelsFrom(const ImgView& image, uint32_t level)
{
    return {image.levels + level, nullptr, image.format, ImgLevelSize(image.size, level), image.levelCount - level};
}
}

CIGrTexture2dData::CIGrTexture2dData(uint32_t flags) : CIGrTextureData(flags)
{
}

CIGrTexture2dData::~CIGrTexture2dData()
{
    while (!m_requests.IsEmpty())
        Discard(m_requests.Last());
    FreeLevels();
    s_copiedBytes -= m_copiedBytes;
}

// ---- Pixels --------------------------------------------------------------------------------------------------------

void CIGrTexture2dData::Validate() const
{
    if (!ED_VALIDATES)
        return;
    const bool isSound = (!m_levels || m_levelCount > 0) && (m_requests.IsEmpty() || inPending.IsLinked()) &&
                         !(m_isChanged && inChanged.IsLinked()) &&
                         std::all_of(m_requests.begin(), m_requests.end(),
                                     [this](const CIGrTextureRequest* request)
                                     { return request->target == this || request->source.Get() == this; });
    if (!isSound)
        ED_FAIL("Texture data is out of order");
}

void CIGrTexture2dData::FreeLevels()
{
    MemFree(std::exchange(m_levels, nullptr));
}

void CIGrTexture2dData::NeedLevels(uint32_t memFlags)
{
    if (m_levels)
        return;
    m_levels = ImgMemAlloc(m_format, m_size, m_levelCount, nullptr, memFlags);
    MarkChanged();
}

// Copies the levels that an image of this size has, and makes the rest.
void CIGrTexture2dData::CopyLevels(const ImgView& from)
{
    m_levels = ImgMemAlloc(m_format, m_size, m_levelCount);
    ImgView to = View();
    to.levelCount = std::min(m_levelCount, from.levelCount);
    ImgBltLevels(to, from);
    if (to.levelCount < m_levelCount)
        ImgMipGenerate(View(), to.levelCount, m_levelCount);
}

void CIGrTexture2dData::SetData(const ImgView& image, uint32_t wantedLevels, bool take)
{
    if (!ED_CHECK(!m_levels))
        return;
    if (m_flags & GR_TEX_CURSOR && image.size != CURSOR_SIZE)
    {
        LogPrintW(LOG_FAILURE, u"Cursor dimensions must be %ux%u", CURSOR_SIZE.width, CURSOR_SIZE.height);
        if (take)
            MemFree(image.levels);
        return;
    }

    m_format = image.format;
    m_size = image.size;
    m_levelCount = CountLevels(image.format, image.size, image.levels ? image.levelCount : 0, wantedLevels);
    if (image.levels && !(m_flags & GR_TEX_RENDER_TARGET))
    {
        if (take && !image.pitches && ImgMemValidate(image.levels, m_format, m_size, m_levelCount, false))
        {
            m_levels = image.levels;
            take = false;
            if (image.levelCount < m_levelCount)
                ImgMipGenerate(View(), image.levelCount, m_levelCount);
        }
        else
            CopyLevels(image);
    }
    if (take)
        MemFree(image.levels);
    m_isReady = true;
    MarkChanged();
    Validate();
    RunPending(false);
}

void CIGrTexture2dData::SetPlaceholder()
{
    uint8_t* block = GrTexturePlaceholder();
    FreeLevels();
    if (!(m_flags & GR_TEX_CURSOR))
        return SetData({&block, nullptr, GR_PLACEHOLDER_FORMAT, GR_PLACEHOLDER_SIZE, 1}, 0, false);

    // No cursor has the placeholder's size: it stays without pixels, and waits no more.
    m_isReady = true;
    MarkChanged();
    RunPending(false);
}

GrLoadError CIGrTexture2dData::TakeFile(std::span<const uint8_t> bytes)
{
    // To unpack it only to refuse it would take as long as to keep it.
    ImgView image;
    if (!GrImageDecode(bytes, image, GrImageWant::SIZE))
        return GR_LOAD_UNRECOGNIZED;
    if (const GrLoadError error = JudgeFile(image.size); error != GR_LOAD_OK)
        return error;
    if (!GrImageDecode(bytes, image))
        return GR_LOAD_UNRECOGNIZED;
    SetData(image, image.levelCount, true);
    return GR_LOAD_OK;
}

void CIGrTexture2dData::SetRenderTargetSize(ImgSize size, ImgPixelFormat format)
{
    m_size = size;
    m_format = format;
    GrIdReleaseResources(GR_ID_TEXTURE, Id());
}

bool CIGrTexture2dData::Save(const char16_t* fileName)
{
    return ED_CHECK(m_levels) && GrImageSaveFile(fileName, View(), m_levelCount);
}

GrTextureLevel CIGrTexture2dData::GetLevel(uint32_t level)
{
    if (!ED_CHECK(!(m_flags & GR_TEX_RENDER_TARGET)))
        return {nullptr, IMG_FORMAT_NONE, GR_PLACEHOLDER_SIZE};
    WantPixels();
    if (!m_levels || !ED_CHECK(level < m_levelCount))
        return {nullptr, IMG_FORMAT_NONE, ImgLevelSize(GR_PLACEHOLDER_SIZE, level)};
    return {m_levels[level], m_format, ImgLevelSize(m_size, level)};
}

ImgView CIGrTexture2dData::GetLevels()
{
    if (!ED_CHECK(!(m_flags & GR_TEX_RENDER_TARGET)))
        return {};
    WantPixels();
    return View();
}

// ---- Pixels that come and go ---------------------------------------------------------------------------------------

void CIGrTexture2dData::ReleaseSource()
{
    if (!ED_CHECK(m_flags & GR_TEX_RELOADABLE && !(m_flags & (GR_TEX_KEEP_SOURCE | GR_TEX_MODIFIABLE))))
        return;
    // Others may still copy from the pixels; and those of a placeholder could not be loaded again.
    if (m_requests.IsEmpty() && (m_loader || m_paint) && m_isValid)
        FreeLevels();
    Validate();
}

void CIGrTexture2dData::WantPixels()
{
    if (m_levels || !m_isReady || !m_isValid)
        return;
    if (m_loader)
        Reload(true);
    else if (m_paint)
    {
        m_levels = ImgMemAlloc(m_format, m_size, m_levelCount, nullptr, MEM_ZERO);
        m_paint(View());
    }
}

void CIGrTexture2dData::SetPainter(GrTexturePaint paint)
{
    m_paint = std::move(paint);
    m_flags = (m_flags | GR_TEX_RELOADABLE) & ~GR_TEX_KEEP_SOURCE;
}

void CIGrTexture2dData::NoteRead()
{
    if (!(m_flags & GR_TEX_ONLY_SOURCE) || !m_loader || m_isModified)
        return;
    m_lastRead = TimeGetMs();
    Read().Append(*this);
}

void CIGrTexture2dData::ReleaseUnread(TimeMs now)
{
    while (!Read().IsEmpty() && now - Read().First()->m_lastRead > KEPT_UNREAD)
        if (CIGrTexture2dData& data = *Read().PopFirst();
            data.IsIdle() && data.m_isValid && data.m_loader && !data.m_isModified)
            data.FreeLevels();
}

void CIGrTexture2dData::Reload(bool force)
{
    if (!ED_CHECK(m_loader))
        return;
    m_isReady = false;
    m_loader->Restart();
    if (force)
        LoadNow();
}

void CIGrTexture2dData::ApplyFlags(uint32_t flags)
{
    m_flags |= flags;
    if (!(m_flags & GR_TEX_RELOADABLE && m_flags & (GR_TEX_KEEP_SOURCE | GR_TEX_MODIFIABLE)))
        return;
    // One of those who loaded the file needs its pixels here.
    if (m_isValid && !m_levels && m_loader)
        Reload(false);
    m_flags &= ~GR_TEX_RELOADABLE;
}

bool CIGrTexture2dData::PrepareModify()
{
    if (m_users > 1)
        return false;
    WantPixels();
    m_isModified = true;
    // A later load of the file wants the file's pixels, not these.
    if (m_loader && m_loader->IsLoading())
        m_loader->LeaveCache();
    else
        DropLoader();
    return true;
}

CIGrTextureData* CIGrTexture2dData::Clone(uint32_t flags)
{
    if (!ED_CHECK(!(m_flags & GR_TEX_RELOADABLE)))
        return nullptr;
    WantPixels();
    auto* clone = new CIGrTexture2dData(flags);
    clone->m_isValid = m_isValid;
    if (IsIdle())
        clone->Apply(GrCopyChange{}, this);
    else
        clone->Enqueue(GrCopyChange{}, this);
    return clone;
}

// ---- What devices are told -----------------------------------------------------------------------------------------

void CIGrTexture2dData::MarkChanged()
{
    inChanged.Unlink();     // the device asks for the whole texture
    CIGrTextureData::MarkChanged();
}

void CIGrTexture2dData::AddChangedRect(const ImgRect& rect)
{
    if (m_isChanged)
        return;
    // For a rectangle, the device makes some of the small levels itself.
    if (!ImgMipCanGenerate(m_format))
        return MarkChanged();
    if (!inChanged.IsLinked())
    {
        changedRect = rect;
        Changed().Append(*this);
        return;
    }
    changedRect = {std::min(changedRect.x0, rect.x0), std::min(changedRect.y0, rect.y0),
                   std::max(changedRect.x1, rect.x1), std::max(changedRect.y1, rect.y1)};
}

void GrTextureFlushChanges()
{
    while (CIGrTexture2dData* data = Changed().PopFirst())
    {
        const ImgRect& rect = data->changedRect;
        GrIdTextureChanged(data->Id(), {static_cast<int32_t>(rect.x0), static_cast<int32_t>(rect.y0),
                                        static_cast<int32_t>(rect.x1), static_cast<int32_t>(rect.y1)});
    }
}

// ---- Changes that wait ---------------------------------------------------------------------------------------------

bool CIGrTexture2dData::CanRun(const CIGrTextureRequest* request) const
{
    if ((m_requests.IsEmpty() ? nullptr : m_requests.First()) != request)
        return false;
    return m_isReady || (request && request->target == this && std::holds_alternative<GrCopyChange>(request->change));
}

void CIGrTexture2dData::Change(const GrTextureChange& change, CIGrTexture2dData* source)
{
    if (source && source->m_isReady)
        source->WantPixels();     // the device may have them alone
    const bool needsTime = !std::holds_alternative<GrRemoveLevelChange>(change);
    if (CanRun(nullptr) && (!source || source->CanRun(nullptr)) && (!needsTime || HasTime()))
        Apply(change, source);
    else
        Enqueue(change, source);
    Validate();
}

void CIGrTexture2dData::Enqueue(const GrTextureChange& change, CIGrTexture2dData* source)
{
    auto* request = new CIGrTextureRequest{this, GrRef(source), change};
    for (CIGrTexture2dData* data : {this, source})
        if (data)
        {
            data->m_requests.Append(request);
            Pending().Append(*data);
        }
    MarkChanged();
}

void CIGrTexture2dData::Discard(CIGrTextureRequest* request)
{
    for (CIGrTexture2dData* data : {request->target, request->source.Get()})
        if (data)
        {
            Array<CIGrTextureRequest*>& queue = data->m_requests;
            queue.Remove(static_cast<size_t>(std::find(queue.begin(), queue.end(), request) - queue.begin()));
        }
    delete request;
}

void CIGrTexture2dData::OnUnused()
{
    // Nobody will see what the last requests do; one that feeds a texture in use stays, with those before it.
    while (!m_requests.IsEmpty())
    {
        CIGrTextureRequest* last = m_requests.Last();
        const CIGrTexture2dData& target = *last->target;
        if (&target != this && (target.m_users > 0 || target.m_requests.Last() != last))
            return;
        Discard(last);
    }
}

void CIGrTexture2dData::RunPending(bool force)
{
    if (m_requests.IsEmpty() || !CanRun(m_requests.First()) || !(force || HasTime()))
        return;
    const GrRef<CIGrTexture2dData> hold(this);
    while (!m_requests.IsEmpty() && (force || HasTime()))
    {
        CIGrTextureRequest* request = m_requests.First();
        const GrRef<CIGrTexture2dData> other(request->target == this ? request->source.Get() : request->target);
        if (other && !other->CanRun(request))
        {
            // The other has to come that far first, and may run this request on its way.
            if (force)
                other->FinishPending();
            if (!m_requests.IsEmpty() && m_requests.First() == request)
                break;
            continue;
        }
        request->target->Apply(request->change, request->source.Get());
        Discard(request);
        if (other)
            other->RunPending(force);
    }
    if (m_requests.IsEmpty())
        inPending.Unlink();
    Validate();
}

void CIGrTexture2dData::FinishPending()
{
    const GrRef<CIGrTexture2dData> hold(this);
    LoadNow();
    RunPending(true);
}

void GrTextureResetWork()
{
    s_work = 0;
}

void GrTextureSetWorkBudget(bool on)
{
    s_budget = on ? WORK_BUDGET : ~0u;
    GrTextureCache::SetHurry(!on);
}

void GrTextureRunAllPending()
{
    // Data that others hold up is tried first in the next frame.
    List<CIGrTexture2dData, &CIGrTexture2dData::inPending> blocked;
    while (CIGrTexture2dData* data = Pending().First())
    {
        const GrRef<CIGrTexture2dData> hold(data);
        data->RunPending(false);
        if (!HasTime())
            break;
        if (Pending().First() == data)
            blocked.Append(*data);
    }
    Pending().Splice(Pending().First(), blocked);
}

// ---- Changes -------------------------------------------------------------------------------------------------------

void CIGrTexture2dData::Apply(const GrTextureChange& change, CIGrTexture2dData* source)
{
    if (source)
        source->NoteRead();
    if (std::holds_alternative<GrCopyChange>(change))
        return CopyFrom(*source);
    if (!m_isValid)
        return;
    if (const auto* colors = std::get_if<GrColorChange>(&change))
        AdjustColors(*colors);
    else if (const auto* blt = std::get_if<GrBltChange>(&change))
        ProcessBlt(*blt, *source);
    else if (const auto* removal = std::get_if<GrRemoveLevelChange>(&change))
        ProcessRemoveLevel(removal->notify);
    else
        ApplyUnpack(std::get<ImgUnpackHalf>(change));
}

void CIGrTexture2dData::AdjustColors(const GrColorChange& change)
{
    if (!m_levels || !HasColorsToAdjust(m_format))
        return;
    ImgAdjMatrix matrix = ImgAdjMatrixIdentity();
    if (change.brightness != 0 || change.contrast != 1)
        ImgAdjMatrixBrightnessContrast(matrix, change.brightness, change.contrast);
    if (change.hue != 0 || change.saturation != 1 || change.value != 1)
        ImgAdjMatrixHueSaturationValue(matrix, change.hue, change.saturation, change.value);
    ImgAdjApply(View(), matrix);
    AddChangedRect(Whole());
    s_work += COLOR_WORK;
}

void CIGrTexture2dData::ApplyUnpack(ImgUnpackHalf half)
{
    if (!m_levels || (m_format != IMG_ARGB_8888 && m_format != IMG_DXT5))
        return;
    ImgUnpackApply(View(), half);
    AddChangedRect(Whole());
    s_work += COLOR_WORK;
}

void CIGrTexture2dData::ProcessRemoveLevel(bool notify)
{
    const ImgSize block = ImgFmtGetBlockSize(m_format);
    if (m_levelCount <= 1 || m_size.width == block.width || m_size.height == block.height)
        return LogPrintW(LOG_FAILURE, u"ProcessRemoveLevel(): Attempted to remove last level");
    --m_levelCount;
    m_size = ImgLevelSize(m_size, 1);
    if (m_levels)
        m_levels = ImgMemSetLevelCount(m_levels, m_format, m_size, m_levelCount);
    if (notify)
        MarkChanged();
}

void CIGrTexture2dData::CopyFrom(const CIGrTexture2dData& source)
{
    FreeLevels();
    ImgView from = source.View();
    m_isValid = source.m_isValid;
    s_copiedBytes -= std::exchange(m_copiedBytes, 0);
    const uint64_t bytes = from.levelCount ? ImgCalcLevelBytes(from.format, from.size, 0) : 0;
    uint8_t* block = GrTexturePlaceholder();
    const bool isTooLarge = source.m_filePixels > GR_MOST_CHANGED_PIXELS;     // it was loaded only to be shown
    if (isTooLarge || bytes > MOST_COPIED_BYTES - s_copiedBytes)
    {
        LogPrint(LOG_FAILURE, "A copy of a texture has no room beside the others");
        from = {&block, nullptr, GR_PLACEHOLDER_FORMAT, GR_PLACEHOLDER_SIZE, 1};
        m_isValid = false;
    }
    else
        s_copiedBytes += m_copiedBytes = bytes;
    m_size = from.size;
    m_format = from.format;
    m_levelCount = CountLevels(m_format, m_size, from.levels ? from.levelCount : 0, 0);
    if (from.levels)
        CopyLevels(from);
    m_isReady = true;
    MarkChanged();
}

bool CIGrTexture2dData::Replaces(const GrBltChange& change, const CIGrTexture2dData& source) const
{
    return m_levelCount > 0 && change.mode == IMG_BLT_REPLACE && !change.fromLevel && !change.at.x && !change.at.y &&
           source.m_levels && source.m_isValid && source.m_size == m_size && Clamp(change.rect, m_size) == Whole() &&
           ImgBltCanConvert(m_format, source.m_format, change.mode) &&
           (m_levelCount <= source.m_levelCount || ImgMipCanGenerate(m_format));
}

void CIGrTexture2dData::ProcessBlt(const GrBltChange& change, const CIGrTexture2dData& source)
{
    if (!ED_CHECK(m_isReady) || !ED_CHECK(source.m_isReady))
        return;
    // Whatever comes of the copy: others may copy from here afterwards.
    NeedLevels(Replaces(change, source) ? 0 : uint32_t{MEM_ZERO});
    if (!source.m_isValid || !ED_CHECK(source.m_levels))
        return;
    if (!m_levelCount || change.fromLevel >= source.m_levelCount)
        return LogPrintW(LOG_FAILURE, u"ProcessBlt(): Level offset beyond available level data");

    const ImgView from = LevelsFrom(source.View(), change.fromLevel);
    const ImgPoint at = {std::min(change.at.x, m_size.width), std::min(change.at.y, m_size.height)};
    ImgRect rect = Clamp(change.rect, from.size);
    // In 64 bits, as sums of the caller's numbers may not wrap.
    rect.x1 = static_cast<uint32_t>(std::min<uint64_t>(rect.x1, uint64_t(rect.x0) + m_size.width - at.x));
    rect.y1 = static_cast<uint32_t>(std::min<uint64_t>(rect.y1, uint64_t(rect.y0) + m_size.height - at.y));
    if (IsEmpty(rect))
        return LogPrintW(LOG_FAILURE, u"ProcessBlt(): Rectangle entirely outside bounds");

    const ImgRect target = {at.x, at.y, at.x + rect.x1 - rect.x0, at.y + rect.y1 - rect.y0};
    if (!IsInWholeBlocks(m_format, target) || !IsInWholeBlocks(m_format, rect) || !IsInWholeBlocks(from.format, rect) ||
        !IsInWholeBlocks(from.format, target))
        return;
    const uint32_t mode = ModeFor(m_format, change.mode);
    const uint32_t shared = std::min(m_levelCount, from.levelCount);
    const bool isWhole = from.size == m_size && rect.x1 - rect.x0 == m_size.width && rect.y1 - rect.y0 == m_size.height;
    const bool needsLevels = m_levelCount > (isWhole ? shared : 1);
    if (!ImgBltCanConvert(m_format, from.format, mode) || (needsLevels && !ImgMipCanGenerate(m_format)))
        return;

    if (isWhole)
    {
        ImgView to = View();
        to.levelCount = shared;
        ImgBltLevels(to, from, mode);
        if (shared < m_levelCount)
            ImgMipGenerate(View(), shared, m_levelCount);
    }
    else
        ImgBltRegion(View(), at, from, rect, mode);

    AddChangedRect(change.fromLevel ? Whole() : target);
    if (mode & IMG_BLT_BLEND)
        s_work += source.m_size.width > LARGE_SIDE || source.m_size.height > LARGE_SIDE ? LARGE_BLEND_WORK : BLEND_WORK;
}

void CIGrTexture2dData::BltPixels(ImgPoint at, const ImgView& image, const ImgRect& rect)
{
    if (!ED_CHECK(m_isReady))
        return;
    NeedLevels(MEM_ZERO);
    ImgBltRegion(View(), at, image, rect);
    AddChangedRect({at.x, at.y, at.x + rect.x1 - rect.x0, at.y + rect.y1 - rect.y0});
}
