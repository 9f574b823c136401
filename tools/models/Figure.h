// People as pictures, for cards and books: standing in a pose, before nothing.
#pragma once

#include "Shape.h"

// A line of data/figures.txt:
//
//     NAME MODEL MOVE TURN HEIGHT [PART ...] [cloth>COLOR] [locks>COLOR]     the pose is the first of that movement
//
// HEIGHT is that of the model in pixels, TURN how far it looks aside, in degrees. Whoever is put together from parts (see
// Describe.h) says which, and the colours of what people choose them for.
struct Figure
{
    std::string name;
    const Description* model;
    const Move* move;
    float turn;
    float height;
    Part body;
};

// Says what is wrong, and where, and answers false.
bool ReadFigures(const std::string& path, const Palette& palette, const std::vector<Description>& models,
                 std::vector<Figure>& figures);

// The feet stand in the middle of the lower edge, with some room below.
Picture PaintFigure(const Figure& figure, const Palette& palette);
