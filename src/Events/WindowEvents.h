// What the game's windows ask of each other and of the view. Where the name is a question, the last field is the answer.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

#include <array>

// --- Whom the player means ---

enum ChosenFlags : uint32_t
{
    CHOSEN_TWICE = 1,        // the second click
    CHOSEN_BY_CLICK = 2,     // the character may walk there
    CHOSEN_ONLY = 4          // nothing else is done
};
GAME_EVENT(0x0B0, AgentChosen, uint32_t flags; AgentId agent;);
GAME_EVENT(0x0B1, PlayerChosen, uint32_t flags; PlayerId player;);
GAME_EVENT(0x183, TagHovered, AgentId agent;);     // nobody at the end
GAME_EVENT(0x19E, TradeWanted, AgentId agent;);

// --- Chat, hints and help ---

GAME_EVENT(0x08F, WhisperWanted, const char16_t* name;);
GAME_EVENT(0x187, ChatTextWanted, const char16_t* text;);
GAME_EVENT(0x18F, ExamineTarget);
GAME_EVENT(0x190, ExamineToggled);
GAME_EVENT(0x194, HelpWanted);
GAME_EVENT(0x192, RecentMissions);
GAME_EVENT(0x193, RecentSkills);
GAME_EVENT(0x198, HintShown, uint32_t kind;);
GAME_EVENT(0x169, CreditsToggled);

// --- Heroes and pets ---

GAME_EVENT(0x17F, CommanderClosed, AgentId agent;);
GAME_EVENT(0x181, CommanderShows, AgentId agent;);
GAME_EVENT(0x180, IsCommanderOpen, AgentId agent; bool answer;);
GAME_EVENT(0x182, HeroRenumbered, AgentId agent;);
GAME_EVENT(0x195, CommanderClose, HeroId hero;);
GAME_EVENT(0x196, CommanderOpen, HeroId hero;);
GAME_EVENT(0x197, CommanderToggle, HeroId hero;);
GAME_EVENT(0x1A2, PetNumberAsked, AgentId pet; uint32_t number;);
GAME_EVENT(0x1A8, PetCommanderClose, AgentId pet;);
GAME_EVENT(0x1AB, PetCommanderOpen, AgentId pet;);
GAME_EVENT(0x1AD, PetCommanderToggle, AgentId pet;);
GAME_EVENT(0x1AA, IsPetCommanderOpen, AgentId pet; bool answer;);
GAME_EVENT(0x1A9, PetCommanderClosed, AgentId pet;);
GAME_EVENT(0x1AC, PetCommanderMade, AgentId pet;);
GAME_EVENT(0x1AE, RosterChosen, AgentId agent;);

// --- Skills and templates ---

GAME_EVENT(0x189, DeckBuilderShows, AgentId agent;);
GAME_EVENT(0x18A, DeckBuilderAsked, AgentId agent;);     // the agent that it shows
GAME_EVENT(0x18B, DeckBuilderWanted, AgentId agent;);
GAME_EVENT(0x18D, SealedDeckChosen, uint32_t seed, count; std::array<bool, 5> chapters; uint32_t value;);
GAME_EVENT(0x199, IsSkillToggleHeld, bool answer;);
GAME_EVENT(0x1B1, SkillGroupChanged, AgentId agent; uint32_t list, sort, group, state;);
GAME_EVENT(0x1B2, TemplateClose, uint32_t kind;);
GAME_EVENT(0x1B3, IsTemplateOpen, uint32_t kind; bool answer;);
GAME_EVENT(0x1B4, TemplateLoadWanted, bool isEquipment; AgentId agent;);
GAME_EVENT(0x1B6, TemplateSaveWanted, bool isEquipment; AgentId agent;);
GAME_EVENT(0x1B5, TemplatesWanted, uint32_t mode;);
GAME_EVENT(0x1B7, TemplateCodeWanted, AgentId agent; bool isEquipment; const char16_t* code; const char16_t* name;);

// --- Items ---

GAME_EVENT(0x18E, DyeWanted, ItemId dye, target;);
GAME_EVENT(0x19F, UpgradeWanted, uint32_t spare, upgradeClass; ItemId target, component;);
GAME_EVENT(0x19A, EquipmentAgentAsked, AgentId agent;);     // the agent that it shows
GAME_EVENT(0x19B, EquipWanted, ItemId item; AgentId agent;);
constexpr uint32_t ITEM_SLOT_ANY = 255;
GAME_EVENT(0x19C, ItemMoveWanted, ItemId item; uint32_t bag, slot; bool split;);

// --- Parties, battles and tournaments ---

GAME_EVENT(0x184, IsTournamentBusy, bool answer;);
GAME_EVENT(0x186, TournamentBusyChanged, bool isBusy;);
GAME_EVENT(0x185, TournamentWanted, uint32_t event;);
GAME_EVENT(0x1A0, BattleChosen, uint32_t event;);
GAME_EVENT(0x1A1, BattleWindowWanted, bool isOpen;);
