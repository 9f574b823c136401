#include "TestImage.h"
#include "TestModel.h"

#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrModelInt.h"
#include "Graphics/Core/GrModelList.h"
#include "Support/Allocations.h"

#include <cmath>
#include <cstring>
#include <map>
#include <random>
#include <set>

namespace
{
GrModel& ObjectOf(const Owned<HGrModel>& model)
{
    return *GrIdFromHandle(GR_ID_MODEL, model.get());
}

// A geoset with a vertex in each range.
Owned<HGrGeoset> MakeRanges(const std::vector<std::vector<uint32_t>>& ranges)
{
    struct
    {
        float position[3];
        uint32_t range;
    } vertices[64] = {};
    std::vector<uint32_t> counts, bones;
    for (size_t r = 0; r < ranges.size(); ++r)
    {
        vertices[r].range = static_cast<uint32_t>(r);
        counts.push_back(static_cast<uint32_t>(ranges[r].size()));
        bones.insert(bones.end(), ranges[r].begin(), ranges[r].end());
    }
    const auto count = static_cast<uint32_t>(ranges.size());
    const uint16_t indices[] = {0, 0, 0};
    return Owned<HGrGeoset>(GrGeosetCreateEx(count, GR_FVF_POSITION | GR_FVF_MATRIX_INDEX, vertices, 3, indices, count,
                                             counts.data(), bones));
}

class ModelTest : public testing::Test
{
protected:
    ModelTest() { LookAlongZ(); }

    std::vector<DdiRecorder::Packet> Flush()
    {
        GrDeviceFlush(test.device);
        return test.layer.Take();
    }

    TestDevice test;
    Owned<HGrGeoset> triangle = MakeTriangle();
    Owned<HGrMaterial> plain = MakeMaterial({1, 0, 1, 0, 2});
};
}

// Each range follows the mean of its bones, whichever slots they share.
TEST_F(ModelTest, RangesFollowTheMeanOfTheirBones)
{
    std::mt19937 random(21);
    for (int round = 0; round < 300; ++round)
    {
        const uint32_t bones = 1 + random() % 8;
        std::vector<std::vector<std::vector<uint32_t>>> parts(1 + random() % 3);
        std::vector<Owned<HGrGeoset>> geosets;
        std::vector<HGrGeoset> handles;
        uint32_t highest = 0;
        for (auto& ranges : parts)
        {
            ranges.resize(1 + random() % 6);
            for (auto& range : ranges)
            {
                std::set<uint32_t> chosen;
                for (uint32_t i = 1 + random() % 4; i > 0; --i)
                    chosen.insert(random() % bones);
                range.assign(chosen.begin(), chosen.end());
                highest = std::max(highest, range.back());
            }
            geosets.push_back(MakeRanges(ranges));
            handles.push_back(geosets.back().get());
        }
        const std::vector<HGrMaterial> materials(handles.size(), plain.get());
        const Owned<HGrModel> model(GrModelCreate(handles, materials));
        for (uint32_t bone = 0; bone <= highest; ++bone)
        {
            GrTransLoadIdentity(GR_TRANS_MODEL);
            GrTransTranslate(GR_TRANS_MODEL, {float(1 << bone), 0, 0});
            GrModelSetTransform(model.get(), bone);
        }
        for (uint32_t part = 0; part < parts.size(); ++part)
        {
            const auto matrices = GrModelGetTransformSet(ObjectOf(model), part);
            ASSERT_EQ(matrices.size(), parts[part].size());
            for (size_t r = 0; r < matrices.size(); ++r)
            {
                float mean = 0;
                for (const uint32_t bone : parts[part][r])
                    mean += float(1 << bone) / float(parts[part][r].size());
                ASSERT_NEAR(matrices[r].rows[0][3], mean, 1e-3f)
                    << "round " << round << " part " << part << " range " << r;
            }
        }
    }
}

TEST_F(ModelTest, BonesKeepTheirMatricesWhenTheGeosetChanges)
{
    const Owned<HGrGeoset> first = MakeRanges({{0}, {1}, {2}}), second = MakeRanges({{2}, {1, 0}});
    const Owned<HGrModel> model = MakeModel(first, plain);
    for (uint32_t bone = 0; bone < 3; ++bone)
    {
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransTranslate(GR_TRANS_MODEL, {float(bone), 0, 0});
        GrModelSetTransform(model.get(), bone);
    }
    GrModelSetGeoset(model.get(), 0, second.get());
    const auto matrices = GrModelGetTransformSet(ObjectOf(model), 0);
    EXPECT_EQ(matrices[0].rows[0][3], 2);
    EXPECT_EQ(matrices[1].rows[0][3], 0.5f);
}

TEST_F(ModelTest, BadTransformsBecomeTheIdentity)
{
    const Owned<HGrModel> model = MakeModel(triangle, plain);
    for (const float place : {1e6f, std::nanf(""), INFINITY})
    {
        GrTransLoadMatrix(GR_TRANS_MODEL, {{{2, 0, 0, place}, {0, 2, 0, 0}, {0, 0, 2, 0}}, GR_MATRIX_SCALED});
        GrModelSetTransform(model.get(), 0);
        EXPECT_EQ(GrModelGetTransformSet(ObjectOf(model), 0)[0].rows[0][0], 1);
    }
    CheckRecorder checks;
    GrModelSetTransform(model.get(), 1);
    GrModelSetCategory(model.get(), GR_MODEL_CATEGORIES);
    GrModelShowPart(model.get(), 1, false);
    EXPECT_EQ(checks.Take(), 3);
}

// The order of the packets against a plain sort by the rules of each bucket.
TEST_F(ModelTest, PartsComeInTheOrderOfTheirBuckets)
{
    struct Part
    {
        GrMaterialDrawInfo info;
        float depth;
        uint32_t model;
    };
    std::mt19937 random(17);
    std::vector<Owned<HGrMaterial>> materials;
    std::vector<Owned<HGrModel>> models;
    std::vector<HGrModel> handles;
    std::vector<Part> parts;
    for (int i = 0; i < 400; ++i)
    {
        const auto order = uint32_t(1 + random() % 15), description = uint32_t(1 + random() % 6),
                   textures = uint32_t(1 + random() % 6);
        const GrMaterialDrawInfo info = {description * 16 + order, 0, textures, 0, order};
        materials.push_back(MakeMaterial(info));
        models.push_back(MakeModel(triangle, materials.back()));
        const float z = 10 + float(i * 7919 % 900);
        PlaceModel(models.back(), {0, 0, z});
        handles.push_back(models.back().get());
        parts.push_back({info, z, ObjectOf(models.back()).Id()});
    }
    GrDeviceRenderModels(test.device, handles);

    std::map<uint32_t, float> nearest, nearestTextures;
    for (const Part& part : parts)
    {
        const auto lower = [&](auto& depths, uint32_t key)
        { depths[key] = std::min(depths.emplace(key, INFINITY).first->second, part.depth); };
        lower(nearest, part.info.description);
        lower(nearestTextures, part.info.textureSet);
    }
    const auto byKeys = [](const Part& a, const Part& b)
    {
        return a.info.description != b.info.description ? a.info.description < b.info.description
                                                        : a.info.textureSet < b.info.textureSet;
    };
    std::stable_sort(parts.begin(), parts.end(),
                     [&](const Part& a, const Part& b)
                     {
                         if (a.info.sortOrder != b.info.sortOrder)
                             return a.info.sortOrder < b.info.sortOrder;
                         if (a.info.sortOrder >= 12 && a.info.sortOrder <= 14)
                             return byKeys(a, b);
                         if (a.info.sortOrder > 3)
                             return a.depth != b.depth ? a.depth > b.depth : byKeys(a, b);
                         if (a.info.description != b.info.description)
                             return nearest[a.info.description] < nearest[b.info.description];
                         return nearestTextures[a.info.textureSet] < nearestTextures[b.info.textureSet];
                     });

    uint32_t material = 0, textures = 0, drawn = 0, group = 0;
    for (const DdiRecorder::Packet& packet : Flush())
        if (const auto* m = packet.As<DdiMaterial>())
            material = m->material;
        else if (const auto* t = packet.As<DdiTextureSet>())
            textures = t->textureSet;
        else if (packet.Op() == DdiOp::DRAW_GEOSET)
        {
            const Part& expected = parts[drawn];
            ASSERT_EQ(packet.Draw().model, expected.model) << "draw " << drawn;
            ASSERT_EQ(material, expected.info.description);
            ASSERT_EQ(textures, expected.info.textureSet);
            const bool isOrdered =
                expected.info.sortOrder > 3 && !(expected.info.sortOrder >= 12 && expected.info.sortOrder <= 14);
            const bool isNewBucket = drawn == 0 || parts[drawn - 1].info.sortOrder != expected.info.sortOrder;
            ASSERT_EQ(packet.Draw().group, group += isOrdered || isNewBucket);
            ++drawn;
        }
    EXPECT_EQ(drawn, parts.size());
}

TEST_F(ModelTest, GroupsMayKeepTheOrderOfEarlierCalls)
{
    const Owned<HGrMaterial> other = MakeMaterial({2, 0, 1, 0, 2}), unknown = MakeMaterial({9000, 0, 1, 0, 2});
    const Owned<HGrModel> models[] = {MakeModel(triangle, plain), MakeModel(triangle, other),
                                      MakeModel(triangle, unknown)};
    const HGrModel handles[] = {models[0].get(), models[1].get(), models[2].get()};
    const auto materialsDrawn = [&](size_t count, uint32_t flags)
    {
        GrDeviceRenderModels(test.device, {handles, count}, flags);
        std::vector<uint32_t> drawn;
        for (const auto& packet : Flush())
            if (const auto* material = packet.As<DdiMaterial>())
                drawn.push_back(material->material);
        return drawn;
    };
    PlaceModel(models[0], {0, 0, 20});
    PlaceModel(models[1], {0, 0, 30});
    EXPECT_EQ(materialsDrawn(2, 0), (std::vector<uint32_t>{1, 2}));
    PlaceModel(models[0], {0, 0, 40});
    PlaceModel(models[2], {0, 0, 50});
    EXPECT_EQ(materialsDrawn(3, GR_RENDER_KEEP_DEPTHS), (std::vector<uint32_t>{9000, 1, 2}));
    EXPECT_EQ(materialsDrawn(3, 0), (std::vector<uint32_t>{2, 1, 9000}));
}

TEST_F(ModelTest, OnlyVisiblePartsAreDrawn)
{
    const Owned<HGrMaterial> last = MakeMaterial({2, 0, 1, 0x2000, 16});
    const HGrGeoset geosets[] = {triangle.get(), triangle.get(), triangle.get()};
    const HGrMaterial materials[] = {plain.get(), plain.get(), last.get()};
    const uint32_t visible[] = {1, 0, 1};
    const Owned<HGrModel> model(GrModelCreate(geosets, materials, visible));
    const Owned<HGrModel> behind = MakeModel(triangle, plain);
    GrModelSetColor(model.get(), 0xFF808080);
    PlaceModel(model, {0, 0, 20});
    PlaceModel(behind, {0, 0, -20});
    const HGrModel both[] = {model.get(), behind.get()};

    const auto partsDrawn = [&](uint32_t flags)
    {
        GrDeviceRenderModels(test.device, both, flags);
        std::vector<std::pair<uint32_t, uint32_t>> drawn;
        for (const auto& packet : Flush())
            if (packet.Op() == DdiOp::DRAW_GEOSET)
                drawn.emplace_back(packet.Draw().part, packet.Draw().color);
        return drawn;
    };
    using Drawn = std::vector<std::pair<uint32_t, uint32_t>>;
    EXPECT_EQ(partsDrawn(0), (Drawn{{0, 0xFF808080}}));
    EXPECT_EQ(partsDrawn(GR_RENDER_LAST_BUCKET), (Drawn{{2, 0x7F404040}}));
}

// Each of them takes as long as thousands of small ones.
TEST_F(ModelTest, TrianglesThatFillTheScreenHaveAnEnd)
{
    bool isMerged = false;     // as plants are
    const auto isDrawn = [&](uint32_t triangles, std::initializer_list<float> distances)
    {
        const Vec3 vertices[] = {{-100, -100, 0}, {100, -100, 0}, {0, 200, 0}};
        std::vector<uint16_t> indices(3 * triangles);
        for (size_t i = 0; i < indices.size(); ++i)
            indices[i] = i % 3;
        const Owned<HGrGeoset> geoset(GrGeosetCreate(3, GR_FVF_POSITION, vertices, 3 * triangles, indices.data()));
        const HGrGeoset merged[] = {geoset.get()};
        const GrMergePlace place = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0}, {0, 1, 0}};
        const Owned<HGrModel> model = isMerged
                                          ? Owned<HGrModel>(GrModelCreateMerged(merged, plain.get(), {&place, 1}, 0))
                                          : MakeModel(geoset, plain);
        const HGrModel models[] = {model.get()};
        bool isInLastPicture = false;
        for (const float distance : distances)
        {
            PlaceModel(model, {0, 0, distance});
            GrDeviceRenderModels(test.device, models);
            isInLastPicture =
                std::ranges::any_of(Flush(), [](const auto& packet) { return packet.Op() == DdiOp::DRAW_GEOSET; });
        }
        return isInLastPicture;
    };
    for (const bool merges : {false, true})
    {
        isMerged = merges;
        EXPECT_TRUE(isDrawn(300, {20}));
        EXPECT_FALSE(isDrawn(30000, {20}));
        EXPECT_TRUE(isDrawn(3000, {900}));
    }
    isMerged = false;
    EXPECT_FALSE(isDrawn(3000, {900, 20, 20})) << "it came closer";
}

// Each triangle could be as large as its tree, but none is.
TEST_F(ModelTest, ForestsAreDrawnToTheLastTree)
{
    constexpr uint32_t TRIANGLES = 100;
    constexpr size_t TREES = 1000;
    const Vec3 vertices[] = {{-50, 0, 0}, {-49, 0, 0}, {-50, 1, 0}, {50, 0, 0}, {49, 0, 0}, {50, 1, 0}};
    std::vector<uint16_t> indices(3 * TRIANGLES);
    for (size_t i = 0; i < indices.size(); ++i)
        indices[i] = i % std::size(vertices);
    const Owned<HGrGeoset> geoset(
        GrGeosetCreate(std::size(vertices), GR_FVF_POSITION, vertices, 3 * TRIANGLES, indices.data()));
    std::vector<Owned<HGrModel>> trees;
    std::vector<HGrModel> models;
    while (trees.size() < TREES)
    {
        PlaceModel(trees.emplace_back(MakeModel(geoset, plain)), {0, 0, 900});
        models.push_back(trees.back().get());
    }
    GrDeviceRenderModels(test.device, models);
    EXPECT_EQ(std::ranges::count_if(Flush(), [](const auto& packet) { return packet.Op() == DdiOp::DRAW_GEOSET; }),
              TREES);
}

TEST_F(ModelTest, ACameraThatIsNowhereDoesNoHarm)
{
    const TestImage image({4, 4}, 0xFFFFFFFF);
    const Owned<HGrTexture> texture(GrTextureCreate(image.view));
    const GrMatLayer layer = {texture.get()};
    const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}));
    const Owned<HGrModel> model = MakeModel(triangle, material);
    const HGrModel models[] = {model.get()};
    GrTransTranslate(GR_TRANS_VIEW, {NAN, 0, 0});
    PlaceModel(model, {0, 0, 20});
    GrDeviceRenderModels(test.device, models);
    Flush();

    LookAlongZ();
    PlaceModel(model, {0, 0, 20});
    GrDeviceRenderModels(test.device, models);
    EXPECT_EQ(Flush().back().Op(), DdiOp::DRAW_GEOSET);
}

TEST_F(ModelTest, QueuedModelsStayAsTheyAre)
{
    Owned<HGrModel> model = MakeModel(triangle, plain);
    PlaceModel(model, {0, 0, 20});
    const GrMatConst constant = GrMatConstDefineVector("test part value");
    GrModelSetPartConstant(model.get(), 0, constant, {1, 2, 3, 4});
    const HGrModel handles[] = {model.get()};
    GrDeviceRenderModels(test.device, handles);

    // What a part is drawn with is what it had when it was queued.
    for (int i = 0; i < 50; ++i)
        GrModelSetPartConstant(model.get(), 0, GrMatConstDefineVector(("test " + std::to_string(i)).c_str()), {});
    CheckRecorder checks;
    GrModelSetGeoset(model.get(), 0, triangle.get());
    GrModelSetMaterial(model.get(), 0, plain.get());
    GrModelBindCurrentView(model.get());
    GrModelSetLightZone(handles, nullptr);
    EXPECT_EQ(checks.Take(), 4);
    auto packets = Flush();
    ASSERT_EQ(packets.size(), 4);
    EXPECT_EQ(packets[3].Draw().constantCount, 1);
    EXPECT_EQ(packets[3].Draw().Constants()->value.w, 4);
    EXPECT_EQ(packets[0].As<DdiDrawBatch>()->totalSize, packets[0].Header().size + packets[1].Header().size +
                                                            packets[2].Header().size + packets[3].Header().size);

    // A model that ends in the queue is reported. Nothing meets it afterwards, nor draws the next one in its place.
    GrDeviceRenderModels(test.device, handles);
    model.reset();
    EXPECT_EQ(checks.Last(), "Model closed while in render queue");
    EXPECT_EQ(checks.Take(), 1);
    const Owned<HGrModel> next = MakeModel(triangle, plain);
    packets = Flush();
    EXPECT_FALSE(GrIdExists(GR_ID_MODEL, packets.back().Draw().model));
    EXPECT_EQ(checks.Take(), 0);
}

// However still its models were, a list sends what they are drawn with now.
TEST_F(ModelTest, ListsShowEachChangeAtOnce)
{
    const TestImage image({4, 4}, 0xFFFFFFFF);
    const Owned<HGrTexture> texture(GrTextureCreate(image.view));
    const GrMatLayer layer = {texture.get()};
    const Owned<HGrMaterial> textured(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
    const Owned<HGrMaterial> lit = MakeMaterial({2, GR_MAT_LIT, 1, 0, 2});
    const Owned<HGrGeoset> other = MakeTriangle();
    Owned<HGrLight> sun(GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFFFFFFF, 1));
    const Owned<HGrModel> first = MakeModel(triangle, textured), second = MakeModel(triangle, plain);
    const HGrModel models[] = {first.get(), second.get()}, changed = first.get();
    PlaceModel(first, {0, 0, 20});
    PlaceModel(second, {0, 0, 30});

    const std::pair<const char*, std::function<void()>> changes[] = {
        {"colour", [=] { GrModelSetColor(changed, 0x80123456); }},
        {"a part's colour", [=] { GrModelSetPartColor(changed, 0, 0x70123456); }},
        {"alpha", [=] { GrModelSetAlpha(changed, 9); }},
        {"fade", [=] { GrModelSetFade(changed, 99); }},
        {"hidden", [=] { GrModelShow(changed, false); }},
        {"shown", [=] { GrModelShowPart(changed, 0, true); }},
        {"constant",
         [=] {
             GrModelSetPartConstant(changed, 0, GrMatConstDefineVector("test list"), {1, 2, 3, 4});
         }},
        {"behind the camera",
         [&] {
             PlaceModel(first, {0, 0, -20});
         }},
        {"back again", [=] { GrModelResetTransform(changed, 0); }},
        {"geoset", [&] { GrModelSetGeoset(changed, 0, other.get()); }},
        {"material", [&] { GrModelSetMaterial(changed, 0, plain.get()); }},
        {"another camera",
         [=]
         {
             LookAlongZ(500);
             GrModelBindCurrentView(changed);
         }},
        {"lit", [&] { GrModelSetMaterial(changed, 0, lit.get()); }},
        {"without its light", [&] { sun.reset(); }},
    };
    const Owned<HGrModelList> list(GrModelListCreate());
    GrModelListSet(list.get(), models);
    const auto draw = [&](bool asList)
    {
        asList ? GrModelListRender(test.device, list.get()) : GrDeviceRenderModels(test.device, models);
        std::vector<std::vector<uint64_t>> packets;
        for (const DdiRecorder::Packet& packet : Flush())
            if (!packet.As<DdiLight>())     // which comes only when it has changed
                packets.push_back(packet.words);
        return packets;
    };
    for (const auto& [name, change] : changes)
    {
        for (int still = 0; still < 3; ++still)
            draw(true);
        EXPECT_EQ(draw(true), draw(false)) << "before " << name;
        const auto before = draw(true);
        change();
        const auto after = draw(true);
        EXPECT_NE(after, before) << name;
        EXPECT_EQ(after, draw(false)) << name;
    }

    // A model in the queue stays as it is, whether or not its packets are old.
    GrModelListRender(test.device, list.get());
    CheckRecorder checks;
    GrModelSetMaterial(changed, 0, plain.get());
    EXPECT_EQ(checks.Take(), 1);
    Flush();
    GrModelListSet(list.get(), {});
    GrModelListRender(test.device, list.get());
    GrDeviceFlush(test.device);
    EXPECT_TRUE(test.layer.Take(DdiOp::DRAW_GEOSET).empty());
}

TEST_F(ModelTest, CopiesDrawLikeTheirModel)
{
    Owned<HGrModel> model = MakeModel(triangle, plain);
    PlaceModel(model, {1, 2, 20});
    GrModelSetColor(model.get(), 0xFF102030);
    GrModelSetAlpha(model.get(), 0x80);
    GrModelSetId(model.get(), 77);
    const GrMatConst constant = GrMatConstDefineVector("test part value");
    GrModelSetPartConstant(model.get(), 0, constant, {1, 2, 3, 4});
    const Owned<HGrModel> copy(GrModelClone(model.get()));
    model.reset();

    const HGrModel handles[] = {copy.get()};
    GrDeviceRenderModels(test.device, handles);
    const DdiRecorder::Packet draw = Flush().back();
    EXPECT_EQ(draw.Draw().color, 0x80102030);
    EXPECT_EQ(draw.Draw().Constants()->value.y, 2);
    EXPECT_EQ(DdiModelGetId(draw.Draw().model), 0);
    EXPECT_EQ(DdiModelGetTransforms(draw.Draw().model, 0)->rows[1][3], 2);
}

TEST_F(ModelTest, RaysHitThePartsThatAreShown)
{
    const Owned<HGrMaterial> glass = MakeMaterial({2, GR_MAT_TRANSLUCENT, 1, 0, 11});
    const HGrGeoset geosets[] = {triangle.get(), triangle.get()};
    const HGrMaterial materials[] = {plain.get(), glass.get()};
    const Owned<HGrModel> model(GrModelCreate(geosets, materials));
    PlaceModel(model, {5, 0, 20});
    constexpr float MISSED = 100;
    const auto distanceFrom = [&](float x, float spread = 0, uint32_t flags = 0, float reach = 100)
    {
        float distance = reach;
        const bool isHit = GrModelIntersectRay(model.get(), {x, 0, 50}, {0, 0, -1}, spread, distance, flags);
        EXPECT_EQ(isHit, distance < reach);
        return distance;
    };
    EXPECT_NEAR(distanceFrom(5), 30, 1e-3f);
    EXPECT_EQ(distanceFrom(5, 0, 0, 10), 10);
    EXPECT_EQ(distanceFrom(0), MISSED);
    EXPECT_LT(distanceFrom(0, 0.2f), MISSED);
    GrModelShowPart(model.get(), 0, false);
    EXPECT_NEAR(distanceFrom(5), 30, 1e-3f);
    EXPECT_EQ(distanceFrom(5, 0, GR_RAY_SKIP_TRANSLUCENT), MISSED);

    CheckRecorder checks;
    float distance = MISSED;
    EXPECT_FALSE(GrModelIntersectRay(model.get(), {5, 0, 50}, {0, 0, -1.02f}, 0, distance, 0));
    EXPECT_EQ(checks.Last(), "Invalid unit vector");
}

TEST_F(ModelTest, MergesGeosetsIntoOnePart)
{
    const HGrGeoset geosets[] = {triangle.get(), triangle.get()};
    const GrMergePlace places[] = {{{1, 0, 0, 10}, {0, 1, 0, 20}, {0, 0, 1, 50}, {1, 0, 0}, {0, 1, 0}},
                                   {{2, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 2, 60}, {1, 0, 0}, {0, 1, 0}}};
    const Owned<HGrModel> model(
        GrModelCreateMerged(geosets, plain.get(), places, GR_MERGE_POSITION | GR_MERGE_ZERO << 4));
    ASSERT_TRUE(model);
    const auto& merged = static_cast<const CIGrGeoset&>(*GrModelGetPartGeoset(ObjectOf(model), 0));
    const DdiGeosetIndices indices = DdiGeosetGetIndices(merged.Id());
    const DdiGeosetVertices vertices = DdiGeosetGetVertices(GrGeosetGetVertexId(merged));
    EXPECT_EQ(std::vector<uint16_t>(indices.indices, indices.indices + indices.indexCount),
              (std::vector<uint16_t>{0, 1, 2, 3, 4, 5}));
    ASSERT_EQ(vertices.format, 0x305);
    float vertex[10];
    std::memcpy(vertex, vertices.vertices, sizeof vertex);     // its place fills set 0
    EXPECT_EQ(std::vector<float>(vertex, vertex + 10), (std::vector<float>{9, 19, 50, 0, 0, 1, 10, 20, 0, 0}));
    std::memcpy(vertex, vertices.vertices + 5 * sizeof vertex, sizeof vertex);
    EXPECT_EQ(vertex[1], 2);

    // Once nobody wants them they are gone, and are written again for whoever does.
    const std::vector<uint8_t> before(vertices.vertices, vertices.vertices + 6 * sizeof vertex);
    for (int frame = 0; frame < 2; ++frame)
        GrGeosetFrameUpdate();
    EXPECT_TRUE(std::ranges::equal(
        before, std::span(DdiGeosetGetVertices(GrGeosetGetVertexId(merged)).vertices, before.size())));
    EXPECT_EQ(DdiGeosetGetIndices(merged.Id()).indices[5], 5);
    {
        CheckRecorder checks;
        GrGeosetSetIndices(triangle.get(), 2, static_cast<uint16_t*>(MemAlloc(2 * sizeof(uint16_t), MEM_ZERO)), 3,
                           GR_OWN_INDICES);
        EXPECT_EQ(checks.Take(), 1u) << "the merged one is written with these";
    }

    // More vertices than 16-bit indices can name.
    const std::vector<float> points(40000 * 3);
    const uint16_t index[] = {0, 1, 39999};
    const Owned<HGrGeoset> large(GrGeosetCreate(40000, GR_FVF_POSITION, points.data(), 3, index));
    const HGrGeoset twice[] = {large.get(), large.get()};
    EXPECT_FALSE(GrModelCreateMerged(twice, plain.get(), places, 0));

    // Vertices that follow different bones, as a file may have them.
    const Owned<HGrGeoset> bending = MakeRanges({{0}, {1}});
    const HGrGeoset mixed[] = {triangle.get(), bending.get()};
    EXPECT_FALSE(GrModelCreateMerged(mixed, plain.get(), places, 0));
}

TEST_F(ModelTest, GeosetsFromDamagedFilesAreRefused)
{
    struct
    {
        float position[3];
        uint32_t range;
    } vertices[2] = {{{}, 0}, {{}, 2}};
    constexpr GrFvf FORMAT = GR_FVF_POSITION | GR_FVF_MATRIX_INDEX;
    const uint16_t good[] = {0, 1, 0}, bad[] = {0, 2, 0};
    const uint32_t bones[] = {0, 1, 2, 3, 4, 5}, none[] = {0, 1}, many[] = {1, 5}, three[] = {3, 4};
    EXPECT_FALSE(GrGeosetCreateEx(2, FORMAT, vertices, 3, good, 2, nullptr, bones));     // range 2
    vertices[1].range = 1;
    EXPECT_TRUE(Owned<HGrGeoset>(GrGeosetCreateEx(2, FORMAT, vertices, 3, good, 2, nullptr, bones)));
    EXPECT_FALSE(GrGeosetCreateEx(2, FORMAT, vertices, 3, bad, 2, nullptr, bones));
    for (const uint32_t* counts : {none, many, three})
        EXPECT_FALSE(GrGeosetCreateEx(2, FORMAT, vertices, 3, good, 2, counts, bones));
    {
        CheckRecorder checks;
        auto* small = static_cast<uint8_t*>(MemAlloc(8));
        EXPECT_FALSE(GrGeosetCreate(100, FORMAT, small, 3, good, GR_OWN_VERTICES));
        EXPECT_EQ(checks.Take(), 1u);
    }
    EXPECT_FALSE(GrGeosetCreate(2, GR_FVF_NORMAL, vertices, 3, good));
    for (const float place : {std::nanf(""), 3e38f})
    {
        vertices[1].position[2] = place;
        EXPECT_FALSE(GrGeosetCreateEx(2, FORMAT, vertices, 3, good, 2, nullptr, bones));
    }
}

#ifdef __SANITIZE_ADDRESS__
// Memory is only taken while things are made: not for moving, lighting and drawing them.
TEST_F(ModelTest, ASteadyFrameAllocatesNothing)
{
    test.layer.keepsPackets = false;
    const Owned<HGrMaterial> lit = MakeMaterial({2, GR_MAT_LIT, 1, 0, 2});
    const Owned<HGrLight> sun(GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFFFFFFF, 1));
    std::vector<Owned<HGrModel>> models;
    std::vector<HGrModel> handles;
    for (int i = 0; i < 50; ++i)
    {
        models.push_back(MakeModel(triangle, i % 2 ? lit : plain));
        handles.push_back(models.back().get());
    }
    float time = 0;
    const auto draw = [&]
    {
        time = std::fmod(time + 0.1f, 1.0f);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransTranslate(GR_TRANS_VIEW, {time, 0, 0});
        for (int i = 0; i < 50; ++i)
            PlaceModel(models[static_cast<size_t>(i)], {float(i), time, 100});
        GrDeviceClear(test.device, DDI_CLEAR_TARGET, 0);
        GrDeviceRenderModels(test.device, handles);
        GrDeviceEndFrame(test.device);
    };
    for (int i = 0; i < 10; ++i)
        draw();
    EXPECT_EQ(CountSteadyAllocations(draw), 0u);
}
#endif

// --- Lights ---

namespace
{
// The lights that each draw's mask stands for, by their blue value.
std::vector<std::set<int>> LightsOfDraws(const std::vector<DdiRecorder::Packet>& packets, size_t* batches = nullptr)
{
    std::vector<std::set<int>> draws;
    std::map<uint32_t, int> slots;
    for (const auto& packet : packets)
        if (const auto* light = packet.As<DdiLight>())
            slots[light->slot] = static_cast<int>(std::lround(light->color[0] * 255));
        else if (packet.As<DdiDrawBatch>() && batches)
            ++*batches;
        else if (packet.Op() == DdiOp::DRAW_GEOSET)
        {
            draws.emplace_back();
            for (uint32_t slot = 0; slot < DDI_LIGHT_SLOTS; ++slot)
                if (packet.Draw().lights >> slot & 1)
                    draws.back().insert(slots[slot]);
        }
    return draws;
}
}

// However many lights there are, each part has those that reach it when it is drawn.
TEST_F(ModelTest, PartsGetTheLightsThatReachThem)
{
    std::mt19937 random(13);
    std::uniform_real_distribution<float> place(-200, 200);
    const Owned<HGrMaterial> lit = MakeMaterial({1, GR_MAT_LIT, 1, 0, 12});
    const Owned<HGrLightZone> zone(GrLightZoneCreate(GR_ZONE_EXCLUSIVE)), grid(GrLightZoneCreate(GR_ZONE_EXCLUSIVE));
    GrLightZoneSetPartition(grid.get(), {-400, -400, 400, 400}, 2);

    struct Light
    {
        Vec3 place;
        float range;
    };
    std::vector<Light> lights;
    std::vector<Owned<HGrLight>> handles;
    for (uint32_t i = 0; i < 120; ++i)
    {
        lights.push_back({{place(random), place(random), 500}, 40});
        for (const auto& in : {zone.get(), grid.get()})
        {
            handles.emplace_back(GrLightCreateInZone(in, GrLightKind::POINT, i, 1));
            GrLightSetRange(handles.back().get(), 0, 40);
            GrLightSetPosition(handles.back().get(), lights.back().place, false);
        }
    }
    std::vector<Owned<HGrModel>> models;
    std::vector<HGrModel> drawn;
    std::vector<std::set<int>> expected;
    for (int i = 0; i < 60; ++i)
    {
        const Vec3 at = {place(random), place(random), 500};
        models.push_back(MakeModel(triangle, lit));
        PlaceModel(models.back(), at);
        drawn.push_back(models.back().get());
        expected.emplace_back();
        for (size_t n = 0; n < lights.size(); ++n)
            if (std::abs(lights[n].place.x - at.x) < 41 && std::abs(lights[n].place.y - at.y) < 41)
                expected.back().insert(static_cast<int>(n));
    }
    for (const auto& in : {zone.get(), grid.get()})
    {
        GrModelSetLightZone(drawn, in);
        GrDeviceRenderModels(test.device, drawn);
        size_t batches = 0;
        EXPECT_EQ(LightsOfDraws(Flush(), &batches), expected);
        EXPECT_GT(batches, 1);     // 32 slots can't hold them all at once
    }
}

TEST_F(ModelTest, LightsKeepTheirSlotsAndAreSentOnlyWhenTheyChange)
{
    const Owned<HGrMaterial> lit = MakeMaterial({1, GR_MAT_LIT, 1, 0, 2});
    const Owned<HGrModel> model = MakeModel(triangle, lit);
    PlaceModel(model, {0, 0, 20});
    const HGrModel handles[] = {model.get()};
    const Owned<HGrLight> sun(GrLightCreate(GrLightKind::DIRECTIONAL, 0xFF0080FF, 2));
    const Owned<HGrLight> lamp(GrLightCreate(GrLightKind::POINT, 0xFF000001, 1));

    GrDeviceRenderModels(test.device, handles);
    GrLightSetPosition(lamp.get(), {}, false);     // where it is already
    GrDeviceRenderModels(test.device, handles);
    GrLightSetPosition(lamp.get(), {1, 0, 0}, false);
    GrDeviceRenderModels(test.device, handles);
    std::vector<DdiLight> sent;
    for (const auto& packet : Flush())
        if (const auto* light = packet.As<DdiLight>())
            sent.push_back(*light);
    ASSERT_EQ(sent.size(), 3);
    EXPECT_EQ(sent[0].color[0], 2.0f);
    EXPECT_NEAR(sent[0].color[1], 1.0039f, 1e-3f);
    EXPECT_EQ(sent[0].color[2], 0.0f);
    EXPECT_EQ(sent[2].position[0], 1);
    EXPECT_EQ(sent[2].slot, sent[1].slot);

    // Off, or in the way of an exclusive zone, a light lights nothing.
    const auto lightCount = [&]
    {
        GrDeviceRenderModels(test.device, handles);
        return LightsOfDraws(Flush())[0].size();
    };
    EXPECT_EQ(lightCount(), 2);
    GrLightDisable(lamp.get());
    EXPECT_EQ(lightCount(), 1);
    const Owned<HGrLightZone> dark(GrLightZoneCreate(GR_ZONE_EXCLUSIVE));
    GrModelSetLightZone(handles, dark.get());
    EXPECT_EQ(lightCount(), 0);

    CheckRecorder checks;
    GrLightSetRange(sun.get(), 0, 10);
    GrLightSetDirection(lamp.get(), {0, 0, 1}, false);
    EXPECT_EQ(checks.Take(), 2);
}
