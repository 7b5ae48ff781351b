#pragma once

#include "platform/graphics.h"

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

namespace graphics {

// The elements of the vertices in all streams, from a declaration or a vertex format.
struct VertexLayout {
    std::uint32_t id; // never used twice
    std::vector<D3DVERTEXELEMENT9> elements;

    const D3DVERTEXELEMENT9* Find(unsigned usage, unsigned usageIndex) const;
    bool IsTransformed() const { return Find(D3DDECLUSAGE_POSITIONT, 0) != nullptr; }
};

struct ElementFacts {
    std::uint8_t bytes, parts; // parts: numbers
};
// Nothing has bytes 0.
ElementFacts FactsOf(unsigned declarationType);

// Null when an element does not exist. On any thread.
std::shared_ptr<const VertexLayout> MakeLayout(const D3DVERTEXELEMENT9* elements);

class VertexFormats {
public:
    std::shared_ptr<const VertexLayout> Find(DWORD fvf);

private:
    std::unordered_map<DWORD, std::shared_ptr<const VertexLayout>> layouts;
};

class VertexDeclaration final : public IDirect3DVertexDeclaration9 {
public:
    explicit VertexDeclaration(std::shared_ptr<const VertexLayout> layout)
        : layout(std::move(layout)) {}
    const std::shared_ptr<const VertexLayout> layout;
};

} // namespace graphics
