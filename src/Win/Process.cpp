// Processes and their command lines.
#include "Win/Crash.h"
#include "Win/Detach.h"
#include "Win/File.h"
#include "Win/KernelInt.h"
#include "Win/WindowInt.h"

#include <algorithm>
#include <atomic>
#include <cctype>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace
{
class ProcessObject : public KernelObject
{
public:
    static constexpr ObjectKind KIND = ObjectKind::PROCESS;

    explicit ProcessObject(pid_t host) : KernelObject(KIND), id(host) {}
    bool TryTake(ThreadObject&, DWORD&) override { return hasEnded; }

    const pid_t id;     // its own until it has ended here
    bool hasEnded = false;
    DWORD exitCode = STILL_ACTIVE;
    std::optional<DWORD> codeOfTermination;
};

// Waits for the process on a thread of its own, so that it never stays behind as a dead entry, whoever waits.
// Without one nobody would hear of its end, so the process is ended at once; false then, with the last error set.
bool WatchProcess(const std::shared_ptr<ProcessObject>& process)
{
    const bool isWatched = WinDetach(
        [process]
        {
            siginfo_t end;
            while (waitid(P_PID, static_cast<id_t>(process->id), &end, WEXITED | WNOWAIT) != 0 && errno == EINTR)
                ;
            WakeList wakes;
            std::lock_guard guard(g_kernelLock);
            int status = 0;
            waitpid(process->id, &status, 0);
            process->hasEnded = true;
            process->exitCode = WIFEXITED(status) ? static_cast<DWORD>(WEXITSTATUS(status))
                                                  : process->codeOfTermination.value_or(128 + WTERMSIG(status));
            EndWaits(*process, wakes);
        });
    if (isWatched)
        return true;
    kill(process->id, SIGKILL);
    waitpid(process->id, nullptr, 0);
    return FailWith(ERROR_NOT_ENOUGH_MEMORY);
}

// Backslashes count as such unless a quote follows: then each pair is one, and an odd one makes the quote plain.
std::vector<std::u16string> SplitCommandLine(std::u16string_view line)
{
    std::vector<std::u16string> words;
    size_t at = 0;
    while ((at = line.find_first_not_of(u" \t", at)) != line.npos)
    {
        std::u16string word;
        bool quoted = false;
        for (; at < line.size() && (quoted || (line[at] != ' ' && line[at] != '\t')); ++at)
        {
            size_t slashes = 0;
            while (at < line.size() && line[at] == '\\')
                ++at, ++slashes;
            if (at == line.size() || line[at] != '"')
            {
                word.append(slashes, '\\');
                if (slashes > 0)
                    --at;
                else
                    word += line[at];
                continue;
            }
            word.append(slashes / 2, '\\');
            if (slashes % 2)
                word += '"';
            else
                quoted = !quoted;
        }
        words.push_back(std::move(word));
    }
    return words;
}

bool IsPath(const std::u16string& word)
{
    return word.find_first_of(u"\\/") != word.npos;
}

std::string ProgramOf(const std::u16string& word)
{
    return IsPath(word) ? WinPathToHost(word.c_str()) : WinTextToHost(word);
}

// Programs that tell of the system's network, and what tells the same here. Their options differ, but where a way is to be
// traced the last word is its end.
struct SystemProgram
{
    std::u16string_view name;
    std::vector<std::u16string> words;
    bool keepsLast;
};

std::vector<std::u16string> WordsOfHost(std::vector<std::u16string> words)
{
    static const SystemProgram PROGRAMS[] = {
        {u"ipconfig", {u"ip", u"address"}, false},
        {u"netstat", {u"ss", u"-n"}, false},
        {u"tracert", {u"tracepath", u"-n"}, true},
        {u"pathping", {u"tracepath", u"-n"}, true},
    };
    const auto program = std::ranges::find(PROGRAMS, words.front(), &SystemProgram::name);
    if (program == std::end(PROGRAMS))
        return words;
    std::vector<std::u16string> found = program->words;
    if (program->keepsLast)
        found.push_back(words.back());
    return found;
}

// Lets the new process have the handles as its standard ones. The objects stay until it has started. What it doesn't inherit
// leads nowhere.
std::vector<ObjectPtr> Redirect(const STARTUPINFOW& startup, posix_spawn_file_actions_t& actions)
{
    std::vector<ObjectPtr> objects;
    int standard = 0;
    for (const HANDLE handle : {startup.hStdInput, startup.hStdOutput, startup.hStdError})
    {
        objects.push_back(HandleFind(handle));
        if (const int file = objects.back() ? InheritedFile(*objects.back()) : -1; file >= 0)
            posix_spawn_file_actions_adddup2(&actions, file, standard);
        else
            posix_spawn_file_actions_addopen(&actions, standard, "/dev/null", O_RDWR, 0);
        ++standard;
    }
    return objects;
}

// The process's id, or 0 with the last error set.
pid_t StartProcess(const WCHAR* application, std::u16string_view commandLine, const WCHAR* folder,
                   const STARTUPINFOW* startup = nullptr)
{
    std::vector<std::u16string> words = SplitCommandLine(commandLine);
    if (!application && words.empty())
        return FailWith(ERROR_INVALID_PARAMETER);
    if (!application)
        words = WordsOfHost(std::move(words));

    std::vector<std::string> texts;
    texts.push_back(ProgramOf(application ? application : words.front()));
    for (size_t i = 1; i < words.size(); ++i)
        texts.push_back(WinTextToHost(words[i]));
    std::vector<char*> arguments;
    for (std::string& text : texts)
        arguments.push_back(text.data());
    arguments.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addchdir_np(&actions, WinPathToHost(folder ? folder : u".").c_str());
    std::vector<ObjectPtr> redirected;
    if (startup && startup->dwFlags & STARTF_USESTDHANDLES)
        redirected = Redirect(*startup, actions);
    pid_t id = 0;
    const int error = WinSpawn(&id, arguments.data(), &actions);
    posix_spawn_file_actions_destroy(&actions);
    if (error == 0)
        return id;
    return FailWith(ErrorFromErrno(error));
}
}

int WinSpawn(pid_t* process, char* const* arguments, const posix_spawn_file_actions_t* actions)
{
    sigset_t ignored;
    sigemptyset(&ignored);
    sigaddset(&ignored, SIGPIPE);
    sigaddset(&ignored, SIGXFSZ);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setsigdefault(&attributes, &ignored);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
    const int error = posix_spawnp(process, arguments[0], actions, &attributes, arguments, environ);
    posix_spawnattr_destroy(&attributes);
    return error;
}

BOOL CreateProcessW(const WCHAR* application, WCHAR* commandLine, SECURITY_ATTRIBUTES*, SECURITY_ATTRIBUTES*, BOOL,
                    DWORD, void*, const WCHAR* folder, STARTUPINFOW* startup, PROCESS_INFORMATION* information)
{
    const pid_t id = StartProcess(application, commandLine ? commandLine : u"", folder, startup);
    if (id == 0)
        return FALSE;
    auto process = std::make_shared<ProcessObject>(id);
    if (!WatchProcess(process))
        return FALSE;
    *information = {HandleAdd(process), HandleAdd(process), static_cast<DWORD>(id), static_cast<DWORD>(id)};
    return TRUE;
}

UINT WinExec(const char* commandLine, UINT)
{
    constexpr UINT STARTED = 33;
    const pid_t id = StartProcess(nullptr, WinTextFromHost(commandLine), nullptr);
    if (id == 0)
        return GetLastError() == ERROR_FILE_NOT_FOUND ? ERROR_FILE_NOT_FOUND : 0;
    return WatchProcess(std::make_shared<ProcessObject>(id)) ? STARTED : 0;
}

HANDLE GetCurrentProcess()
{
    return INVALID_HANDLE_VALUE;
}

DWORD GetCurrentProcessId()
{
    return static_cast<DWORD>(getpid());
}

BOOL GetExitCodeProcess(HANDLE handle, DWORD* code)
{
    const auto process = HandleGet<ProcessObject>(handle);
    if (!process)
        return FALSE;
    std::lock_guard guard(g_kernelLock);
    *code = process->exitCode;
    return TRUE;
}

BOOL TerminateProcess(HANDLE handle, DWORD code)
{
    if (handle == GetCurrentProcess())
        _exit(static_cast<int>(code));
    const auto process = HandleGet<ProcessObject>(handle);
    if (!process)
        return FALSE;
    std::lock_guard guard(g_kernelLock);
    if (process->hasEnded)
        return FailWith(ERROR_ACCESS_DENIED);
    process->codeOfTermination = code;
    return kill(process->id, SIGKILL) == 0;
}

// A priority that was lowered could not be raised again here.
BOOL SetPriorityClass(HANDLE, DWORD)
{
    return TRUE;
}

DWORD SetThreadExecutionState(DWORD state)
{
    thread_local DWORD t_state = ES_CONTINUOUS;
    return std::exchange(t_state, state);
}

namespace
{
std::u16string ReadCommandLine()
{
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::u16string text;
    for (std::string word; std::getline(file, word, '\0');)
        text += (text.empty() ? u"" : u" ") + WinQuoteWord(WinTextFromHost(word));
    return text;
}

std::u16string& CommandLine()
{
    static std::u16string line = ReadCommandLine();
    return line;
}

// The value of the option, if the word has one with that name; it may be empty. Other options may stand before it, and more
// than one sign begin it: whatever the client would take for the value is found.
std::span<char> ValueOf(std::span<char> word, std::string_view name)
{
    const std::string_view text(word.data(), word.size());
    if (!text.starts_with('-') && !text.starts_with('/'))
        return {};
    const auto isSame = [](char a, char b) { return std::tolower(uint8_t(a)) == std::tolower(uint8_t(b)); };
    const std::string_view names = text.substr(0, text.find_first_of("=:"));
    const auto found = std::search(names.begin(), names.end(), name.begin(), name.end(), isSame);
    if (found == names.end())
        return {};
    const size_t start = static_cast<size_t>(found - names.begin()) + name.size();
    return word.subspan(start + (start == names.size() && start < text.size()));
}
}

const WCHAR* GetCommandLineW()
{
    return CommandLine().c_str();
}

void WinForgetOption(const char* name)
{
    const WinProcessTexts texts = WinFindProcessTexts();
    auto* const end = reinterpret_cast<char*>(texts.argumentsEnd);
    bool isValue = false;     // of the option before it
    for (auto* at = reinterpret_cast<char*>(texts.arguments); at < end;)
    {
        const std::span<char> word(at, strnlen(at, static_cast<size_t>(end - at)));
        const std::span<char> value = isValue ? word : ValueOf(word, name);
        isValue = !isValue && value.data() && value.empty() && word.back() != '=' && word.back() != ':';
        std::fill(value.begin(), value.end(), '*');
        at += word.size() + 1;
    }
    std::u16string& line = CommandLine();
    explicit_bzero(line.data(), line.size() * sizeof(char16_t));
    line = ReadCommandLine();
}
