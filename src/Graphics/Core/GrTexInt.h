// Textures, as the other modules of the core see them.
//
// Materials, models and frames hold texture objects; the objects show texture data, which has the pixels and the id.
// Several objects may share data. When one of them is about to change, it gets data of its own, and with it a new id:
// whoever keeps ids compares GrTextureGetCloneCount and asks again.
#pragma once

#include "Graphics/Core/GrRef.h"
#include "Graphics/Core/GrTexSheet.h"
#include "Graphics/Core/grint.h"

class CIGrTextureData;

// Called when the texture ends.
using GrTextureReleaseProc = void (*)(CIGrTexture& texture, void* context);

class CIGrTexture final : public HandleObject
{
public:
    // The exclusive texture is the one that further loads of the same file share.
    CIGrTexture(CIGrTextureData& data, bool exclusive);

    CIGrTextureData& Data() const { return *m_data; }
    void SetReleaseCallback(GrTextureReleaseProc proc, void* context);

    // Before a change: data of its own, if others use it too. False when the kind of texture can't change.
    bool MakePrivate();

private:
    ~CIGrTexture() override;

    CIGrTextureData* m_data;
    GrTextureReleaseProc m_onRelease = nullptr;
    void* m_context = nullptr;
};

uint32_t GrTextureGetId(CIGrTexture& texture);     // GR_ID_TEXTURE
GrTextureKind GrTextureGetKind(CIGrTexture& texture);
bool GrTextureIsIdle(CIGrTexture& texture);     // its pixels are final
void GrTextureFinishPending(CIGrTexture& texture);
uint32_t GrTextureGetCloneCount();

// The object behind a handle; null, and a failed check, for a dead one.
CIGrTexture* GrTextureFromHandle(HGrTexture texture);

// As GrTextureCreate, but without a handle.
GrRef<CIGrTexture> IGrTextureCreate(const ImgView& image, uint32_t flags = 0);

// --- Sheets without a handle, for fonts ---

class CIGrTextureSheet;
CIGrTextureSheet* GrTextureSheetCreateObject(ImgSize size, ImgPixelFormat format, uint32_t flags);     // one reference
void GrTextureSheetRelease(CIGrTextureSheet* sheet);

// Copies the image's upper left part into a new rectangle of that size, which the texture gives back when it ends.
// Null when there is no room.
GrRef<CIGrTexture> GrTextureSheetUpload(CIGrTextureSheet& sheet, ImgSize size, const ImgView& image, ImgRect& rect);
