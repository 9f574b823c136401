#include "AgentView/AvAnim.h"

#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"
#include "Text/Const/ConstTable.h"

#include <algorithm>

namespace
{
struct AnimStanceRow
{
    uint32_t code;
    std::array<uint32_t, 8> others;     // itself first
};
#include "Tables/AnimKind.inc"
#include "Tables/AnimStance.inc"
static_assert(std::size(ANIM_KIND) == ANIM_KINDS && std::size(ANIM_STANCE) == STANCES);

constexpr uint32_t STANCE_LETTERS = 23;
constexpr uint32_t SEQUENCE_BASE = 0x20000000;
constexpr uint32_t VARIANTS = 3;

// What the cache remembers for a kind and stance: the number of a group from 1, or one of these.
constexpr uint16_t UNKNOWN = 0, NONE = UINT16_MAX;

// What some creatures do now and then, in their usual order.
constexpr uint32_t IDLE_VARIANTS[] = {0x3036F616, 0x313AC9D1, 0x358F8A7B, 0x48A1B171, 0x5E4178FF, 0xBEC590C6};

// Tables outlive their users for a while, unless there are many: a server may name another model for everybody who comes.
constexpr TimeMs PURGE_INTERVAL = 15000, KEPT_UNUSED = 60000;
constexpr size_t MANY = 256;

struct CachedTable
{
    FileRef file;
    std::unique_ptr<std::u16string> path;     // what the reference names, if it does
    bool isLoaded;                            // else it tells of what stands for a missing file
    std::unique_ptr<CharAnimTable> table;
    uint32_t users = 0;
    TimeMs lastUse = 0;
};
struct State
{
    std::vector<CachedTable> tables;
    TimeMs lastPurge = 0;
};
State s_state;

void Purge()
{
    const TimeMs now = TimeGetMs();
    if (TimeDiff(now, s_state.lastPurge) < static_cast<int32_t>(PURGE_INTERVAL))
        return;
    s_state.lastPurge = now;
    std::erase_if(s_state.tables, [now](const CachedTable& cached)
                  { return !cached.users && TimeDiff(now, cached.lastUse) > static_cast<int32_t>(KEPT_UNUSED); });
}
}

const AnimKindRow& AnimKindGet(AnimKind kind)
{
    return ConstRow(ANIM_KIND, kind);
}

uint32_t AvSeqGetId(uint32_t base, uint32_t stance)
{
    return STANCE_LETTERS * base + ConstRow(ANIM_STANCE, stance).code - SEQUENCE_BASE;
}

// --- Tables ---

CharAnimTable::CharAnimTable(HModel model) : m_known(size_t{ANIM_KINDS} * STANCES, UNKNOWN)
{
    std::vector<ModelSequenceId> sequences;
    ModelEnumSequenceIds(model, sequences);
    for (uint32_t i = 0; i < sequences.size(); ++i)
    {
        const auto id = static_cast<uint32_t>(sequences[i]);
        if (!m_groups.empty() && m_groups.back().id == id)
            ++m_groups.back().count;
        else if (m_groups.size() + 1 < NONE)
            m_groups.push_back({id, i, 1});
    }
    ModelEnumLinkLocations(model, m_locations);
    std::ranges::sort(m_locations);
    for (const Group& group : m_groups)
        if (std::ranges::binary_search(IDLE_VARIANTS, group.id))
            m_idleVariants.push_back(group.id);
}

const CharAnimTable::Group* CharAnimTable::Find(uint32_t stance, uint32_t base) const
{
    const uint32_t id = AvSeqGetId(base, stance);
    const auto group = std::ranges::lower_bound(m_groups, id, {}, &Group::id);
    return group != m_groups.end() && group->id == id ? &*group : nullptr;
}

const CharAnimTable::Group* CharAnimTable::Search(uint32_t stance, const AnimKindRow& kind) const
{
    const auto& others = ANIM_STANCE[stance].others;
    for (const uint32_t base : kind.bases)
        for (uint32_t variant = 0; base != SEQUENCE_NONE && variant < VARIANTS; ++variant)
        {
            const uint32_t id = AvSeqGetVariant(base, variant);
            if (id == SEQUENCE_NONE)
                continue;
            const bool ownOnly = !variant && kind.ownStanceOnly;
            for (const uint32_t other : std::span(others).first(ownOnly ? 1 : others.size()))
                if (const Group* found = Find(other, id))
                    return found;
            for (uint32_t other = 0; !ownOnly && other < STANCES; ++other)
                if (const Group* found = Find(other, id))
                    return found;
        }
    return nullptr;
}

AnimSequence CharAnimTable::Lookup(uint32_t stance, AnimKind kind)
{
    if (!ED_CHECK(stance < STANCES && kind < ANIM_KINDS))
        return {};
    uint16_t& known = m_known[size_t{kind} * STANCES + stance];
    if (known == UNKNOWN)
    {
        const Group* found = Search(stance, ANIM_KIND[kind]);
        known = found ? static_cast<uint16_t>(found - m_groups.data() + 1) : NONE;
    }
    if (known == NONE)
        return {};
    const Group& group = m_groups[known - 1u];
    const uint32_t chosen = group.count > 1 ? RandomEffectNext() % group.count : 0;
    return {group.id, static_cast<int32_t>(group.first + chosen), true};
}

std::optional<AnimSequence> CharAnimTable::FindSkillSequence(uint32_t stance, uint32_t base) const
{
    const auto& others = ConstRow(ANIM_STANCE, stance).others;
    for (const uint32_t tried : {others[0], others[1], others[2], uint32_t{STANCE_NONE}})
        if (const Group* found = Find(tried, base))
            return AnimSequence{found->id, static_cast<int32_t>(found->first), true};
    return std::nullopt;
}

uint32_t CharAnimTable::RandomIdleVariant() const
{
    return m_idleVariants.empty() ? SEQUENCE_NONE : m_idleVariants[RandomEffectNext() % m_idleVariants.size()];
}

bool CharAnimTable::HasLinkLocation(ModelLocationId location) const
{
    return std::ranges::binary_search(m_locations, location);
}

// --- The cache ---

CharAnimTableRef AvCharAnimGetTable(HModel model)
{
    Purge();
    const FileRef file = ModelGetFileName(model);
    const bool isLoaded = ModelIsLoaded(model);
    auto cached = std::ranges::find_if(s_state.tables, [&](const CachedTable& known)
                                       { return known.isLoaded == isLoaded && HashByFile::Equal(known.file, file); });
    if (cached == s_state.tables.end())
    {
        CachedTable added{.file = file, .isLoaded = isLoaded, .table = std::make_unique<CharAnimTable>(model)};
        if (file.path)
        {
            added.path = std::make_unique<std::u16string>(file.path);
            added.file.path = added.path->c_str();
        }
        cached = s_state.tables.insert(cached, std::move(added));
    }
    ++cached->users;
    return CharAnimTableRef(cached->table.get());
}

void CharAnimTableRelease::operator()(CharAnimTable* table) const
{
    Purge();
    const auto cached =
        std::ranges::find(s_state.tables, table, [](const CachedTable& known) { return known.table.get(); });
    if (!ED_CHECK(cached != s_state.tables.end()))
        return;
    --cached->users;
    cached->lastUse = TimeGetMs();
    if (!cached->users && s_state.tables.size() > MANY)
        s_state.tables.erase(cached);
}

void AvCharAnimShutdown()
{
    ED_CHECK(std::ranges::none_of(s_state.tables, &CachedTable::users));
    s_state.tables.clear();
}
