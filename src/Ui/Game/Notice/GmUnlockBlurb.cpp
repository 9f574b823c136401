#include "Ui/Game/Notice/GmUnlockBlurb.h"

#include "Client/Chat/CommCli.h"
#include "Events/AccountEvents.h"
#include "Events/CharEvents.h"
#include "Events/ChatEvents.h"
#include "Graphics/Core/GrMat.h"
#include "Model/CpsApi.h"
#include "Text/Const/ConstHero.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Agent/GmApi.h"
#include "Ui/Game/Shared/Doll/GmDoll.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiMissionImage.h"

#include <algorithm>
#include <string>

namespace
{
class UnlockBlurb : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Arrange(FrRoom& in);
    void Stay()
    {
        constexpr float LEAST = 6;
        FrSendMessage(Frame(),
                      GmNoticeStayMsg{std::max(GmTextGetReadSeconds(CtlTextMlGetLastPart(Child(TEXT))), LEAST)});
    }
    void Tell() { FrBroadcast(ChatLine{CHAT_GAME, m_line.c_str()}); }

private:
    enum : uint32_t
    {
        PICTURE,
        TITLE,
        NAME,
        TEXT
    };

    void ShowHero(const HeroUnlocked& in);
    void ShowThing(const PvpItemUnlocked& in);
    void ShowMission(MapId map);
    void ShowSkill(SkillId skill);

    // The line is what the chat says about it.
    void Say(TextId title, CodedText name, CodedText description, CodedText line);
    void AddText(uint32_t id, CodedText text, TxtStyle style, uint32_t color = 0)
    {
        const FrameId frame =
            FrCreate(Frame(), {.id = id, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED, .parameter = text});
        FrSetFont(frame, style);
        FrIgnoreMouse(frame);
        if (color)
            FrSendMessage(frame, CtlTextMlColorMsg{color});
    }

    std::u16string m_line;     // coded
    FrArea m_picture{64, 64};
};

void UnlockBlurb::Create(const FrCreateMsg& in)
{
    FrHandlerPush(Frame(), &GmNoticeProc, GM_NOTICE_FRONT | GM_NOTICE_CLICK);
    if (const auto& hero = in.Get<HeroUnlocked>(); hero.hero != HeroId{} && hero.hero < HERO_NONE)
        ShowHero(hero);
    else if (const auto& thing = in.Get<PvpItemUnlocked>(); thing.name)
        ShowThing(thing);
    else if (const auto& map = in.Get<MapReached>(); map.map != MapId{} && map.map < MISSION_NONE)
        ShowMission(map.map);
    else if (const auto& skill = in.Get<SkillUnlocked>(); skill.skill != SkillId{} && skill.skill < SKILL_NONE)
        ShowSkill(skill.skill);
    else
        FrDestroy(Frame());     // nothing that any table knows
}

void UnlockBlurb::Say(TextId title, CodedText name, CodedText description, CodedText line)
{
    m_line = line;
    if (FrIsValid(Child(PICTURE)))
        FrIgnoreMouse(Child(PICTURE));
    AddText(TITLE, title, TXT_BANNER_SUB);
    AddText(NAME, name, TXT_HEADER_2, CTL_COLOR_LABEL);
    AddText(TEXT, description && *description ? description : CodedText(TEXT_EMPTY), TXT_BODY);
}

void UnlockBlurb::ShowHero(const HeroUnlocked& in)
{
    const ConstHero& hero = ConstHeroGet(in.hero);
    const FrameId doll = FrCreate(Frame(), {.id = PICTURE, .proc = &GmDollProc, .style = GM_DOLL_BACKDROP});
    FrHandlerPush(doll, &UiCtlFrameArtProc, UI_CTL_FRAME_ART_BORDER);
    const CompositeMade<HComposite> look = CompositeCreate(in.modelFile, in.skinFile, {});
    FrSendMessage(doll, GmDollCompositeMsg{look.composite.get(), look.model.get()});
    FrSendMessage(doll, GmDollColorMsg{GM_PORTRAIT_COLOR, true});
    FrSendMessage(doll, GmDollMouseMsg{{.turns = false}});
    FrSendMessage(doll, GmDollFocusMsg{GmDollPreset::HEAD, true});
    Say(TEXT_NEW_HERO, hero.name, hero.text2, {TEXT_HERO_HAS_JOINED, Str1(hero.name)});
}

void UnlockBlurb::ShowThing(const PvpItemUnlocked& in)
{
    m_picture = {52, 64};
    if (const Owned<HGrTexture> texture(in.picture ? CompositeLoadUiTexture(FileId{in.picture}) : nullptr); texture)
    {
        const GrMatLayer layer = {texture.get(), GR_OP_BLEND, GR_LAYER_FADES};
        const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
        CtlImgSetImage(FrCreate(Frame(), {.id = PICTURE, .proc = &CtlImgProc}), {material.get(), m_picture});
    }
    Say(TEXT_UNLOCKED, CodedText(in.name), CodedText(in.description), {TEXT_UNLOCKED_THING, Str1(CodedText(in.name))});
}

void UnlockBlurb::ShowMission(MapId map)
{
    const ConstMission& mission = ConstMissionGet(map);
    if (mission.image != FileId{})
        FrCreate(Frame(),
                 {.id = PICTURE, .proc = &UiMissionImageProc, .style = UI_MISSION_IMAGE_NO_CAPTION, .parameter = map});
    Say(TEXT_NEW_MISSION, mission.name, mission.description, {TEXT_NEW_MISSION_NAMED, Str1(mission.name)});
}

void UnlockBlurb::ShowSkill(SkillId skill)
{
    const TextId name = ConstSkillGet(skill).name;
    FrSendMessage(FrCreate(Frame(), {.id = PICTURE, .proc = &GmCtlSkImageProc}), GmSkImageSkillMsg{skill});
    Say(TEXT_NEW_SKILL, name, GmSkDescribeDefault(skill), {TEXT_NEW_SKILL_NAMED, Str1(name)});
}

void UnlockBlurb::Arrange(FrRoom& in)
{
    constexpr float BESIDE = 8, GAP = 2, WIDEST = 360;
    if (in.isMeasured && (in.width <= 0 || in.width > WIDEST))
        in.width = WIDEST;
    Margins room(in);
    if (FrIsValid(Child(PICTURE)))
    {
        room.Place(Child(PICTURE), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH,
                   {MARGINS_WIDTH | MARGINS_HEIGHT, m_picture.width, m_picture.height});
        room.Inset(MARGINS_LEFT, BESIDE);
    }
    for (const uint32_t text : {TITLE, NAME, TEXT})
    {
        room.Place(Child(text), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, GAP);
    }
}

constexpr FrRow<UnlockBlurb> ROWS[] = {
    FrOn<FrCreateMsg, &UnlockBlurb::Create>,    FrOn<FrLayoutMsg, &UnlockBlurb::Arrange>,
    FrOn<FrMeasureMsg, &UnlockBlurb::Arrange>,  FrFrom<3, CtlTextReady, &UnlockBlurb::Stay>,
    FrOn<GmNoticeShownMsg, &UnlockBlurb::Tell>,
};
}

constinit const FrClass GmUnlockBlurbProc = {
    .rows = ROWS, .base = &UiCtlTipProc, .style = FR_STYLE_WINDOW, .baseFlags = 1};
