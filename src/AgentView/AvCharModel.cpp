#include "AgentView/AvCharInt.h"

#include "AgentView/AvFiles.h"
#include "AgentView/AvSound.h"
#include "Base/rtl/Color.h"
#include "Messages/ItemModifierKind.h"
#include "Model/ModelMaterial.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstColor.h"
#include "Text/Const/ConstEffect.h"
#include "Text/Const/ConstTable.h"

#include <algorithm>

namespace
{
struct WeaponStanceRow
{
    uint32_t stance;
    uint32_t soundClass;
    FileId sheath;
    uint32_t sheathLink;
};
#include "Tables/WeaponStance.inc"
static_assert(std::size(WEAPON_STANCE) == ITEM_TYPE_NONE + 1);

constexpr uint32_t STANCE_BUNDLE_RAISED = 3, STANCE_TWO_BLADES = 9, STANCE_JAVELIN = 11;
constexpr uint32_t DEFAULT_SOUND = 14;

constexpr ModelSequenceId PORTRAIT_IDLE{0x8985FC38};     // idle, with bare hands
constexpr float LEAST_SCALE = 0.0501f, MOST_SCALE = 19.99f;
constexpr uint32_t DEFAULT_DYE = 43;
constexpr uint32_t WHOLE_MODEL_COMPONENT = 2;
constexpr uint32_t EFFECT_GLOW = 10;

// What is shown in the hands instead of the weapons, as the state of a character says.
struct ShownWeapons
{
    FileId mainFile = FILE_ID_NONE, offFile = FILE_ID_NONE;
    LinkKind offLink = LINK_SHIELD_ARM;
    uint32_t stance = STANCES;     // that many: the weapons' own
    bool isNone = false;           // such weapons are shown as they are
};
enum MainDisplayKind : uint32_t
{
    SHOWS_SPEAR = 1,
    SHOWS_SWORD = 2,
    SHOWS_FIST_OF_ARMED = 3,
    SHOWS_FIST = 5     // also without weapons
};
enum OffDisplayKind : uint32_t
{
    SHOWS_ORB = 1,
    SHOWS_SECOND_AXE = 2
};

uint32_t MainDisplay(uint32_t state)
{
    return state >> 16 & 0xFF;
}

uint32_t OffDisplay(uint32_t state)
{
    return state >> 24 & 0x7F;
}

ShownWeapons WeaponsOf(uint32_t state, uint8_t mainType)
{
    ShownWeapons shown;
    switch (MainDisplay(state))
    {
    case SHOWS_SPEAR:
        shown = {.mainFile = FILE_HELD_SPEAR, .stance = STANCE_JAVELIN};
        break;
    case SHOWS_SWORD:
        shown = {.mainFile = FILE_HELD_SWORD, .offFile = FILE_HELD_SHIELD, .stance = STANCE_SHIELD};
        break;
    case SHOWS_FIST_OF_ARMED:
        if (mainType != ITEM_TYPE_CLUB && mainType != ITEM_TYPE_BLADE)
            return {.isNone = true};
        shown = {.mainFile = FILE_HELD_FIST, .stance = STANCE_SHIELD};
        break;
    case SHOWS_FIST:
        shown = {.mainFile = FILE_HELD_FIST, .stance = 2};
        break;
    }
    if (OffDisplay(state) == SHOWS_ORB)
    {
        shown.offFile = FILE_HELD_ORB;
        shown.offLink = LINK_LEFT_HAND;
    }
    else if (OffDisplay(state) == SHOWS_SECOND_AXE && mainType == ITEM_TYPE_CLUB)
    {
        shown.offFile = FILE_HELD_SECOND_AXE;
        shown.offLink = LINK_LEFT_HAND;
        shown.stance = STANCE_TWO_BLADES;
    }
    return shown;
}

CompositeMade<HComposite> AnyComposite(CompositeMade<HCompositePlayer> person)
{
    return {Owned<HComposite>(person.composite.release()), std::move(person.model), person.scale};
}

GrVector4 EffectColor(uint32_t argb)
{
    const std::array<float, 4> color = ColorFromArgb(argb);
    return {color[0], color[1], color[2], 1};
}
}

// --- The model ---

void CharView::UseModel(HModel made, float madeScale)
{
    SetModel(made);
    SetScale(std::clamp(madeScale, LEAST_SCALE, MOST_SCALE), true);
    m_castsShadow = !(ModelGetFileFlags(made) & MODEL_FILE_HAS_NO_SHADOW);
    m_hasBeenDrawn = false;
    isFlashing = hasTeamGlow = false;
    sequence = FindAgain(sequence);
    restartsSequence = hasNewSequence = true;
}

// Towns are full of people.
CompositeResolution CharView::Resolution() const
{
    const bool isFull = isOwn || !AvMapIsTown() || PrGetFlag(PR_FLAG_FULL_CHARACTER_DETAIL);
    return isFull ? CompositeResolution::FULL : CompositeResolution::HALF;
}

void CharView::RebuildModel()
{
    RemoveLinks(true);
    animTable.reset();
    composite.reset();
    const CharAppearance* wears = g_avServices.getAppearance ? g_avServices.getAppearance(agent) : nullptr;
    CompositeMade<HComposite> made;
    isPerson = false;
    if (wears || player != PlayerId{})
        if (auto person = CompositePlayerCreate(isOwn ? 0u : uint32_t{COMPOSITE_ONE_OF_MANY}, Resolution(),
                                                wears ? wears->appearance : Definition().appearance, position);
            person.composite)
        {
            isPerson = true;
            if (isOwn)
                CompositePlayerSetCurrent(person.composite.get());
            if (wears)
                Dress(person.composite.get(), person.model.get(), *wears);
            made = AnyComposite(std::move(person));
        }
    if (!made.composite)
        made = CompositeCreateMonster(agent, IdNumber(definition), position);
    composite = std::move(made.composite);
    ownScale = made.scale;
    animTable = AvCharAnimGetTable(made.model.get());
    if (formComposite)
        return;
    UseModel(made.model.get(), ownScale);
    LinkAnew();
}

void CharView::Dress(HCompositePlayer person, HModel made, const CharAppearance& wears)
{
    for (uint32_t i = 0; i < wears.components.size(); ++i)
    {
        const uint32_t id = wears.components[i] & 0xFFFF, dye = wears.components[i] >> 16;
        if (!id)
            continue;
        if (i == WHOLE_MODEL_COMPONENT)
            if (const Owned<HModel> whole(ModelCreate(FileId{id}, {}, MODEL_NO_IMPOSTOR)); ModelIsLoaded(whole.get()))
            {
                ModelLink(made, ModelGetLinkLocation(whole.get()), whole.get());
                continue;
            }
        CompositePlayerSetItem(person, id, wears.componentData[i], dye ? dye : DEFAULT_DYE);
    }
}

void CharView::RebuildDressed()
{
    std::array<ItemId, COMPOSITE_EQUIPMENT_SLOTS> items;
    for (uint32_t slot = 0; slot < items.size(); ++slot)
        items[slot] = CompositeGetSlotItem(composite.get(), slot);
    RebuildModel();
    for (uint32_t slot = 0; slot < items.size(); ++slot)
        SetSlotItem(slot, items[slot]);
    UpdateEmblem();
}

void CharView::RefreshAppearance()
{
    RebuildDressed();
    PlayKind(isDead ? ANIM_DEAD : ANIM_VARIATION);
}

void CharView::RefreshStaleLook()
{
    if (!std::exchange(isLookStale, false))
        return;
    RefreshAppearance();
    if (isOwn)
        GamePost(AgentShown{agent});     // windows copy what the player wears now
}

void CharView::UpdateResolution()
{
    if (isPerson && !isOwn && AvMapIsTown())
        RebuildDressed();
}

void CharView::TransformInto(DefinitionId form)
{
    RemoveLinks(true);
    formAnimTable.reset();
    CompositeMade<HComposite> creature = CompositeCreateMonster(agent, IdNumber(form), position);
    formComposite = std::move(creature.composite);
    formDefinition = form;
    formAnimTable = AvCharAnimGetTable(creature.model.get());
    UseModel(creature.model.get(), creature.scale);
    CompositeSetSlotItem(formComposite.get(), 0, mainWeapon);
    CompositeSetSlotItem(formComposite.get(), 1, offWeapon);
    const AnimSequence change = Lookup(ANIM_TRANSFORM);
    change.isFound && !isDead ? PlayKind(ANIM_TRANSFORM, change) : PlayKind(IdleKind());
    RefreshWeaponDisplay();
}

void CharView::RevertForm()
{
    if (!formComposite)
        return;
    RemoveLinks(true);
    formAnimTable.reset();
    formComposite.reset();
    formDefinition = {};
    const Owned<HModel> own(CompositeGetModel(composite.get()));
    UseModel(own.get(), ownScale);
    LinkAnew();
    PlayKind(IdleKind());
    RefreshWeaponDisplay();
}

AvModelCopy CharView::CopyModel() const
{
    const bool showsPerson = isPerson && !formComposite;
    auto made = showsPerson
                    ? AnyComposite(CompositePlayerCreate(0, CompositeResolution::FULL, Definition().appearance, {}))
                    : CompositeCreateMonster(agent, IdNumber(formComposite ? formDefinition : definition), {});
    if (showsPerson)
        for (uint32_t slot = 0; slot < COMPOSITE_EQUIPMENT_SLOTS; ++slot)
            if (const ItemId item = CompositeGetSlotItem(composite.get(), slot); item != ItemId{})
                CompositeSetSlotItem(made.composite.get(), slot, item);
    ModelPlaySequence(made.model.get(), PORTRAIT_IDLE, 0);
    return {std::move(made.model), std::move(made.composite)};
}

// --- What it holds ---

void CharView::SetStance(uint32_t newStance)
{
    if (std::exchange(stance, newStance) == newStance)
        return;
    if (newStance == STANCE_BOW)
        ModelPreload(FILE_ARROW);
    if (animKind == ANIM_IDLE || animKind == ANIM_READY)
        PlayBaseKind();
    else if (AnimKindIsStep(animKind))
        PlayKind(animKind);
}

void CharView::SetWeapons(ItemId main, ItemId off)
{
    const auto typeOf = [](ItemId item)
    {
        const std::optional<AvItem> is =
            item != ItemId{} && g_avServices.getItem ? g_avServices.getItem(item) : std::nullopt;
        return std::min<uint8_t>(is ? is->type : uint32_t{ITEM_TYPE_NONE}, ITEM_TYPE_NONE);
    };
    const auto modifier = [main](auto* service, uint32_t number, uint32_t otherwise)
    { return service ? service(main, number, otherwise) : otherwise; };
    const bool isNew = std::exchange(mainWeapon, main) != main;
    offWeapon = off;
    mainWeaponType = typeOf(main);
    offWeaponType = typeOf(off);
    const WeaponStanceRow& row = WEAPON_STANCE[mainWeaponType];
    uint32_t newStance = row.stance;
    weaponClass = static_cast<uint8_t>(row.soundClass);
    if (mainWeaponType == ITEM_TYPE_BUNDLE && modifier(g_avServices.getItemModifierLong, MODIFIER_RAISED, 0))
        newStance = STANCE_BUNDLE_RAISED;
    if (mainWeaponType == ITEM_TYPE_ROD || mainWeaponType == ITEM_TYPE_QUARTERSTAFF)
    {
        weaponClass = static_cast<uint8_t>(
            AvSoundClassOfType(modifier(g_avServices.getItemModifier, MODIFIER_SOUND, DEFAULT_SOUND)));
        // Else the first one has landed before its textures are there. Who asks once more waits for the file.
        if (isNew)
            ModelPreload(FILE_BOLT);
    }
    if (offWeaponType == ITEM_TYPE_SHIELD && mainWeaponType != ITEM_TYPE_ROD && mainWeaponType != ITEM_TYPE_JAVELIN)
        newStance = STANCE_SHIELD;
    SetStance(newStance);
}

Owned<HModel> CharView::WeaponModel() const
{
    if (!m_hasBeenDrawn)
        return nullptr;
    return Owned<HModel>(mainWeaponType == ITEM_TYPE_NONE ? HandleDuplicate(model.get())
                                                          : CompositeGetSlotModel(composite.get(), 0));
}

void CharView::SetSlotItem(uint32_t slot, ItemId item)
{
    CompositeSetSlotItem(composite.get(), slot, item);
    if (formComposite && slot < 2)
        CompositeSetSlotItem(formComposite.get(), slot, item);
}

void CharView::EquipItem(uint32_t slot, ItemId item)
{
    if (slot >= COMPOSITE_EQUIPMENT_SLOTS)
        return;
    if (item != ItemId{} && g_avServices.getItem && !g_avServices.getItem(item))
    {
        AvLogCodedPrintf(LOG_FAILURE, Name(), u"(AgentId=%d) equipped unreported item #%d", IdNumber(agent),
                         IdNumber(item));
        return;
    }
    if (slot < 2)
    {
        SetWeapons(slot == 0 ? item : mainWeapon, slot == 1 ? item : offWeapon);
        if (data.stateFlags & CHAR_WEAPON_DISPLAY)
        {
            RefreshWeaponDisplay();
            return;
        }
    }
    if (slot == 0 && data.stateFlags & CHAR_SHEATHED)
        RefreshSheath();
    else
        SetSlotItem(slot, item);
}

void CharView::ClearWeaponSlot(uint32_t slot)
{
    EquipItem(slot, {});
}

void CharView::RemoveWeaponLinks()
{
    for (const LinkKind kind : {LINK_WEAPONS, LINK_LEFT_HAND, LINK_RIGHT_HAND, LINK_SHIELD_ARM})
        RemoveLink(kind);
}

void CharView::RefreshWeaponDisplay()
{
    constexpr uint32_t HAND = LINK_ONCE | LINK_UNLOADED;
    RemoveWeaponLinks();
    const bool hasNone = mainWeapon == ItemId{} && offWeapon == ItemId{};
    if (hasNone && MainDisplay(data.stateFlags) != SHOWS_FIST)
        return;
    if (mainWeaponType == ITEM_TYPE_BUNDLE || !(data.stateFlags & CHAR_WEAPON_DISPLAY))
    {
        SetSlotItem(0, mainWeapon);
        SetSlotItem(1, offWeapon);
        SetWeapons(mainWeapon, offWeapon);
        return;
    }
    const ShownWeapons shown = WeaponsOf(data.stateFlags, mainWeaponType);
    if (shown.isNone)
        return;
    SetSlotItem(0, shown.mainFile == FILE_ID_NONE ? mainWeapon : ItemId{});
    if (shown.mainFile != FILE_ID_NONE)
        AttachLink(LINK_RIGHT_HAND, 0, shown.mainFile, 1, HAND);
    SetSlotItem(1, shown.offFile == FILE_ID_NONE ? offWeapon : ItemId{});
    if (shown.offFile != FILE_ID_NONE)
        AttachLink(shown.offLink, 0, shown.offFile, 1, HAND);
    if (shown.stance != STANCES)
        SetStance(shown.stance);
}

void CharView::RefreshSheath()
{
    if (data.stateFlags & CHAR_WEAPON_DISPLAY)
        return;
    RemoveWeaponLinks();
    if (mainWeapon == ItemId{})
        return;
    if (mainWeaponType == ITEM_TYPE_BUNDLE || !(data.stateFlags & CHAR_SHEATHED))
    {
        SetSlotItem(0, mainWeapon);
        return;
    }
    SetSlotItem(0, {});
    if (const WeaponStanceRow& row = WEAPON_STANCE[mainWeaponType]; row.sheath != FILE_ID_NONE)
        AttachLink(static_cast<LinkKind>(row.sheathLink), 0, row.sheath, 1, LINK_ONCE | LINK_UNLOADED);
}

// --- Emblem and glow ---

void CharView::Glow(uint32_t argb)
{
    if (!hasTeamGlow)
        ModelEffectAdd(model.get(), EFFECT_GLOW);
    hasTeamGlow = true;
    ModelSetEffectColor(model.get(), 0, EffectColor(argb));
}

// Models ignore effects until their pieces are combined.
void CharView::ShowEffects()
{
    if (data.stateFlags & CHAR_MARKED)
        ModelEffectAdd(model.get(), EFFECT_MARKED);
    hasTeamGlow = false;
    if (hasEventGlow)
        Glow(m_eventGlow);
    UpdateEmblem();
}

void CharView::UpdateEmblem()
{
    if (!m_hasBeenDrawn)
        return;
    const uint32_t team = AvMapHasTeams() ? data.teamColour : 0;
    if (player == PlayerId{})
    {
        if (team)
            Glow(ConstColorGetTeamColor(team));
        else if (hasTeamGlow && !hasEventGlow)
        {
            ModelEffectRemove(model.get(), EFFECT_GLOW);
            hasTeamGlow = false;
        }
        return;
    }
    if (!isPerson)
        return;
    const auto person = static_cast<HCompositePlayer>(composite.get());
    CompositePlayerClearEmblem(person);
    if (isEmblemHidden && !team)
        return;
    const EmblemDesign* design =
        data.guild != GuildId{} && g_avServices.getGuildEmblem ? g_avServices.getGuildEmblem(data.guild) : nullptr;
    if (design)
        CompositePlayerSetEmblem(person, *design, team);
    else if (team)
        CompositePlayerSetEmblemColor(person, team);
}

void CharView::SetEventGlow(uint32_t glow)
{
    if (glow >= GLOW_COUNT)
        return;
    const uint32_t color = ConstGlowGet(glow).color;     // red is the lowest byte
    m_eventGlow = (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
    hasEventGlow = true;
    Glow(m_eventGlow);
}

void CharView::SetEmblemShown(bool isShown)
{
    isEmblemHidden = !isShown;
    UpdateEmblem();
}
