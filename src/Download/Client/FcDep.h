// The table of all files that the servers have: which version of each is current, and which others it needs.
//
// It comes from a server. A record that can't be right is left out, and so is a need that names no file: a file below
// FC_FIRST_SERVED_ID, ids that the archive uses otherwise, a version that is older than its base, an id that an earlier
// record has taken.
//
// Behind the records, a signed one has the SHA-256 of each file's content, how many these are, and the signature. A client with
// a program key goes by no other table, and takes no other content: whoever sends it need not be trusted.
#pragma once

#include "Base/Crypt/CptApi.h"
#include "Download/Client/FcInt.h"

#include <memory>
#include <optional>

enum class FcDepError : uint32_t
{
    NONE = 0,
    TOO_SHORT = 1,
    UNKNOWN_FORM = 2,
    NO_VERSION = 3,
    NO_BASE = 4,
    NO_END = 5,     // of what a file needs
    TOO_LONG = 6,
    NOT_SIGNED = 7,     // also of a program
    WRONG_DIGESTS = 8
};

// Whether this table or program may be used: its signature is valid, or the settings name no key to check it by.
bool FcIsSigned(const FcFile& file, std::span<const uint8_t> bytes);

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

    std::vector<FcFile> Files() const;     // as the table lists them
    std::optional<FcFile> Find(FileId base) const;
    std::optional<CptDigest256> FindDigest(const FcFile& file) const;     // of what servers must send as this version

    // Each of the files once, and after what it needs. What the table lacks is left out. One thread at a time.
    std::vector<FcFile> Resolve(std::span<const FileId> bases, FcDepth depth);

    // Whether the condition holds for one of the files that this one needs itself.
    template <typename Condition>
    bool NeedsAny(FileId base, Condition&& condition) const
    {
        if (const uint32_t record = FindRecord(base))
            for (uint32_t i = record + NEEDS; m_words[i]; ++i)
                if (condition(FileAt(m_words[i])))
                    return true;
        return false;
    }

private:
    // A record is the place in m_words where it begins, and 0 is none. It lies there as in the file: version, base, what it
    // needs, 0. But needs are records. So one look at the memory brings all of it.
    static constexpr uint32_t NEEDS = 2;

    struct Base
    {
        FileId file;
        uint32_t record;
    };

    // Whose needs are being found, from the last to the first.
    struct Open
    {
        uint32_t record;
        uint32_t end;     // of the needs that are left
    };

    FcFile FileAt(uint32_t record) const { return {FileId{m_words[record]}, FileId{m_words[record + 1]}}; }
    uint32_t GroupOf(FileId base) const;
    const Base* FindBase(FileId base) const;
    uint32_t FindRecord(FileId base) const;
    void SortBases();
    Open OpenRecord(uint32_t record);
    void Visit(uint32_t record, std::vector<FcFile>& found);
    bool IsMarked(uint32_t record) const { return m_marks[record / 64] >> record / 2 % 32 & 1; }
    void Mark(uint32_t record) { m_marks[record / 64] |= 1u << record / 2 % 32; }

    std::vector<uint32_t> m_words = {0};
    std::vector<Base> m_bases;               // sorted
    std::vector<CptDigest256> m_digests;     // in the same order, or none
    // Where in that list bases with the same upper bits begin. Most stand alone, so finding one takes a step or two; a table
    // that is made to be slow costs a search by halves.
    std::vector<uint32_t> m_firstBase;
    uint32_t m_lowerBits = 0;
    std::vector<uint32_t> m_marks;     // a bit for each second place, as no record is so short: which ones were opened
    std::vector<uint32_t> m_wanted;
    std::vector<Open> m_open;
};
