// What models cost besides the triangles that they show, for whoever decides how many of them there can be.
#pragma once

#include "Model/ModelApi.h"

// To have it, to move it, and to look through its meshes for what a ray meets: as triangles that take as long.
uint32_t ModelGetWork(HModel model);

// Whether there is little room left for others, who would be shown as prisms: models that nobody sees can go then.
bool ModelIsRoomShort();
