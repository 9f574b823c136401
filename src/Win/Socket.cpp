#include "Win/Socket.h"

#include "Win/Detach.h"
#include "Win/HostsFile.h"
#include "Win/Kernel.h"
#include "Win/QueueInt.h"

// The host's headers define macros of the names above with numbers of their own, so what is needed here is kept first.
namespace
{
constexpr int WIN_SOL_SOCKET = SOL_SOCKET;
constexpr int WIN_SO_SNDBUF = SO_SNDBUF;
constexpr int WIN_SO_RCVBUF = SO_RCVBUF;
constexpr int WIN_SO_ERROR = SO_ERROR;
constexpr int WIN_IPPROTO_TCP = IPPROTO_TCP;
constexpr int WIN_TCP_NODELAY = TCP_NODELAY;
using WinAddress = WinSocket::SOCKADDR_IN;
using WinHost = WinSocket::HOSTENT;
}     // namespace

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <arpa/inet.h>
#include <fcntl.h>
#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
constexpr WORD OFFERED_VERSION = 0x0101;

constexpr struct
{
    int host;
    int error;
} ERRORS[] = {
    {EINTR, WSAEINTR},
    {EFAULT, WSAEFAULT},
    {EINVAL, WSAEINVAL},
    {EMFILE, WSAEMFILE},
    {ENFILE, WSAEMFILE},
    {EAGAIN, WSAEWOULDBLOCK},
    {EINPROGRESS, WSAEWOULDBLOCK},     // a connect that goes on
    {EALREADY, WSAEALREADY},
    {EBADF, WSAENOTSOCK},
    {ENOTSOCK, WSAENOTSOCK},
    {ENETUNREACH, WSAENETUNREACH},
    {ENETDOWN, WSAENETUNREACH},
    {ECONNABORTED, WSAECONNABORTED},
    {ECONNRESET, WSAECONNRESET},
    {EPIPE, WSAECONNRESET},
    {ENOBUFS, WSAENOBUFS},
    {ENOMEM, WSAENOBUFS},
    {EISCONN, WSAEISCONN},
    {ENOTCONN, WSAENOTCONN},
    {ESHUTDOWN, WSAESHUTDOWN},
    {ETIMEDOUT, WSAETIMEDOUT},
    {ECONNREFUSED, WSAECONNREFUSED},
    {EHOSTUNREACH, WSAEHOSTUNREACH},
};

thread_local int t_error = 0;

int ErrorOf(int host)
{
    if (host == 0)
        return 0;
    const auto found = std::ranges::find_if(ERRORS, [&](const auto& entry) { return entry.host == host; });
    return found == std::end(ERRORS) ? WSAECONNABORTED : found->error;
}

// The answer of a call of the host, with its error kept.
template <typename Result>
int Answer(Result result)
{
    if (result < 0)
        t_error = ErrorOf(errno);
    return static_cast<int>(result);
}

int Descriptor(SOCKET socket)
{
    return static_cast<int>(socket);
}

// Who wants to hear of a socket.
struct Watch
{
    std::shared_ptr<WinQueue> queue;
    HWND window;
    UINT message;
    int events;
    uint32_t turn;     // tells it from an earlier socket with the same descriptor
    bool connected;
    bool wantsWrite = true;     // a send was refused since the last note that there is room
};

struct Watches
{
    std::mutex lock;
    std::map<int, Watch> sockets;
    uint32_t turns = 0;
};

Watches& All()
{
    static Watches* watches = new Watches;
    return *watches;
}

void Forget(int descriptor)
{
    Watches& all = All();
    Watch watch;
    {
        std::lock_guard guard(all.lock);
        const auto found = all.sockets.find(descriptor);
        if (found == all.sockets.end())
            return;
        watch = std::move(found->second);
        all.sockets.erase(found);
    }
    watch.queue->Unwatch(descriptor);
    watch.queue->ForgetSocket(watch.message, static_cast<WPARAM>(descriptor));
}

// There may be room again already, and then nobody will report it any more.
void WaitForRoom(int descriptor)
{
    Watches& all = All();
    std::lock_guard guard(all.lock);
    const auto found = all.sockets.find(descriptor);
    if (found == all.sockets.end() || !found->second.connected)
        return;
    Watch& watch = found->second;
    pollfd room = {descriptor, POLLOUT, 0};
    watch.wantsWrite = poll(&room, 1, 0) == 0;
    if (!watch.wantsWrite)
        watch.queue->Post({watch.window, watch.message, static_cast<WPARAM>(descriptor), FD_WRITE});
}

// What the system says of a socket of this machine with these ends, or else of one that listens at the first.
struct Neighbour
{
    uid_t user;
    bool isOpen;     // by a program
};
std::optional<Neighbour> FindNeighbour(const ::sockaddr_in& itsEnd, const ::sockaddr_in& otherEnd)
{
    struct
    {
        nlmsghdr header;
        inet_diag_req_v2 wanted;
    } question = {};
    question.header = {sizeof question, SOCK_DIAG_BY_FAMILY, NLM_F_REQUEST, 0, 0};
    question.wanted.sdiag_family = AF_INET;
    question.wanted.sdiag_protocol = ::IPPROTO_TCP;
    question.wanted.idiag_states = ~0u;
    question.wanted.id.idiag_sport = itsEnd.sin_port;
    question.wanted.id.idiag_dport = otherEnd.sin_port;
    question.wanted.id.idiag_src[0] = itsEnd.sin_addr.s_addr;
    question.wanted.id.idiag_dst[0] = otherEnd.sin_addr.s_addr;
    question.wanted.id.idiag_if = 1;     // the loopback device: also what was bound to it
    question.wanted.id.idiag_cookie[0] = question.wanted.id.idiag_cookie[1] = INET_DIAG_NOCOOKIE;

    const int system = ::socket(AF_NETLINK, SOCK_DGRAM | SOCK_CLOEXEC, NETLINK_SOCK_DIAG);
    alignas(nlmsghdr) char answer[4096];
    const bool isAsked = ::send(system, &question, sizeof question, 0) == sizeof question;
    const ssize_t size = isAsked ? ::recv(system, answer, sizeof answer, 0) : 0;
    ::close(system);
    const auto* header = reinterpret_cast<const nlmsghdr*>(answer);
    if (size < static_cast<ssize_t>(NLMSG_LENGTH(sizeof(inet_diag_msg))) || header->nlmsg_type != SOCK_DIAG_BY_FAMILY)
        return {};
    const auto* found = static_cast<const inet_diag_msg*>(NLMSG_DATA(header));
    return Neighbour{found->idiag_uid, found->idiag_inode != 0};
}

// Whether the server on a loopback address belongs to another user of this machine, who may have taken the place of one that has
// ended. One that has hung up already may have been theirs, and what it said before that can still be read. Where nobody is found
// and the line is open, it leads elsewhere.
bool MayBeOfOtherUser(int descriptor)
{
    ::sockaddr_in server = {}, client = {};
    socklen_t size = sizeof server;
    if (::getpeername(descriptor, reinterpret_cast<::sockaddr*>(&server), &size) != 0)
        return true;
    if (server.sin_family != AF_INET || ntohl(server.sin_addr.s_addr) >> 24 != IN_LOOPBACKNET)
        return false;
    size = sizeof client;
    ::getsockname(descriptor, reinterpret_cast<::sockaddr*>(&client), &size);
    const ::sockaddr_in nobody = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = client.sin_addr, .sin_zero = {}};
    std::optional<Neighbour> found;
    // A call that isn't taken yet is nobody's, but whoever listens will take it; perhaps right now, and then listen no longer.
    for (const ::sockaddr_in& other : {client, nobody, client})
        if ((found = FindNeighbour(server, other)) && found->isOpen)
            return found->user != getuid() && found->user != 0;
    tcp_info line = {};
    size = sizeof line;
    ::getsockopt(descriptor, ::IPPROTO_TCP, TCP_INFO, &line, &size);
    return found || line.tcpi_state != TCP_ESTABLISHED;
}

// A connect that was refused shows at once as an error, and the reader of the message asks the socket for it. Asking
// here would take it away.
bool HasFailed(uint32_t events)
{
    return events & EPOLLERR;
}
}     // namespace

// Writing comes after connecting, because what was sent before waits for it.
void WinSocketReady(uint64_t key, uint32_t events)
{
    const int descriptor = static_cast<int>(key & 0xFFFFFFFF);
    Watches& all = All();
    std::lock_guard guard(all.lock);
    const auto found = all.sockets.find(descriptor);
    if (found == all.sockets.end() || found->second.turn != key >> 32)
        return;
    Watch& watch = found->second;

    const auto tell = [&](int event)
    {
        if (watch.events & event)
            watch.queue->Post({watch.window, watch.message, static_cast<WPARAM>(descriptor), event});
    };
    const bool failed = HasFailed(events);
    if (!watch.connected)
    {
        // A new socket is reported as hung up before its connect has begun.
        if (!failed && !(events & EPOLLOUT))
            return;
        if (!failed && events & EPOLLHUP)
            return;
        watch.connected = true;
        tell(FD_CONNECT);
        if (failed)
            return;
    }
    if (events & EPOLLOUT && !failed && std::exchange(watch.wantsWrite, false))
        tell(FD_WRITE);
    if (events & (EPOLLRDHUP | EPOLLHUP | EPOLLERR))
        tell(FD_CLOSE);
    if (events & EPOLLIN)
        tell(FD_READ);
}

namespace WinSocket
{
int WSAStartup(WORD version, WSADATA* data)
{
    data->wVersion = std::min(version, OFFERED_VERSION);
    data->wHighVersion = OFFERED_VERSION;
    return 0;
}

int WSACleanup()
{
    return 0;
}

int WSAGetLastError()
{
    return t_error;
}

SOCKET socket(int family, int type, int protocol)
{
    const int descriptor = Answer(::socket(family, type | SOCK_CLOEXEC, protocol));
    return descriptor < 0 ? INVALID_SOCKET : static_cast<SOCKET>(descriptor);
}

// The host takes the address 0 for this machine, and one of no family for the wish to have no peer: that succeeds, and
// nothing ever comes of it.
int connect(SOCKET socket, const sockaddr* address, int size)
{
    const auto* peer = reinterpret_cast<const WinAddress*>(address);
    if (peer->sin_family != AF_INET || peer->sin_addr.s_addr == 0)
    {
        t_error = WSAEADDRNOTAVAIL;
        return SOCKET_ERROR;
    }
    // A peer that is silent is given up after 15 seconds. The host's own patience is two minutes, and callers try again.
    constexpr int REPETITIONS = 3;
    ::setsockopt(Descriptor(socket), IPPROTO_TCP, TCP_SYNCNT, &REPETITIONS, sizeof REPETITIONS);
    // So is one that answers no more, as when the network has gone. The host would wait for a quarter of an hour.
    constexpr unsigned SILENCE_MS = 30'000;
    ::setsockopt(Descriptor(socket), IPPROTO_TCP, TCP_USER_TIMEOUT, &SILENCE_MS, sizeof SILENCE_MS);
    return Answer(::connect(Descriptor(socket), address, static_cast<socklen_t>(size)));
}

int bind(SOCKET socket, const sockaddr* address, int size)
{
    return Answer(::bind(Descriptor(socket), address, static_cast<socklen_t>(size)));
}

int send(SOCKET socket, const char* data, int size, int)
{
    const int sent = Answer(::send(Descriptor(socket), data, static_cast<size_t>(size), MSG_NOSIGNAL));
    if (sent < 0 && t_error == WSAEWOULDBLOCK)
        WaitForRoom(Descriptor(socket));
    return sent;
}

int recv(SOCKET socket, char* data, int size, int)
{
    return Answer(::recv(Descriptor(socket), data, static_cast<size_t>(size), 0));
}

int shutdown(SOCKET socket, int how)
{
    return Answer(::shutdown(Descriptor(socket), how));
}

int closesocket(SOCKET socket)
{
    Forget(Descriptor(socket));
    return Answer(::close(Descriptor(socket)));
}

int getpeername(SOCKET socket, sockaddr* address, int* size)
{
    ::sockaddr_in peer = {};
    socklen_t length = sizeof(peer);
    const int answer = Answer(::getpeername(Descriptor(socket), reinterpret_cast<::sockaddr*>(&peer), &length));
    if (answer < 0)
        return answer;
    static_assert(sizeof(peer) == sizeof(WinAddress));
    memcpy(address, &peer, sizeof(peer));
    *size = sizeof(peer);
    return 0;
}

namespace
{
struct Option
{
    int level;
    int name;
};

Option HostOption(int level, int option)
{
    if (level == WIN_IPPROTO_TCP && option == WIN_TCP_NODELAY)
        return {IPPROTO_TCP, TCP_NODELAY};
    if (level != WIN_SOL_SOCKET)
        return {-1, -1};
    return {SOL_SOCKET, option == WIN_SO_SNDBUF   ? SO_SNDBUF
                        : option == WIN_SO_RCVBUF ? SO_RCVBUF
                        : option == WIN_SO_ERROR  ? SO_ERROR
                                                  : -1};
}
}     // namespace

int getsockopt(SOCKET socket, int level, int option, char* value, int* size)
{
    const Option host = HostOption(level, option);
    socklen_t length = static_cast<socklen_t>(*size);
    const int answer = Answer(::getsockopt(Descriptor(socket), host.level, host.name, value, &length));
    *size = static_cast<int>(length);
    if (int error; answer == 0 && host.level == SOL_SOCKET && host.name == SO_ERROR && *size == sizeof(error))
    {
        memcpy(&error, value, sizeof(error));
        // Files of a server are taken as they come, so somebody else's counts as none.
        error = error == 0 && MayBeOfOtherUser(Descriptor(socket)) ? WSAECONNREFUSED : ErrorOf(error);
        memcpy(value, &error, sizeof(error));
    }
    return answer;
}

int setsockopt(SOCKET socket, int level, int option, const char* value, int size)
{
    const Option host = HostOption(level, option);
    return Answer(::setsockopt(Descriptor(socket), host.level, host.name, value, static_cast<socklen_t>(size)));
}

int WSAAsyncSelect(SOCKET socket, HWND window, UINT message, int events)
{
    const int descriptor = Descriptor(socket);
    Forget(descriptor);
    const int flags = Answer(fcntl(descriptor, F_GETFL));
    if (flags < 0 || Answer(fcntl(descriptor, F_SETFL, flags | O_NONBLOCK)) < 0)
        return SOCKET_ERROR;
    if (events == 0)
        return 0;

    auto queue = WinQueue::Of(window);
    if (!queue)
    {
        t_error = WSAEINVAL;
        return SOCKET_ERROR;
    }
    ::sockaddr_in peer;
    socklen_t length = sizeof(peer);
    const bool connected = ::getpeername(descriptor, reinterpret_cast<::sockaddr*>(&peer), &length) == 0;
    Watches& all = All();
    std::lock_guard guard(all.lock);
    const uint32_t turn = ++all.turns;
    all.sockets[descriptor] = {queue, window, message, events, turn, connected};
    if (queue->Watch(descriptor, uint64_t{turn} << 32 | static_cast<uint32_t>(descriptor)))
        return 0;
    all.sockets.erase(descriptor);
    t_error = WSAENOBUFS;
    return SOCKET_ERROR;
}

// ---------------------------------------------------------------------------------------- host look-up

namespace
{
// Writes a host entry into a buffer of the caller's, its pointers into that buffer.
bool WriteHost(const std::string& name, const std::vector<uint32_t>& addresses, void* buffer, size_t size)
{
    const size_t pointers = addresses.size() + 2;     // the list, its end, and the list of no aliases
    const size_t needed =
        sizeof(WinHost) + pointers * sizeof(char*) + addresses.size() * sizeof(uint32_t) + name.size() + 1;
    if (needed > size)
        return false;
    char* at = static_cast<char*>(buffer);
    WinHost* host = reinterpret_cast<WinHost*>(at);
    at += sizeof(WinHost);
    char** list = reinterpret_cast<char**>(at);
    at += pointers * sizeof(char*);
    for (size_t i = 0; i < addresses.size(); ++i, at += sizeof(uint32_t))
    {
        memcpy(at, &addresses[i], sizeof(uint32_t));
        list[i] = at;
    }
    list[addresses.size()] = nullptr;
    list[addresses.size() + 1] = nullptr;
    memcpy(at, name.c_str(), name.size() + 1);
    *host = {at, list + addresses.size() + 1, AF_INET, sizeof(uint32_t), list};
    return true;
}

// Where KY_HOSTS names a file, it alone answers: then nobody outside is asked. An address stands for itself.
int Resolve(const std::string& name, std::vector<uint32_t>* addresses)
{
    if (in_addr address; inet_pton(AF_INET, name.c_str(), &address) == 1)
    {
        addresses->push_back(address.s_addr);
        return 0;
    }
    if (const char* file = std::getenv("KY_HOSTS"))
    {
        for (const std::string& text : WinFindInHosts(file, name))
            if (in_addr address; inet_pton(AF_INET, text.c_str(), &address) == 1)
                addresses->push_back(address.s_addr);
        return addresses->empty() ? WSAHOST_NOT_FOUND : 0;
    }
    addrinfo hints = {};
    hints.ai_family = AF_INET;
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* results = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &hints, &results) != 0)
        return WSAHOST_NOT_FOUND;
    for (const addrinfo* result = results; result; result = result->ai_next)
        addresses->push_back(reinterpret_cast<const ::sockaddr_in*>(result->ai_addr)->sin_addr.s_addr);
    freeaddrinfo(results);
    return 0;
}

// A look-up that goes on. Only its lock decides whether the caller's buffer may still be written.
struct Task
{
    std::mutex lock;
    bool cancelled = false;
    void* buffer;
    size_t size;
};

struct Tasks
{
    std::mutex lock;
    std::map<uintptr_t, std::shared_ptr<Task>> tasks;
    uintptr_t last = 0;
};

Tasks& AllTasks()
{
    static Tasks* tasks = new Tasks;
    return *tasks;
}
}     // namespace

int WSACancelAsyncRequest(HANDLE handle)
{
    std::shared_ptr<Task> task;
    {
        Tasks& all = AllTasks();
        std::lock_guard guard(all.lock);
        const auto found = all.tasks.find(reinterpret_cast<uintptr_t>(handle));
        if (found == all.tasks.end())
        {
            t_error = WSAEINVAL;
            return SOCKET_ERROR;
        }
        task = found->second;
        all.tasks.erase(found);
    }
    std::lock_guard guard(task->lock);
    task->cancelled = true;
    return 0;
}

WinHost* gethostbyname(const char* name)
{
    alignas(WinHost) thread_local char buffer[MAXGETHOSTSTRUCT];
    std::vector<uint32_t> addresses;
    t_error = Resolve(name, &addresses);
    if (t_error != 0)
        return nullptr;
    while (!addresses.empty() && !WriteHost(name, addresses, buffer, sizeof(buffer)))
        addresses.pop_back();
    return addresses.empty() ? nullptr : reinterpret_cast<WinHost*>(buffer);
}
}     // namespace WinSocket

// The thread is on its own: the process may end while a slow resolver keeps it waiting.
HANDLE WinFindHost(HWND window, UINT message, const char* name, char* buffer, int size)
{
    auto task = std::make_shared<Task>();
    task->buffer = buffer;
    task->size = static_cast<size_t>(std::max(size, 0));
    Tasks& all = AllTasks();
    uintptr_t id;
    {
        std::lock_guard guard(all.lock);
        id = ++all.last;
        all.tasks[id] = task;
    }
    const auto resolve = [=, host = std::string(name)]
    {
        std::vector<uint32_t> addresses;
        int error = Resolve(host, &addresses);
        std::lock_guard guard(task->lock);
        if (task->cancelled)
            return;
        if (error == 0)
        {
            // As many addresses as the buffer holds.
            while (!addresses.empty() && !WriteHost(host, addresses, task->buffer, task->size))
                addresses.pop_back();
            error = addresses.empty() ? WSAENOBUFS : 0;
        }
        {
            Tasks& tasks = AllTasks();
            std::lock_guard tasksGuard(tasks.lock);
            tasks.tasks.erase(id);
        }
        PostMessage(window, message, id, static_cast<LPARAM>(error) << 16);
    };
    if (!WinDetach(resolve))
    {
        std::lock_guard guard(all.lock);
        all.tasks.erase(id);
        t_error = WSAENOBUFS;
        return nullptr;
    }
    return reinterpret_cast<HANDLE>(id);
}
