# module(NAME [OPTIMISED [folders…]] [USES modules…] [LIBRARIES targets…] [TESTS_USE modules…])
#
# Makes a library of the sources below the calling folder, and a test program of its *.test.cpp. Its *.bench.cpp go into
# ./bench, its *.road.cpp and *.look.cpp into the tour; a *.main.cpp is left to its CMakeLists.txt.
# Headers are included as "NAME/File.h", and only those of the modules in USES can be: every module
# is reached through a folder of its own, so an include that its CMakeLists.txt does not name fails.
# A folder below that has a CMakeLists.txt is a module of its own and is left out here.
# OPTIMISED is for what computes much, the whole module or these folders of it: optimised also under the sanitizers.
function(module name)
    cmake_parse_arguments(MODULE "" "" "OPTIMISED;USES;LIBRARIES;TESTS_USE" ${ARGN})
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/include/${name})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${CMAKE_BINARY_DIR}/include/${name}/${name} SYMBOLIC)

    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
    file(GLOB_RECURSE nested CONFIGURE_DEPENDS */CMakeLists.txt)
    foreach(list ${nested})
        get_filename_component(folder ${list} DIRECTORY)
        list(FILTER sources EXCLUDE REGEX "^${folder}/")
    endforeach()
    take_files(tests sources "test")
    take_files(benches sources "bench")
    take_files(roads sources "road|look")
    take_files(programs sources "main")

    if(sources)
        add_library(${name} STATIC ${sources})
        set(scope PUBLIC)
        set_property(GLOBAL APPEND PROPERTY MODULES ${name})
    else()
        add_library(${name} INTERFACE)
        set(scope INTERFACE)
    endif()
    target_include_directories(${name} ${scope} ${CMAKE_BINARY_DIR}/include/${name})
    target_link_libraries(${name} ${scope} ${MODULE_USES} ${MODULE_LIBRARIES})

    if(SANITIZE AND "OPTIMISED" IN_LIST ARGN)
        if(MODULE_OPTIMISED)
            list(JOIN MODULE_OPTIMISED "|" folders)
            list(FILTER sources INCLUDE REGEX "^${CMAKE_CURRENT_SOURCE_DIR}/(${folders})/")
        endif()
        set_source_files_properties(${sources} PROPERTIES SKIP_PRECOMPILE_HEADERS ON
            COMPILE_OPTIONS "-O1;-fno-sanitize-address-outline-instrumentation")
    endif()
    if(tests AND BUILD_TESTING)
        add_executable(${name}.test ${tests})
        set_target_properties(${name}.test PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
        target_link_libraries(${name}.test PRIVATE ${name} testing ${MODULE_TESTS_USE})
        add_suites(${name})
    endif()
    if(benches)
        set_property(GLOBAL APPEND PROPERTY BENCH_SOURCES ${benches})
        set_property(GLOBAL APPEND PROPERTY BENCH_MODULES ${name} ${MODULE_TESTS_USE})
    endif()
    if(roads)
        set_property(GLOBAL APPEND PROPERTY ROAD_SOURCES ${roads})
        set_property(GLOBAL APPEND PROPERTY ROAD_MODULES ${name})
    endif()
    if(CMAKE_CURRENT_SOURCE_DIR MATCHES "^${CMAKE_SOURCE_DIR}/game/")
        set_property(GLOBAL APPEND PROPERTY GAME_MODULES ${name})
    endif()
endfunction()

# Tells ctest the suites of a module's test program, which the whole build asks for their names.
function(add_suites name)
    set(list ${CMAKE_BINARY_DIR}/tests/${name}.list)
    add_custom_command(OUTPUT ${list} DEPENDS ${name}.test COMMENT "Listing ${name}.test"
        COMMAND ${name}.test --gtest_list_tests > ${list}.new COMMAND ${CMAKE_COMMAND} -E rename ${list}.new ${list}
        WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    add_custom_target(${name}.suites ALL DEPENDS ${list})
    set(source ${CMAKE_SOURCE_DIR})
    set(program ${CMAKE_BINARY_DIR}/tests/${name}.test)
    set(weight 1)
    if("GameStage" IN_LIST MODULE_TESTS_USE)
        set(weight 10)
    endif()
    configure_file(${source}/cmake/Suites.cmake.in Suites.cmake @ONLY)
    set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_CURRENT_BINARY_DIR}/Suites.cmake)
endfunction()

# Moves the files *.KIND.cpp from one list into another.
function(take_files into from kind)
    set(taken ${${from}})
    list(FILTER taken INCLUDE REGEX "\\.(${kind})\\.cpp$")
    list(FILTER ${from} EXCLUDE REGEX "\\.(${kind})\\.cpp$")
    set(${into} ${taken} PARENT_SCOPE)
    set(${from} ${${from}} PARENT_SCOPE)
endfunction()

# Every folder below the calling one that has a CMakeLists.txt.
function(add_modules)
    file(GLOB lists CONFIGURE_DEPENDS */CMakeLists.txt)
    foreach(list ${lists})
        get_filename_component(folder ${list} DIRECTORY)
        add_subdirectory(${folder})
    endforeach()
endfunction()
