#include "Ui/GameControls/UiInterfaceState.h"

void UiInterfaceState::Init(uint32_t count)
{
    m_links.Clear();
    for (uint32_t i = 0; i < count; ++i)
        m_links.Add(Link());
    m_current = NONE;
}

void UiInterfaceState::InitAt(uint32_t count, int32_t start)
{
    Init(count);
    SetCurrent(start);
}

void UiInterfaceState::ClearLinks()
{
    for (Link& link : m_links)
        link = {};
}

void UiInterfaceState::SetCurrent(int32_t state)
{
    if (ED_CHECK(IsValid(state)))
        m_current = state;
}

int32_t UiInterfaceState::GetBackOf(int32_t state) const
{
    return ED_CHECK(IsValid(state)) ? m_links[state].back : NONE;
}

int32_t UiInterfaceState::GetNextOf(int32_t state) const
{
    return ED_CHECK(IsValid(state)) ? m_links[state].next : NONE;
}

void UiInterfaceState::SetBackOf(int32_t state, int32_t link)
{
    if (ED_CHECK(IsValid(state) && state != link))
        m_links[state].back = link;
}

void UiInterfaceState::SetNextOf(int32_t state, int32_t link)
{
    if (ED_CHECK(IsValid(state) && state != link))
        m_links[state].next = link;
}

bool UiInterfaceState::Enter(int32_t state)
{
    if (state == m_current || !ED_CHECK(IsValid(state) && IsValid(m_current)))
        return false;
    const int32_t next = GetNext();
    if (!ED_CHECK(next != state))     // it follows already: that is no detour
        return false;
    if (IsValid(next))
        m_links[next].back = state;
    m_links[state].next = next;
    m_current = state;
    return true;
}

int32_t UiInterfaceState::GoNext()
{
    SetCurrent(GetNext());
    return m_current;
}

int32_t UiInterfaceState::GoBack()
{
    const int32_t back = GetBack();
    if (ED_CHECK(IsValid(back)))
    {
        SetNextOf(back, m_current);
        m_current = back;
    }
    return m_current;
}
