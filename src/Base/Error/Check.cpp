#include "Base/Error/Check.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>

namespace
{
void ReportAndEnd(const char* expression, const char* file, int line)
{
    std::fprintf(stderr, "Assertion: %s\n%s(%d)\n", expression, file, line);
    std::_Exit(1);
}

constinit std::atomic<EdAssertHandler> s_handler = ReportAndEnd;
}

void EdAssertFailed(const char* expression, const char* file, int line)
{
    s_handler.load()(expression ? expression : "", file ? file : "EdError.cpp", line);
}

EdAssertHandler EdSetAssertHandler(EdAssertHandler handler)
{
    return s_handler.exchange(handler ? handler : ReportAndEnd);
}
