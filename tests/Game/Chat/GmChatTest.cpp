#include "Ui/Game/Chat/GmChat.h"
#include "Ui/BareControls/CtlMarkupNoRuler.h"

#include "Client/Chat/CtChat.h"
#include "Client/Friend/Friend.h"
#include "Events/ChatEvents.h"
#include "Events/GuildEvents.h"
#include "Events/WindowEvents.h"
#include "GameControls/GameFixture.h"
#include "Graphics/Image/Font/FntRle.h"
#include "Platform/Pref/PrApi.h"
#include "Text/ActionNames.h"
#include "Text/Const/ConstFont.h"
#include "Text/Rules/AcctTemplate.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlEditAutoComplete.h"
#include "Ui/BareControls/CtlView.h"
#include "Ui/Frame/FrKey.h"
#include "Ui/Game/Chat/GmChatLine.h"
#include "Ui/Game/Chat/GmChatLog.h"
#include "Ui/Game/Chat/GmChatMarkup.h"
#include "Ui/Game/Chat/GmChatTabs.h"
#include "Ui/Game/Chat/GmPerson.h"
#include "Ui/Game/Shared/Window/GmContext.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <set>

// --- What is typed ---

TEST(GmChatLineTest, GoesWhereItsSignOrItsTabSays)
{
    constexpr auto WHISPER = GmChatTab::WHISPER, TEAM = GmChatTab::TEAM, ALL = GmChatTab::ALL;
    struct Case
    {
        GmChatTab tab;
        const char16_t *message, *line;
    };
    constexpr Case CASES[] = {
        {TEAM, u"hello", u"#hello"},
        {TEAM, u"@hi", u"@hi"},
        {WHISPER, u"hi", u"\"Tall Mira,hi"},
        {WHISPER, u"!hi", u"!hi"},
        {ALL, u"a", u"!a"},
        {ALL, u"/dance", u"/dance"},
        {ALL, u"", u""},
        {ALL, u" \t ", u""},
        {WHISPER, u"  ", u""},
        {ALL, u"/  ", u""},
        {ALL, u"!", u""},
    };
    for (const Case& one : CASES)
        EXPECT_EQ(GmChatLineBuild(one.tab, u"Tall Mira", one.message), one.line);
    EXPECT_EQ(GmChatLineGetLimit(WHISPER, u"Tall Miras"), 110u);
    EXPECT_EQ(GmChatLineGetLimit(ALL, u"Tall Miras"), 121u);
}

TEST(GmChatLineTest, CommandsAreWholeWordsInAnyCase)
{
    EXPECT_EQ(GmChatLineFindCommand(u"/WIKI").command, GmChatCommand::WIKI);
    const GmChatCommandLine search = GmChatLineFindCommand(u"/wiki   old bridge ");
    EXPECT_EQ(search.command, GmChatCommand::WIKI);
    EXPECT_EQ(search.argument, u"old bridge ");
    for (const char16_t* help : {u"/Hilfe mir", u"/помощь"})
        EXPECT_EQ(GmChatLineFindCommand(help).command, GmChatCommand::HELP);
    for (const char16_t* line : {u"/wikis", u"wiki", u"/", u"/dance"})
        EXPECT_EQ(GmChatLineFindCommand(line).command, GmChatCommand::NONE);
}

// --- What is shown of it ---

using GmChatTest = WindowTest;
using GmChatMarkupTest = WindowTest;

namespace
{
constexpr uint32_t TEAM = 11, GUILD = 9, ALL = 3;

std::u16string MakeCode()
{
    Array<char16_t> code;
    AcctTemplateSkillToCode({.primary = ProfessionId{1}, .skills = {SkillId{180}}}, code);
    return code.Data();
}

// The text as a reader sees it, with what is in links in brackets.
struct Seen
{
    std::u16string text, links;
};
Seen Look(const std::u16string& markup)
{
    CtlMarkupNoRuler ruler;
    CtlMarkupLayout layout;
    CtlMarkup({.text = markup.c_str(), .rect = {0, -FR_TEXT_ANY_HEIGHT, 1, 0}}, ruler, layout);
    Seen seen;
    for (const CtlMarkupRun& run : layout.runs)
        (run.style.isLink ? seen.links : seen.text) += run.text;
    return seen;
}
}

// Whatever players type, nothing in it is a tag, and nothing is lost.
TEST_F(GmChatMarkupTest, TypedTextStaysText)
{
    constexpr const char16_t* PIECES[] = {u"<a=3>",          u"</a>",   u"<quote>",    u"<quote=5>", u"<b>",
                                          u"<img fileId=1>", u"<br>",   u"[",          u";",         u"]",
                                          u"h\u00E9",        u" there", u"<c=@Quest>", u"<",         u">"};
    std::mt19937 random(7);
    for (int line = 0; line < 2000; ++line)
    {
        std::u16string typed;
        for (uint32_t left = random() % 12; left; --left)
            typed += PIECES[random() % std::size(PIECES)];
        for (const uint32_t channel : {ALL, GUILD, TEAM})
        {
            const GmChatMarkup out = GmChatMarkupWrite(u"<a=1>Mira</a>: <quote>" + typed, {channel, 0});
            const Seen seen = Look(out.text);
            EXPECT_EQ(seen.links, u"Mira");
            EXPECT_EQ(seen.text, u": " + typed);
            EXPECT_EQ(out.sender, u"Mira");
        }
    }
}

TEST_F(GmChatMarkupTest, TheTeamsSeparatorsOpenNoTags)
{
    const GmChatMarkup out = GmChatMarkupWrite(u"<a=1>Mira</a>: <quote>x<quote>... <b><p>z", {TEAM, 0});
    EXPECT_EQ(Look(out.text).text, u": x<quote>... <b>z");
}

// Else one could write a notice of the game on the next line.
TEST_F(GmChatMarkupTest, NobodyFillsALineWithBlanks)
{
    for (const std::u16string_view blank :
         {u" ", u"\n", u"\t ", u"\u00A0", u"\u3000", u"\u3164", u"\u2800", u"\u2028", u"\U0001F600"})
    {
        std::u16string filled = u"<a=1>Mira</a>: <quote>ok";
        for (int i = 0; i < 60; ++i)
        {
            filled += blank;
            EXPECT_EQ(Look(GmChatMarkupWrite(filled + u"You have won", {ALL, 0}).text).text, u": ok You have won");
        }
    }
}

TEST_F(GmChatMarkupTest, WhatTheFontsDrawWithoutInkIsABlank)
{
    constexpr uint32_t FIRST_FILE = 402000, FILES = 16, HEADLINES = 40;     // which lack rare ideographs
    const std::filesystem::path programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    std::set<char16_t> unseen;
    for (const auto& file : std::filesystem::directory_iterator(programs / "../content/fonts"))
    {
        const auto id = static_cast<uint32_t>(std::stoul(file.path().filename())) - FIRST_FILE;
        if (id / FILES >= HEADLINES)
            continue;
        std::ifstream in(file.path(), std::ios::binary);
        const std::vector<char> bytes(std::istreambuf_iterator<char>(in), {});
        FntBytes glyphs(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
        for (uint32_t character = ConstFontGetGlyphRanges().at(id % FILES).first; !glyphs.empty(); ++character)
        {
            FntRleReader reader;
            FntRleOpen(reader, glyphs);
            uint8_t coverage = 0, most = 0;
            for (uint32_t length; FntRleReadRun(reader, coverage, length);)
                most = std::max(most, coverage);
            if (!most)
                unseen.insert(static_cast<char16_t>(character));
            glyphs = glyphs.subspan(FntRleGetEnd(reader));
        }
    }
    EXPECT_TRUE(unseen.contains(u'\u3000'));
    for (const char16_t character : unseen)
    {
        const std::u16string line = u"<a=1>Mira</a>: <quote>a" + std::u16string(2, character) + u"b";
        EXPECT_EQ(Look(GmChatMarkupWrite(line, {ALL, 0}).text).text, u": a b") << std::hex << uint32_t{character};
    }
}

TEST_F(GmChatMarkupTest, TemplatesAreLinksWhereNotEverybodyWrites)
{
    const std::u16string code = MakeCode(),
                         line = std::u16string(u"<a=1>Mira</a>: <quote>take [My <b> bow;").append(code) + u"]!";
    const GmChatMarkup guild = GmChatMarkupWrite(line, {GUILD, 0, u"Skills: ", u"Equipment: "});
    ASSERT_EQ(guild.links.size(), 1u);
    EXPECT_EQ(guild.links[0].id, 2u);
    EXPECT_EQ(guild.links[0].name, u"My <b> bow");
    EXPECT_EQ(guild.links[0].code, code);
    EXPECT_EQ(Look(guild.text).links, u"Mira[Skills: My <b> bow]");
    EXPECT_EQ(Look(guild.text).text, u": take !");

    EXPECT_TRUE(GmChatMarkupWrite(line, {ALL, 0}).links.empty());
    EXPECT_TRUE(GmChatMarkupWrite(u"<a=1>Mira</a>: <quote>[no;code]", {GUILD, 0}).links.empty());
}

// --- The window ---

class GmChatWindowTest : public GameWindowTest
{
protected:
    GmChatWindowTest()
    {
        CtChatInit();
        PrSetFlag(PR_FLAG_CHAT_HINT, 0);
        PrSetNumber(PR_NUMBER_CHAT_STATE, 1);
        PrSetNumber(PR_NUMBER_CHAT_TAB, 0);
        Open(GmChatProc, 0, {}, {336, 212});
    }
    ~GmChatWindowTest() override
    {
        FrDestroyChildren(FR_ROOT);
        CtChatExit();
        GmPersonClear();
    }

    FrameId Message() const { return At(u"EditMessage"); }
    FrameId Name() const { return At(u"EditName"); }
    static std::u16string Typed(FrameId edit) { return std::u16string(CtlEditGetText(edit)); }
    static std::u16string TakeSaid()
    {
        const std::u16string said = GameServer::Sent<Out::ChatSend>().text.units;
        GameServer::ForgetSent();
        return said;
    }
};

TEST_F(GmChatWindowTest, WritesWhereThePlayerMeans)
{
    Type(Message(), u"hello");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"!hello");
    EXPECT_EQ(Typed(Message()), u"");

    FrSendMessage(m_opened, GmChatWhisperMsg{u"Tall Mira (afk)"});
    EXPECT_EQ(Typed(Name()), u"Tall Mira");
    EXPECT_EQ(FrGetKeyFocus(), Message());
    m_user.Type(u"hi");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"Tall Mira,hi");

    m_user.Click(Message());
    m_user.Key(KEY_UP);
    EXPECT_EQ(Typed(Message()), u"hi");
    m_user.Key(KEY_UP);
    EXPECT_EQ(Typed(Message()), u"hello");
}

TEST_F(GmChatWindowTest, AnEmptyLineForOneMessageGoesWithThePlayer)
{
    const auto isClosed = [&] { return FrSendMessage(m_opened, GmChatIsClosedMsg{}).isClosed; };
    const auto leave = [&]
    {
        FrSetKeyFocus({});
        m_user.Wait(0.1f);
    };
    FrSendMessage(m_opened, GmChatCloseMsg{});
    for (const char16_t* written : {u"", u"wait"})
    {
        FrSendMessage(m_opened, GmChatQuickMsg{});
        FrSendMessage(m_opened, GmChatFocusMsg{});
        m_user.Type(written);
        m_user.Wait(0.1f);
        EXPECT_FALSE(isClosed());
        leave();
        EXPECT_EQ(isClosed(), !*written);
    }
    FrSendMessage(m_opened, GmChatPutAwayMsg{});
    EXPECT_FALSE(isClosed()) << "what was written would be gone";
}

// On some keyboards, digits are typed with Shift.
TEST_F(GmChatWindowTest, ASignChoosesTheChannelAndNotItsPlaceOnTheKeyboard)
{
    m_user.Click(Message());
    m_user.Key(KEY_0 + 3, {KEY_SHIFT});
    m_user.Type(u"3 wolves");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"!3 wolves");
    m_user.Click(Message());
    m_user.Type(u"#3 wolves");
    EXPECT_EQ(Typed(Message()), u"3 wolves");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"#3 wolves");
}

TEST_F(GmChatWindowTest, WhoeverWritesOnAHiddenChannelSeesItAgain)
{
    PrSetFlag(PR_FLAG_HIDE_CHANNELS_1_AND_11, 1);
    PrSetFlag(PR_FLAG_HIDE_CHANNEL_12, 1);
    m_user.Click(Message());
    m_user.Type(u"#3 wolves");
    m_user.Key(KEY_ENTER);
    EXPECT_FALSE(PrGetFlag(PR_FLAG_HIDE_CHANNELS_1_AND_11));
    EXPECT_TRUE(PrGetFlag(PR_FLAG_HIDE_CHANNEL_12));
}

TEST_F(GmChatWindowTest, ShiftChoosesNoChannelWhenOneWalksByIt)
{
    std::array<uint32_t, KEY_CODES> before{};
    std::ranges::copy(FrKeyMapGet(), before.begin());
    auto walks = before;
    walks[KEY_SHIFT] = ACTION_WALK;
    for (const auto& [map, said] : {std::pair(walks, u"!hello"), std::pair(before, u"#hello")})
    {
        FrKeyMapSet(map);
        FrSetKeyFocus({});
        m_user.Key(KEY_0 + 3, {KEY_SHIFT});
        m_user.Click(Message());
        m_user.Type(u"hello");
        m_user.Key(KEY_ENTER);
        EXPECT_EQ(TakeSaid(), said);
    }
}

// The server refuses it; without its sign, others would read it.
TEST_F(GmChatWindowTest, ALineForAGuildThatOneHasNotKeepsItsSign)
{
    m_user.Click(Message());
    m_user.Key(KEY_0 + 2, {KEY_SHIFT});
    m_user.Type(u"@secret");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"@secret");
}

TEST_F(GmChatWindowTest, WhatWasBegunForTheGuildIsForNobodyElseWhenOneLeavesIt)
{
    GamePost(OwnGuildSet{});
    m_user.Click(Message());
    m_user.Key(KEY_0 + 2, {KEY_SHIFT});
    m_user.Type(u"@secret");
    GamePost(OwnGuildCleared{});
    m_user.Wait(1);
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"@secret");
    m_user.Click(Message());
    m_user.Type(u"hello");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"!hello");

    GamePost(OwnGuildSet{});
    m_user.Key(KEY_0 + 2, {KEY_SHIFT});     // and hasn't written yet
    GamePost(OwnGuildCleared{});
    m_user.Wait(1);
    m_user.Type(u"secret");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"@secret");

    GamePost(OwnGuildSet{});
    m_user.Key(KEY_0 + 2, {KEY_SHIFT});     // and turns to something else
    GamePost(OwnGuildCleared{});
    m_user.Wait(1);
    FrSetKeyFocus({});
    m_user.Wait(0.1f);
    Type(Message(), u"hello");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"!hello");
}

// The server tells of it anew in another language.
TEST_F(GmChatWindowTest, WhoeverIsStillInTheGuildGoesOnWritingToIt)
{
    GamePost(OwnGuildSet{});
    m_user.Click(Message());
    m_user.Type(u"@");
    GamePost(OwnGuildCleared{});
    GamePost(OwnGuildSet{});
    m_user.Wait(1);
    m_user.Type(u"hello");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"@hello");
}

TEST_F(GmChatWindowTest, AWhisperNeedsSomebody)
{
    FrSendMessage(m_opened, GmChatWhisperMsg{});
    EXPECT_EQ(FrGetKeyFocus(), Name());
    Type(Message(), u"hi");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"");
    EXPECT_EQ(Typed(Message()), u"hi");
    EXPECT_EQ(FrGetKeyFocus(), Name());

    FrDestroy(m_opened);     // on the next map
    CtWhisperPartnerAdd(u"Tall Mira");
    Open(GmChatProc, 0, {}, {336, 212});
    EXPECT_EQ(Typed(Message()), u"hi");
    m_user.Click(Message());
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"");
    EXPECT_EQ(FrGetKeyFocus(), Name());

    FrSendMessage(m_opened, GmChatWhisperMsg{u"Somebodywithsuchalongname"});     // as only a server could make it
    EXPECT_EQ(Typed(Name()), u"Somebodywithsuchalo");
}

TEST_F(GmChatWindowTest, ACommaEndsTheNameOfWhoHearsAWhisper)
{
    FrSendMessage(m_opened, GmChatWhisperMsg{});
    m_user.Type(u"Tall Mira, wait, please");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"Tall Mira,wait, please");

    FrSendMessage(m_opened, GmChatWhisperMsg{});
    constexpr uint32_t KOREAN = 1042;
    FrSendMessage(Name(), FrImeStateMsg{KOREAN, 2});
    FrSendMessage(Name(), FrCompositionMsg{3, 2, true, false, u"강감찬", {}});     // its last letter still is
    m_user.Type(u",wait");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"강감찬,wait");
}

// The last one must not read it, whether the other one is there, has just gone or was never heard of.
TEST_F(GmChatWindowTest, WhoeverNamesSomebodyBehindTheSignForWhispersMeansThatOne)
{
    const std::u16string longer(CodedText(TEXT_STRING, Lit1(u"Tall Miranda")));
    const char16_t* const offered[] = {longer.c_str()};
    FrSendMessage(Name(), CtlEditWordsMsg{offered});
    CtWhisperPartnerAdd(u"Old Friend");
    constexpr struct
    {
        const char16_t *typed, *said;
    } CASES[] = {
        {u"\",hi", u"\"Old Friend,hi"},
        {u"\"tall mira, hi, you", u"\"Tall Mira,hi, you"},
        {u"Old Friend, he comes", u"\"Tall Mira,Old Friend, he comes"},
        {u" \"Gone Away,hi", u"\"Gone Away,hi"},
        {u"\"\"Old Friend,hi", u"\"Old Friend,hi"},
        {u"\"#hi", u"#hi"},
        {u" \"Tall Mira, hi", u"\"Tall Mira,hi"},
    };
    for (const auto& line : CASES)
    {
        FrSetKeyFocus(Message());
        m_user.Type(line.typed);
        m_user.Key(KEY_ENTER);
        EXPECT_EQ(TakeSaid(), line.said);
    }

    m_user.Key(KEY_APOSTROPHE, {KEY_SHIFT});     // nobody writes: the key makes the same sign
    m_user.Type(u"Gone Away, hi");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"Gone Away,hi");

    for (const GmChatTab tab : {GmChatTab::ALL, GmChatTab::WHISPER})
        Click(FrGetChild(At(u"Tabs"), ~uint32_t(tab)));
    m_user.Type(u"Tall Mira, hi");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"Tall Mira,hi");
}

// Friends and members who have gone aren't offered, nor are strangers beside the player, but somebody with a longer name.
TEST_F(GmChatWindowTest, TheOfferedNameIsTakenUnlessThePlayerKnowsTheTypedOne)
{
    const std::u16string longer(CodedText(TEXT_STRING, Lit1(u"Tall Miranda"))),
        other(CodedText(TEXT_STRING, Lit1(u"Old Joanna")));
    const char16_t* const offered[] = {longer.c_str(), other.c_str()};
    constexpr uint32_t CLICK = 0;     // in place of a key
    FrSendMessage(Name(), CtlEditWordsMsg{offered});
    FriendListAdd(u"Tall Mira", u"Tall Mira", FriendKind::MET);
    m_server.Say(In::GuildMemberAdd{.name = u"Old Joan"});
    m_server.Say(In::PlayerJoin{.player = PlayerId{7}, .name = u"Old Jo (afk)"});
    for (const auto& [typed, said] :
         {std::pair(u"tall mira", u"\"Tall Mira,hi"), std::pair(u"tall mir", u"\"Tall Miranda,hi"),
          std::pair(u"tall miran", u"\"Tall Miranda,hi"), std::pair(u"old joan", u"\"Old Joan,hi"),
          std::pair(u"old jo", u"\"Old Jo,hi")})
        for (const uint32_t key : {uint32_t{KEY_TAB}, uint32_t{KEY_ENTER}, CLICK})
        {
            FrSendMessage(m_opened, GmChatWhisperMsg{});
            m_user.Type(typed);
            if (key != CLICK)
                m_user.Key(key);
            else
                m_user.Click(Message());
            m_user.Type(u"hi");
            m_user.Key(KEY_ENTER);
            EXPECT_EQ(TakeSaid(), said);
        }
    FriendListReset();

    FrSendMessage(m_opened, GmChatWhisperMsg{});
    m_user.Type(u"tall mir");
    FrDestroy(m_opened);     // somebody leads the player to another map
    Open(GmChatProc, 0, {}, {336, 212});
    m_user.Type(u", hi");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"Tall Mir,hi");
}

// As what is pasted does, or what is left when its start is deleted.
TEST_F(GmChatWindowTest, NobodyReadsAPrivateLineWhomTheWindowDoesntShow)
{
    constexpr struct
    {
        const char16_t *line, *said;
        GmChatTab tab = GmChatTab::WHISPER;
    } CASES[] = {
        {u"#1 reason to come", u"#1 reason to come"},
        {u"!#! listen", u"! #! listen"},
        {u"\"Old Friend, wait\" she said", u"\"Old Friend, wait\" she said"},
        {u"$5 each", u"$5 each", GmChatTab::TEAM},
    };
    for (const auto& one : CASES)
    {
        FrSendMessage(m_opened, GmChatWhisperMsg{u"Tall Mira"});
        Click(FrGetChild(At(u"Tabs"), ~uint32_t(one.tab)));
        GamePost(ChatTextWanted{one.line});
        m_user.Key(KEY_ENTER);
        EXPECT_EQ(TakeSaid(), u"");
        EXPECT_EQ(FrGetKeyFocus(), Message());
        m_user.Key(KEY_ENTER);
        EXPECT_EQ(TakeSaid(), one.said);
    }

    FrSendMessage(m_opened, GmChatWhisperMsg{u"Tall Mira"});
    GamePost(ChatTextWanted{u"!!! listen"});
    m_user.Key(KEY_ENTER);
    Click(FrGetChild(At(u"Tabs"), ~uint32_t(GmChatTab::WHISPER)));
    for (int i = 0; i < 2; ++i)
        m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"Tall Mira, !! listen");
}

TEST_F(GmChatWindowTest, WhoClicksAnOfferedNameGoesOnWithTheMessage)
{
    const std::u16string friendly(CodedText(TEXT_STRING, Lit1(u"Old Friend")));
    const char16_t* const words[] = {friendly.c_str()};
    FrSendMessage(m_opened, GmChatWhisperMsg{});
    FrSendMessage(Name(), CtlEditWordsMsg{words});
    Type(Name(), u"o");
    constexpr uint32_t LIST = 4;
    const FrameId offered = CtlViewGetContent(FrGetChild(Name(), LIST));
    Click(FrGetRelative(offered, FrRelative::FIRST));
    m_user.Type(u"hello");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"Old Friend,hello");
}

TEST_F(GmChatWindowTest, EnterSendsWhatAnotherWindowPutsThere)
{
    FrSetKeyFocus({});
    GamePost(ChatTextWanted{u"[Mine;OQ]"});
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"![Mine;OQ]");
}

// Strangers are spared what they couldn't read, whichever tab is open.
TEST_F(GmChatWindowTest, WhoReadsALineDecidesInWhichScriptItMayBe)
{
    GamePost(ChatTextWanted{u"\"강감찬, hello"});
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"\"강감찬, hello");

    FrSendMessage(m_opened, GmChatWhisperMsg{u"Mira"});
    GamePost(ChatTextWanted{u"!안녕"});
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"");
}

// What was typed survives the next map; texts of others never push it out.
TEST_F(GmChatWindowTest, KeepsDraftsAndLimits)
{
    Type(Message(), std::u16string(118, u'x'));
    GamePost(ChatTextWanted{u"long"});
    EXPECT_EQ(Typed(Message()).size(), 118u);
    GamePost(ChatTextWanted{u"fit"});
    EXPECT_EQ(Typed(Message()).size(), 121u);

    FrDestroy(m_opened);
    Open(GmChatProc, 0, {}, {336, 212});
    EXPECT_EQ(Typed(Message()).size(), 121u);
    EXPECT_EQ(FrGetKeyFocus(), Message());

    FrDestroy(m_opened);
    PrSetNumber(PR_NUMBER_CHAT_STATE, uint32_t(GmChatMode::CLOSED));     // a hint opens it in towns all the same
    Open(GmChatProc, 0, {}, {336, 212});
    EXPECT_EQ(FrGetKeyFocus(), FrameId{});
}

// Where the tab that was chosen last has nobody to write to, one writes to all.
TEST_F(GmChatWindowTest, WhatWasBegunIsForTheSameReadersOnTheNextMap)
{
    const auto travel = [&]
    {
        FrDestroy(m_opened);
        Open(GmChatProc, 0, {}, {336, 212});
    };
    PrSetNumber(PR_NUMBER_CHAT_TAB, uint32_t(GmChatTab::WHISPER));
    travel();
    Type(Message(), u"hello");
    CtWhisperPartnerAdd(u"Tall Mira");
    travel();
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"!hello");

    // Somebody leads the player there who is about to write.
    GamePost(OwnGuildSet{});
    Click(FrGetChild(At(u"Tabs"), ~uint32_t(GmChatTab::GUILD)));
    travel();     // and hears there that the guild is over
    m_user.Type(u"secret");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"@secret");

    PrSetNumber(PR_NUMBER_CHAT_TAB, uint32_t(GmChatTab::GUILD));     // which has gone since
    travel();
    m_user.Click(Message());
    travel();
    m_user.Type(u"hello");
    m_user.Key(KEY_ENTER);
    EXPECT_EQ(TakeSaid(), u"!hello");
}

TEST_F(GmChatWindowTest, WhoeverIsAboutToWhisperDoesSoOnTheNextMap)
{
    for (const bool isNamed : {false, true})
    {
        FrSendMessage(m_opened, GmChatWhisperMsg{});
        if (!isNamed)
            m_user.Click(Message());
        FrDestroy(m_opened);
        Open(GmChatProc, 0, {}, {336, 212});
        m_user.Type(isNamed ? u"Tall Mira, secret" : u"secret");
        m_user.Key(KEY_ENTER);
        EXPECT_EQ(TakeSaid(), isNamed ? u"\"Tall Mira,secret" : u"");
    }
}

TEST_F(GmChatWindowTest, OpensInTownsUntilThePlayerKnowsIt)
{
    const auto isOpen = [&]
    {
        FrDestroy(m_opened);
        Open(GmChatProc, 0, {}, {336, 212});
        return FrIsShown(Message());
    };
    constexpr uint32_t CLOSED = 0;
    PrSetNumber(PR_NUMBER_CHAT_STATE, CLOSED);
    PrSetFlag(PR_FLAG_CHAT_HINT, 1);
    m_server.Enter(InstanceKind::TOWN);
    EXPECT_TRUE(isOpen());
    m_server.Enter(InstanceKind::FIELD);
    EXPECT_FALSE(isOpen());
}

TEST_F(GmChatWindowTest, ShowsLinesUntilTheyHaveBeenRead)
{
    const auto read = [&] { return Read(At(u"Log")); };
    GamePost(ChatLine{CHAT_GAME, CodedText(TEXT_IS_HERE, Str1({TEXT_STRING, Lit1(u"Mira")}))});
    GamePost(SenderLine{9, CodedText(TEXT_STRING, Lit1(u"hi")), u"Mira", u"Bees"});
    GamePost(ChatLine{CHAT_ERROR, CodedText(TEXT_OK)});
    GamePost(ChatLine{99, CodedText(TEXT_OK)});
    Settle();
    EXPECT_EQ(read(), "Mira is online. | <a=1>Mira [Bees]</a>: <quote=2>hi | Mira [Bees]");
    for (const char16_t* text : {static_cast<const char16_t*>(nullptr), u"", u"no code"})
    {
        GamePost(ChatLine{CHAT_GAME, text});
        GamePost(SpeakerLine{9, text, text, {}, false});
        GamePost(SenderLine{9, text, nullptr, nullptr});
        GamePost(PlayerLine{9, text, PlayerId{77}});
    }
    Settle();
    PrSetFlag(PR_FLAG_HIDE_CHANNEL_9, 1);
    Settle();
    EXPECT_EQ(read(), "Mira is online.");
}

// A friend whispers during the loading screen.
TEST_F(GmChatWindowTest, ShowsWhatCameBetweenTwoMaps)
{
    const auto read = [&]
    {
        FrDestroy(m_opened);
        Open(GmChatProc, 0, {}, {336, 212});
        return Read(At(u"Log"));
    };
    constexpr uint32_t CLOSED = 0;
    PrSetNumber(PR_NUMBER_CHAT_STATE, CLOSED);
    TimeUseContextClocks(true);
    for (uint32_t journey = 0; journey < 2; ++journey)
    {
        CtChatLogAdd(CHAT_WHISPER, CodedText(TEXT_OK));
        EXPECT_EQ(read(), "OK");
        TimeAdvance(3000);
        EXPECT_EQ(read(), "");
    }
    TimeUseContextClocks(false);
}

// Two servers tell of the same person.
TEST_F(GmChatWindowTest, NewsOfAPersonIsOneLineWithEachNameOnce)
{
    GmPersonSetOtherName(GmPersonNews::IS_HERE, u"Mira", u"Tall Mira");
    GmPersonUpdate(1);
    GmPersonSetThirdName(GmPersonNews::IS_HERE, u"mira", u"Old Mira");
    GmPersonSetOtherName(GmPersonNews::HAS_GONE, u"Bram", u"BRAM");
    GmPersonSetOtherName(GmPersonNews::HAS_GONE, u"", u"Nobody");
    GmPersonSetOtherName(GmPersonNews::IS_HERE, u"Sela", u"Young Sela");
    GmPersonSetThirdName(GmPersonNews::IS_HERE, u"Sela", u"sela");
    Settle();
    EXPECT_EQ(Read(At(u"Log")), "");
    GmPersonUpdate(1);
    GmPersonUpdate(1);
    Settle();
    EXPECT_EQ(Read(At(u"Log")),
              "Mira (Tall Mira, Old Mira) is online. | Bram has gone offline. | Sela (Young Sela) is online.");
}

// One server tells of it later than the other.
TEST_F(GmChatWindowTest, WhoeverComesAndGoesWithinAMomentIsToldOfAsTheyAreAtItsEnd)
{
    constexpr auto IS_HERE = GmPersonNews::IS_HERE, HAS_GONE = GmPersonNews::HAS_GONE;
    GmPersonSetThirdName(IS_HERE, u"Mira", u"Mira");
    GmPersonSetOtherName(HAS_GONE, u"Mira", u"Mira");
    GmPersonSetOtherName(IS_HERE, u"Mira", u"Mira");
    GmPersonSetOtherName(HAS_GONE, u"Bram", u"Bram");
    GmPersonSetOtherName(IS_HERE, u"Bram", u"Bram");
    GmPersonSetThirdName(HAS_GONE, u"Bram", u"Bram");
    GmPersonSetOtherName(IS_HERE, u"Sela", u"Sela");     // who doesn't want to be seen
    GmPersonSetOtherName(HAS_GONE, u"Sela", u"Sela");
    GmPersonUpdate(2);
    Settle();
    EXPECT_EQ(Read(At(u"Log")), "Mira is online. | Bram has gone offline.");
}

TEST_F(GmChatWindowTest, WhoeverComesAndGoesAllTheTimeFillsNoChat)
{
    constexpr auto IS_HERE = GmPersonNews::IS_HERE, HAS_GONE = GmPersonNews::HAS_GONE;
    const auto pass = [&](int seconds)
    {
        while (seconds-- > 0)
            GmPersonUpdate(1);
        Settle();
    };
    for (int i = 0; i < 5; ++i)
        for (const GmPersonNews news : {IS_HERE, HAS_GONE})
        {
            GmPersonSetThirdName(news, u"Mira", u"Mira");
            pass(3);
        }
    EXPECT_EQ(Read(At(u"Log")), "Mira is online.");
    pass(30);
    EXPECT_EQ(Read(At(u"Log")), "Mira is online. | Mira has gone offline.") << "the last news counts";
}

// The list forgets them before the line comes.
TEST_F(GmChatWindowTest, NobodyIsToldOfStrangers)
{
    GmPersonSetOtherName(GmPersonNews::IS_HERE, u"Mira", u"Mira");
    GmPersonSetThirdName(GmPersonNews::IS_HERE, u"Bram", u"Bram");
    GmPersonForgetStrangers();
    GmPersonUpdate(2);
    Settle();
    EXPECT_EQ(Read(At(u"Log")), "Bram is online.") << "a guild mate";
}

TEST_F(GmChatTest, NobodyReadsWhatBelongsToAnotherAccount)
{
    GmContextCreate();
    CtChatInit();
    CtChatLogAdd(CHAT_WHISPER, CodedText(TEXT_CANCEL));
    CtWhisperPartnerAdd(u"Tall Mira");
    CtHistoryAdd(u"a secret");
    CtDraftSet(CtDraftBox::MESSAGE, u"another one", true);
    GmContextIdentityChanged();
    uint32_t cursor = 0;
    EXPECT_FALSE(CtChatLogNext(cursor).text);
    EXPECT_EQ(CtWhisperPartnerLast(), nullptr);
    EXPECT_EQ(CtHistoryOlder(), nullptr);
    EXPECT_EQ(CtDraftGet(CtDraftBox::MESSAGE).text, u"");
    CtChatExit();
    GmContextDestroy();
}
