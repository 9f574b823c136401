// Whatever is refreshed before the next picture, however many events say that it shall: a server may send them by the
// thousand. GmPlain and GmFollower are so.
#pragma once

#include "Ui/Frame/FrMsg.h"

class GmLate : public CtlInstance
{
public:
    static const FrRows SHARED;

    void Later() { FrMsgSubscribe<FrUpdateMsg>(*this); }
    virtual void Refresh() = 0;

    void RefreshNow()
    {
        FrMsgUnsubscribe<FrUpdateMsg>(*this);
        Refresh();
    }
};

// Stands in the rows of each class that has SHARED of its own.
inline constexpr auto GM_LATE_ROW = FrHearWhile<FrUpdateMsg, &GmLate::RefreshNow>;
