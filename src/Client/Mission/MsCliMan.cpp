// Not built yet.
#include "Client/Mission/MsCli.h"
