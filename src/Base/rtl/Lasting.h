// A static object that is never destroyed, for what other threads may still use while the process exits.
//
//     constinit Lasting<List<Job, &Job::link>> s_jobs;
//     s_jobs->Append(job);
#pragma once

template <typename T>
class Lasting
{
public:
    template <typename... Args>
    constexpr explicit Lasting(Args... args) : m_object(args...)
    {
    }
    constexpr ~Lasting() {}
    Lasting(const Lasting&) = delete;
    Lasting& operator=(const Lasting&) = delete;

    T& operator*() { return m_object; }
    T* operator->() { return &m_object; }

private:
    union
    {
        T m_object;
    };
};
