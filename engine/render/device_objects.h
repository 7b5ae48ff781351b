#pragma once

#include <vector>

// Classes with render targets or other things of the device's own memory derive from it: these go before a
// reset of the device and come back after it. Main thread only.
class DeviceObjects {
public:
    virtual void ReleaseDeviceObjects() = 0;
    virtual void RestoreDeviceObjects() = 0;

    DeviceObjects(const DeviceObjects&) = delete;
    DeviceObjects& operator=(const DeviceObjects&) = delete;

protected:
    DeviceObjects() { all.push_back(this); }
    ~DeviceObjects() { std::erase(all, this); }

private:
    friend void ReleaseAllDeviceObjects();
    friend void RestoreAllDeviceObjects();
    static inline std::vector<DeviceObjects*> all; // in the order in which they were made
};

inline void ReleaseAllDeviceObjects() {
    for (DeviceObjects* objects : DeviceObjects::all)
        objects->ReleaseDeviceObjects();
}
inline void RestoreAllDeviceObjects() {
    for (DeviceObjects* objects : DeviceObjects::all)
        objects->RestoreDeviceObjects();
}
