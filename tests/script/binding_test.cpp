/*
 * Gives scripts a native Camera through a table of members and checks what they may read, write
 * and call, and how refusals are worded. The bound object holds a weak reference, so scripts may
 * outlive the camera and then get an error. The second test runs a file, because its warning names
 * the file and line.
 */
#include "engine/script/live_members.h"
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/system.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

struct Camera : WeakTarget {
    TVector<double> position{1, 2, 3};
    double fov = 60;
    bool moving = false;
    std::string played;
};

// What an entry leaves out is refused: moving has no read, so reading it is an invalid index
// operation; fov has no write, so setting it is an invalid assignment. play has just a call, yet a
// script may keep it in a variable.
constexpr ScriptMember<WeakReference<Camera>> CameraMembers[] = {
    {.name = "position",
     .read = ReadLive<[](Camera& camera) { return N5cHandle::New<N5cVector>(camera.position); }>,
     .write = WriteLive<[](Camera& camera, const N5cHandle& value) {
         // Null for a value that is no vector; the false returned then makes camera.position = 5
         // an invalid assignment.
         const N5cVector* const vector = GetScriptVector(value);
         if (vector)
             camera.position = vector->vector;
         return vector != nullptr;
     }>,
     .hasParts = true},
    {.name = "fov", .read = ReadLive<[](Camera& camera) { return ScriptNumber(camera.fov); }>},
    {.name = "moving",
     .write =
         WriteLive<[](Camera& camera, const N5cHandle& value) { camera.moving = value.GetNumber() != 0; }>},
    {.name = "play", .call = CallLive<[](Camera& camera, const CallArguments& arguments) {
                         // play('a', 2) adds a@2, and play('b') adds b@0, as a missing number
                         // counts as 0. A missing text is an error.
                         camera.played += std::string(arguments.NeedText(0, "camera.play")) + "@" +
                                          std::to_string(arguments.Integer(1));
                         return N5cHandle();
                     }>},
};

// The message of the script's error; empty when there was none.
std::string ErrorOf(N5cVM& vm, const char* script) {
    try {
        vm.RunString(script);
        return {};
    } catch (const N5cException& error) {
        return std::string(error.message);
    }
}

} // namespace

TEST(Binding, ScriptsUseANativeObjectByItsMembers) {
    const MessageBoxHook before = SetMessageBoxHook([](const auto&, const auto&, auto) { return int(IDOK); });
    N5cVM vm;
    RegisterStdlib(vm);
    RegisterVectorsLibrary(vm);
    auto camera = std::make_unique<Camera>();
    vm.Variable("camera").Set(N5cHandle::New<N5cBoundObject<WeakReference<Camera>>>(
        WeakReference<Camera>(camera.get()), CameraMembers));

    // x becomes 60 + 3 = 63 in the native vector while y keeps its 2. The text '1' counts as the
    // number 1, so moving is set.
    EXPECT_EQ(ErrorOf(vm, "camera.position.x = camera.fov + camera.position.z; camera.moving = '1';"
                          "camera.play('a', 2); camera.play('b');"),
              "");
    EXPECT_EQ(camera->position.x, 63);
    EXPECT_EQ(camera->position.y, 2);
    EXPECT_TRUE(camera->moving);
    EXPECT_EQ(camera->played, "a@2b@0");

    const std::pair<const char*, const char*> refused[] = {
        {"camera.Fov;", "invalid index operation"},
        {"camera.moving;", "invalid index operation"},
        {"camera.fov = 5;", "invalid assignment"},
        {"camera.play = 5;", "invalid assignment"},
        {"camera.position = 5;", "invalid assignment"},
        {"camera.position.w = 5;", "invalid index operation"},
        {"camera.play();", "invalid parameter #1 type for camera.play (class N5String expected)"},
    };
    for (const auto& [script, message] : refused)
        EXPECT_EQ(ErrorOf(vm, script), message) << script;

    // The variable keeps the bound function beyond the camera's life; calling it after the reset
    // has to fail under the variable's name.
    EXPECT_EQ(ErrorOf(vm, "play = camera.play;"), "");
    camera.reset();
    EXPECT_EQ(ErrorOf(vm, "camera.fov;"), "invalid index operation");
    EXPECT_EQ(ErrorOf(vm, "play('c');"), "invalid function call: play");
    SetMessageBoxHook(before);
}

// It would only be a variable that is gone behind the `with`.
TEST(Binding, NamesAMisspelledMember) {
    N5cVM vm;
    RegisterStdlib(vm);
    Camera camera;
    vm.Variable("camera").Set(
        N5cHandle::New<N5cBoundObject<WeakReference<Camera>>>(WeakReference<Camera>(&camera), CameraMembers));
    // Only mooving is to be reported: step is read after it is set, and spare and sped are let
    // through. roll runs twice, yet the log may hold one line.
    WriteWholeFile("dolly.n5c", "function help() { spare = 1; }\n"
                                "function roll() {\n"
                                "    with (camera) { step = 2; moving = step; help(); }\n"
                                "    with (camera) { mooving = 1; }\n"
                                "    with ({ 'speed' => 1 }) { sped = 2; }\n"
                                "}\n"
                                "roll(); roll();\n");
    testing::internal::CaptureStderr();
    vm.RunFile("dolly.n5c");
    const std::string log = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(
        log.ends_with("dolly.n5c (4): nothing reads 'mooving', and it is no member of what 'with' has\n"))
        << log;
    EXPECT_EQ(std::ranges::count(log, '\n'), 1) << log;
}
