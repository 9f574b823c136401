#include "Ui/Game/Shared/Agent/GmApi.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Messages/ItemUpgradeFlags.h"
#include "Text/Const/ConstMission.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"

#include <algorithm>

namespace
{
constexpr uint32_t MAPS_REACHED = 5;     // a set of bits

// Opens when the player has three things, wherever each of them was earned.
constexpr MapId GATE{38};
constexpr uint32_t GATE_BITS[] = {116, 117, 118};

uint32_t GateKind()
{
    const auto isEarned = [](uint32_t bit) { return CharCliFlagSetGet(1).Test(bit) || CharCliFlagSetGet(3).Test(bit); };
    return std::ranges::all_of(GATE_BITS, isEarned) ? uint32_t{MISSION_OF_OUTPOST} : GM_LOCATION_LOCKED;
}

// --- Kinds of items, as they are called where they can be unlocked ---

struct ItemLabel
{
    uint32_t type;
    uint32_t upgrade, part, other;     // texts
};
constexpr uint32_t NO_LABEL = 100267;
constexpr ItemLabel ITEM_LABELS[] = {
    {0, 53717, 8629, 8629},       {2, 8624, 8636, NO_LABEL},       {4, 53717, 8629, 8629},
    {5, 8625, 8637, NO_LABEL},    {7, 53717, 8629, 8629},          {12, NO_LABEL, 39659, NO_LABEL},
    {13, 53717, 8629, 8629},      {15, 8626, 8638, NO_LABEL},      {16, 53717, 8629, 8629},
    {19, 53717, 8629, 8629},      {22, NO_LABEL, 39660, NO_LABEL}, {24, NO_LABEL, 39661, NO_LABEL},
    {26, 8627, 8639, NO_LABEL},   {27, 8628, 8640, NO_LABEL},      {32, 21694, 21697, NO_LABEL},
    {35, 39535, 39539, NO_LABEL}, {36, 39536, 39540, NO_LABEL},
};

bool IsOwnDead()
{
    return AvCharGetFlags(CharCliPlayerGetAgent()) & CHAR_DEAD;
}
}

uint32_t GmMapGetLocationKind(MapId map)
{
    constexpr uint32_t CLOSED_CAMPAIGNS = 1 << 4 | 1 << 5;
    if (map == GATE)
        return GateKind();
    const ConstMission& mission = ConstMissionGet(map);
    const bool isClosed = CLOSED_CAMPAIGNS >> mission.campaign & 1 && mission.flags & MISSION_MUST_BE_REACHED &&
                          !CharCliMapGetProgress(IdNumber(map)) && mission.unlockBit != MISSION_NEVER_LOCKED &&
                          !CharCliFlagSetGet(MAPS_REACHED).Test(mission.unlockBit);
    return isClosed ? GM_LOCATION_LOCKED : mission.kind;
}

float GmTextGetReadSeconds(std::u16string_view text)
{
    constexpr float PER_CHARACTER = 0.075f;
    return PER_CHARACTER * static_cast<float>(text.size()) + 1;
}

CodedText GmSkillGetDescription(SkillId skill, bool isConcise)
{
    return GmSkDescribeRange(skill, isConcise);
}

TextId GmItemGetTypeLabel(uint32_t type, uint32_t flags)
{
    constexpr TextId UNLOCKED{39906};
    if (flags & ITEM_UPGRADE_INSCRIPTION)
        return UNLOCKED;
    const auto* label = std::ranges::find(ITEM_LABELS, type, &ItemLabel::type);
    if (label == std::end(ITEM_LABELS))
        return TextId{NO_LABEL};
    // What is both counts as an upgrade, where its type has any.
    const uint32_t part = flags & ITEM_UPGRADE_SUFFIX ? label->part : label->other;
    return TextId{flags & ITEM_UPGRADE_PREFIX && label->upgrade != NO_LABEL ? label->upgrade : part};
}

// Whoever watches a match is on everybody's side, and the dead on that of those who can still help.
bool GmPlayerIsOnOwnSide(PlayerId player)
{
    if (player == PlayerId{})
        return false;
    return MsCliIsObserving() || player == MsCliGetPlayerNumber() ||
           (IsOwnDead() && PyCliPartyFindPlayer({}, player).has_value());
}

bool GmAgentIsOnOwnSide(AgentId agent)
{
    if (agent == AgentId{})
        return false;
    if (const PlayerId player = AvCharGetPlayerNumber(agent); player != PlayerId{})
        return GmPlayerIsOnOwnSide(player);
    const auto isCompanion = [&]
    {
        return PyCliPartyFindHenchman({}, agent) || PyCliPartyFindHero({}, agent) ||
               std::ranges::count(PyCliPartyGetMinions({}), agent) > 0;
    };
    return MsCliIsObserving() || agent == CharCliPlayerGetAgent() || (IsOwnDead() && isCompanion());
}
