#include "Ui/Game/View/GmWorld.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/File.h"
#include "Client/Character/ChCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Map/Map.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Events/CinematicEvents.h"
#include "Events/PrefEvents.h"
#include "Events/WindowEvents.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/PostProc.h"
#include "Model/ModelApi.h"
#include "Model/ModelArriving.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/Game/Map/MpWorld.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Window/GmChild.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Tag/AtTags.h"

#include <optional>

namespace
{
// --- Who is under the mouse ---

class Hover
{
public:
    // The mouse is there, or something is dragged that only gadgets take.
    void Note(const Vec2& point, bool isInside, bool onlyGadgets)
    {
        m_hasMoved |= point.x != m_point.x || point.y != m_point.y;
        m_point = point;
        m_isInside = isInside;
        m_onlyGadgets = onlyGadgets;
    }
    void Leave()     // onto a window
    {
        m_hasMoved = true;
        m_isInside = false;
    }
    void TagHovered(AgentId agent)
    {
        m_isOnTag = agent != AgentId{};
        if (m_isOnTag)
            AvSelectSetHover(agent);
    }
    void Choose(AgentId agent)     // until the mouse moves
    {
        m_hasMoved = false;
        AvSelectSetHover(agent);
    }

    void Update(FrameId view)
    {
        if (CiCliIsRunning())
        {
            m_cursor = FILE_ID_NONE;
            return FrCursorReset(view);
        }
        const bool isFree = !FrIsMouseButtonDown(OsMouseButton::LEFT) && !FrIsMouseButtonDown(OsMouseButton::RIGHT) &&
                            !FrIsMouseButtonDown(OsMouseButton::MIDDLE);
        const AgentId agent = m_isInside ? AvPickAgent(Filter(), m_point) : AgentId{};
        if (m_hasMoved && !m_isOnTag && isFree)
            AvSelectSetHover(agent);
        ShowCursor(view, agent);
    }

private:
    uint32_t Filter() const
    {
        if (m_onlyGadgets)
            return FILTER_GADGETS;
        return MsCliIsObserving() ? FILTER_UNDER_MOUSE : FILTER_UNDER_MOUSE | FILTER_NOT_VIEW_AGENT;
    }

    // It tells foes from all others.
    void ShowCursor(FrameId view, AgentId agent)
    {
        constexpr FileId FOE{9077}, OTHER{9075};
        const AvKind kind = AvAgentGetKind(agent);
        const FileId image = kind == AV_KIND_NONE ? FILE_ID_NONE
                             : kind == AV_KIND_CHARACTER && AvCharGetAllegiance(agent) == Allegiance::ENEMY ? FOE
                                                                                                            : OTHER;
        if (std::exchange(m_cursor, image) == image)
            return;
        if (image == FILE_ID_NONE)
            return FrCursorReset(view);
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(image, name);
        FrCursorSetImage(view, name);
    }

    Vec2 m_point{2, 2};     // -1 to 1 across the view
    bool m_isInside = false, m_onlyGadgets = false;
    bool m_hasMoved = false;     // since the target changed by itself
    bool m_isOnTag = false;
    FileId m_cursor = FILE_ID_NONE;
};

// --- The world ---

class GmWorld : public CtlInstance
{
public:
    // The view is made in the middle of the news, and hears only what comes later.
    void Create()
    {
        GmViewSetFrame(Frame());
        FrSetInterfaceFrame(Frame(), false);
        GmCamReset();
        const bool isObserving = MsCliIsObserving();
        if (isObserving && AvManagerGetViewMarker())
            GmCamFollowMarker(AvManagerGetViewMarker());
        else
            GmCamFollowAgent(AvGetViewAgent());
        GmCamSetRequest(GmCamRequest::OBSERVER, isObserving);
        GmCamSetRequest(GmCamRequest::DIRECTOR, isObserving && PrGetFlag(PR_FLAG_DIRECTOR_CAMERA));
        GmCamSetRequest(GmCamRequest::IN_TOWN, MsCliGetInstanceKind() == InstanceKind::TOWN);
        if (isObserving && !PrGetFlag(PR_FLAG_DIRECTOR_CAMERA))
            CharCliSetCameraFlag(false);
        GmCamSetInvertY(PrGetFlag(PR_FLAG_MOUSE_INVERT));
        GmCamSetRequest(GmCamRequest::CINEMATIC, CiCliIsRunning());
        GmCamSetRequest(GmCamRequest::ORBIT, AvCharGetFlags(CharCliPlayerGetAgent()) & CHAR_DEAD);
        GmCamEffectsChanged();
        m_mirrorsAgents = MsCliGetInstanceKind() == InstanceKind::FIELD && MsCliGetMapFlags() & MISSION_MIRRORS_AGENTS;
        FollowInterface();
    }
    void End()
    {
        if (m_hidesMarks)
            AvAgentsHidePop();
        GmCamReset();
    }

    // --- Each frame ---
    void Tick(const FrTickMsg& in)
    {
        AvUpdate(in.seconds);
        MsCliProgressUpdate(in.seconds);
    }
    void Update(const FrUpdateMsg& in)
    {
        AvBeginDeeds();
        const GmCamView& view = GmCamUpdate(in.seconds);
        GmCamAim();
        AvSetCamera(view.eye, view.target);
        AtUpdate(in.seconds);
        FollowInterface();
    }
    void Render(const FrRenderMsg& in)
    {
        constexpr uint32_t PICKED_EVERY = 4;      // frames,
        constexpr float PICKED_AFTER = 0.06f;     // or seconds when these are slow
        const GmCamView& view = GmCamGetView();
        GmCamAim();
        GrDeviceFlush(nullptr);     // the map prepares materials, and draws what the water mirrors
        PostProcUpdate(in.seconds);
        ModelAdvanceTime(in.seconds);
        ModelViewChanged(view.eye, MapUpdate(view.eye, view.target, in.seconds));

        m_models.clear();
        m_overlay.clear();
        if (const AvCollected agents = AvCollectModels(m_models, in.seconds); agents.count)
            GrModelSetLightZone(std::span(m_models).subspan(agents.first, agents.count),
                                MapGetLightZone(EnvLightZone::AGENTS));
        m_sincePicked += in.seconds;
        if (++m_frames % PICKED_EVERY == 0 || m_sincePicked >= PICKED_AFTER)
        {
            m_sincePicked = 0;
            m_hover.Update(Frame());
        }

        ModelViewPush();
        MapRender(m_mirrorsAgents ? std::span<const HGrModel>(m_models) : std::span<const HGrModel>(), in.seconds);
        ModelViewPop();
        GrModelBindCurrentViewMany(m_models);     // no longer as the water sees them
        m_background = MapRenderLayers(m_models, &m_overlay, in.seconds);
        GrDeviceFlush(nullptr);
    }
    void Draw()
    {
        // Behind the loading screen some pictures are enough to have all on the device that is seen afterwards.
        constexpr uint32_t DRAWN_WHILE_UNSEEN = 3;     // one of so many
        if (MpWorldCovers() || (ModelIsUnseen() && m_frames % DRAWN_WHILE_UNSEEN != 0))
            GrDeviceClear(nullptr, DDI_CLEAR_TARGET, 0);
        else
            PostProcRender(m_models, &m_overlay, m_background.clears, m_background.argb);
    }

    // --- The mouse, and whom it meets ---
    void MoveMouse(const FrMouseMoveMsg& in) { m_hover.Note({in.x, in.y}, in.isOver, false); }
    void HoverWorld(const FrHoverMsg& in)
    {
        if (!in.isOver)
            m_hover.Leave();
    }
    void DragOver(const FrDragOverMsg& in)
    {
        if (const GmDragUse* use = in.As<GmDragUse>(); use && use->kind == GmDragUseKind::OTHER)
            m_hover.Note({in.x, in.y}, true, true);
    }
    void HoverTag(const TagHovered& in) { m_hover.TagHovered(in.agent); }
    void ChangeTarget(const TargetChanged& in)
    {
        if (in.activeChanged)
            m_hover.Choose(in.active);
    }

    // --- Whom the camera follows ---
    void FollowAgent(const ViewAgentChanged& in) { GmCamFollowAgent(in.agent); }
    void FollowMarker(const ViewMarkerChanged& in) { GmCamFollowMarker(in.marker); }
    void ForgetAgent(const AgentGone& in) { GmCamForgetAgent(in.agent); }

    // --- What leads or shakes it ---
    void BeginScene() { GmCamSetRequest(GmCamRequest::CINEMATIC, true); }
    void EndScene() { GmCamSetRequest(GmCamRequest::CINEMATIC, false); }
    void Die() { GmCamSetRequest(GmCamRequest::ORBIT, true); }
    void Rise() { GmCamSetRequest(GmCamRequest::ORBIT, false); }
    void Shake(const CameraShake& in) { GmCamShake(in.amplitude, in.seconds); }
    void Sway(const CameraSway& in) { GmCamShakeSmooth(in.amplitude, in.period, in.seconds); }
    void ShakeFromAgent(const ShakeFrom& in) { GmCamShakeFrom(in.agent, in.amplitude, in.seconds); }
    void ShakeFromPoint(const ShakeFromPlace& in) { GmCamShakeFrom(in.place, in.amplitude, in.seconds); }
    void ChangeEffect() { GmCamEffectsChanged(); }
    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_MOUSE_INVERT)
            GmCamSetInvertY(in.value);
    }
    void TellCamera(CameraAsked& in)
    {
        const GmCamView& view = GmCamGetView();
        in.eye = view.eye;
        in.target = view.target;
        in.angle = view.angle;
    }

private:
    // Without the interface nobody has marks.
    void FollowInterface()
    {
        const bool isHidden = !FrIsInterfaceShown();
        if (std::exchange(m_hidesMarks, isHidden) != isHidden)
            isHidden ? AvAgentsHidePush() : AvAgentsHidePop();
    }

    std::vector<HGrModel> m_models, m_overlay;     // of this frame; they keep their room
    MapBackground m_background;
    bool m_mirrorsAgents = false;     // the water does
    bool m_hidesMarks = false;
    Hover m_hover;
    uint32_t m_frames = 0;
    float m_sincePicked = 0;
};

constexpr FrRow<GmWorld> ROWS[] = {
    FrOn<FrCreateMsg, &GmWorld::Create>,
    FrOn<FrDestroyMsg, &GmWorld::End>,
    FrOn<FrDrawMsg, &GmWorld::Draw>,
    FrOn<FrMouseMoveMsg, &GmWorld::MoveMouse>,
    FrOn<FrHoverMsg, &GmWorld::HoverWorld>,
    FrOn<FrDragOverMsg, &GmWorld::DragOver>,
    // each frame
    FrHear<FrTickMsg, &GmWorld::Tick>,
    FrHear<FrUpdateMsg, &GmWorld::Update>,
    FrHear<FrRenderMsg, &GmWorld::Render>,
    // whom the mouse meets
    FrHear<TagHovered, &GmWorld::HoverTag>,
    FrHear<TargetChanged, &GmWorld::ChangeTarget>,
    // the camera
    FrHear<ViewAgentChanged, &GmWorld::FollowAgent>,
    FrHear<ViewMarkerChanged, &GmWorld::FollowMarker>,
    FrHear<AgentGone, &GmWorld::ForgetAgent>,
    FrHear<CinematicStarted, &GmWorld::BeginScene>,
    FrHear<CinematicEnded, &GmWorld::EndScene>,
    FrHear<OwnDied, &GmWorld::Die>,
    FrHear<OwnRose, &GmWorld::Rise>,
    FrHear<CameraShake, &GmWorld::Shake>,
    FrHear<CameraSway, &GmWorld::Sway>,
    FrHear<ShakeFrom, &GmWorld::ShakeFromAgent>,
    FrHear<ShakeFromPlace, &GmWorld::ShakeFromPoint>,
    FrHear<BuffAdded, &GmWorld::ChangeEffect>,
    FrHear<BuffRemoved, &GmWorld::ChangeEffect>,
    FrHear<FlagChanged, &GmWorld::ChangeFlag>,
    FrHear<CameraAsked, &GmWorld::TellCamera>,
};
}

constinit const FrClass GmWorldProc = {.rows = ROWS, .style = FR_STYLE_VIEWPORT};
