# Sourced by the commands: goes to the project's folder, installs what is missing, and builds.
cd "$(dirname "${BASH_SOURCE[0]}")/.." || exit 1
export CCACHE_MAXSIZE=${CCACHE_MAXSIZE:-10G}

say() { printf '%s\n' "$*" >&2; }

install_packages() {
    local missing=() package
    while read -r package; do
        [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done < tools/packages.txt
    [ ${#missing[@]} -eq 0 ] && return
    local root=()
    [ "$(id -u)" -eq 0 ] || root=(sudo)
    say "Installing ${missing[*]}"
    { "${root[@]}" apt-get update -q && "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -yq --no-install-recommends "${missing[@]}"; } >&2 ||
        { say "These packages are needed and could not be installed."; exit 1; }
}

# build PRESET [TARGET…]: quiet when all goes well.
build() {
    local preset=$1 log="build/$1.log" target=() name
    shift
    for name in "$@"; do target+=(--target "$name"); done
    mkdir -p build
    say "Building ($preset)…"
    { cmake --preset "$preset" && cmake --build --preset "$preset" "${target[@]}"; } > "$log" 2>&1 ||
        { grep -E -A4 'error|FAILED|undefined' "$log" | head -60 >&2; say "The build failed; $log has it all."; exit 1; }
}

install_packages
