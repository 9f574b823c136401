// What the game sees of its downloads, with a file server.
#include "Download/Dn/DnApi.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Setting.h"
#include "Download/Client/FcApi.h"
#include "Download/Dn/DnInt.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/Realm.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
constexpr FileId MAP{450000}, SCENE{450001}, CLOTHES{450002}, LATER{450003}, UNWANTED{450004}, NEXT{450005};

bool IsThere(FileId file)
{
    return static_cast<bool>(FileContent(file));
}

bool s_isCalled, s_isCalledLast;
void OnDone()
{
    s_isCalled = true;
}
void OnLast()
{
    s_isCalledLast = true;
}

// Until nothing is left to do, with what windows ask meanwhile.
void Wait()
{
    s_isCalledLast = false;
    DnAddCallback(OnLast, true);
    for (uint32_t fraction = 0; !s_isCalledLast;)
    {
        DnUpdate();
        const DnProgress progress = DnGetProgressInfo();
        EXPECT_GE(progress.fraction, fraction);
        fraction = progress.fraction;
        ExeSleep(1);
    }
}

void Play()
{
    SettingUseFile(u"C:\\Ky.ini");
    const Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    FileSetDefaultArchive(archive.get());
    DnInitialize(true);
    FcStart(nullptr, false);

    // Asked for in one frame, and awaited.
    DnSetMode(DnMode::LOADING);
    DnTrackBegin(true, false);
    DnRequestFiles(std::array{MAP}, DN_TRACKED | DN_RELEASE_HOLD);
    EXPECT_EQ(DnGetProgressInfo().percent, 0u);
    DnRequestFiles(std::array{SCENE}, DN_TRACKED | DN_RELEASE_HOLD);
    DnAddCallback(OnDone);
    EXPECT_FALSE(s_isCalled);
    EXPECT_TRUE(DnIsBusy());
    Wait();
    EXPECT_TRUE(s_isCalled && IsThere(MAP) && IsThere(SCENE));
    EXPECT_FALSE(DnIsBusy());
    const DnProgress progress = DnGetProgressInfo();
    EXPECT_EQ(progress.state, DnState::LOADING);
    EXPECT_EQ(progress.filesLeft, 0);
    EXPECT_GE(progress.bytes, 2 * 3000u);
    DnTrackEnd();

    // A cinematic plays: what is tracked waits, though it was asked for first.
    DnSetSuspended(true);
    DnRequestFiles(std::array{LATER}, DN_TRACKED | DN_HIGH);
    DnRequestFiles(std::array{CLOTHES}, 0);
    Wait();
    EXPECT_TRUE(IsThere(CLOTHES));
    EXPECT_FALSE(IsThere(LATER));
    DnSetSuspended(false);
    Wait();
    EXPECT_TRUE(IsThere(LATER));

    // What was given up never comes.
    DnSetSuspended(true);
    DnRequestFiles(std::array{UNWANTED}, DN_TRACKED);
    DnReleaseRequests();
    DnSetSuspended(false);
    DnRequestFiles(std::array{NEXT}, DN_TRACKED);
    Wait();
    EXPECT_TRUE(IsThere(NEXT));
    EXPECT_FALSE(IsThere(UNWANTED));
    FcStop();
}

std::string DescribeFiles(const TestRoot& root)
{
    std::ostringstream text;
    for (const FileId file : {MAP, SCENE, CLOTHES, LATER, UNWANTED, NEXT})
    {
        const std::string name = "file" + std::to_string(IdNumber(file));
        root.Write(name, std::string(3000, 'x') + name);
        text << "[[file]]\nid = " << IdNumber(file) << "\nversion = " << IdNumber(file) << "\npath = '" << name
             << "'\n";
    }
    return text.str();
}
}     // namespace

TEST(DnApi, BringsWhatTheGameAsksFor)
{
    TestRoot root;
    const Realm realm(root / "", DescribeFiles(root));
    ASSERT_TRUE(realm.WaitUntilReady());
    setenv("KY_HOSTS", (root / "hosts").c_str(), 1);
    ChildProcess client(
        []
        {
            Play();
            ExeShutdown();
            return testing::Test::HasFailure() ? 1 : 0;
        });
    EXPECT_EQ(client.Wait(std::chrono::seconds(120)), 0);
}
