/*
 * Shows people who are far away on a screen in the room. MonitorCamera draws them into a texture
 * of its own, seen from a camera in some model; Monitor puts this texture on a node of another
 * model. Monitor finds its two partners by name in Update and holds them weakly, so each of the
 * objects can go without the others. Both draw only in the pass with flags 0.
 */
#include "interiors/room_monitor.h"

#include "effects/kept_states.h"
#include "engine/render/device.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/render_targets.h"
#include "engine/render/scene_lights.h"
#include "interiors/room.h"
#include "interiors/screen_surface.h"
#include "people/character.h"
#include "platform/clock.h"
#include "platform/graphics/held.h"
#include "world/read_values.h"

#include <optional>

namespace {

class MonitorCamera final : public RoomObject {
public:
    MonitorCamera(InteriorRoom& room, const N5String& name, const N5cHandle& description)
        : RoomObject(room, name)
        , target(AcquireRenderTargets(Size, Size, TextureA8R8G8B8, 1, 0)) {
        const auto* const carrier = dynamic_cast<const ModelObject*>(
            room.objects.Find(FindMember(description, "CameraObjectName").GetString()));
        // The view is copied, once: the model must be in the room before this object, and later
        // changes of its camera don't arrive here. Without model or view eye stays empty and Draw
        // does nothing.
        if (const N5tView* view =
                carrier ? carrier->scene.FindView(FindMember(description, "CameraName").GetString().CharPtr())
                        : nullptr)
            eye = *view;
        // Direct3D needs a depth surface at least as large as the target, with the same
        // multisampling, hence the same Size and none.
        IDirect3DSurface9* made = nullptr;
        DevGetDevice()->CreateDepthStencilSurface(Size, Size, D3DFMT_D24S8, D3DMULTISAMPLE_NONE, 0, 0, &made,
                                                  nullptr);
        depth = graphics::Held<IDirect3DSurface9>::Adopt(made);
    }
    ~MonitorCamera() override {
        if (target)
            ReleaseRenderTargets(target);
    }

    IDirect3DTexture9* GetPicture() const { return target ? target->Own(0) : nullptr; }

    void Draw(DWORD flags, DrawExtra) override {
        if (flags != 0 || !target || !eye)
            return;
        // Stands before the test of the time, so it also happens in frames that keep the old
        // picture.
        room.people.WatchThoseFarAway();
        const double now = ClockSeconds();
        // After a picture at 10.00 a call at 10.03 returns and one at 10.06 draws again.
        if (now - drawn < PictureTime)
            return;
        drawn = now;
        const KeptStates states;
        const RenderTargetScope scope(*GetPicture());
        DevGetDevice()->SetDepthStencilSurface(depth.Get()); // the room is half drawn on the other one
        const auto& [fov, aspect, nearPlane, farPlane] = eye->parameters;
        N5mMatrix projection;
        // Clears whatever is bound, so target and depth surface must be set by now; otherwise the
        // half drawn room would be lost.
        DevClear(ClearTarget | ClearDepth, DevMakeColor(0, 0, 0, 255));
        DevSetTransform(TransformView, eye->camera);
        DevSetTransform(TransformProjection,
                        N5mMatrix::PerspectiveFov(projection, fov, aspect, nearPlane, farPlane), 1);
        DevSetDepthTest(1);
        constexpr float shown = 0.6f; // metres of somebody who looks into the camera
        // 0.6 metres over 512 pixels are about 1.2 millimetres for each. The object has to live
        // until the people are drawn.
        const PixelScope pixels(shown / Size);
        room.people.DrawThoseFarAway();
    }

private:
    static constexpr UINT Size = 512;
    static constexpr double PictureTime = 1 / 20.0; // seconds that one is shown: people move slowly

    RenderTargetSet* const target;
    graphics::Held<IDirect3DSurface9> depth;
    std::optional<N5tView> eye;
    double drawn = 0;
};

// Keeps only names at first and looks for what is missing in every Update, so a partner that comes
// late or is replaced is found too.
class Monitor final : public RoomObject {
public:
    Monitor(InteriorRoom& room, const N5String& name, const N5cHandle& description)
        : RoomObject(room, name)
        , cameraName(FindMember(description, "ObjectRender").GetString())
        , receiverName(FindMember(description, "ReceiverObjectName").GetString())
        , nodeName(FindMember(description, "ReceiverName").GetString()) {}

    // Both may be described after this one.
    void Update() override {
        if (!receiver)
            if (auto* const model = dynamic_cast<ModelObject*>(room.objects.Find(receiverName))) {
                receiver = model;
                // Built together with receiver, so Draw can rely on it whenever receiver is set. A
                // new receiver replaces the surface that belonged to the old scene.
                surface.emplace(model->scene, nodeName);
            }
        if (!camera)
            camera = dynamic_cast<MonitorCamera*>(room.objects.Find(cameraName));
    }
    void Draw(DWORD flags, DrawExtra) override {
        if (flags == 0 && receiver && camera)
            surface->Draw(camera.Get()->GetPicture(), {}, receiver.Get()->GetPlace());
    }

private:
    const N5String cameraName, receiverName, nodeName;
    WeakReference<ModelObject> receiver;
    WeakReference<MonitorCamera> camera;
    std::optional<ScreenSurface> surface;
};

} // namespace

// The description is read only while the object is made; what is needed later is copied out of it.
std::unique_ptr<RoomObject> MakeRoomMonitorCamera(InteriorRoom& room, const N5String& name,
                                                  const N5String& variable) {
    return std::make_unique<MonitorCamera>(room, name, FindRoomVariable(room, variable));
}

std::unique_ptr<RoomObject> MakeRoomMonitor(InteriorRoom& room, const N5String& name,
                                            const N5String& variable) {
    return std::make_unique<Monitor>(room, name, FindRoomVariable(room, variable));
}
