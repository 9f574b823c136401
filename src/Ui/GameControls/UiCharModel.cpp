#include "Ui/GameControls/UiCharModel.h"

#include "Base/Error/Check.h"
#include "Client/Item/ItCli.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Model/ModelLighting.h"

#include <string_view>

namespace
{
// --- How it stands ---

// Which ways to stand suit a weapon, the best one first. Models have only some of them.
struct Stance
{
    uint32_t types[4];     // of items; 0: no more
    std::string_view ways;
};
constexpr Stance STANCES[] = {
    {{24}, "stuhbcr"}, {{1, 2, 12, 27}, "wstuhcr"}, {{15}, "hbwsucr"}, {{5}, "bswuhcr"},  {{28}, "tsrcubh"},
    {{6}, "phbuscr"},  {{22}, "rswcubh"},           {{26}, "crswuhb"}, {{32}, "dswtuhc"}, {{35}, "yhcwsur"},
    {{36}, "atrswch"},
};
constexpr std::string_view OTHER_WAYS = "usthbcr";

std::string_view WaysToHold(ItemId weapon)
{
    if (weapon == ItemId{})
        return OTHER_WAYS;
    const uint32_t type = ItCliItemGetData(weapon).type;
    for (const Stance& stance : STANCES)
        if (type != 0 && std::ranges::find(stance.types, type) != std::end(stance.types))
            return stance.ways;
    return OTHER_WAYS;
}

constexpr uint32_t STAND = 0x33E46F23;

// Models name a movement and a letter by one number, in which some letters share a place.
constexpr ModelSequenceId StandAs(char way)
{
    constexpr uint32_t LETTERS = 23;
    uint32_t place = static_cast<uint32_t>(way - 'a');
    place -= way >= 'k';
    place -= way >= 'v';
    return ModelSequenceId{LETTERS * STAND + place - 0x20000000};
}

ItemId Existing(ItemId item)
{
    return item != ItemId{} && ItCliItemExists(item) ? item : ItemId{};
}

// --- The light ---

struct Rig
{
    uint32_t users = 0;
    Owned<HGrLightZone> zone;
    Owned<HGrLight> sun;
};
Rig s_rig;
}

void UiCharModelSetItem(HComposite composite, HModel model, const UiCharModelItems& items, uint32_t slot,
                        uint32_t flags)
{
    constexpr uint32_t MAIN = 0, OFF = 1, HEAD = 4, COSTUME = 7, COSTUME_HEAD = 8;
    if (!ED_CHECK(slot < COMPOSITE_EQUIPMENT_SLOTS))
        return;
    if ((flags & UI_CHAR_MODEL_NO_HEAD && slot == HEAD) || (flags & UI_CHAR_MODEL_NO_COSTUME && slot == COSTUME) ||
        (flags & UI_CHAR_MODEL_NO_COSTUME_HEAD && slot == COSTUME_HEAD))
        return CompositeSetSlotItem(composite, slot, {});
    if (slot > OFF)
        return CompositeSetSlotItem(composite, slot, Existing(items.items[slot]), items.dyes[slot]);

    const ItemId main = Existing(items.items[MAIN]), off = Existing(items.items[OFF]);
    const bool takesBoth = main != ItemId{} && ItCliItemGetData(main).flags & ITEM_TWO_HANDED;
    CompositeSetSlotItem(composite, OFF, takesBoth ? ItemId{} : off, takesBoth ? 0 : items.dyes[OFF]);
    CompositeSetSlotItem(composite, MAIN, main, items.dyes[MAIN]);

    // The weapon decides; what the other hand holds only where there is none.
    UiCharModelPlayWeaponAnim(model, main != ItemId{} || slot == MAIN ? main : off, flags & UI_CHAR_MODEL_AT_ONCE);
}

void UiCharModelPlayWeaponAnim(HModel model, ItemId weapon, bool isAtOnce)
{
    if (!ED_CHECK(model))
        return;
    ModelSequenceRange stance = {};
    for (const char way : WaysToHold(weapon))
        if (stance = ModelFindSequences(model, StandAs(way)); stance.count)
            break;
    if (!stance.count)
        stance = ModelFindSequences(model, ModelSequenceId{STAND});
    ModelPlaySequenceIndex(model, stance.count ? stance.first : 0,
                           MODEL_PLAY_GO_ON | (isAtOnce ? uint32_t{MODEL_PLAY_AT_ONCE} : 0));
}

void UiCharModelLightsAcquire()
{
    if (s_rig.users++ != 0)
        return;
    constexpr uint32_t SUN = 0xFFF2DCB0, SHADE = 0xFFA8B4C8;
    const float share = ModelGetLightShare();
    s_rig.zone.reset(GrLightZoneCreate(GR_ZONE_EXCLUSIVE));
    s_rig.sun.reset(GrLightCreateInZone(s_rig.zone.get(), GrLightKind::DIRECTIONAL, SUN, 0.7f * share));
    GrLightSetDirection(s_rig.sun.get(), {0.45f, -0.72f, 0.53f}, false);     // from above, over a shoulder
    GrLightSetSecondColor(s_rig.sun.get(), SHADE, 0.75f * share);
}

void UiCharModelLightsRelease()
{
    if (ED_CHECK(s_rig.users > 0) && --s_rig.users == 0)
        s_rig = {};
}

void UiCharModelApplyLights(std::span<const HGrModel> models)
{
    if (ED_CHECK(s_rig.users > 0 && !models.empty()))
        GrModelSetLightZone(models, s_rig.zone.get());
}
