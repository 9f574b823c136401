#include "Engine/MapSound/MapSound.h"

#include "Engine/Map/MapFormat.h"
#include "Sound/SndApi.h"

#include <algorithm>
#include <optional>

namespace
{
constexpr int32_t DEFAULT = -1;     // the key of what sounds where no place does
constexpr size_t MOST_SOUNDS = 4;
constexpr uint32_t LEAVE_MS = 1000, DISABLE_MS = 500;

// What of a map sounds, and the ground it does it on.
struct Pair
{
    const char16_t* first = nullptr;
    const char16_t* second = nullptr;
};
struct Emitter
{
    Pair names;
    Vec2 place;
    float inner, middle, outer;     // squared radii
    float reach;                    // the outer radius
};

// Where something sounds from; without a reach from everywhere.
struct Source
{
    Vec3 place = {};
    float reach = 0;
};

// Plays what it is fed each frame, and lets go of what it isn't.
class Mixer
{
public:
    explicit Mixer(uint32_t playFlags) : m_playFlags(playFlags) {}

    void Begin()
    {
        ++m_frame;
        m_known = m_entries.size();
    }
    // Each key once in a frame, so it can only be among the few that were there before.
    void Add(int32_t key, const char16_t* name, float weight, const Source& source = {})
    {
        if (!m_isEnabled)
            return;
        const std::span<Entry> known = std::span(m_entries).first(m_known);
        const auto found = std::ranges::find(known, key, &Entry::key);
        if (found == known.end())
            m_entries.push_back({key, name, source, m_frame, weight, false, {}});
        else
        {
            found->weight = weight;
            found->frame = m_frame;
        }
    }
    void Update()
    {
        if (!m_isEnabled || m_entries.empty())
            return;
        const size_t most = std::min(m_entries.size(), MOST_SOUNDS);
        std::ranges::partial_sort(m_entries, m_entries.begin() + static_cast<ptrdiff_t>(most),
                                  [&](const Entry& a, const Entry& b)
                                  {
                                      const bool isNew = a.frame == m_frame, isOtherNew = b.frame == m_frame;
                                      return isNew != isOtherNew ? isNew : a.weight > b.weight;
                                  });
        float sum = 0;
        size_t kept = 0;
        for (; kept < most && m_entries[kept].frame == m_frame; ++kept)
        {
            Entry& entry = m_entries[kept];
            sum += entry.weight;
            if (entry.sound || entry.hasFailed)
                continue;
            entry.sound.reset(entry.source.reach > 0
                                  ? SndPlay3d(entry.name, m_playFlags, entry.source.place, entry.source.reach)
                                  : SndPlay(entry.name, m_playFlags));
            entry.hasFailed = !entry.sound;
        }
        Close(kept, LEAVE_MS);
        for (const Entry& entry : m_entries)
            if (entry.sound)
                SndSetVolume(entry.sound.get(), entry.weight / std::max(sum, 1.0f));
    }
    void Enable(bool enable)
    {
        m_isEnabled = enable;
        if (!enable)
            Close(0, DISABLE_MS);
    }

private:
    struct Entry
    {
        int32_t key;     // of an emitter
        const char16_t* name;
        Source source;
        uint32_t frame;     // that fed it last
        float weight;
        bool hasFailed;
        Owned<HSound> sound;
    };

    void Close(size_t first, uint32_t fadeMs)
    {
        for (size_t i = first; i < m_entries.size(); ++i)
            if (m_entries[i].sound)
                SndClose(m_entries[i].sound.get(), fadeMs);
        m_entries.resize(first);
    }

    const uint32_t m_playFlags;
    bool m_isEnabled = true;
    uint32_t m_frame = 0;
    std::vector<Entry> m_entries;
    size_t m_known = 0;     // of them, from before this frame
};

// From 1 at the one squared radius to 0 at the other.
float Falloff(float distance, float from, float to)
{
    return distance <= from ? 1 : (to - distance) / (to - from);
}

struct Choice
{
    const Emitter* emitter = nullptr;
    float distance = 0;
};

// Whether an emitter rather gives the second sound than the one that was chosen before: the nearest of those whose
// innermost circle one stands in, or else of the next.
bool IsBetter(const Emitter& emitter, float distance, const Choice& chosen)
{
    if (!chosen.emitter)
        return true;
    const bool isNearer = distance <= chosen.distance;
    if (chosen.distance <= chosen.emitter->inner)
        return distance <= emitter.inner && isNearer;
    if (chosen.distance <= chosen.emitter->middle)
        return distance <= emitter.middle && (distance <= emitter.inner || isNearer);
    return distance <= emitter.middle || isNearer;
}
}

struct SoundSet
{
    Pair defaults;
    std::vector<Emitter> emitters;
    Mixer first{0}, second{SND_CATEGORY_MUSIC};

    void AddSecond(const Choice& chosen);
};

void SoundSet::AddSecond(const Choice& chosen)
{
    float fallback = 1;
    if (chosen.emitter)
    {
        const Emitter& emitter = *chosen.emitter;
        if (chosen.distance <= emitter.middle)
        {
            const auto key = static_cast<int32_t>(&emitter - emitters.data());
            second.Add(key, emitter.names.second, Falloff(chosen.distance, emitter.inner, emitter.middle));
            return;
        }
        fallback = 1 - Falloff(chosen.distance, emitter.middle, emitter.outer);
    }
    if (defaults.second)
        second.Add(DEFAULT, defaults.second, fallback);
}

void SoundDestroy(SoundSet* sounds)
{
    delete sounds;
}

OwnedMapSounds SoundCreate()
{
    return OwnedMapSounds(new SoundSet);
}

namespace
{
bool TakeNames(const SoundStoredNames& stored, const MsNames& names, Pair& pair)
{
    for (const uint16_t name : {stored.first.Get(), stored.second.Get()})
        if (name != MS_NO_NAME && !names.Has(name))
            return false;
    pair = {names.At(stored.first), names.At(stored.second)};
    return true;
}

bool Read(ByteReader& in, SoundSet& sounds, const MsNames& names)
{
    const auto header = in.Read<MapLayerHeader>();
    if (header.magic != SOUND_HEADER.magic || header.version != SOUND_HEADER.version ||
        !MsChunkExpect(MsMode::STRIPPED, in, SOUND_CHUNK_DEFAULTS) ||
        !TakeNames(in.Read<SoundStoredNames>(), names, sounds.defaults) ||
        !MsChunkExpect(MsMode::STRIPPED, in, SOUND_CHUNK_EMITTERS))
        return false;
    for (const SoundStoredEmitter& stored : in.ReadList<SoundStoredEmitter>(in.U16()))
    {
        const uint32_t inner = stored.innerRadius, middle = stored.middleRadius, outer = stored.outerRadius;
        if (!inner || inner > middle || middle > outer)
            continue;
        const auto square = [](uint32_t radius) { return static_cast<float>(radius) * static_cast<float>(radius); };
        Emitter emitter = {.place = {static_cast<float>(stored.x), static_cast<float>(stored.y)},
                           .inner = square(inner),
                           .middle = square(middle),
                           .outer = square(outer),
                           .reach = static_cast<float>(outer)};
        if (!TakeNames(stored.names, names, emitter.names))
            return false;
        sounds.emitters.push_back(emitter);
    }
    return MsChunkExpect(MsMode::STRIPPED, in, MS_CHUNK_END);
}
}

OwnedMapSounds SoundImport(std::span<const uint8_t> bytes, const MsNames& names)
{
    OwnedMapSounds sounds = SoundCreate();
    ByteReader in(bytes);
    return Read(in, *sounds, names) ? std::move(sounds) : nullptr;
}

void SoundUpdate(SoundSet& sounds, const Vec3& listener)
{
    sounds.first.Begin();
    sounds.second.Begin();
    float total = 0;
    Choice chosen;
    for (const Emitter& emitter : sounds.emitters)
    {
        const float distance = Vec2LengthSquared(emitter.place - Vec2{listener.x, listener.y});
        if (distance > emitter.outer)
            continue;
        if (emitter.names.first)
        {
            const float weight = Falloff(distance, emitter.inner, emitter.outer);
            sounds.first.Add(static_cast<int32_t>(&emitter - sounds.emitters.data()), emitter.names.first, weight,
                             {{emitter.place.x, emitter.place.y, listener.z}, emitter.reach});
            total += weight;
        }
        if (emitter.names.second && IsBetter(emitter, distance, chosen))
            chosen = {&emitter, distance};
    }
    if (total < 1 && sounds.defaults.first)
        sounds.first.Add(DEFAULT, sounds.defaults.first, 1 - total);
    sounds.AddSecond(chosen);
    sounds.first.Update();
    sounds.second.Update();
}

void SoundEnable(SoundSet& sounds, bool second, bool first)
{
    sounds.second.Enable(second);
    sounds.first.Enable(first);
}
