#include "Ui/Game/View/GmPopups.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AccountEvents.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/CinematicEvents.h"
#include "Events/GuildEvents.h"
#include "Events/MissionEvents.h"
#include "Events/WindowEvents.h"
#include "Messages/ChatChannel.h"
#include "Text/Const/ConstChapter.h"
#include "Text/TextNames.h"
#include "Ui/Game/Match/GmMatch.h"
#include "Ui/Game/Menu/Credits.h"
#include "Ui/Game/Mission/GmMissionStatus.h"
#include "Ui/Game/Notice/GmAgentSpeech.h"
#include "Ui/Game/Notice/GmHint.h"
#include "Ui/Game/Notice/GmNoticeBlurb.h"
#include "Ui/Game/Notice/GmNotifyText.h"
#include "Ui/Game/Notice/GmUnlockBlurb.h"
#include "Ui/Game/Scene/GmCinematicEffects.h"
#include "Ui/Game/Scene/GmLabel.h"
#include "Ui/Game/Scene/GmOverlay.h"
#include "Ui/Game/Scene/GmQuestComplete.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/Game/Skill/GmSkPlace.h"
#include "Ui/Game/Vendor/VnFrame.h"
#include "Ui/Game/View/GmItems.h"
#include "Ui/Game/View/GmWindows.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiFrameQueue.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{
// Those that wait for a quiet moment, or have only just begun: perhaps the next map has it.
struct Credits
{
    GcBlock character;
    uint32_t chapter;
};
std::optional<Credits> s_credits;

// Who has just learnt a skill is asked where to put it: a trainer's window, which is larger, would hide that question.
class BehindQuestion : public CtlInstance
{
public:
    void Create() { Activate({true}); }
    FrFlow Activate(const FrActivateMsg& in)
    {
        const FrameId question = GmWindowFind(GmWindow::SKILL_PLACE);
        if (!in.isActive || !FrIsValid(question) || FrIsDestroying(question))
            return FrFlow::GO_ON;
        FrActivate(question);
        return FrFlow::STOP;
    }
};
constexpr FrRow<BehindQuestion> BEHIND_ROWS[] = {
    FrOn<FrCreateMsg, &BehindQuestion::Create>,
    FrOn<FrActivateMsg, &BehindQuestion::Activate>,
};
constinit const FrClass BEHIND_QUESTION = {.rows = BEHIND_ROWS};

class GmPopups : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);

    // --- Talks ---

    void Talk(const Conversation& in)
    {
        if (!in.text || !*in.text)
            return GmWindowClose(GmWindow::NPC_INTERACT);
        GmWindowClosePersons();
        m_person = in.agent;
        const FrameId window = GmWindowOpen(GmWindow::NPC_INTERACT, in);
        if (FrIsValid(window) && StandsRight(in.agent))
            FrFormApplyTo(window, u"GmView-Talk-Left");     // or it would cover whoever speaks
    }
    void OfferSkill(const SkillTested& in)
    {
        GmWindowClosePersons();
        m_person = in.agent;
        FrSendMessage(GmWindowFind(GmWindow::SKILL_PLACE), GmSkPlaceOutdatedMsg{});
        GmWindowOpen(GmWindow::SKILL_PLACE, in);
    }
    // A merchant who shows more keeps his window, unless that is too small.
    void Deal(const VendorShown& in)
    {
        const bool isLarge = VnIsLarge(in.kind);
        const GmWindow window = VnIsSmall(in.kind) ? GmWindow::MERCHANT : GmWindow::VENDOR;
        if (in.isNew)
        {
            GmWindowClose(GmWindow::VENDOR);
            GmWindowClosePersons();
            m_person = in.agent;
        }
        FrameId frame = GmWindowFind(window);
        if (!FrIsValid(frame) || (isLarge && !FrGetUserValue(frame)))
        {
            GmWindowClose(window);
            frame = GmWindowOpen(window);
            if (!FrIsValid(frame))
                return;
            FrHandlerPush(frame, &BEHIND_QUESTION);
            FrSetUserValue(frame, isLarge);
            FrSetLabel(frame, AvAgentIsValid(in.agent) ? CharCliAgentGetName(in.agent) : TEXT_UNNAMED);
            if (isLarge)     // it isn't placed as the player likes a merchant's
            {
                FrFormApplyTo(frame, u"GmView-Vendor-Large");
                FrSetPlacementRecord(frame, {.anchors = FR_ANCHOR_DEFAULT});
                FrHandlerSetFlags(frame, &UiCtlDlgProc, UI_CTL_DLG_KEEPS_STILL);
            }
        }
        FrSendMessage(frame, VnShowMsg{&in});
    }
    // Whoever walks away from somebody no longer talks to him.
    void Stop()
    {
        if (AvSelectGetTarget() != m_person)
            GmWindowClosePersons();
    }
    // Nothing that the dead say there would be heard.
    void Die()
    {
        GmWindowClosePersons();
        GmWindowClose(GmWindow::VENDOR);
    }

    // --- Scenes ---

    void BeginScene()
    {
        m_isOpening = false;
        m_banner.reset();
        ShowAll(false);
        GmLabelFinishAll();
    }
    void EndScene()
    {
        ShowAll(true);
        ShowMapName();
    }
    void Enable(const FrEnableMsg& in)
    {
        if (!in.isEnabled)
            return;
        m_isHidden = false;
        ShowMapName();
        ShowNewMissions();
    }
    void NameGuild()
    {
        m_waitsForGuild = false;
        ShowMapName();
    }
    // Of those that come before the next picture only the last would be seen.
    void AwaitBanner(const ScreenLine& in)
    {
        const auto copy = [](const char16_t* text) { return std::u16string(text ? text : u""); };
        m_banner = {copy(in.title), copy(in.text), in.kind != 0, in.hold, in.color};
        FrMsgSubscribe<FrUpdateMsg>(*this);
    }
    void ShowBanner()
    {
        FrMsgUnsubscribe<FrUpdateMsg>(*this);
        const auto coded = [](const std::u16string& text) { return CodedText(text.empty() ? nullptr : text.c_str()); };
        if (const std::optional<Banner> banner = std::exchange(m_banner, {}))
            GmLabelCreate(Frame(), uint32_t(GmChild::BANNER),
                          {coded(banner->title), coded(banner->text), banner->isSmall, banner->hold, banner->color});
    }

    // --- Notices, each of which waits in its queue ---

    void Notify(const NoticeLine& in) { AddNotice(0, in); }
    void TellQuest(const QuestAdded& in)
    {
        if (const CodedText text = CharCliQuestGetText(in.quest).text; text && *text)
            AddNotice(IdNumber(in.quest), {CodedText(TEXT_NEW_QUEST, Str1(text))});
    }
    void ForgetQuest(const QuestRemoved& in)
    {
        FrSendMessage(Child(GmChild::NOTICE), UiFrameQueueCloseMsg{IdNumber(in.quest)});
    }
    void ShowHint(HintWanted& in)
    {
        in.isTaken = true;
        const FrameId queue = Child(GmChild::HINT);
        if (!GmViewIsHidden(GmChild::HINT, GmHiddenBy::PLACEMENT) &&
            !FrIsValid(FrSendMessage(queue, UiFrameQueueGetMsg{in.id}).frame))
            UiFrameQueueAdd(queue, {.id = in.id, .proc = &GmHintProc, .parameter = in});
    }
    // Where the player has hidden such notices, the chat has the line.
    void HearPerson(const NpcSpeech& in)
    {
        const GmChild queue = in.placement ? GmChild::SPEECH : GmChild::SPEECH_2;
        if (!in.text || !*in.text)
            return;
        if (!GmViewIsHidden(queue, GmHiddenBy::PLACEMENT) && FrIsValid(Child(queue)))
            UiFrameQueueAdd(Child(queue), {.id = IdNumber(in.agent),
                                           .proc = &GmAgentSpeechProc,
                                           .style = in.placement ? 0 : GM_AGENT_SPEECH_RIGHT,
                                           .parameter = in});
        else
            GamePost(SpeakerLine{.channel = CHAT_PARTY, .text = in.text, .name = in.name, .agent = in.agent});
    }
    template <typename Event>
    void ShowUnlock(const Event& in)
    {
        UiFrameQueueAdd(UnlockQueue(), {.proc = &GmUnlockBlurbProc, .parameter = in});
    }
    void ReachMap(MapReached& in)
    {
        in.isTaken = true;
        if (in.flag)
            ShowUnlock(in);
    }
    void ShowNewMissions()     // that were told while the map was loaded
    {
        for (const MapId mission : CharCliNewMissionsTake())
            ShowUnlock(MapReached{mission, 1});
    }
    void RemoveHint(const HintRemoved& in) { FrSendMessage(Child(GmChild::HINT), UiFrameQueueCloseMsg{in.id}); }

    // --- Missions and levels ---

    void ShowNewLevel() { FrSendMessage(GmWindowOpen(GmWindow::DECK_BUILDER), GmAgentMsg{CharCliPlayerGetAgent()}); }

    // --- Celebrations, and blows ---

    template <typename Event>
    void Celebrate(Event& in)
    {
        if (FrIsValid(Child(GmChild::QUEST_COMPLETE)))
            return;     // it hears them by itself
        const FrameId window =
            FrCreate(Frame(), {.id = uint32_t(GmChild::QUEST_COMPLETE), .proc = &GmQuestCompleteProc});
        FrSetDrawOrder(window, 6);
        FrSendMessage(window, GmQuestCompleteMsg{{&FR_TYPE<Event>, &in}});
    }
    // They go up the middle, where the last quest has just brought notices.
    void AwaitCredits(const CreditsWanted& in)
    {
        s_credits = {MsCliGetCharacterKey(), in.chapter};
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    void RollCredits(const FrTickMsg& in)
    {
        constexpr float SEEN_SECONDS = 20;     // the first of them are well above the lower edge
        constexpr uint32_t ROLL = uint32_t(GmChild::CREDITS);
        constexpr GmChild QUEUES[] = {GmChild::NOTICE, GmChild::UNLOCK, GmChild::SPEECH};
        const auto isBusy = [&](GmChild queue)
        { return FrIsValid(Child(queue)) && FrIsValid(FrGetRelative(Child(queue), FrRelative::FIRST)); };
        if (IsUnseen() || FrIsValid(Child(GmChild::WORLD_MAP)))
            return;
        if (FrIsValid(Child(ROLL)))
        {
            m_rolledSeconds += in.realSeconds;
            if (m_rolledSeconds < SEEN_SECONDS)
                return;
            s_credits.reset();
            return FrMsgUnsubscribe<FrTickMsg>(*this);
        }
        const FrameId blurb = FrGetRelative(Child(GmChild::BLURB), FrRelative::FIRST);     // stays there, unseen
        if (FrIsValid(Child(GmChild::BANNER)) || FrIsValid(Child(GmChild::QUEST_COMPLETE)) ||
            std::ranges::any_of(QUEUES, isBusy) || FrIsVisible(blurb) || !IsMiddleFree())
            return;
        m_rolledSeconds = 0;
        const FrameId roll = FrCreate(Frame(), {.id = ROLL, .proc = &CreditsProc, .style = FR_STYLE_FILL});
        FrSetDrawOrder(roll, -4);
        FrSendMessage(roll, CreditsChapterMsg{s_credits->chapter});
    }
    void OpenCredits()
    {
        constexpr uint32_t WINDOW = uint32_t(GmChild::CREDITS_BY_REQUEST);
        if (FrIsValid(Child(WINDOW)))
            return;
        const FrameId window = FrCreate(
            Frame(),
            {.id = WINDOW, .proc = &CreditsProc, .style = FR_STYLE_WINDOW | CREDITS_WINDOW, .name = u"Credits"});
        UiCtlDlgDress(window, nullptr);
        FrSetLabel(window, TEXT_CREDITS);
        FrFormApplyTo(window, u"GmView-Dialog");
        FrSendMessage(window, CreditsChapterMsg{FindLatestCredits()});
    }
    void Flash(const DamageFlash& in) { GmOverlayFlash(Frame(), uint32_t(GmChild::SCREEN_FLASH), in); }

private:
    // Of windows, such as one that the last quest has opened.
    bool IsMiddleFree() const
    {
        constexpr float HALF = 150;
        const auto [width, height] = FrGetSize(Frame());
        return GmNoticeHasRoom({width / 2 - HALF, height / 2 - HALF, width / 2 + HALF, height / 2 + HALF});
    }
    static uint32_t FindLatestCredits()
    {
        for (uint32_t chapter = CHAPTER_COUNT - 1; chapter > 1; --chapter)
            if (uint32_t row = 0; ConstCreditsNextOfCategory(chapter, row))
                return chapter;
        return 1;
    }

    struct Banner
    {
        std::u16string title, text;     // coded
        bool isSmall;
        float hold;
        uint32_t color;
    };

    using CtlInstance::Child;
    FrameId Child(GmChild child) const { return Child(uint32_t(child)); }
    void AddNotice(uint32_t id, const NoticeLine& line) const
    {
        UiFrameQueueAdd(Child(GmChild::NOTICE), {.id = id, .proc = &GmNotifyTextProc, .parameter = line});
    }

    // It ends with its last notice.
    FrameId UnlockQueue()
    {
        constexpr uint32_t PRIORITY = 1;
        if (!FrIsValid(Child(GmChild::UNLOCK)))
        {
            FrCreate(Frame(), {.id = uint32_t(GmChild::UNLOCK),
                               .proc = &UiFrameQueueProc,
                               .style = UI_FRAME_QUEUE_ENDS_EMPTY,
                               .parameter = PRIORITY,
                               .name = u"UnlockBlurb"});
            FrFormApply(Frame(), u"GmView-Popup");
        }
        return Child(GmChild::UNLOCK);
    }
    static bool StandsRight(AgentId agent)     // of the middle of the picture, where the player is
    {
        if (!AvAgentIsValid(agent))
            return false;
        const Vec3 ahead = GmCamGetViewDirection(), way = AvAgentGetPosition(agent) - GmCamGetView().eye;
        return Vec2Cross({ahead.x, ahead.y}, {way.x, way.y}) < 0;
    }
    bool IsUnseen() const { return m_isHidden || m_isOpening || CiCliIsRunning(); }
    // Whoever types in a window goes on there after the scene: his keys would act otherwise.
    void ShowAll(bool isShown)
    {
        const FrameId focus = FrGetKeyFocus();
        GmViewShowFrom(GmChild::BOOK, isShown, GmHiddenBy::SCENE);
        if (isShown && focus == FrameId{})
            FrSetKeyFocus(m_typedIn);
        if (isShown || focus != FrameId{})
            m_typedIn = isShown ? FrameId{} : focus;
    }
    // Once, as soon as everything that it says is known and nothing else is shown.
    void ShowMapName()
    {
        if (m_isNamed || m_waitsForGuild || IsUnseen())
            return;
        m_isNamed = true;
        if (!FrIsValid(GmMatchShow(Frame())))
            GmLabelShowMapName(Frame());
    }

    AgentId m_person{};     // who was spoken to last
    FrameId m_typedIn{};
    std::optional<Banner> m_banner;
    float m_rolledSeconds = 0;
    bool m_isNamed = false;
    bool m_isHidden = false;          // nobody would see it yet
    bool m_isOpening = false;         // a scene comes first
    bool m_waitsForGuild = false;     // whose place it is
};

void GmPopups::Create(const FrCreateMsg& in)
{
    m_isOpening = in.Get<GmViewParam>().opensWithScene;
    m_isHidden = in.Get<GmViewParam>().isHidden;
    const FrameId effects = FrCreate(Frame(), {.id = uint32_t(GmChild::CINEMATIC_EFFECTS),
                                               .proc = &GmCinematicEffectsProc,
                                               .style = m_isOpening ? GM_CINEMATIC_STARTS_BLACK : 0});
    FrSetDrawOrder(effects, 5);
    UiFrameQueueAdd(Child(GmChild::BLURB), {.proc = &GmNoticeBlurbProc});
    UiPlacementCreateChild(Child(GmChild::MISSION_STATUS), {.proc = &GmMissionStatusProc, .style = FR_STYLE_ARRANGED});
    if (m_isOpening || CiCliIsRunning())
        ShowAll(false);
    for (const CharCliHint& hint : CharCliHintsTake())
    {
        HintWanted wanted = {hint.id, hint.text.c_str(), hint.picture, hint.milliseconds, hint.kind};
        ShowHint(wanted);
    }
    if (!m_isHidden)
        ShowNewMissions();
    if (s_credits && s_credits->character == MsCliGetCharacterKey())
        FrMsgSubscribe<FrTickMsg>(*this);

    const MapId map = MsCliGetMapId();
    if (map == MISSION_NONE)
        return;
    const ConstMission& mission = ConstMissionGet(map);
    // Often it was told while the map was loaded.
    const GuildId host = GuCliGetHostGuildId();
    m_waitsForGuild = mission.kind == MISSION_GUILD_HALL ? host == GuildId{} || !GuCliGuildGetName(host)
                                                         : mission.locationTags && !GuCliMapHolderFind(map);
    ShowMapName();
    if (mission.kind != MISSION_STORY)
        GmHelpGuideNoteMission(map, static_cast<uint32_t>(MsCliGetInstanceKind()));
}

constexpr FrRow<GmPopups> ROWS[] = {
    FrOn<FrCreateMsg, &GmPopups::Create>,
    FrOn<FrEnableMsg, &GmPopups::Enable>,
    // talks
    FrHear<Conversation, &GmPopups::Talk>,
    FrHear<SkillTested, &GmPopups::OfferSkill>,
    FrHear<VendorShown, &GmPopups::Deal>,
    FrHear<OwnStopped, &GmPopups::Stop>,
    FrHear<OwnDied, &GmPopups::Die>,
    // scenes
    FrHear<CinematicStarted, &GmPopups::BeginScene>,
    FrHear<CinematicEnded, &GmPopups::EndScene>,
    FrHear<OwnGuildSet, &GmPopups::NameGuild>,
    FrHear<OwnGuildCleared, &GmPopups::NameGuild>,
    FrHear<ScreenLine, &GmPopups::AwaitBanner>,
    FrHearWhile<FrUpdateMsg, &GmPopups::ShowBanner>,
    // notices
    FrHear<NoticeLine, &GmPopups::Notify>,
    FrHear<QuestAdded, &GmPopups::TellQuest>,
    FrHear<QuestRemoved, &GmPopups::ForgetQuest>,
    FrHear<HintWanted, &GmPopups::ShowHint>,
    FrHear<HintRemoved, &GmPopups::RemoveHint>,
    FrHear<NpcSpeech, &GmPopups::HearPerson>,
    FrHear<HeroUnlocked, &GmPopups::ShowUnlock<HeroUnlocked>>,
    FrHear<PvpItemUnlocked, &GmPopups::ShowUnlock<PvpItemUnlocked>>,
    FrHear<SkillUnlocked, &GmPopups::ShowUnlock<SkillUnlocked>>,
    FrHear<MapReached, &GmPopups::ReachMap>,
    FrFrom<uint32_t(GmChild::LEVEL_PROGRESS), CtlClicked, &GmPopups::ShowNewLevel>,
    // celebrations, and blows
    FrHear<QuestRewarded, &GmPopups::Celebrate<QuestRewarded>>,
    FrHear<Rewarded108, &GmPopups::Celebrate<Rewarded108>>,
    FrHear<SkillPointsRewarded, &GmPopups::Celebrate<SkillPointsRewarded>>,
    FrHear<MissionRewarded, &GmPopups::Celebrate<MissionRewarded>>,
    FrHear<MapRewarded, &GmPopups::Celebrate<MapRewarded>>,
    FrHear<CreditsWanted, &GmPopups::AwaitCredits>,
    FrHearWhile<FrTickMsg, &GmPopups::RollCredits>,
    FrHear<CreditsToggled, &GmPopups::OpenCredits>,
    FrHear<DamageFlash, &GmPopups::Flash>,
};
}

constinit const FrClass GmPopupsProc = {.rows = ROWS, .base = &GmItemsProc};
