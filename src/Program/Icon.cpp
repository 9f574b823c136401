// What task bars show of the client, which for Windows is part of Ky.rc.
#include "Base/rtl/Path.h"
#include "Win/WindowInt.h"

// Blue, green, red and alpha of each pixel.
asm(".pushsection .rodata\n"
    ".balign 4\n"
    "programIcon: .incbin \"" KY_ICON "\"\n"
    ".popsection");
extern const uint32_t PROGRAM_ICON[WIN_ICON_SIDE * WIN_ICON_SIDE] asm("programIcon");

namespace
{
[[maybe_unused]] const bool s_isKnown = []
{
    g_winProgram = {AppGetProductName(), PROGRAM_ICON};
    return true;
}();
}
