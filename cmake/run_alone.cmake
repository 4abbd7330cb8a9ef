# Read by ctest behind a folder's tests: those that measure load or pace run with no other beside
# them.
foreach(test IN LISTS playcore_audio_test_TESTS playcore_host_test_TESTS)
  if(test MATCHES "^(AudioRenderTest|ThreadCpuUsage)\\.")
    set_tests_properties(${test} PROPERTIES RUN_SERIAL ON)
  endif()
endforeach()
