// Frames without a device: a root, which ends with each test, and everything that was told in between.
#pragma once

#include "Ui/Frame/FrInt.h"

#include <gtest/gtest.h>

#include <string>

class FrameFixture : public testing::Test
{
protected:
    void SetUp() override
    {
        FrCreateRoot();
        TakeTrace();
    }
    void TearDown() override { FrDestroyRoot(); }

    // What was noted since the last time, one word after the other.
    static std::string TakeTrace() { return std::exchange(s_trace, {}); }

public:
    static void Note(const std::string& word) { s_trace += (s_trace.empty() ? "" : " ") + word; }

private:
    static inline std::string s_trace;
};
