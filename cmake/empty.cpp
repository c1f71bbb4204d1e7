// Keeps a library alive that has no sources yet.
