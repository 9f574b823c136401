#include "Platform/Exe/ExeArchiveSpace.h"

#include "Base/Error/Check.h"
#include "Base/rtl/BTree.h"

#include <compare>
#include <tuple>

// Each free block stands in both trees: one finds the best fit, the other the neighbours.
struct ArchiveSpace::Trees
{
    static int Sign(std::strong_ordering order) { return (order > 0) - (order < 0); }

    struct BySize
    {
        int operator()(const Block& a, const Block& b) const
        {
            return Sign(std::tie(a.size, a.offset) <=> std::tie(b.size, b.offset));
        }
    };
    struct ByOffset
    {
        int operator()(const Block& a, const Block& b) const { return Sign(a.offset <=> b.offset); }
    };

    BTree<Block, BySize> bySize;
    BTree<Block, ByOffset> byOffset;
};

ArchiveSpace::ArchiveSpace(uint32_t sectorSize) : m_sectorSize(sectorSize), m_trees(std::make_unique<Trees>())
{
}

ArchiveSpace::~ArchiveSpace() = default;
ArchiveSpace::ArchiveSpace(ArchiveSpace&&) noexcept = default;
ArchiveSpace& ArchiveSpace::operator=(ArchiveSpace&&) noexcept = default;

void ArchiveSpace::AddGap(uint64_t offset, uint64_t size)
{
    Insert({offset, size});
}

uint64_t ArchiveSpace::Allocate(uint32_t size)
{
    const uint64_t needed = RoundUp(size);
    Block best{};
    m_trees->bySize.Search(
        [&](const Block& block)
        {
            if (block.size < needed)
                return 1;
            best = block;
            return -1;
        });
    if (best.size == 0)
    {
        const uint64_t offset = m_end;
        m_end += needed;
        return offset;
    }
    Remove(best);
    if (best.size > needed)
        Insert({best.offset + needed, best.size - needed});
    return best.offset;
}

void ArchiveSpace::Free(uint64_t offset, uint32_t size)
{
    m_pending.push_back({offset, RoundUp(size)});
}

void ArchiveSpace::BeginRelease()
{
    m_releasing.insert(m_releasing.end(), m_pending.begin(), m_pending.end());
    m_pending.clear();
}

void ArchiveSpace::Release()
{
    for (const Block& block : m_releasing)
        ReleaseBlock(block);
    m_releasing.clear();
}

void ArchiveSpace::ReleaseBlock(Block block)
{
    Block before{};
    Block after{};
    m_trees->byOffset.Search(
        [&](const Block& free)
        {
            (free.offset < block.offset ? before : after) = free;
            return free.offset < block.offset ? 1 : -1;
        });
    const uint64_t blockEnd = block.offset + block.size;
    if (!ED_CHECK(before.offset + before.size <= block.offset && (after.size == 0 || after.offset >= blockEnd)))
        return;

    if (before.size != 0 && before.offset + before.size == block.offset)
    {
        Remove(before);
        block = {before.offset, before.size + block.size};
    }
    if (after.size != 0 && after.offset == blockEnd)
    {
        Remove(after);
        block.size += after.size;
    }
    if (blockEnd < m_end)
        Insert(block);
    else
        m_end = block.offset;
}

void ArchiveSpace::Insert(const Block& block)
{
    m_trees->bySize.Insert(block);
    m_trees->byOffset.Insert(block);
}

void ArchiveSpace::Remove(const Block& block)
{
    m_trees->bySize.Delete(block);
    m_trees->byOffset.Delete(block);
}
