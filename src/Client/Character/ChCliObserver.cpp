#include "Client/Character/ChCliInt.h"

#include "Base/rtl/Time.h"

namespace
{
constexpr TimeMs INTERVAL = 5000;
constexpr float NEAR = 1250;     // world units
constexpr float FAR = 2000;

// How much somebody counts at a squared distance from what is watched.
float ScoreAt(float distanceSquared)
{
    return distanceSquared > FAR * FAR ? 0.25f : distanceSquared > NEAR * NEAR ? 0.5f : 1;
}
constexpr float SCORE_OF_CHOSEN = 100;     // who is followed or selected

struct Side
{
    uint32_t tag = 0;
    float score = 0;
};

std::optional<Vec2> FollowedPoint(const CharObserver& observer)
{
    if (observer.agent != AgentId{} && AgIsAgentActive(observer.agent))
        return AgGetAgentPoint(observer.agent);
    const CharCliMarker* marker = observer.marker ? CharCliMarkerGet(observer.marker) : nullptr;
    return marker ? std::optional(marker->place.Point()) : std::nullopt;
}

// Players and their companions do; creatures don't.
bool TakesPart(const CharAgentRecord& record)
{
    if (CharCliIsPlayerDefinition(record.definition) || CharCliMinionFind(record.agent))
        return true;
    const CharDefinition* definition = CharCliDefinitionFind(record.definition);
    return definition && definition->flags & (CHAR_HENCHMAN | CHAR_PARTY_MEMBER);
}

void Follow(AgentId agent, uint32_t marker)
{
    s_client->observer.agent = agent;
    s_client->observer.marker = marker;
}

// One look at everybody is enough for a picture, however long a step the server's clock takes and whomever it names. What
// comes after that waits.
void Rank(TimeMs wait)
{
    if (s_client->observer.ranked == TimeGetMs())
        AgTimerSetDue(s_client->observer, AgGetServerTime() + wait);
    else
        CharCliObserverUpdate();
}

struct Receiver
{
    static constexpr TimeMs SOON = 1;

    static void On(const In::ObserverFollowAgent& in)
    {
        Follow(in.agent, 0);
        AvSetViewAgent(in.agent);
        Rank(SOON);
        if (in.isTarget)
            AvSelectSetTarget(in.agent);
    }
    static void On(const In::ObserverFollowMarker& in)
    {
        if (!CharCliMarkerGet(in.marker))
            return ClientRefuse(in);
        Follow({}, in.marker);
        AvSetViewMarker(in.marker);
        Rank(SOON);
        AvSelectSetTarget({});
    }
};
const GameReceiver<Receiver> s_receiver;
}

void CharObserver::Fire()
{
    Rank(INTERVAL);
}

void CharCliObserverUpdate()
{
    const std::optional<Vec2> center = FollowedPoint(s_client->observer);
    if (!center)
        return;
    s_client->observer.ranked = TimeGetMs();

    SortedArray<Side, &Side::tag> sides;
    for (const CharPlayer& player : s_client->players)
        if (player.agent != AgentId{} && AgIsAgentActive(player.agent))
            if (const uint32_t tag = AgGetAgentTag(player.agent))
                sides.Put(tag);
    for (const CharAgentRecord& record : s_client->records)
    {
        if (!TakesPart(record) || !AgIsAgentActive(record.agent))
            continue;
        Side* side = sides.Find(AgGetAgentTag(record.agent));
        if (!side)
            continue;
        const bool isChosen = record.agent == s_client->observer.agent || record.agent == AvSelectGetTarget();
        const Vec2 away = AgGetAgentPoint(record.agent) - *center;
        side->score += isChosen ? SCORE_OF_CHOSEN : ScoreAt(away.x * away.x + away.y * away.y);
    }

    std::vector<Side> ranking(sides.begin(), sides.end());
    std::ranges::stable_sort(ranking, std::greater(), &Side::score);
    std::vector<uint32_t> tags(ranking.size());
    std::ranges::transform(ranking, tags.begin(), &Side::tag);
    GamePost(ObserverRanked{tags});
    AgTimerSetDue(s_client->observer, AgGetServerTime() + INTERVAL);
}
