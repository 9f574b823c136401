#include "Wardrobe.h"

#include "Capes.h"
#include "Moving.h"
#include "Pose.h"
#include "View.h"
#include "Work.h"

#include "Base/rtl/ByteReader.h"
#include "Model/CpsInt.h"

#include <bit>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <stdexcept>

namespace
{
constexpr uint32_t COMPOSITES_FILE = 13290;
constexpr uint32_t FIRST_GEOMETRY = 421000, FIRST_TEXTURE = 426000;
constexpr uint32_t TEXTURE_FILES = 4;     // the picture and its mask, and both at half the size

// The lowest rows of the skin texture are plain skin, from dark to light: bare arms and hands show it.
constexpr uint32_t SKIN_ROWS = 16;

constexpr CompositeResolution FULL = CompositeResolution::FULL;

struct PieceKind
{
    const char* name;
    uint32_t component;
    uint32_t itemClass;
};
constexpr PieceKind PIECES[] = {{"chest", COMPOSITE_CHEST, 15},
                                {"hands", COMPOSITE_HANDS, 16},
                                {"legs", COMPOSITE_LEGS, 18},
                                {"feet", COMPOSITE_FEET, 14},
                                {"head", COMPOSITE_HAIR, 17}};
constexpr CompositeList UNDER_LISTS[] = {COMPOSITE_LIST_CHEST, COMPOSITE_LIST_HANDS, COMPOSITE_LIST_LEGS,
                                         COMPOSITE_LIST_FEET};

struct IdRule
{
    bool isFestive;
    uint32_t first, perProfession, perPiece, count, perTurn;
    std::vector<const PieceKind*> pieces;
};
struct Plan
{
    std::array<const Description*, SEXES> bodies = {};
    std::array<std::vector<std::string>, SEXES> faces, hairs;
    std::string under, cape;
    std::array<std::array<std::string, 2>, PROFESSION_COUNT> styles;     // armour, festive
    std::vector<IdRule> ids;
};

[[noreturn]] void Refuse(const std::string& what)
{
    throw std::runtime_error(what);
}

class PlanReader
{
public:
    PlanReader(const std::vector<Description>& models, Plan& plan) : m_models(models), m_plan(plan) {}

    void ReadLine(const std::string& line)
    {
        std::istringstream in(line.substr(0, line.find('#')));
        std::string word;
        if (!(in >> word))
            return;
        std::vector<std::string> words;
        for (std::string one; in >> one;)
            words.push_back(one);
        const auto number = [&](size_t i) { return static_cast<uint32_t>(std::stoul(words.at(i))); };
        if (word == "people")
            m_plan.bodies = {&Model(words.at(0)), &Model(words.at(1))};
        else if (word == "face" || word == "hair")
            (word == "face" ? m_plan.faces : m_plan.hairs)[words.at(0) == "woman"].assign(words.begin() + 1,
                                                                                          words.end());
        else if (word == "under")
            m_plan.under = words.at(0);
        else if (word == "cape")
            m_plan.cape = words.at(0);
        else if (word == "dress")
            m_plan.styles.at(number(0)) = {words.at(1), words.at(2)};
        else if (word == "ids")
        {
            IdRule rule = {words.at(0) == "festive", number(1), number(2), number(3), number(4), number(5), {}};
            for (size_t i = 6; i < words.size(); ++i)
                rule.pieces.push_back(&Kind(words[i]));
            m_plan.ids.push_back(rule);
        }
        else
            Refuse("unknown word " + word);
    }

private:
    const Description& Model(const std::string& name) const
    {
        for (const Description& model : m_models)
            if (model.name == name)
                return model;
        Refuse("no model " + name);
    }
    static const PieceKind& Kind(const std::string& name)
    {
        for (const PieceKind& kind : PIECES)
            if (kind.name == name)
                return kind;
        Refuse("no piece " + name);
    }

    const std::vector<Description>& m_models;
    Plan& m_plan;
};

// ---- Files of parts -------------------------------------------------------------------------------------------------------

// A part for somebody, with its picture at a certain place.
struct Garment
{
    std::string part;
    uint32_t sex;
    uint32_t target;
    CompositeRect rect;       // of the target, where the picture is
    CompositeRect bounds;     // that the component's texture covers
    auto Key() const
    {
        return std::tuple(part, sex, target, rect.left, rect.top, rect.right, rect.bottom, bounds.left, bounds.top,
                          bounds.right, bounds.bottom);
    }
};
struct GarmentFiles
{
    FileId geometry;
    FileId texture = FILE_ID_NONE;     // none: the cape, whose picture is the emblem
};

class Tailor
{
public:
    Tailor(const Plan& plan, const Palette& palette, const Output& output)
        : m_plan(plan), m_palette(palette), m_output(output)
    {
    }

    const Part& Find(const std::string& name) const
    {
        for (const Part& part : m_plan.bodies[MALE]->parts)
            if (part.name == name)
                return part;
        Refuse("no part " + name);
    }

    // Files of their own for each place of the picture, each once.
    GarmentFiles Order(const std::string& part, uint32_t profession, uint32_t sex, uint32_t component)
    {
        Find(part);
        const uint32_t target = component == COMPOSITE_FACE   ? COMPOSITE_TARGET_SKIN
                                : component == COMPOSITE_CAPE ? COMPOSITE_TARGET_EMBLEM
                                                              : COMPOSITE_TARGET_CLOTHES;
        const std::span<const CompositeRect> rects =
            ConstCompositeGetRects(ProfessionId{profession}, sex, target, component);
        if (rects.empty())
            Refuse("no place for " + part);
        const auto area = [](const CompositeRect& rect) { return (rect.right - rect.left) * (rect.bottom - rect.top); };
        const Garment garment = {part, sex, target, *std::ranges::max_element(rects, {}, area),
                                 CompositeGetComponentBounds(rects, target)};
        const auto [known, isNew] = m_files.try_emplace(garment.Key());
        if (isNew)
        {
            const auto number = static_cast<uint32_t>(m_orders.size());
            known->second.geometry = FileId{FIRST_GEOMETRY + number};
            if (target != COMPOSITE_TARGET_EMBLEM)
                known->second.texture = FileId{FIRST_TEXTURE + TEXTURE_FILES * number};
            m_orders.push_back({garment, known->second});
        }
        return known->second;
    }

    bool MakeAll() const
    {
        return WorkOnAll(m_orders.size(), [this](size_t i) { return Make(m_orders[i].first, m_orders[i].second); });
    }

private:
    bool Make(const Garment& garment, const GarmentFiles& files) const
    {
        const Description& man = *m_plan.bodies[MALE];
        const Description& body = *m_plan.bodies[garment.sex];
        const bool isFace = garment.target == COMPOSITE_TARGET_SKIN, isCape = garment.target == COMPOSITE_TARGET_EMBLEM;
        Part part = FitPart(Find(garment.part), man, body, static_cast<int>(garment.sex));
        TintPart(part, Dye::SKIN, *m_palette.Find("skin.base"));

        ShapeOptions options;
        options.width = garment.rect.right - garment.rect.left;
        options.height = garment.rect.bottom - garment.rect.top - (isFace ? SKIN_ROWS : 0);
        options.skinApart = !isFace;
        options.dye = isFace ? Dye::SKIN : garment.part.starts_with("hair") ? Dye::LOCKS : Dye::CLOTH;
        options.shade = *m_palette.Find("shade");
        options.modelHeight = man.height;
        Shape shape = MakeShapeOf(body, part, options);
        for (Sheet& sheet : shape.sheets)
            for (Vertex& vertex : sheet.mesh.vertices)
                if (isCape)
                    vertex.uv = PlaceOnCape(vertex.position);

        const CompositeTextureSize target = ConstCompositeGetTextureSize(garment.target);
        const CompositeTextureSize skin = ConstCompositeGetTextureSize(COMPOSITE_TARGET_SKIN);
        const auto width = static_cast<float>(target.width), height = static_cast<float>(target.height);
        FileContentOf content;
        content.id = IdNumber(files.geometry);
        content.identity = body.id;
        content.height = man.height;
        content.material = part.material;
        content.textures = {files.texture == FILE_ID_NONE ? files.geometry : files.texture};
        const Vec2 start = {static_cast<float>(garment.rect.left) / width,
                            static_cast<float>(garment.rect.top) / height};
        const Vec2 scale = {1 / width, 1 / height};
        if (!shape.mesh.vertices.empty() || !shape.sheets.empty())
            content.materials.push_back({0, static_cast<int>(garment.target)});
        if (!shape.mesh.vertices.empty())
            content.meshes.push_back({&shape.mesh, 0, 0, start, scale});
        ClothWriter cloth;
        for (const Sheet& sheet : shape.sheets)
            cloth.Add(sheet, 0, part.pushes, start, scale);
        content.cloth = cloth.Finish();
        if (!shape.skin.vertices.empty())
        {
            content.meshes.push_back({&shape.skin,
                                      static_cast<uint8_t>(content.materials.size()),
                                      0,
                                      {SKIN_INSET / static_cast<float>(skin.width),
                                       (128 - SKIN_ROWS / 2.0f) / static_cast<float>(skin.height)},
                                      {(256 - 2 * SKIN_INSET) / static_cast<float>(skin.width), 0}});
            content.materials.push_back({0, COMPOSITE_TARGET_SKIN});
        }
        AddPicture(shape, content);
        return m_output.SaveModel(content) &&
               (isCape || m_output.SaveTexture(files.texture, Place(shape.picture, garment, isFace), true, true));
    }

    void AddPicture(const Shape& shape, FileContentOf& content) const
    {
        ViewOptions view;
        view.skin = *m_palette.Find("skin");
        const Picture picture = DrawView({&shape, 1}, view);
        content.picture = Output::MakeTexture(picture, false);
        content.pictureMask = Output::MakeTexture(picture, true);
    }

    // The picture in the texture of the component, which may have other places too.
    Picture Place(const Picture& picture, const Garment& garment, bool isFace) const
    {
        Picture whole = {std::bit_ceil(garment.bounds.right - garment.bounds.left),
                         std::bit_ceil(garment.bounds.bottom - garment.bounds.top),
                         {},
                         {}};
        whole.pixels.assign(size_t{whole.width} * whole.height, 0xFF706860);
        whole.mask.assign(whole.pixels.size(), 0);
        const uint32_t left = garment.rect.left - garment.bounds.left, top = garment.rect.top - garment.bounds.top;
        for (uint32_t y = 0; y < picture.height; ++y)
            for (uint32_t x = 0; x < picture.width; ++x)
            {
                const size_t from = size_t{y} * picture.width + x, to = size_t{top + y} * whole.width + left + x;
                whole.pixels[to] = picture.pixels[from];
                whole.mask[to] = picture.mask[from];
            }
        for (uint32_t y = picture.height; isFace && y < picture.height + SKIN_ROWS; ++y)
            for (uint32_t x = 0; x < whole.width; ++x)
            {
                const float part = (static_cast<float>(x) - SKIN_INSET) / (256 - 2 * SKIN_INSET);
                const size_t to = size_t{y} * whole.width + x;
                whole.pixels[to] = ToArgb(SkinColorAt(*m_palette.Find("skin.base"), std::clamp(part, 0.0f, 1.0f)));
                whole.mask[to] = 255;
            }
        return whole;
    }

    static constexpr float SKIN_INSET = 112;     // steep colours would fall into levels that are too small for them

    const Plan& m_plan;
    const Palette& m_palette;
    const Output& m_output;
    std::map<decltype(Garment().Key()), GarmentFiles> m_files;
    std::vector<std::pair<Garment, GarmentFiles>> m_orders;
};

// ---- The data file ----------------------------------------------------------------------------------------------------------

class DataWriter
{
public:
    DataWriter(const Plan& plan, Tailor& tailor)
        : m_plan(plan), m_tailor(tailor), m_lists(PROFESSION_COUNT * COMPOSITE_LISTS)
    {
    }

    std::vector<uint8_t> Write()
    {
        for (uint32_t profession = 1; profession < PROFESSION_COUNT; ++profession)
        {
            AddBody(profession);
            AddClothes(profession);
        }
        std::vector<uint8_t> file;
        ByteWriter out(file);
        out.U8(BODY_SETS);
        for (uint32_t set = 0; set < BODY_SETS; ++set)     // all of them share one wardrobe
            for (const std::vector<uint16_t>& list : m_lists)
            {
                out.U16(static_cast<uint16_t>(list.size()));
                out.WriteList(list);
            }
        uint32_t next = 0;
        for (const auto& [id, entry] : m_entries)
        {
            for (; next < id; ++next)
                out.U32(0);
            ++next;
            uint32_t header = entry.header;
            for (uint32_t field = 0; field < COMPOSITE_FIELDS; ++field)
                header |= entry.files[field] != FILE_ID_NONE ? 1u << field : 0;
            out.U32(header);
            for (const FileId file2 : entry.files)
                if (file2 != FILE_ID_NONE)
                    out.U32(IdNumber(file2));
        }
        return file;
    }

private:
    CompositeEntry& Add(uint32_t id, uint32_t entryClass, uint32_t profession)
    {
        CompositeEntry& entry = m_entries[id];
        if (entry.header)
            Refuse("composite " + std::to_string(id) + " stands twice");
        entry.header = entryClass << 22 | profession << 18;
        return entry;
    }
    void SetFiles(CompositeEntry& entry, uint32_t sex, const GarmentFiles& files, uint32_t firstTexture)
    {
        const uint32_t first = CompositeFieldOf(sex);
        entry.files[first] = files.geometry;
        if (files.texture == FILE_ID_NONE)
            return;
        entry.files[first + 1 + firstTexture] = files.texture;
        entry.files[first + 2 + firstTexture] = FileId{IdNumber(files.texture) + 2};
    }

    void AddBody(uint32_t profession)
    {
        constexpr uint32_t FIRST = 100, STEP = 20, CLOTHES = 0, SKIN = 2;
        uint32_t next = FIRST + STEP * profession;
        const auto add = [&](uint32_t list) -> CompositeEntry&
        {
            m_lists[profession * COMPOSITE_LISTS + list].push_back(static_cast<uint16_t>(next));
            return Add(next++, list, profession);
        };
        for (const uint32_t list : {COMPOSITE_LIST_SKELETON, COMPOSITE_LIST_OTHER_SKELETON})
        {
            CompositeEntry& entry = add(list);
            for (const uint32_t sex : {MALE, FEMALE})
                entry.files[CompositeFieldOf(sex)] = FileId{m_plan.bodies[sex]->id};
        }
        for (size_t i = 0; i < std::size(UNDER_LISTS); ++i)
        {
            CompositeEntry& entry = add(UNDER_LISTS[i]);
            for (const uint32_t sex : {MALE, FEMALE})
                SetFiles(entry, sex,
                         m_tailor.Order(PIECES[i].name + ("." + m_plan.under), profession, sex, PIECES[i].component),
                         CLOTHES);
        }
        CompositeEntry& cape = add(COMPOSITE_LIST_EMBLEM);
        for (const uint32_t sex : {MALE, FEMALE})
            SetFiles(cape, sex, m_tailor.Order(m_plan.cape, profession, sex, COMPOSITE_CAPE), CLOTHES);
        for (const uint32_t sex : {MALE, FEMALE})
        {
            const uint32_t ofMen = sex == MALE ? 1 : 0;
            for (const std::string& face : m_plan.faces[sex])
                SetFiles(add(COMPOSITE_LIST_FACE + ofMen), sex, m_tailor.Order(face, profession, sex, COMPOSITE_FACE),
                         SKIN);
            for (const std::string& hair : m_plan.hairs[sex])
                SetFiles(add(COMPOSITE_LIST_HAIR + ofMen), sex, m_tailor.Order(hair, profession, sex, COMPOSITE_HAIR),
                         CLOTHES);
        }
        if (next > FIRST + STEP * (profession + 1))
            Refuse("too many faces and hairs");
    }

    void AddClothes(uint32_t profession)
    {
        for (const IdRule& rule : m_plan.ids)
            for (uint32_t turn = 0; turn < rule.count; ++turn)
                for (uint32_t i = 0; i < rule.pieces.size(); ++i)
                {
                    const PieceKind& kind = *rule.pieces[i];
                    const std::string part = kind.name + ("." + m_plan.styles[profession][rule.isFestive]);
                    CompositeEntry& entry =
                        Add(rule.first + rule.perProfession * profession + rule.perPiece * i + rule.perTurn * turn,
                            kind.itemClass, profession);
                    entry.header |= m_tailor.Find(part).isOver ? uint32_t{COMPOSITE_ADDITIVE} : 0;
                    for (const uint32_t sex : {MALE, FEMALE})
                        SetFiles(entry, sex, m_tailor.Order(part, profession, sex, kind.component), 0);
                }
    }

    const Plan& m_plan;
    Tailor& m_tailor;
    std::vector<std::vector<uint16_t>> m_lists;
    std::map<uint32_t, CompositeEntry> m_entries;
};
}

bool MakeWardrobe(const std::string& path, const std::vector<Description>& models, const Palette& palette,
                  const Output& output)
{
    int number = 0;
    try
    {
        Plan plan;
        PlanReader reader(models, plan);
        std::ifstream file(path);
        for (std::string line; std::getline(file, line);)
        {
            ++number;
            reader.ReadLine(line);
        }
        if (!plan.bodies[MALE])
            Refuse("there are no people");
        Tailor tailor(plan, palette, output);
        return output.SaveBytes(std::to_string(COMPOSITES_FILE), DataWriter(plan, tailor).Write()) && tailor.MakeAll();
    }
    catch (const std::exception& fault)
    {
        std::fprintf(stderr, "%s:%d: %s\n", path.c_str(), number, fault.what());
        return false;
    }
}
