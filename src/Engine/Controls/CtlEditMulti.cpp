// Not built yet.
#include "Engine/Controls/CtlEdit.h"
