# The three libraries. Each may use those above it, never those below.
#   platform  the machine under the game; the only one that knows system libraries
#   engine    texts, scripts, rendering, windows
#   game      everything that is this game

find_package(PkgConfig REQUIRED)
pkg_check_modules(SYSTEM REQUIRED IMPORTED_TARGET
  sdl2 epoxy libavformat libavcodec libavutil libswscale libswresample libenet)
pkg_check_modules(VORBIS REQUIRED IMPORTED_TARGET vorbisfile vorbis ogg)
pkg_check_modules(SPIRV_CROSS REQUIRED IMPORTED_TARGET spirv-cross-c-shared)
find_package(Threads REQUIRED)
# Its archives need each other, and not every linker looks twice.
set(SHADER_COMPILER glslang glslang-default-resource-limits HLSL OGLCompiler OSDependent MachineIndependent
  GenericCodeGen SPIRV SPIRV-Tools-opt SPIRV-Tools)
string(REPLACE ";" "," SHADER_COMPILER "$<LINK_GROUP:RESCAN,${SHADER_COMPILER}>")

# A file that forgets to include one of these still compiles: the test `architecture` finds it and knows each.
set(PRECOMPILED_HEADERS <algorithm> <cmath> <cstdint> <functional> <memory> <mutex> <string> <string_view>
  <unordered_map> <vector>)

# Eight files of a folder at a time are compiled as one: what they include takes longer than they do. So whatever
# the files of a folder define has different names.
function(tarn_library name)
  set(sources)
  foreach(folder ${ARGN})
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
    list(APPEND sources ${found})
  endforeach()
  list(REMOVE_ITEM sources ${CMAKE_SOURCE_DIR}/app/main.cpp ${CMAKE_SOURCE_DIR}/platform/shader_compiler/main.cpp)
  add_library(${name} STATIC ${sources})
  target_precompile_headers(${name} PRIVATE ${PRECOMPILED_HEADERS})
  set_target_properties(${name} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
  target_compile_options(${name} PRIVATE -Wno-subobject-linkage)
  foreach(source ${sources})
    cmake_path(GET source PARENT_PATH folder)
    file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${folder})
    string(REPLACE "/" "_" folder ${folder})
    math(EXPR group "0${files_${folder}} / 8")
    math(EXPR files_${folder} "0${files_${folder}} + 1")
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${folder}_${group})
  endforeach()
endfunction()

tarn_library(platform platform)
target_link_libraries(platform PUBLIC Threads::Threads PRIVATE PkgConfig::SYSTEM PkgConfig::SPIRV_CROSS)

# The game asks this program for its shaders. It lies beside the game.
add_executable(ShaderCompiler platform/shader_compiler/main.cpp)
target_link_libraries(ShaderCompiler PRIVATE ${SHADER_COMPILER} Threads::Threads)
set_target_properties(ShaderCompiler PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/game)
set_source_files_properties(platform/graphics/compiler_process.cpp
  PROPERTIES COMPILE_DEFINITIONS SHADER_COMPILER="${CMAKE_BINARY_DIR}/game/ShaderCompiler")
add_dependencies(platform ShaderCompiler)

# Loops over whole pictures, which the compiler turns into vectors only when asked to.
set_source_files_properties(engine/render/dxt.cpp engine/render/jpeg.cpp engine/render/jpeg_samples.cpp
  PROPERTIES COMPILE_OPTIONS -O3)
# Its steps are short and follow each other at once. Values that take a way through vectors, jumps that wait for a
# comparison instead of being foretold, and registers kept for rare steps cost more than all the rest.
set_source_files_properties(engine/script/interpreter.cpp
  PROPERTIES COMPILE_OPTIONS "-fno-gcse;-fira-region=one;-fno-tree-slp-vectorize;-fno-if-conversion;-fno-if-conversion2")
tarn_library(engine engine)
target_link_libraries(engine PUBLIC platform PRIVATE PkgConfig::VORBIS)

tarn_library(game app game people windows world objects ships weaponry ai scriptapi mission universe planets stations effects
  player hudmenus mainmenu interiors)
target_link_libraries(game PUBLIC engine)
