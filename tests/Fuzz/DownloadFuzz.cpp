#include "Fuzz/Fuzz.h"

#include "Download/Client/FcJob.h"

#include <algorithm>

namespace
{
void Require(bool condition)
{
    if (!condition)
        std::abort();
}

// Whatever a table says, it answers each file once, after what it needs where that is possible.
void UseTable(FcDepTable& table)
{
    std::vector<FileId> bases;
    for (const FcFile& file : table.Files())
    {
        Require(FcIsServed(file) && table.Find(file.base) == file);
        bases.push_back(file.base);
    }
    for (const FcDepth depth : {FcDepth::ALONE, FcDepth::WITH_NEEDS})
        Require(table.Resolve(bases, depth).size() == bases.size());
}

void UseStored(const FcPersisted& stored)
{
    Require(!stored.content.body.empty() && stored.content.body.size() <= FC_MAX_FILE_SIZE);
    const std::vector<uint8_t> again = FcWritePersisted(stored.content, stored.isPacked);
    const auto same = FcReadPersisted(stored.content.version, again);
    Require(same && same->content.body == stored.content.body && same->content.size == stored.content.size);
}
}

// A table of files, and what a crash may have left of a file that has arrived.
void FuzzOne(std::span<const uint8_t> input)
{
    FcDepError error;
    if (const std::unique_ptr<FcDepTable> table = FcDepTable::Load(input, error))
        UseTable(*table);
    if (const auto stored = FcReadPersisted(FileId{9600}, input))
        UseStored(*stored);
}
