// Makes and ends the tags over agents as the game tells of them. A class of the view, between its controls and its windows.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmTagsProc;
