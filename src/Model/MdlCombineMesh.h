// Puts the geosets of several pieces together: those of one material become one, and pieces meet without a gap.
#pragma once

#include "Model/MdlData.h"

#include <map>

// Bones that a vertex follows together, by rising number.
class MdlBoneSet
{
public:
    static constexpr uint32_t MOST = 4;

    void Add(uint32_t bone);     // no more than MOST
    std::span<const uint32_t> Bones() const { return std::span(m_bones).first(m_count); }
    uint32_t CountShared(const MdlBoneSet& other) const;
    bool operator==(const MdlBoneSet&) const = default;

private:
    std::array<uint32_t, MOST> m_bones = {};
    uint32_t m_count = 0;
};

class MdlMeshCombiner
{
public:
    // What the geosets that are put together have in common.
    struct Kind
    {
        uint32_t material;
        uint32_t visibilityGroup;     // from 1; 0: none
        bool isDetail;
        GrFvf format;
        bool operator==(const Kind&) const = default;
    };

    // Geosets must live until the end. The flags say which bones something follows.
    explicit MdlMeshCombiner(std::vector<bool>& followed) : m_followed(followed) {}

    void Add(const MdlGeoset& geoset, uint32_t material, uint32_t visibilityGroup);

    // Gives each vertex its bones; all that are followed are known then. False when some bones were left out.
    bool Plan();

    const Kind& KindOf(size_t mesh) const { return m_meshes[mesh].kind; }
    size_t Count() const { return m_meshes.size(); }

    // With the transforms of the bones.
    MdlGeoset Write(size_t mesh, std::span<const uint32_t> transforms, MdlMemory& memory) const;

private:
    // Where pieces meet; the first one says how it lies.
    struct Seam
    {
        Vec3 position;
        Vec3 normal;
        std::vector<uint32_t> bones;     // of all its vertices, as they were met
        struct Copy
        {
            size_t mesh;
            size_t vertex;
        };
        std::vector<Copy> copies;
    };
    struct Vertex
    {
        const uint8_t* source;
        uint32_t range;
        const Seam* seam;     // or null
    };
    struct Part
    {
        const MdlGeoset* geoset;
        std::vector<uint32_t> vertices;     // what became of each
    };
    struct Mesh
    {
        Kind kind;
        uint32_t sourceVertices = 0;
        std::vector<Part> parts;
        std::vector<Vertex> vertices;
        std::vector<MdlBoneSet> ranges;
    };

    void PlanPart(size_t mesh, Part& part);
    uint32_t PlanSeamVertex(size_t mesh, const MdlSeam& record, const uint8_t* source, const MdlBoneSet& bones);
    void CloseSeam(Seam& seam);
    uint32_t FindRange(Mesh& mesh, const MdlBoneSet& bones);
    static void WriteVertex(const Mesh& mesh, const Vertex& vertex, uint8_t* to);

    std::vector<bool>& m_followed;
    std::vector<Mesh> m_meshes;
    std::map<std::array<uint32_t, 2>, Seam> m_seams;
    bool m_isWhole = true;
};
