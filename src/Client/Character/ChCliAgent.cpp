// Not built yet.
#include "Client/Character/ChCli.h"
