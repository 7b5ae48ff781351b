/*
 * Does the arithmetic, comparison, conversion and copying of the script's numbers, texts and
 * lists. The left operand decides how an operator works: a number converts the right side to a
 * number, a text converts it to text, and a failed conversion makes a comparison false instead of
 * an error. Results come back as new objects through a handle, with a code that tells whether
 * there is one. Lists are chains of cells that hold their head and tail; a plain number in a cell
 * becomes an object only when a caller asks for one.
 */
#include "engine/script/values.h"

#include "engine/core/number_text.h"
#include "engine/script/names.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <vector>

// Writes result only on Success, so callers must look at the code first. Comparisons give 1 or 0
// as a number.
ScriptResult CalculateNumbers(ScriptWord word, double a, double b, double& result) {
    switch (word) {
    case ScriptWord::Negate:
        result = -a;
        return ScriptResult::Success;
    case ScriptWord::Equal:
        result = a == b;
        return ScriptResult::Success;
    case ScriptWord::Subtract:
        result = a - b;
        return ScriptResult::Success;
    case ScriptWord::Add:
        result = a + b;
        return ScriptResult::Success;
    case ScriptWord::Multiply:
        result = a * b;
        return ScriptResult::Success;
    case ScriptWord::Greater:
        result = a > b;
        return ScriptResult::Success;
    case ScriptWord::Less:
        result = a < b;
        return ScriptResult::Success;
    case ScriptWord::LessOrEqual:
        result = a <= b;
        return ScriptResult::Success;
    case ScriptWord::GreaterOrEqual:
        result = a >= b;
        return ScriptResult::Success;
    case ScriptWord::Divide:
    case ScriptWord::IntegerDivide:
    case ScriptWord::Remainder:
        // Stands before all three divisions. It catches -0.0 too, since that equals 0.
        if (b == 0)
            return ScriptResult::DivisionByZero;
        // IntegerDivide rounds down and fmod takes the sign of a: -7 and 2 give -3.5, -4 and -1
        // for the three words.
        result = word == ScriptWord::Divide          ? a / b
                 : word == ScriptWord::IntegerDivide ? std::floor(a / b)
                                                     : std::fmod(a, b);
        return ScriptResult::Success;
    default:
        return ScriptResult::NotSupported;
    }
}

N5String NumberText(double number) {
    char text[32];
    // to_chars ignores the locale and writes no closing zero, so the text is cut at the returned
    // end. With 16 digits, 0.1 + 0.2 reads 0.3. The longest result, with sign, point and an
    // exponent like e-308, has 23 characters.
    const auto end = std::to_chars(text, text + sizeof(text), number, std::chars_format::general, 16).ptr;
    return std::string_view(text, end - text);
}

namespace {

// Relies on the order of ScriptWord: a word added between Greater and GreaterOrEqual would count
// as a comparison here.
bool IsComparison(ScriptWord word) {
    return word == ScriptWord::Equal || (word >= ScriptWord::Greater && word <= ScriptWord::GreaterOrEqual);
}

// A value that doesn't convert is neither equal nor greater nor less.
ScriptResult NotComparable(ScriptWord word, ScriptResult code, N5cHandle& result) {
    if (!IsComparison(word))
        return code;
    result = N5cHandle::New<N5cNumber>(0.0);
    return ScriptResult::Success;
}

// Far more than any script needs, and far less than a length can count.
void RefuseLong(std::size_t length) {
    // 268,435,456 bytes; a text of exactly that length still passes.
    constexpr std::size_t Longest = 256 << 20;
    if (length > Longest)
        throw N5cException("text too long");
}

} // namespace

ScriptResult N5cNumber::ToNumber(double& result) {
    result = number;
    return ScriptResult::Success;
}

ScriptResult N5cNumber::ToString(N5String& text) {
    text = NumberText(number);
    return ScriptResult::Success;
}

// A null right side stands for a missing operand, as with Negate, and leaves other at 0.
// `calculated` has no value until CalculateNumbers succeeds, so it is read only then.
ScriptResult N5cNumber::BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) {
    double other = 0, calculated;
    if (right)
        if (const ScriptResult code = right->ToNumber(other); code != ScriptResult::Success)
            return NotComparable(word, code, result);
    const ScriptResult code = CalculateNumbers(word, number, other, calculated);
    if (code == ScriptResult::Success)
        result = N5cHandle::New<N5cNumber>(calculated);
    return code;
}

N5cHandle N5cNumber::Clone() { return N5cHandle::New<N5cNumber>(number); }

// Unlike BinaryOp with Equal, this converts nothing: a number never equals a text. Value() looks
// through a reference on the other side.
bool N5cNumber::Equals(N5cResource& other) {
    N5cResource* value = other.Value();
    return value->GetKind() == Kind::Number && static_cast<N5cNumber*>(value)->number == number;
}

N5String N5cNumber::Describe() { return NumberText(number); }

// Handle and Give come here for what isn't an object. Each call makes a new one: a number object,
// or an empty list for nil; Nothing gives an empty handle.
N5cHandle ScriptValue::MakeObject() const {
    if (IsNumber())
        return N5cHandle::New<N5cNumber>(Number());
    return IsNothing() ? N5cHandle() : N5cHandle::New<N5cList>();
}

// Reports success whatever the text holds, so a number with a text on its right never ends in
// NotComparable.
ScriptResult N5cString::ToNumber(double& number) {
    number = LeadingNumber(text);
    return ScriptResult::Success;
}

ScriptResult N5cString::ToString(N5String& result) {
    result = text;
    return ScriptResult::Success;
}

ScriptResult N5cString::BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) {
    // `other` may view this buffer, so it has to live until the operator is done. A right side
    // that is a text already is viewed in place without a copy.
    N5String converted;
    std::string_view other;
    if (right && right->Value()->GetKind() == Kind::String)
        other = static_cast<N5cString*>(right->Value())->text;
    else if (const ScriptResult code = right ? right->ToString(converted) : ScriptResult::NotSupported;
             code != ScriptResult::Success)
        return NotComparable(word, code, result);
    else
        other = converted;

    if (word == ScriptWord::Add) {
        // Checked before Concat, so an oversized text is refused before memory is taken for it.
        // The text "10" plus the number 5 gives "105".
        RefuseLong(text.Length() + other.size());
        result = N5cHandle::New<N5cString>(N5String::Concat(text, other));
        return ScriptResult::Success;
    }
    if (!IsComparison(word))
        return ScriptResult::NotSupported;
    double compared;
    // compare gives a negative, zero or positive number, which is then compared with 0 by the same
    // word. The order is by characters, so "10" is less than "9". The code needs no check, because
    // IsComparison lets through only words that succeed.
    CalculateNumbers(word, text.View().compare(other), 0, compared);
    result = N5cHandle::New<N5cNumber>(compared);
    return ScriptResult::Success;
}

N5cHandle N5cString::Clone() { return N5cHandle::New<N5cString>(text); }

bool N5cString::Equals(N5cResource& other) {
    N5cResource* value = other.Value();
    return value == this ||
           (value->GetKind() == Kind::String && static_cast<N5cString*>(value)->text == text);
}

// Mixes in eight bytes at a time: a text of 11 bytes goes in as 8 and 3. Starting from the length
// sets apart texts that differ only in zero bytes at the end.
void N5cString::MakeHash() {
    std::uint64_t mixed = text.Length();
    const char* from = text.CharPtr();
    for (std::uint32_t left = text.Length(); left > 0;) {
        // Cleared in each round, so that a short last piece is filled up with zeros and not with
        // bytes of the piece before.
        std::uint64_t letters = 0;
        const std::uint32_t taken = std::min<std::uint32_t>(left, sizeof(letters));
        std::memcpy(&letters, from, taken);
        mixed = (mixed ^ letters) * 0x9E3779B97F4A7C15u;
        // Brings the upper half down, because only the lower 32 bits are kept at the end.
        mixed ^= mixed >> 32;
        from += taken;
        left -= taken;
    }
    hash = static_cast<std::uint32_t>(mixed) | 1; // 0 means that there is none yet
}

// A result of 0 isn't remembered: NameNumber asks again next time, so a text that becomes a name
// later is still found.
void N5cString::FindName() { name = KnownNumberOfName(text); }

// Detach passes on the references without counting again. The tail must be a list or empty, as the
// cast doesn't check it.
N5cList::N5cList(ScriptValue head, N5cHandle tail)
    : N5cResource(Kind::List)
    , head(head)
    , tail(static_cast<N5cList*>(tail.Detach())) {}

// A null head becomes Nothing, because the pointer adds no bits to that pattern; such a cell ends
// a list.
N5cList::N5cList(N5cResource* head, N5cList* tail)
    : N5cResource(Kind::List)
    , head(head)
    , tail(tail) {
    if (head)
        head->AddRef();
    if (tail)
        tail->AddRef();
}

N5cList::~N5cList() {
    if (head.IsObject())
        ReleaseNested(head.Object());
    // When this was the last reference to the next cell, that cell's destructor releases its own
    // tail in turn, so the nesting can grow with the length of the list.
    if (tail)
        ReleaseNested(tail);
}

// Swaps a plain number or nil for an object of the same value, which the cell then owns. That is
// why Head can return a bare pointer that lasts as long as the cell keeps it.
void N5cList::MakeHead() const { head = ScriptValue(head.Handle().Detach()); }

// The closing empty cell isn't counted: a list made by Of from two objects has three cells and
// length 2.
std::uint32_t N5cList::Length() const {
    std::uint32_t length = 0;
    for (const N5cList* cell = this; cell && !cell->head.IsNothing(); cell = cell->tail)
        ++length;
    return length;
}

// The pointer isn't held for the caller. Asking may turn a plain head into an object, which
// ValueAt doesn't do.
N5cResource* N5cList::At(std::uint32_t index) const {
    const N5cList* cell = this;
    while (cell && index-- > 0)
        cell = cell->tail;
    return cell ? cell->Head() : nullptr;
}

ScriptValue N5cList::ValueAt(std::uint32_t index) const {
    const N5cList* cell = this;
    while (cell && index-- > 0)
        cell = cell->tail;
    return cell ? cell->head : ScriptValue::Nothing();
}

N5cHandle N5cList::Of(std::initializer_list<N5cHandle> values) {
    N5cHandle list = N5cHandle::New<N5cList>();
    // Built from the back, since a cell needs its tail when it is made. Without values the result
    // is the single empty cell, which is nil.
    for (auto value = std::rbegin(values); value != std::rend(values); ++value)
        list = N5cHandle::New<N5cList>(value->Get(), static_cast<N5cList*>(list.Get()));
    return list;
}

ScriptResult N5cList::ToList(N5cHandle& list) {
    list = N5cHandle(this, true);
    return ScriptResult::Success;
}

N5cHandle N5cList::Clone() {
    constexpr int Deepest = 1000; // lists inside each other: their copies stand on the thread's stack
    thread_local int depth = 0;
    // Counts only lists nested through heads, per thread; the length of a list doesn't matter.
    // 1000 levels pass and the next one throws.
    if (depth >= Deepest)
        throw N5cException("stack overflow");
    // The destructor lowers the count even when a copy further in throws; otherwise the thread
    // would keep the lost levels.
    struct Level {
        Level() { ++depth; }
        ~Level() { --depth; }
    } level;
    // Cells know only the next one, so they are gathered first and then copied from last to first,
    // without recursion along the tail.
    std::vector<const N5cList*> cells;
    for (const N5cList* cell = this; cell; cell = cell->tail)
        cells.push_back(cell);
    N5cHandle copy;
    for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) {
        const ScriptValue head = (*cell)->head;
        // Objects are cloned, and the new cell takes over the clone's reference; plain numbers and
        // nil are copied as they are.
        copy = N5cHandle::New<N5cList>(head.IsObject() ? ScriptValue(head.Object()->Clone().Detach()) : head,
                                       std::move(copy));
    }
    return copy;
}

N5String N5cList::Describe() {
    if (IsEmpty())
        return "nil";
    N5String text = "(";
    for (const N5cList* cell = this; cell && !cell->head.IsNothing(); cell = cell->tail) {
        if (cell != this)
            text += ",";
        text += DescribeValue(cell->Head());
    }
    return text + ")";
}

// The value is shared, not cloned: after a list is assigned, both places hold the same list.
ScriptResult N5cReference::Assign(N5cResource& value) {
    // What the new value stands for, not the place: a variable assigned to itself would end in itself.
    target = N5cHandle(value.Value(), true);
    return ScriptResult::Success;
}
