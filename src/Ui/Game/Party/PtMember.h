// Rows of the party's window: a member, and an invitation.
#pragma once

#include "Client/Party/PyCli.h"
#include "Ui/Frame/Frame.h"

extern const FrClass PtMemberProc;
FR_MESSAGE(64, PtMemberMsg, PyCliRosterEntry entry; bool isOwnParty;);     // also when something has changed
FR_MESSAGE(65, PtMemberDeselectMsg);
FR_MESSAGE(6, PtMemberChosen);

extern const FrClass PtInvitationProc;
FR_MESSAGE(64, PtInvitationMsg, PartyId party; bool isReceived;);
CodedText PtDescribeInvitation(const PtInvitationMsg& in);
