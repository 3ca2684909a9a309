// One player's whole game: the state record, which is saved, loaded and sent as it stands, and the
// queues in which rules leave what views must hear. Rules change the game only through this; they
// raise no events.
//
// A process may hold thousands of these, so whatever differs by player is kept here and nowhere
// else.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/value.h"
#include "game/amounts.h"
#include "game/change_topic.h"
#include "game/i18n.h"
#include "game/records.h"

namespace kelbrin {

// A reward popup that waits to be shown.
struct RewardEntry {
  Message title;
  RewardBundle items;
};

class GameCore {
 public:
  // Format of the state record, stored in its "v".
  static constexpr int64_t VERSION = 1;

  Edit<SavedGame> state{};

  // Topics in the order in which each was first touched.
  std::vector<std::string> dirty;
  // English texts or note records (I18n::note).
  std::vector<Value> notices;
  std::vector<RewardEntry> rewards;
  // Records with at least kind, title and text.
  std::vector<View<>> news;
  // The running command has cost diamonds, alliance points or money.
  bool paid = false;

  // In the shared world: set on the server, and on the client once a snapshot was taken over.
  bool shared_world = false;
  std::string who;     // this player's id there
  bool admin = false;  // may use developer commands there; set by the server program

  // How this player sees the world map. The record of sites taken by real players' bases (site id →
  // player id) is one for all players of a server.
  Cell home_cell{64, 64};
  Dict claimed;
  bool hide_free_bases = false;

  double now() const { return state.num("clock"); }
  // The clock never goes back.
  void advance(double seconds);

  void touch(std::string_view topic);
  void notify(Value notice) { notices.push_back(std::move(notice)); }
  // Kinds: "gather", "win", "loss", "home", "info", "attack". Other fields come from `extra`.
  void tell(std::string_view kind, const Message& title, const Message& text,
            const Edit<NewsItem>& extra = {});

  // The generator's state lies in the record, so a saved game repeats its rolls.
  double rand();  // in [0, 1)
  int64_t rand_int(int64_t from, int64_t to);
  // One draw, walked through the rows in table order by their `weight`. The table must not be
  // empty.
  template <class Rows>
  const auto& pick_weighted(const Rows& rows);

  // ── Sections ──────────────────────────────────────────────────────────────────────────────────
  // core.section<Profile>("profile"), core.list<March>("marches"), core.map<Plot>("slots"),
  // core.map("troops").

  // For questions: they take a `const GameCore&`, create nothing and cannot write.
  template <class R>
  View<R> section(MemberName<SavedGame, Record::RECORD, R> name) const {
    return state.record<R>(name);
  }
  template <class R>
  Views<R> list(MemberName<SavedGame, Record::LIST, R> name) const {
    return state.records<R>(name);
  }
  template <class R>
  ViewMap<R> map(MemberName<SavedGame, Record::MAP, R> name) const {
    return state.map<R>(name);
  }
  const Views<> list(MemberName<SavedGame, Record::LIST> name) const { return state.list(name); }
  View<> map(MemberName<SavedGame, Record::MAP> name) const { return state.dict(name); }

  // For what changes the game: a missing one, or one of another kind, is replaced by a new empty
  // one.
  template <class R>
  Edit<R> section(MemberName<SavedGame, Record::RECORD, R> name) {
    return state.own_record<R>(name);
  }
  template <class R>
  Edits<R> list(MemberName<SavedGame, Record::LIST, R> name) {
    return state.own_records<R>(name);
  }
  template <class R>
  EditMap<R> map(MemberName<SavedGame, Record::MAP, R> name) {
    return state.own_map<R>(name);
  }
  List list(MemberName<SavedGame, Record::LIST> name) { return state.own_list(name); }
  Dict map(MemberName<SavedGame, Record::MAP> name) { return state.own_dict(name); }

  double res(std::string_view id) const { return map("res").num(id); }
  // Negative amounts take; nothing goes below zero.
  void add_res(std::string_view id, double amount);
  bool can_pay(const ResourceCost& cost) const;
  // What is missing, rounded up; empty when all is there.
  ResourceCost lack(const ResourceCost& cost) const;
  // All or nothing.
  bool pay(const ResourceCost& cost);

  int64_t item_count(std::string_view id) const { return map("items").whole(id); }
  void add_item(std::string_view id, int64_t count);
  // Gives resources, heroes and items; `show` also queues a reward popup.
  void grant(const View<>& bundle, const Message& title = {}, bool show = true);

  // Lifetime total.
  int64_t counter(std::string_view key) const { return map("counters").whole(key); }
  // Adds to the lifetime and today's counter and to the running events.
  void count(std::string_view key, int64_t amount = 1);
};

template <class Rows>
const auto& GameCore::pick_weighted(const Rows& rows) {
  double sum = 0;
  for (const auto& row : rows) sum += row.weight;
  double left = rand() * sum;
  for (const auto& row : rows) {
    left -= row.weight;
    if (left < 0) return row;
  }
  return *(std::end(rows) - 1);
}

}  // namespace kelbrin
