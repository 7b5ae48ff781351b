/*
 * Keeps two textures of a planet's surface as seen from above and blends from one to the other
 * while the camera moves. Follow runs frame by frame: it works out which square the view wants,
 * lets a worker thread paint it into a job, copies finished strips into the hidden texture and
 * then swaps the two. Finish does the same at once, on several threads. The getters at the end
 * give the shaders pictures and constants that match. The index shown, the blend fresh, the fade
 * arrived and the flag stop tie all this together.
 */
#include "planets/planet_planes.h"

#include "engine/core/spherical.h"
#include "engine/render/device.h"
#include "planets/globe.h"
#include "planets/painted_squares.h"
#include "planets/planet_painter.h"
#include "platform/background.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <utility>

namespace {

constexpr double SeenFrom = 1.3, FullFrom = 1; // radii of height
constexpr float SunMoved = 0.012f;             // radians: then the hills are painted in new light
constexpr double Moved = 0.225, Rose = 1.3;    // of the camera's height: then it is painted anew
// A camera that comes back a little later, or a little beside, wants the same pictures: their light, their
// middle and their height lie on lattices.
constexpr double SunLattice = 0.006, MiddleLattice = 0.075, HeightLattice = 1.2;

// Rounds each coordinate to a whole number of steps; normalizing makes multiplying by the step
// again needless. With a step of 0.075, (0.6, 0.8, 0) becomes (8, 11, 0) and then about (0.588,
// 0.809, 0). The step must stay well below 1, or all three could round to nothing.
TVector<double> OnLattice(const TVector<double>& direction, double step) {
    TVector<double> near{std::round(direction.x / step), std::round(direction.y / step),
                         std::round(direction.z / step)};
    return near.Normalize();
}

} // namespace

// The worker writes to the pixels, so a job must outlive its thread.
struct PlanetPlanes::Job {
    SquarePainter::Square square;
    std::vector<std::uint32_t> pixels;
    // Painting threads fetch their strips from this, so no strip is painted twice. A thread that
    // finds none left has still raised it, so it ends above the number of strips.
    std::atomic<int> nextStrip{0};
    // Counts what Keep has dealt with; the painting threads leave it alone.
    int kept = 0; // strips
};

// The functions returned hold copies of the folder's name and the radius, but only a reference to
// the map, which must outlive them.
PlanetPlanes::Subject PlanetPlanes::Ground(const std::string& folder, const GroundMap& map, double radius) {
    const double angle =
        std::clamp(double(ReadPlanetNumber(folder, "AngularSize", 30)), 1.0, 120.0) * std::numbers::pi / 180;
    const bool hasOwn = !ReadPlanetText(folder, "RingFactor0").empty();
    constexpr float usual = 26;
    // With factors of its own a planet starts from 1, so smaller ones cannot make the divisor
    // below less than that.
    float finest = hasOwn ? 1 : usual;
    for (const char* key : {"RingFactor1", "RingFactor2", "RingFactor3", "RingFactor4"})
        if (hasOwn)
            finest = std::max(finest, ReadPlanetNumber(folder, key, 0));
    PlanetPainter::ExpectLayers(folder);
    // With an angle of 30 degrees and a factor of 26 the quotient is 0.259 / 26, about 0.01, and
    // stands. A factor of 1000 would give 0.00026, and this takes its place.
    constexpr double usable = 0.0005; // else nothing far away would be seen
    return {[=, &map] { return std::make_unique<PlanetPainter>(folder, map, radius); },
            [=, &map] { return DescribePainted(folder, map, radius); }, 0.75,
            std::max(std::sin(angle / 2) / finest, usable), GroundTakesOver};
}

// The member is twice the argument. It must be a multiple of the strips' height, or Keep would
// never find a picture complete.
PlanetPlanes::PlanetPlanes(Subject subject, double radius, int size)
    : subject(std::move(subject))
    , radius(radius)
    , size(2 * size) {}

PlanetPlanes::~PlanetPlanes() {
    stop = true;
    EndJob();
}

// Nobody waits for the painter, who comes last where others need the processors.
void PlanetPlanes::Release() {
    // While the worker is still busy this stays set, and a later call of Release or Follow ends
    // the job.
    stop = true;
    for (Picture& picture : pictures)
        picture.isPainted = false;
    fresh = 1;
    arrived = 0;
    // Tells LookAhead that there is no earlier height to compare with.
    heightBefore = 0;
    rise = 0;
    lastWhole.reset();
    if (!IsBusy())
        EndJob();
}

bool PlanetPlanes::IsBusy() const { return worker && !worker->Ended().Wait(0); }

// The order matters: the thread uses the job, and it must not see the flag fall while it is being
// stopped.
void PlanetPlanes::EndJob() {
    worker.reset();
    job.reset();
    stop = false;
}

bool PlanetPlanes::IsFar(const BodyView& view) const { return GetHeight(view) > SeenFrom * radius; }

// Makes only what is missing, so it may be called in every frame, and a texture that failed is
// tried again.
bool PlanetPlanes::MakePictures() {
    const DeviceScope scope("Planet");
    const auto side = static_cast<UINT>(size);
    for (Picture& picture : pictures) {
        IDirect3DTexture9* texture = nullptr;
        // Only what was written into it is brought to the graphics card.
        if (picture.texture ||
            FAILED(DevGetDevice()->CreateTexture(side, side, 1, D3DUSAGE_DYNAMIC, D3DFMT_A8R8G8B8,
                                                 D3DPOOL_MANAGED, &texture, nullptr)))
            continue;
        DevTrackTexture(texture, "planes");
        picture.texture.reset(texture);
        // The system hands out memory when it is first written to, which takes longer than a frame has time.
        D3DLOCKED_RECT locked;
        if (SUCCEEDED(texture->LockRect(0, &locked, nullptr, 0))) {
            std::memset(locked.pBits, 0, std::size_t(locked.Pitch) * side);
            texture->UnlockRect(0);
        }
    }
    return pictures[0].texture && pictures[1].texture;
}

// ---- What is wanted

double PlanetPlanes::GetWantedHeight(const BodyView& view) const {
    constexpr double ahead = 2; // seconds
    // Only sinking counts here. At the fastest, -0.165 of the height a second, this is 0.67: a
    // camera 0.1 radii up, with 0.75 wanted, gets a picture for 0.05 instead of 0.075.
    const double lower = 1 + std::min(rise, 0.0) * ahead;
    return std::max(subject.wanted * lower * GetHeight(view) / radius, subject.lowest);
}

// A whole picture takes longer than one of coasts: a ship that rises finds it there.
bool PlanetPlanes::ShowsCoastsOnly(const BodyView& view) const {
    constexpr double ahead = 4; // seconds
    // Only rising counts here. A ship that gains a quarter of its height each second is taken to
    // be twice as high, so it asks for whole pictures from half the limit on.
    return GetHeight(view) * (1 + std::max(rise, 0.0) * ahead) < subject.coastsBelow;
}

// A ship that comes down fast is lower by the time that a picture is painted, and until the next one is.
void PlanetPlanes::LookAhead(const BodyView& view, float time) {
    constexpr double steady = 0.3, fastestDown = -0.165, fastestUp = 1; // seconds; parts of the height
    const double height = GetHeight(view), before = std::exchange(heightBefore, height);
    if (before > 0 && time > 0) {
        // A fall from 100 to 99 in a tenth of a second is about -0.1 of the height a second. The
        // limits keep a sudden jump of the camera from upsetting the forecast.
        const double next = std::clamp((height - before) / height / time, fastestDown, fastestUp);
        rise = std::lerp(rise, next, std::min(time / steady, 1.0));
    }
}

// The camera's height, as far as it makes a difference; radii.
double PlanetPlanes::GetReach(const SquarePainter::Square& square) const {
    // Undoes the factor in GetWantedHeight. The cap keeps the lattice of middles at 0.05 or finer,
    // however high the camera is.
    return std::min(square.height / subject.wanted, 2.0 / 3);
}

// Rounding stays within what Suits allows, or a new picture would be rejected at once: the height
// is off by at most a factor of 1.1 against 1.3, the sun by about 0.005 against 0.012.
SquarePainter::Square PlanetPlanes::FindWanted(const BodyView& view) const {
    SquarePainter::Square square;
    // The nearest power of 1.2: a wanted 0.05 becomes 1.2 to the power of -16, about 0.054. The
    // wanted height must be above 0 for the logarithm.
    square.height =
        std::pow(HeightLattice, std::round(std::log(GetWantedHeight(view)) / std::log(HeightLattice)));
    square.size = size;
    square.coastsOnly = ShowsCoastsOnly(view);
    square.towardsSun = OnLattice(Widen(view.towardsSun), SunLattice).ToFloat();
    // Right is square to the Y axis, except within some 8 degrees of a pole, where that product
    // would shrink to almost nothing and the X axis serves instead.
    auto& [up, right, ahead] = square.frame;
    // GetReach reads the square's height, which must be set by now.
    up = OnLattice(view.camera * (1 / view.camera.Length()), MiddleLattice * GetReach(square));
    (std::abs(up.y) < 0.99 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0})
        .Cross(right, up)
        .Normalize();
    up.Cross(ahead, right);
    return square;
}

bool PlanetPlanes::IsPaintedFor(const SquarePainter::Square& square, const BodyView& view,
                                double reach) const {
    // Both are distances between the tips of unit vectors, which for small angles are nearly
    // radians.
    return (view.camera * (1 / view.camera.Length()) - square.frame.up).Length() < reach &&
           (square.towardsSun - view.towardsSun).Length() < SunMoved;
}

bool PlanetPlanes::Suits(const SquarePainter::Square& square, const BodyView& view) const {
    const double risen = GetWantedHeight(view) / square.height;
    // A whole picture also serves where coasts would do, but not the other way round.
    return IsPaintedFor(square, view, Moved * GetReach(square)) && risen < Rose && risen > 1 / Rose &&
           (!square.coastsOnly || ShowsCoastsOnly(view));
}

// Between its coasts the shown one is blurred. Far from the other one's middle that would be, too.
bool PlanetPlanes::IsFinerThanShown(const SquarePainter::Square& whole, const BodyView& view) const {
    constexpr double coarser = 4, farther = 2;
    const SquarePainter::Square& now = pictures[shown].square;
    // If the shown one has a height of 0.02, the whole one may have up to 0.08, and its middle may
    // lie 0.053 from below the camera.
    return now.coastsOnly && whole.height < coarser * now.height &&
           IsPaintedFor(whole, view, farther * GetReach(now));
}

// It shows half the globe: all that is seen must lie there.
bool PlanetPlanes::Covers(const SquarePainter::Square& square, const BodyView& view) const {
    constexpr double most = 1.45; // radians
    const double distance = view.camera.Length(),
                 aside = std::acos(std::clamp(view.camera.DotWith(square.frame.up) / distance, -1.0, 1.0));
    // Adds the angle from the middle to the point below the camera and that from there to the
    // horizon. At a quarter radius of height the horizon is 0.64 away, which leaves 0.81 for the
    // first. The limits keep both arguments valid for the arc cosine, even below the radius.
    return aside + std::acos(std::min(radius / distance, 1.0)) < most;
}

// ---- Painting

void PlanetPlanes::Paint(Job& painted, int threads) {
    // Made at the first painting, on the thread that paints, and kept for later jobs. Only one job
    // is painted at a time, so this needs no lock.
    if (!painter)
        painter = subject.makePainter();
    const auto work = [&] { painter->Paint(painted.square, painted.pixels, painted.nextStrip, stop); };
    std::vector<std::unique_ptr<Thread>> helpers;
    // Starts at 1 because the calling thread paints too.
    for (int i = 1; i < threads; ++i)
        helpers.push_back(std::make_unique<Thread>(work));
    work();
}

// Copies at most that many further strips into the hidden texture and tells whether it is now
// complete. The caller must pass only strips that are fully painted.
bool PlanetPlanes::Keep(Job& painted, int strips) {
    constexpr int height = SquarePainter::StripHeight;
    IDirect3DTexture9& texture = *pictures[1 - shown].texture;
    const int end = std::min(painted.kept + strips, size / height);
    const RECT place{0, LONG(painted.kept * height), LONG(size), LONG(end * height)};
    D3DLOCKED_RECT locked;
    const DWORD flags = painted.kept == 0 ? DWORD{D3DLOCK_DISCARD} : 0;
    if (end > painted.kept && SUCCEEDED(texture.LockRect(0, &locked, &place, flags))) {
        const auto row = static_cast<std::size_t>(size);
        // The locked memory begins at the rectangle's first row, but the job's pixels at the
        // picture's. Rows are copied singly because the pitch may be longer than a row.
        for (int y = 0; y < place.bottom - place.top; ++y)
            std::memcpy(static_cast<char*>(locked.pBits) + std::ptrdiff_t{y} * locked.Pitch,
                        &painted.pixels[static_cast<std::size_t>(place.top + y) * row], row * 4);
        texture.UnlockRect(0);
    }
    painted.kept = end;
    return end * height == size;
}

void PlanetPlanes::Show(const SquarePainter::Square& square) {
    // Must look at the old picture before the swap: without one there is nothing to blend from.
    fresh = pictures[shown].isPainted ? 0 : 1;
    shown = 1 - shown;
    pictures[shown].square = square;
    pictures[shown].isPainted = true;
}

// Call it only when the worker has ended. A whole picture is kept for Begin, but only where
// pictures of coasts can replace it.
void PlanetPlanes::PutAway() {
    if (subject.coastsBelow > 0 && !job->square.coastsOnly)
        lastWhole = std::move(job);
    EndJob();
}

void PlanetPlanes::Begin(const BodyView& view) {
    pictures[1 - shown].isPainted = false;
    // What was seen on the way down will do until there is another one.
    if (IsPainted() && !ShowsCoastsOnly(view) && lastWhole && IsFinerThanShown(lastWhole->square, view)) {
        job = std::move(lastWhole);
        // Follow takes one less than this as done, so all strips count as painted. There is no
        // worker for this job, and the copying is still spread over several frames.
        job->nextStrip = size / SquarePainter::StripHeight + 1;
        job->kept = 0;
        return;
    }
    job = std::make_unique<Job>();
    // Set before the thread starts, which reads it.
    job->square = FindWanted(view);
    worker = std::make_unique<Thread>([this] {
        LetOtherThreadsFirst();
        job->pixels.resize(static_cast<std::size_t>(size) * static_cast<std::size_t>(size));
        Paint(*job, 1);
    });
}

void PlanetPlanes::Follow(const BodyView& view, float time) {
    if (IsFar(view))
        return Release();
    if (!MakePictures())
        return;
    LookAhead(view, time);
    constexpr double change = 0.7; // seconds
    // A picture that no longer reaches the horizon is dropped at once, and the next one fades in
    // from nothing.
    if (IsPainted() && !Covers(pictures[shown].square, view)) {
        pictures[shown].isPainted = false;
        arrived = 0;
        fresh = 1;
    }
    if (IsPainted())
        arrived = std::min(arrived + time / change, 1.0);
    fresh = std::min(fresh + time / change, 1.0);
    // A busy worker implies a job. The flag only asks it to leave; the job is cleared in the first
    // frame that finds it ended.
    if (IsBusy() && !job->square.coastsOnly && ShowsCoastsOnly(view)) // these are painted sooner
        stop = true;
    if (job && stop && !IsBusy())
        EndJob();
    if (job && !stop) {
        constexpr int most = 8;              // strips a frame
        // Holds for a single painting thread, as Begin starts it. Before its first strip this is
        // -1, and after the last one, when it has asked in vain for another, the number of strips.
        const int done = job->nextStrip - 1; // it is at work on the next one
        if (done > job->kept) {
            const bool isAll = Keep(*job, std::min(done - job->kept, most));
            if (isAll)
                Show(job->square);
        }
        // The picture may be shown some frames before its thread has ended, so this is asked
        // separately.
        if (job->kept * SquarePainter::StripHeight == size && !IsBusy())
            PutAway();
    }
    // During a blend both textures are being drawn, so neither may be painted over.
    if (!job && !IsChanging() && !(IsPainted() && Suits(pictures[shown].square, view)))
        Begin(view);
}

void PlanetPlanes::Finish(const BodyView& view) {
    Release();
    EndJob();
    if (IsFar(view) || !MakePictures())
        return;
    job = std::make_unique<Job>();
    Job& painted = *job;
    painted.square = FindWanted(view);
    painted.square.coastsOnly = false; // a ship that rises from there at once sees the rest
    const std::string planet = subject.describe ? subject.describe() : "";
    // Since squares lie on lattices, a camera that returns to nearly the same place can find the
    // very same one.
    const auto* const found = planet.empty() ? nullptr : FindPaintedSquare(planet, painted.square);
    if (found) {
        painted.pixels = *found;
    } else {
        painted.pixels.resize(static_cast<std::size_t>(size) * static_cast<std::size_t>(size));
        // The number of processors may be reported as 0, hence the lower limit.
        Paint(painted, static_cast<int>(std::clamp(std::thread::hardware_concurrency(), 1u, 16u)));
        if (!planet.empty())
            KeepPaintedSquare(planet, painted.square, painted.pixels);
    }
    // Asks for more strips than there are; Keep stops at the last.
    Keep(painted, size);
    Show(painted.square);
    PutAway();
    // Shown at full strength, without a fade. Nor is there a blend, since Release has marked both
    // pictures as unpainted.
    arrived = 1;
}

// ---- Drawing

float PlanetPlanes::GetPart(const BodyView& view) const {
    return static_cast<float>(IsPainted() ? arrived * LinearFade(GetHeight(view) - FullFrom * radius,
                                                                 (SeenFrom - FullFrom) * radius)
                                          : 0);
}

double PlanetPlanes::GetCameraHeight() const {
    const auto of = [this](std::size_t index) {
        return pictures[index].square.height * radius / subject.wanted;
    };
    return std::lerp(of(1 - shown), of(shown), fresh);
}

double PlanetPlanes::GetPixelSize(const BodyView& view) const {
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    // Screen pixels in a radius on the ground right below. With 1080 rows, a projection of 2 and a
    // height of one radius that is 1080.
    const double onScreen = view.projection.y.y * height / 2 * radius / GetHeight(view); // of a radius
    const TVector<double> below = view.camera * (1 / view.camera.Length());
    const auto of = [&](std::size_t index) {
        const SquarePainter::Square& square = pictures[index].square;
        const double aside = (below - square.frame.up).Length();
        // Pixels grow away from the middle: at a height of 0.05 the bracket is 0.10 there, but
        // 0.18 at a distance of 0.12.
        return 2 * (square.height + std::hypot(square.height, aside)) / size * onScreen;
    };
    return std::lerp(of(1 - shown), of(shown), fresh);
}

std::array<PlanetPlanes::Eye, 2> PlanetPlanes::GetEyes(const BodyView& view) const {
    const TVector<double> below = view.camera * (1 / view.camera.Length());
    const auto of = [&](std::size_t index) -> Eye {
        const SquarePainter::Square& square = pictures[index].square;
        return {square.height * radius / subject.wanted, (below - square.frame.up).Length() * radius};
    };
    return {of(shown), of(1 - shown)};
}

std::array<IDirect3DTexture9*, 2> PlanetPlanes::GetPictures() const {
    // Unless a blend is under way both are the shown one, as Keep may be writing to the other.
    return {pictures[shown].texture.get(), pictures[IsChanging() ? 1 - shown : shown].texture.get()};
}

void PlanetPlanes::SetVertexConstants(UINT firstRegister, const TVector<double>& origin, double unit) const {
    // Takes the pictures in the order of GetPictures, with two registers for each, four in all.
    for (const std::size_t index : {shown, IsChanging() ? 1 - shown : shown}) {
        const SquarePainter::Square& square = pictures[index].square;
        for (const TVector<double>& axis : {square.frame.right, square.frame.ahead}) {
            const double scale = 1 / (square.height * unit);
            const N5mVector way = (axis * scale).ToFloat();
            const float values[4] = {way.x, way.y, way.z, static_cast<float>(axis.DotWith(origin) * scale)};
            // The origin's share is worked out in doubles and narrowed last, so that large
            // coordinates lose little.
            DevSetVertexShaderConstants(firstRegister++, values, 1);
        }
    }
}
