#include "Wishes.h"

#include "Ui/Game/View/GmView.h"
#include "Ui/Shell/UiApi.h"
#include "Win/Window.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

namespace
{
// What one has who has played for some time: commands of the realm, one a line.
constexpr const char* GIFTS = R"(
salvage
book 0
item "red dye" 5
item "blue dye" 4
item backpack
item pouch
item longbow
item shield
item pelt 30
item gift
item tome
item blade
gold 5000
hero 1
hero 4
pet wolf
quest 1
quest 2
)";

// What others and the world do meanwhile.
constexpr const char* CHANGES = R"(
lose 1
lose 1
lose 3
lose 8
gold 700
gold -300
item "red dye" 3
item blade
item backpack
item pelt 40
item tome
item gift
salvage
book 1
book 2
waiting
lose 30
item backpack
item longbow
item shield
item "blue dye" 250
hero 1
hero 1
hero 4
hero 5
hero 6
hero 7
pet wolf
pet bear
quest 1
quest 2
quest 3
quest 5
fall
effect 3 5
effect 155 3
effect 6 1
capture
meet
meet
talk Trainer
talk Trader
talk Crafter
talk Collector
talk Registrar
talk Tailor
trade Mira
trade Mira
party Mira
guild Mira
guild ""
storage
stylist
mercenaries
feats 1
send VoteAsked Mira 0
send Announcement "Look here"
travel 1
travel 2
travel 12
travel 377
)";

// What things and windows are for: a plan a line, or several where one ends with a backslash. A place in brackets is any
// whose kind, parent or window it names (screen.0.0.1 are the options), or behind "=" only that place; "friend", "foe",
// "other", "gadget" and "lying" stand on the map. What isn't there is left out.
constexpr const char* PLANS = R"(
open INVENTORY; twice [InvSlot dye]; click [InvSlot worn|InvSlot gear]; take [InvSlot dye]; drop [DyeSlot]; \
    take [InvSlot dye]; drop [DyeSlot]; click [DyeSlot]; take [InvSlot gear]; drop [DyeFigure]; click [=DYE.0]; press 13
open INVENTORY; realm lose 14; realm salvage; twice [InvSlot kit]; click [InvSlot gear|InvSlot thing]; \
    click [SALVAGE]; click [SALVAGE]; click [SALVAGE]; press 13
open INVENTORY; realm lose 30; realm item backpack; realm salvage; twice [InvSlot kit]; click [InvSlot gear]; \
    rest 800; click [SalvageChoice]; click [=SALVAGE.2]; rest 400; press 13; twice [InvSlot kit]; \
    click [InvSlot gear]; rest 800; click [=SALVAGE.1]; twice [InvSlot kit]; click [InvSlot gear]; rest 800; \
    click [=SALVAGE.5.3]; click [=SALVAGE.2]
open INVENTORY; realm lose 30; realm salvage; realm item blade; twice [InvSlot upgrade]; click [InvSlot gear]; \
    rest 800; click [=ITEM_UPGRADE.1]; press 13; rest 500; twice [InvSlot upgrade]; click [InvSlot gear]; rest 800; \
    click [ITEM_UPGRADE]
open INVENTORY; realm lose 9; realm item tome 2; twice [InvSlot usable]; click [SkEntry]; click [SKILL_TOME.0]; \
    click [PlaceIcon]; click [SKILL_PLACE.6]; take [InvSlot usable]; drop [SkBarSlot|InvSlot]; press 13
open INVENTORY; hold 16; take [InvSlot material|InvSlot dye]; drop [InvSlot]; free 16; type 7; press 13; hold 17; \
    take [InvSlot]; drop [InvSlot]; free 17; press 13
open INVENTORY; open INVENTORY_AGGREGATE; realm item pouch; realm item backpack; take [InvSlot bag]; \
    drop [INVENTORY.6.]; rest 800; take [INVENTORY.6.]; drop [INVENTORY.6.]; rest 800; take [INVENTORY.6.]; \
    drop [INVENTORY_AGGREGATE.0]; twice [InvSlot bag]
realm travel 1; rest 1000; realm item sack; press 186; press 32; rest 2000; press 112; press 112; realm item sack; \
    press 186; press 32; rest 2000; click [Bundle]
open INVENTORY; take [InvSlot]; drop [InvTrash|World]; press 13; take [InvSlot bag]; drop [InvSlot]; \
    take [InvSlot gear]; drop [AgentDoll]
open INVENTORY; open EQUIPMENT_SETS; take [InvSlot gear]; drop [WeaponSlot]; take [InvSlot gear]; drop [WeaponSlot]; \
    press 112; press 113; take [WeaponSlot]; drop [WeaponSlot|InvSlot]; press 114
open INVENTORY; realm lose 14; realm book 0; twice [InvSlot book]; rest 800; click [TextBtn]; rest 1500; \
    click [Btn#0 in InfoPanel]; twice [InvSlot book]; rest 800; take [Tile|ViewSheet|PagePicture]; \
    drop [InvSlot]; take [InvSlot material]; drop [View3d|ViewSheet|Tile|BkMain]; click [TurnButton]; take [Tile]; \
    drop [Tile]; click [IconButton]; twice [Tile]
realm storage; open INVENTORY; take [Coin]; drop [Coin|INVENTORY_ACCOUNT]; type 250; press 13; take [InvSlot]; \
    drop [Tab]; click [Tab]; take [InvSlot material]; drop [InvElementSlot|InvSlot]; take [InvElementSlot]; \
    drop [InvSlot]; twice [InvElementSlot]; take [Coin]; drop [World]; type 3; press 13
realm travel 1; rest 1000; realm trade Mira; click [TRADE.14]; open INVENTORY; take [InvSlot]; drop [CartSlot]; \
    press 13; take [InvSlot material]; drop [CartSlot]; type 12; press 13; take [CartSlot]; drop [InvSlot]; \
    take [Coin]; drop [TRADE]; type 30; press 13; click [TRADE.2]; click [TRADE.0]; take [CartSlot]; drop [InvSlot]; \
    click [TRADE.2]; rest 500; click [TRADE.2]; click [TRADE.0]; click [TRADE.1]
realm travel 1; rest 1000; realm item blade; realm trade Mira; click [TRADE.14]; open INVENTORY; take [InvSlot gear]; \
    drop [CartSlot]; rest 300; take [CartSlot gear]; drop [InvSlot empty]; rest 300; take [InvSlot gear]; \
    drop [CartSlot]; rest 300; click [=TRADE.0]; rest 700; click [=TRADE.2]; click [=TRADE.0]; rest 300; \
    click [=TRADE.0]; rest 300; click [=TRADE.0]; rest 2500; click [=TRADE.2]
realm travel 2; rest 1000; realm meet; click [NPC_INTERACT]; click [VENDOR|MERCHANT]; click [VnItem]; type 3; \
    click [VENDOR|MERCHANT]; take [InvSlot]; drop [VENDOR|MERCHANT]; twice [VnItem]; press 13; click [VENDOR|MERCHANT]
realm meet; click [NPC_INTERACT]; click [NPC_INTERACT]; press 13; click [VENDOR|MERCHANT]; press 13
realm travel 1; rest 1000; realm talk Gamekeeper; click [Answer]; rest 800; realm talk Storyteller; click [Answer]; \
    rest 2500; press 27; press 13
realm capture; click [SkEntry]; click [SKILL_CAPTURE.0]; press 13; click [PlaceIcon]; click [SKILL_PLACE]
realm travel 2; rest 1500; open DECK_BUILDER; take [SkEntry|SkCard]; drop [SkBarSlot]; take [SkBarSlot]; \
    drop [SkBarSlot]; click [DeckTab]; twice [SkEntry|SkCard]; take [SkBarSlot]; drop [World]; click [DECK_BUILDER]; \
    press 40; press 13
realm travel 2; rest 1500; open DECK_BUILDER; click [=DECK_BUILDER.1]; click [Follower]; rest 500; \
    click [UiSkinOf#1 in AttribRow]; click [UiSkinOf#1 in AttribRow]; click [UiSkinOf#0 in AttribRow]; \
    click [AttribRow]; click [DECK_BUILDER.0]
open INVENTORY; click [VisibilitySign]; click [FrameList]; press 40; press 13; click [INVENTORY.9.1677]; \
    take [InvSlot gear]; drop [AgentDoll]; take [InvSlot worn]; drop [InvSlot empty]; open DECK_BUILDER; \
    click [DECK_BUILDER.4]; take [SkEntry]; drop [SkBarSlot]; hold 16; click [SkBarSlot]; free 16
open ATTRIBUTES; click [=ATTRIBUTES.2.4294967293]; click [TitleEntry]; rest 500; click [TitleEntry]; rest 500; \
    click [TitleEntry]
realm travel 2; rest 1500; open TEMPLATE_SAVE_SKILLS; click [TEMPLATE_SAVE_SKILLS.1]; type build; press 13; \
    open TEMPLATE_LOAD_SKILLS; twice [=TEMPLATE_LOAD_SKILLS.0]; click [=TEMPLATE_LOAD_SKILLS.4]; \
    open TEMPLATE_MANAGE; click [TEMPLATE_MANAGE]; click [TEMPLATE_MANAGE]; type other; press 13
open TEMPLATE_CODE_SKILLS; click [TEMPLATE_CODE_SKILLS]; type abc; press 13; open TEMPLATE_SAVE_EQUIPMENT; \
    click [TEMPLATE_SAVE_EQUIPMENT]; type gear; press 13; open TEMPLATE_LOAD_EQUIPMENT; \
    click [TEMPLATE_LOAD_EQUIPMENT]; press 13
open TEMPLATE_CODE_EQUIPMENT; click [TEMPLATE_CODE_EQUIPMENT]; type abc; press 13; click [TEMPLATE_CODE_EQUIPMENT]; \
    click [TEMPLATE_CODE_EQUIPMENT]
realm send Announcement "Look here"; click [ANNOUNCEMENT]; press 27
realm heroes 1 4; rest 800; open AGENT_COMMANDER; open AGENT_COMMANDER_2; take [SkBarSlot]; drop [SkBarSlot]; \
    take [InvSlot gear]; drop [AgentDoll]; take [FlagButton]; drop [View]; click [FlagButton]; click [View]
realm travel 1; rest 1000; realm heroes 1 4 5 6 7 3 2; rest 1000; open AGENT_COMMANDER_4; open AGENT_COMMANDER_7; \
    click [AGENT_COMMANDER_4.]; click [AGENT_COMMANDER_7.]; press 67; click [AGENT_COMMANDER_7.8]; \
    click [AGENT_COMMANDER_7.5]; hold 16; click [AGENT_COMMANDER_4.5]; free 16; open PET_COMMANDER_HERO_7; \
    click [PET_COMMANDER_HERO_7.]; click [PET_COMMANDER_HERO_7.0]
realm travel 1; rest 1000; realm heroes 4; rest 800; open AGENT_COMMANDER; press 67; click [=AGENT_COMMANDER.5.0]; \
    click [=AGENT_COMMANDER.5.0]; click [=AGENT_COMMANDER.5.1]; click [=AGENT_COMMANDER.5.1]; \
    click [=AGENT_COMMANDER.5.2]; click [=AGENT_COMMANDER.5.2]; hold 16; click [=AGENT_COMMANDER.5.3]; free 16
realm travel 1; rest 1000; realm heroes 1 4 2; rest 800; open INVENTORY; realm fall; rest 300; click [Member]; \
    click [Member]; click [@Maren_Holt|@Liv_Sandoval|@Edric_Vale]; take [InvSlot]; drop [InvSlot|World]; press 49; \
    click [World]; realm travel 2
realm travel 1; rest 1000; press 27; click [@Mira]; click [Btn#54 in World]; twice [other]; rest 2000; \
    twice [gadget]; rest 2000; twice [lying]; rest 1500; twice [foe]; hold 17; click [WeaponSlot]; click [friend]; \
    free 17; rest 1500; click [World]
realm travel 1; rest 1000; realm heroes 2 1; rest 1000; open AGENT_COMMANDER; open PET_COMMANDER_HERO; \
    click [PET_COMMANDER_HERO.]; realm heroes 1 2; rest 1000; open PET_COMMANDER_HERO_2; \
    click [PET_COMMANDER_HERO_2]; open AGENT_COMMANDER_2; click [AGENT_COMMANDER_2.]
realm heroes 1 4 2 6; rest 1000; open AGENT_COMMANDER_3; click [AGENT_COMMANDER_3]; open PET_COMMANDER_HERO_3; \
    click [PET_COMMANDER_HERO_3]; realm heroes 1 4 5 2; rest 1000; open PET_COMMANDER_HERO_4; \
    click [PET_COMMANDER_HERO_4]; click [AGENT_COMMANDER_3]
realm heroes 1 4 5 3 2 6; rest 1000; open AGENT_COMMANDER_5; click [AGENT_COMMANDER_5]; open PET_COMMANDER_HERO_5; \
    click [PET_COMMANDER_HERO_5]; realm heroes 1 4 5 3 6 2; rest 1000; open AGENT_COMMANDER_6; \
    click [AGENT_COMMANDER_6]; open PET_COMMANDER_HERO_6; click [PET_COMMANDER_HERO_6]
realm party Mira; open PARTY_SEARCH; click [PARTY_SEARCH]; click [PARTY_SEARCH]; press 13; open PARTY_MINIONS
realm travel 377; rest 1500; click [Btn#3 in PtTown]; click [Item]; click [SELECT_MISSION]; click [Btn#3 in PtTown]; \
    click [Btn#3 in PtTown]; click [Item]; click [SELECT_MISSION.0]; rest 4000; press 67; press 32; press 49
realm travel 362; rest 1500; click [Btn#3 in PtTown]; click [PARTY_BATTLE.0]; click [PARTY_BATTLE.2]; press 13; \
    rest 3000; click [Btn#3 in PtTown]; click [PARTY_BATTLE.3]
realm travel 377; rest 1500; click [EditBox#0 in PtTown]; type Mira; press 13; click [Btn#2 in PtTown]; \
    click [Btn#4 in PtTown]; click [Selector]; press 40; press 13
realm travel 1; rest 1000; realm party Mira; click [Btn#2 in Invitation]; rest 800; realm party Mira; \
    click [Btn#1 in Invitation]; rest 800; click [Member]; click [Btn#54 in World]; click [Member]; \
    click [Btn#54 in World]; rest 1500; click [TRADE]
realm travel 377; rest 1500; click [EditBox#0 in PtTown]; type Ines; press 13; click [Btn#2 in Invitation]; \
    click [EditBox#0 in PtTown]; type Bram; press 13; rest 1500; click [Btn#1 in Member]; press 13; \
    press 86; click [Btn#1 in PtTown]
realm quest 2; realm quest 2; realm hero 2; rest 400; click [UiSkinOf#2 in Member]; click [UiSkinOf#2 in Member]; \
    click [PET_COMMANDER_HERO|AGENT_COMMANDER]; open PARTY_MINIONS; click [PARTY_MINIONS]; click [Mode]; \
    take [FlagButton]; drop [View]
realm travel 377; rest 1500; open PARTY_SEARCH; click [PARTY_SEARCH.0.4294967294]; click [PARTY_SEARCH.0.1]; \
    click [PARTY_SEARCH.1]; click [PARTY_SEARCH.0.4294967293]; click [PARTY_SEARCH.0.2]; click [PARTY_SEARCH.1]; \
    click [Member]; click [Btn#1 in Member]
realm travel 377; rest 1500; click [friend]; click [PlusButton#1 in PtTown]; click [Btn#1 in Invitation]; \
    click [friend]; click [PlusButton#1 in PtTown]; rest 1500; click [Btn#1 in Member]; press 13
realm travel 377; rest 1500; click [Btn#3 in PtTown]; click [Item]; click [=SELECT_MISSION.0]; rest 200; \
    click [Btn#3 in PtTown]; open PARTY_SEARCH; click [=PARTY_SEARCH.2]; type company; click [=PARTY_SEARCH.3]; \
    rest 500; click [=PARTY_SEARCH.3]
realm travel 377; rest 1500; open PARTY_SEARCH; click [PARTY_SEARCH.0.0]; click [PARTY_SEARCH.1]; \
    click [PARTY_SEARCH.1]; rest 1000; click [Invitation]; click [Btn#4 in PtTown]
realm travel 377; rest 1500; open OBSERVE_SELECT; rest 1000; click [OBSERVE_SELECT.0]; click [OBSERVE_SELECT.1]; \
    rest 5000; open SCORE_CHART; click [SCORE_CHART]; click [AtName]; open MAP; click [MAP]; press 67; press 9; \
    type hello; press 13; press 66
realm heroes 1 2; press 27; press 67; press 32; rest 2000; hold 17; click [Icon]; click [WeaponSlot]; \
    click [MonitorAgent|SkProgress|SkMonitor]; click [Status]; free 17; twice [Icon]
realm travel 1; rest 1000; realm lose 40; realm item key; press 186; press 32; rest 2000; open INVENTORY; \
    twice [InvSlot thing]; press 186; press 32; rest 2000; press 13
press 13; type /report Mira; press 13; click [Dlg]; press 13; press 27
realm send VoteAsked Mira 0; click [VOTE]; click [VOTE]; press 13
open FRIENDS; click [FRIENDS]; type Mira; press 13; click [FRIENDS]; click [FRIENDS]; open GUILD; click [GUILD]; \
    click [GUILD]
open PVP_ITEM_CREATE; click [PVP_ITEM_CREATE]; click [PVP_ITEM_CREATE]; twice [PVP_ITEM_CREATE]; press 13
click [Bar]; rest 300; take [Entry]; drop [World]; click [Icon]; click [Bar]; click [Entry]; open QUEST; \
    click [QUEST]; click [QUEST]
realm quest 3; realm quest 5; open QUEST; click [QUEST.0]; click [QUEST.2]; click [QUEST.2]; click [QUEST.3]; press 13
press 27; hold 87; rest 900; free 87; hold 65; rest 300; free 65; click [World]; rest 700; press 82; press 13; \
    press 27; press 69; press 87
press 27; hold 87; rest 500; press 67; press 32; press 49; realm travel 1; free 87
press 27; press 67; press 32; press 49; press 50; press 67; press 51; open INVENTORY; take [InvSlot gear]; press 52; \
    drop [AgentDoll]; press 113; hold 17; press 32; free 17; press 53; press 112; press 9; press 54; press 27
press 27; press 67; press 32; press 122; click [screen.0.0.1]; click [screen.0.0.1]; pull [screen.0.0.1]; \
    drop [World]; press 49; click [screen.0.0.1]; realm travel 1; click [screen.0.0.1]; click [screen.0.0.1]; press 27
press 122; click [screen.0.0.1.4294967292]; click [Selectable]; click [EditBox#8 in UiSkinOf]; press 73; \
    click [screen.0.0.1.3.]; click [Selectable]; click [EditBox#8 in UiSkinOf]; press 71; click [screen.0.0.1.3.]; \
    press 27
press 122; click [screen.0.0.1.4294967293]; click [Slider]; click [Slider]; click [screen.0.0.1.4294967294]; \
    click [Choice in Page|Choice#]; press 40; press 13; press 13; click [screen.0.0.1.4294967291]; \
    click [screen.0.0.1.4.5]; press 27
open INVENTORY; take [InvSlot]; realm travel 377; rest 1500; drop [InvSlot|World]; take [InvSlot gear]; \
    realm lose 40; rest 400; drop [AgentDoll|InvSlot]
open INVENTORY; point [InvSlot gear]; rest 600; realm lose 40; rest 400; right [InvSlot]; click [Tip]; press 27
realm travel 1; rest 1500; realm storage; realm gold 500; click [INVENTORY_ACCOUNT.2]; type 250; press 13; \
    click [INVENTORY_ACCOUNT.3]; type 9; press 13; realm lose 20; realm item "magnifying glass"; open INVENTORY; \
    twice [InvSlot usable]; click [InvSlot worn]
realm travel 1; rest 2500; realm lose 40; realm item key; open INVENTORY; twice [InvSlot thing]; \
    click screen.0.2.6 0.7 0.44; realm effect 155 60; realm effect 3 60; rest 500; hold 17; click [Icon#]; free 17
press 122; click [screen.0.0.1.4294967295]; click [Choice#]; click [Follower]; press 27
realm pet wolf; rest 800; open PET_COMMANDER; click [PET_COMMANDER]; click [PET_COMMANDER]; press 67; \
    click [PET_COMMANDER]; realm pet wolf; rest 800; open PET_COMMANDER; click [PET_COMMANDER]; press 67; \
    click [PET_COMMANDER]
realm heroes 1; rest 800; open AGENT_COMMANDER; click [AGENT_COMMANDER]; press 67; click [AGENT_COMMANDER]; \
    take [SkBarSlot]; realm hero 1; rest 400; drop [SkBarSlot]; click [AGENT_COMMANDER]
open PARTY_SEARCH; click [PARTY_SEARCH]; type looking; press 13; click [PARTY_SEARCH]; twice [PARTY_SEARCH]; \
    realm party Mira; click [PARTY_SEARCH]; click [Invitation|PtTown|Member]; twice [Member]; right [Member]
realm travel 1; rest 1000; open GUILD; click [=GUILD.2.4294967295]; click [=GUILD.2.0]; press 40; click [GUILD.13]; \
    rest 500; click [GUILD.12]; rest 500; click [GUILD.15]; press 13; rest 500; click [=GUILD.6]; type Mira; \
    click [GUILD.11]; click [=GUILD.6]; type Mira; press 13; rest 1500; click [GUILD]; type hello; press 13; \
    right [GUILD]
realm travel 1; rest 1000; open GUILD; click [=GUILD.2.4294967295]; click [=GUILD.2.0]; press 40; click [GUILD.14]; \
    press 13; rest 500; click [=GUILD.22]; press 13; rest 500; close GUILD; realm gold 5000; realm talk Registrar; \
    click [=MERCHANT.0.7.1.1]; type NAME; click [=MERCHANT.0.7.2.1]; type abc; click [=MERCHANT.0.7.0]; rest 1000; \
    close MERCHANT; open GUILD; click [=GUILD.3]; press 13
realm travel 1; rest 1000; realm guild ""; realm guild Mira; open GUILD; click [=GUILD.2.4294967294]; \
    click [=GUILD.2.1]; click [GUILD.17]; realm guild Mira; rest 800; click [=GUILD.2.1]; click [GUILD.16]; rest 800; \
    click [GUILD]
realm travel 1; rest 1000; realm ally Odo; open GUILD; click [=GUILD.2.4294967294]; click [=GUILD.2.1]; \
    click [GUILD.16]; rest 500; click [=GUILD.2.4294967293]; click [GUILD.20]; press 13; rest 500; click [=GUILD.8]; \
    type The Long Table; press 13; rest 200; click [=GUILD.8]; type The Long Table; click [GUILD.19]
open GUILD; click [=GUILD.3]; rest 3000; open GUILD; click [=GUILD.3]; rest 2000
open FRIENDS; click [EditBox#1 in FrameList]; type Mira; press 13; click [Person]; click [FRIENDS]; twice [Person]; \
    right [Person]; click [Tip]; press 27
press 72; press 78; press 71; press 80; press 121; click [HELP_GUIDE]; click [HELP_GUIDE]; type dye; press 13; \
    press 120; press 27
realm travel 1; rest 1000; realm talk Tailor; click [VENDOR|MERCHANT]; click [Slider]; click [Btn#0 in GuCape]; \
    press 13; open GUILD; click [GUILD.2.4294967292]; click [GUILD.9]; type hello; click [GUILD.21]; rest 800; \
    click [GUILD.2.4294967293]; click [GUILD.20]; press 13
realm talk Trainer; click [VENDOR.0.6.1]; twice [SkEntry]; click [VENDOR.0.6.0]; click [VENDOR|MERCHANT]; press 13; \
    open DECK_BUILDER; take [SkEntry|SkCard]; drop [SkBarSlot]
realm travel 1; rest 1000; realm gold 5000; realm talk Trader; click [VnItem]; rest 800; click [VENDOR.0.4.0]; \
    press 13; realm lose 30; click [VENDOR|MERCHANT]; press 13; click [VENDOR.0.42949672]; click [VnItem]; \
    click [VENDOR|MERCHANT]; press 13
realm travel 1; rest 1000; realm lose 30; realm item iron 20; realm item timber 20; realm item pelt 30; \
    realm gold 5000; realm talk Crafter; click [VnItem]; click [Btn#0 in VnGoods]; press 13; realm talk Collector; \
    click [VnItem]; click [Btn#0 in VnGoods]; press 13
realm stylist; click [Portrait]; click [HAIR_STYLE]; click [Portrait]; click [=HAIR_STYLE.0]; press 13
realm mercenaries; click [MERCENARY_ROSTER]; click [MERCENARY_ROSTER]; click [MERCENARY_ROSTER]; press 13
realm waiting; realm travel 2; rest 1000; open INVENTORY_AUXILIARY; take [InvSlot]; drop [InvSlot]; \
    click [=INVENTORY_AUXILIARY.0]; click [INVENTORY_AUXILIARY]
realm feats 1; click [FEAT_BOARD]; click [FEAT_BOARD]; open OBSERVE_SELECT; click [OBSERVE_SELECT]; \
    click [OBSERVE_SELECT]; twice [OBSERVE_SELECT]; open AUTO_TOURNAMENT; click [AUTO_TOURNAMENT]; \
    click [AUTO_TOURNAMENT]
open MAP; pull [MAP]; drop [MAP]; roll [MAP]; click [MAP]; twice [Place]; press 77; roll []; twice [Place]; \
    press 13; press 27
open ATTRIBUTES; click [ATTRIBUTES]; click [GroupHeader]; press 40; press 40; press 13; realm effect 3 5; \
    click [ATTRIBUTES]; click [ATTRIBUTES.2.42949672]; click [ATTRIBUTES]; click [ATTRIBUTES]
realm scene; rest 700; click []; press 27; realm travel 1; press 13
press 13; type /dance; press 13; press 13; type hello; hold 17; press 65; press 88; press 86; press 90; free 17; \
    press 13; press 8; press 27
open INVENTORY; click [InvSlot gear]; realm item blade; open INVENTORY_AGGREGATE; take [INVENTORY_AGGREGATE]; \
    drop [InvSlot]; take [InvSlot bag]; drop [Bag]; take [Bag]; drop [Bag|InvSlot]; close INVENTORY_AGGREGATE
)";

// The same before the game: somebody new, one for matches, or one less.
constexpr const char* PLANS_OUTSIDE = R"(
click [Btn#10 in UiChSelect]; rest 1500; press 13; rest 2500; press 13; rest 500; click [UiCardSelect]; press 13; \
    rest 500; click [UiCardSelect]; press 13; rest 500; click [Cell]; press 13; rest 500; click [Swatch]; press 13; \
    rest 500; type NAME; press 13; rest 3000
click [Btn#10 in UiChSelect]; rest 1500; press 39; press 13; rest 2500; press 13; rest 500; press 39; press 13; \
    rest 500; press 13; rest 500; press 13; rest 500; press 13; rest 500; type NAME; press 13; rest 3000
click [Btn#10 in UiChSelect]; rest 1500; press 13; rest 2500; click [StateStep]; click [Btn#12 in CharCreate]; \
    click [Btn#13 in CharCreate]; click [StateStep]; press 27
click [UiCardSelect]; click [Btn#12 in UiChSelect]; rest 500; type Second Hero; press 13; rest 1000; press 27
click [UiCardSelect]; click [Btn#13 in UiChSelect]; rest 1000; press 27; click [Choice]; press 40; press 13
)";

std::vector<std::string> LinesOf(const char* text)
{
    std::vector<std::string> lines;
    std::istringstream in(text);
    bool goesOn = false;
    for (std::string line; std::getline(in >> std::ws, line);)
    {
        const bool isFirst = !std::exchange(goesOn, line.ends_with('\\'));
        if (goesOn)
            line.pop_back();
        if (isFirst)
            lines.emplace_back();
        lines.back() += line;
    }
    return lines;
}

constexpr const char* TEXTS[] = {"1",
                                 "0",
                                 "7",
                                 "3",
                                 "12",
                                 "250",
                                 "99999",
                                 "0000000000",
                                 "-1",
                                 "-",
                                 "Mira",
                                 "abc",
                                 "a b c",
                                 "Old Friend",
                                 "Second Hero",
                                 "Test Hero",
                                 "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa"};
constexpr WPARAM KEYS[] = {VK_RETURN, VK_ESCAPE, VK_TAB,  VK_SPACE,  VK_LEFT,   VK_RIGHT,  VK_UP,
                           VK_DOWN,   VK_DELETE, VK_BACK, VK_HOME,   VK_END,    '1',       '2',
                           '3',       '4',       VK_F1,   VK_F1 + 1, VK_F1 + 2, VK_F1 + 10};
constexpr WPARAM HELD[] = {VK_SHIFT, VK_CONTROL, VK_MENU};
constexpr const char* TOUCHES[] = {"point", "right", "twice", "roll", "turn", "pull", "pull"};
constexpr float EDGES[] = {0.01f, 0.5f, 0.99f};          // by which windows are pulled to another size
constexpr uint32_t PATIENCE = 8;                         // rests until what the realm does can be seen
constexpr const char* PULLED = "border";                 // or whatever else moves by itself under the mouse
constexpr const char* QUITS = "WindowBtn#3 in Keys";     // too early
constexpr uint32_t CURIOUS = 60;                         // deeds
constexpr uint32_t PLANS_OF_A_LIFE = 8;                  // about: the next seed goes on behind them
constexpr const char* SIZES[] = {"1280 960", "1280 960", "800 600", "1024 768", "1920 1080", "640 480"};
}

Wishes::Wishes(uint32_t seed, std::string word)
    : m_random(seed), m_word(std::move(word)), m_nextPlan(seed * PLANS_OF_A_LIFE),
      m_curiosity(Any(4) || !m_word.empty() ? 0 : CURIOUS)
{
    constexpr uint32_t LIKED = 8;
    for (uint32_t i = 0; i < LIKED; ++i)
        m_windows.push_back(Any(uint32_t(GmWindow::COUNT)));
    m_windows.push_back(uint32_t(GmWindow::INVENTORY));
    for (const std::string& gift : LinesOf(GIFTS))
        m_plan.push_back("realm " + gift);
}

std::string Wishes::Next()
{
    if (UiGetState() != UiScreen::GAME)
        return Before();
    const std::string deed = Follow(m_plan);
    return deed.empty() ? Play() : deed;
}

// The next deed of a plan; empty at its end.
std::string Wishes::Follow(std::deque<std::string>& plan)
{
    while (!plan.empty())
    {
        const std::string wish = std::move(plan.front());
        plan.pop_front();
        if (wish.starts_with("realm") || wish.starts_with("rest"))
            m_patience = Any(4) ? PATIENCE : 0;
        const std::string deed = Resolve(wish);
        if (deed.empty() && m_patience && !wish.starts_with("drop"))
        {
            --m_patience;
            plan.push_front(wish);
            return "rest 200";
        }
        if (const Sight sight = SightNow(); deed.empty() && sight.isAsked && Any(4))
        {
            plan.push_front(wish);     // for afterwards
            return Answer(sight.things);
        }
        if (wish.find('[') != wish.npos && !deed.starts_with("close"))
            std::fprintf(stderr, "Wish %s: %s\n", deed.empty() ? "in vain" : "come true", wish.c_str());
        if (deed.starts_with("close") && !wish.starts_with("close") && Any(8))
            plan.push_front(wish);     // what was in the way is gone then
        if (!deed.empty())
            return deed;
    }
    return {};
}

// On the way into the game: looks at the characters and makes some, for a while.
std::string Wishes::Before()
{
    const UiScreen screen = UiGetState();
    if (screen == UiScreen::LOADING && Any(2))
        return Any(4) ? PressKey() : Any(2) ? std::string("size ") + AnyOf(SIZES) : "look away";     // he is impatient
    if (screen == UiScreen::LOADING || m_curiosity == 0)
        return "see GAME";
    if (screen == UiScreen::LOGIN || screen == UiScreen::NONE)
        return "see CHOOSING";
    --m_curiosity;
    if (const std::string deed = Follow(m_planOutside); !deed.empty())
        return deed;
    if (screen == UiScreen::CHOOSING && Any(2))
    {
        static const std::vector<std::string> CHOICES = LinesOf(PLANS_OUTSIDE);
        std::istringstream plan(AnyOf(CHOICES));
        for (std::string wish; std::getline(plan >> std::ws, wish, ';');)
            m_planOutside.push_back(wish);
        return {};
    }
    if (Any(4) == 0)
        return "rest 1000";     // servers and pictures take their time
    if ((screen == UiScreen::NEW_KIND || screen == UiScreen::CREATION) && Any(3) == 0)
        return "press 13";     // to the next page
    return Any(8) == 0 ? Type() : Choose(SightNow().things, "click");
}

std::string Wishes::Play()
{
    const Sight sight = SightNow();
    if (sight.isAsked && Any(10))
        return Answer(sight.things);
    if (Any(2) || !m_word.empty())
    {
        Plan();
        return {};
    }
    const uint32_t what = Any(100);
    if (what < 12)
    {
        const std::string deed = UseWindow();
        if (constexpr std::string_view OPEN = "open "; deed.starts_with(OPEN))
            m_plan.insert(m_plan.end(), 2, "click [" + deed.substr(OPEN.size()) + ".]");
        return deed;
    }
    if (what < 34)
    {
        Drag(sight.things);
        return {};
    }
    const std::vector<Thing> things = Any(6) ? SightOf(GmWindowFind(GmWindow(AnyOf(m_windows)))) : sight.things;
    if (what < 60)
        return Choose(things, "click");
    if (what < 78)
    {
        Touch(things);
        return {};
    }
    if (what < 82)
    {
        m_plan.push_back(Type());
        return Choose(sight.things, "write");
    }
    if (what < 90)
        return PressKey();
    if (what == 90)
        return std::string("size ") + AnyOf(SIZES);
    if (what == 91)
        return "look away";
    if (what == 92 && Any(4) == 0)
    {
        m_curiosity = Any(2) * CURIOUS;
        m_plan = {"press 123", "press 13"};     // F12: out of the game
        return {};
    }
    return Disturb();
}

// Now and then he does two things at once.
void Wishes::Plan()
{
    static const std::vector<std::string> CHOICES = [&]
    {
        std::vector<std::string> plans = LinesOf(PLANS);
        std::erase_if(plans, [&](const std::string& plan) { return plan.find(m_word) == plan.npos; });
        return plans;
    }();
    std::istringstream plans[] = {std::istringstream(CHOICES[m_nextPlan++ % CHOICES.size()]),
                                  std::istringstream(Any(2) ? "" : AnyOf(CHOICES))};
    for (std::string wish; plans[0] || plans[1];)
    {
        if (!std::getline(AnyOf(plans) >> std::ws, wish, ';'))
            continue;
        if (Any(24))     // else he forgets it
            m_plan.push_back(wish);
        if (Any(16) == 0)
            m_plan.push_back(Disturb());
    }
}

std::string Wishes::Answer(const std::vector<Thing>& things)
{
    if (Any(4) == 0)
        m_plan.push_back(Type());
    return Choose(things, Any(12) ? "click" : "twice");
}

// Opens what he likes, until there are many.
std::string Wishes::UseWindow()
{
    constexpr size_t MANY = 6;
    std::vector<uint32_t> open;
    for (uint32_t window = 0; window < uint32_t(GmWindow::COUNT); ++window)
        if (GmWindowFind(GmWindow(window)) != FrameId{})
            open.push_back(window);
    if (open.size() > MANY || (!open.empty() && Any(4) == 0))
        return std::string("close ") + SightWindowName(AnyOf(open));
    return std::string("open ") + SightWindowName(Any(4) ? AnyOf(m_windows) : Any(uint32_t(GmWindow::COUNT)));
}

void Wishes::Drag(const std::vector<Thing>& things)
{
    const std::string from = Choose(things, "take");
    if (from.empty())
        return;
    m_plan.push_back(from);
    if (Any(4) == 0)
        m_plan.insert(m_plan.end(), {Meanwhile(), "rest 400"});     // until it is so
    m_plan.push_back("drop []");
}

// What can happen while he holds something.
std::string Wishes::Meanwhile()
{
    const uint32_t what = Any(10);
    if (what < 5)
        return Disturb();
    if (what < 7)
        return UseWindow();
    if (what < 8)
        return PressKey();
    return what < 9 ? std::string("size ") + AnyOf(SIZES) : std::string("look away");
}

// All else that a mouse can do, now and then with a key held.
void Wishes::Touch(const std::vector<Thing>& things)
{
    const std::string deed = Choose(things, AnyOf(TOUCHES));
    if (deed.empty())
        return;
    const std::string key = Any(3) ? "" : ' ' + std::to_string(AnyOf(HELD));
    if (!key.empty())
        m_plan.push_back("hold" + key);
    m_plan.push_back(deed);
    if (deed.starts_with("take"))
        m_plan.push_back("drop [World]");
    if (deed.starts_with("point"))
        m_plan.insert(m_plan.end(), {"rest 600", Meanwhile()});     // its tip is there then
    if (!key.empty())
        m_plan.push_back("free" + key);
}

std::string Wishes::Disturb()
{
    static const std::vector<std::string> CHOICES = LinesOf(CHANGES);
    return "realm " + AnyOf(CHOICES);
}

std::string Wishes::Type()
{
    m_plan.push_back(std::string("press ") + std::to_string(Any(4) ? VK_RETURN : Any(2) ? VK_TAB : VK_ESCAPE));
    return std::string("type ") + AnyOf(TEXTS);
}

// That nobody has yet.
std::string Wishes::NewName()
{
    constexpr size_t LETTERS = 8;
    std::string name;
    while (name.size() < LETTERS)
        name += static_cast<char>('a' + Any(26));
    return name;
}

std::string Wishes::PressKey()
{
    return "press " + std::to_string(Any(3) ? 'A' + Any(26) : AnyOf(KEYS));
}

std::string Wishes::Resolve(const std::string& wish)
{
    if (wish == "type NAME")
        return "type New " + NewName();
    const size_t begin = wish.find('['), end = wish.find(']');
    if (begin == wish.npos || end == wish.npos)
        return wish;
    const std::string verb = wish.substr(0, wish.find(' ')), patterns = wish.substr(begin + 1, end - begin - 1);
    if (verb == "drop" && m_held.empty())
        return {};
    const Sight sight = SightNow();
    const std::string deed = Choose(sight.things, verb, patterns);
    if (verb != "drop")
        return deed;
    m_held.clear();
    return deed.empty() ? "drop nowhere" : deed;
}

// A kind first, then one of it, since there are many slots and one button.
std::string Wishes::Choose(const std::vector<Thing>& things, const std::string& verb, const std::string& patterns)
{
    const bool drops = verb == "drop", takes = verb == "take", pulls = verb == "pull" || (drops && m_held == PULLED);
    const std::string name = verb == "write" ? "click" : verb == "pull" ? "take" : verb;     // as Hands does it
    const auto fits = [&](const Thing& thing)
    {
        std::istringstream list(patterns);
        bool isMeant = patterns.empty();
        for (std::string pattern; std::getline(list, pattern, '|');)
            isMeant |= thing.kind.starts_with(pattern) || thing.place.starts_with(pattern) ||
                       '=' + thing.place == pattern || thing.kind.find(" in " + pattern) != thing.kind.npos;
        return isMeant && thing.kind != QUITS && (!takes || thing.canBeTaken) &&
               (!drops || pulls || thing.takesThings) && (verb != "write" || thing.takesText);
    };
    std::map<std::string, std::vector<const Thing*>> kinds;
    for (const Thing& thing : things)
        if (fits(thing))
            kinds[verb + ' ' + (drops ? m_held + " on " : "") + thing.kind].push_back(&thing);
    const bool isCurious = Any(4) != 0;
    constexpr int TRIES = 20;     // what lies behind something else can't be reached
    for (int i = 0; i < TRIES && !kinds.empty(); ++i)
    {
        auto kind = std::next(kinds.begin(), Any(kinds.size()));
        if (isCurious)
            kind = std::ranges::min_element(kinds, {}, [&](const auto& each) { return m_done[each.first]; });
        ++m_done[kind->first];
        const Thing& thing = *AnyOf(kind->second);
        const Spot any = {float(Any(100)) / 100, float(Any(100)) / 100};
        const Spot edge = {AnyOf(EDGES), AnyOf(EDGES)};
        const std::vector<Spot> rows = thing.hasRows && !drops ? SightRows(thing.frame) : std::vector<Spot>();
        const Spot middle = thing.spot ? *thing.spot : rows.empty() ? Spot{} : AnyOf(rows);
        const Spot first = verb == "pull" ? edge : Any(rows.empty() ? 4 : 12) ? middle : any;
        for (const Spot spot : thing.spot ? std::vector{middle} : std::vector{first, middle, any})
            if (SightIsFree(thing.frame, spot, drops && !pulls))
            {
                if (name == "take")
                    m_held = pulls ? PULLED : thing.kind;
                std::ostringstream deed;
                deed << name << ' ' << thing.place;
                if (!thing.spot && (spot.x != 0.5f || spot.y != 0.5f))
                    deed << ' ' << spot.x << ' ' << spot.y;
                deed << " # " << thing.kind;
                return deed.str();
            }
    }
    for (const Thing& thing : things)
        if (!patterns.empty() && !drops && fits(thing))
            if (const std::string window = SightWindowBefore(thing.frame); !window.empty())
                return "close " + window;
    return {};
}
