#include "Base/rtl/Log.h"
#include "Model/MdlDecompInt.h"

#include <algorithm>
#include <numeric>

namespace
{
// Vertices that hang together: each leads to another one of its group, the last one to itself.
class Groups
{
public:
    explicit Groups(uint32_t count) : m_next(count) { std::iota(m_next.begin(), m_next.end(), 0); }

    uint32_t Find(uint32_t vertex)
    {
        while (m_next[vertex] != vertex)
            vertex = m_next[vertex] = m_next[m_next[vertex]];
        return vertex;
    }
    void Join(uint32_t a, uint32_t b) { m_next[Find(a)] = Find(b); }

private:
    std::vector<uint32_t> m_next;
};
}

bool ModelClothValidate(uint32_t vertexCount, std::span<const uint16_t> indices, uint32_t pinnedCount)
{
    if (indices.empty() || indices.size() % 3 || pinnedCount == 0 || pinnedCount > vertexCount ||
        *std::ranges::max_element(indices) >= vertexCount)
        return false;

    Groups groups(vertexCount);
    std::vector<bool> isUsed(vertexCount), hangs(vertexCount);
    for (size_t i = 0; i < indices.size(); ++i)
    {
        isUsed[indices[i]] = true;
        groups.Join(indices[i], indices[i - i % 3]);
    }
    for (uint32_t pinned = 0; pinned < pinnedCount; ++pinned)
    {
        if (!isUsed[pinned])
            return false;
        hangs[groups.Find(pinned)] = true;
    }
    for (size_t i = 0; i < indices.size(); i += 3)
        if (!hangs[groups.Find(indices[i])])
        {
            LogPrint(LOG_FAILURE, "Cloth edge (%u, %u) is not connected to a locked vertex.", indices[i],
                     indices[i + 1]);
            return false;
        }
    return true;
}
