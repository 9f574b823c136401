#include "Text/Rules/CharSummary.h"

#include "Base/rtl/DataUpgrade.h"
#include "Text/Rules/CharData.h"

#include <cstring>

namespace
{
constexpr uint16_t VERSION = 6;

// The records as they are stored; items follow each header.
#pragma pack(push, 1)
struct Header3
{
    uint16_t version;
    uint16_t valueF;
    uint32_t valueG;
    uint32_t character;
    uint32_t dropped;
    uint32_t values[4];
    uint8_t itemCount;
};
struct Header     // from version 4 on
{
    uint16_t version;
    uint16_t valueF;
    uint32_t valueG;
    uint32_t character;
    uint32_t values[4];
    uint32_t packed;
    uint8_t itemCount;
    uint32_t reserved;
};
struct Item     // from version 6 on; before, it ended with the colour
{
    uint16_t id;
    uint16_t color;
    uint8_t flags;
};
#pragma pack(pop)
constexpr size_t OLD_ITEM = offsetof(Item, flags);
static_assert(sizeof(Header3) == 33 && sizeof(Header) == 37 && sizeof(Item) == 5);

// The packed word.
constexpr uint32_t FLAG_C = 1 << 9;
constexpr uint32_t FLAG_E = 1 << 14;

void AppendBytes(Array<uint8_t>& output, const void* data, size_t size)
{
    output.Append(std::span(static_cast<const uint8_t*>(data), size));
}

// The header of a record that holds all its items.
template <typename H>
bool ReadHeader(std::span<const uint8_t> record, size_t itemSize, H& header)
{
    if (record.size() < sizeof(H))
        return false;
    std::memcpy(&header, record.data(), sizeof(H));
    return header.itemCount <= SUMMARY_ITEMS && record.size() >= sizeof(H) + header.itemCount * itemSize;
}

bool CharSummaryUpgrade3(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    Header3 old;
    if (!ReadHeader({data, size}, OLD_ITEM, old))
        return false;
    const uint32_t profession = CharDataGetField(APPEARANCE_PROFESSION, old.character);
    Header header = {
        4, old.valueF, old.valueG, old.character, {}, profession == 7 || profession == 8 ? 2u : 1u, old.itemCount, 0};
    std::memcpy(header.values, old.values, sizeof(header.values));
    AppendBytes(output, &header, sizeof(header));
    AppendBytes(output, data + sizeof(old), old.itemCount * OLD_ITEM);
    return true;
}

bool CharSummaryUpgrade4(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    Header header;
    if (!ReadHeader({data, size}, OLD_ITEM, header))
        return false;
    header.version = 5;
    header.packed = (header.packed & (FLAG_E - 1)) | FLAG_E;
    AppendBytes(output, &header, sizeof(header));
    AppendBytes(output, data + sizeof(header), header.itemCount * OLD_ITEM);
    return true;
}

bool CharSummaryUpgrade5(uint32_t size, const uint8_t* data, void*, Array<uint8_t>& output)
{
    Header header;
    if (!ReadHeader({data, size}, OLD_ITEM, header))
        return false;
    header.version = 6;
    header.packed &= (FLAG_E << 1) - 1;
    AppendBytes(output, &header, sizeof(header));
    for (uint32_t i = 0; i < header.itemCount; ++i)
    {
        AppendBytes(output, data + sizeof(header) + i * OLD_ITEM, OLD_ITEM);
        output.Add(uint8_t{0});
    }
    return true;
}

constexpr DataUpgradeStep UPGRADES[VERSION] = {
    nullptr, nullptr, nullptr, CharSummaryUpgrade3, CharSummaryUpgrade4, CharSummaryUpgrade5};
}

void CharSummaryWrite(const CharSummary& summary, Array<uint8_t>& record)
{
    if (!ED_CHECK(summary.itemCount <= SUMMARY_ITEMS))
        return;
    Header header = {};
    header.version = VERSION;
    header.valueF = summary.valueF;
    header.valueG = summary.valueG;
    header.character = summary.character;
    std::memcpy(header.values, summary.values, sizeof(header.values));
    header.packed = (summary.valueA & 15u) | (summary.valueB & 31u) << 4 | (summary.flagC ? FLAG_C : 0u) |
                    (summary.valueD & 15u) << 10 | (summary.flagE ? FLAG_E : 0u);
    header.itemCount = static_cast<uint8_t>(summary.itemCount);
    AppendBytes(record, &header, sizeof(header));
    for (uint32_t i = 0; i < summary.itemCount; ++i)
    {
        const Item item = {summary.items[i].id, summary.items[i].color, summary.items[i].flags};
        AppendBytes(record, &item, sizeof(item));
    }
}

bool CharSummaryRead(std::span<const uint8_t> record, CharSummary& summary)
{
    uint16_t version;
    if (record.size() < sizeof(version))
        return false;
    std::memcpy(&version, record.data(), sizeof(version));
    if (version > VERSION)
        return false;

    Array<uint8_t> upgraded;
    if (version < VERSION)
    {
        if (DataUpgrade(static_cast<uint32_t>(record.size()), record.data(), version, VERSION, UPGRADES, nullptr,
                        upgraded) != VERSION)
            return false;
        record = upgraded;
    }

    Header header;
    if (!ReadHeader(record, sizeof(Item), header))
        return false;
    const uint32_t packed = header.packed;
    summary = {};
    summary.character = header.character;
    summary.valueF = header.valueF;
    summary.valueG = header.valueG;
    std::memcpy(summary.values, header.values, sizeof(header.values));
    summary.valueA = packed & 15;
    summary.valueB = packed >> 4 & 31;
    summary.valueD = packed >> 10 & 15;
    summary.flagC = packed & FLAG_C;
    summary.flagE = packed & FLAG_E;
    summary.itemCount = header.itemCount;
    for (uint32_t i = 0; i < header.itemCount; ++i)
    {
        Item item;
        std::memcpy(&item, record.data() + sizeof(header) + i * sizeof(item), sizeof(item));
        summary.items[i] = {item.id, item.color, item.flags};
    }
    return true;
}
