/*
 * Finds the state that belongs to an object whose class is known only by its kind at run time, and
 * hands it to a generic function. The switch picks a pair of class and state, and one lambda does
 * the casts for all of them. Since each case is compiled, `use` has to accept every state type
 * listed here, whatever kinds really occur.
 */
#pragma once

#include "world/ball.h"
#include "world/deposit.h"
#include "world/domna.h"
#include "world/gate.h"
#include "world/ground_materiel.h"
#include "world/perimeter.h"
#include "world/ship.h"
#include "world/space_mine.h"
#include "world/station.h"
#include "world/track.h"

#include <type_traits>

// Calls `use(state)` with what objects of this kind have to remember beside the common things. False for
// kinds that have nothing of their own.
template <class Object, class Use>
bool UseState(Object& object, Use use) {
    // The types can't be deduced from arguments, so the cases name them in the call. Both take
    // over const from Object: a const object gives a const state.
    const auto with = [&]<class Kind, class State>() {
        using Record = std::conditional_t<std::is_const_v<Object>, const Kind, Kind>;
        using Own = std::conditional_t<std::is_const_v<Object>, const State, State>;
        // Down to the full class first, then up to its state, which is another base of it. Nothing
        // checks the first cast: the kind must tell the true class.
        use(static_cast<Own&>(static_cast<Record&>(object)));
        return true;
    };
    // Without a default, compilers can warn when a new kind has no case.
    switch (object.kind) {
    case ObjectKind::Gate:
        return with.template operator()<dmGate, dmGateState>();
    case ObjectKind::Station:
        return with.template operator()<dmStation, dmStationState>();
    case ObjectKind::Track:
        return with.template operator()<dmTrack, dmTrackState>();
    case ObjectKind::Port:
        return with.template operator()<dmPort, dmPortState>();
    case ObjectKind::Deposit:
        return with.template operator()<dmDeposit, dmDepositState>();
    case ObjectKind::Ship:
        return with.template operator()<dmShip, dmShipState>();
    case ObjectKind::DepositObject:
        return with.template operator()<dmDepositObject, dmDepositObjectState>();
    case ObjectKind::Perimeter:
        return with.template operator()<dmPerimeter, dmPerimeterState>();
    case ObjectKind::Domna:
        return with.template operator()<dmDomna, dmDomnaState>();
    case ObjectKind::SpaceMine:
        return with.template operator()<dmSpaceMine, dmSpaceMineState>();
    case ObjectKind::GroundMateriel:
        return with.template operator()<dmGroundMateriel, dmGroundMaterielState>();
    case ObjectKind::Ball:
        return with.template operator()<dmBall, dmBallState>();
    case ObjectKind::FootballField:
        return with.template operator()<dmFootballField, dmFootballFieldState>();
    case ObjectKind::Unknown:
    case ObjectKind::LandscapeObject:
    case ObjectKind::SmokingObject:
        break;
    }
    return false;
}
