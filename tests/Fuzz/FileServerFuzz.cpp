#include "Fuzz/Fuzz.h"

#include "Download/Client/FcInt.h"
#include "Download/Client/FcSrv.h"

#include <algorithm>
#include <mutex>

// What the file server in use sends: the first byte says in which pieces it arrives.
void FuzzOne(std::span<const uint8_t> input)
{
    if (input.empty())
        return;
    const size_t piece = input[0] + size_t(1);
    const std::lock_guard guard(g_fcLock);
    FcServer server;
    server.state = FcServerState::ANNOUNCED;
    FcSrvSelect(server);
    size_t used = 1;
    for (size_t end = 1; end < input.size() && server.IsOpen();)
    {
        end = std::min(end + piece, input.size());
        std::span<const uint8_t> bytes = input.subspan(used, end - used);
        if (!FcSrvOnData(server, bytes))
            break;
        used = end - bytes.size();
    }
    FcSrvDropServer();
}
