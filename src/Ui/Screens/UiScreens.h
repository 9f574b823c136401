// All screens of the client. One at a time is a child of the game controller (UiGame.h), which hears what they tell.
#pragma once

#include "Ui/Screens/Account/ActConciseOffer.h"
#include "Ui/Screens/Account/ActCreate.h"
#include "Ui/Screens/Account/ActEdit.h"
#include "Ui/Screens/Account/ActFrLogin.h"
#include "Ui/Screens/Character/UiPregame.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/LdFrame.h"
#include "Ui/Screens/UiReconnect.h"
