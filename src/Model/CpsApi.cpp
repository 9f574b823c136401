#include "Model/CpsApi.h"

#include "Base/rtl/Log.h"
#include "Graphics/Core/GrBuild.h"
#include "Model/CpsCrowd.h"
#include "Model/CpsInt.h"
#include "Model/MdlImage.h"
#include "Platform/Main/MainCli.h"
#include "Text/Const/ConstItemColor.h"

#include <algorithm>

constinit ModelServices g_modelServices = {};

namespace
{
constexpr uint32_t IMAGE_FLAGS = GR_TEX_MODIFIABLE | GR_TEX_ONE_LEVEL | GR_TEX_FULL_DETAIL;
constexpr FileId DEFAULT_IMAGE{54560}, DEFAULT_IMAGE_MASK{54561};     // of what has none
constexpr ImgSize IMAGE_SIZE = {64, 64};

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.loadComposites = CompositeInitialize;
    g_mainServices.releaseComposites = CompositeShutdown;
    return true;
}();

GrRef<CICompositePlayer>& Current()
{
    static GrRef<CICompositePlayer>& current = *new GrRef<CICompositePlayer>;     // outlives all handles
    return current;
}

// Null, after a failed check, for what is no composite.
CIComposite* Get(HComposite handle)
{
    CIComposite* composite = HandleGetObject(handle, COMPOSITE_KEY);
    return ED_CHECK(composite) ? composite : nullptr;
}
CICompositePlayer* GetPlayer(HCompositePlayer handle)
{
    CICompositePlayer* composite = HandleGetObject(handle, COMPOSITE_KEY);
    return ED_CHECK(composite) ? composite : nullptr;
}
CICompositePlayer* GetPlayerOrCurrent(HCompositePlayer handle)
{
    return handle ? GetPlayer(handle) : Current().Get();
}

bool IsSlot(uint32_t slot)
{
    return ED_CHECK(slot < COMPOSITE_EQUIPMENT_SLOTS);
}

ModelItem GetItem(ItemId item)
{
    return ED_CHECK(item != ItemId{}) && g_modelServices.getItem ? g_modelServices.getItem(item) : ModelItem{};
}
}

// ---- Start and end ----------------------------------------------------------------------------------------------------

void CompositeInitialize(FileId dataFile)
{
    CompositeDataLoad(dataFile);
    // Nearly any file can be read as such data.
    if (!CompositeDataGetTable().empty() && !CICompositePlayer::HasBodies())
        CompositeDataDrop(dataFile);
}

void CompositeShutdown()
{
    CompositeCachesFlush();
    Current() = {};
}

// ---- Creation ---------------------------------------------------------------------------------------------------------

CompositeMade<HCompositePlayer> CompositePlayerCreate(uint32_t flags, CompositeResolution resolution,
                                                      uint32_t appearance, const Vec3& position)
{
    CompositeMade<HCompositePlayer> made;
    if (CICompositePlayer* composite = CICompositePlayer::Make(flags, resolution, appearance, position))
    {
        made.composite.reset(HandleCreate(composite, "HCompositePlayer", COMPOSITE_KEY));
        made.model.reset(HandleDuplicate(composite->GetModel()));
        made.scale = ModelGetScale(composite->GetModel());
    }
    return made;
}

CompositeMade<HComposite> CompositeCreateMonster(AgentId agent, uint32_t definition, const Vec3& position)
{
    return CompositeMakeMonster(agent, definition, position);
}

CompositeMade<HComposite> CompositeCreate(FileId model, FileId geometry, const Vec3& position)
{
    return CompositeMakeStatic(model, geometry, position);
}

void CompositePlayerSetCurrent(HCompositePlayer composite)
{
    Current() = GrRef<CICompositePlayer>(composite ? GetPlayer(composite) : nullptr);
}

bool CompositePlayerIsDressed(HCompositePlayer handle)
{
    const CICompositePlayer* composite = GetPlayer(handle);
    return composite && composite->IsDressed();
}

HModel CompositeGetModel(HComposite handle)
{
    const CIComposite* composite = Get(handle);
    return composite ? HandleDuplicate(composite->GetModel()) : nullptr;
}

// ---- Equipment --------------------------------------------------------------------------------------------------------

void CompositeSetSlotItem(HComposite handle, uint32_t slot, ItemId item, uint32_t dye)
{
    if (CIComposite* composite = Get(handle))
        composite->SetSlotItem(slot, item, dye);
}

ItemId CompositeGetSlotItem(HComposite handle, uint32_t slot)
{
    const CIComposite* composite = Get(handle);
    return composite && IsSlot(slot) ? composite->GetSlotItem(slot) : ItemId{};
}

HModel CompositeGetSlotModel(HComposite handle, uint32_t slot)
{
    const CIComposite* composite = Get(handle);
    return composite && IsSlot(slot) ? composite->GetSlotModel(slot) : nullptr;
}

uint32_t CompositeGetSlotFlags(HComposite handle, uint32_t slot)
{
    const CIComposite* composite = Get(handle);
    return composite && IsSlot(slot) ? composite->GetItemClassFlags(slot) : 0;
}

// ---- A player's look --------------------------------------------------------------------------------------------------

bool CompositePlayerSetAppearance(HCompositePlayer handle, uint32_t appearance, float* scale)
{
    CICompositePlayer* composite = GetPlayerOrCurrent(handle);
    if (!ED_CHECK(composite))
        return false;
    const bool isApplied = composite->SetAppearance(appearance);
    if (scale)
        *scale = ModelGetScale(composite->GetModel());
    return isApplied;
}

void CompositePlayerSetItem(HCompositePlayer handle, uint32_t compositeId, uint32_t color, uint32_t dyeSet)
{
    CICompositePlayer* composite = GetPlayerOrCurrent(handle);
    if (ED_CHECK(compositeId) && composite)
        composite->SetItem({compositeId, 0, static_cast<uint8_t>(dyeSet), static_cast<uint16_t>(color),
                            dyeSet ? uint32_t{ITEM_DYED} : 0});
}

void CompositePlayerClearItems(HCompositePlayer handle)
{
    if (CICompositePlayer* composite = GetPlayerOrCurrent(handle))
        composite->ClearItems();
}

std::optional<CompositeItems> CompositePlayerGetItems(HCompositePlayer handle)
{
    const CICompositePlayer* composite = GetPlayerOrCurrent(handle);
    return composite ? std::optional(composite->GetItems()) : std::nullopt;
}

void CompositePlayerSetPartMasks(HCompositePlayer handle, const CompositePartMasks& masks)
{
    if (CICompositePlayer* composite = GetPlayer(handle))
        composite->SetPartMasks(masks);
}

// ---- Emblems ----------------------------------------------------------------------------------------------------------

void CompositePlayerSetEmblem(HCompositePlayer handle, const EmblemDesign& design, uint32_t teamColor)
{
    if (CICompositePlayer* composite = GetPlayer(handle))
        composite->SetEmblem(teamColor, &design);
}

void CompositePlayerSetEmblemColor(HCompositePlayer handle, uint32_t teamColor)
{
    CICompositePlayer* composite = GetPlayer(handle);
    if (composite && ED_CHECK(teamColor))
        composite->SetEmblem(teamColor, nullptr);
}

void CompositePlayerClearEmblem(HCompositePlayer handle)
{
    if (CICompositePlayer* composite = GetPlayer(handle))
        composite->ClearEmblem();
}

HGrTexture CompositeCreateEmblemTexture(CompositeResolution resolution)
{
    return CompositeCreateTarget(COMPOSITE_TARGET_EMBLEM, resolution, GR_TEX_MODIFIABLE);
}

void CompositeApplyEmblemToModel(HGrTexture texture, CompositeResolution resolution, const EmblemDesign* design,
                                 uint32_t teamColor)
{
    CompositeBlitEmblem(texture, resolution, teamColor, design);
}

// ---- Models and pictures of items ---------------------------------------------------------------------------------------

HModel CompositeCreateItemModel(ItemId id, const Vec3& position)
{
    const ModelItem item = GetItem(id);
    return ED_CHECK(item.flags & ITEM_COMPOSITE) ? CICompositePlayer::CreateItemModel(Current().Get(), item, position)
                                                 : nullptr;
}

FileId CompositeGetItemGeometry(uint32_t compositeId)
{
    return CICompositePlayer::GetCompositeGeometry(compositeId, Current().Get());
}

HGrTexture LoadUiTexture(uint32_t id, uint32_t itemFlags, uint32_t color, uint32_t dyeSet)
{
    const FileId file =
        itemFlags & ITEM_COMPOSITE ? CICompositePlayer::GetCompositeGeometry(id, Current().Get()) : FileId{id};
    if (file == FILE_ID_NONE)
    {
        LogPrint(LOG_FAILURE, "LoadUiTexture(): Composite %u does not have geometry.", id);
        return GrBuildColorTexture(0xFFFFFFFF);
    }
    auto [picture, mask] = ModelLoadUiImages(file, IMAGE_FLAGS, GR_TEX_KEEP_SOURCE);
    if (!picture)
    {
        LogPrint(LOG_FAILURE, "LoadUiTexture(): Model (fileId = 0x%x) missing ui texture.", IdNumber(file));
        picture.reset(GrTextureLoad(DEFAULT_IMAGE, IMAGE_FLAGS));
        mask.reset(GrTextureLoad(DEFAULT_IMAGE_MASK, IMAGE_FLAGS));
    }
    if (!mask || ConstItemColorIsNeutral(color, itemFlags))
        return picture.release();

    // Only what is shown: a file's picture may be larger.
    const Owned<HGrTexture> colored(GrTextureCreateEmpty(IMG_DXT5, IMAGE_SIZE, 0, IMAGE_FLAGS));
    GrTextureBlt(colored.get(), {0, 0}, picture.get());
    CompositeAdjustColors(colored.get(), ConstItemColorDecodeAny(color, itemFlags, dyeSet));
    GrTextureBlt(colored.get(), {0, 0}, mask.get(), IMG_BLT_KEEP_COLOR);
    const HGrTexture result = GrTextureCreateEmpty(IMG_DXT3, IMAGE_SIZE, 0, IMAGE_FLAGS);
    GrTextureBlt(result, {0, 0}, picture.get());
    GrTextureBlt(result, {0, 0}, colored.get(), IMG_BLT_BLEND | IMG_BLT_KEEP_ALPHA);
    return result;
}

HGrTexture CompositeLoadUiTexture(FileId modelFile)
{
    return ED_CHECK(modelFile != FILE_ID_NONE) ? LoadUiTexture(IdNumber(modelFile), ITEM_DYED, 0, 0) : nullptr;
}

HGrTexture ItemLoadUiTexture(ItemId id)
{
    const ModelItem item = GetItem(id);
    return LoadUiTexture(item.id, item.flags, item.color, item.dyeSet);
}

HGrTexture ModelFileLoadUiTexture(uint32_t id, uint32_t itemFlags)
{
    return ModelFileLoadUiTextureDyed(id, itemFlags | ITEM_DYED, 0, 0);
}

HGrTexture ModelFileLoadUiTextureDyed(uint32_t id, uint32_t itemFlags, uint32_t color, uint32_t dyeSet)
{
    return ED_CHECK(id || !(itemFlags & ITEM_COMPOSITE)) ? LoadUiTexture(id, itemFlags, color, dyeSet) : nullptr;
}

// ---- What there is ------------------------------------------------------------------------------------------------------

uint32_t CompositeGetClass(uint32_t compositeId)
{
    const CompositeEntry* entry = CompositeDataGetEntry(compositeId);
    return entry ? entry->Class() : COMPOSITE_CLASS_NONE;
}

bool CompositeIsItem(uint32_t compositeId)
{
    const CompositeEntry* entry = CompositeDataGetEntry(compositeId);
    return entry && entry->IsItem();
}

bool CompositeMatches(uint32_t compositeId, ProfessionId profession, uint32_t compositeClass)
{
    const CompositeEntry* entry = CompositeDataGetEntry(compositeId);
    return entry && entry->Profession() == profession && entry->Class() == compositeClass;
}

std::span<const uint16_t> CompositeGetList(uint32_t kind, uint32_t bodySet, ProfessionId profession)
{
    return CompositeDataGetList(kind, bodySet, profession);
}

void CompositeEnumManifestFiles(std::span<const uint32_t> compositeIds, std::vector<FileId>& files)
{
    for (const uint32_t id : compositeIds)
    {
        if (!CompositeIsItem(id))
            LogPrint(LOG_INFO, "Non-item composite %u requested for manifest", id);
        if (const CompositeEntry* entry = CompositeDataGetEntry(id))
            CompositeAppendEntryFiles(*entry, CompositeResolution::FULL, files);
    }
}

void CompositeEnumAllManifestFiles(std::vector<FileId>& files)
{
    std::vector<FileId> all;
    const std::span<const CompositeEntry> entries = CompositeDataGetTable();
    for (size_t id = 1; id < entries.size(); ++id)
        CompositeAppendEntryFiles(entries[id], CompositeResolution::HALF, all);
    std::ranges::sort(all);
    all.erase(std::ranges::unique(all).begin(), all.end());     // most share their textures
    files.insert(files.end(), all.begin(), all.end());
}
