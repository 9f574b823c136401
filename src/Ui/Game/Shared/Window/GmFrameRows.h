// Fills a list of frames (CtlFrameList.h) with what there is now:
//
//     GmFrameRows rows(Child(MEMBERS), MEMBER_PROC);
//     for (const PyCliRosterEntry& entry : roster)
//         FrSendMessage(rows.Add(KeyOf(entry)), MemberMsg{entry});
//
// Who was there already keeps the frame. Frames that weren't added end with the block, and the others stand in the order in
// which they were added.
#pragma once

#include "Ui/Frame/FrMsg.h"

#include <vector>

class GmFrameRows
{
public:
    GmFrameRows(FrameId list, const FrClass& proc);
    GmFrameRows(const GmFrameRows&) = delete;
    GmFrameRows& operator=(const GmFrameRows&) = delete;
    ~GmFrameRows();

    FrameId Add(uint32_t key);     // the frame's id in the list

private:
    FrameId m_list;
    const FrClass& m_proc;
    std::vector<uint32_t> m_keys;
};
