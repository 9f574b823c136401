#include "Ui/Game/View/GmView.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Chat/CtChat.h"
#include "Client/Friend/Friend.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/AccountEvents.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/FriendEvents.h"
#include "Events/GuildEvents.h"
#include "Events/ItemEvents.h"
#include "Events/PartyEvents.h"
#include "Events/ShellEvents.h"
#include "Events/WindowEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/Game/Chat/GmChat.h"
#include "Ui/Game/Chat/GmPerson.h"
#include "Ui/Game/Notice/GmRefusal.h"
#include "Ui/Game/Party/GmHeroAdvice.h"
#include "Ui/Game/Party/GmPetCommander.h"
#include "Ui/Game/Party/PtMember.h"
#include "Ui/Game/Shared/Action/GmWalk.h"
#include "Ui/Game/Shared/Agent/GmHeroCommander.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/Game/View/GmParties.h"
#include "Ui/Game/View/GmScreen.h"
#include "Ui/Game/View/GmWindowTable.h"
#include "Ui/GameControls/UiAccountFeatureHelpers.h"
#include "Ui/GameControls/UiIcon.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>

namespace
{
class GmView : public GmLate
{
public:
    void Create()
    {
        CtNameListEnable();
        SetParty();     // as it was told while the map was loaded
        if (MsCliGetInstanceKind() == InstanceKind::TOWN)
            CountInvitations();
        AdviseAll();
        if (IsOwnDead())
            GmScreenShowDeath(true);
    }
    void End()
    {
        CtNameListDisable();
        if (IsOwnDead())
            GmScreenShowDeath(false);
        if (!MsCliIsObserving())
            UiPlaySound(ROSE);
        UiIconForgetItems();
        GamePost(LeaveWanted{false, false});     // whether to another map or out of the game, nobody has to ask for it
    }

    // --- Windows that servers and other windows open ---
    template <GmWindow WINDOW, typename Event>
    void Open(const Event& in)
    {
        GmWindowOpen(WINDOW, in);
    }
    template <GmWindow WINDOW>
    void OpenPlain()
    {
        GmWindowOpen(WINDOW);
    }

    // --- Skills ---
    void ShowDeck(const DeckBuilderWanted& in)
    {
        const FrameId open = GmWindowFind(GmWindow::DECK_BUILDER);
        if (!FrIsValid(open))
            GmWindowOpen(GmWindow::DECK_BUILDER, AgentId{in.agent});
        else if (GamePost(DeckBuilderAsked{}).agent == in.agent)
            GmWindowClose(GmWindow::DECK_BUILDER);
        else
            FrSendMessage(open, GmAgentMsg{in.agent});
    }
    // Beginners learn where their first points go.
    void ShowDeckAtLevel2(const PointCounterChanged& in)
    {
        constexpr MapId TRAINING{212};
        if (in.counter != COUNTER_LEVEL || CharCliGetPointCounter(COUNTER_LEVEL) != 2 ||
            MsCliGetMapFlags() & MISSION_HAS_MATCHES || MsCliGetMapId() == TRAINING)
            return;
        FrSendMessage(GmWindowOpen(GmWindow::DECK_BUILDER), GmAgentMsg{CharCliPlayerGetAgent()});
        FrActivate(GmWindowFind(GmWindow::ANNOUNCEMENT));     // often of the mission that has just brought the level
    }
    void OpenTome(const SkillTomeShown& in)
    {
        GmWindowClose(GmWindow::SKILL_TOME);
        if (ItCliItemExists(in.item))
            FrSetLabel(GmWindowOpen(GmWindow::SKILL_TOME, in), ItCliItemGetName(in.item, 0));
    }

    // In towns a skill that is dragged out of a bar onto the world is taken off it.
    void TakeSkill(FrDragOverMsg& in)
    {
        const auto* dragged = in.As<GmDragSkill>();
        if (dragged && dragged->slot != GmDragSkill::NO_SLOT && MsCliGetInstanceKind() == InstanceKind::TOWN)
            in.answer = GM_DRAG_TAKEN;
    }

    // --- The own character ---
    void Die()
    {
        constexpr FileId DIED{265625};
        if (MsCliIsObserving())
            return;
        GmScreenShowDeath(true);
        UiPlaySound(DIED);
    }
    void Rise()
    {
        GmWalkSuspend();     // a key that is held leads on at once
        GmWalkResume();
        if (MsCliIsObserving())
            return;
        GmScreenShowDeath(false);
        UiPlaySound(ROSE);
    }
    void Stop() { GmWalkSuspend(); }
    void GoOn(const SkillPendingChanged& in)
    {
        if (!in.isPending && CharCliOwnStoppedInVain())
            GmWalkResume();
    }
    void AllowLeaving() { GamePost(LeaveConfirmed{true}); }

    // --- Items ---
    template <typename Event>
    void RenewIcon(const Event& in)
    {
        UiIconItemChanged(in.item);
    }
    template <typename Event>
    void DropIcon(const Event& in)
    {
        UiIconItemForget(in.item);
    }
    void ShowBag(const BagAdded& in)
    {
        constexpr PrFlag SHOWN[] = {PR_FLAG_ITEM_KIND_NOTICE_0, PR_FLAG_ITEM_KIND_NOTICE_1, PR_FLAG_ITEM_KIND_NOTICE_2,
                                    PR_FLAG_ITEM_KIND_NOTICE_3, PR_FLAG_ITEM_KIND_NOTICE_4};     // where goods are sold
        if (in.position < std::size(SHOWN))
            PrSetFlag(SHOWN[in.position], true);
    }
    void ShowEffect(const ScreenEffectWanted& in) { GmScreenShowPreset(in.preset, in.strength); }

    // --- Lines ---
    void Hear(const ChatLine& in)
    {
        if (in.channel == CHAT_ERROR && in.text)
            ShowRefusal(CodedText(in.text));
    }
    void FadeRefusal(const FrTimerMsg& in)
    {
        if (in.timer != REFUSAL_TIMER)
            return;
        if (m_isServerSilent)     // what this was for, or what stands there once more
            CtlTextSetText(Child(uint32_t(GmChild::ERROR_TEXT)), TEXT_SERVER_IS_SILENT);
        else
            FrFade(Child(uint32_t(GmChild::ERROR_TEXT)), FR_FADE_DESTROY, 1, 0, REFUSAL_SECONDS);
    }
    // Nothing moves, and nothing that the player asks for is answered: why stands there for as long.
    void HearSilence(const ServerSilence& in)
    {
        if (std::exchange(m_isServerSilent, in.isSilent) == in.isSilent)
            return;
        if (in.isSilent)
            ShowRefusal(TEXT_SERVER_IS_SILENT);
        else
            FrTimerSet(Frame(), REFUSAL_TIMER, 0);
    }
    void HearInvitation(const GuildInvitationAdded& in);
    void HearPartyInvitation(const PartyInvited& in)
    {
        CommCliShowText(CHAT_GAME, PtDescribeInvitation({in.party, true}));
    }
    static void CountInvitations();
    void HearFeature(const FeatureChanged& in);
    void Whisper(const WhisperWanted& in) { FrSendMessage(Child(uint32_t(GmChild::CHAT)), GmChatWhisperMsg{in.name}); }
    void HearFriend(const FriendChanged& in);
    void LoseFriend() { GmPersonForgetStrangers(); }
    void HearMember(const GuildMemberChanged& in);
    void Update(const FrTickMsg& in) { GmPersonUpdate(in.seconds); }

    // --- The party ---
    void SetParty()
    {
        if (MsCliIsObserving())
            return;
        SyncHeroes();
        Later();
    }
    void Refresh() override     // each player is looked for among all friends
    {
        for (const PyCliPlayer& player : PyCliPartyGetPlayers({}))
            Meet(player.player);
    }
    void AddPlayer(const PartyPlayerAdded& in)
    {
        if (in.party == PartyId{})
            Meet(in.player->player);
    }
    void AddHero(const PartyHeroAdded& in)
    {
        if (in.party == PartyId{} && in.hero->owner == MsCliGetPlayerNumber())
            GmHeroCommanderSync();
    }
    void RemoveHero(const PartyHeroRemoved& in)
    {
        if (in.party != PartyId{} || in.player != MsCliGetPlayerNumber())
            return;
        GamePost(CommanderClose{in.hero});
        GmHeroCommanderSync();
    }

    // --- Heroes and pets ---
    void OpenCommander(const CommanderOpen& in)
    {
        const std::optional<uint32_t> slot = GmHeroCommanderFindSlot(in.hero);
        const HeroData* data = CharCliHeroFind(in.hero);
        if (!slot || !data || data->agent == AgentId{})
            return;
        const AgentId agent = data->agent;
        if (const FrameId window = GmWindowOpen(CommanderOf(*slot)); FrIsValid(window))
            FrSendMessage(window, GmAgentMsg{agent});
    }
    void CloseCommander(const CommanderClose& in)
    {
        if (const std::optional<uint32_t> slot = GmHeroCommanderFindSlot(in.hero))
            GmWindowClose(CommanderOf(*slot));
    }
    void ToggleCommander(const CommanderToggle& in)
    {
        const std::optional<uint32_t> slot = GmHeroCommanderFindSlot(in.hero);
        if (slot && FrIsValid(GmWindowFind(CommanderOf(*slot))))
            CloseCommander({in.hero});
        else
            OpenCommander({in.hero});
    }
    void OpenPet(const PetCommanderOpen& in);
    void ClosePet(const PetCommanderClose& in)
    {
        for (uint32_t i = uint32_t(GmWindow::PET_COMMANDER); i < uint32_t(GmWindow::PVP_ITEM_CREATE); ++i)
            if (const FrameId window = GmWindowFind(GmWindow(i));
                FrIsValid(window) && FrSendMessage(window, GmPetCommanderGetMsg{}).pet == in.pet)
                GmWindowClose(GmWindow(i));
    }
    void TogglePet(const PetCommanderToggle& in)
    {
        if (GamePost(IsPetCommanderOpen{.pet = in.pet}).answer)
            ClosePet({in.pet});
        else
            OpenPet({in.pet});
    }
    void ChangeHeroMode(const HeroModeChanged& in);
    void Advise(const HeroActivated& in) { GmHeroAdvise(*in.hero); }

    // --- Templates ---
    void CloseTemplates(const TemplateClose& in)
    {
        if (in.kind < TEMPLATE_WINDOWS)
            GmWindowClose(TemplatesOf(in.kind));
    }
    void TellTemplates(IsTemplateOpen& in)
    {
        in.answer |= in.kind < TEMPLATE_WINDOWS && FrIsValid(GmWindowFind(TemplatesOf(in.kind)));
    }
    void LoadTemplate(const TemplateLoadWanted& in)
    {
        const GmWindow window = in.isEquipment ? GmWindow::TEMPLATE_LOAD_EQUIPMENT : GmWindow::TEMPLATE_LOAD_SKILLS;
        if (MsCliGetInstanceKind() != InstanceKind::FIELD)
            OpenTemplates(window, in);
    }
    void SaveTemplate(const TemplateSaveWanted& in)
    {
        const GmWindow window = in.isEquipment ? GmWindow::TEMPLATE_SAVE_EQUIPMENT : GmWindow::TEMPLATE_SAVE_SKILLS;
        OpenTemplates(window, in);
    }
    void ShowTemplateCode(const TemplateCodeWanted& in)
    {
        GmWindowOpen(in.isEquipment ? GmWindow::TEMPLATE_CODE_EQUIPMENT : GmWindow::TEMPLATE_CODE_SKILLS, in);
    }

private:
    // An open one keeps what is written in it, for whoever is wanted now.
    template <typename Wanted>
    static void OpenTemplates(GmWindow window, const Wanted& in)
    {
        const FrameId open = GmWindowFind(window);
        if (!FrIsValid(open))
            return (void)GmWindowOpen(window, in);
        FrSendMessage(open, GmAgentMsg{in.agent});
        FrActivate(open);
    }

    static constexpr FileId ROSE{265626};
    static constexpr uint32_t REFUSAL_TIMER = 0, TEMPLATE_WINDOWS = 7;
    static constexpr float REFUSAL_SECONDS = 1.5f;
    bool m_isServerSilent = false;

    static bool IsOwnDead() { return AvCharGetFlags(CharCliPlayerGetAgent()) & CHAR_DEAD; }
    static GmWindow CommanderOf(uint32_t slot) { return GmWindow(uint32_t(GmWindow::AGENT_COMMANDER) + slot); }
    static GmWindow TemplatesOf(uint32_t kind) { return GmWindow(uint32_t(GmWindow::TEMPLATE_CODE_EQUIPMENT) + kind); }

    void ShowRefusal(CodedText text);
    void SyncHeroes();
    void AdviseAll();

    // Players find those whom they met in their list later.
    static void Meet(PlayerId player)
    {
        if (player != MsCliGetPlayerNumber())
            FriendListAddPlayer(player, FriendKind::MET);
    }
};

// Why something can't be done, in the middle of the screen.
void GmView::ShowRefusal(CodedText text)
{
    constexpr FileId REFUSED{230194};
    FrDestroy(Child(uint32_t(GmChild::ERROR_TEXT)));
    FrTimerKill(Frame(), REFUSAL_TIMER);
    const FrameId line = FrCreate(Frame(), {.id = uint32_t(GmChild::ERROR_TEXT),
                                            .proc = &GmRefusalProc,
                                            .style = FR_STYLE_WINDOW | CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE,
                                            .parameter = text,
                                            .name = u"TxtError"});
    FrIgnoreMouse(line);
    FrSetDrawOrder(line, 1);
    FrTimerSet(Frame(), REFUSAL_TIMER, REFUSAL_SECONDS);
    UiPlaySound(REFUSED);
    FrFormApply(Frame(), u"GmView-Popup");
}

// The guild's window has the answers, but for guests.
void TellHowToAnswer()
{
    CommCliShowText(CHAT_GAME, {TEXT_GUILD_INVITATION_HELP, Str1(TEXT_GUILD_2)});
}

void GmView::HearInvitation(const GuildInvitationAdded& in)
{
    const GuCliInvitation& invitation = *in.invitation;
    const auto inviter = Lit1(invitation.inviter.c_str());
    const auto guild = Lit2(invitation.name.c_str());
    switch (invitation.kind)
    {
    case GuildInvitationKind::ALLIANCE:
        CommCliShowText(CHAT_GAME, {TEXT_ALLIANCE_INVITATION, Lit1(invitation.name.c_str())});
        break;
    case GuildInvitationKind::OTHER:
        return CommCliShowText(CHAT_GAME, {TEXT_GUEST_INVITATION, inviter, guild});
    case GuildInvitationKind::MEMBER:
        CommCliShowText(CHAT_GAME, {TEXT_GUILD_INVITATION, inviter, guild});
        break;
    }
    TellHowToAnswer();
}

// What waits for the player since before.
void GmView::CountInvitations()
{
    const auto tell = [](GuildInvitationKind kind, auto text)
    {
        if (const uint32_t count = GuCliInviteGetCount(kind))
            CommCliShowText(CHAT_GAME, {text, Num1(count)});
    };
    tell(GuildInvitationKind::MEMBER, TEXT_GUILD_INVITATIONS);
    tell(GuildInvitationKind::ALLIANCE, TEXT_ALLIANCE_INVITATIONS);
    tell(GuildInvitationKind::OTHER, TEXT_GUEST_INVITATIONS);
    if (GuCliInviteGetCount(GuildInvitationKind::MEMBER) || GuCliInviteGetCount(GuildInvitationKind::ALLIANCE))
        TellHowToAnswer();
}

void GmView::HearFeature(const FeatureChanged& in)
{
    const uint32_t kind = UiAccountFeatureKind(in.feature);
    if (kind >= UI_ACCOUNT_FEATURE_KINDS)
        return;
    if (const uint32_t count = UiAccountFeatureCount(kind))
        CommCliShowText(CHAT_GAME, {TEXT_UNLOCKED_COUNT, Num1(count), Str1(UiAccountFeatureTextId(kind))});
}

void GmView::HearFriend(const FriendChanged& in)
{
    const FriendEntry& entry = *in.entry;
    const auto before = FriendStatus(in.oldStatus);
    if (entry.kind != FriendKind::FRIEND)
        return LoseFriend();
    if (before == FriendStatus::OFFLINE && entry.status != FriendStatus::OFFLINE)
        GmPersonSetOtherName(GmPersonNews::IS_HERE, entry.character, entry.name);
    else if (before != FriendStatus::OFFLINE && before != FriendStatus::UNKNOWN &&
             entry.status == FriendStatus::OFFLINE)
        GmPersonSetOtherName(GmPersonNews::HAS_GONE, entry.character, entry.name);
}

void GmView::HearMember(const GuildMemberChanged& in)
{
    const std::u16string_view own = GuCliGetPlayerName() ? GuCliGetPlayerName() : u"";
    uint32_t cursor = 0;
    while (const GuCliMember* member = GuCliMemberNext(cursor))
        if (member->name == in.name && member->displayName != own && member->isHere != in.isHere)
            return GmPersonSetThirdName(member->isHere ? GmPersonNews::IS_HERE : GmPersonNews::HAS_GONE,
                                        member->displayName.c_str(), member->name.c_str());
}

// --- Heroes and pets ---

// Windows that were open on the map before are open again. Those that still are stay behind what lies over them.
void GmView::SyncHeroes()
{
    GmHeroCommanderSync();
    for (uint32_t slot = 0; slot < GmContextGet().commanders.size(); ++slot)
        if (const HeroData* hero = CharCliHeroFind(GmHeroCommanderGetBySlot(slot));
            hero && PrIsWindowVisible(GmWindowGetRow(CommanderOf(slot)).place) &&
            !GamePost(IsCommanderOpen{.agent = hero->agent}).answer)
            OpenCommander({hero->hero});
}

void GmView::AdviseAll()
{
    for (const HeroActive& hero : CharCliHeroEnumActive())
    {
        GmHeroAdvise(hero);
        if (MsCliGetInstanceKind() == InstanceKind::FIELD)
            GmHeroAdviseInField(hero);
    }
}

void GmView::OpenPet(const PetCommanderOpen& in)
{
    const PetData* pet = CharCliPetFind(in.pet);
    if (!pet)
        return;
    const AgentId agent = pet->pet;
    if (pet->owner == CharCliPlayerGetAgent())
        GmWindowOpen(GmWindow::PET_COMMANDER, agent);
    else if (const HeroActive* owner = CharCliHeroFindByAgent(pet->owner))
        if (const std::optional<uint32_t> slot = GmHeroCommanderFindSlot(owner->hero))
            GmWindowOpen(GmWindow(uint32_t(GmWindow::PET_COMMANDER_HERO) + *slot), agent);
}

void GmView::ChangeHeroMode(const HeroModeChanged& in)
{
    constexpr TextId MODES[] = {TEXT_HERO_SAYS_FIGHT, TEXT_HERO_SAYS_GUARD, TEXT_HERO_SAYS_AVOID};
    if (in.hero->mode < std::size(MODES))
        CommCliShowText(CHAT_PARTY,
                        {TEXT_CHAT_LINE, Str1(CharCliAgentGetName(in.hero->agent)), Str2(MODES[in.hero->mode])});
}

template <typename Event, GmWindow WINDOW>
constexpr FrRow<GmView> OPENS = FrHear<Event, &GmView::Open<WINDOW, Event>>;

constexpr FrRow<GmView> ROWS[] = {
    FrOn<FrCreateMsg, &GmView::Create>,
    FrOn<FrDestroyMsg, &GmView::End>,
    FrOn<FrTimerMsg, &GmView::FadeRefusal>,
    // the own character
    FrHear<OwnDied, &GmView::Die>,
    FrHear<OwnRose, &GmView::Rise>,
    FrHear<OwnStopped, &GmView::Stop>,
    FrHear<SkillPendingChanged, &GmView::GoOn>,
    FrHear<ScreenEffectWanted, &GmView::ShowEffect>,
    FrHear<LeaveAllowed, &GmView::AllowLeaving>,
    // items
    FrHear<ItemChanged, &GmView::RenewIcon<ItemChanged>>,
    FrHear<ItemFilesArrived, &GmView::RenewIcon<ItemFilesArrived>>,
    FrHear<ItemLeft, &GmView::DropIcon<ItemLeft>>,
    FrHear<CreationItemRemoved, &GmView::DropIcon<CreationItemRemoved>>,
    FrHear<BagAdded, &GmView::ShowBag>,
    // skills
    FrHear<DeckBuilderWanted, &GmView::ShowDeck>,
    FrHear<PointCounterChanged, &GmView::ShowDeckAtLevel2>,
    FrHear<SkillTomeShown, &GmView::OpenTome>,
    FrOn<FrDragOverMsg, &GmView::TakeSkill>,
    // lines
    FrHear<ChatLine, &GmView::Hear>,
    FrHear<GuildInvitationAdded, &GmView::HearInvitation>,
    FrHear<PartyInvited, &GmView::HearPartyInvitation>,
    FrHear<FeatureChanged, &GmView::HearFeature>,
    FrHear<WhisperWanted, &GmView::Whisper>,
    FrHear<FriendChanged, &GmView::HearFriend>,
    FrHear<FriendRemoved, &GmView::LoseFriend>,
    FrHear<GuildMemberChanged, &GmView::HearMember>,
    FrHear<ServerSilence, &GmView::HearSilence>,
    FrHear<FrTickMsg, &GmView::Update>,
    // the party
    FrHear<OwnPartySet, &GmView::SetParty>,
    FrHear<PartyPlayerAdded, &GmView::AddPlayer>,
    FrHear<PartyHeroAdded, &GmView::AddHero>,
    FrHear<PartyHeroRemoved, &GmView::RemoveHero>,
    // heroes and pets
    FrHear<CommanderOpen, &GmView::OpenCommander>,
    FrHear<CommanderClose, &GmView::CloseCommander>,
    FrHear<CommanderToggle, &GmView::ToggleCommander>,
    FrHear<PetCommanderOpen, &GmView::OpenPet>,
    FrHear<PetCommanderClose, &GmView::ClosePet>,
    FrHear<PetCommanderToggle, &GmView::TogglePet>,
    FrHear<HeroModeChanged, &GmView::ChangeHeroMode>,
    FrHear<HeroActivated, &GmView::Advise>,
    // templates
    FrHear<TemplateClose, &GmView::CloseTemplates>,
    FrHear<IsTemplateOpen, &GmView::TellTemplates>,
    FrHear<TemplateLoadWanted, &GmView::LoadTemplate>,
    FrHear<TemplateSaveWanted, &GmView::SaveTemplate>,
    FrHear<TemplateCodeWanted, &GmView::ShowTemplateCode>,
    OPENS<TemplatesWanted, GmWindow::TEMPLATE_MANAGE>,
    // other windows
    OPENS<Announcement, GmWindow::ANNOUNCEMENT>,
    OPENS<StorageOpened, GmWindow::INVENTORY_ACCOUNT>,
    OPENS<TournamentsOpened, GmWindow::AUTO_TOURNAMENT>,
    OPENS<FeatBoardOpened, GmWindow::FEAT_BOARD>,
    OPENS<SkillCaptureOffered, GmWindow::SKILL_CAPTURE>,
    OPENS<VoteAsked, GmWindow::VOTE>,
    OPENS<DyeWanted, GmWindow::DYE>,
    FrHear<HairStyleOpened, &GmView::OpenPlain<GmWindow::HAIR_STYLE>>,
    FrHear<MercenariesOpened, &GmView::OpenPlain<GmWindow::MERCENARY_ROSTER>>,
    FrHear<HelpWanted, &GmView::OpenPlain<GmWindow::HELP_GUIDE>>,
};
}

constinit const FrClass GmViewProc = {
    .rows = ROWS, .base = &GmPartiesProc, .open = UiIconOverlayCreate, .close = UiIconShutdown};
