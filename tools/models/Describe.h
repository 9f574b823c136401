// Models as data/models describes them. Lines are read one after the other; what a line says holds for those behind it.
// "each A B 0..3 : LINE" stands for the line with each of the words and numbers in place of @.
//
// A model, its bones and what hangs on them:
//
//     model  NAME ID radius R height H     its texture has the id 5000 higher
//     also   ID ...                it has these ids, too
//     more   NAME                  what follows belongs to a model before
//     like   NAME                  the bones, points and movements of a model before; bones that are told again move
//     bone   NAME PARENT|- X,Y,Z [faces]   x to the right, y forward, z up; one that faces the viewer turns to him
//     shape  BONE FACTOR[,FACTOR,FACTOR]   what belongs to the bone is so much wider, deeper and higher
//     point  ID BONE X,Y,Z         where others are attached
//     move   NAME SECONDS [half] [once]    a movement, whose keys follow: 25% BONE AXIS VALUE ... event KEY ...
//                                  sound FILE is heard then, and bring FILE shows another model until that is done
//                                  besides its axes, a bone has a size, and the light of the pictures on it, both 1
//     move   NAME SECONDS over     one that moves only the bones of its keys, while the others go on with what they do
//     move   NAME like OTHER       the same, but where its keys say something else, which are never mirrored
//                                  After either, "as NAME ..." gives it more names. NAME.bow and the like are for who holds
//                                  such a weapon (STANCES in Skeleton.cpp)
//     moves  NAME                  all but `idle` are those of that model, whose file is shared
//     hum    FILE RANGE            is heard as long as the model is there
//     carry  FILE                  another model that is always with it
//     hangs  LOCATION              where the model itself is on whoever brings or carries it
//
// Its pieces. Each but those of `box` may be told to flow into its neighbours:
//
//     melt   WIDTH                 all pieces behind this line flow into one another; 0: each stands for itself
//     tube   COLOR SIDES BONES X,Y,Z RADIUS[,FRONT[,BACK]] ...     rings, which follow up to four bones: hips+chest
//     skirt  ...                   the same, but one can look into it at its last ring
//     leaf   COLOR BONES X,Y,Z HALFWIDTH ...     flat, from its root to its tip; seen from both sides
//     sheet  COLOR COLUMNS BONES X,Y,Z HALFWIDTH,BULGE ...     cloth that is held by its first ring, and swings
//     ball   COLOR BONE X,Y,Z RX,RY,RZ
//     box    COLOR BONE X,Y,Z RX,RY,RZ [TAPER]     half its size; the top is that much smaller
//     trim   COLOR FROM TO         colours the last piece between these parts of its length
//     folds  COUNT DEPTH           shadows that run along the last piece
//     seam   NUMBER first|last     the last piece is sewn there to all others with that seam: they share the ring, and its sides
//     focus  FACTOR                so much more room in the picture for the last piece, most of it for its front
//     cells  ROWS COLUMNS DEPTH    stones, tiles or planks on the last piece
//     dapple COLOR SIZE SHARE      spots of another colour on the last piece
//     paint  COLOR X,Y,Z RX,RY,RZ [SOFT]     colours whatever lies in such a ball
//     only   MOVE ...              the pieces that follow are seen only during these movements; without any: always
//     push   ball|limb|back BONE X,Y,Z TOWARD RADIUS     what sheets and drapes don't pass: limbs
//                                  begin there and never end, a back is flat
//
// What other modules know of props:
//
//     block  HEIGHT X,Y ...        a convex outline that nobody can walk through
//     walk   HEIGHT X,Y ...        one can walk on top of it, and below it. One steps on it between a corner with a *
//                                  behind its place and the next one
//     gate   HEIGHT X,Y ...        the same, but on the ground: when it is shut, nobody can pass
//     gable  LOW HIGH WIDTH X,Y X,Y     a roof that nobody can look through: its ridge, and how far it reaches to both sides
//     light  COLOR BONE INTENSITY RANGE [FLICKER]     by such a part it gets darker, again and again; it goes with the
//                                  light of its bone
//     drape  TEXTURE COLOR SIGN BONE CORNER PINNED FREE     a flag: from its corner, one edge is pinned to the bone, and
//                                  the other hangs or blows; its texture has an id of its own. With `cape`
//                                  behind it, it gets the emblem and colour of whoever owns it
//     emit   smoke|sparks|glow BONE X,Y,Z RADIUS SIZE SECONDS SPEED COUNT     particles that rise, so many at a time; a
//                                  glow stays with its bone
//     motes  COLOR SIZE SECONDS COUNT BONE ...     lights at these bones, so many each, which leave a short trail
//     bolts  COLOR WIDTH SECONDS FROM-BONE X,Y,Z RADIUS TO-BONE X,Y,Z RADIUS     lightning, so long after each other
//     streak COLOR SECONDS BONE X,Y,Z X,Y,Z     what an edge leaves behind it for a while
//     spray  PICTURE COLOR SIZE,LAST SECONDS COUNT UP,OUT,FALL RADIUS FROM..TO BONE ... [adds] [upright]
//                                  so many particles between these seconds, which fly up and outward, and fall
//     disc   PICTURE COLOR BONE X,Y,Z RADIUS [adds]      a picture that lies there,
//     sign   PICTURE COLOR BONE X,Y,Z RADIUS [adds]      stands there,
//     veil   PICTURE COLOR BONE X,Y,Z RADIUS HEIGHT TOPRADIUS [adds]     or goes round a wall. They need no light; what
//                                  adds its own is seen best in the dark, all else on bright ground
//     water  falls|lies SECONDS SIDES BONES X,Y,Z RADIUS ...     water between such rings: its waves run from the first to
//                                  the last, and one follows the other after so long
//     sway                         ground cover, which moves in the wind
//     smooth                       its picture keeps every tone, as skies need
//     follows                      it stays with whom it shows itself on
//     lies                         along the slope of the ground
//     grip   LOCATION              an item: where it is held; it gets a picture
//
// What is alike but for its colours. The pictures above are those of data/pictures/effects/effects.txt:
//
//     inks   NAME COLOR COLOR PICTURE SOUND SOUND     what the colours `ink` and `glint`, the picture `bit` and the
//                                  sounds `cast` and `end` stand for
//     family NAME ID radius R height H     all lines up to the next model, once for each of the inks: the first is the
//                                  model NAME.INKS with this id, and so on
//
// What people are put together from (see Wardrobe.h):
//
//     part   NAME [over]           the pieces that follow are one; man or woman before a line: only they have it
//     sex    man|woman             of the model, for those
//     wear   PART ...              a model that is `like` the one with the parts shows them itself
//     tint   cloth|locks COLOR     where that model has what people could choose the colour of
//     made   MATERIAL              how steps and blows on it sound (SOUND_MATERIALS in Describe.cpp)
//
// What belongs to bones whose names end in .l has its mirror image, with .r; in a ring, leg.? is the leg of either side.
// Axes are x, y and z, in degrees, and right, on and up, in units. With "half" each key is mirrored half the time later.
#pragma once

#include "../pictures/Color.h"

#include "Base/rtl/RtlMath.h"

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

struct Bone
{
    std::string name;
    int parent;     // -1: none
    Vec3 pivot;
    Vec3 shape = {1, 1, 1};
    bool facesViewer = false;
};

struct Point
{
    uint32_t id;
    uint32_t bone;
    Vec3 position;
};

// What a colour stands for where people choose their own.
enum class Dye : uint8_t
{
    NONE,
    SKIN,
    CLOTH,
    LOCKS
};
struct Paint
{
    Color color;
    Dye dye = Dye::NONE;
    float bright = 1;     // than the colour of the palette
};

using BoneNumbers = std::vector<uint8_t>;
struct Ring
{
    std::array<BoneNumbers, 3> bones;     // of its left, its middle and its right
    Vec3 centre;
    std::array<float, 3> radius;     // to the sides, to the front and to the back
};

struct Trim
{
    Paint paint;
    float from;
    float to;
};

enum class Form
{
    TUBE,
    SKIRT,
    BALL,
    BOX,
    LEAF,
    SHEET
};
struct Piece
{
    Form form;
    Paint paint;
    uint32_t sides;
    std::vector<Ring> rings;     // balls and boxes have one
    Vec3 size = {};
    float taper = 0;
    uint32_t melt = 0;     // pieces with the same number flow into one another; 0: it stands for itself
    float meltWidth = 0;
    std::vector<Trim> trims = {};
    float foldCount = 0;
    float foldDepth = 0;
    float focus = 0;     // 0: as much room as others, everywhere alike
    float cellRows = 0;
    float cellColumns = 0;
    float cellDepth = 0;
    std::optional<Paint> dapple = {};
    float dappleSize = 0;
    float dappleShare = 0;
    int sex = -1;                           // or for both
    bool isMirrored = false;                // of the piece before, with which it shares its place in the texture
    uint32_t group = 0;                     // of those that are seen only at times, from 1
    std::array<uint32_t, 2> seams = {};     // at its first and its last ring; 0: closed there
};

struct Spot
{
    Paint paint;
    Vec3 centre;
    Vec3 size;
    float soft;     // part of its size
    int sex;
};

enum class PushForm
{
    LIMB,
    BACK,
    BALL
};
struct Push
{
    PushForm form;
    uint8_t bone;
    Vec3 place;
    Vec3 toward;
    float radius;
};

struct Part
{
    std::string name;
    std::vector<Piece> pieces = {};
    std::vector<Spot> spots = {};
    std::vector<Push> pushes = {};
    bool isOver = false;       // worn over what lies below, not in its place
    uint32_t material = 0;     // ModelMaterial
};

// Three turns and three ways, whose rest is 0, then those whose rest is 1.
constexpr size_t WAY_AXIS = 3, SIZE_AXIS = 6, LIGHT_AXIS = 7, AXES = 8;
struct MoveKey
{
    float part;     // of the duration
    float value;
};
struct MoveEvent
{
    float part;
    uint8_t key;
};
struct MoveFile
{
    float part;
    uint32_t file;
};
struct Move
{
    std::string name;
    std::vector<std::string> otherNames = {};
    float seconds = 0;
    bool isMirrored = false;
    bool isOnce = false;
    bool isOver = false;     // plays over another sequence
    std::vector<std::array<std::vector<MoveKey>, AXES>> bones = {};
    std::vector<MoveEvent> events = {};
    std::vector<MoveFile> sounds = {};
    std::vector<MoveFile> models = {};
};

enum class BlockKind
{
    SOLID,
    BRIDGE,
    GATE
};
struct Block
{
    float height;
    BlockKind kind;
    std::vector<Vec2> corners;
    std::vector<bool> areDoors;     // from each corner to the next

    bool IsSolid() const { return kind == BlockKind::SOLID; }
};

// Between heights: above, it has no width.
struct Gable
{
    float low, high, width;
    Vec2 from, to;
};

struct Light
{
    Color color;
    uint32_t bone;     // at its place
    float intensity;
    float range;
    float flicker;                      // part of it
    std::vector<float> course = {};     // parts of it, by the light of its bone, all through the movements
};
constexpr float LIGHT_STEP = 0.09f;     // seconds

struct Drape
{
    uint32_t texture;
    Color color;
    Color sign;
    uint32_t bone;
    Vec3 corner;
    Vec3 pinned;     // from there along both edges
    Vec3 free;
    bool isCape;     // instances paint it as the cape of a guild
};

struct Emitter
{
    bool glows;
    bool staysWithBone;
    std::vector<uint32_t> points;     // their ids; each has as many particles
    float radius;
    float size;     // of a particle
    float seconds;
    float speed;
    float count;                         // at a time
    std::optional<Color> color = {};     // of what glows

    // Of a spray:
    uint32_t picture = 0;     // its file; 0: it is none
    bool adds = false, isUpright = false;
    float lastSize = 0;
    float out = 0, fall = 0;
    float from = 0, to = 0;     // seconds
};

// A picture with a light of its own.
struct Glow
{
    enum Form
    {
        DISC,
        SIGN,
        VEIL
    };
    Form form;
    uint32_t picture;
    Color color;
    uint32_t bone;
    Vec3 place;
    float radius;
    float height = 0, topRadius = 0;     // of a veil
    bool adds = false;
};

// Places are points of the model.
struct Bolts
{
    Color color;
    float halfWidth;
    float interval;
    std::array<uint32_t, 2> points;
    std::array<float, 2> radius;
};
struct Streak
{
    Color color;
    float seconds;
    uint32_t point;
    Vec3 edge;     // from there
};

struct Water
{
    bool lies = false;     // so it mirrors the sky
    float seconds = 0;
    uint32_t sides = 0;
    std::vector<Ring> rings = {};
};

struct Description
{
    std::string name;
    uint32_t id;
    float radius;
    float height;
    std::vector<uint32_t> otherIds;
    int sex = -1;                // of whom the pieces are that only men or women have
    std::vector<Bone> bones;     // each behind its parent, and all that hangs on one before its next brother
    std::vector<Point> points;
    Part body;                   // what the model itself shows
    std::vector<Part> parts;     // that people are put together from
    std::vector<Move> moves;
    std::vector<Block> blocks;
    std::vector<Gable> gables;
    std::vector<Light> lights;
    std::vector<Drape> drapes;
    std::vector<Emitter> emitters;
    std::vector<Bolts> bolts;
    std::vector<Streak> streaks;
    std::vector<Water> waters;
    std::vector<Glow> glows;
    std::vector<std::vector<std::string>> groups;     // the movements in which pieces of each are seen
    bool sways = false;
    bool isSmooth = false;
    bool isItem = false;
    bool follows = false;
    bool lies = false;
    uint32_t ownLocation = 0;     // 0: none
    uint32_t sharedMoves = 0;     // the model whose movements it has; 0: its own
    uint32_t carried = 0;         // a model's file, or 0
    uint32_t hum = 0;             // a sound's
    float humRange = 0;
};

// Names of pictures, and their files.
using PictureNames = std::map<std::string, uint32_t>;
PictureNames ReadPictureNames(const std::string& path);

// Says what is wrong, and where, and answers false.
bool ReadDescriptions(const std::string& path, const Palette& palette, const PictureNames& pictures,
                      std::vector<Description>& models);

Dye DyeOf(const std::string& color);
void AddPart(Part& to, const Part& part);

// Gives another colour to whatever people could choose it for.
void TintPart(Part& part, Dye dye, const Color& color);

// The part as it fits another body with the same bones: one that was told to be `like` this one.
Part FitPart(const Part& part, const Description& from, const Description& to, int sex);
