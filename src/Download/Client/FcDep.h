// The table of all files that the servers have: which version of each is current, and which others it needs.
//
// It comes from a server. A record that can't be right is left out, and so is a need that names no file: a file below
// FC_FIRST_SERVED_ID, ids that the archive uses otherwise, a version that is older than its base, an id that an earlier
// record has taken.
#pragma once

#include "Download/Client/FcInt.h"

#include <memory>

enum class FcDepError : uint32_t
{
    NONE = 0,
    TOO_SHORT = 1,
    UNKNOWN_FORM = 2,
    NO_VERSION = 3,
    NO_BASE = 4,
    NO_END = 5     // of what a file needs
};

enum class FcDepth
{
    ALONE,
    WITH_NEEDS
};

class FcDepTable
{
public:
    // Null with the error when the bytes are no table.
    static std::unique_ptr<FcDepTable> Load(std::span<const uint8_t> bytes, FcDepError& error);

    std::vector<FcFile> Files() const;         // as the table lists them
    const FcFile* Find(FileId base) const;     // null for a file that it lacks

    // Each of the files once, and after what it needs. What the table lacks is left out. One thread at a time.
    std::vector<FcFile> Resolve(std::span<const FileId> bases, FcDepth depth);

    // Whether the condition holds for one of the files that this one needs itself.
    template <typename Condition>
    bool NeedsAny(FileId base, Condition&& condition) const
    {
        const uint32_t record = FindRecord(base);
        if (record == NO_RECORD)
            return false;
        for (uint32_t i = m_records[record].firstNeed; i < m_records[record + 1].firstNeed; ++i)
            if (condition(m_records[m_needs[i]].file))
                return true;
        return false;
    }

private:
    static constexpr uint32_t NO_RECORD = ~0u;

    struct Record
    {
        FcFile file;
        uint32_t firstNeed;     // the next record tells where its needs end
    };
    struct Base
    {
        FileId file;
        uint32_t record;
    };
    struct Open     // a record whose needs are being visited, from the last to the first
    {
        uint32_t record;
        uint32_t nextNeed;     // the one behind it
    };

    uint32_t GroupOf(FileId base) const;
    uint32_t FindRecord(FileId base) const;
    void SortBases();
    void LinkNeeds(std::span<const FileId> needs);
    void Visit(uint32_t record, std::vector<FcFile>& found);
    bool Mark(uint32_t record);

    std::vector<Record> m_records;     // and one for the end
    std::vector<uint32_t> m_needs;     // records
    std::vector<Base> m_bases;         // sorted
    // Where in that list bases with the same upper bits begin. Most stand alone, so finding one takes a step or two; a table
    // that is made to be slow costs a search by halves.
    std::vector<uint32_t> m_firstBase;
    uint32_t m_lowerBits = 0;
    // Of each record: the last round that came to it. Small, since most looks at a file end here.
    std::vector<uint8_t> m_marks;
    uint8_t m_round = 0;
    std::vector<uint32_t> m_wanted;
    std::vector<Open> m_open;
};
