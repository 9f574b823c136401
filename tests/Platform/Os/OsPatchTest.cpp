#include "Platform/Os/OsPatch.h"

#include "Platform/Main/Param.h"
#include "Support/ChildProcess.h"
#include "Support/TestKey.h"
#include "Win/Kernel.h"

#include <sys/ptrace.h>
#include <sys/resource.h>

namespace
{
constexpr char16_t PROGRAM[] = u"C:\\Ky.exe";

std::span<const uint8_t> BytesOf(const std::string& text)
{
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Waits for a file that another process writes last.
std::string Await(const TestRoot& root, const std::string& name)
{
    for (int i = 0; i < 60000 && !std::filesystem::exists(root / name); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return root.Read(name);
}

// Under another name first, so that who waits never reads half of it.
void Tell(const TestRoot& root, const std::string& name, const std::string& text = "")
{
    root.Write(name + "~", text);
    std::filesystem::rename(root / (name + "~"), root / name);
}

// Runs the body and kills it when it makes its system call of that number. False when it ended before.
bool KilledAtCall(int number, const std::function<void()>& body)
{
    const pid_t child = fork();
    if (child == 0)
    {
        if (ptrace(PTRACE_TRACEME) != 0)
            _exit(0);
        raise(SIGSTOP);
        body();
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    for (int call = 0; call < 2 * number && WIFSTOPPED(status);
         ++call)     // each stops when it begins and when it ends
    {
        ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
        waitpid(child, &status, 0);
    }
    if (!WIFSTOPPED(status))
        return false;
    kill(child, SIGKILL);
    waitpid(child, &status, 0);
    return true;
}
}

TEST(OsPatch, KeepsAWholeProgramWheneverItIsKilled)
{
    TestRoot root;
    const std::string before(100000, 'o'), after(150000, 'n');
    int old = 0, calls = 1;
    for (; KilledAtCall(calls, [&] { OsPatchWriteFile(PROGRAM, BytesOf(after), 0); }); ++calls)
    {
        const std::string found = root.Read("Ky.exe");
        old += found == before;
        EXPECT_TRUE(found == before || found == after || calls == 1) << "killed at call " << calls;
        root.Write("Ky.exe", before);
    }
    if (calls == 1)
        GTEST_SKIP() << "nobody may trace a process here";
    EXPECT_GT(old, 5);
    EXPECT_EQ(root.Read("Ky.exe"), after);
    EXPECT_FALSE(std::filesystem::exists(root / "Ky.new"));
}

TEST(OsPatch, KeepsTheOldProgramOnAFullDisk)
{
    TestRoot root;
    root.Write("Ky.exe", "old");
    ChildProcess process(
        []
        {
            const rlimit limit = {1000, 1000};
            setrlimit(RLIMIT_FSIZE, &limit);
            return OsPatchWriteFile(PROGRAM, BytesOf(std::string(5000, 'n')), 0) ? 1 : 0;
        });
    EXPECT_EQ(process.Wait(), 0);
    EXPECT_EQ(root.Read("Ky.exe"), "old");
    EXPECT_FALSE(std::filesystem::exists(root / "Ky.new"));
}

// As of another user, who may write to the folder, too.
TEST(OsPatch, LeavesWhatItMayNotDelete)
{
    TestRoot root;
    root.Write("Ky.exe", "old");
    root.Write("Ky.new/something");
    EXPECT_TRUE(OsPatchWriteFile(PROGRAM, BytesOf("new"), 0));
    EXPECT_EQ(root.Read("Ky.exe"), "new");
    EXPECT_FALSE(std::filesystem::exists(root / "Ky.n00"));
}

// A folder in its place is refused in the same words as a program that still runs.
TEST(OsPatch, WaitsUntilTheOldProgramCanBeReplaced)
{
    TestRoot root;
    root.Write("Ky.exe/something");
    std::thread ending(
        [&]
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(120));
            std::filesystem::remove_all(root / "Ky.exe");
        });
    EXPECT_TRUE(OsPatchWriteFile(PROGRAM, BytesOf("new"), 60000));
    ending.join();
    EXPECT_EQ(root.Read("Ky.exe"), "new");
}

TEST(OsPatch, StartsTheNewProgramWithTheSameArguments)
{
    TestRoot root;
    const TestProgramKey key(root);
    const std::string script =
        "#!/bin/sh\ncd \"${0%/*}\"\necho \"${0##*/}\" >told~\nfor word; do echo \"$word\" >>told~; done\n"
        "echo \"$KY_PASSWORD\" >>told~\nmv told~ told\nexit\n";
    const std::optional<CptSignedFile> image =
        CptSignedFile::Check(FileId{1}, FileId{2}, TestSign(FileId{1}, FileId{2}, script));
    ASSERT_TRUE(image);
    root.Write("Ky.exe", "old");
    ParamParseLine(u"/uninstall -password \"a secret\\\"");

    for (const std::string name : {"Ky.tmp", "Ky.000"})
    {
        EXPECT_TRUE(OsPatchApply(&*image, PROGRAM, true));
        const std::string told = Await(root, "told");
        EXPECT_TRUE(told.starts_with(name + "\n")) << told;
        EXPECT_TRUE(told.ends_with("\n-uninstall-\n-image\na secret\\\n")) << told;
        std::filesystem::remove(root / "told");
        OsPatchUnlock();

        // That name is taken from now on.
        std::filesystem::remove_all(root / "Ky.tmp");
        root.Write("Ky.tmp/something");
    }
    EXPECT_EQ(root.Read("Ky.exe"), "old");
    EXPECT_FALSE(OsPatchApply(nullptr, PROGRAM, false)) << "it can't be run";
    ParamParseLine(u"/uninstall -uninstall-");
    EXPECT_FALSE(ParamGetSwitch(ParamSlot::UNINSTALL)) << "it would ask again";
    ParamParseLine(u"");
}

TEST(OsPatch, PutsTheNewProgramIntoTheOldOnesPlace)
{
    TestRoot root;
    std::filesystem::copy_file("/proc/self/exe", root / "Ky.tmp");
    const auto size = std::filesystem::file_size(root / "Ky.tmp");
    root.Write("Ky.exe", "old");
    std::filesystem::permissions(root / "Ky.exe", std::filesystem::perms::owner_read);
    for (const char* leftover : {"Ky.new", "Ky.n00", "Ky.000", "Ky.001", "Ky.003"})
        root.Write(leftover);

    ChildProcess image({(root / "Ky.tmp").string(), "-password=a secret", "--gtest_also_run_disabled_tests",
                        "--gtest_filter=DISABLED_OsPatch.Start", "-email=two words"});
    EXPECT_EQ(image.Wait(), 0);
    const std::string told = Await(root, "told");
    EXPECT_TRUE(told.find("Ky.exe") != told.npos && told.ends_with("\"-email=two words\"\na secret")) << told;
    EXPECT_EQ(std::filesystem::file_size(root / "Ky.exe"), size);
    EXPECT_EQ(std::filesystem::status(root / "Ky.exe").permissions(), std::filesystem::perms{0755});
    for (const char* gone : {"Ky.tmp", "Ky.new", "Ky.n00", "Ky.000", "Ky.001"})
        EXPECT_FALSE(std::filesystem::exists(root / gone)) << gone;
    EXPECT_TRUE(std::filesystem::exists(root / "Ky.003")) << "numbers end at the first gap";
}

// What the program does there, first as the new image, then as the program itself.
TEST(DISABLED_OsPatch, Start)
{
    ParamParse();
    if (!OsPatchInstallImage())
        return;
    const std::string told =
        WinTextToHost(GetCommandLineW()) + '\n' + WinTextToHost(ParamGetString(ParamSlot::PASSWORD));
    const std::string file = WinPathToHost(u"C:\\told");
    std::ofstream(file + "~") << told;
    std::filesystem::rename(file + "~", file);
}

TEST(OsPatch, WaitsForTheProcessThatHeldTheLockToEnd)
{
    TestRoot root;
    ChildProcess holder(
        [&]
        {
            std::thread(OsPatchLock).join();
            Tell(root, "locked");
            std::this_thread::sleep_for(std::chrono::milliseconds(150));
            Tell(root, "ended");
            return 0;
        });
    Await(root, "locked");
    OsPatchLock();
    EXPECT_TRUE(std::filesystem::exists(root / "ended"));
    OsPatchUnlock();
}
