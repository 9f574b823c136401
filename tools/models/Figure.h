// Models as pictures, for cards and books: standing in a pose, before nothing.
#pragma once

#include "Describe.h"

// A line of data/figures.txt:
//
//     NAME MODEL MOVE TURN HEIGHT [COLOR>COLOR ...]     the pose is the first of that movement
//
// HEIGHT is that of the model in pixels, TURN how far it looks aside, in degrees. Colours take the place of others.
struct Figure
{
    std::string name;
    const Description* model;
    const Move* move;
    float turn;
    float height;
    std::vector<std::pair<Color, Color>> colors;
};

// Says what is wrong, and where, and answers false.
bool ReadFigures(const std::string& path, const Palette& palette, const std::vector<Description>& models,
                 std::vector<Figure>& figures);

struct FigureImage
{
    uint32_t width = 0, height = 0;
    std::vector<uint32_t> pixels;     // ARGB
};

// The feet stand in the middle of the lower edge, with some room below.
FigureImage PaintFigure(const Figure& figure, const Palette& palette);
