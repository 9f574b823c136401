#include "Base/rtl/DataUpgrade.h"

uint32_t DataUpgrade(uint32_t size, const uint8_t* data, uint32_t storedVersion, uint32_t currentVersion,
                     const DataUpgradeStep* steps, void* context, Array<uint8_t>& output)
{
    if (!ED_CHECK(storedVersion <= currentVersion))
        return storedVersion;

    Array<uint8_t> record, next;
    record.Append(std::span(data, size));
    uint32_t version = storedVersion;
    for (; version < currentVersion && steps[version]; ++version)
    {
        next.Clear();
        if (!steps[version](static_cast<uint32_t>(record.Count()), record.Data(), context, next))
            break;
        std::swap(record, next);
    }
    output = std::move(record);
    return version;
}
