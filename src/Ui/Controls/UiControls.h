// Everything that windows are built from.
#pragma once

#include "Engine/Controls/CtlDef.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlStat.h"
#include "Ui/Controls/UiCtlText.h"
#include "Ui/Controls/UiSkin.h"
#include "Ui/Controls/UiTip.h"
