// Texture data: the pixels behind textures, and the id under which devices know them.
//
// Texture objects hold their data, and so do changes that are still to read it. Data without pixels shows the
// placeholder: it waits for its file, or its file is no texture.
#pragma once

#include "Graphics/Core/GrTexCube.h"
#include "Graphics/Core/GrTexInt.h"
#include "Graphics/Core/GrTexLoad.h"

#include <memory>
#include <variant>

// Of a file's picture that can be changed: our largest has half as many. To colour, mask and compress it takes time for
// each pixel, and many may show it, each in a colour of its own.
constexpr uint64_t GR_MOST_CHANGED_PIXELS = 1 << 20;

// Pixels as a device layer gets them.
struct GrTextureLevel
{
    uint8_t* pixels = nullptr;     // null: the placeholder stands for them
    ImgPixelFormat format = IMG_FORMAT_NONE;
    ImgSize size = {};
};

//     state       what holds                                                     which function leaves it
//     loading     not ready: devices get the placeholder, and changes wait       TakeFile, TakePlaceholder
//     whole       ready, with pixels                                             ReleaseSource and ReleaseUnread, if a
//                                                                                file has them, or a painter
//     released    ready, without pixels: the devices have them, or nobody        WantPixels, which makes them again
//                 needs them
//     failed      ready, but not valid: the placeholder's pixels, which no       none but a copy of other data
//                 change alters
//     empty       ready, with a size but no pixels, as a render target is        the first copy into it
class CIGrTextureData : public GrIdObject
{
public:
    virtual GrTextureKind GetKind() const = 0;
    uint32_t GetFlags() const { return m_flags; }
    virtual bool IsIdle() const { return m_isReady; }     // the pixels are final

    void AttachTexture(CIGrTexture& texture, bool exclusive);
    void DetachTexture(CIGrTexture& texture);
    CIGrTexture* Primary() const { return m_primary; }

    // What a device needs to make the texture; from now on it wants to hear of changes.
    DdiTextureInfo GetInfo();
    ImgPixelFormat GetFormat();

    // Called when a device has the pixels.
    virtual void ReleaseSource() {}

    // Whether the data may be changed where it is; else the texture needs a clone.
    virtual bool PrepareModify() { return false; }
    virtual CIGrTextureData* Clone(uint32_t flags);
    virtual void FinishPending() {}
    virtual bool Save(const char16_t*) { return false; }

    // --- Loading ---
    void SetLoader(std::unique_ptr<CIGrTextureLoader> loader);
    void DropLoader() { m_loader.reset(); }
    virtual void ApplyFlags(uint32_t flags) { m_flags |= flags; }
    virtual GrLoadError TakeFile(std::span<const uint8_t> bytes) = 0;
    void TakePlaceholder();

protected:
    explicit CIGrTextureData(uint32_t flags);
    ~CIGrTextureData() override;

    virtual bool HasPixels() const = 0;
    virtual void SetPlaceholder() = 0;
    virtual void WantPixels() {}     // asks for the pixels of a reloadable texture again
    virtual void OnUnused() {}       // the last texture has gone

    // Whether devices take the size as it is, without pixels.
    bool IsShown() const { return HasPixels() || m_flags & GR_TEX_RENDER_TARGET; }

    // True when it completed a load.
    bool LoadNow();

    // What is wrong with an image from a file. What is right counts among all of them until the data ends.
    GrLoadError JudgeFile(ImgSize size, uint32_t faces = 1);

    // How many levels an image of the size gets when so many are wanted, and so many given.
    uint32_t CountLevels(ImgPixelFormat format, ImgSize size, uint32_t given, uint32_t wanted) const;

    // Devices drop the texture, and make it anew when they need it.
    virtual void MarkChanged();

    std::unique_ptr<CIGrTextureLoader> m_loader;
    uint32_t m_flags;
    ImgPixelFormat m_format = IMG_FORMAT_NONE;
    ImgSize m_size = {};
    uint32_t m_levelCount = 0;
    uint32_t m_users = 0;     // textures that show the data
    CIGrTexture* m_primary = nullptr;
    uint64_t m_filePixels = 0;     // of its file's image
    bool m_isReady = false;        // the pixels are there, or left on purpose
    bool m_isChanged = false;      // until a device asks
    bool m_isValid = true;         // false once a load failed: changes then do nothing
};

// ---- Changes -------------------------------------------------------------------------------------------------------

struct GrBltChange
{
    ImgPoint at;
    ImgRect rect;
    uint32_t fromLevel;
    uint32_t mode;     // ImgBltMode
};
struct GrCopyChange
{
};
struct GrRemoveLevelChange
{
    bool notify;
};
using GrTextureChange = std::variant<GrColorChange, GrBltChange, GrCopyChange, GrRemoveLevelChange, ImgUnpackHalf>;

// A change that waits. It stands in the queues of its target and of its source, and each runs its queue in order.
struct CIGrTextureRequest
{
    class CIGrTexture2dData* target;
    GrRef<CIGrTexture2dData> source;     // may be null
    GrTextureChange change;
};

class CIGrTexture2dData final : public CIGrTextureData
{
public:
    explicit CIGrTexture2dData(uint32_t flags);

    // Takes the image over when it may and can, else copies it. Without levels it gives only size and format.
    void SetData(const ImgView& image, uint32_t wantedLevels, bool take);
    void SetPainter(GrTexturePaint paint);
    void SetRenderTargetSize(ImgSize size, ImgPixelFormat format);

    GrTextureKind GetKind() const override { return GrTextureKind::FLAT; }
    bool IsIdle() const override { return m_isReady && m_requests.IsEmpty(); }
    void ReleaseSource() override;
    bool PrepareModify() override;
    CIGrTextureData* Clone(uint32_t flags) override;
    void FinishPending() override;
    bool Save(const char16_t* fileName) override;
    void ApplyFlags(uint32_t flags) override;
    GrLoadError TakeFile(std::span<const uint8_t> bytes) override;

    GrTextureLevel GetLevel(uint32_t level);
    ImgView GetLevels();     // without levels, those are null
    uint32_t LevelCount() const { return m_levelCount; }

    // Makes the change now, or puts it off until the data and the source are ready and there is time.
    void Change(const GrTextureChange& change, CIGrTexture2dData* source);

    // Copies an image's rectangle, at once.
    void BltPixels(ImgPoint at, const ImgView& image, const ImgRect& rect);

    // Runs the changes that wait, in order; forced, it does so without regard to time, and completes loads for it.
    void RunPending(bool force);

    // Frees what only others are made from, when none has been for a while. Once a frame.
    static void ReleaseUnread(TimeMs now);

    // --- For the module's lists ---
    ListLink inPending;
    ListLink inChanged;
    ListLink inRead;
    ImgRect changedRect = {};

private:
    ~CIGrTexture2dData() override;

    bool HasPixels() const override { return m_levels; }
    void SetPlaceholder() override;
    void WantPixels() override;
    void OnUnused() override;
    void MarkChanged() override;
    void AddChangedRect(const ImgRect& rect);

    // Called after each change: fails a check when the data's parts don't fit together.
    void Validate() const;

    ImgView View() const { return {m_levels, nullptr, m_format, m_size, m_levelCount}; }
    ImgRect Whole() const { return {0, 0, m_size.width, m_size.height}; }
    void FreeLevels();
    void NeedLevels(uint32_t memFlags);
    void NoteRead();
    void CopyLevels(const ImgView& from);
    void Reload(bool force);

    bool CanRun(const CIGrTextureRequest* request) const;
    void Enqueue(const GrTextureChange& change, CIGrTexture2dData* source);
    void Discard(CIGrTextureRequest* request);

    void Apply(const GrTextureChange& change, CIGrTexture2dData* source);
    void AdjustColors(const GrColorChange& change);
    void ApplyUnpack(ImgUnpackHalf half);
    void ProcessRemoveLevel(bool notify);
    void ProcessBlt(const GrBltChange& change, const CIGrTexture2dData& source);
    bool Replaces(const GrBltChange& change, const CIGrTexture2dData& source) const;     // all pixels
    void CopyFrom(const CIGrTexture2dData& source);

    uint8_t** m_levels = nullptr;
    GrTexturePaint m_paint;        // in place of a file
    bool m_isModified = false;     // else they are those of the file, if there is one
    uint64_t m_copiedBytes = 0;
    TimeMs m_lastRead = 0;
    Array<CIGrTextureRequest*> m_requests;     // both as their target and as their source
};

// Runs the changes that wait as far as there is time, once a frame.
void GrTextureRunAllPending();

// The 4 x 4 block that stands for missing pixels: transparent black.
constexpr ImgSize GR_PLACEHOLDER_SIZE = {4, 4};
constexpr ImgPixelFormat GR_PLACEHOLDER_FORMAT = IMG_DXT1;
uint8_t* GrTexturePlaceholder();

// Copies a level into a device's memory, or the placeholder in its place.
void GrTextureCopyLevel(void* pixels, const DdiLevelTarget& target, const GrTextureLevel& level);

// Whether an image may become a texture; a failed check, if not.
bool GrTextureCheckImage(ImgPixelFormat format, ImgSize size, uint32_t levelCount);

// A texture object for data that was loaded: the one that all loads share, unless each is to have its own.
GrRef<CIGrTexture> GrTextureForLoad(CIGrTextureData& data, uint32_t flags);
