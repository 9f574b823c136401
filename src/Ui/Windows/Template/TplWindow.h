// The windows of skill templates: files in which players keep skills with their attributes, and the codes that they hand on.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass TplLoadProc;       // the parameter is the event TemplateLoadWanted
extern const FrClass TplSaveProc;       // TemplateSaveWanted
extern const FrClass TplManageProc;     // renames and deletes
extern const FrClass TplCodeProc;       // TemplateCodeWanted
