#include "Picture.h"

#include "Base/rtl/HashBytes.h"

#include <cmath>
#include <cstring>
#include <stdexcept>

namespace
{
constexpr const char* KINDS[] = {"box", "edge", "hollow", "halo",  "mist", "line",   "curve", "shape", "blob",  "coast",
                                 "dot", "ring", "glow",   "glyph", "land", "figure", "shine", "rim",   "shadow"};

std::optional<float> ToNumber(const std::string& word)
{
    char* end;
    const float number = std::strtof(word.c_str(), &end);
    return word.empty() || *end ? std::nullopt : std::optional(number);
}

uint32_t FirstCharacter(const std::string& text)
{
    const auto byte = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) : 0u; };
    if (byte(0) < 0x80)
        return byte(0);
    if (byte(0) < 0xE0)
        return (byte(0) & 0x1F) << 6 | (byte(1) & 0x3F);
    return (byte(0) & 0x0F) << 12 | (byte(1) & 0x3F) << 6 | (byte(2) & 0x3F);
}

Size ToSize(const std::string& word)
{
    Size size;
    char end;
    if (std::sscanf(word.c_str(), "%ux%u%c", &size.width, &size.height, &end) != 2 || !size.width || !size.height)
        throw std::runtime_error("\"" + word + "\" is no size");
    return size;
}

// Writes out "each A B : LAYERS" as cells with their words in place of @; the layers end with the line, or before "each".
std::string WriteOut(const std::string& line)
{
    const size_t start = line.find(" each "), colon = line.find(" : ", start);
    if (start == std::string::npos || colon == std::string::npos)
        return line;
    const size_t end = std::min(line.find("| each ", colon), line.size());
    const std::string layers = line.substr(colon + 3, end - colon - 3);
    std::istringstream words(line.substr(start + 6, colon - start - 6));
    std::string cells;
    for (std::string word; words >> word;)
    {
        std::string cell = layers;
        for (size_t at = 0; (at = cell.find('@', at)) != std::string::npos; at += word.size())
            cell.replace(at, 1, word);
        cells += (cells.empty() ? " " : " | ") + cell;
    }
    return WriteOut(line.substr(0, start) + cells + line.substr(end));
}

// In no order, but nowhere much closer than elsewhere. Those in front come last.
void Scatter(const Layer& layer, Cell& cell)
{
    constexpr float TURN = 2.3999632f;     // from each to the next: never again in the same direction
    const Box& box = layer.box;
    const Size& size = layer.picture->cell;
    std::vector<Layer> all(layer.scattered, layer);
    for (uint32_t i = 0; i < layer.scattered; ++i)
    {
        const uint32_t random = HashKey32(i + static_cast<uint32_t>(box.x0 + box.y0));
        const auto part = [random](uint32_t byte) { return static_cast<float>(random >> 8 * byte & 0xFF) / 0xFF; };
        const float away = std::sqrt((static_cast<float>(i) + part(0)) / static_cast<float>(layer.scattered)) / 2,
                    angle = TURN * static_cast<float>(i) + box.x0, scale = (0.8f + 0.2f * part(1)) / 2;
        const float x = std::lerp(box.x0, box.x1, 0.5f + away * std::cos(angle)),
                    y = std::lerp(box.y0, box.y1, 0.5f + away * std::sin(angle)),
                    width = static_cast<float>(size.width) * scale, height = static_cast<float>(size.height) * scale;
        all[i].box = {x - width, y - height, x + width, y + height};
    }
    std::ranges::sort(all, {}, [](const Layer& one) { return one.box.y1; });
    cell.insert(cell.end(), all.begin(), all.end());
}
}

class PictureBook::LineReader
{
public:
    LineReader(const PictureBook& book, const std::string& line) : m_book(book), m_words(WriteOut(line)) {}

    std::unique_ptr<Picture> Read()
    {
        auto picture = std::make_unique<Picture>();
        const std::string id = Next();
        if (id != "-")
        {
            const std::optional<float> number = ToNumber(id);
            if (!number || *number < 1)
                throw std::runtime_error("\"" + id + "\" is no file id");
            picture->id = static_cast<uint32_t>(std::stoul(id));
        }
        picture->name = Next();
        picture->size = picture->cell = ToSize(Next());
        Next();
        if (m_word == "framed" || m_word == "strip")
            picture->fit = m_word == "framed" ? Fit::FRAMED : Fit::STRIP;
        else if (m_word == "cells")
        {
            picture->fit = Fit::CELLS;
            picture->cell = ToSize(Next());
        }
        if (picture->fit != Fit::WHOLE)
            Next();
        picture->hasBlocks = m_word == "blocks";
        if (picture->hasBlocks || m_word == "added" || m_word == "doubled")     // of these only the client must know
            Next();
        m_size = picture->cell;

        picture->cells.emplace_back();
        while (!m_word.empty())
        {
            if (const Layer layer = ReadLayer(); layer.scattered)
                Scatter(layer, picture->cells.back());
            else
                picture->cells.back().push_back(layer);
            if (m_word == "|")
                picture->cells.emplace_back();
            else if (!m_word.empty() && m_word != "+")
                throw std::runtime_error("\"" + m_word + "\" isn't understood");
            Next();
        }
        const uint32_t room = picture->size.width / m_size.width * (picture->size.height / m_size.height);
        if (picture->cells.size() > (picture->fit == Fit::CELLS ? room : 1))
            throw std::runtime_error("there are too many cells");
        return picture;
    }

private:
    const std::string& Next()
    {
        m_word.clear();
        m_words >> m_word;
        return m_word;
    }

    Layer ReadLayer()
    {
        Layer layer{};
        const auto kind = std::find(std::begin(KINDS), std::end(KINDS), m_word);
        layer.kind = static_cast<Layer::Kind>(kind - std::begin(KINDS));
        if (layer.kind == Layer::PICTURE)
            layer.picture = FindPicture(m_word);
        std::string name;     // of a character or figure
        if (layer.kind == Layer::GLYPH || layer.kind == Layer::FIGURE)
            name = Next();
        Next();
        while (!m_word.empty() && m_word != "+" && m_word != "|")
        {
            ReadWord(layer);
            Next();
        }
        Settle(layer, name);
        return layer;
    }

    const Picture* FindPicture(const std::string& name) const
    {
        for (const auto& picture : m_book.m_pictures)
            if (picture->name == name)
                return picture.get();
        throw std::runtime_error("there is no \"" + name + "\" above this line");
    }

    void ReadWord(Layer& layer)
    {
        if (std::isdigit(m_word[0]) || m_word[0] == '-' || m_word[0] == '.')
            return ReadNumbers(m_word, layer.numbers);
        if (const std::optional<float> number = ToNumber(m_word.substr(1)))
            if (float* const amount = m_word[0] == 'r'   ? &layer.round
                                      : m_word[0] == 'w' ? &layer.width
                                      : m_word[0] == 's' ? &layer.soft
                                      : m_word[0] == 'b' ? &layer.bevel
                                                         : nullptr)
            {
                *amount = *number;
                return;
            }
        if (layer.picture)
        {
            if (m_word == "in")
                return ReadNumbers(Next(), layer.numbers);
            if (m_word == "turn")
            {
                layer.turn = ToNumber(Next()).value_or(0);
                return;
            }
            if (m_word == "scatter")
            {
                layer.scattered = static_cast<uint32_t>(ToNumber(Next()).value_or(0));
                return;
            }
            for (const auto& [word, flag] : {std::pair{"flip", &layer.isFlipped},
                                             {"fold", &layer.isFolded},
                                             {"sunken", &layer.isSunken},
                                             {"lit", &layer.isLit},
                                             {"grey", &layer.isGrey}})
                if (m_word == word)
                {
                    *flag = true;
                    return;
                }
        }
        const size_t border = m_word.find('>');
        layer.paint = ReadPaint(m_word.substr(0, border));
        if (border != std::string::npos)
            layer.below = ReadPaint(m_word.substr(border + 1));
    }

    static void ReadNumbers(const std::string& word, std::vector<float>& numbers)
    {
        std::istringstream parts(word);
        for (std::string part; std::getline(parts, part, ',');)
        {
            const std::optional<float> number = ToNumber(part);
            if (!number)
                throw std::runtime_error("\"" + part + "\" is no number");
            numbers.push_back(*number);
        }
    }

    Paint ReadPaint(const std::string& word) const
    {
        const size_t end = word.find_first_of("*/");
        const std::string name = word.substr(0, end);
        Paint paint;
        paint.isInk = name == "ink";
        if (const Color* color = m_book.m_palette.Find(paint.isInk ? "parchment" : name))
            paint.color = *color;
        else
            throw std::runtime_error("\"" + name + "\" isn't understood");
        for (size_t at = end; at != std::string::npos;)
        {
            const size_t next = word.find_first_of("*/", at + 1);
            const std::optional<float> number = ToNumber(word.substr(at + 1, next - at - 1));
            if (!number)
                throw std::runtime_error("\"" + word + "\" isn't understood");
            (word[at] == '*' ? paint.brightness : paint.color.alpha) = *number;
            at = next;
        }
        return paint;
    }

    // Makes of the numbers what they mean.
    void Settle(Layer& layer, const std::string& name) const
    {
        const std::vector<float>& numbers = layer.numbers;
        const auto need = [&](bool holds)
        {
            if (!holds)
                throw std::runtime_error("a layer has too few or too many numbers");
        };
        const auto width = static_cast<float>(m_size.width), height = static_cast<float>(m_size.height);
        layer.box = {0, 0, width, height};
        switch (layer.kind)
        {
        case Layer::BOX:
        case Layer::EDGE:
        case Layer::HOLLOW:
        case Layer::HALO:
        case Layer::MIST:
            need(numbers.size() == 1 || numbers.size() == 4);
            if (numbers.size() == 1)
                layer.box = {numbers[0], numbers[0], width - numbers[0], height - numbers[0]};
            else
                layer.box = {numbers[0], numbers[1], numbers[2], numbers[3]};
            break;
        case Layer::LINE:
        case Layer::CURVE:
        case Layer::SHAPE:
        case Layer::BLOB:
        case Layer::COAST:
            need(numbers.size() >= 4 && numbers.size() % 2 == 0);
            if (layer.kind == Layer::COAST && !layer.below)
                throw std::runtime_error("a coast lies between two colours");
            AddPoints(layer);
            break;
        case Layer::DOT:
        case Layer::RING:
        case Layer::GLOW:
            need(numbers.size() == 3 || numbers.size() == 5);
            layer.arc = {{numbers[0], numbers[1]}, numbers[2]};
            if (numbers.size() == 5)
                layer.arc.from = numbers[3], layer.arc.to = numbers[4];
            layer.box = {numbers[0] - numbers[2], numbers[1] - numbers[2], numbers[0] + numbers[2],
                         numbers[1] + numbers[2]};
            break;
        case Layer::GLYPH:
            need(numbers.size() == 3);
            if (!layer.path.AddGlyph(m_book.m_font, FirstCharacter(name), {numbers[0], numbers[1]}, numbers[2]))
                throw std::runtime_error("the font has no \"" + name + "\"");
            layer.box = {0, numbers[1] - numbers[2] / 2, width, numbers[1] + numbers[2] / 2};
            break;
        case Layer::LAND:
            need(numbers.size() == 1 && layer.paint && layer.below);
            layer.land = {static_cast<uint32_t>(numbers[0]), Brighten(layer.paint->color, layer.paint->brightness),
                          Brighten(layer.below->color, layer.below->brightness), ReadPaint("haze").color,
                          ReadPaint("sun").color};
            break;
        case Layer::FIGURE:
            need(numbers.size() == 3 && numbers[2] > 0);
            layer.figure = std::make_shared<Bitmap>(m_book.m_figures + "/" + name + ".tga");
            break;
        case Layer::SHINE:
            need(numbers.size() <= 1);
            break;
        case Layer::RIM:
        case Layer::SHADOW:
            need(numbers.size() == 1);
            break;
        case Layer::PICTURE:
            need(numbers.empty() || numbers.size() == 4);
            if (!numbers.empty())
                layer.box = {numbers[0], numbers[1], numbers[2], numbers[3]};
            break;
        }
    }

    static void AddPoints(Layer& layer)
    {
        std::vector<Point> points;
        layer.box = {1e9f, 1e9f, -1e9f, -1e9f};
        for (size_t i = 0; i < layer.numbers.size(); i += 2)
        {
            const Point point = {layer.numbers[i], layer.numbers[i + 1]};
            points.push_back(point);
            layer.box = {std::min(layer.box.x0, point.x), std::min(layer.box.y0, point.y),
                         std::max(layer.box.x1, point.x), std::max(layer.box.y1, point.y)};
        }
        const bool isClosed = layer.kind != Layer::LINE && layer.kind != Layer::CURVE;
        if (layer.kind == Layer::LINE || layer.kind == Layer::SHAPE)
            layer.path.Add(points, isClosed);
        else
            layer.path.AddSmooth(points, isClosed);
    }

    const PictureBook& m_book;
    std::istringstream m_words;
    std::string m_word;
    Size m_size;     // of a cell
};

void PictureBook::CheckUnique(const Picture& picture) const
{
    for (const auto& other : m_pictures)
        if (other.get() != &picture && (other->name == picture.name || (picture.id && other->id == picture.id)))
            throw std::runtime_error(picture.name + " has the name or the file id of " + other->name);
}

void PictureBook::Load(const std::string& path)
{
    std::ifstream file(path);
    if (!file)
        throw std::runtime_error(path + " can't be read");
    uint32_t number = 0;
    std::string text;
    for (std::string line; std::getline(file, line);)
    {
        ++number;
        line.erase(std::min(line.find('#'), line.size()));
        text += line;
        // A line that ends with one of these goes on with the next one.
        const size_t last = text.find_last_not_of(' ');
        if (last == std::string::npos || std::strchr("+|:", text[last]))
            continue;
        // WriteOut wants single spaces.
        text.erase(std::unique(text.begin(), text.end(), [](char a, char b) { return a == ' ' && b == ' '; }),
                   text.end());
        try
        {
            m_pictures.push_back(LineReader(*this, text).Read());
            CheckUnique(*m_pictures.back());
        }
        catch (const std::runtime_error& error)
        {
            throw std::runtime_error(path + ":" + std::to_string(number) + ": " + error.what());
        }
        text.clear();
    }
}
