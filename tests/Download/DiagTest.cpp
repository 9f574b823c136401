#include "Download/Diag/Diag.h"

#include "Base/rtl/Setting.h"
#include "Download/Diag/DiagTests.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/OnDisplay.h"
#include "Support/Peer.h"
#include "Support/TestRoot.h"
#include "Win/Kernel.h"

#include <gtest/gtest.h>

#include <thread>

namespace
{
class Diag : public testing::Test
{
protected:
    ~Diag() override
    {
        SettingUseFile(nullptr);
        setenv("KY_HOSTS", "/dev/null", 1);
        ExeShutdown();
    }

    // Names lead to this machine, or nowhere.
    void Use(const std::string& settings) const
    {
        m_root.Write("Ky.ini", "[Diagnosis]\n" + settings);
        m_root.Write("hosts", "127.1.1.1 here.test\n127.1.1.2 here.test\n");
        setenv("KY_HOSTS", (m_root / "hosts").c_str(), 1);
        SettingUseFile(u"C:\\Ky.ini");
    }

    // A program that takes the place of the system's, once the folder is in its path.
    void WriteProgram(const std::string& name, const std::string& script) const
    {
        m_root.Write(name, "#!/bin/sh\n" + script + "\n");
        std::filesystem::permissions(m_root / name, std::filesystem::perms::owner_all);
    }

    const TestRoot m_root;
};

std::string Execute(const char16_t* command, HANDLE cancel)
{
    DiagLog log;
    DiagExecCommand(command, log, cancel);
    return log.Data();
}

HANDLE NewEvent()
{
    return CreateEventW(nullptr, TRUE, FALSE, nullptr);
}
}

TEST_F(Diag, WritesDownWhatEachTestFinds)
{
    Peer peer;
    Use("AddressEcho = 127.0.0.1:" + std::to_string(peer.Port()) + "\nServer = here.test\n");
    std::thread answer(
        [&peer]
        {
            const int connection = peer.Accept();
            const std::string request =
                "GET /index.html HTTP/1.1\r\nHost: 127.0.0.1:" + std::to_string(peer.Port()) + "\r\n\r\n";
            EXPECT_EQ(Peer::Receive(connection, request.size()), request);
            Peer::Send(connection, "HTTP/1.1 200 OK\r\n\r\n<HTML><Body>You are 1.2.3.4</BODY>");
            Peer::Receive(connection, 1);     // keeps the connection, until the client ends it
            Peer::Close(connection);
        });
    DiagRunDialog(u"C:\\log.txt");
    answer.join();

    const std::string log = m_root.Read("log.txt");
    EXPECT_NE(log.find("\r\nYou are 1.2.3.4\r\n\r\nCompleted in "), log.npos) << log;
    EXPECT_NE(log.find("here.test\r\n"
                       "      127.1.1.1:6112 - connect failed\r\n"
                       "      127.1.1.2:6112 - connect failed\r\n"
                       "        127.1.1.1:80 - connect "),
              log.npos)
        << log;
    EXPECT_NE(log.find("*--> ipconfig /all <--*\r\n"), log.npos);
    EXPECT_EQ(log.find("Tracing network paths"), log.npos) << "no setting says where to";
    EXPECT_TRUE(log.ends_with("Test complete\r\n<EOF>\r\n"));
    for (size_t end = log.find('\n'); end != log.npos; end = log.find('\n', end + 1))
        EXPECT_EQ(log[end - 1], '\r');
}

TEST_F(Diag, EndsAtOnceWhenItIsCanceled)
{
    Peer peer;
    Use("AddressEcho = 127.0.0.1:" + std::to_string(peer.Port()) + "\nServer = here.test\n");
    {
        DiagRun run(u"C:\\log.txt");
        DiagStartTests(run, 0);
        const int connection = peer.Accept();     // and never answers
        run.Cancel();
        EXPECT_EQ(WaitForSingleObject(run.thread, 9000), WAIT_OBJECT_0);
        Peer::Close(connection);
    }
    const std::string log = m_root.Read("log.txt");
    EXPECT_TRUE(log.ends_with("Test canceled\r\n<EOF>\r\n")) << log;
    EXPECT_EQ(log.find("here.test"), log.npos);
}

TEST_F(Diag, ProgramsWriteWholeLines)
{
    const HANDLE cancel = NewEvent();
    const std::string mixed =
        Execute(u"sh -c \"cat; printf 'one\ntw'; sleep 0.1; printf 'error\n' >&2; echo o; exit 3\"", cancel);
    for (const char* line : {"\none\n", "\ntwo\n", "\nerror\n"})
        EXPECT_NE(mixed.find(line), mixed.npos) << mixed;
    EXPECT_TRUE(mixed.ends_with("' exit code 3")) << mixed;
    const std::string missing = Execute(u"no-such-program", cancel);
    EXPECT_TRUE(missing.starts_with("*--> no-such-program <--*\nExec() failed 2\n")) << missing;

    const std::string letters = Execute(u"sh -c \"head -c 20000 /dev/zero | tr '\\0' x\"", cancel);
    EXPECT_TRUE(letters.ends_with("<--*\n" + std::string(20000, 'x')));

    SetEvent(cancel);
    const DWORD start = GetTickCount();
    Execute(u"sleep 100", cancel);
    EXPECT_LT(GetTickCount() - start, 50000u);
    CloseHandle(cancel);
}

// Systems that have one write it into a file, in letters of two bytes or of one. What only bears its name isn't run.
TEST_F(Diag, TakesTheSystemsOwnReportOfDisplayAndSound)
{
    Use("");
    WriteProgram("dxdiag", "exit 1");
    m_root.Write("Windows/system32/dxdiag.exe");
    setenv("SystemRoot", "C:\\Windows", 1);
    setenv("PATH", ((m_root / "").string() + ":" + std::getenv("PATH")).c_str(), 1);
    const std::string root = (m_root / "").string();
    for (const auto& [encoding, says] : {std::pair{"UTF-16", "a card"}, std::pair{"ASCII", "another card"}})
    {
        WriteProgram("Windows/system32/dxdiag.exe", "[ \"$1 $2\" = '/whql:off /t' ] || exit 1\nfile=" + root +
                                                        "$(printf %s \"${3#C:}\" | tr '\\\\' /)\necho 'Card name: " +
                                                        says + "' | iconv -t " + encoding + " >$file");
        DiagRunDialog(u"C:\\log.txt");
        EXPECT_NE(m_root.Read("log.txt").find("\nCard name: " + std::string(says) + "\r\n"), std::string::npos)
            << m_root.Read("log.txt");
        EXPECT_TRUE(std::filesystem::is_empty(m_root / "tmp"));
    }
    unsetenv("SystemRoot");
}

TEST_F_ON_DISPLAY(Diag, CancelsAndShowsResults)
{
    unsetenv("KY_UNATTENDED");
    // It stands for the program that shows texts.
    WriteProgram("xdg-open", "echo \"$1\" >>" + (m_root / "opened").string());
    setenv("PATH", ((m_root / "").string() + ":" + std::getenv("PATH")).c_str(), 1);
    Use("Server = here.test\n");

    std::string opened;
    for (const char* key : {"Return", "alt+F4"})     // the button, and the cross of the window
    {
        WriteProgram("ip", "exec sleep 1000");     // which would tell of adapters
        PressInNextWindow(key);
        DiagRunDialog(u"C:\\canceled.txt");
        EXPECT_TRUE(m_root.Read("canceled.txt").ends_with("Test canceled\r\n<EOF>\r\n")) << key;
        EXPECT_EQ(m_root.Read("opened"), opened) << key;

        for (const char* file : {"ip", "canceled.txt", "log.txt"})
            std::filesystem::remove(m_root / file);
        const std::string log = (m_root / "log.txt").string();
        PressInNextWindow(key, "until grep -qs EOF " + log + " && ! grep -qs Diag /proc/" + std::to_string(getpid()) +
                                   "/task/*/comm; do sleep 0.05; done");
        DiagRunDialog(u"C:\\log.txt");
        EXPECT_TRUE(m_root.Read("log.txt").ends_with("Test complete\r\n<EOF>\r\n")) << key;
        opened += log + "\n";
        for (int tries = 0; tries < 600 && m_root.Read("opened") != opened; ++tries)     // another process writes it
            ExeSleep(10);
        EXPECT_EQ(m_root.Read("opened"), opened) << key;
    }
}
