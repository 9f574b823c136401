// How far a long task has come, when its steps have steps of their own.
//
//     progress.Push(0.9f);     // what follows is nine tenths of the whole
//     ReadProps(progress);
//     progress.Pop();          // and now it is done
#pragma once

#include <functional>
#include <vector>

using MsProgressProc = std::function<void(float done)>;     // from 0 to 1

class MsProgress
{
public:
    explicit MsProgress(MsProgressProc notify = nullptr) : m_notify(std::move(notify)) {}

    // A step with that share of the step around it, from 0 to 1.
    void Push(float weight);
    void Pop();

    // How much of the current step is done, from 0 to 1, for those that have no steps of their own.
    void MoveTo(float done);

    // Tells it again, for long work that counts for nothing: whoever hears it may show that all is well.
    void Tell();

    // Back to the start, as after a first try that failed in some step.
    void Restart();

    float Done() const { return m_done; }

private:
    struct Range
    {
        float start, end;
    };

    MsProgressProc m_notify;
    float m_done = 0;
    float m_base = 0;     // where the next step begins
    std::vector<Range> m_ranges = {{0, 1}};
};
