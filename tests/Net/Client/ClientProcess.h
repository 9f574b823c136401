// The client without a window in a process of its own, from its start to its end, beside stand-in servers. It writes down
// what happens to it.
#pragma once

#include "Support/Realm.h"

#include "Base/Error/Check.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Setting.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/Param.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

class ClientProcess
{
public:
    // Runs the client until it ends, and answers its notes. It begins with `start`, on its game thread; without the
    // server's address it looks it up.
    static std::string Run(const TestRoot& root, const std::string& address, void (*start)())
    {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        ChildProcess client(
            [&]
            {
                s_notes = ends[1];
                s_start = start;
                setenv("HOME", (root / "home").c_str(), 1);
                EdSetAssertHandler(nullptr);     // as in the client: a failed check ends the process
                SettingUseFile(u"C:\\Ky.ini");
                setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
                const std::string options = (address.empty() ? "" : "-authsrv " + address) +
                                            " -oldauth -email tester@example.test -character \"Test Hero\"";
                ParamParseLine(std::u16string(options.begin(), options.end()).c_str());
                g_mainServices.checkContent = []
                {
                    FileSetDefaultArchive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
                    return true;
                };
                // the archive is empty, and stays so
                g_mainServices.enableDownloader = nullptr;
                g_mainServices.startDownloader = nullptr;
                g_mainServices.stopDownloader = nullptr;
                g_mainServices.loadComposites = nullptr;
                g_mainServices.startInterface = [](const MainStartRecord&) { return s_start(), true; };
                return ExeMain();
            });
        close(ends[1]);
        std::string notes;
        char piece[512];
        for (ssize_t size; (size = read(ends[0], piece, sizeof piece)) > 0;)
            notes.append(piece, static_cast<size_t>(size));
        close(ends[0]);
        EXPECT_EQ(client.Wait(), 0);
        return notes;
    }

    // The same, for a client that notes what it knows after each round: the log of its servers has to say the same. Answers
    // these notes.
    static std::vector<std::string> RunWithRealm(void (*start)())
    {
        const TestRoot root;
        const Realm realm(root / "", "");
        EXPECT_TRUE(realm.WaitUntilReady()) << realm.Log();
        std::istringstream said(Run(root, realm.AuthAddress(), start));
        const std::string log = realm.Log();
        std::vector<std::string> notes;
        for (std::string note; std::getline(said >> std::ws, note, ';'); notes.push_back(note))
            EXPECT_NE(log.find(": " + note + "\n"), log.npos) << "round " << notes.size() << ": " << note << "\n"
                                                              << log;
        return notes;
    }

    // In the client.
    static void Note(const std::string& what)
    {
        const std::string text = what + "; ";
        EXPECT_EQ(write(s_notes, text.data(), text.size()), static_cast<ssize_t>(text.size()));
    }

private:
    static inline int s_notes = -1;
    static inline void (*s_start)() = nullptr;
};
