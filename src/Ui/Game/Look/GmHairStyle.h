// The stylist: the own character's hair, face, skin and size, tried on before they are paid.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmHairStyleProc;
