#include "Base/rtl/Crc.h"
#include "Platform/Exe/ArchiveDisk.h"
#include "Platform/Exe/ArchiveTableEditor.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <optional>
#include <set>

namespace
{
using Bytes = std::vector<uint8_t>;
using Streams = std::map<uint8_t, std::shared_ptr<const Bytes>>;
constexpr uint32_t MAX_ID = 24;

std::shared_ptr<const Bytes> RandomBytes(std::mt19937& random, size_t maxSize)
{
    Bytes bytes(random() % 8 ? random() % maxSize : 0);
    for (uint8_t& byte : bytes)
        byte = static_cast<uint8_t>(random());
    return std::make_shared<const Bytes>(std::move(bytes));
}

// What an archive should hold. Ids that are linked share their streams.
struct Model
{
    std::map<FileId, std::shared_ptr<Streams>> files;

    Model Copy() const
    {
        Model copy;
        std::map<const Streams*, std::shared_ptr<Streams>> copies;
        for (const auto& [id, streams] : files)
        {
            auto& made = copies[streams.get()];
            if (!made)
                made = std::make_shared<Streams>(*streams);
            copy.files[id] = made;
        }
        return copy;
    }
};

// The stored bytes of a stream; nothing when the archive lacks it or its bytes are damaged.
std::optional<Bytes> ReadStream(ExeArchive* archive, FileId file, uint8_t stream)
{
    const ExeArchiveStreamInfo info = ExeArchiveGetStreamInfo(archive, file, stream);
    if (info.entry == 0)
        return std::nullopt;
    Bytes bytes(info.size);
    uint32_t check = 0;
    if (info.size != 0)
        ExeArchiveReadEntry(archive, info.entry, bytes.data(), &check);
    if (CrcCompute(0, bytes.data(), bytes.size()) != check)
        return std::nullopt;
    return bytes;
}

// Empty when the archive holds just what the model does, else the first difference.
std::string Difference(ExeArchive* archive, const Model& model)
{
    size_t streamCount = 0;
    std::set<const Streams*> seen;
    for (uint32_t id = 1; id <= MAX_ID; ++id)
    {
        const auto file = model.files.find(FileId(id));
        const ExeArchiveLinkRange range = ExeArchiveGetLinkRange(archive, FileId(id));
        if ((file == model.files.end()) != (range.smallest == FILE_ID_NONE))
            return "file " + std::to_string(id) + (range.smallest != FILE_ID_NONE ? " is too much" : " is missing");
        if (file == model.files.end())
            continue;
        for (const auto& [stream, bytes] : *file->second)
            if (ReadStream(archive, FileId(id), stream) != *bytes)
                return "file " + std::to_string(id) + " stream " + std::to_string(stream) + " differs";
        if (seen.insert(file->second.get()).second)
            streamCount += file->second->size();
    }
    std::vector<StreamListRecord> list;
    ExeArchiveListStreams(archive, list);
    return list.size() == streamCount ? "" : "the count of streams differs";
}

// Changes the model, then the archive, which may commit during the call.
void ChangeAtRandom(ArchiveDisk& disk, Model& model, std::mt19937& random)
{
    const auto id = static_cast<FileId>(random() % MAX_ID + 1);
    const auto other = static_cast<FileId>(random() % MAX_ID + 1);
    switch (random() % 8)
    {
    case 0:
        model.files.erase(id);
        ExeArchiveDeleteFile(disk.archive, id);
        break;
    case 1:
        if (model.files.contains(other))
            model.files[id] = model.files[other];
        EXPECT_EQ(ExeArchiveLinkFile(disk.archive, id, other), model.files.contains(other));
        break;
    case 2:
        ExeArchiveSetWriteThrough(disk.archive, random() % 2);
        break;
    default:
    {
        const uint8_t stream = random() % 3;
        const auto bytes = RandomBytes(random, 3000);
        auto& streams = model.files[id];
        if (!streams)
            streams = std::make_shared<Streams>();
        (*streams)[stream] = bytes;
        ExeArchiveWriteStream(disk.archive, id, stream, *bytes, 0);
    }
    }
}

// An archive of ten files, each of two streams, as it lies on the disk.
ArchiveDisk::Image SmallArchive(Model& model)
{
    std::mt19937 random(7);
    ArchiveDisk disk;
    disk.Open(true);
    for (uint32_t id = 1; id <= 10; ++id)
    {
        model.files[FileId(id)] = std::make_shared<Streams>();
        for (const uint8_t stream : {0, 5})
        {
            const auto bytes = RandomBytes(random, 700);
            (*model.files[FileId(id)])[stream] = bytes;
            ExeArchiveWriteStream(disk.archive, FileId(id), stream, *bytes, 0);
        }
        disk.Run();
    }
    disk.Close();
    return disk.Stable();
}
}

TEST(ExeArchive, LaysOutAnEmptyArchive)
{
    ArchiveDisk disk;
    ASSERT_TRUE(disk.Open(true));
    disk.Close();
    const auto& image = disk.Stable();
    ASSERT_EQ(image.size(), 2 * 512u);
    ArchiveHeader header;
    std::memcpy(&header, image.data(), sizeof header);
    EXPECT_EQ(std::memcmp(&header, "3DH\x1a\x20\0\0\0\0\x02\0\0", 12), 0);
    EXPECT_EQ(header.tableOffset, 512u);
    EXPECT_EQ(header.tableSize, 384u);
    EXPECT_EQ(header.flags, 0u);
    MftHeader table;
    std::memcpy(&table, &image[512], sizeof table);
    EXPECT_EQ(table.generation, 1u);
}

// The heart of it: whenever the power fails, the archive holds one committed state, the last one that was sure or the
// one that was just being put in force.
TEST(ExeArchive, HoldsACommittedStateWheneverThePowerFails)
{
    std::mt19937 random(1);
    ArchiveDisk::Image image;
    Model model;
    for (int run = 0; run < 25; ++run)
    {
        ArchiveDisk disk(image);
        std::vector<Model> commits{model.Copy()};
        disk.onCommit = [&] { commits.push_back(model.Copy()); };
        ASSERT_TRUE(disk.Open(true));
        const size_t first = disk.committed;
        ArchiveDisk::Image cut;
        Model held;
        for (int step = 0; step < 120; ++step)
        {
            if (random() % 3 == 0)
                ChangeAtRandom(disk, model, random);
            else
                disk.Step();
            cut = disk.CutPower(random);
            const size_t sure = disk.committed - first;

            ArchiveDisk reader(cut);
            ASSERT_TRUE(reader.Open(sure == 0, sure == 0)) << "run " << run << " step " << step;
            std::string difference = Difference(reader.archive, commits[sure]);
            held = commits[sure].Copy();
            if (!difference.empty() && disk.IsSwitching())
            {
                difference = Difference(reader.archive, commits[sure + 1]);
                held = commits[sure + 1].Copy();
            }
            ASSERT_EQ(difference, "") << "run " << run << " step " << step;
            reader.Close(false);
        }
        ExeArchiveClose(disk.archive);
        // The next run goes on with what this one left.
        image = cut;
        model = held;
    }
}

TEST(ExeArchive, CommitsWhenItIsAskedTo)
{
    constexpr FileId FIRST{1}, SECOND{2}, THIRD{3};
    const Bytes bytes(700, 1);
    ArchiveDisk disk;
    ASSERT_TRUE(disk.Open(true));
    const auto write = [&](FileId file) { ExeArchiveWriteStream(disk.archive, file, 0, bytes, 0); };
    const auto commits = [&]
    {
        disk.Run();
        return disk.committed;
    };
    write(FIRST);
    const size_t before = commits();

    ExeArchiveBeginStep(disk.archive);
    ExeArchiveBeginStep(disk.archive);
    write(SECOND);
    ExeArchiveSetWriteThrough(disk.archive, true);
    ExeArchiveEndStep(disk.archive);
    ExeArchiveLinkFile(disk.archive, FIRST, SECOND);
    EXPECT_EQ(commits(), before) << "one file has changed, the other hasn't";
    ExeArchiveEndStep(disk.archive);
    EXPECT_EQ(commits(), before + 1);

    ExeArchiveSetWriteThrough(disk.archive, false);
    write(FIRST);
    EXPECT_EQ(commits(), before + 1);
    ExeArchiveSetWriteThrough(disk.archive, false);
    write(THIRD);     // while that commit is under way
    ExeArchiveSetWriteThrough(disk.archive, false);
    EXPECT_EQ(commits(), before + 3) << "either switch commits";
    write(SECOND);
    EXPECT_EQ(commits(), before + 3);
    disk.Close();
}

TEST(ExeArchive, KeepsTheCommittedStateWhenTheDiskFails)
{
    std::mt19937 random(2);
    for (size_t writesBefore = 0; writesBefore < 30; ++writesBefore)
    {
        SCOPED_TRACE(writesBefore);
        Model model;
        ArchiveDisk disk(SmallArchive(model));
        std::vector<Model> commits{model.Copy()};
        disk.onCommit = [&] { commits.push_back(model.Copy()); };
        disk.Open(true);
        for (int step = 0; step < 200; ++step)
        {
            disk.writesFail = disk.WritesSeen() >= writesBefore && !ExeArchiveHasFailed(disk.archive);
            if (random() % 3 == 0)
                ChangeAtRandom(disk, model, random);
            else
                disk.Step();
        }
        ExeArchiveSetWriteThrough(disk.archive, true);
        disk.Run();
        EXPECT_TRUE(ExeArchiveHasFailed(disk.archive));
        const bool switching = disk.IsSwitching();
        disk.Close();

        ArchiveDisk reader(disk.Stable());
        ASSERT_TRUE(reader.Open(false, false));
        std::string difference = Difference(reader.archive, commits[disk.committed]);
        if (!difference.empty() && switching)
            difference = Difference(reader.archive, commits[disk.committed + 1]);
        EXPECT_EQ(difference, "");
        reader.Close();
    }
}

TEST(ExeArchive, FormatsNothingAfterAFailedRead)
{
    Model model;
    const auto image = SmallArchive(model);
    ArchiveDisk disk(image);
    disk.readsFail = true;
    EXPECT_FALSE(disk.Open(true));
    EXPECT_EQ(disk.WritesSeen(), 0u);
}

TEST(ExeArchive, LosesNothingElseToADamagedStream)
{
    Model model;
    const auto image = SmallArchive(model);
    ArchiveDisk disk(image);
    disk.Open(true);
    std::vector<StreamListRecord> list;
    ExeArchiveListStreams(disk.archive, list);
    disk.Close();
    for (const StreamListRecord& stream : list)
    {
        if (stream.byteCount == 0)
            continue;
        auto damaged = image;
        damaged[stream.offset + stream.byteCount / 2] ^= 1;
        ArchiveDisk first(damaged);
        first.Open(true);
        EXPECT_FALSE(ReadStream(first.archive, stream.smallestId, stream.stream));
        ExeArchiveRequestRepair(first.archive);
        first.Close();

        Model rest = model.Copy();
        rest.files.erase(stream.smallestId);
        ArchiveDisk second(first.Stable());
        second.Open(true);
        EXPECT_EQ(Difference(second.archive, rest), "");
        second.Close();
        ArchiveDisk third(second.Stable());
        third.Open(false, false);
        EXPECT_EQ(Difference(third.archive, rest), "") << "the repair was committed";
        third.Close();
    }
}

// A right check says only that the bytes are those that were written.
TEST(ExeArchive, DropsWhatCannotBeUnpacked)
{
    Bytes packed(8, 0xFF), plain(300, 7), badTrailer = plain;
    packed.resize(16);
    ExeArchiveWriteTrailer(&packed[8], 5000);
    ArchiveDisk first;
    first.Open(true);
    ExeArchiveWriteStream(first.archive, FileId(1), 0, packed, EXE_ARCHIVE_SIZE_RECORD);
    ExeArchiveWriteStream(first.archive, FileId(2), 0, badTrailer, 9);
    ExeArchiveWriteStream(first.archive, FileId(3), 0, plain, 0);
    ExeArchiveRequestRepair(first.archive);
    first.Close();

    ArchiveDisk second(first.Stable());
    second.Open(true);
    EXPECT_EQ(ExeArchiveFindStream(second.archive, FileId(1), 0), 0u);
    EXPECT_EQ(ExeArchiveFindStream(second.archive, FileId(2), 0), 0u);
    EXPECT_EQ(ReadStream(second.archive, FileId(3), 0), plain);
    second.Close();
}

// Whatever a file holds, opening it ends, and what it then answers was stored once.
TEST(ExeArchive, OpensFilesWithAnyDamage)
{
    Model model;
    const auto image = SmallArchive(model);
    std::set<Bytes> stored{Bytes{}};
    for (const auto& [id, streams] : model.files)
        for (const auto& [stream, bytes] : *streams)
            stored.insert(*bytes);

    const auto open = [&](ArchiveDisk::Image damaged, const std::string& what)
    {
        ArchiveDisk disk(std::move(damaged));
        ASSERT_TRUE(disk.Open(true)) << what;
        for (uint32_t id = 1; id <= 10; ++id)
            for (const uint8_t stream : {0, 5})
            {
                const auto bytes = ReadStream(disk.archive, FileId(id), stream);
                EXPECT_TRUE(!bytes || stored.contains(*bytes)) << what;
            }
        disk.Close();
    };
    for (size_t length = 0; length < image.size(); length += length < 600 ? 7 : 331)
        open({image.begin(), image.begin() + static_cast<long>(length)}, "cut to " + std::to_string(length));
    std::mt19937 random(3);
    for (int i = 0; i < 600; ++i)
    {
        auto damaged = image;
        ArchiveTableEditor tables(damaged);
        const size_t places[] = {random() % 32, tables.header.tableOffset + random() % tables.header.tableSize,
                                 tables.mft[ENTRY_DIRECTORY].offset + random() % tables.mft[ENTRY_DIRECTORY].size};
        const size_t place = places[i % 3];
        damaged[place] = static_cast<uint8_t>(random());
        open(std::move(damaged), "changed at " + std::to_string(place));
    }
}

// Tables whose checks are right but that lie.
TEST(ExeArchive, DoesNotBelieveForgedTables)
{
    struct Case
    {
        const char* name;
        std::function<void(ArchiveTableEditor&)> forge;
        size_t filesLeft;     // of ten, when the table is believed but for this
    };
    const auto chain = [](ArchiveTableEditor& t, FileId file) -> MftEntry& { return t.mft[t.HeadOf(file)]; };
    constexpr size_t NOT_BELIEVED = ~size_t{0};
    const Case cases[] = {
        {"a ring", [&](ArchiveTableEditor& t) { t.mft[chain(t, FileId(1)).next].next = t.HeadOf(FileId(1)); },
         NOT_BELIEVED},
        {"a ring without a head",
         [&](ArchiveTableEditor& t)
         {
             const uint32_t second = chain(t, FileId(1)).next;
             t.mft[second].next = second;
             chain(t, FileId(1)).next = 0;
         },
         NOT_BELIEVED},
        {"a shared tail", [&](ArchiveTableEditor& t) { chain(t, FileId(1)).next = chain(t, FileId(2)).next; },
         NOT_BELIEVED},
        {"a link past the table", [&](ArchiveTableEditor& t) { chain(t, FileId(1)).next = 5000; }, NOT_BELIEVED},
        {"overlapping streams", [&](ArchiveTableEditor& t) { t.mft[20].offset = t.mft[21].offset = 0; }, NOT_BELIEVED},
        {"an end that wraps", [&](ArchiveTableEditor& t) { chain(t, FileId(3)).offset = ~uint64_t{511}; }, 9},
        {"a stream past the end", [&](ArchiveTableEditor& t) { chain(t, FileId(3)).offset = uint64_t{1} << 40; }, 9},
        {"an id that names no entry", [&](ArchiveTableEditor& t) { t.directory[4].entry = 0x7FFFFFFF; }, 9},
        {"an id that names a reserved entry", [&](ArchiveTableEditor& t) { t.directory[4].entry = 2; }, 9},
        {"an id that names the middle of a chain",
         [&](ArchiveTableEditor& t) { t.directory[4].entry = chain(t, FileId(1)).next; }, 9},
    };
    Model model;
    const auto image = SmallArchive(model);
    for (const Case& c : cases)
    {
        SCOPED_TRACE(c.name);
        auto forged = image;
        ArchiveTableEditor tables(forged);
        c.forge(tables);
        tables.Store();
        ArchiveDisk disk(forged);
        ASSERT_TRUE(disk.Open(true));
        size_t files = 0;
        for (uint32_t id = 1; id <= 10; ++id)
            files += ExeArchiveGetLinkRange(disk.archive, FileId(id)).smallest != FILE_ID_NONE;
        EXPECT_TRUE(files == c.filesLeft || c.filesLeft == NOT_BELIEVED) << files;
        // It must bear changes too: forged extents would now be freed twice.
        for (uint32_t id = 1; id <= 10; ++id)
            ExeArchiveDeleteFile(disk.archive, FileId(id));
        disk.Close();
        ArchiveDisk emptied(disk.Stable());
        ASSERT_TRUE(emptied.Open(false, false));
        EXPECT_EQ(Difference(emptied.archive, Model{}), "");
        emptied.Close();
    }
}

TEST(ExeArchive, ScansForTheNewestTablesAcrossTheWrapOfGenerations)
{
    Model model;
    auto image = SmallArchive(model);
    ArchiveTableEditor tables(image);
    for (size_t at = 0; at < image.size(); at += DEFAULT_SECTOR_SIZE)
        if (std::memcmp(&image[at], &TABLE_MAGIC, sizeof TABLE_MAGIC) == 0)
            image[at] = 0;     // tables from before the wrap
    reinterpret_cast<MftHeader&>(tables.mft[0]).generation = ~0u;
    tables.Store();
    ArchiveDisk disk(image);
    disk.Open(true);
    model.files.erase(FileId(3));
    ExeArchiveDeleteFile(disk.archive, FileId(3));
    disk.Close(false);
    auto headless = disk.Stable();
    std::fill_n(headless.begin(), 32, uint8_t{0});

    ArchiveDisk repaired(headless);
    ASSERT_TRUE(repaired.Open(true));
    EXPECT_EQ(Difference(repaired.archive, model), "");
    repaired.Close();
    ArchiveDisk again(repaired.Stable());
    ASSERT_TRUE(again.Open(false, false)) << "the header was written whole";
    EXPECT_EQ(Difference(again.archive, model), "");
    again.Close();
}

TEST(ExeArchive, ReadsTrailers)
{
    const struct
    {
        Bytes trailer;
        bool valid;
        uint32_t size;
    } cases[] = {
        {{}, true, 0},
        {{8, 0, 1, 0x80, 0x34, 0x12, 0, 0}, true, 0x1234},
        {{6, 0, 7, 0, 1, 2, 8, 0, 1, 0x80, 9, 0, 0, 0}, true, 9},
        {{0, 0, 7, 0}, false, 0},     // would never end
        {{3, 0, 7, 0}, false, 0},
        {{8, 0, 1, 0x80, 1, 0}, false, 0},
        {{4, 0, 1, 0x80}, false, 0},
        {{4, 0, 2, 0x80}, false, 0},
        {{4, 0, 7, 0, 1}, false, 0},
    };
    for (const auto& c : cases)
    {
        const ExeArchiveTrailer trailer = ExeArchiveReadTrailer(c.trailer);
        EXPECT_EQ(trailer.valid, c.valid) << testing::PrintToString(c.trailer);
        EXPECT_EQ(trailer.uncompressedSize, c.size);
    }
}
