#include "Ui/Game/View/GmTools.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Map/Map.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Events/MissionEvents.h"
#include "Events/WindowEvents.h"
#include "Graphics/Core/GrCloth.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/ModelApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/Game/Dev/DlgDev.h"
#include "Ui/Game/Dev/GmAnim.h"
#include "Ui/Game/Shared/Action/GmWalk.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/View/GmControl.h"
#include "Ui/Game/View/GmScreen.h"

#include <algorithm>

namespace
{
constexpr uint32_t CONCISE_TEXTS = 68;     // a key that counts while it is held

class GmTools : public CtlInstance
{
public:
    void End()
    {
        ReleaseConcise();
        if (m_hidesImpostors)
            ModelSuspendImpostors(false);
        GrClothEnable(true);
    }
    FrFlow KeyDown(const FrKeyDownMsg& in);
    FrFlow KeyUp(const FrKeyUpMsg& in)
    {
        return in.key == CONCISE_TEXTS && ReleaseConcise() ? FrFlow::STOP : FrFlow::GO_ON;
    }
    void MoveMouse(const FrMouseMoveMsg& in) { m_mouse = {in.x, in.y}; }

    // --- The own character and its view ---
    template <int32_t STEP>
    void WalkToNextPoint()
    {
        constexpr uint32_t WALKED_TO = 1;     // the list of places
        if (const uint32_t count = MapGetMissionPointCount(WALKED_TO))
            GmWalkMoveToLocation(m_point = (m_point + count + STEP) % count);
    }
    void WalkToMouse() { GmWalkMoveToScreenPoint(m_mouse); }
    void ToggleFlight()
    {
        GmCamSetRequest(GmCamRequest::FREE_FLIGHT, !GmCamGetRequest(GmCamRequest::FREE_FLIGHT));
        FrSendMessage(Frame(), GmControlBindKeysMsg{});
    }
    void Resync() { AgTrackResync(); }
    void AskToWrite() { CommCliSendChat(u"/.write", {}); }
    void AskForKeys() { CommCliSendChat(u"/.hotkey 1 4", {}); }

    // --- How the world is shown ---
    void ToggleVisibility() { MapToggleVisibilityDebug(); }
    void ToggleGround() { MapToggleTerrainDebug(); }
    void TogglePaths() { MapTogglePathOverlay(); }
    void TogglePathLines() { MapTogglePathDebug(); }
    void ToggleProps() { MapCyclePropDisplay(); }
    void ToggleModels() { ModelToggleDebugDraw(); }
    void ToggleImpostors() { ModelSuspendImpostors(m_hidesImpostors = !m_hidesImpostors); }
    void ToggleCloth() { GrClothEnable(m_hasCloth = !m_hasCloth); }
    void ToggleDrawMode()
    {
        MapSetPref(MapPref::DRAW_MODE, !MapGetPref(MapPref::DRAW_MODE));
        MapToggleOccluderDebug();
    }
    void NameProp();
    void ShowNextEffect()
    {
        m_effect = (m_effect + 1) % (GM_SCREEN_PRESETS + 1);     // the last one is none
        GmScreenShowPreset(m_effect % GM_SCREEN_PRESETS, m_effect < GM_SCREEN_PRESETS ? 1 : 0);
    }

    // --- Windows and lines ---
    template <GmChild CHILD, const FrClass& PROC>
    void ShowWindow()
    {
        if (FrIsValid(Child(uint32_t(CHILD))))
            return;
        const FrameId window = FrCreate(
            Frame(), {.id = uint32_t(CHILD), .proc = &PROC, .name = CHILD == GmChild::DEV_TEXT ? u"DevText" : nullptr});
        FrFormApplyTo(window, u"GmView-Dialog");
    }
    void ShowAnimation(const AnimationNoted& in)
    {
        constexpr uint32_t MONITOR = uint32_t(GmChild::ANIMATION_MONITOR);
        if (Child(MONITOR) != FrameId{})
            return;     // it hears for itself
        FrCreate(Frame(), {.id = MONITOR, .proc = &GmAnimProc, .parameter = in, .name = u"AnimMonitor"});
        FrFormApply(Frame(), u"GmView-AnimMonitor");
    }
    void SaveLog() { AvLogSaved(); }
    void HoldConcise()
    {
        if (std::exchange(m_holdsConcise, true))
            return;
        LogPrint(LOG_DETAIL, "Engaging quick-toggle of concise skill descriptions.");
        InvertConcise();
    }
    void ToggleSkillLines()
    {
        m_tellsSkills = !m_tellsSkills;
        Hear<SkillNoted, SkillFinished, SkillUsed, SkillStopped, SkillStarted>(m_tellsSkills);
    }
    template <typename Event>
    void TellSkill(const Event& in);

    // --- Examining whoever is chosen ---
    void Examine()
    {
        char16_t line[32];
        StrPrintfW(line, std::size(line), u"/.examine %u", IdNumber(AvSelectGetActive()));
        if (MsCliIsStaff() && AvSelectGetActive() != AgentId{})
            CommCliSendChat(line, {});
    }
    void ExamineNext(const TargetChanged& in)
    {
        if (m_examines && in.targetChanged && in.target != AgentId{})
            Examine();
    }
    void ToggleExamine()
    {
        if (!MsCliIsStaff())
            return;
        m_examines = !m_examines;
        CommCliShowText(CHAT_GAME,
                        {TEXT_STRING, Lit1(m_examines ? u"Examine mode enabled." : u"Examine mode disabled.")});
    }
    void ChangeOptions() { m_examines = m_examines && MsCliIsStaff(); }

private:
    static void InvertConcise() { PrSetFlag(PR_FLAG_CONCISE_SKILL_TEXT, !PrGetFlag(PR_FLAG_CONCISE_SKILL_TEXT)); }
    bool ReleaseConcise()
    {
        if (!std::exchange(m_holdsConcise, false))
            return false;
        LogPrint(LOG_DETAIL, "Disengaging quick-toggle of concise skill descriptions.");
        InvertConcise();
        return true;
    }
    template <typename... Events>
    void Hear(bool isHeard)
    {
        ((isHeard ? FrMsgSubscribe<Events>(*this) : FrMsgUnsubscribe<Events>(*this)), ...);
    }

    Vec2 m_mouse;
    uint32_t m_point = 0, m_effect = GM_SCREEN_PRESETS;
    bool m_hidesImpostors = false, m_hasCloth = true;
    bool m_holdsConcise = false, m_tellsSkills = false;
    bool m_examines = false;     // whoever is chosen
};

// Each with Ctrl and Shift.
struct ToolKey
{
    uint32_t key;
    void (GmTools::*press)();
};
constexpr ToolKey KEYS[] = {
    {26, &GmTools::WalkToNextPoint<-1>},
    {27, &GmTools::WalkToNextPoint<1>},
    {33, &GmTools::ToggleVisibility},
    {34, &GmTools::ToggleImpostors},
    {35, &GmTools::ToggleModels},
    {36, &GmTools::ShowWindow<GmChild::DEV_SOUND, DlgDevSoundProc>},
    {37, &GmTools::ShowWindow<GmChild::DEV_TEXT, DlgDevTextProc>},
    {38, &GmTools::ShowNextEffect},
    {39, &GmTools::TogglePaths},
    {40, &GmTools::ToggleCloth},
    {41, &GmTools::AskToWrite},
    {42, &GmTools::NameProp},
    {65, &GmTools::SaveLog},
    {CONCISE_TEXTS, &GmTools::HoldConcise},
    {70, &GmTools::ToggleFlight},
    {75, &GmTools::ToggleGround},
    {76, &GmTools::ToggleSkillLines},
    {79, &GmTools::ToggleProps},
    {80, &GmTools::TogglePathLines},
    {83, &GmTools::Resync},
    {84, &GmTools::WalkToMouse},
    {86, &GmTools::ToggleDrawMode},
    {90, &GmTools::AskForKeys},
};

FrFlow GmTools::KeyDown(const FrKeyDownMsg& in)
{
    constexpr uint32_t HELD = 1 << KEY_CTRL | 1 << KEY_SHIFT;     // without them, some of the keys fly
    const auto* key = std::ranges::find(KEYS, in.key, &ToolKey::key);
    if (in.modifiers != HELD || !MsCliIsStaff() || key == std::end(KEYS))
        return FrFlow::GO_ON;
    (this->*key->press)();
    return FrFlow::STOP;
}

// Which file stands under the mouse.
void GmTools::NameProp()
{
    constexpr float RANGE = 25000;
    const Vec3 eye = GrTransUnproject(false, m_mouse.x, m_mouse.y);
    const Vec3 ray = Vec3NormalizeTo(GrTransUnproject(true, m_mouse.x, m_mouse.y) - eye);
    float distance = RANGE;
    const std::optional<uint32_t> prop = MapPickProp(eye, ray, distance);
    const char16_t* name = prop ? MapGetPropModelName(*prop) : nullptr;
    if (!name)
        LogPrint(LOG_DETAIL, "No prop intersection found");
    else if (const FileId file = FileNameToId(name); file != FILE_ID_NONE)
        LogPrint(LOG_DETAIL, "Intersection with prop file 0x%x found", IdNumber(file));
    else
        LogPrintW(LOG_DETAIL, u"Intersection with prop file \"%s\" found", name);
}

template <typename Event>
void GmTools::TellSkill(const Event& in)
{
    constexpr const char16_t* DEEDS[] = {u" canceled ", u" executed ", u" used ", u" was interrupted while using ",
                                         u" is warming up "};     // in the order of the events
    if (in.skill >= SKILL_NONE || ConstSkillGet(in.skill).name == TEXT_NONE)
        return;
    const CodedText name = AvAgentIsValid(in.agent) ? CharCliAgentGetName(in.agent) : TEXT_UNNAMED;
    const CodedText deed = TextConcat(name, {TEXT_STRING, Lit1(DEEDS[Event::CODE - SkillNoted::CODE])});
    GamePost(ChatLine{CHAT_TOOLS, TextConcat(deed, ConstSkillGet(in.skill).name)});
}

constexpr FrRow<GmTools> ROWS[] = {
    FrOn<FrDestroyMsg, &GmTools::End>,
    FrOn<FrKeyDownMsg, &GmTools::KeyDown>,
    FrOn<FrKeyUpMsg, &GmTools::KeyUp>,
    FrOn<FrMouseMoveMsg, &GmTools::MoveMouse>,
    FrHear<ServerOptionsChanged, &GmTools::ChangeOptions>,
    FrHear<AnimationNoted, &GmTools::ShowAnimation>,
    // examining
    FrHear<ExamineTarget, &GmTools::Examine>,
    FrHear<ExamineToggled, &GmTools::ToggleExamine>,
    FrHear<TargetChanged, &GmTools::ExamineNext>,
    // skills in use
    FrHearWhile<SkillNoted, &GmTools::TellSkill<SkillNoted>>,
    FrHearWhile<SkillFinished, &GmTools::TellSkill<SkillFinished>>,
    FrHearWhile<SkillUsed, &GmTools::TellSkill<SkillUsed>>,
    FrHearWhile<SkillStopped, &GmTools::TellSkill<SkillStopped>>,
    FrHearWhile<SkillStarted, &GmTools::TellSkill<SkillStarted>>,
};
}

constinit const FrClass GmToolsProc = {.rows = ROWS, .base = &GmControlProc};

void GmToolsBindKeys(FrameId view)
{
    if (MsCliIsStaff())
        for (const ToolKey& key : KEYS)
            FrKeyBind(view, key.key, FR_KEY_PRIORITY | FR_KEY_CTRL | FR_KEY_SHIFT);
}
