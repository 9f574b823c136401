#include "Client/ClientServices.h"

#include "AgentView/AvServices.h"
#include "Client/Character/ChCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Gadget/GdCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Map/Map.h"
#include "Model/ModelServices.h"
#include "Platform/Pref/PrApi.h"

namespace
{
ModelCharacter Model(const CharDefinition* definition)
{
    return definition ? ModelCharacter{definition->modelFile, definition->skinFile, definition->flags}
                      : ModelCharacter{};
}

bool IsInTown()
{
    return MsCliGetInstanceKind() == InstanceKind::TOWN;
}

ModelItem GetModelItem(ItemId item)
{
    if (!ItCliItemExists(item))
        return {};
    const ItCliItemData& data = ItCliItemGetData(item);
    return {data.file, data.type, data.dye, data.color, data.flags};
}

std::optional<AvItem> GetItem(ItemId item)
{
    if (!ItCliItemExists(item))
        return {};
    const ItCliItemData& data = ItCliItemGetData(item);
    return AvItem{data.file, data.type, data.dye, data.color, data.flags};
}

constexpr ModelServices MODEL = {
    .getMapCubeTexture =
        []
    {
        constexpr uint32_t SURROUNDINGS = 1;
        return MapGetCubeTexture(SURROUNDINGS).release();
    },
    .getItem = GetModelItem,
    .getDefinition = [](uint32_t definition) { return Model(CharCliDefinitionFind(DefinitionId{definition})); },
    .getAgentDefinition = [](AgentId agent) { return Model(CharCliAgentGetDefinition(agent)); },
    .getAgentColor = CharCliAgentGetColor,
    .getAgentPieces = CharCliCharacterEnumCompositeData,
    .isInTown = IsInTown,
};

constexpr AvServices VIEW = {
    .getName = CharCliAgentFindName,
    .getDefinition = CharCliDefinitionFind,
    .getAppearance = CharCliCharacterGetAppearance,
    .getAllegiance = CharCliAgentGetRelation,
    .getEquipment = CharCliCharacterGetEquipment,
    .isMinion = CharCliMinionFind,
    .getPlayerAgent = CharCliPlayerGetAgentId,
    .getPlayerGroupValue =
        [](PlayerId player)
    {
        const PlayerGroup* group = CharCliPlayerGetLinkedGroupList(player);
        return group ? group->value : 0;
    },
    .getPlayerTitle = CharCliPlayerGetTitleTier,
    .getTitleName = CharCliTitleTierGetName,
    .hidesOwnGuildTag = [] { return CharCliHidesOwnGuildTag() != 0; },
    .getMarkerPlace = [](uint32_t marker) -> std::optional<PathPos>
    {
        const CharCliMarker* found = CharCliMarkerGet(marker);
        return found ? std::optional(found->place) : std::nullopt;
    },

    .getOwnPlayer = MsCliGetPlayerNumber,
    .getMap = MsCliGetMapId,
    .isObserving = MsCliIsObserving,
    .isInTown = IsInTown,
    .getMatchPartyCount = MsCliMatchGetCount,
    .getMatchParty =
        [](uint32_t partyKey)
    {
        if (!MsCliMatchContains(partyKey))
            return AvMatchParty{};
        const PartyId party = MsCliMatchFind(partyKey, 0);
        return AvMatchParty{MsCliMatchGetEmblem(party), MsCliMatchGetColour(party)};
    },

    .getItem = GetItem,
    .getItemModifier = ItCliItemGetModifier,
    .getItemModifierLong = ItCliItemGetModifierLong,
    .getItemName =
        [](ItemId item, bool isColored)
    {
        constexpr uint32_t USUAL = 3;
        return ItCliItemGetName(item, isColored ? USUAL : USUAL & ~ITEM_NAME_COLORED);
    },
    .getItemDescription =
        [](ItemId item)
    {
        constexpr uint32_t ON_THE_GROUND = ITEM_NAME_FULL & ~ITEM_NAME_USE_HINT;     // it can't be used from there
        return ItCliItemGetDescription(item, ON_THE_GROUND);
    },
    .getGadgetKind = GdCliKindGet,
    .getGadgetName = GdCliAgentGetName,

    .getOwnGuild = GuCliGetOwnGuildId,
    .getGuildTag = GuCliGuildGetTag,
    .getGuildEmblem = GuCliGuildGetTabard,
    .isGuildAllied = GuCliGuildIsAllied,
    .isPartyPlayer = [](PlayerId player) { return PyCliPartyFindPlayer({}, player).has_value(); },
    .isPartyHenchman = [](AgentId agent) { return PyCliPartyFindHenchman({}, agent).has_value(); },
    .isPartyHero = [](AgentId agent) { return PyCliPartyFindHero({}, agent).has_value(); },

    .isCinematicRunning = CiCliIsRunning,
};

template <typename Proc>
void Fill(Proc& proc, Proc own)
{
    if (!proc)
        proc = own;
}
}

void ClientFillServices()
{
    ModelServices& model = g_modelServices;
    Fill(model.getMapCubeTexture, MODEL.getMapCubeTexture);
    Fill(model.getItem, MODEL.getItem);
    Fill(model.getDefinition, MODEL.getDefinition);
    Fill(model.getAgentDefinition, MODEL.getAgentDefinition);
    Fill(model.getAgentColor, MODEL.getAgentColor);
    Fill(model.getAgentPieces, MODEL.getAgentPieces);
    Fill(model.isInTown, MODEL.isInTown);
    if (!g_avServices.getName)
        g_avServices = VIEW;
    Fill(
        g_prServices.sendCharacterPrefs,
        +[](uint32_t size, const void* data) {
            return CharCliStorePrefBlob({static_cast<const uint8_t*>(data), size});
        });
}
