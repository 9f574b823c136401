// Windows for whoever works on the game: all styles of text, and how far sounds carry.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass DlgDevTextProc;
extern const FrClass DlgDevSoundProc;
