// Modulus and remainder of real numbers. A division by zero follows the rules of floating-point numbers: the result is not a
// number, and nothing is raised.
#pragma once

namespace float_math {

// a - b * floor(a / b), with the sign of b.
double Mod_Float(double a, double b);

// The same with the quotient cut towards zero: the result has the sign of a.
double Rem_Float(double a, double b);

} // namespace float_math
