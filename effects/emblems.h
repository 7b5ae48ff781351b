#pragma once

#include "effects/drawing.h"
#include "engine/render/render_targets.h"
#include "engine/render/resource_cache.h"

#include <array>
#include <string>
#include <vector>

// What is painted on the planes of a model that are kept free for it: insignia, a row of stars, a number. All
// ships of a type share one model, so each puts its own pictures on for the moment of drawing:
//
//   emblems.PrepareNodes(true);
//   model->Draw();
//   emblems.RestoreNodes(true);
class Emblems {
public:
    enum Row { InSigns, Stars, Numbers, RowCount };

    explicit Emblems(ResourceCache& textures)
        : textures(textures) {}
    ~Emblems() { Clear(); }
    Emblems(const Emblems&) = delete;
    Emblems& operator=(const Emblems&) = delete;

    // Finds the planes "InSignPlane_0_1", "StarsPlane_0_1", "NumberPlane_0_1" and so on: the first number is
    // the side of the model, the second the column. From any thread.
    void BuildNodes(N5tNode& model);
    void Clear();

    // Where there is no such column nothing happens. Of a row of stars only a part is shown, 0 to 1. The
    // second picture is for materials that have one more, and may be empty.
    void SetEmblem(Row row, unsigned column, float part, const std::string& picture,
                   const std::string& second);
    // Side by side, each in a cell of its width; 1 is a quarter of the plane. For the main thread, within a
    // scene. After a reset of the device it must be done again.
    void BuildEmblem(Row row, unsigned column, const std::vector<std::string>& pictures,
                     const std::vector<std::string>& seconds, const std::vector<float>& widths);
    void ReleaseEmblem(Row row, unsigned column);

    void PrepareNodes(bool withStars);
    void RestoreNodes(bool withStars);

    unsigned CountColumns(Row row) const { return unsigned(rows[row].size()); }

private:
    struct Entry {
        std::array<N5tNode*, 2> sides{};              // null where the model has none
        std::array<IDirect3DTexture9*, 2> pictures{}; // held in the store
        std::array<RenderTargetSet*, 2> composed{};   // or these
        std::array<IDirect3DTexture9*, 4> saved{};    // of the model, while ours are on it
        float part = 0;

        IDirect3DTexture9* Picture(std::size_t layer) const {
            return composed[layer] ? composed[layer]->Own(0) : pictures[layer];
        }
    };

    Entry* Find(Row row, unsigned column);
    void Release(Entry& entry);
    template <class Work>
    void ForEach(bool withStars, Work work);

    ResourceCache& textures;
    std::array<std::vector<Entry>, RowCount> rows;
};
