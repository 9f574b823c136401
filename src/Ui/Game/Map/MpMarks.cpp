#include "Ui/Game/Map/MpMarks.h"

#include "AgentView/AvApi.h"
#include "AgentView/AvPeople.h"
#include "Base/rtl/Math.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Map/Map.h"
#include "Ui/Game/Map/MpFlags.h"

#include <algorithm>
#include <cmath>

namespace
{
void AddTrail(MpSigns& signs, const MpScale& scale)
{
    constexpr float CELL = 1152, PARTS = 63, WIDTH = 3;
    constexpr uint32_t COLOR = 0xFF806A4C, BITS = 6, MASK = 63;
    const AvTrailGrid trail = AvGetTrailGrid();
    const Rect map = MapGetRect();
    // From a cell before what is seen: marks at the end of a cell lie on the edge to the next one.
    const auto cellAt = [](float way, uint32_t cells)
    { return way > 0 ? static_cast<uint32_t>(std::min(way / CELL, static_cast<float>(cells))) : 0; };
    const uint32_t firstColumn = cellAt(scale.world.x0 - map.x0 - CELL, trail.columns),
                   firstRow = cellAt(scale.world.y0 - map.y0 - CELL, trail.rows),
                   endColumn = cellAt(scale.world.x1 - map.x0 + CELL, trail.columns),
                   endRow = cellAt(scale.world.y1 - map.y0 + CELL, trail.rows);
    for (uint32_t row = firstRow; row < endRow; ++row)
        for (uint32_t column = firstColumn; column < endColumn; ++column)
        {
            const uint32_t cell = trail.cells[row * trail.columns + column];
            const auto placeOf = [](uint32_t index, uint32_t part)
            { return (static_cast<float>(index) + static_cast<float>(part & MASK) / PARTS) * CELL; };
            const Vec2 point = {map.x0 + placeOf(column, cell), map.y0 + placeOf(row, cell >> BITS)};
            if (cell && scale.Shows(point))
                signs.Add(MpSign::PLAIN, scale.ToScreen(point), WIDTH, COLOR);
        }
}

// Everybody but the player, and where they are seen.
template <typename Visit>
void ForEachOther(const MpScale& scale, Visit&& visit)
{
    const AgentId own = CharCliPlayerGetAgent();
    for (const AvMapPerson& person : AvQueryPeople(scale.world, FILTER_CHARACTERS))
        if (person.agent != own)
            visit(person, scale.ToScreen(person.place));
}

void AddPeople(MpSigns& signs, const MpScale& scale)
{
    constexpr float USUAL = 8, PARTY = 11;
    const PartyId party = PyCliGetOwnPartyId();
    const auto isMember = [party](const AvMapPerson& person)
    {
        return party != PartyId{} && (person.player != PlayerId{} ? PyCliRosterFindPlayer(party, person.player)
                                                                  : PyCliRosterFindAgent(party, person.agent));
    };
    ForEachOther(scale,
                 [&](const AvMapPerson& person, Vec2 place)
                 {
                     signs.Add(person.isDead ? MpSign::DEAD : MpSign::COLORED, place, isMember(person) ? PARTY : USUAL,
                               person.isDead ? MpSigns::WHITE : person.color);
                 });
}

MpSign SignOf(const CharCliMarker& marker)
{
    const auto sign = static_cast<MpSign>(marker.sign);
    return sign > MpSign::PARTY && sign <= MpSign::SIGNAL ? sign : MpSign::MARKER;
}

void AddPlaces(MpSigns& signs, const MpScale& scale)
{
    constexpr float SIZE = 18, MARGIN = 8, POLE = 0.35f;
    for (const CharCliMarker& marker : CharCliMarkerEnum())
        if (scale.Shows(marker.place.Point()))
            signs.Add(SignOf(marker), scale.ToScreen(marker.place.Point()), SIZE);
    for (uint32_t flag = 0; flag < MP_FLAGS; ++flag)
        if (const Vec2 place = MpFlagGetPlace(flag).Point(); scale.Shows(place))
            signs.Add(static_cast<MpSign>(uint32_t(MpSign::FLAG) + flag), scale.ToScreen(place) + Vec2{0, SIZE * POLE},
                      SIZE);
    const CharCliActiveQuest quest = CharCliQuestGetActive();
    if (quest.quest != QuestId{} && quest.map == MsCliGetMapId() && std::isfinite(quest.place.x) &&
        std::isfinite(quest.place.y))
        signs.Add(MpSign::QUEST, MpScaleToEdge(scale, scale.ToScreen(quest.place.Point()), MARGIN), SIZE);
}

void AddSelf(MpSigns& signs, const MpScale& scale)
{
    constexpr float SIZE = 20;
    const AgentId own = CharCliPlayerGetAgent();
    const Vec3 place = AvAgentGetPosition(own);
    Vec2 facing = AvAgentGetFacing(own);
    if (AvAgentIsValid(own) && scale.Shows({place.x, place.y}) && Vec2NormalizeInPlace(facing))
        signs.Add(MpSign::SELF, scale.ToScreen({place.x, place.y}), SIZE, MpSigns::WHITE, facing);
}
}

void MpMarksAdd(MpSigns& signs, const MpScale& scale)
{
    AddTrail(signs, scale);
    AddPeople(signs, scale);
    AddPlaces(signs, scale);
    AddSelf(signs, scale);
}

AgentId MpMarksFindPerson(const MpScale& scale, Vec2 screen)
{
    constexpr float NEAR = 7;
    AgentId nearest{};
    float least = NEAR * NEAR;
    ForEachOther(scale,
                 [&](const AvMapPerson& person, Vec2 place)
                 {
                     const float distance = Vec2LengthSquared(place - screen);
                     if (distance >= least)
                         return;
                     least = distance;
                     nearest = person.agent;
                 });
    return nearest;
}
