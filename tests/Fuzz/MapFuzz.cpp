#include "Fuzz/Fuzz.h"

#include "../../tools/Support/MapWriter.h"

namespace
{
// What others ask of a map that was read, without drawing it.
void Ask(Map& map)
{
    std::vector<ZnPlacementRecord> plants;
    ZnEnumPlacements(*map.zones, 1, false, plants);
    for (const Vec2& place : {Vec2{}, Vec2{map.params.rect.x0, map.params.rect.y1}, Vec2{700, -900}})
    {
        TrnQueryAltitude(*map.terrain, place, 10);
        TrnGetSurface(*map.terrain, place);
        const Vec3 from = {place.x, place.y, -50}, to = {-place.y, 900, 20};
        StQuerySegment(*map.sight, from, to, 0, 0);
        StQuerySegment(*map.sight, from, to, 0, 20);
        TrnIntersectLine(*map.terrain, from, to);
    }
}
}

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
    file.PutNames(kind, {u"first", u"second", u"third", u"fourth"}).Put(kind, content);
    const MapBytes bytes = file.Save();

    MsProgress progress;
    Array<uint8_t> expanded;
    const bool isFull = mode == MsMode::BLOATED;
    if (!isFull && !MapDataBloat(FileId{410000}, bytes, progress, expanded))
        return;
    const std::span<const uint8_t> full = isFull ? std::span<const uint8_t>(bytes) : expanded;
    if (const OwnedMap map = MapDataRead(FileId{410000}, full, progress))
        Ask(*map);
}
