// Not built yet.
#include "Model/MdlInt.h"

void MdlPoseBones(MdlInstance&, float)
{
}
