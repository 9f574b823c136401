#include "Ui/Game/Shared/Window/GmFrameRows.h"

#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/Frame/Frame.h"

#include <algorithm>

namespace
{
bool IsBehind(FrameId a, FrameId b)
{
    return FrGetUserValue(a) > FrGetUserValue(b);
}
}

GmFrameRows::GmFrameRows(FrameId list, const FrClass& proc) : m_list(list), m_proc(proc)
{
}

GmFrameRows::~GmFrameRows()
{
    for (const FrameId row : FrGetChildren(m_list))
        if (!std::ranges::count(m_keys, FrGetChildId(row)))
            FrDestroy(row);
    FrSendMessage(m_list, CtlFrameListOrderMsg{IsBehind});
    FrSendMessage(m_list, CtlFrameListSortMsg{});
}

FrameId GmFrameRows::Add(uint32_t key)
{
    FrameId row = FrGetChild(m_list, key);
    if (!FrIsValid(row))
        row = CtlFrameListAddItem(m_list, {.id = key, .proc = &m_proc});
    FrSetUserValue(row, static_cast<uint32_t>(m_keys.size()));
    m_keys.push_back(key);
    return row;
}
