#include "Skeleton.h"

#include "KeyCodes.h"
#include "Moving.h"
#include "Pose.h"
#include "Water.h"

#include "Model/MdlFormat.h"
#include "Model/ModelApi.h"

#include <algorithm>
#include <cmath>

namespace
{
using Bytes = std::vector<uint8_t>;

// --- Movements ---

constexpr float KEYS_PER_SECOND = 15;
constexpr MdlTime GAP = 1000;     // between movements

// A movement may have several ids.
struct KnownMove
{
    const char* name;
    uint32_t base;
    bool isWhole = false;     // without a weapon that belongs to it
};
constexpr KnownMove MOVES[] = {{"idle", 0x33E46F23},
                               {"ready", 0x3712868A},
                               {"walk", 0x365BE353},
                               {"run", 0x365BEA51},
                               {"attack", 0x337C96C1},
                               {"flinch", 0x338019B5},
                               {"dying", 0x30213BC4},
                               {"rise", 0x33D7112B},
                               {"again", 0x34D2901F},     // the second of two blows
                               {"chop", 0x3011E7B1},      // with a club
                               // Those who cast on themselves, or on others; then what ends it, by its length
                               {"cast", 0x30321B82},
                               {"aim", 0x3158BD67},
                               {"flick", 0x37306E37},
                               {"release", 0x305009BE},
                               {"throw", 0x3176ABA3},
                               {"invoke", 0x30398267},
                               {"hurl", 0x3160244C},
                               // Of skills: tools/tables/looks.py has these numbers, too
                               {"lunge", 0x3A000001},
                               {"sweep", 0x3A000002},
                               {"smash", 0x3A000003},
                               {"flurry", 0x3A000004},
                               {"lay", 0x3A000005},
                               {"shout", 0x3A000006},
                               {"raise", 0x3A000007},
                               {"open", 904310313, true},
                               {"closed", 921722417, true},
                               {"launch", 0x6EBF21C4, true},
                               {"impact", 0x36F07393, true},     // of what flew there: it is only heard
                               {"lies", 809390854, true},
                               {"fall", 0x3001EFF5},
                               {"down", 0x33E47BF0},
                               {"shut", 0x30502BC2, true},
                               {"dance", 0x64616E63, true},
                               {"wave", 0x77617665, true},
                               {"bow", 0x626F7773, true},
                               {"cheer", 0x63686565, true},
                               {"clap", 0x636C6170, true},
                               {"laugh", 0x6C617567, true},
                               {"point", 0x706F696E, true},
                               {"shrug", 0x73687275, true},
                               {"sit", 0x73697473, true},
                               {"kneel", 0x6B6E6565, true},
                               {"talk", 0x339EC012, true},
                               // Those that characters choose by their profession
                               {"salute", 0x3730E013, true},
                               {"proud", 0x3730E023, true},
                               {"proud", 0x31939CBB, true},
                               {"brandish", 0x4EF90442, true},
                               {"brandish", 0x51A96BA6, true},
                               {"bow", 0x352AB742, true},
                               {"bow", 0x4FA342D5, true},
                               {"call", 0x3730E015, true},
                               {"call", 0x51A96BB6, true},
                               {"call", 0x43394F1D, true},
                               {"whirl", 0xD18C4B39, true},
                               {"whirl", 0xD18C4B3A, true},
                               {"whirl", 0xD559E6F2, true},
                               // Poses that servers choose by their number
                               {"sit", 0xB0C99972, true},
                               {"kneel", 0xD5AA4667, true},
                               {"down", 0x592F606E, true},
                               {"proud", 0x3597DD74, true},
                               {"salute", 0x34EEBC0B, true},
                               {"call", 0x3D020821, true}};
// How somebody stands with a weapon, and the code that such movements have.
struct Stance
{
    const char* name;
    uint32_t code;
};
constexpr Stance STANCES[] = {{"bare", 19}, {"shield", 17}, {"blade", 20}, {"maul", 7},    {"bow", 1},
                              {"rod", 16},  {"staff", 2},   {"knives", 3}, {"glaive", 22}, {"javelin", 0}};
constexpr const Stance& USUAL_STANCE = STANCES[1];

uint32_t SequenceId(const KnownMove& move, const std::string& stance)
{
    const auto found = std::ranges::find(STANCES, stance, &Stance::name);
    const uint32_t code = (found == std::end(STANCES) ? USUAL_STANCE : *found).code;
    return move.isWhole ? move.base : 23 * move.base + code - 0x20000000;
}

std::vector<FileId> NamesIn(const Description& model, std::vector<MoveFile> Move::*list, uint32_t besides)
{
    std::vector<FileId> files;
    const auto add = [&files](uint32_t file)
    {
        if (std::ranges::find(files, FileId{file}) == files.end())
            files.push_back(FileId{file});
    };
    for (const Move& move : model.moves)
        for (const MoveFile& one : move.*list)
            add(one.file);
    if (besides)
        add(besides);
    return files;
}
uint8_t NumberOf(const std::vector<FileId>& files, uint32_t file)
{
    return static_cast<uint8_t>(std::ranges::find(files, FileId{file}) - files.begin());
}

struct BoneKeys
{
    std::vector<uint32_t> times;
    std::vector<Vec3> ways, sizes;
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
    SkeletonMaker(const Description& model, const SkeletonOptions& options)
        : m_model(model), m_options(options), m_keys(model.bones.size())
    {
    }

    Bytes Make()
    {
        MdlSkeletonHeader header = {};
        header.version = MDL_VERSION;
        header.flags = 0x10 | (m_options.isBase ? uint32_t{MDL_FILE_COMPOSITE_BASE} : 0);
        header.flags |= m_options.mayBeImpostor ? uint32_t{MDL_FILE_IMPOSTOR} : 0;
        header.skeletonFlags =
            (m_model.follows ? uint32_t{MODEL_FOLLOWS} : 0) | (m_model.lies ? uint32_t{MODEL_PITCHES} : 0);
        header.ownLocation = m_options.ownLocation;
        header.identity = {IdentityOf(m_model), 0};
        header.cylinderCount = MDL_CYLINDERS;
        AddMoves();
        header.sequenceCount = static_cast<uint32_t>(m_sequences.size());

        Bytes chunk;
        ByteWriter out(chunk);
        out.Write(header);
        chunk.resize(MDL_COMPACT_SKELETON_HEADER_SIZE);
        // Detail and impostors go by the whole surface, selection by what one stands against.
        for (uint32_t slot = 0; slot < MDL_CYLINDERS; ++slot)
            out.Write(m_options.reach && slot == MODEL_CYLINDER_BODY
                          ? MdlFileCylinder{slot, m_options.reach, m_options.top, 0}
                          : MdlFileCylinder{slot, m_model.radius, m_model.height, 0});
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
        const auto add = [&](MdlSkeletonSection section, const Bytes& bytes)
        {
            flags |= bytes.empty() ? 0 : MDL_SKELETON_TABLE[section].flag;
            out.Bytes(bytes);
        };
        add(MDL_SECTION_VISIBILITY_GROUPS, MakeGroups());
        add(MDL_SECTION_SOUNDS, MakeSounds());
        add(MDL_SECTION_COLOR_TRACKS, MakeColorTracks(m_model));
        add(MDL_SECTION_TEXTURE_TRACKS, MakeWaveTracks(m_model));
        add(MDL_SECTION_ATTACHMENTS, MakeAttachments());
        add(MDL_SECTION_DEFORMERS, MakeDeformers());
        add(MDL_SECTION_SCALE_TRACKS, MakeScaleTracks(m_model));
        std::memcpy(chunk.data() + offsetof(MdlSkeletonHeader, flags), &flags, sizeof flags);
        return chunk;
    }

private:
    void AddMoves()
    {
        for (const auto& [place, start, end] : m_moves)
        {
            const Move& move = *place;
            const MdlTime length = end - start;
            const auto firstEvent = static_cast<uint8_t>(m_eventTimes.size());
            for (const MoveEvent& event : move.events)
            {
                m_eventTimes.push_back(static_cast<MdlTime>(event.part * static_cast<float>(length)));
                m_eventKeys.push_back(event.key);
            }
            AddKeys(move, start, length);
            for (const uint32_t id : IdsOf(move))
                m_sequences.push_back(
                    {id, start, start + length, firstEvent, static_cast<uint8_t>(m_eventTimes.size()), 0, 0});
        }
        if (m_sequences.empty())
            m_sequences.push_back({STAND, 0, MDL_SECOND, 0, 0, 0, 0});
    }
    static std::vector<uint32_t> IdsOf(const Move& move)
    {
        std::vector<uint32_t> ids;
        const auto add = [&ids](const std::string& name)
        {
            const size_t dot = name.find('.');
            for (const KnownMove& known : MOVES)
                if (known.name == name.substr(0, dot))
                    ids.push_back(SequenceId(known, dot == std::string::npos ? "" : name.substr(dot + 1)));
        };
        add(move.name);
        std::ranges::for_each(move.otherNames, add);
        if (ids.empty())
            ids.push_back(0);
        if (move.name == "idle")
            ids.push_back(STAND);
        return ids;
    }

    // The first group is always on and holds the others. Their state changes at each time behind the first.
    Bytes MakeGroups() const
    {
        const auto sprays = std::ranges::count_if(m_model.emitters, &Emitter::picture);
        if (m_model.groups.empty() && !sprays)
            return {};
        Bytes section;
        ByteWriter out(section);
        out.U32(static_cast<uint32_t>(m_model.groups.size() + static_cast<size_t>(sprays) + 1));
        const auto write = [&](uint32_t defaultState, const std::vector<MdlTime>& times)
        {
            out.Write(MdlFileVisibilityGroup{0, defaultState, 0, static_cast<uint32_t>(times.size())});
            out.WriteList(std::span<const MdlTime>(times));
        };
        write(1, {0});
        for (const std::vector<std::string>& moves : m_model.groups)
        {
            std::vector<MdlTime> times = {0};
            for (const PlacedMove& placed : m_moves)
                if (std::ranges::find(moves, placed.move->name) != moves.end())
                    times.insert(times.end(), {placed.start, placed.end + GAP / 2});
            write(0, times);
        }
        const auto units = [](float seconds) { return static_cast<MdlTime>(seconds * MDL_SECOND); };
        for (const Emitter& emitter : m_model.emitters)
            if (emitter.picture)
                write(0, {0, units(emitter.from), units(emitter.to)});
        return section;
    }

    // A sound for each sequence that a movement has become.
    Bytes MakeSounds() const
    {
#pragma pack(push, 1)
        struct Sound
        {
            MdlTime time;
            uint32_t sequence;
            uint8_t occurrence;
            uint8_t name;
            float range;
            int16_t offset[3];
        };
#pragma pack(pop)
        constexpr uint32_t AMBIENT = 0xD3BDF2C9;
        const std::vector<FileId> names = SoundsOf(m_model);
        const auto middle = static_cast<int16_t>(-m_model.height / 2);
        std::vector<Sound> sounds;
        for (const Move& move : m_model.moves)
            for (const MoveFile& sound : move.sounds)
                for (const uint32_t sequence : IdsOf(move))
                    sounds.push_back({static_cast<MdlTime>(sound.part * move.seconds * MDL_SECOND),
                                      sequence,
                                      0,
                                      NumberOf(names, sound.file),
                                      0,
                                      {0, 0, middle}});
        if (m_model.hum)
            sounds.push_back({0, AMBIENT, 0, NumberOf(names, m_model.hum), m_model.humRange, {0, 0, middle}});
        if (sounds.empty())
            return {};
        Bytes section;
        ByteWriter out(section);
        out.U32(static_cast<uint32_t>(sounds.size()));
        out.U32(0);     // markers
        out.WriteList(std::span<const Sound>(sounds));
        return section;
    }

    // One that is always there has the greatest time.
    Bytes MakeAttachments() const
    {
        const std::vector<FileId> names = AttachedModelsOf(m_model);
        if (names.empty())
            return {};
        std::vector<MdlTime> times;
        Bytes files;
        for (const PlacedMove& placed : m_moves)
            for (const MoveFile& model : placed.move->models)
            {
                times.push_back(placed.start +
                                static_cast<MdlTime>(model.part * static_cast<float>(placed.end - placed.start)));
                files.push_back(NumberOf(names, model.file));
            }
        if (m_model.carried)
        {
            times.push_back(MDL_TIME_MAX);
            files.push_back(NumberOf(names, m_model.carried));
        }
        Bytes section;
        ByteWriter out(section);
        out.U32(static_cast<uint32_t>(times.size()));
        for (const MdlTime time : times)
            out.Write(time);
        out.Bytes(Bytes(times.size(), MDL_ATTACHMENT_MODEL));
        out.Bytes(files);
        return section;
    }

    Bytes MakeDeformers() const
    {
        const auto count = std::ranges::count_if(m_model.moves, &Move::isOver);
        if (!count)
            return {};
        Bytes section;
        ByteWriter out(section);
        out.U32(static_cast<uint32_t>(count));
        for (const Move& move : m_model.moves)
        {
            if (!move.isOver)
                continue;
            std::vector<uint32_t> numbers;
            for (uint32_t bone = 0; bone < move.bones.size(); ++bone)
                if (std::ranges::any_of(move.bones[bone], [](const auto& keys) { return !keys.empty(); }))
                    numbers.push_back(bone + 1);
            out.Write(MdlFileDeformer{IdsOf(move).front(), static_cast<uint32_t>(numbers.size()), 0});
            out.WriteList(std::span<const uint32_t>(numbers));
        }
        return section;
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
                // Nothing may vanish quite, or it couldn't be turned back.
                const float size = move.bones[bone][SIZE_AXIS].empty() ? 1 : std::max(values[SIZE_AXIS], 0.001f);
                keys.sizes.push_back({size, size, size});
            }
    }

    void WritePoints(ByteWriter& out)
    {
        const std::vector<Point> points = SortPoints(m_model);
        out.U32(static_cast<uint32_t>(points.size()));
        for (const Point& point : points)
            out.Write(MdlLocation{point.id, Turned(point.position - m_model.bones[point.bone].pivot), point.bone, 0});
    }

    uint32_t DepthOf(int bone) const
    {
        return bone < 0 ? 0 : DepthOf(m_model.bones[size_t(bone)].parent) + 1;
    }

    void WriteBones(ByteWriter& out)
    {
        const std::vector<Bone>& bones = m_model.bones;
        out.U32(static_cast<uint32_t>(bones.size()));
        const bool turnsToCamera = std::ranges::any_of(bones, &Bone::facesViewer);
        out.U32(DepthOf(static_cast<int>(bones.size()) - 1) | (turnsToCamera ? MDL_TURNS_TO_CAMERA : 0));
        uint32_t depth = 0;
        for (size_t i = 0; i < bones.size(); ++i)
        {
            const uint32_t above = DepthOf(bones[i].parent);
            const uint32_t parent = m_options.isBase ? static_cast<uint32_t>(bones[i].parent + 1) : depth - above;
            const auto points = static_cast<uint32_t>(std::ranges::count(m_model.points, i, &Point::bone));
            const bool isLight =
                std::ranges::any_of(m_model.lights, [i](const Light& light) { return light.bone == i; });
            out.Write(
                MdlFileBone{Turned(bones[i].pivot), parent | points << MDL_BONE_LOCATIONS_SHIFT |
                                                        (isLight ? uint32_t{MDL_BONE_LIGHT} : 0) |
                                                        (bones[i].facesViewer ? uint32_t{MDL_BONE_BILLBOARD} : 0)});
            depth = above + 1;

            const BoneKeys& keys = m_keys[i];
            const bool moves = std::ranges::any_of(keys.ways, [](const Vec3& way) { return way != Vec3{}; });
            const std::array<uint16_t, 3> rest = {AngleCode(0), AngleCode(0), AngleCode(0)};
            const bool turns = std::ranges::any_of(keys.turns, [&](const auto& turn) { return turn != rest; });
            const auto count = static_cast<uint16_t>(keys.times.size());
            const bool grows = std::ranges::any_of(keys.sizes, [](const Vec3& size) { return size.x != 1; });
            out.Write(std::array<uint16_t, 3>{moves ? count : uint16_t{0}, turns ? count : uint16_t{0},
                                              grows ? count : uint16_t{0}});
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
            if (grows)
            {
                out.Bytes(TimeCodes(keys.times));
                out.WriteList(keys.sizes);
            }
        }
    }

    const Description& m_model;
    const SkeletonOptions& m_options;
    static constexpr uint32_t STAND = 1;     // what a model does as long as nobody tells it anything: the lowest id
    const std::vector<PlacedMove> m_moves = PlaceMoves(m_model);
    std::vector<BoneKeys> m_keys;
    std::vector<MdlCompactSequence> m_sequences;
    std::vector<MdlTime> m_eventTimes;
    std::vector<uint8_t> m_eventKeys;
};
}

std::vector<Point> SortPoints(const Description& model)
{
    std::vector<Point> points = model.points;
    std::ranges::stable_sort(points, {}, &Point::bone);
    return points;
}

uint32_t IdentityOf(const Description& model)
{
    return model.sharedMoves ? model.sharedMoves : model.id;
}

std::vector<FileId> SoundsOf(const Description& model)
{
    return NamesIn(model, &Move::sounds, model.hum);
}

std::vector<FileId> AttachedModelsOf(const Description& model)
{
    return NamesIn(model, &Move::models, model.carried);
}

std::vector<PlacedMove> PlaceMoves(const Description& model)
{
    std::vector<PlacedMove> placed;
    MdlTime start = 0;
    for (const Move& move : model.moves)
        if (move.name != SPREAD)
        {
            placed.push_back({&move, start, start + static_cast<MdlTime>(move.seconds * MDL_SECOND)});
            start = placed.back().end + GAP;
        }
    return placed;
}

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

float SecondsOfAllMoves(const Description& model)
{
    float seconds = 0;
    for (const Move& move : model.moves)
        seconds += move.seconds + static_cast<float>(GAP) / MDL_SECOND;
    return seconds;
}

Bytes MakeSkeletonChunk(const Description& model, const SkeletonOptions& options)
{
    return SkeletonMaker(model, options).Make();
}
