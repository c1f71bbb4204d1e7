// For a library that is one module as it is: CMake wants a source all the same.
