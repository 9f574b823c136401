# The records of all messages, from data/messages, for every source: "Messages/ItemMsg.h" and the like. They are made
# whenever CMake runs, since only the catalogue tells which headers there are.
set(messages ${CMAKE_SOURCE_DIR}/tools/messages/messages.py)
file(GLOB catalogues CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/data/messages/*.txt)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${messages} ${catalogues})
execute_process(COMMAND ${Python3_EXECUTABLE} ${messages} ${CMAKE_SOURCE_DIR}/data/messages
                        ${CMAKE_BINARY_DIR}/generated/Messages COMMAND_ERROR_IS_FATAL ANY)
