// Where a player is among numbered steps, such as the pages of a form, and which step comes before and after each.
//
// It only keeps the numbers. Whoever holds it shows what belongs to the current state.
#pragma once

#include "Base/rtl/Array.h"

class UiInterfaceState
{
public:
    static constexpr int32_t NONE = -1;

    void Init(uint32_t count);
    void InitAt(uint32_t count, int32_t start);
    void ClearLinks();

    bool IsValid(int32_t state) const { return static_cast<uint32_t>(state) < m_links.Count(); }
    int32_t GetCurrent() const { return m_current; }
    void SetCurrent(int32_t state);

    int32_t GetBackOf(int32_t state) const;
    int32_t GetBack() const { return GetBackOf(m_current); }
    int32_t GetNextOf(int32_t state) const;
    int32_t GetNext() const { return GetNextOf(m_current); }
    void SetBackOf(int32_t state, int32_t link);
    void SetBack(int32_t link) { SetBackOf(m_current, link); }
    void SetNextOf(int32_t state, int32_t link);

    // A detour: the state takes the current one's place before the next. False when it is the current one.
    bool Enter(int32_t state);

    // They answer the new current state.
    int32_t GoNext();
    int32_t GoBack();     // from there, "next" returns to where it was

private:
    struct Link
    {
        int32_t back = NONE, next = NONE;
    };

    Array<Link> m_links;
    int32_t m_current = NONE;
};
