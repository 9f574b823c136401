#include "Graphics/Image/GrImage.h"

#include "Base/Error/Check.h"

uint8_t** GrImageAlloc(ImgPixelFormat, ImgSize, uint32_t, uint32_t**)
{
    ED_NOT_IMPLEMENTED();
    return nullptr;
}
void GrImageFree(void*)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrImageCountLevels(ImgSize)
{
    ED_NOT_IMPLEMENTED();
    return 0;
}
void GrImageBlt(const ImgView&, const ImgView&, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrImageBltRect(const ImgView&, ImgPoint, const ImgView&, const ImgRect&, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrImageBuildMips(const ImgView&, uint32_t, uint32_t, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrImageResize(const ImgView&, const ImgView&, float)
{
    ED_NOT_IMPLEMENTED();
}
bool GrImageDecode(std::span<const uint8_t>, ImgView&, GrImageWant)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
bool GrImageLoadFile(const char16_t*, ImgView&, GrImageWant)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
bool GrImageLoadDds(std::span<const uint8_t>, ImgCube&)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
bool GrImageIsAtex(std::span<const uint8_t>, ImgView&)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
bool GrImageBloat(std::span<const uint8_t>, Array<uint8_t>&, ImgAtexBloatState**)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
void GrImageBloatCancel(ImgAtexBloatState**)
{
    ED_NOT_IMPLEMENTED();
}
bool GrImageEncode(Array<uint8_t>&, const char16_t*, const ImgView&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
bool GrImageSaveFile(const char16_t*, const ImgView&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return false;
}
