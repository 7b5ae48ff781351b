/*
 * Catches results that a mathematical function could not compute. CheckedResult lets usable
 * results through and hands the others to MathErrorHandler, which appends a record to "math.err"
 * and may replace the result.
 */
#include "engine/core/math_errors.h"

#include "engine/core/text.h"
#include "platform/clock.h"
#include "platform/files.h"

#include <cmath>
#include <cstdio>
#include <mutex>
#include <string_view>

bool MathErrorHandler(MathException& exception) {
    static std::mutex mutex;
    // Keeps the records and messages of several threads from mixing.
    const std::lock_guard guard(mutex);
    AppendToFile(
        "math.err",
        N5String::Format("Math Error, %s\nName = %s, arg1 = %lf, arg2 = %lf, retval = %lf, type = %d\n",
                         LocalTimeText().c_str(), exception.name, exception.arg1, exception.arg2,
                         exception.retval, exception.type));
    // As a string_view the name is compared by its letters; two const char pointers would be
    // compared by address.
    const std::string_view name = exception.name;
    if (exception.type != MathException::Domain || (name != "log" && name != "log10")) {
        std::printf("Normal: ");
        return false;
    }
    std::printf("Special: using absolute value: %s: _DOMAIN error\n", exception.name);
    exception.retval = name == "log" ? std::log(-exception.arg1) : std::log10(-exception.arg1);
    return true;
}

double CheckedResult(const char* name, double arg1, double arg2, double result) {
    if (std::isfinite(result) || !std::isfinite(arg1) || !std::isfinite(arg2))
        return result;
    // For example, log(-1) is no number and so Domain, log(0) is Singularity, exp(1000) is
    // Overflow.
    const int type = std::isnan(result) ? MathException::Domain
                     : arg1 == 0        ? MathException::Singularity
                                        : MathException::Overflow;
    MathException exception{type, name, arg1, arg2, result};
    MathErrorHandler(exception);
    return exception.retval;
}
