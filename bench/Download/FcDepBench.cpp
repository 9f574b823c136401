// The table of files beside standard hash containers.

#include "Support/Figure.h"

#include "Download/Client/FcDep.h"

#include <algorithm>
#include <random>
#include <unordered_map>
#include <unordered_set>

namespace
{
constexpr uint32_t RECORDS = 100'000;
constexpr uint32_t NEEDS = 3;
constexpr uint32_t FIRST_BASE = 400'000;

// Each file needs three that are listed before it: so no circle, which the rival would never leave.
std::vector<uint32_t> SomeTable(std::mt19937& random)
{
    std::vector<uint32_t> words = {0};
    for (uint32_t i = 0; i < RECORDS; ++i)
    {
        words.insert(words.end(), {0x10000000 + i, FIRST_BASE + i});
        for (uint32_t need = 0; i > 0 && need < NEEDS; ++need)
            words.push_back(FIRST_BASE + static_cast<uint32_t>(random()) % i);
        words.push_back(0);
    }
    return words;
}

// What one would write first.
class PlainTable
{
public:
    explicit PlainTable(std::span<const uint32_t> words)
    {
        for (size_t i = 1; i < words.size(); ++i)
        {
            const uint32_t version = words[i];
            Record& record = m_records[words[i + 1]];
            record.version = version;
            for (i += 2; words[i]; ++i)
                record.needs.push_back(words[i]);
        }
    }

    std::vector<FcFile> Resolve(std::span<const FileId> bases) const
    {
        std::unordered_set<uint32_t> seen;
        std::vector<FcFile> found;
        for (const FileId base : bases)
            Visit(IdNumber(base), seen, found);
        return found;
    }

private:
    struct Record
    {
        uint32_t version;
        std::vector<uint32_t> needs;
    };

    void Visit(uint32_t base, std::unordered_set<uint32_t>& seen, std::vector<FcFile>& found) const
    {
        if (!seen.insert(base).second)
            return;
        const Record& record = m_records.at(base);
        for (size_t i = record.needs.size(); i-- > 0;)
            Visit(record.needs[i], seen, found);
        found.push_back({FileId{record.version}, FileId{base}});
    }

    std::unordered_map<uint32_t, Record> m_records;
};
}

BENCH(FcDep)
{
    std::mt19937 random(1);
    const std::vector<uint32_t> words = SomeTable(random);
    FcDepError error;
    const auto ours =
        FcDepTable::Load({reinterpret_cast<const uint8_t*>(words.data()), words.size() * sizeof(uint32_t)}, error);
    const PlainTable rival(words);
    std::vector<FileId> bases;
    for (uint32_t i = 0; i < RECORDS; ++i)
        bases.push_back(FileId{FIRST_BASE + i});
    std::ranges::shuffle(bases, random);
    Require(ours && ours->Resolve(bases, FcDepth::WITH_NEEDS) == rival.Resolve(bases), "both find the same");
    CompareSpeed(
        "files, resolving 100,000 records", 5.0, [&] { Keep(ours->Resolve(bases, FcDepth::WITH_NEEDS).size()); },
        [&] { Keep(rival.Resolve(bases).size()); });
}
