// Everything that windows are built from.
#pragma once

#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlImg.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiCtlDropMenu.h"
#include "Ui/GameControls/UiCtlEdit.h"
#include "Ui/GameControls/UiCtlGroupHeader.h"
#include "Ui/GameControls/UiCtlList.h"
#include "Ui/GameControls/UiCtlProgress.h"
#include "Ui/GameControls/UiCtlStat.h"
#include "Ui/GameControls/UiCtlText.h"
#include "Ui/GameControls/UiSkin.h"
#include "Ui/GameControls/UiTip.h"
