// Not built yet.
#include "Model/CpsApi.h"

constinit ModelServices g_modelServices = {};

void CompositeInitialize(FileId)
{
}

void CompositeShutdown()
{
}

CompositeMade<HCompositePlayer> CompositePlayerCreate(uint32_t, CompositeResolution, uint32_t, const Vec3&)
{
    return {};
}

CompositeMade<HComposite> CompositeCreateMonster(AgentId, uint32_t, const Vec3&)
{
    return {};
}

CompositeMade<HComposite> CompositeCreate(FileId, FileId, const Vec3&)
{
    return {};
}

void CompositePlayerSetCurrent(HCompositePlayer)
{
}

HModel CompositeGetModel(HComposite)
{
    return nullptr;
}

void CompositeProcessPending()
{
}

void CompositeSetSlotItem(HComposite, uint32_t, ItemId, uint32_t)
{
}

ItemId CompositeGetSlotItem(HComposite, uint32_t)
{
    return ItemId{};
}

HModel CompositeGetSlotModel(HComposite, uint32_t)
{
    return nullptr;
}

uint32_t CompositeGetSlotFlags(HComposite, uint32_t)
{
    return 0;
}

void CompositeRefreshItem(ItemId)
{
}

bool CompositePlayerSetAppearance(HCompositePlayer, uint32_t, float*)
{
    return false;
}

void CompositePlayerSetItem(HCompositePlayer, uint32_t, uint32_t, uint32_t)
{
}

void CompositePlayerClearItems(HCompositePlayer)
{
}

std::optional<CompositeItems> CompositePlayerGetItems(HCompositePlayer)
{
    return std::nullopt;
}

void CompositePlayerSetPartMasks(HCompositePlayer, const CompositePartMasks&)
{
}

void CompositePlayerSetEmblem(HCompositePlayer, const EmblemDesign&, uint32_t)
{
}

void CompositePlayerSetEmblemColor(HCompositePlayer, uint32_t)
{
}

void CompositePlayerClearEmblem(HCompositePlayer)
{
}

HGrTexture CompositeCreateEmblemTexture(CompositeResolution)
{
    return nullptr;
}

void CompositeApplyEmblemToModel(HGrTexture, CompositeResolution, const EmblemDesign*, uint32_t)
{
}

void CompositeSetNpcGeometry(HComposite, AgentId)
{
}

HModel CompositeCreateItemModel(ItemId, const Vec3&)
{
    return nullptr;
}

FileId CompositeGetItemGeometry(uint32_t)
{
    return FILE_ID_NONE;
}

HGrTexture LoadUiTexture(uint32_t, uint32_t, uint32_t, uint32_t)
{
    return nullptr;
}

HGrTexture CompositeLoadUiTexture(FileId)
{
    return nullptr;
}

HGrTexture ItemLoadUiTexture(ItemId)
{
    return nullptr;
}

HGrTexture ModelFileLoadUiTexture(uint32_t, uint32_t)
{
    return nullptr;
}

HGrTexture ModelFileLoadUiTextureDyed(uint32_t, uint32_t, uint32_t, uint32_t)
{
    return nullptr;
}

uint32_t CompositeGetClass(uint32_t)
{
    return COMPOSITE_CLASS_NONE;
}

bool CompositeIsItem(uint32_t)
{
    return false;
}

bool CompositeMatches(uint32_t, uint32_t, uint32_t)
{
    return false;
}

std::span<const uint16_t> CompositeGetList(uint32_t, uint32_t, uint32_t)
{
    return {};
}

void CompositeEnumManifestFiles(std::span<const uint32_t>, std::vector<FileId>&)
{
}

void CompositeEnumAllManifestFiles(std::vector<FileId>&)
{
}
