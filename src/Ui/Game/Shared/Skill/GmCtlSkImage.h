// One skill: its icon in a frame, and over it up to fifteen marks for charge, waiting, keys and what it needs.
#pragma once

#include "Graphics/Core/GrModel.h"
#include "Ui/Frame/Frame.h"

extern const FrClass GmCtlSkImageProc;

enum GmCtlSkImageStyle : uint32_t
{
    GM_SK_IMAGE_TYPED = 0x400,     // the frame tells the type of the skill
    GM_SK_IMAGE_NEEDS = 0x800      // marks only what is missing now: the target's state, the weapon
};

constexpr uint32_t GM_SK_IMAGE_NO_KEY = KEY_CODES;

FR_MESSAGE(81, GmSkImageSkillMsg, SkillId skill;);                 // SkillId{}: an empty slot
FR_MESSAGE(66, GmSkImageAgentMsg, AgentId agent;);                 // whose skill it is
FR_MESSAGE(67, GmSkImageChargeMsg, uint32_t current, needed;);     // both 0: needs none
FR_MESSAGE(68, GmSkImageChargeEndsMsg, float seconds;);
FR_MESSAGE(71, GmSkImageBarMsg, float remaining, total;);       // seconds; a bar that runs empty
FR_MESSAGE(78, GmSkImageClockMsg, float remaining, total;);     // until it can be used again
FR_MESSAGE(74, GmSkImageKeyMsg, uint32_t key;);                 // a KeyCode, or GM_SK_IMAGE_NO_KEY
FR_MESSAGE(70, GmSkImageGreyMsg, bool isGrey;);
FR_MESSAGE(72, GmSkImageBarredMsg, bool isBarred;);     // it can't be used on this map
FR_MESSAGE(75, GmSkImageHoverMsg, bool isOver;);
FR_MESSAGE(79, GmSkImageChosenMsg, bool isChosen;);     // or what is dragged may be dropped here
FR_MESSAGE(80, GmSkImageReadyMsg, bool isReady;);       // shines while nothing else is shown
FR_MESSAGE(69, GmSkImageMark0Msg, bool isShown;);
FR_MESSAGE(73, GmSkImageMark5Msg, bool isShown;);
FR_MESSAGE(76, GmSkImageMark9Msg, bool isShown;);
FR_MESSAGE(77, GmSkImageMark10Msg, bool isShown;);
FR_MESSAGE(64, GmSkImageFlashMsg);     // a skill that was just captured

// A copy of the picture, which covers the unit square.
FR_MESSAGE(65, GmSkImageModelMsg, Owned<HGrModel> model;);

struct GmQuadRegion
{
    Vec2 origin, size;     // in the texture
};
Owned<HGrModel> GmCtlSkImageBuildQuad(const Rect& place, HGrMaterial material, const GmQuadRegion& region);
