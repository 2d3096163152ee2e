# module(NAME [USES modules…] [LIBRARIES targets…] [TESTS_USE modules…])
#
# Makes a library of the sources below the calling folder, and a test program of its *.test.cpp.
# Headers are included as "NAME/File.h", and only those of the modules in USES can be: every module
# is reached through a folder of its own, so an include that its CMakeLists.txt does not name fails.
# A folder below that has a CMakeLists.txt is a module of its own and is left out here.
function(module name)
    cmake_parse_arguments(MODULE "" "" "USES;LIBRARIES;TESTS_USE" ${ARGN})
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/include/${name})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${CMAKE_BINARY_DIR}/include/${name}/${name} SYMBOLIC)

    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
    file(GLOB_RECURSE nested CONFIGURE_DEPENDS */CMakeLists.txt)
    foreach(list ${nested})
        get_filename_component(folder ${list} DIRECTORY)
        list(FILTER sources EXCLUDE REGEX "^${folder}/")
    endforeach()
    set(tests ${sources})
    list(FILTER tests INCLUDE REGEX "\\.test\\.cpp$")
    set(benches ${sources})
    list(FILTER benches INCLUDE REGEX "\\.bench\\.cpp$")
    list(FILTER sources EXCLUDE REGEX "\\.(test|bench|main)\\.cpp$")

    if(sources)
        add_library(${name} STATIC ${sources})
        set(scope PUBLIC)
    else()
        add_library(${name} INTERFACE)
        set(scope INTERFACE)
    endif()
    target_include_directories(${name} ${scope} ${CMAKE_BINARY_DIR}/include/${name})
    target_link_libraries(${name} ${scope} ${MODULE_USES} ${MODULE_LIBRARIES})

    if(tests AND BUILD_TESTING)
        add_executable(${name}.test ${tests})
        target_link_libraries(${name}.test PRIVATE ${name} testing ${MODULE_TESTS_USE})
        gtest_discover_tests(${name}.test DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
            WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} PROPERTIES TIMEOUT 300)
    endif()
    if(benches)
        set_property(GLOBAL APPEND PROPERTY BENCH_SOURCES ${benches})
        set_property(GLOBAL APPEND PROPERTY BENCH_MODULES ${name} ${MODULE_TESTS_USE})
    endif()
endfunction()
