// What models and composites ask the layers above: the loaded map, characters and items.
//
// Each layer fills in its procedures before it needs them. For a null one the neutral answer holds, so tools and tests show
// models without any of those layers.
#pragma once

#include "Base/rtl/Ids.h"
#include "Graphics/Core/GrHandle.h"

#include <vector>

// What a character that nobody plays looks like.
struct ModelCharacter
{
    FileId modelFile = FILE_ID_NONE;
    FileId skinFile = FILE_ID_NONE;
    uint32_t flags = 0;     // ModelCharacterFlags
};
enum ModelCharacterFlags : uint32_t
{
    MODEL_CHARACTER_COMPOSITE = 0x4,     // its geometry is put together from pieces
    MODEL_CHARACTER_RESTLESS = 0x8000
};

// How an item is shown.
struct ModelItem
{
    uint32_t id = 0;     // a model file; a composite id for ITEM_COMPOSITE
    uint8_t type = 0;
    uint8_t dyeSet = 0;
    uint16_t color = 0;
    uint32_t flags = 0;
};

struct ModelServices
{
    HGrTextureCube (*getMapCubeTexture)();     // a new handle to what surrounds the map; null without one

    ModelItem (*getItem)(ItemId item);
    ModelCharacter (*getDefinition)(uint32_t definition);
    ModelCharacter (*getAgentDefinition)(AgentId agent);
    uint32_t (*getAgentColor)(AgentId agent);     // hue, saturation, value, and the size in percent in the top byte
    std::vector<FileId> (*getAgentPieces)(AgentId agent);
    bool (*isInTown)();
};
extern ModelServices g_modelServices;
