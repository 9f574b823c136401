// Markers and drawings on the map, and what the player has seen of it.
#include "Client/Character/ChCliInt.h"

#include "Download/Dn/DnApi.h"

namespace
{
constexpr uint32_t MOST_SIDE = 8192;     // cells of the explored map
constexpr uint32_t BAND_ROWS = 16;
constexpr size_t MOST_FILES = 65536;     // that servers ask the client to get

// --- The explored map: a bit for each cell. It comes in bands of rows, as lengths of runs: unseen cells, seen ones, and so
// on. A length is the sum of its bytes, of which only the last isn't 255; each but the first counts one more. ---

void FillBits(std::span<uint32_t> words, size_t first, size_t end)
{
    end = std::min(end, words.size() * 32);
    for (; first < end && first % 32; ++first)
        words[first / 32] |= 1u << first % 32;
    for (; first + 32 <= end; first += 32)
        words[first / 32] = ~0u;
    for (; first < end; ++first)
        words[first / 32] |= 1u << first % 32;
}

void DecodeBand(std::span<const uint8_t> runs, std::span<uint32_t> words)
{
    constexpr uint8_t GOES_ON = 255;
    size_t cell = 0;
    bool isSeen = false;
    for (size_t at = 0; at < runs.size() && cell < words.size() * 32; isSeen = !isSeen)
    {
        size_t length = at ? 1 : 0;
        uint8_t byte = GOES_ON;
        while (byte == GOES_ON && at < runs.size())
            length += byte = runs[at++];
        if (isSeen)
            FillBits(words, cell, cell + length);
        cell += length;
    }
}

void Decode(CharCliExploreMap& map, std::span<const uint8_t> bytes)
{
    const size_t bandWords = size_t(map.columns) * BAND_ROWS / 32;
    map.words.Clear();
    map.words.Resize(size_t(map.columns) * map.rows / 32, 0);
    for (size_t band = 0; band < map.rows / BAND_ROWS && bytes.size() >= 2; ++band)
    {
        const size_t length = bytes[0] | size_t(bytes[1]) << 8;
        bytes = bytes.subspan(2);
        const std::span<const uint8_t> runs = bytes.first(std::min(length, bytes.size()));
        DecodeBand(runs, {map.words.Data() + band * bandWords, bandWords});
        bytes = bytes.subspan(runs.size());
    }
}

void FinishExploredMap()
{
    CharMap& map = s_client->map;
    const Array<uint8_t> bytes = std::exchange(map.exploredBytes, {});
    map.exploredSize = 0;
    Decode(map.explored, bytes);
}

CompassPoint Unpack(const MsgCell& cell)
{
    return {cell.x, cell.y};
}

struct Receiver
{
    // --- Markers ---

    static void On(const In::MarkerSet& in)
    {
        if (!CharIsPlace(in.place) || in.marker >= MARKERS_MOST)
            return ClientRefuse(in);
        s_client->map.markers.Put(in.marker) = {in.marker, in.place, in.sign, in.b, in.c, ClientKeepText(in.text)};
        GamePost(MarkerChanged{in.marker});
    }
    static void On(const In::MarkerRemove& in)
    {
        if (s_client->map.markers.Remove(in.marker))
            GamePost(MarkerChanged{in.marker});
    }
    static void On(const In::MarkerSign& in)
    {
        Change(in.marker, [&](CharCliMarker& marker) { marker.sign = in.sign; });
    }
    static void On(const In::MarkerValue& in)
    {
        Change(in.marker, [&](CharCliMarker& marker) { marker.c = in.c; });
    }
    template <typename Proc>
    static void Change(uint32_t id, Proc change)
    {
        CharCliMarker* marker = s_client->map.markers.Find(id);
        if (!marker)
            return;
        change(*marker);
        GamePost(MarkerChanged{id});
    }

    static void On(const In::PartyFlag& in)
    {
        if (!CharIsPlace(in.place))
            return ClientRefuse(in);
        s_client->map.marked = in.place;
        GamePost(PartyFlagMoved{in.place});
    }

    // --- The compass ---

    static void On(const In::CompassDrawing& in)
    {
        std::array<CompassPoint, std::size(In::CompassDrawing{}.cells.items)> points;
        std::ranges::transform(in.cells, points.begin(), Unpack);
        GamePost(CompassDrawn{in.player, in.stroke, {points.data(), in.cells.count}});
    }
    static void On(const In::CompassPing& in) { GamePost(CompassPinged{Unpack(in.cell), in.player}); }

    // --- The explored map ---

    static void On(const In::ExploredMapStart& in)
    {
        // No run is worth more than a byte for each cell.
        const uint64_t cells = uint64_t{in.columns} * in.rows;
        if (in.columns > MOST_SIDE || in.rows > MOST_SIDE || in.columns % 32 || in.bytes > cells + 2 * in.rows)
            return ClientRefuse(in);
        CharMap& map = s_client->map;
        map.explored = {in.columns, in.rows, {}};
        Decode(map.explored, {});     // nothing is seen until all has arrived
        map.exploredBytes.Clear();
        map.exploredSize = in.bytes;
    }
    static void On(const In::ExploredMapPiece& in)
    {
        CharMap& map = s_client->map;
        const size_t missing = map.exploredSize - map.exploredBytes.Count();
        if (!missing)
            return ClientRefuse(in);
        const auto* bytes = reinterpret_cast<const uint8_t*>(in.words.items);
        map.exploredBytes.Append({bytes, std::min(missing, in.words.count * sizeof(uint32_t))});
        if (map.exploredBytes.Count() == map.exploredSize)
            FinishExploredMap();
    }

    // Whoever stands somewhere sees the cells around, too.
    static void On(const In::ExploredMapMark& in)
    {
        CharCliExploreMap& map = s_client->map.explored;
        if (map.words.IsEmpty())
            return;
        if (in.x >= map.columns || in.y >= map.rows)
            return ClientRefuse(in);
        const size_t first = in.x ? in.x - 1 : 0, end = std::min(in.x + 2, map.columns);
        for (size_t row = in.y ? in.y - 1 : 0; row < std::min(in.y + 2, map.rows); ++row)
            FillBits(map.words, row * map.columns + first, row * map.columns + end);
        GamePost(ExploredMapChanged{});
    }

    // --- What the server is about to use ---

    static void On(const In::FileRequest& in)
    {
        SortedArray<FileId>& files = s_client->map.requestedFiles;
        if (files.Has(in.file))
            return;
        if (in.file == FILE_ID_NONE || files.Count() >= MOST_FILES)
            return ClientRefuse(in);
        files.Put(in.file);
        DnRequestFiles({&in.file, 1}, DN_ALONE | DN_HIGH);
    }
};
const GameReceiver<Receiver> s_receiver;
}

std::span<const CharCliMarker> CharCliMarkerEnum()
{
    return s_client->map.markers;
}

const CharCliMarker* CharCliMarkerGet(uint32_t marker)
{
    return s_client->map.markers.Find(marker);
}

const CharCliExploreMap& CharCliExploreMapGet()
{
    return s_client->map.explored;
}

PathPos CharCliGetMarkedPosition()
{
    return s_client->map.marked;
}

void CharCliMarkerSelect(uint32_t marker)
{
    GameSend(Out::MarkerSelect{.marker = marker});
}

void CharCliCompassSendDrawing(uint32_t stroke, std::span<const CompassPoint> points)
{
    Out::CompassDraw out{.stroke = stroke};
    if (!ED_CHECK(points.size() <= std::size(out.cells.items)))
        return;
    for (const CompassPoint& point : points)
        out.cells.items[out.cells.count++] = {static_cast<int16_t>(point.x), static_cast<int16_t>(point.y)};
    GameSend(out);
}
