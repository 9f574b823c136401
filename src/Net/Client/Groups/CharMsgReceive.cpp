#include "Net/Client/Groups/CharCliMsgHandlers.h"
#include "Net/Client/Groups/CharMsg.h"
#include "Text/Rules/CharData.h"

#include <algorithm>

namespace
{
constexpr uint32_t HERO_LEVEL = 20;

constinit CharCliMsgHandlers s_client;

struct Receiver
{
    static void On(const GameIn<49>& in) { s_client.namedValuesCreate(in.name, in.values); }
    static void On(const GameIn<50>& in) { s_client.namedValuesRename(in.name); }
    static void On(const GameIn<51>& in) { s_client.namedValuesSet(in.values); }
    static void On(const GameIn<52>& in) { s_client.textShow(in.text); }
    static void On(const GameIn<53>& in) { s_client.playerValueSet(in.player, in.value); }
    static void On(const GameIn<54>& in) { s_client.viewPairSet(in.agent, in.a, in.b); }
    static void On(const GameIn<55>& in) { s_client.attribChangeDone(in.agent, in.change); }
    static void On(const GameIn<56>& in) { s_client.attribAgentAdd(in.agent, in.freePoints, in.totalPoints); }
    static void On(const GameIn<57>& in) { s_client.attribFreePointsSet(in.agent, in.value); }
    static void On(const GameIn<58>& in) { s_client.attribTotalPointsSet(in.agent, in.value); }
    // The list holds three of equal length; what is left over is not used.
    static void On(const GameIn<59>& in)
    {
        const std::span<const uint32_t> all = in.attributes;
        const size_t count = all.size() / 3;
        s_client.attribSetAll(in.agent, all.first(count), all.subspan(count, count), all.subspan(2 * count, count));
    }
    static void On(const GameIn<60>& in) { s_client.attribSet(in.agent, in.attribute, in.rank, in.effectiveRank); }
    static void On(const GameIn<61>& in) { s_client.dialogText(in.first, in.second, in.a, in.b); }
    static void On(const GameIn<62>& in) { s_client.agentRemoved(in.agent); }
    static void On(const GameIn<63>& in) { s_client.buffSourceAdd(in.target, in.source, in.skill, in.value, in.buff); }
    static void On(const GameIn<64>& in) { s_client.buffSourceRemove(in.source, in.buff); }
    static void On(const GameIn<65>& in) { s_client.buffTargetAdd(in.target, in.source, in.skill, in.value, in.buff); }
    static void On(const GameIn<66>& in)
    {
        s_client.buffTargetAddTimed(in.target, in.skill, in.value, in.buff, in.duration);
    }
    static void On(const GameIn<67>& in) { s_client.buffTargetExtendTimed(in.target, in.value, in.buff, in.duration); }
    static void On(const GameIn<68>& in) { s_client.buffTargetRemove(in.target, in.buff); }
    static void On(const GameIn<69>& in) { s_client.notice69(in.a, in.b); }
    static void On(const GameIn<70>& in) { s_client.notice70(in.c, in.a, in.b); }
    static void On(const GameIn<71>& in) { s_client.notice71(GamePosition{in.point, in.plane}, in.a, in.b); }
    static void On(const GameIn<72>& in) { s_client.viewStateSet(in.agent, in.value); }
    static void On(const GameIn<73>& in)
    {
        s_client.questAdd(in.id, GamePosition{in.point, in.plane}, in.map, in.flags, in.texts1, in.texts2, in.texts3,
                          in.value);
    }
    static void On(const GameIn<74>& in) { s_client.questCompleted(in.quest); }
    static void On(const GameIn<75>& in) { s_client.questsCompletedLoad(in.quests); }
    static void On(const GameIn<76>& in) { s_client.questDetails(in.id, in.first, in.second); }
    static void On(const GameIn<77>& in) { s_client.questMarkerKnown(in.id, GamePosition{in.point, in.plane}, in.map); }
    static void On(const GameIn<78>& in) { s_client.rewardOffer78(in.a, in.b, in.c); }
    static void On(const GameIn<80>& in)
    {
        s_client.questDefine(in.id, in.flags, in.texts1, in.texts2, in.texts3, in.value);
    }
    static void On(const GameIn<81>& in) { s_client.questMarkerMoved(in.id, GamePosition{in.point, in.plane}, in.map); }
    static void On(const GameIn<82>& in) { s_client.questRemoved(in.id); }
    static void On(const GameIn<83>& in) { s_client.questActivated(in.id, GamePosition{in.point, in.plane}, in.map); }
    static void On(const GameIn<84>& in) { s_client.questDetailsReplaced(in.id, in.text); }
    static void On(const GameIn<86>& in)
    {
        const auto& words = in.words;
        s_client.npcDefine(in.index, {words[0], words[1], words[2], words[3], words[4], in.a, 0, in.b}, in.name);
    }
    static void On(const GameIn<87>& in) { s_client.npcCompositesSet(in.index, in.composites); }
    static void On(const GameIn<88>& in) { s_client.playerDefine(in.player, in.name); }
    static void On(const GameIn<89>& in)
    {
        const uint32_t profession = CharDataGetField(APPEARANCE_PROFESSION, in.appearance);
        s_client.playerJoined(in.player, in.agent, {0, 0, 0, in.appearance, in.flags, profession, in.byte, 0}, in.name);
    }
    static void On(const GameIn<90>& in) { s_client.playerLeft(in.player); }
    static void On(const GameIn<91>& in) { s_client.controlFlagsSet(in.flags); }
    static void On(const GameIn<92>& in) { s_client.viewEventSet(in.addressee, in.agent, in.value); }
    static void On(const GameIn<93>& in) { s_client.serverTextAppend(in.text); }
    static void On(const GameIn<94>& in) { s_client.serverTextOfPlayer(in.player, in.channel); }
    static void On(const GameIn<95>& in) { s_client.serverTextOfSystem(in.a, in.text, in.b); }
    static void On(const GameIn<96>& in) { s_client.serverTextOfSender(in.sender, in.tag, in.a); }
    static void On(const GameIn<97>& in) { s_client.serverTextOfPlayerPlain(in.player, in.channel); }
    static void On(const GameIn<98>& in) { s_client.commanderModeSet(in.agent, in.mode); }
    static void On(const GameIn<99>& in) { s_client.commanderTargetSet(in.agent, in.target); }
    static void On(const GameIn<100>& in) { s_client.skillSlotToggle(in.agent, in.slot, in.bit); }
    static void On(const GameIn<101>& in) { s_client.skillSlotToggleAll(in.agent, in.bits); }
    static void On(const GameIn<102>& in) { s_client.commandMoveToPoint(in.agent, GamePosition{in.point, in.plane}); }
    static void On(const GameIn<103>& in) { s_client.positionMarked(GamePosition{in.point, in.plane}); }
    static void On(const GameIn<104>& in) { s_client.skillActiveSet(in.agent, in.skill, in.copy); }
    static void On(const GameIn<105>& in) { s_client.skillActiveClear(in.agent); }
    static void On(const GameIn<106>& in) { s_client.fileRequested(in.file); }
    static void On(const GameIn<107>& in) { s_client.notice107(in.a, in.b); }
    static void On(const GameIn<108>& in) { s_client.rewardOffer108(in.a, in.b, in.c); }
    static void On(const GameIn<109>& in) { s_client.weaponsSet(in.agent, in.items); }
    static void On(const GameIn<110>& in) { s_client.equipmentSetAll(in.agent, in.items); }
    static void On(const GameIn<111>& in) { s_client.equipmentSet(in.agent, in.slot, in.item); }
    static void On(const GameIn<112>& in) { s_client.formationSet(in.value); }
    static void On(const GameIn<113>& in) { s_client.henchmanAdd(in.agent); }
    static void On(const GameIn<114>& in) { s_client.heroActivate(in.hero, in.agent, in.inventory, in.mode); }
    static void On(const GameIn<115>& in)
    {
        const uint32_t none[5] = {};
        s_client.heroDataAdd(in.hero, in.level, in.a, in.b, in.c, in.d, in.e, in.disabled, 0, none, none, nullptr);
    }
    static void On(const GameIn<116>& in)
    {
        s_client.heroDataAdd(in.hero, in.level, in.a, in.b, in.c, in.d, in.e, in.disabled, in.model, in.components,
                             in.colors, in.name);
    }
    static void On(const GameIn<117>& in) { s_client.heroDeactivate(in.agent); }
    static void On(const GameIn<118>& in) { s_client.heroDisable(in.hero); }
    static void On(const GameIn<119>& in) { s_client.heroEnable(in.hero); }
    static void On(const GameIn<120>& in)
    {
        Array<CharRecord> heroes(ArrayStep{2});
        heroes.Realloc(in.heroes.count);
        for (const auto& hero : std::span<const GameIn<120>::Hero>(in.heroes))
            heroes.Append(CharRecord{{hero.hero, 0, HERO_LEVEL, hero.b, 0, hero.c, hero.d, 0, hero.e ? 2u : 0u}});
        s_client.heroList(in.a, heroes);
    }
    static void On(const GameIn<121>& in) { s_client.heroValueSet(in.hero, in.value); }
    static void On(const GameIn<122>& in) { s_client.timedNotice(in.flags, in.text, in.seconds, in.c, in.d); }
    static void On(const GameIn<123>& in) { s_client.notice123(in.value); }
    static void On(const GameIn<124>& in) { s_client.mapWordSet(in.value); }
    static void On(const GameIn<125>& in) { s_client.value125(in.value); }
    static void On(const GameIn<126>& in) { s_client.textNotice(in.a, in.text, in.b, in.c); }
    static void On(const GameIn<128>& in) { s_client.secondTextAppend(in.text); }
    static void On(const GameIn<129>& in) { s_client.secondTextDone(in.agent); }
    static void On(const GameIn<130>& in) { s_client.knownSkillTest(in.word, in.skill); }
    static void On(const GameIn<131>& in) { s_client.notice131(in.a, in.kind, in.c); }
    static void On(const GameIn<132>& in) { s_client.vendorItemsAddA(in.items); }
    static void On(const GameIn<133>& in) { s_client.vendorItemsShow133(in.a); }
    static void On(const GameIn<134>& in) { s_client.vendorItemsShow134(in.a); }
    static void On(const GameIn<135>& in) { s_client.mannequinSet(in.a, in.b, in.c, in.first, in.second, in.third); }
    static void On(const GameIn<136>& in) { s_client.mannequinSelect(in.a); }
    static void On(const GameIn<137>& in) { s_client.mannequinPlace(in.a, in.first, in.second); }
    static void On(const GameIn<138>& in) { s_client.exploreMapData(in.words); }
    static void On(const GameIn<139>& in) { s_client.exploreMapStart(in.width, in.height, in.size); }
    static void On(const GameIn<140>& in) { s_client.exploreMapMark(in.x, in.y); }
    static void On(const GameIn<141>& in)
    {
        s_client.markerSet(in.id, GamePosition{in.point, in.plane}, in.a, in.b, in.c, in.text);
    }
    static void On(const GameIn<143>& in) { s_client.markerRemove(in.id); }
    static void On(const GameIn<144>& in) { s_client.markerValueASet(in.id, in.a); }
    static void On(const GameIn<145>& in) { s_client.markerValueCSet(in.id, in.c); }
    static void On(const GameIn<146>& in)
    {
        GameCell points[std::size(decltype(in.points){}.items)];
        const std::span<const uint32_t> packed = in.points;
        std::transform(packed.begin(), packed.end(), points, GameCell::Unpack);
        s_client.compassDrawing(in.a, in.b, {points, packed.size()});
    }
    static void On(const GameIn<147>& in) { s_client.compassPing(GameCell::Unpack(in.point), in.b); }
    static void On(const GameIn<148>& in) { s_client.pairSet(in.key, in.value); }
    static void On(const GameIn<149>& in) { s_client.bitSetsLoad(in.set1, in.set2, in.set3, in.set4, in.set5); }
    static void On(const GameIn<150>& in) { s_client.bitSetsChange(in.bit, in.flags); }
    static void On(const GameIn<151>& in) { s_client.rewardOffer151(in.a, in.b, in.c, in.d, in.e); }
    static void On(const GameIn<152>& in) { s_client.recordsShow(in.a, in.text); }
    static void On(const GameIn<153>& in) { s_client.recordsAdd(in.a, in.b, in.c, in.d); }
    static void On(const GameIn<154>& in) { s_client.bitSet5Set(in.bit, in.value); }
    static void On(const GameIn<155>& in) { s_client.modelOverride(in.agent, in.word); }
    static void On(const GameIn<156>& in) { s_client.nameReported(in.agent, in.name); }
    static void On(const GameIn<157>& in) { s_client.moraleSet(in.agent, in.value); }
    static void On(const GameIn<158>& in) { s_client.vitalsSet(in.agent, in.a, in.b); }
    static void On(const GameIn<159>& in) { s_client.notice159(in.a, in.name, in.text, in.byte); }
    static void On(const GameIn<160>& in) { s_client.agentEvent(in.kind, in.agent, 0, in.value); }
    static void On(const GameIn<161>& in) { s_client.agentEvent(in.kind, in.agent, in.target, in.value); }
    static void On(const GameIn<162>& in)
    {
        s_client.pointEvent(GamePosition{in.point, in.plane}, in.a, in.b, in.c, in.d);
    }
    static void On(const GameIn<163>& in) { s_client.agentValue(in.kind, in.agent, 0, in.value); }
    static void On(const GameIn<164>& in) { s_client.agentValue(in.kind, in.agent, in.target, in.value); }
    static void On(const GameIn<165>& in)
    {
        s_client.agentPointEvent(in.agent, GamePosition{in.point, in.plane}, in.a, in.b, in.c, in.d);
    }
    static void On(const GameIn<166>& in) { s_client.agentText(in.agent, in.text); }
    static void On(const GameIn<167>& in) { s_client.lookSet(in.agent, in.a, in.b); }
    static void On(const GameIn<168>& in) { s_client.agentAction(in.agent, in.a, in.b); }
    static void On(const GameIn<169>& in) { s_client.soundAtPoint(GamePosition{in.point, in.plane}, in.file); }
    static void On(const GameIn<170>& in) { s_client.soundOfAgent(in.agent, in.file); }
    static void On(const GameIn<171>& in) { s_client.minionAdd(in.agent, in.owner, in.definition); }
    static void On(const GameIn<172>&) { s_client.mapReporting(); }
    static void On(const GameIn<173>& in) { s_client.observerFollowAgent(in.agent, in.select); }
    static void On(const GameIn<174>& in) { s_client.observerFollowMarker(in.marker, in.unused); }
    static void On(const GameIn<175>& in) { s_client.definitionOverride(in.agent, in.definitionIndex); }
    static void On(const GameIn<176>& in) { s_client.ownNameSet(in.name); }
    static void On(const GameIn<177>& in) { s_client.playerGroupSet(in.player, in.value); }
    static void On(const GameIn<178>& in) { s_client.playerLinkSet(in.player, in.link); }
    static void On(const GameIn<179>& in) { s_client.petAdd(in.pet, in.owner, in.name, in.a, in.b, in.mode); }
    static void On(const GameIn<180>& in) { s_client.petRemove(in.pet); }
    static void On(const GameIn<181>& in) { s_client.petRename(in.pet, in.name); }
    static void On(const GameIn<182>& in) { s_client.preferencesLoad(in.bytes); }
    static void On(const GameIn<183>& in) { s_client.professionSecondaryBits(in.agent, in.bits); }
    static void On(const GameIn<184>& in) { s_client.professionSet(in.agent, in.primary, in.secondary, in.flag); }
    static void On(const GameIn<185>&) { s_client.value185(); }
    static void On(const GameIn<186>& in) { s_client.objectiveTextAdd(in.text, in.value); }
    static void On(const GameIn<187>&) { s_client.objectiveTextsClear(); }
    static void On(const GameIn<188>& in) { s_client.objectiveAdd(in.id, in.flags, in.text); }
    static void On(const GameIn<189>& in) { s_client.objectiveDone(in.id); }
    static void On(const GameIn<190>& in) { s_client.objectiveReplace(in.id, in.text); }
    static void On(const GameIn<191>& in) { s_client.modelRebuild(in.agent); }
    static void On(const GameIn<192>& in) { s_client.scoreValuesStage(in.values); }
    static void On(const GameIn<193>& in) { s_client.scoreTitlesShow(in.a, in.first, in.b, in.second, in.c); }
    static void On(const GameIn<194>& in) { s_client.scoreLoad(in.rows, in.columnMask); }
    static void On(const GameIn<195>& in) { s_client.scoreAddRow(in.row, in.columnMask); }
    static void On(const GameIn<196>& in) { s_client.vendorOpen(in.kind, in.b); }
    static void On(const GameIn<197>& in) { s_client.vendorAgentSet(in.agent); }
    static void On(const GameIn<198>& in) { s_client.vendorText(in.kind, in.text); }
    static void On(const GameIn<199>& in) { s_client.vendorNotice199(in.kind, in.b); }
    static void On(const GameIn<200>& in) { s_client.vendorItems(in.kind, in.b, in.items); }
    static void On(const GameIn<201>& in) { s_client.vendorValues(in.kind, in.b, in.c); }
    static void On(const GameIn<202>& in) { s_client.vendorByte(in.kind, in.b); }
    static void On(const GameIn<203>& in) { s_client.vendorItemsA(in.kind, in.b); }
    static void On(const GameIn<204>& in) { s_client.vendorItemPairs(in.kind); }
    static void On(const GameIn<205>& in) { s_client.vendorNotice205(in.a); }
    static void On(const GameIn<206>& in) { s_client.vendorNotice206(in.kind, in.b, in.c, in.d); }
    static void On(const GameIn<207>& in) { s_client.vendorNotice207(in.a, in.b); }
    static void On(const GameIn<208>& in) { s_client.adrenalineGain(in.agent, in.amount); }
    static void On(const GameIn<209>& in) { s_client.adrenalineClear(in.agent); }
    static void On(const GameIn<210>& in) { s_client.adrenalineSet(in.agent, in.skill, in.copy, in.value); }
    static void On(const GameIn<211>& in) { s_client.adrenalineSpend(in.agent, in.skill, in.copy); }
    static void On(const GameIn<212>& in) { s_client.skillFlagsLoad(in.words); }
    static void On(const GameIn<213>&) { s_client.vendorItemsShow213(); }
    static void On(const GameIn<214>&) { s_client.vendorItemsDone(); }
    static void On(const GameIn<215>& in) { s_client.knownSkillReplace(in.skillA, in.skillB, in.copy); }
    static void On(const GameIn<216>& in) { s_client.vendorItemsAddA(in.items); }
    static void On(const GameIn<217>& in) { s_client.vendorItemsAddB(in.items); }
    static void On(const GameIn<218>& in) { s_client.skillBarSetSlot(in.agent, in.slot, in.skill, in.copy); }
    // There are as many copies as skills, whatever the message says.
    static void On(const GameIn<219>& in)
    {
        s_client.skillBarLoad(in.agent, in.skills, {in.copies.items, in.skills.count}, in.create);
    }
    static void On(const GameIn<220>& in) { s_client.knownSkillsLoad(in.words); }
    static void On(const GameIn<221>& in) { s_client.knownSkillAdd(in.skill, in.count); }
    static void On(const GameIn<222>& in) { s_client.knownSkillSetCount(in.skill, in.count); }
    static void On(const GameIn<223>& in) { s_client.knownSkillRemove(in.skill); }
    static void On(const GameIn<224>& in) { s_client.sealedDeckSet(in.agent, in.seed); }
    static void On(const GameIn<225>& in) { s_client.vendorItemsAdd(in.list == 2, in.items); }
    static void On(const GameIn<226>& in) { s_client.vendorItemsShow226(in.a); }
    static void On(const GameIn<227>& in) { s_client.skillPendingRemove(in.agent, in.skill, in.copy); }
    static void On(const GameIn<228>& in) { s_client.skillPendingRemove(in.agent, in.skill, in.copy); }
    static void On(const GameIn<229>& in) { s_client.skillPendingAdd(in.agent, in.skill, in.copy); }
    static void On(const GameIn<230>& in) { s_client.skillRechargeStart(in.agent, in.skill, in.copy, in.seconds); }
    static void On(const GameIn<231>& in) { s_client.skillRechargeClear(in.agent, in.skill, in.copy); }
    static void On(const GameIn<232>& in) { s_client.skillRechargeDisable(in.agent, in.skill, in.copy); }
    static void On(const GameIn<233>& in)
    {
        s_client.skillRechargeSet(in.agent, in.skill, in.copy, in.totalSeconds, in.remainingSeconds);
    }
    static void On(const GameIn<234>& in) { s_client.pointCountersLoad(in.counters); }
    static void On(const GameIn<235>& in) { s_client.statSet0(in.value); }
    static void On(const GameIn<236>& in) { s_client.statSet1(in.value); }
    static void On(const GameIn<237>& in) { s_client.statSet2(in.value); }
    static void On(const GameIn<238>& in) { s_client.statSet3(in.value); }
    static void On(const GameIn<239>& in) { s_client.pointCounterAdd(in.counter, in.amount); }
    static void On(const GameIn<240>& in) { s_client.optionBitsSet(in.bits, in.mask); }
    static void On(const GameIn<241>& in) { s_client.stateFlagsSet(in.agent, in.flags); }
    static void On(const GameIn<242>& in) { s_client.stateFlagsSet242(in.agent, in.flags); }
    static void On(const GameIn<243>& in) { s_client.ownTagSet(in.tag); }
    static void On(const GameIn<244>& in) { s_client.titleTierSet(in.tier, in.a, in.b, in.name); }
    static void On(const GameIn<245>& in) { s_client.playerExtraSet(in.player, in.value); }
    static void On(const GameIn<246>& in) { s_client.titleValueSet(in.title, in.value); }
    static void On(const GameIn<247>& in) { s_client.titleSet(in.title, in.values, in.first, in.second); }
    static void On(const GameIn<248>& in) { s_client.notice248(in.a, in.b); }
    static void On(const GameIn<249>& in) { s_client.agentLeft(in.agent); }
    static void On(const GameIn<250>& in) { s_client.vendorItemsAddB(in.items); }
    static void On(const GameIn<251>& in) { s_client.bitSet6Load(in.words); }
    static void On(const GameIn<252>& in) { s_client.bitSet6Set(in.bit, in.a, in.b); }
    static void On(const GameIn<253>& in) { s_client.effectWordsSet(in.a, in.b); }
    static void On(const GameIn<254>& in) { s_client.notice254(in.name, in.value); }
};

const GameGroup<GameIdsTo(13, 101), GameIdsTo(49, 254), Receiver> s_group;
}

CharCliMsgHandlers& CharCliGetMsgHandlers()
{
    return s_client;
}
