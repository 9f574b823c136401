#include "Ui/Game/View/GmWindowTable.h"

#include "Client/Mission/MsCli.h"
#include "Text/TextNames.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiFrameQueue.h"
#include "Ui/Game/View/GmFirst.h"

namespace
{
constexpr uint32_t COMMANDER = UI_CTL_DLG_CLOSE | UI_CTL_DLG_NO_ESCAPE | UI_CTL_DLG_THIN | UI_CTL_DLG_CAPTION;
constexpr uint32_t FIXED = UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION;

constexpr GmWindowRow WINDOWS[] = {
    {u"AgentCommander0", .skin = COMMANDER, .key = 220, .place = PR_WINDOW_HERO_COMMANDER_0, .isRemembered = true},
    {u"AgentCommander1", .skin = COMMANDER, .key = 221, .place = PR_WINDOW_HERO_COMMANDER_1, .isRemembered = true},
    {u"AgentCommander2", .skin = COMMANDER, .key = 222, .place = PR_WINDOW_HERO_COMMANDER_2, .isRemembered = true},
    {u"AgentCommander3", .skin = COMMANDER, .key = 258, .place = PR_WINDOW_HERO_COMMANDER_3, .isRemembered = true},
    {u"AgentCommander4", .skin = COMMANDER, .key = 259, .place = PR_WINDOW_HERO_COMMANDER_4, .isRemembered = true},
    {u"AgentCommander5", .skin = COMMANDER, .key = 260, .place = PR_WINDOW_HERO_COMMANDER_5, .isRemembered = true},
    {u"AgentCommander6", .skin = COMMANDER, .key = 261, .place = PR_WINDOW_HERO_COMMANDER_6, .isRemembered = true},
    {u"Announcement", .skin = UI_CTL_DLG_USUAL, .title = TEXT_ANNOUNCEMENT},
    {u"Attributes", .skin = UI_CTL_DLG_USUAL, .title = TEXT_ATTRIBUTES_TITLE, .key = 138, .startSlot = 1,
     .place = PR_WINDOW_ATTRIBUTES, .isRemembered = true},
    {u"AutoTourn", .skin = UI_CTL_DLG_USUAL, .place = PR_WINDOW_TOURNAMENT},
    {u"DeckBuilder", .skin = UI_CTL_DLG_USUAL, .key = 143, .startSlot = 2, .place = PR_WINDOW_DECK_BUILDER,
     .isRemembered = true},
    {u"Dye", .skin = UI_CTL_DLG_USUAL, .title = TEXT_DYE, .place = PR_WINDOW_DYE},
    {u"FeatBoard", .skin = UI_CTL_DLG_USUAL},
    {u"Friends", .skin = UI_CTL_DLG_USUAL, .title = TEXT_FRIENDS_2, .key = 185, .startSlot = 4,
     .place = PR_WINDOW_FRIENDS, .isRemembered = true},
    {u"Guild", .skin = UI_CTL_DLG_USUAL, .title = TEXT_GUILD, .key = 186, .startSlot = 5, .place = PR_WINDOW_GUILD,
     .isRemembered = true},
    {u"HairStyle", .skin = FIXED, .title = TEXT_STYLIST, .place = PR_WINDOW_HAIR_STYLE},
    {u"HelpGuide", .skin = UI_CTL_DLG_USUAL, .title = TEXT_HELP_TITLE, .key = 228, .startSlot = 6,
     .place = PR_WINDOW_HELP_GUIDE, .isRemembered = true},
    {u"Inventory", .skin = FIXED, .key = 139, .startSlot = 7, .place = PR_WINDOW_INVENTORY, .isRemembered = true},
    {u"InvAccount", .skin = FIXED, .title = TEXT_STORAGE, .place = PR_WINDOW_ACCOUNT_INVENTORY},
    {u"InvAggregate", .skin = FIXED, .title = TEXT_ALL_ITEMS, .key = 184, .startSlot = 0, .place = PR_WINDOW_ALL_ITEMS,
     .isRemembered = true},
    {u"InvAuxiliary", .skin = FIXED, .title = TEXT_WAITING_FOR_YOU, .place = PR_WINDOW_AUXILIARY_INVENTORY},
    {u"InvEquipSet", .skin = FIXED, .title = TEXT_WEAPON_SETS},
    {u"InvUpgrade", .skin = FIXED, .isModal = true, .title = TEXT_USE_ITEM, .place = PR_WINDOW_ITEM_UPGRADE},
    {u"MapWindow", .skin = UI_CTL_DLG_USUAL, .key = 182, .startSlot = 9, .place = PR_WINDOW_MAP, .isRemembered = true},
    {u"MercenaryRoster", .skin = FIXED, .title = TEXT_MERCENARIES},
    {u"NPCInteract", .skin = UI_CTL_DLG_CLOSE},
    {u"ObserveSelect", .skin = UI_CTL_DLG_USUAL, .title = TEXT_OBSERVE_A_MATCH, .key = 194, .startSlot = 10,
     .place = PR_WINDOW_OBSERVE_SELECT, .isRemembered = true},
    {u"PartyBattle", .skin = UI_CTL_DLG_USUAL, .place = PR_WINDOW_PARTY_BATTLE},
    {u"PartyMinions", .skin = UI_CTL_DLG_USUAL, .title = TEXT_MINIONS, .key = 253, .place = PR_WINDOW_PARTY_MINIONS,
     .isRemembered = true},
    {u"PartySearch", .skin = UI_CTL_DLG_USUAL, .title = TEXT_PARTY_SEARCH, .key = 191, .startSlot = 14,
     .place = PR_WINDOW_PARTY_SEARCH, .isRemembered = true},
    {u"PetCommanderPlayer", .skin = COMMANDER, .key = 223, .place = PR_WINDOW_PET_COMMANDER},
    {u"PetCommanderHero0", .skin = COMMANDER, .key = 224, .place = PR_WINDOW_HERO_PET_COMMANDER_0},
    {u"PetCommanderHero1", .skin = COMMANDER, .key = 225, .place = PR_WINDOW_HERO_PET_COMMANDER_1},
    {u"PetCommanderHero2", .skin = COMMANDER, .key = 226, .place = PR_WINDOW_HERO_PET_COMMANDER_2},
    {u"PetCommanderHero3", .skin = COMMANDER, .key = 254, .place = PR_WINDOW_HERO_PET_COMMANDER_3},
    {u"PetCommanderHero4", .skin = COMMANDER, .key = 255, .place = PR_WINDOW_HERO_PET_COMMANDER_4},
    {u"PetCommanderHero5", .skin = COMMANDER, .key = 256, .place = PR_WINDOW_HERO_PET_COMMANDER_5},
    {u"PetCommanderHero6", .skin = COMMANDER, .key = 257, .place = PR_WINDOW_HERO_PET_COMMANDER_6},
    {u"PvpItemCreate", .skin = UI_CTL_DLG_USUAL, .title = TEXT_TOURNAMENT_EQUIPMENT, .key = 218,
     .place = PR_WINDOW_PVP_ITEM_CREATE},
    {u"Quest", .skin = UI_CTL_DLG_USUAL, .title = TEXT_QUEST_LOG, .key = 142, .startSlot = 15, .place = PR_WINDOW_QUEST,
     .isRemembered = true},
    {u"Salvage", .skin = FIXED, .isModal = true, .title = TEXT_SALVAGE, .place = PR_WINDOW_SALVAGE},
    {u"ScoreChart", .skin = UI_CTL_DLG_USUAL, .title = TEXT_SCORE_CHART, .key = 189, .startSlot = 16,
     .place = PR_WINDOW_SCORE_CHART, .isRemembered = true},
    {u"SelectMission", .skin = UI_CTL_DLG_USUAL, .title = TEXT_CHOOSE_MISSION, .place = PR_WINDOW_SELECT_MISSION},
    {u"DlgSkillCapture", .skin = UI_CTL_DLG_USUAL, .title = TEXT_CAPTURE_A_SKILL},
    {u"DlgSkillPlace", .skin = UI_CTL_DLG_CLOSE},
    {u"SkillTome", .skin = UI_CTL_DLG_USUAL, .place = PR_WINDOW_SKILL_TOME},
    {u"TempltCodeEquip", .skin = FIXED, .title = TEXT_EQUIPMENT_TEMPLATES, .key = 209},
    {u"TempltCodeSkill", .skin = FIXED, .title = TEXT_SKILL_TEMPLATES, .key = 210},
    {u"TempltLoadEquip", .skin = UI_CTL_DLG_USUAL, .title = TEXT_EQUIPMENT_TEMPLATES, .key = 209,
     .place = PR_WINDOW_TEMPLATE_LOAD},
    {u"TempltLoadSkill", .skin = UI_CTL_DLG_USUAL, .title = TEXT_SKILL_TEMPLATES, .key = 210,
     .place = PR_WINDOW_TEMPLATE_LOAD},
    {u"TempltManage", .skin = UI_CTL_DLG_USUAL, .title = TEXT_MANAGE_TEMPLATES, .key = 211,
     .place = PR_WINDOW_TEMPLATE_MANAGE},
    {u"TempltSaveEquip", .skin = UI_CTL_DLG_USUAL, .title = TEXT_SAVE_EQUIPMENT, .key = 212,
     .place = PR_WINDOW_TEMPLATE_SAVE_EQUIPMENT},
    {u"TempltSaveSkill", .skin = UI_CTL_DLG_USUAL, .title = TEXT_SAVE_SKILLS, .key = 213,
     .place = PR_WINDOW_TEMPLATE_SAVE_SKILLS},
    {u"DlgTrade", .skin = FIXED, .place = PR_WINDOW_TRADE},
    {u"Vendor", .skin = UI_CTL_DLG_USUAL, .place = PR_WINDOW_MERCHANT},
    {u"NPCInteract", .skin = FIXED},
    {u"Vote", .isModal = true},
};
static_assert(std::size(WINDOWS) == size_t(GmWindow::COUNT));

// --- What is always there ---

bool IsInTown()
{
    return MsCliGetInstanceKind() == InstanceKind::TOWN;
}
bool HasWeapons()
{
    return IsInTown() || !MsCliIsMapType5();
}
bool HasDistrict()
{
    return IsInTown() && MsCliGetDistrictNumber() != 0;
}

using enum GmHudWhen;
constexpr GmHudRow HUD[] = {
    {u"ObserveAuto", GmChild::OBSERVE_AUTO, .label = TEXT_PART_OBSERVER, .when = OBSERVING,
     .observerPlace = PR_WINDOW_OBSERVE_AUTO},
    {u"ObservedPartiesHud", GmChild::OBSERVED_PARTIES, .label = TEXT_PART_OBSERVED_PARTIES, .order = -3,
     .when = OBSERVING, .observerPlace = PR_WINDOW_OBSERVED_PARTIES},
    {u"NpcDialogue1", GmChild::SPEECH, &UiFrameQueueProc, .parameter = 3, .label = TEXT_CONVERSATION, .when = PLAYING,
     .place = PR_WINDOW_NPC_DIALOGUE_1},
    {u"NpcDialogue2", GmChild::SPEECH_2, &UiFrameQueueProc, .parameter = 3, .label = TEXT_CONVERSATION_2,
     .when = PLAYING, .place = PR_WINDOW_NPC_DIALOGUE_2},
    {u"Bundle", GmChild::BUNDLE, .label = TEXT_PART_BUNDLE, .order = 2, .when = PLAYING, .place = PR_WINDOW_BUNDLE,
     .isAlwaysShown = true},
    {u"Compass", GmChild::COMPASS, .label = TEXT_PART_COMPASS, .order = -1, .when = PLAYING,
     .place = PR_WINDOW_COMPASS},
    {u"Effects", GmChild::EFFECTS, .style = 0x400, .label = TEXT_PART_EFFECTS, .order = -2, .when = PLAYING,
     .place = PR_WINDOW_EFFECTS},
    {u"Hint", GmChild::HINT, &UiFrameQueueProc, .parameter = 2, .label = TEXT_PART_HINTS, .when = PLAYING,
     .place = PR_WINDOW_HINT},
    {u"LevelProgress", GmChild::LEVEL_PROGRESS, .label = TEXT_PART_EXPERIENCE, .when = PLAYING,
     .place = PR_WINDOW_LEVEL_PROGRESS},
    {u"MissionProgress", GmChild::MISSION_PROGRESS, .label = TEXT_PART_MISSION, .when = PLAYING,
     .place = PR_WINDOW_MISSION_PROGRESS},
    {u"SkillBar", GmChild::SKILL_BAR, .style = 0x3000, .label = TEXT_PART_SKILLS, .when = PLAYING,
     .place = PR_WINDOW_SKILL_BAR},
    {u"SkillWarmup", GmChild::SKILL_WARMUP, .label = TEXT_PART_SKILL_IN_USE, .order = 1, .when = PLAYING,
     .place = PR_WINDOW_SKILL_WARMUP, .observerPlace = PR_WINDOW_OBSERVER_SKILL_WARMUP},
    {u"SkillUpkeep", GmChild::SKILL_UPKEEP, .style = 0xC00, .label = TEXT_PART_MAINTAINED_SKILLS, .when = PLAYING,
     .place = PR_WINDOW_SKILL_UPKEEP},
    {u"StatEnergy", GmChild::ENERGY, .style = 0x24800, .label = TEXT_PART_ENERGY, .order = 1, .when = PLAYING,
     .place = PR_WINDOW_ENERGY},
    {u"StatHealth", GmChild::HEALTH, &GmFirstStatusProc, .label = TEXT_PART_HEALTH, .order = 1, .when = PLAYING,
     .place = PR_WINDOW_HEALTH},
    {u"BtnTrade", GmChild::TRADE_BUTTON, .style = 0x8000, .label = TEXT_TRADE_2, .when = PLAYING,
     .place = PR_WINDOW_TRADE_BUTTON},
    {u"WeaponBar", GmChild::WEAPON_BAR, .label = TEXT_PART_WEAPON_SETS, .when = PLAYING, .place = PR_WINDOW_WEAPON_BAR,
     .isWanted = HasWeapons},
    {u"Blurb", GmChild::BLURB, &UiFrameQueueProc, .label = TEXT_NOTICES, .place = PR_WINDOW_BLURB},
    {u"Chat", GmChild::CHAT, &GmFirstChatProc, .label = TEXT_CHAT, .place = PR_WINDOW_CHAT,
     .observerPlace = PR_WINDOW_OBSERVER_CHAT},
    {u"DamageMonitor", GmChild::DAMAGE_MONITOR, .label = TEXT_PART_DAMAGE, .order = 1,
     .place = PR_WINDOW_DAMAGE_MONITOR, .observerPlace = PR_WINDOW_OBSERVER_DAMAGE_MONITOR},
    {u"District", GmChild::DISTRICT, .style = 0x800, .label = TEXT_DISTRICT, .place = PR_WINDOW_DISTRICT,
     .isWanted = HasDistrict},
    {u"DnStat", GmChild::DOWNLOAD_STATUS, .label = TEXT_DOWNLOADS, .place = PR_WINDOW_DOWNLOAD_STATUS},
    {u"MissionStatus", GmChild::MISSION_STATUS, .label = TEXT_MISSION_STATE, .order = 4,
     .place = PR_WINDOW_MISSION_STATUS, .observerPlace = PR_WINDOW_OBSERVER_MISSION_STATUS, .isAlwaysShown = true},
    {u"NotifyText", GmChild::NOTICE, &UiFrameQueueProc, .label = TEXT_PART_NOTICES, .place = PR_WINDOW_NOTIFY_TEXT},
    {u"SkillMonitor", GmChild::SKILL_MONITOR, .label = TEXT_PART_SKILL_MONITOR, .order = 1,
     .place = PR_WINDOW_SKILL_MONITOR, .observerPlace = PR_WINDOW_OBSERVER_SKILL_MONITOR},
    {u"StartMenuBar", GmChild::START_MENU, .style = FR_STYLE_WINDOW, .label = TEXT_PART_MENU, .order = 7,
     .place = PR_WINDOW_START_MENU, .observerPlace = PR_WINDOW_OBSERVER_START_MENU, .isAlwaysShown = true},
    {u"Target", GmChild::TARGET, &GmFirstStatusProc, .style = GM_FIRST_OF_TARGET, .label = TEXT_PART_TARGET,
     .place = PR_WINDOW_TARGET, .observerPlace = PR_WINDOW_OBSERVER_TARGET},
};
}

const GmWindowRow& GmWindowGetRow(GmWindow window)
{
    return WINDOWS[ED_CHECK(window < GmWindow::COUNT) ? size_t(window) : 0];
}

std::span<const GmHudRow> GmHudGetRows()
{
    return HUD;
}
