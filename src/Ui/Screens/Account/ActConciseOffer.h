// Asks once whether skills shall be described in short or in full, and shows both.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass ActConciseOfferProc;
