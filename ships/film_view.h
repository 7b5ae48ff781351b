#pragma once

#include "engine/core/matrix.h"

// Looks where a film wants it: places in the location.
struct FilmCamera {
    TVector<double> position, direction{0, 0, 1}, up{0, 1, 0};
    float fov = 1.5707964f; // radians
    float nearPlane = 10;
    float farPlane = 60000;

    N5mMatrix GetProjectionMatrix() const;
};

// The eyes of a player who is shown a film.
class FilmView {
public:
    virtual void BeginFilm() = 0;
    virtual void EndFilm() = 0;
    virtual bool ShowsFilm() const = 0;
    FilmCamera film;

protected:
    ~FilmView() = default;
};
