#include "Base/rtl/Lasting.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Profile.h"
#include "Sound/SndInt.h"

namespace
{
// Each value of a reverb, with its name in the file. Those with an index are one of several values of the key.
struct Field
{
    const char16_t* key;
    uint32_t index;
    int32_t SndListenerReverb::*whole;     // one of the three is set
    float SndListenerReverb::*real;
    Vec3 SndListenerReverb::*vector;
    float fallback;
    float least;
    float most;

    float Get(const SndListenerReverb& reverb) const
    {
        return whole        ? static_cast<float>(reverb.*whole)
               : real       ? reverb.*real
               : index == 0 ? (reverb.*vector).x
               : index == 1 ? (reverb.*vector).y
                            : (reverb.*vector).z;
    }
    void Set(SndListenerReverb& reverb, float value) const
    {
        constexpr float MOST_WHOLE = 1e6f;     // files hold any number
        if (whole)
            reverb.*whole = static_cast<int32_t>(std::clamp(value, -MOST_WHOLE, MOST_WHOLE));
        else if (real)
            reverb.*real = value;
        else
            (index == 0 ? (reverb.*vector).x : index == 1 ? (reverb.*vector).y : (reverb.*vector).z) = value;
    }
};
constexpr Field Whole(const char16_t* key, int32_t SndListenerReverb::*member, float fallback, float least, float most)
{
    return {key, 0, member, nullptr, nullptr, fallback, least, most};
}
constexpr Field Real(const char16_t* key, float SndListenerReverb::*member, float fallback, float least, float most)
{
    return {key, 0, nullptr, member, nullptr, fallback, least, most};
}
constexpr Field Part(const char16_t* key, uint32_t index, Vec3 SndListenerReverb::*member, float fallback)
{
    return {key, index, nullptr, nullptr, member, fallback, -1, 1};
}
constexpr Field FIELDS[] = {
    Whole(u"RoomEffect", &SndListenerReverb::room, -1000, -10000, 0),
    Whole(u"RoomEffectHF", &SndListenerReverb::roomHF, -100, -10000, 0),
    Whole(u"RoomEffectLF", &SndListenerReverb::roomLF, 0, -10000, 0),
    Real(u"RoomRolloffFactor", &SndListenerReverb::roomRolloffFactor, 0, 0, 10),
    Real(u"DecayTime", &SndListenerReverb::decayTime, 1.49f, 0.1f, 20.1f),
    Real(u"DecayHFRatio", &SndListenerReverb::decayHFRatio, 0.83f, 0.1f, 2),
    Real(u"DecayLFRatio", &SndListenerReverb::decayLFRatio, 1, 0.1f, 2),
    Whole(u"Reflections", &SndListenerReverb::reflections, -2602, -10000, 1000),
    Real(u"ReflectionsDelay", &SndListenerReverb::reflectionsDelay, 0.007f, 0, 0.3f),
    Part(u"ReflectionsPan", 0, &SndListenerReverb::reflectionsPan, 0),
    Part(u"ReflectionsPan", 1, &SndListenerReverb::reflectionsPan, 0),
    Part(u"ReflectionsPan", 2, &SndListenerReverb::reflectionsPan, 0),
    Real(u"EchoTime", &SndListenerReverb::echoTime, 0.25f, 0.075f, 0.25f),
    Real(u"EchoDepth", &SndListenerReverb::echoDepth, 0, 0, 1),
    Real(u"ModulationTime", &SndListenerReverb::modulationTime, 0.25f, 0.04f, 4),
    Real(u"ModulationDepth", &SndListenerReverb::modulationDepth, 0, 0, 1),
    Whole(u"Reverb", &SndListenerReverb::reverb, 200, -10000, 2000),
    Real(u"ReverbDelay", &SndListenerReverb::reverbDelay, 0.011f, 0, 1),
    Part(u"ReverbPan", 0, &SndListenerReverb::reverbPan, 1),
    Part(u"ReverbPan", 1, &SndListenerReverb::reverbPan, 0),
    Part(u"ReverbPan", 2, &SndListenerReverb::reverbPan, 0),
    Real(u"EnvironmentDiffusion", &SndListenerReverb::environmentDiffusion, 0, 0, 1),
    Real(u"AirAbsorptionHF", &SndListenerReverb::airAbsorptionHF, -5, -100, 0),
};

constexpr size_t MOST_ZONES = 4;     // that are mixed

struct State
{
    Array<SndListenerReverb> presets = Array<SndListenerReverb>(ArrayStep{2});
    List<CSoundImp, &CSoundImp::inZones> zones;     // the one that changed last at the end
    std::optional<SndListenerReverb> current;       // of the place; it stays when no zone is left
    bool isSent = false;                            // the device has it
    SndFadedVolume level;
};
constinit Lasting<State> s_state;

// Settings that come from a file are any numbers, also none: those are the least that is allowed.
float Clamp(const Field& field, double value)
{
    return value >= field.least ? static_cast<float>(std::min<double>(value, field.most)) : field.least;
}

// Nothing when no zone has a preset that there is.
std::optional<SndListenerReverb> Mix()
{
    double sums[std::size(FIELDS)];
    for (size_t i = 0; i < std::size(FIELDS); ++i)
        sums[i] = FIELDS[i].least;
    size_t looked = 0, used = 0;
    for (const CSoundImp& zone : s_state->zones)
    {
        if (looked++ == MOST_ZONES)
            break;
        const auto preset = static_cast<size_t>(SndScriptGetReverbPreset(zone.script.get()));
        if (preset >= s_state->presets.Count())
            continue;     // scripts name any number
        ++used;
        const float weight = SndAttenuationToVolume(zone.params.handleVolume);
        for (size_t i = 0; i < std::size(FIELDS); ++i)
            sums[i] += weight * (FIELDS[i].Get(s_state->presets[preset]) - FIELDS[i].least);
    }
    if (!used)
        return std::nullopt;
    SndListenerReverb mixed = {};
    for (size_t i = 0; i < std::size(FIELDS); ++i)
        FIELDS[i].Set(mixed, Clamp(FIELDS[i], sums[i]));
    return mixed;
}
}

bool SndLoadReverbFile(const FileRef& file)
{
    s_state->level = {};
    const Owned<HProfile> profile = SndReadProfile(file, u"eax");
    if (!profile)
        return false;
    const Owned<HProfSectionEnum> sections(ProfileSectionEnumCreate(profile.get()));
    while (const char16_t* name = ProfileSectionEnumNext(sections.get()))
    {
        SndListenerReverb& preset = s_state->presets.Add();
        for (const Field& field : FIELDS)
            field.Set(preset, field.whole
                                  ? static_cast<float>(ProfileGetInt(profile.get(), name, field.key,
                                                                     static_cast<int32_t>(field.fallback)))
                                  : ProfileGetFloat(profile.get(), name, field.key, field.fallback, field.index));
    }
    return !s_state->presets.IsEmpty();
}

void SndReverbAddZone(CSoundImp& sound)
{
    s_state->zones.Append(sound);
}

void SndReverbUpdate()
{
    if (const auto mixed = Mix(); mixed && mixed != s_state->current)
    {
        s_state->current = mixed;
        s_state->isSent = false;
    }
    if (s_state->current && !s_state->isSent && SndGetReverbEnabled())
    {
        SndGetDevice()->SetListenerReverb(*s_state->current);
        s_state->isSent = true;
    }
}

void SndReverbForgetSent()
{
    s_state->isSent = false;
}

void SndReverbOff()
{
    SndListenerReverb none = {};
    for (const Field& field : FIELDS)
        field.Set(none, field.fallback);
    none.room = SND_SILENT.hundredths;
    none.roomHF = none.roomLF = 0;
    SndGetDevice()->SetListenerReverb(none);
    s_state->isSent = false;
}

void SndReverbFadeLevel(uint32_t ms, float volume)
{
    s_state->level.FadeTo(volume, ms, SndGetTime());
}

void SndReverbFrame()
{
    s_state->level.Step(SndGetTime());
}

SndAttenuation SndReverbGetLevel()
{
    return s_state->level.current;
}

SndBufferReverb SndReverbClampBuffer(const SndBufferReverb& reverb)
{
    constexpr int32_t SILENT = SND_SILENT.hundredths, LOUDER = 1000;
    constexpr float MOST_ROLLOFF = 10;
    return {.direct = std::clamp(reverb.direct, SILENT, LOUDER),
            .directHF = std::clamp(reverb.directHF, SILENT, 0),
            .room = std::clamp(reverb.room, SILENT, LOUDER),
            .roomHF = std::clamp(reverb.roomHF, SILENT, 0),
            .roomRolloffFactor = std::clamp(reverb.roomRolloffFactor, 0.0f, MOST_ROLLOFF),
            .obstruction = std::clamp(reverb.obstruction, SILENT, 0),
            .obstructionLFRatio = std::clamp(reverb.obstructionLFRatio, 0.0f, 1.0f),
            .occlusion = std::clamp(reverb.occlusion, SILENT, 0),
            .occlusionLFRatio = std::clamp(reverb.occlusionLFRatio, 0.0f, 1.0f),
            .exclusion = std::clamp(reverb.exclusion, SILENT, 0),
            .exclusionLFRatio = std::clamp(reverb.exclusionLFRatio, 0.0f, 1.0f)};
}

void SndReverbFreeAll()
{
    s_state->presets.Free();
    s_state->zones.UnlinkAll();
    s_state->current.reset();
    s_state->isSent = false;
    s_state->level = {};
}
