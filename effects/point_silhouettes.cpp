/*
 * Gathers points relative to the camera and draws them in batches. The mesh holds only numbered
 * vertices and the effect gets the places as an array, so one mesh serves every batch.
 */
#include "effects/point_silhouettes.h"

#include "effects/drawing.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::size_t SilhouetteBatch = 64; // points in one draw
constexpr float PointSize = 3;              // pixels

class DrawnSilhouettes final : public PointSiluettes {
public:
    void AddPoint(const N5mVector& fromCamera) override {
        points.push_back({fromCamera.x, fromCamera.y, fromCamera.z, 1});
    }

    void Flush() override {
        const MeshData& numbers =
            GetSharedMesh({"PointSiluettes", VertexTexture1, 8, D3DPT_POINTLIST, SilhouetteBatch, 2,
                           [] { return NumberedVertices(SilhouetteBatch); }});
        // 150 points make draws of 64, 64 and 22. Without the effect nothing is drawn, yet the
        // list is emptied below and does not grow from frame to frame.
        for (std::size_t i = 0; effect && i < points.size(); i += SilhouetteBatch) {
            const unsigned count = unsigned(std::min(SilhouetteBatch, points.size() - i));
            effect->SetVectorArray("Particles", &points[i], count);
            effect->SetFloat("SparkleSize", PointSize);
            DrawWithEffect(effect.get(), numbers, count);
        }
        points.clear();
    }

private:
    const EffectHolder effect{LoadEffect("PointSiluettes")};
    std::vector<D3DXVECTOR4> points;
};

} // namespace

std::unique_ptr<PointSiluettes> MakePointSiluettes() { return std::make_unique<DrawnSilhouettes>(); }
