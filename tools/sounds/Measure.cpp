#include "Measure.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace
{
double Decibels(double value)
{
    return 20 * std::log10(std::max(value, 1e-6));
}

// The ear hears low tones less, and those above 1500 Hz a little more.
std::vector<double> Weigh(const Recording& recording)
{
    constexpr double LOW = 100, HIGH = 1500, RISE = 0.58;
    const auto part = [&](double frequency)
    { return 1 - std::exp(-2 * std::numbers::pi * frequency / recording.rate); };
    std::vector<double> power(recording.Frames());
    for (size_t channel = 0; channel < recording.channels; ++channel)
    {
        double low = 0, middle = 0;
        for (size_t i = 0; i < power.size(); ++i)
        {
            const double value = recording.samples[i * recording.channels + channel];
            low += part(LOW) * (value - low);
            middle += part(HIGH) * (value - middle);
            const double heard = value - low + RISE * (value - middle);
            power[i] += heard * heard / recording.channels;
        }
    }
    return power;
}

double Loudness(const Recording& recording)
{
    constexpr double WINDOW = 0.2;
    const std::vector<double> power = Weigh(recording);
    const auto window = static_cast<size_t>(WINDOW * recording.rate);
    double sum = 0, most = 0;
    for (size_t i = 0; i < power.size(); ++i)
    {
        sum += power[i] - (i >= window ? power[i - window] : 0);
        most = std::max(most, sum);
    }
    return 10 * std::log10(std::max(most / static_cast<double>(window), 1e-12));
}

double Peak(const Recording& recording)
{
    double peak = 0;
    for (const float value : recording.samples)
        peak = std::max(peak, std::abs(double{value}));
    return peak;
}

}

SoundMeasures MeasureSound(const Recording& recording)
{
    const std::vector<float>& samples = recording.samples;
    double edge = 0, usual = 0;
    for (size_t i = recording.channels; i < samples.size() && recording.loops; ++i)
        usual = std::max(usual, std::abs(double{samples[i]} - samples[i - recording.channels]));
    for (size_t channel = 0; channel < recording.channels; ++channel)
    {
        const double first = samples[channel], last = samples[samples.size() - recording.channels + channel];
        edge = std::max(edge, recording.loops ? std::abs(first - last) : std::max(std::abs(first), std::abs(last)));
    }
    return {Decibels(Peak(recording)), Loudness(recording), Decibels(edge - usual)};
}

double FindCenter(const Recording& recording)
{
    constexpr double STEP = 1.06;
    std::vector<double> energies;
    double all = 0;
    for (double frequency = 60; frequency < 0.45 * recording.rate; frequency *= STEP)
    {
        // One resonator for each band.
        const double width = frequency * (STEP - 1);
        const double radius = std::exp(-std::numbers::pi * width / recording.rate);
        const std::complex<double> turn = std::polar(radius, 2 * std::numbers::pi * frequency / recording.rate);
        std::complex<double> state = 0;
        double energy = 0;
        for (size_t i = 0; i < recording.samples.size(); i += recording.channels)
        {
            state = state * turn + (1 - radius) * recording.samples[i];
            energy += std::norm(state);
        }
        energies.push_back(energy);
        all += energy;
    }
    double sum = 0, frequency = 60;
    for (const double energy : energies)
    {
        if ((sum += energy) > all / 2)
            break;
        frequency *= STEP;
    }
    return frequency;
}

void SetLoudness(Recording& recording, double loudness, double mostPeak)
{
    const double most = std::pow(10, mostPeak / 20);
    for (int round = 0; round < 4; ++round)
    {
        const auto gain = static_cast<float>(std::pow(10, (loudness - Loudness(recording)) / 20));
        for (float& value : recording.samples)
            value *= gain;
        if (Peak(recording) <= most)
            return;

        // Straight up to half of the limit, then ever flatter.
        for (float& value : recording.samples)
        {
            const double size = std::abs(double{value}) / most;
            if (size > 0.5)
                value = static_cast<float>(std::copysign(most * (0.5 + 0.5 * std::tanh((size - 0.5) / 0.5)), value));
        }
    }
}
