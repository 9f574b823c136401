#include "Ui/Game/View/GmWindowTable.h"

#include "Client/Mission/MsCli.h"
#include "Platform/Main/Param.h"
#include "Text/ActionNames.h"
#include "Text/TextNames.h"
#include "Ui/Game/Character/Attributes.h"
#include "Ui/Game/Character/FeatBoard.h"
#include "Ui/Game/Character/GmLevelProgress.h"
#include "Ui/Game/Chat/GmChat.h"
#include "Ui/Game/Chat/GmFriendsList.h"
#include "Ui/Game/Dev/GmPerf.h"
#include "Ui/Game/Guild/GuRoster.h"
#include "Ui/Game/Item/GmBundle.h"
#include "Ui/Game/Item/GmTrade.h"
#include "Ui/Game/Item/GmWeaponBar.h"
#include "Ui/Game/Item/Inv.h"
#include "Ui/Game/Item/InvAccount.h"
#include "Ui/Game/Item/InvAggregate.h"
#include "Ui/Game/Item/InvAux.h"
#include "Ui/Game/Item/InvEquipment.h"
#include "Ui/Game/Item/InvSalvage.h"
#include "Ui/Game/Item/InvUpgrade.h"
#include "Ui/Game/Item/PvpItem.h"
#include "Ui/Game/Look/GmDye.h"
#include "Ui/Game/Look/GmHairStyle.h"
#include "Ui/Game/Look/GmMercenaryRoster.h"
#include "Ui/Game/Map/MpCompass.h"
#include "Ui/Game/Map/MpWindow.h"
#include "Ui/Game/Match/AutoTourn.h"
#include "Ui/Game/Match/ObserveAuto.h"
#include "Ui/Game/Match/ObserveSelect.h"
#include "Ui/Game/Match/ScoreChart.h"
#include "Ui/Game/Menu/GmHelpGuide.h"
#include "Ui/Game/Menu/GmStartMenuBar.h"
#include "Ui/Game/Mission/GmMissionProgress.h"
#include "Ui/Game/Mission/GmNpcInteract.h"
#include "Ui/Game/Mission/QuestLog.h"
#include "Ui/Game/Notice/GmAnnouncement.h"
#include "Ui/Game/Party/GmAgentCommander.h"
#include "Ui/Game/Party/GmPetCommander.h"
#include "Ui/Game/Party/GmSelectMission.h"
#include "Ui/Game/Party/GmVote.h"
#include "Ui/Game/Party/PtBattle.h"
#include "Ui/Game/Party/PtMinions.h"
#include "Ui/Game/Party/PtSearch.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/Game/Shared/Effect/GmEffect.h"
#include "Ui/Game/Shared/Skill/GmSkBar.h"
#include "Ui/Game/Skill/GmDeckBuilder.h"
#include "Ui/Game/Skill/GmDmgMonitor.h"
#include "Ui/Game/Skill/GmSkCapture.h"
#include "Ui/Game/Skill/GmSkPlace.h"
#include "Ui/Game/Skill/GmSkTome.h"
#include "Ui/Game/Skill/GmSkWarmup.h"
#include "Ui/Game/Target/GmAgentSelection.h"
#include "Ui/Game/Target/GmSkMonitor.h"
#include "Ui/Game/Template/TplWindow.h"
#include "Ui/Game/Vendor/VnFrame.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlDistrict.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiFrameQueue.h"
#include "Ui/Shell/DnStat.h"

namespace
{
// What can be done with a window's frame.
constexpr uint32_t BARE = 0, PLAIN = UI_CTL_DLG_CLOSE, FIXED = PLAIN | UI_CTL_DLG_CAPTION, USUAL = UI_CTL_DLG_USUAL,
                   COMMANDER = FIXED | UI_CTL_DLG_NO_ESCAPE | UI_CTL_DLG_THIN;
constexpr uint32_t NO_KEY = 0;
constexpr uint32_t REMEMBERED = GM_WINDOW_REMEMBERED, MODAL = GM_WINDOW_MODAL, OWN = GM_WINDOW_OWN;

constexpr GmWindowRow WINDOWS[] = {
    {u"AgentCommander0", &GmAgentCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_HERO_1, PR_WINDOW_HERO_COMMANDER_0,
     REMEMBERED},
    {u"AgentCommander1", &GmAgentCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_HERO_2, PR_WINDOW_HERO_COMMANDER_1,
     REMEMBERED},
    {u"AgentCommander2", &GmAgentCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_HERO_3, PR_WINDOW_HERO_COMMANDER_2,
     REMEMBERED},
    {u"AgentCommander3", &GmAgentCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_HERO_4, PR_WINDOW_HERO_COMMANDER_3,
     REMEMBERED},
    {u"AgentCommander4", &GmAgentCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_HERO_5, PR_WINDOW_HERO_COMMANDER_4,
     REMEMBERED},
    {u"AgentCommander5", &GmAgentCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_HERO_6, PR_WINDOW_HERO_COMMANDER_5,
     REMEMBERED},
    {u"AgentCommander6", &GmAgentCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_HERO_7, PR_WINDOW_HERO_COMMANDER_6,
     REMEMBERED},
    {u"Announcement", &GmAnnouncementProc, USUAL, TEXT_ANNOUNCEMENT, NO_KEY, PR_WINDOW_NONE},
    {u"Attributes", &AttributesProc, USUAL, TEXT_CHARACTER_TITLE_2, ACTION_CHARACTER, PR_WINDOW_ATTRIBUTES,
     REMEMBERED | OWN},
    {u"AutoTourn", &AutoTournProc, USUAL, TEXT_PAGE_TOURNAMENTS, NO_KEY, PR_WINDOW_TOURNAMENT},
    {u"DeckBuilder", &GmDeckBuilderProc, USUAL, TEXT_NONE, ACTION_SKILLS, PR_WINDOW_DECK_BUILDER, REMEMBERED | OWN},
    {u"Dye", &GmDyeProc, USUAL, TEXT_DYE, NO_KEY, PR_WINDOW_DYE},
    {u"FeatBoard", &FeatBoardProc, USUAL, TEXT_NONE, NO_KEY, PR_WINDOW_NONE},
    {u"Friends", &GmFriendsProc, USUAL, TEXT_FRIENDS_2, ACTION_FRIENDS, PR_WINDOW_FRIENDS, REMEMBERED},
    {u"Guild", &GuRosterProc, USUAL, TEXT_GUILD, ACTION_GUILD, PR_WINDOW_GUILD, REMEMBERED},
    {u"HairStyle", &GmHairStyleProc, FIXED, TEXT_STYLIST, NO_KEY, PR_WINDOW_HAIR_STYLE},
    {u"HelpGuide", &GmHelpGuideProc, USUAL, TEXT_HELP_TITLE, ACTION_HELP, PR_WINDOW_HELP_GUIDE, REMEMBERED},
    {u"Inventory", &InvProc, FIXED, TEXT_NONE, ACTION_INVENTORY, PR_WINDOW_INVENTORY, REMEMBERED | OWN},
    {u"InvAccount", &InvAccountProc, FIXED, TEXT_STORAGE, NO_KEY, PR_WINDOW_ACCOUNT_INVENTORY},
    {u"InvAggregate", &InvAggregateProc, FIXED, TEXT_ALL_ITEMS, ACTION_ALL_BAGS, PR_WINDOW_ALL_ITEMS, REMEMBERED | OWN},
    {u"InvAuxiliary", &InvAuxProc, FIXED, TEXT_WAITING_FOR_YOU, NO_KEY, PR_WINDOW_AUXILIARY_INVENTORY},
    {u"InvEquipSet", &InvEquipSetProc, FIXED, TEXT_WEAPON_SETS, NO_KEY, PR_WINDOW_NONE},
    {u"InvUpgrade", &InvUpgradeProc, FIXED, TEXT_USE_ITEM, NO_KEY, PR_WINDOW_ITEM_UPGRADE, MODAL},
    {u"MapWindow", &MpWindowProc, USUAL, TEXT_NONE, ACTION_MISSION_MAP, PR_WINDOW_MAP, REMEMBERED},
    {u"MercenaryRoster", &GmMercenaryRosterProc, FIXED, TEXT_MERCENARIES, NO_KEY, PR_WINDOW_NONE},
    {u"NPCInteract", &GmNpcInteractProc, PLAIN, TEXT_NONE, NO_KEY, PR_WINDOW_NONE},
    {u"ObserveSelect", &ObserveSelectProc, USUAL, TEXT_OBSERVE_A_MATCH, ACTION_WATCH_MATCHES, PR_WINDOW_OBSERVE_SELECT,
     REMEMBERED},
    {u"PartyBattle", &PtBattleProc, USUAL, TEXT_BATTLES, NO_KEY, PR_WINDOW_PARTY_BATTLE},
    {u"PartyMinions", &PtMinionsProc, USUAL, TEXT_MINIONS, ACTION_MINIONS, PR_WINDOW_PARTY_MINIONS, REMEMBERED | OWN},
    {u"PartySearch", &PtSearchProc, USUAL, TEXT_PARTY_SEARCH, ACTION_PARTY, PR_WINDOW_PARTY_SEARCH, REMEMBERED},
    {u"PetCommanderPlayer", &GmPetCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_PET, PR_WINDOW_PET_COMMANDER},
    {u"PetCommanderHero0", &GmPetCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_PET_OF_HERO_1,
     PR_WINDOW_HERO_PET_COMMANDER_0},
    {u"PetCommanderHero1", &GmPetCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_PET_OF_HERO_2,
     PR_WINDOW_HERO_PET_COMMANDER_1},
    {u"PetCommanderHero2", &GmPetCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_PET_OF_HERO_3,
     PR_WINDOW_HERO_PET_COMMANDER_2},
    {u"PetCommanderHero3", &GmPetCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_PET_OF_HERO_4,
     PR_WINDOW_HERO_PET_COMMANDER_3},
    {u"PetCommanderHero4", &GmPetCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_PET_OF_HERO_5,
     PR_WINDOW_HERO_PET_COMMANDER_4},
    {u"PetCommanderHero5", &GmPetCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_PET_OF_HERO_6,
     PR_WINDOW_HERO_PET_COMMANDER_5},
    {u"PetCommanderHero6", &GmPetCommanderProc, COMMANDER, TEXT_NONE, ACTION_COMMAND_PET_OF_HERO_7,
     PR_WINDOW_HERO_PET_COMMANDER_6},
    {u"PvpItemCreate", &PvpItemProc, USUAL, TEXT_TOURNAMENT_EQUIPMENT, ACTION_MATCH_EQUIPMENT,
     PR_WINDOW_PVP_ITEM_CREATE},
    {u"Quest", &QuestLogProc, USUAL, TEXT_QUEST_LOG, ACTION_QUESTS, PR_WINDOW_QUEST, REMEMBERED | OWN},
    {u"Salvage", &InvSalvageProc, FIXED, TEXT_SALVAGE, NO_KEY, PR_WINDOW_SALVAGE, MODAL},
    {u"ScoreChart", &ScoreChartProc, USUAL, TEXT_SCORE_CHART, ACTION_SCORES, PR_WINDOW_SCORE_CHART, REMEMBERED},
    {u"SelectMission", &GmSelectMissionProc, USUAL, TEXT_CHOOSE_MISSION, NO_KEY, PR_WINDOW_SELECT_MISSION},
    {u"DlgSkillCapture", &GmSkCaptureProc, USUAL, TEXT_CAPTURE_A_SKILL, NO_KEY, PR_WINDOW_NONE},
    {u"DlgSkillPlace", &GmSkPlaceProc, PLAIN, TEXT_NONE, NO_KEY, PR_WINDOW_NONE},
    {u"SkillTome", &GmSkTomeProc, USUAL, TEXT_NONE, NO_KEY, PR_WINDOW_SKILL_TOME},
    {u"TempltCodeEquip", &TplCodeEquipmentProc, FIXED, TEXT_EQUIPMENT_TEMPLATES, ACTION_LOAD_EQUIPMENT, PR_WINDOW_NONE},
    {u"TempltCodeSkill", &TplCodeProc, FIXED, TEXT_SKILL_TEMPLATES, ACTION_LOAD_SKILLS, PR_WINDOW_NONE},
    {u"TempltLoadEquip", &TplLoadEquipmentProc, USUAL, TEXT_EQUIPMENT_TEMPLATES, ACTION_LOAD_EQUIPMENT,
     PR_WINDOW_TEMPLATE_LOAD},
    {u"TempltLoadSkill", &TplLoadProc, USUAL, TEXT_SKILL_TEMPLATES, ACTION_LOAD_SKILLS, PR_WINDOW_TEMPLATE_LOAD},
    {u"TempltManage", &TplManageProc, USUAL, TEXT_MANAGE_TEMPLATES, ACTION_TEMPLATES, PR_WINDOW_TEMPLATE_MANAGE},
    {u"TempltSaveEquip", &TplSaveEquipmentProc, USUAL, TEXT_SAVE_EQUIPMENT, ACTION_SAVE_EQUIPMENT,
     PR_WINDOW_TEMPLATE_SAVE_EQUIPMENT},
    {u"TempltSaveSkill", &TplSaveProc, USUAL, TEXT_SAVE_SKILLS, ACTION_SAVE_SKILLS, PR_WINDOW_TEMPLATE_SAVE_SKILLS},
    {u"DlgTrade", &GmTradeProc, FIXED, TEXT_NONE, NO_KEY, PR_WINDOW_TRADE},
    {u"Vendor", &VnFrameProc, USUAL, TEXT_NONE, NO_KEY, PR_WINDOW_MERCHANT},
    {u"NPCInteract", &VnFrameProc, FIXED, TEXT_NONE, NO_KEY, PR_WINDOW_NONE},
    {u"Vote", &GmVoteProc, BARE, TEXT_NONE, NO_KEY, PR_WINDOW_NONE, MODAL},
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
bool ShowsFigures()
{
    return ParamGetSwitch(ParamSlot::PERF);
}
bool HasDistrict()
{
    return IsInTown() && MsCliGetDistrictNumber() != 0;
}

using enum GmHudWhen;
constexpr GmHudRow HUD[] = {
    {u"ObserveAuto", GmChild::OBSERVE_AUTO, &ObserveAutoProc, 0, TEXT_PART_OBSERVER, 0, OBSERVING, PR_WINDOW_NONE,
     PR_WINDOW_OBSERVE_AUTO},
    {u"NpcDialogue1", GmChild::SPEECH, &UiFrameQueueProc, 3, TEXT_CONVERSATION, 0, PLAYING, PR_WINDOW_NPC_DIALOGUE_1,
     PR_WINDOW_NONE},
    {u"NpcDialogue2", GmChild::SPEECH_2, &UiFrameQueueProc, 3, TEXT_CONVERSATION_2, 0, PLAYING,
     PR_WINDOW_NPC_DIALOGUE_2, PR_WINDOW_NONE},
    {u"Bundle", GmChild::BUNDLE, &GmBundleProc, 0, TEXT_PART_BUNDLE, 2, PLAYING, PR_WINDOW_BUNDLE, PR_WINDOW_NONE,
     true},
    {u"Compass", GmChild::COMPASS, &MpCompassProc, 0, TEXT_PART_COMPASS, -1, PLAYING, PR_WINDOW_COMPASS,
     PR_WINDOW_NONE},
    {u"Effects", GmChild::EFFECTS, &GmEffectProc, GM_EFFECT_OFFERED_SIZE, TEXT_PART_EFFECTS, -2, PLAYING,
     PR_WINDOW_EFFECTS, PR_WINDOW_NONE},
    {u"Hint", GmChild::HINT, &UiFrameQueueProc, 2, TEXT_PART_HINTS, 0, PLAYING, PR_WINDOW_HINT, PR_WINDOW_NONE},
    {u"LevelProgress", GmChild::LEVEL_PROGRESS, &GmLevelProgressProc, 0, TEXT_PART_EXPERIENCE, 0, PLAYING,
     PR_WINDOW_LEVEL_PROGRESS, PR_WINDOW_NONE},
    {u"MissionProgress", GmChild::MISSION_PROGRESS, &GmMissionProgressProc, 0, TEXT_PART_MISSION, 0, PLAYING,
     PR_WINDOW_MISSION_PROGRESS, PR_WINDOW_NONE},
    {u"SkillBar", GmChild::SKILL_BAR, &GmSkBarProc, GM_SK_BAR_USE | GM_SK_BAR_FRAME, TEXT_PART_SKILLS, 0, PLAYING,
     PR_WINDOW_SKILL_BAR, PR_WINDOW_NONE, false, nullptr, GM_SK_BAR_LINK},
    {u"SkillWarmup", GmChild::SKILL_WARMUP, &GmSkWarmupProc, 0, TEXT_PART_SKILL_IN_USE, 1, PLAYING,
     PR_WINDOW_SKILL_WARMUP, PR_WINDOW_OBSERVER_SKILL_WARMUP},
    {u"SkillUpkeep", GmChild::SKILL_UPKEEP, &GmEffectProc, GM_EFFECT_OFFERED_SIZE | GM_EFFECT_UPKEEP,
     TEXT_PART_MAINTAINED_SKILLS, 0, PLAYING, PR_WINDOW_SKILL_UPKEEP, PR_WINDOW_NONE},
    {u"StatEnergy", GmChild::ENERGY, &GmAgentStatusProc, 0x24800, TEXT_PART_ENERGY, 1, PLAYING, PR_WINDOW_ENERGY,
     PR_WINDOW_NONE},
    {u"StatHealth", GmChild::HEALTH, &GmAgentStatusProc, 0x28800, TEXT_PART_HEALTH, 1, PLAYING, PR_WINDOW_HEALTH,
     PR_WINDOW_NONE},
    {u"BtnTrade", GmChild::TRADE_BUTTON, &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_HIDDEN, TEXT_TRADE_2, 0, PLAYING,
     PR_WINDOW_TRADE_BUTTON, PR_WINDOW_NONE},
    {u"WeaponBar", GmChild::WEAPON_BAR, &GmWeaponBarProc, 0, TEXT_PART_WEAPON_SETS, 0, PLAYING, PR_WINDOW_WEAPON_BAR,
     PR_WINDOW_NONE, false, HasWeapons},
    {u"Blurb", GmChild::BLURB, &UiFrameQueueProc, 0, TEXT_NOTICES, 0, ALWAYS, PR_WINDOW_BLURB, PR_WINDOW_NONE},
    {u"Chat", GmChild::CHAT, &GmChatProc, 0, TEXT_CHAT, 0, ALWAYS, PR_WINDOW_CHAT, PR_WINDOW_OBSERVER_CHAT},
    {u"DamageMonitor", GmChild::DAMAGE_MONITOR, &GmDmgMonitorProc, 0, TEXT_PART_DAMAGE, 1, ALWAYS,
     PR_WINDOW_DAMAGE_MONITOR, PR_WINDOW_OBSERVER_DAMAGE_MONITOR},
    {u"District", GmChild::DISTRICT, &UiCtlDistrictProc, UI_CTL_DISTRICT_TRAVELS, TEXT_DISTRICT, 0, ALWAYS,
     PR_WINDOW_DISTRICT, PR_WINDOW_NONE, false, HasDistrict},
    {u"DnStat", GmChild::DOWNLOAD_STATUS, &DnStatProc, 0, TEXT_DOWNLOADS, 0, ALWAYS, PR_WINDOW_DOWNLOAD_STATUS,
     PR_WINDOW_NONE},
    {u"MissionStatus", GmChild::MISSION_STATUS, &UiPlacementContainerProc, 0, TEXT_MISSION_STATE, 4, ALWAYS,
     PR_WINDOW_MISSION_STATUS, PR_WINDOW_OBSERVER_MISSION_STATUS, true},
    {u"NotifyText", GmChild::NOTICE, &UiFrameQueueProc, 0, TEXT_PART_NOTICES, 0, ALWAYS, PR_WINDOW_NOTIFY_TEXT,
     PR_WINDOW_NONE},
    {u"Perf", GmChild::PERFORMANCE, &GmPerfProc, 0, TEXT_EMPTY, 8, ALWAYS, PR_WINDOW_NONE, PR_WINDOW_NONE, true,
     ShowsFigures},
    {u"SkillMonitor", GmChild::SKILL_MONITOR, &GmSkMonitorProc, 0, TEXT_PART_SKILL_MONITOR, 1, ALWAYS,
     PR_WINDOW_SKILL_MONITOR, PR_WINDOW_OBSERVER_SKILL_MONITOR},
    {u"StartMenuBar", GmChild::START_MENU, &GmStartMenuBarProc, FR_STYLE_WINDOW, TEXT_PART_MENU, 7, ALWAYS,
     PR_WINDOW_START_MENU, PR_WINDOW_OBSERVER_START_MENU, true},
    {u"Target", GmChild::TARGET, &GmAgentSelectionProc, 0, TEXT_PART_TARGET, 0, ALWAYS, PR_WINDOW_TARGET,
     PR_WINDOW_OBSERVER_TARGET},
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
