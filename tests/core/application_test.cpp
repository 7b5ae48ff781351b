/*
 * Tests the order and lifetime of an application's tasks, and its clock. Each LoggingTask adds its
 * name to a shared string when it is updated, drawn or destroyed, so what happened in a frame can
 * be compared as one text. The tests declare that string before the application, so that it
 * outlives it.
 */
#include "engine/application/application.h"
#include "engine/core/matrix.h"
#include "engine/script/vm.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

// Writes its name into a log when it works and when it goes.
class LoggingTask : public N5aTask {
public:
    LoggingTask(std::string& log, const char* name, std::uint32_t priority, std::uint32_t renderMask = 0,
                std::function<void(LoggingTask&)> work = {})
        : N5aTask(name, priority, renderMask)
        , log(log)
        , work(std::move(work)) {}
    ~LoggingTask() override { log += "~" + Name() + " "; }

    void Update() override {
        log += Name() + " ";
        if (work)
            work(*this);
        // The task "kills" removes itself in its work; a list that destroyed it at once would make
        // this a write to freed memory.
        frameWord = 1; // it is still there, whatever it did
    }
    void Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t pass) override {
        log += Name() + std::to_string(pass) + " ";
    }

private:
    std::string& log;
    std::function<void(LoggingTask&)> work;
};

std::string Tick(N5aApplication& application, std::string& log) {
    log.clear();
    application.Tick(0);
    return log;
}

} // namespace

TEST(Application, TasksRunInTheOrderOfTheirPriorities) {
    std::string log;
    N5aApplication application;
    // The higher priority runs first, and equal ones run in the order they were added. A task is
    // drawn if its mask shares a bit with the given one: 0x11 and 16 both have bit 16, while 2
    // doesn't.
    application.AddTask(new LoggingTask(log, "first", 150, 0x11));
    application.AddTask(new LoggingTask(log, "top", 200, 2));
    application.AddTask(new LoggingTask(log, "second", 150, 16));
    EXPECT_EQ(Tick(application, log), "top first second ");

    log.clear();
    application.RenderTasks({}, {}, 7, 16);
    EXPECT_EQ(log, "first7 second7 ");
}

TEST(Application, TasksComeAndGoWhileTheListIsWalked) {
    std::string log;
    N5aApplication application;
    auto* leaving = new LoggingTask(log, "leaving", 1);
    auto* victim = new LoggingTask(log, "victim", 3);
    application.AddTask(leaving);
    application.AddTask(victim);
    application.AddTask(
        new LoggingTask(log, "ends", 5, 0, [](auto& task) { task.flags |= N5aTask::Deleting; }));
    // This runs before victim (3), late (2) and leaving (1). So victim goes without ever being
    // updated, late still gets its turn in the same frame, and leaving drops out. The task itself
    // is destroyed only after its Update has returned.
    application.AddTask(new LoggingTask(log, "kills", 4, 0, [=, &log](auto& task) {
        task.manager->RemoveTask(victim);
        task.manager->AddTask(new LoggingTask(log, "late", 2));
        task.manager->RemoveTask(&task);
        leaving->flags |= N5aTask::Leaving;
    }));
    EXPECT_EQ(Tick(application, log), "ends kills ~victim ~kills late ");
    // The Deleting flag, unlike RemoveTask, takes effect in the next frame.
    EXPECT_EQ(Tick(application, log), "~ends late ");
    log.clear();
    application.AddTask(
        new LoggingTask(log, "last", 9, 0, [](auto& task) { task.manager->DeleteAllTasks(); }));
    EXPECT_EQ(Tick(application, log), "last ~late ~last ");
    // Leaving took it off the list without destroying it, so DeleteAllTasks passed it by and the
    // test still owns it.
    delete leaving;
}

TEST(Application, TheClockLimitsWhatAFrameLasts) {
    N5aApplication application;
    FrameClock& clock = application.clock;
    // The first tick has none before it to measure from and counts as 0.001 s. The next, 5 s
    // later, is cut to 0.3 s, and a fixed step lasts 0.05 s whatever the real time. Together that
    // is 0.351 s.
    application.Tick(100);
    EXPECT_FLOAT_EQ(clock.frameTime, 0.001f);
    application.Tick(105);
    EXPECT_FLOAT_EQ(clock.frameTime, 0.3f);
    clock.fixedStepMode = true;
    application.Tick(105.001);
    EXPECT_FLOAT_EQ(clock.frameTime, 0.05f);
    EXPECT_NEAR(N5aGameTime(), 0.351, 1e-6);

    clock = FrameClock();
    // The first of these 21 ticks adds 0.001 s and the other twenty 0.1 s each.
    for (int i = 0; i <= 20; ++i)
        application.Tick(i * 0.1);
    EXPECT_NEAR(clock.gameTime, 2.001, 1e-6);
    EXPECT_NEAR(clock.framesPerSecond, 10, 0.01);
}
