#include "base/float_math.h"

#include <cmath>

namespace float_math {

double Mod_Float(double a, double b) {
    const double rest = std::abs(std::floor(a / b) * b - a);
    return b < 0 ? -rest : rest;
}

double Rem_Float(double a, double b) {
    const double whole = std::floor(std::abs(a / b)) * std::abs(b);
    return a < 0 ? a + whole : a - whole;
}

} // namespace float_math
