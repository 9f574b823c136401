// A device layer that draws nothing, but reads all that a real one would: pixels and geometry of what is new or has
// changed, and vertices that are made for each frame. So the client does all of its work, and a driver none.
#pragma once

#include "Graphics/Core/DdiRecorder.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrTex.h"
#include "Platform/Os/OsInput.h"
#include "Win/Window.h"

#include <algorithm>
#include <bit>
#include <chrono>
#include <memory>
#include <thread>
#include <vector>

class ReadingLayer
{
public:
    // Without a size it is a window, which gets the one that the client asks for.
    explicit ReadingLayer(DdiSize screen = {}) : m_screen(screen)
    {
        m_layer.keepsPackets = false;
        m_layer.answer = [this](uint32_t device, const DdiPacket& packet) { return Answer(device, packet); };
    }

    // As a user pulls at the window.
    void Resize(DdiSize screen)
    {
        m_screen = screen;
        OsInputPostEntry({0, WM_SIZE, 0, static_cast<LPARAM>(m_screen.height << 16 | m_screen.width), nullptr});
    }

    // After a picture, until the display would take the next one. That is no work, so whoever measures calls it between
    // two frames.
    void WaitForDisplay()
    {
        if (!std::exchange(m_hasPicture, false))
            return;
        const Clock::time_point now = Clock::now();
        m_due = std::max(m_due + m_period, now);
        std::this_thread::sleep_until(m_due);
    }

    // Of the textures and geometry that were drawn in the last frames, as a device stores them.
    size_t BytesShown() const
    {
        constexpr uint32_t FRAMES = 60;
        size_t bytes = 0;
        for (const std::vector<Copy>* copies : {&m_textures, &m_indices, &m_vertices})
            for (const Copy& copy : *copies)
                if (copy.isThere && m_frame - copy.frame < FRAMES)
                    bytes += copy.bytes;
        return bytes;
    }

    // That stand for the device's memory.
    size_t OwnBytes() const { return sizeof(uint64_t) * (m_pixels.count + m_made.count + m_madeIndices.count); }

private:
    struct Copy
    {
        bool isThere = false;
        size_t bytes = 0;
        uint32_t frame = 0;     // that last used it
    };
    using Clock = std::chrono::steady_clock;

    static Copy& Find(std::vector<Copy>& copies, uint32_t id)
    {
        if (id >= copies.size())
            copies.resize(std::bit_ceil(id + 1));
        return copies[id];
    }

    DdiResult Answer(uint32_t device, const DdiPacket& packet)
    {
        switch (packet.op)
        {
        case DdiOp::ENUMERATE:
            if (const auto& enumerate = DdiAs<DdiEnumerate>(packet); enumerate.caps)
                *enumerate.caps = CAPS;
            break;
        case DdiOp::DISPLAY_MODE:
            return DdiResult::NO_SUCH_MODE;
        case DdiOp::SETTINGS:
            Apply(device);
            break;
        case DdiOp::TOUCHED_TEXTURES:
            Touch(device, DdiAs<DdiTouchedTextures>(packet));
            break;
        case DdiOp::TEXTURE_CHANGED:
            Change(DdiAs<DdiTextureChanged>(packet));
            break;
        case DdiOp::TEXTURE_SET:
        {
            uint32_t count = 0;
            const uint32_t* ids = Core().materialGetTextures(DdiAs<DdiTextureSet>(packet).textureSet, &count);
            for (uint32_t i = 0; i < count; ++i)
                if (ids[i] != GR_ID_NONE)
                    Use(device, ids[i]);
            break;
        }
        case DdiOp::DRAW_GEOSET:
            ReadGeoset(device, static_cast<const DdiDrawPart&>(packet));
            break;
        case DdiOp::DRAW_DYNASET:
            ReadDynaset(static_cast<const DdiDrawPart&>(packet));
            break;
        case DdiOp::RELEASE_RESOURCE:
            Release(DdiAs<DdiReleaseResource>(packet));
            break;
        case DdiOp::PRESENT:
            ++m_frame;
            m_hasPicture = true;
            OsInputCompact(0);
            break;
        default:
            break;
        }
        return DdiResult::OK;
    }

    const DdiCallbacks& Core() const { return *m_layer.Callbacks(); }

    // --- The window ---

    void Apply(uint32_t device)
    {
        uint32_t bank = 0, rate = 0;
        if (!Core().deviceGetBank(device, &bank))
            return;
        if (!m_screen.width)
        {
            Core().deviceGetSetting(device, GR_SET_WIDTH, &m_screen.width);
            Core().deviceGetSetting(device, GR_SET_HEIGHT, &m_screen.height);
        }
        Core().deviceSetSetting(device, bank, GR_SET_WIDTH, m_screen.width, false);
        Core().deviceSetSetting(device, bank, GR_SET_HEIGHT, m_screen.height, false);
        Core().deviceSetSetting(device, bank, GR_SET_CAPS, CAPS, false);
        Core().deviceGetSetting(device, GR_SET_FRAME_RATE, &rate);
        m_period = std::chrono::microseconds(rate ? 1'000'000 / rate : 0);
        if (!std::exchange(m_hasWindow, true))
            OsInputPostEntry({0, WM_SIZE, 0, static_cast<LPARAM>(m_screen.height << 16 | m_screen.width), nullptr});
    }

    // --- Textures ---

    void Touch(uint32_t device, const DdiTouchedTextures& packet)
    {
        for (uint32_t word = 0; word < packet.wordCount; ++word)
            for (uint32_t bits = packet.Words()[word]; bits; bits &= bits - 1)
            {
                const uint32_t id = word * 32 + static_cast<uint32_t>(std::countr_zero(bits));
                if (Core().textureExists(id))
                    Use(device, id);
            }
    }

    void Use(uint32_t device, uint32_t id)
    {
        Copy& copy = Find(m_textures, id);
        copy.frame = m_frame;
        if (std::exchange(copy.isThere, true))
            return;
        const DdiTextureInfo info = Core().textureGetInfo(id);
        ImgPixelFormat format = IMG_FORMAT_NONE;
        uint32_t bits = 0;
        Core().textureGetDeviceFormat(id, 0, &format, &bits);
        const bool isCube = Core().textureGetKind(id) == GrTextureKind::CUBE;
        copy.bytes = 0;
        for (uint32_t level = 0; format != IMG_FORMAT_NONE && level < std::max(info.levelCount, 1u); ++level)
        {
            const Level target = LevelOf(info.size, format, level);
            copy.bytes += target.bytes * (isCube ? 6 : 1);
            if (info.flags & GR_TEX_RENDER_TARGET)
                continue;
            void* const pixels = Room(m_pixels, target.bytes);
            if (!isCube)
                Core().textureBlt(id, pixels, {format, target.pitch, level});
            for (uint32_t face = 0; isCube && face < 6; ++face)
                Core().textureCubeBlt(id, face, pixels, {format, target.pitch, level});
        }
        if (info.flags & GR_TEX_RELOADABLE)
            Core().textureReleaseSource(id);
        Core().idMarkResident(device, GR_ID_TEXTURE, id);
    }

    void Change(const DdiTextureChanged& packet)
    {
        if (!Find(m_textures, packet.texture).isThere)
            return;
        const DdiTextureInfo info = Core().textureGetInfo(packet.texture);
        ImgPixelFormat format = IMG_FORMAT_NONE;
        uint32_t bits = 0;
        if (!Core().textureGetDeviceFormat(packet.texture, 0, &format, &bits))
            return;
        constexpr uint32_t MOST_LEVELS = 16;
        const uint32_t count = std::clamp(info.levelCount, 1u, MOST_LEVELS);
        size_t bytes = 0;
        for (uint32_t level = 0; level < count; ++level)
            bytes += LevelOf(info.size, format, level).bytes;
        uint8_t* pixels = Room(m_pixels, bytes);
        void* levels[MOST_LEVELS];
        uint32_t pitches[MOST_LEVELS];
        for (uint32_t level = 0; level < count; ++level)
        {
            const Level target = LevelOf(info.size, format, level);
            levels[level] = pixels;
            pitches[level] = target.pitch;
            pixels += target.bytes;
        }
        const DdiRect& rect = packet.rect;
        const DdiRect inside = {std::max(rect.x0, 0), std::max(rect.y0, 0),
                                std::min(rect.x1, static_cast<int32_t>(info.size.width)),
                                std::min(rect.y1, static_cast<int32_t>(info.size.height))};
        if (inside.x0 < inside.x1 && inside.y0 < inside.y1)
            Core().textureBltRect(packet.texture, levels, format, {inside.x0, inside.y0}, info.size, pitches, inside,
                                  count);
    }

    struct Level
    {
        uint32_t pitch;
        size_t bytes;
    };
    static Level LevelOf(const DdiSize& size, ImgPixelFormat format, uint32_t level)
    {
        const ImgSize block = ImgFmtGetBlockSize(format);
        const auto blocks = [level](uint32_t side, uint32_t edge)
        { return (std::max(side >> level, 1u) + edge - 1) / edge; };
        const uint32_t pitch = blocks(size.width, block.width) * ImgFmtGetBlockBytes(format);
        return {pitch, size_t(pitch) * blocks(size.height, block.height)};
    }

    // --- Geometry ---

    void ReadGeoset(uint32_t device, const DdiDrawPart& part)
    {
        if (!Core().idExists(GR_ID_MODEL, part.model))
            return;
        Copy& indices = Find(m_indices, part.geometry);
        indices.frame = m_frame;
        if (!std::exchange(indices.isThere, true))
        {
            const DdiGeosetIndices source = Core().geosetGetIndices(part.geometry);
            indices.bytes = source.indexCount * sizeof(uint16_t);
            std::copy_n(source.indices, source.indexCount, reinterpret_cast<uint16_t*>(Room(m_made, indices.bytes)));
            Core().idMarkResident(device, GR_ID_GEOSET, part.geometry);
        }
        Copy& vertices = Find(m_vertices, part.vertices);
        vertices.frame = m_frame;
        if (!std::exchange(vertices.isThere, true))
        {
            const DdiGeosetVertices source = Core().geosetGetVertices(part.vertices);
            vertices.bytes = size_t(source.vertexCount) * GrFvfGetSize(source.format);
            std::copy_n(source.vertices, vertices.bytes, Room(m_made, vertices.bytes));
            Core().idMarkResident(device, GR_ID_VERTICES, part.vertices);
        }
        uint32_t count = 0;
        Core().modelGetTransforms3x4(part.model, part.part, &count);
    }

    void ReadDynaset(const DdiDrawPart& part)
    {
        if (!Core().idExists(GR_ID_MODEL, part.model))
            return;
        DdiDynamicOutput output = {};
        output.format = Core().dynamicGetVertexFormat(part.geometry);
        output.vertexCount = Core().dynamicGetVertexCount(part.geometry);
        output.indexCount = Core().dynamicGetIndexCount(part.geometry);
        output.drawFlags = part.flags;
        if (!output.vertexCount)
            return;
        output.vertices = Room(m_made, output.vertexCount * size_t(GrFvfGetSize(output.format)));
        output.indices = reinterpret_cast<uint16_t*>(Room(m_madeIndices, output.indexCount * sizeof(uint16_t)));
        output.matrices = Core().modelGetTransforms(part.model, part.part);
        Core().dynamicOutputVertices(part.geometry, part.view, output);
    }

    void Release(const DdiReleaseResource& packet)
    {
        if (packet.type == GR_ID_TEXTURE)
            Find(m_textures, packet.id) = {};
        else if (packet.type == GR_ID_GEOSET)
            Find(m_indices, packet.id) = {};
        else if (packet.type == GR_ID_VERTICES)
            Find(m_vertices, packet.id) = {};
    }

    // Memory of the device, in a way: it is kept, and never read.
    struct Buffer
    {
        std::unique_ptr<uint64_t[]> words;
        size_t count = 0;
    };
    static uint8_t* Room(Buffer& buffer, size_t bytes)
    {
        if (const size_t words = bytes / sizeof(uint64_t) + 1; buffer.count < words)
        {
            buffer.count = std::bit_ceil(words);
            buffer.words.reset();
            buffer.words = std::make_unique_for_overwrite<uint64_t[]>(buffer.count);
        }
        return reinterpret_cast<uint8_t*>(buffer.words.get());
    }

    // What a graphics card of today can do.
    static constexpr uint32_t CAPS = DDI_CAP_CUBE_MIPS | DDI_CAP_ANISOTROPIC | DDI_CAP_TRILINEAR | DDI_CAP_HARDWARE |
                                     DDI_CAP_RASTERIZER | DDI_CAP_TRANSFORM | DDI_CAP_ANY_SIZE | DDI_CAP_PIXEL_SHADERS |
                                     DDI_CAP_PIXEL_SHADERS_1_4 | DDI_CAP_PIXEL_SHADERS_2 | DDI_CAP_TARGETS |
                                     DDI_CAP_ALPHA_TARGETS | DDI_CAP_STENCIL | DDI_CAP_VERTEX_SHADERS_USED |
                                     DDI_CAP_VERTEX_SHADERS | DDI_CAP_BYTE_VERTICES | DDI_CAP_WINDOWED;

    DdiRecorder m_layer;
    DdiSize m_screen;
    bool m_hasWindow = false;
    uint32_t m_frame = 0;
    Clock::duration m_period{};
    Clock::time_point m_due{};
    bool m_hasPicture = false;                               // that the display hasn't taken yet
    std::vector<Copy> m_textures, m_indices, m_vertices;     // by their ids
    Buffer m_pixels, m_made, m_madeIndices;
};
