#include "Figure.h"

#include "Pose.h"
#include "View.h"

#include <cstdio>
#include <stdexcept>

namespace
{
constexpr uint32_t TEXTURE = 1024;     // a side; figures are seen larger than models in the world
constexpr float LEAN = 0.12f;          // of the view, which comes from a little above

// ---- Reading ---------------------------------------------------------------------------------------------------------------

[[noreturn]] void Refuse(const std::string& what)
{
    throw std::runtime_error(what);
}

template <typename List>
const typename List::value_type& Find(const List& list, const std::string& name)
{
    const auto found = std::ranges::find(list, name, &List::value_type::name);
    if (found == list.end())
        Refuse("there is no " + name);
    return *found;
}

// Whose movements the model has besides its own.
const Description& Mover(const Description& model, const std::vector<Description>& models)
{
    const auto found = std::ranges::find(models, model.sharedMoves, &Description::id);
    return found == models.end() ? model : *found;
}

// What the figure shows: the parts that are named, or the model itself.
void AddWord(Figure& figure, const std::string& word, const Palette& palette, const std::vector<Description>& models)
{
    if (const size_t border = word.find('>'); border != std::string::npos)
    {
        const Color* color = palette.Find(word.substr(border + 1));
        if (!color)
            Refuse("no colour " + word);
        return TintPart(figure.body, DyeOf(word.substr(0, border)), *color);
    }
    for (const Description& owner : models)
        for (const Part& part : owner.parts)
            if (part.name == word)
                return AddPart(figure.body, FitPart(part, owner, *figure.model, figure.model->sex));
    Refuse("no part " + word);
}
}

bool ReadFigures(const std::string& path, const Palette& palette, const std::vector<Description>& models,
                 std::vector<Figure>& figures)
{
    std::ifstream file(path);
    int number = 0;
    try
    {
        for (std::string line; std::getline(file, line);)
        {
            ++number;
            std::istringstream words(line.substr(0, line.find('#')));
            Figure figure{};
            std::string model, move;
            if (!(words >> figure.name))
                continue;
            if (!(words >> model >> move >> figure.turn >> figure.height))
                Refuse("something is missing");
            figure.model = &Find(models, model);
            const bool isOwn = std::ranges::find(figure.model->moves, move, &Move::name) != figure.model->moves.end();
            figure.move = &Find((isOwn ? *figure.model : Mover(*figure.model, models)).moves, move);
            figure.body = figure.model->body;
            for (std::string word; words >> word;)
                AddWord(figure, word, palette, models);
            figures.push_back(std::move(figure));
        }
    }
    catch (const std::exception& fault)
    {
        std::fprintf(stderr, "%s:%d: %s\n", path.c_str(), number, fault.what());
        return false;
    }
    return number > 0;
}

Picture PaintFigure(const Figure& figure, const Palette& palette)
{
    ShapeOptions options;
    options.width = options.height = TEXTURE;
    options.shade = *palette.Find("shade");
    options.modelHeight = figure.model->height;
    options.detail = figure.model->height / 40;     // round, even from near
    Shape shape = MakeShapeOf(*figure.model, figure.body, options);
    const std::vector<Place> places = FindPose(*figure.model, *figure.move);
    PoseMesh(shape.mesh, places);
    for (Sheet& sheet : shape.sheets)
        PoseMesh(sheet.mesh, places);

    const float below = figure.height * 0.06f;
    ViewOptions view;
    view.width = static_cast<uint32_t>(figure.height * 0.8f);
    view.height = static_cast<uint32_t>(figure.height * 1.12f + below);
    view.turn = Radians(figure.turn);
    view.lean = LEAN;
    view.scale = figure.height / figure.model->height;
    view.origin = {static_cast<float>(view.width) / 2, static_cast<float>(view.height) - below};
    view.sun = *palette.Find("sun");
    view.sky = *palette.Find("haze");
    return DrawView({&shape, 1}, view);
}
