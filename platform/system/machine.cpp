/*
 * Answers questions about the machine, the desktop, the documents folder and the clipboard. The
 * machine's facts are measured once and then shared through a reference, so a change by one caller
 * is seen by the others. The desktop and the folder are looked up anew at each call, from the
 * environment and the user's settings. The clipboard needs the screen started and converts its
 * text on the way.
 */
#include "platform/system.h"

#include "platform/files.h"
#include "platform/system/events.h"

#include <cstdlib>
#include <cstring>
#include <SDL.h>
#include <sys/statvfs.h>
#include <unistd.h>
#if defined(__x86_64__)
#include <x86intrin.h>
#endif

namespace {

int MeasureMegahertz() {
#if defined(__x86_64__)
    // The counter runs at the processor's nominal clock, also while that saves power.
    double start = ClockSeconds(), now = start;
    std::uint64_t first = __rdtsc();
    // Stays busy for 20 ms, since a longer span makes the ends matter less. 60 million ticks in
    // 0.02 s give 3000 MHz.
    while (now - start < 0.02)
        now = ClockSeconds();
    return static_cast<int>(static_cast<double>(__rdtsc() - first) / (now - start) / 1e6);
#else
    return 1000; // no processor that runs this program is slower
#endif
}

MachineFacts Measure() {
    MachineFacts facts;
    facts.processorMegahertz = MeasureMegahertz();
    const long pages = sysconf(_SC_PHYS_PAGES), pageSize = sysconf(_SC_PAGESIZE);
    if (pages > 0 && pageSize > 0)
        facts.physicalMemory = static_cast<std::uint64_t>(pages) * static_cast<std::uint64_t>(pageSize);
    struct statvfs disk;
    // A failed question leaves the default, which counts as plenty.
    if (statvfs(".", &disk) == 0)
        facts.freeDiskSpace = static_cast<std::uint64_t>(disk.f_bavail) * disk.f_frsize;
    return facts;
}

bool IsSet(const char* variable) {
    const char* value = std::getenv(variable);
    // A variable that is set but empty counts as not set.
    return value && *value;
}

// The folder that the desktop's settings name, which differs by language.
std::string DocumentsFromSettings(const std::string& home) {
    std::string settings = IsSet("XDG_CONFIG_HOME") ? std::getenv("XDG_CONFIG_HOME") : home + "/.config";
    File file(settings + "/user-dirs.dirs", "rt");
    const std::string key = "XDG_DOCUMENTS_DIR=\"";
    for (std::string line; file.ReadLine(line);) {
        if (!line.starts_with(key))
            continue;
        // Without a closing quote the length is still huge, and substr takes the rest of the line.
        std::string folder = line.substr(key.size(), line.find('"', key.size()) - key.size());
        // With a home of /home/me, "$HOME/Texts" becomes /home/me/Texts.
        if (folder.starts_with("$HOME"))
            folder = home + folder.substr(5);
        // The root folder keeps its only slash.
        while (folder.size() > 1 && folder.back() == '/')
            folder.pop_back();
        return folder;
    }
    return home + "/Documents";
}

} // namespace

MachineFacts& Machine() {
    static MachineFacts facts = Measure();
    return facts;
}

bool HasDesktop() {
    const char* driver = std::getenv("SDL_VIDEODRIVER");
    if (driver && (!std::strcmp(driver, "offscreen") || !std::strcmp(driver, "dummy")))
        return false;
    return !IsSet("TARN_UNATTENDED") && (IsSet("DISPLAY") || IsSet("WAYLAND_DISPLAY"));
}

std::string DocumentsFolder() {
    std::string home = IsSet("HOME") ? std::getenv("HOME") : FullPath(".");
    std::string documents = DocumentsFromSettings(home);
    // The settings may name a folder that doesn't exist; the home folder takes its place.
    return FolderExists(documents) ? documents : home;
}

std::string ClipboardText() {
    if (!StartVideo())
        return {};
    char* utf8 = SDL_GetClipboardText();
    std::string text = TextFromUtf8(utf8 ? utf8 : "");
    SDL_free(utf8);
    return text;
}

bool SetClipboardText(const std::string& text) {
    return StartVideo() && SDL_SetClipboardText(TextToUtf8(text).c_str()) == 0;
}
