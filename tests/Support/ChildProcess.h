// A process that runs a part of a test: one that is to crash, to be killed, or to end by itself.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <functional>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

// Killed with the object if it still runs then.
class ChildProcess
{
public:
    // A copy of this process runs the body and ends with its result, or with 1 when an expectation failed there. It has none
    // of the other threads, so the test must not have started any.
    explicit ChildProcess(const std::function<int()>& body)
    {
        m_id = Fork();
        if (m_id == 0)
        {
            const int result = body();
            _exit(result ? result : testing::Test::HasFailure());
        }
    }

    // Another program.
    explicit ChildProcess(std::vector<std::string> command)
    {
        std::vector<char*> words;
        for (std::string& word : command)
            words.push_back(word.data());
        words.push_back(nullptr);
        m_id = Fork();
        if (m_id == 0)
        {
            execv(words[0], words.data());
            _exit(127);
        }
    }

    ~ChildProcess() { Kill(); }
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    static constexpr int HANGS = -1;
    static constexpr int SIGNALLED = 256;     // and the signal's number

    // Its exit code, or one of the above.
    int Wait(std::chrono::seconds most = std::chrono::seconds(200))
    {
        const auto end = std::chrono::steady_clock::now() + most;
        while (std::chrono::steady_clock::now() < end)
        {
            int status = 0;
            if (waitpid(m_id, &status, WNOHANG) == m_id)
            {
                m_id = 0;
                return WIFEXITED(status) ? WEXITSTATUS(status) : SIGNALLED + WTERMSIG(status);
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        Kill();
        return HANGS;
    }

    bool HasEnded() const
    {
        siginfo_t state = {};
        return m_id == 0 ||
               (waitid(P_PID, static_cast<id_t>(m_id), &state, WEXITED | WNOHANG | WNOWAIT) == 0 && state.si_pid);
    }

    void Signal(int signal) const { kill(m_id, signal); }

    void Kill()
    {
        const pid_t id = std::exchange(m_id, 0);
        if (id == 0)
            return;
        kill(id, SIGKILL);
        waitpid(id, nullptr, 0);
    }

private:
    // The child also ends when the test is killed.
    static pid_t Fork()
    {
        const pid_t id = fork();
        if (id == 0)
            prctl(PR_SET_PDEATHSIG, SIGKILL);
        return id;
    }

    pid_t m_id;
};
