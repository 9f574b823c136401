// Draws the client's fonts from a font file of the system:
//
//     font archive FONTS HEIGHT FOLDER ID [IDEOGRAPHS]
//                                            a font for the archive: a file for each range of characters that it has
//                                            some of. Their names are file ids: ID for the first range, and so on.
//                                            Of ideographs it has those whose numbers the file IDEOGRAPHS lists, or all
//     font builtin FONTS OUT                 the font that is built into the client, as numbers for its source
//
// FONTS are one or more files with commas between them: a character comes from the first that has it. FILE:N is the
// font N of a collection; of one that has bitmaps, only these are used. HEIGHT is that of the cell in pixels.

#include "GlyphWriter.h"

#include "Graphics/Image/Font/FntHash.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <set>
#include <string>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H

namespace
{
constexpr ImgSize BUILTIN_CELL = {18, 21};
constexpr uint32_t MOST_WIDTH = 128;     // that a stream can hold

struct Range
{
    uint32_t first, end;
};

// The characters that a font's files hold, as the client asks for them.
constexpr Range ARCHIVE_RANGES[] = {{33, 127},      {161, 255},     {256, 384},     {913, 1120},    {8208, 9835},
                                    {12288, 12320}, {12353, 12544}, {12549, 12586}, {12593, 12687}, {44032, 55204},
                                    {19968, 40870}, {63744, 64107}, {65281, 65511}};

// The letters that decide how large a font is drawn in its cell, so that all its ranges fit and agree: those of the
// languages that the client speaks. Others are drawn smaller where they don't fit.
const std::vector<Range> ARCHIVE_LETTERS = {
    {u'!', u'~' + 1}, {u'¡', u'ÿ' + 1}, {u'Œ', u'œ' + 1}, {u'Ÿ', u'Ÿ' + 1},                       // French
    {u'Ą', u'ć' + 1}, {u'Ę', u'ę' + 1}, {u'Ł', u'ń' + 1}, {u'Ś', u'ś' + 1}, {u'Ź', u'ż' + 1},     // Polish
    {u'Ё', u'Ё' + 1}, {u'А', u'я' + 1}, {u'ё', u'ё' + 1},                                         // Russian
};
const std::vector<Range> BUILTIN_LETTERS = {{u'!', u'~' + 1}};

// Characters of East Asia begin here. They have so many strokes that they are drawn at this size where the cell allows
// it, even if its letters are smaller.
constexpr uint32_t FIRST_EAST_ASIAN = 12288;
constexpr int EAST_ASIAN_SIZE = 13;
constexpr uint32_t FIRST_IDEOGRAPH = 19968;
constexpr uint32_t FIRST_WIDE_SIGN = 65281;

// The characters that the client places by their shape.
bool IsLetter(uint32_t code)
{
    return (code >= 65 && code <= 90) || (code >= 97 && code <= 122) || (code >= 192 && code <= 383);
}

[[noreturn]] void Fail(const std::string& what)
{
    std::fprintf(stderr, "font: %s\n", what.c_str());
    std::exit(1);
}

// How the client shows full coverage. In fonts of the archive it takes the level that most ink has for the text's colour
// and brightens those above it, so theirs is the last but one.
enum FullLevel : uint8_t
{
    ARCHIVE_LEVEL = 14,
    BUILTIN_LEVEL = 15
};

// The nearest level, up to the full one.
uint8_t FindLevel(int coverage, FullLevel full)
{
    const uint8_t* nearest =
        std::min_element(FntRleLevelTable, FntRleLevelTable + full + 1,
                         [&](uint8_t a, uint8_t b) { return std::abs(a - coverage) < std::abs(b - coverage); });
    return static_cast<uint8_t>(nearest - FntRleLevelTable);
}

class Font
{
public:
    Font(const std::string& paths, ImgSize cell, FullLevel fullLevel, const std::vector<Range>& letters,
         int rowsAbove = 0)
        : m_width(static_cast<int>(cell.width)), m_height(static_cast<int>(cell.height)), m_fullLevel(fullLevel)
    {
        if (FT_Init_FreeType(&m_library))
            Fail("FreeType does not start");
        // Stems shall fill whole columns. Later versions leave out the instructions of a font that care for that.
        FT_UInt version = 35;
        FT_Property_Set(m_library, "truetype", "interpreter-version", &version);
        for (size_t start = 0, end; start <= paths.size(); start = end + 1)
        {
            end = std::min(paths.find(',', start), paths.size());
            const std::string path = paths.substr(start, end - start);
            const size_t colon = path.find(':');
            const int number = colon < path.size() ? std::atoi(path.c_str() + colon + 1) : 0;
            FT_Face face;
            if (FT_New_Face(m_library, path.substr(0, colon).c_str(), number, &face))
                Fail("cannot read " + path);
            m_faces.push_back(face);
        }
        FitIntoCell(letters, rowsAbove);
    }
    ~Font() { FT_Done_FreeType(m_library); }
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    bool HasSomeOf(const Range& range)
    {
        for (uint32_t code = range.first; code < range.end; ++code)
            for (const FT_Face face : m_faces)
                if (FT_Get_Char_Index(face, code))
                    return true;
        return false;
    }

    // Without a width for characters that no font has.
    GlyphBitmap Draw(uint32_t code)
    {
        // Marks that are larger than letters are drawn smaller.
        int size = code < FIRST_EAST_ASIAN ? m_size : std::max(m_size, std::min(m_height, EAST_ASIAN_SIZE));
        FT_GlyphSlot slot = Load(code, size);
        while (slot && !Fits(slot) && --size > 0)
            slot = Load(code, size);
        if (!slot)
            return {.width = 0};

        const FT_Bitmap& image = slot->bitmap;
        const int advance = Advance(slot), left = std::min(0, slot->bitmap_left);
        const int right = std::max({advance, slot->bitmap_left + static_cast<int>(image.width), left + 1});
        GlyphBitmap glyph;
        glyph.top = static_cast<uint32_t>(image.rows ? TopOf(slot) : 0);
        glyph.width = static_cast<uint32_t>(right - left);
        const bool isHard = image.pixel_mode == FT_PIXEL_MODE_MONO;
        glyph.height =
            IsLetter(code) || isHard ? static_cast<uint32_t>(m_height) + 1 - glyph.top : std::max(image.rows, 1u);
        glyph.levels.assign(size_t{glyph.width} * glyph.height, 0);
        for (uint32_t y = 0; y < image.rows; ++y)
            for (uint32_t x = 0; x < image.width; ++x)
                glyph.levels[y * glyph.width + static_cast<uint32_t>(slot->bitmap_left - left) + x] =
                    LevelOf(CoverageAt(image, x, y));
        if (IsLetter(code))
            AddRoom(glyph, -left, advance);
        else if (isHard)
            // The client learns from soft ink how to draw outlines. Bitmaps have it in that row, too.
            glyph.levels[glyph.levels.size() - glyph.width] = static_cast<uint8_t>(m_fullLevel - 1);
        return glyph;
    }

private:
    static int Advance(FT_GlyphSlot slot) { return static_cast<int>((slot->advance.x + 32) / 64); }

    // The client sets letters as near to each other as their ink allows. A last row, which lies below the cell and is
    // never seen, has ink for the room that the font wants around them.
    void AddRoom(GlyphBitmap& glyph, int start, int advance) const
    {
        const int width = advance - static_cast<int>(FntLetterGap(static_cast<uint32_t>(m_height)));
        std::fill_n(glyph.levels.end() - glyph.width + start, std::max(width, 0), 15);
    }

    static uint8_t CoverageAt(const FT_Bitmap& image, uint32_t x, uint32_t y)
    {
        const uint8_t* row = image.buffer + static_cast<int>(y) * image.pitch;
        if (image.pixel_mode == FT_PIXEL_MODE_MONO)
            return row[x / 8] & 0x80 >> x % 8 ? 255 : 0;
        return row[x];
    }

    uint8_t LevelOf(uint8_t coverage) const
    {
        return FindLevel(coverage * FntRleLevelTable[m_fullLevel] / 255, m_fullLevel);
    }

    // Some bitmaps stand badly in a line: kana and wide signs a row below the ideographs around them, full stops and commas
    // as far from the word that they end as from the next, and the dot between names at the first of them.
    static void PlaceBitmap(FT_GlyphSlot slot, uint32_t code, int size)
    {
        if ((size == 13 || size == 14) && (code < FIRST_IDEOGRAPH || code >= FIRST_WIDE_SIGN))
            ++slot->bitmap_top;
        if (code == u'、' || code == u'。' || code == u'，')
            slot->bitmap_left = std::min(slot->bitmap_left, 1);
        if (code == u'・')
            slot->bitmap_left = (size - static_cast<int>(slot->bitmap.width)) / 2;
    }

    // Null for characters that no font has.
    FT_GlyphSlot Load(uint32_t code, int size)
    {
        for (const FT_Face face : m_faces)
            if (const FT_UInt index = FT_Get_Char_Index(face, code))
            {
                FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(size));
                if (FT_Load_Glyph(face, index, FT_LOAD_RENDER))
                    continue;
                if (face->glyph->bitmap.pixel_mode == FT_PIXEL_MODE_MONO)
                    PlaceBitmap(face->glyph, code, size);
                else if (FT_HAS_FIXED_SIZES(face))
                    continue;
                return face->glyph;
            }
        return nullptr;
    }

    // The row of the cell in which a character begins. Bitmaps can't be drawn smaller, so one that stands too high or too
    // low is moved into the cell.
    int TopOf(FT_GlyphSlot slot) const
    {
        const int top = m_baseline - slot->bitmap_top;
        const int lowest = m_height - static_cast<int>(slot->bitmap.rows);
        return slot->bitmap.pixel_mode == FT_PIXEL_MODE_MONO ? std::max(0, std::min(top, lowest)) : top;
    }

    bool Fits(FT_GlyphSlot slot) const
    {
        const int top = TopOf(slot);
        const int width = std::max(slot->bitmap_left + static_cast<int>(slot->bitmap.width), Advance(slot));
        return top >= 0 && top + static_cast<int>(slot->bitmap.rows) <= m_height && width <= m_width;
    }

    // Finds the largest size at which no letter is cut, with so many rows left empty above all of them.
    void FitIntoCell(const std::vector<Range>& letters, int rowsAbove)
    {
        for (m_size = m_height; m_size > 0; --m_size)
        {
            m_baseline = 0;
            std::vector<uint32_t> codes;
            for (const Range& range : letters)
                for (uint32_t code = range.first; code < range.end; ++code)
                    if (const FT_GlyphSlot slot = Load(code, m_size))
                    {
                        m_baseline = std::max(m_baseline, slot->bitmap_top + rowsAbove);
                        codes.push_back(code);
                    }
            if (std::all_of(codes.begin(), codes.end(), [&](uint32_t code) { return Fits(Load(code, m_size)); }))
                return;
        }
        Fail("the cell is too small");
    }

    FT_Library m_library = nullptr;
    std::vector<FT_Face> m_faces;
    int m_width;
    int m_height;
    FullLevel m_fullLevel;
    int m_size = 0;
    int m_baseline = 0;     // rows of the cell above it
};

// The level that most ink has, among those that half of it reaches: what the client takes for the text's colour.
uint8_t FindUsualLevel(const std::vector<GlyphBitmap>& glyphs)
{
    size_t counts[ARCHIVE_LEVEL + 1] = {}, all = 0;
    for (const GlyphBitmap& glyph : glyphs)
        for (const uint8_t level : glyph.levels)
            if (level > 0 && level <= ARCHIVE_LEVEL)
            {
                ++counts[level];
                ++all;
            }
    uint8_t median = 1;
    for (size_t passed = counts[1]; passed <= all / 2 && median < ARCHIVE_LEVEL; passed += counts[median])
        ++median;
    return static_cast<uint8_t>(std::max_element(counts + median, std::end(counts)) - counts);
}

// Small signs of many strokes have hardly any full ink. The client has one measure for all ranges of a font, so with such
// a range every text would become brighter. They are drawn stronger until most of their ink is full, too.
void Strengthen(std::vector<GlyphBitmap>& glyphs)
{
    const uint8_t usual = FindUsualLevel(glyphs);
    uint8_t stronger[std::size(FntRleLevelTable)];
    for (uint8_t level = 0; level < std::size(stronger); ++level)
        stronger[level] =
            level && level < ARCHIVE_LEVEL
                ? FindLevel(FntRleLevelTable[level] * FntRleLevelTable[ARCHIVE_LEVEL] / FntRleLevelTable[usual],
                            ARCHIVE_LEVEL)
                : level;
    for (GlyphBitmap& glyph : glyphs)
        for (uint8_t& level : glyph.levels)
            level = stronger[level];
}

std::vector<GlyphBitmap> DrawRange(Font& font, const Range& range, const std::set<uint32_t>& ideographs = {})
{
    const bool hasAll = ideographs.empty() || range.first != FIRST_IDEOGRAPH;
    std::vector<GlyphBitmap> glyphs;
    for (uint32_t code = range.first; code < range.end; ++code)
        glyphs.push_back(hasAll || ideographs.contains(code) ? font.Draw(code) : GlyphBitmap());
    return glyphs;
}

// An empty box stands for characters that no font has. Players could fill a line with what nobody sees: what they write behind it
// would look like a notice of the game.
GlyphBitmap DrawBox(Font& font)
{
    GlyphBitmap box = font.Draw(u'0');     // as large as that
    for (uint32_t y = 0; y < box.height; ++y)
        for (uint32_t x = 0; x < box.width; ++x)
        {
            const bool isInside = x > 0 && x + 1 < box.width;     // of the room around it
            const bool isEdge = y == 0 || y + 1 == box.height || x == 1 || x + 2 == box.width;
            box.levels[y * box.width + x] = isInside && isEdge ? ARCHIVE_LEVEL : 0;
        }
    return box;
}

std::set<uint32_t> ReadNumbers(const char* path)
{
    std::ifstream file(path);
    const std::set<uint32_t> numbers(std::istream_iterator<uint32_t>(file), {});
    if (numbers.empty() || !file.eof())
        Fail(std::string("cannot read ") + path);
    return numbers;
}

std::vector<uint8_t> Write(const std::vector<GlyphBitmap>& glyphs)
{
    GlyphWriter writer;
    for (const GlyphBitmap& glyph : glyphs)
        writer.Write(glyph);
    return writer.Bytes();
}

void Save(const std::string& path, const void* bytes, size_t count)
{
    FILE* out = std::fopen(path.c_str(), "wb");
    if (!out || std::fwrite(bytes, 1, count, out) != count || std::fclose(out))
        Fail("cannot write " + path);
}

void SaveArchiveFont(const char* fonts, uint32_t height, const std::string& folder, uint32_t firstFile,
                     const std::set<uint32_t>& ideographs)
{
    Font font(fonts, {MOST_WIDTH, height}, ARCHIVE_LEVEL, ARCHIVE_LETTERS);
    const GlyphBitmap box = DrawBox(font);
    for (uint32_t i = 0; i < std::size(ARCHIVE_RANGES); ++i)
        if (font.HasSomeOf(ARCHIVE_RANGES[i]))
        {
            std::vector<GlyphBitmap> glyphs = DrawRange(font, ARCHIVE_RANGES[i], ideographs);
            Strengthen(glyphs);
            for (GlyphBitmap& glyph : glyphs)
                if (!glyph.width)
                    glyph = box;
            const std::vector<uint8_t> bytes = Write(glyphs);
            Save(folder + "/" + std::to_string(firstFile + i), bytes.data(), bytes.size());
        }
}

void SaveBuiltinFont(const char* fonts, const char* path)
{
    constexpr int ROWS_ABOVE = 1;     // for the outlines of tall letters; other fonts have accents there
    Font font(fonts, BUILTIN_CELL, BUILTIN_LEVEL, BUILTIN_LETTERS, ROWS_ABOVE);
    std::string text;
    size_t count = 0;
    for (const uint8_t byte : Write(DrawRange(font, BUILTIN_LETTERS[0])))
        text += std::to_string(byte) + (++count % 20 ? ", " : ",\n");
    Save(path, text.data(), text.size());
}
}

int main(int argc, char** argv)
{
    if ((argc == 6 || argc == 7) && std::strcmp(argv[1], "archive") == 0)
        SaveArchiveFont(argv[2], static_cast<uint32_t>(std::atoi(argv[3])), argv[4],
                        static_cast<uint32_t>(std::atoi(argv[5])),
                        argc == 7 ? ReadNumbers(argv[6]) : std::set<uint32_t>());
    else if (argc == 4 && std::strcmp(argv[1], "builtin") == 0)
        SaveBuiltinFont(argv[2], argv[3]);
    else
        Fail("archive FONTS HEIGHT FOLDER ID [IDEOGRAPHS], or builtin FONTS OUT");
}
