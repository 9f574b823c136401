#include "Ui/Frame/FrImgList.h"

#include "Base/Error/Check.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Ui/Frame/FrMesh.h"

#include <algorithm>
#include <bit>
#include <string>
#include <vector>

namespace
{
constexpr uint32_t KEY_IMAGE_LIST = HandleKey("frim");
constexpr uint32_t PAGE_FLAGS = GR_TEX_FULL_DETAIL | GR_TEX_ONE_LEVEL | GR_TEX_MODIFIABLE;
constexpr uint32_t LEAST_SIDE = 4;     // of textures
constexpr size_t MOST_LAYERS = 2;

ImgSize SizeForCell(ImgSize cell)
{
    return {std::max(std::bit_ceil(cell.width), LEAST_SIDE), std::max(std::bit_ceil(cell.height), LEAST_SIDE)};
}

struct Layer
{
    FrImageLayer look;
    std::vector<Owned<HGrTexture>> pages;     // null until something is drawn into them
};

template <typename T>
T& GrownTo(std::vector<T>& list, size_t index)
{
    if (index >= list.size())
        list.resize(index + 1);
    return list[index];
}
}

class FrImageList final : public HandleObject
{
public:
    FrImageList(const FrImageLayer& look, ImgSize cellSize, ImgSize page, uint32_t firstFree)
        : cell(cellSize), pageSize(page), m_next(firstFree)
    {
        AddLayer(look);
    }

    size_t LayerCount() const { return m_layers.size(); }
    void AddLayer(const FrImageLayer& look);

    uint32_t AllocCell();
    void FreeCell(uint32_t id) { m_free.push_back(id); }
    bool IsInUse(uint32_t id) const { return id < m_next && std::ranges::find(m_free, id) == m_free.end(); }

    uint32_t PageOf(uint32_t id) const { return id / CellsOnPage(); }
    ImgRect RectOf(uint32_t id) const;     // on its page

    bool HasPixels(uint32_t page) const;
    HGrTexture FindPage(size_t layer, uint32_t page) const;     // null when nothing was drawn there
    HGrTexture MakePage(size_t layer, uint32_t page);
    void SetPage(size_t layer, uint32_t page, Owned<HGrTexture> texture);
    HGrMaterial GetMaterial(uint32_t page);

    const ImgSize cell, pageSize;
    uint32_t materialFlags = 0;
    uint32_t sortOrder = GR_SORT_DEFAULT;

private:
    uint32_t CellsOnPage() const { return (pageSize.width / cell.width) * (pageSize.height / cell.height); }

    std::vector<Layer> m_layers;     // one or two
    std::vector<Owned<HGrMaterial>> m_materials;
    uint32_t m_next;                  // the lowest cell that was never handed out
    std::vector<uint32_t> m_free;     // the last one is used again first
};

void FrImageList::AddLayer(const FrImageLayer& look)
{
    Layer& layer = m_layers.emplace_back();
    layer.look = look;
    layer.look.flags |= GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V;
}

uint32_t FrImageList::AllocCell()
{
    if (m_free.empty())
        return m_next++;
    const uint32_t id = m_free.back();
    m_free.pop_back();
    return id;
}

ImgRect FrImageList::RectOf(uint32_t id) const
{
    const uint32_t index = id % CellsOnPage(), columns = pageSize.width / cell.width;
    const uint32_t x = index % columns * cell.width, y = index / columns * cell.height;
    return {x, y, x + cell.width, y + cell.height};
}

bool FrImageList::HasPixels(uint32_t page) const
{
    return FindPage(0, page) || (m_layers.size() > 1 && FindPage(1, page));
}

HGrTexture FrImageList::FindPage(size_t layer, uint32_t page) const
{
    const std::vector<Owned<HGrTexture>>& pages = m_layers[layer].pages;
    return page < pages.size() ? pages[page].get() : nullptr;
}

HGrTexture FrImageList::MakePage(size_t layer, uint32_t page)
{
    if (!FindPage(layer, page))
        SetPage(layer, page,
                Owned<HGrTexture>(GrTextureCreateEmpty(m_layers[layer].look.format, pageSize, 0, PAGE_FLAGS)));
    return FindPage(layer, page);
}

void FrImageList::SetPage(size_t layer, uint32_t page, Owned<HGrTexture> texture)
{
    GrownTo(m_layers[layer].pages, page) = std::move(texture);
    GrownTo(m_materials, page).reset();     // it lacks this layer
}

HGrMaterial FrImageList::GetMaterial(uint32_t page)
{
    Owned<HGrMaterial>& material = GrownTo(m_materials, page);
    if (material)
        return material.get();

    GrMatLayer layers[MOST_LAYERS];
    size_t count = 0;
    for (size_t i = 0; i < m_layers.size(); ++i)
        if (const HGrTexture texture = FindPage(i, page))
            layers[count++] = {texture, m_layers[i].look.operation, m_layers[i].look.flags, 0, 0};
    material.reset(GrMaterialCreate({layers, count}, materialFlags | GR_MATERIAL_OVERLAY, sortOrder));
    return material.get();
}

namespace
{
FrImageList* FromHandle(HFrameImageList handle)
{
    FrImageList* list = HandleGetObject(handle, KEY_IMAGE_LIST);
    return ED_CHECK(list) ? list : nullptr;
}

// Null when the cell is nobody's.
FrImageList* FromCell(HFrameImageList handle, uint32_t cell)
{
    FrImageList* list = FromHandle(handle);
    return list && ED_CHECK(list->IsInUse(cell)) ? list : nullptr;
}

Owned<HFrameImageList> MakeList(const FrImageLayer& layer, ImgSize cell, ImgSize page, uint32_t firstFree)
{
    return Owned<HFrameImageList>(
        HandleCreate(new FrImageList(layer, cell, page, firstFree), "HFrameImageList", KEY_IMAGE_LIST));
}

uint32_t BltModeOf(uint32_t draw)
{
    return draw & FR_IMAGE_OVER ? IMG_BLT_BLEND : IMG_BLT_REPLACE;
}
}

Owned<HFrameImageList> FrImageListCreate(const FrImageLayer& layer, ImgSize cell)
{
    if (!ED_CHECK(cell.width && cell.height && cell.width <= IMG_SIDE_LIMIT && cell.height <= IMG_SIDE_LIMIT))
        return nullptr;
    return MakeList(layer, cell, SizeForCell(cell), 0);
}

Owned<HFrameImageList> FrImageListCreateNamed(const FrImageLayer& layer, ImgSize cell, ImgSize page,
                                              const char16_t* file, uint32_t firstFree)
{
    if (!ED_CHECK(file && cell.width && cell.height) ||
        !ED_CHECK(page.width >= cell.width && page.height >= cell.height))
        return nullptr;
    Owned<HFrameImageList> list = MakeList(layer, cell, page, firstFree);
    FromHandle(list.get())->SetPage(0, 0, Owned<HGrTexture>(GrTextureLoad(file, PAGE_FLAGS)));
    return list;
}

void FrImageListAddPage(HFrameImageList list, const FrImageLayer& second)
{
    FrImageList* object = FromHandle(list);
    if (object && ED_CHECK(object->LayerCount() < MOST_LAYERS))
        object->AddLayer(second);
}

void FrImageListSetMaterial(HFrameImageList list, uint32_t flags, uint32_t sortOrder)
{
    FrImageList* object = FromHandle(list);
    if (!object || !ED_CHECK(sortOrder < GR_SORT_ORDERS))
        return;
    object->materialFlags = flags;
    object->sortOrder = sortOrder;
}

ImgSize FrImageListGetCellSize(HFrameImageList list)
{
    const FrImageList* object = FromHandle(list);
    return object ? object->cell : ImgSize{};
}

uint32_t FrImageListAllocCell(HFrameImageList list)
{
    FrImageList* object = FromHandle(list);
    return object ? object->AllocCell() : 0;
}

void FrImageListFreeCell(HFrameImageList list, uint32_t cell)
{
    if (FrImageList* object = FromCell(list, cell))
        object->FreeCell(cell);
}

void FrImageListBlitTexture(HFrameImageList list, uint32_t cell, HGrTexture from, ImgPoint at, uint32_t draw,
                            uint32_t fromLevel)
{
    const ImgSize size = FrImageListGetCellSize(list);
    FrImageListBlitRect(list, cell, {}, from, {at.x, at.y, at.x + size.width, at.y + size.height}, draw, fromLevel);
}

void FrImageListBlitRect(HFrameImageList list, uint32_t cell, ImgPoint offset, HGrTexture from, const ImgRect& rect,
                         uint32_t draw, uint32_t fromLevel)
{
    FrImageList* object = FromCell(list, cell);
    if (!object || !ED_CHECK(from))
        return;
    const size_t layer = draw & FR_IMAGE_SECOND ? 1 : 0;
    // Beyond the cell are the neighbours' pixels.
    if (!ED_CHECK(layer < object->LayerCount()) || !ED_CHECK(rect.x0 <= rect.x1 && rect.y0 <= rect.y1) ||
        !ED_CHECK(offset.x + (rect.x1 - rect.x0) <= object->cell.width) ||
        !ED_CHECK(offset.y + (rect.y1 - rect.y0) <= object->cell.height))
        return;
    const ImgRect place = object->RectOf(cell);
    GrTextureBltRect(object->MakePage(layer, object->PageOf(cell)), {place.x0 + offset.x, place.y0 + offset.y}, from,
                     rect, fromLevel, BltModeOf(draw));
}

void FrImageListCopyCell(HFrameImageList list, uint32_t cell, HFrameImageList from, uint32_t fromCell, uint32_t draw)
{
    FrImageList* source = FromCell(from, fromCell);
    if (!source || !ED_CHECK(source->cell == FrImageListGetCellSize(list)))
        return;
    // Both may lie on one page, and no texture is copied into itself.
    const Owned<HGrTexture> page(GrTextureDuplicate(source->MakePage(0, source->PageOf(fromCell))));
    FrImageListBlitRect(list, cell, {}, page.get(), source->RectOf(fromCell), draw);
}

FrImageCell FrImageListGetCell(HFrameImageList list, uint32_t cell)
{
    FrImageList* object = FromCell(list, cell);
    if (!object)
        return {};
    const uint32_t page = object->PageOf(cell);
    if (!object->HasPixels(page))
        object->MakePage(0, page);     // pictures may arrive late: until then the cell is clear
    return {Owned<HGrMaterial>(HandleDuplicate(object->GetMaterial(page))),
            FrMeshTexels(object->pageSize, object->RectOf(cell))};
}

FrImageTexture FrImageListGetCellTexture(HFrameImageList list, uint32_t cell)
{
    FrImageList* object = FromCell(list, cell);
    if (!object)
        return {};
    const ImgSize size = SizeForCell(object->cell);
    Owned<HGrTexture> texture(GrTextureCreateEmpty(IMG_ARGB_8888, size, 0, PAGE_FLAGS));
    for (size_t layer = 0; layer < object->LayerCount(); ++layer)
        if (const HGrTexture page = object->FindPage(layer, object->PageOf(cell)))
            GrTextureBltRect(texture.get(), {}, page, object->RectOf(cell), 0, layer ? IMG_BLT_BLEND : IMG_BLT_REPLACE);
    return {std::move(texture), FrMeshTexels(size, {0, 0, object->cell.width, object->cell.height})};
}
