/// Viewport entity of paper space; number 1 is the sheet itself.
#pragma once
#include "host/ZxDbEntity.h"

class ZxDbViewport : public ZxDbEntity {
    ZXRX_CLASS(ZxDbViewport)
    int number() const { return m_number; }
    void setNumber(int number) { m_number = number; }
    double customScale() const { return m_customScale; }
    void setCustomScale(double scale) { m_customScale = scale; }

private:
    int m_number = 2;
    double m_customScale = 1.0;
};
