// Failed checks in tests: each one that no CheckRecorder expects fails the running test.
#pragma once

#include <string>
#include <vector>

// While it lives, failed checks are recorded here, from every thread, and do the test no harm.
class CheckRecorder
{
public:
    CheckRecorder();
    ~CheckRecorder();
    CheckRecorder(const CheckRecorder&) = delete;
    CheckRecorder& operator=(const CheckRecorder&) = delete;

    // How many checks failed since the last call, or since it was made.
    size_t Take();

    // What the last failed check said; empty when none failed.
    std::string Last() const;

private:
    CheckRecorder* m_outer;
    std::vector<std::string> m_failed;

    friend void RecordFailedCheck(const char* expression, const char* file, int line);
};
