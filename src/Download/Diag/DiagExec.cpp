#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Download/Diag/DiagTests.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Os/OsPath.h"
#include "Win/File.h"
#include "Win/Kernel.h"
#include "Win/Lock.h"
#include "Win/System.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <utility>

namespace
{
constexpr size_t BLOCK_SIZE = 8192;

// A handle that closes itself, or earlier.
class System
{
public:
    System() = default;
    System(const System&) = delete;
    System& operator=(const System&) = delete;
    ~System() { Close(); }

    void Close()
    {
        if (m_handle)
            CloseHandle(std::exchange(m_handle, nullptr));
    }
    HANDLE* Out() { return &m_handle; }
    operator HANDLE() const { return m_handle; }

private:
    HANDLE m_handle = nullptr;
};

// The started program inherits one end. If it had the other one as well, its input would never end.
struct Pipe
{
    System read, write;

    bool Create(const System& ownEnd)
    {
        SECURITY_ATTRIBUTES inherited = {sizeof inherited, nullptr, TRUE};
        return CreatePipe(read.Out(), write.Out(), &inherited, 0) &&
               SetHandleInformation(ownEnd, HANDLE_FLAG_INHERIT, 0);
    }
};

// Another program that starts while the ends of this one are there would inherit them, too.
constinit WinLock s_starting;

// What the program writes to both of its outputs meets in one log.
struct Output
{
    DiagLog& log;
    std::mutex lock;

    void Append(const char* text, size_t size)
    {
        const std::lock_guard guard(lock);
        StrArrayPrintfA(log, "%.*s", static_cast<int>(size), text);
    }
};
struct Reader
{
    Output* output;
    HANDLE pipe;
};

// Lines are appended whole, so that those of the two outputs never mix.
uint32_t DiagPipeReader(ExeThreadRecord* record)
{
    const Reader& reader = *static_cast<const Reader*>(record->parameter);
    std::array<char, BLOCK_SIZE> block;
    size_t size = 0;
    DWORD count = 0;
    while (ReadFile(reader.pipe, block.data() + size, static_cast<DWORD>(block.size() - size), &count, nullptr))
    {
        // A zero would end the text.
        std::replace(block.begin() + static_cast<ptrdiff_t>(size), block.begin() + static_cast<ptrdiff_t>(size + count),
                     '\0', ' ');
        size += count;
        const auto end = block.begin() + static_cast<ptrdiff_t>(size);
        const auto last = std::find(std::reverse_iterator(end), block.rend(), '\n').base();
        size_t whole = static_cast<size_t>(last - block.begin());
        if (!whole && size == block.size())
            whole = size;
        reader.output->Append(block.data(), whole);
        std::copy(block.begin() + static_cast<ptrdiff_t>(whole), end, block.begin());
        size -= whole;
    }
    reader.output->Append(block.data(), size);
    return 0;
}
}

void DiagLogFailure(DiagLog& log, const char* function, uint32_t error)
{
    char reason[256] = {};
    FormatMessageA(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS, nullptr, error, 0, reason,
                   std::size(reason), nullptr);
    StrArrayPrintfA(log, "%s() failed %u\n%s", function, error, reason);
}

std::u16string DiagFindOfSystem(std::u16string_view commandLine)
{
    const std::u16string name(commandLine.substr(0, commandLine.find(u' ')));
    char16_t path[PATH_SIZE] = u"";
    ExpandEnvironmentStringsW((u"%SystemRoot%\\system32\\" + name + u".exe").c_str(), path, PATH_SIZE);
    return PathIsFile(path) ? path : u"";
}

void DiagExecCommand(const char16_t* commandLine, DiagLog& log, HANDLE cancel)
{
    StrArrayPrintfA(log, "*--> %S <--*\n", commandLine);
    Pipe input, output, errors;
    std::unique_lock starting(s_starting);
    if (!input.Create(input.write) || !output.Create(output.read) || !errors.Create(errors.read))
        return DiagLogFailure(log, "CreatePipe", GetLastError());

    STARTUPINFOW startup = {.cb = sizeof(startup),
                            .dwFlags = STARTF_USESTDHANDLES | STARTF_USESHOWWINDOW,
                            .wShowWindow = SW_HIDE,
                            .hStdInput = input.read,
                            .hStdOutput = output.write,
                            .hStdError = errors.write};
    std::u16string line = commandLine;
    const std::u16string program = DiagFindOfSystem(line);
    PROCESS_INFORMATION started = {};
    if (!CreateProcessW(program.empty() ? nullptr : program.c_str(), line.data(), nullptr, nullptr, TRUE,
                        NORMAL_PRIORITY_CLASS, nullptr, nullptr, &startup, &started))
        return DiagLogFailure(log, "Exec", GetLastError());
    System process, thread;
    *process.Out() = started.hProcess;
    *thread.Out() = started.hThread;

    // The pipes end with the process only once nobody else holds its ends. Its input is empty.
    input.read.Close();
    input.write.Close();
    output.write.Close();
    errors.write.Close();
    starting.unlock();

    // The log is the readers' until both have ended.
    Output lines{log, {}};
    Reader readers[] = {{&lines, output.read}, {&lines, errors.read}};
    System threads[2];
    for (size_t i = 0; i < 2; ++i)
        *threads[i].Out() = ExeThreadCreate(DiagPipeReader, &readers[i], u"Reader");

    const HANDLE ends[] = {process, cancel};
    const DWORD end = WaitForMultipleObjects(2, ends, FALSE, INFINITE);
    const bool hasEnded = end == WAIT_OBJECT_0;
    if (!hasEnded)
        TerminateProcess(process, 1);
    for (const System& reader : threads)
        if (reader)
            WaitForSingleObject(reader, INFINITE);

    DWORD code = 0;
    if (!hasEnded && end != WAIT_OBJECT_0 + 1)
        StrArrayPrintfA(log, "'%S' failed to end\n", commandLine);
    if (hasEnded && GetExitCodeProcess(process, &code) && code)
        StrArrayPrintfA(log, "'%S' exit code %d", commandLine, code);
}
