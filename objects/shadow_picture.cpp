/*
 * Draws objects as their light sees them into one wide texture, with a square for each place. A
 * Cast holds the matrix that leads from the space around its caster into such a square. Draw
 * compares this with what the place was last drawn with, and draws again what has changed and one
 * place in turn. What is kept of a place must match its pixels, so drawing or clearing one in Draw
 * and Prepare also updates its record.
 */
#include "objects/shadow_picture.h"

#include "engine/core/cross.h"
#include "engine/render/device.h"
#include "engine/render/material_matrices.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/scene_lights.h"
#include "objects/live_object.h"

namespace {

constexpr UINT pictureSize = 256;
constexpr DWORD pictureFormat = 21;

// From around a ball into a square view of it, along the light: depth 0.5 lies in the ball's middle.
N5mMatrix LookWithLight(const N5mVector& centre, float radius, const N5mVector& light) {
    // Any axis will do that isn't nearly parallel to the light, for which the cross product would
    // shrink to nothing.
    const N5mVector other = std::abs(light.x) < 0.7f ? N5mVector{1, 0, 0} : N5mVector{0, 1, 0};
    const N5mVector up = Normalized(Cross(Normalized(Cross(light, other)), light));
    // The light must have unit length. The eye stands two radii before the centre and sees four
    // deep, so the ball takes up depths from 0.25 to 0.75.
    const N5mVector eye = centre - light * (2 * radius);
    N5mMatrix view, projection;
    N5mMatrix::LookAt(view, eye, eye + light, up);
    return view * N5mMatrix::Orthographic(projection, 2 * radius, 1, 0, 4 * radius);
}

N5mMatrix FromModel(const ShadowPicture::Cast& cast) {
    return OrientationMatrix(*cast.caster) * cast.toPicture;
}

// Without a depth surface: the screen's may be smaller than the picture.
class NoDepthScope {
public:
    NoDepthScope() {
        // Adds a reference to the surface, which the destructor gives back once the device has the
        // surface again.
        DevGetDevice()->GetDepthStencilSurface(&before);
        DevGetDevice()->SetDepthStencilSurface(nullptr);
        DevSetDepthTest(0);
    }
    ~NoDepthScope() {
        DevSetDepthTest(1);
        DevGetDevice()->SetDepthStencilSurface(before);
        if (before)
            before->Release();
    }
    NoDepthScope(const NoDepthScope&) = delete;
    NoDepthScope& operator=(const NoDepthScope&) = delete;

private:
    IDirect3DSurface9* before = nullptr;
};

} // namespace

DrawCallback DrawWithShadowEffect(N5xEffect& effect, const N5mMatrix& fromWorld) {
    // The matrix is copied, but the effect is only referred to and must outlive the callback.
    return [&effect, fromWorld](N5tNode&, int code, int pass) -> int {
        if (code == 1) {
            effect.End();
            return 0;
        }
        if (code == 2)
            return effect.Pass(static_cast<unsigned>(pass));
        N5mMatrix place;
        DevGetTransform(TransformWorld, place);
        place.MultiplySelf(fromWorld);
        // Without perspective the fourth column is 0, 0, 0, 1, so three are enough.
        effect.SetVector("vec0", MatrixColumn(place, 0));
        effect.SetVector("vec1", MatrixColumn(place, 1));
        effect.SetVector("vec2", MatrixColumn(place, 2));
        return static_cast<int>(effect.Begin());
    };
}

N5mMatrix OrientationMatrix(const LiveObject& object) {
    N5mMatrix matrix;
    return object.GetOrientation().ToMatrix(matrix);
}

// Everything is seen from the caster's place, where floats are exact.
ShadowPicture::Cast::Cast(LiveObject& caster, const N5mVector& light)
    : caster(&caster)
    , light(light) {
    const N5tNode& model = *caster.GetModelNode();
    N5mVector centre;
    model.centre.TransformPoint(centre, OrientationMatrix(caster));
    toPicture = LookWithLight(centre, model.radius, light);
}

ShadowPicture::ShadowPicture(unsigned places)
    : places(places)
    , casting(LoadEffect("ShipShadow"))
    , kept(places) {}

ShadowPicture::~ShadowPicture() {
    if (target)
        ReleaseRenderTargets(target);
}

IDirect3DTexture9* ShadowPicture::GetPicture() {
    // Made at the first use. If that fails, the next call tries again.
    if (!target) {
        const DeviceScope scope("ObjectShadow");
        target = AcquireRenderTargets(pictureSize * places, pictureSize, pictureFormat, 1, 0);
    }
    return target ? target->Own(0) : nullptr;
}

// Whether its picture has moved by less than a quarter of a pixel.
bool ShadowPicture::Shows(unsigned place, const Cast& cast) const {
    // The picture is 2 wide, from -1 to 1, so a pixel is 2 / 256 and a quarter of it 0.5 / 256.
    constexpr float quarter = 0.5f / pictureSize;
    const N5tNode& model = *cast.caster->GetModelNode();
    const N5mMatrix now = FromModel(cast), &before = kept[place].fromModel;
    // An upper limit for all points of the model: none is farther from its origin than the
    // centre's distance plus the radius, and a change of the axes moves it by no more than that
    // times the change.
    const float turned =
                    (now.x - before.x).Length() + (now.y - before.y).Length() + (now.z - before.z).Length(),
                moved = turned * (model.centre.Length() + model.radius) + (now.t - before.t).Length();
    // The kept pointer is only compared, never followed, as its object may be gone.
    return kept[place].caster == cast.caster && moved < quarter;
}

IDirect3DTexture9* ShadowPicture::Draw(std::span<const Cast> casts) {
    IDirect3DTexture9* const picture = casting ? GetPicture() : nullptr;
    if (!picture)
        return nullptr;
    // Goes round all places, even those without a cast: with four places and two casts, two calls
    // of four force nothing. A single place is drawn every time.
    next = (next + 1) % places;
    std::vector<unsigned> changed;
    for (unsigned i = 0; i < casts.size(); ++i)
        if (i == next || !Shows(i, casts[i]))
            changed.push_back(i);
    // Leaves before the render target is changed, which is the costly part.
    if (changed.empty())
        return picture;
    // Scopes end in reverse order, so the screen's depth surface comes back only after the
    // picture's scope has ended.
    const NoDepthScope noDepth;
    const RenderTargetScope scope(*picture);
    const float detail = CurrentSceneLights().progressiveMeshDetail;
    SetProgressiveMeshDetailFactor(0);
    for (const unsigned place : changed) {
        Clear(place);
        DrawCaster(casts[place], place);
        // Shows measures from the last drawing and not from the last call, so slow turning adds up
        // until it is drawn.
        kept[place] = {casts[place].caster, FromModel(casts[place])};
    }
    SetProgressiveMeshDetailFactor(detail);
    return picture;
}

void ShadowPicture::Prepare() {
    if (IDirect3DTexture9* const picture = GetPicture()) {
        const NoDepthScope noDepth;
        const RenderTargetScope scope(*picture);
        Clear(0);
        // The square is empty now; with its old record, Shows could take it for up to date.
        kept[0] = {};
    }
}

void ShadowPicture::Clear(unsigned place) const {
    const auto left = static_cast<LONG>(place * pictureSize);
    // Only this place's square, as the others keep their pictures: place 2 is cleared from 512 to
    // 768.
    const D3DRECT part{left, 0, left + LONG{pictureSize}, LONG{pictureSize}};
    DevGetDevice()->Clear(1, &part, D3DCLEAR_TARGET, 0, 1, 0);
}

void ShadowPicture::DrawCaster(const Cast& cast, unsigned place) const {
    const float part = 1 / static_cast<float>(places);
    // Shrinks the view to one place's share of the width and moves it there. For place 1 of 4 the
    // middle is 3 * 0.25 - 1 = -0.25, so it covers -0.5 to 0.
    const N5mMatrix beside = N5mMatrix().Scaling(part, 1, 1) *
                             N5mMatrix().Translation({static_cast<float>(2 * place + 1) * part - 1, 0, 0});
    const N5mMatrix placed = cast.toPicture * beside;
    // Only the orientation goes into the world matrix; the callback multiplies the rest onto it,
    // in the same order as FromModel.
    DevPushWorldMatrix(OrientationMatrix(*cast.caster), 0);
    const DrawCallback callback = DrawWithShadowEffect(*casting, placed);
    const PixelScope pixels(ShadowPixelWidth(cast.caster->GetModelNode()->radius, pictureSize));
    cast.caster->Render(DrawWithCallback | DrawUnculled, &callback);
    DevPopWorldMatrix();
}
