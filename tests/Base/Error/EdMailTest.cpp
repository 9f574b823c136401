#include "Base/Error/EdMail.h"

#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace
{
// A mail server for one mail. It answers each command by the script's next line and keeps what it was sent.
class Server
{
public:
    explicit Server(std::vector<std::string> replies) : m_replies(std::move(replies))
    {
        m_listener = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(m_listener, reinterpret_cast<sockaddr*>(&address), size);
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        m_port = ntohs(address.sin_port);
        listen(m_listener, 1);
        m_thread = std::thread([this] { Serve(); });
    }

    // What came in, once the client is gone.
    std::string Received()
    {
        m_thread.join();
        close(m_listener);
        return m_received;
    }

    EdMailSettings Settings() const
    {
        return {"127.0.0.1:" + std::to_string(m_port), "game@example.com", "a@example.com; b@example.com", "here"};
    }

private:
    void Serve()
    {
        const int client = accept(m_listener, nullptr, nullptr);
        bool isData = false;
        for (const std::string& reply : m_replies)
        {
            if (reply.empty())
                break;     // hangs up
            send(client, reply.data(), reply.size(), MSG_NOSIGNAL);
            const size_t start = m_received.size();
            const std::string end = isData ? "\r\n.\r\n" : "\r\n";
            char c;
            while (m_received.find(end, start) == std::string::npos && recv(client, &c, 1, 0) == 1)
                m_received += c;
            isData = m_received.ends_with("data\r\n");
        }
        close(client);
    }

    std::vector<std::string> m_replies;
    std::string m_received;
    std::thread m_thread;
    int m_listener;
    uint16_t m_port;
};

const EdMail MAIL = {"Error:Assertion Ky.exe (Map.cpp:7) (notes)", "player@example.com", "I did\n.\nquit\n.. it",
                     "report"};
}

TEST(EdMail, SendsTheReportWhole)
{
    Server server({"220-welcome\r\n220 to us\r\n", "250 ok\r\n", "250 ok\r\n", "250 250 ok\r\n", "251 ok\r\n",
                   "354 go on\r\n", "250 taken\r\n"});
    EXPECT_TRUE(EdMailSend(server.Settings(), MAIL));
    EXPECT_EQ(server.Received(), "\x08"
                                 "helo here\r\n"
                                 "mail from:<game@example.com>\r\n"
                                 "rcpt to:<a@example.com>\r\n"
                                 "rcpt to:<b@example.com>\r\n"
                                 "data\r\n"
                                 "From: game@example.com <game@example.com>\r\n"
                                 "To: a@example.com; b@example.com\r\n"
                                 "Subject: Error:Assertion Ky.exe (Map.cpp:7) (notes)\r\n"
                                 "Content-Type: text/plain; charset=\"utf-8\"\r\n\r\n"
                                 "report\r\n"
                                 "*--> Email from <--*\r\nplayer@example.com\r\n\r\n"
                                 "User notes:\r\nI did\r\n..\r\nquit\r\n... it\r\n\r\n.\r\n"
                                 "quit\r\n");
}

TEST(EdMail, TellsWhetherItWasTaken)
{
    const std::string ok = "250 ok\r\n";
    const struct
    {
        const char* name;
        std::vector<std::string> replies;
        bool taken;
    } cases[] = {
        {"sender refused", {"220 hi\r\n", ok, "550 no\r\n"}, false},
        {"second recipient refused", {ok, ok, ok, ok, "450 later\r\n"}, false},
        {"mail refused", {ok, ok, ok, ok, ok, "354 go\r\n", "552 too long\r\n"}, false},
        {"hangs up early", {ok, ok, ""}, false},
        {"hangs up when it has the mail", {ok, ok, ok, ok, ok, "354 go\r\n", ""}, true},
    };
    for (const auto& c : cases)
    {
        Server server(c.replies);
        EXPECT_EQ(EdMailSend(server.Settings(), MAIL), c.taken) << c.name;
        server.Received();
    }
    EXPECT_FALSE(EdMailSend({"127.0.0.1:1", "a", "b", "c"}, MAIL)) << "nobody listens";
}

TEST(EdMail, SubjectNamesTheFileWithoutItsFolder)
{
    EXPECT_EQ(EdMailSubject("Exception", "Ky.exe", "Base/rtl/List.h", 12, false), "Error:Exception Ky.exe (List.h:12)");
}
