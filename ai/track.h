#pragma once

#include "ai/race_course.h"
#include "objects/artificial_object.h"

class Ship;

// The race that is held on a track.
class TrackRace {
public:
    virtual bool IsRunning() const = 0;
    virtual Ship* GetPacemaker() const = 0; // whom the others wait for; null for nobody

protected:
    ~TrackRace() = default;
};

// The course of a race in the world.
class Track final : public ArtificialObject {
public:
    enum Colour { Other = 0, Red = 1, Green = 2, Yellow = 3 };
    static Colour FindColour(std::string_view name);
    static const char* GetColourName(Colour colour);

    using ArtificialObject::ArtificialObject;
    ~Track() override { Unload(); }

    void InitFromDescription(dmLocationObject* record) override;

    const RaceCourse& GetCourse() const { return course; } // in the track's own frame
    TVector<double> ToCourse(const TVector<double>& place) const;

    std::size_t GetFlagCount() const { return course.flags.size(); }
    Colour GetFlagColour(std::size_t index) const { return colours[index]; }
    void SetFlagColour(std::size_t index, Colour colour) { colours[index] = colour; }
    void SetAllFlagColours(Colour colour) { colours.assign(colours.size(), colour); }

    TrackRace* race = nullptr; // set by the race, which takes it back

private:
    RaceCourse course;
    std::vector<Colour> colours;
};
