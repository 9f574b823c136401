#include "Win/Hosts.h"

#include "Win/HostsFile.h"
#include "Win/Socket.h"

namespace
{
std::vector<uint32_t> FindInFile(const char* file, const char* name)
{
    if (const uint32_t address = inet_addr(name); address != INADDR_NONE)
        return {address};
    std::vector<uint32_t> found;
    for (const std::string& text : WinFindInHosts(file, name))
        if (const uint32_t address = inet_addr(text.c_str()); address != INADDR_NONE)
            found.push_back(address);
    return found;
}

// Laid out as the system does it. Answers whether the buffer holds all.
bool WriteHost(const std::vector<uint32_t>& addresses, char* buffer, size_t size)
{
    struct Host
    {
        HOSTENT entry;
        char* none;
        char name;
    };
    const size_t count = addresses.size();
    if (sizeof(Host) + (count + 1) * sizeof(char*) + count * sizeof(uint32_t) > size)
        return false;
    auto* host = new (buffer) Host{};
    auto** list = reinterpret_cast<char**>(host + 1);
    auto* place = reinterpret_cast<char*>(list + count + 1);
    for (size_t i = 0; i < count; ++i)
    {
        list[i] = place + i * sizeof(uint32_t);
        memcpy(list[i], &addresses[i], sizeof(uint32_t));
    }
    list[count] = nullptr;
    host->entry.h_name = &host->name;
    host->entry.h_aliases = &host->none;
    host->entry.h_addrtype = AF_INET;
    host->entry.h_length = sizeof(uint32_t);
    host->entry.h_addr_list = list;
    return true;
}
}

HANDLE WinFindHost(HWND window, UINT message, const char* name, char* buffer, int size)
{
    const char* const file = getenv("KY_HOSTS");
    if (!file)
        return WSAAsyncGetHostByName(window, message, name, buffer, size);
    static std::atomic<uintptr_t> s_tasks = 0;
    const uintptr_t task = ++s_tasks;
    const std::vector<uint32_t> found = FindInFile(file, name);
    const int error = found.empty()                                         ? WSAHOST_NOT_FOUND
                      : WriteHost(found, buffer, static_cast<size_t>(size)) ? 0
                                                                            : WSAENOBUFS;
    PostMessageW(window, message, task, MAKELPARAM(0, error));
    return reinterpret_cast<HANDLE>(task);
}
