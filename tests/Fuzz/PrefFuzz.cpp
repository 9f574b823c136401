#include "Fuzz/Fuzz.h"

#include "Fuzz/FuzzArchive.h"
#include "Platform/Pref/PrInt.h"

#include <vector>

namespace
{
// Loading the preferences takes an archive; records change none of it.
bool Start()
{
    static const FuzzArchive s_archive;
    PrInitialize();
    g_prServices.storeAccountSettings = [](uint32_t size, const void*)
    {
        if (size > 1024)
            std::abort();
        return true;
    };
    return s_archive.handle;
}
}

// The first byte chooses whose record it is; the rest is the record as a server sent it.
void FuzzOne(std::span<const uint8_t> input)
{
    static const bool s_started = Start();
    if (!s_started || input.empty())
        return;
    const PrGroup group = input[0] & 1 ? PrGroup::CHARACTER : PrGroup::ACCOUNT;
    const std::vector<uint8_t> record(input.begin() + 1, input.end());
    PrDataLoad(group, static_cast<uint32_t>(record.size()), record.data());
    PrDataSave(group);
}
