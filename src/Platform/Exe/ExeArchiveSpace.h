// The free space of an archive file.
//
// What is freed isn't used again before the commit after it is on the disk: until then the tables in force may still
// name it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class ArchiveSpace
{
public:
    explicit ArchiveSpace(uint32_t sectorSize);
    ~ArchiveSpace();
    ArchiveSpace(ArchiveSpace&&) noexcept;
    ArchiveSpace& operator=(ArchiveSpace&&) noexcept;

    uint64_t RoundUp(uint64_t size) const { return (size + m_sectorSize - 1) & ~uint64_t{m_sectorSize - 1}; }

    // While the tables load: the gaps between the extents, in ascending order, and where the last extent ends.
    void AddGap(uint64_t offset, uint64_t size);
    void SetEnd(uint64_t end) { m_end = end; }

    // The smallest free block that is large enough, or the end of the file.
    uint64_t Allocate(uint32_t size);
    void Free(uint64_t offset, uint32_t size);

    // A commit begins: what was freed so far is released once it is done.
    void BeginRelease();
    void Release();

    uint64_t End() const { return m_end; }

private:
    struct Block
    {
        uint64_t offset;
        uint64_t size;
    };
    struct Trees;

    void Insert(const Block& block);
    void Remove(const Block& block);
    void ReleaseBlock(Block block);

    uint32_t m_sectorSize;
    uint64_t m_end = 0;
    std::unique_ptr<Trees> m_trees;
    std::vector<Block> m_pending;
    std::vector<Block> m_releasing;
};
