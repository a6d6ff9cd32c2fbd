# Debian's chmlib, built here: what it does with damaged books is then seen by the sanitizers, and leads the fuzzer.
set(source ${PROJECT_BINARY_DIR}/chmlib)
if(NOT EXISTS ${source})
    execute_process(COMMAND ${PROJECT_SOURCE_DIR}/tools/fetch_chmlib ${source} COMMAND_ERROR_IS_FATAL ANY)
endif()

enable_language(C)
add_library(sanitized_chm STATIC ${source}/chm_lib.c ${source}/lzx.c)
target_compile_definitions(sanitized_chm PRIVATE CHM_MT CHM_USE_PREAD CHM_USE_IO64)
target_compile_options(sanitized_chm PRIVATE -w -g1 -O1 -fsanitize=fuzzer-no-link,address)
set(CHM_LIBRARY sanitized_chm)
