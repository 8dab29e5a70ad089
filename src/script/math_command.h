#pragma once

#include "foundation/values/vector.h"
#include "objectdb/model/object.h"

// "Math" on pages. Results that a long cannot hold are doubles; an unknown method or a missing
// first argument gives no value.
//
//   Multiplies(a, b)
//   Divides(a, b)     of two longs the quotient without its decimals; by zero no value
//   Modulus(a, b)     the remainder of two whole numbers, with the sign of a; by zero no value
//   Negate(a)
//   Cast(a, kind)     as "long", without decimals, or as "double"; no value when it does not fit
//   IsZero(a)         1 or no value
//   Range(a, b)       the whole numbers from a to b as a list, 1,000 at most
class HMathCommand : public HObject {
 public:
  HValue CallMethod(const char* name, const HArgs& arguments) override;
};
