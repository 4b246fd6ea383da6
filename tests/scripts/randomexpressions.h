// Writes expressions for random programs (randomprograms.h), of any type, from the variables and functions
// that the place in the program can use.
#pragma once

#include <map>
#include <random>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace random_programs {

struct variable {
    std::string name, type;
    bool is_read_only = false;
};
struct function {
    std::string name, result;
    bool is_event;
    std::vector<std::pair<std::string, std::string>> parameters;  // mode and type
    std::string renewed;  // the array that the function replaces; most calls pass one of its items
};

extern const std::vector<std::string> numbers, single_types;
extern const std::map<std::string, std::vector<variable>> members;  // by structure or class

bool is_array(const std::string& type);
bool has_bounds(const std::string& type);
std::string item_of(const std::string& type);
bool is_number(const std::string& type);
bool is_structure(const std::string& type);
bool is_held_by_any(const std::string& type);
std::string declared(const variable& each);
// Returns a value with all its items and objects.
std::string whole(const std::string& type);

// `depth` is the number of levels that an expression may still nest.
class expression_writer {
  protected:
    explicit expression_writer(unsigned seed) : random_(seed) {}

    bool chance(unsigned percent) { return random_() % 100 < percent; }
    template <typename T>
    T one_of(const std::vector<T>& all) {
        return all[random_() % all.size()];
    }
    std::string one_of(std::initializer_list<const char*> all) { return all.begin()[random_() % all.size()]; }

    std::string value(const std::string& type, int depth);
    std::string literal(const std::string& type);
    // Returns a variable, or a part of one.
    std::string place(const std::string& type, bool is_written);
    std::string call(const function& called, int depth, std::string text = {});
    // Replaces each % in the pattern by a value of the next type.
    std::string filled(std::string_view pattern, const std::vector<std::string>& of_types, int depth);

    // Returns a variable that is never null, for which translated code has steps of its own.
    static std::string steady_variable(const std::string& type);
    std::string steady_value(const std::string& type, int depth);

    std::mt19937 random_;
    std::vector<std::string> counters_;
    std::vector<variable> variables_;
    std::vector<function> functions_;
    std::size_t callable_ = 0;  // how many of the functions may be called
    bool has_ancestor_ = false;

  private:
    void find_places(const std::string& text, const std::string& type, const std::string& wanted, int depth,
                     std::vector<std::string>& found);
    std::string subscript();
    std::string some_array();
    std::string condition(int depth);
    std::string computed_text(int depth);
    std::string computed_number(const std::string& type, int depth);
    std::string computed(const std::string& type, int depth);

    bool is_steady_ = false;
};

}  // namespace random_programs
