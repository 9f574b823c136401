#include "Download/Client/FcJob.h"

#include "Base/Crypt/CptSign.h"
#include "Base/compress/CmpApi.h"
#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Download/Client/FcVersion.h"
#include "Platform/Exe/ExeFile.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace
{
constexpr uint8_t STREAM_FILE = 0;

// The disk never gets full: an archive whose write fails commits nothing more in that run.
constexpr uint64_t RESERVE_BYTES = 16 << 20, TABLE_RESERVE_BYTES = 2 << 20;
constexpr uint64_t TIMES_THE_SIZE = 3;

// How much what servers have sent in this run may grow by when it is unpacked: a few bytes can say that they are much.
// Real content packs far less well, and each byte that arrives gives more room.
constexpr uint64_t ALWAYS_GROWS = 64 << 20, GROWTH = 32;
std::atomic<uint64_t> s_sent = 0, s_grown = 0;

bool TakeGrowth(uint64_t sent, uint64_t grown)
{
    const uint64_t most = ALWAYS_GROWS + GROWTH * (s_sent += sent);
    if (s_grown + grown > most)
        return false;
    s_grown += grown;
    return true;
}

struct PersistedEnd
{
    uint32_t check;
    uint32_t size;
    uint32_t packedSize;     // 0 when the content is stored unpacked
};
static_assert(sizeof(PersistedEnd) == 12);

// Everything else is checked by the digest that the table of all files has for it.
bool HasSignature(FileId base)
{
    return base == FC_FILE_DEPENDENCIES || base == FC_FILE_PROGRAM;
}

uint32_t CheckOf(std::span<const uint8_t> content, FileId version)
{
    return CrcCompute(CrcCompute(0, content.data(), content.size()), &version, sizeof version);
}

bool WriteStream(HArchive archive, FileId file, uint8_t stream, std::span<const uint8_t> bytes, ExeFileStore store)
{
    ExeArchiveFile* const backend = FileGetBackend(archive);
    ExeFileStream* open = nullptr;
    const bool isWritten =
        ExeFileWrite(backend, file, stream, bytes.data(), static_cast<uint32_t>(bytes.size()), store, &open);
    ExeFileClose(backend, &open);
    return isWritten;
}
}

std::vector<uint8_t> FcWritePersisted(const FcReceived& content, bool isPacked)
{
    std::vector<uint8_t> bytes;
    bytes.reserve(content.body.size() + sizeof(uint32_t) + sizeof(PersistedEnd));
    bytes = content.body;
    bytes.resize((bytes.size() + 3) / 4 * 4);
    const auto packedSize = static_cast<uint32_t>(isPacked ? content.body.size() : 0);
    ByteWriter(bytes).Write(PersistedEnd{content.check, content.size, packedSize});
    return bytes;
}

std::optional<FcPersisted> FcReadPersisted(FileId version, std::span<const uint8_t> bytes)
{
    if (bytes.size() <= sizeof(PersistedEnd))
        return std::nullopt;
    const auto end = ByteReader(bytes.last(sizeof(PersistedEnd))).Read<PersistedEnd>();
    const uint32_t size = end.packedSize ? end.packedSize : end.size;
    const std::span<const uint8_t> body = bytes.first(bytes.size() - sizeof(PersistedEnd));
    if (size == 0 || size > body.size() || end.size > FC_MAX_FILE_SIZE)
        return std::nullopt;
    const std::span<const uint8_t> content = body.first(size);
    if (!end.packedSize && CheckOf(content, version) != end.check)
        return std::nullopt;
    return FcPersisted{{version, end.check, end.size, {content.begin(), content.end()}}, end.packedSize != 0};
}

FcJob::FcJob(HArchive archive, const FcFile& wanted, FileId older, const std::optional<CptDigest256>& digest)
    : file(wanted), reference(older), m_archive(archive), m_digest(digest)
{
    if (FileArchiveFindStream(archive, file.version, FC_STREAM_ARRIVED))
        phase = FcPhase::STORED;
}

void FcJob::Receive(FcReceived&& received, FileId usedReference)
{
    m_content = std::move(received);
    bodySize = static_cast<uint32_t>(m_content.body.size());
    reference = usedReference;
    phase = FcPhase::PACKED;
}

FcStep FcJob::Step(const FcHow& how)
{
    switch (phase)
    {
    case FcPhase::WAITING:
        break;
    case FcPhase::STORED:
        return Read();
    case FcPhase::PACKED:
        return Unpack();
    case FcPhase::UNPACKED:
        if (!m_isGenuine)
        {
            m_isGenuine = IsGenuine();
            return m_isGenuine ? FcStep::GENUINE : Forged();
        }
        isMap = DnIsMapFile(m_content.body);
        if (isMap && how.isThrottled)
            return FcStep::THROTTLED;
        if (isMap && !how.isGameThread)
            return FcStep::GAME_THREAD;
        return Place(how);
    case FcPhase::EXPANDING:
        return Place(how);
    }
    return FcStep::THROTTLED;
}

// Each file is reported once, however often it comes damaged.
FcStep FcJob::Damaged(const char* what)
{
    if (!std::exchange(m_isReported, true))
        LogPrint(LOG_FAILURE, "[FcArchive] %s %#x:%#x -> %#x", what, IdNumber(reference), IdNumber(file.base),
                 IdNumber(file.version));
    phase = FcPhase::WAITING;
    m_isGenuine = false;
    m_content = {};
    m_input.reset();
    m_expansion.reset();
    return FcStep::DAMAGED;
}

// Nobody looks into the content before. The check value comes from who has sent it, and tells only of bad lines.
bool FcJob::IsGenuine() const
{
    if (HasSignature(file.base))
        return FcIsSigned(file, m_content.body);
    const std::span<const uint8_t> body = m_content.body;
    return m_digest ? CptHash256({&body, 1}) == *m_digest : !CptHasProgramKey();
}

FcStep FcJob::Forged()
{
    if (!HasSignature(file.base))
        return Damaged("isn't what the table of files tells of");
    Damaged("no valid signature");
    error = FcDepError::NOT_SIGNED;
    return FcStep::CORRUPT;
}

FcStep FcJob::Read()
{
    if (!m_input)
        m_input.reset(FileOpenArchiveEntry(m_archive, file.version, FC_STREAM_ARRIVED, FILE_ACCESS_READ));
    if (m_input && !FileIsReadComplete(m_input.get()))
        return FcStep::READING;
    std::optional<FcPersisted> stored;
    if (m_input)
        stored = FcReadPersisted(file.version, FileContent(std::move(m_input)).Bytes());
    if (!stored)
    {
        FcDropContent(FileGetBackend(m_archive), file.version);
        return Damaged("what was stored is damaged");
    }
    m_content = std::move(stored->content);
    bodySize = static_cast<uint32_t>(m_content.body.size());
    phase = stored->isPacked ? FcPhase::PACKED : FcPhase::UNPACKED;
    return FcStep::AGAIN;
}

bool FcJob::UnpackAgainst(std::span<const uint8_t> older, std::vector<uint8_t>& plain) const
{
    return CmpDecompress(plain, m_content.body, older) && CheckOf(plain, file.version) == m_content.check;
}

FcStep FcJob::Unpack()
{
    if (reference != FILE_ID_NONE && !m_input)
        m_input.reset(FileOpenArchiveEntry(m_archive, FcBackupId(reference), STREAM_FILE, FILE_ACCESS_READ));
    if (m_input && !FileIsReadComplete(m_input.get()))
        return FcStep::READING;

    const FileContent older(std::move(m_input));
    if (!TakeGrowth(m_content.body.size(), m_content.size - std::min<uint64_t>(older.Bytes().size(), m_content.size)))
        return Damaged("much more would come of it than was sent");
    std::vector<uint8_t> plain(m_content.size);
    // What an earlier run has stored may have come whole, although there is an older version.
    if (!UnpackAgainst(older.Bytes(), plain) && (older.Bytes().empty() || !UnpackAgainst({}, plain)))
        return Damaged("unpacking failed");
    m_content.body = std::move(plain);
    bodySize = m_content.size;
    phase = FcPhase::UNPACKED;
    return FcStep::AGAIN;
}

// Tables need less: only with them it is known how much else is to come, and so what to ask the player for.
bool FcJob::HasRoom()
{
    const uint64_t reserve = FcIsTable(file.base) ? TABLE_RESERVE_BYTES : RESERVE_BYTES;
    room = {TIMES_THE_SIZE * m_content.size + reserve, ExeFileGetFreeBytes(FileGetBackend(m_archive))};
    return room.freeBytes >= room.neededBytes;
}

bool FcJob::Persist()
{
    if (!HasRoom())
        return false;
    const std::vector<uint8_t> bytes = FcWritePersisted(m_content, false);
    if (!WriteStream(m_archive, file.version, FC_STREAM_ARRIVED, bytes, ExeFileStore::COMPRESSED))
        return false;
    m_content = {};
    m_input.reset();
    phase = FcPhase::STORED;
    return true;
}

// The file is made under an id of its own, all its streams, and gets its ids when it is whole.
FcStep FcJob::Place(const FcHow& how)
{
    ExeArchiveFile* const backend = FileGetBackend(m_archive);
    const FileId made = FcMakingId(file.version);
    if (phase == FcPhase::UNPACKED)
    {
        if (!HasRoom())
            return FcStep::NO_ROOM;
        FcDropContent(backend, made);
    }

    const bool mayStop = how.isThrottled || m_expansion;
    DnBloatResult expanded = DnBloatFile(made, m_content.body, mayStop ? &m_expansion : nullptr);
    if (m_expansion)
    {
        phase = FcPhase::EXPANDING;
        return FcStep::AGAIN;
    }
    // The same content again: what servers have is no better, and the file stays as it came, with the streams that could be
    // made of it. Without these, the game would try all of it anew when it opens the file.
    if (!expanded.isWhole && std::exchange(m_refused, m_content.check) != m_content.check)
    {
        FcDropContent(backend, made);
        return Damaged("expansion failed");
    }
    const std::span<const uint8_t> body =
        expanded.isWhole && !expanded.body.IsEmpty() ? std::span<const uint8_t>(expanded.body) : m_content.body;
    if (!WriteStream(m_archive, made, STREAM_FILE, body, ExeFileStore::PLAIN))
    {
        phase = FcPhase::UNPACKED;
        return FcStep::NO_ROOM;
    }
    if (FcIsTable(file.base))
        return PlaceTable();
    return FcPlace(backend, file) ? FcStep::DONE : Damaged("storing failed");
}

FcStep FcJob::PlaceTable()
{
    ExeArchiveFile* const backend = FileGetBackend(m_archive);
    std::unique_ptr<FcDepTable> table = FcDepTable::Load(m_content.body, error);
    if (!table && file.base == FC_FILE_DEPENDENCIES)
    {
        FcDropContent(backend, FcMakingId(file.version));
        Damaged("corrupt table");
        return FcStep::CORRUPT;
    }
    FcPlace(backend, file);
    if (file.base == FC_FILE_DEPENDENCIES)
        FcApplyDependencyTable(std::move(table), file.version);
    else if (table)
        FcPurgeRemoved(m_archive, file.base, *table);
    return FcStep::DONE;
}
