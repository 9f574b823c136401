// How far a download has come: makes what a player wants to know out of the file client's counters.
//
// One run at a time. While it lasts the archive's tables are written every few seconds only.
#pragma once

#include "Base/rtl/Time.h"
#include "Download/Client/FcApi.h"
#include "Download/Dn/DnApi.h"

#include <array>

void DnTrackStart(bool holds, bool isMarked);
void DnTrackStop();
void DnTrackSave();     // in every round: a client that is killed goes on from a few seconds before
void DnTrackReleaseHold();
bool DnTrackIsMarked();
uint32_t DnTrackBytesSinceStart(FcState state, const FcProgress& progress);
DnProgress DnTrackProgress(FcState state, const FcProgress& progress);

// A fraction that never falls and moves evenly, though nobody knows how large the files are that are still to come.
class DnProgressEstimator
{
public:
    DnProgressEstimator() = default;
    explicit DnProgressEstimator(const FcProgress& start) : m_start(start) {}

    uint32_t Estimate(const FcProgress& progress);     // of DN_WHOLE
    uint32_t Fraction() const { return m_fraction; }
    int64_t EstimateBytesLeft(const FcProgress& progress) const;

private:
    int64_t Limit(const FcProgress& progress) const;

    FcProgress m_start;
    int64_t m_accounted = 0;     // bytes that the fraction stands for
    uint32_t m_fraction = 0;
};

// Bytes per second, over the last few times that something arrived.
class DnRateMeter
{
public:
    uint32_t Measure(uint32_t bytes, TimeMs now);

private:
    struct Sample
    {
        uint32_t bytes;
        TimeMs time;
    };
    std::array<Sample, 8> m_samples = {};
    size_t m_newest = 7;
};
