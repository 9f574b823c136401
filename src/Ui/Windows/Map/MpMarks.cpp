#include "Ui/Windows/Map/MpMarks.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Math.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Map/Map.h"
#include "Ui/Windows/Map/MpFlags.h"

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
    for (uint32_t row = 0; row < trail.rows; ++row)
        for (uint32_t column = 0; column < trail.columns; ++column)
        {
            const uint32_t cell = trail.cells[row * trail.columns + column];
            const auto placeOf = [](uint32_t index, uint32_t part)
            { return (static_cast<float>(index) + static_cast<float>(part & MASK) / PARTS) * CELL; };
            const Vec2 point = {map.x0 + placeOf(column, cell), map.y0 + placeOf(row, cell >> BITS)};
            if (cell && scale.Shows(point))
                signs.Add(MpSign::PLAIN, scale.ToScreen(point), WIDTH, COLOR);
        }
}

bool IsIn(PartyId party, AgentId agent)
{
    if (party == PartyId{})
        return false;
    const PlayerId player = AvCharGetPlayerNumber(agent);
    return player != PlayerId{} ? PyCliRosterFindPlayer(party, player) : PyCliRosterFindAgent(party, agent);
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

void MpMarks::Add(MpSigns& signs, const MpScale& scale)
{
    AddTrail(signs, scale);
    AddPeople(signs, scale);
    AddPlaces(signs, scale);
    AddSelf(signs, scale);
}

void MpMarks::AddPeople(MpSigns& signs, const MpScale& scale)
{
    constexpr uint32_t EVERYBODY = 0xDB;
    constexpr float USUAL = 8, PARTY = 11;
    const AgentId own = CharCliPlayerGetAgent();
    const PartyId party = PyCliGetOwnPartyId();
    m_people.clear();
    for (const AgentId agent : AvQueryRect(scale.world, EVERYBODY))
    {
        const Vec3 place = AvAgentGetPosition(agent);
        if (agent == own || !scale.Shows({place.x, place.y}))
            continue;
        const bool isDead = AvCharGetFlags(agent) & CHAR_DEAD;
        m_people.push_back({agent, scale.ToScreen({place.x, place.y})});
        signs.Add(isDead ? MpSign::DEAD : MpSign::COLORED, m_people.back().place, IsIn(party, agent) ? PARTY : USUAL,
                  isDead ? MpSigns::WHITE : AvCharGetNameColor(agent, false));
    }
}

AgentId MpMarks::FindPerson(Vec2 screen) const
{
    constexpr float NEAR = 7;
    const auto distance = [screen](const Person& person) { return Vec2LengthSquared(person.place - screen); };
    const auto nearest = std::ranges::min_element(m_people, {}, distance);
    return nearest != m_people.end() && distance(*nearest) < NEAR * NEAR ? nearest->agent : AgentId{};
}
