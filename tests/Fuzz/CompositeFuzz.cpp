#include "Fuzz/Fuzz.h"

#include "Model/CpsInt.h"

// The input is the file of all composites. Every list and entry is read, as dressing somebody does.
void FuzzOne(std::span<const uint8_t> input)
{
    const std::optional<CompositeData> data = CompositeDataParse(input);
    if (!data)
        return;
    uint32_t sum = 0;
    for (const CompositeData::Lists& lists : data->sets)
        for (const CompositeData::Lists::Range& range : lists.ranges)
            for (uint32_t i = 0; i < range.count; ++i)
                sum += data->ids[range.first + i];
    std::vector<FileId> files;
    for (const CompositeEntry& entry : data->entries)
        for (const CompositeResolution resolution : {CompositeResolution::FULL, CompositeResolution::HALF})
            CompositeAppendEntryFiles(entry, resolution, files);
    volatile uint32_t used = sum;
    static_cast<void>(used);
}
