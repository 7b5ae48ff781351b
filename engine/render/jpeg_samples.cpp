/*
 * Does the decoder's arithmetic in two stages. JpegInverseTransform turns a block of coefficients,
 * already multiplied by JpegScale, into samples around 0. JpegRows then stretches a plane to the
 * picture's width and height one row at a time, and the colour functions turn such rows into
 * bytes. Samples may exceed the byte range until that last step, which limits them.
 */
#include "engine/render/jpeg_samples.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr std::size_t Side = 8;

// Arai, Agui and Nakajima's transform of eight values that lie `Side` apart, for eight neighbours at once.
void TransformColumns(const float* __restrict in, float* __restrict out) {
    // Each pass leaves out the division that belongs to the transform; ToSample makes up for both
    // passes with its shift by 3. The input must carry the factors of JpegScale, or the constants
    // here don't fit.
    for (std::size_t c = 0; c < Side; ++c) {
        const float* x = in + c;
        const float sum04 = x[0] + x[4 * Side], difference04 = x[0] - x[4 * Side];
        const float sum26 = x[2 * Side] + x[6 * Side];
        const float rotated26 = (x[2 * Side] - x[6 * Side]) * 1.414213562f - sum26;
        const float even0 = sum04 + sum26, even3 = sum04 - sum26;
        const float even1 = difference04 + rotated26, even2 = difference04 - rotated26;

        const float sum53 = x[5 * Side] + x[3 * Side], difference53 = x[5 * Side] - x[3 * Side];
        const float sum17 = x[1 * Side] + x[7 * Side], difference17 = x[1 * Side] - x[7 * Side];
        const float odd7 = sum17 + sum53;
        const float turned = (difference53 + difference17) * 1.847759065f;
        // The odd values build on each other: odd6 needs odd7, odd5 needs odd6, and odd4 needs
        // odd5, so the order is fixed.
        const float odd6 = turned - 2.613125930f * difference53 - odd7;
        const float odd5 = (sum17 - sum53) * 1.414213562f - odd6;
        const float odd4 = 1.082392200f * difference17 - turned + odd5;

        float* y = out + c;
        y[0] = even0 + odd7;
        y[7 * Side] = even0 - odd7;
        y[1 * Side] = even1 + odd6;
        y[6 * Side] = even1 - odd6;
        y[2 * Side] = even2 + odd5;
        y[5 * Side] = even2 - odd5;
        y[4 * Side] = even3 + odd4;
        y[3 * Side] = even3 - odd4;
    }
}

void Transpose(const float* __restrict in, float* __restrict out) {
    for (std::size_t row = 0; row < Side; ++row)
        for (std::size_t column = 0; column < Side; ++column)
            out[row * Side + column] = in[column * Side + row];
}

// Eighths are cut off downwards; what lies far outside a byte is held back, as interpolation follows.
int ToSample(float value) {
    // After the shift this leaves -256 to 255. A NaN fails the comparison and becomes 2047, so the
    // cast to int is always defined.
    value = value < 2047.0f ? value : 2047.0f;
    value = value > -2048.0f ? value : -2048.0f;
    // The shift rounds down for negative numbers too: 9 gives 1 and -9 gives -2.
    return static_cast<int>(value) >> 3;
}

std::int16_t Limit(std::int16_t value, std::int16_t least, std::int16_t most) {
    return std::min(std::max(value, least), most);
}

// The colour formulas stay within about -227 to 481, so the narrowing to 16 bits loses nothing
// before the limit is applied.
std::int16_t ToByte(float value) { return Limit(static_cast<std::int16_t>(static_cast<int>(value)), 0, 255); }

template <class Number>
float Mix(Number a, Number b, float part) {
    return static_cast<float>(a) + static_cast<float>(b - a) * part;
}

// The place between the first and the last sample that lies where `at` lies between the first and the last
// pixel.
float Corresponding(std::uint32_t at, std::uint32_t pixels, std::uint32_t samples) {
    // A single pixel would divide by zero below; it takes the first sample.
    if (pixels < 2)
        return 0;
    // Pixel 5 of 11 over 5 samples lies at 5 * 4 / 10 = 2, exactly on the third sample.
    const float place =
        static_cast<float>(at) * static_cast<float>(samples - 1) / static_cast<float>(pixels - 1);
    // Rounding must not carry the place past the last sample, as callers use its whole part as an
    // index.
    return std::min(place, static_cast<float>(samples - 1));
}

// Rounds down on both sides of zero: 3 and 4 give 3, -3 and -4 give -4.
std::int16_t Mean(int a, int b) { return static_cast<std::int16_t>((a + b) >> 1); }

} // namespace

float JpegScale(unsigned row, unsigned column) {
    // Apart from the first, factor k is the square root of 2 times cos(k * pi / 16). Row 1, column
    // 2 gives 1.387 * 1.307, about 1.812. Both indices must be below 8.
    constexpr float scales[Side] = {1.0f, 1.387039845f, 1.306562965f, 1.175875602f,
                                    1.0f, 0.785694958f, 0.5411961f,   0.275899379f};
    return scales[row] * scales[column];
}

void JpegInverseTransform(const float* coefficients, bool onlyMean, std::int16_t* samples,
                          std::size_t pitch) {
    // A lone first coefficient passes through both transforms unchanged, so the result is the same
    // without them: 80 gives 10 in all 64 samples.
    if (onlyMean) {
        const auto mean = static_cast<std::int16_t>(ToSample(coefficients[0]));
        for (std::size_t row = 0; row < Side; ++row)
            std::fill_n(samples + row * pitch, Side, mean);
        return;
    }
    float columns[Side * Side], turned[Side * Side];
    TransformColumns(coefficients, columns);
    // Turning the block lets the same column code do the rows. The second turn puts rows and
    // columns back; without it the block would come out mirrored along its diagonal.
    Transpose(columns, turned);
    TransformColumns(turned, columns);
    Transpose(columns, turned);
    for (std::size_t row = 0; row < Side; ++row)
        for (std::size_t column = 0; column < Side; ++column)
            samples[row * pitch + column] = static_cast<std::int16_t>(ToSample(turned[row * Side + column]));
}

// The plane is kept by reference and must outlive this object. It may be filled while rows are
// being read, but a row must be complete before it is first used, since its widened form is
// cached.
JpegRows::JpegRows(const JpegPlane& plane, std::uint32_t width, std::uint32_t height, unsigned across,
                   unsigned down)
    : plane(plane)
    , width(width)
    , height(height)
    , across(across)
    , down(down) {
    for (std::vector<std::int16_t>& row : widened)
        row.resize(std::size_t(plane.width) * 2);
    // Widened writes two values per sample of the plane, while the mixing loops write one per
    // pixel of the picture; the buffer has room for either.
    mixed.resize(std::max<std::size_t>(width, std::size_t(plane.width) * 2));
}

std::uint32_t JpegRows::LastSource(std::uint32_t y) const {
    const std::uint32_t row = IsSimple() ? y / down : static_cast<std::uint32_t>(Place(y));
    // With down == 2, picture row 4 gives plane row 3, although only the odd row 5 mixes it in. At
    // the bottom the last row stands in for the missing one.
    return IsSimple() && down == 1 ? row : std::min(row + 1, plane.height - 1);
}

const std::int16_t* JpegRows::Row(std::uint32_t y) {
    if (!IsSimple())
        return Resampled(y);
    if (down == 1)
        return Widened(y, 0);
    // Neighbouring rows differ in parity and so never share a slot. Picture row 3 widens plane
    // rows 1 and 2; row 5 finds row 2 still in slot 0 and widens only row 3.
    const std::uint32_t above = y / 2, below = LastSource(y);
    const std::int16_t* first = Widened(above, above % 2);
    // Even rows lie on a plane row, and the last odd one may have nothing below it, so neither
    // needs mixing.
    if (y % 2 == 0 || below == above)
        return first;
    const std::int16_t* second = Widened(below, below % 2);
    std::int16_t* target = mixed.data();
    for (std::uint32_t x = 0; x < width; ++x)
        target[x] = Mean(first[x], second[x]);
    return target;
}

const std::int16_t* JpegRows::Widened(std::uint32_t row, int slot) {
    const std::int16_t* source = plane.Row(row);
    // Nothing to widen: the plane's own memory is handed out, without a copy.
    if (across == 1)
        return source;
    std::int16_t* target = widened[slot].data();
    // The slot remembers only the row number, so later changes to that row of the plane would not
    // be noticed.
    if (widenedRow[slot] == row)
        return target;
    widenedRow[slot] = row;
    const std::size_t last = plane.width - 1;
    for (std::size_t x = 0; x < last; ++x) {
        target[2 * x] = source[x];
        target[2 * x + 1] = Mean(source[x], source[x + 1]);
    }
    // The last sample has no right neighbour and is repeated: 10, 20 become 10, 15, 20, 20.
    target[2 * last] = target[2 * last + 1] = source[last];
    return target;
}

// Any other ratio: from corner to corner, between the four nearest samples.
const std::int16_t* JpegRows::Resampled(std::uint32_t y) {
    // The whole part picks the upper row, and the fraction says how much of the lower one is mixed
    // in. The columns work the same way.
    const float row = Place(y);
    const auto top = static_cast<std::uint32_t>(row);
    const std::int16_t *above = plane.Row(top), *below = plane.Row(LastSource(y));
    for (std::uint32_t x = 0; x < width; ++x) {
        const float column = Corresponding(x, width, plane.width);
        const auto left = static_cast<std::uint32_t>(column);
        const std::uint32_t right = std::min(left + 1, plane.width - 1);
        const float part = column - static_cast<float>(left);
        const float upper = Mix(above[left], above[right], part),
                    lower = Mix(below[left], below[right], part);
        // A plain cast would round negative values up towards zero; floor rounds all of them down,
        // as Mean does.
        mixed[x] = static_cast<std::int16_t>(std::floor(Mix(upper, lower, row - static_cast<float>(top))));
    }
    return mixed.data();
}

float JpegRows::Place(std::uint32_t y) const { return Corresponding(y, height, plane.height); }

void JpegColorRow(const std::int16_t* luma, const std::int16_t* blueness, const std::int16_t* redness,
                  std::uint32_t width, std::uint8_t* target) {
    // Pieces that stay in the first cache: many pixels are computed at once, then closed up to three bytes.
    constexpr std::size_t Piece = 256;
    std::int16_t blue[Piece], green[Piece], red[Piece];
    std::uint32_t pixels[Piece];
    for (std::size_t left = width; left > 0;) {
        const std::size_t count = std::min(Piece, left);
        for (std::size_t i = 0; i < count; ++i) {
            // Luma is moved up to 0 to 255 here, while both colour differences stay centred on 0
            // as the formulas need them.
            const auto y = static_cast<float>(Limit(luma[i], -128, 127) + 128);
            const auto cb = static_cast<float>(Limit(blueness[i], -128, 127));
            const auto cr = static_cast<float>(Limit(redness[i], -128, 127));
            blue[i] = ToByte(y + 1.772f * cb);
            green[i] = ToByte(y - 0.34414f * cb - 0.71414f * cr);
            red[i] = ToByte(y + 1.402f * cr);
        }
        // In little-endian memory blue comes first: blue 1, green 2, red 3 make 0x030201, stored
        // as 1, 2, 3.
        for (std::size_t i = 0; i < count; ++i)
            pixels[i] = static_cast<std::uint32_t>(blue[i] | green[i] << 8 | red[i] << 16);
        // Each pixel's fourth byte is overwritten by the next one; the last has none to spare.
        for (std::size_t i = 0; i + 1 < count; ++i, target += 3)
            std::memcpy(target, &pixels[i], 4);
        std::memcpy(target, &pixels[count - 1], 3);
        target += 3;
        // The pointers move on with each piece: 600 pixels are done as 256, 256 and 88.
        luma += count;
        blueness += count;
        redness += count;
        left -= count;
    }
}

void JpegGreyRow(const std::int16_t* luma, std::uint32_t width, std::uint8_t* target) {
    // A sample of 0 becomes 128 in all three bytes.
    for (std::uint32_t x = 0; x < width; ++x, target += 3)
        target[0] = target[1] = target[2] = static_cast<std::uint8_t>(Limit(luma[x], -128, 127) + 128);
}
