// Modulus and remainder of real numbers. A division by zero does not throw: the result is then NaN, as usual for floating-point
// numbers.
#pragma once

namespace float_math {

// Returns a - b * floor(a / b). The result has the sign of b.
double Mod_Float(double a, double b);

// Returns the remainder of a division whose quotient is truncated towards zero. The result has the sign of a.
double Rem_Float(double a, double b);

} // namespace float_math
