// Lines for the chat and over the picture, and what people say. Names that players chose are plain, other texts coded.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

#include <span>

GAME_EVENT(0x07E, ChatLine, uint32_t channel; const char16_t* text;);
GAME_EVENT(0x07F, SpeakerLine, uint32_t channel; const char16_t* text; const char16_t* name; AgentId agent;
           bool noBubble;);
GAME_EVENT(0x080, SenderLine, uint32_t channel; const char16_t* text; const char16_t* sender; const char16_t* tag;);
GAME_EVENT(0x081, PlayerLine, uint32_t channel; const char16_t* text; PlayerId player;);
GAME_EVENT(0x07D, NamesOffered, std::span<const char16_t> names;);     // to complete what is typed; each with its zero

GAME_EVENT(0x017, Bubble, AgentId agent; const char16_t* text; uint32_t milliseconds; bool isShort;);
GAME_EVENT(0x018, BubbleEnded, AgentId agent;);
GAME_EVENT(0x00C, NpcSpeech, AgentId agent; const char16_t* name; const char16_t* text; uint32_t milliseconds;
           uint32_t placement;);

// Over the picture: a title or null, and a line below it or null. A hold below 0 is the usual time, colour 0 the usual one.
GAME_EVENT(0x029, ScreenLine, const char16_t* title; const char16_t* text; uint32_t kind; float hold; uint32_t color;);
GAME_EVENT(0x09F, NoticeLine, const char16_t* text;);
GAME_EVENT(0x028, Announcement, const char16_t* text;);

// --- Talks with characters and things ---

GAME_EVENT(0x0A3, Conversation, bool isCharacter; AgentId agent; const char16_t* text;);     // null ends it
GAME_EVENT(0x0A0, DialogAnswerOffered, uint32_t kind; const char16_t* text; uint32_t answer; SkillId skill;);
