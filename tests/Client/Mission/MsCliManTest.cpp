#include "Base/rtl/Profile.h"
#include "Base/rtl/Setting.h"
#include "Client/ClientFiles.h"
#include "Client/Mission/MsCliInt.h"
#include "Download/Client/FcApi.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnInt.h"
#include "Events/MissionEvents.h"

namespace
{
constexpr MapId MAP{5}, OTHER{6};
constexpr uint32_t ENTER = 0, IN_ADVANCE = 3;

class MsCliMan : public ClientFiles
{
protected:
    ~MsCliMan() override { MsFilesEndPhase(); }

    void Tell(std::vector<std::pair<MapId, uint32_t>> values)
    {
        In::MapFileValues in{};
        for (const auto& [map, value] : values)
            in.maps.items[in.maps.count++] = {map, value};
        Receive(in);
    }
    static bool IsConfirmed(MapId map)
    {
        const auto report = Sent<Out::MapFilesReport>();
        return report.bits.items[IdNumber(map) / 8] >> IdNumber(map) % 8 & 1;
    }
};
}

TEST_F(MsCliMan, MapsAreFetchedOneAfterTheOtherAndRemembered)
{
    Enter(0);
    Tell({{MAP, 70}, {OTHER, 80}, {MapId{5000}, 1}});
    EXPECT_EQ(Sent<Out::MapFilesAsk>().map, MAP);
    Receive(In::ManifestRequest{.kind = IN_ADVANCE, .map = MAP, .value = 70});
    EXPECT_EQ(Sent<Out::MapFilesAsk>().map, OTHER);
    Receive(In::ManifestRequest{.kind = IN_ADVANCE, .map = OTHER, .value = 80});
    EXPECT_TRUE(IsConfirmed(OTHER));

    // On the next connection it is known, unless something has changed.
    MsFilesEndPhase();
    Tell({{MAP, 70}});
    EXPECT_TRUE(IsConfirmed(MAP));
    Tell({{MAP, 71}});
    Sent<Out::MapFilesAsk>();

    // Another language needs other files.
    MsFilesReset();
    MsFilesSendReport();
    EXPECT_FALSE(IsConfirmed(MAP));
    MsFilesEndPhase();
    Write(FileId{5}, {1, 2, 3});
    Tell({{MAP, 70}});
    Sent<Out::MapFilesAsk>();
    EXPECT_FALSE(IsAnythingSent());
}

// A server may name another value for a map without end.
TEST_F(MsCliMan, WhatIsHeldIsStoredOnceForAConnection)
{
    constexpr FileId RECORDS{5};
    Enter(1);
    const std::vector<uint8_t> before = {1, 2, 3};
    Write(RECORDS, before);
    for (const uint32_t kind : {IN_ADVANCE, ENTER})
        Receive(In::ManifestRequest{.kind = kind, .map = MAP, .value = 70 + kind});
    Tell({{MAP, 70 + ENTER}});
    EXPECT_EQ(Read(RECORDS), before);
    MsFilesEndPhase();
    EXPECT_NE(Read(RECORDS), before);
}

TEST_F(MsCliMan, PicturesOfSkillsAreListedWhereOneFights)
{
    Enter(1);
    // After the first number come the steps: 1, by a word 256, by a double word 65536, and then one that is cut off.
    const std::vector<uint8_t> manifest = {9, 0, 100, 0, 0, 0, 0, 254, 1, 0, 255, 0, 0, 1, 0, 254, 7};
    const uint32_t files[] = {100, 101, 357, 65893};
    s_mission->skillFiles.Init(std::size(files));
    s_mission->skillFiles.InsertMany(files);
    In::ManifestPiece piece{};
    piece.bytes.Assign(manifest);
    Receive(piece);
    Receive(In::ManifestBuffer{.buffer = 1});
    Receive(piece);

    static std::vector<uint32_t> s_listed;
    s_listed.clear();
    Heard::Answer<SkillFilesListed>(
        [](SkillFilesListed& event)
        {
            for (const FileId file : event.files)
                s_listed.push_back(IdNumber(file));
        });
    Receive(In::ManifestRequest{.kind = ENTER, .map = MAP, .value = 3});
    EXPECT_EQ(s_listed, std::vector<uint32_t>(std::begin(files), std::end(files)));
    Sent<Out::MapFilesDone>();
    Receive(In::ManifestRequest{.kind = ENTER, .map = MAP, .value = 3});
    EXPECT_EQ(s_listed.size(), std::size(files)) << "the list is empty now";

    // Nobody lists hundreds of thousands: they begin with 1, and those after the first 65,535 don't count.
    s_listed.clear();
    Receive(In::ManifestBuffer{.buffer = 1});
    piece.bytes.Assign(std::to_array<uint8_t>({1, 0, 1, 0, 0, 0}));
    Receive(piece);
    piece.bytes.Assign(std::array<uint8_t, 1000>());
    for (int i = 0; i < 100; ++i)
        Receive(piece);
    Receive(In::ManifestRequest{.kind = ENTER, .map = MAP, .value = 3});
    EXPECT_EQ(s_listed, (std::vector<uint32_t>{100, 101, 357}));
}

// As long as their files are on the way.
TEST_F(MsCliMan, AServerWantsOnlySoMuchAtATime)
{
    const Owned<HProfile> settings{ProfileCreate()};
    ProfileSetUnsigned(settings.get(), u"Servers", u"Domain", 1);
    ProfileSave(settings.get(), u"C:\\Ky.ini");
    SettingUseFile(u"C:\\Ky.ini");
    DnInitialize(true);
    Enter(0);
    const auto countRequests = [&](int wanted)
    {
        const uint32_t before = FcRequestFiles({}, 0);     // their numbers rise
        for (int i = 0; i < wanted; ++i)
        {
            In::ManifestPiece piece{};
            piece.bytes.Assign(std::to_array<uint8_t>({1, 0, 100, 0, 0, 0}));
            Receive(In::ManifestBuffer{.buffer = 1});
            Receive(piece);
            Receive(In::ManifestRequest{.kind = ENTER, .map = MAP, .value = 3});
        }
        return FcRequestFiles({}, 0) - before - 1;
    };
    EXPECT_EQ(countRequests(1000), 64u);
    EXPECT_FALSE(IsAnythingSent());
    MsFilesEndPhase();
    EXPECT_EQ(countRequests(1), 1u) << "the next one may begin anew";
    MsFilesEndPhase();
    DnInitialize(true);
    // During a scene nothing is fetched, and all of it afterwards.
    const uint32_t before = FcRequestFiles({}, 0);
    DnSetSuspended(true);
    countRequests(1000);
    DnSetSuspended(false);
    EXPECT_EQ(FcRequestFiles({}, 0) - before - 3, 64u);
    DnInitialize(false);
    SettingUseFile(nullptr);
}
