// Skills in words, and whether they can be used on this map.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/TextApi.h"

uint32_t GmSkGetRank(SkillId skill, AgentId agent);     // of the attribute or title that makes it stronger

// Texts with values of a rank, or from the lowest rank to the highest. Short ones when the player prefers these.
CodedText GmSkDescribeAtRank(SkillId skill, uint32_t rank);
CodedText GmSkDescribeRange(SkillId skill, bool isConcise);
CodedText GmSkDescribeDefault(SkillId skill);
CodedText GmSkDescribeFor(SkillId skill, AgentId agent);     // at the agent's rank; without an agent as a range

// "Elite Blessing"; plain without what the flags add. TEXT_EMPTY for skills without a type.
TextId GmSkGetTypeText(SkillId skill, bool isPlain = false);
CodedText GmSkTypeTextPlain(SkillId skill);
CodedText GmSkTypeAttributeName(SkillId skill);     // TEXT_EMPTY without an attribute

TextId GmSkGetProfessionName(ProfessionId profession);     // TEXT_UNNAMED while it is unknown
// A text with professions of a hero: in some languages women have other names for them. That of others is about the player.
CodedText GmSkSpeakOf(AgentId agent, CodedText text);

float GmSkActivationTime(SkillId skill);        // seconds
CodedText GmSkFormatSeconds(float seconds);     // in quarters

bool GmSkIsSkillAllowed(SkillId skill);
bool GmSkIsInSealedDeck(SkillId skill);     // that the player has drawn; false without one

// Some skills have a form of their own for matches. Skill bars always keep the usual one.
SkillId GmSkGetUsual(SkillId skill);
