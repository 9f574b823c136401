// Writes model files: compact, and expanded by the client's own code.
#pragma once

#include "Shape.h"

#include "Base/rtl/File.h"

#include <mutex>
#include <set>

enum class FileLook
{
    SOLID,
    SMOKE,
    GLOWS,
    FLOWS     // lit, and seen through where its texture is
};
struct FileMaterial
{
    uint8_t texture = 0;      // of the names
    int slot = -1;            // that instances may fill; -1: all share the texture
    bool hasMask = false;     // the next name
    bool isTwoSided = false;
    FileLook look = FileLook::SOLID;
    uint32_t colorTrack = 0;
    uint32_t textureTrack = 0;     // 0: its texture stays where it is
    bool isPicture = false;        // which has the colour and opacity of its track, by the movement
};
// One whose shaders are a file of its own.
struct FileShadedMaterial
{
    uint8_t name = 0;                       // of those files
    std::vector<uint8_t> textures = {};     // SHADED_CUBE: what surrounds the model
    uint32_t textureTrack = 0;
};
constexpr uint8_t SHADED_CUBE = 0x80;

struct FileMesh
{
    const Mesh* mesh;
    uint8_t material;       // the shaded ones follow the others
    uint32_t group = 0;     // of the description; 0: always seen
    // From the places in the picture to those in the texture.
    Vec2 start = {};
    Vec2 scale = {1, 1};
};

struct FileContentOf
{
    uint32_t id = 0;
    uint32_t identity = 0;             // of the skeleton that it fits
    float height = 72;                 // which says what is a detail
    std::vector<uint8_t> skeleton;     // none: geometry only
    std::vector<FileMaterial> materials;
    std::vector<FileShadedMaterial> shadedMaterials;
    std::vector<FileMesh> meshes;
    std::vector<FileId> textures;
    std::vector<FileId> shaders;     // files of materials
    std::vector<Light> lights;
    std::vector<Block> blocks;
    std::vector<Gable> gables;
    float seconds = 0;              // of all movements, in which lights flicker
    std::vector<uint8_t> cloth;     // sections of the geometry; see Moving.h
    std::vector<uint8_t> lightning;
    std::vector<uint8_t> streaks;
    std::vector<uint8_t> emitters;
    uint32_t groups = 0;                     // of meshes that are seen only at times
    std::vector<uint32_t> timedEmitters;     // each has a group behind those
    std::vector<FileId> sounds;
    std::vector<FileId> attached;
    std::vector<uint8_t> animation;     // the compact file that has its other movements, or none
    FileId animationFile = FILE_ID_NONE;
    bool sways = false;
    uint32_t material = 0;            // ModelMaterial
    std::vector<uint8_t> picture;     // for windows, with its mask; or none
    std::vector<uint8_t> pictureMask;
};

// As servers have it.
std::vector<uint8_t> MakeCompactFile(const FileContentOf& content);

class Output
{
public:
    explicit Output(std::string folder) : m_folder(std::move(folder)) {}

    // Each answers false, and says why, when it doesn't work. Any thread may call them.
    bool SaveModel(const FileContentOf& content) const;

    // With alpha if it holds any; the half size, if it is wanted, goes into the next file.
    bool SaveTexture(FileId file, const Picture& picture, bool withMask, bool withHalf) const;
    bool SaveBytes(const std::string& name, std::span<const uint8_t> bytes) const;

    static std::vector<uint8_t> MakeTexture(const Picture& picture, bool isMask);

private:
    std::string m_folder;
    mutable std::mutex m_lock;
    mutable std::set<std::string> m_names;     // of what was made
};
