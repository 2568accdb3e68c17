// Compiles patterns and searches text with PCRE2. The macro must stand before the include, because
// it selects the library's 32-bit functions. search() and search_all() check the pattern and the
// start position, then match() runs one search and copies the positions out of a result block that
// all patterns share. That copy must be complete before the next search overwrites the block.
#define PCRE2_CODE_UNIT_WIDTH 32
#include <pcre2.h>

#include <godot_cpp/classes/reg_ex.hpp>

// The 32-bit version of PCRE2 reads our strings as they are, so its positions are code points.

namespace godot {

namespace {

// Counts the whole match as group 0, so groups 1 to 99 can be reported.
constexpr uint32_t MAX_GROUPS = 100;
constexpr int SEARCHES_BEFORE_JIT = 50; // compiling to machine code costs as much as many searches

pcre2_code *code_of(void *code) { return static_cast<pcre2_code *>(code); }

// One result block for all patterns; matches copy what they need.
pcre2_match_data *shared_result() {
    static pcre2_match_data *data = pcre2_match_data_create(MAX_GROUPS, nullptr);
    return data;
}

// Gives up after a fraction of a second if a text makes the pattern backtrack without end.
pcre2_match_context *shared_context() {
    static pcre2_match_context *context = [] {
        pcre2_match_context *made = pcre2_match_context_create(nullptr);
        // Beyond this limit pcre2_match() returns a negative error, which match() reports as "not
        // found".
        pcre2_set_match_limit(made, 1000000);
        return made;
    }();
    return context;
}

} // namespace

String RegExMatch::get_string(int64_t group) const {
    Span span = group_at(group);
    // A group with a negative start gives an empty string. substr() wants a length, so a span from
    // 3 to 7 asks for 4 characters.
    return span.start < 0 ? String() : subject.substr(span.start, span.end - span.start);
}

void RegExMatch::_bind_methods() {
    ClassDB::bind_method(D_METHOD("get_string", "group"), &RegExMatch::get_string, 0);
    ClassDB::bind_method(D_METHOD("get_start", "group"), &RegExMatch::get_start, 0);
    ClassDB::bind_method(D_METHOD("get_end", "group"), &RegExMatch::get_end, 0);
}

RegEx::~RegEx() { clear(); }

// Also restarts the count of searches, so that the next pattern gets its own machine code when it
// has been used often enough.
void RegEx::clear() {
    if (code) pcre2_code_free(code_of(code));
    code = nullptr;
    searches = 0;
}

// Returns an object even if the pattern is faulty; its searches then print an error and find
// nothing.
Ref<RegEx> RegEx::create_from_string(const String &pattern, bool show_error) {
    Ref<RegEx> made;
    made.instantiate();
    made->compile(pattern, show_error);
    return made;
}

Error RegEx::compile(const String &pattern, bool show_error) {
    // The old pattern goes first, so after a failed compile() there is no pattern rather than the
    // previous one.
    clear();
    int fault = 0;
    PCRE2_SIZE place = 0;
    code = pcre2_compile(reinterpret_cast<PCRE2_SPTR>(pattern.ptr()), size_t(pattern.length()), PCRE2_DUPNAMES, &fault,
                         &place, nullptr);
    if (code) return OK;
    if (show_error) {
        PCRE2_UCHAR message[256] = {};
        pcre2_get_error_message(fault, message, std::size(message));
        ERR_PRINT(
            vformat("%d: %s in \"%s\"", int64_t(place), String(reinterpret_cast<const char32_t *>(message)), pattern));
    }
    return FAILED;
}

// Needs a compiled pattern and a `from` between 0 and the text's length; both callers check this.
bool RegEx::match(const String &text, int64_t from, Ref<RegExMatch> &result) const {
    // Equality makes this happen once per pattern, at its 50th search. If it fails, pcre2_match()
    // goes on interpreting the pattern.
    if (++searches == SEARCHES_BEFORE_JIT) pcre2_jit_compile(code_of(code), PCRE2_JIT_COMPLETE);
    pcre2_match_data *data = shared_result();
    // Passes the whole text with an offset instead of a substring, so that lookbehinds and "^"
    // still see what precedes `from`.
    int groups = pcre2_match(code_of(code), reinterpret_cast<PCRE2_SPTR>(text.ptr()), size_t(text.length()),
                             size_t(from), 0, data, shared_context());
    // Machine code has a small fixed stack. The interpreter takes its memory from the heap, so it
    // can still finish such a search.
    if (groups == PCRE2_ERROR_JIT_STACKLIMIT)
        groups = pcre2_match(code_of(code), reinterpret_cast<PCRE2_SPTR>(text.ptr()), size_t(text.length()),
                             size_t(from), PCRE2_NO_JIT, data, shared_context());
    if (groups < 0) return false;
    uint32_t count = 0;
    // pcre2_match() reports only up to the last group that took part. "(a)|(b)" on "a" returns 2,
    // yet the result needs three entries so that group 2 can be asked for.
    pcre2_pattern_info(code_of(code), PCRE2_INFO_CAPTURECOUNT, &count);
    const PCRE2_SIZE *places = pcre2_get_ovector_pointer(data);
    result.instantiate();
    result->subject = text;
    result->groups.resize(std::min(count + 1, MAX_GROUPS));
    // 0 means that the match had more groups than the block holds; all places that did fit are
    // then valid.
    for (size_t i = 0; i < result->groups.size() && (groups == 0 || int(i) < groups); i++)
        if (places[2 * i] != PCRE2_UNSET) result->groups[i] = {int64_t(places[2 * i]), int64_t(places[2 * i + 1])};
    return true;
}

Ref<RegExMatch> RegEx::search(const String &text, int64_t from) const {
    Ref<RegExMatch> result;
    ERR_FAIL_COND_V_MSG(!code, result, "A search needs a compiled pattern.");
    // The end of the text is a valid start, since a pattern such as "$" matches there. Any
    // position outside gives null, like a failed search.
    if (from >= 0 && from <= text.length()) match(text, from, result);
    return result;
}

TypedArray<RegExMatch> RegEx::search_all(const String &text, int64_t from) const {
    TypedArray<RegExMatch> results;
    ERR_FAIL_COND_V_MSG(!code, results, "A search needs a compiled pattern.");
    while (from >= 0 && from <= text.length()) {
        Ref<RegExMatch> found;
        if (!match(text, from, found)) break;
        results.push_back(found);
        // After an empty match the search moves on by one, or it would find the same place
        // forever. "a*" on "baac" gives 0-0, 1-3, 3-3 and 4-4, then stops at 5.
        from = found->get_end() > found->get_start() ? found->get_end() : found->get_end() + 1;
    }
    return results;
}

void RegEx::_bind_methods() {
    ClassDB::bind_method(D_METHOD("compile", "pattern", "show_error"), &RegEx::compile, true);
    ClassDB::bind_method(D_METHOD("clear"), &RegEx::clear);
    ClassDB::bind_method(D_METHOD("is_valid"), &RegEx::is_valid);
    ClassDB::bind_method(D_METHOD("search", "text", "from"), &RegEx::search, 0);
    ClassDB::bind_method(D_METHOD("search_all", "text", "from"), &RegEx::search_all, 0);
}

} // namespace godot
