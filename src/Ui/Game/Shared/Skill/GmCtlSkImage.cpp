#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AgentEvents.h"
#include "Events/ItemEvents.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTrans.h"
#include "Materials/Skill.inc"
#include "Messages/SkillWeapons.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/ArtNames.h"
#include "Ui/Frame/FrMesh.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Skill/GmIcons.h"
#include "Ui/Game/Shared/Skill/GmSkMarks.h"
#include "Ui/Game/Shared/Window/GmArriving.h"
#include "Ui/GameControls/UiIcon.h"

#include <array>
#include <memory>

namespace
{
constexpr uint32_t LAYER = 5, CATEGORY = 6;

// --- How the frame tells the type; the first line that fits holds ---

constexpr uint32_t ANY = UINT32_MAX;
struct TypeLook
{
    uint32_t type, profession;
    uint32_t cell;      // of the frames; the next one is for elite skills
    uint32_t color;     // of the bar
};
constexpr TypeLook LOOKS[] = {
    {SKILL_TYPE_BLESSING, ANY, 8, 0xFFE93DB5},
    {SKILL_TYPE_SIGIL, 10, 10, 0xFFBE9F49},
    {SKILL_TYPE_SIGIL, ANY, 6, 0xFFA8D438},
    {SKILL_TYPE_SEAL, ANY, 4, 0xFFDFB13E},
    {ANY, ANY, 2, 0xFF4E9C49},
};
constexpr TypeLook PLAIN = {ANY, ANY, 0, 0xFFC3C1BB}, EMPTY = {ANY, ANY, 0, 0xFFFFFFFF};

// --- What all pictures share ---

constexpr uint32_t FRAMES = 12;

// The unit square with a part of the icon, whose edge isn't seen, and one of the frames.
Owned<HGrGeoset> MakeSquare(uint32_t frame)
{
    struct Vertex
    {
        Vec3 position;
        Vec2 icon, frame;
    };
    constexpr uint16_t INDICES[] = {0, 2, 1, 1, 2, 3};
    constexpr float EDGE = 0.0625f;
    const auto [width, height] = ART_SKILL_FRAMES.cell;
    const uint32_t columns = ART_SKILL_FRAMES.size.width / width, x = frame % columns * width,
                   y = frame / columns * height;
    const Rect texels = FrMeshTexels(ART_SKILL_FRAMES.size, {x, y, x + width, y + height});
    const Vertex vertices[] = {
        {{0, 0, 0}, {EDGE, 1 - EDGE}, {texels.x0, texels.y1}},
        {{1, 0, 0}, {1 - EDGE, 1 - EDGE}, {texels.x1, texels.y1}},
        {{0, 1, 0}, {EDGE, EDGE}, {texels.x0, texels.y0}},
        {{1, 1, 0}, {1 - EDGE, EDGE}, {texels.x1, texels.y0}},
    };
    return Owned<HGrGeoset>(GrGeosetCreate(std::size(vertices),
                                           GR_FVF_POSITION | GR_FVF_TEXCOORD0 | GR_FVF_TEXCOORD0 << 1, vertices,
                                           std::size(INDICES), INDICES));
}

class Shared
{
public:
    Shared()
    {
        for (uint32_t frame = 0; frame < FRAMES; ++frame)
            m_squares[frame] = MakeSquare(frame);
        const Owned<HGrTexture> empty(GrTextureLoad(ART_SKILL_EMPTY.name, GR_TEX_FULL_DETAIL));
        for (const bool isGrey : {false, true})
            m_empty[isGrey] = MakeMaterial(empty.get(), isGrey);
    }

    Owned<HGrMaterial> MakeMaterial(HGrTexture icon, bool isGrey) const
    {
        const HGrTexture textures[] = {icon, m_frames.get(), m_grey.get()};
        constexpr uint32_t FLAGS = GR_MATERIAL_OVERLAY | GR_MATERIAL_WAITS;
        return Owned<HGrMaterial>(isGrey
                                      ? GrMaterialCreateFromData(SKILL_IMAGE_GREY, textures, {}, FLAGS)
                                      : GrMaterialCreateFromData(SKILL_IMAGE, std::span(textures).first(2), {}, FLAGS));
    }
    Owned<HGrModel> MakeModel(const GmIconRef& icon, uint32_t frame, bool isGrey) const
    {
        const Owned<HGrTexture> texture = icon.Texture();
        const Owned<HGrMaterial> own = texture ? MakeMaterial(texture.get(), isGrey) : nullptr;
        const HGrMaterial material = own ? own.get() : m_empty[isGrey].get();
        const HGrGeoset square = m_squares[frame].get();
        Owned<HGrModel> model(GrModelCreate({&square, 1}, {&material, 1}));
        if (model)
            GrModelSetCategory(model.get(), CATEGORY);
        return model;
    }

private:
    static constexpr uint32_t GREY = 0xC0404040;

    Owned<HGrTexture> m_grey{GrBuildColorTexture(GREY)};
    Owned<HGrTexture> m_frames{GrTextureLoad(ART_SKILL_FRAMES.name, GR_TEX_FULL_DETAIL)};
    std::array<Owned<HGrGeoset>, FRAMES> m_squares;
    std::array<Owned<HGrMaterial>, 2> m_empty;
};
std::unique_ptr<Shared> s_shared;

// --- What a skill needs ---

struct Need
{
    uint32_t bits, sign;
};

// The sign of the first line whose bits are all needed.
uint32_t SignOf(std::span<const Need> needs, uint32_t bits, uint32_t none)
{
    for (const Need& need : needs)
        if ((bits & need.bits) == need.bits)
            return need.sign;
    return none;
}

uint32_t KindOf(const ConstSkill& skill)
{
    constexpr uint32_t ROW[] = {0, 1, 2, 0};     // places of attacks that follow one another
    if (skill.comboState > 0 && skill.comboState < std::size(ROW))
        return ROW[skill.comboState];
    switch (skill.type)
    {
    case SKILL_TYPE_BLESSING:
        return 4;
    case SKILL_TYPE_SIGIL:
        return 3;
    case SKILL_TYPE_SONG:
        return 5;
    default:
        return GmSkSigns::NO_KIND;
    }
}

// What the target is, by the bits of a skill's needs.
uint32_t TargetBits()
{
    constexpr uint32_t BY_MARK[] = {0, 0x2, 0x4, 0x1};
    constexpr Need BY_FLAGS[] = {{CHAR_BLESSED, 0x8}, {CHAR_CURSED, 0x10}};
    const AgentId target = AvSelectGetActive();
    const Allegiance allegiance = AvCharGetAllegiance(target);
    if (!AvAgentIsValid(target) || (allegiance != Allegiance::ANIMAL && allegiance != Allegiance::ENEMY))
        return 0;
    const uint32_t mark = AvCharGetMark(target);
    uint32_t bits = mark < std::size(BY_MARK) ? BY_MARK[mark] : 0;
    for (const Need& need : BY_FLAGS)
        if (AvCharGetFlags(target) & need.bits)
            bits |= need.sign;
    return bits;
}

// The weapon in the agent's hand, by the bits of a skill's weapons. Whoever carries something has it put away.
uint32_t WeaponBit(AgentId agent)
{
    constexpr Need BY_TYPE[] = {
        {ITEM_TYPE_CLUB, WITH_CLUB},          {ITEM_TYPE_LONGBOW, WITH_LONGBOW},         {ITEM_TYPE_ROD, WITH_STAFF},
        {ITEM_TYPE_QUARTERSTAFF, WITH_STAFF}, {ITEM_TYPE_TWIN_KNIVES, WITH_TWIN_KNIVES}, {ITEM_TYPE_MAUL, WITH_MAUL},
        {ITEM_TYPE_GLAIVE, WITH_GLAIVE},      {ITEM_TYPE_JAVELIN, WITH_JAVELIN},         {ITEM_TYPE_BLADE, WITH_BLADE}};
    const ItCliEquipped weapon = ItCliAgentGetEquippedItem(GmItemHelpersAgentToOwner(agent), 0);
    if (!weapon.isShown)
        return 0;
    const auto* type = std::ranges::find(BY_TYPE, uint32_t{ItCliItemGetData(weapon.item).type}, &Need::bits);
    return type == std::end(BY_TYPE) ? 0 : type->sign;
}

GmSkSigns FindSigns(const ConstSkill& skill, AgentId agent, bool onlyMissing)
{
    constexpr Need TARGETS[] = {{0x2, 1}, {0x4, 2}, {0x1, 0}, {0x8, 3}, {0x10, 4}};
    constexpr Need WEAPONS[] = {{0xB9, 4}, {0x46, 5}, {0x1, 0},  {0x2, 1}, {0x8, 2},
                                {0x10, 3}, {0x20, 6}, {0x40, 7}, {0x80, 8}};
    GmSkSigns signs = {.kind = KindOf(skill)};
    const bool isOwn = agent != AgentId{} && agent == CharCliPlayerGetAgent();
    if (isOwn && skill.targetNeeds && (!onlyMissing || skill.targetNeeds & ~TargetBits()))
        signs.need = SignOf(TARGETS, skill.targetNeeds, GmSkSigns::NO_NEED);
    if (onlyMissing && agent != AgentId{} && skill.weapons && !MsCliIsObserving() &&
        !(skill.weapons & WeaponBit(agent)))
        signs.weapon = SignOf(WEAPONS, skill.weapons, GmSkSigns::NO_WEAPON);
    signs.isUnmet = onlyMissing && (signs.need != GmSkSigns::NO_NEED || signs.weapon != GmSkSigns::NO_WEAPON);
    return signs;
}

class SkImage : public CtlInstance
{
public:
    void Create()
    {
        if (!ShowsMissing())
            return;
        FrMsgSubscribe<AgentStateChanged>(*this);
        FrMsgSubscribe<AgentMarked>(*this);
        FrMsgSubscribe<TargetChanged>(*this);
        FrMsgSubscribe<ItemEquipped>(*this);
        FrMsgSubscribe<ItemUnequipped>(*this);
    }
    void Place(FrLayoutMsg& in) { Margins(in).Place(Child(GM_SK_KEY), MARGINS_BOTTOM | MARGINS_RIGHT); }
    void Build(const FrBuildMsg& in)
    {
        if (!in.Has(LAYER))
            return;
        if (const HGrModel model = DemandModel())
        {
            GrTransLoadIdentity(GR_TRANS_MODEL);
            GrTransScaleXyz(GR_TRANS_MODEL, {in.rect.x1, in.rect.y1, 1});
            GrModelSetTransform(model, 0);
            FrContentAddModels(Frame(), {&model, 1}, LAYER);
        }
        constexpr float FADE_SECONDS = 1.5f;
        const FileId icon = m_icon.File();
        if (icon != FILE_ID_NONE && !FileArchiveFindStream(nullptr, icon, 0))
            Show(GM_SK_ARRIVING, true, GmArrivingParam{icon, FADE_SECONDS});
    }

    // --- The picture ---

    void SetSkill(const GmSkImageSkillMsg& in)
    {
        const SkillId skill = in.skill < SKILL_NONE ? in.skill : SkillId{};
        if (std::exchange(m_skill, skill) == skill)
            return;
        Show(GM_SK_ARRIVING, false);
        m_icon = GmIconRef(skill == SkillId{} ? FILE_ID_NONE : UiGetSkillImage(skill));
        DropModel();
        FrSendMessage(Child(GM_SK_BAR), GmSkBarColorMsg{Look().color});
        UpdateSigns();
    }
    void SetGrey(const GmSkImageGreyMsg& in)
    {
        if (std::exchange(m_isGrey, in.isGrey) != in.isGrey)
            DropModel();
    }
    void SetAgent(const GmSkImageAgentMsg& in)
    {
        if (std::exchange(m_agent, in.agent) != in.agent)
            UpdateSigns();
    }
    void GetModel(GmSkImageModelMsg& in)
    {
        const HGrModel model = DemandModel();
        in.model.reset(model ? GrModelClone(model) : nullptr);
    }

    // --- Marks ---

    template <GmSkMark MARK, typename Message>
    void Toggle(const Message& in)
    {
        const auto& [isShown] = in;
        Show(MARK, isShown);
    }
    void SetReady(const GmSkImageReadyMsg& in)
    {
        if (std::exchange(m_isReady, in.isReady) != in.isReady)
            Arrange();
    }
    void SetCharge(const GmSkImageChargeMsg& in)
    {
        if (Show(GM_SK_CHARGE, in.current < in.needed))
            FrSendMessage(Child(GM_SK_CHARGE),
                          GmSkChargeMsg{static_cast<float>(in.current) / static_cast<float>(in.needed)});
    }
    void SetChargeEnd(const GmSkImageChargeEndsMsg& in)
    {
        FrSendMessage(Child(GM_SK_CHARGE), GmSkChargeEndsMsg{in.seconds});
    }
    void SetBar(const GmSkImageBarMsg& in)
    {
        const bool isNew = Child(GM_SK_BAR) == FrameId{};
        if (!Show(GM_SK_BAR, in.remaining > 0))
            return;
        if (isNew)
            FrSendMessage(Child(GM_SK_BAR), GmSkBarColorMsg{Look().color});
        FrSendMessage(Child(GM_SK_BAR), GmSkBarTimeMsg{in.remaining, in.total});
    }
    void SetClock(const GmSkImageClockMsg& in)
    {
        if (Show(GM_SK_CLOCK, in.remaining > 0))
            FrSendMessage(Child(GM_SK_CLOCK), GmSkClockMsg{in.remaining, in.total});
    }
    void EndClock() { Show(GM_SK_CLOCK, false); }
    void SetKey(const GmSkImageKeyMsg& in)
    {
        if (ED_CHECK(in.key <= GM_SK_IMAGE_NO_KEY) && Show(GM_SK_KEY, in.key != GM_SK_IMAGE_NO_KEY))
            FrSendMessage(Child(GM_SK_KEY), GmSkKeyMsg{in.key});
    }
    void Flash()
    {
        Show(GM_SK_FLASH, false);
        Show(GM_SK_FLASH, true);
    }

    // --- What the skill needs ---

    void HearState(const AgentStateChanged& in)
    {
        if (in.agent == AvSelectGetActive())
            UpdateSigns();
    }
    template <typename Event>
    void HearItem(const Event& in)
    {
        if (in.slot == 0)
            UpdateSigns();
    }
    void UpdateSigns()
    {
        const GmSkSigns signs =
            m_skill == SkillId{} ? GmSkSigns{} : FindSigns(ConstSkillGet(m_skill), m_agent, ShowsMissing());
        if (std::exchange(m_signs, signs) == signs)
            return;
        if (Show(GM_SK_SIGNS, signs != GmSkSigns{}))
            FrSendMessage(Child(GM_SK_SIGNS), GmSkSignsMsg{signs});
        Arrange();
    }

private:
    bool ShowsMissing() const { return FrTestStyle(Frame(), GM_SK_IMAGE_NEEDS); }

    const TypeLook& Look() const
    {
        if (m_skill == SkillId{})
            return EMPTY;
        if (!FrTestStyle(Frame(), GM_SK_IMAGE_TYPED))
            return PLAIN;
        const ConstSkill& skill = ConstSkillGet(m_skill);
        return *std::ranges::find_if(LOOKS,
                                     [&](const TypeLook& look)
                                     {
                                         return (look.type == ANY || look.type == skill.type) &&
                                                (look.profession == ANY ||
                                                 look.profession == IdNumber(skill.profession));
                                     });
    }

    HGrModel DemandModel()
    {
        const bool isElite = m_skill != SkillId{} && ConstSkillGet(m_skill).flags & SKILL_ELITE;
        if (!m_model)
            m_model = s_shared->MakeModel(m_icon, Look().cell + isElite, m_isGrey);
        return m_model.get();
    }
    void DropModel()
    {
        m_model.reset();
        FrInvalidateMask(Frame(), 1 << LAYER);
    }

    // Answers whether the mark is there now.
    bool Show(GmSkMark mark, bool isShown, const FrParam& parameter = {})
    {
        const FrameId child = Child(mark);
        if (isShown == (child != FrameId{}))
            return isShown;
        if (isShown)
        {
            const GmSkMarkKind& kind = GM_SK_MARK_KINDS[mark];
            const FrameId made =
                FrCreate(Frame(), {.id = mark, .proc = kind.proc, .style = kind.style, .parameter = parameter});
            FrSetDrawOrder(made, kind.order);
            FrIgnoreMouse(made);
        }
        else
            FrDestroy(child);
        if (mark != GM_SK_READY)
            Arrange();
        return isShown;
    }

    // Those that would cover one another: the first one is shown. The charge goes together with the clock.
    void Arrange()
    {
        const auto has = [&](GmSkMark mark) { return Child(mark) != FrameId{}; };
        const bool isBarred = has(GM_SK_BARRED), hasClock = !isBarred && has(GM_SK_CLOCK),
                   isWaiting = !isBarred && !hasClock && has(GM_SK_WAITING),
                   isCharging = !isBarred && !isWaiting && has(GM_SK_CHARGE);
        FrShow(Child(GM_SK_CLOCK), hasClock);
        FrShow(Child(GM_SK_WAITING), isWaiting);
        FrShow(Child(GM_SK_CHARGE), isCharging);
        Show(GM_SK_READY, m_isReady && !isBarred && !hasClock && !isWaiting && !isCharging && !m_signs.isUnmet);
    }

    SkillId m_skill{};
    AgentId m_agent{};
    GmIconRef m_icon;
    Owned<HGrModel> m_model;     // made when it is first shown
    GmSkSigns m_signs;
    bool m_isGrey = false, m_isReady = false;
};

template <GmSkMark MARK, typename Message>
constexpr auto TOGGLES = FrOn<Message, &SkImage::Toggle<MARK, Message>>;

constexpr FrRow<SkImage> ROWS[] = {
    FrOn<FrCreateMsg, &SkImage::Create>,
    FrOn<FrLayoutMsg, &SkImage::Place>,
    FrOn<FrBuildMsg, &SkImage::Build>,
    // the picture
    FrOn<GmSkImageSkillMsg, &SkImage::SetSkill>,
    FrOn<GmSkImageGreyMsg, &SkImage::SetGrey>,
    FrOn<GmSkImageAgentMsg, &SkImage::SetAgent>,
    FrOn<GmSkImageModelMsg, &SkImage::GetModel>,
    // marks
    TOGGLES<GM_SK_CROSSED, GmSkImageMark0Msg>,
    TOGGLES<GM_SK_BARRED, GmSkImageBarredMsg>,
    TOGGLES<GM_SK_DIAMOND, GmSkImageMark5Msg>,
    TOGGLES<GM_SK_HOVER, GmSkImageHoverMsg>,
    TOGGLES<GM_SK_WAITING, GmSkImageMark9Msg>,
    TOGGLES<GM_SK_TICKED, GmSkImageMark10Msg>,
    TOGGLES<GM_SK_CHOSEN, GmSkImageChosenMsg>,
    FrOn<GmSkImageReadyMsg, &SkImage::SetReady>,
    FrOn<GmSkImageChargeMsg, &SkImage::SetCharge>,
    FrOn<GmSkImageChargeEndsMsg, &SkImage::SetChargeEnd>,
    FrOn<GmSkImageBarMsg, &SkImage::SetBar>,
    FrOn<GmSkImageClockMsg, &SkImage::SetClock>,
    FrFrom<GM_SK_CLOCK, GmSkClockEnded, &SkImage::EndClock>,
    FrOn<GmSkImageKeyMsg, &SkImage::SetKey>,
    FrOn<GmSkImageFlashMsg, &SkImage::Flash>,
    // what the skill needs
    FrHearWhile<AgentStateChanged, &SkImage::HearState>,
    FrHearWhile<AgentMarked, &SkImage::UpdateSigns>,
    FrHearWhile<TargetChanged, &SkImage::UpdateSigns>,
    FrHearWhile<ItemEquipped, &SkImage::HearItem<ItemEquipped>>,
    FrHearWhile<ItemUnequipped, &SkImage::HearItem<ItemUnequipped>>,
};
}

constinit const FrClass GmCtlSkImageProc = {
    .rows = ROWS,
    .open = [] { s_shared = std::make_unique<Shared>(); },
    .close = [] { s_shared.reset(); },
};

Owned<HGrModel> GmCtlSkImageBuildQuad(const Rect& place, HGrMaterial material, const GmQuadRegion& region)
{
    const Vec2 end = region.origin + region.size;
    return FrModelQuad(place, material, {region.origin.x, region.origin.y, end.x, end.y});
}
