// For libraries without code of their own: CMake wants a source all the same.
