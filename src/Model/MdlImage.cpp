#include "Model/MdlImage.h"

#include "Graphics/Core/GrTex.h"
#include "Graphics/Image/GrImage.h"
#include "Model/MdlChunks.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlInt.h"

namespace
{
HGrTexture LoadStream(FileId file, MdlStream stream, uint32_t flags)
{
    return FileArchiveFindStream(nullptr, file, stream) ? GrTextureLoad({file, stream}, flags) : nullptr;
}

// A model beside the archive holds its picture in a chunk.
HGrTexture LoadChunk(const char16_t* path, uint32_t flags)
{
    const FileContent file(path);
    if (!MdlIsModelType(RiffGetFileType(file.Bytes())))
        return nullptr;
    MdlChunks chunks(file.Bytes());
    const std::span<const uint8_t> chunk = chunks.Get(MDL_COMPACT_PICTURE);
    const std::span<const uint8_t> picture = ModelGetPictureFile(chunk);
    if (picture.size() == chunk.size())     // it lacks the header
        return nullptr;
    ImgView image;
    return GrImageDecode(picture, image) ? GrTextureCreate(image, flags | GR_TEX_TAKE_PIXELS)
                                         : ModelCreateWhiteTexture(flags);
}
}

ModelUiImages ModelLoadUiImages(const FileRef& model, uint32_t pictureFlags, uint32_t maskFlags)
{
    ModelUiImages images;
    if (model.path)
        images.picture.reset(LoadChunk(model.path, pictureFlags));
    else if (FileArchiveFindStream(nullptr, model.id, MDL_STREAM_PICTURE) || IMdlDecompUnpackUiImpostor(model.id))
    {
        images.picture.reset(LoadStream(model.id, MDL_STREAM_PICTURE, pictureFlags));
        images.mask.reset(LoadStream(model.id, MDL_STREAM_PICTURE_MASK, maskFlags));
    }
    return images;
}
