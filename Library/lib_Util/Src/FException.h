#pragma once

#include "Library/lib_Strings/Src/FString.h"

// The root of all exceptions of the engines. What() names the class, Why() tells what happened.
class FException {
public:
    explicit FException(const char* why) { m_sWhy = why; }  // copied as it is
    virtual ~FException() = default;
    virtual const char* What() const { return "Qelvan exception"; }
    virtual const char* Why() const { return m_sWhy; }

private:
    FString m_sWhy;
};

class FArrayException : public FException {
public:
    using FException::FException;
    const char* What() const override { return "FArrayException"; }
};

class FExceptionIO : public FException {
public:
    using FException::FException;
};

class FExceptionFileIO : public FExceptionIO {
public:
    using FExceptionIO::FExceptionIO;
    const char* What() const override { return "File I/O exception"; }
};

class FExceptionFileOpen : public FExceptionFileIO {
public:
    using FExceptionFileIO::FExceptionFileIO;
    const char* What() const override { return "File open failed"; }
};

class FExceptionFileNotFound : public FExceptionFileOpen {
public:
    using FExceptionFileOpen::FExceptionFileOpen;
    const char* What() const override { return "File or path not found"; }
};

class FExceptionFileRead : public FExceptionFileIO {
public:
    using FExceptionFileIO::FExceptionFileIO;
    const char* What() const override { return "File read failed"; }
};

class FExceptionEOF : public FExceptionFileRead {
public:
    using FExceptionFileRead::FExceptionFileRead;
    const char* What() const override { return "End-of-file"; }
};

// A pixel routine could not do its work.
class FExceptionPixelProc2 : public FException {
public:
    using FException::FException;
    const char* What() const override { return "Pixel processing2 exception"; }
};

// The memory that it was lent is too small.
class FExceptionLentMemory : public FExceptionPixelProc2 {
public:
    using FExceptionPixelProc2::FExceptionPixelProc2;
};
