# What can be settled only when all modules are known: who is linked into which program, and who gets which
# precompiled header.

function(targets_below folder result)
    get_directory_property(found DIRECTORY ${folder} BUILDSYSTEM_TARGETS)
    get_directory_property(folders DIRECTORY ${folder} SUBDIRECTORIES)
    foreach(below ${folders})
        targets_below(${below} more)
        list(APPEND found ${more})
    endforeach()
    set(${result} ${found} PARENT_SCOPE)
endfunction()

# The target and everything of ours that it stands on.
function(ground_of target result)
    set(found "")
    set(waiting ${target})
    while(waiting)
        list(POP_FRONT waiting next)
        if(TARGET ${next} AND NOT next IN_LIST found AND NOT next MATCHES "::")
            list(APPEND found ${next})
            get_property(own TARGET ${next} PROPERTY LINK_LIBRARIES)
            get_property(passed TARGET ${next} PROPERTY INTERFACE_LINK_LIBRARIES)
            list(APPEND waiting ${own} ${passed})
        endif()
    endwhile()
    set(${result} ${found} PARENT_SCOPE)
endfunction()

# The game is all modules below game/ but those that play it (tests and the scripted player, who brings a server) and
# the samples.
get_property(game_modules GLOBAL PROPERTY GAME_MODULES)
foreach(module ${game_modules})
    ground_of(${module} ground)
    if(NOT "testing" IN_LIST ground AND NOT "localserver" IN_LIST ground AND NOT module STREQUAL "ServerSamples")
        list(APPEND whole_game ${module})
    endif()
endforeach()
target_link_libraries(town PRIVATE ${whole_game})
foreach(module ${whole_game})
    if(NOT module MATCHES "^(DebugConsoles|DadaZARA.Tools)$")
        target_link_libraries(packaged PRIVATE ${module})
    endif()
endforeach()
target_link_libraries(tour.program PRIVATE tour nettesting ${whole_game})
if(TARGET Town.test)
    target_link_libraries(Town.test PRIVATE ${whole_game})  # looks at every screen
endif()

get_property(road_sources GLOBAL PROPERTY ROAD_SOURCES)
get_property(road_modules GLOBAL PROPERTY ROAD_MODULES)
if(road_sources)
    target_sources(tour.program PRIVATE ${road_sources})
    target_link_libraries(tour.program PRIVATE ${road_modules})
endif()

# All measurements in one program: ./bench.
get_property(bench_sources GLOBAL PROPERTY BENCH_SOURCES)
get_property(bench_modules GLOBAL PROPERTY BENCH_MODULES)
add_executable(bench EXCLUDE_FROM_ALL engine/testing/Bench.main.cpp ${bench_sources})
find_package(ZLIB REQUIRED)
target_link_libraries(bench PRIVATE testing ${bench_modules} ${whole_game} ZLIB::ZLIB)

# Precompiled headers: for code on the engine's core, and for the game's screens and services; each also for tests.
set(core_headers algorithm array chrono cmath coroutine deque filesystem functional map memory mutex optional set span
    string string_view unordered_map unordered_set variant vector fmt/format.h glm/glm.hpp core/Application.h
    core/formats/Format.h core/formats/Json.h core/Log.h core/Node.h core/reflection/Template.h)
set(screen_headers ${core_headers} motion/NodeTweens.h ui/widgets/Bars.h ui/Canvas.h ui/widgets/Control.h
    ui/widgets/Image.h ui/widgets/Label.h ui/Layout.h ui/widgets/Pieces.h ui/widgets/ScrollView.h ui/widgets/Toggle.h
    ReZazerove/Answer.h ReZazerove/ServiceContainer.h ReZazerove/SignalBus.h ReZazeroveUI/Audio/Sounds.h
    ReZazeroveUI/Panels/BasePanel.h ReZazeroveUI/Panels/UIManager.h ReZazeroveUI/Localization/LocalizationModule.h
    ReZazeroveUI/Localization/Texts.h assets/Assets.h assets/Catalog.h GameServerApi/GameServerApiHub.h
    ServerConnection/Pushes/DomainFacts.h)
function(precompile name)
    cmake_parse_arguments(PCH "" "" "HEADERS;USES" ${ARGN})
    file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/${name}.cpp)
    list(TRANSFORM PCH_HEADERS REPLACE ".+" "<\\0>")
    target_precompile_headers(${name} PRIVATE ${PCH_HEADERS})
    target_link_libraries(${name} PRIVATE ${PCH_USES})
endfunction()

targets_below(${CMAKE_SOURCE_DIR} targets)
precompile(pch.core HEADERS ${core_headers} USES core)
precompile(pch.core.test HEADERS ${core_headers} gmock/gmock.h USES core GTest::gmock)
precompile(pch.screen HEADERS ${screen_headers} USES ReZazeroveUI GameServerApi)
precompile(pch.screen.test HEADERS ${screen_headers} gmock/gmock.h USES ReZazeroveUI GameServerApi GTest::gmock)

add_library(sanitizers OBJECT EXCLUDE_FROM_ALL cmake/Sanitizers.cpp)

# Classes register themselves, so a program takes its modules whole: nothing else would call for their files.
get_property(whole GLOBAL PROPERTY MODULES)
list(REMOVE_ITEM whole testing)
list(JOIN whole "," whole)

foreach(target ${targets})
    get_target_property(kind ${target} TYPE)
    if(NOT kind MATCHES "EXECUTABLE|STATIC_LIBRARY" OR target MATCHES "\\.fuzz$")
        continue()
    endif()
    if(kind STREQUAL EXECUTABLE)
        set_property(TARGET ${target} PROPERTY LINK_LIBRARY_OVERRIDE "WHOLE_ARCHIVE,${whole}")
        target_sources(${target} PRIVATE $<$<BOOL:${SANITIZE}>:$<TARGET_OBJECTS:sanitizers>>)
    endif()
    ground_of(${target} ground)
    list(POP_FRONT ground)
    string(REGEX MATCH "\\.test$" for_tests ${target})
    get_property(own TARGET ${target} PROPERTY PRECOMPILE_HEADERS)
    if(own)
        continue()
    elseif("ReZazeroveUI" IN_LIST ground AND "GameServerApi" IN_LIST ground)
        target_precompile_headers(${target} REUSE_FROM pch.screen${for_tests})
    elseif("core" IN_LIST ground)
        target_precompile_headers(${target} REUSE_FROM pch.core${for_tests})
    endif()
endforeach()
