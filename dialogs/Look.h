#pragma once

#include <QColor>
#include <QSize>
#include <QString>

#include "cross/CLocaleDictionary.h"

class QWidget;

// How our windows look: dark and without colours of their own, so that nothing competes with the picture.
namespace Look {

constexpr QColor Grey(int level) { return QColor(level, level, level); }
constexpr QColor Background = Grey(45), Panel = Grey(56), Line = Grey(78);
constexpr QColor Text = Grey(228), FaintText = Grey(165), DisabledText = Grey(110);
constexpr QColor Button = Grey(76), ButtonHover = Grey(92), ButtonDown = Grey(125);
constexpr QColor Focus = Grey(190);

// For a window; its widgets follow.
void Apply(QWidget& window);

// For a window that is not open yet: it becomes smaller where a screen has no room for it.
void Resize(QWidget& window, QSize size);

}  // namespace Look

// A text in the user's language.
inline QString LocaleStr(int key) { return QString::fromStdU16String(gLocaleDic.GetStr(key)); }
