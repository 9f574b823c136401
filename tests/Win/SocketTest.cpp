#include "Win/Socket.h"

#include "Support/ChildProcess.h"
#include "Support/Peer.h"

#include <gtest/gtest.h>

#include <cstdint>

#include <unistd.h>

namespace
{
SOCKET ConnectTo(uint16_t port)
{
    const SOCKET line = WinSocket::socket(WinSocket::AF_INET, WinSocket::SOCK_STREAM, 0);
    const SOCKADDR_IN server = {WinSocket::AF_INET, WinSocket::htons(port), {WinSocket::htonl(0x7F000001)}, {}};
    if (WinSocket::connect(line, reinterpret_cast<const sockaddr*>(&server), sizeof server) == 0)
        return line;
    closesocket(line);
    return INVALID_SOCKET;
}
}     // namespace

// Another user of the machine may listen where the player's own server has ended. Once they have hung up, nobody can tell whose it was.
TEST(Socket, TakesNothingOfWhoHasHungUpOnThisMachine)
{
    int news[2];
    ASSERT_EQ(pipe(news), 0);
    ChildProcess other(
        [&]
        {
            for (const bool isOrderly : {true, false})
            {
                Peer peer;
                const uint16_t port = peer.Port();
                EXPECT_EQ(write(news[1], &port, sizeof port), ssize_t{sizeof port});
                const int line = peer.Accept();
                peer.StopListening();
                EXPECT_TRUE(Peer::Send(line, "content"));
                isOrderly ? Peer::Close(line) : Peer::Reset(line);
                EXPECT_EQ(write(news[1], &port, sizeof port), ssize_t{sizeof port});
            }
            return 0;
        });
    for (const char* how : {"orderly", "at once"})
    {
        uint16_t port = 0;
        ASSERT_EQ(read(news[0], &port, sizeof port), ssize_t{sizeof port});
        const SOCKET line = ConnectTo(port);
        ASSERT_NE(line, INVALID_SOCKET);
        ASSERT_EQ(read(news[0], &port, sizeof port), ssize_t{sizeof port});
        int error = 0, size = sizeof error;
        ASSERT_EQ(WinSocket::getsockopt(line, WinSocket::SOL_SOCKET, WinSocket::SO_ERROR,
                                        reinterpret_cast<char*>(&error), &size),
                  0);
        EXPECT_NE(error, 0) << how;
        closesocket(line);
    }
    EXPECT_EQ(other.Wait(), 0);
    close(news[0]);
    close(news[1]);
}
