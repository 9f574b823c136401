#include "AgentView/AvSound.h"

#include "AgentView/AvTrigger.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Random.h"
#include "Messages/SoundType.h"
#include "Sound/SndNames.h"
#include "Text/Const/ConstTable.h"

#include <algorithm>
#include <bit>

namespace
{
struct StepSoundRow
{
    FileId file;
};
#include "Tables/StepSound.inc"

struct HitSoundRow
{
    FileId first, fray;
};
#include "Tables/HitSound.inc"

struct GestureMusicRow
{
    uint32_t sequence;
    FileId file;
};
#include "Tables/GestureMusic.inc"

constexpr FileId FILE_SWING{410430}, FILE_FIZZLE{410471}, FILE_ARRIVES{410480}, FILE_MISSES{410490};

// Armour that is heard, in the order in which it drowns the others: when the left foot treads, and the right one.
struct Rustle
{
    AvMaterial material;
    FileId files[2];
};
constexpr Rustle RUSTLES[] = {{MATERIAL_IRON, {FileId{410370}, FileId{410374}}},
                              {MATERIAL_METAL, {FileId{410371}, FileId{410375}}},
                              {MATERIAL_SCALES, {FileId{410372}, FileId{410376}}},
                              {MATERIAL_LEATHER, {FileId{410373}, FileId{410377}}}};

// --- What models call their sounds ---
constexpr uint32_t SLOT_NAMES[] = {SndNameCode("impact"), SndNameCode("cancel"), SndNameCode("bloods"),
                                   SndNameCode("bloodm"), SndNameCode("bloodl"), SndNameCode("swing")};
constexpr FileId SLOT_FILES[] = {FILE_ID_NONE, FILE_ID_NONE, FILE_ID_NONE, FILE_ID_NONE, FILE_ID_NONE, FILE_SWING};
static_assert(std::size(SLOT_NAMES) == SOUND_SLOTS && std::size(SLOT_FILES) == SOUND_SLOTS);

// Of its blows, on materials in the order of AvMaterial; else that on whatever is hit.
constexpr uint32_t NAME_HIT = 0x371374D6;
constexpr uint32_t HIT_NAMES[] = {SndNameCode("hitfur"),  SndNameCode("hitmetl"), SndNameCode("hitbone"),
                                  SndNameCode("hitclot"), SndNameCode("hitice"),  SndNameCode("hitiron"),
                                  SndNameCode("hitleat"), SndNameCode("hitston"), SndNameCode("hitwood"),
                                  SndNameCode("hitscal")};
static_assert(1u << std::size(HIT_NAMES) == MATERIALS_END);

// --- What scripts ask ---
constexpr uint32_t SIGNAL_CRITICAL = 0xD2064289, SIGNAL_DEADLY = 0xD204D98E;
constexpr uint32_t SIGNAL_DELAY = 0xF604410C;     // milliseconds
constexpr uint32_t SIGNAL_WEAPON = 0x590BA63D, SIGNAL_MATERIAL = 0x590BC668, SIGNAL_RESULT = 0x590BC47E;

constexpr uint32_t ARMOUR_CLASSES = 10, USUAL_ARMOUR = 2;
constexpr int32_t QUALITY_ALL = 2;     // from here on the steps of others are heard as well
constexpr float LEAST_DELAY = 0.1f, SOUND_BEFORE_ARRIVAL = 0.22f;     // seconds
constexpr float HEARD_AT = 0.9f;                                      // of the way

// How many blows there were in the last seconds.
class HitRate
{
public:
    uint32_t Count(double now)
    {
        for (; m_start + std::size(m_counts) * WIDTH <= now; m_start += WIDTH)
        {
            if (m_start + 2 * std::size(m_counts) * WIDTH <= now)
            {
                *this = {};     // there was peace
                m_start = now;
                break;
            }
            std::shift_left(std::begin(m_counts), std::end(m_counts), 1);
            std::end(m_counts)[-1] = 0;
        }
        ++m_counts[static_cast<size_t>((now - m_start) / WIDTH)];
        uint32_t total = 0;
        for (const uint32_t count : m_counts)
            total += count;
        return total;
    }

private:
    static constexpr double WIDTH = 1.5;

    double m_start = 0;
    uint32_t m_counts[4] = {};
};
constexpr uint32_t MANY_HITS = 15;
constexpr uint32_t FRAY_ONCE_IN = 6;

struct State
{
    HitRate hits;
    std::vector<const char16_t*> names;     // keeps its room
};
State s_state;

struct Signal
{
    uint32_t name, value;
};

uint32_t OwnFlag(bool isOwn)
{
    return isOwn ? SND_OF_PLAYER : 0u;
}

void Play(const char16_t* name, const Vec3& position, bool isOwn, float range = 0,
          std::initializer_list<Signal> signals = {})
{
    if (!signals.size())
    {
        SndPlay3d(name, SND_CATEGORY_EFFECT | SND_FORGET | OwnFlag(isOwn), position, range);
        return;
    }
    const Owned<HSound> sound(SndPlay3d(name, SND_CATEGORY_EFFECT | OwnFlag(isOwn), position, range));
    if (!sound)
        return;
    for (const Signal& signal : signals)
        SndScriptSignal(sound.get(), signal.name, signal.value);
    SndDetach(sound.get());
}

void PlayFile(FileId file, const Vec3& position, bool isOwn, float range = 0,
              std::initializer_list<Signal> signals = {})
{
    if (file == FILE_ID_NONE)
        return;
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(file, name);
    Play(name, position, isOwn, range, signals);
}

// One of those that the model brings under this name, or null.
const char16_t* FindModelSound(HModel model, uint32_t name)
{
    if (!model)
        return nullptr;
    std::vector<const char16_t*>& names = s_state.names;
    names.clear();
    const ModelSequenceRange found = ModelFindSequences(model, ModelSequenceId{name});
    for (uint32_t i = 0; i < found.count; ++i)
        ModelEnumSequenceSounds(model, found.first + i, names);
    return names.empty() ? nullptr : names[RandomEffectNext() % names.size()];
}

void PlayModelSound(HModel model, uint32_t name, FileId otherwise, const Vec3& position, bool isOwn)
{
    if (const char16_t* own = FindModelSound(model, name))
        Play(own, position, isOwn);
    else
        PlayFile(otherwise, position, isOwn);
}

// The number of one of the bits.
uint32_t AnyMaterial(uint32_t materials)
{
    materials &= MATERIALS_END - 1;
    if (!materials)
        materials = MATERIAL_CLOTH;
    for (uint32_t skipped = RandomEffectNext() % static_cast<uint32_t>(std::popcount(materials)); skipped; --skipped)
        materials &= materials - 1;
    return static_cast<uint32_t>(std::countr_zero(materials));
}

// "step", the ground, the armour and the foot.
uint32_t StepName(uint32_t surface, uint32_t armour, uint32_t foot)
{
    constexpr std::string_view LETTERS = "abcdefghilmno";     // no two of these share their value
    const char name[] = {'s', 't', 'p', LETTERS[surface], LETTERS[armour], foot ? 'r' : 'l'};
    return SndNameCode({name, std::size(name)});
}
}

void AvSoundStart()
{
    s_state = {};
}

void AvSoundStop()
{
    s_state = {};
}

void AvSoundPlay(FileId file, const Vec3& position, bool isOwn)
{
    PlayFile(file, position, isOwn);
}

void AvSoundPlayModelSlot(HModel model, AvSoundSlot slot, const Vec3& position, bool isOwn)
{
    PlayModelSound(model, SLOT_NAMES[slot], SLOT_FILES[slot], position, isOwn);
}

void AvSoundPlayMaterial(HModel model, uint32_t foot, uint32_t surface, uint32_t armourClass, const Vec3& position,
                         bool isOwn)
{
    if (!ED_CHECK(surface) || surface >= std::size(STEP_SOUND) || armourClass > ARMOUR_CLASSES)
        return;
    const uint32_t armour = armourClass ? armourClass : USUAL_ARMOUR;
    PlayModelSound(model, StepName(surface, armour, foot), STEP_SOUND[surface].file, position, isOwn);
}

void AvSoundPlayStep(uint32_t foot, uint32_t materials, const Vec3& position, bool isOwn)
{
    const int32_t quality = SndGetQuality();
    if (!quality || !(isOwn || quality >= QUALITY_ALL) || foot >= std::size(RUSTLES[0].files))
        return;
    const auto heard = std::ranges::find_if(RUSTLES, [&](const Rustle& rustle) { return materials & rustle.material; });
    if (heard != std::end(RUSTLES))
        PlayFile(heard->files[foot], position, isOwn);
}

void AvSoundPlayHit(HModel model, const AvHitSound& hit)
{
    const HitSoundRow& sounds = ConstRow(HIT_SOUND, hit.weaponClass);
    if (s_state.hits.Count(AvTriggerGetClock()) > MANY_HITS && RandomEffectNext() % FRAY_ONCE_IN == 0)
        PlayFile(sounds.fray, hit.position, false, hit.range);

    const auto play = [&hit](auto player, auto sound)
    {
        player(sound, hit.position, hit.isOwn, hit.range,
               {{SIGNAL_CRITICAL, hit.isCritical}, {SIGNAL_DEADLY, hit.isDeadly}});
    };
    // Claws and teeth have sounds of their own.
    const uint32_t material = AnyMaterial(hit.materials);
    const char16_t* own = nullptr;
    if (!hit.weaponClass)
        own = FindModelSound(model, HIT_NAMES[material]);
    if (!hit.weaponClass && !own)
        own = FindModelSound(model, NAME_HIT);
    if (own)
        play(Play, own);
    else
        play(PlayFile, FileId{IdNumber(sounds.first) + material});
}

void AvSoundPlayMiss(uint32_t weaponClass, uint32_t materials, uint32_t result, const Vec3& position, bool isOwn)
{
    PlayFile(FILE_MISSES, position, isOwn, 0,
             {{SIGNAL_WEAPON, weaponClass},
              {SIGNAL_MATERIAL, materials ? MathHighestBit(materials) : 0},
              {SIGNAL_RESULT, result}});
}

void AvSoundPlayFlight(const Vec3& from, const Vec3& to, float seconds, bool isOwn)
{
    const float delay = std::clamp(seconds - SOUND_BEFORE_ARRIVAL, LEAST_DELAY, 60.0f);
    PlayFile(FILE_ARRIVES, from + (to - from) * HEARD_AT, isOwn, 0,
             {{SIGNAL_DELAY, static_cast<uint32_t>(delay * 1000)}});
}

void AvSoundPlayCancel(const Vec3& position, bool isOwn)
{
    PlayFile(FILE_FIZZLE, position, isOwn);
}

HSound AvSoundStartGestureMusic(uint32_t sequence, const Vec3& position, bool isOwn)
{
    const auto found = std::ranges::find(GESTURE_MUSIC, sequence, &GestureMusicRow::sequence);
    if (found == std::end(GESTURE_MUSIC))
        return nullptr;
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(found->file, name);
    return SndPlay3d(name, SND_CATEGORY_MUSIC | SND_LOOP | OwnFlag(isOwn), position);
}

uint32_t AvSoundClassOfType(uint32_t type)
{
    switch (type)
    {
    case SOUND_TYPE_MAGIC:
        return 9;
    case 4:
        return 12;
    case 5:
        return 13;
    case 6:
        return 8;
    case 7:
        return 10;
    case SOUND_TYPE_POINTED:
        return 14;
    case 11:
        return 11;
    default:
        return 3;
    }
}
