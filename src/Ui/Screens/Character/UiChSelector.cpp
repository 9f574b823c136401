#include "Ui/Screens/Character/UiChSelector.h"

#include "Base/rtl/Str.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Model/ModelLocation.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiArt.h"
#include "Ui/Screens/Character/UiCardModel.h"
#include "Ui/Screens/Character/UiCardSelect.h"
#include "Ui/Screens/Character/UiChSummary.h"
#include "Ui/Screens/Character/UiPortrait.h"

#include <algorithm>

namespace
{
constexpr uint32_t CARDS = 0;
constexpr uint32_t POSITIONS = 8;     // so many cards are seen at once, at most

// Behind the characters, by the region where they stand. Those that have none of their own borrow one.
constexpr UiArt PLACES[] = {
    ART_PORTRAIT0,  ART_PORTRAIT1,  ART_PORTRAIT2,  ART_PORTRAIT3,  ART_PORTRAIT4,  ART_PORTRAIT5,  ART_PORTRAIT6,
    ART_PORTRAIT7,  ART_PORTRAIT8,  ART_PORTRAIT9,  ART_PORTRAIT10, ART_PORTRAIT11, ART_PORTRAIT12, ART_PORTRAIT13,
    ART_PORTRAIT14, ART_PORTRAIT15, ART_PORTRAIT16, ART_PORTRAIT17, ART_PORTRAIT18, ART_PORTRAIT19, ART_PORTRAIT20,
    ART_PORTRAIT21, ART_PORTRAIT13, ART_PORTRAIT20, ART_PORTRAIT11, ART_PORTRAIT0,  ART_PORTRAIT0,
};
constexpr uint32_t PLACE_UNKNOWN = 7;

uint32_t FindPlace(const GcCharacterSummary& character)
{
    const std::optional<UiChLoaded> summary = UiChSummaryLoad(UiChSummaryRecord(character));
    uint32_t region = PLACE_UNKNOWN;
    if (summary && summary->map < MISSION_COUNT)
        region = ConstMissionGet(MapId{summary->map}).region;
    return region < std::size(PLACES) ? region : PLACE_UNKNOWN;
}

Owned<HGrMaterial> MakeNobody()
{
    const Owned<HGrTexture> texture(GrTextureLoad(ART_CARD_NOBODY.name, GR_TEX_ONE_LEVEL));
    return UiCardMakeMaterial(texture.get());
}

struct Slot
{
    std::u16string name;     // empty: free
    UiChFigure figure;
    uint32_t place = PLACE_UNKNOWN;
};

class UiChSelector : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = CARDS,
                           .proc = &UiCardSelectProc,
                           .style = FR_STYLE_FILL,
                           .parameter = UiCardSelectParams{.positions = POSITIONS}});
        for (std::unique_ptr<UiPortrait>& portrait : m_portraits)
            portrait = UiPortrait::Create({PORTRAIT_SIDE, PORTRAIT_SIDE});
    }
    void Build(const FrBuildMsg& in);
    void Show(const FrShowMsg& in)
    {
        if (in.isShown)
            FrSendMessage(Child(CARDS), CardSelectRestartDeal{});
    }
    void Update();

    void Add(const UiChSelectorAddMsg& in);
    void Clear()
    {
        FrSendMessage(Child(CARDS), CardSelectRemoveAll{});
        m_slots.clear();
    }
    void Choose(const UiChSelectorChooseMsg& in);
    void GetChosen(UiChSelectorGetChosenMsg& in)
    {
        in.slot = FrSendMessage(Child(CARDS), CardSelectGetSelection{}).card;
    }
    void Remove(const UiChSelectorRemoveMsg& in);
    void Rename(const UiChSelectorRenameMsg& in);
    void ChooseCard(const CardSelectNotifySelect& in);

private:
    static constexpr int32_t PORTRAIT_SIDE = 128;
    Slot* Find(const char16_t* name);
    HGrModel Back(uint32_t place)
    {
        Owned<HGrModel>& back = m_backs[place];
        if (!back)
            back = UiPortraitMakeBack(PLACES[place]);
        return back.get();
    }

    std::vector<Slot> m_slots;                      // one for each card
    Owned<HGrModel> m_backs[std::size(PLACES)];     // of those places where a card has shown somebody
    Owned<HGrMaterial> m_nobody = MakeNobody();
    std::unique_ptr<UiPortrait> m_portraits[POSITIONS];     // taken in turn by the cards that are seen
    uint32_t m_lastPortrait = 0;
    std::vector<HGrModel> m_models;     // keeps its room
};

// --- The band behind the cards: its ends keep their shape ---

void UiChSelector::Build(const FrBuildMsg& in)
{
    constexpr uint32_t LAYER = 0;
    constexpr float HEIGHT = 256, BEYOND = 1;     // as there may be part of a unit below the frame
    if (!in.Has(LAYER))
        return;
    FrTexture band = ART_CARD_BAND;
    band.flags |= GR_LAYER_CLAMP_V;     // or its lower edge would show some of the upper one
    const Owned<HGrMaterial> material = FrModelTextureMaterial(band);
    const float end = std::min(502.0f, in.rect.x1 / 2), middle = (end + 1) / 512;
    const Rect room = {0, in.rect.y1 - HEIGHT - BEYOND, in.rect.x1, in.rect.y1};
    FrContentAddModel(Frame(), material.get(), {room.x0, room.y0, end, room.y1}, LAYER, {1 / 512.0f, 0, middle, 1});
    FrContentAddModel(Frame(), material.get(), {end, room.y0, room.x1 - end, room.y1}, LAYER, {middle, 0, middle, 1});
    FrContentAddModel(Frame(), material.get(), {room.x1 - end, room.y0, room.x1, room.y1}, LAYER,
                      {middle, 0, 1 / 512.0f, 1});
}

// --- The places ---

Slot* UiChSelector::Find(const char16_t* name)
{
    const auto slot = std::ranges::find(m_slots, name, &Slot::name);
    return *name && slot != m_slots.end() ? &*slot : nullptr;
}

void UiChSelector::Add(const UiChSelectorAddMsg& in)
{
    Slot slot;
    if (in.character)
    {
        slot.name = in.character->name;
        slot.figure = in.figure;
        slot.place = FindPlace(*in.character);
    }
    m_slots.push_back(std::move(slot));
    FrSendMessage(Child(CARDS), CardSelectAddCard{true, m_nobody.get(), FR_WHOLE_TEXTURE});
}

void UiChSelector::Choose(const UiChSelectorChooseMsg& in)
{
    const Slot* slot = in.name ? Find(in.name) : nullptr;
    if (in.name && !slot)
        return;
    FrSendMessage(Child(CARDS), CardSelectSetSelection{slot ? static_cast<int32_t>(slot - m_slots.data()) : -1});
}

void UiChSelector::Remove(const UiChSelectorRemoveMsg& in)
{
    Slot* slot = Find(in.name);
    if (!slot)
        return;
    FrSendMessage(Child(CARDS),
                  CardSelectSetCardMaterial{static_cast<uint32_t>(slot - m_slots.data()), m_nobody.get()});
    *slot = {};
}

void UiChSelector::Rename(const UiChSelectorRenameMsg& in)
{
    if (Slot* slot = Find(in.oldName))
        slot->name = in.newName;
}

void UiChSelector::ChooseCard(const CardSelectNotifySelect& in)
{
    if (!ED_CHECK(in.card < m_slots.size()))
        return;
    const std::u16string name = m_slots[in.card].name;
    FrNotifyParent(Frame(), UiChSelectorChosen{name.empty() ? nullptr : name.c_str(), in.isDouble, in.card});
}

// --- Live pictures ---

void UiChSelector::Update()
{
    constexpr Vec3 USUAL_HEAD = {0, 0, -74}, TO_FACE = {0, 0, 9}, EYE = {0, 81, 4};
    constexpr float FIELD_OF_VIEW = 0.3f;
    if (!FrIsVisible(Frame()) || !m_portraits[0])
        return;
    for (size_t i = 0; i < m_slots.size(); ++i)
    {
        const Slot& slot = m_slots[i];
        const auto card = static_cast<uint32_t>(i);
        if (!slot.figure || !FrSendMessage(Child(CARDS), CardSelectIsCardOnPath{card, false}).isOnPath)
            continue;
        UiChModelWant(slot.figure);
        const std::optional<UiChPlace> head = UiChModelQueryLink(slot.figure, MODEL_HEAD);
        const Vec3 target = (head ? head->position : USUAL_HEAD) + TO_FACE;
        m_lastPortrait = (m_lastPortrait + 1) % POSITIONS;
        UiPortrait* portrait = m_portraits[m_lastPortrait].get();
        if (!portrait)
            continue;
        m_models.clear();
        UiChModelAppendModels(slot.figure, m_models);
        portrait->Draw(target + EYE, target, FIELD_OF_VIEW, m_models, Back(slot.place));
        FrSendMessage(Child(CARDS), CardSelectSetCardMaterial{card, portrait->Material()});
    }
}

constexpr FrRow<UiChSelector> ROWS[] = {
    FrOn<FrCreateMsg, &UiChSelector::Create>,
    FrOn<FrBuildMsg, &UiChSelector::Build>,
    FrOn<FrShowMsg, &UiChSelector::Show>,
    FrHear<FrRenderMsg, &UiChSelector::Update>,
    FrOn<UiChSelectorAddMsg, &UiChSelector::Add>,
    FrOn<UiChSelectorClearMsg, &UiChSelector::Clear>,
    FrOn<UiChSelectorChooseMsg, &UiChSelector::Choose>,
    FrOn<UiChSelectorGetChosenMsg, &UiChSelector::GetChosen>,
    FrOn<UiChSelectorRemoveMsg, &UiChSelector::Remove>,
    FrOn<UiChSelectorRenameMsg, &UiChSelector::Rename>,
    FrFrom<CARDS, CardSelectNotifySelect, &UiChSelector::ChooseCard>,
};
}

constinit const FrClass UiChSelectorProc = {.rows = ROWS};
