#include "Download/Client/FcDep.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Log.h"

#include <algorithm>

namespace
{
// The records as they stand in the file, with the bases of what they need one after the other.
struct Parsed
{
    std::vector<FcFile> files;
    std::vector<uint32_t> firstNeed;
    std::vector<FileId> needs;
};

FcDepError Parse(std::span<const uint8_t> bytes, Parsed& parsed)
{
    ByteReader in(bytes);
    const uint32_t form = in.U32();
    if (in.HasFailed())
        return FcDepError::TOO_SHORT;
    if (form != 0)
        return FcDepError::UNKNOWN_FORM;
    while (in.Left())
    {
        const FcFile file = {FileId{in.U32()}, FileId{in.U32()}};
        if (in.HasFailed())
            return FcDepError::TOO_SHORT;
        if (file.version == FILE_ID_NONE)
            return FcDepError::NO_VERSION;
        if (file.base == FILE_ID_NONE)
            return FcDepError::NO_BASE;
        parsed.files.push_back(file);
        parsed.firstNeed.push_back(static_cast<uint32_t>(parsed.needs.size()));
        while (const uint32_t need = in.U32())
            parsed.needs.push_back(FileId{need});
        if (in.HasFailed())
            return FcDepError::NO_END;
    }
    parsed.firstNeed.push_back(static_cast<uint32_t>(parsed.needs.size()));
    return FcDepError::NONE;
}

// Which records may stay: those whose ids are a served file's, and no earlier record's.
std::vector<bool> FindSound(std::span<const FcFile> files)
{
    struct Use
    {
        FileId file;
        uint32_t record;
    };
    std::vector<bool> isSound(files.size());
    std::vector<Use> uses;
    uses.reserve(2 * files.size());
    for (uint32_t record = 0; record < files.size(); ++record)
    {
        const FcFile& file = files[record];
        isSound[record] = FcIsServed(file);
        if (!isSound[record])
            continue;
        uses.push_back({file.base, record});
        if (file.version != file.base)
            uses.push_back({file.version, record});
    }
    std::ranges::sort(uses, [](const Use& a, const Use& b)
                      { return a.file != b.file ? a.file < b.file : a.record < b.record; });
    for (size_t i = 1; i < uses.size(); ++i)
        if (uses[i].file == uses[i - 1].file)
            isSound[uses[i].record] = false;
    return isSound;
}
}

std::unique_ptr<FcDepTable> FcDepTable::Load(std::span<const uint8_t> bytes, FcDepError& error)
{
    Parsed parsed;
    error = Parse(bytes, parsed);
    if (error != FcDepError::NONE)
        return nullptr;

    auto table = std::make_unique<FcDepTable>();
    const std::vector<bool> isSound = FindSound(parsed.files);
    std::vector<FileId> needs;
    needs.reserve(parsed.needs.size());
    table->m_records.reserve(parsed.files.size() + 1);
    for (uint32_t record = 0; record < parsed.files.size(); ++record)
    {
        if (!isSound[record])
            continue;
        table->m_records.push_back({parsed.files[record], static_cast<uint32_t>(needs.size())});
        needs.insert(needs.end(), parsed.needs.begin() + parsed.firstNeed[record],
                     parsed.needs.begin() + parsed.firstNeed[record + 1]);
    }
    if (const size_t lost = parsed.files.size() - table->m_records.size())
        LogPrint(LOG_FAILURE, "The table of files has %u records with ids that can't be: they are left out",
                 static_cast<uint32_t>(lost));
    table->SortBases();
    table->m_records.push_back({{}, static_cast<uint32_t>(needs.size())});
    table->m_marks.resize(table->m_records.size());
    table->LinkNeeds(needs);
    return table;
}

void FcDepTable::SortBases()
{
    m_bases.reserve(m_records.size());
    for (const Record& record : m_records)
        m_bases.push_back({record.file.base, static_cast<uint32_t>(m_bases.size())});
    std::ranges::sort(m_bases, {}, &Base::file);
    if (m_bases.empty())
        return;

    const uint32_t range = IdNumber(m_bases.back().file) - IdNumber(m_bases.front().file);
    while (range >> m_lowerBits > 2 * m_bases.size())
        ++m_lowerBits;
    m_firstBase.reserve((range >> m_lowerBits) + 2);
    for (uint32_t i = 0; i < m_bases.size(); ++i)
        m_firstBase.resize(GroupOf(m_bases[i].file) + 1, i);
    m_firstBase.push_back(static_cast<uint32_t>(m_bases.size()));
}

// Puts records in the place of bases. Needs that the table lacks are left out.
void FcDepTable::LinkNeeds(std::span<const FileId> needs)
{
    m_needs.reserve(needs.size());
    uint32_t lost = 0;
    FileId example = FILE_ID_NONE;
    for (size_t record = 0; record + 1 < m_records.size(); ++record)
    {
        const uint32_t first = m_records[record].firstNeed;
        m_records[record].firstNeed = static_cast<uint32_t>(m_needs.size());
        for (const FileId need : needs.subspan(first, m_records[record + 1].firstNeed - first))
        {
            if (const uint32_t needed = FindRecord(need); needed != NO_RECORD)
                m_needs.push_back(needed);
            else if (lost++ == 0)
                example = need;
        }
    }
    m_records.back().firstNeed = static_cast<uint32_t>(m_needs.size());
    if (lost)
        LogPrint(LOG_FAILURE, "The table of files lacks %u files that others need, such as %#x", lost,
                 IdNumber(example));
}

uint32_t FcDepTable::GroupOf(FileId base) const
{
    return (IdNumber(base) - IdNumber(m_bases.front().file)) >> m_lowerBits;
}

uint32_t FcDepTable::FindRecord(FileId base) const
{
    if (m_bases.empty() || base < m_bases.front().file || base > m_bases.back().file)
        return NO_RECORD;
    const uint32_t group = GroupOf(base);
    const auto end = m_bases.begin() + m_firstBase[group + 1];
    const auto found = std::lower_bound(m_bases.begin() + m_firstBase[group], end, base,
                                        [](const Base& one, FileId wanted) { return one.file < wanted; });
    return found != end && found->file == base ? found->record : NO_RECORD;
}

std::vector<FcFile> FcDepTable::Files() const
{
    std::vector<FcFile> files;
    files.reserve(m_records.size());
    for (const Record& record : m_records)
        files.push_back(record.file);
    files.pop_back();
    return files;
}

const FcFile* FcDepTable::Find(FileId base) const
{
    const uint32_t record = FindRecord(base);
    return record == NO_RECORD ? nullptr : &m_records[record].file;
}

// True for the first time in a round.
bool FcDepTable::Mark(uint32_t record)
{
    return std::exchange(m_marks[record], m_round) != m_round;
}

// Each record is opened once, so a table whose files need each other in a circle ends too.
void FcDepTable::Visit(uint32_t record, std::vector<FcFile>& found)
{
    if (!Mark(record))
        return;
    m_open.push_back({record, m_records[record + 1].firstNeed});
    while (!m_open.empty())
    {
        Open& top = m_open.back();
        if (top.nextNeed == m_records[top.record].firstNeed)
        {
            found.push_back(m_records[top.record].file);
            m_open.pop_back();
        }
        else if (const uint32_t need = m_needs[--top.nextNeed]; Mark(need))
            m_open.push_back({need, m_records[need + 1].firstNeed});
    }
}

std::vector<FcFile> FcDepTable::Resolve(std::span<const FileId> bases, FcDepth depth)
{
    if (++m_round == 0)
    {
        std::ranges::fill(m_marks, uint8_t{0});
        m_round = 1;
    }
    // By themselves: the processor looks up several at once.
    m_wanted.clear();
    for (const FileId base : bases)
        m_wanted.push_back(FindRecord(base));

    std::vector<FcFile> found;
    found.reserve(bases.size());
    for (const uint32_t record : m_wanted)
    {
        if (record == NO_RECORD)
            continue;
        if (depth == FcDepth::WITH_NEEDS)
            Visit(record, found);
        else if (Mark(record))
            found.push_back(m_records[record].file);
    }
    return found;
}
