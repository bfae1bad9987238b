# What programs are built against: the public headers, and the files by which pkg-config and CMake find them
# and the libraries. Each folder installs its own binaries.
file(GLOB headers CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/inc/*.h)
install(FILES ${headers} DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/zelk)
install(FILES ${CMAKE_SOURCE_DIR}/inc/user/zelutil.h DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/zelk/user)

# Paths in both start from the file itself, so that an installation can be moved.
file(RELATIVE_PATH prefix_from_pkgconfig ${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig ${CMAKE_INSTALL_PREFIX})
string(REGEX REPLACE "/$" "" prefix_from_pkgconfig ${prefix_from_pkgconfig})
file(RELATIVE_PATH libdir ${CMAKE_INSTALL_PREFIX} ${CMAKE_INSTALL_FULL_LIBDIR})
file(RELATIVE_PATH includedir ${CMAKE_INSTALL_PREFIX} ${CMAKE_INSTALL_FULL_INCLUDEDIR})
configure_file(${CMAKE_CURRENT_LIST_DIR}/zelkor.pc.in zelkor.pc @ONLY)
install(FILES ${CMAKE_BINARY_DIR}/zelkor.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)

include(CMakePackageConfigHelpers)
set(package ${CMAKE_INSTALL_LIBDIR}/cmake/zelkor)
write_basic_package_version_file(zelkor-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_BINARY_DIR}/zelkor-config-version.cmake DESTINATION ${package})
install(EXPORT zelkor NAMESPACE zelkor:: FILE zelkor-config.cmake DESTINATION ${package})
