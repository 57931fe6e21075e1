# How every target of this project is built. The rules for shared objects stand here once:
# several of our libraries live in one process and export the same names, so each keeps its
# own symbols to itself and binds its own calls to its own functions.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_C_VISIBILITY_PRESET hidden)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)
set(CMAKE_ARCHIVE_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/archive)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
set(CMAKE_INSTALL_RPATH "$ORIGIN;$ORIGIN/../${CMAKE_INSTALL_LIBDIR}")
if(K7300_VISA_LIBRARY)
    cmake_path(GET K7300_VISA_LIBRARY PARENT_PATH visa_directory)
    list(APPEND CMAKE_INSTALL_RPATH ${visa_directory})
endif()

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

# Results must be the same on every machine: no contraction, no fast-math.
add_compile_options(-ffp-contract=off -Wall -Wextra -Wpedantic)
add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wnon-virtual-dtor> $<$<COMPILE_LANGUAGE:CXX>:-Woverloaded-virtual>)
# GCC 12 takes a record's value for dead when a call assigns the record next, although that call may throw and the
# handler then needs the value: the K7161 lost the limits of its currents that way.
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    add_compile_options(-fno-tree-dse)
endif()
if(K7300_WERROR)
    add_compile_options(-Werror)
endif()
if(K7300_SANITIZE)
    # The checks that are built in make GCC see uses of unset variables that are none.
    add_compile_options(-fsanitize=${K7300_SANITIZE} -fno-omit-frame-pointer $<$<CXX_COMPILER_ID:GNU>:-Wno-maybe-uninitialized>)
    add_link_options(-fsanitize=${K7300_SANITIZE})
    if(K7300_SANITIZE MATCHES undefined)
        # Type identities are compared by address there, which hidden visibility makes unequal.
        add_compile_options(-fno-sanitize=vptr -fno-sanitize-recover=all)
    endif()
endif()

# k7300_shared_library(name [STAYS_LOADED] SOURCES file... [LINKS target...] [PUBLIC_LINKS target...])
# A shared object lib<name>.so that is installed with the others. It exports what its public
# header in include/ declares, nothing else. STAYS_LOADED is for a library whose open sessions or
# threads outlive whoever loaded it: closing it then leaves its code in place.
function(k7300_shared_library name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "STAYS_LOADED" "" "SOURCES;LINKS;PUBLIC_LINKS")
    add_library(${name} SHARED ${arg_SOURCES})
    target_include_directories(${name}
        PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include> $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}/k7300>
        PRIVATE ${PROJECT_SOURCE_DIR})
    target_link_libraries(${name} PRIVATE ${arg_LINKS} PUBLIC ${arg_PUBLIC_LINKS})
    target_compile_options(${name} PRIVATE $<$<COMPILE_LANG_AND_ID:CXX,GNU>:-fno-gnu-unique>)
    target_link_options(${name} PRIVATE -Wl,-Bsymbolic-functions -Wl,--exclude-libs,ALL -Wl,-z,defs)
    if(arg_STAYS_LOADED)
        target_link_options(${name} PRIVATE -Wl,-z,nodelete)
    endif()
    install(TARGETS ${name} EXPORT k7300 LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
endfunction()

# k7300_static_library(name SOURCES file... [LINKS target...])
# Code that several shared objects share by each taking a copy of its own.
function(k7300_static_library name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;LINKS")
    add_library(${name} STATIC ${arg_SOURCES})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
    target_link_libraries(${name} PUBLIC ${arg_LINKS})
    target_compile_options(${name} PRIVATE $<$<COMPILE_LANG_AND_ID:CXX,GNU>:-fno-gnu-unique>)
endfunction()

# k7300_test(name [TIMEOUT seconds] SOURCES file... [LINKS target...] [NEEDS target...])
# A GoogleTest program; every test in it becomes one ctest entry that may run beside all others.
# NEEDS names targets that the tests load at run time by file name.
function(k7300_test name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "TIMEOUT" "SOURCES;LINKS;NEEDS")
    if(NOT arg_TIMEOUT)
        set(arg_TIMEOUT 120)
    endif()
    add_executable(${name} ${arg_SOURCES})
    target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
    target_link_libraries(${name} PRIVATE ${arg_LINKS} test_support GTest::gtest_main GTest::gmock)
    # Tests are half of all that is compiled, and the time of a run goes into the libraries, not into them.
    target_compile_options(${name} PRIVATE $<$<NOT:$<BOOL:$<TARGET_PROPERTY:USES_WIDGETS>>>:${K7300_TEST_OPTIONS}>)
    target_precompile_headers(${name} REUSE_FROM test_headers)
    if(arg_NEEDS)
        add_dependencies(${name} ${arg_NEEDS})
    endif()
    include(GoogleTest)
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT ${arg_TIMEOUT})
endfunction()

# k7300_program(name SOURCES file... [LINKS target...] [NEEDS target...])
# A program that is installed. NEEDS names targets that it loads at run time by file name.
function(k7300_program name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;LINKS;NEEDS")
    add_executable(${name} ${arg_SOURCES})
    target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
    target_link_libraries(${name} PRIVATE ${arg_LINKS})
    if(arg_NEEDS)
        add_dependencies(${name} ${arg_NEEDS})
    endif()
    install(TARGETS ${name})
endfunction()

# k7300_uses_widgets(target...)
# For libraries, programs and tests with windows: they link tools/widgets and share its precompiled Qt headers.
function(k7300_uses_widgets)
    foreach(target ${ARGN})
        target_link_libraries(${target} PRIVATE widgets)
        target_compile_options(${target} PRIVATE -fPIC) # as these were made; not every Qt adds it
        target_precompile_headers(${target} REUSE_FROM widgets)
        set_target_properties(${target} PROPERTIES USES_WIDGETS ON)
    endforeach()
endfunction()
