# One set of compiler rules for everything we write. The compiler is Clang, as on the phones: GCC 12 destroys
# temporaries inside co_await expressions twice.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

option(SANITIZE "Check addresses and undefined behaviour at run time" OFF)

# No contraction and no fast-math: the same seed must give the same board on every processor.
# The standard library itself uses what it calls deprecated.
add_compile_options(-Wall -Wextra -Wnon-virtual-dtor -Woverloaded-virtual -Wno-deprecated-declarations -Werror
    -ffp-contract=off -pthread)
# Options are structs with defaults: a call names only what it changes.
add_compile_options(-Wno-missing-field-initializers)

if(SANITIZE)
    # Unoptimised: the checks would double the compiler's work, and tests are quick anyway.
    add_compile_options(-O0 -g1 -fno-omit-frame-pointer -fsanitize=address,undefined -fno-sanitize-recover=all)
    # A third of the compiler's time, for little: a null or stale pointer is found by the address checks as well.
    add_compile_options(-fno-sanitize=null,alignment,vptr,function -fsanitize-address-outline-instrumentation)
    # At a fixed address, a program need not mend its many pointers each time it starts.
    add_link_options(-fsanitize=address,undefined -no-pie)
else()
    # Without lines for a debugger, a tenth of the compiler's time: ./test and --checked have them.
    add_compile_options(-O2)
endif()

set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/tools/compile)
add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
# Thin archives name their objects instead of copying them.
set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> qcsT <TARGET> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_APPEND "<CMAKE_AR> qsT <TARGET> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_FINISH "")
find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()
