#include "Ui/Game/Shared/Window/GmPlain.h"

namespace
{
constexpr FrRow<GmPlain> ROWS[] = {
    FrOn<FrReadyMsg, &GmPlain::RefreshNow>,
    FrHearWhile<FrUpdateMsg, &GmPlain::RefreshNow>,
};
}

constinit const FrRows GmPlain::SHARED = ROWS;

void GmPlain::Later()
{
    FrMsgSubscribe<FrUpdateMsg>(*this);
}

void GmPlain::RefreshNow()
{
    FrMsgUnsubscribe<FrUpdateMsg>(*this);
    Refresh();
}
