#include "Graphics/Image/Font/FntBuiltin.h"
#include "Graphics/Image/Font/FntColor.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Graphics/Image/Font/FntGeo.h"
#include "Support/Figure.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string_view>

namespace
{
constexpr std::string_view LINES[] = {
    "The quick brown fox jumps over the lazy dog.",
    "Party search: 4 players want to leave for the northern wall",
    "[Trade] WTS 250 planks, 3 gems; 12:45",
    "Health 480 / 480   Energy 25 / 25",
    "Quest accepted",
};

// Builds lines as the client does: placed, rendered band by band, coloured into a texture, shown by quads.
class Ours
{
public:
    Ours() : m_font(FntBuiltinGetDesc())
    {
        FntGlyphTableSetSize(m_table, 128);
        uint16_t code = m_font.firstCodePoint;
        for (uint32_t offset = 0; offset < m_font.glyphs.size(); ++code)
        {
            FntGlyph glyph = {};
            const size_t length = FntGlyphMeasureStream(glyph, m_font.glyphs, offset, 0);
            FntGlyphSetProfile(glyph, m_font.glyphs, m_font.cell, 127, std::isalpha(code));
            FntGlyphTableInsert(m_table, code, glyph);
            offset += static_cast<uint32_t>(length);
        }
    }

    void Build(std::string_view line)
    {
        struct Placed
        {
            const FntGlyph* glyph;
            uint32_t x;
        };
        static Placed s_placed[128];
        size_t count = 0;
        FntPen pen;
        uint32_t width = 0;
        for (const char c : line)
        {
            const FntGlyph* glyph = FntGlyphTableFind(m_table, static_cast<uint16_t>(c));
            if (!glyph)
            {
                width = FntPenAdvanceBlank(pen, 6) + 6;
                continue;
            }
            s_placed[count++] = {glyph, FntPenPlace(pen, glyph->profile, 0, false)};
            width = FntPenCommit(pen, glyph->profile, glyph->profile.isShaped);
        }

        const ImgSize text = {width, m_font.cell.height};
        FntBandInit(m_band, 21, {0, 0}, {0, 0, 2000, 100}, text);
        const FntBandTextures textures = FntBandLayout(m_band);
        m_texture.resize(size_t{textures.lastSize.width} * textures.lastSize.height);
        uint8_t* levels[] = {reinterpret_cast<uint8_t*>(m_texture.data())};
        const uint32_t* colors = FntColorGet(IMG_ARGB_4444, 0xFFF0F0F0, {0, 255, 255, 255});
        FntBandRect rect;
        uint32_t bands = 0;
        for (; FntBandGetRect(m_band, bands, rect); ++bands)
        {
            uint8_t* coverages = FntBandClear(m_band, rect.buffer);
            for (size_t i = 0; i < count; ++i)
            {
                const auto x = static_cast<int32_t>(s_placed[i].x);
                FntGlyphDraw(*s_placed[i].glyph, coverages, m_font.glyphs, rect.buffer.width,
                             {rect.window.x0 - x, rect.window.y0, rect.window.x1 - x, rect.window.y1});
            }
            FontConvert({levels, textures.lastSize.width, FntBandGetSlot(m_band, bands).at, 2}, &coverages, rect.buffer,
                        1, 0, colors);
        }
        FntGeoBuild(m_quads, {0, 0, 0}, {0, 0, 2000, 100}, 21, text, m_band, bands);
        Keep(m_texture[0]);
    }

private:
    FntBuiltinDesc m_font;
    FntGlyphTable m_table;
    FntBand m_band;
    FntQuads m_quads;
    std::vector<uint16_t> m_texture;
};

// Renders the glyphs of lines into one bitmap each.
class FreeType
{
public:
    FreeType()
    {
        if (FT_Init_FreeType(&m_library) ||
            FT_New_Face(m_library, "/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf", 0, &m_face))
        {
            std::fprintf(stderr, "The benchmark needs the DejaVu fonts\n");
            std::exit(1);
        }
        FT_Set_Pixel_Sizes(m_face, 0, 17);
    }
    ~FreeType() { FT_Done_FreeType(m_library); }

    void Render(std::string_view line)
    {
        std::memset(m_bitmap, 0, sizeof(m_bitmap));
        FT_Pos x = 0;
        for (const char c : line)
        {
            FT_Load_Char(m_face, static_cast<FT_ULong>(c), FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT);
            const FT_GlyphSlot glyph = m_face->glyph;
            const int top = 18 - glyph->bitmap_top;
            for (int y = 0; y < static_cast<int>(glyph->bitmap.rows); ++y)
                std::memcpy(m_bitmap[top + y] + x / 64 + std::max(glyph->bitmap_left, 0),
                            glyph->bitmap.buffer + y * glyph->bitmap.pitch, glyph->bitmap.width);
            x += glyph->advance.x;
        }
        Keep(m_bitmap[0][0]);
    }

private:
    FT_Library m_library;
    FT_Face m_face;
    uint8_t m_bitmap[32][2048];
};
}

BENCH(FontLines)
{
    Ours ours;
    FreeType rival;
    CompareSpeed(
        "lines of text as textures beside FreeType", 5,
        [&]
        {
            for (const std::string_view line : LINES)
                ours.Build(line);
        },
        [&]
        {
            for (const std::string_view line : LINES)
                rival.Render(line);
        });
    FntColorFlush(true);
}
