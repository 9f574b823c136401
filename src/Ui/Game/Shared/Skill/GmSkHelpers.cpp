#include "Ui/Game/Shared/Skill/GmSkHelpers.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstSealedDeck.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTable.h"
#include "Text/Const/ConstTitle.h"
#include "Text/TextNames.h"

namespace
{
struct SkillTypeText
{
    uint32_t type;
    uint32_t flag;     // or 0
    uint32_t comboState;
    uint32_t weapons;
    ProfessionId profession;
    TitleId title;
    TextId text;
    TextId elite;

    bool Fits(const ConstSkill& skill, uint32_t flags) const
    {
        constexpr uint32_t ANY_COMBO = 4, ANY_WEAPONS = 256;
        const auto fits = [](uint32_t wanted, uint32_t any, uint32_t value)
        { return wanted == any || wanted == value; };
        return type == skill.type && (!flag || flags & flag) && fits(comboState, ANY_COMBO, skill.comboState) &&
               fits(weapons, ANY_WEAPONS, skill.weapons) &&
               (profession == PROFESSION_UNKNOWN || profession == skill.profession) &&
               (title == TITLE_NONE || title == skill.title);
    }
};
#include "Tables/SkillTypeText.inc"

constexpr uint32_t MOST_RANK = 15;

// Values that depend on the rank stand out.
CodedText FormatValue(const int32_t (&value)[2], uint32_t from, uint32_t to)
{
    const auto low = static_cast<uint32_t>(ConstSkillScaleByAttribute(from, value[0], value[1]));
    const auto high = static_cast<uint32_t>(ConstSkillScaleByAttribute(to, value[0], value[1]));
    const CodedText text =
        low == high ? CodedText{TEXT_NUMBER, Num1(low)} : CodedText{TEXT_NUMBER_RANGE, Num1(low), Num2(high)};
    return from == to ? text : CodedText{TEXT_COLOR_BY_RANK, Str1(text)};
}

CodedText FindRankSource(const ConstSkill& skill)
{
    if (skill.title != TITLE_NONE)
        return {TEXT_SKILL_TITLE, Str1(ConstTitleGet(skill.title).name)};
    if (skill.attribute == ATTRIB_NONE || skill.type == SKILL_TYPE_SEAL)
        return TEXT_EMPTY;
    return {TEXT_SKILL_ATTRIBUTE, Str1(ConstAttribGetName(skill.attribute))};
}

CodedText Describe(SkillId id, bool isConcise, uint32_t from, uint32_t to)
{
    const ConstSkill& skill = ConstSkillGet(id);
    const CodedText text =
        TextEncodeString(isConcise ? skill.conciseDescription : skill.description,
                         {Str1(FormatValue(skill.valueA, from, to)), Str2(FormatValue(skill.valueB, from, to)),
                          Str3(FormatValue(skill.valueC, from, to))});
    const TextId type = GmSkGetTypeText(id);
    const CodedText source = FindRankSource(skill);
    if (type == TEXT_EMPTY)
        return {TEXT_SKILL_TYPE_TEXT, Str1(text), Str2(source)};
    return {TEXT_SKILL_TEXT, Str1(type), Str2(text), Str3(source)};
}

uint32_t GetTitleRank(TitleId title)
{
    constexpr uint32_t HAS_NO_RANK = 1, RANKS = 30;
    const CharCliTitle* track = CharCliTitleGet(title);
    const CharCliTitleTier* tier = track ? CharCliTitleTierGet(track->tier) : nullptr;
    if (!tier || tier->flags & HAS_NO_RANK || !track->spare)
        return 0;
    return static_cast<uint32_t>(std::min<uint64_t>(uint64_t{tier->rank} * RANKS / track->spare, MOST_RANK));
}
}

uint32_t GmSkGetRank(SkillId id, AgentId agent)
{
    const ConstSkill& skill = ConstSkillGet(id);
    if (skill.title != TITLE_NONE)
        return agent == CharCliPlayerGetAgent() ? GetTitleRank(skill.title) : 0;
    if (skill.attribute == ATTRIB_NONE)
        return 0;
    return static_cast<uint32_t>(std::max(CharCliAttribGet(agent, skill.attribute)->effectiveRank, 0));
}

CodedText GmSkDescribeAtRank(SkillId skill, uint32_t rank)
{
    return Describe(skill, PrGetFlag(PR_FLAG_CONCISE_SKILL_TEXT), rank, rank);
}

CodedText GmSkDescribeRange(SkillId skill, bool isConcise)
{
    constexpr uint32_t MOST_USUAL_RANK = 12;
    return Describe(skill, isConcise, 0, ConstSkillGet(skill).title == TITLE_NONE ? MOST_USUAL_RANK : MOST_RANK);
}

CodedText GmSkDescribeDefault(SkillId skill)
{
    return GmSkDescribeRange(skill, PrGetFlag(PR_FLAG_CONCISE_SKILL_TEXT));
}

CodedText GmSkDescribeFor(SkillId skill, AgentId agent)
{
    return agent == AgentId{} ? GmSkDescribeDefault(skill) : GmSkDescribeAtRank(skill, GmSkGetRank(skill, agent));
}

TextId GmSkGetTypeText(SkillId id, bool isPlain)
{
    const ConstSkill& skill = ConstSkillGet(id);
    if (skill.type == SKILL_TYPE_PASSIVE || skill.type == SKILL_TYPE_HIDDEN ||
        (skill.type == SKILL_TYPE_MASK && MsCliHasFixedSkills()))
        return TEXT_EMPTY;
    uint32_t flags = skill.flags;
    if (isPlain)
        flags &= ~(SKILL_SHORT_TYPE | SKILL_ELITE);
    else if (!PrGetFlag(PR_FLAG_CONCISE_SKILL_TEXT))
        flags &= ~SKILL_SHORT_TYPE;
    const auto* row =
        std::ranges::find_if(SKILL_TYPE_TEXT, [&](const SkillTypeText& row) { return row.Fits(skill, flags); });
    if (row == std::end(SKILL_TYPE_TEXT))
    {
        LogPrint(LOG_FAILURE, "There is no word for the type of skill %u: %u, %u, 0x%x.", IdNumber(id), skill.type,
                 uint32_t{skill.comboState}, skill.weapons);
        return TEXT_UNNAMED;
    }
    return flags & SKILL_ELITE && row->elite != TEXT_NONE ? row->elite : row->text;
}

CodedText GmSkTypeTextPlain(SkillId skill)
{
    return GmSkGetTypeText(skill, true);
}

CodedText GmSkTypeAttributeName(SkillId skill)
{
    const AttributeId attribute = ConstSkillGet(skill).attribute;
    return attribute == ATTRIB_NONE ? TextId(TEXT_EMPTY) : ConstAttribGetName(attribute);
}

TextId GmSkGetProfessionName(ProfessionId profession)
{
    return profession < PROFESSION_UNKNOWN ? ConstCharGetProfessionName(profession) : TextId(TEXT_UNNAMED);
}

CodedText GmSkSpeakOf(AgentId agent, CodedText text)
{
    const HeroActive* active = CharCliHeroFindByAgent(agent);
    const HeroData* hero = active ? CharCliHeroFind(active->hero) : nullptr;
    if (!hero)
        return text;
    const bool isWoman = hero->appearance ? CharCliAppearanceGetField(APPEARANCE_SEX, hero->appearance) : hero->isWoman;
    return TextEncodeAppend(text, isWoman ? TEXT_FEMALE_SUBJECT : TEXT_MALE_SUBJECT);
}

float GmSkActivationTime(SkillId skill)
{
    return ConstSkillGet(skill).activation;
}

CodedText GmSkFormatSeconds(float seconds)
{
    constexpr uint32_t QUARTERS = 4;
    constexpr const char16_t* PARTS[] = {u"", u"\u00BC", u"\u00BD", u"\u00BE"};
    if (!(seconds > 0))
        return TEXT_EMPTY;
    const uint32_t quarters = std::max(static_cast<uint32_t>(MathRoundToInt(seconds * QUARTERS)), 1u);
    const CodedText whole =
        quarters < QUARTERS ? CodedText() : CodedText{TEXT_NUMBER, Num1(uint32_t{quarters / QUARTERS})};
    const uint32_t part = quarters % QUARTERS;
    return part ? TextConcat(whole, {TEXT_STRING, Lit1(PARTS[part])}) : whole;
}

bool GmSkIsSkillAllowed(SkillId id)
{
    constexpr uint32_t NO_ELITES_WORLD = 1;
    if (id == SkillId{})
        return true;
    const ConstSkill& skill = ConstSkillGet(id);
    const bool isElite = skill.flags & SKILL_ELITE;
    const MapId map = MsCliGetMapId();
    if (map == MISSION_NONE)
        return true;
    const ConstMission& record = ConstMissionGet(map);
    if (skill.flags & SKILL_THREE_ON_BAR && record.flags & MISSION_HAS_MATCHES)
        return false;
    if (isElite && record.worldMap == NO_ELITES_WORLD && record.kind != MISSION_ELITE_ARENA)
        return false;
    if (ConstSealedDeckIsOpenMap(map))
        return true;
    if (ConstSealedDeckIsSealedMap(map) && PrGetNumber(PR_NUMBER_SEALED_SEED))
        return (!isElite || CharCliAgentGetPrimary(CharCliPlayerGetAgent()) == skill.profession) &&
               GmSkIsInSealedDeck(id);
    const bool isForMatches = MsCliHasNoWayBack() || CharCliPlayerIsForMatches();
    const uint32_t chapters = isForMatches ? MsCliGetMatchChapters() : MsCliGetStoryChapters();
    return !skill.campaign || chapters >> skill.campaign & 1;
}

bool GmSkIsInSealedDeck(SkillId id)
{
    const ConstSkill& skill = ConstSkillGet(id);
    const bool isElite = skill.flags & SKILL_ELITE;
    const uint32_t seed = PrGetNumber(PR_NUMBER_SEALED_SEED);
    const SkillId usual = GmSkGetUsual(id);
    return seed && (ConstSealedDeckHasSkill(usual, seed, skill.profession, isElite) ||
                    ConstSealedDeckHasSkill(usual, seed, SEALED_DECK_COMMON, isElite));
}

SkillId GmSkGetUsual(SkillId id)
{
    const ConstSkill& skill = ConstSkillGet(id);
    return skill.related != SKILL_NONE && skill.flags & SKILL_FOR_MATCHES ? skill.related : id;
}
