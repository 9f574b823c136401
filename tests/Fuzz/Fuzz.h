// What every fuzz target shares: a failed check is a finding, since outside data must never reach one.
#pragma once

#include "Base/Error/Check.h"

#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <span>

// Each target defines this; its file is linked with libFuzzer.
void FuzzOne(std::span<const uint8_t> input);

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    // libFuzzer keeps the input that ends the process, unless a crash report of the client gets the signal first.
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT})
        std::signal(signal, SIG_DFL);
    EdSetAssertHandler(
        [](const char* expression, const char* file, int line)
        {
            std::fprintf(stderr, "%s:%d: failed check: %s\n", file, line, expression);
            std::abort();
        });
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    FuzzOne(std::span(data, size));
    return 0;
}
