// A test of processor and memory that the game runs a few milliseconds in each frame.
//
// It does the same long calculation over eight tables, again and again, and compares each part's result with what a
// sound machine gets.
#pragma once

#include "Base/rtl/Types.h"

#include <array>

// False once a fault was found; then always, and at once.
bool ExeSelfTestRunFor(uint32_t ms);

// Gives the test's 4 MB back. It would begin anew.
void ExeSelfTestRelease();

// The calculation itself, over memory that its owner provides.
class ExeSelfTest
{
public:
    static constexpr size_t SLOTS = 8;
    static constexpr size_t SLOT_ENTRIES = 65536;
    static constexpr size_t ENTRIES = SLOTS * SLOT_ENTRIES;
    static constexpr uint32_t PASSES = 1024;

    explicit ExeSelfTest(double* entries) : m_entries(entries) {}

    // Fills a slot's table, or does a part of the calculation over it.
    void Step();
    bool HasFault() const { return m_hasFault; }

private:
    double* const m_entries;
    size_t m_slot = 0;
    uint32_t m_pass = 0xFFFFFFFF;     // past the last one: the tables are to be filled
    std::array<uint32_t, SLOTS> m_hashes{};
    bool m_hasFault = false;
};
