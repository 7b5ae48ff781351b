#include "universe/asteroid_field.h"

#include "engine/core/random.h"
#include "engine/render/frustum.h"
#include "engine/render/mesh.h"
#include "engine/render/state_scope.h"
#include "engine/render/texture_loading.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <sstream>

namespace {

constexpr unsigned LayoutSeed = 747, LayoutCount = 200;
constexpr double EmptyMiddle = 1000; // metres round the origin
constexpr std::size_t MostCells = 4000;
constexpr double SmallestSeen = 0.0008; // a radius over its distance: about a pixel

// Texture 0 holds the normals of the whole body, so the light must be in the body's own space.
constexpr char VertexText[] = "vs_1_1\n"
                              "dcl_position v0\n"
                              "dcl_texcoord v1\n"
                              "m4x4 oPos, v0, c0\n"
                              "mov oT0.xy, v1\n";
constexpr char PixelText[] = "ps_2_0\n"
                             "def c3, 2, -1, 0, 0\n"
                             "texld r0, t0, s0\n"
                             "texld r1, t0, s1\n"
                             "mad r0.xyz, r0, c3.x, c3.y\n"
                             "dp3_sat r0.w, r0, c0\n"
                             "mad r2.xyz, r0.w, c1, c2\n"
                             "mul r2.xyz, r2, r1\n"
                             "mov r2.w, c1.w\n"
                             "mov oC0, r2\n";
// The colour is looked up by how much a place is turned towards the eye.
constexpr char ScannerText[] = "ps_2_0\n"
                               "def c3, 2, -1, 0.5, 0\n"
                               "texld r0, t0, s0\n"
                               "mad r0.xyz, r0, c3.x, c3.y\n"
                               "dp3_sat r1.x, r0, c0\n"
                               "mov r1.y, c3.z\n"
                               "texld r2, r1, s1\n"
                               "mul r2.xyz, r2, c1\n"
                               "mov r2.w, c1.w\n"
                               "mov oC0, r2\n";
constexpr D3DVERTEXELEMENT9 Layout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                        {0, 24, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                        D3DDECL_END()};

double ReadNumber(const std::string& path, const char* section, const char* key, const char* other) {
    return std::atof(ReadProfileString(path, section, key, other).c_str());
}

N5mMatrix Turn(const N5mVector& spin, double time) {
    N5mMatrix x, y, z;
    return x.RotationX(spin.x * time) * y.RotationY(spin.y * time) * z.RotationZ(spin.z * time);
}

N5mVector Normalised(const N5mVector& vector) {
    N5mVector unit;
    return NormalizeFloatVector(unit, vector);
}

N5mMatrix Back(const N5mMatrix& turn) {
    N5mMatrix inverse;
    return N5mMatrix::Inverse(inverse, turn);
}

} // namespace

CGAsteroids::CGAsteroids(const std::string& path, const char* section, IsFree isFree)
    : isFree(std::move(isFree))
    , cellSize(ReadNumber(path, section, "FLD_FAR", "12000.0"))
    , shaders(VertexText, PixelText, Layout)
    , scannerShaders(VertexText, ScannerText, Layout) {
    if (const std::string file = ReadProfileString(path, section, "VISOR_TEX", ""); !file.empty())
        scannerColours.reset(LoadTextureFileAs(file.c_str(), ImageARGB32, 1));
    const auto load = [&](const char* key, N5tScene& scene, std::vector<Type>& found) {
        const std::string file = ReadProfileString(path, section, key, "");
        if (!file.empty() && scene.Open(file.c_str(), OpenMipMapped))
            FindTypes(scene, found);
    };
    load("BASE", model, types);
    load("BASEFX", specialModel, specialTypes);
    if (cellSize > 0) {
        ReadSpecials(path, section);
        MakeLayouts(path, section);
    }
}

// A type is a collision volume with the mesh of the same name.
void CGAsteroids::FindTypes(N5tScene& scene, std::vector<Type>& found) const {
    for (N5tNode* node = scene.firstRoot ? scene.firstRoot->firstChild : nullptr; node; node = node->next) {
        auto* volume = dynamic_cast<N5tDummy*>(node);
        if (!volume)
            continue;
        for (N5tNode* other = scene.firstRoot->firstChild; other; other = other->next)
            if (auto* mesh = dynamic_cast<N5tObject*>(other); mesh && mesh->name == volume->name)
                found.push_back({mesh, volume, std::max(volume->radius, mesh->radius)});
    }
}

void CGAsteroids::ReadSpecials(const std::string& path, const char* section) {
    for (int i = 0;; ++i) {
        const std::string text = ReadProfileString(path, section, "SPECIAL" + std::to_string(i), "NONE");
        if (text == "NONE")
            return;
        TVector<double> place;
        double radius = 0;
        std::string name;
        std::istringstream words(text);
        words >> place.x >> place.y >> place.z >> radius >> name;
        if (name == "NULL" && radius > 0)
            specials.push_back({&spheres.emplace_back(nullptr, nullptr, radius), place, {}, i});
        for (const Type& type : specialTypes)
            if (type.volume->name == std::string_view(name))
                specials.push_back({&type, place, {}, i});
    }
}

N5mVector CGAsteroids::MakeSpin(Random& random, double radius, double fastest, double slowest) const {
    double smallest = std::numeric_limits<double>::infinity(), largest = 0;
    for (const Type& type : types) {
        smallest = std::min(smallest, type.radius);
        largest = std::max(largest, type.radius);
    }
    const double bend = (fastest * smallest - largest * slowest) / (fastest - slowest + 0.01);
    const double speed = fastest * (smallest + bend) / (std::abs(bend) + radius);
    const auto part = [&] { return static_cast<float>((double(random.Next()) / Random::Max - 0.5) * speed); };
    N5mVector spin;
    spin.x = part();
    spin.y = part();
    spin.z = part();
    return spin;
}

void CGAsteroids::MakeLayouts(const std::string& path, const char* section) {
    if (types.empty())
        return;
    const double fastest = ReadNumber(path, section, "MAX_R_SPEED", "0.628"),
                 slowest = ReadNumber(path, section, "MIN_R_SPEED", "0.314");
    const int most = static_cast<int>(ReadNumber(path, section, "MAXIMUM_ASTEROIDS_IN_VOLUME", "200")),
              tries = static_cast<int>(ReadNumber(path, section, "MAXIMUM_PASSES_FOR_VOLUME", "400"));
    Random random(LayoutSeed);
    layouts.resize(LayoutCount);
    for (Rocks& layout : layouts)
        for (int i = 0; i < tries && static_cast<int>(layout.size()) < most; ++i) {
            const Type& type = types[static_cast<std::size_t>(random.Next()) % types.size()];
            const auto part = [&] {
                return type.radius + double(random.Next()) / Random::Max * (cellSize - 2 * type.radius);
            };
            TVector<double> place;
            place.x = part();
            place.y = part();
            place.z = part();
            if (std::any_of(layout.begin(), layout.end(), [&](const Rock& other) {
                    return (other.place - place).Length() < other.type->radius + type.radius;
                }))
                continue;
            const N5mVector spin = MakeSpin(random, type.radius, fastest, slowest);
            layout.push_back({&type, place, spin, static_cast<int>(layout.size())});
        }
}

// ---- Cells

CGAsteroids::Cell CGAsteroids::CellOf(const TVector<double>& place) const {
    const auto along = [&](double value) { return static_cast<int>(std::floor(value / cellSize)); };
    return {along(place.x), along(place.y), along(place.z)};
}

const CGAsteroids::Rocks& CGAsteroids::GetRocks(const Cell& cell) {
    static const Rocks none;
    if (layouts.empty())
        return none;
    if (const auto known = cells.find(cell); known != cells.end())
        return known->second;
    if (cells.size() >= MostCells)
        cells.clear();
    const auto x = static_cast<std::uint32_t>(cell[0]), y = static_cast<std::uint32_t>(cell[1]),
               z = static_cast<std::uint32_t>(cell[2]);
    Random random(x + y + z * (x + y));
    const TVector<double> corner{cell[0] * cellSize, cell[1] * cellSize, cell[2] * cellSize};
    Rocks& rocks = cells[cell];
    for (Rock rock : layouts[static_cast<std::size_t>(random.Next()) % layouts.size()]) {
        rock.place += corner;
        const double radius = rock.type->radius;
        const bool nearSpecial = std::any_of(specials.begin(), specials.end(), [&](const Rock& special) {
            return (special.place - rock.place).Length() < special.type->radius + radius;
        });
        if (!nearSpecial && rock.place.Length() >= radius + EmptyMiddle && isFree(rock.place, radius) &&
            !removed.contains({cell, rock.index}))
            rocks.push_back(rock);
    }
    return rocks;
}

CGAsteroids::Asteroid CGAsteroids::Describe(const Cell& cell, const Rock& rock) const {
    return {false, cell, rock.index, rock.place, rock.type->radius};
}

bool CGAsteroids::GetSpecial(int index, Asteroid& asteroid) const {
    for (const Rock& rock : specials)
        if (rock.index == index) {
            asteroid = {true, {}, index, rock.place, rock.type->radius};
            return true;
        }
    return false;
}

void CGAsteroids::RemoveAsteroid(const Asteroid& asteroid) {
    const auto isIt = [&](const Rock& rock) { return rock.index == asteroid.index; };
    if (asteroid.special) {
        std::erase_if(specials, isIt);
        return;
    }
    removed.insert({asteroid.cell, asteroid.index});
    if (const auto known = cells.find(asteroid.cell); known != cells.end())
        std::erase_if(known->second, isIt);
}

// ---- Tests

// The cells that a way leads through, in their order. Ends when the visitor says so.
template <class Visit>
void CGAsteroids::VisitCells(const TVector<double>& start, const TVector<double>& end, Visit visit) const {
    Cell cell = CellOf(start);
    const Cell last = CellOf(end);
    const TVector<double> way = end - start;
    const double from[3] = {start.x, start.y, start.z}, along[3] = {way.x, way.y, way.z};
    double next[3], step[3]; // parts of the way, until the next boundary and from one to the next
    for (int axis = 0; axis < 3; ++axis) {
        const double boundary = (cell[std::size_t(axis)] + (along[axis] > 0)) * cellSize;
        next[axis] = along[axis] != 0 ? (boundary - from[axis]) / along[axis]
                                      : std::numeric_limits<double>::infinity();
        step[axis] = along[axis] != 0 ? std::abs(cellSize / along[axis]) : 0;
    }
    // A way that begins nowhere (something that broke has no place any more) leads through nothing.
    const double most = 4 + 3 * way.Length() / cellSize;
    if (!(most < 1e6))
        return;
    std::int64_t count = 1;
    for (std::size_t axis = 0; axis < 3; ++axis)
        count += std::abs(std::int64_t{last[axis]} - cell[axis]);
    for (count = std::min(count, static_cast<std::int64_t>(most)); count > 0 && !visit(cell); --count) {
        const int axis = static_cast<int>(std::min_element(next, next + 3) - next);
        cell[std::size_t(axis)] += along[axis] > 0 ? 1 : -1;
        next[axis] += step[axis];
    }
}

bool CGAsteroids::TraceRock(const Rock& rock, const TVector<double>& start, const TVector<double>& end,
                            double time, Hit& hit) const {
    const N5mVector from = (start - rock.place).ToFloat(), to = (end - rock.place).ToFloat();
    if (!rock.type->volume || !SphereSegmentTest(from, to, {}, static_cast<float>(rock.type->radius)))
        return false;
    const N5mMatrix turn = Turn(rock.spin, time), back = Back(turn);
    N5mVector a, b, point, normal;
    from.TransformPoint(a, back);
    to.TransformPoint(b, back);
    const N5mVector& middle = rock.type->mesh->centre;
    if (!rock.type->volume->CollideSegment(a + middle, b + middle, point, normal))
        return false;
    N5mVector there = point - middle;
    there.TransformPointSelf(turn);
    hit.point = rock.place + Widen(there);
    normal.TransformDirection(hit.normal, turn);
    NormalizeFloatVector(hit.normal, hit.normal);
    return true;
}

bool CGAsteroids::TraceSegment(const TVector<double>& start, const TVector<double>& end, double time,
                               Hit& hit) {
    if (layouts.empty() && specials.empty())
        return false;
    double nearest = std::numeric_limits<double>::infinity();
    const auto test = [&](const Rock& rock, const Asteroid& asteroid) {
        Hit met;
        if (!TraceRock(rock, start, end, time, met))
            return;
        const double distance = (met.point - start).LengthSquared();
        if (distance >= nearest)
            return;
        nearest = distance;
        hit = met;
        hit.asteroid = asteroid;
    };
    VisitCells(start, end, [&](const Cell& cell) {
        for (const Rock& rock : GetRocks(cell))
            test(rock, Describe(cell, rock));
        return nearest < std::numeric_limits<double>::infinity();
    });
    for (const Rock& rock : specials)
        test(rock, {true, {}, rock.index, rock.place, rock.type->radius});
    return nearest < std::numeric_limits<double>::infinity();
}

const CGAsteroids::Rock* CGAsteroids::FindRock(const Asteroid& asteroid) const {
    const Rocks* rocks = &specials;
    if (!asteroid.special) {
        const auto known = cells.find(asteroid.cell);
        if (known == cells.end())
            return nullptr;
        rocks = &known->second;
    }
    for (const Rock& rock : *rocks)
        if (rock.index == asteroid.index)
            return &rock;
    return nullptr;
}

bool CGAsteroids::TraceAsteroid(const Asteroid& asteroid, const TVector<double>& start,
                                const TVector<double>& end, double time, Hit& hit) const {
    const Rock* rock = FindRock(asteroid);
    return rock && TraceRock(*rock, start, end, time, hit);
}

N5mMatrix CGAsteroids::GetTurn(const Asteroid& asteroid, double from, double to) const {
    const Rock* rock = FindRock(asteroid);
    return rock ? Back(Turn(rock->spin, from)) * Turn(rock->spin, to) : N5mMatrix();
}

bool CGAsteroids::FindNearest(const TVector<double>& place, Asteroid& nearest, double reach) {
    double best = std::numeric_limits<double>::infinity();
    const auto test = [&](const Asteroid& asteroid) {
        const double distance = (asteroid.centre - place).Length() - asteroid.radius;
        if (distance < best) {
            best = distance;
            nearest = asteroid;
        }
    };
    const TVector<double> around{reach, reach, reach};
    const Cell first = CellOf(place - around), last = CellOf(place + around);
    for (int x = first[0]; x <= last[0]; ++x)
        for (int y = first[1]; y <= last[1]; ++y)
            for (int z = first[2]; z <= last[2]; ++z)
                for (const Rock& rock : GetRocks({x, y, z}))
                    test(Describe({x, y, z}, rock));
    for (const Rock& rock : specials)
        if (rock.type->mesh)
            test({true, {}, rock.index, rock.place, rock.type->radius});
    return best < std::numeric_limits<double>::infinity();
}

bool CGAsteroids::SweepSphere(const TVector<double>& start, const TVector<double>& end, double ballRadius,
                              Asteroid& touched, TVector<double>& centre) {
    const TVector<double> way = end - start;
    const double length = way.Length();
    if (length == 0 || cellSize <= 0)
        return false;
    const TVector<double> direction = way * (1 / length);
    double best = length;
    bool found = false;
    const auto test = [&](const Asteroid& asteroid) {
        const TVector<double> there = asteroid.centre - start;
        const double along = there.DotWith(direction), reach = asteroid.radius + ballRadius;
        const double aside = there.LengthSquared() - along * along;
        if (aside >= reach * reach || along < 0)
            return;
        const double enters = std::max(along - std::sqrt(reach * reach - aside), 0.0);
        if (enters >= best)
            return;
        best = enters;
        touched = asteroid;
        found = true;
    };
    // The ball may touch what stands in the neighbouring cells.
    std::set<Cell> seen;
    VisitCells(start, end, [&](const Cell& cell) {
        const TVector<double> corner{cell[0] * cellSize, cell[1] * cellSize, cell[2] * cellSize};
        for (int x = -1; x <= 1; ++x)
            for (int y = -1; y <= 1; ++y)
                for (int z = -1; z <= 1; ++z) {
                    const Cell near{cell[0] + x, cell[1] + y, cell[2] + z};
                    if ((x || y || z) && ballRadius < 1)
                        continue;
                    if (!seen.insert(near).second)
                        continue;
                    for (const Rock& rock : GetRocks(near))
                        test(Describe(near, rock));
                }
        return found && (corner - start).Length() > best + 3 * cellSize;
    });
    for (const Rock& rock : specials)
        test({true, {}, rock.index, rock.place, rock.type->radius});
    centre = start + direction * best;
    return found;
}

// ---- Drawing

void CGAsteroids::Render(const View& view, double time) {
    if (!shaders || cellSize <= 0)
        return;
    N5tFrustum frustum;
    frustum.Build(view.toEye, view.projection, true);
    struct Seen {
        const Rock* rock;
        N5mVector place; // from the camera
        float fade;
    };
    std::vector<Seen> seen;
    const auto add = [&](const Rock& rock) {
        const N5mVector place = (rock.place - view.camera).ToFloat();
        const double distance = place.Length(), radius = rock.type->radius;
        const double fade = 5 - 5 * distance / cellSize;
        if (fade > 0 && radius > distance * SmallestSeen &&
            frustum.TestSphere(place, static_cast<float>(radius)))
            seen.push_back({&rock, place, static_cast<float>(std::min(fade, 1.0))});
    };
    constexpr std::size_t around = 27; // cells, whose rocks must stay until they are drawn
    if (cells.size() + around > MostCells)
        cells.clear();
    const Cell middle = CellOf(view.camera);
    for (int x = -1; x <= 1; ++x)
        for (int y = -1; y <= 1; ++y)
            for (int z = -1; z <= 1; ++z) {
                const Cell cell{middle[0] + x, middle[1] + y, middle[2] + z};
                const TVector<double> centre{(cell[0] + 0.5) * cellSize, (cell[1] + 0.5) * cellSize,
                                             (cell[2] + 0.5) * cellSize};
                if (frustum.TestSphere((centre - view.camera).ToFloat(),
                                       static_cast<float>(cellSize * 0.8660254)))
                    for (const Rock& rock : GetRocks(cell))
                        add(rock);
            }
    for (const Rock& rock : specials)
        if (rock.type->mesh)
            add(rock);
    // Those of a type share their buffers and pictures.
    std::sort(seen.begin(), seen.end(),
              [](const Seen& a, const Seen& b) { return a.rock->type < b.rock->type; });

    StateScope states;
    states.SetDepth(StateScope::DepthWritten);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    states.Render(D3DRS_FOGENABLE, 0);
    const bool scans = view.scannerLight > 0 && scannerColours && scannerShaders;
    const float dim = view.scannerLight;
    const float light[2][4] = {
        {scans ? dim : view.sun.r, scans ? dim : view.sun.g, scans ? dim : view.sun.b, 1},
        {view.ambient.r, view.ambient.g, view.ambient.b, 0}};
    DevSetPixelShaderConstants(2, light[1], 1);
    const Type* bound = nullptr;
    for (const Seen& one : seen) {
        const Type& type = *one.rock->type;
        const MeshData& mesh = type.mesh->mesh;
        if (bound != &type) {
            bound = &type;
            (scans ? scannerShaders : shaders).Bind();
            DevGetDevice()->SetStreamSource(0, mesh.vertices.get(), 0, mesh.stride);
            DevSetIndexBuffer(mesh.indices.get());
            for (const DWORD stage : {0, 1})
                DevSetTexture(mesh.material->textures[stage], stage);
            if (scans)
                DevSetTexture(scannerColours.get(), 1);
        }
        const N5mMatrix turn = Turn(one.rock->spin, time);
        N5mMatrix place = N5mMatrix().Translation(-type.mesh->centre) * turn;
        place.t += one.place;
        SetVertexMatrix(0, MakeClipMatrix(place * view.toEye, view.projection));
        N5mVector sun;
        (scans ? Normalised(-one.place) : view.towardsSun).TransformDirection(sun, Back(turn));
        const float constants[2][4] = {{sun.x, sun.y, sun.z, 0},
                                       {light[0][0], light[0][1], light[0][2], one.fade}};
        DevSetPixelShaderConstants(0, constants[0], 2);
        DevDrawIndexed(mesh.primitiveType, 0, mesh.vertexCount, 0, mesh.primitiveCount);
    }
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    for (const DWORD stage : {0, 1})
        DevSetTexture(nullptr, stage);
}
