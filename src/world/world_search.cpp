#include "world/world_search.h"

#include <algorithm>

#include "core/text.h"
#include "engine/text_field.h"
#include "game/i18n.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "shell/client.h"
#include "world/world_cards.h"

namespace kelbrin {

// ── Matching ────────────────────────────────────────────────────────────────────────────────────

std::vector<SearchMatch> PlayerSearch::matches(std::string_view query,
                                               const ViewMap<OtherPlayer>& players,
                                               std::string_view own_name) {
  const std::string wanted = to_lower(trimmed(query));
  std::vector<SearchMatch> first, second;
  for (const auto& [id, player] : players) {
    const std::string name = player.text("name");
    SearchMatch match{std::string(WorldKeys::PLAYER).append(id), name, player};
    const size_t at = to_lower(name).find(wanted);
    if (wanted.empty()) {
      if (player.flag("online") && !player.flag("bot")) first.push_back(std::move(match));
    } else if (at == 0) {
      first.push_back(std::move(match));
    } else if (at != std::string::npos) {
      second.push_back(std::move(match));
    }
  }
  const auto by_name = [](const SearchMatch& a, const SearchMatch& b) {
    return natural_less(a.name, b.name);
  };
  std::ranges::stable_sort(first, by_name);
  std::ranges::stable_sort(second, by_name);
  std::ranges::move(second, std::back_inserter(first));
  if (!wanted.empty() && to_lower(own_name).find(wanted) != std::string::npos) {
    first.insert(first.begin(), {std::string(WorldKeys::HOME), std::string(own_name), {}});
  }
  if (first.size() > LIMIT) first.resize(LIMIT);
  return first;
}

// ── Dialog ──────────────────────────────────────────────────────────────────────────────────────

namespace {

std::string caption(const SearchMatch& match) {
  if (match.player.empty()) return match.name + tr(" · that's you"_t);
  return match.name + I18n::fmt(" · HQ %d"_t, {match.player.whole("hq", 1)}) +
         (match.player.flag("bot") ? tr(" · bot"_t) : std::string()) +
         tr(match.player.flag("online") ? " · online"_t : " · offline"_t);
}

}  // namespace

WorldSearch::WorldSearch() {
  button_ = add<Layer>(UiLayers::FIELD_CARD)
                ->add(UiKit::button("Search"_t, UiKit::DARK, {110, 64}, 22))
                ->name("Search")
                ->on_press([this] { open(); });

  dialog_ = add<Layer>(UiLayers::SEARCH)->visible(false);
  shade_ = dialog_->add<ColorRect>(Color{0, 0, 0, 0.55f})->fill()->pointer(Pointer::STOP);
  panel_ = dialog_->add<Panel>()->look("ModalPanel");
  panel_->name("SearchPanel");
  Column* column = panel_->add<Column>()->gap(UiKit::GAP_TIGHT);
  Row* header = column->add(UiKit::row(10));
  header->add(UiKit::label("Find player"_t, 30, UiKit::GOLD))->expand_x();
  header->add(UiKit::close_button())->on_press([this] { close(); });
  field_ = column->add<TextField>()->name("SearchName");
  field_->placeholder("General's name"_t)->greatest_length(16)->least({0, 66})->font_size(24);
  field_->text_changed.connect(*this, [this](const std::string&) { fill(); });
  message_ = column->add(UiKit::label({}, 20, UiKit::DIM, true));
  rows_ = column->add<ScrollArea>()->expand_y()->add<Column>()->gap(8)->expand_x();
  rows_->name("Found");
}

void WorldSearch::on_ready() {
  shade_->resized.connect(this, &WorldSearch::place);
  UiBack::add(panel_, [this] { close(); });
  TapOutside::attach(panel_, [this] { close(); });
  place();
}

void WorldSearch::place() {
  constexpr double MARGIN = 24, TOP = 120, GREATEST = 760, BELOW = 240;
  const Edges safe = SafeInsets::margins(tree());
  const Vec2 view = tree()->view_size();
  button_->place({16 + safe.left, 176 + safe.top, 0, 0});
  panel_->place({MARGIN + safe.left, TOP + safe.top, view.x - 2 * MARGIN - safe.left - safe.right,
                 std::min(GREATEST, view.y - safe.top - TOP - BELOW)});
}

void WorldSearch::open() {
  dialog_->visible(true);
  field_->text("");
  fill();
  field_->take_focus();
}

void WorldSearch::close() {
  field_->drop_focus();
  dialog_->visible(false);
}

void WorldSearch::fill() {
  rows_->clear();
  message_->visible(true);
  const ViewMap<OtherPlayer>& players = net().others.players;
  const bool all = trimmed(field_->text()).empty();
  const auto found = PlayerSearch::matches(field_->text(), players, game().profile().text("name"));
  if (players.empty()) {
    message_->text(
        "Players are visible in the shared world when the game is connected to the server."_t);
    return;
  }
  if (found.empty()) {
    message_->text(all ? "Nobody online right now."_t : "Nobody with that name."_t);
  } else {
    message_->text("Online now:"_t)->visible(all);
  }
  for (const SearchMatch& match : found) {
    rows_->add(UiKit::button(caption(match), UiKit::DARK, {0, 66}, 22))
        ->align(TextAlign::LEFT)
        ->clipped()
        ->on_press(match.key, [this](const auto& key) {
          close();
          picked(key);
        });
  }
}

}  // namespace kelbrin
