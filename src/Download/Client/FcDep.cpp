#include "Download/Client/FcDep.h"

#include "Base/Crypt/CptSign.h"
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
    std::vector<CptDigest256> digests;
};

// A million files with what they need. A server could send four times as many, all of which the first file that is wanted
// needs: then nothing else would be done for minutes.
constexpr size_t MOST_BYTES = 16 << 20;

// Takes what a signed table has behind its records, and leaves those.
bool TakeDigests(std::span<const uint8_t>& bytes, Parsed& parsed)
{
    const std::span<const uint8_t> table = CptWithoutSignature(bytes);
    if (table.size() == bytes.size())
        return true;
    const uint64_t count = table.size() < sizeof(uint32_t) ? 0 : ByteReader(table.last(sizeof(uint32_t))).U32();
    const uint64_t size = count * sizeof(CptDigest256) + sizeof(uint32_t);
    if (size > table.size())
        return false;
    parsed.digests = ByteReader(table.last(size)).ReadList<CptDigest256>(count);
    bytes = table.first(table.size() - size);
    return true;
}

FcDepError Parse(std::span<const uint8_t> bytes, Parsed& parsed)
{
    const size_t all = bytes.size();
    if (!TakeDigests(bytes, parsed))
        return FcDepError::WRONG_DIGESTS;
    if (bytes.size() > MOST_BYTES)
        return FcDepError::TOO_LONG;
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
    if (bytes.size() != all && parsed.digests.size() != parsed.files.size())
        return FcDepError::WRONG_DIGESTS;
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

bool FcIsSigned(const FcFile& file, std::span<const uint8_t> bytes)
{
    return !CptHasProgramKey() || CptSignedFile::Check(file.base, file.version, bytes);
}

std::unique_ptr<FcDepTable> FcDepTable::Load(std::span<const uint8_t> bytes, FcDepError& error)
{
    Parsed parsed;
    error = Parse(bytes, parsed);
    if (error != FcDepError::NONE)
        return nullptr;

    auto table = std::make_unique<FcDepTable>();
    std::vector<uint32_t>& words = table->m_words;
    const std::vector<bool> isSound = FindSound(parsed.files);
    const auto count = static_cast<uint32_t>(parsed.files.size());
    for (uint32_t i = 0; i < count; ++i)
        if (isSound[i])
            table->m_bases.push_back({parsed.files[i].base, i + 1});
    if (const size_t lost = count - table->m_bases.size())
        LogPrint(LOG_FAILURE, "The table of files has %u records with ids that can't be: they are left out",
                 static_cast<uint32_t>(lost));
    table->SortBases();
    if (!parsed.digests.empty())
        for (const Base& base : table->m_bases)
            table->m_digests.push_back(parsed.digests[base.record - 1]);

    // Records have numbers from 1 on until each has its place.
    std::vector<uint32_t> places(count + 1);
    words.reserve(1 + 3 * table->m_bases.size() + parsed.needs.size());
    uint32_t lostNeeds = 0;
    FileId example = FILE_ID_NONE;
    for (uint32_t i = 0; i < count; ++i)
    {
        if (!isSound[i])
            continue;
        places[i + 1] = static_cast<uint32_t>(words.size());
        words.insert(words.end(), {IdNumber(parsed.files[i].version), IdNumber(parsed.files[i].base)});
        for (uint32_t need = parsed.firstNeed[i]; need < parsed.firstNeed[i + 1]; ++need)
        {
            if (const uint32_t needed = table->FindRecord(parsed.needs[need]))
                words.push_back(needed);
            else if (lostNeeds++ == 0)
                example = parsed.needs[need];
        }
        words.push_back(0);
    }
    if (lostNeeds)
        LogPrint(LOG_FAILURE, "The table of files lacks %u files that others need, such as %#x", lostNeeds,
                 IdNumber(example));
    for (const uint32_t record : places)
        if (record)
            for (uint32_t i = record + NEEDS; words[i]; ++i)
                words[i] = places[words[i]];
    for (Base& base : table->m_bases)
        base.record = places[base.record];
    return table;
}

void FcDepTable::SortBases()
{
    if (m_bases.empty())
        return;
    std::ranges::sort(m_bases, {}, &Base::file);

    const uint32_t range = IdNumber(m_bases.back().file) - IdNumber(m_bases.front().file);
    while (range >> m_lowerBits > 2 * m_bases.size())
        ++m_lowerBits;
    m_firstBase.reserve((range >> m_lowerBits) + 2);
    for (uint32_t i = 0; i < m_bases.size(); ++i)
        m_firstBase.resize(GroupOf(m_bases[i].file) + 1, i);
    m_firstBase.push_back(static_cast<uint32_t>(m_bases.size()));
}

uint32_t FcDepTable::GroupOf(FileId base) const
{
    return (IdNumber(base) - IdNumber(m_bases.front().file)) >> m_lowerBits;
}

const FcDepTable::Base* FcDepTable::FindBase(FileId base) const
{
    if (m_bases.empty() || base < m_bases.front().file || base > m_bases.back().file)
        return nullptr;
    const uint32_t group = GroupOf(base);
    if (const Base& first = m_bases[m_firstBase[group]]; first.file == base)
        return &first;
    const auto end = m_bases.begin() + m_firstBase[group + 1];
    const auto found = std::lower_bound(m_bases.begin() + m_firstBase[group], end, base,
                                        [](const Base& one, FileId wanted) { return one.file < wanted; });
    return found != end && found->file == base ? &*found : nullptr;
}

uint32_t FcDepTable::FindRecord(FileId base) const
{
    const Base* const found = FindBase(base);
    return found ? found->record : 0;
}

std::vector<FcFile> FcDepTable::Files() const
{
    std::vector<FcFile> files;
    files.reserve(m_bases.size());
    for (uint32_t i = 1; i < m_words.size(); ++i)
    {
        files.push_back(FileAt(i));
        i += NEEDS;
        while (m_words[i])
            ++i;
    }
    return files;
}

std::optional<FcFile> FcDepTable::Find(FileId base) const
{
    const uint32_t record = FindRecord(base);
    return record ? std::optional(FileAt(record)) : std::nullopt;
}

std::optional<CptDigest256> FcDepTable::FindDigest(const FcFile& file) const
{
    const Base* const found = m_digests.empty() ? nullptr : FindBase(file.base);
    if (!found || FileAt(found->record) != file)
        return std::nullopt;
    return m_digests[static_cast<size_t>(found - m_bases.data())];
}

// All needs are on their way from the memory while the last one is looked at.
FcDepTable::Open FcDepTable::OpenRecord(uint32_t record)
{
    Mark(record);
    const uint32_t* const words = m_words.data();
    uint32_t end = record + NEEDS;
    for (; words[end]; ++end)
        __builtin_prefetch(words + words[end]);
    return {record, end};
}

// Each record is opened once, so a table whose files need each other in a circle ends too.
void FcDepTable::Visit(uint32_t record, std::vector<FcFile>& found)
{
    m_open.clear();
    for (Open now = OpenRecord(record);;)
        if (now.end == now.record + NEEDS)
        {
            found.push_back(FileAt(now.record));
            if (m_open.empty())
                return;
            now = m_open.back();
            m_open.pop_back();
        }
        else if (const uint32_t need = m_words[--now.end]; !IsMarked(need))
        {
            m_open.push_back(now);
            now = OpenRecord(need);
        }
}

std::vector<FcFile> FcDepTable::Resolve(std::span<const FileId> bases, FcDepth depth)
{
    m_marks.assign(m_words.size() / 64 + 1, 0);
    // By themselves: the processor looks up several at once.
    m_wanted.clear();
    for (const FileId base : bases)
        m_wanted.push_back(FindRecord(base));

    std::vector<FcFile> found;
    found.reserve(bases.size());
    for (const uint32_t record : m_wanted)
    {
        if (!record || IsMarked(record))
            continue;
        if (depth == FcDepth::WITH_NEEDS)
            Visit(record, found);
        else
        {
            Mark(record);
            found.push_back(FileAt(record));
        }
    }
    return found;
}
