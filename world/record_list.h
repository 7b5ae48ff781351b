#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

// An owned list of records that others point at: a record stays where it is while the list changes. Walks
// that call game code go by index.
template <class T>
class RecordList {
public:
    RecordList() = default;
    RecordList(RecordList&&) noexcept = default;
    RecordList& operator=(RecordList&&) noexcept = default;

    // A copy has records of its own.
    RecordList(const RecordList& other) { Append(other); }
    RecordList& operator=(const RecordList& other) {
        if (this != &other) {
            Clear();
            Append(other);
        }
        return *this;
    }

    T& Add(std::unique_ptr<T> record) { return *records.emplace_back(std::move(record)); }
    T& Add() { return Add(std::make_unique<T>()); }
    T& Add(T record) { return Add(std::make_unique<T>(std::move(record))); }

    // The record is the caller's from now on.
    std::unique_ptr<T> RemoveAt(std::uint32_t index) {
        std::unique_ptr<T> record = std::move(records[index]);
        records.erase(records.begin() + index);
        return record;
    }

    // The first one of that name, or null.
    T* Find(std::string_view name) const {
        for (T& record : *this)
            if (record.Name == name)
                return &record;
        return nullptr;
    }

    // Its last position, or -1.
    int IndexOf(const T* record) const {
        for (std::uint32_t i = Count(); i-- > 0;)
            if (records[i].get() == record)
                return static_cast<int>(i);
        return -1;
    }

    // The records go one by one, last one first: a destructor finds the list in order.
    void Clear() {
        while (!records.empty())
            RemoveAt(Count() - 1);
    }

    std::uint32_t Count() const { return static_cast<std::uint32_t>(records.size()); }
    bool IsEmpty() const { return records.empty(); }
    T& operator[](std::uint32_t index) const { return *records[index]; }

    struct Iterator {
        const std::unique_ptr<T>* at;
        T& operator*() const { return **at; }
        Iterator& operator++() {
            ++at;
            return *this;
        }
        bool operator!=(const Iterator& other) const { return at != other.at; }
    };
    Iterator begin() const { return {records.data()}; }
    Iterator end() const { return {records.data() + records.size()}; }

private:
    void Append(const RecordList& other) {
        for (const T& record : other)
            Add(T(record));
    }

    std::vector<std::unique_ptr<T>> records;
};
