#include "Graphics/Core/GrTrans.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/grint.h"

#include <cmath>

// A view is captured when it is first asked for after the camera changed. Records that nobody holds any more are kept
// for the next capture, so that a steady frame allocates nothing.
class GrView final : public GrIdObject
{
public:
    void Capture(const GrMatrix& view, const GrMatrix& projection, const GrMatrix& inverseProjection);
    void SetOccluders(std::span<const GrOccluder> quads);

    const GrMatrix& View() const { return m_view; }
    const GrMatrix& Projection() const { return m_projection; }
    GrFrustum Frustum() const { return {m_planes, m_corners}; }
    GrCullData CullData() const { return {Id(), m_sides, m_planes[4], m_depthExtent, m_occluders}; }

    ListLink byFree;

private:
    void Destroy() override;

    GrMatrix m_view;
    GrMatrix m_projection;
    GrPlane m_planes[GR_VIEW_PLANES];
    GrSidePlanes m_sides;     // the first four of them
    Vec3 m_corners[5];
    float m_depthExtent;
    Array<GrPlane> m_occluders;
};

namespace
{
constexpr uint32_t LEVELS = GR_TRANS_PUSHES + 1;
constexpr float AXIS_TOLERANCE = 0.02f;     // of its squared length
constexpr float UP_TOLERANCE = 0.01f;
constexpr float MOST_SCALE = 10000;
constexpr float EVEN_SCALE = 0.0001f;     // squared difference of factors that count as equal

constexpr uint32_t INVERSE_PROJECTION = GR_TRANS_STACKS;     // the stack behind the public ones

// A change goes to the slot after the current one, so what was current at a push is still there after the pop.
struct Stack
{
    uint32_t base[LEVELS] = {};     // base[n]: what was current when level n began; slot 0 is never changed
    uint32_t level = 0;
    uint32_t current = 0;
    GrMatrix slots[GR_TRANS_SLOTS] = {GR_MATRIX_IDENTITY};

    const GrMatrix& Current() const { return slots[current]; }
    bool CanAdvance() const { return current + 1 < GR_TRANS_SLOTS; }
    void Advance(const GrMatrix& matrix) { slots[++current] = matrix; }

    // Whether the current matrix belongs to the level below as well.
    bool IsShared() const { return current == base[level]; }
    GrMatrix& Writable()
    {
        if (IsShared())
            Advance(Current());
        return slots[current];
    }
    void Load(const GrMatrix& matrix)
    {
        current = base[level];
        Advance(matrix);
    }
    void Push() { base[++level] = current; }
    void Pop(uint32_t levels)
    {
        level -= levels;
        current = base[level + 1];
    }
};

struct Views
{
    GrView* current = nullptr;     // with a reference; null after each change of the camera
    List<GrView, &GrView::byFree> free;
};

constinit Stack s_stacks[GR_TRANS_STACKS + 1] = {};

Views& ViewRecords()
{
    static Views& views = *new Views;
    return views;
}

void ForgetView()
{
    if (GrView* view = std::exchange(ViewRecords().current, nullptr))
        view->Release();
}

// Runs the operation on the stack, and on the inverse projection as well where that one must follow.
template <typename Operation>
void ForEachAffected(GrTransStack stack, Operation&& operation)
{
    operation(s_stacks[stack]);
    if (stack == GR_TRANS_PROJECTION)
        operation(s_stacks[INVERSE_PROJECTION]);
}

template <typename Test>
bool AllAffected(GrTransStack stack, Test&& test)
{
    return test(s_stacks[stack]) && (stack != GR_TRANS_PROJECTION || test(s_stacks[INVERSE_PROJECTION]));
}

void WillChange(GrTransStack stack)
{
    if (stack == GR_TRANS_PROJECTION || stack == GR_TRANS_VIEW)
        ForgetView();
}

// Multiplies the current matrix, and its inverse from the other side. Only the projection needs the inverse.
template <typename Inverse>
void Multiply(GrTransStack stack, const GrMatrix& matrix, Inverse&& inverse)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS) || !ED_CHECK(AllAffected(stack, [](Stack& s) { return s.CanAdvance(); })))
        return;
    WillChange(stack);
    Stack& s = s_stacks[stack];
    s.Advance(GrMatrixMultiply(s.Current(), matrix));
    if (stack == GR_TRANS_PROJECTION)
    {
        Stack& inverted = s_stacks[INVERSE_PROJECTION];
        inverted.Advance(GrMatrixMultiply(inverse(), inverted.Current()));
    }
}

GrMatrix Transposed(const GrMatrix& m)
{
    const auto& r = m.rows;
    const Vec3 t = {r[0][3], r[1][3], r[2][3]};
    GrMatrix transposed = m;
    for (size_t row = 0; row < 3; ++row)
    {
        for (size_t column = 0; column < 3; ++column)
            transposed.rows[row][column] = r[column][row];
        transposed.rows[row][3] = -(r[0][row] * t.x + r[1][row] * t.y + r[2][row] * t.z);
    }
    return transposed;
}

void MultiplyScaled(GrTransStack stack, const Vec3& s, const Vec3& t, uint32_t flags)
{
    if (!ED_CHECK(stack != GR_TRANS_VIEW))
        return;
    Multiply(stack, {{{s.x, 0, 0, t.x}, {0, s.y, 0, t.y}, {0, 0, s.z, t.z}}, flags},
             [&] {
                 return GrMatrix{
                     {{1 / s.x, 0, 0, -t.x / s.x}, {0, 1 / s.y, 0, -t.y / s.y}, {0, 0, 1 / s.z, -t.z / s.z}}, flags};
             });
}

uint32_t ScaleFlags(const Vec3& s)
{
    const float xy = s.x - s.y, yz = s.y - s.z;
    return xy * xy + yz * yz < EVEN_SCALE ? GR_MATRIX_SCALED : GR_MATRIX_SCALED | GR_MATRIX_NONUNIFORM;
}

// Models may be scaled to nothing, mirrored, and by mistake to anything.
bool IsScale(GrTransStack stack, const Vec3& s)
{
    const auto all = [&](auto&& accept) { return accept(s.x) && accept(s.y) && accept(s.z); };
    if (stack == GR_TRANS_TEXTURE || stack == GR_TRANS_BUMP)
        return true;
    if (stack != GR_TRANS_MODEL)
        return ED_CHECK(all([](float factor) { return factor > 0 && factor < MOST_SCALE; }));
    if (all([](float factor) { return std::abs(factor) < MOST_SCALE; }))
        return true;
    LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "A model's scale was left out: it is too large, or no number");
    return false;
}

GrPlane PlaneThrough(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& on)
{
    const Vec3 n = Vec3TriangleNormal(a, b, c);
    return {n.x, n.y, n.z, -Vec3Dot(n, on)};
}

GrPlane Negated(const GrPlane& plane)
{
    return {-plane.a, -plane.b, -plane.c, -plane.d};
}
}

// --- Loading and levels ---

void GrTransLoadIdentity(GrTransStack stack)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS) ||
        !ED_CHECK(AllAffected(stack, [](Stack& s) { return s.base[s.level] + 1 < GR_TRANS_SLOTS; })))
        return;
    WillChange(stack);
    ForEachAffected(stack, [](Stack& s) { s.Load(GR_MATRIX_IDENTITY); });
}

void GrTransLoadMatrix(GrTransStack stack, const GrMatrix& matrix)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS))
        return;
    Stack& s = s_stacks[stack];
    if (!ED_CHECK(s.base[s.level] + 1 < GR_TRANS_SLOTS))
        return;
    const GrMatrix copy = matrix;     // it may be one of the stack's own
    s.Load(copy);
}

const GrMatrix& GrTransGetMatrix(GrTransStack stack)
{
    return ED_CHECK(stack < GR_TRANS_STACKS) ? s_stacks[stack].Current() : GR_MATRIX_IDENTITY;
}

void GrTransPush(GrTransStack stack)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS) ||
        !ED_CHECK(AllAffected(stack, [](Stack& s) { return s.level + 1 < LEVELS; })))
        return;
    WillChange(stack);
    ForEachAffected(stack, [](Stack& s) { s.Push(); });
}

void GrTransPop(GrTransStack stack, uint32_t levels)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS) || !ED_CHECK(levels > 0 && s_stacks[stack].level >= levels))
        return;
    WillChange(stack);
    ForEachAffected(stack, [levels](Stack& s) { s.Pop(levels); });
}

void GrTransPopPush(GrTransStack stack, uint32_t levels)
{
    if (levels == 0)
        return GrTransPush(stack);
    if (!ED_CHECK(stack < GR_TRANS_STACKS) || !ED_CHECK(s_stacks[stack].level >= levels))
        return;
    WillChange(stack);
    ForEachAffected(stack,
                    [levels](Stack& s)
                    {
                        s.level -= levels - 1;
                        s.current = s.base[s.level];
                    });
}

void GrTransPopRelative(GrTransStack stack)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS) || !ED_CHECK(s_stacks[stack].level > 0) ||
        !ED_CHECK(AllAffected(stack, [](Stack& s) { return s.base[s.level] + 1 < GR_TRANS_SLOTS; })))
        return;
    WillChange(stack);

    Stack& s = s_stacks[stack];
    const GrMatrix from = s.Current();
    s.Pop(1);
    if (stack == GR_TRANS_PROJECTION)
    {
        Stack& inverted = s_stacks[INVERSE_PROJECTION];
        const GrMatrix inverse = inverted.Current();
        inverted.Pop(1);
        inverted.Advance(GrMatrixMultiply(inverted.Current(), from));
        s.Advance(GrMatrixMultiply(inverse, s.Current()));
        return;
    }
    GrMatrix inverse = from;
    if (from.flags & (GR_MATRIX_NONUNIFORM | GR_MATRIX_SHEARED))
        GrMatrixInvert(inverse);
    else
        GrMatrixInvertRigid(inverse);
    s.Advance(GrMatrixMultiply(inverse, s.Current()));
}

// --- Multiplication ---

void GrTransTranslate(GrTransStack stack, const Vec3& v)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS) ||
        !ED_CHECK(AllAffected(stack, [](Stack& s) { return !s.IsShared() || s.CanAdvance(); })))
        return;
    WillChange(stack);
    GrMatrix& current = s_stacks[stack].Writable();
    current = GrMatrixTranslateLocal(current, v);
    if (stack == GR_TRANS_PROJECTION)
    {
        GrMatrix& inverse = s_stacks[INVERSE_PROJECTION].Writable();
        inverse = GrMatrixTranslateWorld(inverse, -v);
    }
}

void GrTransRotate(GrTransStack stack, const Vec3& axis, float radians)
{
    if (!ED_CHECK(std::abs(Vec3LengthSquared(axis) - 1) < AXIS_TOLERANCE))
        return;
    const float c = std::cos(radians), s = std::sin(radians), k = 1 - c;
    const auto [x, y, z] = axis;
    const GrMatrix rotation = {{{c + k * x * x, k * x * y + z * s, k * x * z - y * s, 0},
                                {k * x * y - z * s, c + k * y * y, k * y * z + x * s, 0},
                                {k * x * z + y * s, k * y * z - x * s, c + k * z * z, 0}},
                               GR_MATRIX_ROTATED};
    Multiply(stack, rotation, [&] { return Transposed(rotation); });
}

void GrTransScale(GrTransStack stack, float factor)
{
    if (IsScale(stack, {factor, factor, factor}))
        MultiplyScaled(stack, {factor, factor, factor}, {}, GR_MATRIX_SCALED);
}

void GrTransScaleXyz(GrTransStack stack, const Vec3& factors)
{
    if (IsScale(stack, factors))
        MultiplyScaled(stack, factors, {}, ScaleFlags(factors));
}

void GrTransScaleTranslate(GrTransStack stack, const Vec3& factors, const Vec3& v)
{
    if (IsScale(stack, factors))
        MultiplyScaled(stack, factors, v, ScaleFlags(factors));
}

void GrTransMultiplyAxes(GrTransStack stack, const GrMatrixRows& rows)
{
    GrMatrix axes;
    std::copy(&rows[0][0], &rows[0][0] + 12, &axes.rows[0][0]);
    axes.flags = GR_MATRIX_ROTATED;
    Multiply(stack, axes, [&] { return Transposed(axes); });
}

void GrTransLookAt(GrTransStack stack, const Vec3& eye, const Vec3& target, const Vec3& up)
{
    if (!ED_CHECK(std::abs(std::sqrt(Vec3LengthSquared(up)) - 1) < UP_TOLERANCE))
        return;
    const Vec3 f = Vec3NormalizeTo(target - eye);
    const Vec3 s = Vec3NormalizeTo(Vec3Cross(up, f));
    const Vec3 u = Vec3NormalizeTo(Vec3Cross(f, s));
    const GrMatrix camera = {
        {{s.x, s.y, s.z, -Vec3Dot(s, eye)}, {u.x, u.y, u.z, -Vec3Dot(u, eye)}, {f.x, f.y, f.z, -Vec3Dot(f, eye)}},
        GR_MATRIX_ROTATED};
    Multiply(stack, camera,
             [&] {
                 return GrMatrix{{{s.x, u.x, f.x, eye.x}, {s.y, u.y, f.y, eye.y}, {s.z, u.z, f.z, eye.z}},
                                 GR_MATRIX_ROTATED};
             });
}

void GrTransFrustum(GrTransStack stack, const Rect& window, float distance)
{
    const float w = window.x1 - window.x0, h = window.y1 - window.y0;
    if (!ED_CHECK(stack != GR_TRANS_VIEW) || !ED_CHECK(w != 0 && h != 0 && distance != 0))
        return;
    const float sx = 2 / w, sy = 2 / h, depth = 1 / distance;
    const float tx = -((window.x1 + window.x0) * depth / w), ty = -((window.y1 + window.y0) * depth / h);
    uint32_t flags = GR_MATRIX_SCALED | GR_MATRIX_NONUNIFORM;
    if (tx != 0 || ty != 0)
        flags |= GR_MATRIX_SHEARED;
    Multiply(stack, {{{sx, 0, tx, 0}, {0, sy, ty, 0}, {0, 0, depth, 0}}, flags},
             [&]
             {
                 return GrMatrix{
                     {{1 / sx, 0, -distance * tx / sx, 0}, {0, 1 / sy, -distance * ty / sy, 0}, {0, 0, distance, 0}},
                     flags};
             });
}

void GrTransPerspective(GrTransStack stack, float diagonalRadians, float distance)
{
    const float slope = std::tan(diagonalRadians / 2);
    if (!ED_CHECK(slope != 0))
        return;
    const uint32_t width = GrDeviceGetSetting(nullptr, GR_SET_WIDTH),
                   height = GrDeviceGetSetting(nullptr, GR_SET_HEIGHT);
    const float aspect = width && height ? static_cast<float>(width) / static_cast<float>(height) : 1;
    const float h = slope * distance / std::sqrt(aspect * aspect + 1);
    GrTransFrustum(stack, {-h * aspect, -h, h * aspect, h}, distance);
}

void GrTransOrtho(GrTransStack stack, const Rect& window, float depth)
{
    const float w = window.x1 - window.x0, h = window.y1 - window.y0;
    if (!ED_CHECK(w != 0 && h != 0 && depth != 0))
        return;
    const float tx = -(window.x0 + window.x1) / w, ty = -(window.y0 + window.y1) / h;
    constexpr uint32_t FLAGS = GR_MATRIX_SCALED | GR_MATRIX_NONUNIFORM | GR_MATRIX_ORTHO;
    Multiply(stack, {{{2 / w, 0, 0, tx}, {0, 2 / h, 0, ty}, {0, 0, 1 / depth, 0}}, FLAGS},
             [&] {
                 return GrMatrix{{{w / 2, 0, 0, -tx * w / 2}, {0, h / 2, 0, -ty * h / 2}, {0, 0, depth, 0}}, FLAGS};
             });
}

void GrTransMultiplyScreenRect(GrTransStack stack, const Rect& from, const Rect& to, const Vec2& offset,
                               const Vec2& scale, bool isPerspective)
{
    const float w = from.x1 - from.x0, h = from.y1 - from.y0;
    if (!ED_CHECK(stack != GR_TRANS_VIEW) || !ED_CHECK(w != 0 && h != 0))
        return;
    const float sx = (to.x1 - to.x0) / w * scale.x, sy = (to.y1 - to.y0) / h * scale.y;
    const float tx = ((to.x0 + to.x1) - (from.x0 + from.x1)) / 2 + offset.x;
    const float ty = ((to.y0 + to.y1) - (from.y0 + from.y1)) / 2 + offset.y;
    if (!ED_CHECK(stack != GR_TRANS_PROJECTION || (sx != 0 && sy != 0)))
        return;

    uint32_t flags = 0;
    if (sx != 1 || sy != 1)
        flags = sx == sy ? GR_MATRIX_SCALED : GR_MATRIX_SCALED | GR_MATRIX_NONUNIFORM;
    if (isPerspective && (tx != 0 || ty != 0))
        flags |= GR_MATRIX_SHEARED;

    // A perspective divides by z, so what moves the picture must grow with z.
    const auto matrix = [&](float x, float y, float moveX, float moveY)
    {
        GrMatrix m = {{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, 1, 0}}, flags};
        m.rows[0][isPerspective ? 2 : 3] = moveX;
        m.rows[1][isPerspective ? 2 : 3] = moveY;
        return m;
    };
    Multiply(stack, matrix(sx, sy, tx, ty), [&] { return matrix(1 / sx, 1 / sy, -tx / sx, -ty / sy); });
}

void GrTransMultiplyInverse(GrTransStack stack)
{
    const GrMatrix view = GrTransGetMatrix(GR_TRANS_VIEW);
    GrMatrix inverse = view;
    GrMatrixInvertRigid(inverse);
    Multiply(stack, inverse, [&] { return view; });
}

void GrTransStrip(GrTransStack stack, uint32_t parts)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS) ||
        !ED_CHECK(AllAffected(stack, [](Stack& s) { return !s.IsShared() || s.CanAdvance(); })))
        return;
    WillChange(stack);
    ForEachAffected(stack, [parts](Stack& s) { GrMatrixStrip(s.Writable(), parts); });
}

// --- Queries ---

void GrTransTransformPoints(GrTransStack stack, bool inverse, std::span<Vec3> points)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS))
        return;
    const bool byInverse = inverse && stack != GR_TRANS_PROJECTION;
    const GrMatrix& m = s_stacks[inverse && !byInverse ? INVERSE_PROJECTION : uint32_t(stack)].Current();
    for (Vec3& p : points)
        p = byInverse ? GrMatrixInverseTransformPoint(m, p) : GrMatrixTransformPoint(m, p);
}

void GrTransTransformVectors(GrTransStack stack, bool inverse, std::span<Vec3> vectors)
{
    if (!ED_CHECK(stack < GR_TRANS_STACKS))
        return;
    const bool byInverse = inverse && stack != GR_TRANS_PROJECTION;
    const GrMatrix& m = s_stacks[inverse && !byInverse ? INVERSE_PROJECTION : uint32_t(stack)].Current();
    for (Vec3& v : vectors)
        v = byInverse ? GrMatrixInverseTransformVector(m, v) : GrMatrixTransformVector(m, v);
}

void GrTransTransformPlanes(std::span<GrPlane> planes)
{
    const GrMatrix4x4 m = GrMatrixToDeviceProjection(s_stacks[GR_TRANS_PROJECTION].Current());
    for (GrPlane& plane : planes)
    {
        const auto column = [&, p = plane](size_t c)
        { return p.a * m.rows[0][c] + p.b * m.rows[1][c] + p.c * m.rows[2][c] + p.d * m.rows[3][c]; };
        plane = {column(0), column(1), column(2), column(3)};
    }
}

Vec3 GrTransUnproject(bool onFarPlane, float x, float y)
{
    const float s = onFarPlane ? 1 : GR_NEAR_PART;
    const Vec3 inView = GrMatrixTransformPoint(s_stacks[INVERSE_PROJECTION].Current(), {s * x, s * y, s});
    return GrMatrixInverseTransformPoint(s_stacks[GR_TRANS_VIEW].Current(), inView);
}

Vec3 GrTransScreenRay(float x, float y)
{
    const Vec3 inView = GrMatrixTransformVector(s_stacks[INVERSE_PROJECTION].Current(), {x, y, 1});
    return Vec3Normalize(GrMatrixInverseTransformVector(s_stacks[GR_TRANS_VIEW].Current(), inView));
}

Vec2 GrTransGetProjectionSlopes()
{
    const auto& p = s_stacks[GR_TRANS_PROJECTION].Current().rows;
    return {p[2][2] / p[0][0], p[2][2] / p[1][1]};
}

// --- Views ---

void GrView::Capture(const GrMatrix& view, const GrMatrix& projection, const GrMatrix& inverseProjection)
{
    TakeId(GR_ID_VIEW);
    m_view = view;
    m_projection = projection;
    const auto inWorld = [&](const Vec3& onScreen)
    { return GrMatrixInverseTransformPoint(view, GrMatrixTransformPoint(inverseProjection, onScreen)); };

    // On the screen, z is 0 at the eye and 1 on the far plane.
    constexpr Vec3 CORNERS[5] = {{0, 0, 0}, {-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}};
    std::transform(std::begin(CORNERS), std::end(CORNERS), m_corners, inWorld);
    const Vec3* p = m_corners;

    if (projection.flags & GR_MATRIX_ORTHO)
    {
        constexpr Vec3 NEAR_CORNERS[4] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
        Vec3 n[4];
        std::transform(std::begin(NEAR_CORNERS), std::end(NEAR_CORNERS), n, inWorld);
        m_planes[0] = PlaneThrough(p[1], p[4], n[3], p[1]);
        m_planes[1] = PlaneThrough(p[2], p[1], n[0], p[2]);
        m_planes[2] = PlaneThrough(p[3], p[2], n[1], p[3]);
        m_planes[3] = PlaneThrough(p[4], p[3], n[2], p[4]);
        m_planes[4] = PlaneThrough(p[3], p[4], p[1], p[3]);
    }
    else
    {
        m_planes[0] = PlaneThrough(p[1], p[4], p[0], p[1]);
        m_planes[1] = PlaneThrough(p[2], p[1], p[0], p[2]);
        m_planes[2] = PlaneThrough(p[3], p[2], p[0], p[3]);
        m_planes[3] = PlaneThrough(p[4], p[3], p[0], p[4]);
        m_planes[4] = PlaneThrough(p[1], p[2], p[3], p[1]);
    }

    for (size_t side = 0; side < 4; ++side)
    {
        m_sides.a[side] = m_planes[side].a;
        m_sides.b[side] = m_planes[side].b;
        m_sides.c[side] = m_planes[side].c;
        m_sides.d[side] = m_planes[side].d;
    }

    const Vec3 nearCentre = inWorld({0, 0, GR_NEAR_PART});
    const Vec3 farCentre = (p[1] + p[2] + p[3] + p[4]) * 0.25f;
    m_depthExtent = std::sqrt(Vec3LengthSquared(farCentre - nearCentre));
}

void GrView::SetOccluders(std::span<const GrOccluder> quads)
{
    const Vec3 eye = m_corners[0];
    m_occluders.Clear();
    for (const GrOccluder& quad : quads)
    {
        const Vec3* v = quad.corners;
        GrPlane plane = PlaneThrough(v[0], v[1], v[2], v[0]);

        // The eye lies on the outer side of the quad, so its sides may face either way.
        const bool flipped = GrPlaneDistance(plane, eye) < 0;
        m_occluders.Append(flipped ? Negated(plane) : plane);
        for (size_t j = 0; j < 4; ++j)
        {
            const Vec3 n = Vec3Normalize(Vec3Cross(v[(j + 1) % 4] - v[j], eye - v[j]));
            plane = {n.x, n.y, n.z, -Vec3Dot(n, eye)};
            m_occluders.Append(flipped ? Negated(plane) : plane);
        }
    }
}

// With its last reference a view loses its id, and waits for the next capture.
void GrView::Destroy()
{
    LeaveId();
    m_occluders.Clear();
    ViewRecords().free.Append(*this);
}

GrView* GrTransGetCurrentView()
{
    Views& views = ViewRecords();
    if (views.current)
        return views.current;
    if (!ED_CHECK(GrDeviceGetCount() > 0))
        return nullptr;
    GrView* view = views.free.PopFirst();
    if (!view)
        view = new GrView;
    view->AddRef();
    view->Capture(s_stacks[GR_TRANS_VIEW].Current(), s_stacks[GR_TRANS_PROJECTION].Current(),
                  s_stacks[INVERSE_PROJECTION].Current());
    return views.current = view;
}

void GrViewAddRef(GrView* view)
{
    view->AddRef();
}

void GrViewRelease(GrView* view)
{
    view->Release();
}

void GrViewPurge()
{
    ForgetView();
    while (GrView* view = ViewRecords().free.PopFirst())
        delete view;
}

const GrView* GrViewGetById(uint32_t view)
{
    return GrIdGetAs<GrView>(GR_ID_VIEW, view);
}

GrPlane GrViewGetDepthPlane(const GrView* view)
{
    const auto& z = view->Projection().rows[2];
    const auto& v = view->View().rows;
    const auto column = [&](size_t c) { return z[0] * v[0][c] + z[1] * v[1][c] + z[2] * v[2][c]; };
    return {column(0), column(1), column(2), column(3) + z[3]};
}

void GrTransSetOccluders(std::span<const GrOccluder> quads)
{
    if (GrView* view = GrTransGetCurrentView())
        view->SetOccluders(quads);
}

const GrMatrix& GrViewGetViewMatrix(const GrView* view)
{
    return view->View();
}

const GrMatrix& GrViewGetProjectionMatrix(const GrView* view)
{
    return view->Projection();
}

GrFrustum GrViewGetFrustum(const GrView* view)
{
    return view->Frustum();
}

GrCullData GrViewGetCullData(const GrView* view)
{
    return view->CullData();
}

void DdiViewGetMatrices(uint32_t view, DdiViewMatrices& matrices)
{
    matrices = {};
    const auto* object = GrIdGetAs<GrView>(GR_ID_VIEW, view);
    if (!object)
        return;
    const Vec3 eye = GrMatrixInverseTransformPoint(object->View(), {});
    matrices.eye[0] = eye.x;
    matrices.eye[1] = eye.y;
    matrices.eye[2] = eye.z;
    matrices.view = GrMatrixToDeviceAffine(object->View());
    matrices.projection = object->Projection().flags & GR_MATRIX_ORTHO
                              ? GrMatrixToDeviceAffine(object->Projection())
                              : GrMatrixToDeviceProjection(object->Projection());
}
