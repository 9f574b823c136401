#include "Graphics/Device/Dx9/Dx9Batch.h"

#include "Base/rtl/Color.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Time.h"
#include "Graphics/Core/GrPerf.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Graphics/Device/Dx9/Dx9Program.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace
{
constexpr uint32_t STENCIL_MATERIALS = GR_MAT_STENCIL_ADD | GR_MAT_STENCIL_SUBTRACT | GR_MAT_STENCIL_DRAW;

constexpr uint32_t NONE = 0xFFFFFFFF;
constexpr float FARTHEST_LIGHT = 1e19f;     // its square is still a number
constexpr float LIGHT_REACH = 32;
constexpr float BIAS_STEP = -1 / 65535.0f;
constexpr uint64_t TIME_PERIOD = 8ull * 60 * 60 * 10'000'000;     // of the shaders' clock, in file time

// --- Matrices as shaders take them: rows that a point is multiplied with.

GrMatrix4x4 Transposed(const GrMatrix4x4& m)
{
    GrMatrix4x4 out;
    for (size_t i = 0; i < 4; ++i)
        for (size_t k = 0; k < 4; ++k)
            out.rows[i][k] = m.rows[k][i];
    return out;
}

// First b, then a.
GrMatrix4x4 Product(const GrMatrix4x4& a, const GrMatrix4x4& b)
{
    GrMatrix4x4 out;
    for (size_t i = 0; i < 4; ++i)
        for (size_t k = 0; k < 4; ++k)
            out.rows[i][k] = a.rows[i][0] * b.rows[0][k] + a.rows[i][1] * b.rows[1][k] + a.rows[i][2] * b.rows[2][k] +
                             a.rows[i][3] * b.rows[3][k];
    return out;
}

// Zeros when the matrix flattens space.
GrMatrix4x4 Inverse(const GrMatrix4x4& m)
{
    constexpr double LEAST_DETERMINANT = 1e-8;
    const auto& r = m.rows;
    double lower[6], upper[6];     // determinants of two columns, of the last and of the first two rows
    constexpr size_t PAIRS[6][2] = {{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}};
    for (size_t i = 0; i < 6; ++i)
    {
        const auto [a, b] = PAIRS[i];
        upper[i] = double(r[0][a]) * r[1][b] - double(r[0][b]) * r[1][a];
        lower[i] = double(r[2][a]) * r[3][b] - double(r[2][b]) * r[3][a];
    }
    const double determinant = upper[0] * lower[5] - upper[1] * lower[4] + upper[2] * lower[3] + upper[3] * lower[2] -
                               upper[4] * lower[1] + upper[5] * lower[0];
    if (std::abs(determinant) <= LEAST_DETERMINANT)
        return {};
    GrMatrix4x4 out;
    const auto column = [&](size_t to, size_t from, const double(&d)[6], double sign)
    {
        const auto& v = r[from];
        sign /= determinant;
        out.rows[0][to] = static_cast<float>(sign * (v[1] * d[5] - v[2] * d[4] + v[3] * d[3]));
        out.rows[1][to] = static_cast<float>(-sign * (v[0] * d[5] - v[2] * d[2] + v[3] * d[1]));
        out.rows[2][to] = static_cast<float>(sign * (v[0] * d[4] - v[1] * d[2] + v[3] * d[0]));
        out.rows[3][to] = static_cast<float>(-sign * (v[0] * d[3] - v[1] * d[1] + v[2] * d[0]));
    };
    column(0, 1, lower, 1);
    column(1, 0, lower, -1);
    column(2, 3, upper, 1);
    column(3, 2, upper, -1);
    return out;
}

constexpr GrMatrix4x4 IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

std::span<const GrVector4> Rows(const GrMatrix4x4& m)
{
    return {reinterpret_cast<const GrVector4*>(m.rows), 4};
}

GrVector4 ColorOf(uint32_t argb)
{
    const auto [red, green, blue, alpha] = ColorFromArgb(argb);
    return {red, green, blue, alpha};
}

// --- The draws of a batch

struct Draw
{
    const DdiDrawPart* part;
    const DdiTextureSet* textures;
    const DdiMaterial* material;
    Dx9Geometry geometry;
    uint32_t next;
};

Array<Draw> s_draws(ArrayStep(256));

// Draws of one group with one vertex format. The last chain takes whatever finds no other.
struct Chain
{
    uint32_t first = NONE;
    uint32_t last = NONE;
    uint32_t format = 0;
};
constexpr size_t CHAINS = 4;

class DrawOrder
{
public:
    void Add(uint32_t group, Draw& draw)
    {
        if (group != m_group)
            Close();
        m_group = group;
        const uint32_t index = static_cast<uint32_t>(&draw - s_draws.Data());
        size_t i = 0;
        while (i < CHAINS - 1 && m_chains[i].first != NONE && m_chains[i].format != draw.geometry.format)
            ++i;
        Chain& chain = m_chains[i];
        chain.format = draw.geometry.format;
        (chain.first == NONE ? chain.first : s_draws[chain.last].next) = index;
        chain.last = index;
    }

    void Close()
    {
        for (Chain& chain : m_chains)
        {
            if (chain.first == NONE)
                continue;
            (m_first == NONE ? m_first : s_draws[m_last].next) = chain.first;
            m_last = chain.last;
            chain = {};
        }
    }

    uint32_t First() const { return m_first; }

private:
    std::array<Chain, CHAINS> m_chains;
    uint32_t m_group = 0;
    uint32_t m_first = NONE;
    uint32_t m_last = NONE;
};

// Makes the geometry of all draws ready and answers the first one; they are linked in drawing order.
uint32_t Dx9DrawBuildList(Dx9Device& device, const DdiDrawBatch& batch)
{
    s_draws.Clear();
    DrawOrder order;
    const DdiMaterial* material = nullptr;
    const DdiTextureSet* textures = nullptr;
    bool isAwaited = false;     // a material or texture set belongs to a draw
    const auto* bytes = reinterpret_cast<const uint8_t*>(&batch);
    for (size_t at = batch.size; at + sizeof(DdiPacket) <= batch.totalSize;)
    {
        const auto& packet = *reinterpret_cast<const DdiPacket*>(bytes + at);
        if (!ED_CHECK(packet.size >= sizeof(DdiPacket) && packet.size <= batch.totalSize - at))
            break;
        at += packet.size;
        isAwaited = packet.op == DdiOp::MATERIAL || packet.op == DdiOp::TEXTURE_SET;
        if (packet.op == DdiOp::MATERIAL)
            material = &DdiAs<DdiMaterial>(packet);
        else if (packet.op == DdiOp::TEXTURE_SET)
            textures = &DdiAs<DdiTextureSet>(packet);
        else if (packet.op == DdiOp::DRAW_GEOSET || packet.op == DdiOp::DRAW_DYNASET)
        {
            const auto& part = static_cast<const DdiDrawPart&>(packet);
            if (!ED_CHECK(material) || !g_dx9Core.idExists(GR_ID_MODEL, part.model))
                continue;
            const Dx9Geometry geometry = packet.op == DdiOp::DRAW_GEOSET
                                             ? Dx9BufferGetGeoset(device, material->flags, part)
                                             : Dx9BufferGetDynaset(device, part);
            order.Add(part.group, s_draws.Add(Draw{&part, textures, material, geometry, NONE}));
        }
    }
    ED_CHECK(!isAwaited);
    order.Close();
    return order.First();
}

// --- Lights

struct LightList
{
    GrVector4 ambient = {};
    std::array<const Dx9LightSlot*, DX9_MOST_LIGHTS> directional = {}, point = {};
    Dx9LightCounts counts;
};

// The highest slots come first. Every light of the mask adds to the ambient light, also those beyond the most.
LightList Dx9DrawCollectLights(const Dx9Device& device, const DdiDrawPart& part)
{
    LightList list;
    for (uint32_t left = part.lights; left;)
    {
        const uint32_t slot = MathHighestBit(left);
        left &= ~(1u << slot);
        const Dx9LightSlot& light = device.batch.lights[slot];
        list.ambient.x += light.ambient.x;
        list.ambient.y += light.ambient.y;
        list.ambient.z += light.ambient.z;
        if (light.kind == DdiLightKind::POINT)
        {
            if (list.counts.point < DX9_MOST_LIGHTS)
                list.point[list.counts.point++] = &light;
        }
        else if (list.counts.directional < DX9_MOST_LIGHTS && !(part.flags & GR_MATERIAL_NO_DIRECTIONAL))
            list.directional[list.counts.directional++] = &light;
    }
    return list;
}

// --- One batch on its way to the device

class BatchRun
{
public:
    explicit BatchRun(Dx9Device& device) : m_device(device), m_batch(device.batch)
    {
        const uint64_t time = TimeGetFileTime() % TIME_PERIOD;
        const auto seconds = static_cast<float>(static_cast<double>(time) * 1e-7);
        m_time = {seconds, seconds, seconds, seconds};
    }

    // Runs of draws with one material are drawn pass after pass.
    void DrawAll(uint32_t first)
    {
        while (first != NONE)
        {
            const DdiMaterial& material = *s_draws[first].material;
            uint32_t end = first;
            while (end != NONE && s_draws[end].material->material == material.material &&
                   s_draws[end].material->flags == material.flags)
                end = s_draws[end].next;

            Dx9Pass pass;
            for (uint32_t i = 0; Dx9MaterialProgramBeginPass(m_device, material.material, i, pass); ++i)
            {
                m_textureSet = NONE;
                for (uint32_t draw = first; draw != end; draw = s_draws[draw].next)
                {
                    if (s_draws[draw].geometry.vertices)
                        DrawOne(s_draws[draw], pass, i);
                    if (m_device.life.driverError || m_device.life.lost)
                        return;
                }
                if (pass.isLast)
                    break;
            }
            first = end;
        }
    }

    void Count() const
    {
        g_dx9Core.perfAddCounter(GR_PERF_DRAWS, m_drawCount);
        g_dx9Core.perfAddCounter(GR_PERF_FIRST_TEXTURE_CHANGES, m_firstTextures);
        g_dx9Core.perfAddCounter(GR_PERF_TEXTURE_CHANGES, m_textureChanges);
    }

private:
    void Set(DWORD& held, D3DRENDERSTATETYPE state, DWORD value)
    {
        if (held == value)
            return;
        Dx9Check(m_device.d3d->SetRenderState(state, value));
        held = value;
    }

    // What a shader doesn't read has no registers.
    void Send(uint32_t constant, std::span<const GrVector4> values)
    {
        const Dx9Registers registers = m_registers[constant];
        if (registers.count)
            Dx9SetVsConstants(m_device, registers.first,
                              values.first(std::min<size_t>(values.size(), registers.count)));
    }
    void Send(uint32_t constant, const GrVector4& value) { Send(constant, std::span(&value, 1)); }
    void Send(uint32_t constant, const GrMatrix4x4& matrix) { Send(constant, Rows(matrix)); }
    bool Reads(uint32_t constant) const { return m_registers[constant].count; }

    void DrawOne(const Draw& draw, const Dx9Pass& pass, uint32_t passIndex)
    {
        const DdiDrawPart& part = *draw.part;
        const uint32_t format = draw.geometry.format, materialFlags = draw.material->flags;
        BindTextures(draw.textures, pass, passIndex);
        const bool isLit = materialFlags & GR_MAT_LIT && !(format & D3DFVF_DIFFUSE);
        const LightList lights = isLit ? Dx9DrawCollectLights(m_device, part) : LightList();
        if (!Dx9MaterialProgramSetVertexShader(m_device, draw.material->material, passIndex, part, format,
                                               lights.counts, m_registers))
            return;
        SendLights(lights);
        SetStates(part, materialFlags, pass, passIndex);
        const GrVector4 color = ColorOf(part.color);
        Send(DX9_CONST_MODEL_COLOR, color);
        SendFog();
        SendView(part.view);
        SendWorld(draw);
        SendPixelConstants(pass, part, lights, color);
        Send(DX9_CONST_TIME, m_time);
        SendTextureMatrices(pass, part.model);
        Submit(draw.geometry);
    }

    void Dx9DrawBindTextures(const DdiTextureSet* set, const Dx9Pass& pass)
    {
        uint32_t count = 0;
        const uint32_t* ids = set ? g_dx9Core.materialGetTextures(set->textureSet, &count) : nullptr;
        std::array<uint32_t, DX9_STAGES> stages;
        const size_t used = std::min(pass.textures.size(), stages.size());
        for (size_t i = 0; i < used; ++i)
            stages[i] = pass.textures[i] < count ? ids[pass.textures[i]] : GR_ID_NONE;
        Dx9TextureBindStages(m_device, std::span(stages).first(used), set ? set->nearestDepth : 0);
    }

    void BindTextures(const DdiTextureSet* set, const Dx9Pass& pass, uint32_t passIndex)
    {
        const uint32_t id = set ? set->textureSet : GR_ID_NONE - 1;
        if (id == m_textureSet)
            return;
        m_textureSet = id;
        Dx9DrawBindTextures(set, pass);
        ++m_textureChanges;
        m_firstTextures += passIndex == 0;
    }

    void SendLights(const LightList& lights)
    {
        Send(DX9_CONST_LIGHT_AMBIENT, lights.ambient);
        for (uint32_t i = 0; i < lights.counts.directional; ++i)
        {
            Send(DX9_CONST_LIGHT_DIR_DIR + i, lights.directional[i]->place);
            Send(DX9_CONST_LIGHT_DIR_DIFFUSE + i, lights.directional[i]->diffuse);
        }
        if (!lights.counts.directional)
        {
            Send(DX9_CONST_LIGHT_DIR_DIR, GrVector4());
            Send(DX9_CONST_LIGHT_DIR_DIFFUSE, GrVector4());
        }
        for (uint32_t i = 0; i < lights.counts.point; ++i)
        {
            const Dx9LightSlot& light = *lights.point[i];
            Send(DX9_CONST_LIGHT_PT_POS + i,
                 GrVector4{light.place.x, light.place.y, light.place.z, 1 / light.attenuation});
            Send(DX9_CONST_LIGHT_PT_DIFFUSE + i,
                 GrVector4{light.diffuse.x, light.diffuse.y, light.diffuse.z, light.range});
        }
    }

    void SetStates(const DdiDrawPart& part, uint32_t materialFlags, const Dx9Pass& pass, uint32_t passIndex)
    {
        Set(m_batch.colorWrite, D3DRS_COLORWRITEENABLE,
            pass.flags & DX9_PASS_NO_COLOR     ? 0
            : pass.flags & DX9_PASS_ALPHA_ONLY ? D3DCOLORWRITEENABLE_ALPHA
                                               : 0xF);
        // The texture factor stands for input A.
        if (materialFlags & GR_MAT_NO_INPUT_A)
            Set(m_batch.textureFactor, D3DRS_TEXTUREFACTOR, 0);
        else if (materialFlags & GR_MAT_INPUT_A)
            Set(m_batch.textureFactor, D3DRS_TEXTUREFACTOR, part.color);

        Set(m_batch.fog, D3DRS_FOGENABLE, m_device.frame.fog.enabled && !(part.flags & GR_MATERIAL_NO_FOG));
        if (m_device.life.samples != D3DMULTISAMPLE_NONE)
            Set(m_batch.multisample, D3DRS_MULTISAMPLEANTIALIAS, !(part.flags & GR_MATERIAL_NO_ANTIALIASING));

        SetDepth(part, materialFlags, pass, passIndex);
        const bool biased = passIndex > 0 && materialFlags & GR_MAT_GROUPS;
        Set(m_batch.depthBias, D3DRS_DEPTHBIAS,
            biased ? std::bit_cast<DWORD>(static_cast<float>(passIndex) * BIAS_STEP) : 0);
    }

    void SetDepth(const DdiDrawPart& part, uint32_t materialFlags, const Dx9Pass& pass, uint32_t passIndex)
    {
        DWORD function = D3DCMP_ALWAYS, test = 1;
        bool write = false;
        if (!m_device.frame.noDepth)
        {
            // Later passes only draw over what the first one drew.
            const bool over =
                passIndex > 0 && !(pass.flags & DX9_PASS_ANY_DEPTH) && !(part.flags & GR_MATERIAL_NO_DEPTH_WRITE);
            function = over ? D3DCMP_EQUAL : D3DCMP_LESSEQUAL;
            const bool isClear = materialFlags & GR_MAT_TRANSLUCENT;
            write = !(materialFlags & STENCIL_MATERIALS) &&
                    !(isClear && (!(materialFlags & GR_MAT_MIXED) || part.flags & GR_MATERIAL_SORTED));
        }
        if (materialFlags & GR_MAT_NO_DEPTH_WRITE || pass.flags & DX9_PASS_NO_DEPTH_WRITE)
            write = false;
        if (materialFlags & GR_MAT_NO_DEPTH_TEST || pass.flags & DX9_PASS_NO_DEPTH_TEST)
            test = 0;
        if (part.flags & GR_MATERIAL_DEPTH_EQUAL && !m_device.frame.noDepth)
            function = D3DCMP_EQUAL;
        Set(m_batch.depthFunction, D3DRS_ZFUNC, function);
        Set(m_batch.depthWrite, D3DRS_ZWRITEENABLE, write);
        Set(m_batch.depthTest, D3DRS_ZENABLE, test);
    }

    void SendFog()
    {
        const Dx9Frame& frame = m_device.frame;
        Send(DX9_CONST_HAZE_COLOR, frame.fog.color);
        Send(DX9_CONST_HAZE_HEIGHT,
             GrVector4{frame.haze.start, frame.haze.halfScale, frame.haze.scale, frame.haze.offset});
        Send(DX9_CONST_HAZE_PARAMS, GrVector4{frame.fog.start, frame.fog.end, frame.fog.scale, frame.fog.offset});
    }

    void SendView(uint32_t view)
    {
        if (view != m_viewId && view != GR_ID_NONE)
        {
            DdiViewMatrices matrices;
            g_dx9Core.viewGetMatrices(view, matrices);
            m_eye = {matrices.eye[0], matrices.eye[1], matrices.eye[2], 1};
            m_view = Transposed(matrices.view);
            m_projection = Transposed(matrices.projection);
            m_viewProjection = Product(m_projection, m_view);
            ClipToPlane();
            m_viewId = view;
        }
        Send(DX9_CONST_VIEW, m_view);
        Send(DX9_CONST_PROJECTION, m_projection);
        Send(DX9_CONST_VIEW_PROJ, m_viewProjection);
        Send(DX9_CONST_CAMERA_POSITION, m_eye);
    }

    void ClipToPlane()
    {
        const Array<GrPlane>& planes = m_device.frame.clipPlanes;
        if (planes.IsEmpty())
            return;
        const GrMatrix4x4 inverse = Inverse(m_viewProjection);
        if (!(m_device.adapter.compat & DX9_CLIP_IN_PROJECTION))
        {
            Dx9DeviceSetClipTransform(m_device, inverse);
            return;
        }
        if (!ED_CHECK(planes.Count() == 1))
            return;
        // The near plane becomes the clip plane: depth is the distance from it.
        const float plane[] = {planes[0].a, planes[0].b, planes[0].c, planes[0].d};
        float inClip[4] = {};
        for (size_t i = 0; i < 4; ++i)
            for (size_t k = 0; k < 4; ++k)
                inClip[k] += plane[i] * inverse.rows[i][k];
        GrMatrix4x4 fold = IDENTITY;
        std::copy(std::begin(inClip), std::end(inClip), fold.rows[2]);
        m_projection = Product(fold, m_projection);
        m_viewProjection = Product(m_projection, m_view);
    }

    void SendWorld(const Draw& draw)
    {
        GrMatrix4x4 world = IDENTITY;
        if (!draw.geometry.transformed)
        {
            uint32_t count = 0;
            const GrVector4* rows = g_dx9Core.modelGetTransforms3x4(draw.part->model, draw.part->part, &count);
            if (!ED_CHECK(count >= 1))
                return;
            Send(DX9_CONST_BONES, std::span(rows, size_t(count) * 3));
            std::copy_n(&rows->x, 12, &world.rows[0][0]);
        }
        Send(DX9_CONST_WORLD, world);
        if (Reads(DX9_CONST_WORLD_VIEW))
            Send(DX9_CONST_WORLD_VIEW, Product(m_view, world));
        if (Reads(DX9_CONST_WORLD_VIEW_PROJ))
            Send(DX9_CONST_WORLD_VIEW_PROJ, Product(m_viewProjection, world));
    }

    void SendPixelConstants(const Dx9Pass& pass, const DdiDrawPart& part, const LightList& lights,
                            const GrVector4& color)
    {
        const Dx9LightSlot* sun = lights.directional[0];
        for (const Dx9ConstantUse& use : pass.pixelConstants)
        {
            GrVector4 value = {};
            if (use.constant >= DX9_CONSTANTS)
            {
                if (const GrVector4* named = Dx9FindNamedConstant(m_device, part, use.constant - DX9_CONSTANTS))
                    value = *named;
            }
            else if (use.constant == DX9_CONST_LIGHT_AMBIENT)
                value = lights.ambient;
            else if (use.constant == DX9_CONST_LIGHT_DIR_DIFFUSE)
                value = sun ? sun->diffuse : value;
            else if (use.constant == DX9_CONST_LIGHT_DIR_DIR)
                value = sun ? sun->place : value;
            else if (use.constant == DX9_CONST_MODEL_COLOR)
                value = color;
            else if (use.constant == DX9_CONST_HAZE_COLOR)
                value = m_device.frame.fog.color;
            else
                continue;
            Dx9SetPsConstant(m_device, use.first, value);
        }
    }

    void SendTextureMatrices(const Dx9Pass& pass, uint32_t model)
    {
        const auto stages = static_cast<uint32_t>(std::min<size_t>(pass.transforms.size(), DX9_MOST_OUTPUTS));
        if (pass.flags & DX9_PASS_TEXTURE_MATRICES)
        {
            bool full[DX9_MOST_OUTPUTS];
            for (uint32_t i = 0; i < stages; ++i)
                full[i] = pass.outputs[i] & DX9_OUT_MATRIX_3;
            const GrMatrix4x4* matrices =
                g_dx9Core.modelGetTextureTransforms(model, stages, pass.transforms.data(), full);
            for (uint32_t i = 0; i < stages; ++i)
                if (pass.transforms[i] != DX9_NO_TRANSFORM)
                    Send(DX9_CONST_TEX_TRANS + i, Transposed(matrices[i]));
        }
        if (!(pass.flags & DX9_PASS_BUMP))
            return;
        const GrVector4* bumps = g_dx9Core.modelGetBumpMatrices(model, stages, pass.transforms.data());
        for (uint32_t i = 0; i < stages; ++i)
        {
            if (pass.transforms[i] == DX9_NO_TRANSFORM || !(pass.transforms[i] & DX9_TRANSFORM_MARK))
                continue;
            const float matrix[] = {bumps[i].x, bumps[i].y, bumps[i].z, bumps[i].w};
            for (uint32_t k = 0; k < 4; ++k)
                if (ED_CHECK(matrix[k] >= -1 && matrix[k] <= 1))
                    Dx9StateSetStageState(m_device, i, D3DTSS_BUMPENVMAT00 + k, std::bit_cast<DWORD>(matrix[k]));
        }
    }

    void Submit(const Dx9Geometry& geometry)
    {
        Dx9BufferSetStream(m_device, geometry.vertices);
        const Dx9BufferRange vertices = Dx9BufferGetRange(geometry.vertices);
        HRESULT result;
        if (geometry.indices)
        {
            Dx9BufferSetIndices(m_device, geometry.indices);
            const Dx9BufferRange indices = Dx9BufferGetRange(geometry.indices);
            result = m_device.d3d->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, static_cast<INT>(vertices.first), 0,
                                                        geometry.vertexSpan, indices.first, indices.count / 3);
        }
        else
            result = m_device.d3d->DrawPrimitive(D3DPT_TRIANGLELIST, vertices.first, vertices.count / 3);
        if (result == D3DERR_DRIVERINTERNALERROR)
            Dx9DeviceSetDriverError(m_device);
        ++m_drawCount;
    }

    Dx9Device& m_device;
    Dx9Batch& m_batch;
    Dx9RegisterMap m_registers;
    GrVector4 m_time;

    uint32_t m_textureSet = NONE;
    uint32_t m_viewId = GR_ID_NONE;
    GrVector4 m_eye = {0, 0, 0, 1};
    GrMatrix4x4 m_view = IDENTITY, m_projection = IDENTITY, m_viewProjection = IDENTITY;

    uint32_t m_drawCount = 0;
    uint32_t m_textureChanges = 0;
    uint32_t m_firstTextures = 0;
};
}

DdiResult Dx9DrawBatch(Dx9Device& device, const DdiDrawBatch& packet)
{
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    if (!device.life.inScene)
        if (const DdiResult opened = Dx9DeviceBeginScene(device); opened != DdiResult::OK)
            return opened;
    if (device.life.lost)
        return DdiResult::BUSY;
    if (packet.lights != device.batch.ambient)
    {
        Dx9Check(device.d3d->SetRenderState(D3DRS_AMBIENT, packet.lights));
        device.batch.ambient = packet.lights;
    }
    const uint32_t first = Dx9DrawBuildList(device, packet);
    if (first == NONE)
        return DdiResult::OK;
    if (device.life.driverError)
        return DdiResult::DRIVER_ERROR;

    device.batch.executing = true;
    BatchRun run(device);
    run.DrawAll(first);
    Dx9BufferUnbind(device);
    device.batch.executing = false;
    Dx9StateSetDefaults(device);
    // Shaders may end before the next batch; none of them stays bound or known.
    Dx9SetPixelShader(device, nullptr);
    Dx9SetVertexShader(device, nullptr);
    run.Count();
    return device.life.driverError ? DdiResult::DRIVER_ERROR : DdiResult::OK;
}

DdiResult Dx9SetLight(Dx9Device& device, const DdiLight& packet)
{
    if (!ED_CHECK(packet.slot < DDI_LIGHT_SLOTS))
        return DdiResult::OK;
    Dx9LightSlot& light = device.batch.lights[packet.slot];
    light.kind = packet.kind;
    light.place = {packet.position[0], packet.position[1], packet.position[2], 0};
    light.diffuse = {packet.color[2], packet.color[1], packet.color[0], 0};
    light.ambient = {packet.color2[2], packet.color2[1], packet.color2[0], 0};
    // A light without an end would weaken infinitely far, and shaders can't multiply that with nothing.
    light.range = std::min(packet.rangeEnd, FARTHEST_LIGHT);
    light.attenuation = LIGHT_REACH / light.range;
    return DdiResult::OK;
}

void Dx9BatchReset(Dx9Device& device)
{
    const auto lights = device.batch.lights;
    device.batch = {};
    device.batch.lights = lights;
    // Without a depth buffer of its own a device starts with this off.
    Dx9Check(device.d3d->SetRenderState(D3DRS_ZENABLE, device.batch.depthTest));
}
