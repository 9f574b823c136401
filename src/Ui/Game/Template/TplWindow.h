// The windows of templates: files in which players keep skills with their attributes, or equipment for matches, and the
// codes that they hand on.
#pragma once

#include "Ui/Frame/Frame.h"

// GmAgentMsg turns those that load and save to somebody else.
extern const FrClass TplLoadProc;       // the parameter is the event TemplateLoadWanted
extern const FrClass TplSaveProc;       // TemplateSaveWanted
extern const FrClass TplManageProc;     // renames and deletes both kinds
extern const FrClass TplCodeProc;       // TemplateCodeWanted
extern const FrClass TplLoadEquipmentProc;
extern const FrClass TplSaveEquipmentProc;
extern const FrClass TplCodeEquipmentProc;
