#include "Client/ClientFiles.h"
#include "Client/Mission/MsCliInt.h"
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

    Receive(In::MapReload{.mapFile = FileId{410001}});
    Sent<Out::MapReloaded>();

    // What is only watched isn't where the player was last.
    Join(TOWN, true);
    EXPECT_EQ(MsCliGetMapId(), TOWN);
    EXPECT_EQ(MsCliGetLastMapId(), FIELD);
    EXPECT_TRUE(MsCliIsObserving());
    MsCliReset();
    EXPECT_EQ(MsCliGetMapId(), MISSION_NONE);
    EXPECT_EQ(MsCliGetLastMapId(), FIELD);
    EXPECT_FALSE(MsCliIsObserving());
}

TEST_F(MsCliApi, AMapThatCantBeLoadedIsFetchedAgainButNothingElse)
{
    constexpr FileId PREFERENCES{9}, MAP{410000};
    Write(PREFERENCES, {1});
    Write(MAP, {2});
    Join(FIELD, false, MAP);
    Join(FIELD, false, PREFERENCES);
    Sent<Out::MapFailed>();
    Sent<Out::MapFailed>();
    EXPECT_FALSE(IsAnythingSent());
    EXPECT_TRUE(Read(MAP).empty());
    EXPECT_EQ(Read(PREFERENCES).size(), 1u);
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
