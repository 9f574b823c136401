// Makes the models that data/models describes, in the forms that the archive has:
//
//     models DATA FOLDER              compact and expanded files and textures, named by their ids
//     models -figures DATA FOLDER     pictures of those whom data/figures.txt lists, named as they are

#include "Capes.h"
#include "Effects.h"
#include "Figure.h"
#include "Moving.h"
#include "Pose.h"
#include "Skeleton.h"
#include "View.h"
#include "Wardrobe.h"
#include "Water.h"
#include "Work.h"

#include "Base/rtl/Array.h"
#include "Graphics/Image/GrImage.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>

namespace
{
constexpr uint32_t TEXTURE_ID_DISTANCE = 5000;

Array<uint8_t> EncodePlain(Picture picture)
{
    auto* level = reinterpret_cast<uint8_t*>(picture.pixels.data());
    Array<uint8_t> file;
    GrImageEncode(file, u".tga", {&level, nullptr, IMG_ARGB_8888, {picture.width, picture.height}, 1});
    return file;
}

// All but the skeleton, and what there is to see.
FileContentOf MakeFrame(const Description& model)
{
    FileContentOf content;
    content.id = model.id;
    content.identity = IdentityOf(model);
    content.height = model.height;
    content.sounds = SoundsOf(model);
    content.attached = AttachedModelsOf(model);
    return content;
}

// One that shows nothing by itself: people are put together on it.
FileContentOf MakeBase(const Description& model)
{
    FileContentOf content = MakeFrame(model);
    content.skeleton = MakeSkeletonChunk(model, {.isBase = true, .ownLocation = model.ownLocation});
    return content;
}

// Its picture from afar would glide, and stand again after its death.
bool Lives(const Description& model)
{
    return model.sharedMoves || std::ranges::find(model.moves, "dying", &Move::name) != model.moves.end();
}

bool MakeModel(const Description& model, const std::vector<Description>& models, const Palette& palette,
               const Output& output)
{
    const bool hasBody = !model.body.pieces.empty();
    if (!hasBody && model.glows.empty())
        return output.SaveModel(MakeBase(model));
    SkeletonOptions skeleton;
    skeleton.ownLocation = model.ownLocation;
    constexpr float LARGE = 500;     // one stands on it, or in it
    skeleton.mayBeImpostor = hasBody && !model.isItem && !model.sways && !Lives(model) && model.radius < LARGE;
    FileContentOf content = MakeFrame(model);
    if (model.sharedMoves)
    {
        content.animationFile = FileId{model.sharedMoves};
        content.animation = MakeCompactFile(MakeBase(*std::ranges::find(models, model.sharedMoves, &Description::id)));
    }

    constexpr size_t MANY_PIECES = 30;     // they need more room
    constexpr float TALL = 100;
    ShapeOptions options;
    options.width = options.height = model.body.pieces.size() > MANY_PIECES || model.height > TALL ? 512 : 256;
    if (model.sways)
        options.width = options.height = 64;     // the texture of all ground cover has that much room for each
    options.shade = *palette.Find("shade");
    options.modelHeight = model.height;
    const Shape shape = hasBody ? MakeShapeOf(model, model.body, options) : Shape();
    for (const Vertex& vertex : shape.mesh.vertices)
    {
        skeleton.reach = std::max(skeleton.reach, std::hypot(vertex.position.x, vertex.position.y));
        skeleton.top = std::max(skeleton.top, vertex.position.z);
    }
    content.skeleton = MakeSkeletonChunk(model, skeleton);
    const auto size = static_cast<float>(options.width);
    const FileId texture{model.id + TEXTURE_ID_DISTANCE};
    // Dyes are painted on slot 1.
    if (hasBody)
        content.textures = {texture};
    if (model.isItem)
        content.textures.push_back(FileId{IdNumber(texture) + 2});
    if (!model.bolts.empty())
        content.materials.push_back(MakeBoltMaterial(model, content.textures));
    const auto ownMaterial = static_cast<uint8_t>(content.materials.size());
    const Vec2 toTexture = {1 / size, 1 / size};
    if (hasBody)
    {
        const bool hasLeaves = std::ranges::count(model.body.pieces, Form::LEAF, &Piece::form) != 0;
        content.materials.push_back({0, model.isItem ? 1 : -1, model.isItem, hasLeaves});     // which have no inside
        content.meshes = {{&shape.mesh, ownMaterial, 0, {}, toTexture}};
    }
    for (uint32_t group = 1; group <= shape.groups.size(); ++group)
        content.meshes.push_back({&shape.groups[group - 1], ownMaterial, group, {}, toTexture});
    ClothWriter cloth;
    for (const Sheet& sheet : shape.sheets)
        cloth.Add(sheet, ownMaterial, model.body.pushes, {}, toTexture);
    bool isSaved = true;
    for (const Drape& drape : model.drapes)
    {
        cloth.Add(MakeDrapeSheet(drape), static_cast<uint32_t>(content.materials.size()), model.body.pushes);
        content.textures.push_back(FileId{drape.texture});
        content.materials.push_back({static_cast<uint8_t>(content.textures.size() - 1), drape.isCape ? 2 : -1});
        isSaved &= output.SaveTexture(FileId{drape.texture}, PaintDrape(drape), false, false);
    }
    const auto emitterMaterial = static_cast<uint32_t>(content.materials.size());
    content.groups = static_cast<uint32_t>(model.groups.size());
    for (uint32_t i = 0; i < model.emitters.size(); ++i)
    {
        if (model.emitters[i].picture)
            content.timedEmitters.push_back(i);
        content.materials.push_back(MakeEmitterMaterial(model, i, content.textures));
    }
    content.cloth = cloth.Finish();
    content.lightning = MakeLightningSection(model);
    content.emitters = MakeEmitterSection(model, emitterMaterial);
    content.streaks = MakeStreakSection(model, static_cast<uint32_t>(content.materials.size()));
    if (!model.streaks.empty())
        content.materials.push_back(MakeStreakMaterial(content.textures));
    const std::vector<Mesh> glows = MakeGlowMeshes(model);
    AddGlows(model, glows, content);
    const std::vector<Mesh> waters = MakeWaterMeshes(model);
    AddWaters(model, waters, content);
    content.seconds = SecondsOfAllMoves(model);
    content.lights = model.lights;
    for (Light& light : content.lights)
        light.course = LightCourseOf(model, light.bone);
    content.blocks = model.blocks;
    content.gables = model.gables;
    content.sways = model.sways;
    content.material = model.body.material;
    if (model.isItem)
    {
        ViewOptions view;
        view.turn = 1.35f;
        view.roll = 0.8f;
        view.bold = 1;
        const Picture picture = DrawView({&shape, 1}, view);
        content.picture = Output::MakeTexture(picture, false);
        content.pictureMask = Output::MakeTexture(picture, true);
    }
    isSaved = isSaved && output.SaveModel(content) &&
              (!hasBody         ? true
               : model.isSmooth ? output.SaveBytes(std::to_string(IdNumber(texture)), EncodePlain(shape.picture))
                                : output.SaveTexture(texture, shape.picture, model.isItem, false));
    for (const uint32_t other : model.otherIds)
    {
        content.id = other;
        isSaved = isSaved && output.SaveModel(content);
    }
    return isSaved;
}

// Descriptions are all other files in the folder.
constexpr const char *EFFECTS = "Effects.txt", *COMPOSITES = "Composites.txt", *CAPES = "Capes.txt";

bool SaveFigure(const Figure& figure, const Palette& palette, const Output& output)
{
    return output.SaveBytes(figure.name + ".tga", EncodePlain(PaintFigure(figure, palette)));
}

bool Run(const std::string& data, const Output& output, bool wantsFigures)
{
    Palette palette;
    for (const char* color : {"shade", "skin.base", "cloth", "sun", "haze"})
        if (!palette.Load(data + "/palette.txt") || !palette.Find(color))
        {
            std::fprintf(stderr, "models: the palette has no %s\n", color);
            return false;
        }
    const std::string folder = data + "/models/";
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (const auto name = entry.path().filename(); name != EFFECTS && name != COMPOSITES && name != CAPES)
            files.push_back(entry.path());
    std::ranges::sort(files);
    const PictureNames pictures = ReadPictureNames(data + "/pictures/effects/effects.txt");
    std::vector<Description> models;
    for (const std::filesystem::path& file : files)
        if (!ReadDescriptions(file, palette, pictures, models))
            return false;
    if (!wantsFigures)
        return WorkOnAll(models.size(), [&](size_t i) { return MakeModel(models[i], models, palette, output); }) &&
               SaveSharedTextures(output) && SaveWaterTextures(palette, output) &&
               MakeEffects(folder + EFFECTS, palette, output) && MakeCapes(folder + CAPES, palette, output) &&
               MakeWardrobe(folder + COMPOSITES, models, palette, output);
    std::vector<Figure> figures;
    return ReadFigures(data + "/figures.txt", palette, models, figures) &&
           WorkOnAll(figures.size(), [&](size_t i) { return SaveFigure(figures[i], palette, output); });
}
}

int main(int argc, char** argv)
{
    const bool wantsFigures = argc > 1 && std::strcmp(argv[1], "-figures") == 0;
    char** const words = argv + (wantsFigures ? 2 : 1);
    if (argv + argc - words != 2 || words[0][0] == '-')
    {
        std::fputs("models DATA FOLDER              writes the models that DATA/models describes\n"
                   "models -figures DATA FOLDER     paints those whom DATA/figures.txt lists\n",
                   stderr);
        return 2;
    }
    return Run(words[0], Output(words[1]), wantsFigures) ? 0 : 1;
}
