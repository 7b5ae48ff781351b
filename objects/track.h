#pragma once

#include "objects/artificial_object.h"
#include "objects/race_course.h"

#include <array>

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
    ~Track() override {
        LeaveList();
        Unload();
    }

    void InitFromDescription(dmLocationObject* record) override;
    void CreateShadow() override;
    void ReleaseShadow() override;
    void Render(DWORD flags, DrawExtra extra) override;

    const RaceCourse& GetCourse() const { return course; } // in the track's own frame
    TVector<double> ToCourse(const TVector<double>& place) const;
    TVector<double> GetFlagPosition(std::size_t index) const; // in the location

    std::size_t GetFlagCount() const { return course.flags.size(); }
    Colour GetFlagColour(std::size_t index) const { return colours[index]; }
    void SetFlagColour(std::size_t index, Colour colour) { colours[index] = colour; }
    void SetAllFlagColours(Colour colour) { colours.assign(colours.size(), colour); }

    TrackRace* race = nullptr; // set by the race, which takes it back

private:
    enum Gate { Start, CheckPoint, Finish, GateCount };
    void DrawGates(DWORD flags, DrawExtra extra) const;
    void DrawRings() const;

    RaceCourse course;
    std::vector<Colour> colours;
    std::array<N5String, GateCount> gateFiles;
    std::array<N5tNode*, GateCount> gates{}; // of the model store
};
