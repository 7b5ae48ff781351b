# The programs are only entries; what they do lives in the libraries.

if(EXISTS ${CMAKE_SOURCE_DIR}/app/main.cpp)
  add_executable(tarn app/main.cpp)
  target_link_libraries(tarn PRIVATE game)
endif()

file(GLOB tool_sources CONFIGURE_DEPENDS Utils/OLTextureCompresser/*.cpp)
if(tool_sources)
  add_executable(OLTextureCompresser ${tool_sources})
  target_link_libraries(OLTextureCompresser PRIVATE engine)
endif()

# One program for each file in bench/, started in the game's folder. Built on request (cmake --build build --target
# bench) and by the test `measurements`.
add_custom_target(bench)
file(GLOB bench_sources CONFIGURE_DEPENDS bench/*.cpp)
foreach(source ${bench_sources})
  get_filename_component(name ${source} NAME_WE)
  add_executable(bench_${name} EXCLUDE_FROM_ALL ${source})
  target_link_libraries(bench_${name} PRIVATE game)
  target_compile_definitions(bench_${name} PRIVATE SOURCE_FOLDER="${CMAKE_SOURCE_DIR}")
  add_dependencies(bench bench_${name})
endforeach()

find_package(JPEG QUIET) # only to compare our decoder with
if(JPEG_FOUND AND TARGET bench_images)
  target_link_libraries(bench_images PRIVATE JPEG::JPEG)
  target_compile_definitions(bench_images PRIVATE HAVE_LIBJPEG)
endif()

if(EXISTS ${CMAKE_SOURCE_DIR}/content/CMakeLists.txt)
  add_subdirectory(content)
endif()
