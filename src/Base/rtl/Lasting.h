// A static object that is there before any code runs and is never destroyed, for what crash reports and other threads use
// at any time.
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
