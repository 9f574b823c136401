#include "Ui/Game/View/GmSounds.h"

#include "Events/CharEvents.h"
#include "Events/ItemEvents.h"
#include "Events/PartyEvents.h"
#include "Ui/Game/View/GmView.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>

namespace
{
enum File : uint32_t
{
    NEW_QUEST = 410272,
    GOAL_DONE,
    QUEST_DONE,
    SKILL_LEARNT,
    PAID,
    PARTY_ASKED,
    PARTY_GREW,
    PARTY_SHRANK,
    OTHER_WEAPONS = 410284
};

class Sounds : public CtlInstance
{
public:
    // Once, also when news come by the dozen.
    template <File FILE>
    void Play()
    {
        UiPlaySound(FileId{FILE}, true);
    }
    // What is found has a sound of its own.
    void Pay()
    {
        constexpr GmWindow PURSES[] = {GmWindow::VENDOR, GmWindow::MERCHANT, GmWindow::INVENTORY_ACCOUNT};
        if (std::ranges::any_of(PURSES, [](GmWindow window) { return FrIsValid(GmWindowFind(window)); }))
            Play<PAID>();
    }
    // Servers may describe both parties anew as one, rather than add the others.
    void Unite(const PartyInvitationEnded& in)
    {
        if (in.end == PartyInvitationEnd::SENT_ACCEPTED || in.end == PartyInvitationEnd::RECEIVED_ACCEPTED)
            Play<PARTY_GREW>();
    }
    // Whoever is busy in some window hears that the others have pressed "Enter".
    void CallParty(const PartyModeChanged& in)
    {
        if (in.isActive)
            Play<PARTY_ASKED>();
    }
};

constexpr FrRow<Sounds> ROWS[] = {
    FrHear<QuestAdded, &Sounds::Play<NEW_QUEST>>,
    FrHear<ObjectiveCompleted, &Sounds::Play<GOAL_DONE>>,
    FrHear<QuestRewarded, &Sounds::Play<QUEST_DONE>>,
    FrHear<MissionRewarded, &Sounds::Play<QUEST_DONE>>,
    FrHear<SkillLearnt, &Sounds::Play<SKILL_LEARNT>>,
    FrHear<GoldChanged, &Sounds::Pay>,
    FrHear<PartyInvited, &Sounds::Play<PARTY_ASKED>>,
    FrHear<PartyInvitationEnded, &Sounds::Unite>,
    FrHear<PartyModeChanged, &Sounds::CallParty>,
    FrHear<PartyPlayerAdded, &Sounds::Play<PARTY_GREW>>,
    FrHear<PartyHenchmanAdded, &Sounds::Play<PARTY_GREW>>,
    FrHear<PartyHeroAdded, &Sounds::Play<PARTY_GREW>>,
    FrHear<PartyPlayerRemoved, &Sounds::Play<PARTY_SHRANK>>,
    FrHear<PartyHenchmanRemoved, &Sounds::Play<PARTY_SHRANK>>,
    FrHear<PartyHeroRemoved, &Sounds::Play<PARTY_SHRANK>>,
    FrHear<WeaponSetActivated, &Sounds::Play<OTHER_WEAPONS>>,
};
}

constinit const FrClass GmSoundsProc = {.rows = ROWS};
