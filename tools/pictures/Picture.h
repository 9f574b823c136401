// Pictures as data/pictures describes them, and how they look at any point.
//
//     134705  Button  32x32 framed   box 2 r5 steel + shine + edge 2 r5 brass + shadow 3
//
// A line has a file id, or - for what only other pictures use, a name, a size, how the picture is used (framed, strip, or
// cells with their size), whether its light is "added", what lies below multiplied and "doubled", or the file small but its
// edges coarse ("blocks"), then its layers with + between them, the lowest first, and | between cells. A layer is one of
//
//     box INSET or X0,Y0,X1,Y1    a filled box
//     edge INSET                  the line along the inside of such a box
//     hollow INSET                the shade that falls into such a box from its edges
//     halo INSET                  a soft light along them
//     mist INSET                  a box whose edges fade outward
//     line, curve X,Y ...         through points, with corners or without
//     shape, blob X,Y ...         what such a line encloses
//     coast X,Y ...               land as maps show it: with a dark edge, and shallow water around. LAND>WATER
//     dot, ring X,Y,R[,FROM,TO]   a disc, a circle, or a part of one, clockwise from above
//     glow X,Y,R                  a soft light
//     glyph C X,Y,HEIGHT          a character
//     land SEED                   hills that pale with distance: the colour of the sky, then that of the ground
//     figure NAME X,Y,HEIGHT      somebody from data/figures.txt, whose feet are there
//     shine [STRENGTH]            the light from above on the layers so far
//     rim WIDTH, shadow SIZE      around and below all layers, wherever it stands
//     NAME                        an earlier picture, in the middle of this one, or in: in X0,Y0,X1,Y1
//
// followed by what it needs of: r4 round corners, w2 the width of lines, s3 the size of soft edges, b3 a bevel, and a
// colour. This is a name of the palette, or "ink", which the user of a part chooses: red*0.8 is darker, red/0.5 lets
// half of what lies below through, red>blue runs from above to below. Pictures take "turn DEGREES", "flip", "fold" (into
// all four corners), "scatter COUNT" (so many, as large as they are, all over the round that fits into their box), and the
// states "sunken", "lit" and "grey". Units are pixels of the picture that says them.
//
// "each A B C : LAYERS" stands for a cell for each word, which takes the place of @.
#pragma once

#include "Bitmap.h"
#include "Color.h"
#include "Land.h"
#include "Outline.h"

#include <memory>
#include <optional>

struct Size
{
    uint32_t width = 0, height = 0;
    bool operator==(const Size&) const = default;
};

enum class Fit
{
    WHOLE,
    FRAMED,     // cut in thirds, of which the middle ones are stretched
    STRIP,      // stretched in its length only
    CELLS
};

struct Paint
{
    Color color;
    bool isInk = false;
    float brightness = 1;
};

struct Picture;

struct Layer
{
    enum Kind
    {
        BOX,
        EDGE,
        HOLLOW,
        HALO,
        MIST,
        LINE,
        CURVE,
        SHAPE,
        BLOB,
        COAST,
        DOT,
        RING,
        GLOW,
        GLYPH,
        LAND,
        FIGURE,
        SHINE,
        RIM,
        SHADOW,
        PICTURE
    };
    Kind kind;
    std::vector<float> numbers;
    float round = 0;
    float width = 1;
    float soft = 3;
    float bevel = 0;
    std::optional<Paint> paint, below;     // the second one: at the lower end

    Box box;     // what the numbers mean, or the bounds
    Path path;
    Arc arc;
    Land land;
    std::shared_ptr<const Bitmap> figure;

    const Picture* picture = nullptr;
    uint32_t scattered = 0;     // so many; 0: it fills its box
    float turn = 0;
    bool isFlipped = false, isFolded = false, isSunken = false, isLit = false, isGrey = false;
};
using Cell = std::vector<Layer>;

struct Picture
{
    uint32_t id = 0;     // 0: only others use it
    std::string name;
    Size size;
    Fit fit = Fit::WHOLE;
    bool hasBlocks = false;
    Size cell;     // the size itself when there is only one
    std::vector<Cell> cells;
};

class PictureBook
{
public:
    PictureBook(const Palette& palette, std::string font, std::string figures)
        : m_palette(palette), m_font(std::move(font)), m_figures(std::move(figures))
    {
    }

    // Throws std::runtime_error, which tells the place.
    void Load(const std::string& path);
    const std::vector<std::unique_ptr<Picture>>& Pictures() const { return m_pictures; }

private:
    class LineReader;
    void CheckUnique(const Picture& picture) const;

    const Palette& m_palette;
    std::string m_font;
    std::string m_figures;     // the folder
    std::vector<std::unique_ptr<Picture>> m_pictures;
};

// The colour at a point of a cell.
Color PaintPoint(const Cell& cell, Size size, Point at);
