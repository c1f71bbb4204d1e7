#pragma once

#include <QPushButton>

// A push button that draws itself alike on every desktop: with a title, or as a small minus or plus.
class OButton : public QPushButton {
public:
    enum Face { Title, Minus, Plus };
    OButton(Face face, QWidget* parent);
    explicit OButton(const QString& title, QWidget* parent);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Face m_face;
};
