// What the character client does with the server's messages: a procedure for each, which its units set before the
// program starts. Texts, lists and records hold only for the call.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// What a character is: its model, appearance, flags and profession among other words.
using CharDefinition = std::array<uint32_t, 8>;

struct CharRecord
{
    std::array<uint32_t, 30> words;
};

struct CharCliMsgHandlers
{
    GameProc<void(const char16_t* name, std::span<const uint32_t, 6> values)> namedValuesCreate;
    GameProc<void(const char16_t* name)> namedValuesRename;
    GameProc<void(std::span<const uint32_t, 6> values)> namedValuesSet;
    GameProc<void(const char16_t* text)> textShow;
    GameProc<void(uint32_t player, uint32_t value)> playerValueSet;
    GameProc<void(uint32_t agent, uint32_t a, uint32_t b)> viewPairSet;
    GameProc<void(uint32_t agent, uint32_t change)> attribChangeDone;
    GameProc<void(uint32_t agent, uint32_t freePoints, uint32_t totalPoints)> attribAgentAdd;
    GameProc<void(uint32_t agent, uint32_t value)> attribFreePointsSet;
    GameProc<void(uint32_t agent, uint32_t value)> attribTotalPointsSet;
    GameProc<void(uint32_t agent, std::span<const uint32_t> ids, std::span<const uint32_t> ranks,
                  std::span<const uint32_t> effectiveRanks)>
        attribSetAll;
    GameProc<void(uint32_t agent, uint32_t attribute, uint32_t rank, uint32_t effectiveRank)> attribSet;
    GameProc<void(const char16_t* first, const char16_t* second, uint32_t a, uint32_t b)> dialogText;
    GameProc<void(uint32_t agent)> agentRemoved;
    GameProc<void(uint32_t target, uint32_t source, uint32_t skill, uint32_t value, uint32_t buff)> buffSourceAdd;
    GameProc<void(uint32_t source, uint32_t buff)> buffSourceRemove;
    GameProc<void(uint32_t target, uint32_t source, uint32_t skill, uint32_t value, uint32_t buff)> buffTargetAdd;
    GameProc<void(uint32_t target, uint32_t skill, uint32_t value, uint32_t buff, uint32_t duration)>
        buffTargetAddTimed;
    GameProc<void(uint32_t target, uint32_t value, uint32_t buff, uint32_t duration)> buffTargetExtendTimed;
    GameProc<void(uint32_t target, uint32_t buff)> buffTargetRemove;
    GameProc<void(uint32_t a, uint32_t b)> notice69;
    GameProc<void(uint32_t c, uint32_t a, uint32_t b)> notice70;
    GameProc<void(const GamePosition& position, uint32_t a, uint32_t b)> notice71;
    GameProc<void(uint32_t agent, uint32_t value)> viewStateSet;
    GameProc<void(uint32_t id, const GamePosition& position, uint32_t map, uint32_t flags, const char16_t* texts1,
                  const char16_t* texts2, const char16_t* texts3, uint32_t value)>
        questAdd;
    GameProc<void(uint32_t quest)> questCompleted;
    GameProc<void(std::span<const uint32_t> quests)> questsCompletedLoad;
    GameProc<void(uint32_t id, const char16_t* first, const char16_t* second)> questDetails;
    GameProc<void(uint32_t id, const GamePosition& position, uint32_t map)> questMarkerKnown;
    GameProc<void(uint32_t a, uint32_t b, uint32_t c)> rewardOffer78;
    GameProc<void(uint32_t id, uint32_t flags, const char16_t* texts1, const char16_t* texts2, const char16_t* texts3,
                  uint32_t value)>
        questDefine;
    GameProc<void(uint32_t id, const GamePosition& position, uint32_t map)> questMarkerMoved;
    GameProc<void(uint32_t id)> questRemoved;
    GameProc<void(uint32_t id, const GamePosition& position, uint32_t map)> questActivated;
    GameProc<void(uint32_t id, const char16_t* text)> questDetailsReplaced;
    GameProc<void(uint32_t index, const CharDefinition& definition, const char16_t* name)> npcDefine;
    GameProc<void(uint32_t index, std::span<const uint32_t> composites)> npcCompositesSet;
    GameProc<void(uint32_t player, const char16_t* name)> playerDefine;
    GameProc<void(uint32_t player, uint32_t agent, const CharDefinition& definition, const char16_t* name)>
        playerJoined;
    GameProc<void(uint32_t player)> playerLeft;
    GameProc<void(uint32_t flags)> controlFlagsSet;
    GameProc<void(uint32_t addressee, uint32_t agent, uint32_t value)> viewEventSet;
    GameProc<void(const char16_t* text)> serverTextAppend;
    GameProc<void(uint32_t player, uint32_t channel)> serverTextOfPlayer;
    GameProc<void(uint32_t a, const char16_t* text, uint32_t b)> serverTextOfSystem;
    GameProc<void(const char16_t* sender, const char16_t* tag, uint32_t a)> serverTextOfSender;
    GameProc<void(uint32_t player, uint32_t channel)> serverTextOfPlayerPlain;
    GameProc<void(uint32_t agent, uint32_t mode)> commanderModeSet;
    GameProc<void(uint32_t agent, uint32_t target)> commanderTargetSet;
    GameProc<void(uint32_t agent, uint32_t slot, uint32_t bit)> skillSlotToggle;
    GameProc<void(uint32_t agent, uint32_t bits)> skillSlotToggleAll;
    GameProc<void(uint32_t agent, const GamePosition& position)> commandMoveToPoint;
    GameProc<void(const GamePosition& position)> positionMarked;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy)> skillActiveSet;
    GameProc<void(uint32_t agent)> skillActiveClear;
    GameProc<void(uint32_t file)> fileRequested;
    GameProc<void(uint32_t a, uint32_t b)> notice107;
    GameProc<void(uint32_t a, uint32_t b, uint32_t c)> rewardOffer108;
    GameProc<void(uint32_t agent, std::span<const uint32_t, 2> items)> weaponsSet;
    GameProc<void(uint32_t agent, std::span<const uint32_t, 9> items)> equipmentSetAll;
    GameProc<void(uint32_t agent, uint32_t slot, uint32_t item)> equipmentSet;
    GameProc<void(uint32_t value)> formationSet;
    GameProc<void(uint32_t agent)> henchmanAdd;
    GameProc<void(uint32_t hero, uint32_t agent, uint32_t inventory, uint32_t mode)> heroActivate;
    GameProc<void(uint32_t hero, uint32_t level, uint32_t a, uint32_t b, uint32_t c, uint32_t d, uint32_t e,
                  uint32_t disabled, uint32_t model, std::span<const uint32_t, 5> components,
                  std::span<const uint32_t, 5> colors, const char16_t* name)>
        heroDataAdd;
    GameProc<void(uint32_t agent)> heroDeactivate;
    GameProc<void(uint32_t hero)> heroDisable;
    GameProc<void(uint32_t hero)> heroEnable;
    GameProc<void(uint32_t a, std::span<const CharRecord> heroes)> heroList;
    GameProc<void(uint32_t hero, uint32_t value)> heroValueSet;
    GameProc<void(uint32_t flags, const char16_t* text, uint32_t seconds, uint32_t c, uint32_t d)> timedNotice;
    GameProc<void(uint32_t value)> notice123;
    GameProc<void(uint32_t value)> mapWordSet;
    GameProc<void(uint32_t value)> value125;
    GameProc<void(uint32_t a, const char16_t* text, uint32_t b, uint32_t c)> textNotice;
    GameProc<void(const char16_t* text)> secondTextAppend;
    GameProc<void(uint32_t agent)> secondTextDone;
    GameProc<void(uint32_t word, uint32_t skill)> knownSkillTest;
    GameProc<void(uint32_t a, uint32_t kind, uint32_t c)> notice131;
    GameProc<void(std::span<const uint32_t> items)> vendorItemsAddA;
    GameProc<void(uint32_t a)> vendorItemsShow133;
    GameProc<void(uint32_t a)> vendorItemsShow134;
    GameProc<void(uint32_t a, uint32_t b, uint32_t c, std::span<const uint32_t, 5> first,
                  std::span<const uint32_t, 5> second, std::span<const uint32_t, 5> third)>
        mannequinSet;
    GameProc<void(uint32_t a)> mannequinSelect;
    GameProc<void(uint32_t a, std::span<const uint32_t, 3> first, std::span<const uint32_t, 2> second)> mannequinPlace;
    GameProc<void(std::span<const uint32_t> words)> exploreMapData;
    GameProc<void(uint32_t width, uint32_t height, uint32_t size)> exploreMapStart;
    GameProc<void(uint32_t x, uint32_t y)> exploreMapMark;
    GameProc<void(uint32_t id, const GamePosition& position, uint32_t a, uint32_t b, uint32_t c, const char16_t* text)>
        markerSet;
    GameProc<void(uint32_t id)> markerRemove;
    GameProc<void(uint32_t id, uint32_t a)> markerValueASet;
    GameProc<void(uint32_t id, uint32_t c)> markerValueCSet;
    GameProc<void(uint32_t a, uint32_t b, std::span<const GameCell> points)> compassDrawing;
    GameProc<void(const GameCell& point, uint32_t b)> compassPing;
    GameProc<void(uint32_t key, uint32_t value)> pairSet;
    GameProc<void(std::span<const uint32_t> set1, std::span<const uint32_t> set2, std::span<const uint32_t> set3,
                  std::span<const uint32_t> set4, std::span<const uint32_t> set5)>
        bitSetsLoad;
    GameProc<void(uint32_t bit, uint32_t flags)> bitSetsChange;
    GameProc<void(uint32_t a, uint32_t b, uint32_t c, uint32_t d, uint32_t e)> rewardOffer151;
    GameProc<void(uint32_t a, const char16_t* text)> recordsShow;
    GameProc<void(uint32_t a, uint32_t b, uint32_t c, uint32_t d)> recordsAdd;
    GameProc<void(uint32_t bit, uint32_t value)> bitSet5Set;
    GameProc<void(uint32_t agent, uint32_t word)> modelOverride;
    GameProc<void(uint32_t agent, const char16_t* name)> nameReported;
    GameProc<void(uint32_t agent, uint32_t value)> moraleSet;
    GameProc<void(uint32_t agent, uint32_t a, uint32_t b)> vitalsSet;
    GameProc<void(uint32_t a, const char16_t* name, const char16_t* text, uint32_t byte)> notice159;
    GameProc<void(uint32_t kind, uint32_t agent, uint32_t target, uint32_t value)> agentEvent;
    GameProc<void(const GamePosition& position, uint32_t a, uint32_t b, uint32_t c, uint32_t d)> pointEvent;
    GameProc<void(uint32_t kind, uint32_t agent, uint32_t target, uint32_t value)> agentValue;
    GameProc<void(uint32_t agent, const GamePosition& position, uint32_t a, uint32_t b, uint32_t c, uint32_t d)>
        agentPointEvent;
    GameProc<void(uint32_t agent, const char16_t* text)> agentText;
    GameProc<void(uint32_t agent, uint32_t a, uint32_t b)> lookSet;
    GameProc<void(uint32_t agent, uint32_t a, uint32_t b)> agentAction;
    GameProc<void(const GamePosition& position, uint32_t file)> soundAtPoint;
    GameProc<void(uint32_t agent, uint32_t file)> soundOfAgent;
    GameProc<void(uint32_t agent, uint32_t owner, uint32_t definition)> minionAdd;
    GameProc<void()> mapReporting;
    GameProc<void(uint32_t agent, uint32_t select)> observerFollowAgent;
    GameProc<void(uint32_t marker, uint32_t unused)> observerFollowMarker;
    GameProc<void(uint32_t agent, uint32_t definitionIndex)> definitionOverride;
    GameProc<void(const char16_t* name)> ownNameSet;
    GameProc<void(uint32_t player, uint32_t value)> playerGroupSet;
    GameProc<void(uint32_t player, uint32_t link)> playerLinkSet;
    GameProc<void(uint32_t pet, uint32_t owner, const char16_t* name, uint32_t a, uint32_t b, uint32_t mode)> petAdd;
    GameProc<void(uint32_t pet)> petRemove;
    GameProc<void(uint32_t pet, const char16_t* name)> petRename;
    GameProc<void(std::span<const uint8_t> bytes)> preferencesLoad;
    GameProc<void(uint32_t agent, uint32_t bits)> professionSecondaryBits;
    GameProc<void(uint32_t agent, uint32_t primary, uint32_t secondary, uint32_t flag)> professionSet;
    GameProc<void()> value185;
    GameProc<void(const char16_t* text, uint32_t value)> objectiveTextAdd;
    GameProc<void()> objectiveTextsClear;
    GameProc<void(uint32_t id, uint32_t flags, const char16_t* text)> objectiveAdd;
    GameProc<void(uint32_t id)> objectiveDone;
    GameProc<void(uint32_t id, const char16_t* text)> objectiveReplace;
    GameProc<void(uint32_t agent)> modelRebuild;
    GameProc<void(std::span<const uint32_t> values)> scoreValuesStage;
    GameProc<void(uint32_t a, const char16_t* first, uint32_t b, const char16_t* second, uint32_t c)> scoreTitlesShow;
    GameProc<void(uint32_t rows, uint32_t columnMask)> scoreLoad;
    GameProc<void(uint32_t row, uint32_t columnMask)> scoreAddRow;
    GameProc<void(uint32_t kind, uint32_t b)> vendorOpen;
    GameProc<void(uint32_t agent)> vendorAgentSet;
    GameProc<void(uint32_t kind, const char16_t* text)> vendorText;
    GameProc<void(uint32_t kind, uint32_t b)> vendorNotice199;
    GameProc<void(uint32_t kind, uint32_t b, std::span<const uint32_t> items)> vendorItems;
    GameProc<void(uint32_t kind, uint32_t b, uint32_t c)> vendorValues;
    GameProc<void(uint32_t kind, uint32_t b)> vendorByte;
    GameProc<void(uint32_t kind, uint32_t b)> vendorItemsA;
    GameProc<void(uint32_t kind)> vendorItemPairs;
    GameProc<void(uint32_t a)> vendorNotice205;
    GameProc<void(uint32_t kind, uint32_t b, uint32_t c, uint32_t d)> vendorNotice206;
    GameProc<void(uint32_t a, uint32_t b)> vendorNotice207;
    GameProc<void(uint32_t agent, uint32_t amount)> adrenalineGain;
    GameProc<void(uint32_t agent)> adrenalineClear;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy, uint32_t value)> adrenalineSet;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy)> adrenalineSpend;
    GameProc<void(std::span<const uint32_t> words)> skillFlagsLoad;
    GameProc<void()> vendorItemsShow213;
    GameProc<void()> vendorItemsDone;
    GameProc<void(uint32_t skillA, uint32_t skillB, uint32_t copy)> knownSkillReplace;
    GameProc<void(std::span<const uint32_t> items)> vendorItemsAddB;
    GameProc<void(uint32_t agent, uint32_t slot, uint32_t skill, uint32_t copy)> skillBarSetSlot;
    GameProc<void(uint32_t agent, std::span<const uint32_t> skills, std::span<const uint32_t> copies, uint32_t create)>
        skillBarLoad;
    GameProc<void(std::span<const uint32_t> words)> knownSkillsLoad;
    GameProc<void(uint32_t skill, uint32_t count)> knownSkillAdd;
    GameProc<void(uint32_t skill, uint32_t count)> knownSkillSetCount;
    GameProc<void(uint32_t skill)> knownSkillRemove;
    GameProc<void(uint32_t agent, uint32_t seed)> sealedDeckSet;
    GameProc<void(bool second, std::span<const uint32_t> items)> vendorItemsAdd;
    GameProc<void(uint32_t a)> vendorItemsShow226;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy)> skillPendingRemove;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy)> skillPendingAdd;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy, uint32_t seconds)> skillRechargeStart;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy)> skillRechargeClear;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy)> skillRechargeDisable;
    GameProc<void(uint32_t agent, uint32_t skill, uint32_t copy, uint32_t totalSeconds, float remainingSeconds)>
        skillRechargeSet;
    GameProc<void(std::span<const uint32_t, 15> counters)> pointCountersLoad;
    GameProc<void(uint32_t value)> statSet0;
    GameProc<void(uint32_t value)> statSet1;
    GameProc<void(uint32_t value)> statSet2;
    GameProc<void(uint32_t value)> statSet3;
    GameProc<void(uint32_t counter, uint32_t amount)> pointCounterAdd;
    GameProc<void(uint32_t bits, uint32_t mask)> optionBitsSet;
    GameProc<void(uint32_t agent, uint32_t flags)> stateFlagsSet;
    GameProc<void(uint32_t agent, uint32_t flags)> stateFlagsSet242;
    GameProc<void(uint32_t tag)> ownTagSet;
    GameProc<void(uint32_t tier, uint32_t a, uint32_t b, const char16_t* name)> titleTierSet;
    GameProc<void(uint32_t player, uint32_t value)> playerExtraSet;
    GameProc<void(uint32_t title, uint32_t value)> titleValueSet;
    GameProc<void(uint32_t title, std::span<const uint32_t, 8> values, const char16_t* first, const char16_t* second)>
        titleSet;
    GameProc<void(uint32_t a, uint32_t b)> notice248;
    GameProc<void(uint32_t agent)> agentLeft;
    GameProc<void(std::span<const uint32_t> words)> bitSet6Load;
    GameProc<void(uint32_t bit, uint32_t a, uint32_t b)> bitSet6Set;
    GameProc<void(uint32_t a, uint32_t b)> effectWordsSet;
    GameProc<void(const char16_t* name, uint32_t value)> notice254;
};

CharCliMsgHandlers& CharCliGetMsgHandlers();
