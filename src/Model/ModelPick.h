// What a ray meets of a model. It is the same on all machines, whether they draw far models whole or as pictures, and however
// soon a model has faded in.
#pragma once

#include "Graphics/Core/GrBound.h"
#include "Model/ModelApi.h"

// Whether a picture may stand for it at this distance from the eye.
bool ModelIsFar(HModel model);

// Its surface as it was last animated, with all that hangs on it. As GrModelIntersectRay.
bool ModelIntersectSurface(HModel model, const Vec3& origin, const Vec3& direction, float spread, float& distance);

// Around this surface, with room for all that it can play: so it is known without a look at its bones.
GrSphere ModelGetSurfaceSphere(HModel model);
