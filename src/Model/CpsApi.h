// Composites: models that show what somebody wears.
//
// A player's composite is one skeleton whose pieces and textures are put together from appearance, clothes and dyes;
// weapons are linked to its hands. Changes only mark what is to be made anew: CompositeProcessPending does it, once a
// frame. Where a call takes no composite, or a null one, it means the current one: the player's own character. Game thread
// only. Whoever gets a handle closes it.
#pragma once

#include "Base/rtl/Ids.h"
#include "Messages/ItemFlags.h"
#include "Model/ModelApi.h"
#include "Model/ModelServices.h"

template <>
struct HandleTo<class CIComposite>
{
};
template <>
struct HandleTo<class CICompositePlayer> : HandleTo<CIComposite>
{
};
using HComposite = HandleTo<CIComposite>*;
using HCompositePlayer = HandleTo<CICompositePlayer>*;
constexpr uint32_t COMPOSITE_KEY = HandleKey("comp");

// --- Start and end of the program ---

void CompositeInitialize(FileId dataFile);     // ends the program when the file is missing or damaged
void CompositeShutdown();

// --- Creation ---

template <typename Handle>
struct CompositeMade
{
    Owned<Handle> composite;
    Owned<HModel> model;
    float scale = 1;
};

enum CompositePlayerFlags : uint32_t
{
    COMPOSITE_OTHER_SKELETON = 0x1,     // with the movements of the screens before the game
    COMPOSITE_FULL_DETAIL = 0x2,
    COMPOSITE_LOADED_ITEMS = 0x4,     // what is held shows only when it has been loaded
    COMPOSITE_ONE_OF_MANY = 0x8       // less detailed where there are many already, and not seen among too many
};
enum class CompositeResolution : uint32_t
{
    FULL = 0,
    HALF = 1
};
// The appearance is a character's data word (CharData.h). What the archive lacks is replaced, with a line in the log.
CompositeMade<HCompositePlayer> CompositePlayerCreate(uint32_t flags, CompositeResolution resolution,
                                                      uint32_t appearance, const Vec3& position);
CompositeMade<HComposite> CompositeCreateMonster(AgentId agent, uint32_t definition, const Vec3& position);
CompositeMade<HComposite> CompositeCreate(FileId model, FileId geometry, const Vec3& position);     // geometry: or none

void CompositePlayerSetCurrent(HCompositePlayer composite);     // null: none
HModel CompositeGetModel(HComposite composite);
void CompositeProcessPending();

// --- Equipment ---

constexpr uint32_t COMPOSITE_EQUIPMENT_SLOTS = 9;     // two hands, five pieces of armour, costume, costume for the head

void CompositeSetSlotItem(HComposite composite, uint32_t slot, ItemId item, uint32_t dye = 0);     // ItemId{}: empty
ItemId CompositeGetSlotItem(HComposite composite, uint32_t slot);
HModel CompositeGetSlotModel(HComposite composite, uint32_t slot);       // null for what isn't held
uint32_t CompositeGetSlotFlags(HComposite composite, uint32_t slot);     // ModelGetFileFlags of what is there

// An item has changed: all who show it show it anew.
void CompositeRefreshItem(ItemId item);

// --- A player's look ---

// False when it takes another composite: profession, body set and sex stay.
bool CompositePlayerSetAppearance(HCompositePlayer composite, uint32_t appearance, float* scale = nullptr);

void CompositePlayerSetItem(HCompositePlayer composite, uint32_t compositeId, uint32_t color, uint32_t dyeSet);
void CompositePlayerClearItems(HCompositePlayer composite);

// What a character looks like and wears, as servers know it too.
struct CompositeItems
{
    static constexpr uint32_t MOST = 5;

    uint32_t appearance;
    uint32_t count;
    std::array<uint32_t, MOST> compositeIds;
    std::array<uint32_t, MOST> colors;
    std::array<uint32_t, MOST> dyeSets;
};
static_assert(sizeof(CompositeItems) == 68);
std::optional<CompositeItems> CompositePlayerGetItems(HCompositePlayer composite);

// Masks of components: those of the body, and those worn over them.
struct CompositePartMasks
{
    uint32_t showBase = 0;
    uint32_t hideBase = 0;
    uint32_t showItems = 0;
    uint32_t hideItems = 0;
};
void CompositePlayerSetPartMasks(HCompositePlayer composite, const CompositePartMasks& masks);

// --- Emblems ---

struct EmblemDesign
{
    uint32_t background;     // dyes
    uint32_t patternColor;
    uint32_t designColor;
    uint32_t shape;
    uint32_t pattern;
    uint32_t design;
    uint32_t border;     // 0: none
};
static_assert(sizeof(EmblemDesign) == 28);

// A team's colour, if it isn't 0, replaces that of the design.
void CompositePlayerSetEmblem(HCompositePlayer composite, const EmblemDesign& design, uint32_t teamColor);
void CompositePlayerSetEmblemColor(HCompositePlayer composite, uint32_t teamColor);
void CompositePlayerClearEmblem(HCompositePlayer composite);

HGrTexture CompositeCreateEmblemTexture(CompositeResolution resolution);
void CompositeApplyEmblemToModel(HGrTexture texture, CompositeResolution resolution, const EmblemDesign* design,
                                 uint32_t teamColor);

// --- Creatures ---

void CompositeSetNpcGeometry(HComposite composite, AgentId agent);     // from the pieces that its definition names

// --- Models and pictures of items ---

HModel CompositeCreateItemModel(ItemId item, const Vec3& position);
FileId CompositeGetItemGeometry(uint32_t compositeId);     // as the current composite would wear it

// Never null. The number is that of a model file, or with ITEM_COMPOSITE a composite id.
HGrTexture LoadUiTexture(uint32_t id, uint32_t itemFlags, uint32_t color, uint32_t dyeSet);
HGrTexture CompositeLoadUiTexture(FileId modelFile);
HGrTexture ItemLoadUiTexture(ItemId item);
HGrTexture ModelFileLoadUiTexture(uint32_t id, uint32_t itemFlags);
HGrTexture ModelFileLoadUiTextureDyed(uint32_t id, uint32_t itemFlags, uint32_t color, uint32_t dyeSet);

// --- What there is ---

constexpr uint32_t COMPOSITE_CLASS_NONE = 20;
uint32_t CompositeGetClass(uint32_t compositeId);
bool CompositeIsItem(uint32_t compositeId);
bool CompositeMatches(uint32_t compositeId, ProfessionId profession, uint32_t compositeClass);

// The ids that a character of this kind can choose from.
std::span<const uint16_t> CompositeGetList(uint32_t kind, uint32_t bodySet, ProfessionId profession);

// Append the files that composites need.
void CompositeEnumManifestFiles(std::span<const uint32_t> compositeIds, std::vector<FileId>& files);
void CompositeEnumAllManifestFiles(std::vector<FileId>& files);
