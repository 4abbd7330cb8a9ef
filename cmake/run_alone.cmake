# Read by ctest behind a folder's tests: those that measure load or pace run with no other beside
# them, and one that a real sound server must keep up with leaves it room.
foreach(test IN LISTS playcore_audio_test_TESTS playcore_host_test_TESTS)
  if(test MATCHES "^(AudioRenderTest|ThreadCpuUsage)\\.")
    set_tests_properties(${test} PROPERTIES RUN_SERIAL ON)
  endif()
endforeach()
foreach(test IN LISTS singing_in_step_test_TESTS)
  set_tests_properties(${test} PROPERTIES PROCESSORS 10)
endforeach()
