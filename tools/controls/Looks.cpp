#include "../Support/Pockets.h"
#include "Client/Character/ChCli.h"
#include "Events/CharEvents.h"
#include "Stage.h"
#include "Text/Const/ConstTitle.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/Game/Character/Attributes.h"
#include "Ui/Game/Character/FeatBoard.h"
#include "Ui/Game/Look/GmDye.h"
#include "Ui/Game/Look/GmHairStyle.h"
#include "Ui/Game/Look/GmMercenaryRoster.h"
#include "Ui/Game/Skill/AttribList.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr AgentId OWN{1}, HERO{2};
constexpr PlayerId PLAYER{1};
constexpr uint32_t FRAME = UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION;

uint32_t Appearance(uint32_t profession, uint32_t sex)
{
    return CharCliAppearancePack(APPEARANCE_PROFESSION, profession) | CharCliAppearancePack(APPEARANCE_SEX, sex);
}

void Join(GameServer& server)
{
    constexpr uint32_t FIRST = 1, SECOND = 5;
    server.Enter(InstanceKind::TOWN);
    server.Say(In::PlayerJoin{
        .player = PLAYER, .agent = OWN, .appearance = Appearance(FIRST, 0), .name = u"Ana of the Hills"});
    server.Say(In::AgentProfessions{.agent = OWN, .primary = ProfessionId{FIRST}, .secondary = ProfessionId{SECOND}});
}

// --- The character's window ---

struct TitleSample
{
    uint32_t title, flags, points, tier, tierPoints, nextPoints, lowestShown;
};
constexpr TitleSample TITLES[] = {
    {1, 0, 20'000, 3, 15'000, UINT32_MAX, 2}, {2, 1, 457, 4, 300, 600, 6},     {3, 2, 12, 0, 0, 25, 8},
    {4, 2, 3'400, 9, 3'000, 4'000, 9},        {5, 0, 900, 10, 500, 1'000, 10}, {6, 1, 1'000, 11, 1'000, UINT32_MAX, 11},
};

void TellOfCharacter(GameServer& server)
{
    for (uint32_t tier = 0; tier < 12; ++tier)
    {
        const CodedText name = TextEncodeString(ConstTitleGet(TitleId{tier}).name);
        server.Say(In::TitleTier{.tier = tier, .a = tier, .b = tier, .name = static_cast<const char16_t*>(name)});
    }
    for (const TitleSample& it : TITLES)
        server.Say(In::Title{.title = TitleId{it.title},
                             .flags = it.flags,
                             .points = it.points,
                             .tier = it.tier,
                             .tierPoints = it.tierPoints,
                             .nextTier = it.tier + 1,
                             .nextPoints = it.nextPoints,
                             .lowestShownTier = it.lowestShown});
    server.Say(In::PlayerTitle{.player = PLAYER, .tier = 3});
    server.Say(In::PointCounter1Most{.value = 10'000});
    server.Say(In::PointCounter3Most{.value = 10'000});
    server.Say(In::PointCounter11Most{.value = 10'000});
    server.Say(In::PointCounter5Most{.value = 10'000});
    server.Say(
        In::PointCounters{.counters = {12'345, 4'300, 20'300, 10'000, 30'000, 120, 8'000, 0, 0, 14, 0, 0, 400, 3, 21}});
    server.Say(In::NamedValuesCreate{.name = u"Ana of the Hills", .values = {0, 0, 0, 0, 0, 4}});
}

void BuildAttributes(Board& board)
{
    constexpr FrArea SIZE = {320, 420};
    GameServer& server = BoardServer(board);
    Join(server);
    TellOfCharacter(server);
    board.Row(u"Each page of the character's window");
    FrameId pages[3];
    for (FrameId& page : pages)
    {
        page = board.Add(AttributesProc, SIZE);
        UiCtlDlgDress(page, TEXT_CHARACTER_TITLE_2, FRAME);
    }

    server.Say(In::ProfessionSet{.agent = HERO, .primary = ProfessionId{1}, .secondary = ProfessionId{5}});
    server.Say(In::AttributePoints{.agent = HERO, .freePoints = 12, .totalPoints = 60});
    const uint32_t ranks[] = {17, 18, 19, 9, 12, 3, 9, 14, 2};
    In::AttributeRanks attributes{.agent = HERO};
    attributes.lists.Assign(ranks);
    server.Say(attributes);
    board.Row(u"The attributes of a character");
    FrSendMessage(board.Add(AttribListProc, {320, 200}), GmAgentMsg{HERO});
    FrSendMessage(board.Add(AttribListProc, {}, ATTRIB_LIST_NO_BORDER), GmAgentMsg{HERO});

    board.Play(
        [=](User& user)
        {
            constexpr uint32_t PAGES = 2;
            for (int32_t page = 0; page < 3; ++page)
                CtlPageShow(FrGetChild(pages[page], PAGES), page);
            user.Wait(2);
        });
}
const BoardEntry s_attributes("attributes", BuildAttributes);

void BuildFeats(Board& board)
{
    constexpr uint32_t SET = 1;
    constexpr const char16_t* NAMES[] = {u"Ana of the Hills", u"Bertram", u"Cordula Rain", u"Doran Ashwood", u"Elin"};
    constexpr const char16_t* LINES[] = {u"Mira Lind", u"Old Boris", u"Tarn", u"Elin", u"Ilse Farrow"};
    GameServer& server = BoardServer(board);
    Join(server);
    for (uint32_t position = 0; position < std::size(NAMES); ++position)
    {
        In::Feat feat{.set = SET,
                      .hasDetails = 1,
                      .position = position,
                      .score = 9'000 - 1'700 * position,
                      .name = NAMES[position]};
        feat.lines.Assign(std::vector<MsgText<20>>(std::begin(LINES), std::end(LINES)));
        server.Say(feat);
    }
    server.Say(In::FeatsEnd{.set = SET});
    board.Row(u"Who has done most");
    const FrameId feats = board.Add(FeatBoardProc, {400, 380}, 0, FeatBoardOpened{.set = SET});
    UiCtlDlgDress(feats, TEXT_CHARACTER_TITLE_2, FRAME);
    board.Play(
        [=](User& user)
        {
            user.Wait(1);
            user.Move(feats, {100, 200});
            user.Wait(2);
        });
}
const BoardEntry s_feats("feats", BuildFeats);

// --- Windows that change looks ---

void BuildStylist(Board& board)
{
    constexpr uint32_t SMALL_CHANGE = 101;
    GameServer& server = BoardServer(board);
    Join(server);
    server.Say(In::InventoryCreate{.agent = OWN});
    server.Say(In::AccountFeature{.feature = SMALL_CHANGE, .count = 3, .used = 1});
    board.Row(u"");
    UiCtlDlgDress(board.Add(GmHairStyleProc), TEXT_STYLIST, FRAME);
    board.Play([](User& user) { user.Wait(4); });
}
const BoardEntry s_stylist("stylist", BuildStylist);

void BuildMercenaries(Board& board)
{
    constexpr uint32_t SLOTS = 119, FIRST_HERO = 28;
    GameServer& server = BoardServer(board);
    Join(server);
    server.Say(In::InventoryCreate{.agent = OWN});
    server.Say(In::AccountFeature{.feature = SLOTS, .count = 8});
    server.Say(In::MercenaryDataAdd{
        .data = {.hero = HeroId{FIRST_HERO}, .level = 20}, .appearance = Appearance(3, 1), .name = u"Mira"});
    server.Say(In::MercenaryDataAdd{
        .data = {.hero = HeroId{FIRST_HERO + 2}, .level = 20}, .appearance = Appearance(6, 0), .name = u"Doran"});
    board.Row(u"One who can be sent away, and a free place");
    const FrameId roster = board.Add(GmMercenaryRosterProc), other = board.Add(GmMercenaryRosterProc);
    UiCtlDlgDress(roster, TEXT_MERCENARIES, FRAME);
    UiCtlDlgDress(other, TEXT_MERCENARIES, FRAME);
    board.Play(
        [=](User& user)
        {
            constexpr uint32_t PICKER = 7;
            user.Wait(3);
            user.Move(FrGetChild(other, PICKER), {120, 130});
            user.Click();
            user.Wait(2);
        });
}
const BoardEntry s_mercenaries("mercenaries", BuildMercenaries);

void BuildDye(Board& board)
{
    GameServer& server = BoardServer(board);
    Join(server);
    Pockets pockets(server);
    const ItemId blade = pockets.Make({.type = ITEM_TYPE_BLADE, .file = 420500, .name = u"Blade"});
    pockets.Put(blade, Pockets::EQUIPMENT, 0);
    const ItemId red = pockets.Add(
        {.type = ITEM_TYPE_DYE, .name = u"Red Dye", .quantity = 3, .modifier = ItemModifier::Word(MODIFIER_DYE, 4)});
    board.Row(u"Nothing yet; a dye; a dye for a weapon");
    FrameId last{};
    for (const GmDyeParam& param : {GmDyeParam{}, GmDyeParam{red}, GmDyeParam{red, blade}})
        UiCtlDlgDress(last = board.Add(GmDyeProc, {}, 0, param), TEXT_DYE, FRAME);
    board.Play([](User& user) { user.Wait(3); });
    constexpr uint32_t FILLED = 2, EMPTY = 3;     // slots
    board.Play("tip",
               [=](User& user)
               {
                   user.Move(FrGetChild(last, FILLED));
                   user.Wait(1);
               });
    board.Play("dragged",
               [=](User& user)
               {
                   user.Press();
                   user.Move(FrGetChild(last, EMPTY));
                   user.Wait(1);
               });
}
const BoardEntry s_dye("dye", BuildDye);
}
