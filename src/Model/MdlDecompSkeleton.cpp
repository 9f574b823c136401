#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Model/MdlDecompInt.h"
#include "Model/MdlDecompSequences.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{
constexpr uint32_t SOUND_COUNT = 0xFFFF;
constexpr uint32_t SOUNDS_ARE_WIDE = 0x10000;      // already in the longer form
constexpr uint32_t AMBIENT_SOUND = 0xD3BDF2C9;     // in place of a sequence: plays as soon as the model is there
constexpr uint32_t AFTER_ALL_SEQUENCES = 0x10000;

#pragma pack(push, 1)
struct SoundPlace
{
    uint8_t name;
    float range;
    int16_t offset[3];
};
template <typename Occurrence>
struct CompactSound
{
    int32_t time;
    uint32_t sequence;
    Occurrence occurrence;     // which of the sequences with that id
    SoundPlace place;
};
#pragma pack(pop)
using NarrowSound = CompactSound<uint8_t>;
using WideSound = CompactSound<uint16_t>;
static_assert(sizeof(NarrowSound) == 20 && sizeof(WideSound) == 21);

// --- Keys ---

bool BloatTimes(ByteReader& in, uint32_t count, ByteWriter& out)
{
    uint32_t last = 0, beforeLast = 0;
    for (uint32_t i = 0; i < count; ++i)
    {
        const std::optional<uint32_t> time = ExpandUnsignedDeltaDeltaVLEToDword(in, last, beforeLast);
        if (!time)
            return false;
        beforeLast = last;
        last = *time;
        out.U32(last);
    }
    return true;
}

bool BloatVectorKeys(ByteReader& in, uint32_t count, ByteWriter& out)
{
    if (!BloatTimes(in, count, out))
        return false;
    out.Bytes(in.Bytes(count * sizeof(Vec3)));
    return !in.HasFailed();
}

// Of the two quaternions for each turn the one that is nearer to the key before, so that blends take the short way.
bool BloatRotationKeys(ByteReader& in, uint32_t count, ByteWriter& out)
{
    if (!BloatTimes(in, count, out))
        return false;
    std::array<uint16_t, 3> angles = {};
    MdlQuat last;
    for (uint32_t i = 0; i < count; ++i)
    {
        for (uint16_t& angle : angles)
        {
            const std::optional<uint16_t> next = ExpandSignedDeltaVLEToWord(in, angle);
            if (!next)
                return false;
            angle = *next;
        }
        MdlQuat turn = ModelEulerToQuat(angles);
        if (turn.x * last.x + turn.y * last.y + turn.z * last.z + turn.w * last.w < 0)
            turn = {-turn.x, -turn.y, -turn.z, -turn.w};
        out.Write(turn);
        last = turn;
    }
    return true;
}

// --- The chunk ---

class SkeletonBloater
{
public:
    SkeletonBloater(std::span<const uint8_t> compact, const char16_t* name) : m_in(compact), m_name(name)
    {
        const std::span<const uint8_t> header = m_in.Bytes(MDL_COMPACT_SKELETON_HEADER_SIZE);
        std::ranges::copy(header, HeaderBytes().begin());
    }

    // Reads all sections; most stay as they are.
    bool Read();

    bool Finish(std::span<const uint8_t> references, const ModelFindAnimation& findAnimation,
                MdlBloatedSkeleton& skeleton)
    {
        const uint32_t eventCount = m_header.eventCount;
        if (!MdlSequenceList::AreEventsThere(m_sequences, eventCount))
            return false;
        MdlSequenceList sequences(std::move(m_sequences), MdlEvents(m_sections[MDL_SECTION_EVENTS], eventCount));
        if (findAnimation)
            skeleton.animationFiles = MdlCombineAnimations(sequences, m_header, references, m_name, findAnimation);
        WriteSequences(sequences);
        WriteSounds(sequences);

        ByteWriter out(skeleton.chunk);
        out.Write(m_header);
        for (const std::vector<uint8_t>& section : m_sections)
            out.Bytes(section);
        return true;
    }

private:
    struct Step
    {
        MdlSkeletonSection section;
        bool (SkeletonBloater::*convert)(uint32_t count, ByteWriter& out) = nullptr;     // null: copied
    };
    static const Step STEPS[];

    std::span<uint8_t> HeaderBytes() { return {reinterpret_cast<uint8_t*>(&m_header), sizeof m_header}; }

    bool SetCount(MdlSkeletonSection section, size_t count)
    {
        return count <= UINT32_MAX &&
               MdlSetSectionCount(MDL_SKELETON_TABLE[section], HeaderBytes(), static_cast<uint32_t>(count));
    }

    template <typename Record, typename Convert>
    bool ConvertRecords(uint32_t count, Convert&& convert)
    {
        const std::vector<Record> records = m_in.ReadList<Record>(count);
        std::ranges::for_each(records, convert);
        return !m_in.HasFailed();
    }

    // Each record comes with its groups of keys, which go behind all records.
    template <typename Record, bool (*... BLOAT_GROUP)(ByteReader&, uint32_t, ByteWriter&)>
    bool BloatTracks(uint32_t count, ByteWriter& out)
    {
        std::vector<uint8_t> blocks;
        ByteWriter keys(blocks);
        for (uint32_t i = 0; i < count; ++i)
        {
            out.Bytes(m_in.Bytes(sizeof(Record)));
            const auto counts = m_in.Read<std::array<uint16_t, sizeof...(BLOAT_GROUP)>>();
            keys.Write(counts);
            size_t group = 0;
            if (m_in.HasFailed() || !(... && BLOAT_GROUP(m_in, counts[group++], keys)))
                return false;
        }
        out.Bytes(blocks);
        return true;
    }
    bool BloatBones(uint32_t count, ByteWriter& out)
    {
        m_header.lastDepth = m_in.U32();
        return BloatTracks<MdlFileBone, BloatVectorKeys, BloatRotationKeys, BloatVectorKeys>(count, out);
    }
    bool BloatTextureTracks(uint32_t count, ByteWriter& out)
    {
        m_header.spare76 = m_in.U32();
        return BloatTracks<MdlFileTextureTrack, BloatVectorKeys, BloatVectorKeys>(count, out);
    }

    // They wait for those of the animation files.
    bool ReadSequences(uint32_t count, ByteWriter&)
    {
        return ConvertRecords<MdlCompactSequence>(count,
                                                  [this](const MdlCompactSequence& from)
                                                  {
                                                      m_sequences.push_back({0, from.id, from.start, from.end,
                                                                             from.firstEvent, from.endEvent, from.value,
                                                                             from.loopOffset});
                                                  });
    }

    // They wait for the sequences that they name.
    bool ReadSounds(uint32_t word, ByteWriter&)
    {
        const uint32_t count = word & SOUND_COUNT, markerCount = m_in.U32();
        if (word & SOUNDS_ARE_WIDE)
            m_sounds = m_in.ReadList<WideSound>(count);
        else
            ConvertRecords<NarrowSound>(count,
                                        [this](const NarrowSound& from) {
                                            m_sounds.push_back({from.time, from.sequence, from.occurrence, from.place});
                                        });
        const std::span<const uint8_t> markers = m_in.Bytes(uint64_t{markerCount} * sizeof(MdlMarker));
        m_sections[MDL_SECTION_MARKERS].assign(markers.begin(), markers.end());
        return SetCount(MDL_SECTION_MARKERS, markerCount);
    }

    bool BloatAttachments(uint32_t count, ByteWriter& out)
    {
        out.Bytes(m_in.Bytes(uint64_t{count} * sizeof(MdlTime)));
        const std::vector<uint8_t> kinds = m_in.ReadList<uint8_t>(count), names = m_in.ReadList<uint8_t>(count);
        if (m_in.HasFailed())
            return false;
        for (uint32_t i = 0; i < count; ++i)
            out.Write(MdlFileAttachment{MdlAttachmentKind{kinds[i]}, names[i]});
        return true;
    }

    void WriteSequences(const MdlSequenceList& sequences)
    {
        const MdlEvents& events = sequences.Events();
        m_sections[MDL_SECTION_EVENTS].clear();
        ByteWriter eventsOut(m_sections[MDL_SECTION_EVENTS]);
        eventsOut.WriteList(std::span<const MdlTime>(events.times));
        eventsOut.WriteList(std::span<const uint8_t>(events.values));
        SetCount(MDL_SECTION_EVENTS, events.times.size());

        ByteWriter(m_sections[MDL_SECTION_SEQUENCES]).WriteList(sequences.Sequences());
        SetCount(MDL_SECTION_SEQUENCES, sequences.Sequences().size());
    }

    // Sounds name their sequence by its id, and from here on by its number.
    void WriteSounds(const MdlSequenceList& sequences)
    {
        struct Sound
        {
            uint32_t sequence;
            MdlFileSound record;
        };
        std::vector<Sound> sounds;
        for (const WideSound& from : m_sounds)
        {
            const SoundPlace& place = from.place;
            Sound sound = {static_cast<uint32_t>(sequences.Place(from.sequence) + from.occurrence),
                           {from.time, place.name, place.range, {place.offset[0], place.offset[1], place.offset[2]}}};
            if (!sequences.Has(sound.sequence, from.sequence))
            {
                if (from.sequence != AMBIENT_SOUND)
                {
                    LogPrint(LOG_FAILURE, "Model (%S): Sound effect missing sequence %u:%u",
                             FileShownName(m_name).Text(), +from.sequence, +from.occurrence);
                    continue;
                }
                sound.sequence = AFTER_ALL_SEQUENCES;
                sound.record.time = 0;
            }
            sounds.push_back(sound);
        }
        std::ranges::stable_sort(sounds, {},
                                 [](const Sound& sound) { return std::pair(sound.sequence, +sound.record.time); });

        ByteWriter out(m_sections[MDL_SECTION_SOUNDS]);
        for (const Sound& sound : sounds)
            out.U32(sound.sequence);
        for (const Sound& sound : sounds)
            out.Write(sound.record);
        SetCount(MDL_SECTION_SOUNDS, sounds.size());
    }

    ByteReader m_in;
    const char16_t* m_name;
    MdlSkeletonHeader m_header = {};
    std::array<std::vector<uint8_t>, MDL_SKELETON_SECTIONS> m_sections;     // expanded
    std::vector<MdlFileSequence> m_sequences;
    std::vector<WideSound> m_sounds;
};

// In the order of compact chunks.
const SkeletonBloater::Step SkeletonBloater::STEPS[] = {
    {MDL_SECTION_CYLINDERS},
    {MDL_SECTION_LOCATIONS},
    {MDL_SECTION_BONES, &SkeletonBloater::BloatBones},
    {MDL_SECTION_EVENTS},
    {MDL_SECTION_SEQUENCES, &SkeletonBloater::ReadSequences},
    {MDL_SECTION_VISIBILITY_GROUPS},
    {MDL_SECTION_SOUNDS, &SkeletonBloater::ReadSounds},
    {MDL_SECTION_COLOR_TRACKS},
    {MDL_SECTION_TEXTURE_TRACKS, &SkeletonBloater::BloatTextureTracks},
    {MDL_SECTION_FLOAT_TRACKS},
    {MDL_SECTION_BYTE_TRACKS},
    {MDL_SECTION_RGBA_TRACKS},
    {MDL_SECTION_ATTACHMENTS, &SkeletonBloater::BloatAttachments},
    {MDL_SECTION_DEFORMERS},
    {MDL_SECTION_SCALE_TRACKS},
};

bool SkeletonBloater::Read()
{
    if (m_in.HasFailed() || m_header.sequenceCount == 0)
        return false;
    for (const Step& step : STEPS)
    {
        const MdlSection& section = MDL_SKELETON_TABLE[step.section];
        if (section.flag && !(m_header.flags & section.flag))
            continue;
        const uint32_t count = section.flag ? m_in.U32() : MdlGetSectionCount(section, HeaderBytes());
        ByteWriter out(m_sections[step.section]);
        if (!step.convert)
            out.Bytes(MdlTakeSection(m_in, section, count));
        else if (!(this->*step.convert)(count, out))
            return false;
        if (m_in.HasFailed() || !SetCount(step.section, count))
            return false;
    }
    return m_in.AtEnd();
}
}

MdlQuat ModelEulerToQuat(const std::array<uint16_t, 3>& angles)
{
    constexpr float HALF_RADIANS = static_cast<float>(std::numbers::pi / UINT16_MAX);
    constexpr float HALF_TURN_BACK = static_cast<float>(std::numbers::pi / 2);
    std::array<float, 3> s, c;
    for (size_t i = 0; i < 3; ++i)
    {
        const float half = static_cast<float>(angles[i]) * HALF_RADIANS - HALF_TURN_BACK;
        s[i] = std::sin(half);
        c[i] = std::cos(half);
    }
    return {s[0] * c[1] * c[2] - c[0] * s[1] * s[2], c[0] * s[1] * c[2] + s[0] * c[1] * s[2],
            c[0] * c[1] * s[2] - s[0] * s[1] * c[2], c[0] * c[1] * c[2] + s[0] * s[1] * s[2]};
}

bool ModelBloatSkeleton(std::span<const uint8_t> compact, std::span<const uint8_t> references, const char16_t* name,
                        const ModelFindAnimation& findAnimation, MdlBloatedSkeleton& skeleton)
{
    SkeletonBloater bloater(compact, name);
    return bloater.Read() && bloater.Finish(references, findAnimation, skeleton);
}
