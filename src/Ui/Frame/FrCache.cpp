#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrModelList.h"
#include "Ui/Frame/FrInt.h"

// --- The order ---

namespace
{
Array<FrFrame*> s_order;     // from the lowest to the uppermost; empty when it isn't known

// Answers the greatest depth that is taken now. Siblings of one priority share theirs, so that they can be drawn together.
uint32_t Collect(FrFrame& frame, uint32_t depth)
{
    if (!(frame.state & FR_STATE_INTERFACE) || FrIsInterfaceShown())
    {
        frame.depth = depth;
        s_order.Append(&frame);
    }
    uint32_t deepest = depth, childDepth = depth + 1;
    const FrFrame* before = nullptr;
    for (FrFrame& child : frame.drawnChildren)
    {
        if (child.style & FR_STYLE_WINDOW)
            continue;
        if (before && before->priority != child.priority)
            childDepth = deepest + 1;
        before = &child;
        if (!(child.state & FR_STATE_UNSEEN))
            deepest = std::max(deepest, Collect(child, childDepth));
    }
    return deepest;
}

void FindOrder()
{
    if (!s_order.IsEmpty() || !FrGetRoot())
        return;
    uint32_t deepest = 0;
    if (FrIsSeen(*FrGetRoot()))
        deepest = Collect(*FrGetRoot(), 0);
    for (FrFrame& window : FrGetWindows())
        if (FrIsSeen(window))
            deepest = Collect(window, deepest + 1);
    std::ranges::stable_sort(s_order, {}, &FrFrame::depth);
    FrCacheClearCommands();
}
}

void FrCacheInvalidateOrder()
{
    s_order.Clear();
    FrMouseInvalidate();
}

void FrCacheOnState(FrFrame&, uint32_t changed)
{
    if (changed & (FR_STATE_UNSEEN | FR_STATE_INTERFACE))
        FrCacheInvalidateOrder();
}

uint32_t FrCacheGetDepth(const FrFrame& frame)
{
    FindOrder();
    return frame.depth;
}

std::span<FrFrame* const> FrCacheGetHitList()
{
    FindOrder();
    return s_order;
}

// --- The commands that draw them: kept as long as nothing changes ---

namespace
{
struct Command
{
    enum Kind
    {
        VIEWPORT,
        MODELS,
        MESSAGE     // the frame draws by itself
    };
    Kind kind;
    Rect viewport;      // as parts of the screen
    uint32_t models;     // which of the lists
    FrFrame* frame;
};

struct
{
    Array<Command> commands;
    Array<HGrModel> models;               // of all lists
    Array<Owned<HGrModelList>> lists;     // they keep their room; commands use the first ones
    bool isRunning = false;
    bool isStale = false;     // something changed during the run
} s_list;

// From the first call to the device until the picture is done, models that are released may still have to be drawn.
bool s_isDrawn = false;
Array<Owned<HGrModel>> s_released;

// Gathers the models of frames that are drawn together. The first layers of all of them come before the second ones.
class Builder
{
public:
    void Add(std::span<FrFrame* const> frames);     // of one depth
    void Finish();

private:
    void Add(FrFrame& frame, const FrLayerGroup& group);
    void Emit();
    void SetViewport(const Rect& rect);
    void UseViewport();
    void AddLayers(const FrFrame& frame, const FrLayerGroup& group);
    Array<HGrModel>& GetBatch()
    {
        while (s_batches.Count() <= m_batch)
            s_batches.Add();
        return s_batches[m_batch];
    }

    static inline Array<Array<HGrModel>> s_batches;     // they keep their room

    Rect m_viewport{}, m_used{};
    uint32_t m_depth = 0;
    uint32_t m_batch = 0;     // that the frame's next layer goes to
    uint32_t m_lists = 0;     // used so far
};

void Builder::Add(std::span<FrFrame* const> frames)
{
    const FrFrame& frame = *frames.front();
    if (std::exchange(m_depth, frame.depth) != frame.depth)
        Emit();
    m_batch = 0;
    if (const HGrModel backdrop = FrGetBackdrop(frame))
    {
        const auto [width, height] = FrGetScreenSize();
        Emit();
        SetViewport({0, 0, width, height});
        GetBatch().Append(backdrop);
        Emit();
    }
    for (const FrLayerGroup& group : FR_LAYER_GROUPS)
    {
        const uint32_t first = m_batch;
        uint32_t end = first;
        for (FrFrame* one : frames)
        {
            m_batch = first;
            Add(*one, group);
            end = std::max(end, m_batch);
        }
        m_batch = end;
    }
}

void Builder::Add(FrFrame& frame, const FrLayerGroup& group)
{
    const Rect rect = group.isInside ? FrGetSeenRect(frame) : FrGetClipRect(frame);
    if (rect.x0 >= rect.x1 || rect.y0 >= rect.y1)
        return;
    SetViewport(rect);
    if (group.isInside && frame.style & FR_STYLE_VIEWPORT)
    {
        Emit();
        UseViewport();
        s_list.commands.Append({Command::MESSAGE, {}, 0, &frame});
    }
    AddLayers(frame, group);
}

void Builder::SetViewport(const Rect& rect)
{
    if (rect == m_viewport)
        return;
    Emit();
    m_viewport = rect;
}

// Before something is drawn in it: many frames have nothing to show.
void Builder::UseViewport()
{
    if (std::exchange(m_used, m_viewport) == m_viewport)
        return;
    const Rect& rect = m_viewport;
    const auto [width, height] = FrGetScreenSize();
    s_list.commands.Append(
        {Command::VIEWPORT,
         {rect.x0 / width, rect.y0 / height, std::min(rect.x1 / width, 1.0f), std::min(rect.y1 / height, 1.0f)},
         0,
         nullptr});
}

void Builder::AddLayers(const FrFrame& frame, const FrLayerGroup& group)
{
    for (uint32_t layer = group.first; layer < group.end; ++layer)
    {
        if (frame.layers[layer].IsEmpty())
            continue;
        Array<HGrModel>& batch = GetBatch();
        for (const Owned<HGrModel>& model : frame.layers[layer])
            batch.Append(model.get());
        ++m_batch;
    }
}

void Builder::Emit()
{
    for (Array<HGrModel>& batch : s_batches)
    {
        if (batch.IsEmpty())
            continue;
        UseViewport();
        if (m_lists == s_list.lists.Count())
            s_list.lists.Append(Owned<HGrModelList>(GrModelListCreate()));
        GrModelListSet(s_list.lists[m_lists].get(), batch);
        s_list.commands.Append({Command::MODELS, {}, m_lists++, nullptr});
        s_list.models.Append(batch);
        batch.Clear();
    }
}

void Builder::Finish()
{
    Emit();
    for (uint32_t unused = m_lists; unused < s_list.lists.Count(); ++unused)
        GrModelListSet(s_list.lists[unused].get(), {});
}

void BuildCommands()
{
    // Neighbours that draw by themselves, such as portraits, show all that lies behind them at once.
    const auto areNeighbors = [](const FrFrame* a, const FrFrame* b)
    { return a->style & b->style & FR_STYLE_VIEWPORT && a->depth == b->depth && !FrGetBackdrop(*b); };
    Builder builder;
    for (std::span<FrFrame* const> rest(s_order); !rest.empty();)
    {
        size_t count = 1;
        while (count < rest.size() && areNeighbors(rest[count - 1], rest[count]))
            ++count;
        builder.Add(rest.first(count));
        rest = rest.subspan(count);
    }
    builder.Finish();
    GrModelCacheAddRef(s_list.models);
}

void Run(float seconds)
{
    constexpr Rect WHOLE_SCREEN = {0, 0, 1, 1};
    Rect viewport = WHOLE_SCREEN;
    for (const Command& command : s_list.commands)
        switch (command.kind)
        {
        case Command::VIEWPORT:
            viewport = command.viewport;
            GrDeviceSetViewport(nullptr, viewport);
            break;
        case Command::MODELS:
            GrModelListRender(nullptr, s_list.lists[command.models].get());
            break;
        case Command::MESSAGE:
            if (!(command.frame->state & FR_STATE_NO_DRAW_MESSAGE))
                FrSendMessage(command.frame->id, FrDrawMsg{seconds, viewport});
            break;
        }
    GrDeviceSetViewport(nullptr, WHOLE_SCREEN);
}
}

void FrCacheClearCommands()
{
    s_list.isStale = s_list.isRunning;
    if (s_list.isRunning || s_list.commands.IsEmpty())
        return;
    GrModelCacheRelease(s_list.models);
    s_list.models.Clear();
    s_list.commands.Clear();
}

// Frames may do anything in their messages. What the list names stays until it has run, and is drawn as planned.
void FrCacheRender(float seconds)
{
    const FrHold hold;
    FindOrder();
    if (s_list.commands.IsEmpty())
        BuildCommands();
    s_isDrawn = true;
    s_list.isRunning = true;
    Run(seconds);
    s_list.isRunning = false;
    if (s_list.isStale)
        FrCacheClearCommands();
}

void FrCacheRelease(Owned<HGrModel> model)
{
    FrCacheClearCommands();
    if (s_isDrawn)
        s_released.Append(std::move(model));
}

void FrCacheOnShown()
{
    s_isDrawn = false;
    s_released.Clear();
}

void FrCacheOnGone(FrFrame& frame)
{
    if (frame.parent)
        return;
    s_order.Free();
    FrCacheClearCommands();
    s_list.lists.Free();
    FrCacheOnShown();
    s_released.Free();
}
