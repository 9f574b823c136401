// What guild capes are painted with. data/models/Capes.txt has a line for each file:
//
//     cloth   FILE              the cape itself, 256 x 128; its back is in the middle of the right half
//     border  FILE              the edge of that shape
//     trim    FILE SIGN ...     takes a colour of its own on the cloth
//     emblem  FILE SIGN ...     lies on the back, 128 x 128
//
// A sign is `disc X,Y RADIUS`, `ring X,Y RADIUS WIDTH` or `shape X,Y X,Y X,Y ...`, in pixels.
#pragma once

#include "ModelFile.h"

bool MakeCapes(const std::string& path, const Palette& palette, const Output& output);

// Where the cape's picture shows a place of the back, as z goes from the shoulders to the hem.
Vec2 PlaceOnCape(const Vec3& position);

// The same as parts of that picture, from parts of the back's width and height.
Vec2 PlaceOnDrape(float across, float down);
