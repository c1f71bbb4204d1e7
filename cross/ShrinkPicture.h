#pragma once

#include <QImage>
#include <cstdint>

// Makes a picture of `to` out of rows of `from` pixels with 8 bits for each of blue, green and red: every pixel is the
// mean of what lies below it. All on the caller's thread, where Qt's own routines share work among several and wait for
// ever when the system refuses them. Throws std::bad_alloc.
QImage ShrinkPicture(const uint8_t* pixels, int rowBytes, QSize from, QSize to);
