// Not built yet.
#include "Ui/Game/Controls/GmIcons.h"

void GmTextureCacheAcquire()
{
}
void GmTextureCacheRelease()
{
}
void GmTextureCachePreloadList(std::span<const FileId>)
{
}
void GmTextureCacheTrim()
{
}

GmIconRef::GmIconRef(FileId)
{
}
GmIconRef::~GmIconRef() = default;

Owned<HGrTexture> GmIconRef::Texture() const
{
    return nullptr;
}
