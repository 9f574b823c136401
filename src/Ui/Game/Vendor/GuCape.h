// Where whoever leads a guild chooses the cape that its members wear.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GuCapeProc;
