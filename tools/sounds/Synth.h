// How our sounds are made: notes of instruments, noises, drops and crackles.
//
// Everything is drawn from one generator of random numbers, so the same description gives the same sound.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

class Dice
{
public:
    explicit Dice(uint32_t seed) : m_state(seed * 2654435761u + 1) {}

    // From -1 to 1.
    float Next()
    {
        m_state ^= m_state << 13;
        m_state ^= m_state >> 17;
        m_state ^= m_state << 5;
        return static_cast<float>(static_cast<int32_t>(m_state)) / 2147483648.0f;
    }
    float Between(float low, float high) { return low + (high - low) * (0.5f + 0.5f * Next()); }

private:
    uint32_t m_state;
};

// A recording of one or two channels. What is written behind the end of a loop goes on at its start.
struct Recording
{
    Recording(uint32_t samplesPerSecond, uint32_t channelCount, double seconds, bool isLoop)
        : rate(samplesPerSecond), channels(channelCount), loops(isLoop),
          samples(static_cast<size_t>(seconds * samplesPerSecond) * channelCount)
    {
    }

    size_t Frames() const { return samples.size() / channels; }
    void Add(double atSecond, const std::vector<float>& sound, float volume, float pan = 0);

    uint32_t rate;
    uint32_t channels;
    bool loops;
    std::vector<float> samples;
};

// How loud a sound is from its start to its end, in seconds.
struct Shape
{
    double length = 1;
    double attack = 0.003;
    double fade = 0.02;       // before the end
    double decay = 0;         // to a third of its loudness; 0 for a steady sound
    double swayRate = 0;      // how often it comes and goes in a second
    double swayDepth = 0;     // 0 to 1
};

struct Band
{
    float low;
    float high;
};

double NoteFrequency(const std::string& name);     // "d5", "f#3"; 0 for anything else

// One note; false when there is no such instrument.
bool PlayNote(const std::string& instrument, double frequency, double seconds, uint32_t rate, Dice& dice,
              std::vector<float>& sound);
bool IsInstrument(const std::string& name);

// A tone that moves from one frequency to another, and may tremble as birds do.
std::vector<float> MakeTone(double from, double to, double overtones, double warble, const Shape& shape, uint32_t rate);

// Noise in a band that moves to another. With a sway the band goes up and down with it, as wind does. One that loops has
// no seam when it is as long as its recording.
std::vector<float> MakeNoise(Band from, Band to, const Shape& shape, uint32_t rate, bool loops, Dice& dice);

// Bubbles, each with a tone of its own that rises.
std::vector<float> MakeDrops(double perSecond, Band tones, const Shape& shape, uint32_t rate, bool loops, Dice& dice);

// Grains of noise, as of leaves or gravel.
std::vector<float> MakeCrackle(double perSecond, Band band, const Shape& shape, uint32_t rate, Dice& dice);

// The room in which music plays: adds its echoes to both channels.
void AddRoom(Recording& recording, float wet, double seconds);
