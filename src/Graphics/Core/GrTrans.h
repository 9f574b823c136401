// The transform stacks: where the camera is, and where the thing that is drawn next.
//
// Each operation multiplies from the right, so the last one is the first to act on an object's points. Begin each use
// with GrTransLoadIdentity. Models, cloth and lights copy the current matrix of a stack when they are told to; models
// are bound to the current view. A call that fails its check leaves the stacks as they are. Game thread only.
#pragma once

#include "Graphics/Core/GrBound.h"
#include "Graphics/Core/GrMatrix.h"

#include <span>

enum GrTransStack : uint32_t
{
    GR_TRANS_PROJECTION = 0,
    GR_TRANS_VIEW = 1,     // the camera: never scaled
    GR_TRANS_MODEL = 2,
    GR_TRANS_TEXTURE = 3,
    GR_TRANS_BUMP = 4,
    GR_TRANS_STACKS = 5
};

constexpr uint32_t GR_TRANS_PUSHES = 29;     // that may be open on each stack
constexpr uint32_t GR_TRANS_SLOTS = 96;      // matrices between the outermost push and the current matrix

// --- Loading and levels ---

void GrTransLoadIdentity(GrTransStack stack);
void GrTransLoadMatrix(GrTransStack stack, const GrMatrix& matrix);     // for the stacks from MODEL on
const GrMatrix& GrTransGetMatrix(GrTransStack stack);                   // holds until the stack's next change

void GrTransPush(GrTransStack stack);
void GrTransPop(GrTransStack stack, uint32_t levels = 1);

// Like popping so many levels and pushing again: climbs a hierarchy of bones.
void GrTransPopPush(GrTransStack stack, uint32_t levels);

// Pops a level and leaves the restored matrix as seen from the one that was current.
void GrTransPopRelative(GrTransStack stack);

// --- Multiplication ---

void GrTransTranslate(GrTransStack stack, const Vec3& v);
void GrTransRotate(GrTransStack stack, const Vec3& axis, float radians);     // the axis has length 1
void GrTransScale(GrTransStack stack, float factor);
void GrTransScaleXyz(GrTransStack stack, const Vec3& factors);
void GrTransScaleTranslate(GrTransStack stack, const Vec3& factors, const Vec3& v);
void GrTransMultiplyAxes(GrTransStack stack, const GrMatrixRows& rows);     // the axes are at right angles, length 1
void GrTransLookAt(GrTransStack stack, const Vec3& eye, const Vec3& target, const Vec3& up);

// The distance is that of the far plane, and so is the rectangle. The near plane lies at 1/1024 of it.
void GrTransFrustum(GrTransStack stack, const Rect& window, float distance);
void GrTransPerspective(GrTransStack stack, float diagonalRadians, float distance);     // as wide as the default device
void GrTransOrtho(GrTransStack stack, const Rect& window, float depth);

// Moves and scales what lies in one rectangle of the screen into another.
void GrTransMultiplyScreenRect(GrTransStack stack, const Rect& from, const Rect& to, const Vec2& offset,
                               const Vec2& scale, bool isPerspective);

// By the inverse of the camera.
void GrTransMultiplyInverse(GrTransStack stack);
void GrTransStrip(GrTransStack stack, uint32_t parts);     // GrMatrixParts

// --- Queries ---

void GrTransTransformPoints(GrTransStack stack, bool inverse, std::span<Vec3> points);
void GrTransTransformVectors(GrTransStack stack, bool inverse, std::span<Vec3> vectors);

// Planes of the screen become planes of the view.
void GrTransTransformPlanes(std::span<GrPlane> planes);

// Places on the screen run from -1 to 1, x to the right and y up; the answers are in the world.
Vec3 GrTransUnproject(bool onFarPlane, float x, float y);
Vec3 GrTransScreenRay(float x, float y);

// The tangents of half the view's width and height.
Vec2 GrTransGetProjectionSlopes();

// --- Views: the camera as it was when something was drawn ---

class GrView;

// The view of the current camera and projection; null without a device. The stacks keep it until they change: whoever
// needs it longer takes a reference, and gives it back with GrViewRelease.
GrView* GrTransGetCurrentView();
void GrViewAddRef(GrView* view);
void GrViewRelease(GrView* view);

// Quads that hide what lies behind them, for the current view; they replace those before.
struct GrOccluder
{
    Vec3 corners[4];
};
void GrTransSetOccluders(std::span<const GrOccluder> quads);

const GrMatrix& GrViewGetViewMatrix(const GrView* view);

struct GrFrustum
{
    std::span<const GrPlane, GR_VIEW_PLANES> planes;     // their normals point outwards
    std::span<const Vec3, 5> corners;                    // the eye, and the far plane from the lower left on
};
GrFrustum GrViewGetFrustum(const GrView* view);
GrCullData GrViewGetCullData(const GrView* view);
