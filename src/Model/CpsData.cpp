#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Log.h"
#include "Model/CpsInt.h"

#include <bit>

namespace
{
constexpr size_t MOST_ENTRIES = 0x10000;     // that lists can name
constexpr uint32_t FIELD_BITS = (1 << COMPOSITE_FIELDS) - 1;

CompositeData s_data;

const CompositeData::Lists::Range& RangeOf(const CompositeData& data, uint32_t bodySet, ProfessionId profession,
                                           uint32_t kind)
{
    return data.sets[bodySet].ranges[IdNumber(profession) * COMPOSITE_LISTS + kind];
}
}

std::optional<CompositeData> CompositeDataParse(std::span<const uint8_t> bytes)
{
    ByteReader in(bytes);
    CompositeData data;
    const uint32_t sets = in.U8();
    for (uint32_t set = 0; set < sets && !in.HasFailed(); ++set)
        for (CompositeData::Lists::Range& range : data.sets.emplace_back().ranges)
        {
            const std::vector<uint16_t> list = in.ReadList<uint16_t>(in.U16());
            range = {static_cast<uint32_t>(data.ids.size()), static_cast<uint32_t>(list.size())};
            data.ids.insert(data.ids.end(), list.begin(), list.end());
        }
    while (!in.HasFailed() && in.Left() >= sizeof(uint32_t))
    {
        if (data.entries.size() == MOST_ENTRIES)
            return std::nullopt;
        CompositeEntry& entry = data.entries.emplace_back();
        entry.header = in.U32();
        for (uint32_t fields = entry.header & FIELD_BITS; fields; fields &= fields - 1)
        {
            const uint32_t file = in.U32();
            if (file == UINT32_MAX)     // behind it would lie its half, which has no id
                return std::nullopt;
            entry.files[static_cast<size_t>(std::countr_zero(fields))] = FileId{file};
        }
    }
    return in.HasFailed() ? std::nullopt : std::optional(std::move(data));
}

void CompositeDataLoad(FileId file)
{
    CompositeDataFree();
    std::optional<CompositeData> data;
    {
        const FileContent content(file);
        if (!content)
            return LogPrint(LOG_FAILURE, "There is no composite data file");
        data = CompositeDataParse(content.Bytes());
    }
    if (data)
        s_data = std::move(*data);
    else
        CompositeDataDrop(file);
}

void CompositeDataDrop(FileId file)
{
    FileArchiveDelete(nullptr, file);
    FileArchiveSetWriteThrough(nullptr, true);
    LogPrint(LOG_FAILURE, "The composite data file is damaged");
    CompositeDataFree();
}

void CompositeDataFree()
{
    s_data = {};
}

std::span<const uint16_t> CompositeDataGetList(uint32_t kind, uint32_t bodySet, ProfessionId profession)
{
    if (!ED_CHECK(kind < COMPOSITE_LISTS) || !ED_CHECK(profession < PROFESSION_UNKNOWN) ||
        bodySet >= s_data.sets.size())
        return {};
    const uint32_t chapter = ConstCharGetProfessionChapter(profession);
    const uint32_t homeSet = chapter > 0 && chapter <= s_data.sets.size() ? chapter - 1 : 0;
    for (const uint32_t set : {bodySet, homeSet})
        if (const auto& range = RangeOf(s_data, set, profession, kind); range.count)
            return std::span<const uint16_t>(s_data.ids).subspan(range.first, range.count);
    return {};
}

const CompositeEntry* CompositeDataGetEntry(uint32_t compositeId)
{
    return compositeId && compositeId < s_data.entries.size() ? &s_data.entries[compositeId] : nullptr;
}

std::span<const CompositeEntry> CompositeDataGetTable()
{
    return s_data.entries;
}

bool CompositeDataFieldHasHalfRes(uint32_t field)
{
    return field != CompositeFieldOf(MALE) && field != CompositeFieldOf(FEMALE) && field != COMPOSITE_FIELD_EITHER;
}

void CompositeAppendEntryFiles(const CompositeEntry& entry, CompositeResolution resolution, std::vector<FileId>& files)
{
    if (entry.header & COMPOSITE_UNRELEASED)
        return;
    for (uint32_t field = 0; field < COMPOSITE_FIELDS; ++field)
        if (entry.files[field] != FILE_ID_NONE)
        {
            const bool isHalf = resolution == CompositeResolution::HALF && CompositeDataFieldHasHalfRes(field);
            files.push_back(FileId{IdNumber(entry.files[field]) + (isHalf ? 1 : 0)});
        }
}
