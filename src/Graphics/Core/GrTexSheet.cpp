#include "Graphics/Core/GrTexSheet.h"

#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrTexData.h"

namespace
{
// Requests for one part in so many of the sheet are taken to fit without a trial.
constexpr uint32_t LARGE_PART = 4;

uint32_t AreaOf(ImgSize size)
{
    return size.width * size.height;
}

// Shares out a rectangle: a tree whose leaves are free or used. Two free leaves that were one become one again.
class CIGrRectangleSheet
{
public:
    struct Node
    {
        Node* parent = nullptr;
        ImgRect rect = {};
        Node* children[2] = {};     // both or none
        bool isUsed = false;        // leaves only

        ImgSize Size() const { return {rect.x1 - rect.x0, rect.y1 - rect.y0}; }
        bool IsFreeLeaf() const { return !children[0] && !isUsed; }
        bool IsFirstChild() const { return parent && parent->children[0] == this; }
    };

    explicit CIGrRectangleSheet(ImgSize size)
        : m_area(AreaOf(size)), m_freeArea(m_area), m_root(m_nodes.New(Node{nullptr, {0, 0, size.width, size.height}}))
    {
    }

    uint32_t FreeArea() const { return m_freeArea; }

    // Null when no leaf can hold the size.
    Node* Take(ImgSize size)
    {
        Node* leaf = Fits(size) ? Insert(*m_root, size) : nullptr;
        if (!leaf)
            return nullptr;
        leaf->isUsed = true;
        m_freeArea -= AreaOf(size);
        return leaf;
    }

    bool CanTake(ImgSize size)
    {
        if (!Fits(size))
            return false;
        if (AreaOf(size) >= m_area / LARGE_PART)
            return true;
        Node* leaf = Insert(*m_root, size);
        if (leaf)
            Merge(leaf);
        return leaf;
    }

    void GiveBack(Node* leaf)
    {
        if (!ED_CHECK(leaf->isUsed && !leaf->children[0]))
            return;
        leaf->isUsed = false;
        m_freeArea += AreaOf(leaf->Size());
        Merge(leaf);
    }

private:
    bool Fits(ImgSize size) const
    {
        return ED_CHECK(size.width && size.height) && uint64_t{size.width} * size.height <= m_freeArea;
    }

    // Finds or cuts a free leaf of exactly that size.
    Node* Insert(Node& node, ImgSize wanted)
    {
        const ImgSize size = node.Size();
        if (node.children[0])
        {
            // Rows of this height fill up before new ones are cut.
            const uint32_t first = node.children[0]->Size().height == wanted.height ? 0 : 1;
            Node* leaf = Insert(*node.children[first], wanted);
            return leaf ? leaf : Insert(*node.children[1 - first], wanted);
        }
        if (node.isUsed || size.width < wanted.width || size.height < wanted.height)
            return nullptr;
        if (size == wanted)
            return &node;

        ImgRect first = node.rect, second = node.rect;
        if (size.height == wanted.height || (node.IsFirstChild() && size.width > wanted.width))
            first.x1 = second.x0 = node.rect.x0 + wanted.width;
        else
            first.y1 = second.y0 = node.rect.y0 + wanted.height;
        node.children[0] = m_nodes.New(Node{&node, first});
        node.children[1] = m_nodes.New(Node{&node, second});
        return Insert(*node.children[0], wanted);
    }

    void Merge(Node* leaf)
    {
        for (Node* node = leaf->parent; node; node = node->parent)
        {
            if (!node->children[0]->IsFreeLeaf() || !node->children[1]->IsFreeLeaf())
                return;
            for (Node*& child : node->children)
                m_nodes.Delete(std::exchange(child, nullptr));
        }
    }

    BlockPool<Node> m_nodes;
    uint32_t m_area;
    uint32_t m_freeArea;     // what used leaves leave over
    Node* m_root;
};
}

class CIGrTextureSheet final : public HandleObject
{
public:
    CIGrTextureSheet(ImgSize size, ImgPixelFormat format, uint32_t flags)
        : m_size(size), m_format(format), m_flags(flags), m_packer(size)
    {
    }

    bool IsFull() const { return m_packer.FreeArea() == 0; }
    bool CanFit(ImgSize size) { return m_packer.CanTake(size); }
    uint32_t Flags() const { return m_flags; }

    // The texture that all rectangles lie in.
    CIGrTexture& Texture()
    {
        if (!m_texture)
        {
            auto* data = new CIGrTexture2dData(m_flags | GR_TEX_MODIFIABLE);
            m_texture = GrRef(new CIGrTexture(*data, false));
            data->SetData({nullptr, nullptr, m_format, m_size, 0}, m_flags & GR_TEX_ONE_LEVEL ? 1 : 0, false);
        }
        return *m_texture;
    }

    GrRef<CIGrTexture> TakeRegion(ImgSize size, ImgRect& rect)
    {
        CIGrRectangleSheet::Node* leaf = m_packer.Take(size);
        if (!leaf)
            return {};
        rect = leaf->rect;
        Region* region = m_recycled.IsEmpty() ? new Region : m_recycled.Pop();
        region->sheet = this;
        region->leaf = leaf;
        m_regions.Append(*region);
        GrRef texture(new CIGrTexture(Texture().Data(), false));
        texture->SetReleaseCallback(ReleaseRegion, region);
        return texture;
    }

private:
    struct Region
    {
        CIGrTextureSheet* sheet;     // null once it has ended
        CIGrRectangleSheet::Node* leaf;
        ListLink inSheet;
    };

    ~CIGrTextureSheet() override
    {
        // Regions in use keep the texture, and free their records themselves.
        for (Region& region : m_regions)
            region.sheet = nullptr;
        for (Region* region : m_recycled)
            delete region;
    }

    static void ReleaseRegion(CIGrTexture&, void* context)
    {
        auto* region = static_cast<Region*>(context);
        if (!region->sheet)
        {
            delete region;
            return;
        }
        region->inSheet.Unlink();
        region->sheet->m_packer.GiveBack(region->leaf);
        region->sheet->m_recycled.Append(region);
    }

    const ImgSize m_size;
    const ImgPixelFormat m_format;
    const uint32_t m_flags;     // of the texture
    CIGrRectangleSheet m_packer;
    List<Region, &Region::inSheet> m_regions;
    Array<Region*> m_recycled;
    GrRef<CIGrTexture> m_texture;
};

namespace
{
CIGrTextureSheet* FromHandle(HGrTextureSheet sheet)
{
    CIGrTextureSheet* object = HandleGetObject(sheet, GR_KEY_TEXTURE_SHEET);
    ED_CHECK(object);
    return object;
}

HGrTexture MakeTextureHandle(CIGrTexture& texture)
{
    return HandleCreate(&texture, "HGrTexture", GR_KEY_TEXTURE);
}
}

HGrTextureSheet GrTextureSheetCreate(ImgSize size)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(size.width && size.height) ||
        !ED_CHECK(size.width <= IMG_SIDE_LIMIT && size.height <= IMG_SIDE_LIMIT))
        return nullptr;
    constexpr uint32_t FLAGS = GR_TEX_RENDER_TARGET | GR_TEX_KEEP_LEVEL_COUNT | GR_TEX_FULL_DETAIL | GR_TEX_ONE_LEVEL;
    const GrRef sheet(new CIGrTextureSheet(size, IMG_ARGB_8888, FLAGS));
    return HandleCreate(sheet.Get(), "HGrTextureSheet", GR_KEY_TEXTURE_SHEET);
}

HGrTexture GrTextureSheetGetTexture(HGrTextureSheet sheet, ImgSize size, ImgRect& rect)
{
    CIGrTextureSheet* object = FromHandle(sheet);
    const GrRef<CIGrTexture> texture = object ? object->TakeRegion(size, rect) : GrRef<CIGrTexture>();
    return texture ? MakeTextureHandle(*texture) : nullptr;
}

bool GrTextureSheetCanFit(HGrTextureSheet sheet, ImgSize size)
{
    CIGrTextureSheet* object = FromHandle(sheet);
    return object && object->CanFit(size);
}

HGrTexture GrTextureSheetGetFullTexture(HGrTextureSheet sheet)
{
    CIGrTextureSheet* object = FromHandle(sheet);
    return object && ED_CHECK(PropIsInteractive()) ? MakeTextureHandle(object->Texture()) : nullptr;
}

bool GrTextureSheetIsFull(HGrTextureSheet sheet)
{
    const CIGrTextureSheet* object = FromHandle(sheet);
    return object && object->IsFull();
}

// ---- Without a handle ----------------------------------------------------------------------------------------------

CIGrTextureSheet* GrTextureSheetCreateObject(ImgSize size, ImgPixelFormat format, uint32_t flags)
{
    if (!GrTextureCheckImage(format, size, 1))
        return nullptr;
    return GrRef(new CIGrTextureSheet(size, format, flags)).Detach();
}

void GrTextureSheetRelease(CIGrTextureSheet* sheet)
{
    if (sheet)
        sheet->Release();
}

GrRef<CIGrTexture> GrTextureSheetUpload(CIGrTextureSheet& sheet, ImgSize size, const ImgView& image, ImgRect& rect)
{
    if (!ED_CHECK(image.size.width >= size.width && image.size.height >= size.height) ||
        !ED_CHECK(!(sheet.Flags() & GR_TEX_ONE_LEVEL) || image.levelCount == 1) ||
        !ED_CHECK(!(sheet.Flags() & GR_TEX_RENDER_TARGET)))
        return {};
    GrRef<CIGrTexture> texture = sheet.TakeRegion(size, rect);
    if (texture)
        static_cast<CIGrTexture2dData&>(texture->Data())
            .BltPixels({rect.x0, rect.y0}, image, {0, 0, size.width, size.height});
    return texture;
}
