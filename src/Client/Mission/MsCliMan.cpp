// Which content a map needs, the server knows: it names the files, the downloader brings them, and the client tells when they
// are there. What it holds complete it remembers in the archive, so that nobody has to ask again for a day.
#include "Client/Mission/MsCliInt.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Riff.h"
#include "Base/rtl/Time.h"
#include "Download/Dn/DnApi.h"
#include "Events/GameShow.h"
#include "Events/MissionEvents.h"
#include "Messages/ManifestKind.h"
#include "Model/CpsApi.h"

namespace
{
constexpr FileId RECORDS{5};
constexpr uint32_t RECORDS_TYPE = 4;
enum RecordsChunk : uint32_t
{
    CHUNK_TIME = 0,
    CHUNK_CONFIRMED = 1,
    CHUNK_VALUES = 2
};
constexpr uint64_t DAY = uint64_t{24 * 60 * 60} * 10000000;     // of file time
constexpr size_t MANIFEST_MOST = 1 << 20;                       // bytes

struct Kind
{
    uint32_t flags;
    uint32_t rank;
    bool isTold;     // when the files are there
    DnWait wait;
};
constexpr Kind KINDS[MS_NO_REQUEST] = {{DN_TRACKED | DN_RELEASE_HOLD, 3, true, DnWait::TRACKED},
                                       {DN_TRACKED | DN_HIGH, 2, true, DnWait::TRACKED},
                                       {DN_TRACKED, 3, false, DnWait::TRACKED},
                                       {DN_TRACKED | DN_LOW, 1, true, DnWait::ARRIVED}};

MsFiles& Files()
{
    return s_mission->files;
}

// --- What the client holds ---

bool Read(std::span<const uint8_t> image, MsKnownFiles& known)
{
    if (RiffGetFileType(image) != RECORDS_TYPE)
        return false;
    const Owned<HRiff> file(RiffOpen(RIFF_IN_PLACE, image));
    const auto read = [&](uint32_t chunk, auto proc)
    {
        ByteReader in(RiffGetChunk(file.get(), chunk));
        proc(in);
        RiffReleaseChunk(file.get(), chunk);
        return in.AtEnd();
    };
    uint32_t maps = 0;
    return read(CHUNK_TIME,
                [&](ByteReader& in)
                {
                    known.time = in.U64();
                    maps = in.U32();
                }) &&
           maps == MISSION_COUNT &&
           read(CHUNK_CONFIRMED, [&](ByteReader& in) { known.confirmed = in.Read<decltype(known.confirmed)>(); }) &&
           read(CHUNK_VALUES, [&](ByteReader& in) { known.values = in.Read<decltype(known.values)>(); });
}

void ForgetConfirmed(MsKnownFiles& known)
{
    known.confirmed = {};
    known.time = TimeGetFileTime();
    known.isChanged = true;
}

MsKnownFiles& Known()
{
    std::optional<MsKnownFiles>& known = Files().known;
    if (known)
        return *known;
    const FileContent content(RECORDS);
    known.emplace();
    if (!content || !Read(content.Bytes(), *known))
    {
        known.emplace();
        known->isChanged = true;
        return *known;
    }
    const uint64_t now = TimeGetFileTime();
    if (now < known->time || now - known->time > DAY)
        ForgetConfirmed(*known);
    return *known;
}

// Once for a connection: a server may name another value without end.
void Save()
{
    std::optional<MsKnownFiles>& known = Files().known;
    if (!known || !std::exchange(known->isChanged, false))
        return;
    const Owned<HRiff> file(RiffCreate(RECORDS_TYPE));
    const auto write = [&](uint32_t chunk, auto proc)
    {
        ByteWriter out(*RiffBeginChunk(file.get(), chunk));
        proc(out);
        RiffEndChunk(file.get(), chunk);
    };
    write(CHUNK_TIME,
          [&](ByteWriter& out)
          {
              out.U64(known->time);
              out.U32(MISSION_COUNT);
          });
    write(CHUNK_CONFIRMED, [&](ByteWriter& out) { out.WriteList(known->confirmed); });
    write(CHUNK_VALUES, [&](ByteWriter& out) { out.WriteList(known->values); });
    Array<uint8_t> image;
    RiffSave(file.get(), image);
    if (const Owned<HFile> records(FileOpenId(RECORDS, FILE_ACCESS_WRITE)); records)
        FileWrite(records.get(), image.Data(), image.Count());
}

void Confirm(MapId map, uint32_t value)
{
    MsKnownFiles& known = Known();
    uint8_t& byte = known.confirmed[IdNumber(map) / 8];
    const auto bit = static_cast<uint8_t>(1 << IdNumber(map) % 8);
    if (byte & bit && known.values[IdNumber(map)] == value)
        return;
    byte |= bit;
    known.values[IdNumber(map)] = value;
    known.isChanged = true;
}

// One map after the other, and in the end all of them.
void SendNext()
{
    std::deque<MapId>& asked = Files().asked;
    if (asked.empty())
    {
        Out::MapFilesReport out{};
        out.bits.Assign(Known().confirmed);
        return GameSend(out);
    }
    const MapId map = asked.front();
    asked.pop_front();
    GameSend(Out::MapFilesAsk{.map = map});
}

// --- Requests: the server says which files, in two lists of rising numbers ---

std::vector<uint32_t> ReadManifest(std::span<const uint8_t> bytes)
{
    constexpr uint8_t WORD_FOLLOWS = 254, DWORD_FOLLOWS = 255;
    constexpr size_t IDS_MOST = 0xFFFF;     // that it could announce
    ByteReader in(bytes);
    const uint16_t expected = in.U16();
    std::vector<uint32_t> ids;
    for (uint32_t id = in.U32(); expected && !in.HasFailed() && ids.size() < IDS_MOST;)
    {
        ids.push_back(id);
        if (!in.Left())
            break;
        const uint8_t code = in.U8();
        id += code == DWORD_FOLLOWS ? in.U32() : code == WORD_FOLLOWS ? in.U16() + 255u : code + 1u;
    }
    return ids;
}

void ForgetManifests()
{
    for (std::vector<uint8_t>& buffer : Files().manifests)
        buffer.clear();
}

// The downloader keeps each until its files are there, and in a town it names those of all clothes: a server that wants
// thousands would fill the memory. During a cinematic it keeps them to its end, although it isn't busy.
constexpr uint32_t WAITING_MOST = 64;

bool MayWait()
{
    uint32_t& waiting = Files().waiting;
    if (!DnIsBusy() && !DnIsSuspended())
        waiting = 0;
    return waiting < WAITING_MOST && ++waiting;
}

// The files themselves, and those of the clothes that the others will wear: so many that nobody lists them for nothing.
std::vector<FileId> ListFiles(uint32_t kind)
{
    std::vector<FileId> files;
    for (const uint32_t id : ReadManifest(Files().manifests[MS_MANIFEST_FILES]))
        if (FileId{id} != FILE_ID_NONE)
            files.push_back(FileId{id});
    if (kind == MANIFEST_FOR_ENTERING && MsCliGetInstanceKind() == InstanceKind::TOWN && DnIsEnabled())
        CompositeEnumAllManifestFiles(files);
    CompositeEnumManifestFiles(ReadManifest(Files().manifests[MS_MANIFEST_COMPOSITES]), files);
    return files;
}

void OnFilesThere()
{
    const MsFileRequest request = std::exchange(Files().request, {});
    if (!DnIsSuspended())
        Files().waiting = 0;
    if (request.kind == MANIFEST_FOR_LATER)
    {
        Confirm(request.map, request.value);
        return SendNext();
    }
    if (request.kind != MANIFEST_FOR_ENTERING)
        return;
    if (MsCliGetInstanceKind() == InstanceKind::FIELD)
        Confirm(request.map, request.value);
    if (const std::vector<FileId> skills = std::exchange(Files().skills, {}); !skills.empty())
        GameShow(SkillFilesListed{skills});
    GameSend(Out::MapFilesDone{});
}

void CancelRequest()
{
    if (Files().request.kind == MS_NO_REQUEST)
        return;
    DnRemoveCallback(OnFilesThere);
    DnReleaseRequests();
    Files().request = {};
}

void Request(const MsFileRequest& request)
{
    const Kind& kind = KINDS[request.kind];
    if (const uint32_t running = Files().request.kind; running != MS_NO_REQUEST)
    {
        if (kind.rank < KINDS[running].rank)
            return;
        if (kind.rank > KINDS[running].rank)
            CancelRequest();
    }
    const std::vector<FileId> files = ListFiles(request.kind);
    if (kind.isTold && MsCliGetInstanceKind() == InstanceKind::FIELD)
        std::ranges::copy_if(files, std::back_inserter(Files().skills),
                             [](FileId file) { return s_mission->skillFiles.Contains(IdNumber(file)); });
    Files().request = request;
    DnRequestFiles(files, kind.flags);
    if (kind.isTold)
        DnAddCallback(OnFilesThere, kind.wait);
}

struct Receiver
{
    static void On(const In::ManifestBuffer& in)
    {
        if (in.buffer >= MS_NO_MANIFEST)
            return ClientRefuse(in);
        Files().selected = in.buffer;
        Files().manifests[in.buffer].clear();
    }
    static void On(const In::ManifestPiece& in)
    {
        if (Files().selected == MS_NO_MANIFEST)
            return ClientRefuse(in);
        std::vector<uint8_t>& buffer = Files().manifests[Files().selected];
        if (buffer.size() + in.bytes.count > MANIFEST_MOST)
        {
            buffer.clear();
            return ClientRefuse(in);
        }
        buffer.insert(buffer.end(), in.bytes.begin(), in.bytes.end());
    }
    static void On(const In::ManifestRequest& in)
    {
        if (MsCliGetInstanceKind() == InstanceKind::NONE || in.kind >= MS_NO_REQUEST ||
            IdNumber(in.map) >= MISSION_COUNT)
            return ClientRefuse(in);
        // What is only for later waits while other progress is shown.
        if (in.kind != MANIFEST_FOR_LATER || !DnIsTrackMarked())
        {
            if (MayWait())
                Request({in.kind, in.map, in.value});
            else
                ClientRefuse(in);
            Files().selected = MS_NO_MANIFEST;
        }
        ForgetManifests();
    }

    static void On(const In::MapFileValues& in)
    {
        for (const auto& [map, value] : in.maps)
        {
            if (IdNumber(map) >= MISSION_COUNT)
                ClientRefuse(in);
            else if (Known().values[IdNumber(map)] == value)
                Confirm(map, value);
            else if (std::ranges::find(Files().asked, map) == Files().asked.end())
                Files().asked.push_back(map);
        }
        SendNext();
    }
};
const GameReceiver<Receiver> s_receiver;
}

// In another language other files belong to a map.
void MsFilesReset()
{
    ForgetConfirmed(Known());
    Save();
}

void MsFilesEndPhase()
{
    CancelRequest();
    Save();
    Files() = {};
}

void MsFilesSendReport()
{
    SendNext();
}
