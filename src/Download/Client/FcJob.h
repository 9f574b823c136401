// One file on its way into the archive.
//
// Its steps need no lock: while one is taken the job is marked as working, and nobody else touches what it holds.
#pragma once

#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Download/Client/DnBloat.h"
#include "Download/Client/FcDep.h"

#include <optional>

//     phase       what holds                                                 which function leaves it
//     WAITING     nothing of it is here                                      Receive
//     STORED      the archive keeps what has arrived, beside the file        Read
//     PACKED      in memory as it came                                       Unpack
//     UNPACKED    in memory; its check value was right                       Place, once it is known to be genuine; Persist
//     EXPANDING   its expander has stopped halfway                           Place
enum class FcPhase
{
    WAITING,
    STORED,
    PACKED,
    UNPACKED,
    EXPANDING
};

enum class FcStep
{
    AGAIN,
    GENUINE,         // the same, once what has come is known to be the publisher's
    READING,         // goes on when a read is complete
    GAME_THREAD,     // goes on there
    THROTTLED,
    NO_ROOM,     // or the disk has refused to write
    DAMAGED,     // waits for the file to come again
    CORRUPT,     // the same for a table or a program
    DONE
};

struct FcHow
{
    bool isThrottled = false;
    bool isGameThread = false;
};

class FcJob
{
public:
    FcJob(HArchive archive, const FcFile& wanted, FileId older, const std::optional<CptDigest256>& digest);

    FileId Version() const { return file.version; }

    void Receive(FcReceived&& received, FileId usedReference);
    FcStep Step(const FcHow& how);
    bool Persist();     // false without room on the disk
    bool IsInMemory() const { return phase == FcPhase::PACKED || phase == FcPhase::UNPACKED; }
    // Whether that may still turn out forged. Until then it isn't stored: a server could fill the disk.
    bool IsUnchecked() const { return IsInMemory() && !m_isGenuine; }

    const FcFile file;
    FileId reference;     // the older version against which it is asked for, and then the one against which it came
    FcPhase phase = FcPhase::WAITING;
    bool isMap = false;        // known once it was unpacked
    FcRoom room;               // that the last write needed, and that there was
    FcDepError error{};        // after CORRUPT
    uint32_t bodySize = 0;     // of what is in memory

    // These belong to the list of jobs, under the lock.
    HashLink byVersion;
    ListLink queue;        // while there is something to do
    ListLink inMemory;     // while it is there and not stored
    TimeMs arrived = 0;
    uint32_t priority = 0;
    uint32_t number = 0;     // files that others need were asked for before them
    bool isForGame = false;
    bool isWorking = false;

private:
    FcStep Read();
    FcStep Unpack();
    FcStep Place(const FcHow& how);
    FcStep PlaceTable();
    bool IsGenuine() const;
    FcStep Forged();
    FcStep Damaged(const char* what);
    bool UnpackAgainst(std::span<const uint8_t> older, std::vector<uint8_t>& plain) const;
    bool HasRoom();

    const HArchive m_archive;
    const std::optional<CptDigest256> m_digest;     // of the content, if the table of files has it
    FcReceived m_content;
    Owned<HFile> m_input;     // the stream that is being read
    DnExpandState m_expansion;
    bool m_isGenuine = false;              // from then on, also when it is stored meanwhile
    bool m_isReported = false;             // as damaged
    std::optional<uint32_t> m_refused;     // the check value of content that its expander has refused
};

// What is stored of a file that has arrived and isn't finished; nothing when the bytes are damaged.
struct FcPersisted
{
    FcReceived content;
    bool isPacked = false;
};
std::optional<FcPersisted> FcReadPersisted(FileId version, std::span<const uint8_t> bytes);
std::vector<uint8_t> FcWritePersisted(const FcReceived& content, bool isPacked);
