#include "Client/Character/ChCliInt.h"

#include "Text/Const/ConstAttrib.h"

namespace
{
constexpr uint32_t HIGHEST_RANK = 255;     // that a server may report, with all that items add
constexpr int32_t CANNOT_RAISE = -1;

AttribRecord* Find(AgentId agent)
{
    return s_client->attributes.Find(agent);
}

bool IsProfession(ProfessionId profession)
{
    return profession != PROFESSION_NONE && profession < PROFESSION_UNKNOWN;
}

// Whether the agent's professions have the attribute.
bool MayHave(AgentId agent, AttributeId attribute)
{
    const ProfessionId profession = ConstAttribGetProfession(attribute);
    return IsProfession(profession) && ProfessionHas(agent, profession) &&
           (profession == CharCliAgentGetPrimary(agent) || !ConstAttribIsPrimary(attribute));
}

void UpdateCosts(const AttribRecord& record, AttribEntry& entry)
{
    // Changes under way can lead beyond the last rank.
    const auto rank = static_cast<uint32_t>(std::clamp<int32_t>(entry.rank, 0, CHAR_MAX_RANK));
    entry.refund = static_cast<int32_t>(CharDataGetRankCost(rank));
    entry.cost = MayHave(record.agent, entry.attribute) ? CharDataGetNextRankCost(rank) : CANNOT_RAISE;
}

// A change never takes more than there is; what it took is what it gives back.
void ClampRank(AttribChange& change, const AttribEntry& entry)
{
    change.rank = std::max(change.rank, -entry.rank);
}
void ClampPoints(AttribChange& change, const AttribRecord& record)
{
    change.points = std::max(change.points, -record.freePoints);
}

void Revert(AttribRecord& record, const AttribChange& change)
{
    if (AttribEntry* entry = record.entries.Find(change.attribute))
    {
        entry->rank = std::max(entry->rank - change.rank, 0);
        entry->effectiveRank = std::max(entry->effectiveRank - change.rank, 0);
        UpdateCosts(record, *entry);
    }
    record.freePoints = std::max(record.freePoints - change.points, 0);
    GamePost(FreePointsChanged{record.agent, static_cast<uint32_t>(record.freePoints)});
}

// As the server has it, and then what the player has asked for since.
const AttribEntry& Set(AttribRecord& record, AttributeId attribute, uint32_t rank, uint32_t effectiveRank)
{
    AttribEntry& entry = record.entries.Put(attribute);
    entry = {attribute, static_cast<int32_t>(rank), static_cast<int32_t>(effectiveRank)};
    for (AttribChange& change : record.changes)
        if (change.attribute == attribute)
        {
            ClampRank(change, entry);
            entry.rank += change.rank;
            entry.effectiveRank += change.rank;
        }
    UpdateCosts(record, entry);
    return entry;
}

void SetAndTell(AttribRecord& record, AttributeId attribute, uint32_t rank, uint32_t effectiveRank)
{
    const AttribEntry entry = Set(record, attribute, rank, effectiveRank);
    GamePost(AttributeChanged{record.agent, &entry});
}

// The chapters whose professions an agent may have: those of the account for the own character.
uint32_t Chapters(AgentId agent)
{
    if (agent != CharCliPlayerGetAgent())
        return ~0u;
    return ProfessionIsForMatches(agent) ? MsCliGetMatchChapters() : MsCliGetStoryChapters();
}

void AddProfession(AttribRecord& record, ProfessionId profession, bool isPrimary, uint32_t chapters)
{
    if (!IsProfession(profession) || !(chapters >> ConstCharGetProfessionChapter(profession) & 1))
        return;
    uint32_t cursor = 0;
    for (AttributeId attribute; (attribute = ConstAttribNextOfProfession(profession, cursor)) != ATTRIB_NONE;)
        if ((isPrimary || !ConstAttribIsPrimary(attribute)) && !record.entries.Has(attribute))
            SetAndTell(record, attribute, 0, 0);
}

// The list has the attributes of the agent's professions, and others only while they have a rank.
void UpdateList(AttribRecord& record)
{
    const uint32_t chapters = Chapters(record.agent);
    for (size_t i = record.entries.Count(); i-- > 0;)
    {
        const AttribEntry entry = record.entries.begin()[i];
        const bool isAllowed = MayHave(record.agent, entry.attribute) &&
                               chapters >> ConstCharGetProfessionChapter(ConstAttribGetProfession(entry.attribute)) & 1;
        if (isAllowed || entry.rank || entry.effectiveRank)
            continue;
        record.entries.Remove(entry.attribute);
        GamePost(AttributeGone{record.agent, entry.attribute});
    }
    AddProfession(record, CharCliAgentGetPrimary(record.agent), true, chapters);
    AddProfession(record, CharCliAgentGetSecondary(record.agent), false, chapters);
}

struct Receiver
{
    static void On(const In::AttributePoints& in)
    {
        AttribRecord* record = Find(in.agent) ? nullptr : CharPutRecord(s_client->attributes, in.agent);
        if (!record)
            return ClientRefuse(in);
        record->freePoints = static_cast<int32_t>(in.freePoints);
        record->totalPoints = static_cast<int32_t>(in.totalPoints);
    }

    static void On(const In::AttributeFreePoints& in)
    {
        AttribRecord* record = Find(in.agent);
        if (!record)
            return ClientRefuse(in);
        record->freePoints = static_cast<int32_t>(in.points);
        for (AttribChange& change : record->changes)
        {
            ClampPoints(change, *record);
            record->freePoints += change.points;
        }
        GamePost(FreePointsChanged{in.agent, in.points});
    }
    static void On(const In::AttributeTotalPoints& in)
    {
        AttribRecord* record = Find(in.agent);
        if (!record)
            return ClientRefuse(in);
        record->totalPoints = static_cast<int32_t>(in.points);
        GamePost(TotalPointsChanged{in.agent, in.points});
    }

    // Three lists of equal length in one; what is left over isn't used.
    static void On(const In::AttributeRanks& in)
    {
        const std::span<const uint32_t> all = in.lists;
        const size_t count = all.size() / 3;
        const auto attributes = all.first(count);
        const auto ranks = all.subspan(count, 2 * count);
        AttribRecord* record = Find(in.agent);
        if (!record || std::ranges::any_of(attributes, [](uint32_t id) { return id >= ATTRIB_COUNT; }) ||
            std::ranges::any_of(ranks, [](uint32_t rank) { return rank > HIGHEST_RANK; }))
            return ClientRefuse(in);

        for (const AttribChange& change : record->changes)
        {
            record->freeIds.Append(change.id);
            Revert(*record, change);
        }
        record->changes.Clear();
        // Whoever lists attributes is told of those that aren't there any more.
        std::vector<AttributeId> before;
        for (const AttribEntry& entry : record->entries)
            before.push_back(entry.attribute);
        record->entries.Clear();
        for (size_t i = 0; i < count; ++i)
            SetAndTell(*record, AttributeId{attributes[i]}, ranks[i], ranks[count + i]);
        UpdateList(*record);
        for (const AttributeId attribute : before)
            if (!record->entries.Has(attribute))
                GamePost(AttributeGone{in.agent, attribute});
    }
    static void On(const In::AttributeRank& in)
    {
        AttribRecord* record = Find(in.agent);
        if (!record || in.attribute >= ATTRIB_NONE)
            return ClientRefuse(in);
        SetAndTell(*record, in.attribute, in.rank, in.effectiveRank);
        UpdateList(*record);
    }

    // What the client did ahead of the server is taken back: the server reports the new rank by itself.
    static void On(const In::AttributeChangeDone& in)
    {
        AttribRecord* record = Find(in.agent);
        if (!record)
            return;
        const auto* change = std::ranges::find(record->changes, in.change, &AttribChange::id);
        if (change == record->changes.end())
            return ClientRefuse(in);
        const AttribChange done = *change;
        record->changes.Remove(static_cast<size_t>(change - record->changes.begin()));
        record->freeIds.Append(done.id);
        Revert(*record, done);
    }
};
const GameReceiver<Receiver> s_receiver;

// Does a change at once, and answers the number under which the server will confirm it.
uint32_t Change(AttribRecord& record, AttribEntry& entry, int32_t rank, int32_t points)
{
    AttribChange& change = record.changes.Add(
        AttribChange{record.freeIds.IsEmpty() ? record.nextId++ : record.freeIds.Pop(), entry.attribute, rank, points});
    const uint32_t id = change.id;
    ClampRank(change, entry);
    ClampPoints(change, record);
    entry.rank += change.rank;
    entry.effectiveRank += change.rank;
    record.freePoints += change.points;
    UpdateCosts(record, entry);

    const AttribEntry changed = entry;
    GamePost(FreePointsChanged{record.agent, static_cast<uint32_t>(record.freePoints)});
    GamePost(AttributeChanged{record.agent, &changed});
    return id;
}
}

void AttribUpdateAgent(AgentId agent)
{
    AttribRecord* record = Find(agent);
    if (!record)
        return;
    for (size_t i = 0; i < record->entries.Count(); ++i)
    {
        AttribEntry& entry = record->entries.begin()[i];
        const int32_t cost = entry.cost;
        UpdateCosts(*record, entry);
        if (const AttribEntry changed = entry; changed.cost != cost)
            GamePost(AttributeChanged{agent, &changed});
    }
    UpdateList(*record);
}

std::span<const AttribEntry> CharCliAttribEnum(AgentId agent)
{
    const AttribRecord* record = Find(agent);
    return record ? std::span<const AttribEntry>(record->entries) : std::span<const AttribEntry>();
}

const AttribEntry* CharCliAttribGet(AgentId agent, AttributeId attribute)
{
    static constexpr AttribEntry NONE;
    const AttribRecord* record = ED_CHECK(attribute < ATTRIB_NONE) ? Find(agent) : nullptr;
    const AttribEntry* entry = record ? record->entries.Find(attribute) : nullptr;
    return entry ? entry : &NONE;
}

int32_t CharCliAttribGetFreePoints(AgentId agent)
{
    const AttribRecord* record = Find(agent);
    return record ? record->freePoints : 0;
}

int32_t CharCliAttribGetTotalPoints(AgentId agent)
{
    const AttribRecord* record = Find(agent);
    return record ? record->totalPoints : 0;
}

void CharCliAttribIncrease(AgentId agent, AttributeId attribute)
{
    AttribRecord* record = Find(agent);
    AttribEntry* entry = record ? record->entries.Find(attribute) : nullptr;
    if (!entry || entry->cost <= 0 || entry->cost > record->freePoints)
        return;
    const uint32_t change = Change(*record, *entry, 1, -entry->cost);
    GameSend(Out::AttributeRaise{.agent = agent, .change = change, .attribute = attribute});
}

void CharCliAttribDecrease(AgentId agent, AttributeId attribute)
{
    AttribRecord* record = Find(agent);
    AttribEntry* entry = record ? record->entries.Find(attribute) : nullptr;
    if (!entry || !entry->rank)
        return;
    const uint32_t change = Change(*record, *entry, -1, entry->refund);
    GameSend(Out::AttributeLower{.agent = agent, .change = change, .attribute = attribute});
}

void CharCliAttribSetAll(AgentId agent, std::span<const AttributeId> attributes, std::span<const uint32_t> ranks)
{
    Out::AttributeSetAll out{.agent = agent};
    if (Find(agent) && ED_CHECK(attributes.size() == ranks.size()) && out.attributes.Assign(attributes) &&
        out.ranks.Assign(ranks))
        GameSend(out);
}
