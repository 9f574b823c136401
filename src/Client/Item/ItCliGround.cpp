// Not built yet.
#include "Client/Item/ItCli.h"
