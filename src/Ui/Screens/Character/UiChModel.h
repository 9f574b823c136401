// Figures: characters as the screens before the game show them, dressed and standing.
//
// The scene, the cards and the creation share one; it ends with the last who holds it. Calls with a null figure are a
// caller's mistake.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"
#include "Model/ModelApi.h"
#include "Text/Rules/CharSummary.h"

#include <memory>
#include <optional>
#include <span>
#include <vector>

struct UiChModel;
using UiChFigure = std::shared_ptr<UiChModel>;
UiChFigure UiChModelCreate();

// Who is seen is dressed first: that takes a while, and a server may name hundreds.
void UiChModelWant(const UiChFigure& figure);
bool UiChModelIsWanted(const UiChFigure& figure);

// --- How it looks ---

void UiChModelSetAppearance(const UiChFigure& figure, uint32_t appearance);     // a character's data word
void UiChModelSetItem(const UiChFigure& figure, const CharSummaryItem& item);
void UiChModelRemoveAllItems(const UiChFigure& figure);

// What characters of that chapter and profession begin with; 0 or an unknown colour: any of those that they can have.
void UiChModelSetStartingOutfit(const UiChFigure& figure, uint32_t chapter, uint32_t color);

constexpr uint32_t UI_CH_SLOTS = 9;     // as CompositeSetSlotItem counts them
void UiChModelSetSlotItem(const UiChFigure& figure, ItemId item, uint32_t slot);

void UiChModelAttachProp(const UiChFigure& figure, FileId model);     // one at most
void UiChModelApplyEffect(const UiChFigure& figure, bool isOn);

// Composite calls without a composite mean this figure from now on.
void UiChModelMakeCurrent(const UiChFigure& figure);

// --- Where it stands, and how it moves ---

void UiChModelResetPlacement(const UiChFigure& figure);
void UiChModelSetPosition(const UiChFigure& figure, const Vec3& position, const Vec3& direction);

// Each row has movements for one occasion; one of them is played at random.
enum UiChRow : uint32_t
{
    UI_CH_STANDS = 1,
    UI_CH_ROWS = 7
};
void UiChModelSetRow(const UiChFigure& figure, uint32_t row, std::span<const ModelSequenceId> ids);
void UiChModelPlayRow(const UiChFigure& figure, uint32_t row, uint32_t flags);
void UiChModelRequestRandomStart(const UiChFigure& figure);     // so that several don't move alike

// --- Each frame ---

void UiChModelAnimate(const UiChFigure& figure, float seconds, std::vector<HGrModel>* list = nullptr);
void UiChModelAppendModels(const UiChFigure& figure, std::vector<HGrModel>& list);     // what was animated last

// --- Queries ---

struct UiChPlace
{
    Vec3 position;
    Vec3 direction;
};
std::optional<UiChPlace> UiChModelQueryLink(const UiChFigure& figure, ModelLocationId location);

// How tall it is, and how tall it would be with the smallest and the largest body. All 0 until it has been animated.
struct UiChHeights
{
    float now = 0, least = 0, most = 0;
};
UiChHeights UiChModelGetHeights(const UiChFigure& figure);
float UiChModelGetScale(const UiChFigure& figure);

void UiChModelFreeModels(const UiChFigure& figure);
