#include "Client/Guild/GuCli.h"
#include "Stage.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/Game/Guild/GuRoster.h"
#include "Ui/Game/Vendor/GuCape.h"
#include "Ui/Game/Vendor/GuFound.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr GuildId OWN{1}, ALLY{2};
constexpr FrArea SIZE = {484, 450};

GuCliGuid Guid(GuildId guild)
{
    return {static_cast<uint8_t>(IdNumber(guild))};
}

void Describe(GameServer& server, GuildId guild, const char16_t* name, const char16_t* tag)
{
    server.Say(
        In::GuildDescribeInFull{.guild = guild,
                                .guid = Guid(guild),
                                .name = name,
                                .tag = tag,
                                .status = GUILD_HAS_HALL,
                                .emblem = {.background = 0x18, .patternColor = 0x2A, .designColor = 0x9F, .design = 3},
                                .faction = 1,
                                .points = 1'200});
}

void AddMembers(GameServer& server, uint32_t first, uint32_t count)
{
    constexpr const char16_t* NAMES[] = {u"Ana", u"Tall Mira", u"Odo of the Long Val", u"Ines", u"Bram"};
    for (uint32_t i = first; i < first + count; ++i)
    {
        const std::u16string number = i < std::size(NAMES) ? u""
                                                           : u" " + std::u16string(1, char16_t(u'A' + i % 26)) +
                                                                 std::u16string(1, char16_t(u'a' + i / 26));
        const std::u16string name = std::u16string(NAMES[i % std::size(NAMES)]).substr(0, 16) + number;
        server.Say(In::GuildMemberAdd{.name = name.c_str(),
                                      .displayName = i % 3 ? name.c_str() : u"Wanderer",
                                      .secondsAway = i * i * 900,
                                      .isHere = i % 2 == 0,
                                      .rank = i == 0  ? 5u
                                              : i < 3 ? 4u
                                                      : 1u});
    }
}

// Each window shows what there is when it is made, so the boards are pictures one after the other.
void Build(Board& board)
{
    GameServer& server = BoardServer(board);
    server.Enter(InstanceKind::TOWN);
    server.Say(In::GuildInvitation{
        .guid = Guid(ALLY), .name = u"The Long Table", .tag = u"Oak", .inviter = u"Odo", .category = 2});
    board.Row(u"The guild, and where one is founded and gets its cape");
    const FrameId window = board.Add(GuRosterProc, SIZE);
    UiCtlDlgDress(window, TEXT_GUILD);
    UiCtlDlgDress(board.Add(GuFoundProc, {300, 0}), TEXT_FOUND_GUILD);
    board.Row(u"");
    UiCtlDlgDress(board.Add(GuCapeProc, {520, 480}), TEXT_CAPE);
    board.Play("alone", [](User& user) { user.Wait(0.5f); });
    board.Play("usual",
               [=, &server](User& user)
               {
                   Describe(server, OWN, u"The First Light", u"Dawn");
                   server.Say(In::OwnGuild{.guild = OWN, .guid = Guid(OWN), .rank = 5});
                   server.Say(In::GuildMessage{.text = u"Whoever is new asks Mira.", .author = u"Ana"});
                   AddMembers(server, 0, 5);
                   user.Wait(0.5f);
               });
    board.Play("full",
               [=, &server](User& user)
               {
                   AddMembers(server, 5, 95);
                   user.Wait(0.5f);
               });
    board.Play("allies",
               [=, &server](User& user)
               {
                   Describe(server, ALLY, u"The Long Table", u"Oak");
                   for (const GuildId guild : {OWN, ALLY})
                       server.Say(In::AllianceAdd{.guild = guild, .guid = Guid(guild), .rank = guild == OWN ? 3u : 2u});
                   CtlPageShow(FrGetChild(window, 2), 2);
                   server.Say(In::GuildEmblemChange{});
                   user.Wait(0.5f);
               });
}
const BoardEntry s_guild("guild", Build);
}
