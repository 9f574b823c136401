// Not built yet.
#include "Engine/Agent/Agent.h"
