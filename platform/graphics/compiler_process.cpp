/*
 * Answers shader compiler tasks, from files in the folder "ShaderCache" where possible and
 * otherwise from a child process. AskCompiler looks for a kept answer first, then puts the
 * question to the one CompilerProcess under a lock, and keeps the answer if the compiler was
 * content. The child is started at the first question that needs it and serves later ones too;
 * after a crash or a timeout it is stopped, and the next question starts a new one.
 */
#include "platform/graphics/compiler_process.h"

#include "platform/files.h"
#include "platform/files/replace.h"
#include "platform/graphics/text_hash.h"
#include "platform/shader_compiler/messages.h"

#include <cstring>
#include <ctime>
#include <limits>
#include <mutex>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

namespace graphics {

namespace {

using namespace compiler_messages;

// ---- The program

// It lies beside the game. Tests and tools find it where it was built.
std::string FindCompiler() {
    char own[4096];
    // readlink writes no terminating zero, so the length has to be used.
    const ssize_t length = readlink("/proc/self/exe", own, sizeof own);
    if (length > 0) {
        std::string beside(own, static_cast<std::size_t>(length));
        // Keeps the path up to and including the last slash: "/games/one/game" becomes
        // "/games/one/".
        beside.resize(beside.rfind('/') + 1);
        if (beside += "ShaderCompiler"; access(beside.c_str(), X_OK) == 0)
            return beside;
    }
    return SHADER_COMPILER;
}

class CompilerProcess {
public:
    ~CompilerProcess() { Stop(); }

    CompilerAnswer Ask(const CompilerTask& task) {
        CompilerAnswer answer;
        // A negative socket means that no child is running, either because none was needed yet or
        // because Stop ended it.
        if (socket < 0 && !Start()) {
            answer.result = CompilerAnswer::Result::Refused;
            answer.log = "ERROR: 0:0: the program ShaderCompiler is missing";
            return answer;
        }
        const auto kind = static_cast<std::uint8_t>(task.kind);
        std::uint8_t refused = 0;
        // The order is fixed by the other end: kind, entry and source go out; the refusal byte,
        // the log and the output come back.
        const bool sent =
            Send(socket, &kind, 1) && SendText(socket, task.entry) && SendText(socket, task.source);
        if (sent && !Wait()) {
            // The child must go, or its late answer would be read as the answer to the next
            // question.
            Stop();
            answer.result = CompilerAnswer::Result::Refused;
            answer.log = "ERROR: 0:0: the compiler finds no end";
        } else if (sent && Receive(socket, &refused, 1) && ReceiveText(socket, answer.log) &&
                   ReceiveText(socket, answer.output)) {
            answer.result = refused ? CompilerAnswer::Result::Refused : CompilerAnswer::Result::Done;
        } else {
            // The connection broke. The result keeps its first value, Crashed.
            Stop();
        }
        return answer;
    }

private:
    bool Start() {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
            return false;
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        // The child finds its end of the connection as standard input. The copy made by dup2
        // survives the exec, while the two original descriptors are closed by SOCK_CLOEXEC.
        posix_spawn_file_actions_adddup2(&actions, ends[1], STDIN_FILENO);
        const std::string program = FindCompiler();
        char* const arguments[] = {const_cast<char*>(program.c_str()), nullptr};
        const bool started =
            posix_spawn(&process, program.c_str(), &actions, nullptr, arguments, environ) == 0;
        posix_spawn_file_actions_destroy(&actions);
        // If the game kept this end open, it would not see the connection close when the child
        // dies.
        close(ends[1]);
        if (!started) {
            close(ends[0]);
            return false;
        }
        socket = ends[0];
        return true;
    }

    // Some faults keep the compiler busy for ever. Its own time counts: the machine may be busy with others.
    bool Wait() const {
        constexpr double longest = 60; // seconds
        constexpr int between = 1000;  // milliseconds
        pollfd ready = {socket, POLLIN, 0};
        // Each second without an answer, the processor time used since the start of the wait is
        // checked. The comparison is negated so that NaN, from a child whose clock can't be read,
        // ends the wait as well. A closed connection also wakes poll; the reading in Ask then
        // fails.
        for (const double begin = GetTimeUsed(); poll(&ready, 1, between) <= 0;)
            if (!(GetTimeUsed() - begin < longest))
                return false;
        return true;
    }

    double GetTimeUsed() const { // seconds of a processor, not a number when the program is gone
        clockid_t clock;
        timespec used;
        if (clock_getcpuclockid(process, &clock) != 0 || clock_gettime(clock, &used) != 0)
            return std::numeric_limits<double>::quiet_NaN();
        return static_cast<double>(used.tv_sec) + 1e-9 * static_cast<double>(used.tv_nsec);
    }

    void Stop() {
        if (socket < 0)
            return;
        // Does nothing without a child. waitpid after the kill collects the dead process, which
        // would otherwise stay as a zombie.
        close(socket);
        socket = -1;
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }

    int socket = -1;
    pid_t process = 0;
};

// ---- The answers of earlier days. Each file begins with its question, in case two have the same name, and
// with a checksum of the answer: a damaged one is asked for again.

constexpr std::string_view Version = "3 ";

// Everything that decides the answer is in this text: compiling a vertex shader "main" begins with
// "3 1main" and a line break. A new Version makes all older files miss.
std::string DescribeTask(const CompilerTask& task) {
    std::string text(Version);
    text += static_cast<char>('0' + static_cast<int>(task.kind));
    text.append(task.entry).append("\n").append(task.source);
    return text;
}

std::string GetCacheFile(const std::string& question) {
    char name[32];
    // 12 characters of folder, 16 digits and the zero make 29, which fits the 32.
    std::snprintf(name, sizeof name, "ShaderCache/%016llx",
                  static_cast<unsigned long long>(HashText(question)));
    return name;
}

// A file holds the question, 8 bytes of checksum and the output. The size check keeps the memcpy
// inside the data.
bool FindAnswer(const std::string& file, const std::string& question, CompilerAnswer& answer) {
    const std::optional<std::string> kept = ReadWholeFile(file);
    if (!kept || !kept->starts_with(question) || kept->size() < question.size() + sizeof(std::uint64_t))
        return false;
    std::uint64_t checksum = 0;
    std::memcpy(&checksum, kept->data() + question.size(), sizeof checksum);
    const std::string output = kept->substr(question.size() + sizeof checksum);
    if (checksum != HashText(output))
        return false;
    // The log is not kept, so an answer from a file has an empty one.
    answer.result = CompilerAnswer::Result::Done;
    answer.output = output;
    return true;
}

// Without a place to keep it, it is asked for again next time.
void KeepAnswer(const std::string& file, std::string question, const CompilerAnswer& answer) {
    const std::uint64_t checksum = HashText(answer.output);
    question.append(reinterpret_cast<const char*>(&checksum), sizeof checksum).append(answer.output);
    CreateFolder("ShaderCache");
    ReplaceFile(ResolvePath(file), question, false);
}

} // namespace

std::vector<std::uint32_t> CompilerAnswer::Words() const {
    // Bytes beyond the last full word are dropped: 10 bytes give 2 words.
    std::vector<std::uint32_t> words(output.size() / sizeof(std::uint32_t));
    if (!words.empty())
        std::memcpy(words.data(), output.data(), words.size() * sizeof(std::uint32_t));
    return words;
}

CompilerAnswer AskCompiler(const CompilerTask& task) {
    // One child serves all threads, and its questions and answers must not mix. Reading and
    // writing the files stays outside the lock, so kept answers don't wait for a compilation. Two
    // threads with the same new question may both have it compiled.
    static std::mutex lock;
    static CompilerProcess process;
    const std::string question = DescribeTask(task), file = GetCacheFile(question);
    CompilerAnswer answer;
    if (FindAnswer(file, question, answer))
        return answer;
    {
        const std::lock_guard guard(lock);
        answer = process.Ask(task);
    }
    // Refused and crashed tasks are not kept and go to the compiler again next time.
    if (answer.result == CompilerAnswer::Result::Done)
        KeepAnswer(file, question, answer);
    return answer;
}

} // namespace graphics
