#include "Base/rtl/Log.h"
#include "Graphics/Core/GrTexCube.h"
#include "Model/CpsInt.h"
#include "Text/Const/ConstCostume.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstItemColor.h"
#include "Text/Rules/CharData.h"

#include <algorithm>

namespace
{
using Body = CICompositePlayer::Body;

constexpr FileId SURROUNDINGS{296939};     // where the map has none
constexpr uint32_t ALL_COMPONENTS = (1 << COMPOSITE_COMPONENTS) - 1;
constexpr uint32_t Bit(uint32_t component)
{
    return 1u << component;
}
constexpr uint32_t HEAD = Bit(COMPOSITE_FACE) | Bit(COMPOSITE_MASK) | Bit(COMPOSITE_HAIR);     // they share a texture

// The parts of a body that nobody chooses. They and the face show the skin.
struct PlainPart
{
    uint32_t component;
    CompositeList list;
};
constexpr PlainPart PLAIN_PARTS[] = {{COMPOSITE_CHEST, COMPOSITE_LIST_CHEST},
                                     {COMPOSITE_HANDS, COMPOSITE_LIST_HANDS},
                                     {COMPOSITE_LEGS, COMPOSITE_LIST_LEGS},
                                     {COMPOSITE_FEET, COMPOSITE_LIST_FEET}};

// The equipment slots of armour, in the order in which characters are described by them.
constexpr uint32_t ARMOR_SLOTS[] = {4, 2, 6, 3, 5};

uint32_t GetField(uint32_t appearance, AppearanceField field)
{
    return CharDataGetField(field, appearance);
}

std::span<const uint16_t> ListOfSex(CompositeList womensList, const Body& body)
{
    return CompositeDataGetList(womensList + (body.sex == FEMALE ? 0 : 1), body.set, body.profession);
}
uint32_t Choose(std::span<const uint16_t> list, uint32_t choice)
{
    return list.empty() ? 0 : list[choice % list.size()];
}

// ---- What the archive has ----------------------------------------------------------------------------------------------

FileId CompositePlayerGetSkeleton(CompositeList list, const Body& body)
{
    const CompositeEntry* entry =
        CompositeDataGetEntry(Choose(CompositeDataGetList(list, body.set, body.profession), 0));
    return entry ? entry->files[CompositeFieldOf(body.sex)] : FILE_ID_NONE;
}

// What a body lacks; null when it can be built.
const char* CompositePlayerCheckAssets(CompositeList skeletons, const Body& body)
{
    if (CompositePlayerGetSkeleton(skeletons, body) == FILE_ID_NONE)
        return "Missing skeleton";
    if (ListOfSex(COMPOSITE_LIST_FACE, body).empty())
        return "Missing face";
    if (ListOfSex(COMPOSITE_LIST_HAIR, body).empty())
        return "Missing hair";
    if (ConstColorSkinGetPalette(body.set, body.sex, body.profession).colors.empty())
        return "Missing skin color";
    if (ConstColorHairGetPalette(body.set, body.sex, body.profession).colors.empty())
        return "Missing hair color";
    for (const PlainPart& part : PLAIN_PARTS)
    {
        const uint32_t id = Choose(CompositeDataGetList(part.list, body.set, body.profession), 0);
        const CompositeEntry* entry = CompositeDataGetEntry(id);
        if (!entry)
            return "Missing base composite";
        if (entry->files[CompositeFieldOf(body.sex)] == FILE_ID_NONE)
            return "Missing base geometry";
    }
    return nullptr;
}

// The body of an appearance, or the next one for which there is everything.
std::optional<Body> CompositePlayerFindAssets(CompositeList skeletons, uint32_t appearance)
{
    const auto log = [](const char* what, const Body& body)
    {
        LogPrint(LOG_INFO, "Composite: %s [race %u, sex %u, profession %u]", what, body.set, body.sex,
                 IdNumber(body.profession));
    };
    const Body wanted = {GetField(appearance, APPEARANCE_BODY_SET) % BODY_SETS, GetField(appearance, APPEARANCE_SEX),
                         ProfessionId{GetField(appearance, APPEARANCE_PROFESSION) % PROFESSION_COUNT}};
    for (uint32_t step = 0; step < BODY_SETS * SEXES * PROFESSION_COUNT; ++step)
    {
        const Body body = {(wanted.set + step) % BODY_SETS, (wanted.sex + step / BODY_SETS) % SEXES,
                           ProfessionId{(IdNumber(wanted.profession) + step / (BODY_SETS * SEXES)) % PROFESSION_COUNT}};
        const char* missing = CompositePlayerCheckAssets(skeletons, body);
        if (!missing && step)
            log("Substituting", body);
        if (!missing)
            return body;
        if (step == 0)
            log(missing, body);
    }
    return std::nullopt;
}

Owned<HGrTexture> GetSurroundings()
{
    if (g_modelServices.getMapCubeTexture)
        if (const HGrTextureCube cube = g_modelServices.getMapCubeTexture())
            return Owned<HGrTexture>(cube);
    return Owned<HGrTexture>(GrTextureCubeLoad(SURROUNDINGS));
}

// Without the textures that it is painted into.
HModel CompositePlayerBuildModel(FileId skeleton, const Vec3& position, uint32_t flags)
{
    const Owned<HGrTexture> surroundings = GetSurroundings();
    ModelSlotTextures textures = {};
    textures[COMPOSITE_SLOT_SURROUNDINGS] = surroundings.get();
    return ModelCreateSkeleton(skeleton, position, flags, textures);
}

void MakeTarget(HModel model, CompositeTarget target, CompositeResolution resolution)
{
    const Owned<HGrTexture> texture(CompositeCreateTarget(target, resolution, GR_TEX_MODIFIABLE));
    ModelSetTexture(model, target, texture.get());
}

// ---- Choices of an appearance -------------------------------------------------------------------------------------------

// Professions differ a little in height, and women are smaller.
float CompositePlayerGetScale(uint32_t appearance, const Body& body)
{
    constexpr float SCALES[PROFESSION_COUNT] = {1.0f, 1.05f, 1.0f, 0.95f, 1.03f, 1.05f, 1.05f, 1.0f, 1.03f, 1.0f, 1.0f};
    constexpr float SPREAD = 0.08f, SMALLER = 0.06f, STEP = 0.06666667f;
    const float low = SCALES[IdNumber(body.profession)] - SPREAD - (body.sex == FEMALE ? SMALLER : 0);
    const uint32_t height =
        GetField(appearance, APPEARANCE_BODY_SCALE) ^ 8;     // a signed number of four bits, from -8
    return low + static_cast<float>(height) * (2 * SPREAD) * STEP;
}

// Faces of all body sets are numbered one after the other.
uint32_t ChooseFace(uint32_t face, const Body& body)
{
    uint32_t choice = face;
    for (uint32_t set = 0; set < BODY_SETS; ++set)
    {
        const uint32_t count = ConstCharGetAppearanceRange(APPEARANCE_FACE, set, body.profession, body.sex);
        if (choice < count)
            return Choose(ListOfSex(COMPOSITE_LIST_FACE, {set, body.sex, body.profession}), choice);
        choice -= count;
    }
    return Choose(ListOfSex(COMPOSITE_LIST_FACE, body), face);
}

std::optional<ColorAdjust> ChooseColor(const ColorPalette& palette, uint32_t choice)
{
    if (palette.colors.empty())
        return std::nullopt;
    return ConstColorDecodeRecord(palette.colors[choice % palette.colors.size()]);
}
std::optional<ColorAdjust> GetSkinColor(uint32_t appearance, const Body& body)
{
    const AppearanceChoice choice =
        ConstCharSplitSkinColor(GetField(appearance, APPEARANCE_SKIN_COLOR), body.profession);
    return ChooseColor(ConstColorSkinGetPalette(choice.set.value_or(body.set), body.sex, body.profession),
                       choice.choice);
}
std::optional<ColorAdjust> GetHairColor(uint32_t appearance, const Body& body)
{
    const AppearanceChoice choice =
        ConstCharSplitHairColor(GetField(appearance, APPEARANCE_HAIR_COLOR), body.profession);
    return ChooseColor(ConstColorHairGetPalette(choice.set.value_or(body.set), body.sex, body.profession),
                       choice.choice);
}

// ---- Items --------------------------------------------------------------------------------------------------------------

// The component that an item covers; none, and a line in the log, for what isn't worn.
std::optional<uint32_t> GetComponent(const char* caller, uint32_t compositeId)
{
    const CompositeEntry* entry = CompositeDataGetEntry(compositeId);
    const uint32_t component =
        entry && entry->Class() < COMPOSITE_KINDS ? ConstCompositeGetSlotOfKind(entry->Class()) : COMPOSITE_SLOT_NONE;
    if (component != COMPOSITE_SLOT_NONE)
        return component;
    LogPrint(LOG_FAILURE, "CICompositePlayer::%s(): Undefined component for composite item %u.", caller, compositeId);
    return std::nullopt;
}

ColorAdjust GetItemColor(const ModelItem& item)
{
    return ConstItemColorDecodeAny(item.color, item.flags, item.dyeSet);
}

HModel CreateEmptyModel()
{
    return ModelCreateDefault(FILE_ID_NONE, {});
}
}

bool Composite::ValidateComposite(ProfessionId profession, uint32_t compositeId)
{
    const CompositeEntry* entry = CompositeDataGetEntry(compositeId);
    if (!entry)
    {
        LogPrint(LOG_FAILURE, "Composite: there is no composite %u", compositeId);
        return false;
    }
    if (entry->Profession() != profession)
    {
        LogPrint(LOG_FAILURE, "Composite item %u is not compatible with character profession %u", compositeId,
                 IdNumber(profession));
        return false;
    }
    if (entry->header & COMPOSITE_UNRELEASED)
    {
        LogPrint(LOG_FAILURE,
                 "Composite::ValidateComposite(): Composite item %u marked with DEV flag used in LIVE build",
                 compositeId);
        return false;
    }
    return true;
}

// ---- Making a character --------------------------------------------------------------------------------------------------

CICompositePlayer::CICompositePlayer(const Body& body, CompositeResolution resolution, uint32_t appearance,
                                     uint32_t flags)
    : m_body(body), m_resolution(resolution), m_onlyLoadedItems(flags & COMPOSITE_LOADED_ITEMS),
      m_isOneOfMany(flags & COMPOSITE_ONE_OF_MANY), m_appearance(appearance), m_geometryDirty(ALL_COMPONENTS),
      m_texturesDirty(ALL_COMPONENTS)
{
    s_many += m_isOneOfMany;
}

CICompositePlayer::~CICompositePlayer()
{
    s_many -= m_isOneOfMany;
    s_dressed -= m_isOneOfMany && m_isDressed;
}

bool CICompositePlayer::HasBodies()
{
    const uint32_t somebody = CharDataMakeField(APPEARANCE_PROFESSION, 1);
    return CompositePlayerFindAssets(COMPOSITE_LIST_SKELETON, somebody) &&
           CompositePlayerFindAssets(COMPOSITE_LIST_OTHER_SKELETON, somebody);
}

CICompositePlayer* CICompositePlayer::Make(uint32_t flags, CompositeResolution resolution, uint32_t appearance,
                                           const Vec3& position)
{
    if (flags & COMPOSITE_ONE_OF_MANY && s_many >= MOST_DETAILED)
        resolution = CompositeResolution::HALF;

    const CompositeList skeletons =
        flags & COMPOSITE_OTHER_SKELETON ? COMPOSITE_LIST_OTHER_SKELETON : COMPOSITE_LIST_SKELETON;
    const std::optional<Body> body = CompositePlayerFindAssets(skeletons, appearance);
    if (!body)
    {
        LogPrint(LOG_FAILURE, "Failed to find any composite assets");
        return nullptr;
    }
    auto* composite = new CICompositePlayer(*body, resolution, appearance, flags);
    composite->m_model.reset(CompositePlayerBuildModel(
        CompositePlayerGetSkeleton(skeletons, *body), position,
        MODEL_WRAPPED_LIGHT | (flags & COMPOSITE_FULL_DETAIL ? uint32_t{MODEL_FULL_DETAIL} : 0)));
    ModelSetScale(composite->m_model.get(), CompositePlayerGetScale(appearance, *body));

    composite->MakeFace();
    composite->MakeHair();
    for (const PlainPart& part : PLAIN_PARTS)
    {
        composite->m_components[part.component].own.skinColor = GetSkinColor(appearance, *body);
        composite->InitOwn(part.component, Choose(CompositeDataGetList(part.list, body->set, body->profession), 0));
    }
    composite->Queue();
    return composite;
}

void CICompositePlayer::InitOwn(uint32_t index, uint32_t compositeId)
{
    Component& component = m_components[index];
    component.isWaiting |= CompositeComponentInit(component.own, compositeId, m_body.sex, m_resolution);
}

void CICompositePlayer::MakeFace()
{
    CompositeComponent& face = m_components[COMPOSITE_FACE].own;
    face.clothesColor = GetHairColor(m_appearance, m_body);
    face.skinColor = GetSkinColor(m_appearance, m_body);
    InitOwn(COMPOSITE_FACE, ChooseFace(GetField(m_appearance, APPEARANCE_FACE), m_body));
}

void CICompositePlayer::MakeHair()
{
    const AppearanceChoice style =
        ConstCharSplitHairStyle(GetField(m_appearance, APPEARANCE_HAIR_STYLE), m_body.profession, m_body.sex);
    const Body body = {style.set.value_or(m_body.set), m_body.sex, m_body.profession};
    m_components[COMPOSITE_HAIR].own.clothesColor = GetHairColor(m_appearance, m_body);
    InitOwn(COMPOSITE_HAIR, Choose(ListOfSex(COMPOSITE_LIST_HAIR, body), style.choice));
}

bool CICompositePlayer::SetAppearance(uint32_t appearance)
{
    uint32_t changed = 0;
    for (uint32_t field = 0; field < APPEARANCE_FIELDS; ++field)
        if (CharDataGetField(field, appearance) != CharDataGetField(field, m_appearance))
            changed |= 1u << field;
    constexpr uint32_t BODY = 1 << APPEARANCE_PROFESSION | 1 << APPEARANCE_BODY_SET | 1 << APPEARANCE_SEX;
    if (changed & BODY)
        return false;
    if (!changed)
        return true;

    const auto hasChanged = [changed](auto... fields) { return changed & ((1u << fields) | ...); };
    m_appearance = appearance;
    if (hasChanged(APPEARANCE_BODY_SCALE))
        ModelSetScale(m_model.get(), CompositePlayerGetScale(appearance, m_body));
    if (hasChanged(APPEARANCE_SKIN_COLOR))
    {
        for (const PlainPart& part : PLAIN_PARTS)
            m_components[part.component].own.skinColor = GetSkinColor(appearance, m_body);
        MarkTextures(ALL_COMPONENTS);
    }
    if (hasChanged(APPEARANCE_FACE, APPEARANCE_HAIR_COLOR, APPEARANCE_SKIN_COLOR))
    {
        MakeFace();
        MarkTextures(Bit(COMPOSITE_FACE));
    }
    if (hasChanged(APPEARANCE_FACE))
        MarkGeometry(Bit(COMPOSITE_FACE));
    if (hasChanged(APPEARANCE_HAIR_COLOR, APPEARANCE_HAIR_STYLE))
    {
        MakeHair();
        MarkTextures(Bit(COMPOSITE_HAIR));
    }
    if (hasChanged(APPEARANCE_HAIR_STYLE))
        MarkGeometry(Bit(COMPOSITE_HAIR));
    if (m_texturesDirty)
        Queue();
    return true;
}

// ---- Dressing ------------------------------------------------------------------------------------------------------------

void CICompositePlayer::SetItem(const ModelItem& item)
{
    if (!Composite::ValidateComposite(m_body.profession, item.id))
        return;
    const std::optional<uint32_t> index = GetComponent("SetItem", item.id);
    if (!index)
        return;
    Component& component = m_components[*index];
    if (item.id != component.item.compositeId)
    {
        component.isWaiting |= CompositeComponentInit(component.item, item.id, m_body.sex, m_resolution);
        MarkGeometry(Bit(*index));
    }
    component.item.clothesColor = component.item.skinColor =
        ConstItemColorIsNeutral(item.color, item.flags) ? std::nullopt : std::optional(GetItemColor(item));

    if (m_body.profession != PROFESSION_NONE)
    {
        if (const uint32_t hidden = ConstCostumeGetHidden(ConstCostumeFind(item.id, IdNumber(m_body.profession) - 1)))
            SetPartMasks({0, hidden, 0, hidden});
        if (const uint32_t hidden =
                ConstHeadCostumeGetHidden(ConstHeadCostumeFind(item.id, IdNumber(m_body.profession) - 1)))
            SetPartMasks({0, hidden, 0, hidden});
    }
    MarkTextures(Bit(*index));
    Queue();
}

void CICompositePlayer::EmptyItem(uint32_t index)
{
    m_components[index].item = {};
    MarkGeometry(Bit(index));
    MarkTextures(Bit(index));
    Queue();
}

void CICompositePlayer::ClearItems()
{
    for (uint32_t index = 0; index < COMPOSITE_COMPONENTS; ++index)
        EmptyItem(index);
}

void CICompositePlayer::SetPartMasks(const CompositePartMasks& masks)
{
    for (uint32_t index = 0; index < COMPOSITE_COMPONENTS; ++index)
    {
        Component& component = m_components[index];
        const auto apply = [&](bool& shows, uint32_t show, uint32_t hide)
        {
            const bool isShown = show & Bit(index) || (shows && !(hide & Bit(index)));
            return std::exchange(shows, isShown) != isShown;
        };
        const bool ownChanged = apply(component.showsOwn, masks.showBase, masks.hideBase);
        if (apply(component.showsItem, masks.showItems, masks.hideItems) || ownChanged)
        {
            MarkGeometry(Bit(index));
            MarkTextures(Bit(index));
        }
    }
    Queue();
}

// Costumes may hide the head below them.
uint32_t CICompositePlayer::GetHiddenBy(uint32_t slot) const
{
    const uint32_t id = SlotRecord(slot).id;
    return slot == ITEM_SLOT_COSTUME ? ConstCostumeGetHidden(ConstCostumeFind(id, 0))
                                     : ConstHeadCostumeGetHidden(ConstHeadCostumeFind(id, 0));
}

void CICompositePlayer::ShowHead(uint32_t hidden)
{
    const uint32_t shown = HEAD & ~hidden;
    SetPartMasks({shown, hidden, shown, hidden});
}

void CICompositePlayer::AttachItem(uint32_t slot)
{
    if (slot == ITEM_SLOT_HEAD_COSTUME)
    {
        EmptyItem(COMPOSITE_MASK);
        EmptyItem(COMPOSITE_HAIR);
    }
    if (slot == ITEM_SLOT_COSTUME || slot == ITEM_SLOT_HEAD_COSTUME)
        ShowHead(GetHiddenBy(ITEM_SLOT_COSTUME) | GetHiddenBy(ITEM_SLOT_HEAD_COSTUME));
    else
        RefreshItem(slot);
}

void CICompositePlayer::RefreshItem(uint32_t slot)
{
    const ModelItem& item = SlotRecord(slot);
    if (slot == ITEM_SLOT_COSTUME || slot == ITEM_SLOT_HEAD_COSTUME || !item.id)
        return;
    if (item.flags & ITEM_COMPOSITE)
        SetItem(item);
    else
        CIComposite::AttachItem(slot);
}

void CICompositePlayer::RemoveItem(uint32_t slot)
{
    const ModelItem& item = SlotRecord(slot);
    if (slot == ITEM_SLOT_COSTUME || slot == ITEM_SLOT_HEAD_COSTUME)
    {
        if (GetHiddenBy(slot))
            ShowHead(GetHiddenBy(slot == ITEM_SLOT_COSTUME ? ITEM_SLOT_HEAD_COSTUME : ITEM_SLOT_COSTUME));
        return;
    }
    if (!(item.flags & ITEM_COMPOSITE))
        return CIComposite::RemoveItem(slot);
    const std::optional<uint32_t> index = GetComponent("RemoveItem", item.id);
    if (!index)
        return;
    EmptyItem(*index);
    if (*index == COMPOSITE_HAIR || *index == COMPOSITE_MASK)     // headgear may be of either kind
        EmptyItem(*index == COMPOSITE_HAIR ? COMPOSITE_MASK : COMPOSITE_HAIR);
}

bool CICompositePlayer::AcceptLinkedModel(HModel model) const
{
    return !m_onlyLoadedItems || ModelIsLoaded(model);
}

uint32_t CICompositePlayer::GetItemClassFlags(uint32_t slot) const
{
    if (GetSlotItem(slot) == ItemId{})
        return 0;
    const ModelItem& item = SlotRecord(slot);
    if (!(item.flags & ITEM_COMPOSITE))
        return CIComposite::GetItemClassFlags(slot);
    const std::optional<uint32_t> index = GetComponent("GetItemClassFlags", item.id);
    return index ? m_components[*index].itemFlags.value_or(0) : 0;
}

CompositeItems CICompositePlayer::GetItems() const
{
    constexpr uint32_t DEFAULT_DYE_SET = 43;
    CompositeItems items = {m_appearance, 0, {}, {}, {}};
    for (const uint32_t slot : ARMOR_SLOTS)
    {
        const ModelItem& item = SlotRecord(slot);
        if (!(item.flags & ITEM_COMPOSITE) || !item.id)
            continue;
        items.compositeIds[items.count] = item.id;
        items.colors[items.count] = item.color;
        if (item.flags & ITEM_DYED)
            items.dyeSets[items.count] = item.dyeSet ? item.dyeSet : DEFAULT_DYE_SET;
        ++items.count;
    }
    return items;
}

// ---- Emblems -------------------------------------------------------------------------------------------------------------

void CICompositePlayer::SetEmblem(uint32_t teamColor, const EmblemDesign* design)
{
    const std::span<const uint16_t> capes = CompositeDataGetList(COMPOSITE_LIST_EMBLEM, m_body.set, m_body.profession);
    if (capes.empty())
    {
        LogPrint(LOG_FAILURE, "Composite: no emblems found for profession %u", IdNumber(m_body.profession));
        return;
    }
    m_newEmblem = {teamColor, design ? std::optional(*design) : std::nullopt};
    if (teamColor)
    {
        const auto [red, green, blue, alpha] = ColorFromArgb(ConstColorGetTeamColor(teamColor));
        ModelSetEffectColor(m_model.get(), 3, {red, green, blue, 0});
    }
    if (m_components[COMPOSITE_CAPE].own.compositeId != capes.front())
        MarkGeometry(Bit(COMPOSITE_CAPE));
    InitOwn(COMPOSITE_CAPE, capes.front());
    MarkTextures(Bit(COMPOSITE_CAPE));
    Queue();
}

void CICompositePlayer::ClearEmblem()
{
    m_newEmblem.reset();
    m_components[COMPOSITE_CAPE].own = {};
    MarkGeometry(Bit(COMPOSITE_CAPE));
    MarkTextures(Bit(COMPOSITE_CAPE));
    Queue();
}

// ---- Making anew what has changed ------------------------------------------------------------------------------------------

bool CICompositePlayer::Update()
{
    if (!std::exchange(m_isDressed, true))
    {
        s_dressed += m_isOneOfMany;
        for (const CompositeTarget target : {COMPOSITE_TARGET_CLOTHES, COMPOSITE_TARGET_EMBLEM, COMPOSITE_TARGET_SKIN})
            MakeTarget(m_model.get(), target, m_resolution);
    }
    bool isWaiting = !CIComposite::Update();
    for (uint32_t index = 0; index < COMPOSITE_COMPONENTS; ++index)
        if (Component& component = m_components[index]; component.isWaiting)
        {
            const bool ownWaits = CompositeComponentPollTextures(component.own);
            component.isWaiting = CompositeComponentPollTextures(component.item) || ownWaits;
            isWaiting |= component.isWaiting;
            if (component.isWaiting)
                continue;
            MarkGeometry(Bit(index));
            MarkTextures(Bit(index));
        }
    if (m_newEmblem)
        PaintEmblem();
    if (m_texturesDirty & HEAD)     // they are painted over one another
        m_texturesDirty |= HEAD;
    if (m_texturesDirty)
        ComposeTextures();
    if (m_geometryDirty)
        ListGeometry();
    m_geometryDirty = m_texturesDirty = 0;
    return !isWaiting;
}

void CICompositePlayer::PaintEmblem()
{
    const auto& [teamColor, design] = *m_newEmblem;
    if (const ModelSlotTexture target = ModelGetTexture(m_model.get(), COMPOSITE_TARGET_EMBLEM); target.texture)
        CompositeBlitEmblem(target.texture.get(), m_resolution, teamColor, design ? &*design : nullptr);
    else
        LogPrint(LOG_FAILURE, "Composite: emblem texture not found in model for profession %u",
                 IdNumber(m_body.profession));
    m_newEmblem.reset();
}

void CICompositePlayer::ComposeTextures()
{
    for (uint32_t index = 0; index < COMPOSITE_COMPONENTS; ++index)
    {
        const Component& component = m_components[index];
        if (!(m_texturesDirty & Bit(index)))
            continue;
        const auto compose = [&](const CompositeComponent& layer)
        {
            if (layer.compositeId)
                CompositeComponentCompose(layer, m_model.get(), m_body.profession, m_body.sex, index, m_resolution);
        };
        if (component.showsOwn)
            compose(component.own);
        if (component.showsItem)
            compose(component.item);
    }
}

void CICompositePlayer::ListGeometry()
{
    std::vector<FileId> files;
    std::vector<std::optional<uint32_t>*> itemFlags;
    const auto add = [&](const CompositeComponent& layer, std::optional<uint32_t>* flags)
    {
        if (layer.geometry == FILE_ID_NONE)
            return;
        files.push_back(layer.geometry);
        itemFlags.push_back(flags);
    };
    for (Component& component : m_components)
    {
        component.itemFlags.reset();
        const bool showsItem = component.showsItem && component.item.compositeId;
        const bool isCovered = showsItem && component.item.geometry != FILE_ID_NONE && !component.item.isAdditive;
        if (component.showsOwn && !isCovered)
            add(component.own, nullptr);
        if (showsItem)
            add(component.item, &component.itemFlags);
    }
    if (files.empty())
        return;
    std::vector<uint32_t> flags(files.size());
    ModelCombinePartIds(m_model.get(), files, flags);
    for (size_t i = 0; i < files.size(); ++i)
        if (itemFlags[i])
            *itemFlags[i] = flags[i];
}

// ---- Items by themselves --------------------------------------------------------------------------------------------------

FileId CICompositePlayer::GetCompositeGeometry(uint32_t compositeId, const CICompositePlayer* composite)
{
    const CompositeEntry* entry = CompositeDataGetEntry(compositeId);
    if (!entry || !entry->IsItem())
    {
        LogPrint(LOG_FAILURE, "CICompositePlayer::GetCompositeGeometry(): Composite id %u is not an item.",
                 compositeId);
        return FILE_ID_NONE;
    }
    const uint32_t sex = composite ? composite->m_body.sex : MALE;
    const FileId either = entry->files[COMPOSITE_FIELD_EITHER];
    const FileId file = either != FILE_ID_NONE ? either : entry->files[CompositeFieldOf(sex)];
    if (file == FILE_ID_NONE)
        LogPrint(LOG_FAILURE,
                 "CICompositePlayer::GetCompositeGeometry(): Composite id %u does not have a geometry file.",
                 compositeId);
    return file;
}

HModel CICompositePlayer::CreateItemModel(const CICompositePlayer* composite, const ModelItem& item,
                                          const Vec3& position)
{
    const CompositeEntry* entry = CompositeDataGetEntry(item.id);
    const std::optional<uint32_t> index = GetComponent("CreateItemModel", item.id);
    if (!entry || !entry->IsItem() || !index)
    {
        LogPrint(LOG_FAILURE, "CICompositePlayer::CreateItemModel(): Composite id %u is not an item.", item.id);
        return CreateEmptyModel();
    }
    if (entry->files[COMPOSITE_FIELD_EITHER] != FILE_ID_NONE)
        return ModelCreateDefault(entry->files[COMPOSITE_FIELD_EITHER], {});

    uint32_t sex = composite ? composite->m_body.sex : MALE;
    if (entry->files[CompositeFieldOf(sex)] == FILE_ID_NONE)
        sex = 1 - sex;
    const FileId geometry = entry->files[CompositeFieldOf(sex)];
    if (geometry == FILE_ID_NONE)
    {
        LogPrint(LOG_FAILURE, "CICompositePlayer::CreateItemModel(): No geometry defined for composite id %u.",
                 item.id);
        return CreateEmptyModel();
    }
    const ProfessionId profession{IdNumber(entry->Profession()) % PROFESSION_COUNT};
    const uint32_t chapter = ConstCharGetProfessionChapter(profession);
    const FileId skeleton =
        CompositePlayerGetSkeleton(COMPOSITE_LIST_SKELETON, {chapter ? chapter - 1 : 0, sex, profession});
    if (skeleton == FILE_ID_NONE)
    {
        LogPrint(LOG_FAILURE, "Composite: Failed to find skeleton for composite item %u", item.id);
        return CreateEmptyModel();
    }

    const HModel model = CompositePlayerBuildModel(skeleton, position, MODEL_ONLY_OWN_TEXTURES);
    MakeTarget(model, COMPOSITE_TARGET_CLOTHES, CompositeResolution::HALF);
    ModelCombinePartIds(model, {&geometry, 1});
    CompositeComponent component;
    CompositeComponentInit(component, item.id, sex, CompositeResolution::HALF);
    if (!ConstItemColorIsNeutral(item.color, item.flags))
        component.clothesColor = component.skinColor = GetItemColor(item);
    CompositeComponentCompose(component, model, profession, sex, *index, CompositeResolution::HALF);
    return model;
}
