// People who come as a crowd are dressed in several frames, the nearest first.
#pragma once

#include "Model/CpsApi.h"

void CompositeSetMiddle(const Vec3& place);                    // where whoever looks at them stands
bool CompositePlayerIsDressed(HCompositePlayer composite);     // or its turn is still to come
