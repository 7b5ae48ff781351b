#pragma once

#include <algorithm>

// How far a value has come from one to another, 0 to 1.
inline double PartOfWay(double value, double from, double to) {
    return std::clamp((value - from) / (to - from), 0.0, 1.0);
}

// How much each of four neighbours counts between the middle two of them, from 0 to 1 of the way: so that
// what is drawn of them has no creases.
template <class T>
void GetSmoothWeights(T way, T (&weights)[4]) {
    const T left = 1 - way;
    weights[0] = left * left * left / 6;
    weights[1] = (4 - 6 * way * way + 3 * way * way * way) / 6;
    weights[2] = (4 - 6 * left * left + 3 * left * left * left) / 6;
    weights[3] = way * way * way / 6;
}
