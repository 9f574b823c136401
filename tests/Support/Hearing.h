// What was played, compared with a mix that the test makes by itself.
#pragma once

#include "Win/SoundCapture.h"
#include "Win/Wave.h"

#include <algorithm>
#include <cmath>
#include <vector>

constexpr uint32_t RATE = 44100;     // of captures
constexpr float AS_GOOD_AS_EQUAL = 2.0f / 32768;

inline WAVEFORMATEX Pcm(uint16_t channels, uint32_t rate = RATE)
{
    const auto frame = static_cast<uint16_t>(channels * 2);
    return {WAVE_FORMAT_PCM, channels, rate, rate * frame, frame, 16, 0};
}

inline std::vector<int16_t> Tone(size_t values, double step, double loudness = 8000)
{
    std::vector<int16_t> tone(values);
    for (size_t i = 0; i < values; ++i)
        tone[i] = static_cast<int16_t>(loudness * std::sin(static_cast<double>(i) * step));
    return tone;
}

// What the two sides should hear.
struct Mix
{
    explicit Mix(size_t frames) : heard(2 * frames) {}

    void Add(size_t from, const std::vector<int16_t>& samples, uint32_t channels, float left, float right)
    {
        for (size_t i = 0; i < samples.size() / channels && from + i < heard.size() / 2; ++i)
        {
            heard[2 * (from + i)] += static_cast<float>(samples[i * channels]) / 32768 * left;
            heard[2 * (from + i) + 1] += static_cast<float>(samples[i * channels + channels - 1]) / 32768 * right;
        }
    }

    float Distance(const std::vector<float>& other) const
    {
        float most = 0;
        for (size_t i = 0; i < heard.size(); ++i)
            most = std::max(most, std::abs(heard[i] - other[i]));
        return most;
    }

    std::vector<float> heard;
};

struct Sides
{
    float left = 0;
    float right = 0;
};
inline Sides Loudness(const std::vector<float>& heard)
{
    Sides sides;
    for (size_t i = 0; i < heard.size(); i += 2)
    {
        sides.left = std::max(sides.left, std::abs(heard[i]));
        sides.right = std::max(sides.right, std::abs(heard[i + 1]));
    }
    return sides;
}
