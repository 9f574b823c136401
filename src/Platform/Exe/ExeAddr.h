// Socket addresses, and the look-up of host names on a thread of its own.
//
// Every look-up is completed exactly once, on the look-up thread and with no lock held, also when it is cancelled or
// the process ends.
#pragma once

#include "Base/rtl/Types.h"

#include <span>

// An IPv4 socket address: port and address in network order, zeros behind them.
struct ExeAddress
{
    uint16_t family;
    uint16_t port;
    uint32_t ip;
    uint8_t zero[16];
};
static_assert(sizeof(ExeAddress) == 24);

// Reads "1.2.3.4" or "1.2.3.4:80"; numbers left out at the end are 0. False when the text is no address or the port
// is not 1 to 65535; the address is then zero.
bool ExeAddrParse(ExeAddress* address, const char16_t* text, uint32_t defaultPort);

enum class ExeAddrStyle
{
    IP,
    IP_AND_PORT
};
void ExeAddrToString(const ExeAddress& address, char16_t* text, uint32_t size, ExeAddrStyle style);

void ExeAddrSetPort(uint16_t port, ExeAddress* address);
uint16_t ExeAddrGetPort(const ExeAddress& address);
int ExeAddrCompare(const ExeAddress& a, const ExeAddress& b);     // by address, then by port, as raw words
bool ExeAddrEqualIp(const ExeAddress& a, const ExeAddress& b);

// No addresses: the look-up failed or was cancelled. The addresses live only for the call.
using ExeAddrLookupProc = void (*)(uintptr_t parameter, const char16_t* host, std::span<const ExeAddress> addresses);

// Looks up "name" or "name:port" and answers the look-up's key.
uint32_t ExeAddrLookup(ExeAddrLookupProc completion, const char16_t* host, uint16_t defaultPort, uintptr_t parameter);

// Completes the procedure's pending look-ups as failed; a key other than 0 names one of them.
void ExeAddrCancelLookup(ExeAddrLookupProc completion, uint32_t key);

void ExeAddrStopThread(uint32_t timeoutMs);     // at process exit
