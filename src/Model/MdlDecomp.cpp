// Not built yet.
#include "Model/MdlDecomp.h"

ModelExpanded ModelExpand(std::span<const uint8_t>, const char16_t*, const ModelFindAnimation&)
{
    return {};
}

bool ModelBloatFile(FileId, std::span<const uint8_t>, std::shared_ptr<ModelBloatState>*)
{
    return false;
}

bool ModelUnpackPictures(FileId)
{
    return false;
}
