// What the account has unlocked, and its build templates.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

GAME_EVENT(0x001, FeatureChanged, uint32_t feature, count, used;);
GAME_EVENT(0x0C3, AccountLine, const char16_t* text;);

GAME_EVENT(0x0BB, HeroUnlocked, HeroId hero; uint32_t value; FileId modelFile, skinFile;);
GAME_EVENT(0x0A4, HeroLocked, HeroId hero;);
GAME_EVENT(0x0BC, UnlockedHeroesReplaced);
GAME_EVENT(0x0C0, SkillUnlocked, SkillId skill;);
GAME_EVENT(0x0A6, SkillLocked, SkillId skill;);
GAME_EVENT(0x0C1, UnlockedSkillsReplaced);
GAME_EVENT(0x0BD, PvpItemUnlocked, uint32_t pvpItem; const char16_t* name; const char16_t* description;
           uint32_t picture;);
GAME_EVENT(0x0A5, PvpItemLocked, uint32_t pvpItem;);
GAME_EVENT(0x0F9, UnlockedPvpItemsReplaced);

GAME_EVENT(0x002, TemplateCreated, uint32_t id;);
GAME_EVENT(0x003, TemplateRemoved, uint32_t id;);
GAME_EVENT(0x004, TemplatesRead, uint32_t kind;);
GAME_EVENT(0x005, TemplateSaved, uint32_t id;);
