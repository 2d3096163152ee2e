# Sourced by the commands: goes to the project's folder, installs what is missing, and builds.
cd "$(dirname "${BASH_SOURCE[0]}")/.." || exit 1
export ASAN_SYMBOLIZER_PATH=/usr/bin/llvm-symbolizer-19 UBSAN_OPTIONS=print_stacktrace=1

say() { printf '%s\n' "$*" >&2; }

install_packages() {
    local missing
    mapfile -t missing < <(dpkg-query -W -f '${db:Status-Status} ${Package}\n' | sed -n 's/^installed //p' |
        grep -vxFf - tools/packages.txt)
    [ ${#missing[@]} -eq 0 ] && return
    local root=()
    [ "$(id -u)" -eq 0 ] || root=(sudo)
    say "Installing ${missing[*]}"
    { "${root[@]}" apt-get update -q && "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -yq --no-install-recommends "${missing[@]}"; } >&2 ||
        { say "These packages are needed and could not be installed."; exit 1; }
}

# Tells every quarter of a minute how far the build with this log is, for as long as the process lives:
#   2:15  [412/1030] Building ShopPanel.cpp
show_progress() {
    local log=$1 process=$2 began=$SECONDS step
    until timeout 15 tail --pid="$process" -s 0.1 -f /dev/null; do
        step=$(sed -n '/^\[[0-9]*\/[0-9]*\]/ { s,CXX .*[ /],,; s,\.o$,,; h }; $ { x; p }' "$log")
        printf '%3d:%02d  %s\n' $(((SECONDS - began) / 60)) $(((SECONDS - began) % 60)) "${step:-Configuring}" >&2
    done
    return 0
}

# build PRESET [TARGET…]: quiet when all goes well.
build() {
    local preset=$1 log="build/$1.log" lock
    shift
    mkdir -p build
    exec {lock}> "build/$preset.lock"
    flock --nonblock "$lock" || { say "Waiting for the build that runs here already…"; flock "$lock"; }
    say "Building ($preset)…"
    {
        { [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset"; } && ninja -C "build/$preset" -k 8 "$@"
    } > "$log" 2>&1 &
    show_progress "$log" $!
    wait $! && { exec {lock}>&-; return; }
    grep -E -A4 'error|Error|undefined|duplicate symbol' "$log" | grep -v 'tools/compile \|^: && \|^cd \|^FAILED: .*content' | cut -c1-300 | head -100 >&2 || true
    say "The build failed; $log has it all."
    exit 1
}

# build_game TARGET…: the content, and these in the build that $game names. Side by side, where it is one build.
game=play
build_game() {
    [ "$game" != play ] || { build play content "$@"; return; }
    build play content
    build "$game" "$@"
}

install_packages
