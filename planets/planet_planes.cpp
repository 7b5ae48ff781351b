#include "planets/planet_planes.h"

#include "effects/screen_pass.h"
#include "engine/render/device.h"
#include "engine/render/shader_pair.h"
#include "planets/globe.h"
#include "planets/painted_squares.h"
#include "planets/spherical.h"
#include "platform/background.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <utility>

namespace {

constexpr double SeenFrom = 1.3, FullFrom = 1; // radii of height
constexpr double Moved = 0.2;                  // of half a plane: then it is painted anew
constexpr double Margin = 0.8;                 // of half a plane, which is shown round the camera
constexpr double Inside = 0.6; // of what is shown of a plane, where nothing of the next one is mixed in
constexpr double FarthestAnchor = 0.14; // radians: farther away the pictures would be flattened too much
constexpr float SunMoved = 0.012f;      // radians: then the hills are painted in new light
// Whoever comes back a little later, or a little beside, wants the same pictures: their light and the direction
// along which they are flattened lie on lattices.
constexpr double SunLattice = 0.006, AnchorLattice = 0.04;
constexpr double PixelAngle = 0.00113;  // of the screen

TVector<double> OnLattice(const TVector<double>& direction, double step) {
    TVector<double> near{std::round(direction.x / step), std::round(direction.y / step),
                         std::round(direction.z / step)};
    return near.Normalize();
}

} // namespace

// Six pictures in one texture, all flattened in the same way.
struct PlanetPlanes::Atlas {
    PlanetPainter::Frame frame;
    TextureHolder picture;
    bool isTouched = false;
    struct Square {
        bool painted = false;
        double x = 0, y = 0; // its middle, in radii
        N5mVector towardsSun;
        double reach = 0; // it spreads from the camera when it is new
    };
    std::array<Square, Count> squares;

    // The system hands out memory when it is first written to, which takes longer than a frame has time.
    void TouchMemory() {
        D3DLOCKED_RECT locked;
        D3DSURFACE_DESC size;
        picture->GetLevelDesc(0, &size);
        if (FAILED(picture->LockRect(0, &locked, nullptr, D3DLOCK_NO_DIRTY_UPDATE)))
            return;
        std::memset(locked.pBits, 0, std::size_t(locked.Pitch) * size.Height);
        picture->UnlockRect(0);
    }

    struct Place {
        double x, y;
    };
    Place Find(const TVector<double>& direction) const {
        const double length = direction.Length();
        return {direction.DotWith(frame.right) / length, direction.DotWith(frame.ahead) / length};
    }

    // They show half the globe: all that is seen must lie there.
    bool Covers(const TVector<double>& camera, double radius) const {
        constexpr double most = 1.45; // radians
        const double distance = camera.Length(),
                     aside = std::acos(std::clamp(camera.DotWith(frame.up) / distance, -1.0, 1.0));
        return aside + std::acos(std::min(radius / distance, 1.0)) < most;
    }
};

// Brings a picture to the graphics card before it is seen: what is drawn with it lies outside of the screen.
// All planes in one frame would take too long.
class PlanetPlanes::Sender {
public:
    void Send(IDirect3DTexture9* picture) const {
        DevSetTexture(picture, 0);
        quad.Draw(vertexShader.Get(), pixelShader.Get());
        ShaderPair::Unbind();
        DevSetTexture(nullptr, 0);
    }

private:
    ScreenQuad quad;
    graphics::Held<IDirect3DVertexShader9> vertexShader = MakeVertexShader("vs_1_1\n"
                                                                           "dcl_position v0\n"
                                                                           "dcl_texcoord v1\n"
                                                                           "def c0, 2, 2, 0, 1\n"
                                                                           "mov oPos, c0\n"
                                                                           "mov oT0.xy, v1\n");
    graphics::Held<IDirect3DPixelShader9> pixelShader = MakePixelShader("ps_2_0\n"
                                                                        "texld r0, t0, s0\n"
                                                                        "mov oC0, r0\n");
};

struct PlanetPlanes::Job {
    std::shared_ptr<Atlas> atlas;
    int index;
    PlanetPainter::Square square;
    std::vector<std::uint32_t> pixels;
    std::atomic<int> nextStrip{0};
};

PlanetPlanes::PlanetPlanes(const std::string& folder, const GroundMap& map, double radius, int size)
    : folder(folder)
    , map(map)
    , radius(radius)
    , size(size)
    , sender(std::make_unique<Sender>()) {
    const double angle =
        std::clamp(double(ReadPlanetNumber(folder, "AngularSize", 30)), 1.0, 120.0) * std::numbers::pi / 180;
    constexpr float usual[] = {1, 2, 6, 12, 26};
    const bool hasOwn = !ReadPlanetText(folder, "RingFactor0").empty();
    planes[0] = {1, 0};
    for (int i = 1; i < Count; ++i) {
        const float factor = i == 1 ? 1
                                    : ReadPlanetNumber(folder, ("RingFactor" + std::to_string(i - 1)).c_str(),
                                                       hasOwn ? 0 : usual[i - 1]);
        planes[std::size_t(i)].half = factor >= 1 ? std::sin(angle / 2) / factor : 0;
    }
    for (Plane& plane : planes)
        plane.pixel = 2 * plane.half * radius / size;
}

PlanetPlanes::~PlanetPlanes() {
    stop = true;
    EndJob();
}

// Nobody waits for the painter, who comes last where others need the processors.
void PlanetPlanes::Release() {
    stop = true;
    shown.reset();
    next.reset();
    arrived = 0;
    if (!IsBusy())
        EndJob();
}

bool PlanetPlanes::IsBusy() const { return worker && !worker->Ended().Wait(0); }

void PlanetPlanes::EndJob() {
    worker.reset();
    job.reset();
    stop = false;
}

bool PlanetPlanes::IsFar(const BodyView& view) const { return GetHeight(view) > SeenFrom * radius; }

IDirect3DTexture9* PlanetPlanes::GetPicture() const { return shown ? shown->picture.get() : nullptr; }

// ---- What is wanted

// No farther than its points can be told apart, and not where the screen's are larger.
double PlanetPlanes::GetReach(int index, double height) const {
    const Plane& plane = planes[std::size_t(index)];
    const double low = std::max(height, 0.1);
    const double seen = std::clamp(4 * plane.pixel / (low * PixelAngle) - 2, 0.0, 1.0);
    return seen * std::min(Margin * plane.half, std::sqrt(6 * plane.pixel * low / PixelAngle) / radius);
}

bool PlanetPlanes::AddAtlas() {
    auto atlas = std::make_shared<Atlas>();
    const DeviceScope scope("Planet");
    IDirect3DTexture9* texture = nullptr;
    const auto width = static_cast<UINT>(size * Columns), height = static_cast<UINT>(size * Count / Columns);
    // Only what was written into it is brought to the graphics card.
    if (FAILED(DevGetDevice()->CreateTexture(width, height, 1, D3DUSAGE_DYNAMIC, D3DFMT_A8R8G8B8,
                                             D3DPOOL_MANAGED, &texture, nullptr)))
        return false;
    DevTrackTexture(texture, "planes");
    atlas->picture.reset(texture);
    atlases.push_back(std::move(atlas));
    return true;
}

void PlanetPlanes::MakePictures() {
    constexpr std::size_t needed = 2; // the shown one, and the next
    while (atlases.size() < needed && AddAtlas()) {
    }
    for (const auto& atlas : atlases)
        sender->Send(atlas->picture.get());
}

std::shared_ptr<PlanetPlanes::Atlas> PlanetPlanes::MakeAtlas(const TVector<double>& towards) {
    const auto findFree = [&] {
        return std::find_if(atlases.begin(), atlases.end(),
                            [](const auto& atlas) { return atlas.use_count() == 1; });
    };
    if (findFree() == atlases.end() && !AddAtlas())
        return nullptr;
    std::shared_ptr<Atlas> atlas = *findFree();
    atlas->squares = {};
    auto& [up, right, ahead] = atlas->frame;
    up = OnLattice(towards * (1 / towards.Length()), AnchorLattice);
    (std::abs(up.y) < 0.99 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0})
        .Cross(right, up)
        .Normalize();
    up.Cross(ahead, right);
    return atlas;
}

// The coarsest first.
std::unique_ptr<PlanetPlanes::Job> PlanetPlanes::FindJob(const std::shared_ptr<Atlas>& atlas,
                                                         const BodyView& view) const {
    const Atlas::Place below = atlas->Find(view.camera);
    for (int i = 0; i < Count; ++i) {
        const double half = planes[std::size_t(i)].half, step = half / 8;
        if (i > 0 && GetReach(i, GetHeight(view)) <= 0)
            continue;
        const Atlas::Square& square = atlas->squares[std::size_t(i)];
        const bool isNear =
            i == 0 || std::max(std::abs(square.x - below.x), std::abs(square.y - below.y)) < Moved * half;
        if (square.painted && isNear && (square.towardsSun - view.towardsSun).Length() < SunMoved)
            continue;
        auto found = std::make_unique<Job>();
        found->atlas = atlas;
        found->index = i;
        found->square = {atlas->frame, 0, 0, half, size, OnLattice(Widen(view.towardsSun), SunLattice).ToFloat()};
        if (i > 0) { // on a lattice: what is painted again looks the same
            found->square.x = std::round(below.x / step) * step;
            found->square.y = std::round(below.y / step) * step;
        }
        return found;
    }
    return nullptr;
}

// ---- Painting

void PlanetPlanes::Paint(Job& painted, int threads) {
    if (!painter)
        painter = std::make_unique<PlanetPainter>(folder, map, radius);
    if (!std::exchange(painted.atlas->isTouched, true))
        painted.atlas->TouchMemory();
    painted.pixels.resize(std::size_t(size) * std::size_t(size));
    const auto work = [&] { painter->Paint(painted.square, painted.pixels, painted.nextStrip, stop); };
    std::vector<std::unique_ptr<Thread>> helpers;
    for (int i = 1; i < threads; ++i)
        helpers.push_back(std::make_unique<Thread>(work));
    work();
}

void PlanetPlanes::Keep(Job& done) {
    Atlas& atlas = *done.atlas;
    atlas.isTouched = true; // what a later job touched would be gone
    const RECT place{LONG(done.index % Columns * size), LONG(done.index / Columns * size),
                     LONG((done.index % Columns + 1) * size), LONG((done.index / Columns + 1) * size)};
    D3DLOCKED_RECT locked;
    if (FAILED(atlas.picture->LockRect(0, &locked, &place, 0)))
        return;
    const std::size_t row = std::size_t(size) * 4;
    for (int y = 0; y < size; ++y)
        std::memcpy(static_cast<char*>(locked.pBits) + y * locked.Pitch,
                    &done.pixels[std::size_t(y) * std::size_t(size)], row);
    atlas.picture->UnlockRect(0);
    Atlas::Square& square = atlas.squares[std::size_t(done.index)];
    square.painted = true;
    square.x = done.square.x;
    square.y = done.square.y;
    square.towardsSun = done.square.towardsSun;
}

void PlanetPlanes::Follow(const BodyView& view, float time) {
    if (IsFar(view))
        return Release();
    if (worker && !IsBusy()) {
        if (!stop) {
            Keep(*job);
            sender->Send(job->atlas->picture.get());
        }
        EndJob();
    }
    if (shown && !shown->Covers(view.camera, radius)) {
        shown.reset();
        arrived = 0;
    }
    const auto isFar = [&](const std::shared_ptr<Atlas>& atlas) {
        const Atlas::Place below = atlas->Find(view.camera);
        return std::hypot(below.x, below.y) > FarthestAnchor || view.camera.DotWith(atlas->frame.up) < 0;
    };
    if (next ? isFar(next) : !shown || isFar(shown))
        next = MakeAtlas(view.camera);
    if (!worker && (next || shown)) {
        job = FindJob(next ? next : shown, view);
        if (job)
            worker = std::make_unique<Thread>([this] {
                LetOtherThreadsFirst();
                Paint(*job, 1);
            });
        // The first one is shown as soon as there is anything.
        if (next && (shown ? !job : next->squares[0].painted)) {
            for (std::size_t i = 0; i < Count && shown; ++i)
                next->squares[i].reach = shown->squares[i].reach;
            shown = std::move(next);
        }
    }
    Spread(view, time);
}

void PlanetPlanes::Finish(const BodyView& view) {
    Release();
    EndJob();
    const int threads = static_cast<int>(std::clamp(std::thread::hardware_concurrency(), 1u, 16u));
    const std::string planet = DescribePainted(folder, map, radius);
    shown = MakeAtlas(view.camera);
    while (shown && !IsFar(view) && (job = FindJob(shown, view))) {
        if (const auto* const painted = FindPaintedSquare(planet, job->square)) {
            job->pixels = *painted;
        } else {
            Paint(*job, threads);
            KeepPaintedSquare(planet, job->square, job->pixels);
        }
        Keep(*job);
    }
    Spread(view, 1000);
}

// New pictures are seen round the camera first, and spread.
void PlanetPlanes::Spread(const BodyView& view, float time) {
    if (!shown)
        return;
    constexpr double arrival = 2; // seconds
    arrived = std::min(arrived + time / arrival, 1.0);
    constexpr double speed = 1; // halves a second
    const Atlas::Place below = shown->Find(view.camera);
    double coarser = 1;
    for (int i = 1; i < Count; ++i) {
        Atlas::Square& square = shown->squares[std::size_t(i)];
        const Plane& plane = planes[std::size_t(i)];
        const double covered =
            plane.half * 0.99 - std::max(std::abs(square.x - below.x), std::abs(square.y - below.y));
        const double wanted = square.painted ? std::min(GetReach(i, GetHeight(view)), covered) : 0;
        square.reach =
            std::clamp(std::min(wanted, square.reach + speed * time * plane.half), 0.0, coarser * Inside);
        if (square.reach > 0)
            coarser = square.reach;
    }
}

// ---- Drawing

float PlanetPlanes::GetPart(const BodyView& view) const {
    return static_cast<float>(
        shown ? arrived * LinearFade(GetHeight(view) - FullFrom * radius, (SeenFrom - FullFrom) * radius)
              : 0);
}

void PlanetPlanes::SetVertexConstants(const BodyView& view, UINT firstRegister, const TVector<double>& origin,
                                      double unit) const {
    const Atlas::Place below = shown->Find(view.camera);
    const auto set = [&](UINT index, const TVector<double>& axis, double scale, double offset) {
        const N5mVector way = (axis * (scale / unit)).ToFloat();
        const float values[4] = {way.x, way.y, way.z,
                                 static_cast<float>(axis.DotWith(origin) * scale / unit + offset)};
        DevSetVertexShaderConstants(firstRegister + index, values, 1);
    };
    set(0, shown->frame.right, 1.0 / Columns, 0);
    set(1, shown->frame.ahead, double(Columns) / Count, 0);
    set(2, shown->frame.right, 1, -below.x);
    set(3, shown->frame.ahead, 1, -below.y);
}

std::array<PlanetPlanes::ShownPlane, PlanetPlanes::MostShown>
PlanetPlanes::FindShown(const BodyView& view) const {
    const double height = std::max(GetHeight(view), 0.0),
                 horizon = std::sqrt(height * (2 * radius + height)) / (radius + height);
    std::array<ShownPlane, MostShown> found;
    std::size_t count = 0;
    const auto forget = [&] {
        found.fill({0, 0, 0, 0, -1});
        count = 0;
    };
    forget();
    for (std::size_t i = 0; i < Count; ++i) {
        const Atlas::Square& square = shown->squares[i];
        if (i > 0 && square.reach <= 0)
            continue;
        if (square.reach * Inside > horizon)
            forget();
        if (count == MostShown)
            break;
        const double across = 0.5 / planes[i].half, reach = square.reach * square.reach;
        const std::size_t column = i % Columns, row = i / Columns;
        found[count] = {static_cast<float>(across),
                        static_cast<float>((double(column) + 0.5 - square.x * across) / Columns),
                        static_cast<float>((double(row) + 0.5 - square.y * across) * Columns / Count),
                        count > 0 ? static_cast<float>(1 / (1 - Inside * Inside) / reach) : 0,
                        static_cast<float>(reach)};
        ++count;
    }
    return found;
}

// The squares of their reach, but for the first one's, then where each lies and how it fades.
void PlanetPlanes::SetPixelConstants(const BodyView& view, UINT firstRegister) const {
    const auto found = FindShown(view);
    float values[MostShown + 1][4];
    for (std::size_t i = 0; i < MostShown; ++i) {
        if (i > 0)
            values[0][i - 1] = found[i].reach;
        const float place[4] = {found[i].scale, found[i].u, found[i].v, found[i].fade};
        std::copy(std::begin(place), std::end(place), values[i + 1]);
    }
    DevSetPixelShaderConstants(firstRegister, values[0], MostShown + 1);
}

void PlanetPlanes::SetGlobeConstants(const BodyView& view, UINT firstVertexRegister,
                                     UINT firstPixelRegister) const {
    SetVertexConstants(view, firstVertexRegister);
    const auto found = FindShown(view);
    float places[MostShown][4], ends[2][4];
    for (std::size_t i = 0; i < MostShown; ++i) {
        const float place[4] = {found[i].scale, found[i].u, found[i].v, 0};
        std::copy(std::begin(place), std::end(place), places[i]);
        if (i > 0) {
            ends[0][i - 1] = found[i].reach;
            ends[1][i - 1] = found[i].fade;
        }
    }
    DevSetVertexShaderConstants(firstVertexRegister + 4, places[0], MostShown);
    DevSetPixelShaderConstants(firstPixelRegister, ends[0], 2);
}
