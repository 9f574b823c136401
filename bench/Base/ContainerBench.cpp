// Containers beside those of the standard library, on as many objects as a busy district has agents and items.
#include "Base/rtl/BTree.h"
#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Hash.h"

#include "Support/Figure.h"

#include <compare>
#include <cstdlib>
#include <random>
#include <set>
#include <span>
#include <string>
#include <unordered_map>

namespace
{
struct Agent
{
    uint32_t id;
    uint32_t state;
    HashLink byId;
};

struct PlainAgent
{
    uint32_t state;
};

std::vector<uint32_t> MakeIds(size_t count)
{
    std::mt19937 random(1);
    std::vector<uint32_t> ids(count);
    for (uint32_t& id : ids)
        id = random();
    return ids;
}

// Looks the ids up in an order too long for the processor to learn.
std::vector<uint32_t> MakeLookups(const std::vector<uint32_t>& ids)
{
    std::mt19937 random(2);
    std::vector<uint32_t> sought(1 << 16);
    for (uint32_t& id : sought)
        id = ids[random() % ids.size()];
    return sought;
}

// Sets of ids in turn, for the same reason.
class IdSets
{
public:
    explicit IdSets(size_t count) : m_count(count), m_ids(MakeIds(SETS * count)) {}
    std::span<const uint32_t> Next()
    {
        m_next = (m_next + 1) % SETS;
        return std::span(m_ids).subspan(m_next * m_count, m_count);
    }

private:
    static constexpr size_t SETS = 64;
    size_t m_count;
    size_t m_next = 0;
    std::vector<uint32_t> m_ids;
};

std::string Name(const char* what, size_t count)
{
    return std::string(what) + ", " + std::to_string(count);
}

// Both tables are made for as many objects as will come.
void CompareHash(size_t count)
{
    constexpr size_t MOST_BUCKETS = 4096;
    const std::vector<uint32_t> ids = MakeIds(count);
    const std::vector<uint32_t> sought = MakeLookups(ids);

    IdSets ourSets(count), rivalSets(count);
    using Agents = Hash<Agent, &Agent::byId, &Agent::id>;
    CompareSpeed(
        Name("Hash against unordered_map: insert", count).c_str(), 1.5,
        [&]
        {
            BlockPool<Agent> pool;
            Agents table(count, MOST_BUCKETS);
            for (uint32_t id : ourSets.Next())
                table.Insert(*pool.New(id, id));
        },
        [&]
        {
            std::unordered_map<uint32_t, PlainAgent> table(count);
            for (uint32_t id : rivalSets.Next())
                table.emplace(id, PlainAgent{id});
        });

    BlockPool<Agent> pool;
    Agents table(count, MOST_BUCKETS);
    std::unordered_map<uint32_t, PlainAgent> rival(count);
    std::vector<Agent*> agents;
    for (uint32_t id : ids)
    {
        agents.push_back(pool.New(id, id));
        table.Insert(*agents.back());
        rival.emplace(id, PlainAgent{id});
    }
    CompareSpeed(
        Name("Hash against unordered_map: find", count).c_str(), 1.5,
        [&]
        {
            uint32_t sum = 0;
            for (uint32_t id : sought)
                sum += table.Find(id)->state;
            Keep(sum);
        },
        [&]
        {
            uint32_t sum = 0;
            for (uint32_t id : sought)
                sum += rival.find(id)->second.state;
            Keep(sum);
        });
    CompareSpeed(
        Name("Hash against unordered_map: walk", count).c_str(), 1.5,
        [&]
        {
            uint32_t sum = 0;
            for (const Agent& agent : table)
                sum += agent.state;
            Keep(sum);
        },
        [&]
        {
            uint32_t sum = 0;
            for (const auto& [id, agent] : rival)
                sum += agent.state;
            Keep(sum);
        });
    CompareSpeed(
        Name("Hash against unordered_map: fill, empty from the front", count).c_str(), 1.5,
        [&]
        {
            for (Agent* agent : agents)
                table.Insert(*agent);
            while (Agent* agent = table.First())
                table.Remove(*agent);
        },
        [&]
        {
            for (uint32_t id : ids)
                rival.emplace(id, PlainAgent{id});
            while (!rival.empty())
                rival.erase(rival.begin());
        });
}

struct Extent
{
    uint64_t offset;
    uint32_t size;
    bool operator<(const Extent& other) const { return offset < other.offset; }
};

struct ByOffset
{
    auto operator()(const Extent& key, const Extent& extent) const { return key.offset <=> extent.offset; }
};

void CompareTree(size_t count)
{
    const std::vector<uint32_t> ids = MakeIds(count);
    const std::vector<uint32_t> sought = MakeLookups(ids);

    IdSets ourSets(count), rivalSets(count);
    using Extents = BTree<Extent, ByOffset>;
    CompareSpeed(
        Name("BTree against set: insert", count).c_str(), 1.5,
        [&]
        {
            Extents tree;
            for (uint32_t id : ourSets.Next())
                tree.Insert({id, 0});
        },
        [&]
        {
            std::set<Extent> tree;
            for (uint32_t id : rivalSets.Next())
                tree.insert({id, 0});
        });

    Extents tree;
    std::set<Extent> rival;
    for (uint32_t id : ids)
    {
        tree.Insert({id, 0});
        rival.insert({id, 0});
    }
    CompareSpeed(
        Name("BTree against set: find", count).c_str(), 1.5,
        [&]
        {
            uint32_t sum = 0;
            for (uint32_t id : sought)
                sum += tree.Find({id, 0})->offset;
            Keep(sum);
        },
        [&]
        {
            uint32_t sum = 0;
            for (uint32_t id : sought)
                sum += rival.find({id, 0})->offset;
            Keep(sum);
        });
    CompareSpeed(
        Name("BTree against set: walk", count).c_str(), 1.5,
        [&]
        {
            uint32_t sum = 0;
            Extents::Iterator at(tree);
            while (const Extent* extent = at.Next())
                sum += extent->size;
            Keep(sum);
        },
        [&]
        {
            uint32_t sum = 0;
            for (const Extent& extent : rival)     // each in the direction that it is made for
                sum += extent.size;
            Keep(sum);
        });
}
}

BENCH(Hash)
{
    CompareHash(300);
    CompareHash(3000);
}

BENCH(BTree)
{
    CompareTree(300);
    CompareTree(3000);
}

BENCH(BlockPool)
{
    // Objects that come and go, a few hundred alive at a time.
    constexpr size_t LIVE = 256;
    const std::vector<uint32_t> order = MakeIds(4096);
    BlockPool<Agent> pool;
    std::vector<Agent*> agents(LIVE);
    std::vector<void*> blocks(LIVE);
    CompareSpeed(
        "BlockPool against malloc", 3.0,
        [&]
        {
            for (uint32_t at : order)
            {
                pool.Delete(agents[at % LIVE]);
                agents[at % LIVE] = pool.New();
            }
        },
        [&]
        {
            for (uint32_t at : order)
            {
                std::free(blocks[at % LIVE]);
                blocks[at % LIVE] = std::malloc(sizeof(Agent));
                Keep(blocks[at % LIVE]);
            }
        });
    for (void* block : blocks)
        std::free(block);
}
