#include "Model/MdlInt.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr uint32_t LOCATIONS_OF_BONE = MDL_BONE_LOCATIONS >> MDL_BONE_LOCATIONS_SHIFT;     // at most

// Impostors take over where the model is about as high as a picture of it.
constexpr float IMPOSTOR_SIZES = 5.2083335f * 1.3032253f;
constexpr float IMPOSTOR_NEAREST = 3000;
constexpr float IMPOSTOR_FARTHEST = 16000;

float DefaultImpostorDistance(const ModelCylinder& body)
{
    return std::clamp(std::max(2 * body.radius, body.top) * IMPOSTOR_SIZES, IMPOSTOR_NEAREST, IMPOSTOR_FARTHEST);
}

// The sign of a difference tells of a fall. Skeletons have thousands of keys, which are compared several at a time.
bool NeverFall(std::span<const MdlTime> times)
{
    uint32_t signs = times.empty() ? 0 : static_cast<uint32_t>(times[0]);
    for (size_t i = 1; i < times.size(); ++i)
        signs |=
            static_cast<uint32_t>(times[i]) | (static_cast<uint32_t>(times[i]) - static_cast<uint32_t>(times[i - 1]));
    return static_cast<int32_t>(signs) >= 0;
}

// Reads the sections one by one. Their sizes were checked, so only what they say can be wrong.
class SkeletonReader
{
public:
    SkeletonReader(const MdlSkeletonSections& sections, const MdlSkeletonNames& names, MdlSkeletonContent& content,
                   MdlMotion& motion, MdlMemory& memory)
        : m_sections(sections), m_header(sections.header), m_names(names), m_content(content), m_motion(motion),
          m_memory(memory)
    {
    }

    void Header()
    {
        m_content.identity = m_header.identity;
        m_content.flags = m_header.skeletonFlags;
        m_content.isCompositeBase = m_header.flags & MDL_FILE_COMPOSITE_BASE;
        m_content.mayBeImpostor = m_header.flags & MDL_FILE_IMPOSTOR;
        m_content.impostorDistance =
            m_header.impostorDistance > 0 ? m_header.impostorDistance : DefaultImpostorDistance(m_content.cylinders[0]);
        m_content.defaultScale =
            m_header.defaultScale > 0 && m_header.defaultScale < MODEL_SCALE_END ? m_header.defaultScale : 0;
        m_content.ownLocation = ModelLocationId{m_header.ownLocation};
        m_content.lastDepth = m_header.lastDepth & ~MDL_TURNS_TO_CAMERA;
        m_content.needsFullPass = !IsStill();
        m_content.soundNames = m_names.sounds;
        m_motion.attachedModels = m_names.attachedModels;
    }

    // A file may leave some out; those look like its first one.
    bool Cylinders()
    {
        const auto records = Records<MdlFileCylinder>(MDL_SECTION_CYLINDERS);
        size_t next = 0;
        for (uint32_t slot = 0; slot < MDL_CYLINDERS && !records.empty(); ++slot)
        {
            const bool isNext = next < records.size() && records[next].slot == slot;
            const MdlFileCylinder& record = records[isNext ? next++ : 0];
            m_content.cylinders[slot] = {record.radius, record.top, record.bottom};
        }
        const auto isUsable = [](const ModelCylinder& c)
        { return MdlAreUsable(std::span(&c.radius, 3)) && c.radius >= 0; };
        return std::ranges::all_of(m_content.cylinders, isUsable);
    }

    bool Bones()
    {
        ByteReader in = Section(MDL_SECTION_BONES);
        const auto records = m_memory.Read<MdlFileBone>(in, m_header.boneCount);
        const std::span<MdlBone> bones = m_memory.New<MdlBone>(records.size());
        for (size_t i = 0; i < bones.size(); ++i)
        {
            const auto counts = in.Read<std::array<uint16_t, 3>>();
            MdlBone& bone =
                *::new (&bones[i]) MdlBone{records[i].pivot, records[i].flags & ~MDL_BONE_LOCATIONS, {}, {}, {}};
            if (!ReadKeys(in, counts[0], bone.translation) || !ReadKeys(in, counts[1], bone.rotation) ||
                !ReadKeys(in, counts[2], bone.scale) || !ArePositive(bone.scale.values))
                return false;
        }
        m_motion.bones = m_bones = bones;
        return !bones.empty() && ArePivotsUsable() && HangTogether();
    }

    // Counts them for their bones, which need only that from then on.
    bool Locations()
    {
        const auto locations = Records<MdlLocation>(MDL_SECTION_LOCATIONS);
        uint32_t lastBone = 0;
        for (const MdlLocation& location : locations)
        {
            if (location.bone < lastBone || location.bone >= m_bones.size() || !MdlIsUsable(location.offset) ||
                location.visibilityGroup > m_header.visibilityGroupCount)
                return false;
            lastBone = location.bone;
            uint32_t& flags = m_bones[lastBone].flags;
            if ((flags & MDL_BONE_LOCATIONS) >> MDL_BONE_LOCATIONS_SHIFT == LOCATIONS_OF_BONE)
                return false;
            flags += 1 << MDL_BONE_LOCATIONS_SHIFT;
        }
        m_content.locations = locations;
        return true;
    }

    bool Deformers()
    {
        ByteReader in = Section(MDL_SECTION_DEFORMERS);
        const std::span<MdlDeformer> deformers = m_memory.New<MdlDeformer>(m_header.deformerCount);
        for (MdlDeformer& deformer : deformers)
        {
            const auto record = in.Read<MdlFileDeformer>();
            const std::span<uint32_t> bones = m_memory.Read<uint32_t>(in, record.boneCount);
            for (uint32_t& bone : bones)
                if (--bone >= m_bones.size())     // 0, which is no bone, becomes the greatest number
                    return false;
            ::new (&deformer) MdlDeformer{ModelSequenceId{record.sequence}, record.subIndex, bones};
        }
        std::ranges::stable_sort(deformers, {}, [](const MdlDeformer& d) { return std::pair(d.sequence, d.subIndex); });
        m_motion.deformers = deformers;
        return true;
    }

    bool Sequences()
    {
        ByteReader in = Section(MDL_SECTION_EVENTS);
        const auto times = m_memory.Read<MdlTime>(in, m_header.eventCount);
        const std::span<ModelSequenceEvent> events = m_memory.New<ModelSequenceEvent>(times.size());
        for (size_t i = 0; i < events.size(); ++i)
            events[i] = {in.U8(), static_cast<float>(times[i]) * MDL_SECONDS_PER_UNIT};

        in = Section(MDL_SECTION_SEQUENCES);
        const std::span<MdlSequence> sequences = m_memory.New<MdlSequence>(m_header.sequenceCount);
        uint32_t lastId = 0;
        for (MdlSequence& sequence : sequences)
        {
            const auto record = in.Read<MdlFileSequence>();
            if (record.id < lastId || record.source > m_names.animationFiles || record.start < 0 ||
                record.end < record.start || record.loopOffset < 0 || record.firstEvent > record.endEvent ||
                record.endEvent > events.size())
                return false;
            lastId = record.id;
            ::new (&sequence) MdlSequence{ModelSequenceId{record.id},
                                          record.source,
                                          record.start,
                                          record.end,
                                          record.value,
                                          std::min(MdlTime{record.loopOffset}, record.end - record.start),
                                          events.subspan(record.firstEvent, record.endEvent - record.firstEvent)};
        }
        m_content.sequences = sequences;
        return !sequences.empty();
    }

    bool VisibilityGroups()
    {
        ByteReader in = Section(MDL_SECTION_VISIBILITY_GROUPS);
        const std::span<MdlVisibilityGroup> groups = m_memory.New<MdlVisibilityGroup>(m_header.visibilityGroupCount);
        for (MdlVisibilityGroup& group : groups)
        {
            const auto record = in.Read<MdlFileVisibilityGroup>();
            const auto times = m_memory.Read<MdlTime>(in, record.keyCount);
            if (record.control >= MDL_VISIBILITY_GROUPS_MAX || !NeverFall(times))
                return false;
            ::new (&group) MdlVisibilityGroup{record.control, record.defaultState != 0, times};
        }
        m_motion.visibilityGroups = groups;
        return groups.size() <= MDL_VISIBILITY_GROUPS_MAX;
    }

    bool Sounds()
    {
        ByteReader in = Section(MDL_SECTION_SOUNDS);
        const auto sequences = m_memory.Read<uint32_t>(in, m_header.soundCount);
        const std::span<MdlSound> sounds = m_memory.New<MdlSound>(sequences.size());
        for (size_t i = 0; i < sounds.size(); ++i)
        {
            const auto record = in.Read<MdlFileSound>();
            if (record.name >= m_names.sounds.size() || !(record.range >= 0) || std::isinf(record.range))
                return false;
            sounds[i] = {sequences[i],
                         record.time,
                         record.name,
                         record.range,
                         {static_cast<float>(record.offset[0]), static_cast<float>(record.offset[1]),
                          static_cast<float>(record.offset[2])}};
        }
        std::ranges::stable_sort(sounds, {},
                                 [](const MdlSound& sound) { return std::pair(sound.sequence, sound.time); });
        m_content.sounds = sounds;
        m_content.markers = Records<MdlMarker>(MDL_SECTION_MARKERS);
        return true;
    }

    bool TextureTracks()
    {
        ByteReader in = Section(MDL_SECTION_TEXTURE_TRACKS);
        const auto records = m_memory.Read<MdlFileTextureTrack>(in, m_header.textureTrackCount);
        const std::span<MdlTextureTrack> tracks = m_memory.New<MdlTextureTrack>(records.size());
        for (size_t i = 0; i < tracks.size(); ++i)
        {
            const auto counts = in.Read<std::array<uint16_t, 2>>();
            const MdlFileTextureTrack& record = records[i];
            MdlTextureTrack& track =
                *::new (&tracks[i]) MdlTextureTrack{record.id, record.flags, record.translation, {}, {}};
            if (!MdlIsUsable(track.base) || !ReadKeys(in, counts[0], track.translation) ||
                !ReadKeys(in, counts[1], track.scale))
                return false;
        }
        m_motion.textureTracks = tracks;
        return tracks.size() <= MDL_TEXTURE_TRACKS_MAX;
    }

    template <MdlSkeletonSection SECTION, auto TRACKS>
    bool NamedTracks()
    {
        using Track = std::remove_cvref_t<decltype((m_motion.*TRACKS)[0])>;

        ByteReader in = Section(SECTION);
        const std::span<Track> tracks = m_memory.New<Track>(CountOf(SECTION));
        size_t count = 0;
        for (size_t i = 0; i < tracks.size(); ++i)
        {
            const auto record = in.Read<MdlFileTrack>();
            Track& track = *::new (&tracks[count]) Track{record.id, {}};
            if (!ReadKeys(in, record.keyCount, track.track))
                return false;
            count += track.track.HasKeys();     // one without keys would have no value to give
        }
        m_motion.*TRACKS = tracks.first(count);
        return true;
    }

    bool Attachments()
    {
        ByteReader in = Section(MDL_SECTION_ATTACHMENTS);
        const auto times = m_memory.Read<MdlTime>(in, m_header.attachmentCount);
        const std::span<MdlAttachment> attachments = m_memory.New<MdlAttachment>(times.size());
        for (size_t i = 0; i < attachments.size(); ++i)
        {
            const auto record = in.Read<MdlFileAttachment>();
            if (times[i] < 0 || record.name >= m_names.attachedModels.size())
                return false;
            attachments[i] = {times[i], record.kind, record.name};
        }
        std::ranges::stable_sort(attachments, {}, &MdlAttachment::time);
        m_motion.attachments = attachments;
        return true;
    }

private:
    ByteReader Section(MdlSkeletonSection section) const { return ByteReader(m_sections.bytes[section]); }
    uint32_t CountOf(MdlSkeletonSection section) const
    {
        const auto* header = reinterpret_cast<const uint8_t*>(&m_header);
        return MdlGetSectionCount(MDL_SKELETON_TABLE[section], {header, sizeof m_header});
    }
    template <typename Record>
    std::span<const Record> Records(MdlSkeletonSection section)
    {
        ByteReader in = Section(section);
        return m_memory.Read<Record>(in, CountOf(section));
    }

    template <typename Value>
    bool ReadKeys(ByteReader& in, uint32_t count, MdlTrack<Value>& track)
    {
        track.times = m_memory.Read<MdlTime>(in, count);
        track.values = m_memory.Read<Value>(in, count);
        if constexpr (alignof(Value) == alignof(float))
            if (!MdlAreUsable(track.values))
                return false;
        return NeverFall(track.times);
    }

    // Nothing of a bone shows at a scale of 0, and what lies below it could never come back.
    static bool ArePositive(std::span<const Vec3> scales)
    {
        return std::ranges::all_of(scales, [](const Vec3& scale) { return scale.x > 0 && scale.y > 0 && scale.z > 0; });
    }
    bool ArePivotsUsable() const
    {
        return std::ranges::all_of(m_bones, [](const MdlBone& bone) { return MdlIsUsable(bone.pivot); });
    }

    // Climbs the bones as the pose does, or follows the parents that they name.
    bool HangTogether() const
    {
        if (!m_content.isCompositeBase)
        {
            uint32_t depth = 0;
            for (const MdlBone& bone : m_bones)
            {
                const uint32_t back = bone.flags & MDL_BONE_PARENT;
                if (back > depth || depth - back >= MDL_BONE_DEPTH_MAX)
                    return false;
                depth = depth - back + 1;
            }
            return depth == m_content.lastDepth;
        }

        std::vector<uint32_t> depths;
        for (const MdlBone& bone : m_bones)
        {
            const uint32_t parent = bone.flags & MDL_BONE_PARENT;
            if (parent > depths.size())
                return false;
            depths.push_back(parent ? depths[parent - 1] + 1 : 1);
            if (depths.back() > MDL_BONE_DEPTH_MAX)
                return false;
        }
        return true;
    }

    // One pose for all times.
    bool IsStill() const
    {
        constexpr size_t NO_KEYS = sizeof(MdlFileBone) + 6;
        return m_header.sequenceCount == 1 && m_header.deformerCount == 0 && m_header.boneCount == 1 &&
               m_sections.bytes[MDL_SECTION_BONES].size() == NO_KEYS && !(m_header.lastDepth & MDL_TURNS_TO_CAMERA) &&
               m_header.colorTrackCount == 0 && m_header.textureTrackCount == 0;
    }

    const MdlSkeletonSections& m_sections;
    const MdlSkeletonHeader& m_header;
    const MdlSkeletonNames& m_names;
    MdlSkeletonContent& m_content;
    MdlMotion& m_motion;
    MdlMemory& m_memory;
    std::span<MdlBone> m_bones;
};

struct Step
{
    bool (SkeletonReader::*read)();
    MdlResult failure;
};
using Reader = SkeletonReader;
constexpr Step STEPS[] = {
    {&Reader::Bones, MDL_BAD_BONES},
    {&Reader::Locations, MDL_BAD_LOCATIONS},
    {&Reader::Deformers, MDL_BAD_DEFORMERS},
    {&Reader::Sequences, MDL_BAD_SEQUENCES},
    {&Reader::VisibilityGroups, MDL_BAD_VISIBILITY_GROUPS},
    {&Reader::Sounds, MDL_BAD_SOUNDS},
    {&Reader::TextureTracks, MDL_BAD_TEXTURE_TRACKS},
    {&Reader::NamedTracks<MDL_SECTION_COLOR_TRACKS, &MdlMotion::colorTracks>, MDL_BAD_COLOR_TRACKS},
    {&Reader::NamedTracks<MDL_SECTION_SCALE_TRACKS, &MdlMotion::scaleTracks>, MDL_BAD_SCALE_TRACKS},
    {&Reader::NamedTracks<MDL_SECTION_FLOAT_TRACKS, &MdlMotion::floatTracks>, MDL_BAD_FLOAT_TRACKS},
    {&Reader::NamedTracks<MDL_SECTION_BYTE_TRACKS, &MdlMotion::byteTracks>, MDL_BAD_BYTE_TRACKS},
    {&Reader::NamedTracks<MDL_SECTION_RGBA_TRACKS, &MdlMotion::rgbaTracks>, MDL_BAD_RGBA_TRACKS},
    {&Reader::Attachments, MDL_BAD_ATTACHMENTS},
};
}

MdlResult ModelFileParseSkeleton(std::span<const uint8_t> chunk, const MdlSkeletonNames& names,
                                 MdlSkeletonContent& content)
{
    const MdlSkeletonSections sections = MdlSplitSkeleton(chunk);
    if (sections.result != MDL_LOADED)
        return sections.result;

    if (!content.memory)
        content.memory = std::make_shared<MdlMemory>(chunk.size());
    const auto motion = std::make_shared<MdlMotion>();
    motion->memory = content.memory;
    content.motions = {motion};

    SkeletonReader reader(sections, names, content, *motion, *content.memory);
    if (!reader.Cylinders())
        return MDL_BAD_CYLINDERS;
    reader.Header();     // looks at the cylinders
    for (const Step& step : STEPS)
        if (!(reader.*step.read)())
            return step.failure;
    return MDL_LOADED;
}
