#pragma once

#include "engine/script/vectors.h"
#include "world/read_values.h"

#include <algorithm>
#include <type_traits>
#include <vector>

class ObjectRefEx;
struct AdvPoint;
class dmLocationObject;

// What a task keeps in its ship's record: scripts give tasks by it, and saved games go on with them. A task
// describes it once, for both ways:
//
//     void Describe(TaskRecord& record) override {
//         TaskFlyTo::Describe(record);
//         record("Radius", radius);
//     }
//
// What the record doesn't say stays as the task has it.
class TaskRecord {
public:
    enum Way { Read, Write };
    TaskRecord(Way way, const dmLocationObject& ship, const N5cHandle& parameters)
        : parameters(parameters)
        , way(way)
        , ship(ship) {}

    bool IsRead() const { return way == Read; }

    template <class T>
    requires requires(const N5cHandle& from, T& value) { TakeValue(from, value); }
    void operator()(const char* key, T& value) {
        if (IsRead())
            ReadOptional(parameters, key, value);
        else
            Put(key, value);
    }
    // Left out while it is what is usual.
    template <class T>
    void Rare(const char* key, T& value, const std::type_identity_t<T>& usual = {}) {
        if (IsRead() || !(value == usual))
            (*this)(key, value);
    }
    // A number that is kept within these bounds, whoever wrote it.
    template <class Number>
    void Within(const char* key, Number& value, double least, double most) {
        double number = static_cast<double>(value);
        (*this)(key, number);
        value = static_cast<Number>(std::clamp(number, least, most));
    }
    // Objects of the ship's location, by their names.
    void operator()(const char* key, ObjectRefEx& object);
    void operator()(const char* key, std::vector<ObjectRefEx>& objects);
    void operator()(const char* key, std::vector<AdvPoint>& points);

    const N5cHandle parameters;

private:
    ObjectRefEx FindObject(const N5cHandle& name) const;
    template <class T>
    void Put(const char* key, const T& value) {
        parameters.Member(key).Set(value);
    }
    void Put(const char* key, const N5mVector& value) { Put(key, Widen(value)); }
    void Put(const char* key, const TVector<double>& value) {
        parameters.Member(key).Set(N5cHandle::New<N5cVector>(value));
    }

    const Way way;
    const dmLocationObject& ship;
};
