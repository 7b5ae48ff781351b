#pragma once

// What the standard mathematical functions could not compute is written to "math.err".
struct MathException {
    enum Type { Domain = 1, Singularity = 2, Overflow = 3 };

    int type;
    const char* name; // of the function
    double arg1, arg2;
    double retval;
};

// True when it put a better result into retval: a logarithm of a negative number becomes that of its absolute
// value. From any thread.
bool MathErrorHandler(MathException& exception);

// The result of a function, seen by the handler when it is no number or infinite though the arguments were
// not.
double CheckedResult(const char* name, double arg1, double arg2, double result);
