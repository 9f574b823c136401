#include "Ui/Game/Notice/GmHint.h"

#include "Base/rtl/File.h"
#include "Client/Character/ChCli.h"
#include "Events/CharEvents.h"
#include "Events/WindowEvents.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Ui/Game/Shared/Agent/GmApi.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
class Hint : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Turn()
    {
        const bool isLeft = GmSideOnScreen(Frame()).isLeft;
        if (std::exchange(m_isLeft, isLeft) != isLeft)
            FrInvalidateRect(Frame());
    }
    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 4;
        const uint32_t side = m_isLeft ? MARGINS_LEFT : MARGINS_RIGHT;
        Margins room(in);
        if (const FrameId picture = FrIsValid(Child(PICTURE)) ? Child(PICTURE) : Child(SKILL); FrIsValid(picture))
        {
            const float size = picture == Child(SKILL) ? 64 : 96;
            room.Place(picture, MARGINS_TOP | side | MARGINS_CUT_WIDTH, {MARGINS_WIDTH | MARGINS_HEIGHT, size, size});
            room.Inset(side, GAP);
        }
        room.Place(Child(TEXT), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }

    void Stay()
    {
        FrSendMessage(
            Frame(),
            GmNoticeStayMsg{m_seconds > 0 ? m_seconds : GmTextGetReadSeconds(CtlTextMlGetLastPart(Child(TEXT)))});
    }
    void Tell() { FrBroadcast(HintShown{m_kind}); }

private:
    enum : uint32_t
    {
        TEXT,
        PICTURE,
        SKILL
    };
    void AddPicture(FileId file);
    void AddSkill(uint32_t slot);

    float m_seconds = 0;     // 0: as long as it takes to read
    uint32_t m_kind = 0;
    bool m_isLeft = true;
};

void Hint::Create(const FrCreateMsg& in)
{
    constexpr float MS = 0.001f;
    const auto& hint = in.Get<HintWanted>();
    m_seconds = static_cast<float>(hint.milliseconds) * MS;
    m_kind = hint.kind;
    FrHandlerPush(Frame(), &GmNoticeProc, GM_NOTICE_FRONT);
    if (m_kind - HINT_FIRST_SLOT < SKILL_BAR_SLOTS)
        AddSkill(m_kind - HINT_FIRST_SLOT);
    else if (hint.picture)
        AddPicture(FileId{hint.picture});
    if (!hint.text)
        return Stay();
    const FrameId text = FrCreate(
        Frame(), {.id = TEXT, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED, .parameter = CodedText(hint.text)});
    FrSetFont(text, TXT_HEADER_1);
    FrIgnoreMouse(text);
}

void Hint::AddPicture(FileId file)
{
    constexpr FrArea SIZE = {96, 96};
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(file, name);
    const Owned<HGrTexture> texture(GrTextureLoad(name, GR_TEX_FULL_DETAIL));
    if (!texture)
        return;
    const GrMatLayer layer = {texture.get(), GR_OP_BLEND, GR_LAYER_FADES};
    const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
    const FrameId picture = FrCreate(Frame(), {.id = PICTURE, .proc = &CtlImgProc, .style = CTL_IMG_CONTAIN});
    CtlImgSetImage(picture, {material.get(), SIZE});
}

void Hint::AddSkill(uint32_t slot)
{
    const AgentId own = CharCliPlayerGetAgent();
    const SkillId skill = own == AgentId{} ? SkillId{} : CharCliSkillBarGetSlot(own, slot).skill;
    if (skill == SkillId{})
        return;
    const FrameId image = FrCreate(Frame(), {.id = SKILL, .proc = &GmCtlSkImageProc});
    FrSendMessage(image, GmSkImageSkillMsg{skill});
    FrIgnoreMouse(image);
}

constexpr FrRow<Hint> ROWS[] = {
    FrOn<FrCreateMsg, &Hint::Create>,   FrOn<FrPlacedMsg, &Hint::Turn>,       FrOn<FrLayoutMsg, &Hint::Arrange>,
    FrOn<FrMeasureMsg, &Hint::Arrange>, FrFrom<0, CtlTextReady, &Hint::Stay>, FrOn<GmNoticeShownMsg, &Hint::Tell>,
};
}

constinit const FrClass GmHintProc = {
    .rows = ROWS, .base = &UiCtlHintProc, .style = FR_STYLE_WINDOW, .baseFlags = UI_CTL_HINT_CLOSE};
