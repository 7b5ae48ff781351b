#pragma once

#include "content/make/figure.h"

// What the surface of a dressed body is like in one place.
struct Cloth {
    Colour colour; // the alpha is the gloss
    float height;  // in metres
};

class Tailor {
public:
    Tailor(const Figure& figure, const Outfit& outfit, const Colour& skin)
        : figure(figure)
        , outfit(outfit)
        , skin(skin) {}

    // Open: how much light comes there, from 0 to 1.
    Cloth Paint(const N5mVector& at, const N5mVector& normal, float open) const;
    Colour PaintCollar(float around, float across) const; // places as collars.h has them
    Colour PaintBow(float x, float y) const;              // from 0 to 1

private:
    struct Spot;

    void PaintTop(Spot& spot) const;
    void PaintFront(Spot& spot) const;
    void PaintShoulders(Spot& spot) const;
    void PaintOpening(Spot& spot) const;
    void PaintPockets(Spot& spot) const;
    void PaintBib(Spot& spot) const;
    void PaintApron(Spot& spot) const;
    void PaintSleeve(Spot& spot) const;
    void PaintTrousers(Spot& spot) const;
    void PaintBelt(Spot& spot) const;
    void PaintShoe(Spot& spot) const;
    void PaintSkin(Spot& spot) const;
    void Weave(Spot& spot, const Colour& colour, Outfit::Cloth cloth) const;

    const Figure& figure;
    const Outfit& outfit;
    const Colour skin;
};
