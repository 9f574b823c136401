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
#define GM_WINDOW(name, form, proc, skin, title, key, place, flags)                                                    \
    {form, &proc, skin, title, key, PR_WINDOW_##place, flags},
#include "Ui/Game/Shared/Window/GmWindowRows.inc"
};

// --- What is always there ---

bool IsInTown()
{
    return MsCliGetInstanceKind() == InstanceKind::TOWN;
}
bool HasWeapons()
{
    return IsInTown() || !MsCliHasFixedSkills();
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
constexpr uint32_t STATUS = GM_AGENT_STATUS_THIN | GM_AGENT_STATUS_NUMBERS;

constexpr GmHudRow HUD[] = {
    {u"ObserveAuto", GmChild::OBSERVE_AUTO, &ObserveAutoProc, 0, TEXT_PART_OBSERVER, 0, OBSERVING, PR_WINDOW_NONE,
     PR_WINDOW_OBSERVE_AUTO},
    {u"NpcDialogue1", GmChild::SPEECH, &UiFrameQueueProc, 3, TEXT_CONVERSATION, 0, PLAYING, PR_WINDOW_NPC_DIALOGUE_1,
     PR_WINDOW_NONE},
    {u"NpcDialogue2", GmChild::SPEECH_2, &UiFrameQueueProc, 3, TEXT_CONVERSATION_2, 0, PLAYING,
     PR_WINDOW_NPC_DIALOGUE_2, PR_WINDOW_NONE},
    {u"Bundle", GmChild::BUNDLE, &GmBundleProc, 0, TEXT_PART_BUNDLE, 2, PLAYING, PR_WINDOW_BUNDLE, PR_WINDOW_NONE,
     PLAYING},
    {u"Compass", GmChild::COMPASS, &MpCompassProc, 0, TEXT_PART_COMPASS, -1, PLAYING, PR_WINDOW_COMPASS,
     PR_WINDOW_NONE},
    {u"Effects", GmChild::EFFECTS, &GmEffectProc, GM_EFFECT_OFFERED_SIZE, TEXT_PART_EFFECTS, -2, PLAYING,
     PR_WINDOW_EFFECTS, PR_WINDOW_NONE},
    {u"Hint", GmChild::HINT, &UiFrameQueueProc, 2, TEXT_PART_HINTS, 0, PLAYING, PR_WINDOW_HINT, PR_WINDOW_NONE},
    {u"LevelProgress", GmChild::LEVEL_PROGRESS, &GmLevelProgressProc, 0, TEXT_PART_EXPERIENCE, 0, PLAYING,
     PR_WINDOW_LEVEL_PROGRESS, PR_WINDOW_NONE},
    {u"MissionProgress", GmChild::MISSION_PROGRESS, &GmMissionProgressProc, 0, TEXT_PART_MISSION, 0, PLAYING,
     PR_WINDOW_MISSION_PROGRESS, PR_WINDOW_NONE},
    {u"SkillBar",
     GmChild::SKILL_BAR,
     &GmSkBarProc,
     GM_SK_BAR_USE | GM_SK_BAR_FRAME,
     TEXT_PART_SKILLS,
     0,
     PLAYING,
     PR_WINDOW_SKILL_BAR,
     PR_WINDOW_NONE,
     {},
     nullptr,
     GM_SK_BAR_LINK},
    {u"SkillWarmup", GmChild::SKILL_WARMUP, &GmSkWarmupProc, 0, TEXT_PART_SKILL_IN_USE, 1, PLAYING,
     PR_WINDOW_SKILL_WARMUP, PR_WINDOW_OBSERVER_SKILL_WARMUP},
    {u"SkillUpkeep", GmChild::SKILL_UPKEEP, &GmEffectProc, GM_EFFECT_OFFERED_SIZE | GM_EFFECT_UPKEEP,
     TEXT_PART_MAINTAINED_SKILLS, 0, PLAYING, PR_WINDOW_SKILL_UPKEEP, PR_WINDOW_NONE},
    {u"StatEnergy", GmChild::ENERGY, &GmAgentStatusProc, STATUS | GM_AGENT_STATUS_ENERGY, TEXT_PART_ENERGY, 1, PLAYING,
     PR_WINDOW_ENERGY, PR_WINDOW_NONE},
    {u"StatHealth", GmChild::HEALTH, &GmAgentStatusProc, STATUS | GM_AGENT_STATUS_HEALTH, TEXT_PART_HEALTH, 1, PLAYING,
     PR_WINDOW_HEALTH, PR_WINDOW_NONE},
    {u"BtnTrade", GmChild::TRADE_BUTTON, &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_HIDDEN, TEXT_TRADE_2, 0, PLAYING,
     PR_WINDOW_TRADE_BUTTON, PR_WINDOW_NONE},
    {u"WeaponBar",
     GmChild::WEAPON_BAR,
     &GmWeaponBarProc,
     0,
     TEXT_PART_WEAPON_SETS,
     0,
     PLAYING,
     PR_WINDOW_WEAPON_BAR,
     PR_WINDOW_NONE,
     {},
     HasWeapons},
    {u"Blurb", GmChild::BLURB, &UiFrameQueueProc, 0, TEXT_NOTICES, 0, ALWAYS, PR_WINDOW_BLURB, PR_WINDOW_NONE},
    {u"Chat", GmChild::CHAT, &GmChatProc, 0, TEXT_CHAT, 0, ALWAYS, PR_WINDOW_CHAT, PR_WINDOW_OBSERVER_CHAT},
    {u"DamageMonitor", GmChild::DAMAGE_MONITOR, &GmDmgMonitorProc, 0, TEXT_PART_DAMAGE, 1, ALWAYS,
     PR_WINDOW_DAMAGE_MONITOR, PR_WINDOW_OBSERVER_DAMAGE_MONITOR},
    {u"District",
     GmChild::DISTRICT,
     &UiCtlDistrictProc,
     UI_CTL_DISTRICT_TRAVELS,
     TEXT_DISTRICT,
     0,
     ALWAYS,
     PR_WINDOW_DISTRICT,
     PR_WINDOW_NONE,
     {},
     HasDistrict},
    {u"DnStat", GmChild::DOWNLOAD_STATUS, &DnStatProc, 0, TEXT_DOWNLOADS, 0, ALWAYS, PR_WINDOW_DOWNLOAD_STATUS,
     PR_WINDOW_NONE},
    {u"MissionStatus", GmChild::MISSION_STATUS, &UiPlacementContainerProc, 0, TEXT_MISSION_STATE, 4, ALWAYS,
     PR_WINDOW_MISSION_STATUS, PR_WINDOW_OBSERVER_MISSION_STATUS, PLAYING},
    {u"NotifyText", GmChild::NOTICE, &UiFrameQueueProc, 0, TEXT_PART_NOTICES, 0, ALWAYS, PR_WINDOW_NOTIFY_TEXT,
     PR_WINDOW_NONE},
    {u"Perf", GmChild::PERFORMANCE, &GmPerfProc, 0, TEXT_EMPTY, 8, ALWAYS, PR_WINDOW_NONE, PR_WINDOW_NONE, ALWAYS,
     ShowsFigures},
    {u"SkillMonitor", GmChild::SKILL_MONITOR, &GmSkMonitorProc, 0, TEXT_PART_SKILL_MONITOR, 1, ALWAYS,
     PR_WINDOW_SKILL_MONITOR, PR_WINDOW_OBSERVER_SKILL_MONITOR},
    {u"StartMenuBar", GmChild::START_MENU, &GmStartMenuBarProc, FR_STYLE_WINDOW, TEXT_PART_MENU, 7, ALWAYS,
     PR_WINDOW_START_MENU, PR_WINDOW_OBSERVER_START_MENU, ALWAYS},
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
