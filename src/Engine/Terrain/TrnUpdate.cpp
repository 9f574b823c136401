#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Engine/Map/MapVis.h"
#include "Engine/Terrain/TrnInt.h"

#include <cmath>

namespace
{
constexpr int32_t LEAST_RADIUS = 3;
constexpr int32_t MOST_RADIUS = 16;     // as far as anything is drawn
constexpr float HALF_BLOCK = MAP_BLOCK / 2;

// What a call of the worker may spend, in thousands of cost units. In play, new ground takes some thirty frames: all of
// it in one would hold the game up at each border of blocks.
constexpr uint32_t BUDGETS[] = {10, 5000, 5000000};
constexpr TrnCost BUDGET_UNIT = 1000;
constexpr uint32_t CALM = 3, FINER_NEARBY = 10, JUMPED = 5000;

// Costs of single steps. Those of the Light task and of textures stand where they are done.
constexpr TrnCost PREDECIMATE_COST = 45, STITCH_COST = 5, LIGHT_COST = 1000;
constexpr TrnCost VERTICES_COST[] = {120, 1000};     // by form
constexpr TrnCost GEOSET_COST[] = {100, 130}, TABLES_COST = 870;
constexpr TrnCost MOST_COST = 1000;
TrnCost DecimateCost(uint32_t leaves)
{
    return std::min<TrnCost>(MOST_COST, (1433 * leaves + 204800) >> 10);
}
TrnCost IndexCost(uint32_t leaves)
{
    return std::min<TrnCost>(MOST_COST, leaves + 100);
}

struct Prefs
{
    uint32_t reflection = 1;
    uint32_t detail = 2;
};
Prefs s_prefs;

int32_t BlockColumns(const Terrain& terrain)
{
    return static_cast<int32_t>(terrain.columns / TRN_CELLS);
}
int32_t BlockRows(const Terrain& terrain)
{
    return static_cast<int32_t>(terrain.rows / TRN_CELLS);
}

int32_t RadiusOf(float viewDistance)
{
    return std::clamp(MathRoundToInt(std::min(viewDistance, 1e6f) / MAP_BLOCK), LEAST_RADIUS, MOST_RADIUS);
}

// --- Queues ---

void Queue(TerrainMesh& mesh, TrnChunk& chunk, TrnTaskKind kind)
{
    TrnTask& task = chunk.tasks[kind];
    task.phase = task.progress = 0;     // what is half done may be wanted otherwise now
    if (task.link.IsLinked())
        return;
    task.stamp = mesh.stamp;
    task.chunk = &chunk;
    mesh.queues[kind].Append(task);
}

void QueueDecimation(TerrainMesh& mesh)
{
    mesh.decimationWanted = mesh.stamp;
    if (mesh.decimation.link.IsLinked())
        return;     // once more when it is done
    mesh.decimation.stamp = mesh.stamp;
    mesh.queues[TRN_TASK_DECIMATE].Append(mesh.decimation);
}

void QueueGeometry(TerrainMesh& mesh, TrnChunk& chunk)
{
    Queue(mesh, chunk, TRN_TASK_BUILD);
    Queue(mesh, chunk, TRN_TASK_PREDECIMATE);
    Queue(mesh, chunk, TRN_TASK_TEXTURE);
    QueueDecimation(mesh);
}

// What is worked on next, or null. Of the oldest stamp, the first kind.
TrnTask* FindNextTask(TerrainMesh& mesh, TrnTaskKind& kind)
{
    TrnTask* next = nullptr;
    for (uint32_t i = 0; i < TRN_TASKS; ++i)
        if (TrnTask* task = mesh.queues[i].First(); task && (!next || task->stamp < next->stamp))
        {
            next = task;
            kind = static_cast<TrnTaskKind>(i);
        }
    return next;
}

// --- How fine a block should be ---

enum ChunkNeeds : uint32_t
{
    NEEDS_NOTHING = 0,
    NEEDS_GEOMETRY = 1,
    NEEDS_TEXTURE = 2
};

float DistanceTo(float place, float from, float to)
{
    return std::max({from - place, place - to, 0.0f});
}

ChunkNeeds Classify(const TerrainMesh& mesh, TrnChunk& chunk)
{
    constexpr int32_t LAST_LEVEL = 3;
    constexpr float MARGIN = 0.30707f;     // so that standing on a border of blocks decides nothing
    const bool hasHighForm = TrnGetDetail(mesh.terrain) >= TRN_FIRST_HIGH_DETAIL;
    const float fine = (hasHighForm ? MAP_BLOCK : HALF_BLOCK) - MARGIN;
    chunk.distance = std::max(DistanceTo(mesh.eye.x, chunk.origin.x, chunk.origin.x + MAP_BLOCK),
                              DistanceTo(mesh.eye.y, chunk.origin.y - MAP_BLOCK, chunk.origin.y));
    const float beyond = std::min(std::max(chunk.distance - fine, 0.0f) / MAP_BLOCK, float{LAST_LEVEL});
    const int32_t before = std::exchange(chunk.wantedLevel, MathCeilToInt(beyond));
    const bool isNear = chunk.wantedLevel == 0;

    const uint32_t flagsBefore = chunk.flags;
    chunk.flags &= ~(TRN_CHUNK_SPLIT_FULLY | TRN_CHUNK_WANTS_HIGH);
    if (!isNear || !hasHighForm)
        chunk.flags &= ~TRN_CHUNK_AWAITS_HIGH;
    if (isNear)
        chunk.flags |= TRN_CHUNK_SPLIT_FULLY;
    if (isNear && hasHighForm)
    {
        chunk.flags |= TRN_CHUNK_WANTS_HIGH;
        if (!(flagsBefore & TRN_CHUNK_WANTS_HIGH))
            chunk.flags |= TRN_CHUNK_AWAITS_HIGH;
    }
    if ((chunk.flags ^ flagsBefore) & TRN_CHUNK_WANTS_HIGH)
        return NEEDS_GEOMETRY;
    return chunk.wantedLevel == before ? NEEDS_NOTHING : NEEDS_TEXTURE;
}

void RefreshChunks(TerrainMesh& mesh)
{
    mesh.viewChanged = false;
    mesh.chunks.ForEach(
        [&](TrnChunk& chunk, int32_t, int32_t)
        {
            if (!(chunk.flags & TRN_CHUNK_VALID))
                return;
            const ChunkNeeds needs = Classify(mesh, chunk);
            if (needs == NEEDS_GEOMETRY)
                QueueGeometry(mesh, chunk);
            else if (needs == NEEDS_TEXTURE)
                Queue(mesh, chunk, TRN_TASK_TEXTURE);
            Queue(mesh, chunk, TRN_TASK_PREDECIMATE);
            QueueDecimation(mesh);
        });
}

// --- Blocks come and go ---

void Enter(TerrainMesh& mesh, TrnChunk& chunk, int32_t column, int32_t row)
{
    chunk.column = column;
    chunk.row = row;
    chunk.origin = {mesh.terrain.rect.x0 + MAP_BLOCK * static_cast<float>(column),
                    mesh.terrain.rect.y1 - MAP_BLOCK * static_cast<float>(row)};
    chunk.flags = TRN_CHUNK_IS_NEW | TRN_CHUNK_NEVER_CUT;
    chunk.wantedLevel = chunk.level = -1;
    chunk.drawnBox = chunk.currentBox = 0;
    chunk.boxes[0].Reset();
    chunk.boxes[0].ResetTriangles();
    QueueGeometry(mesh, chunk);
}

void Leave(TrnChunk& chunk)
{
    for (TrnTask& task : chunk.tasks)
    {
        task.link.Unlink();
        task.phase = 0;
    }
    for (ListLink* link : {&chunk.toCut, &chunk.toStitch, &chunk.toIndex, &chunk.toCommit})
        link->Unlink();
    for (uint32_t i = 0; i < TRN_SIDES; ++i)
        if (TrnChunk* neighbour = std::exchange(chunk.neighbours[i], nullptr))
            neighbour->neighbours[TrnOpposite(static_cast<TrnSide>(i))] = nullptr;
    chunk.flags = 0;
    chunk.demands = {};
    chunk.newDemands = 0;
    chunk.hasIndices = false;
    chunk.model.reset();
    chunk.borderModel.reset();
    chunk.geoset.reset();
    chunk.nextGeoset.reset();
    chunk.material.reset();
    chunk.nextMaterial.reset();
    chunk.lightTexture.reset();
}

void LinkNeighbours(TerrainMesh& mesh, TrnChunk& chunk)
{
    constexpr int32_t STEPS[TRN_SIDES][2] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}};
    for (uint32_t i = 0; i < TRN_SIDES; ++i)
    {
        TrnChunk* neighbour = mesh.chunks.Find(chunk.column + STEPS[i][0], chunk.row + STEPS[i][1]);
        if (!neighbour || !(neighbour->flags & TRN_CHUNK_VALID))
            continue;
        chunk.neighbours[i] = neighbour;
        neighbour->neighbours[TrnOpposite(static_cast<TrnSide>(i))] = &chunk;
    }
}

// --- Steps ---

TrnStep StepBuild(TerrainMesh& mesh, TrnChunk& chunk, TrnTask& task, TrnCost& budget)
{
    if (!(chunk.flags & TRN_CHUNK_VALID))
    {
        chunk.flags |= TRN_CHUNK_VALID;
        LinkNeighbours(mesh, chunk);
        Classify(mesh, chunk);
    }
    const bool isHigh = chunk.flags & TRN_CHUNK_WANTS_HIGH, isNew = chunk.flags & TRN_CHUNK_IS_NEW;
    if (!task.phase)
    {
        if (!TrnPay(budget, VERTICES_COST[isHigh]))
            return TrnStep::WAITS;
        task.progress = isHigh;
        TrnBuildVertices(mesh, chunk);
        task.phase = 1;
        return TrnStep::GOES_ON;
    }
    if (task.progress != uint32_t{isHigh})
    {
        task.phase = 0;     // the eye has moved meanwhile
        return TrnStep::GOES_ON;
    }
    if (!TrnPay(budget, GEOSET_COST[isHigh] + (isNew ? TABLES_COST : 0)))
        return TrnStep::WAITS;
    if (isNew)
    {
        TrnFindRoughness(mesh.terrain, chunk);
        TrnFindSummits(mesh.terrain, chunk);
        chunk.flags &= ~TRN_CHUNK_IS_NEW;
    }
    TrnMakeGeoset(mesh, chunk);
    chunk.flags |= TRN_CHUNK_MUST_CHANGE;
    if (!chunk.toCommit.IsLinked())
        mesh.toCommit.Append(chunk);
    return TrnStep::DONE;
}

TrnStep StepPredecimate(TerrainMesh& mesh, TrnChunk& chunk, TrnTask&, TrnCost& budget)
{
    if (!TrnPay(budget, PREDECIMATE_COST))
        return TrnStep::WAITS;
    if (chunk.flags & TRN_CHUNK_VALID)
        TrnPredecimate(mesh, chunk);
    return TrnStep::DONE;
}

TrnStep StepDecimation(TerrainMesh& mesh, TrnCost& budget)
{
    if (TrnChunk* chunk = mesh.toCut.First())
    {
        if (!TrnPay(budget, DecimateCost(chunk->Current().LeafCount())))
            return TrnStep::WAITS;
        TrnDecimate(mesh, *chunk);
        return TrnStep::GOES_ON;
    }
    if (TrnChunk* chunk = mesh.toStitch.First())
    {
        if (!TrnPay(budget, STITCH_COST))
            return TrnStep::WAITS;
        TrnStitch(mesh, *chunk);
        return TrnStep::GOES_ON;
    }
    if (TrnChunk* chunk = mesh.toIndex.First())
    {
        if (!TrnPay(budget, IndexCost(chunk->Current().LeafCount())))
            return TrnStep::WAITS;
        TrnBuildIndices(mesh, *chunk);
        return TrnStep::GOES_ON;
    }
    return TrnStep::DONE;
}

TrnStep StepLight(TerrainMesh& mesh, TrnChunk& chunk, TrnTask&, TrnCost& budget)
{
    if (!TrnPay(budget, LIGHT_COST))
        return TrnStep::WAITS;
    constexpr int32_t CELLS = TRN_CELLS;
    const int32_t left = chunk.column * CELLS, top = chunk.row * CELLS;
    TrnLightRegion(mesh.terrain.heights, {left, top, left + CELLS + 1, top + CELLS + 1}, mesh.terrain.sunElevation,
                   mesh.terrain.intensity);
    return TrnStep::DONE;
}

TrnStep Step(TerrainMesh& mesh, TrnTaskKind kind, TrnTask& task, TrnCost& budget)
{
    constexpr TrnStep (*STEPS[])(TerrainMesh&, TrnChunk&, TrnTask&, TrnCost&) = {StepBuild, StepPredecimate, nullptr,
                                                                                 StepLight, TrnStepTexture};
    return kind == TRN_TASK_DECIMATE ? StepDecimation(mesh, budget) : STEPS[kind](mesh, *task.chunk, task, budget);
}

void CommitChunks(TerrainMesh& mesh)
{
    while (TrnChunk* chunk = mesh.toCommit.First())
        TrnCommit(mesh, *chunk);
}

void Finish(TerrainMesh& mesh, TrnTask& task)
{
    task.link.Unlink();
    task.phase = 0;
    // Each stamp has its own: what it brings must fit together before it shows.
    if (&task == &mesh.decimation && mesh.decimationWanted != task.stamp)
    {
        ++task.stamp;
        mesh.queues[TRN_TASK_DECIMATE].Append(task);
    }
}

// Works until the budget is spent, at least that of the urgency. What one stamp brought shows when the next one begins.
void Work(TerrainMesh& mesh, uint32_t units = 0)
{
    if (mesh.isSuspended)
        return;
    TrnCost budget = BUDGET_UNIT * (units ? units : std::max(mesh.leastBudget, mesh.urgency));
    mesh.urgency = mesh.urgency == JUMPED ? CALM : std::max(mesh.urgency - 1, CALM);
    for (;;)
    {
        TrnTaskKind kind{};
        TrnTask* task = FindNextTask(mesh, kind);
        if (!task || task->stamp != mesh.lastStamp)
        {
            CommitChunks(mesh);
            if (mesh.viewChanged)
            {
                RefreshChunks(mesh);
                continue;
            }
            if (!task)
                return;
            mesh.lastStamp = task->stamp;
        }
        const TrnStep step = budget > 0 ? Step(mesh, kind, *task, budget) : TrnStep::WAITS;
        if (step == TrnStep::WAITS)
            return;
        if (step == TrnStep::DONE)
            Finish(mesh, *task);
    }
}

bool HasWork(TerrainMesh& mesh)
{
    TrnTaskKind kind{};
    return mesh.viewChanged || FindNextTask(mesh, kind);
}

// --- The eye ---

// Whether one of the four blocks around the nearest corner of blocks isn't as fine as it should be.
bool AwaitsHigh(TerrainMesh& mesh)
{
    for (const int32_t column : {(mesh.halfColumn - 1) >> 1, (mesh.halfColumn + 1) >> 1})
        for (const int32_t row : {(mesh.halfRow - 1) >> 1, (mesh.halfRow + 1) >> 1})
            if (const TrnChunk* chunk = mesh.chunks.Find(column, row); chunk && chunk->flags & TRN_CHUNK_AWAITS_HIGH)
                return true;
    return false;
}

void MoveWindow(TerrainMesh& mesh)
{
    const int32_t column = mesh.halfColumn >> 1, row = mesh.halfRow >> 1;
    const int32_t columns = BlockColumns(mesh.terrain), rows = BlockRows(mesh.terrain);
    const PartitionRange range = {std::clamp(column - mesh.radius, 0, columns), std::clamp(row - mesh.radius, 0, rows),
                                  std::clamp(column + mesh.radius + 1, 0, columns),
                                  std::clamp(row + mesh.radius + 1, 0, rows)};
    mesh.chunks.MoveTo(
        range, [](TrnChunk& chunk, int32_t, int32_t) { Leave(chunk); },
        [&](TrnChunk& chunk, int32_t x, int32_t y) { Enter(mesh, chunk, x, y); });
}

void LookFrom(TerrainMesh& mesh, const Vec3& eye, bool works)
{
    const Vec2 step = {eye.x - mesh.eye.x, eye.y - mesh.eye.y};
    mesh.eye = eye;
    const Rect& rect = mesh.terrain.rect;
    const auto halfOf = [](float distance) { return MathFloorToInt(std::clamp(distance / HALF_BLOCK, -1e6f, 1e6f)); };
    const int32_t halfColumn = halfOf(eye.x - rect.x0), halfRow = halfOf(rect.y1 - eye.y);
    if (halfColumn != mesh.halfColumn || halfRow != mesh.halfRow)
    {
        mesh.halfColumn = halfColumn;
        mesh.halfRow = halfRow;
        ++mesh.stamp;
        MoveWindow(mesh);
        mesh.viewChanged = true;
    }

    const uint32_t urgency = Vec2LengthSquared(step) > HALF_BLOCK * HALF_BLOCK ? JUMPED
                             : AwaitsHigh(mesh)                                ? FINER_NEARBY
                                                                               : CALM;
    mesh.urgency = mesh.hasPaused ? std::max(urgency, mesh.urgency) : urgency;
    mesh.hasPaused = !works;
}
}

TerrainMesh::TerrainMesh(Terrain& ground)
    : terrain(ground), radius(RadiusOf(ground.viewDistance)),
      chunks(static_cast<uint32_t>(std::min(2 * radius + 1, BlockColumns(ground))),
             static_cast<uint32_t>(std::min(2 * radius + 1, BlockRows(ground))))
{
}

TerrainMesh& TrnMeshOf(Terrain& terrain)
{
    if (!terrain.mesh)
        terrain.mesh = std::make_unique<TerrainMesh>(terrain);
    return *terrain.mesh;
}

void TrnUpdateFrame(Terrain& terrain, const Vec3& eye, const Vec3&, bool works)
{
    if (!PropIsInteractive())
        return;
    TerrainMesh& mesh = TrnMeshOf(terrain);
    LookFrom(mesh, eye, works);
    // After a jump there is no ground at all, so that can't wait.
    if (works || mesh.urgency == JUMPED)
        Work(mesh);
}

void TrnRender(Terrain& terrain, uint32_t view, std::vector<HGrModel>& models)
{
    if (!terrain.mesh)
        return;
    constexpr uint32_t LEVEL = MAP_VIS_LEVELS - 1;     // whose cells are blocks
    terrain.mesh->chunks.ForEach(
        [&](TrnChunk& chunk, int32_t column, int32_t row)
        {
            if (!(chunk.flags & TRN_CHUNK_VALID) || !(MapVisViews(LEVEL, column, row) >> view & 1))
                return;
            TrnUpdateBorderModel(*terrain.mesh, chunk);
            for (const HGrModel model : {chunk.model.get(), chunk.borderModel.get()})
                if (model)
                    models.push_back(model);
        });
}

void TrnSetBudgetMode(Terrain& terrain, TrnBudget mode)
{
    if (ED_CHECK(static_cast<uint32_t>(mode) < std::size(BUDGETS)))
        TrnMeshOf(terrain).leastBudget = BUDGETS[static_cast<uint32_t>(mode)];
}

void TrnEnableUpdates(Terrain& terrain, bool enable)
{
    TrnMeshOf(terrain).isSuspended = !enable;
}

void TrnToggleDebug(Terrain& terrain)
{
    TerrainMesh& mesh = TrnMeshOf(terrain);
    mesh.showsBorders = !mesh.showsBorders;
}

void TrnRequeueChunks(Terrain& terrain, uint32_t flags)
{
    if (!terrain.mesh)
        return;
    TerrainMesh& mesh = *terrain.mesh;
    ++mesh.stamp;
    mesh.chunks.ForEach(
        [&](TrnChunk& chunk, int32_t, int32_t)
        {
            if (!(chunk.flags & TRN_CHUNK_VALID))
                return;
            if (flags & TRN_REQUEUE_LIGHT)
                Queue(mesh, chunk, TRN_TASK_LIGHT);
            if (flags & TRN_REQUEUE_VERTICES && chunk.flags & TRN_CHUNK_WANTS_HIGH)
                QueueGeometry(mesh, chunk);
            else
                Queue(mesh, chunk, TRN_TASK_TEXTURE);
        });
}

void TrnFlushTasks(Terrain& terrain)
{
    if (terrain.mesh && HasWork(*terrain.mesh))
        Work(*terrain.mesh, JUMPED);
}

void TrnUpdateUntilChunkReady(TerrainMesh& mesh, const TrnChunk& chunk)
{
    const bool wasSuspended = std::exchange(mesh.isSuspended, false);
    if (mesh.urgency == JUMPED)
        Work(mesh, JUMPED);
    while (chunk.flags & TRN_CHUNK_NEVER_CUT && HasWork(mesh))
        Work(mesh, CALM);
    mesh.isSuspended = wasSuspended;
}

void TrnPrefSet(TrnPref pref, uint32_t value)
{
    if (pref == TrnPref::DETAIL ? ED_CHECK(value <= 4) : ED_CHECK(pref == TrnPref::REFLECTION && value <= 3))
        (pref == TrnPref::DETAIL ? s_prefs.detail : s_prefs.reflection) = value;
}

uint32_t TrnPrefGet(TrnPref pref)
{
    return ED_CHECK(pref == TrnPref::DETAIL || pref == TrnPref::REFLECTION) && pref == TrnPref::REFLECTION
               ? s_prefs.reflection
               : s_prefs.detail;
}

void TrnPrefsApply(Terrain& terrain)
{
    if (!terrain.look || TrnGetDetail(terrain) == s_prefs.detail)
        return;
    TrnSetDetail(terrain, s_prefs.detail);
    if (!terrain.mesh)
        return;
    TerrainMesh& mesh = *terrain.mesh;
    ++mesh.stamp;
    mesh.chunks.ForEach([&](TrnChunk& chunk, int32_t, int32_t) { QueueGeometry(mesh, chunk); });
    mesh.viewChanged = true;
    TrnFlushTasks(terrain);
}
