# Each folder of tests/ is one test program and carries the name of what it tests.
# A folder with a CMakeLists.txt of its own says itself how it is built.

find_package(GTest REQUIRED)

# A test runs without a desktop: nothing it opens is seen or heard.
set(TEST_ENVIRONMENT SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy LC_ALL=C)

function(tarn_test name)
  add_executable(test_${name} ${ARGN})
  # The standard library comes first: its templates in our libraries would else pull half the game into each test.
  target_link_libraries(test_${name} PRIVATE stdc++ game GTest::gtest_main)
  target_compile_definitions(test_${name} PRIVATE TEST_DATA="${CMAKE_SOURCE_DIR}/tests/${name}"
    SOURCE_FOLDER="${CMAKE_SOURCE_DIR}" CONTENT_FOLDER="${CMAKE_SOURCE_DIR}/content" GAME_FOLDER="${CMAKE_BINARY_DIR}/game")
  if(TARGET content)
    add_dependencies(test_${name} content)
  endif()
  set(folder ${CMAKE_BINARY_DIR}/scratch/${name})
  file(MAKE_DIRECTORY ${folder})
  add_test(NAME ${name} COMMAND test_${name} WORKING_DIRECTORY ${folder})
  set_tests_properties(${name} PROPERTIES ENVIRONMENT "${TEST_ENVIRONMENT}" TIMEOUT 1800)
endfunction()

# What one test has prepared for the graphics driver serves all.
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/game/ShaderCache)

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

# The longest begin first, or they would run alone at the end: a new build can't know yet how long each takes.
set(cost 100)
foreach(name interiors stations story games planets universe saves missions hudmenus sessions anything ai player
    app followers mainmenu render world)
  set_tests_properties(${name} PROPERTIES COST ${cost})
  math(EXPR cost "${cost} - 1")
endforeach()
