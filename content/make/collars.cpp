/*
 * Turns rings of points round a neck into collar meshes, and a distance field into a bow. Each
 * style is a row of loops, listed from the inside over the crest to the outer edge. MakeCollar
 * picks the loops for an outfit; AddLayer makes a grid of vertices from them, asking PlaceOn for
 * each position and AddNormals for the shading, and appends the result to the collar. A blazer
 * puts a second layer into the same mesh. In the coordinates used here +y is the front and z is
 * up.
 */
#include "content/make/collars.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

namespace {

constexpr float Pi = 3.14159265f, MiddleOfNeck = -0.016f;

// A line round the neck. Collars are laid from one to the next, from the inside to where they end.
struct Loop {
    float away, height; // from the middle of the neck, and from the ground
    // Must not exceed away, since PlaceOn takes the arcsine of gap / away.
    float gap = 0;      // half of the one in front
    // Free lines stay where the table puts them. Above lines are only pushed out, until the figure
    // measures at least over there; On lines are moved either way towards over.
    enum { Free, Above, On } lies = Free;
    float over = 0; // what is below it, so far
    float hang = 0; // so much lower beside the gap
};

// The first five lines are Free and make the inside and the fold; the others follow the figure.
// The last has a negative over, so the edge turns in under the line before it, from 0.0025 to
// -0.004.
constexpr Loop Turned[] = {{0.058f, 1.43f, 0.004f},
                           {0.0595f, 1.465f, 0.016f},
                           {0.062f, 1.49f, 0.025f},
                           {0.0655f, 1.4965f, 0.028f},
                           {0.07f, 1.4925f, 0.031f},
                           {0.078f, 1.472f, 0.035f, Loop::Above, 0.005f, 0.004f},
                           {0.087f, 1.453f, 0.039f, Loop::On, 0.0055f, 0.011f},
                           {0.0965f, 1.436f, 0.043f, Loop::On, 0.005f, 0.021f},
                           {0.098f, 1.433f, 0.0437f, Loop::On, 0.0025f, 0.0222f},
                           {0.095f, 1.434f, 0.043f, Loop::On, -0.004f, 0.019f}};
// Over a shirt's, as far as the lapels
constexpr Loop OfJacket[] = {{0.07f, 1.45f, 0.055f},
                             {0.0735f, 1.484f, 0.057f},
                             {0.076f, 1.489f, 0.059f},
                             {0.08f, 1.486f, 0.063f, Loop::Above, 0.01f},
                             {0.092f, 1.462f, 0.073f, Loop::Above, 0.01f},
                             {0.108f, 1.434f, 0.086f, Loop::On, 0.008f, 0.01f},
                             {0.11f, 1.43f, 0.088f, Loop::On, 0.004f, 0.011f},
                             {0.106f, 1.43f, 0.086f, Loop::On, -0.004f, 0.01f}};
// The gap is widest at the crest, 0.0135, and almost closed at both lower edges, so the front
// opens upwards.
constexpr Loop Upright[] = {{0.0595f, 1.43f, 0.002f},  {0.0605f, 1.47f, 0.006f},   {0.0618f, 1.4955f, 0.012f},
                            {0.064f, 1.498f, 0.0135f}, {0.0662f, 1.4955f, 0.012f}, {0.068f, 1.47f, 0.006f},
                            {0.0695f, 1.44f, 0.001f}};

// Soft cloth, which is rolled up or knitted double, all round.
std::vector<Loop> Roll(float away, float height, float thick, float high) {
    std::vector<Loop> lines;
    // Eleven lines, from 230 degrees down to -50. The sixth is at 90 degrees, which makes it the
    // crest that AddLayer looks for. Their gap stays 0, so the ends meet in front.
    for (float angle = 230; angle > -60; angle -= 28)
        lines.push_back(
            {away + thick * std::cos(angle * Pi / 180), height + high * std::sin(angle * Pi / 180)});
    return lines;
}

// Around: from 0 to 1, from one end in front to the other.
N5mVector PlaceOn(const Loop& line, float around, const Figure& figure) {
    // The angle runs from gap to 2 * Pi - gap, so 0 and 1 lie on either side of the front and 0.5
    // is the back. The extra hang is full at both ends and fades fast: at 0.09 from an end 37
    // percent is left, at 0.18 about 2 percent.
    const float gap = std::asin(line.gap / line.away), angle = gap + 2 * (Pi - gap) * around,
                front = std::cos(angle), end = std::min(around, 1 - around) / 0.09f,
                hang = line.hang * std::exp(-end * end), away = line.away + 0.3f * hang;
    N5mVector at{away * std::sin(angle), MiddleOfNeck + away * front, line.height - hang - 0.007f * front};
    if (line.lies == Loop::Free)
        return at;
    const DistanceField body = [&](const N5mVector& place) { return figure.Measure(place); };
    // Walks along the slope of the field until the measure is near over. Steps are limited to 0.01
    // times the slope, so that a line far off is not thrown across the figure at once.
    for (int i = 0; i < 6; ++i) {
        const float missing = line.over - body(at);
        if (line.lies == Loop::Above && missing < 0)
            break;
        at += SlopeOf(body, at) * std::clamp(missing, -0.01f, 0.01f);
    }
    return at;
}

void AddNormals(MeshShape& mesh) {
    std::vector<N5mVector> sums(mesh.vertices.size());
    // A cross product is as long as twice the triangle's area, so large triangles count for more
    // where several share a corner. Degenerate ones add nothing.
    for (const auto& triangle : mesh.triangles) {
        const auto& [a, b, c] = triangle;
        const N5mVector &start = mesh.vertices[a].position, one = mesh.vertices[b].position - start,
                        other = mesh.vertices[c].position - start;
        N5mVector outside;
        other.Cross(outside, one);
        for (const std::uint16_t corner : triangle)
            sums[corner] += outside;
    }
    for (std::size_t i = 0; i < sums.size(); ++i)
        mesh.vertices[i].normal = Unit(sums[i]);
}

void AddLayer(std::span<const Loop> lines, float start, const Figure& figure, MeshShape& collar) {
    constexpr std::size_t columns = 48;
    // Needs at least one line. Of several equally high lines the first is the crest.
    const std::size_t rows = lines.size(),
                      crest = static_cast<std::size_t>(std::ranges::max_element(lines, {}, &Loop::height) -
                                                       lines.begin());
    std::vector<float> across(rows, start); // the inside is dark and needs little of the picture
    // Measured backwards from the outer edge, which gets start itself. In Turned with start 0, row
    // 9 gets 0 and row 8 gets hypot(0.003, 0.001), about 0.0032. The lengths come from the table,
    // not from the places fitted to the figure.
    for (std::size_t row = rows - 1; row-- > 0;)
        across[row] = across[row + 1] + std::hypot(lines[row].away - lines[row + 1].away,
                                                   lines[row].height - lines[row + 1].height) *
                                            (row < crest ? 0.2f : 1.0f);
    MeshShape layer;
    for (std::size_t column = 0; column <= columns; ++column) {
        // Near the front the steps are about half as wide as even ones: column 1 is at 0.0104
        // instead of 0.0208. The factor must stay below 1 / (2 * Pi), or columns would run
        // backwards there.
        const float even = static_cast<float>(column) / columns,
                    around = even - 0.08f * std::sin(2 * Pi * even); // closer to each other in front
        for (std::size_t row = 0; row < rows; ++row)
            layer.vertices.push_back(
                {PlaceOn(lines[row], around, figure), {}, CollarCloth::Around * around, across[row], {}, {}});
    }
    const auto add = [&](std::size_t a, std::size_t b, std::size_t c, std::size_t d) {
        const std::array corners{static_cast<std::uint16_t>(a), static_cast<std::uint16_t>(b),
                                 static_cast<std::uint16_t>(c), static_cast<std::uint16_t>(d)};
        layer.triangles.push_back({corners[0], corners[1], corners[2]});
        layer.triangles.push_back({corners[0], corners[2], corners[3]});
    };
    for (std::size_t column = 0; column < columns; ++column)
        for (std::size_t row = 0; row + 1 < rows; ++row) {
            // Vertices are stored column by column, so the neighbour in the next column is rows
            // further on.
            const std::size_t a = column * rows + row;
            add(a, a + 1, a + rows + 1, a + rows);
        }
    // Joins each line to its counterpart from the other edge, which closes the hollow between
    // inside and outside. With ten rows the last piece is 3, 4, 5, 6; with seven it is 2, 3, 4 and
    // a triangle without area. The far end is wound the other way, as it faces the other way.
    for (std::size_t row = 0; row + 1 < rows - 1 - row; ++row) { // the ends
        const std::size_t other = rows - 1 - row, last = columns * rows;
        add(row, row + 1, other - 1, other);
        add(last + other, last + other - 1, last + row + 1, last + row);
    }
    AddNormals(layer);
    // The first and last columns are separate vertices because their texture coordinates differ.
    // Sharing one normal keeps the seam from showing in the light.
    if (lines[crest].gap == 0) // both ends meet
        for (std::size_t row = 0; row < rows; ++row) {
            N5mVector &one = layer.vertices[row].normal, &other = layer.vertices[columns * rows + row].normal;
            one = other = Unit(one + other);
        }
    // Indices of the layer start at 0 and must be shifted behind what the collar already holds.
    // They are 16 bits wide; Turned with OfJacket comes to 49 * (10 + 8) = 882 vertices.
    const auto first = collar.vertices.size();
    collar.vertices.insert(collar.vertices.end(), layer.vertices.begin(), layer.vertices.end());
    for (const auto& [a, b, c] : layer.triangles)
        collar.triangles.push_back({static_cast<std::uint16_t>(first + a),
                                    static_cast<std::uint16_t>(first + b),
                                    static_cast<std::uint16_t>(first + c)});
}

} // namespace

MeshShape MakeCollar(const Figure& figure, const Outfit& outfit) {
    MeshShape collar;
    const auto add = [&](std::span<const Loop> lines, float start = 0) {
        AddLayer(lines, start, figure, collar);
    };
    // A value without a case here adds no first layer, and a blazer still gets its own below.
    switch (outfit.collar) {
    case Outfit::Turned:
        add(Turned);
        break;
    case Outfit::Upright:
        add(Upright);
        break;
    case Outfit::Round:
        add(Roll(0.0635f, 1.459f, 0.0065f, 0.0135f));
        break;
    case Outfit::Rolled:
        add(Roll(0.0665f, 1.471f, 0.0095f, 0.02f));
        break;
    }
    if (outfit.cut == Outfit::Blazer)
        add(OfJacket, CollarCloth::Across);
    return collar;
}

MeshShape MakeBow() {
    const DistanceField bow = [](const N5mVector& wherever) {
        // Mirrors the field, so one ball describes both wings. The waist takes 0.008 off the
        // wing's half height of 0.018 near the knot and almost nothing at its outer end.
        const N5mVector at{std::abs(wherever.x), wherever.y, wherever.z};
        const float part = (at.x - 0.008f) / 0.014f, waist = 0.008f * std::exp(-part * part);
        return std::min(FromBall(at, {0.03f, 0.067f, 1.436f}, {0.025f, 0.009f, 0.018f - waist}),
                        FromBall(at, {0, 0.07f, 1.436f}, {0.008f, 0.01f, 0.0095f}));
    };
    // The box has to enclose the whole bow, whose wings reach 0.055 to each side.
    MeshShape mesh = MeshField(bow, {{-0.062f, 0.05f, 1.41f}, {0.062f, 0.085f, 1.462f}}, 0.0035f);
    for (MeshVertex& vertex : mesh.vertices) {
        // The divisors are a little larger than the bow, which leaves a margin: u ends near 0.96
        // and v near 0.91.
        vertex.u = 0.5f + vertex.position.x / 0.12f;
        vertex.v = 0.5f + (vertex.position.z - 1.436f) / 0.044f;
    }
    return mesh;
}
