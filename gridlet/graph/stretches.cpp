#include "stretches.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace gridlet {

namespace {

constexpr double none = std::numeric_limits<double>::quiet_NaN();

// Limits amounts so that their sums can't overflow.
double amount_of(const graph::series& from, std::size_t category) {
    constexpr double largest = 1e300;
    const double amount = category < from.amounts.size() ? from.amounts[category] : none;
    return std::isnan(amount) ? none : std::clamp(amount, -largest, largest);
}

bool is_of(graph_kind kind, std::initializer_list<graph_kind> ones) { return std::ranges::count(ones, kind); }

}  // namespace

bool is_in_shares(graph_kind kind) {
    return is_of(kind,
                 {graph_kind::columns_in_shares, graph_kind::bars_in_shares, graph_kind::areas_in_shares});
}
bool is_stacked(graph_kind kind) {
    return is_in_shares(kind) ||
           is_of(kind, {graph_kind::columns_stacked, graph_kind::bars_stacked, graph_kind::areas_stacked});
}

stretches::stretches(const graph& shown) : categories_(shown.categories.size()) {
    all_.resize(shown.all.size() * categories_, {none, none});
    double lowest = std::numeric_limits<double>::infinity(), highest = -lowest;
    const bool is_area = shown.kind >= graph_kind::areas && shown.kind <= graph_kind::areas_in_shares;
    for (std::size_t category = 0; category < categories_; ++category) {
        double whole = 0, above = 0, below = 0;
        for (const graph::series& each : shown.all)
            if (const double amount = amount_of(each, category); !std::isnan(amount))
                whole += std::abs(amount);
        for (std::size_t i = 0; i < shown.all.size(); ++i) {
            double amount = amount_of(shown.all[i], category);
            // A missing amount counts as 0 in stacked areas, so that the areas above continue.
            if (std::isnan(amount) && is_area && is_stacked(shown.kind)) amount = 0;
            if (std::isnan(amount)) continue;
            if (is_in_shares(shown.kind)) amount = whole > 0 ? amount / whole : 0;
            double& end = amount < 0 && !is_area ? below : above;
            const double from = is_stacked(shown.kind) ? end : 0;
            end = from + amount;
            all_[i * categories_ + category] = {from, end};
            lowest = std::min(lowest, end);
            highest = std::max(highest, end);
        }
    }
    if (lowest <= highest) {
        lowest_ = lowest;
        highest_ = highest;
    }
}

}  // namespace gridlet
