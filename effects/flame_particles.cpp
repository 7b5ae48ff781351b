/*
 * Burns in three layers that share one intensity, wind and bend. Tongues are placed once by LayOut
 * and only scaled, turned and timed when drawn. Sparks live in the model's space and so go along
 * with the owner, while smoke lives in the world and stays behind. Update stores the owner's pose
 * before it moves sparks and smoke, and Render uses that pose to bring the smoke back into the
 * model's space, so Update belongs before Render in each frame. At intensity 0 nothing new is
 * born, but what is there still ages and is drawn.
 */
#include "effects/flame_particles.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int Segments = 10; // of a tongue

const MeshData& Tongues() {
    return GetSharedMesh(
        {"FlameBillboard", VertexPosition | VertexTexture1 | VertexTexture2, 28, D3DPT_TRIANGLELIST,
         2 * Segments * FlameParticles::MostTongues, 2, [] {
             // All tongues lie in one buffer, one behind the other, so a draw of the first n
             // tongues needs only a smaller triangle count. Each vertex has 7 floats, which are
             // the 28 bytes above.
             std::vector<float> vertices;
             for (unsigned tongue = 0; tongue < FlameParticles::MostTongues; ++tongue)
                 for (int segment = 0; segment < Segments; ++segment)
                     for (const auto& [side, end] :
                          {std::pair{0, 0}, {0, 1}, {1, 0}, {1, 0}, {0, 1}, {1, 1}}) {
                         // Segment 3 reaches from y = 0.3 to 0.4. The tongue's number goes along
                         // in the second texture coordinates, as all tongues share these same x
                         // and y.
                         const float x = float(side) - 0.5f, y = float(segment + end) / Segments;
                         vertices.insert(vertices.end(), {x, y, 0, x + 0.5f, y, float(tongue), 0});
                     }
             return vertices;
         }});
}

const MeshData& Sparkles() {
    return GetSharedMesh({"FlameSparkle", VertexTexture1, 8, D3DPT_POINTLIST, FlameParticles::MostParticles,
                          2, [] { return NumberedVertices(FlameParticles::MostParticles); }});
}

// How many new ones there are: on average half of the rate in a second, however quick the frames are.
unsigned Emit(float& clock, float time, float rate, float intensity) {
    clock += RandomFraction() * intensity * time;
    // Whole particles are taken off the clock and the fraction stays for the next frame: 0.05
    // seconds at a rate of 30 are 1.5, so one comes and a sixtieth of a second remains.
    const auto count = unsigned(clock * rate);
    clock -= float(count) / rate;
    return count;
}

template <class Particle>
void RemoveOld(std::vector<Particle>& particles) {
    std::erase_if(particles, [](const Particle& particle) { return particle.life >= 1; });
}

void DrawPoints(N5xEffect* effect, IDirect3DTexture9* texture, float size,
                const std::vector<D3DXVECTOR4>& points) {
    // The mesh has MostParticles points, so callers must not pass more; both lists stop growing at
    // that number.
    if (!effect || points.empty())
        return;
    effect->SetVectorArray("Particles", points.data(), unsigned(points.size()));
    effect->SetTexture("SparkleTexture", texture);
    effect->SetFloat("SparkleSize", size);
    effect->SetFloat("PictureHeight", float(GetPictureSize().height));
    DrawWithEffect(effect, Sparkles(), unsigned(points.size()));
}

} // namespace

FlameParticles::FlameParticles(const N5mVector& position, const N5mVector& direction, float radius1,
                               float radius2, float length, unsigned count)
    : position(position)
    , direction(direction)
    , radius1(radius1)
    , radius2(radius2)
    , length(length)
    , sparkEffect(LoadEffect("FireSparkles"))
    , smokeEffect(LoadEffect("FireSmoke"))
    , flameEffect(LoadEffect("Flame"))
    , sparkTexture(LoadFlameTexture("Resources\\iskra.tga"))
    , flameTexture1(LoadFlameTexture("Resources\\fire.tga"))
    , flameTexture2(LoadFlameTexture("Resources\\fire2.tga"))
    , alphaTexture(LoadFlameTexture("Resources\\fire-alpha.tga"))
    , tongues(std::min(count, MostTongues)) {
    // This one is part of the look, so an owner can put another in its place after construction.
    look.smokeTexture = LoadFlameTexture("Resources\\smoke.tga");
    sparks.reserve(MostParticles);
    smoke.reserve(MostParticles);
    LayOut();
}

float FlameParticles::Reach(const N5mVector& place) const {
    // For a unit vector along x this is radius1, along z radius2. A place too short to have a
    // direction gets 1.
    return place.Length() < 0.00001f ? 1 : std::abs(radius2 * place.z) + std::abs(radius1 * place.x);
}

void FlameParticles::LayOut() {
    // Crossing with x would fail for a direction close to x, so y takes its place there.
    const N5mVector beside = std::abs(direction.x) < 0.9f ? N5mVector{1, 0, 0} : N5mVector{0, 1, 0};
    const N5mVector z = Normalized(Cross(beside, direction));
    // The direction becomes the frame's y axis and the ellipse lies in x and z. It goes in
    // unnormalized, so the constructor has to get a unit vector.
    const N5mMatrix frame{Normalized(Cross(direction, z)), direction, z, position};
    for (Tongue& tongue : tongues) {
        const float s = SignedRandom(), t = SignedRandom();
        N5mVector place = Normalized({s, 0, t});
        const float edge = Reach(place), part = RandomFraction();
        place *= part * look.footprint * edge;
        // The factor falls from 1 in the middle to 0.3 at the edge; a part of 0.75 gives 0.65. It
        // scales length and density in RenderTongues and, just below, how far back the tongue
        // begins. The limit of 1 keeps the root real.
        tongue.factor = 0.7f * std::sqrt(1 - std::min(part, 1.0f)) + 0.3f;
        place.y = -4 * tongue.factor * look.pullBack;
        place.TransformPoint(tongue.offset, frame);
    }
}

N5mVector FlameParticles::BentDirection() const {
    N5mVector bent;
    // Sparks, smoke and tongues all ask for this, so they lean together when the owner sets bend.
    return direction.TransformDirection(bent, N5mMatrix().RotationX(bend.x) * N5mMatrix().RotationY(bend.y) *
                                                  N5mMatrix().RotationZ(bend.z));
}

// ---- Burning

void FlameParticles::Update(float frameTime, const N5mVector& newWind, const TVector<double>& newPosition,
                            const N5mQuaternion& newOrientation) {
    wind = newWind.Length() > 1 ? Normalized(newWind) : newWind;
    // Without smoke it may have been elsewhere since it last burnt.
    const TVector<double> way = smoke.empty() ? TVector<double>() : newPosition - worldPosition;
    // Must follow the line above, which needs the old position, and come before MoveSmoke, whose
    // new puffs start from the new one.
    worldPosition = newPosition;
    orientation = newOrientation;
    time += frameTime;
    MoveSparks(frameTime);
    MoveSmoke(frameTime, way);
}

void FlameParticles::MoveSparks(float frameTime) {
    for (Spark& spark : sparks) {
        spark.life += 0.5f * frameTime;
        // Sparks slow down as they age, and stop when the intensity falls to 0. A life just past 1
        // isn't removed yet here, and a negative base would make pow return no number.
        const float speed = length * intensity * 3 * std::pow(std::max(1 - spark.life, 0.0f), 1.3f);
        spark.position += spark.direction * (frameTime * speed);
    }
    RemoveOld(sparks);
    if (intensity <= 0 || !look.sparks)
        return;
    const N5mVector bent = BentDirection();
    for (unsigned i = Emit(sparkClock, frameTime, 30, intensity); i > 0 && sparks.size() < MostParticles;
         --i) {
        const N5mVector chance = SignedRandomVector();
        sparks.push_back(
            {position + bent * (look.roomScale ? 0.1f : 10.0f) + chance * (look.roomScale ? 0.1f : 1.0f),
             chance * (1 / 15.0f) + bent, 0});
    }
}

void FlameParticles::Drift(Puff& puff, float frameTime) const {
    // Puffs move a hundred times slower in a room. At full intensity and without wind that is
    // about 1 metre per second against 100.
    const float scale = look.roomScale ? 0.01f : 1;
    puff.life += 0.25f * frameTime;
    // The wind's share grows with the puff's life, so smoke leaves along the fire and is blown
    // away later.
    const N5mVector speed = puff.direction * (intensity * 6 + 4) + puff.wind * (puff.life * 20);
    puff.position += Widen(speed * (frameTime * 10 * scale));
}

FlameParticles::Puff FlameParticles::MakePuff() const {
    const N5mVector bent = BentDirection();
    N5mVector chance = SignedRandomVector();
    if (!look.roomScale) // only aside, or there would be gaps behind a ship
        chance -= bent * bent.DotWith(chance);
    // Everything up to the rotations is in the model's space. The puff starts beyond the length of
    // the flames, which shrinks with the intensity.
    N5mVector place = position + bent * (length * intensity + (look.roomScale ? 0.1f : 6.0f));
    place += look.roomScale ? Normalized(chance) * Reach(chance) + wind * 0.1f : chance + wind * 4;
    N5mVector away = chance * 0.1f + bent, blown;
    orientation.RotateVector(place, place);
    orientation.RotateVector(away, away);
    orientation.RotateVector(blown, wind);
    return {worldPosition + Widen(place), away, blown, 0};
}

void FlameParticles::MoveSmoke(float frameTime, const TVector<double>& way) {
    // Old puffs move first, as new ones get their own share of the frame below.
    for (Puff& puff : smoke)
        Drift(puff, frameTime);
    RemoveOld(smoke);
    if (intensity <= 0 || !look.smoke)
        return;
    const float rate = (look.roomScale ? 25 : 45) * intensity; // in a second
    for (smokeDue += rate * frameTime; smokeDue >= 1;) {
        // Tells how long ago within this frame the puff was due. At a rate of 45 and a frame of
        // 0.1 seconds 4.5 are due, and the first is 3.5 / 45 = 0.078 seconds old. A frame of no
        // length never gets here, since less than one puff is carried over.
        const float since = --smokeDue / rate; // seconds
        // The count has already gone down, so a full list skips the puff and the loop still ends.
        if (smoke.size() >= MostParticles)
            continue;
        Puff puff = MakePuff();
        // Sets the puff back to where the owner was at that moment, then lets it drift for the
        // time since. Without this, a quick ship would leave clumps, one for each frame.
        puff.position -= way * (since / frameTime);
        Drift(puff, since);
        smoke.push_back(puff);
    }
}

// ---- Drawing

void FlameParticles::Render() {
    RenderSparks();
    if (intensity > 0)
        RenderTongues();
    RenderSmoke();
}

void FlameParticles::RenderSparks() {
    std::vector<D3DXVECTOR4> points;
    for (const Spark& spark : sparks)
        points.push_back({spark.position.x, spark.position.y, spark.position.z, spark.life});
    DrawPoints(sparkEffect.get(), sparkTexture, look.sparkSize, points);
}

void FlameParticles::RenderTongues() {
    if (!flameEffect || tongues.empty())
        return;
    N5mMatrix world, view, toModel;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    // In the inverse, row z is the view's direction in the model's space and row y is up in the
    // picture. They are normalized because the world matrix may scale.
    N5mMatrix::Inverse(toModel, world * view);
    const N5mVector ahead = Normalized(toModel.z);
    // Along them one would see nothing but edges: they lick up the picture then.
    const float endOn = std::pow(ahead.DotWith(BentDirection()), 4.0f);
    const N5mVector bent = Normalized(BentDirection() + Normalized(toModel.y) * (0.5f * endOn)),
                    across = Cross(ahead, bent);
    const N5mMatrix facing{Normalized(across), Cross(across, ahead), ahead, {}};

    const float strength = intensity * 0.6f + 0.4f, side = std::abs(facing.x.x);
    // Blends the two radii by how far the picture's horizontal follows the model's x axis: radii
    // of 5 and 3 give 10 seen along z and 6 seen along x, times the strength.
    const float width = 2 * (side * radius1 + (1 - side) * radius2) * strength;
    // The constructor cuts the number of tongues to MostTongues, so these arrays can't overflow.
    D3DXVECTOR4 places[MostTongues], scales[MostTongues];
    for (std::size_t i = 0; i < tongues.size(); ++i) {
        const auto& [offset, factor] = tongues[i];
        places[i] = {offset.x, offset.y, offset.z, 1};
        scales[i] = {width * look.width, factor * look.length * length * strength, 0,
                     factor * look.density * strength};
    }
    flameEffect->SetVectorArray("Position", places, unsigned(tongues.size()));
    flameEffect->SetVectorArray("Scale", scales, unsigned(tongues.size()));
    flameEffect->SetVector3("Direction", bent);
    flameEffect->SetMatrix("orientation", facing);
    flameEffect->SetFloat("Wind", wind.DotWith(facing.x));
    flameEffect->SetFloat("Time", look.speed * time / -3);
    flameEffect->SetTexture("FlameTexture1", flameTexture1);
    flameEffect->SetTexture("FlameTexture2", flameTexture2);
    flameEffect->SetTexture("AlphaTexture", alphaTexture);
    DrawWithEffect(flameEffect.get(), Tongues(), unsigned(tongues.size()) * 2 * Segments);
}

// It stays where it is in the world while the fire moves on.
void FlameParticles::RenderSmoke() {
    N5mMatrix world, view, toModel;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    const N5mVector eye = N5mMatrix::Inverse(toModel, world * view).t;
    N5mQuaternion back;
    orientation.Inverse(back);
    std::vector<D3DXVECTOR4> points;
    for (const Puff& puff : smoke) {
        // Subtracts in doubles and narrows only the small difference, so puffs don't jitter far
        // from the world's origin. The inverse rotation then undoes the owner's, which the world
        // matrix applies again.
        N5mVector place = (puff.position - worldPosition).ToFloat();
        back.RotateVector(place, place);
        points.push_back({place.x, place.y, place.z, puff.life});
    }
    // A pilot who follows a burning ship looks along its smoke, and sees the ship all the same.
    if (smokeEffect)
        smokeEffect->SetVector("Eye", {eye.x, eye.y, eye.z, look.roomScale ? 0.0f : 1.0f});
    // Puffs reach into each other: those of a slim torch, which spread on their way up, and those of a ship,
    // which flies on.
    constexpr float metre = 5000;
    // A torch with a radius of 0.1 gets puffs of 0.7 metres, and a ship gets 40 whatever its
    // radius.
    const float size = (look.roomScale ? 3 * radius1 + 0.4f : 40) * metre;
    DrawPoints(smokeEffect.get(), look.smokeTexture, size, points);
}
