// Not built yet.
#include "AgentView/AvApi.h"
