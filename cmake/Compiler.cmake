# One set of compiler rules for everything we write. The compiler is Clang, as on the phones: GCC 12 destroys
# temporaries inside co_await expressions twice.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

option(SANITIZE "Check addresses and undefined behaviour at run time" OFF)

# No contraction and no fast-math: the same seed must give the same board on every processor.
# DESCRIBE cannot know whether it overrides; the library itself uses what it calls deprecated.
add_compile_options(-Wall -Wextra -Wnon-virtual-dtor -Woverloaded-virtual -Wno-inconsistent-missing-override
    -Wno-deprecated-declarations -Werror
    -ffp-contract=off)
# Options are structs with defaults: a call names only what it changes.
add_compile_options(-Wno-missing-field-initializers)

if(SANITIZE)
    # Unoptimised: the checks would double the compiler's work, and tests are quick anyway.
    add_compile_options(-O0 -g1 -fno-omit-frame-pointer -fsanitize=address,undefined -fno-sanitize-recover=all)
    add_link_options(-fsanitize=address,undefined)
else()
    add_compile_options(-O2 -g1)
endif()

# Only the sources' place below this folder counts for the cache, so every checkout shares it.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()
find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()
