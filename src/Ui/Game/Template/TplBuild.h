// What a template holds: skills with professions and attributes, or equipment for matches.
#pragma once

#include "Client/Account/AcctCli.h"
#include "Ui/Frame/Frame.h"

#include <optional>
#include <string>
#include <variant>

using TplBuild = std::variant<AcctSkillTemplate, AcctEquipTemplate>;

std::optional<TplBuild> TplBuildFromFile(uint32_t id);
std::optional<TplBuild> TplBuildFromCode(AcctTemplateKind kind, const char16_t* code);
// What somebody has now. The server tells of equipment when it is asked, and EquipmentSummarised says that it has.
std::optional<TplBuild> TplBuildFromAgent(AcctTemplateKind kind, AgentId agent);

std::u16string TplBuildToCode(const TplBuild& build);
AcctTemplateResult TplBuildSave(const char16_t* name, const TplBuild& build);

bool TplBuildCanLoad(const TplBuild& build, AgentId agent);
void TplBuildLoad(const TplBuild& build, AgentId agent);

// Shows one.
extern const FrClass TplBuildProc;
FR_MESSAGE(64, TplBuildMsg, const TplBuild* build; AgentId agent;);     // null: none; and for whom it is
