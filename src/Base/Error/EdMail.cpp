#include "Base/Error/EdMail.h"

#include "Base/rtl/Setting.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsStr.h"
#include "Win/Socket.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>

namespace
{
constexpr uint16_t SMTP_PORT = 25;

std::string Setting(const char16_t* key)
{
    char text[512];
    OsStrToAnsi(text, SettingGet(u"CrashReport", key), std::size(text));
    return text;
}

class Connection
{
public:
    explicit Connection(std::string_view hostAndPort)
    {
        const size_t colon = hostAndPort.find(':');
        const std::string host(hostAndPort.substr(0, colon));
        if (colon != hostAndPort.npos)
            m_port = static_cast<uint16_t>(StrToUintA(std::string(hostAndPort.substr(colon + 1)).c_str()));

        const HOSTENT* found = gethostbyname(host.c_str());
        if (!found || found->h_addrtype != AF_INET)
            return;
        for (char** address = found->h_addr_list; *address && m_socket == INVALID_SOCKET; ++address)
            Connect(*address);
    }
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;
    ~Connection() { Close(); }

    bool IsOpen() const { return m_socket != INVALID_SOCKET; }
    uint16_t Port() const { return m_port; }

    bool Send(std::string_view text)
    {
        while (!text.empty())
        {
            const int sent = send(m_socket, text.data(), static_cast<int>(std::min<size_t>(text.size(), 1 << 16)), 0);
            if (sent <= 0)
                return false;
            text.remove_prefix(static_cast<size_t>(sent));
        }
        return true;
    }

    // The next line without its end; nothing when the connection ends or the line is too long.
    std::optional<std::string> ReadLine()
    {
        for (;;)
        {
            const auto end = std::find(m_received.begin(), m_received.begin() + m_count, '\n');
            if (end != m_received.begin() + m_count)
            {
                std::string line(m_received.begin(), end);
                std::copy(end + 1, m_received.begin() + m_count, m_received.begin());
                m_count -= end + 1 - m_received.begin();
                return line;
            }
            const int got =
                recv(m_socket, m_received.data() + m_count, static_cast<int>(std::ssize(m_received) - m_count), 0);
            if (got <= 0)
                return std::nullopt;
            m_count += got;
        }
    }

private:
    void Connect(const char* address)
    {
        SOCKADDR_IN target = {};
        target.sin_family = AF_INET;
        target.sin_port = htons(m_port);
        std::copy_n(address, sizeof target.sin_addr, reinterpret_cast<char*>(&target.sin_addr));
        m_socket = socket(AF_INET, SOCK_STREAM, IPPROTO_TCP);
        if (IsOpen() && connect(m_socket, reinterpret_cast<const sockaddr*>(&target), sizeof target) != 0)
            Close();
    }
    void Close()
    {
        if (IsOpen())
            closesocket(m_socket);
        m_socket = INVALID_SOCKET;
    }

    SOCKET m_socket = INVALID_SOCKET;
    uint16_t m_port = SMTP_PORT;
    std::array<char, 1460> m_received;
    ptrdiff_t m_count = 0;
};

enum class Reply
{
    EXPECTED,
    REFUSED,
    NONE     // the connection ended
};

// Waits for a line with the code, of which '?' stands for any digit, and passes over the others. A refusal counts
// whatever was expected.
Reply WaitFor(Connection& connection, std::string_view code)
{
    while (const auto line = connection.ReadLine())
    {
        const auto matches = [&](std::string_view wanted)
        {
            return line->size() >= wanted.size() && std::equal(wanted.begin(), wanted.end(), line->begin(),
                                                               [](char w, char c) { return w == '?' || w == c; });
        };
        if (matches(code))
            return Reply::EXPECTED;
        if (matches("4?? ") || matches("5?? "))
            return Reply::REFUSED;
    }
    return Reply::NONE;
}

// Text as the data part wants it: lines end in CR LF, and a point that begins one is doubled. Else a line of one
// point in a report or in the player's notes would end the mail, and the rest would be read as commands.
std::string EscapeLines(std::string_view text)
{
    std::string escaped;
    escaped.reserve(text.size() + text.size() / 64);
    bool atLineStart = true;
    for (size_t i = 0; i < text.size(); ++i)
    {
        const char c = text[i];
        if (c == '\r' && i + 1 < text.size() && text[i + 1] == '\n')
            continue;
        if (c == '.' && atLineStart)
            escaped += '.';
        atLineStart = c == '\n' || c == '\r';
        if (atLineStart)
            escaped += "\r\n";
        else
            escaped += c;
    }
    return escaped;
}

std::string MakeMessage(const EdMailSettings& settings, const EdMail& mail)
{
    std::string text = "From: " + settings.sender + " <" + settings.sender + ">\r\nTo: " + settings.recipients +
                       "\r\nSubject: " + mail.subject + "\r\nContent-Type: text/plain; charset=\"utf-8\"\r\n\r\n";
    text += mail.report;
    text += "\r\n*--> Email from <--*\r\n" + mail.replyAddress + "\r\n\r\n";
    if (!mail.notes.empty())
        text += "User notes:\r\n" + mail.notes + "\r\n";
    return EscapeLines(text) + "\r\n.\r\n";
}
}

EdMailSettings EdMailSettings::Load()
{
    return {Setting(u"Host"), Setting(u"Sender"), Setting(u"Recipients"), Setting(u"Domain")};
}

std::string EdMailSubject(std::string_view kind, std::string_view program, std::string_view file, uint32_t line,
                          bool hasNotes)
{
    const size_t folder = file.find_last_of("/\\");
    if (folder != file.npos)
        file.remove_prefix(folder + 1);
    std::string subject = "Error:";
    subject.append(kind).append(" ").append(program).append(" (").append(file).append(":").append(std::to_string(line));
    return subject + (hasNotes ? ") (notes)" : ")");
}

bool EdMailSend(const EdMailSettings& settings, const EdMail& mail)
{
    WSADATA data;
    if (WSAStartup(0x0101, &data) != 0)
        return false;
    struct Cleanup
    {
        ~Cleanup() { WSACleanup(); }
    } cleanup;

    Connection connection(settings.host);
    if (!connection.IsOpen())
        return false;
    // Servers of our own, on other ports, know a report by its first byte.
    if (connection.Port() != SMTP_PORT && !connection.Send("\x08"))
        return false;

    const auto exchange = [&](std::string_view code, const std::string& text)
    { return WaitFor(connection, code) == Reply::EXPECTED && connection.Send(text); };

    if (!exchange("2?? ", "helo " + settings.domain + "\r\n") ||
        !exchange("2?? ", "mail from:<" + settings.sender + ">\r\n"))
        return false;
    for (size_t start = 0; start < settings.recipients.size();)
    {
        const size_t end = std::min(settings.recipients.find(';', start), settings.recipients.size());
        const size_t first = std::min(settings.recipients.find_first_not_of(' ', start), end);
        if (first < end && !exchange("2?? ", "rcpt to:<" + settings.recipients.substr(first, end - first) + ">\r\n"))
            return false;
        start = end + 1;
    }
    if (!exchange("2?? ", "data\r\n") || !exchange("354 ", MakeMessage(settings, mail)))
        return false;

    // A server that hangs up without a word has the mail.
    const Reply taken = WaitFor(connection, "2?? ");
    if (taken == Reply::EXPECTED)
        connection.Send("quit\r\n");
    return taken != Reply::REFUSED;
}
