#include "Synth.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace
{
constexpr double TURN = 2 * std::numbers::pi;

size_t Count(double seconds, uint32_t rate)
{
    return static_cast<size_t>(std::max(seconds, 0.0) * rate);
}

// From 0 to 1 without a corner.
double Smooth(double x)
{
    return x <= 0 ? 0 : x >= 1 ? 1 : 0.5 - 0.5 * std::cos(std::numbers::pi * x);
}

// Comes and goes without a pattern that one hears; a whole number of rounds fits into the length, so it loops.
double Sway(double time, const Shape& shape)
{
    const auto wave = [&](double factor, double offset)
    { return std::sin(TURN * (std::round(shape.swayRate * factor * shape.length) * time / shape.length + offset)); };
    return (wave(1, 0.1) + 0.6 * wave(1.7, 0.4) + 0.4 * wave(2.9, 0.8)) / 2;
}

double LoudnessAt(double time, const Shape& shape)
{
    double loudness = shape.attack > 0 ? Smooth(time / shape.attack) : 1;
    if (shape.fade > 0)
        loudness *= Smooth((shape.length - time) / shape.fade);
    if (shape.decay > 0)
        loudness *= std::exp(-std::max(time - shape.attack, 0.0) / shape.decay);
    if (shape.swayDepth > 0)
        loudness *= 1 - shape.swayDepth * (0.5 - 0.5 * Sway(time, shape));
    return loudness;
}

// A filter of two poles whose frequency may move.
class Filter
{
public:
    void Set(double frequency, uint32_t rate)
    {
        constexpr double DAMPING = 1.4142;
        m_g = std::tan(std::numbers::pi * std::min(frequency / rate, 0.49));
        m_a = 1 / (1 + m_g * (m_g + DAMPING));
        m_damping = DAMPING;
    }
    void Step(double input)
    {
        const double high = (input - (m_damping + m_g) * m_band - m_low) * m_a;
        const double band = m_band + m_g * high;
        const double low = m_low + m_g * band;
        m_band = band + m_g * high;
        m_low = low + m_g * band;
        this->high = high;
        this->low = low;
    }

    double high = 0;
    double low = 0;

private:
    double m_g = 0, m_a = 0, m_damping = 0;
    double m_band = 0, m_low = 0;
};

// ---- Instruments ----------------------------------------------------------------------------------------------------

// A string: noise that goes round in a delay line and loses its treble there.
std::vector<float> PlayString(double frequency, double seconds, uint32_t rate, Dice& dice, double brightness,
                              double ring)
{
    const double period = rate / frequency;
    std::vector<float> sound(Count(seconds + ring, rate));
    const auto length = static_cast<size_t>(period - 0.5);
    const double fraction = period - 0.5 - static_cast<double>(length);
    const double tuning = (1 - fraction) / (1 + fraction);
    std::vector<double> line(length);

    // The finger is soft, and plucks at a fifth of the string.
    double soft = 0;
    for (double& value : line)
        value = soft += brightness * (dice.Next() - soft);
    const std::vector<double> plucked = line;
    for (size_t i = 0; i < length; ++i)
        line[i] -= 0.9 * plucked[(i + length / 5) % length];

    const double loss = std::pow(0.001, period / (rate * (1.2 + 500 / frequency)));     // -60 dB in that time
    double before = 0, input = 0, output = 0;
    for (size_t i = 0; i < sound.size(); ++i)
    {
        double& value = line[i % length];
        sound[i] = static_cast<float>(value);
        const double averaged = loss * 0.5 * (value + before);
        before = value;
        output = tuning * (averaged - output) + input;
        input = averaged;
        value = output;
    }

    // All strings are about equally loud where they begin.
    const size_t start = std::min(Count(0.2, rate), sound.size());
    double energy = 1e-9;
    for (size_t i = 0; i < start; ++i)
        energy += double{sound[i]} * sound[i] / static_cast<double>(start);
    const auto gain = static_cast<float>(0.2 * std::pow(220 / frequency, 0.2) / std::sqrt(energy));
    for (float& value : sound)
        value *= gain;
    return sound;
}

// Waves as the sum of overtones, read from a table.
class Wave
{
public:
    explicit Wave(const std::vector<double>& overtones)
    {
        for (size_t i = 0; i <= SIZE; ++i)
            for (size_t n = 0; n < overtones.size(); ++n)
                m_values[i] +=
                    static_cast<float>(overtones[n] * std::sin(TURN * static_cast<double>(i * (n + 1)) / SIZE));
    }
    double At(double phase) const
    {
        const double place = (phase - std::floor(phase)) * SIZE;
        const auto index = static_cast<size_t>(place);
        const double part = place - static_cast<double>(index);
        return m_values[index] * (1 - part) + m_values[std::min(index + 1, SIZE)] * part;
    }

private:
    static constexpr size_t SIZE = 2048;
    std::array<float, SIZE + 1> m_values = {};
};

struct Blown
{
    std::vector<double> overtones;
    double attack, release;     // seconds
    double vibrato;             // part of the frequency
    double breath;
    int players;
};

std::vector<float> PlayBlown(const Blown& voice, double frequency, double seconds, uint32_t rate, Dice& dice)
{
    std::vector<double> overtones = voice.overtones;
    overtones.resize(std::min(overtones.size(), static_cast<size_t>(0.45 * rate / frequency)));
    const Wave wave(overtones);
    Shape shape;
    shape.length = seconds + voice.release;
    shape.attack = std::min(voice.attack, seconds * 0.6);
    shape.fade = voice.release;
    std::vector<float> sound(Count(shape.length, rate));
    Filter breath;
    breath.Set(frequency * 2, rate);
    for (int player = 0; player < voice.players; ++player)
    {
        constexpr size_t STEP = 32;     // samples between two looks at what changes slowly
        const double detune = voice.players > 1 ? 1 + 0.0022 * (player - (voice.players - 1) / 2.0) : 1;
        const double vibratoRate = 4.8 + 0.4 * dice.Next();
        double phase = 0.5 + 0.5 * dice.Next();
        double vibrato = 0;
        for (size_t i = 0; i < sound.size(); ++i)
        {
            const double time = static_cast<double>(i) / rate;
            if (i % STEP == 0)
                vibrato = voice.vibrato * Smooth(time / 0.7 - 0.3) * std::sin(TURN * vibratoRate * time);
            phase += frequency * detune * (1 + vibrato) / rate;
            breath.Step(voice.breath * dice.Next());
            sound[i] += static_cast<float>((wave.At(phase) + breath.low - breath.high * 0.1) / voice.players);
        }
    }
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] *= static_cast<float>(LoudnessAt(static_cast<double>(i) / rate, shape));
    return sound;
}

// What is struck: each tone of it has a frequency, a loudness, and the seconds in which it fades.
struct Struck
{
    struct Mode
    {
        double ratio, loudness, decay;
    };
    std::vector<Mode> modes;
    double knock;        // the noise of the blow
    double fall = 0;     // how much higher it begins
};

std::vector<float> Strike(const Struck& body, double frequency, uint32_t rate, Dice& dice)
{
    double longest = 0;
    for (const Struck::Mode& mode : body.modes)
        longest = std::max(longest, mode.decay);
    Shape shape;
    shape.length = 7 * longest;
    shape.attack = 0.0015;
    shape.fade = 0.3 * shape.length;
    std::vector<float> sound(Count(shape.length, rate));
    std::vector<double> phases(body.modes.size());
    Filter knock;
    knock.Set(std::min(frequency * 3, 5000.0), rate);
    for (size_t i = 0; i < sound.size(); ++i)
    {
        const double time = static_cast<double>(i) / rate;
        const double bend = 1 + body.fall * std::exp(-time / 0.03);
        double sum = 0;
        for (size_t m = 0; m < body.modes.size(); ++m)
        {
            const Struck::Mode& mode = body.modes[m];
            phases[m] += frequency * mode.ratio * bend / rate;
            if (frequency * mode.ratio < 0.45 * rate)
                sum += mode.loudness * std::exp(-time / mode.decay) * std::sin(TURN * phases[m]);
        }
        knock.Step(dice.Next());
        sum += body.knock * std::exp(-time / 0.006) * knock.low;
        sound[i] = static_cast<float>(sum * LoudnessAt(time, shape));
    }
    return sound;
}

struct StruckRow
{
    const char* name;
    Struck body;
};
const std::vector<StruckRow>& StruckBodies()
{
    static const std::vector<StruckRow> ROWS = {
        {"wood", {{{1, 1, 0.035}, {2.72, 0.35, 0.018}, {5.1, 0.12, 0.01}}, 0.5}},
        {"marimba", {{{1, 1, 0.18}, {3.93, 0.22, 0.05}, {9.3, 0.05, 0.02}}, 0.2}},
        {"bell", {{{1, 1, 0.38}, {2, 0.35, 0.28}, {3.01, 0.18, 0.17}, {4.17, 0.1, 0.1}, {5.43, 0.05, 0.06}}, 0.04}},
        {"drum", {{{1, 1, 0.16}, {1.59, 0.4, 0.09}, {2.14, 0.2, 0.06}, {2.65, 0.1, 0.04}}, 0.5, 0.5}},
        {"metal", {{{1, 0.6, 0.1}, {1.52, 0.8, 0.14}, {2.47, 0.6, 0.1}, {3.33, 0.4, 0.08}, {4.61, 0.3, 0.05}}, 0.5}},
        {"leather", {{{1, 1, 0.03}, {1.7, 0.5, 0.02}}, 1.2, 0.4}},
    };
    return ROWS;
}

struct BlownRow
{
    const char* name;
    Blown voice;
};
const std::vector<BlownRow>& BlownVoices()
{
    static const std::vector<BlownRow> ROWS = {
        {"flute", {{1, 0.32, 0.12, 0.05, 0.02}, 0.07, 0.14, 0.004, 0.05, 1}},
        {"reed", {{1, 0.12, 0.42, 0.08, 0.16, 0.04, 0.05}, 0.06, 0.12, 0.003, 0.01, 1}},
        {"strings", {{1, 0.55, 0.36, 0.24, 0.16, 0.1, 0.07, 0.05, 0.03, 0.02}, 0.45, 0.7, 0.003, 0.008, 4}},
        {"horn", {{1, 0.7, 0.4, 0.2, 0.09, 0.04}, 0.09, 0.2, 0.002, 0.01, 2}},
        {"choir", {{1, 0.4, 0.25, 0.05, 0.08, 0.02}, 0.5, 0.8, 0.005, 0.04, 4}},
    };
    return ROWS;
}

template <typename Rows>
auto FindRow(const Rows& rows, const std::string& name)
{
    return std::find_if(rows.begin(), rows.end(), [&](const auto& row) { return row.name == name; });
}
}

void Recording::Add(double atSecond, const std::vector<float>& sound, float volume, float pan)
{
    const float left = std::min(1.0f, 1 - pan) * volume, right = std::min(1.0f, 1 + pan) * volume;
    const size_t start = Count(atSecond, rate), frames = Frames();
    for (size_t i = 0; i < sound.size() && (loops || start + i < frames); ++i)
    {
        const size_t frame = (start + i) % frames * channels;
        samples[frame] += sound[i] * (channels == 1 ? volume : left);
        if (channels == 2)
            samples[frame + 1] += sound[i] * right;
    }
}

double NoteFrequency(const std::string& name)
{
    constexpr std::string_view LETTERS = "c d ef g a b";
    constexpr double A4 = 440;
    if (name.size() < 2)
        return 0;
    const size_t step = LETTERS.find(name[0]);
    const char octave = name.back();
    if (name[0] == ' ' || step == std::string_view::npos || octave < '0' || octave > '9')
        return 0;
    const int halfTones = static_cast<int>(step) + (name[1] == '#') - (name[1] == 'b' && name.size() > 2);
    return A4 * std::exp2((halfTones - 9) / 12.0 + (octave - '4'));
}

bool IsInstrument(const std::string& name)
{
    return name == "harp" || name == "lute" || FindRow(StruckBodies(), name) != StruckBodies().end() ||
           FindRow(BlownVoices(), name) != BlownVoices().end();
}

bool PlayNote(const std::string& instrument, double frequency, double seconds, uint32_t rate, Dice& dice,
              std::vector<float>& sound)
{
    if (instrument == "harp")
        sound = PlayString(frequency, seconds, rate, dice, 0.35, 1.6);
    else if (instrument == "lute")
        sound = PlayString(frequency, seconds, rate, dice, 0.55, 0.5);
    else if (const auto body = FindRow(StruckBodies(), instrument); body != StruckBodies().end())
        sound = Strike(body->body, frequency, rate, dice);
    else if (const auto voice = FindRow(BlownVoices(), instrument); voice != BlownVoices().end())
        sound = PlayBlown(voice->voice, frequency, seconds, rate, dice);
    else
        return false;

    // Strings are let go softly, and a finger is no knife.
    const size_t attack = std::min(Count(0.0025, rate), sound.size());
    for (size_t i = 0; i < attack; ++i)
        sound[i] *= static_cast<float>(Smooth(static_cast<double>(i) / static_cast<double>(attack)));
    const size_t fade = std::min(Count(0.35, rate), sound.size());
    for (size_t i = 0; i < fade; ++i)
        sound[sound.size() - 1 - i] *= static_cast<float>(Smooth(static_cast<double>(i) / static_cast<double>(fade)));
    return true;
}

std::vector<float> MakeTone(double from, double to, double overtones, double warble, const Shape& shape, uint32_t rate)
{
    constexpr double WARBLES = 31;     // a second
    std::vector<float> sound(Count(shape.length, rate));
    double phase = 0;
    for (size_t i = 0; i < sound.size(); ++i)
    {
        const double time = static_cast<double>(i) / rate;
        phase +=
            from * std::pow(to / from, time / shape.length) * (1 + warble * std::sin(TURN * WARBLES * time)) / rate;
        const double wave = std::sin(TURN * phase) + overtones * std::sin(2 * TURN * phase) +
                            overtones * overtones * std::sin(3 * TURN * phase);
        sound[i] = static_cast<float>(wave * LoudnessAt(time, shape));
    }
    return sound;
}

std::vector<float> MakeNoise(Band from, Band to, const Shape& shape, uint32_t rate, bool loops, Dice& dice)
{
    constexpr size_t FILTER_STEP = 32;
    std::vector<float> noise(Count(shape.length, rate));
    for (float& value : noise)
        value = dice.Next();
    std::vector<float> sound(noise.size());
    Filter low, high;

    // In its second round a loop goes on from its own end.
    for (int round = loops ? 0 : 1; round < 2; ++round)
        for (size_t i = 0; i < noise.size(); ++i)
        {
            const double time = static_cast<double>(i) / rate;
            if (i % FILTER_STEP == 0)
            {
                const double part = loops ? 0 : time / shape.length;
                const double sway = shape.swayDepth > 0 ? std::exp2(0.7 * shape.swayDepth * Sway(time, shape)) : 1;
                low.Set(from.high * std::pow(to.high / from.high, part) * sway, rate);
                high.Set(from.low * std::pow(to.low / from.low, part) * sway, rate);
            }
            low.Step(noise[i]);
            high.Step(low.low);
            sound[i] = static_cast<float>(high.high * LoudnessAt(time, shape));
        }
    return sound;
}

std::vector<float> MakeDrops(double perSecond, Band tones, const Shape& shape, uint32_t rate, bool loops, Dice& dice)
{
    std::vector<float> sound(Count(shape.length, rate));
    for (int left = static_cast<int>(perSecond * shape.length); left > 0; --left)
    {
        // Small ones are higher and shorter, and there are more of them.
        const double size = std::pow(dice.Between(0, 1), 2);
        const double tone = tones.high * std::pow(tones.low / tones.high, size);
        Shape drop;
        drop.decay = 9 / tone + 0.004;
        drop.length = 7 * drop.decay;
        drop.attack = 0.0015;
        drop.fade = drop.length / 2;
        const std::vector<float> bubble = MakeTone(tone, tone * dice.Between(1.15f, 1.7f), 0, 0, drop, rate);
        const double at = dice.Between(0, static_cast<float>(shape.length));
        const auto start = Count(at, rate);
        const auto loudness = static_cast<float>((0.25 + 0.75 * size) * LoudnessAt(at, shape)) * dice.Between(0.3f, 1);
        for (size_t i = 0; i < bubble.size() && (loops || start + i < sound.size()); ++i)
            sound[(start + i) % sound.size()] += loudness * bubble[i];
    }
    return sound;
}

std::vector<float> MakeCrackle(double perSecond, Band band, const Shape& shape, uint32_t rate, Dice& dice)
{
    std::vector<float> sound(Count(shape.length, rate));
    for (int left = static_cast<int>(perSecond * shape.length); left > 0; --left)
    {
        Shape grain;
        grain.length = dice.Between(0.006f, 0.022f);
        grain.attack = 0.0015;
        grain.fade = grain.length * 0.7;
        const float center = band.low * std::pow(band.high / band.low, dice.Between(0, 1));
        const std::vector<float> noise =
            MakeNoise({center * 0.8f, center * 1.25f}, {center * 0.8f, center * 1.25f}, grain, rate, false, dice);
        const double at = dice.Between(0, static_cast<float>(shape.length - grain.length));
        const auto start = Count(at, rate);
        const auto loudness = static_cast<float>(LoudnessAt(at, shape)) * dice.Between(0.2f, 1);
        for (size_t i = 0; i < noise.size() && start + i < sound.size(); ++i)
            sound[start + i] += loudness * noise[i];
    }
    return sound;
}

void AddRoom(Recording& recording, float wet, double seconds)
{
    // Echoes go round in lines of different lengths, which feed each other and lose their treble.
    constexpr size_t LINES = 8;
    constexpr double LENGTHS[LINES] = {0.0297, 0.0371, 0.0411, 0.0437, 0.0531, 0.0613, 0.0677, 0.0743};
    constexpr double DAMPING = 0.32;
    constexpr double BEFORE = 0.018;     // seconds until the first echo
    std::vector<float> lines[LINES];
    double soft[LINES] = {}, gains[LINES];
    for (size_t i = 0; i < LINES; ++i)
    {
        lines[i].resize(Count(LENGTHS[i], recording.rate));
        gains[i] = std::pow(0.001, LENGTHS[i] / seconds);
    }
    const std::vector<float> dry = recording.samples;
    const size_t before = Count(BEFORE, recording.rate);
    for (size_t frame = before; frame < recording.Frames(); ++frame)
    {
        double out[LINES], sum = 0;
        for (size_t i = 0; i < LINES; ++i)
        {
            soft[i] += (1 - DAMPING) * (lines[i][frame % lines[i].size()] - soft[i]);
            out[i] = soft[i] * gains[i];
            sum += out[i];
        }
        for (size_t i = 0; i < LINES; ++i)
            lines[i][frame % lines[i].size()] =
                static_cast<float>(dry[2 * (frame - before) + i % 2] + out[i] - sum * 2 / LINES);
        recording.samples[2 * frame] += wet * static_cast<float>(out[0] - out[2] + out[4] - out[6]);
        recording.samples[2 * frame + 1] += wet * static_cast<float>(out[1] - out[3] + out[5] - out[7]);
    }
}
