#include "engine/script/auto_binding.h"
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"
#include "platform/system.h"

#include <gtest/gtest.h>

namespace {

struct Camera : WeakTarget {
    TVector<double> position{1, 2, 3};
    float fov = 60;
    bool moving = false;
    std::string played;

    TVector<double> GetPosition() const { return position; }
    void SetPosition(const TVector<double>& value) { position = value; }
    float GetFov() const { return fov; }
    void SetMoving(bool value) { moving = value; }
    void Play(N5String film, float speed) { played += std::string(film) + "@" + std::to_string(int(speed)); }
    void PlayOnce(N5String film) { played += std::string(film); }

    static const N5cAutoMemberTable<Camera>& ScriptMembers() {
        static const auto table =
            N5cAutoMemberTable<Camera>()
                .AddProperty<TVector<double>>("position", &Camera::GetPosition, &Camera::SetPosition)
                .AddProperty<float>("fov", &Camera::GetFov, nullptr)
                .AddProperty<bool>("moving", nullptr, &Camera::SetMoving)
                .AddFunction("play", &Camera::Play)
                .AddFunction("play", &Camera::PlayOnce);
        return table;
    }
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
    vm.Variable("camera").Set(Camera::ScriptMembers().Wrap(*camera));

    EXPECT_EQ(ErrorOf(vm, "camera.position.x = camera.fov + camera.position.z; camera.moving = '1';"
                          "camera.play('a', 2); camera.play('b');"),
              "");
    EXPECT_EQ(camera->position.x, 63);
    EXPECT_EQ(camera->position.y, 2);
    EXPECT_TRUE(camera->moving);
    EXPECT_EQ(camera->played, "a@2b");

    const std::pair<const char*, const char*> refused[] = {
        {"camera.Fov;", "invalid index operation"}, {"camera.moving;", "invalid index operation"},
        {"camera.fov = 5;", "invalid assignment"},  {"camera.play = 5;", "invalid assignment"},
        {"camera.play();", "unification failed"},   {"camera.play('a', {});", "unification failed"},
        {"camera.position = 5;", "unknown error"},  {"camera.position.w = 5;", "invalid index operation"},
    };
    for (const auto& [script, message] : refused)
        EXPECT_EQ(ErrorOf(vm, script), message) << script;

    EXPECT_EQ(ErrorOf(vm, "play = camera.play;"), "");
    camera.reset();
    EXPECT_EQ(ErrorOf(vm, "camera.fov;"), "invalid index operation");
    EXPECT_EQ(ErrorOf(vm, "play('c');"), "invalid function call: play");
    SetMessageBoxHook(before);
}
