#include "Ui/Screens/Character/UiCardSelect.h"

#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Text/LangApi.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/Frame/FrScreen.h"
#include "Ui/Screens/Character/UiCardModel.h"
#include "Ui/Screens/Character/UiCardPath.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiLanguage.h"

#include <cmath>
#include <memory>
#include <numbers>

namespace
{
constexpr FileId TOUCHED{175324}, DEALT{175326};
constexpr float FAR = 100;

// One text on a card; in Chinese, upright texts are written below each other, and else they are turned.
enum class TextWay
{
    LYING,
    TURNED,
    STACKED
};

struct CardModels
{
    Owned<HGrModel> body, picture;
    Rect texture;     // what the picture shows of its material
};

struct Card : CardModels
{
    CtlLabel label;
    uint32_t cookie = 0;     // under which its text arrives, however the cards have changed by then
    bool isUpright = false;
    Array<Owned<HGrModel>> text;
    std::vector<float> rows;     // of stacked characters: how far each lies below the one before
    Vec3 textPlace;
    FrArea textBox;     // of the face, in units of the interface
};

class UiCardSelect : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);

    // --- Each frame ---
    void Update(const FrRenderMsg& in);
    void Draw();
    void Arrange(const FrLayoutMsg& in);

    // --- The player ---
    void MoveMouse(const FrMouseMoveMsg& in) { m_mouse = {in.x, in.y}; }
    void Press(const FrPressMsg& in);
    FrFlow PressKey(const FrKeyDownMsg& in);

    // --- The owner ---
    void Add(const CardSelectAddCard& in);
    void RemoveAll();
    void Disable(const CardSelectDisableCard& in);
    void Enable(const CardSelectEnableCard& in);
    void GetChosen(CardSelectGetSelection& in) { in.card = m_row->chosen; }
    void IsOnPath(CardSelectIsCardOnPath& in) { in.isOnPath = m_row->IsOnPath(in.card); }
    void RestartDeal() { m_row->RestartDeal(); }
    void SetChosen(const CardSelectSetSelection& in)
    {
        m_row->chosen = in.card;
        m_row->ScrollToChosen();
    }
    void SetMaterial(const CardSelectSetCardMaterial& in)
    {
        if (ED_CHECK(in.card < m_cards.size()))
            GrModelSetMaterial(m_cards[in.card]->picture.get(), 0, in.material);
    }
    void SetText(const CardSelectSetCardText& in);

    void Decode(const FrTextMsg& in);
    void ChangeFonts(const FrFontTableMsg& in);

private:
    bool IsEnabled(size_t card) const { return m_row->cards[card].flags & UI_CARD_ENABLED; }
    Vec3 RayTo(const Vec2& mouse) const;
    void Choose(int32_t card, bool isDouble);
    void Highlight(size_t card, bool isHovered);
    CardModels TakeModels(const CardSelectAddCard& in);
    void PlaceCard(size_t card);
    void PlaceText(const Card& card);
    float MeasureWidestWord(std::u16string_view text) const;
    void LayOutText(size_t card);
    void Aim() const;

    UiCardSelectParams m_params;
    std::unique_ptr<UiCardRow> m_row;
    std::unique_ptr<UiCardPath> m_path;
    std::vector<std::unique_ptr<Card>> m_cards;
    std::vector<CardModels> m_spare;     // of the cards that were removed last: others mostly come at once
    UiCardParts m_parts;
    Owned<HGrModel> m_ring;     // around the chosen card
    float m_ringWay = 0;
    uint32_t m_lastCookie = 0;

    FrArea m_size;
    float m_aspect = 1;
    Vec2 m_mouse;
    FrArea m_textBox;                   // of a card's face, in units of the interface
    std::vector<HGrModel> m_models;     // keeps its room
    bool m_isFirstFrame = true;
};

void UiCardSelect::Create(const FrCreateMsg& in)
{
    m_params = in.Get<UiCardSelectParams>();
    if (!ED_CHECK(m_params.positions >= 3))
        m_params = {};
    m_row = std::make_unique<UiCardRow>(m_params);
    m_path = std::make_unique<UiCardPath>(m_params, 1.0f);
    m_ring = UiCardMakeRing(m_row->Face());
    for (const uint32_t key : {KEY_DOWN, KEY_LEFT, KEY_RIGHT, KEY_UP})
        FrKeyBind(Frame(), key, FR_KEY_ANY);
}

// --- Each frame ---

Vec3 UiCardSelect::RayTo(const Vec2& mouse) const
{
    const float slope = std::tan(m_path->FieldOfView() / 2);
    return Vec3Normalize({mouse.x * slope, mouse.y * slope / m_aspect, 1});
}

void UiCardSelect::Update(const FrRenderMsg& in)
{
    constexpr float CHOSEN_SCALE = 1.2f, LIT_SCALE = 1.1f;
    if (!FrIsVisible(Frame()))
        return;
    const bool isHovered = FrIsHovered(Frame());
    if (m_row->Deal(in.seconds))
        UiPlaySound(DEALT);     // once for all of a slow frame: together they would be too loud
    m_row->Scroll(in.seconds, isHovered ? std::optional(m_mouse.x) : std::nullopt);
    m_ringWay = std::fmod(m_ringWay + 0.5f * in.seconds, 1.0f);
    const int32_t hovered = isHovered ? m_row->Pick(*m_path, {0, 0, UiCardPath::EYE}, RayTo(m_mouse)) : -1;
    for (size_t i = 0; i < m_cards.size(); ++i)
    {
        UiCardMotion& motion = m_row->cards[i];
        const bool isSeen = m_row->IsOnPath(static_cast<uint32_t>(i)) && motion.deal.current > 0;
        motion.flags = isSeen ? motion.flags | UI_CARD_SEEN : motion.flags & ~UI_CARD_SEEN;
        const bool isChosen = static_cast<int32_t>(i) == m_row->chosen;
        motion.scale.target = isChosen ? CHOSEN_SCALE : motion.flags & UI_CARD_LIT ? LIT_SCALE : 1;
        SmoothValueUpdate(motion.scale, in.seconds);
        if (!isSeen)
            continue;
        PlaceCard(i);
        Highlight(i, static_cast<int32_t>(i) == hovered);
    }
    m_isFirstFrame = false;
}

void UiCardSelect::Highlight(size_t card, bool isHovered)
{
    UiCardMotion& motion = m_row->cards[card];
    const bool isLit = isHovered || static_cast<int32_t>(card) == m_row->chosen;
    if (isLit == static_cast<bool>(motion.flags & UI_CARD_LIT))
        return;
    motion.flags ^= UI_CARD_LIT;
    if (!m_isFirstFrame)
        UiPlaySound(TOUCHED);
    FrNotifyParent(Frame(), CardSelectNotifyHighlight{isHovered, static_cast<uint32_t>(card)});
}

void UiCardSelect::PlaceCard(size_t index)
{
    const Card& card = *m_cards[index];
    GrTransLoadMatrix(GR_TRANS_MODEL, m_row->Place(*m_path, static_cast<uint32_t>(index)));
    GrTransScale(GR_TRANS_MODEL, m_row->cards[index].scale.current);
    UiCardPlaceBody(card.body.get(), {m_params.width, m_params.height});
    GrModelSetTransform(card.picture.get(), 0);
    if (static_cast<int32_t>(index) == m_row->chosen)
    {
        GrModelSetTransform(m_ring.get(), 0);
        GrTransLoadIdentity(GR_TRANS_TEXTURE);
        GrTransTranslate(GR_TRANS_TEXTURE, {-m_ringWay, 0, 0});
        GrModelSetTextureTransform(m_ring.get(), 0);
    }
    PlaceText(card);
}

void UiCardSelect::PlaceText(const Card& card)
{
    if (card.text.IsEmpty())
        return;
    const Rect face = m_row->Face();
    GrTransScaleXyz(GR_TRANS_MODEL,
                    {(face.x1 - face.x0) / card.textBox.width, (face.y1 - face.y0) / card.textBox.height, 1});
    if (card.isUpright && card.rows.empty())
        GrTransRotate(GR_TRANS_MODEL, {0, 0, 1}, -std::numbers::pi_v<float> / 2);
    GrTransTranslate(GR_TRANS_MODEL, card.textPlace);
    for (size_t i = 0; i < card.text.Count(); ++i)
    {
        if (!card.rows.empty())
            GrTransTranslate(GR_TRANS_MODEL, {0, -card.rows[i], 0});
        GrModelSetTransform(card.text[i].get(), 0);
    }
}

void UiCardSelect::Aim() const
{
    const float x = FAR * std::tan(m_path->FieldOfView() / 2), y = x / m_aspect;
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, {0, 0, UiCardPath::EYE}, {}, {0, 1, 0});
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransFrustum(GR_TRANS_PROJECTION, {-x, -y, x, y}, FAR);
}

// Over what lies behind the cards: only the depths begin anew.
void UiCardSelect::Draw()
{
    m_models.clear();
    for (size_t i = 0; i < m_cards.size(); ++i)
    {
        if (!(m_row->cards[i].flags & UI_CARD_SEEN))
            continue;
        const Card& card = *m_cards[i];
        m_models.push_back(card.picture.get());
        for (const Owned<HGrModel>& line : card.text)
            m_models.push_back(line.get());
        if (static_cast<int32_t>(i) == m_row->chosen)
            m_models.push_back(m_ring.get());
        m_models.push_back(card.body.get());
    }
    if (m_models.empty())
        return;
    GrTransPush(GR_TRANS_PROJECTION);
    GrTransPush(GR_TRANS_VIEW);
    Aim();
    GrModelBindCurrentViewMany(m_models);
    GrModelSetLightZone(m_models, m_parts.Light());
    GrDeviceClear(nullptr, DDI_CLEAR_DEPTH, 0);
    GrDeviceRenderModels(nullptr, m_models);
    GrTransPop(GR_TRANS_VIEW);
    GrTransPop(GR_TRANS_PROJECTION);
}

void UiCardSelect::Arrange(const FrLayoutMsg& in)
{
    if (in.width <= 0 || in.height <= 0)
        return;
    m_size = in;
    m_aspect = in.width / in.height;
    m_path = std::make_unique<UiCardPath>(m_params, m_aspect);
    // As large as the face is on the screen, in the middle of the path.
    const Rect face = m_row->Face();
    const float depth = (m_params.centreDepth - UiCardPath::EYE) * std::tan(m_path->FieldOfView() / 2);
    m_textBox = {(face.x1 - face.x0) / depth * in.width / 2 / m_params.textSize,
                 (face.y1 - face.y0) / depth * m_aspect * in.height / 2 / m_params.textSize};
    for (size_t i = 0; i < m_cards.size(); ++i)
        LayOutText(i);
}

// --- The player ---

void UiCardSelect::Press(const FrPressMsg& in)
{
    const int32_t card = m_row->Pick(*m_path, {0, 0, UiCardPath::EYE}, RayTo({in.x, in.y}));
    if (card < 0)
        return;
    if (IsEnabled(static_cast<size_t>(card)))
        Choose(card, in.isDouble);
    else
        FrNotifyParent(Frame(), CardSelectNotifyDisabledClick{static_cast<uint32_t>(card)});
}

FrFlow UiCardSelect::PressKey(const FrKeyDownMsg& in)
{
    const bool isForward = in.key == KEY_RIGHT || in.key == KEY_UP;
    if (!isForward && in.key != KEY_LEFT && in.key != KEY_DOWN)
        return FrFlow::GO_ON;
    if (const int32_t card = m_row->FindNext(isForward); card >= 0)
        Choose(card, false);
    return FrFlow::STOP;
}

void UiCardSelect::Choose(int32_t card, bool isDouble)
{
    UiPlaySound(UI_SOUND_CHOSEN);
    m_row->chosen = card;
    if (!isDouble)
        m_row->ScrollToChosen();
    FrNotifyParent(Frame(), CardSelectNotifySelect{isDouble, static_cast<uint32_t>(card)});
}

// --- The owner ---

CardModels UiCardSelect::TakeModels(const CardSelectAddCard& in)
{
    if (m_spare.empty() || m_spare.back().texture != in.texture)
        return {m_parts.MakeBody(), UiCardMakePicture(m_row->Face(), in.texture, in.material), in.texture};
    CardModels models = std::move(m_spare.back());
    m_spare.pop_back();
    GrModelSetMaterial(models.picture.get(), 0, in.material);
    return models;
}

void UiCardSelect::Add(const CardSelectAddCard& in)
{
    auto card = std::make_unique<Card>(TakeModels(in));
    card->cookie = ++m_lastCookie;
    m_cards.push_back(std::move(card));
    m_row->cards.push_back({in.isEnabled ? uint32_t{UI_CARD_ENABLED} : 0});
}

void UiCardSelect::RemoveAll()
{
    m_spare.clear();
    for (const std::unique_ptr<Card>& card : m_cards)
        m_spare.push_back(std::move(*card));
    m_cards.clear();
    m_row->cards.clear();
}

void UiCardSelect::Disable(const CardSelectDisableCard& in)
{
    if (!ED_CHECK(in.card < m_cards.size()))
        return;
    m_row->cards[in.card].flags &= ~UI_CARD_ENABLED;
    LayOutText(in.card);
    if (m_row->chosen != static_cast<int32_t>(in.card))
        return;
    if (const int32_t next = m_row->FindNext(true); next >= 0)
        Choose(next, false);
}

void UiCardSelect::Enable(const CardSelectEnableCard& in)
{
    if (!ED_CHECK(in.card < m_cards.size()))
        return;
    m_row->cards[in.card].flags |= UI_CARD_ENABLED;
    LayOutText(in.card);
}

// --- Texts ---

void UiCardSelect::SetText(const CardSelectSetCardText& in)
{
    if (!ED_CHECK(in.card < m_cards.size()))
        return;
    Card& card = *m_cards[in.card];
    card.isUpright = in.isVertical;
    card.label.SetCoded(Frame(), in.text, card.cookie);
}

void UiCardSelect::Decode(const FrTextMsg& in)
{
    for (size_t i = 0; i < m_cards.size(); ++i)
        if (m_cards[i]->cookie == in.cookie && m_cards[i]->label.OnDecoded(in))
            return LayOutText(i);
}

void UiCardSelect::ChangeFonts(const FrFontTableMsg&)
{
    for (const std::unique_ptr<Card>& card : m_cards)
        if (!card->label.IsEmpty())
            card->label.OnFontTable(Frame(), card->cookie);
}

// Longer ones make the text smaller, so that none is broken: narrow rather than low, so that it can still be read.
float UiCardSelect::MeasureWidestWord(std::u16string_view text) const
{
    constexpr Rect ROOM = {0, 0, 1e5f, 1e5f};
    float widest = 0;
    while (!text.empty())
    {
        const size_t end = std::min(text.find_first_of(u" \n"), text.size());
        const FrTextLayoutRequest word = {.text = text.substr(0, end), .rect = ROOM, .effects = FNT_EFFECT_OUTLINE};
        widest = std::max(widest, FrTextMeasure(Frame(), word).width);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return widest + 2 * FrGetPixelSize();
}

void UiCardSelect::LayOutText(size_t index)
{
    constexpr uint32_t ENABLED = 0xFFFFFFFF;
    constexpr float FOOT = 0.46875f;     // of the face: so far below its middle the text stands
    Card& card = *m_cards[index];
    card.text.Clear();
    card.rows.clear();
    std::u16string_view text = card.label.Shown();
    if (text.empty() || m_textBox.width <= 0)
        return;
    const bool isStacked = card.isUpright && UiLanguageGet(UiLanguageSlot::TEXT) == LANGUAGE_CHINESE_SIMPLIFIED;
    const Rect place = m_row->Face();
    const float within = 1 - 2 * UI_CARD_RING_WIDTH / (place.x1 - place.x0);     // the light around the card
    const float shrink = card.isUpright ? 1 : std::max(MeasureWidestWord(text) / (m_textBox.width * within), 1.0f);
    const FrArea& face = card.textBox = {m_textBox.width * shrink, m_textBox.height * std::sqrt(shrink)};
    const FrArea box = card.isUpright ? FrArea{face.height, face.width} : FrArea{face.width * within, face.height};
    FrTextLayoutRequest request = {.text = text,
                                   .rect = {0, 0, box.width, box.height},
                                   .flags = card.isUpright ? 0u : uint32_t{FR_TEXT_CENTRE},
                                   .effects = FNT_EFFECT_OUTLINE,
                                   .color = IsEnabled(index) ? ENABLED : CTL_COLOR_DISABLED};
    if (!isStacked)
    {
        const Rect extents = FrTextLayout(Frame(), request, &card.text).extents;
        const float x = card.isUpright ? -extents.x0 - FOOT * face.height : -(extents.x0 + extents.x1) / 2;
        const float y = -extents.y0 - FOOT * (card.isUpright ? face.width : face.height);
        card.textPlace = {x, y, 0};
        return;
    }
    float height = 0;
    Rect extents{};
    for (; !text.empty(); text.remove_prefix(1))
    {
        request.text = text.substr(0, 1);
        const size_t before = card.text.Count();
        extents = FrTextLayout(Frame(), request, &card.text).extents;
        if (card.text.Count() > before)
            card.rows.push_back(card.rows.empty() ? 0 : extents.y1 - extents.y0);
        height += extents.y1 - extents.y0;
    }
    card.textPlace = {-(extents.x0 + extents.x1) / 2, height - extents.y1 - FOOT * face.height, 0};
}

constexpr FrRow<UiCardSelect> ROWS[] = {
    FrOn<FrCreateMsg, &UiCardSelect::Create>,
    // each frame
    FrHear<FrRenderMsg, &UiCardSelect::Update>,
    FrOn<FrDrawMsg, &UiCardSelect::Draw>,
    FrOn<FrLayoutMsg, &UiCardSelect::Arrange>,
    // the player
    FrOn<FrMouseMoveMsg, &UiCardSelect::MoveMouse>,
    FrOn<FrPressMsg, &UiCardSelect::Press>,
    FrOn<FrKeyDownMsg, &UiCardSelect::PressKey>,
    // the owner
    FrOn<CardSelectAddCard, &UiCardSelect::Add>,
    FrOn<CardSelectRemoveAll, &UiCardSelect::RemoveAll>,
    FrOn<CardSelectDisableCard, &UiCardSelect::Disable>,
    FrOn<CardSelectEnableCard, &UiCardSelect::Enable>,
    FrOn<CardSelectGetSelection, &UiCardSelect::GetChosen>,
    FrOn<CardSelectIsCardOnPath, &UiCardSelect::IsOnPath>,
    FrOn<CardSelectRestartDeal, &UiCardSelect::RestartDeal>,
    FrOn<CardSelectSetSelection, &UiCardSelect::SetChosen>,
    FrOn<CardSelectSetCardMaterial, &UiCardSelect::SetMaterial>,
    FrOn<CardSelectSetCardText, &UiCardSelect::SetText>,
    // texts
    FrOn<FrTextMsg, &UiCardSelect::Decode>,
    FrHear<FrFontTableMsg, &UiCardSelect::ChangeFonts>,
};
}

constinit const FrClass UiCardSelectProc = {.rows = ROWS, .style = FR_STYLE_VIEWPORT};
