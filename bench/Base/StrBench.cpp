#include "Base/rtl/Str.h"
#include "Support/Figure.h"

#include <cstdio>

// A log line as the client writes it: text, numbers and an address.
BENCH(StrPrintf)
{
    static const char* const name = "GcConn";
    const auto plain = []
    {
        char line[256];
        std::snprintf(line, sizeof(line), "%s: connection %u to %d.%d.%d.%d:%u failed %#x after %5d ms", name, 12u, 127,
                      0, 0, 1, 6112u, 0x274Du, 1250);
        Keep(line[0]);
    };
    CompareSpeed(
        "StrPrintfA against snprintf, log line", 1.0,
        []
        {
            char line[256];
            StrPrintfA(line, sizeof(line), "%s: connection %u to %d.%d.%d.%d:%u failed %#x after %5d ms", name, 12u,
                       127, 0, 0, 1, 6112u, 0x274Du, 1250);
            Keep(line[0]);
        },
        plain);
    CompareSpeed(
        "StrPrintfW against snprintf, log line", 1.0,
        []
        {
            char16_t line[256];
            StrPrintfW(line, 256, u"%S: connection %u to %d.%d.%d.%d:%u failed %#x after %5d ms", name, 12u, 127, 0, 0,
                       1, 6112u, 0x274Du, 1250);
            Keep(line[0]);
        },
        plain);
    CompareSpeed(
        "StrPrintfW against snprintf, floats", 1.0,
        []
        {
            char16_t line[256];
            StrPrintfW(line, 256, u"pos %.2f %.2f %.2f angle %f scale %g", 1234.56, -789.01, 0.25, 3.14159265,
                       0.015625);
            Keep(line[0]);
        },
        []
        {
            char line[256];
            std::snprintf(line, sizeof(line), "pos %.2f %.2f %.2f angle %f scale %g", 1234.56, -789.01, 0.25,
                          3.14159265, 0.015625);
            Keep(line[0]);
        });
}
