/*
 * Declares a queue of spoken messages with a count of seconds for each, which holds back
 * repetitions. Callers offer a message through Say at the moment something happens. It is taken or
 * silently dropped there, and Update, called regularly, later turns the oldest waiting line into a
 * sound. The list macro is the one source for the enum here and for the file names in the
 * implementation, so the two can't drift apart.
 */
#pragma once

#include <deque>
#include <functional>
#include <memory>

// The declaration is enough for the pointer below, as long as whatever creates or destroys a Voice
// stays in the implementation, where the type is complete.
class Voice;

// The voice of the player's ship. It says one thing after the other, and nothing twice within half a minute.
class OnBoardComputer {
public:
    // Missions know them by their numbers, and each is spoken by the file of its name.
#define ON_BOARD_MESSAGES(SAY)                                                                               \
    SAY(AutopilotOn)                                                                                         \
    SAY(AutopilotOff)                                                                                        \
    SAY(BackwardSemisphereAttack)                                                                            \
    SAY(DrillInstalled)                                                                                      \
    SAY(DrillDeInstalled)                                                                                    \
    SAY(BortSystemDamages)                                                                                   \
    SAY(AtmoEnter)                                                                                           \
    SAY(AtmoDenseEnter)                                                                                      \
    SAY(ShieldDamaged)                                                                                       \
    SAY(StealthOn)                                                                                           \
    SAY(StealthOff)                                                                                          \
    SAY(LoweringNotRecomended)                                                                               \
    SAY(TakeOn)                                                                                              \
    SAY(TakeOff)                                                                                             \
    SAY(NoTarget)                                                                                            \
    SAY(TargetLock)                                                                                          \
    SAY(ShieldOn)                                                                                            \
    SAY(ShieldOff)                                                                                           \
    SAY(CheckPoint)                                                                                          \
    SAY(MeteorDanger)                                                                                        \
    SAY(DangerClose)                                                                                         \
    SAY(Danger)                                                                                              \
    SAY(DangerPole)                                                                                          \
    SAY(DangerOverheating)                                                                                   \
    SAY(ShootSnare)                                                                                          \
    SAY(Overheating)                                                                                         \
    SAY(DamageLifeSystem)                                                                                    \
    SAY(DamageOrientEngines)                                                                                 \
    SAY(DamageOrbitalEngines)                                                                                \
    SAY(DamagePlanetaryEngines)                                                                              \
    SAY(FineInEngines)                                                                                       \
    SAY(FireInCabine)                                                                                        \
    SAY(FireInFuelLine)                                                                                      \
    SAY(Planting)                                                                                            \
    SAY(ContainmentCabineLost)                                                                               \
    SAY(ContainmentCargoLost)                                                                                \
    SAY(RadarDamaged)                                                                                        \
    SAY(Rocket)                                                                                              \
    SAY(ReactorDamaged)                                                                                      \
    SAY(RecomendTurnOnPlanetaryEngines)                                                                      \
    SAY(RecomendTurnOnAutopilot)                                                                             \
    SAY(RecomendTurnOnOrbitalEngines)                                                                        \
    SAY(RecomendSpeedUp)                                                                                     \
    SAY(RecomendSpeedDown)                                                                                   \
    SAY(RecomendFlyObjectAutopilot)                                                                          \
    SAY(SatelliteLaunch)                                                                                     \
    SAY(ScannerOn)                                                                                           \
    SAY(ScannerOff)                                                                                          \
    SAY(CurrentMissionPerformed)                                                                             \
    SAY(LeakOrbitalFuel)                                                                                     \
    SAY(LeakPlanetaryFuel)                                                                                   \
    SAY(BoosterDamaged)                                                                                      \
    SAY(ShassiOn)                                                                                            \
    SAY(ShassiDamaged)                                                                                       \
    SAY(ShassiOff)                                                                                           \
    SAY(PowerSystemCharge)                                                                                   \
    SAY(PowerSystemLoaded)                                                                                   \
    SAY(PowerSystemFlat)                                                                                     \
    SAY(MissionAdd)                                                                                          \
    SAY(MissionFinish)                                                                                       \
    SAY(MissionFail)                                                                                         \
    SAY(StandFormation)                                                                                      \
    SAY(FuelEmpty)
    // The numbers follow the order of the list from zero: AutopilotOn is 0, AutopilotOff 1,
    // BackwardSemisphereAttack 2. A new entry belongs at the end, since one put in between would
    // shift the numbers that missions use. Changing a name, even its spelling, also changes the
    // sound file that is looked for. MessageCount is the size of the arrays and not a message: it
    // must not be passed to Say or CanSay, which use their argument as an index.
    enum Message : int {
#define SAY(name) name,
        ON_BOARD_MESSAGES(SAY)
#undef SAY
            MessageCount
    };

    // Goes through Reset, which gives the counts their first values, so each message may be said
    // at once.
    OnBoardComputer();
    // Defined in the implementation because destroying the voice needs the complete type.
    ~OnBoardComputer();

    using Condition = std::function<bool()>;
    // As soon as it is its turn, unless it tells of a state that is over by then.
    void Say(Message message, const Condition& isTrue = {});
    // The count alone isn't enough: behind a long queue a line can wait more than thirty seconds,
    // its count is full again by then, and without the search through the queue it would be put in
    // a second time.
    bool CanSay(Message message) const;
    // Only CanSay looks at this, so Update goes on working through the queue. Reset leaves it as
    // it is.
    void SetMuted(bool on) { muted = on; } // what waits already is said nevertheless, and nothing else

    // Takes the seconds since the last call. Without these calls nothing is spoken, no count
    // advances and no condition is asked. At most one line is started in each call, so after steps
    // of half a second it takes sixty calls until a message may be repeated.
    void Update(float time);
    // Lets go of the current voice, empties the queue and fills the counts, so that even a message
    // accepted just before can be accepted again.
    void Reset(); // as if it had never spoken

private:
    // Also the highest value of a count and its value at the start: a message is ready when its
    // count has reached this. The time runs from the moment Say accepts the line, and the wait in
    // the queue is part of it.
    static constexpr float Pause = 30; // seconds before it repeats itself

    // A line exists only while it waits. When its turn comes just the message is used, so a
    // condition that becomes false during the speaking doesn't cut it short.
    struct Line {
        Message message;
        // Asked in each update until the line leaves the queue, so whatever it refers to must live
        // that long or be gone only after a Reset.
        Condition isTrue; // none: for good
    };
    // Runs before the next line is chosen, so the front of the queue is still true when it is
    // taken. A dropped line gets a full count back, since its time was spent without a sound.
    void ForgetWhatIsOver();

    // The oldest is in front. CanSay keeps out what is already in it, so it never holds more than
    // one line for each message.
    std::deque<Line> waiting;
    // Empty during silence. It is also the sign that the next line may start.
    std::unique_ptr<Voice> voice;
    // Indexed by Message, in seconds from 0 to Pause.
    float sinceSaid[MessageCount];
    bool muted = false;
};
