#include "Support/Figure.h"

#include <cstdlib>
#include <cstring>

namespace
{
constinit BenchCase* s_first = nullptr;
}

BenchCase::BenchCase(const char* name, void (*run)()) : name(name), run(run), next(s_first)
{
    s_first = this;
}

// Runs every benchmark, or those whose names hold the text given.
int main(int argc, char** argv)
{
    setenv("KY_UNATTENDED", "1", 1);     // nobody reads what a failure shows, and the run would wait for that
    for (const BenchCase* bench = s_first; bench; bench = bench->next)
        if (argc < 2 || std::strstr(bench->name, argv[1]))
            bench->run();
}
