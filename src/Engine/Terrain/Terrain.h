// The ground of a map: its heights and textures, the triangles that are drawn, and what others ask of it.
//
// A value stands at each corner of the cells (MsGrid), and columns count from the west, rows from the north. Heights grow
// downward: what lies higher has the smaller z.
#pragma once

#include "Base/rtl/Math.h"
#include "Engine/Services/MsGrid.h"
#include "Engine/Services/MsNames.h"
#include "Engine/Services/MsOwned.h"
#include "Engine/Services/MsProgress.h"
#include "Graphics/Core/GrHandle.h"

#include <array>
#include <optional>

// What the sun leaves dark in a block of the ground.
struct TerrainShadow
{
    std::vector<uint8_t> code;                // packed: a bit for each eighth of a cell, and 8 around the block
    std::array<uint8_t, 128> darkCells{};     // a bit for each cell that is wholly dark, the highest first
};

// Wet ground that mirrors the sky.
struct TerrainShine
{
    float strength = 0, scale = 0, normalScale = 0;
    float height = 0;     // what lies below it is wet
};

// How high the ground of a block lies; z grows downward. No numbers, when one of its heights is none.
struct TerrainBounds
{
    float top = 0, bottom = 0;
};

// For one whose grids are still to come.
struct TerrainToBeRead
{
};

void TrnTexturesEnd(struct TerrainTextures* textures);

struct Terrain
{
    // A level ground without textures. Whole blocks of 32 x 32 cells.
    Terrain(const Rect& world, uint32_t mapFlags);
    Terrain(const Rect& world, uint32_t mapFlags, TerrainToBeRead);
    ~Terrain();
    Terrain(const Terrain&) = delete;
    Terrain& operator=(const Terrain&) = delete;

    uint32_t columns = 0, rows = 0;     // cells
    Rect rect;
    uint32_t flags = 0;     // MapFlags

    MsGrid<float> heights;
    MsGrid<uint8_t> textures;      // which of the textures lies at a corner; below the count of groups
    MsGrid<uint8_t> intensity;     // of the light

    // For each texture. Textures of one group don't run into each other, and smaller groups lie below larger ones.
    std::vector<uint8_t> groups;
    std::vector<uint8_t> surfaces;     // as many: what the ground is like to walk and grow on

    // Which of its texture's looks a cell has: two bits each, the lowest first, in rows of a block and from block to block.
    std::vector<uint8_t> looks;
    uint32_t LookOf(uint32_t column, uint32_t row) const;     // 1 to 3, or 0 for any

    std::vector<TerrainShadow> shadows;     // block by block from the north-west
    std::vector<TerrainBounds> bounds;      // of the blocks; TrnFindBounds, after the heights were changed

    float viewDistance = 25000;
    float sunElevation = 0.6981317f;     // radians
    uint16_t color = 0;                  // RGB 565
    float ambient = 0.55f, diffuse = 0.7f;
    MsNames textureNames;
    const char16_t* shineTexture = nullptr;
    TerrainShine shine;

    // How it is drawn. Null until it is, so never while a map is expanded.
    std::unique_ptr<struct TerrainMesh> mesh;
    MsOwned<struct TerrainTextures, TrnTexturesEnd> look;
};

// --- The layer ---

void TrnDestroy(Terrain* terrain);
using OwnedTerrain = MsOwned<Terrain, TrnDestroy>;
OwnedTerrain TrnCreate(const Rect& rect, uint32_t mapFlags);

// Reads the full form; null when it is damaged or has another size than the map.
OwnedTerrain TrnImport(const Rect& rect, uint32_t mapFlags, std::span<const uint8_t> bytes, const MsNames& names,
                       MsProgress& progress);

void TrnFindBounds(Terrain& terrain);
void TrnFindBounds(Terrain& terrain, uint32_t blockRow);     // of one row of blocks, from the north on

// Makes the full form of the compact one; false when that is damaged.
bool TrnBloat(const Rect& rect, std::span<const uint8_t> bytes, MsProgress& progress, ByteWriter& out);

// The extended form of a texture file, which the terrain reads faster. May run on any thread.
bool TrnTexBloat(std::span<const uint8_t> bytes, ByteWriter& out);

// --- Each frame ---

// Follows the eye. New ground is built in small steps; without `works`, not in this frame.
void TrnUpdateFrame(Terrain& terrain, const Vec3& eye, const Vec3& target, bool works);
void TrnRender(Terrain& terrain, uint32_t view, std::vector<HGrModel>& models);     // MapView

enum class TrnBudget : uint32_t
{
    PLAY = 0,
    CINEMATIC = 1,
    ALL = 2     // everything that is wanted, at once
};
void TrnSetBudgetMode(Terrain& terrain, TrnBudget mode);
void TrnEnableUpdates(Terrain& terrain, bool enable);

// --- How it looks ---

struct TrnLight
{
    uint32_t sun = 0, ambient = 0;     // ARGB
    float sunIntensity = 0, ambientIntensity = 0;
    Vec3 sunDirection;
    bool countsTwice = false;     // maps of the new look give half the light
};
void TrnTexSetLight(const TrnLight& light);

// What the map's file says of its light may change: the ground gets its textures anew.
void TrnTexSetSunElevation(Terrain& terrain, float radians);
void TrnTexSetColor(Terrain& terrain, uint32_t rgb);     // of the ground in the shade; never a bright one
void TrnTexSetAmbient(Terrain& terrain, float level);
void TrnTexSetDiffuse(Terrain& terrain, float level);

enum class TrnLook : uint32_t
{
    NORMAL = 0,
    WHOLE = 1,     // one texture over all of it, as a map
    // For those who look at the ground itself:
    SHINE = 2,     // wet blocks have neither light nor shine
    UNLIT = 3,
    PLAIN = 4     // without shine
};
void TrnTexSetMode(Terrain& terrain, TrnLook look);
void TrnTexSetWholeTexture(Terrain& terrain, HGrTexture texture);

// Preferences hold for every terrain.
enum class TrnPref : uint32_t
{
    REFLECTION = 1,     // 0 to 3
    DETAIL = 2          // 0 to 4
};
void TrnPrefSet(TrnPref pref, uint32_t value);
uint32_t TrnPrefGet(TrnPref pref);
void TrnPrefsApply(Terrain& terrain);

void TrnToggleDebug(Terrain& terrain);

// --- What others ask of the ground ---

struct TrnGround
{
    float z = 0;
    Vec3 upright = {0, 0, -1};     // as long as it was found: most want to know the height alone

    Vec3 Normal() const { return Vec3Normalize(upright); }
};

// The highest ground in a disc; nothing where there is none.
std::optional<TrnGround> TrnQueryAltitude(const Terrain& terrain, const Vec2& point, float radius);
Vec3 TrnCellNormal(const Terrain& terrain, const Vec2& point);
Vec3 TrnQueryNormal(const Terrain& terrain, const Vec2& point, float radius);     // the average of a disc
bool TrnIsInShade(const Terrain& terrain, const Vec2& point);

// True when the ray meets the ground before that distance, which counts in lengths of the direction and is lowered then.
bool TrnIntersectSegment(const Terrain& terrain, const Vec3& origin, const Vec3& direction, float& distance);

// The fraction of the way from one point to the other where the ground is met.
std::optional<float> TrnIntersectLine(const Terrain& terrain, const Vec3& from, const Vec3& to);

// 0 outside of the terrain.
uint32_t TrnGetSurface(const Terrain& terrain, const Vec2& point);

// The texture with the light of the block that a cell lies in, as a new handle, and its level; null when it has none.
struct TrnLightTexture
{
    Owned<HGrTexture> texture;
    uint32_t level = 0;
};
TrnLightTexture TrnGetChunkLightTexture(const Terrain& terrain, uint32_t column, uint32_t row);

// --- The same of the ground that is drawn, which is coarser far from the eye ---

std::optional<float> TrnMeshAltitude(const Terrain& terrain, const Vec2& point, float radius);

// Adds the bends of the ground along a line. False where none is drawn: then it adds the ends, at height 0.
bool TrnQueryLine(Terrain& terrain, const Vec2& from, const Vec2& to, std::vector<Vec3>& points);

// Markings on the ground: the triangles that a shape touches. What the geoset holds changes only when the ground there has:
// then these answer true. The geoset itself stays, as most markings move with somebody.
struct TrnMarking
{
    Owned<HGrDynaset> geoset;     // null: there is no ground
    uint32_t signature = 0;
};
bool TrnQueryCircleGeoset(Terrain& terrain, const Vec2& centre, float radius, TrnMarking& marking);
bool TrnQueryQuadGeoset(Terrain& terrain, const std::array<Vec2, 4>& corners, TrnMarking& marking);
