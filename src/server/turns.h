// Whose message is next. The household that has used least of the server's time goes first, so
// whoever sends a lot, or asks for dear things, waits for himself; within a household its links
// take turns.
//
//   turns.add(household, link);  // for each message that waits, one after the other
//   Link* link = turns.take();   // … let it speak …
//   turns.spent(seconds);
#pragma once

#include <algorithm>
#include <deque>
#include <set>
#include <string>
#include <tuple>
#include <unordered_map>
#include <utility>

namespace kelbrin {

template <class Link>
class Turns {
 public:
  bool empty() const { return order_.empty(); }

  void add(const std::string& name, Link* link) {
    if (households_.size() >= clear_at_) forget();
    Household& household = households_[name];
    household.links.push_back(link);
    // Who was silent has saved up nothing.
    household.used = std::max(household.used, now_);
    if (household.links.size() == 1 && name != speaks_) order_.emplace(household.used, name);
  }

  Link* take() {
    auto first = order_.extract(order_.begin());
    std::tie(now_, speaks_) = std::move(first.value());
    std::deque<Link*>& links = households_[speaks_].links;
    Link* link = links.front();
    links.pop_front();
    return link;
  }
  // On the one that was taken last.
  void spent(double seconds) {
    Household& household = households_[speaks_];
    household.used += seconds;
    if (!household.links.empty()) order_.emplace(household.used, speaks_);
    speaks_.clear();
  }

 private:
  struct Household {
    double used = 0;  // seconds
    std::deque<Link*> links;
  };
  // Those who are silent and have used no more than everybody else.
  void forget() {
    std::erase_if(households_, [this](const auto& entry) {
      return entry.second.links.empty() && entry.second.used <= now_ && entry.first != speaks_;
    });
    clear_at_ = std::max<size_t>(64, households_.size() * 2);
  }

  std::unordered_map<std::string, Household> households_;
  std::set<std::pair<double, std::string>> order_;  // of those whose links wait
  double now_ = 0;                                  // what the last one had used when it was taken
  std::string speaks_;                              // the household of that one
  size_t clear_at_ = 64;
};

}  // namespace kelbrin
