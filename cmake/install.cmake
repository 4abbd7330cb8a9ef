# What `cmake --install build --prefix DIR` lays down, once the target `deliverables` is built:
#
#   bin/       the libraries and programs, which find each other there
#   include/   the public headers, and those of common/ and platform/ that a host needs
#   lib/       the static libraries behind them, and pkgconfig/zenmo.pc, which names all that
#
# Nothing in it knows where it lies.

set(binaries playcore codecs dsp deferred nettrans peerhost faultmail soundgrade zmplayer
             discverify setupaid platform)
# Also named in zenmo.pc.
set(host_libraries peerhost_ipc common platform_win32 platform_base)
set(public_folders playcore dsp deferred nettrans peerhost soundgrade/zmplayer discverify setupaid
                   platform/shared)
list(TRANSFORM public_folders APPEND /include)

add_custom_target(deliverables)
add_dependencies(deliverables ${binaries} ${host_libraries})

# A search path that is rewritten when installing is padded with empty entries until then, and
# those mean the working folder.
set_target_properties(${binaries} PROPERTIES INSTALL_RPATH $ORIGIN BUILD_WITH_INSTALL_RPATH ON)

install(TARGETS ${binaries} DESTINATION bin)
install(TARGETS ${host_libraries} DESTINATION lib)
install(FILES cmake/zenmo.pc DESTINATION lib/pkgconfig)
install(CODE "set(public_folders ${public_folders})")
install(SCRIPT cmake/install_headers.cmake)

# Each header that a host may include compiles by itself, behind any toolkit's. A sanitizer would
# add nothing to that.
if(NOT ZENMO_SANITIZE)
  set(patterns ${public_folders} common platform/base platform/win32)
  list(TRANSFORM patterns APPEND /*.h)
  file(GLOB_RECURSE headers RELATIVE ${CMAKE_SOURCE_DIR} CONFIGURE_DEPENDS ${patterns})
  list(FILTER headers EXCLUDE REGEX "/testing/")
  add_library(public_headers_alone OBJECT)
  foreach(header IN LISTS headers)
    set(source ${CMAKE_BINARY_DIR}/public_headers/${header}.cc)
    file(CONFIGURE OUTPUT ${source}
         CONTENT "#include \"cmake/toolkit_macros.h\"\n#include \"${header}\"\n")
    target_sources(public_headers_alone PRIVATE ${source})
  endforeach()
endif()
