#include "Base/rtl/Log.h"
#include "Model/MdlCombineMesh.h"
#include "Model/MdlInt.h"

#include <algorithm>
#include <map>

namespace
{
constexpr uint32_t NONE = ~0u;
constexpr uint8_t NO_TEXTURE = 0xFF;
constexpr uint32_t MOST_LOCATIONS = MDL_BONE_LOCATIONS >> MDL_BONE_LOCATIONS_SHIFT;     // of a bone

// Names of files, each once.
class NameList
{
public:
    uint32_t Add(const std::u16string& name)
    {
        const auto isSame = [&name](const std::u16string& other)
        { return HashByFile::Equal(name.c_str(), other.c_str()); };
        const auto found = std::ranges::find_if(m_names, isSame);
        const auto index = static_cast<uint32_t>(found - m_names.begin());
        if (found == m_names.end())
            m_names.push_back(name);
        return index;
    }
    MdlNames Write(MdlMemory& memory) const
    {
        const std::span<const char16_t*> names = memory.New<const char16_t*>(m_names.size());
        for (size_t i = 0; i < names.size(); ++i)
            names[i] = memory.Copy<char16_t>({m_names[i].c_str(), m_names[i].size() + 1}).data();
        return names;
    }

private:
    std::vector<std::u16string> m_names;
};

// Behind the materials of layers come those that are files of their own; how many there are is known only at the end.
constexpr uint32_t IS_BINARY = 0x80000000;

// ---- Materials -------------------------------------------------------------------------------------------------------

// Those of all pieces, each once.
class MaterialList
{
public:
    using Slots = std::array<Owned<HGrTexture>, MDL_SLOTS>;

    // Null slots, if the instance must have all textures itself: what needs one of them is left out.
    MaterialList(const Slots& slots, bool onlyOwnTextures, MdlMemory& memory)
        : m_slots(slots), m_onlyOwnTextures(onlyOwnTextures), m_memory(memory)
    {
        m_slotTextures.fill(NO_TEXTURE);
    }

    // NONE for one that is left out.
    uint32_t Add(const MdlGeometry& piece, uint32_t number)
    {
        const MdlGeometryContent& content = *piece.content;
        if (number < content.materials.size())
            return AddLayered(piece, content.materials[number]);
        const uint32_t binary = AddBinary(piece, content.binaryMaterials[number - content.materials.size()]);
        return binary == NONE ? NONE : binary | IS_BINARY;
    }
    uint32_t NumberOf(uint32_t material) const
    {
        return material & IS_BINARY ? static_cast<uint32_t>(m_materials.size()) + (material & ~IS_BINARY) : material;
    }

    void Write(MdlGeometryContent& content) const
    {
        content.materials = m_memory.Copy<MdlMaterial>(m_materials);
        content.binaryMaterials = m_memory.Copy<MdlBinaryMaterial>(m_binaryMaterials);
        content.constants = m_memory.Copy<MdlConstant>(m_constants);
        content.textureNames = m_textures.Write(m_memory);
        content.binaryMaterialNames = m_files.Write(m_memory);
    }

    bool UsesTextureTrack(uint32_t id) const
    {
        const auto stageUses = [id](const MdlStage& stage) { return stage.textureTrack == id; };
        return std::ranges::any_of(m_materials, [&](const MdlMaterial& material)
                                   { return std::ranges::any_of(material.stages, stageUses); }) ||
               std::ranges::any_of(
                   m_binaryMaterials, [id](const MdlBinaryMaterial& material)
                   { return std::ranges::find(material.textureTracks, id) != material.textureTracks.end(); });
    }

private:
    uint32_t AddLayered(const MdlGeometry& piece, const MdlMaterial& source)
    {
        std::vector<MdlStage> stages(source.stages.begin(), source.stages.end());
        if (!TakeTextures(piece, stages))
            return NONE;
        const auto isSame = [&](const MdlMaterial& other)
        {
            return static_cast<const MdlMaterialBase&>(other) == source && other.sortOrder == source.sortOrder &&
                   other.program == source.program && std::ranges::equal(other.stages, stages);
        };
        const auto found = std::ranges::find_if(m_materials, isSame);
        const auto number = static_cast<uint32_t>(found - m_materials.begin());
        if (found == m_materials.end())
        {
            m_materials.push_back(source);
            m_materials.back().stages = m_memory.Copy<MdlStage>(stages);
        }
        return number;
    }

    uint32_t AddBinary(const MdlGeometry& piece, const MdlBinaryMaterial& source)
    {
        const MdlGeometryContent& content = *piece.content;
        std::vector<MdlBinaryTexture> textures(source.textures.begin(), source.textures.end());
        if (!TakeTextures(piece, textures))
            return NONE;
        const uint32_t name = m_files.Add(MdlResolveName(content.binaryMaterialNames[source.name], piece.File()));
        const auto constants =
            content.constants.subspan(source.firstConstant, source.endConstant - source.firstConstant);
        const auto isSame = [&](const MdlBinaryMaterial& other)
        {
            return static_cast<const MdlMaterialBase&>(other) == source && other.name == name &&
                   std::ranges::equal(other.textures, textures) &&
                   std::ranges::equal(other.textureTracks, source.textureTracks) &&
                   std::ranges::equal(
                       std::span(m_constants).subspan(other.firstConstant, other.endConstant - other.firstConstant),
                       constants);
        };
        const auto found = std::ranges::find_if(m_binaryMaterials, isSame);
        const auto number = static_cast<uint32_t>(found - m_binaryMaterials.begin());
        if (found == m_binaryMaterials.end())
        {
            const auto first = static_cast<uint32_t>(m_constants.size());
            m_constants.insert(m_constants.end(), constants.begin(), constants.end());
            m_binaryMaterials.push_back({source, name, m_memory.Copy<MdlBinaryTexture>(textures), first,
                                         static_cast<uint32_t>(m_constants.size()),
                                         m_memory.Copy<uint32_t>(source.textureTracks)});
        }
        return number;
    }

    // Numbers them anew. False when the instance lacks one that it must have.
    template <typename Use>
    bool TakeTextures(const MdlGeometry& piece, std::vector<Use>& uses)
    {
        if (m_onlyOwnTextures &&
            std::ranges::any_of(uses, [this](const Use& use) { return use.slot < MDL_SLOTS && !m_slots[use.slot]; }))
            return false;
        for (Use& use : uses)
        {
            // All pieces share what is in a slot, and the first one to name it says what that is.
            uint8_t unshared = NO_TEXTURE;
            uint8_t& texture = use.slot < MDL_SLOTS ? m_slotTextures[use.slot] : unshared;
            if (texture == NO_TEXTURE && use.texture < piece.content->textureNames.size())
                texture = static_cast<uint8_t>(std::min<uint32_t>(
                    m_textures.Add(MdlResolveName(piece.content->textureNames[use.texture], piece.File())),
                    NO_TEXTURE));
            use.texture = texture;
            use.hasSecondTexture = false;
        }
        return true;
    }

    const Slots& m_slots;
    const bool m_onlyOwnTextures;
    MdlMemory& m_memory;
    std::vector<MdlMaterial> m_materials;
    std::vector<MdlBinaryMaterial> m_binaryMaterials;
    std::vector<MdlConstant> m_constants;
    NameList m_textures;
    NameList m_files;
    std::array<uint8_t, MDL_SLOTS> m_slotTextures;
};

// ---- Bones -----------------------------------------------------------------------------------------------------------

// The bones that are left, each behind its parent. Those of a base name their parents; here they say how far to climb.
class BoneList
{
public:
    // Of the bones, some are followed by parts, and others have locations.
    BoneList(std::span<const MdlBone> bones, const std::vector<bool>& followed, std::vector<uint32_t> locations)
        : numbers(bones.size(), NONE), transforms(bones.size(), NONE), locationCounts(std::move(locations)),
          m_bones(bones), m_followed(followed), m_children(bones.size() + 1)
    {
        std::vector<bool> isNeeded(bones.size());
        for (size_t i = bones.size(); i-- > 0;)
        {
            isNeeded[i] = isNeeded[i] || followed[i] || locationCounts[i];
            const uint32_t parent = bones[i].flags & MDL_BONE_PARENT;
            if (isNeeded[i] && parent)
                isNeeded[parent - 1] = true;
        }
        for (uint32_t i = 0; i < bones.size(); ++i)
            if (isNeeded[i])
                m_children[bones[i].flags & MDL_BONE_PARENT].push_back(i);
        AddChildren(0, 0);
    }

    std::vector<uint32_t> order;          // the old numbers of those that are left
    std::vector<uint32_t> flags;          // of these
    std::vector<uint32_t> numbers;        // the new ones, or NONE
    std::vector<uint32_t> transforms;     // that parts follow, or NONE
    uint32_t transformCount = 0;
    std::vector<uint32_t> locationCounts;     // by old numbers
    uint32_t depth = 0;                       // after the last one

private:
    // Parents count from 1; 0 is the place of the model. No file has them more than MDL_BONE_DEPTH_MAX deep.
    void AddChildren(uint32_t parent, uint32_t parentDepth)
    {
        constexpr uint32_t KEPT = MDL_BONE_BILLBOARD | MDL_BONE_BILLBOARD_UPRIGHT;
        for (const uint32_t bone : m_children[parent])
        {
            numbers[bone] = static_cast<uint32_t>(order.size());
            order.push_back(bone);
            flags.push_back((m_bones[bone].flags & KEPT) | (depth - parentDepth) |
                            locationCounts[bone] << MDL_BONE_LOCATIONS_SHIFT |
                            (m_followed[bone] ? 0 : uint32_t{MDL_BONE_NO_TRANSFORM}));
            if (m_followed[bone])
                transforms[bone] = transformCount++;
            depth = parentDepth + 1;
            AddChildren(bone + 1, depth);
        }
    }

    std::span<const MdlBone> m_bones;
    const std::vector<bool>& m_followed;
    std::vector<std::vector<uint32_t>> m_children;
};

// ---- Everything together ---------------------------------------------------------------------------------------------

// Whether the piece was made for the skeleton.
bool Fits(const MdlGeometryContent& piece, const MdlSkeletonContent& skeleton)
{
    const size_t boneCount = skeleton.motions.front()->bones.size();
    const auto isThere = [boneCount](uint32_t bone) { return bone < boneCount; };
    const auto hasBones = [isThere](const auto& part) { return std::ranges::all_of(part.bones, isThere); };
    return piece.identity == skeleton.identity && std::ranges::all_of(piece.geosets, hasBones) &&
           std::ranges::all_of(piece.cloth, hasBones) &&
           std::ranges::all_of(piece.cloth, [isThere](const MdlCloth& cloth)
                               { return std::ranges::all_of(cloth.shapes, isThere, &MdlClothShape::bone); }) &&
           std::ranges::all_of(piece.sources, isThere, &MdlSource::bone) &&
           std::ranges::all_of(piece.emitters, [isThere](const MdlEmitter& emitter)
                               { return emitter.bone < 0 || isThere(static_cast<uint32_t>(emitter.bone)); });
}

size_t SizeOf(std::span<const MdlGeometryRef> pieces)
{
    size_t size = 0;
    for (const MdlGeometryRef& piece : pieces)
        for (const MdlGeoset& geoset : piece->content->geosets)
            size += geoset.vertices.size() + geoset.indices[0].size_bytes() * MDL_DETAIL_LEVELS;
    return size;
}

class Combiner
{
public:
    Combiner(const MdlSkeleton& skeleton, std::span<const MdlGeometryRef> pieces, const MaterialList::Slots& slots,
             bool onlyOwnTextures)
        : m_skeleton(skeleton), m_base(*skeleton.content), m_bones(m_base.motions.front()->bones),
          m_onlyOwnTextures(onlyOwnTextures), m_memory(std::make_shared<MdlMemory>(SizeOf(pieces))),
          m_materials(slots, onlyOwnTextures, *m_memory), m_isFollowed(m_bones.size()), m_meshes(m_isFollowed)
    {
        m_geometry->identity = m_base.identity;
        m_geometry->memory = m_memory;
        m_geometry->options = onlyOwnTextures ? uint32_t{MDL_GEOMETRY_OWN_TEXTURES} : 0;
    }

    void Add(const MdlGeometry& piece)
    {
        const MdlGeometryContent& content = *piece.content;
        if (!Fits(content, m_base))
            return LogPrint(LOG_DETAIL, "Unmatched skeletons for '%S' and '%S'", FileShownName(piece.File()).Text(),
                            FileShownName(m_skeleton.File()).Text());
        if (!content.lights.empty() || !content.lightning.empty() || !content.streakSets.empty())
            LogPrint(LOG_FAILURE, "Model: '%S' is combined without its lights, lightning and streaks",
                     FileShownName(piece.File()).Text());
        if (!content.cloth.empty())
            m_geometry->origins.push_back(piece.content);
        m_geometry->options |= content.options;
        m_geometry->fileFlags |= content.fileFlags;

        for (size_t i = 0; i < content.geosets.size(); ++i)
            if (const uint32_t material = m_materials.Add(piece, content.geosets[i].material); material != NONE)
                m_meshes.Add(content.geosets[i], material, GroupOf(content, MdlVisibilityKind::GEOSET, i));
        for (size_t i = 0; i < content.cloth.size(); ++i)
            if (const uint32_t material = m_materials.Add(piece, content.cloth[i].material); material != NONE)
                AddCloth(content.cloth[i], material, GroupOf(content, MdlVisibilityKind::CLOTH, i));
        AddEmitters(piece);
    }

    MdlCombined Finish()
    {
        if (!m_meshes.Plan())
            LogPrint(LOG_FAILURE, "Too many groups for '%S'", FileShownName(m_skeleton.File()).Text());
        const BoneList bones(m_bones, m_isFollowed, CountLocations());
        WriteLocations(bones);
        m_materials.Write(*m_geometry);
        WriteMeshes(bones);
        WriteCloth(bones);
        WriteEmitters(bones);
        WriteVisibilityActions();
        m_geometry->boneCount = bones.transformCount;
        return {m_geometry, MakeSkeleton(bones)};
    }

private:
    // ---- What pieces bring

    static uint32_t GroupOf(const MdlGeometryContent& piece, MdlVisibilityKind kind, size_t index)
    {
        for (size_t group = 0; group < piece.visibilityActions.size(); ++group)
            for (const MdlVisibilityAction& action : piece.visibilityActions[group])
                if (action.kind == kind && action.index == index)
                    return static_cast<uint32_t>(group) + 1;
        return 0;
    }

    void AddCloth(const MdlCloth& cloth, uint32_t material, uint32_t visibilityGroup)
    {
        m_cloth.push_back(cloth);
        m_cloth.back().material = material;
        m_clothGroups.push_back(visibilityGroup);
        for (const uint32_t bone : cloth.bones)
            m_isFollowed[bone] = true;
        for (const MdlClothShape& shape : cloth.shapes)
            m_isFollowed[shape.bone] = true;
    }

    void AddEmitters(const MdlGeometry& piece)
    {
        const MdlGeometryContent& content = *piece.content;
        std::span<const GrCloudPlane> planes = content.planes;
        for (uint32_t i = 0; i < content.emitters.size(); ++i)
        {
            MdlEmitter emitter = content.emitters[i];
            const std::span<const GrCloudPlane> ownPlanes = planes.first(emitter.planeCount);
            planes = planes.subspan(emitter.planeCount);
            emitter.material = m_materials.Add(piece, emitter.material);
            if (emitter.material == NONE)
                continue;
            for (MdlSource source : content.sources)
                if (source.emitter == i)
                {
                    source.emitter = static_cast<uint32_t>(m_emitters.size());
                    m_sources.push_back(source);
                }
            m_planes.insert(m_planes.end(), ownPlanes.begin(), ownPlanes.end());
            if (emitter.bone >= 0)
                m_isFollowed[static_cast<size_t>(emitter.bone)] = true;
            m_emitters.push_back(emitter);
            m_emitterGroups.push_back(GroupOf(content, MdlVisibilityKind::EMITTER, i));
        }
    }

    // ---- Locations: those of the skeleton, and one on each bone that particles come from

    std::span<const MdlLocation> OwnLocations() const
    {
        return m_onlyOwnTextures ? std::span<const MdlLocation>() : m_base.locations;
    }

    std::vector<uint32_t> CountLocations() const
    {
        std::vector<uint32_t> counts(m_bones.size());
        for (const MdlLocation& location : OwnLocations())
            ++counts[location.bone];
        std::vector<bool> hasSource(m_bones.size());
        for (const MdlSource& source : m_sources)
            hasSource[source.bone] = true;
        for (size_t bone = 0; bone < counts.size(); ++bone)
            if (hasSource[bone] && counts[bone] < MOST_LOCATIONS)     // else they share the last one
                ++counts[bone];
        return counts;
    }

    void WriteLocations(const BoneList& bones)
    {
        std::vector<uint32_t> lastOfBone(m_bones.size());
        std::vector<MdlLocation> locations;
        m_newLocations.resize(OwnLocations().size());
        for (const uint32_t bone : bones.order)
        {
            const size_t end = locations.size() + bones.locationCounts[bone];
            for (size_t i = 0; i < OwnLocations().size(); ++i)
                if (OwnLocations()[i].bone == bone)
                {
                    m_newLocations[i] = static_cast<uint32_t>(locations.size());
                    locations.push_back(OwnLocations()[i]);
                }
            if (locations.size() < end)
                locations.push_back({0, {}, bone, 0});
            lastOfBone[bone] = static_cast<uint32_t>(end) - 1;
        }
        for (MdlLocation& location : locations)
            location.bone = bones.numbers[location.bone];
        for (MdlSource& source : m_sources)
            source.location = lastOfBone[source.bone];
        m_locations = m_memory->Copy<MdlLocation>(locations);
    }

    // ---- The geometry

    void WriteMeshes(const BoneList& bones)
    {
        const std::span<MdlGeoset> geosets = m_memory->New<MdlGeoset>(m_meshes.Count());
        for (size_t i = 0; i < geosets.size(); ++i)
        {
            MdlGeoset& geoset = *::new (&geosets[i]) MdlGeoset(m_meshes.Write(i, bones.transforms, *m_memory));
            geoset.material = m_materials.NumberOf(geoset.material);
        }
        m_geometry->geosets = geosets;
    }

    void WriteCloth(const BoneList& bones)
    {
        for (MdlCloth& cloth : m_cloth)
        {
            cloth.material = m_materials.NumberOf(cloth.material);
            const std::span<uint32_t> clothBones = m_memory->New<uint32_t>(cloth.bones.size());
            std::ranges::transform(cloth.bones, clothBones.begin(),
                                   [&](uint32_t bone) { return bones.transforms[bone]; });
            cloth.bones = clothBones;
            const std::span<MdlClothShape> shapes = m_memory->New<MdlClothShape>(cloth.shapes.size());
            std::ranges::copy(cloth.shapes, shapes.begin());
            for (MdlClothShape& shape : shapes)
                shape.bone = bones.transforms[shape.bone];
            cloth.shapes = shapes;
        }
        m_geometry->cloth = m_memory->Copy<MdlCloth>(m_cloth);
    }

    void WriteEmitters(const BoneList& bones)
    {
        for (MdlEmitter& emitter : m_emitters)
        {
            emitter.material = m_materials.NumberOf(emitter.material);
            if (emitter.bone >= 0)
                emitter.bone = static_cast<int32_t>(bones.transforms[static_cast<size_t>(emitter.bone)]);
        }
        // As the pose meets them.
        std::ranges::stable_sort(m_sources, {}, &MdlSource::location);
        std::vector<uint32_t> counts(m_emitters.size());
        for (MdlSource& source : m_sources)
            source.rank = counts[source.emitter]++;
        m_geometry->emitters = m_memory->Copy<MdlEmitter>(m_emitters);
        m_geometry->sources = m_memory->Copy<MdlSource>(m_sources);
        m_geometry->planes = m_memory->Copy<GrCloudPlane>(m_planes);
    }

    void WriteVisibilityActions()
    {
        std::vector<std::vector<MdlVisibilityAction>> groups(m_base.motions.front()->visibilityGroups.size() + 1);
        const auto add = [&groups](uint32_t group, MdlVisibilityKind kind, size_t index)
        {
            if (group > 0 && group < groups.size())
                groups[group].push_back({kind, static_cast<uint32_t>(index)});
        };
        for (size_t i = 0; i < m_newLocations.size(); ++i)
            add(OwnLocations()[i].visibilityGroup, MdlVisibilityKind::LOCATION, m_newLocations[i]);
        for (size_t i = 0; i < m_meshes.Count(); ++i)
            add(m_meshes.KindOf(i).visibilityGroup, MdlVisibilityKind::GEOSET, i);
        for (size_t i = 0; i < m_cloth.size(); ++i)
            add(m_clothGroups[i], MdlVisibilityKind::CLOTH, i);
        for (size_t i = 0; i < m_emitters.size(); ++i)
            add(m_emitterGroups[i], MdlVisibilityKind::EMITTER, i);

        const auto lists = m_memory->New<std::span<const MdlVisibilityAction>>(groups.size() - 1);
        for (size_t i = 0; i < lists.size(); ++i)
            ::new (&lists[i]) std::span<const MdlVisibilityAction>(m_memory->Copy<MdlVisibilityAction>(groups[i + 1]));
        m_geometry->visibilityActions = lists;
    }

    // ---- The skeleton: only the bones and texture tracks that are needed

    std::shared_ptr<const MdlSkeletonContent> MakeSkeleton(const BoneList& bones) const
    {
        const auto skeleton = std::make_shared<MdlSkeletonContent>(m_base);
        skeleton->isCompositeBase = false;
        skeleton->lastDepth = bones.depth;
        skeleton->locations = m_locations;
        for (std::shared_ptr<const MdlMotion>& motion : skeleton->motions)
            motion = MakeMotion(motion, bones);
        skeleton->memory = m_memory;
        skeleton->origin = m_skeleton.content;
        return skeleton;
    }

    std::shared_ptr<const MdlMotion> MakeMotion(const std::shared_ptr<const MdlMotion>& old,
                                                const BoneList& bones) const
    {
        const auto motion = std::make_shared<MdlMotion>(*old);
        const std::span<MdlBone> newBones = m_memory->New<MdlBone>(bones.order.size());
        for (size_t i = 0; i < newBones.size(); ++i)
            (::new (&newBones[i]) MdlBone(old->bones[bones.order[i]]))->flags = bones.flags[i];
        motion->bones = newBones;

        const std::span<MdlDeformer> deformers = m_memory->New<MdlDeformer>(old->deformers.size());
        for (size_t i = 0; i < deformers.size(); ++i)
        {
            std::vector<uint32_t> moved;
            for (const uint32_t bone : old->deformers[i].bones)
                if (bones.numbers[bone] != NONE)
                    moved.push_back(bones.numbers[bone]);
            ::new (&deformers[i]) MdlDeformer(old->deformers[i]);
            deformers[i].bones = m_memory->Copy<uint32_t>(moved);
        }
        motion->deformers = deformers;

        std::vector<MdlTextureTrack> tracks;
        std::ranges::copy_if(old->textureTracks, std::back_inserter(tracks),
                             [this](const MdlTextureTrack& track) { return m_materials.UsesTextureTrack(track.id); });
        motion->textureTracks = m_memory->Copy<MdlTextureTrack>(tracks);
        motion->memory = m_memory;
        motion->origin = old;
        return motion;
    }

    const MdlSkeleton& m_skeleton;
    const MdlSkeletonContent& m_base;
    const std::span<const MdlBone> m_bones;
    const bool m_onlyOwnTextures;
    const std::shared_ptr<MdlMemory> m_memory;
    const std::shared_ptr<MdlGeometryContent> m_geometry = std::make_shared<MdlGeometryContent>();

    MaterialList m_materials;
    std::vector<bool> m_isFollowed;     // bones: parts go with them
    MdlMeshCombiner m_meshes;
    std::vector<MdlCloth> m_cloth;
    std::vector<uint32_t> m_clothGroups;     // of visibility, from 1; 0: none
    std::vector<MdlEmitter> m_emitters;
    std::vector<uint32_t> m_emitterGroups;
    std::vector<MdlSource> m_sources;
    std::vector<GrCloudPlane> m_planes;
    std::span<const MdlLocation> m_locations;
    std::vector<uint32_t> m_newLocations;     // where those of the skeleton are now
};

// What was combined, as long as somebody wears it: whoever wears the same shares its many vertices.
struct Worn
{
    std::weak_ptr<const MdlGeometryContent> geometry;
    std::weak_ptr<const MdlSkeletonContent> skeleton;
};
std::map<std::u16string, Worn>& GetWorn()
{
    static auto& worn = *new std::map<std::u16string, Worn>;
    return worn;
}

// All that the outcome depends on, besides what the files hold.
std::u16string NameOf(const MdlSkeleton& skeleton, std::span<const MdlGeometryRef> pieces,
                      const MaterialList::Slots& slots, bool onlyOwnTextures)
{
    std::u16string name = FileShownName(skeleton.File()).Text();
    for (const MdlGeometryRef& piece : pieces)
        name.append(1, u'|').append(FileShownName(piece->File()).Text());
    for (const Owned<HGrTexture>& texture : slots)
        name += onlyOwnTextures && texture ? u'+' : u'-';
    return name += onlyOwnTextures ? u'+' : u'-';
}
}

MdlCombined ModelCombineGeometries(const MdlSkeleton& skeleton, std::span<const MdlGeometryRef> pieces,
                                   const std::array<Owned<HGrTexture>, MDL_SLOTS>& slots, bool onlyOwnTextures,
                                   std::span<uint32_t> fileFlags)
{
    for (size_t i = 0; i < fileFlags.size(); ++i)
        fileFlags[i] = Fits(*pieces[i]->content, *skeleton.content) ? pieces[i]->content->fileFlags : 0;

    Worn& worn = GetWorn()[NameOf(skeleton, pieces, slots, onlyOwnTextures)];
    MdlCombined combined = {worn.geometry.lock(), worn.skeleton.lock()};
    if (combined.geometry && combined.skeleton && combined.skeleton->origin == skeleton.content)
        return combined;

    if (!MdlMemory::HasRoom(SizeOf(pieces)))
        return {std::make_shared<MdlGeometryContent>(), skeleton.content};
    Combiner combiner(skeleton, pieces, slots, onlyOwnTextures);
    for (const MdlGeometryRef& piece : pieces)
        combiner.Add(*piece);
    combined = combiner.Finish();
    worn = {combined.geometry, combined.skeleton};
    std::erase_if(GetWorn(), [](const auto& entry) { return entry.second.geometry.expired(); });
    return combined;
}
