// An archive with what people are put together from: as little as there can be, and each part with a triangle of its own.
#pragma once

#include "Core/TestDevice.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgAtex.h"
#include "Model/CpsInt.h"
#include "Model/MdlInt.h"
#include "ModelFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/TestRoot.h"
#include "Text/Rules/CharData.h"

#include <map>
#include <set>

constexpr uint32_t KNIGHT = 1;
constexpr FileId DATA_FILE{13290}, SKELETON_FILE{420000};

// The composite ids that there are. Each but the skeleton has the geometry file 421000 + id.
enum TestComposite : uint32_t
{
    BODY_SKELETON = 1,
    BODY_CHEST,
    BODY_FEET,
    BODY_HANDS,
    BODY_LEGS,
    BODY_CAPE,
    BODY_FACE,
    BODY_HAIR,
    ITEM_CHEST,
    ITEM_OVER_CHEST,     // shown with the body's own
    ITEM_PAINTED,        // has no geometry
    ITEM_HAT,
    ITEM_MASK,
    ITEM_UNRELEASED,
    ITEM_OF_OTHERS,
    TEST_COMPOSITES
};

struct CompositeDataFile
{
    void Add(uint32_t entryClass, std::vector<std::pair<uint32_t, FileId>> fields, uint32_t flags = 0,
             uint32_t profession = KNIGHT)
    {
        uint32_t header = entryClass << 22 | profession << 18 | flags;
        for (const auto& [field, file] : fields)
            header |= 1u << field;
        ByteWriter out(entries);
        out.U32(header);
        for (const auto& [field, file] : fields)
            out.U32(IdNumber(file));
    }
    Bytes Save() const
    {
        Bytes file;
        ByteWriter out(file);
        out.U8(static_cast<uint8_t>(sets));
        for (uint32_t set = 0; set < sets; ++set)
            for (uint32_t i = 0; i < PROFESSION_COUNT * COMPOSITE_LISTS; ++i)
            {
                const auto list = lists.find({set, i / COMPOSITE_LISTS, i % COMPOSITE_LISTS});
                const std::vector<uint16_t> ids = list == lists.end() ? std::vector<uint16_t>() : list->second;
                out.U16(static_cast<uint16_t>(ids.size()));
                out.WriteList(ids);
            }
        out.Bytes(entries);
        return file;
    }

    uint32_t sets = 1;
    std::map<std::tuple<uint32_t, uint32_t, uint32_t>, std::vector<uint16_t>> lists;     // by set, profession, kind
    Bytes entries;
};

class CompositeFiles : public testing::Test
{
protected:
    CompositeFiles()
    {
        m_archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
        FileSetDefaultArchive(m_archive);
        ModelSetCacheHold(true);
        g_modelServices.getItem = [](ItemId item) { return s_items[item]; };
        WritePeople();
    }
    // Into the default archive.
    static void WritePeople()
    {
        SkeletonFile skeleton;
        skeleton.header.flags = MDL_FILE_COMPOSITE_BASE;
        for (const uint32_t location : {0x0932B878u, 0x5F19EA9Bu})     // the hands
            skeleton.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{location, {}, 0, 0}));
        ChunkedFile file;
        file.Add(MDL_SKELETON, skeleton.Chunk());
        WriteModel(SKELETON_FILE, file.Save());

        CompositeDataFile data;
        data.Add(0, {});
        const auto addBody = [&data](uint32_t kind, FileId geometry)
        {
            const auto id = static_cast<uint16_t>(data.lists.size() + 1);
            data.lists[{0, KNIGHT, kind}] = {id};
            if (kind == COMPOSITE_LIST_EMBLEM)
                data.Add(kind, {{0, geometry}, {1, CAPE_CLOTH}});
            else
                data.Add(kind, {{0, geometry}});
        };
        addBody(COMPOSITE_LIST_SKELETON, SKELETON_FILE);
        for (const auto& [id, kind] : {std::pair(BODY_CHEST, 3u),
                                       {BODY_FEET, 4u},
                                       {BODY_HANDS, 5u},
                                       {BODY_LEGS, 6u},
                                       {BODY_CAPE, 9u},
                                       {BODY_FACE, 11u},
                                       {BODY_HAIR, 13u}})
            addBody(kind, GeometryOf(id));
        data.lists[{0, KNIGHT, COMPOSITE_LIST_OTHER_SKELETON}] = {BODY_SKELETON};
        data.Add(15, {{0, GeometryOf(ITEM_CHEST)}, {1, CLOTH}});
        data.Add(15, {{0, GeometryOf(ITEM_OVER_CHEST)}}, COMPOSITE_ADDITIVE);
        data.Add(15, {{1, CLOTH}});
        data.Add(17, {{0, GeometryOf(ITEM_HAT)}});
        data.Add(19, {{0, GeometryOf(ITEM_MASK)}});
        data.Add(15, {{0, GeometryOf(ITEM_UNRELEASED)}}, COMPOSITE_UNRELEASED);
        data.Add(15, {{0, GeometryOf(ITEM_OF_OTHERS)}}, 0, KNIGHT + 1);
        for (uint32_t id = BODY_CHEST; id < TEST_COMPOSITES; ++id)
            WriteModel(GeometryOf(id), Triangle(id));
        Write(DATA_FILE, AsText(data.Save()));
        CompositeInitialize(DATA_FILE);
    }
    ~CompositeFiles() override
    {
        CompositeShutdown();
        CompositeDataFree();
        g_modelServices = {};
        s_items.clear();
        ModelSetCacheHold(false);
        ModelCacheRelease();
        HandleClose(m_archive);
        ExeShutdown();
    }

    static constexpr FileId CLOTH{425000}, CAPE_CLOTH{425002};
    static FileId GeometryOf(uint32_t composite) { return FileId{421000 + composite}; }

    static std::string AsText(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }
    static void Write(FileId file, const std::string& bytes, uint8_t stream = 0)
    {
        const Owned<HFile> entry(FileOpenArchiveEntry(nullptr, file, stream, FILE_ACCESS_WRITE));
        EXPECT_TRUE(FileWrite(entry.get(), bytes.data(), bytes.size()));
    }
    static void WriteModel(FileId file, const std::string& bytes)
    {
        Write(file, bytes, MDL_STREAM_BLOATED_MODEL);
        Write(file, "compact");     // tells that there is one
    }
    // All pixels have the same alpha.
    static void WriteTexture(FileId file, ImgSize size, uint8_t alpha)
    {
        const uint32_t levels = GrImageCountLevels(size);
        const ImgView plain = {GrImageAlloc(IMG_ARGB_8888, size), nullptr, IMG_ARGB_8888, size, levels};
        const ImgView blocks = {GrImageAlloc(IMG_DXT5, size), nullptr, IMG_DXT5, size, levels};
        std::memset(plain.levels[0], alpha, size_t{size.width} * size.height * sizeof(uint32_t));
        GrImageBuildMips(plain, 1, 0, GR_IMAGE_FILTER_CRISP);
        GrImageBlt(blocks, plain);
        Array<uint8_t> bytes;
        ImgAtexWrite(blocks, IMG_ATEX_MAGIC, bytes);
        GrImageFree(plain.levels);
        GrImageFree(blocks.levels);
        Write(file, {bytes.begin(), bytes.end()});
    }

    static Owned<HCompositePlayer> MakeKnight(uint32_t appearance = 0)
    {
        auto made = CompositePlayerCreate(0, CompositeResolution::FULL,
                                          appearance | CharDataMakeField(APPEARANCE_PROFESSION, KNIGHT), {});
        CompositeProcessPending();
        return std::move(made.composite);
    }
    // The parts that the model shows.
    static std::set<uint32_t> Shown(HComposite composite)
    {
        const Owned<HModel> model(CompositeGetModel(composite));
        std::set<uint32_t> shown;
        for (const MdlGeoset& geoset : MdlGetInstance(model.get())->geometry->content->geosets)
            for (size_t at = 0; at < geoset.vertices.size(); at += geoset.vertexSize)
            {
                float x;
                std::memcpy(&x, &geoset.vertices[at], sizeof x);
                shown.insert(static_cast<uint32_t>(x));
            }
        return shown;
    }

    static inline std::map<ItemId, ModelItem> s_items;

    // Lies at x = id.
    // With a texture of its own it is a whole model, and else a piece of one.
    static std::string Triangle(uint32_t id, const std::u16string& texture = {})
    {
        GeometryFile file;
        file.header.hasSlots = 1;
        file.materials = BytesOf(MdlFileMaterial{0, 0, 0, 0, 1}, uint16_t{0}, int8_t{0}, uint32_t{0}, uint8_t{0},
                                 uint8_t{0}, uint8_t{COMPOSITE_TARGET_CLOTHES + 1});
        const auto x = static_cast<float>(id);
        file.geosets = BytesOf(MdlFileGeoset{0, 0, {3, 3, 3}, 3, 0x5, 1, 1, 0}, std::array<uint16_t, 3>{0, 1, 2},
                               std::array<float, 18>{x, 0, 0, 0, 0, 1, x, 1, 0, 0, 0, 1, x, 0, -5, 0, 0, 1},
                               uint32_t{1}, uint32_t{0});
        ChunkedFile riff;
        if (!texture.empty())
            riff.Add(MDL_SKELETON, SkeletonFile().Chunk());
        riff.Add(MDL_GEOMETRY, file.Chunk());
        riff.Add(MDL_TEXTURES, NamesChunk({texture.empty() ? u"cloth" : texture}));
        return riff.Save();
    }

private:
    const TestRoot m_root;
    TestDevice m_device;
    HArchive m_archive;
};
