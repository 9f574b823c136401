// The account: what it has unlocked, and the build templates that the player keeps as files. Game thread only.
#pragma once

#include "Base/rtl/BitSet.h"
#include "Client/Item/ItCli.h"
#include "Text/Rules/AcctTemplate.h"

void AcctCliReset();
void AcctCliOnGameConnected();
uint32_t AcctCliFeatureGetCount(uint32_t feature);
uint32_t AcctCliFeatureGetAvailable(uint32_t feature);     // not used yet
const BitSet& AcctCliGetSkillUnlocks();
const BitSet& AcctCliGetPvpItemUnlocks();
bool AcctCliUnlocksReceived();
ItCliNames AcctCliUnlockGetItemText(uint32_t pvpItem, uint32_t options);

// --- Build templates, by ids that last while the client runs; 0 is none ---

enum class AcctTemplateResult : uint32_t
{
    INVALID = 0,     // the code
    NO_NAME = 1,
    FILE_ERROR = 2,
    DONE = 3
};
void AcctCliTemplateLoad(AcctTemplateKind kind);     // reads the folder, or what players have added to it since
void AcctCliTemplateUnload(AcctTemplateKind kind);
bool AcctCliTemplateIsLoaded(AcctTemplateKind kind);
uint32_t AcctCliTemplateNext(AcctTemplateKind kind, const char16_t* folder, uint32_t after);     // 0 at the end
uint32_t AcctCliTemplateNextFolder(AcctTemplateKind kind, const char16_t* folder, uint32_t after);
uint32_t AcctCliTemplateFind(AcctTemplateKind kind, const char16_t* name);     // what would be saved over; 0: nothing
const char16_t* AcctCliTemplateGetName(uint32_t id);                           // without its folder
const char16_t* AcctCliTemplateGetFolderName(uint32_t id);
AcctTemplateKind AcctCliTemplateGetKind(uint32_t id);
std::u16string AcctCliTemplateGetFolderPath(AcctTemplateKind kind);

AcctTemplateResult AcctCliTemplateGetSkill(uint32_t id, AcctSkillTemplate& build);
AcctTemplateResult AcctCliTemplateGetEquipment(uint32_t id, AcctEquipTemplate& equipment);
AcctTemplateResult AcctCliTemplateSaveSkill(const char16_t* name, const AcctSkillTemplate& build);
AcctTemplateResult AcctCliTemplateSaveEquipment(const char16_t* name, const AcctEquipTemplate& equipment);
AcctTemplateResult AcctCliTemplateRename(uint32_t id, const char16_t* name);
AcctTemplateResult AcctCliTemplateDelete(uint32_t id);
AcctTemplateKind AcctCliTemplateClassifyCode(const char16_t* code);
