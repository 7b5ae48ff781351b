/*
 * Turns the room's eye, look, lights and animations into the text of a script table, and takes
 * them back from one. WriteRoomData and ReadRoomData must agree on the keys; for the plain numbers
 * VisitNumbers names them once for both ways. Reading changes an existing room in place, so what
 * the table doesn't replace stays as the room had it. ReadLight and WriteLight serve both the
 * room's own lights and the pairs that belong to characters.
 */
#include "engine/script/storage.h"
#include "interiors/room.h"
#include "world/read_values.h"

// What a saved game keeps of the room in which the player is.

namespace {

// ---- Lights

void ReadLight(const N5cHandle& table, D3DLIGHT9& light) {
    // Any type other than 'point' and 'spot' ends up as a directional light.
    const N5String type = FindMember(table, "type").GetString();
    light.Type = type == "point" ? D3DLIGHT_POINT : type == "spot" ? D3DLIGHT_SPOT : D3DLIGHT_DIRECTIONAL;
    N5mVector place{light.Position.x, light.Position.y, light.Position.z},
        direction{light.Direction.x, light.Direction.y, light.Direction.z},
        colour{light.Diffuse.r, light.Diffuse.g, light.Diffuse.b};
    // A place means nothing to a directional light, nor a direction to a point light. What isn't
    // read here is written back below with its former value.
    if (light.Type != D3DLIGHT_DIRECTIONAL)
        ReadOptional(table, "position", place);
    if (light.Type != D3DLIGHT_POINT)
        ReadOptional(table, "direction", direction);
    ReadOptional(table, "diffuse", colour);
    light.Position = {place.x, place.y, place.z};
    light.Direction = {direction.x, direction.y, direction.z};
    // The saved colour has three parts, so alpha stays what the light already had.
    light.Diffuse = {colour.x, colour.y, colour.z, light.Diffuse.a};
}

// Leaves out what the type doesn't use: a point light gets a position, a directional one a
// direction, a spot both.
void WriteLight(Storage& storage, const D3DLIGHT9& light) {
    const bool isPoint = light.Type == D3DLIGHT_POINT, isSpot = light.Type == D3DLIGHT_SPOT;
    storage.WriteText("{ 'type' => ").WriteText(isPoint ? "'point'" : isSpot ? "'spot'" : "'directional'");
    const auto write = [&](const char* key, float x, float y, float z) {
        storage.WriteText(", '").WriteText(key).WriteText("' => ").WriteVector({x, y, z});
    };
    if (!isPoint)
        write("direction", light.Direction.x, light.Direction.y, light.Direction.z);
    if (isPoint || isSpot)
        write("position", light.Position.x, light.Position.y, light.Position.z);
    write("diffuse", light.Diffuse.r, light.Diffuse.g, light.Diffuse.b);
    storage.WriteText("}");
}

// ---- Numbers and vectors, by their names

template <class Room, class Visitor>
void VisitNumbers(Room& room, Visitor visit) {
    // Room is const when writing, so the visitor then gets numbers it can only copy; when reading
    // it may change them. A number added here is both saved and restored.
    visit("FOV", room.camera.fov);
    visit("FocusDistance", room.look.focusDistance);
    visit("FocusDepth", room.look.focusDepth);
    visit("gamma", room.look.gamma);
    visit("bloomKernelSize", room.look.bloomKernelSize);
    visit("bloomStrength", room.look.bloomStrength);
}

} // namespace

void InteriorRoom::ReadRoomData(const N5cHandle& data) {
    ReadOptional(data, "Eye", camera.eye);
    // Read into a copy, since the camera gives out its angles as const and takes new ones through
    // SetRotation.
    N5mVector rotation = camera.GetRotation();
    ReadOptional(data, "Rotation", rotation);
    camera.SetRotation(rotation);
    // BackEye alone decides whether there is a way back; without it camera.left keeps what it
    // held.
    if (RoomCamera::Place back; ReadOptional(data, "BackEye", back.eye)) {
        ReadOptional(data, "BackRotation", back.rotation);
        camera.left = back;
    }
    VisitNumbers(*this, [&](const char* key, float& number) { ReadOptional(data, key, number); });
    // WriteRoomData leaves this key out for a room without focus, so the flag is set from the
    // lookup each time.
    look.isFocused = FindMember(data, "IsFocused").GetNumber() != 0;
    ReadOptional(data, "LightsAmbient", lights.ambient);
    // Must follow VisitNumbers, which has just read look.gamma.
    ApplyGamma();

    std::size_t next = 0;
    ReadElements(FindMember(data, "Lights"), [&](const N5cHandle& light, const N5cHandle&) {
        // Lights fill the slots in order. A longer list is cut off at the size of the array; a
        // shorter one leaves the later slots as they were.
        if (next < std::size(lights.lights))
            ReadLight(light, lights.lights[next++]);
    });
    ReadElements(FindMember(data, "Animations"), [&](const N5cHandle& element, const N5cHandle&) {
        if (element.Count() > 1)
            animations.Play(element.ValueAt(0).GetString(), element.ValueAt(1).GetString());
    });
    ReadElements(FindMember(data, "CharacterLights"), [&](const N5cHandle& element, const N5cHandle&) {
        // Each element is added to whatever the list already holds.
        RoomLights::CharacterLight& light = lights.characterLights.emplace_back();
        ReadOptional(element, "Position", light.position);
        ReadLight(FindMember(element, "Light0"), light.Light0);
        ReadLight(FindMember(element, "Light1"), light.Light1);
    });
}

void InteriorRoom::WriteRoomData(Storage& storage) const {
    const auto vector = [&](const char* key, const N5mVector& value) {
        storage.WriteText("'").WriteText(key).WriteText("' => ").WriteVector(value).WriteText(", ");
    };
    vector("Eye", camera.eye);
    vector("Rotation", camera.GetRotation());
    if (camera.left) {
        vector("BackEye", camera.left->eye);
        vector("BackRotation", camera.left->rotation);
    }
    VisitNumbers(*this, [&](const char* key, float number) {
        storage.WriteText("'").WriteText(key).WriteText("' => ").WriteFloat(number).WriteText(", ");
    });
    if (look.isFocused)
        storage.WriteText("'IsFocused' => 1, ");
    vector("LightsAmbient", lights.ambient);

    const char* separator = "";
    storage.WriteText("'Lights' => {");
    for (const D3DLIGHT9& light : lights.lights) {
        // exchange yields the separator for this turn and sets the one for the next: empty first,
        // a comma from then on.
        storage.WriteText(std::exchange(separator, ", "));
        WriteLight(storage, light);
    }
    // Reset for the character lights further down, which share the variable.
    separator = "";
    storage.WriteText("}, 'Animations' => {");
    animations.Write(storage);
    storage.WriteText("}, 'Film' => {");
    film.Write(storage);
    storage.WriteText("}, 'CharacterLights' => {");
    for (const RoomLights::CharacterLight& light : lights.characterLights) {
        storage.WriteText(std::exchange(separator, ", "))
            .WriteText("{ 'Position' => ")
            .WriteVector(light.position);
        storage.WriteText(", 'Light0' => ");
        WriteLight(storage, light.Light0);
        storage.WriteText(", 'Light1' => ");
        WriteLight(storage, light.Light1);
        storage.WriteText("}");
    }
    storage.WriteText("}");
}
