// The whole frame system, for whoever writes windows and controls. A window is written like this:
//
//     constexpr FrChild CHILDREN[] = {
//         {AMOUNT, u"Amount", &GmGoldEditProc},
//         {GIVE, u"Give", &UiCtlBtnProc, CTL_BTN_ART, TEXT_GIVE},
//     };
//     class GmAlms : public CtlInstance
//     {
//     public:
//         void Create()
//         {
//             FrCreateChildren(Frame(), CHILDREN, u"GmAlms");     // the form places them by their names
//         }
//         void SetAmount(const GmGoldEdited& in) { m_amount = in.amount; }
//         void Give()
//         {
//             FrNotifyParent(Frame(), GmAlmsGiven{m_amount});
//             FrDestroy(Frame());
//         }
//
//     private:
//         uint32_t m_amount = 0;
//     };
//     constexpr FrRow<GmAlms> ROWS[] = {
//         FrOn<FrCreateMsg, &GmAlms::Create>,
//         FrFrom<AMOUNT, GmGoldEdited, &GmAlms::SetAmount>,
//         FrFrom<GIVE, CtlClicked, &GmAlms::Give>,
//     };
//     constinit const FrClass GmAlmsProc = {.rows = ROWS, .base = &CtlDefProc, .style = FR_STYLE_WINDOW};
//
// Children, subscriptions and timers end with the frame. Hold ids of frames, never pointers to objects of other classes.
#pragma once

#include "Events/GamePost.h"
#include "Ui/Frame/FrApi.h"
#include "Ui/Frame/FrContent.h"
#include "Ui/Frame/FrCursor.h"
#include "Ui/Frame/FrDrag.h"
#include "Ui/Frame/FrFade.h"
#include "Ui/Frame/FrForm.h"
#include "Ui/Frame/FrKey.h"
#include "Ui/Frame/FrLabel.h"
#include "Ui/Frame/FrLayout.h"
#include "Ui/Frame/FrMouse.h"
#include "Ui/Frame/FrRect.h"
#include "Ui/Frame/FrRelation.h"
#include "Ui/Frame/FrScreen.h"
#include "Ui/Frame/FrState.h"
#include "Ui/Frame/FrTimer.h"
#include "Ui/Frame/FrTip.h"
#include "Ui/Frame/Margins.h"
