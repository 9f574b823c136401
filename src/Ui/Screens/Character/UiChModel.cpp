#include "Ui/Screens/Character/UiChModel.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Random.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrHandle.h"
#include "Model/CpsApi.h"
#include "Text/Const/ConstItem.h"
#include "Text/Const/ConstItemColor.h"
#include "Text/Rules/CharData.h"
#include "Ui/GameControls/UiCharModel.h"

#include <algorithm>
#include <array>

struct UiChModel
{
    uint32_t appearance = 0;
    CompositeMade<HCompositePlayer> made;
    UiCharModelItems worn;     // by slot, besides the items that its summary names
    Owned<HModel> prop;
    std::vector<Owned<HGrModel>> models;     // of the last step

    Vec3 position, direction{0, 1, 0};
    std::array<std::vector<ModelSequenceId>, UI_CH_ROWS> rows;
    float seconds = 0;      // since the movement began
    float duration = 0;     // of the movement
    bool startsAnywhere = false;
    bool isWanted = false;

    HModel Model() const { return made.model.get(); }
    HCompositePlayer Composite() const { return made.composite.get(); }

    ~UiChModel();
};

namespace
{
constinit const UiChModel* s_current = nullptr;

void SetCurrent(const UiChModel* figure)
{
    s_current = figure;
    CompositePlayerSetCurrent(figure ? figure->Composite() : nullptr);
}

// The movement begins anew, but at the same moment as the one before.
void TakeComposite(UiChModel& figure, CompositeMade<HCompositePlayer> made)
{
    figure.models.clear();
    if (figure.prop && figure.Model())
        ModelUnlink(figure.Model(), ModelGetLinkLocation(figure.prop.get()), figure.prop.get());
    figure.made = std::move(made);
    if (figure.prop)
        ModelLink(figure.Model(), ModelGetLinkLocation(figure.prop.get()), figure.prop.get());
    if (s_current == &figure)
        SetCurrent(&figure);
}
}

UiChModel::~UiChModel()
{
    if (s_current == this)
        SetCurrent(nullptr);
}

UiChFigure UiChModelCreate()
{
    UiChFigure figure = std::make_shared<UiChModel>();
    constexpr uint32_t STAND = 0x8985FC38;
    constexpr std::pair<uint32_t, uint32_t> ROWS[] = {
        {UI_CH_STANDS, STAND}, {3, 0x7F6FAA22}, {4, 0xC2420D5A}, {5, 0xD0EB63A4}, {6, 0x372E7A83}};
    for (const auto& [row, id] : ROWS)
        figure->rows[row] = {ModelSequenceId{id}};
    return figure;
}

void UiChModelWant(const UiChFigure& figure)
{
    figure->isWanted = true;
}

bool UiChModelIsWanted(const UiChFigure& figure)
{
    return figure->isWanted;
}

// --- How it looks ---

void UiChModelSetAppearance(const UiChFigure& figure, uint32_t appearance)
{
    figure->appearance = appearance;
    if (figure->Composite() && CompositePlayerSetAppearance(figure->Composite(), appearance))
        return;
    const bool isFirst = !figure->Model();
    const float seconds = figure->seconds;
    TakeComposite(*figure, CompositePlayerCreate(COMPOSITE_OTHER_SKELETON | COMPOSITE_FULL_DETAIL,
                                                 CompositeResolution::FULL, appearance, figure->position));
    if (!ED_CHECK(figure->Composite() && figure->Model()))
        return;
    UiChModelPlayRow(figure, UI_CH_STANDS, isFirst ? 0u : uint32_t{MODEL_PLAY_AT_ONCE});
    if (!isFirst)
    {
        figure->seconds = seconds;
        ModelAnimate(figure->Model(), nullptr, seconds);
    }
    ModelSetPosition(figure->Model(), figure->position, figure->direction);
}

void UiChModelSetItem(const UiChFigure& figure, const CharSummaryItem& item)
{
    if (ED_CHECK(figure->Composite()))
        CompositePlayerSetItem(figure->Composite(), item.id, item.color, item.flags);
}

void UiChModelRemoveAllItems(const UiChFigure& figure)
{
    if (ED_CHECK(figure->Composite()))
        CompositePlayerClearItems(figure->Composite());
}

void UiChModelSetStartingOutfit(const UiChFigure& figure, uint32_t chapter, uint32_t color)
{
    constexpr uint32_t PIECES = 4;
    const ProfessionId profession{CharDataGetField(APPEARANCE_PROFESSION, figure->appearance)};
    if (!ED_CHECK(chapter > 0 && chapter <= BODY_KINDS) || profession >= PROFESSION_UNKNOWN)
        return;
    UiChModelRemoveAllItems(figure);
    bool isKnown = false;
    for (uint32_t i = 0; i < STARTER_DYES; ++i)
        isKnown |= ConstItemColorGetStarterDye(i) == color;
    if (!isKnown)
        color = ConstItemColorGetStarterDye(RandomEffectNext() % STARTER_DYES);
    for (uint32_t piece = 0; piece < PIECES; ++piece)
        if (const uint32_t model = ConstItemGetOutfitPiece(chapter, profession, piece).model)
            CompositePlayerSetItem(figure->Composite(), model, color, chapter);
}

void UiChModelSetSlotItem(const UiChFigure& figure, ItemId item, uint32_t slot)
{
    if (!ED_CHECK(slot < UI_CH_SLOTS && figure->Composite()))
        return;
    figure->worn.items[slot] = item;
    UiCharModelSetItem(figure->Composite(), figure->Model(), figure->worn, slot, 0);
}

void UiChModelAttachProp(const UiChFigure& figure, FileId model)
{
    if (!ED_CHECK(!figure->prop && figure->Model()))
        return;
    Owned<HModel> prop(ModelCreate(model, {}, 0));
    if (!ModelIsLoaded(prop.get()))
        return;
    ModelLink(figure->Model(), ModelGetLinkLocation(prop.get()), prop.get());
    figure->prop = std::move(prop);
}

void UiChModelApplyEffect(const UiChFigure& figure, bool isOn)
{
    constexpr uint32_t EFFECT = 4;
    if (!figure->Model())
        return;
    if (isOn)
        ModelEffectAdd(figure->Model(), EFFECT);
    else
        ModelEffectRemove(figure->Model(), EFFECT);
}

void UiChModelMakeCurrent(const UiChFigure& figure)
{
    SetCurrent(figure.get());
}

// --- Where it stands, and how it moves ---

void UiChModelResetPlacement(const UiChFigure& figure)
{
    UiChModelSetPosition(figure, {}, {0, 1, 0});
    figure->startsAnywhere = false;
    figure->seconds = 0;
    UiChModelApplyEffect(figure, false);
}

void UiChModelSetPosition(const UiChFigure& figure, const Vec3& position, const Vec3& direction)
{
    figure->position = position;
    figure->direction = direction;
    if (figure->Model())
        ModelSetPosition(figure->Model(), position, direction);
}

void UiChModelSetRow(const UiChFigure& figure, uint32_t row, std::span<const ModelSequenceId> ids)
{
    if (ED_CHECK(row < UI_CH_ROWS))
        figure->rows[row].assign(ids.begin(), ids.end());
}

void UiChModelPlayRow(const UiChFigure& figure, uint32_t row, uint32_t flags)
{
    const auto& standing = figure->rows[UI_CH_STANDS];
    if (!ED_CHECK(row < UI_CH_ROWS && figure->Model() && !standing.empty()))
        return;
    const auto& ids = figure->rows[row];
    const ModelSequenceId id = ids.empty() ? standing[0] : ids[RandomEffectNext() % ids.size()];
    const ModelSequenceRange range = ModelFindSequences(figure->Model(), id);
    const uint32_t index = range.count ? range.first + RandomEffectNext() % range.count : 0;
    figure->duration = ModelQuerySequence(figure->Model(), index).seconds;
    figure->seconds = 0;
    ModelPlaySequenceIndex(figure->Model(), index, flags);
}

void UiChModelRequestRandomStart(const UiChFigure& figure)
{
    figure->startsAnywhere = true;
}

// --- Each frame ---

void UiChModelAnimate(const UiChFigure& figure, float seconds, std::vector<HGrModel>* list)
{
    figure->models.clear();
    if (!figure->Model())
        return;
    figure->seconds += seconds;
    if (std::exchange(figure->startsAnywhere, false))
        figure->seconds = seconds = static_cast<float>(RandomEffectNext() % 50) / 100 * figure->duration;

    static std::vector<HGrModel>& models = *new std::vector<HGrModel>;     // keeps its room
    models.clear();
    ModelAnimate(figure->Model(), &models, seconds);
    for (const HGrModel model : models)
        figure->models.emplace_back(HandleDuplicate(model));
    if (list)
        list->insert(list->end(), models.begin(), models.end());
}

void UiChModelAppendModels(const UiChFigure& figure, std::vector<HGrModel>& list)
{
    for (const Owned<HGrModel>& model : figure->models)
        list.push_back(model.get());
}

// --- Queries ---

std::optional<UiChPlace> UiChModelQueryLink(const UiChFigure& figure, ModelLocationId location)
{
    static std::vector<Vec3>&positions = *new std::vector<Vec3>,
           &directions = *new std::vector<Vec3>;     // keep their room
    positions.clear();
    directions.clear();
    if (figure->Model() && ModelIsLoaded(figure->Model()) && ModelIsPosed(figure->Model()))
        ModelQueryLinkLocation(figure->Model(), location, positions, &directions);
    if (positions.empty())
        return {};
    return UiChPlace{positions[0], directions.empty() ? Vec3{0, 1, 0} : directions[0]};
}

UiChHeights UiChModelGetHeights(const UiChFigure& figure)
{
    constexpr float SMALLEST_TO_LARGEST = 0.16f, STEPS = 15;     // of the scale that bodies give composites
    if (!figure->Model() || !ModelIsLoaded(figure->Model()) || figure->models.empty())
        return {};
    static std::vector<HGrModel>& models = *new std::vector<HGrModel>;     // keeps its room
    models.clear();
    UiChModelAppendModels(figure, models);
    const GrModelsCylinder bounds = GrBoundModelsCylinder(models, {figure->position.x, figure->position.y});
    const float height = std::max(bounds.z1 - bounds.z0, 0.0f), scale = ModelGetScale(figure->Model());
    const uint32_t step =
        CharDataGetField(APPEARANCE_BODY_SCALE, figure->appearance) ^ 8;     // a signed number of four bits
    const float least = scale - static_cast<float>(step) / STEPS * SMALLEST_TO_LARGEST;
    return {height, height / scale * least, height / scale * (least + SMALLEST_TO_LARGEST)};
}

float UiChModelGetScale(const UiChFigure& figure)
{
    return figure->Model() ? ModelGetScale(figure->Model()) : 1;
}

void UiChModelFreeModels(const UiChFigure& figure)
{
    if (s_current == figure.get())
        SetCurrent(nullptr);
    TakeComposite(*figure, {});
    figure->prop.reset();
}
