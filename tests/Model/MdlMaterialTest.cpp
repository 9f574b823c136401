#include "Core/TestDevice.h"
#include "Core/TestImage.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Model/Amet.h"
#include "Model/MdlInt.h"
#include "ModelFile.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <bit>

namespace
{
constexpr uint32_t TINTS = 1, PROJECTS = 2;

// A table with entries of white layers.
class EffectFile
{
public:
    EffectFile()
    {
        AddWords(std::vector<uint32_t>(19));
        bytes[0] = 'A';
        bytes[1] = 'M';
        bytes[2] = 'E';
        bytes[3] = 'T';
        Set(4, 1);
        Set(60, 1);
        Point(64, AddWords({0xFFFFFFFF}));
    }

    uint32_t AddWords(const std::vector<uint32_t>& words)
    {
        const auto place = static_cast<uint32_t>(bytes.size());
        ByteWriter(bytes).WriteList(words);
        return place;
    }
    void Set(uint32_t place, uint32_t value) { ByteWriter(bytes).Put(place, value); }
    void Point(uint32_t place, uint32_t target) { Set(place, target - place); }

    struct Entry
    {
        uint32_t word, flags, layerCount;
    };
    void AddEntries(const std::vector<Entry>& entries)
    {
        std::vector<uint32_t> words, places;
        for (const auto& [word, flags, layerCount] : entries)
        {
            const uint32_t columns = AddWords(std::vector<uint32_t>(layerCount));
            places.push_back(AddWords({flags, layerCount, 0, 0, 0, 0, 0}));
            for (uint32_t field = 8; field <= 24; field += 4)
                Point(places.back() + field, columns);
            words.push_back(word);
        }
        Set(16, static_cast<uint32_t>(entries.size()));
        Point(20, AddWords(words));
        const uint32_t offsets = AddWords(places);
        for (uint32_t i = 0; i < entries.size(); ++i)
            Point(offsets + 4 * i, places[i]);
        Point(28, offsets);
        Point(40, offsets);     // there are no materials to replace
    }
    std::string String() const { return {bytes.begin(), bytes.end()}; }

    Bytes bytes;
};

class MdlMaterialTest : public testing::Test
{
protected:
    MdlMaterialTest()
    {
        ModelSetCacheHold(true);
        WritePerson();

        EffectFile effects;
        effects.AddEntries({{5, TINTS, 1}, {0x0A, PROJECTS, 1}, {0x0A14, 0, 1}});
        m_root.Write("effects", effects.String());
        ModelEffectsInitialize(FILE_ID_NONE, u"C:\\effects");
    }
    ~MdlMaterialTest() override
    {
        ModelSetLightingMode(false);
        ModelDataFlush();
        ModelSetCacheHold(false);
    }

    // The second texture is in the first slot.
    void WritePerson(uint8_t textureKind = 0)
    {
        GeometryFile geometry;
        geometry.header.hasSlots = 1;
        geometry.header.stageCount = 2;
        constexpr uint16_t LIT = 0x2 | 0x8;
        const auto second = static_cast<uint8_t>(1 | textureKind);
        geometry.materials = BytesOf(MdlFileMaterial{0, 0, 0, 0, 2}, std::array<uint16_t, 2>{LIT, LIT}, uint16_t{0},
                                     std::array<uint32_t, 2>{}, std::array<uint8_t, 2>{0, 3},
                                     std::array<uint8_t, 2>{0, second}, std::array<uint8_t, 2>{0, 1});
        ChunkedFile file;
        file.Add(MDL_SKELETON, SkeletonFile().Chunk());
        file.Add(MDL_GEOMETRY, geometry.Chunk());
        file.Add(MDL_TEXTURES, NamesChunk({u"skin", u"clothes"}));
        m_root.Write("person.mdl", file.Save());
    }
    static constexpr uint8_t CUBE = 0x80;

    Owned<HModel> Create(HGrTexture clothes = nullptr, uint32_t flags = 0)
    {
        return Owned<HModel>(ModelCreate(u"C:\\person.mdl", {}, flags, {clothes}));
    }
    static MdlInstance& Of(const Owned<HModel>& model) { return *MdlGetInstance(model.get()); }
    static const ModelMaterialSet* SetOf(const Owned<HModel>& model) { return Of(model).opaqueMaterials; }
    static Owned<HGrTexture> Color(uint32_t argb) { return Owned<HGrTexture>(GrBuildColorTexture(argb)); }

    TestDevice m_device;
    TestRoot m_root;
};
}

TEST_F(MdlMaterialTest, ModelsThatLookAlikeShareTheirMaterials)
{
    const auto red = Color(0xFFFF0000), blue = Color(0xFF0000FF);
    const auto first = Create(red.get()), same = Create(red.get()), other = Create(blue.get());
    EXPECT_EQ(SetOf(first), SetOf(same));
    EXPECT_EQ(SetOf(first)->references, 2u);
    EXPECT_NE(SetOf(first), SetOf(other));

    ModelSetTexture(first.get(), 0, blue.get());
    EXPECT_EQ(SetOf(first), SetOf(other));
    EXPECT_EQ(SetOf(same)->references, 1u);
    EXPECT_NE(SetOf(first), SetOf(Create(blue.get(), MODEL_NO_FOG)));
    ModelSetLightingMode(true);
    EXPECT_NE(SetOf(first), SetOf(Create(blue.get())));
}

TEST_F(MdlMaterialTest, InstancesHaveSlotTexturesOfTheirOwn)
{
    const auto person = Create(), other = Create();
    const ModelSlotTexture mine = ModelGetTexture(person.get(), 0), theirs = ModelGetTexture(other.get(), 0);
    ASSERT_TRUE(mine.texture && theirs.texture);
    EXPECT_NE(HandleGetObject(mine.texture.get()), HandleGetObject(theirs.texture.get()));

    const auto red = Color(0xFFFF0000);
    ModelSetTexture(person.get(), 0, red.get());
    EXPECT_EQ(GrTextureGetId(ModelGetTexture(person.get(), 0).texture.get()), GrTextureGetId(red.get()));
    ModelSetTexture(person.get(), 0, nullptr);
    EXPECT_NE(GrTextureGetId(ModelGetTexture(person.get(), 0).texture.get()), GrTextureGetId(red.get()));
}

// What is put on people and things is painted on flat textures, whatever a file has there.
TEST_F(MdlMaterialTest, SlotsForFlatTexturesHaveNoCubes)
{
    WritePerson(CUBE);
    const auto person = Create();
    if (const ModelSlotTexture skin = ModelGetTexture(person.get(), 0); skin.texture)
        GrTextureAdjustColors(skin.texture.get(), {.brightness = 1});
    EXPECT_TRUE(SetOf(person)->slots[0].material);
}

TEST_F(MdlMaterialTest, UnusedMaterialsStayForTenSeconds)
{
    const auto red = Color(0xFFFF0000);
    auto person = Create(red.get());
    const MdlGeometryRef geometry = Of(person).geometry;
    const size_t sets = geometry->materialSets.size();
    const ModelMaterialSet* set = SetOf(person);
    person.reset();
    ModelMaterialSetsExpire(10 * MDL_SECOND - 1);
    EXPECT_EQ(geometry->materialSets.size(), sets);
    person = Create(red.get());
    EXPECT_EQ(SetOf(person), set);

    person.reset();
    ModelMaterialSetsExpire(10 * MDL_SECOND);
    EXPECT_TRUE(geometry->materialSets.empty());
}

TEST_F(MdlMaterialTest, TheGreatestEffectsAreActive)
{
    const auto person = Create();
    const auto active = [&person] { return Of(person).effects; };
    using Effects = std::array<uint8_t, MDL_EFFECTS>;
    for (const uint32_t effect : {20, 40, 10, 30, 5, 0, 30})
        ModelEffectAdd(person.get(), effect);
    EXPECT_EQ(active(), (Effects{40, 30, 20, 10}));
    ModelEffectAdd(person.get(), 25);
    EXPECT_EQ(active(), (Effects{40, 30, 25, 20}));
    ModelEffectRemove(person.get(), 30);
    ModelEffectRemove(person.get(), 7);
    ModelEffectRemove(person.get(), 0);
    EXPECT_EQ(active(), (Effects{40, 25, 20, 0}));
}

TEST_F(MdlMaterialTest, EffectsTellTheModelWhatTheyDo)
{
    const auto person = Create();
    ModelEffectAdd(person.get(), 5);
    EXPECT_TRUE(Of(person).Has(MDL_OPAQUE_ONLY));
    Of(person).Set(MDL_COLOR_DIRTY, false);
    ModelEffectRemove(person.get(), 5);
    EXPECT_FALSE(Of(person).Has(MDL_OPAQUE_ONLY));
    EXPECT_TRUE(Of(person).Has(MDL_COLOR_DIRTY)) << "the tint goes";

    ModelEffectAdd(person.get(), 10);
    EXPECT_TRUE(Of(person).Has(MDL_PROJECTS));
    ModelEffectAdd(person.get(), 20);
    EXPECT_FALSE(Of(person).Has(MDL_PROJECTS)) << "both together have an entry of their own";
    ModelEffectAdd(person.get(), 99);     // there is no entry
    EXPECT_TRUE(SetOf(person)->slots[0].material);
}

TEST_F(MdlMaterialTest, DisplaysLeaveNothingBehind)
{
    const auto person = Create();
    const ModelMaterialSet* set = SetOf(person);
    ModelSetMaterialDisplay(person.get(), ModelMaterialDisplay::COMPLEXITY);
    EXPECT_TRUE(Of(person).Has(MDL_OPAQUE_ONLY));
    ModelSetMaterialDisplay(person.get(), ModelMaterialDisplay::NONE);
    EXPECT_EQ(SetOf(person), set);
    EXPECT_FALSE(Of(person).Has(MDL_OPAQUE_ONLY)) << "it fades again";
    EXPECT_TRUE(Of(person).Has(MDL_COLOR_DIRTY));
}

TEST_F(MdlMaterialTest, EffectTablesAreCheckedWhole)
{
    EffectFile effects;
    effects.AddEntries({{3, 0, 20}, {7, TINTS, 1}});
    const auto table = AmetRead(effects.bytes);
    ASSERT_TRUE(table);
    EXPECT_EQ(ModelEffectsFindEntry(table.get(), 3)->layers.size(), 20u);
    EXPECT_TRUE(ModelEffectsFindEntry(table.get(), 7)->tints);
    EXPECT_FALSE(ModelEffectsFindEntry(table.get(), 5));

    const auto isRefused = [&effects](uint32_t place, uint32_t value)
    {
        EffectFile spoilt = effects;
        spoilt.Set(place, value);
        return !AmetRead(spoilt.bytes);
    };
    const auto size = static_cast<uint32_t>(effects.bytes.size());
    EXPECT_TRUE(isRefused(8, size));
    EXPECT_FALSE(isRefused(8, size - 1));
    EXPECT_TRUE(isRefused(4, 2));
    EXPECT_TRUE(isRefused(16, 3));              // entries
    EXPECT_TRUE(isRefused(20, 0x7FFFFFFF));     // their words
    EXPECT_TRUE(isRefused(60, 0));              // the only colour
    EXPECT_TRUE(isRefused(32, 0xFFFFFFFF));     // materials
}

TEST_F(MdlMaterialTest, EffectsReplaceMaterialsThatAreFiles)
{
    constexpr uint32_t GLASS = 425001, GLOWING_GLASS = 425002;
    EffectFile effects;
    effects.AddEntries({{5, TINTS, 1}});
    effects.Set(12, 1);     // files of the archive
    effects.Set(32, 1);
    effects.Point(36, effects.AddWords({GLASS}));

    // Its first texture, a constant of the effect, and the third constant that the model itself changes.
    const uint32_t record = effects.AddWords({GLOWING_GLASS, 1, 0, 0, 2, 0, 0, 0});
    const auto column = [&](uint32_t field, const std::vector<uint32_t>& words)
    { effects.Point(record + field, effects.AddWords(words)); };
    column(8, {2});
    column(12, {0});
    column(20, {0, 0});
    column(24, {3, 4});
    column(28, {0, 2});
    const uint32_t places = effects.AddWords({0});
    effects.Point(places, record);
    effects.Point(40, places);
    const uint32_t name = effects.AddWords({0x776F6C67, 0});     // "glow"
    const uint32_t names = effects.AddWords({0});
    effects.Point(names, name);
    effects.Point(48, names);
    effects.Point(72, effects.AddWords({std::bit_cast<uint32_t>(0.5f), 0, 0, 0}));

    const auto table = AmetRead(effects.bytes);
    ASSERT_TRUE(table);
    const ModelEffect& effect = *ModelEffectsFindEntry(table.get(), 5);
    const auto substOf = [&](uint32_t file)
    {
        char16_t material[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(FileId{file}, material);
        return ModelEffectsFindSubst(*table, effect, material, u"C:\\person.mdl");
    };
    const ModelEffectSubst* subst = substOf(GLASS);
    ASSERT_TRUE(subst);
    EXPECT_EQ(FileNameToId(subst->material.c_str()), FileId{GLOWING_GLASS});
    EXPECT_FALSE(subst->textures.at(0).texture);
    ASSERT_EQ(subst->constants.size(), 1u);
    EXPECT_EQ(subst->constants[0].constant, GrMatConstDefineVector("glow"));
    EXPECT_EQ(subst->constants[0].value.x, 0.5f);
    EXPECT_EQ(subst->parameters, std::vector<uint32_t>{2});
    EXPECT_FALSE(substOf(GLASS + 100));

    effects.Set(48, 0x10000);     // the constants' names
    EXPECT_FALSE(AmetRead(effects.bytes));
}

TEST_F(MdlMaterialTest, TheWhitePictureIsWhite)
{
    const Owned<HGrTexture> white(ModelCreateWhiteTexture(0));
    ASSERT_TRUE(white);
    for (uint32_t level = 0; level < 3; ++level)
        for (const uint32_t pixel : DevicePixels(white.get(), level))
            EXPECT_EQ(pixel, 0xFFFFFFFF);
}
