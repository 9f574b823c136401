// Not built yet.
#include "Client/Account/AcctCli.h"

void AcctCliTemplateLoad(AcctTemplateKind)
{
}

void AcctCliTemplateUnload(AcctTemplateKind)
{
}

bool AcctCliTemplateIsLoaded(AcctTemplateKind)
{
    return {};
}

uint32_t AcctCliTemplateNext(AcctTemplateKind, const char16_t*, uint32_t)
{
    return {};
}

uint32_t AcctCliTemplateNextFolder(AcctTemplateKind, const char16_t*, uint32_t)
{
    return {};
}

const char16_t* AcctCliTemplateGetName(uint32_t)
{
    return {};
}

const char16_t* AcctCliTemplateGetFolderName(uint32_t)
{
    return {};
}

AcctTemplateKind AcctCliTemplateGetKind(uint32_t)
{
    return AcctTemplateKind::NONE;
}

std::u16string AcctCliTemplateGetFolderPath(AcctTemplateKind)
{
    return {};
}

AcctTemplateResult AcctCliTemplateGetSkill(uint32_t, AcctSkillTemplate&)
{
    return {};
}

AcctTemplateResult AcctCliTemplateGetEquipment(uint32_t, AcctEquipTemplate&)
{
    return {};
}

AcctTemplateResult AcctCliTemplateSaveSkill(const char16_t*, const AcctSkillTemplate&)
{
    return {};
}

AcctTemplateResult AcctCliTemplateSaveEquipment(const char16_t*, const AcctEquipTemplate&)
{
    return {};
}

AcctTemplateResult AcctCliTemplateRename(uint32_t, const char16_t*)
{
    return {};
}

AcctTemplateResult AcctCliTemplateDelete(uint32_t)
{
    return {};
}

AcctTemplateKind AcctCliTemplateClassifyCode(const char16_t*)
{
    return AcctTemplateKind::NONE;
}
