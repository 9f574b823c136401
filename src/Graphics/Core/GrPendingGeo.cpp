// Functions whose code is still to come: the module that gets it takes its lines out of here.
#include "Graphics/Core/grint.h"

// As long as there are no fonts, they need no upkeep.
void GrFontFrameUpdate()
{
}
