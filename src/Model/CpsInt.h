// What the modules of composites share with each other only: the data, the textures, and what all composites have in common.
#pragma once

#include "Base/rtl/Color.h"
#include "Base/rtl/List.h"
#include "Graphics/Core/GrRef.h"
#include "Graphics/Core/GrTex.h"
#include "Model/CpsApi.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstComposite.h"

constexpr uint32_t MALE = 0, FEMALE = 1;

// --- CpsData: composite ids, each a part that composites are made of ---

// The lists to choose from. Those of items aren't lists; their classes come after these.
enum CompositeList : uint32_t
{
    COMPOSITE_LIST_SKELETON = 1,
    COMPOSITE_LIST_OTHER_SKELETON = 2,
    COMPOSITE_LIST_CHEST = 3,
    COMPOSITE_LIST_FEET = 4,
    COMPOSITE_LIST_HANDS = 5,
    COMPOSITE_LIST_LEGS = 6,
    COMPOSITE_LIST_EMBLEM = 9,
    COMPOSITE_LIST_FACE = 10,     // of women; those of men follow
    COMPOSITE_LIST_HAIR = 12      // of women; those of men follow
};
constexpr uint32_t COMPOSITE_LISTS = 20;

constexpr uint32_t COMPOSITE_FIELDS = 11;
constexpr uint32_t COMPOSITE_TEXTURE_FIELDS = 4;     // they follow the geometry of each sex
constexpr uint32_t COMPOSITE_FIELD_EITHER = 10;      // a geometry for both
constexpr uint32_t CompositeFieldOf(uint32_t sex)
{
    return sex == FEMALE ? 5 : 0;
}

enum CompositeHeader : uint32_t
{
    COMPOSITE_COLOR_ALL = 0x800,     // its skin takes the colour as a whole, without a mask
    COMPOSITE_ADDITIVE = 0x4000,     // worn over the body's own part, not in its place
    COMPOSITE_UNRELEASED = 0x20000
};
struct CompositeEntry
{
    uint32_t header = 0;
    std::array<FileId, COMPOSITE_FIELDS> files = {};

    uint32_t Class() const { return header >> 22; }
    ProfessionId Profession() const { return ProfessionId{header >> 18 & 15}; }
    bool IsItem() const { return Class() >= 14; }
};

struct CompositeData
{
    struct Lists     // of a body set
    {
        struct Range
        {
            uint32_t first;     // of ids
            uint32_t count;
        };
        std::array<Range, PROFESSION_COUNT * COMPOSITE_LISTS> ranges;
    };
    std::vector<uint16_t> ids;
    std::vector<Lists> sets;
    std::vector<CompositeEntry> entries;     // by composite id; 0 is none
};
std::optional<CompositeData> CompositeDataParse(std::span<const uint8_t> bytes);

void CompositeDataLoad(FileId file);     // there is none when it can't
void CompositeDataDrop(FileId file);     // it is of no use: the next start fetches it again
void CompositeDataFree();

// Body sets that have none of a kind borrow from the set that brought the profession.
std::span<const uint16_t> CompositeDataGetList(uint32_t kind, uint32_t bodySet, ProfessionId profession);

const CompositeEntry* CompositeDataGetEntry(uint32_t compositeId);     // null for unknown ones: servers name them
std::span<const CompositeEntry> CompositeDataGetTable();
bool CompositeDataFieldHasHalfRes(uint32_t field);     // then the next file is half as large
void CompositeAppendEntryFiles(const CompositeEntry& entry, CompositeResolution resolution, std::vector<FileId>& files);

// --- CpsTex: the textures that composites are painted into ---

// Their numbers are also those of the model's slots.
enum CompositeTarget : uint32_t
{
    COMPOSITE_TARGET_SKIN = 0,
    COMPOSITE_TARGET_CLOTHES = 1,
    COMPOSITE_TARGET_EMBLEM = 2
};
constexpr uint32_t COMPOSITE_SLOT_SURROUNDINGS = 4;     // of the model: a cube texture

HGrTexture CompositeCreateTarget(uint32_t target, CompositeResolution resolution, uint32_t textureFlags);

// Which part of a target a component's texture is for.
struct CompositeBlit
{
    ProfessionId profession;
    uint32_t sex;
    uint32_t target;
    uint32_t component;
    CompositeResolution resolution;
    uint32_t mode;     // ImgBltMode
};
void CompositeBlitComponent(HModel model, HGrTexture component, const CompositeBlit& blit);
CompositeRect CompositeGetComponentBounds(std::span<const CompositeRect> rects, uint32_t target);
namespace Composite
{
// Coloured; with a mask only where that says so.
void ITextureBlit(HModel model, HGrTexture component, const CompositeBlit& blit, const ColorAdjust& color,
                  HGrTexture mask);
bool ValidateComposite(ProfessionId profession,
                       uint32_t compositeId);     // CpsPlayer: whether such a character can wear it
}
void CompositeAdjustColors(HGrTexture texture, const ColorAdjust& color);

// One of team and design may be missing.
void CompositeBlitEmblem(HGrTexture texture, CompositeResolution resolution, uint32_t teamColor,
                         const EmblemDesign* design);

// --- CpsCache: textures that composites share ---

enum CompositeCacheFlags : uint32_t
{
    COMPOSITE_CACHE_HALF = 0x1,
    // With half the size: taken from the full file. Else the half one may stand in until the full one has arrived.
    COMPOSITE_CACHE_FROM_FULL = 0x2
};
struct CompositeCached
{
    Owned<HGrTexture> texture;
    bool isSubstitute = false;
};
CompositeCached CompositeTextureCacheGet(FileId file, uint32_t flags);
void CompositeCachesFlush();

HGrTexture CompositeSkinCacheFind(uint32_t definition);     // recoloured skins of creatures; null for unknown ones
void CompositeSkinCacheAdd(uint32_t definition, HGrTexture skin);
bool CompositeSkinCacheHasRoom();     // else a creature has its model's own one

// --- CpsComponent: geometry and textures of one part of a player's body, or of what covers it ---

enum CompositeComponentIndex : uint32_t
{
    COMPOSITE_FACE = 0,
    COMPOSITE_MASK = 1,     // only items
    COMPOSITE_HAIR = 2,
    COMPOSITE_CHEST = 3,
    COMPOSITE_HANDS = 4,
    COMPOSITE_LEGS = 5,
    COMPOSITE_FEET = 6,
    COMPOSITE_CAPE = 7,
    COMPOSITE_COMPONENTS = 8
};

struct CompositeComponent
{
    uint32_t compositeId = 0;     // 0: nothing
    FileId geometry = FILE_ID_NONE;
    bool isAdditive = false;
    bool isHalf = false;

    // Clothes and skin, each with the mask of what takes its colour.
    std::array<Owned<HGrTexture>, COMPOSITE_TEXTURE_FIELDS> textures;
    std::array<FileId, COMPOSITE_TEXTURE_FIELDS> waiting = {};     // the full files of what a smaller one stands in for
    bool colorsClothes = false;
    bool colorsSkin = false;
    std::optional<ColorAdjust> clothesColor;     // of hair, too
    std::optional<ColorAdjust> skinColor;
};
// Colours stay. The answer says whether full textures are still to come; unknown ids leave the component empty.
bool CompositeComponentInit(CompositeComponent& component, uint32_t compositeId, uint32_t sex,
                            CompositeResolution resolution);
void CompositeComponentCompose(const CompositeComponent& component, HModel model, ProfessionId profession, uint32_t sex,
                               uint32_t index, CompositeResolution resolution);
bool CompositeComponentPollTextures(CompositeComponent& component);     // whether some are still to come

// --- CpsBase ---

constexpr uint32_t COMPOSITE_LINKS = 4;

class CIComposite : public HandleObject
{
public:
    CIComposite();
    ~CIComposite() override;

    virtual uint32_t GetItemClassFlags(uint32_t slot) const;
    virtual bool Update();     // makes anew what has changed; false while something is still to come
    virtual bool HasRoom() const { return true; }         // for being made
    virtual bool IsOneOfMany() const { return true; }     // else it is made before all others
    virtual ProfessionId GetProfession() const { return PROFESSION_UNKNOWN; }

    HModel GetModel() const { return m_model.get(); }
    void SetSlotItem(uint32_t slot, ItemId item, uint32_t dye);
    ItemId GetSlotItem(uint32_t slot) const { return m_slots[slot].item; }
    HModel GetSlotModel(uint32_t slot) const;
    void ItemHasChanged(ItemId item);

protected:
    virtual void AttachItem(uint32_t slot);
    virtual void RefreshItem(uint32_t slot);
    virtual void RemoveItem(uint32_t slot);
    virtual bool AcceptLinkedModel(HModel) const { return true; }

    const ModelItem& SlotRecord(uint32_t slot) const { return m_slots[slot].shown; }
    void Queue();     // for the next CompositeProcessPending

    Owned<HModel> m_model;

private:
    friend void CompositeProcessPending();
    friend void CompositeSetMiddle(const Vec3& place);
    friend void CompositeRefreshItem(ItemId item);

    struct Slot
    {
        ItemId item{};
        uint32_t dye = 0;         // that is tried on it
        ModelItem shown;          // the item's, or the costume's
        uint32_t costume = 0;     // a composite id that covers the item
    };
    struct Link
    {
        Owned<HModel> model;
        Owned<HModel> next;                            // takes its place as soon as it can be seen
        uint32_t slot = COMPOSITE_EQUIPMENT_SLOTS;     // which feeds it; or none
        bool isDirty = false;

        void Change()
        {
            isDirty = true;
            next.reset();
        }
    };

    bool UpdateCostumeOverride(uint32_t slot, ItemId item);
    ModelItem Covered(uint32_t slot, ModelItem item) const;
    ModelItem FindShown(uint32_t slot, ItemId item) const;
    void ReapplyCostumeSlots(uint32_t slot);
    uint32_t FindFeedingSlot(uint32_t link, uint32_t besides) const;
    bool IsOnItsWay(const Link& link) const;
    HModel MakeLinkedModel(const Link& link) const;
    float GetLinkedScale() const;

    std::array<Slot, COMPOSITE_EQUIPMENT_SLOTS> m_slots;
    std::array<Link, COMPOSITE_LINKS> m_links;
    ListLink m_all;
    ListLink m_pending;

    struct Lists;
    static Lists& GetLists();
};

// --- CpsPlayer ---

// A character that is dressed piece by piece. Bits of masks stand for its components.
class CICompositePlayer final : public CIComposite
{
public:
    // False, or null, when the archive has nothing that people could be made of.
    static bool HasBodies();
    static CICompositePlayer* Make(uint32_t flags, CompositeResolution resolution, uint32_t appearance,
                                   const Vec3& position);
    ~CICompositePlayer() override;

    uint32_t GetItemClassFlags(uint32_t slot) const override;
    bool Update() override;
    bool HasRoom() const override { return m_isDressed || !m_isOneOfMany || s_dressed < MOST_DRESSED; }
    bool IsOneOfMany() const override { return m_isOneOfMany; }
    bool IsDressed() const { return m_isDressed; }
    ProfessionId GetProfession() const override { return m_body.profession; }

    void SetItem(const ModelItem& item);
    void ClearItems();
    CompositeItems GetItems() const;
    bool SetAppearance(uint32_t appearance);
    void SetPartMasks(const CompositePartMasks& masks);
    void SetEmblem(uint32_t teamColor, const EmblemDesign* design);
    void ClearEmblem();

    static HModel CreateItemModel(const CICompositePlayer* composite, const ModelItem& item, const Vec3& position);
    static FileId GetCompositeGeometry(uint32_t compositeId, const CICompositePlayer* composite);

    struct Body
    {
        uint32_t set;
        uint32_t sex;
        ProfessionId profession;
    };

private:
    struct Component
    {
        CompositeComponent own;     // of the body
        CompositeComponent item;
        bool showsOwn = true;
        bool showsItem = true;
        bool isWaiting = false;                // for full textures
        std::optional<uint32_t> itemFlags;     // ModelGetFileFlags of the item's geometry, while it shows
    };
    struct Emblem
    {
        uint32_t teamColor;
        std::optional<EmblemDesign> design;
    };

    CICompositePlayer(const Body& body, CompositeResolution resolution, uint32_t appearance, uint32_t flags);

    void AttachItem(uint32_t slot) override;
    void RefreshItem(uint32_t slot) override;
    void RemoveItem(uint32_t slot) override;
    bool AcceptLinkedModel(HModel model) const override;

    void InitOwn(uint32_t index, uint32_t compositeId);
    void EmptyItem(uint32_t index);
    uint32_t GetHiddenBy(uint32_t slot) const;     // components, by a costume
    void ShowHead(uint32_t hidden);
    void MakeFace();
    void MakeHair();
    void MarkGeometry(uint32_t components) { m_geometryDirty |= components; }
    void MarkTextures(uint32_t components) { m_texturesDirty |= components; }
    void ListGeometry();
    void PaintEmblem();
    void ComposeTextures();

    // Each has textures of its own, which take long to paint and fill the memory.
    static constexpr uint32_t MOST_DETAILED = 128;
    static constexpr uint32_t MOST_DRESSED = 512;         // no place has as many; the others wait until some have gone
    static inline uint32_t s_many = 0, s_dressed = 0;     // of the many

    const Body m_body;
    const CompositeResolution m_resolution;
    const bool m_onlyLoadedItems;
    const bool m_isOneOfMany;
    bool m_isDressed = false;
    uint32_t m_appearance;
    std::array<Component, COMPOSITE_COMPONENTS> m_components;
    std::optional<Emblem> m_newEmblem;     // the last one is painted, however many came since the last frame
    uint32_t m_geometryDirty;
    uint32_t m_texturesDirty;
};

// --- CpsMonster ---

CompositeMade<HComposite> CompositeMakeMonster(AgentId agent, uint32_t definition, const Vec3& position);
CompositeMade<HComposite> CompositeMakeStatic(FileId model, FileId geometry, const Vec3& position);
