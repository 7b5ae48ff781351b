/*
 * Turns vertex declarations and vertex format codes into layouts, lists of elements with an id.
 * MakeLayout checks a declaration and swaps it for an equal one already known, so equal
 * declarations share one id and what is cached under it. VertexFormats builds a layout for each
 * format code once and keeps it; these don't go through FindAlike.
 */
#include "platform/graphics/vertex_layout.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <mutex>

namespace graphics {
namespace {

std::shared_ptr<VertexLayout> NewLayout() {
    // Atomic, since layouts may be made on several threads at once. The first id is 1.
    static std::atomic<std::uint32_t> lastId{0};
    auto layout = std::make_shared<VertexLayout>();
    layout->id = ++lastId;
    return layout;
}

// In the order in which a vertex format lays them out.
std::shared_ptr<const VertexLayout> LayoutOf(DWORD fvf) {
    auto layout = NewLayout();
    WORD offset = 0;
    // Each element starts where the last one ended: position, normal, diffuse colour and one set
    // of two floats get the offsets 0, 12, 24 and 28.
    auto add = [&](BYTE type, BYTE usage, BYTE index = 0) {
        layout->elements.push_back({0, offset, type, 0, usage, index});
        offset = WORD(offset + FactsOf(type).bytes);
    };
    if (fvf & D3DFVF_XYZRHW)
        add(D3DDECLTYPE_FLOAT4, D3DDECLUSAGE_POSITIONT);
    else if (fvf & D3DFVF_XYZ)
        add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION);
    if (fvf & D3DFVF_NORMAL)
        add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL);
    if (fvf & D3DFVF_PSIZE)
        add(D3DDECLTYPE_FLOAT1, D3DDECLUSAGE_PSIZE);
    if (fvf & D3DFVF_DIFFUSE)
        add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR, 0);
    if (fvf & D3DFVF_SPECULAR)
        add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR, 1);
    // Indexed by the two size bits of a set, where 0 means two floats and 3 means one.
    constexpr BYTE types[4] = {D3DDECLTYPE_FLOAT2, D3DDECLTYPE_FLOAT3, D3DDECLTYPE_FLOAT4,
                               D3DDECLTYPE_FLOAT1};
    // The count has four bits, but only eight sets have size bits: set 7 uses bits 30 and 31, and
    // a ninth would shift by 32.
    const unsigned sets = fvf >> D3DFVF_TEXCOUNT_SHIFT & 15;
    for (unsigned set = 0; set < sets && set < 8; ++set)
        add(types[fvf >> (16 + set * 2) & 3], D3DDECLUSAGE_TEXCOORD, BYTE(set));
    return layout;
}

// Each model describes its vertices anew, mostly like others. What is drawn with a layout is kept for it, and
// would hold the buffers of models that are gone.
std::shared_ptr<const VertexLayout> FindAlike(std::shared_ptr<const VertexLayout> layout) {
    static std::mutex lock;
    static std::vector<std::shared_ptr<const VertexLayout>> known;
    const std::lock_guard guard(lock);
    // An element has exactly 8 bytes without padding, so one number compares all its fields.
    constexpr auto number = [](const D3DVERTEXELEMENT9& element) {
        return std::bit_cast<std::uint64_t>(element);
    };
    const auto found = std::ranges::find_if(known, [&](const auto& one) {
        return std::ranges::equal(one->elements, layout->elements, {}, number, number);
    });
    // The list is never emptied, so its layouts live until the program ends.
    return found == known.end() ? known.emplace_back(std::move(layout)) : *found;
}

} // namespace

// The first match wins. The pointer leads into elements and is good only as long as the layout.
const D3DVERTEXELEMENT9* VertexLayout::Find(unsigned usage, unsigned usageIndex) const {
    for (const D3DVERTEXELEMENT9& element : elements)
        if (element.Usage == usage && element.UsageIndex == usageIndex)
            return &element;
    return nullptr;
}

ElementFacts FactsOf(unsigned type) {
    // In the order of D3DDECLTYPE from 0 to 12.
    constexpr ElementFacts facts[] = {{4, 1}, {8, 2}, {12, 3}, {16, 4}, {4, 4}, {4, 4}, {4, 2},
                                      {8, 4}, {4, 4}, {4, 2},  {8, 4},  {4, 2}, {8, 4}};
    return type < std::size(facts) ? facts[type] : ElementFacts{0, 0};
}

std::shared_ptr<const VertexLayout> MakeLayout(const D3DVERTEXELEMENT9* elements) {
    if (!elements)
        return nullptr;
    auto layout = NewLayout();
    constexpr std::size_t mostElements = 64;
    for (const D3DVERTEXELEMENT9* element = elements; element->Stream != 0xFF; ++element) {
        // The end mark is tested before this, so 64 elements pass when it follows them directly.
        if (layout->elements.size() == mostElements || element->Stream >= 16 ||
            !FactsOf(element->Type).bytes || element->Usage > D3DDECLUSAGE_SAMPLE)
            return nullptr;
        layout->elements.push_back(*element);
    }
    return FindAlike(std::move(layout));
}

std::shared_ptr<const VertexLayout> VertexFormats::Find(DWORD fvf) {
    auto& layout = layouts[fvf];
    if (!layout)
        layout = LayoutOf(fvf);
    return layout;
}

} // namespace graphics
