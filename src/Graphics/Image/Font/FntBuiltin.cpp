#include "Graphics/Image/Font/FntBuiltin.h"

namespace
{
// Drawn by tools/font from DejaVu Serif.
constexpr uint8_t GLYPHS[] = {
#include "Graphics/Image/Font/FntBuiltin.inc"
};
}

FntBuiltinDesc FntBuiltinGetDesc()
{
    return {u'!', GLYPHS, {18, 21}};
}
