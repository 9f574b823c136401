// Makes the models that data/models describes, in the forms that the archive has:
//
//     models DATA FOLDER              compact and expanded files and textures, named by their ids
//     models -figures DATA FOLDER     pictures of those whom data/figures.txt lists, named as they are

#include "Figure.h"
#include "KeyCodes.h"
#include "Shape.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Riff.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgAtex.h"
#include "Model/MdlDecomp.h"
#include "Model/MdlFormat.h"

#include <cmath>
#include <cstdio>
#include <filesystem>

namespace
{
using Bytes = std::vector<uint8_t>;

constexpr uint32_t TEXTURE_ID_DISTANCE = 5000;

Vec3 Turned(const Vec3& v)     // files count z downward
{
    return {v.x, v.y, -v.z};
}

// --- Movements ---

constexpr float KEYS_PER_SECOND = 15;
constexpr MdlTime GAP = 1000;     // between movements

struct KnownMove
{
    const char* name;
    uint32_t base;
};
constexpr KnownMove MOVES[] = {
    {"idle", 0x33E46F23},   {"ready", 0x3712868A}, {"walk", 0x365BE353}, {"run", 0x365BEA51},  {"attack", 0x337C96C1},
    {"flinch", 0x338019B5}, {"dying", 0x30213BC4}, {"rise", 0x33D7112B}, {"cast", 0x30321B82}, {"release", 0x305009BE}};
uint32_t SequenceId(uint32_t base)
{
    return 23 * base + 17 - 0x20000000;
}

// A smooth curve through the keys, which go round unless the movement ends.
float ValueAt(std::vector<MoveKey> keys, float part, bool isOnce)
{
    if (keys.empty())
        return 0;
    std::ranges::sort(keys, {}, &MoveKey::part);
    const auto count = static_cast<int>(keys.size());
    const auto key = [&](int i) -> MoveKey
    {
        if (isOnce)
            return keys[size_t(std::clamp(i, 0, count - 1))];
        const int turns = static_cast<int>(std::floor(static_cast<float>(i) / static_cast<float>(count)));
        const MoveKey& one = keys[size_t(i - turns * count)];
        return {one.part + static_cast<float>(turns), one.value};
    };
    int next = 0;
    while (next < count && keys[size_t(next)].part <= part)
        ++next;
    const MoveKey a = key(next - 1), b = key(next), before = key(next - 2), after = key(next + 1);
    const float length = b.part - a.part;
    if (length <= 0)
        return a.value;
    const auto slope = [](const MoveKey& from, const MoveKey& to)
    { return to.part > from.part ? (to.value - from.value) / (to.part - from.part) : 0; };
    const float t = (part - a.part) / length, t2 = t * t, t3 = t2 * t;
    return a.value * (2 * t3 - 3 * t2 + 1) + b.value * (3 * t2 - 2 * t3) +
           length * (slope(before, b) * (t3 - 2 * t2 + t) + slope(a, after) * (t3 - t2));
}

struct BoneKeys
{
    std::vector<uint32_t> times;
    std::vector<Vec3> ways;
    std::vector<std::array<uint16_t, 3>> turns;
};

uint16_t AngleCode(float degrees)
{
    const float part = degrees / 360 + 0.5f;
    return static_cast<uint16_t>(std::lround((part - std::floor(part)) * 0xFFFF));
}

class SkeletonMaker
{
public:
    explicit SkeletonMaker(const Description& model) : m_model(model), m_keys(model.bones.size()) {}

    Bytes Make()
    {
        MdlSkeletonHeader header = {};
        header.version = MDL_VERSION;
        header.flags = 0x10;
        header.identity = {m_model.id, 0};
        header.cylinderCount = MDL_CYLINDERS;
        AddMoves();
        header.sequenceCount = static_cast<uint32_t>(m_sequences.size());

        Bytes chunk;
        ByteWriter out(chunk);
        out.Write(header);
        chunk.resize(MDL_COMPACT_SKELETON_HEADER_SIZE);
        for (uint32_t slot = 0; slot < MDL_CYLINDERS; ++slot)
            out.Write(MdlFileCylinder{slot, m_model.radius, m_model.height, 0});
        uint32_t flags = header.flags;
        if (!m_model.points.empty())
        {
            flags |= 0x8;
            WritePoints(out);
        }
        WriteBones(out);
        if (!m_eventTimes.empty())
        {
            flags |= 0x100;
            out.U32(static_cast<uint32_t>(m_eventTimes.size()));
            out.WriteList(m_eventTimes);
            out.WriteList(m_eventKeys);
        }
        out.WriteList(m_sequences);
        std::memcpy(chunk.data() + offsetof(MdlSkeletonHeader, flags), &flags, sizeof flags);
        return chunk;
    }

private:
    void AddMoves()
    {
        MdlTime start = 0;
        for (const Move& move : m_model.moves)
        {
            const auto length = static_cast<MdlTime>(move.seconds * MDL_SECOND);
            const auto firstEvent = static_cast<uint8_t>(m_eventTimes.size());
            for (const MoveEvent& event : move.events)
            {
                m_eventTimes.push_back(start + static_cast<MdlTime>(event.part * static_cast<float>(length)));
                m_eventKeys.push_back(event.key);
            }
            AddKeys(move, start, length);
            const auto* known = std::ranges::find(MOVES, move.name, &KnownMove::name);
            MdlCompactSequence sequence = {known != std::end(MOVES) ? SequenceId(known->base) : 0,
                                           start,
                                           start + length,
                                           firstEvent,
                                           static_cast<uint8_t>(m_eventTimes.size()),
                                           0,
                                           0};
            m_sequences.push_back(sequence);
            // What a model does as long as nobody tells it anything: the movement with the lowest id.
            if (move.name == "idle")
            {
                sequence.id = 1;
                m_sequences.push_back(sequence);
            }
            start += length + GAP;
        }
        if (m_sequences.empty())
            m_sequences.push_back({1, 0, MDL_SECOND, 0, 0, 0, 0});
    }

    void AddKeys(const Move& move, MdlTime start, MdlTime length)
    {
        const auto count = std::max(2, static_cast<int>(move.seconds * KEYS_PER_SECOND));
        for (size_t bone = 0; bone < m_keys.size(); ++bone)
            for (int i = 0; i <= count; ++i)
            {
                const float part = static_cast<float>(i) / static_cast<float>(count);
                std::array<float, AXES> values;
                for (size_t axis = 0; axis < AXES; ++axis)
                    values[axis] = ValueAt(move.bones[bone][axis], part, move.isOnce);
                BoneKeys& keys = m_keys[bone];
                keys.times.push_back(
                    static_cast<uint32_t>(start + static_cast<MdlTime>(part * static_cast<float>(length))));
                keys.turns.push_back({AngleCode(values[0]), AngleCode(values[1]), AngleCode(-values[2])});
                keys.ways.push_back(Turned({values[3], values[4], values[5]}));
            }
    }

    void WritePoints(ByteWriter& out)
    {
        std::vector<Point> points = m_model.points;
        std::ranges::stable_sort(points, {}, &Point::bone);
        out.U32(static_cast<uint32_t>(points.size()));
        for (const Point& point : points)
            out.Write(MdlLocation{point.id, Turned(point.position - m_model.bones[point.bone].pivot), point.bone, 0});
    }

    uint32_t DepthOf(int bone) const { return bone < 0 ? 0 : DepthOf(m_model.bones[size_t(bone)].parent) + 1; }

    void WriteBones(ByteWriter& out)
    {
        const std::vector<Bone>& bones = m_model.bones;
        out.U32(static_cast<uint32_t>(bones.size()));
        out.U32(DepthOf(static_cast<int>(bones.size()) - 1));
        uint32_t depth = 0;
        for (size_t i = 0; i < bones.size(); ++i)
        {
            const uint32_t above = DepthOf(bones[i].parent);
            const auto points = static_cast<uint32_t>(std::ranges::count(m_model.points, i, &Point::bone));
            out.Write(MdlFileBone{Turned(bones[i].pivot), (depth - above) | points << MDL_BONE_LOCATIONS_SHIFT});
            depth = above + 1;

            const BoneKeys& keys = m_keys[i];
            const bool moves = std::ranges::any_of(keys.ways, [](const Vec3& way) { return way != Vec3{}; });
            const std::array<uint16_t, 3> rest = {AngleCode(0), AngleCode(0), AngleCode(0)};
            const bool turns = std::ranges::any_of(keys.turns, [&](const auto& turn) { return turn != rest; });
            const auto count = static_cast<uint16_t>(keys.times.size());
            out.Write(std::array<uint16_t, 3>{moves ? count : uint16_t{0}, turns ? count : uint16_t{0}, 0});
            if (moves)
            {
                out.Bytes(TimeCodes(keys.times));
                out.WriteList(keys.ways);
            }
            if (turns)
            {
                out.Bytes(TimeCodes(keys.times));
                out.Bytes(AngleCodes(keys.turns));
            }
        }
    }

    const Description& m_model;
    std::vector<BoneKeys> m_keys;
    std::vector<MdlCompactSequence> m_sequences;
    std::vector<MdlTime> m_eventTimes;
    std::vector<uint8_t> m_eventKeys;
};

// --- The geometry ---

std::array<uint16_t, 2> PackNormal(const Vec3& v)
{
    return {static_cast<uint16_t>(std::lround((v.x + 1) / 2 * 0xFFFF)),
            static_cast<uint16_t>(std::lround((v.y + 1) / 2 * 0x7FFF) | (v.z < 0 ? 0x8000 : 0))};
}

Bytes MakeGeometry(const Description& model, const Shape& shape)
{
    constexpr uint16_t LIT = 0x2 | 0x8;
    constexpr float FIRST_REDUCTION = 0.3f / 72, SECOND_REDUCTION = 1.0f / 72;     // of the height
    MdlGeometryHeader header = {};
    header.version = MDL_VERSION;
    header.flags = MDL_FILE_GEOSETS | MDL_FILE_MATRIX_INDEX;
    header.identity = {model.id, 0};
    header.materialCount = header.stageCount = 1;
    header.reduction[0] = FIRST_REDUCTION * model.height;
    header.reduction[1] = SECOND_REDUCTION * model.height;

    Bytes chunk;
    ByteWriter out(chunk);
    out.Write(header);
    chunk.resize(MDL_COMPACT_GEOMETRY_HEADER_SIZE);
    out.Write(MdlFileMaterial{0, 0, 0, 0, 1});
    out.U16(LIT);
    out.U8(0);      // coordinate set
    out.U32(0);     // texture track
    out.U8(0);      // operation
    out.U8(0);      // texture

    out.U32(1);
    MdlCompactGeoset geoset = {};
    const auto count = static_cast<uint16_t>(shape.vertices.size());
    geoset.indexCount = static_cast<uint32_t>(shape.indices.size());
    geoset.vertexCount = count;
    geoset.texCoordSets = 1;
    geoset.rangeCount = static_cast<uint32_t>(shape.ranges.size());
    for (const VertexRange& range : shape.ranges)
        geoset.boneCount += static_cast<uint32_t>(range.bones.size());
    out.Write(geoset);
    out.WriteList(shape.indices);
    for (const Vertex& vertex : shape.vertices)
        out.Write(Turned(vertex.position));
    for (const Vertex& vertex : shape.vertices)
        out.Write(PackNormal(Turned(vertex.normal)));
    // All coordinates lie between 0 and 1: one run each way.
    for (const uint16_t word : {uint16_t{1}, uint16_t{1}, count, count, uint16_t{0}, uint16_t{0}})
        out.U16(word);
    for (const Vertex& vertex : shape.vertices)
        for (const float part : {vertex.uv.x, vertex.uv.y})
            out.U16(static_cast<uint16_t>(std::lround(part * 0xFFFF)));
    for (const VertexRange& range : shape.ranges)
        out.U16(range.count);
    for (const VertexRange& range : shape.ranges)
        out.U8(static_cast<uint8_t>(range.bones.size()));
    for (const VertexRange& range : shape.ranges)
        out.Bytes(range.bones);
    return chunk;
}

// --- Files ---

Bytes MakeFile(const Description& model, const Shape& shape)
{
    const Owned<HRiff> file(RiffCreate(MDL_FILE_TYPE));
    const auto add = [&file](MdlChunk id, const Bytes& bytes)
    {
        RiffBeginChunk(file.get(), id)->Append(std::span<const uint8_t>(bytes));
        RiffEndChunk(file.get(), id);
    };
    add(MDL_COMPACT_GEOMETRY, MakeGeometry(model, shape));
    add(MDL_COMPACT_SKELETON, SkeletonMaker(model).Make());

    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(FileId{model.id + TEXTURE_ID_DISTANCE}, name);
    Bytes textures;
    ByteWriter out(textures);
    out.U32(1);     // version
    out.U32(1);
    out.WriteList(std::u16string_view(name, std::char_traits<char16_t>::length(name) + 1));
    add(MDL_COMPACT_TEXTURES, textures);

    Array<uint8_t> bytes;
    RiffSave(file.get(), bytes);
    return {bytes.begin(), bytes.end()};
}

Bytes MakeTexture(const std::vector<uint32_t>& pixels)
{
    constexpr ImgSize SIZE = {TEXTURE_SIDE, TEXTURE_SIDE};
    const uint32_t levels = GrImageCountLevels(SIZE);
    const ImgView plain = {GrImageAlloc(IMG_ARGB_8888, SIZE), nullptr, IMG_ARGB_8888, SIZE, levels};
    const ImgView blocks = {GrImageAlloc(IMG_DXT1, SIZE), nullptr, IMG_DXT1, SIZE, levels};
    std::memcpy(plain.levels[0], pixels.data(), pixels.size() * sizeof(uint32_t));
    GrImageBuildMips(plain, 1, 0, GR_IMAGE_FILTER_CRISP);
    GrImageBlt(blocks, plain);
    Array<uint8_t> file;
    ImgAtexWrite(blocks, IMG_ATEX_MAGIC, file);
    GrImageFree(plain.levels);
    GrImageFree(blocks.levels);
    return {file.begin(), file.end()};
}

bool Save(const std::string& path, const Bytes& bytes)
{
    std::ofstream out(path, std::ios::binary);
    if (!bytes.empty() && out.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes)).flush())
        return true;
    std::fprintf(stderr, "models: %s can't be written\n", path.c_str());
    return false;
}

bool MakeModel(const Description& model, const Color& shade, const std::string& folder)
{
    const Shape shape = MakeShape(model, shade);
    if (shape.vertices.size() > UINT16_MAX)
    {
        std::fprintf(stderr, "models: %s has too many vertices\n", model.name.c_str());
        return false;
    }
    const Bytes compact = MakeFile(model, shape);
    const ModelExpanded expanded = ModelExpand(compact, u"", {});
    if (!expanded.isWhole)
    {
        std::fprintf(stderr, "models: %s can't be expanded\n", model.name.c_str());
        return false;
    }
    const std::string path = folder + "/" + std::to_string(model.id);
    return Save(path, compact) && Save(path + "-" + std::to_string(MDL_STREAM_BLOATED_MODEL), expanded.model) &&
           Save(path + "-" + std::to_string(MDL_STREAM_COLLISION), expanded.collision) &&
           Save(folder + "/" + std::to_string(model.id + TEXTURE_ID_DISTANCE), MakeTexture(shape.texture));
}

bool SaveFigure(const Figure& figure, const Palette& palette, const std::string& folder)
{
    FigureImage image = PaintFigure(figure, palette);
    auto* level = reinterpret_cast<uint8_t*>(image.pixels.data());
    Array<uint8_t> file;
    GrImageEncode(file, u".tga", {&level, nullptr, IMG_ARGB_8888, {image.width, image.height}, 1});
    return Save(folder + "/" + figure.name + ".tga", {file.begin(), file.end()});
}

bool Run(const std::string& data, const std::string& folder, bool wantsFigures)
{
    Palette palette;
    if (!palette.Load(data + "/palette.txt") || !palette.Find("shade"))
    {
        std::fputs("models: there is no palette\n", stderr);
        return false;
    }
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(data + "/models"))
        files.push_back(entry.path());
    std::ranges::sort(files);
    std::vector<Description> models;
    for (const std::filesystem::path& file : files)
        if (!ReadDescriptions(file, palette, models))
            return false;
    if (!wantsFigures)
        return std::ranges::all_of(models, [&](const Description& model)
                                   { return MakeModel(model, *palette.Find("shade"), folder); });
    std::vector<Figure> figures;
    return ReadFigures(data + "/figures.txt", palette, models, figures) &&
           std::ranges::all_of(figures, [&](const Figure& figure) { return SaveFigure(figure, palette, folder); });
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
    return Run(words[0], words[1], wantsFigures) ? 0 : 1;
}
