// Draws the pictures of the interface from their descriptions (Picture.h):
//
//     pictures DATA FONTS FOLDER [FILE [FIGURES]]       a file for each, named by its id
//     pictures -sheet DATA FONTS OUT [FILE [FIGURES]]   all of them on one picture (.tga, .jpg, ...)
//     pictures -source DATA FONTS OUT FILE              as C++ constants for a program, packed
//
// DATA is the folder that holds palette.txt and pictures/. FILE has the descriptions to take in place of those there; all
// may use what is in signs.txt. FIGURES is the folder with the figures that they show.

#include "Picture.h"

#include "Base/compress/CmpApi.h"
#include "Base/rtl/Array.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgAtex.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <set>
#include <span>
#include <sstream>
#include <stdexcept>
#include <thread>

namespace
{
class Canvas
{
public:
    explicit Canvas(Size size) : m_size(size), m_pixels(size_t{size.width} * size.height) {}

    const Size& GetSize() const { return m_size; }
    uint32_t& At(uint32_t x, uint32_t y) { return m_pixels[size_t{y} * m_size.width + x]; }
    uint32_t At(uint32_t x, uint32_t y) const { return m_pixels[size_t{y} * m_size.width + x]; }

    void Cut(uint32_t height) { m_size.height = std::min(height, m_size.height); }

    // The extension tells the format, as GrImageEncode knows it.
    void Save(const std::string& path, const std::string& extension) const
    {
        Array<uint8_t> bytes;
        const std::u16string name(extension.begin(), extension.end());
        Write(path, bytes,
              GrImageEncode(bytes, name.c_str(), View(extension.ends_with(".jpg") ? IMG_XRGB_8888 : IMG_ARGB_8888)));
    }

    // Blocks of the largest level, which the client's plain dialogs read.
    std::vector<uint8_t> PackedBlocks() const
    {
        const ImgView blocks = {
            GrImageAlloc(IMG_DXT1, {m_size.width, m_size.height}), nullptr, IMG_DXT1, {m_size.width, m_size.height}, 1};
        GrImageBlt(blocks, View(IMG_ARGB_8888));
        const std::span<const uint8_t> bytes(blocks.levels[0], m_pixels.size() / 2);
        std::vector<uint8_t> packed(bytes.size());
        packed.resize(CmpCompress(packed, bytes));
        GrImageFree(blocks.levels);
        return packed;
    }

    // In a quarter of the room, with all smaller levels.
    void SaveBlocks(const std::string& path) const
    {
        const ImgSize size = {m_size.width, m_size.height};
        const uint32_t count = GrImageCountLevels(size);
        const ImgView plain = {GrImageAlloc(IMG_ARGB_8888, size), nullptr, IMG_ARGB_8888, size, count};
        const ImgView blocks = {GrImageAlloc(IMG_DXT1, size), nullptr, IMG_DXT1, size, count};
        std::memcpy(plain.levels[0], m_pixels.data(), m_pixels.size() * sizeof m_pixels[0]);
        GrImageBuildMips(plain, 1, 0, GR_IMAGE_FILTER_CRISP);
        GrImageBlt(blocks, plain);
        Array<uint8_t> bytes;
        const bool isCoded = ImgAtexWrite(blocks, IMG_ATEX_MAGIC, bytes);
        GrImageFree(plain.levels);
        GrImageFree(blocks.levels);
        Write(path, bytes, isCoded);
    }

private:
    ImgView View(ImgPixelFormat format) const
    {
        m_level = reinterpret_cast<uint8_t*>(const_cast<uint32_t*>(m_pixels.data()));
        return {&m_level, nullptr, format, {m_size.width, m_size.height}, 1};
    }

    static void Write(const std::string& path, const Array<uint8_t>& bytes, bool isCoded)
    {
        std::ofstream out(path, std::ios::binary);
        if (!isCoded ||
            !out.write(reinterpret_cast<const char*>(bytes.Data()), static_cast<std::streamsize>(bytes.Count()))
                 .flush())
            throw std::runtime_error(path + " can't be written");
    }

    Size m_size;
    std::vector<uint32_t> m_pixels;
    mutable uint8_t* m_level = nullptr;     // for views
};

Canvas Draw(const Picture& picture)
{
    Canvas canvas(picture.size);
    const uint32_t columns = picture.size.width / picture.cell.width;
    for (uint32_t i = 0; i < picture.cells.size(); ++i)
        for (uint32_t y = 0; y < picture.cell.height; ++y)
            for (uint32_t x = 0; x < picture.cell.width; ++x)
                canvas.At(i % columns * picture.cell.width + x, i / columns * picture.cell.height + y) =
                    ToArgb(PaintPoint(picture.cells[i], picture.cell,
                                      {static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f}));
    return canvas;
}

// The pixels that show when the middle third of a side is stretched.
struct Middle
{
    explicit Middle(uint32_t side) : first(side / 3), last((2 * side + 2) / 3 - 1) {}
    uint32_t first, last;
};

// Nobody sees the colour of what is empty, nor the last bit of any.
bool LookAlike(uint32_t a, uint32_t b)
{
    const auto differs = [=](int shift)
    { return std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF)) > 1; };
    return !differs(24) && (a >> 24 < 2 || (!differs(16) && !differs(8) && !differs(0)));
}

// What is stretched must not change in that direction. Answers what is wrong.
std::string CheckFrame(const Picture& picture, const Canvas& canvas)
{
    const Middle columns(picture.size.width), rows(picture.size.height);
    for (uint32_t y = 0; y < picture.size.height; ++y)
        for (uint32_t x = columns.first; x < columns.last; ++x)
            if (!LookAlike(canvas.At(x, y), canvas.At(x + 1, y)))
                return "the middle third changes along row " + std::to_string(y);
    if (picture.fit == Fit::STRIP)
        return {};
    for (uint32_t x = 0; x < picture.size.width; ++x)
        for (uint32_t y = rows.first; y < rows.last; ++y)
            if (!LookAlike(canvas.At(x, y), canvas.At(x, y + 1)))
                return "the middle third changes along column " + std::to_string(x);
    return {};
}

// Where a pixel of a stretched picture comes from.
uint32_t Unstretch(uint32_t at, uint32_t shown, uint32_t side)
{
    const uint32_t border = side / 3;
    return shown == side ? at : at < border ? at : at >= shown - border ? at + side - shown : side / 2;
}

class Sheet
{
public:
    Sheet() : m_canvas({1048, 24000})
    {
        // Sky and meadows: whatever is shown must be clear before both.
        for (uint32_t y = 0; y < m_canvas.GetSize().height; ++y)
            for (uint32_t x = 0; x < m_canvas.GetSize().width; ++x)
                m_canvas.At(x, y) = x % 524 < 262 ? 0xFF7F9098 : 0xFF7C9358;
    }

    void Add(const Picture& picture, const Canvas& canvas)
    {
        Size shown = picture.size;
        if (picture.fit == Fit::FRAMED)
            shown = shown.width >= 64 ? Size{200, 150} : Size{110, shown.height + 12};
        if (picture.fit == Fit::STRIP)
            shown.width = std::max(shown.width, 200u);
        if (m_x + shown.width > m_canvas.GetSize().width)
        {
            m_x = 8;
            m_y += m_rowHeight + 8;
            m_rowHeight = 0;
        }
        if (m_y + shown.height > m_canvas.GetSize().height)
            throw std::runtime_error("the sheet is full");
        for (uint32_t y = 0; y < shown.height; ++y)
            for (uint32_t x = 0; x < shown.width; ++x)
                Blend(m_canvas.At(m_x + x, m_y + y), canvas.At(Unstretch(x, shown.width, picture.size.width),
                                                               Unstretch(y, shown.height, picture.size.height)));
        m_x += shown.width + 8;
        m_rowHeight = std::max(m_rowHeight, shown.height);
    }

    void Save(const std::string& path)
    {
        m_canvas.Cut(m_y + m_rowHeight + 8);
        m_canvas.Save(path, path);
    }

private:
    static void Blend(uint32_t& below, uint32_t above)
    {
        const uint32_t alpha = above >> 24;
        uint32_t sum = 0xFF000000;
        for (const int shift : {0, 8, 16})
            sum |= ((above >> shift & 0xFF) * alpha + (below >> shift & 0xFF) * (255 - alpha)) / 255 << shift;
        below = sum;
    }

    Canvas m_canvas;
    uint32_t m_x = 8, m_y = 8, m_rowHeight = 0;
};

// For sources that include Platform/Dialog/DlgControls.h.
void WriteConstant(std::ostream& out, const Picture& picture, const Canvas& canvas)
{
    constexpr size_t BYTES_IN_LINE = 24;
    out << "constexpr uint8_t " << picture.name << "Bytes[] = {";
    const std::vector<uint8_t> bytes = canvas.PackedBlocks();
    for (size_t i = 0; i < bytes.size(); ++i)
        out << (i % BYTES_IN_LINE ? " " : "\n    ") << static_cast<int>(bytes[i]) << ',';
    out << "\n};\nconstexpr DlgImage " << picture.name << " = {" << picture.size.width << ", " << picture.size.height
        << ", " << picture.name << "Bytes};\n";
}

void Load(PictureBook& book, const std::filesystem::path& folder, const std::filesystem::path& only)
{
    const std::filesystem::path signs = folder / "signs.txt";
    book.Load(signs);
    std::set<std::filesystem::path> files = {only};
    if (only.empty())
    {
        files.clear();
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            if (entry.path().extension() == ".txt" && entry.path() != signs)
                files.insert(entry.path());
    }
    for (const std::filesystem::path& file : files)
        book.Load(file);
}

// On all processors.
std::vector<Canvas> DrawAll(const std::vector<const Picture*>& pictures)
{
    std::vector<Canvas> canvases(pictures.size(), Canvas({}));
    std::atomic<size_t> next = 0;
    std::vector<std::jthread> threads(std::max(std::thread::hardware_concurrency(), 1u));
    for (std::jthread& thread : threads)
        thread = std::jthread(
            [&]
            {
                for (size_t i; (i = next++) < pictures.size();)
                    canvases[i] = Draw(*pictures[i]);
            });
    threads.clear();
    return canvases;
}

enum class Mode
{
    FILES,
    SHEET,
    SOURCE
};

void Run(const std::string& data, const std::string& fonts, const std::string& out, Mode mode, const char* only,
         const char* figures)
{
    Palette palette;
    if (!palette.Load(data + "/palette.txt"))
        throw std::runtime_error("there is no palette in " + data);
    PictureBook book(palette, fonts, figures);
    Load(book, data + "/pictures", only);
    std::vector<const Picture*> pictures;
    for (const auto& picture : book.Pictures())
        if (picture->id)
            pictures.push_back(picture.get());
    const std::vector<Canvas> canvases = DrawAll(pictures);

    Sheet sheet;
    std::ostringstream source;
    std::string faults;
    for (size_t i = 0; i < pictures.size(); ++i)
    {
        const Picture& picture = *pictures[i];
        const std::string path = out + "/" + std::to_string(picture.id);
        if (picture.fit == Fit::FRAMED || picture.fit == Fit::STRIP)
            if (const std::string fault = CheckFrame(picture, canvases[i]); !fault.empty())
                faults += "\n    " + picture.name + ": " + fault;
        if (mode == Mode::SHEET)
            sheet.Add(picture, canvases[i]);
        else if (mode == Mode::SOURCE)
            WriteConstant(source, picture, canvases[i]);
        else if (picture.hasBlocks)
            canvases[i].SaveBlocks(path);
        else
            canvases[i].Save(path, ".tga");
    }
    if (mode == Mode::SHEET)
        sheet.Save(out);
    if (mode == Mode::SOURCE && !(std::ofstream(out) << source.str()).flush())
        throw std::runtime_error(out + " can't be written");
    if (!faults.empty())
        throw std::runtime_error("some pictures can't be stretched" + faults);
}
}

int main(int argc, char** argv)
{
    const auto isFirst = [&](const char* word) { return argc > 1 && std::strcmp(argv[1], word) == 0; };
    const Mode mode = isFirst("-sheet") ? Mode::SHEET : isFirst("-source") ? Mode::SOURCE : Mode::FILES;
    char** const words = argv + (mode == Mode::FILES ? 1 : 2);
    const auto count = argv + argc - words;
    if (count < 3 || count > 5)
    {
        std::fputs(
            "pictures DATA FONTS FOLDER [FILE [FIGURES]]      writes the pictures, named by their file ids\n"
            "pictures -sheet DATA FONTS OUT [FILE [FIGURES]]  shows them on one\n"
            "pictures -source DATA FONTS OUT FILE             as constants for a program\n"
            "FONTS are files, with commas between them; the build takes\n"
            "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf,/usr/share/fonts/truetype/wqy/wqy-microhei.ttc\n",
            stderr);
        return 2;
    }
    try
    {
        Run(words[0], words[1], words[2], mode, count > 3 ? words[3] : "", count > 4 ? words[4] : "");
    }
    catch (const std::exception& error)
    {
        std::fprintf(stderr, "pictures: %s\n", error.what());
        return 1;
    }
    return 0;
}
