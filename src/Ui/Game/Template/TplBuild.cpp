#include "Ui/Game/Template/TplBuild.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/Const/ConstChar.h"
#include "Text/Rules/CharData.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
AcctSkillTemplate DescribeSkills(AgentId agent)
{
    AcctSkillTemplate build{.primary = CharCliAgentGetPrimary(agent), .secondary = CharCliAgentGetSecondary(agent)};
    for (const AttribEntry& entry : CharCliAttribEnum(agent))
        if (entry.rank > 0 && build.attributeCount + 1 < TEMPLATE_ATTRIBUTES)
        {
            build.attributes[build.attributeCount] = entry.attribute;
            build.ranks[build.attributeCount++] = std::min(static_cast<uint32_t>(entry.rank), CHAR_MAX_RANK);
        }
    for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        build.skills[slot] = CharCliSkillBarGetSlot(agent, slot).skill;
    return build;
}

AcctEquipTemplate DescribeEquipment(AgentId agent)
{
    AcctEquipTemplate build{};
    for (const ItCliEquipSummaryEntry& worn : ItCliAgentGetEquipSummary(agent))
    {
        if (build.count == TEMPLATE_ITEMS)
            break;
        AcctEquipTemplate::Item& item = build.items[build.count++];
        item = {.slot = worn.a, .item = worn.b, .upgradeCount = worn.count, .color = worn.d};
        std::copy_n(worn.values.begin(), worn.count, item.upgrades);
    }
    return build;
}

void Load(const AcctSkillTemplate& build, AgentId agent)
{
    // Skills that leave the bar with their profession would make servers tell of the rest: behind the new ones.
    CharCliSkillBarEditAll(agent, {});
    if (build.secondary != PROFESSION_NONE && build.secondary != CharCliAgentGetSecondary(agent))
        CharCliAgentSetProfession(agent, build.secondary);
    if (build.attributeCount)     // heroes have none, so what was saved from one leaves them as they are
        CharCliAttribSetAll(agent, std::span(build.attributes).first(build.attributeCount),
                            std::span(build.ranks).first(build.attributeCount));
    CharCliSkillBarEditAll(agent, build.skills);
}

void Load(const AcctEquipTemplate& build, AgentId agent)
{
    for (const AcctEquipTemplate::Item& item : std::span(build.items).first(build.count))
        ItCliRequestPvpItem(agent, {.row = item.item,
                                    .upgrades = std::span(item.upgrades).first(item.upgradeCount),
                                    .color = item.color,
                                    .slot = item.slot});
}

// Professions and attributes.
CodedText Describe(const AcctSkillTemplate& build)
{
    CodedText professions = GmSkGetProfessionName(build.primary), attributes = TEXT_EMPTY;
    if (build.secondary != PROFESSION_NONE)
        professions = TextJoin(professions, TEXT_COMMA, GmSkGetProfessionName(build.secondary));
    for (uint32_t i = 0; i < build.attributeCount; ++i)
    {
        const CodedText rank = {TEXT_ATTRIBUTE_RANK, Str1(ConstAttribGetName(build.attributes[i])),
                                Num1(build.ranks[i])};
        attributes = i == 0 ? rank : TextJoin(attributes, TEXT_COMMA, rank);
    }
    return TextJoin(professions, TEXT_LINE_BREAK, attributes);
}

// --- How it looks ---

enum : uint32_t
{
    ABOUT,
    FIRST_SKILL,
    FIRST_ITEM = FIRST_SKILL + SKILL_BAR_SLOTS
};

class Build : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = ABOUT, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            FrCreate(Frame(), {.id = FIRST_SKILL + slot, .proc = &GmCtlSkImageProc, .style = FR_STYLE_ARRANGED});
        for (uint32_t slot = 0; slot < TEMPLATE_ITEMS; ++slot)
            FrCreate(Frame(), {.id = FIRST_ITEM + slot,
                               .proc = &GmCtlItemImageProc,
                               .style = FR_STYLE_ARRANGED | FR_STYLE_HIDDEN,
                               .parameter = GmItemImageParam{0, 0, 0, GmItemKind::PVP_ITEM}});
    }
    void Show(const TplBuildMsg& in)
    {
        const auto* skills = in.build ? std::get_if<AcctSkillTemplate>(in.build) : nullptr;
        const auto* equipment = in.build ? std::get_if<AcctEquipTemplate>(in.build) : nullptr;
        CtlTextMlSetText(Child(ABOUT), skills ? GmSkSpeakOf(in.agent, Describe(*skills)) : CodedText(TEXT_EMPTY));
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        {
            FrShow(Child(FIRST_SKILL + slot), skills != nullptr);
            FrSendMessage(Child(FIRST_SKILL + slot), GmSkImageSkillMsg{skills ? skills->skills[slot] : SkillId{}});
        }
        for (uint32_t slot = 0; slot < TEMPLATE_ITEMS; ++slot)
        {
            const bool isThere = equipment && slot < equipment->count;
            FrShow(Child(FIRST_ITEM + slot), isThere);
            if (isThere)
                FrSendMessage(Child(FIRST_ITEM + slot),
                              GmItemImageItemMsg{0, equipment->items[slot].item, GmItemKind::PVP_ITEM});
        }
    }
    void Arrange(FrRoom& in)
    {
        constexpr float SIDE = 38, HEIGHT = 48;
        Margins room(in);
        for (const auto& [first, count] : {std::pair{+FIRST_SKILL, +SKILL_BAR_SLOTS}, {+FIRST_ITEM, +TEMPLATE_ITEMS}})
        {
            Margins line(room);
            for (uint32_t i = first; i < first + count; ++i)
                line.Place(Child(i), MARGINS_BOTTOM | MARGINS_LEFT | MARGINS_CUT_WIDTH,
                           {MARGINS_WIDTH | MARGINS_HEIGHT, SIDE, first == FIRST_SKILL ? SIDE : HEIGHT});
        }
        room.Inset(MARGINS_BOTTOM, SIDE);
        room.Place(Child(ABOUT), MARGINS_FILL);
    }
};
constexpr FrRow<Build> ROWS[] = {
    FrOn<FrCreateMsg, &Build::Create>,
    FrOn<TplBuildMsg, &Build::Show>,
    FrOn<FrLayoutMsg, &Build::Arrange>,
};
}

constinit const FrClass TplBuildProc = {.rows = ROWS, .base = &CtlDefProc};

std::optional<TplBuild> TplBuildFromFile(uint32_t id)
{
    AcctSkillTemplate skills{};
    AcctEquipTemplate equipment{};
    if (id && AcctCliTemplateGetKind(id) == AcctTemplateKind::SKILLS &&
        AcctCliTemplateGetSkill(id, skills) == AcctTemplateResult::DONE)
        return skills;
    if (id && AcctCliTemplateGetKind(id) == AcctTemplateKind::EQUIPMENT &&
        AcctCliTemplateGetEquipment(id, equipment) == AcctTemplateResult::DONE)
        return equipment;
    return {};
}

std::optional<TplBuild> TplBuildFromCode(AcctTemplateKind kind, const char16_t* code)
{
    AcctSkillTemplate skills{};
    AcctEquipTemplate equipment{};
    if (kind == AcctTemplateKind::SKILLS && AcctTemplateSkillFromCode(code, skills))
        return skills;
    if (kind == AcctTemplateKind::EQUIPMENT && AcctTemplateEquipFromCode(code, equipment))
        return equipment;
    return {};
}

std::optional<TplBuild> TplBuildFromAgent(AcctTemplateKind kind, AgentId agent)
{
    if (agent == AgentId{})
        return {};
    if (kind == AcctTemplateKind::SKILLS)
        return DescribeSkills(agent);
    if (ItCliAgentHasEquipSummary(agent))
        return DescribeEquipment(agent);
    return {};
}

std::u16string TplBuildToCode(const TplBuild& build)
{
    Array<char16_t> code;
    if (const auto* skills = std::get_if<AcctSkillTemplate>(&build))
        AcctTemplateSkillToCode(*skills, code);
    else
        AcctTemplateEquipToCode(std::get<AcctEquipTemplate>(build), code);
    return code.begin();
}

AcctTemplateResult TplBuildSave(const char16_t* name, const TplBuild& build)
{
    if (const auto* skills = std::get_if<AcctSkillTemplate>(&build))
        return AcctCliTemplateSaveSkill(name, *skills);
    return AcctCliTemplateSaveEquipment(name, std::get<AcctEquipTemplate>(build));
}

// In towns. Skills must be those of the primary profession; equipment is made for characters that are for matches only.
bool TplBuildCanLoad(const TplBuild& build, AgentId agent)
{
    if (MsCliGetInstanceKind() == InstanceKind::FIELD)
        return false;
    const auto* skills = std::get_if<AcctSkillTemplate>(&build);
    return skills ? skills->primary == CharCliAgentGetPrimary(agent) : CharCliPlayerIsForMatches();
}

void TplBuildLoad(const TplBuild& build, AgentId agent)
{
    if (TplBuildCanLoad(build, agent))
        std::visit([&](const auto& which) { Load(which, agent); }, build);
}
