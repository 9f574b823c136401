#include "Fuzz/Fuzz.h"

#include "../../tools/Support/MapWriter.h"

// A byte chooses a kind of chunk, the next one whether the map is compact, and the rest is what it holds. Compact maps are
// expanded and read, as those that come from a server are.
void FuzzOne(std::span<const uint8_t> input)
{
    if (input.size() < 3)
        return;
    const auto kind = static_cast<MapKindId>(input[0] % MAP_KINDS);
    const MsMode mode = input[1] & 1 ? MsMode::STRIPPED : MsMode::BLOATED;
    const MapBytes content(input.begin() + 2, input.end());
    MapFileMaker file(mode);
    file.PutNames(kind, {u"first", u"second"}).Put(kind, content);
    const MapBytes bytes = file.Save();

    MsProgress progress;
    if (mode == MsMode::BLOATED)
    {
        MapDataRead(FileId{410000}, bytes, progress);
        return;
    }
    Array<uint8_t> expanded;
    if (MapDataBloat(FileId{410000}, bytes, progress, expanded))
        MapDataRead(FileId{410000}, expanded, progress);
}
