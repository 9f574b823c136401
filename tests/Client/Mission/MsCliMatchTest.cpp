#include "Client/ClientRun.h"
#include "Client/Mission/MsCliInt.h"
#include "Events/ChatEvents.h"
#include "Events/MissionEvents.h"
#include "Text/Const/ConstColor.h"
#include "Text/TextNames.h"

namespace
{
constexpr uint32_t OWN_KEY = 70, OTHER_KEY = 71;
constexpr uint32_t TEAM = 3;

class MsCliMatch : public ClientRun
{
protected:
    MsCliMatch()
    {
        Enter(1);
        // The own party has the index that the party client answers.
        Receive(In::MatchPartyAdd{.party = PartyId{0}, .partyKey = OWN_KEY, .color = TEAM, .state = 2, .name = u"Own"});
        Receive(In::MatchPartyAdd{.party = PartyId{4}, .partyKey = OTHER_KEY, .flags = 2 | 4, .name = u"Other"});
    }

    // The text that is shown, its second line and its colour. Texts last no longer than their event.
    struct Line
    {
        std::u16string text, second;
        uint32_t color = 0;
        bool operator==(const Line&) const = default;
    };
    Line Status(uint32_t status, uint32_t partyKey)
    {
        static Line s_line;
        s_line = {};
        Heard::Answer<ScreenLine>(
            [](ScreenLine& line) {
                s_line = {line.title, line.text ? line.text : u"", line.color};
            });
        Receive(In::MatchStatus{.status = status, .partyKey = partyKey});
        return s_line;
    }
};
constexpr uint32_t GREEN = 0xFF00FF00, RED = 0xFFFF0000, WHITE = 0xFFFFFFFF;

std::u16string Text(CodedText text)
{
    return std::u16string(text);
}
}

TEST_F(MsCliMatch, PlayersReadHowItGoes)
{
    const std::u16string unnamed = Text({TEXT_HAS_BETTER_PLACE, Str1(TEXT_UNNAMED)});
    EXPECT_EQ(Status(0, OWN_KEY), (Line{Text(TEXT_WAITING_FOR_PLAYERS), {}, RED}));
    EXPECT_EQ(Status(0, OTHER_KEY), Line());
    EXPECT_EQ(Status(2, OWN_KEY), (Line{Text(TEXT_YOU_HAVE_WON), {}, GREEN}));
    EXPECT_EQ(Status(2, OTHER_KEY), (Line{Text(TEXT_YOU_HAVE_LOST), {}, RED}));
    EXPECT_EQ(Status(3, OTHER_KEY), (Line{unnamed, {}, RED}));
    EXPECT_EQ(Status(7, 0), (Line{Text(TEXT_MATCH_BEGINS), {}, WHITE}));
    EXPECT_EQ(Status(14, 0), (Line{Text(TEXT_MATCH_IS_DRAW), Text(TEXT_NOBODY_HAS_WON), WHITE}));
    for (const uint32_t nothing : {13u, 18u, ~0u})
        EXPECT_EQ(Status(nothing, OWN_KEY), Line());
    EXPECT_EQ(Status(7, 99), Line());     // nobody knows that party

    // A second party of that team.
    Receive(In::MatchPartyAdd{.party = PartyId{0}, .partyKey = OTHER_KEY, .color = TEAM, .state = 2, .name = u"Own"});
    EXPECT_EQ(Status(2, OTHER_KEY).text, Text(TEXT_YOU_HAVE_WON));
}

TEST_F(MsCliMatch, ObserversReadWhoItIs)
{
    s_mission->isObserving = true;
    const CodedText name = ConstColorGetTeamName(TEAM);
    EXPECT_EQ(Status(0, OWN_KEY), Line());
    EXPECT_EQ(Status(2, OWN_KEY), (Line{Text({TEXT_HAS_WON, Str1(name)}), {}, ConstColorGetTeamColor(TEAM)}));
    EXPECT_EQ(Status(11, OWN_KEY), (Line{Text({TEXT_GIVES_UP_2, Str1(name)}), {}, RED}));
    EXPECT_EQ(Status(16, OWN_KEY).second, u"");
}

TEST_F(MsCliMatch, PointsStandWhereTheyCount)
{
    Receive(In::ServerValue{.value = 12});
    for (MapId map{}; map < MISSION_NONE; map = MapId{IdNumber(map) + 1})
    {
        const uint32_t kind = ConstMissionGet(map).kind;
        Enter(1, PlayerId(1), map);
        const bool hasNone = kind == 0 || kind == 3 || kind == 16;
        ASSERT_EQ(Status(16, OWN_KEY).second, hasNone ? u"" : Text({TEXT_POINTS, Num1(12)})) << IdNumber(map);
    }
}

TEST_F(MsCliMatch, PartiesHaveTheNamesThatTheyBrought)
{
    constexpr PartyId OTHER{4};
    EXPECT_EQ(MsCliMatchFind(OTHER_KEY, 0), OTHER);
    EXPECT_EQ(MsCliMatchGetCount(), 2u);
    EXPECT_EQ(Text(MsCliMatchGetName(OTHER)), Text({TEXT_PARTY_NAMED, Lit1(u"Other")}));
    EXPECT_FALSE(MsCliMatchGetEmblem(OTHER));
    Receive(In::MatchPartyGuild{.party = OTHER, .a = 8, .b = 9, .name = u"Guild", .tag = u"Tag"});
    EXPECT_EQ(Text(MsCliMatchGetName(OTHER)), Text({TEXT_PARTY_WITH_TAG, Lit1(u"Guild"), Lit2(u"Tag")}));
    EXPECT_EQ(MsCliMatchGetRating(OTHER), 9u);
    EXPECT_TRUE(MsCliMatchGetEmblem(OTHER));
    EXPECT_EQ(MsCliMatchGetRegion(PartyId{9}), 7u);
    EXPECT_EQ(Text(MsCliMatchGetName(PartyId{9})), Text(TEXT_UNNAMED));
}

TEST_F(MsCliMatch, LinesComeInPieces)
{
    static std::vector<std::u16string> s_lines;
    s_lines.clear();
    Heard::Answer<ScreenLine>([](ScreenLine& line) { s_lines.push_back(line.title); });
    Heard::Answer<NoticeLine>([](NoticeLine& line) { s_lines.push_back(line.text); });

    const std::u16string whole = Text({TEXT_STRING, Str1({TEXT_POINTS, Num1(70000)})});
    for (const char16_t unit : whole)
        Receive(In::TextPiece{.text = std::u16string(1, unit).c_str()});
    Receive(In::TextLineEnd{});
    Receive(In::TextNoticeEnd{});
    EXPECT_EQ(s_lines, std::vector({whole, Text(TEXT_EMPTY)}));

    Receive(In::TextPiece{.text = u"\x1"});     // no text
    Receive(In::TextLineEnd{});
    EXPECT_EQ(s_lines.size(), 2u);
}

TEST_F(MsCliMatch, ChaptersAreThoseOfTheServerUntilTheAccountChanges)
{
    Receive(In::ChapterMasks{.masks = {1, 2, 4, 8}});
    EXPECT_EQ(MsCliGetMatchChapters(), 2u);
    EXPECT_EQ(MsCliGetStoryChapters(), 5u);
    MsCliChapterMasksReset();
    EXPECT_EQ(MsCliGetStoryChapters(), MissionChapterMasks(0, 0).masks[0] | MissionChapterMasks(0, 0).masks[2]);
}
