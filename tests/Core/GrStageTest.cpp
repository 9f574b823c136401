#include "Graphics/Core/GrStage.h"

#include "TestImage.h"
#include "TestModel.h"

#include <algorithm>
#include <cmath>

// Whatever one to three layers ask for, on whatever device, the passes end, and each texture is drawn once.
TEST(GrStage, DrawsEachLayerOnce)
{
    constexpr uint32_t FLAGS[] = {0,
                                  GR_LAYER_INPUT_ADDED | GR_LAYER_PART_COLOR,
                                  GR_LAYER_INPUT_DOUBLED | GR_LAYER_LIGHT_COLOR,
                                  GR_LAYER_OVER_PART_COLOR,
                                  GR_LAYER_NO_COLOR | GR_LAYER_INPUT_ADDED | GR_LAYER_PART_COLOR,
                                  GR_LAYER_NEW_GROUP,
                                  GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_LIGHT_ALPHA | GR_LAYER_NEW_GROUP};
    constexpr uint32_t KINDS = GR_LAYER_OPS * std::size(FLAGS), MOST_PASSES = 8;
    for (uint32_t count = 1, end = KINDS; count <= 3; ++count, end *= KINDS)
        // All of one and two layers, every 11th of three.
        for (uint32_t input = 0; input < end; input += count < 3 ? 1 : 11)
            for (const uint32_t most : {2u, 3u, 4u, 9u})
            {
                GrStageLayer layers[3];
                uint32_t rest = input, drawn[3] = {}, counts[MOST_PASSES], pass = 0;
                for (GrStageLayer& layer : layers)
                {
                    layer = {rest % GR_LAYER_OPS, FLAGS[rest / GR_LAYER_OPS % std::size(FLAGS)]};
                    rest /= KINDS;
                }
                GrStagePass built;
                do
                {
                    GrMatStage records[9];
                    counts[pass] = most;
                    built = GrStageBuildPass({layers, count}, pass, counts, records);
                    ASSERT_TRUE(built.isBuilt && counts[pass] <= most) << "input " << input << " of " << count;
                    for (uint32_t i = 0; i + 1 < counts[pass]; ++i)
                        if (records[i].texture >= 0)
                            ++drawn[records[i].texture];
                    ASSERT_EQ(records[counts[pass] - 1].alphaOp, GR_STAGE_END);
                } while (!built.isLast && ++pass < MOST_PASSES);
                ASSERT_TRUE(built.isLast) << "input " << input << " of " << count;
                for (uint32_t i = 0; i < count; ++i)
                    ASSERT_EQ(drawn[i], !(layers[i].flags & GR_LAYER_NO_COLOR)) << "input " << input << " of " << count;
            }
}

// ---- What a device would show --------------------------------------------------------------------------------------

namespace
{
// One number stands for red, green and blue.
struct Color
{
    double rgb, alpha;
};
constexpr Color FACTOR = {0.7, 0.9}, DIFFUSE = {0.45, 0.8};     // the inputs A and B
constexpr double BEFORE = 0.15;                                 // on the screen

constexpr uint32_t LAYER_FLAGS[] = {0,
                                    GR_LAYER_LIT,
                                    GR_LAYER_LIT | GR_LAYER_LIGHT_ALPHA,
                                    GR_LAYER_INPUT_ADDED | GR_LAYER_PART_COLOR,
                                    GR_LAYER_INPUT_DOUBLED | GR_LAYER_LIGHT_COLOR,
                                    GR_LAYER_OVER_PART_COLOR};

// How a source meets what the screen holds.
double Blend(int32_t mode, const Color& source, double screen)
{
    const auto [s, a] = source;
    const double results[] = {s,
                              a >= 0.5 ? s : screen,
                              a <= 0.5 ? s : screen,
                              s + screen,
                              s * a + screen,
                              s + screen * a,
                              s + screen * (1 - s),
                              s * a + screen * (1 - a),
                              s * (1 - a) + screen * a,
                              s * s + screen * (1 - s),
                              s * (1 - s) + screen * s,
                              s + screen * (1 - a),
                              s * (1 - a) + screen,
                              s * screen,
                              2 * s * screen,
                              screen * (1 - s)};
    return std::min(results[mode], 1.0);
}

// What a stage makes of its two arguments; not a number where devices have no such operation. For an alpha, both
// numbers of an argument are its alpha.
double Combine(int32_t operation, const Color& a, const Color& b, double textureAlpha, double currentAlpha)
{
    const auto mix = [](double x, double y, double weight) { return x * weight + y * (1 - weight); };
    const double results[GR_STAGE_OPS] = {a.rgb,
                                          NAN,
                                          NAN,
                                          a.rgb + b.rgb,
                                          NAN,
                                          a.rgb + a.alpha * b.rgb,
                                          a.rgb + b.rgb - a.rgb * b.rgb,
                                          mix(a.rgb, b.rgb, textureAlpha),
                                          NAN,
                                          NAN,
                                          NAN,
                                          a.rgb + b.rgb * (1 - textureAlpha),
                                          NAN,
                                          a.rgb * b.rgb,
                                          2 * a.rgb * b.rgb,
                                          (1 - a.rgb) * b.rgb,
                                          b.rgb,
                                          NAN,
                                          NAN,
                                          b.rgb + b.alpha * a.rgb,
                                          NAN,
                                          mix(a.rgb, b.rgb, currentAlpha),
                                          mix(b.rgb, a.rgb, currentAlpha),
                                          NAN};
    return std::min(results[operation], 1.0);
}

// The screen after a pass; not a number when the device can't do it.
double DrawPass(std::span<const GrMatStage> records, std::span<const Color> textures, double screen)
{
    Color current = DIFFUSE;
    for (const GrMatStage& stage : records.first(records.size() - 1))
    {
        const Color texture = stage.texture < 0 ? Color{1, 1} : textures[static_cast<size_t>(stage.texture)];
        const auto choose = [&](int32_t texel, int32_t diffuse, int32_t factor) {
            return stage.args & texel     ? texture
                   : stage.args & diffuse ? DIFFUSE
                   : stage.args & factor  ? FACTOR
                                          : current;
        };
        const Color first = choose(GR_ARG_TEXTURE_COLOR, GR_ARG_COLOR_B, GR_ARG_COLOR_A),
                    second = choose(0, GR_ARG_COMBINE_COLOR_B, GR_ARG_COMBINE_COLOR_A);
        const double alpha = choose(GR_ARG_TEXTURE_ALPHA, GR_ARG_ALPHA_B, GR_ARG_ALPHA_A).alpha,
                     otherAlpha = choose(0, GR_ARG_COMBINE_ALPHA_B, GR_ARG_COMBINE_ALPHA_A).alpha;
        current = {Combine(stage.colorOp, first, second, texture.alpha, current.alpha),
                   Combine(stage.alphaOp, {alpha, alpha}, {otherAlpha, otherAlpha}, texture.alpha, current.alpha)};
        if (std::isnan(current.rgb) || std::isnan(current.alpha))
            return NAN;
    }
    return Blend(records.back().colorOp, current, screen);
}

// The screen after all passes. What the device can't do it asks for again in fewer stages.
double DrawMaterial(uint32_t description, uint32_t mostRecords, std::span<const Color> textures)
{
    constexpr uint32_t MOST_PASSES = 8;
    uint32_t counts[MOST_PASSES], flags;
    bool isLast = false;
    double screen = BEFORE;
    for (uint32_t pass = 0; !isLast && pass < MOST_PASSES; ++pass)
    {
        double drawn = NAN;
        for (uint32_t limit = mostRecords; std::isnan(drawn) && limit >= 2; --limit)
        {
            GrMatStage records[8];
            counts[pass] = limit;
            if (DdiMaterialGetPass(description, pass, counts, records, &flags, &isLast))
                drawn = DrawPass({records, counts[pass]}, textures, screen);
        }
        screen = drawn;
    }
    return screen;
}
}

// Layers in any number of passes must look like each laid over those before it.
TEST(GrStage, PassesLookLikeTheLayersOneByOne)
{
    const TestImage image({4, 4}, 0xFFFFFFFF);
    const Owned<HGrTexture> textures[] = {Owned<HGrTexture>(GrTextureCreate(image.view)),
                                          Owned<HGrTexture>(GrTextureCreate(image.view)),
                                          Owned<HGrTexture>(GrTextureCreate(image.view))};
    const auto check = [&](std::span<const GrMatLayer> layers, std::span<const Color> colors)
    {
        double expected = BEFORE;
        uint32_t allFlags = 0;
        for (size_t i = 0; i < layers.size(); ++i)
        {
            allFlags |= layers[i].flags;
            Color color = colors[i];
            if (layers[i].flags & GR_LAYER_PART_COLOR)
                color.rgb = std::min(color.rgb + FACTOR.rgb, 1.0);
            if (layers[i].flags & GR_LAYER_LIGHT_COLOR)
                color.rgb *= layers[i].flags & GR_LAYER_INPUT_DOUBLED ? 2 * DIFFUSE.rgb : DIFFUSE.rgb;
            if (layers[i].flags & GR_LAYER_OVER_PART_COLOR)
                color.rgb = color.rgb * color.alpha + FACTOR.rgb * (1 - color.alpha);
            if (layers[i].flags & GR_LAYER_LIGHT_ALPHA)
                color.alpha *= DIFFUSE.alpha;
            const auto operation = static_cast<int32_t>(layers[i].operation);
            if (i > 0 && operation == 0)
                return;     // then there are fewer layers
            // Where the lowest layer is cut out, later passes draw nothing either.
            if (i == 0 && ((operation == 1 && color.alpha < 0.5) || (operation == 2 && color.alpha > 0.5)))
                return;
            expected = Blend(operation, color, expected);
        }
        if (allFlags & GR_LAYER_OVER_PART_COLOR && allFlags & GR_LAYER_PART_COLOR)
            return;     // refused
        const Owned<HGrMaterial> material(GrMaterialCreate(layers));
        const uint32_t description =
            GrMaterialGetDrawInfo(*HandleGetObject(material.get(), GR_KEY_MATERIAL)).description;
        for (const uint32_t most : {2u, 3u, 7u})
            ASSERT_NEAR(DrawMaterial(description, most, colors), expected, 1e-6)
                << layers[0].operation << ' ' << layers[1].operation << ' ' << layers.back().operation << ", flags "
                << layers[0].flags << ' ' << layers[1].flags << ", " << most << " records";
    };

    constexpr uint32_t KINDS = GR_LAYER_OPS * std::size(LAYER_FLAGS);
    const auto layerOf = [&](size_t i, uint32_t kind) {
        return GrMatLayer{textures[i].get(), GrLayerOp{kind % GR_LAYER_OPS}, LAYER_FLAGS[kind / GR_LAYER_OPS], 0, 0};
    };
    for (const auto& [lower, upper] : {std::pair{0.8, 0.4}, {0.3, 0.9}})
    {
        const Color colors[] = {{0.3, lower}, {0.25, upper}, {0.2, 0.6}};
        for (uint32_t input = 0; input < KINDS * KINDS; ++input)
        {
            const GrMatLayer layers[] = {layerOf(0, input % KINDS), layerOf(1, input / KINDS),
                                         layerOf(2, input * 7 % KINDS)};
            check(std::span(layers).first(2), colors);
            // A layer in the middle that is cut out takes with it what shares its pass.
            if (layers[1].operation != 1 && layers[1].operation != 2)
                check(layers, colors);
        }
    }
}
