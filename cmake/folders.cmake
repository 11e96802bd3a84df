# One library for each folder below src/, one test program for each folder below tests/, both named after their folder:
# src/foundation/text is the library foundation-text, tests/foundation/text the program tests-foundation-text.

function(folder_name root result)
  file(RELATIVE_PATH path ${PROJECT_SOURCE_DIR}/${root} ${CMAKE_CURRENT_SOURCE_DIR})
  string(REPLACE "/" "-" name ${path})
  set(${result} ${name} PARENT_SCOPE)
endfunction()

# folder_library(SOURCES a.cpp ... USES foundation PkgConfig::PCRE2 ...)
function(folder_library)
  cmake_parse_arguments(FOLDER "" "" "SOURCES;USES" ${ARGN})
  folder_name(src name)
  add_library(${name} STATIC ${FOLDER_SOURCES})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} PUBLIC ${FOLDER_USES} Threads::Threads)
endfunction()

# folder_tests(SOURCES a_test.cpp ... [USES more libraries]): links the folder's own library, too.
function(folder_tests)
  cmake_parse_arguments(FOLDER "" "" "SOURCES;USES" ${ARGN})
  folder_name(tests name)
  add_executable(tests-${name} ${FOLDER_SOURCES})
  target_include_directories(tests-${name} PRIVATE ${PROJECT_SOURCE_DIR})
  if(TARGET ${name})
    target_link_libraries(tests-${name} PRIVATE ${name})
  endif()
  target_link_libraries(tests-${name} PRIVATE ${FOLDER_USES} GTest::gtest_main Threads::Threads)
  gtest_discover_tests(tests-${name} TEST_PREFIX "${name}." DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120
                       PROPERTIES TIMEOUT 300)
endfunction()
