// How programs that are measured from outside tell their figures: a line each, in the file that KY_MEASURE names.
#pragma once

#include <cstdlib>
#include <ctime>
#include <fstream>
#include <string>

inline std::string Variable(const char* name)
{
    const char* value = std::getenv(name);
    return value ? value : "";
}

inline double Now()
{
    timespec time;
    clock_gettime(CLOCK_MONOTONIC, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

inline void Report(const char* name, double value)
{
    static std::ofstream report(Variable("KY_MEASURE"), std::ios::app);
    report << name << ' ' << value << std::endl;
}
