// A text that opens a web page about something in the game.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/BareControls/CtlTextBtn.h"

// Tells CtlTextReady.
extern const FrClass UiCtlWebLinkProc;
constexpr uint32_t UI_CTL_WEB_LINK_HIGH = 0x400;     // a style

FR_MESSAGE(64, UiCtlWebLinkPageMsg, uint32_t link;);     // 1 to 51, as OsUrlBuild knows them
FR_MESSAGE(65, UiCtlWebLinkQuestMsg, QuestId quest;);
FR_MESSAGE(66, UiCtlWebLinkGuildMsg, const char16_t* name;);
FR_MESSAGE(67, UiCtlWebLinkMapMsg, MapId map; bool isInstance;);
FR_MESSAGE(68, UiCtlWebLinkSkillMsg, SkillId skill;);
FR_MESSAGE(69, UiCtlWebLinkProfessionMsg, ProfessionId profession;);
FR_MESSAGE(70, UiCtlWebLinkGetTextMsg, const char16_t* text = u"";);
FR_MESSAGE(71, UiCtlWebLinkGetStateMsg, uint32_t state;);
FR_MESSAGE(72, UiCtlWebLinkTextMsg, CodedText text;);
