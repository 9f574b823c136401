#include "Base/rtl/Riff.h"
#include "Base/rtl/Setting.h"
#include "Client/ClientFiles.h"
#include "Client/Mission/MsCliInt.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnInt.h"
#include "Engine/Map/MapFormat.h"
#include "Events/MissionEvents.h"

#include <limits>

namespace
{
constexpr MapId TOWN{2}, FIELD{5};

class MsCliApi : public ClientFiles
{
protected:
    void Join(MapId map, bool observing, FileId file = FileId{410000})
    {
        Receive(In::MapJoin{.instance = {.player = PlayerId(3), .map = map, .kind = 1, .observing = observing},
                            .mapFile = file,
                            .place = PathPos{1, 2, 3},
                            .facing = 255,
                            .name = u"Mira"});
    }
};

// As if there were some to ask.
class FileServers
{
public:
    FileServers()
    {
        constexpr char SETTINGS[] = "[Servers]\nDomain=servers.test\n";
        Owned<HFile> file(FileOpen(u"C:\\Ky.ini", FILE_ACCESS_WRITE));
        EXPECT_TRUE(FileWrite(file.get(), SETTINGS, sizeof SETTINGS - 1));
        file.reset();
        SettingUseFile(u"C:\\Ky.ini");
        DnInitialize(true);
    }
    ~FileServers()
    {
        DnInitialize(false);
        SettingUseFile(nullptr);
    }
};
}

TEST_F(MsCliApi, AJoinedMapIsLoaded)
{
    static MsCliMapJoin s_join;
    Heard::Answer<MapWanted>(
        [](MapWanted& wanted)
        {
            s_join = *wanted.join;
            wanted.isLoaded = true;
        });
    Join(FIELD, false);
    EXPECT_EQ(s_join.map, FIELD);
    EXPECT_EQ(s_join.mapFile, FileId{410000});
    EXPECT_EQ(s_join.place.plane, 3u);
    EXPECT_NEAR(s_join.angle, 6.2831853f, 1e-4f);
    EXPECT_EQ(std::u16string(MsCliGetCharacterName()), u"Mira");
    EXPECT_EQ(MsCliGetPlayerNumber(), PlayerId(3));
    EXPECT_FALSE(IsAnythingSent());

    // Each takes its time, so only the last of many in a row is loaded, before anything is said of it.
    static uint32_t s_loads;
    Heard::Answer<MapWanted>(
        [](MapWanted& wanted)
        {
            s_join = *wanted.join;
            wanted.isLoaded = ++s_loads;
        });
    for (uint32_t file = 410001; file <= 410300; ++file)
        Receive(In::MapReload{.mapFile = FileId{file}});
    EXPECT_EQ(s_loads, 0u);
    static std::vector<FileId> s_shown;
    Heard::Answer<ServerOptionsChanged>([](ServerOptionsChanged&) { s_shown.push_back(s_join.mapFile); });
    Receive(In::ServerOptions{});
    EXPECT_EQ(s_shown, std::vector{FileId{410300}});
    EXPECT_EQ(s_loads, 1u);
    Sent<Out::MapReloaded>();
    Receive(In::MapReload{.mapFile = FileId{410001}});
    EXPECT_EQ(s_join.mapFile, FileId{410001});
    Sent<Out::MapReloaded>();
    EXPECT_FALSE(IsAnythingSent());

    // What is only watched isn't where the player was last.
    Receive(In::ServerOptions{});
    Join(TOWN, true);
    EXPECT_EQ(MsCliGetMapId(), TOWN);
    EXPECT_EQ(MsCliGetLastMapId(), FIELD);
    EXPECT_TRUE(MsCliIsObserving());
    MsCliReset();
    EXPECT_EQ(MsCliGetMapId(), MISSION_NONE);
    EXPECT_EQ(MsCliGetLastMapId(), FIELD);
    EXPECT_FALSE(MsCliIsObserving());
}

// Its record at the log-in server would become that of whoever is played.
TEST_F(MsCliApi, AGameServerCantMakeAnotherCharacterOfTheAccountOfWhoeverIsPlayed)
{
    constexpr GcBlock OWN = {1}, OTHER = {2};
    GcAccountAddCharacter(u"Mira")->block = OWN;
    GcAccountAddCharacter(u"Nora")->block = OTHER;
    MsCliSetCharacterKey(OWN);
    Join(TOWN, false);
    Receive(In::CharacterName{.name = u"Nora"});
    EXPECT_EQ(std::u16string(MsCliGetCharacterName()), u"Mira");
    Receive(In::CharacterName{.name = u"Mira Vale"});
    EXPECT_EQ(std::u16string(MsCliGetCharacterName()), u"Mira Vale") << "renamed by another client";
    Receive(In::MapJoin{.instance = {.map = TOWN, .kind = 1}, .name = u"Nora"});
    EXPECT_EQ(std::u16string(MsCliGetCharacterName()), u"Mira Vale");
    GcGetAccount().characters.Clear();
}

// Nobody is heard while a map is loaded.
TEST_F(MsCliApi, AServerThatNamesMapsBetweenOtherMessagesHasToWait)
{
    constexpr uint32_t LAST = 410300, MOST = 10;
    static uint32_t s_loads;
    s_loads = 0;
    Heard::Answer<MapWanted>([](MapWanted& wanted) { wanted.isLoaded = ++s_loads; });
    Join(FIELD, false);
    for (uint32_t file = 410001; file <= LAST; ++file)
    {
        Receive(In::ServerOptions{});
        Receive(In::MapReload{.mapFile = FileId{file}});
    }
    EXPECT_GT(s_loads, 2u);
    EXPECT_LE(s_loads, MOST);
    ASSERT_TRUE(s_mission->nextMap);
    EXPECT_EQ(s_mission->nextMap->join.mapFile, FileId{LAST}) << "comes as soon as there is time";
    ForgetSent();
    Receive(In::ServerOptions{});
    Sent<Out::MapFailed>();
    EXPECT_FALSE(s_mission->nextMap) << "who is on it would have come to the last one";

    // Files that are no maps have to be read, too, before one knows.
    MsCliReset();
    s_loads = 0;
    Heard::Answer<MapWanted>([](MapWanted&) { ++s_loads; });
    for (uint32_t file = 410000; file <= LAST; ++file)
        Join(FIELD, false, FileId{file});
    EXPECT_GT(s_loads, 0u);
    EXPECT_LE(s_loads, MOST);
}

TEST_F(MsCliApi, AMapThatCantBeLoadedIsFetchedAgainButNothingElse)
{
    constexpr FileId PREFERENCES{9}, MAP{410000}, MODEL{410001};
    const auto write = [](FileId file, uint32_t type)
    {
        const Owned<HRiff> riff(RiffCreate(type));
        Array<uint8_t> bytes;
        RiffSave(riff.get(), bytes);
        Write(file, {bytes.begin(), bytes.end()});
    };
    write(PREFERENCES, MAP_FILE_TYPE_CLIENT);
    write(MAP, MAP_FILE_TYPE_CLIENT);
    write(MODEL, 2);
    const auto tryAll = [&]
    {
        MsCliReset();     // one server may not name as many at once
        for (const FileId file : {MAP, MODEL, PREFERENCES})
        {
            Join(FIELD, false, file);
            Receive(In::MapReload{.mapFile = file});
            Sent<Out::MapFailed>();
            Sent<Out::MapFailed>();
        }
        EXPECT_FALSE(IsAnythingSent());
        EXPECT_FALSE(Read(MODEL).empty());
        EXPECT_FALSE(Read(PREFERENCES).empty());
    };
    tryAll();
    EXPECT_FALSE(Read(MAP).empty()) << "nobody has it";

    const FileServers servers;
    tryAll();
    EXPECT_TRUE(Read(MAP).empty());
}

TEST_F(MsCliApi, NoPlayerStandsNowhere)
{
    Events();
    Receive(In::MapReload{});
    Receive(In::MapReload{.mapFile = FileId{410000}});
    Receive(In::MapJoin{.instance = {.map = MISSION_NONE}});
    Receive(In::InstanceInfo{.instance = {.map = TOWN, .kind = 7}});
    EXPECT_EQ(Events(), "");
    EXPECT_EQ(MsCliGetMapId(), MISSION_NONE);

    Enter(1);
    Receive(In::MapReload{.place = PathPos{std::numeric_limits<float>::quiet_NaN(), 0, 0}});
    EXPECT_EQ(Events(), "");
    EXPECT_FALSE(IsAnythingSent());
}

TEST_F(MsCliApi, TheClientIsReadyWhenBothSidesAre)
{
    Enter(0);
    EXPECT_FALSE(IsAnythingSent());
    s_mission->transfer |= MS_CONNECTED;
    MsCliSendReady();
    Sent<Out::Ready>();
    Receive(In::ReadyAlternateWanted{});
    Sent<Out::ReadyAlternate>();
    EXPECT_TRUE(MsCliHasNoWayBack());
}
