# Each folder of tests/ is one test program and carries the name of what it tests.
# A folder with a CMakeLists.txt of its own says itself how it is built.

find_package(GTest REQUIRED)

# A test runs without a desktop: nothing it opens is seen or heard. Others run beside it: its pictures are drawn by
# few threads, which would wait for each other. What it loads lies in large pages, which come faster.
set(TEST_ENVIRONMENT SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy LC_ALL=C LP_NUM_THREADS=2
  GLIBC_TUNABLES=glibc.malloc.hugetlb=1)

# The content that they load, never the game that is played. Older builds have links to that one in their folders.
set(GAME_FOLDER ${CMAKE_BINARY_DIR}/content/game)
if(NOT EXISTS ${GAME_FOLDER})
  file(REMOVE_RECURSE ${CMAKE_BINARY_DIR}/scratch)
endif()

# All tests share one set of precompiled headers, which belongs to a library without code.
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/test_headers.cpp CONTENT "")
add_library(test_headers OBJECT ${CMAKE_BINARY_DIR}/test_headers.cpp)
target_link_libraries(test_headers PRIVATE GTest::gtest)
target_precompile_headers(test_headers PRIVATE ${PRECOMPILED_HEADERS} <array> <atomic> <filesystem> <map>
  <optional> <span> <thread> <gtest/gtest.h>)

# Those that take longest do so in parts side by side.
set(LONG_TESTS flights interiors story stations games universe planets saves walk)
set(MOST_PARTS 5)

function(tarn_test name)
  set(parts 1)
  if(name IN_LIST LONG_TESTS)
    set(parts ${MOST_PARTS})
  endif()
  add_executable(test_${name} ${ARGN})
  target_precompile_headers(test_${name} REUSE_FROM test_headers)
  # Some files are compiled as one: what they include takes longer than they do. So their names must differ.
  set_target_properties(test_${name} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE 5)
  target_compile_options(test_${name} PRIVATE -Wno-subobject-linkage)
  # The standard library comes first: its templates in our libraries would else pull half the game into each test.
  target_link_libraries(test_${name} PRIVATE stdc++ game GTest::gtest_main)
  target_compile_definitions(test_${name} PRIVATE TEST_DATA="${CMAKE_SOURCE_DIR}/tests/${name}"
    SOURCE_FOLDER="${CMAKE_SOURCE_DIR}" CONTENT_FOLDER="${CMAKE_SOURCE_DIR}/content" GAME_FOLDER="${GAME_FOLDER}")
  if(TARGET content)
    add_dependencies(test_${name} content)
  endif()
  foreach(part RANGE 1 ${parts})
    set(test ${name})
    if(part GREATER 1)
      set(test ${name}_${part})
    endif()
    set(folder ${CMAKE_BINARY_DIR}/scratch/${test})
    file(MAKE_DIRECTORY ${folder})
    add_test(NAME ${test} COMMAND test_${name} WORKING_DIRECTORY ${folder})
    math(EXPR index "${part} - 1")
    set_tests_properties(${test} PROPERTIES TIMEOUT 1800
      ENVIRONMENT "${TEST_ENVIRONMENT};GTEST_TOTAL_SHARDS=${parts};GTEST_SHARD_INDEX=${index}")
  endforeach()
endfunction()

file(GLOB folders CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/tests tests/*)
foreach(name ${folders})
  if(EXISTS ${CMAKE_SOURCE_DIR}/tests/${name}/CMakeLists.txt)
    add_subdirectory(tests/${name})
  elseif(IS_DIRECTORY ${CMAKE_SOURCE_DIR}/tests/${name})
    file(GLOB sources CONFIGURE_DEPENDS tests/${name}/*.cpp)
    if(sources)
      tarn_test(${name} ${sources})
    endif()
  endif()
endforeach()

# It holds the shaders that we generate against the compiler.
target_link_libraries(test_platform PRIVATE ${SHADER_COMPILER})

# Measurements are built, and each runs for a moment: nobody else would see that one no longer does.
add_test(NAME measurements COMMAND ${CMAKE_COMMAND} --build ${CMAKE_BINARY_DIR} --target bench)
set_tests_properties(measurements PROPERTIES FIXTURES_SETUP measurements TIMEOUT 1800 COST 101)
foreach(source ${bench_sources})
  get_filename_component(name ${source} NAME_WE)
  set(folder ${CMAKE_BINARY_DIR}/scratch/bench_${name})
  file(MAKE_DIRECTORY ${folder})
  add_test(NAME bench_${name} WORKING_DIRECTORY ${folder}
    COMMAND bash ${CMAKE_SOURCE_DIR}/bench/moment.sh $<TARGET_FILE:bench_${name}> ${GAME_FOLDER})
  set_tests_properties(bench_${name} PROPERTIES FIXTURES_REQUIRED measurements ENVIRONMENT "${TEST_ENVIRONMENT}")
endforeach()

# The longest begin first, or they would run alone at the end: a new build can't know yet how long each takes.
set(cost 100)
foreach(name interiors stations story games draws planets universe saves missions hudmenus sessions anything ai player
    app followers mainmenu render world)
  foreach(part RANGE 1 ${MOST_PARTS})
    set(test ${name}_${part})
    if(part EQUAL 1)
      set(test ${name})
    endif()
    if(TEST ${test})
      set_tests_properties(${test} PROPERTIES COST ${cost})
    endif()
  endforeach()
  math(EXPR cost "${cost} - 1")
endforeach()
