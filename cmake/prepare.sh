# Shared by ./run and ./test: installs what is missing and builds. Sourced from the repository's folder.

say() { printf '%s\n' "tarn: $*"; }
fail() { say "$*" >&2; exit 1; }

install_packages() {
    local wanted missing=() package as_root=()
    wanted=$(grep -v '^#' cmake/packages.txt)
    for package in $wanted; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    command -v apt-get >/dev/null ||
        fail "these packages are missing and there is no apt-get to install them: ${missing[*]}"
    if [ "$(id -u)" -ne 0 ]; then
        command -v sudo >/dev/null || fail "install these packages as root, then try again: ${missing[*]}"
        as_root=(sudo)
    fi
    say "installing ${missing[*]}"
    # A package list that cannot be refreshed may still do.
    "${as_root[@]}" apt-get update -qq || say "the package list could not be refreshed, trying the old one"
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
        "${missing[@]}" >/dev/null || fail "the packages could not be installed: see the messages above"
}

# build_tree FOLDER [CMAKE OPTIONS...]: ./run and ./test in two terminals wait for each other here
build_tree() {
    local folder=$1 log=$1/build.log
    shift
    mkdir -p "$folder"
    say "building in $folder/ (a first build takes some minutes)"
    {
        flock 9
        install_packages
        if ! { cmake -S . -B "$folder" -G Ninja "$@" && cmake --build "$folder"; } >"$log" 2>&1; then
            grep -nE 'error|FAILED|CMake Error|No space left' "$log" | head -n 20 >&2
            fail "the build failed: $log has everything it said"
        fi
    } 9>"$folder/build.lock"
}
