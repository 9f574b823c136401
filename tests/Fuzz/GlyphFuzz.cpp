#include "Fuzz/Fuzz.h"

#include "Fuzz/FuzzScreen.h"
#include "Graphics/Core/GrFont.h"
#include "Support/TestRoot.h"

// The input is a file of glyphs. A font reads it, and finds by it how dark edges are. Then a line is built, whole and
// cut, with an effect that the input's length chooses.
void FuzzOne(std::span<const uint8_t> input)
{
    constexpr std::u16string_view LINE = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]^_`abcdefgh";
    constexpr uint32_t EFFECTS[] = {0,
                                    FNT_EFFECT_WIDE,
                                    FNT_EFFECT_INVERTED,
                                    FNT_EFFECT_OUTLINE,
                                    FNT_EFFECT_SHADOW,
                                    FNT_EFFECT_SHADOW_ABOVE,
                                    FNT_EFFECT_GLOW,
                                    GR_FONT_MARKS,
                                    GR_FONT_STRIKE,
                                    GR_FONT_UNDERLINE};
    static FuzzScreen& screen = *new FuzzScreen;
    static const TestRoot root;
    root.Write("glyphs", {input.begin(), input.end()});

    const HGrFont font = GrFontCreate(true, {18, 21});
    GrFontAddRange(font, u'A', u'h', u"C:\\glyphs");
    const uint32_t effects = EFFECTS[input.size() % std::size(EFFECTS)];
    for (const Rect& clip : {Rect{0, 0, 10000, 100}, Rect{30, 5, 95, 17}})
        if (const HGrModel model = GrFontBuildModel(font, LINE, 21, {0, 0}, clip, 0xFFC0A080, effects))
            HandleClose(model);
    HandleClose(font);
    GrDeviceEndFrame(screen.device);
    screen.recorder.Take();
}
