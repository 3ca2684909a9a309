#include "base/base_view.h"

#include <algorithm>

#include "base/action_bar.h"
#include "base/base_field.h"
#include "base/building_overlay.h"
#include "base/guide_arrow.h"
#include "base/harvester.h"
#include "base/ore_field.h"
#include "base/sign_places.h"
#include "core/build_facts.h"
#include "core/format.h"
#include "core/message_id.h"
#include "core/messages.h"
#include "core/projection.h"
#include "engine/loader.h"
#include "engine/waits.h"
#include "fields/building_art.h"
#include "fields/field_signs.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/rules/base_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/quest_rules.h"
#include "kit/popups.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

constexpr double REFRESH_STEP = 0.25;  // seconds
constexpr int64_t GUIDE_UNTIL_HQ = 6;  // the arrow follows the main quest below that level
constexpr int64_t FIRST_LOOK_HQ = 2;   // up to which the first view shows the arrow
constexpr std::string_view TOPICS[] = {ChangeTopic::SLOTS,    ChangeTopic::BUILDS,
                                       ChangeTopic::ALL,      ChangeTopic::RES,
                                       ChangeTopic::ALLIANCE, ChangeTopic::BOOSTS};

// Pages that the actions of a building open.
struct ActionPage {
  ActionName action;
  PageName screen;
  std::string_view tab = {};
};
constexpr ActionPage ACTION_PAGES[] = {
    {"info", "screen.building", "info"},
    {"upgrade", "screen.building", "upgrade"},
    {"build", "screen.building", "upgrade"},
    {"speed", "screen.speedup"},
    {"train", "screen.troops"},
    {"research", "screen.research"},
    {"recruit", "screen.heroes", "recruit"},
    {"heal", "screen.troops", "hospital"},
    {"alliance", "screen.alliance"},
};

}  // namespace

// ── Start ───────────────────────────────────────────────────────────────────────────────────────

void BaseView::start_up(std::shared_ptr<IsoV2Traffic> traffic) {
  traffic_ = std::move(traffic);
  camera_ = parent()->child<FieldCamera>("Camera");
  signs_ = parent()->child("Overlays");
  // All pictures at once, on all processors; those that are loaded already cost nothing.
  std::vector<BackgroundTaskRef> loads;
  std::vector<TextureRef> held;
  const Resources files = resources();
  held.resize(files.size());
  for (size_t i = 0; i < files.size(); ++i) {
    loads.push_back(Loader::run("building", [&held, &files, i](BackgroundTask&) {
      held[i] = Texture::load(files[i].path, files[i].use);
    }));
  }
  for (const BackgroundTaskRef& load : loads) load->join();

  add_plots();
  Scenery& scenery = *field_.scenery();
  if (!scenery.terrain->layout.ore().empty()) {
    ore_ = add<BaseFields>(scenery, *parent()->child("Ground"), *parent()->child("Objects"));
  }
  wires_.emplace(*parent(), *scenery.terrain);
  guide_ = signs_->add<GuideArrow>();
  guide_->visible(false)->draw_order(BuildingOverlay::ACTIONS);
  bar_ = signs_->add<BaseActionBar>();
  bar_->draw_order(BuildingOverlay::ACTIONS);
  bar_->action.connect(*this,
                       [this](const std::string& slot, ActionName action) { act(slot, action); });
  UiBack::add(bar_, [this] { select({}); });
  // Once the HUD has its places in the turned view, too.
  tree()->view_resized.connect(*this, [this] {
    after(0.1, [this] {
      if (const Plot* chosen = plot(selected_)) look_at(*chosen);
    });
  });

  game().changed.connect(this, &BaseView::hear);
  every(REFRESH_STEP, [this] { refresh(); });
  refresh();
  frame_steps(true);
  if (guide_->visible() && !first_slot().empty()) {
    camera_->nudge_to(guide_->position() + first_offset(tree()->view_size()), 0);
  }
}

void BaseView::add_plots() {
  const IsoV2Terrain& terrain = *field_.scenery()->terrain;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (!terrain.layout.on_map(slot.id) || !Features::slot(slot.id)) continue;
    const Vec2 foot = terrain.layout.slot_rect(slot.id).real().centre();
    const int hidden = IsoV2Objects::behind_level(terrain, foot, terrain.height_at(foot));
    Element* layer = parent()->at(IsoV2Objects::layer_of(hidden) + "/Buildings");
    auto* view = layer->add<BuildingView>(terrain, slot.id);
    view->behind(hidden > 0);
    auto* overlay = signs_->add<BuildingOverlay>(*view);
    overlay->collect_pressed.connect(
        *this, [this](std::string slot_id) { start(collect(std::move(slot_id))); });
    overlay->action_pressed.connect(*this,
                                    [this](const std::string& slot_id, const std::string& action) {
                                      act_on_timer(slot_id, action);
                                    });
    plots_.push_back({view, overlay});
  }
}

std::vector<BuildingView*> BaseView::views() const {
  std::vector<BuildingView*> views;
  for (const Plot& plot : plots_) views.push_back(plot.view);
  return views;
}

BaseView::Plot* BaseView::plot(std::string_view slot_id) {
  const auto found = std::ranges::find_if(
      plots_, [slot_id](const Plot& plot) { return plot.view->slot_id() == slot_id; });
  return found == plots_.end() ? nullptr : &*found;
}

// ── In step with the game ───────────────────────────────────────────────────────────────────────

void BaseView::hear(std::string topic) {
  // Another state altogether: nothing in it has just been built or brought.
  if (topic == ChangeTopic::ALL) {
    for (Plot& plot : plots_) plot.seen_level = -1, plot.unloaded_at = -1;
  }
  if (std::ranges::find(TOPICS, topic) != std::end(TOPICS)) refresh();
}

// So that a first site, building or truck does not stop the game.
Task<> BaseView::load_next() {
  co_await seconds(BROWSER_BUILD ? 3 : 0.5);  // the start comes first, where files travel
  next_ = Loader::load(next_pictures());
}

void BaseView::refresh() {
  const GameCore& core = game().core;
  std::set<std::string, std::less<>> built;
  for (const Plot& plot : plots_) {
    const std::string& slot = plot.view->slot_id();
    if (BaseRules::level(core, slot) > 0 || !BaseRules::build_of(core, slot).empty()) {
      built.insert(slot);
    }
  }
  const bool other_plots = field_.built_slots() != built;
  if (other_plots) {
    start(load_next());
    wires_->refresh(built.contains(PowerLine::PLANT));
    field_.set_built_slots(std::move(built));
  }
  for (Plot& plot : plots_) refresh_plot(plot);
  bar_->refresh(core);
  point_the_way();
  arrange_signs();
  hide_covered_signs();
  if (other_plots) plots_changed();
}

void BaseView::refresh_plot(Plot& plot) {
  const GameCore& core = game().core;
  const std::string& slot = plot.view->slot_id();
  const int64_t level = BaseRules::level(core, slot);
  plot.view->apply(level, BaseRules::build_of(core, slot), core.now(),
                   BaseRules::unlocked(core, slot));
  plot.overlay->refresh(core);
  if (plot.seen_level >= 0 && level > plot.seen_level) celebrate(plot, level);
  plot.seen_level = level;
  if (ore_ && plot.view->type_id() == "refinery") keep_truck(plot);
}

// One truck for each refinery that stands.
void BaseView::keep_truck(Plot& plot) {
  if (plot.view->level() <= 0) {
    if (plot.truck) plot.truck->free();
    plot.truck = nullptr;
    plot.unloaded_at = -1;
  } else if (!plot.truck && BaseHarvester::art_ready()) {
    int index = 0;
    for (const BuildingSlot& slot : Buildings::SLOTS) {
      if (slot.id == plot.view->slot_id()) break;
      index += slot.type == "refinery";
    }
    plot.truck =
        parent()->child("Objects")->add<BaseHarvester>(traffic_, plot.view->slot_id(), index);
    plot.truck->unloaded.connect(*this, [this, &plot] { show_unloaded(plot); });
    plot.truck->mining_started.connect(
        *this, [this, &plot] { ore_->collect(plot.truck->driver().position()); });
  }
}

// What the refinery has made since the last time. The player collects it at the building.
void BaseView::show_unloaded(Plot& plot) {
  constexpr double FIRST_TRIP = 40, HOUR = 3600;  // seconds
  const GameCore& core = game().core;
  const double since = plot.unloaded_at < 0 ? core.now() - FIRST_TRIP : plot.unloaded_at;
  plot.unloaded_at = core.now();
  const double made = BaseRules::rate(core, plot.view->slot_id()) * (core.now() - since) / HOUR;
  const Vec2 at = plot.truck->driver().position();
  const Vec2 ground = IsoV2Math::project(at, terrain_of(*this).height_at(at));
  if (std::round(made) > 0) float_text(std::round(made), Res::GOLD, ground - Vec2{0, 70});
}

void BaseView::float_text(double amount, std::string_view resource, Vec2 place) {
  FloatText* text = signs_->add<FloatText>("+" + Res::short_text(amount),
                                           Texture::load(Res::icon(resource)), camera_->zoom());
  text->position(place)->draw_order(BuildingOverlay::NEWS);
}

void BaseView::celebrate(const Plot& plot, int64_t level) {
  std::string text = level > 1 ? fill(tr("Level %d"_t), {level}) : tr("Built!"_t);
  signs_->add<LevelBurst>(std::move(text), camera_->zoom())
      ->position(plot.view->top_point())
      ->draw_order(BuildingOverlay::NEWS);
}

void BaseView::point_the_way() {
  const GameCore& core = game().core;
  const int64_t quest = QuestRules::main_index(core);
  const bool other_quest = std::exchange(quest_, quest) != quest;
  if (other_quest || !BaseRules::build_of(core, guided_).empty()) guided_.clear();
  std::string wanted = guided_;
  if (wanted.empty() && BaseRules::hq(core) < GUIDE_UNTIL_HQ) wanted = QuestRules::main_slot(core);
  const Plot* found = plot(wanted);
  if (!found || found->view->building()) {
    guide_->visible(false);
  } else {
    // In a low view it comes nearer, to be seen over the building in the middle and its signs.
    constexpr double LOW_SHARE = 0.125, GAP = 12;
    const double low = std::max(tree()->view_size().y * LOW_SHARE, found->overlay->height() + GAP);
    guide_->show_at(found->view->top_point(), found->view->level() > 0
                                                  ? std::min(GuideArrow::LIFT, low)
                                                  : GuideArrow::LOT_LIFT);
  }
}

void BaseView::on_frame(double) {
  if (!nearly_equal(camera_->zoom(), zoom_)) {
    zoom_ = camera_->zoom();
    for (const Plot& plot : plots_) plot.overlay->zoom(zoom_);
    bar_->zoom(zoom_);
    guide_->zoom(zoom_);
    arrange_signs();
  }
  rest_unseen();
}

// Everything here is counted in view units from the field's origin, so that panning changes
// nothing.
void BaseView::arrange_signs() {
  if (zoom_ <= 0) return;
  const Rect bar = bar_->room().moved(bar_->position() * zoom_);
  std::vector<Rect> rooms;
  for (const Plot& plot : plots_) {
    const Rect room = plot.overlay->room();
    rooms.push_back(room.empty() ? room : room.moved(plot.overlay->position() * zoom_));
  }
  const std::vector<Vec2> ways = keep_apart(rooms);
  for (size_t i = 0; i < plots_.size(); ++i) {
    plots_[i].overlay->keep_aside(ways[i]);
    rooms[i] = rooms[i].moved(ways[i]);
    plots_[i].overlay->step_back(rooms[i].overlaps(bar) || lies_on_chosen(plots_[i], rooms[i]));
  }
  for (const Plot& plot : plots_) plot.overlay->raise_level(level_misleads(plot));
  // A level that peeps out from under another sign reads wrong.
  for (const Plot& plot : plots_) {
    const Rect level = plot.overlay->level_room().moved(plot.overlay->position() * zoom_);
    const auto hides = [&level](const Rect& sign) { return !sign.empty() && sign.overlaps(level); };
    plot.overlay->show_level(!level.empty() && !hides(bar) && std::ranges::none_of(rooms, hides));
  }
}

// The sign of a neighbour there would read as the chosen building's own. In view units from the
// field's origin.
bool BaseView::lies_on_chosen(const Plot& plot, const Rect& sign) const {
  constexpr double STEP = 16;
  if (selected_.empty() || plot.view->selected() || sign.empty()) return false;
  const BuildingView& chosen =
      *std::ranges::find_if(plots_, [](const Plot& one) { return one.view->selected(); })->view;
  for (double y = sign.y; y < sign.bottom(); y += STEP) {
    for (double x = sign.x; x < sign.right(); x += STEP) {
      if (chosen.hit(Vec2{x, y} / zoom_)) return true;
    }
  }
  return false;
}

void BaseView::hide_covered_signs() {
  if (UiCover::everywhere()) return;  // they shall stand there when the page goes
  const Vec2 view = tree()->view_size();
  // Of a sign at the view's edge what is left of it counts. One that shows in the gap between two
  // bars is as good as covered.
  const auto is_covered = [view](const Rect& sign) {
    const Rect left = sign.clipped({0, 0, view.x, view.y});
    const Vec2 middle = left.centre();
    return !left.empty() &&
           (UiCover::at(middle) ||
            (UiCover::at({left.x, middle.y}) && UiCover::at({left.right(), middle.y})) ||
            (UiCover::at({middle.x, left.y}) && UiCover::at({middle.x, left.bottom()})));
  };
  for (const Plot& plot : plots_) {
    const Vec2 at = parent()->to_view(plot.overlay->position());
    plot.overlay->below_hud(is_covered(plot.overlay->room().moved(at)),
                            is_covered(plot.overlay->level_room().moved(at)));
  }
}

// Below its own building, would the level lie on the next one and read as that one's?
bool BaseView::level_misleads(const Plot& plot) const {
  const Rect level = plot.overlay->level_room(false);
  const Vec2 foot = plot.view->on_field(plot.view->rect().real().end());
  const auto hits = [&](const Plot& other) {
    constexpr double FAR = 320;  // field px to the middle of what may stand there
    const Vec2 middle = other.view->position();
    if (&other == &plot || !other.view->shown() || middle.distance(foot) > FAR) return false;
    return std::ranges::any_of(std::array{0.0, 0.5, 1.0}, [&](double share) {
      const Vec2 point{lerp(level.x, level.right(), share), level.centre().y};
      return other.view->hit(plot.overlay->position() + point / zoom_);
    });
  };
  return !level.empty() && std::ranges::any_of(plots_, hits);
}

// Buildings beyond the view keep still: no smoke, no wheels.
void BaseView::rest_unseen() {
  const Rect seen = camera_->seen_rect();
  if (seen == seen_) return;
  seen_ = seen;
  hide_covered_signs();
  for (const Plot& plot : plots_) {
    const double half = (plot.view->rect().w + plot.view->rect().h) * IsoV2Math::HALF_CELL.x / 2;
    constexpr double ABOVE = 320;  // chimneys and their smoke
    const Vec2 foot = plot.view->on_field(plot.view->rect().real().centre());
    const Rect place{foot.x - half, foot.y - ABOVE, 2 * half, ABOVE + half};
    plot.view->visible(place.grown(32).overlaps(seen));
  }
}

// ── Taps ────────────────────────────────────────────────────────────────────────────────────────

bool BaseView::tap(Vec2 point) {
  const Plot* found = plot_at(point);
  const Plot* chosen = plot(selected_);
  if (!found && !chosen) return false;
  // A quick second tap would undo it or, on open ground, send the tank. It is meant only on another
  // building than the one whose actions the first tap has closed.
  if (!found || !chosen || found == chosen) tree()->input().renew();
  if (chosen) {
    select({});
    return true;
  }
  guided_.clear();
  const std::string slot_id = found->view->slot_id();
  if (found->overlay->wants_collecting()) {
    start(collect(slot_id));
  } else {
    select(slot_id);
  }
  return true;
}

// The frontmost building there, else one close by; a plate over a building stands for it.
BaseView::Plot* BaseView::plot_at(Vec2 point) {
  const Vec2 view_point = parent()->to_view(point);
  for (const double slack : {0.0, BuildingView::TAP_SLACK / std::max(camera_->zoom(), 0.05)}) {
    Plot* front = nullptr;
    for (Plot& plot : plots_) {
      if (!plot.view->shown() || !plot.view->hit(point, slack)) continue;
      if (!front || plot.view->position().y > front->view->position().y) front = &plot;
    }
    if (front) return front;
    for (Plot& plot : plots_) {
      if (plot.overlay->covers(view_point)) return &plot;
    }
  }
  return nullptr;
}

void BaseView::select(std::string_view slot_id) {
  if (Plot* before = plot(selected_)) before->view->select(false);
  Plot* now = plot(slot_id);
  selected_ = now ? slot_id : std::string_view();
  if (now) now->view->select(true);
  for (const Plot& plot : plots_) plot.overlay->refresh(game().core);
  if (now) {
    bar_->show_for(*now->view, game().core);
    look_at(*now);
  } else {
    bar_->hide_bar();
  }
  arrange_signs();
}

// The camera looks at the building, or past it where the HUD would cover its actions: beside the
// open drawer, and lower as far as its name stays in view. Where that is not enough, the actions
// themselves move up.
void BaseView::look_at(const Plot& plot) {
  constexpr double STEP = 12;
  const BuildingView& view = *plot.view;
  const Vec2 middle = view.on_field(view.rect().real().centre(), 1);
  const Vec2 size = tree()->view_size();
  const double zoom = camera_->zoom();
  bar_->raise(0);
  Rect bar = bar_->room().moved((bar_->position() - middle) * zoom + size / 2);

  double drawer = 0;
  while (drawer < size.x / 2 && UiCover::at({drawer, size.y / 2})) drawer += STEP;
  Vec2 place = middle;
  if (drawer > bar.x) place.x = camera_->within(middle - Vec2{drawer / 2 / zoom, 0}).x;
  bar = bar.moved({(middle.x - place.x) * zoom, 0});

  const auto covered = [&bar](double y) {
    return UiCover::at({bar.x, y}) || UiCover::at({bar.right(), y}) ||
           UiCover::at({bar.centre().x, y});
  };
  double top = size.y / 2, free = top;
  while (top > 0 && !covered(top)) top -= STEP;
  while (free < size.y && !covered(free)) free += STEP;
  const double hidden = bar.bottom() + 2 * STEP - free;  // below 0 when there is room to spare
  const double signs = (view.top_point().y - middle.y) * zoom + size.y / 2 - plot.overlay->height();
  const double lower = std::min(std::max(hidden, 0.0), signs - top - STEP);
  place = camera_->within(place + Vec2{0, lower / zoom});
  bar_->raise(std::max(hidden - (place.y - middle.y) * zoom, 0.0));
  camera_->nudge_to(place);
}

void BaseView::focus_slot(std::string_view slot_id) {
  if (!plot(slot_id)) return;
  select(slot_id);
  bar_->point_out(game().core);
  guided_ = slot_id;
  point_the_way();
}

// ── Actions ─────────────────────────────────────────────────────────────────────────────────────

void BaseView::act(const std::string& slot_id, ActionName action) {
  select({});
  if (action == "collect") return start(collect(slot_id));
  if (action == "march") return place_requested("screen.world");
  if (action == "quests") return place_requested("screen.quests");
  const auto* page = std::ranges::find(ACTION_PAGES, action, &ActionPage::action);
  if (page == std::end(ACTION_PAGES)) return;
  Edit<PageParams> params{};
  if (page->screen == "screen.building") params.set("slot", slot_id);
  if (action == "speed") params.set("timer", ItemRules::build_timer(slot_id));
  if (action == "train") params.set("cls", Buildings::trains(Buildings::type_of(slot_id)));
  if (!page->tab.empty()) params.set("tab", page->tab);
  page_requested(page->screen, params);
}

void BaseView::act_on_timer(const std::string& slot_id, const std::string& action) {
  if (action == "free") {
    game().act("build_free", {{"slot", slot_id}});
  } else if (action == "help") {
    game().act("alliance_help_request", {{"timer", ItemRules::build_timer(slot_id)}});
  } else {
    page_requested("screen.speedup", {{"timer", ItemRules::build_timer(slot_id)}});
  }
}

// Nothing is shown for a refusal: the bubble stays, that says enough.
Task<> BaseView::collect(std::string slot_id) {
  if (guided_ == slot_id) guided_.clear();
  Plot* from = plot(slot_id);
  if (!from || std::exchange(from->collecting, true)) co_return;
  const CommandResult result =
      co_await game().request("collect", {{"slot", slot_id}, {"quiet", true}});
  from->collecting = false;
  const int64_t amount = to_whole(result["amount"].num());
  if (amount <= 0) co_return;
  const std::string resource(Buildings::produces(from->view->type_id()));
  const Vec2 top = from->view->top_point();
  float_text(double(amount), resource, top);
  collected(resource, amount, parent()->to_view(top));
}

// ── Loading ahead ───────────────────────────────────────────────────────────────────────────────

std::string BaseView::first_slot() {
  const GameCore& core = game().core;
  return BaseRules::hq(core) <= FIRST_LOOK_HQ ? QuestRules::main_slot(core) : std::string();
}

namespace {

void add_building(Resources& files, std::string_view key, int tier) {
  for (const std::string& path : BuildingArt::files(key, tier)) {
    files.emplace_back(path, PictureUse::TAPPED);
  }
}

void add_site(Resources& files, std::string_view type) {
  const auto [width, height] = Buildings::size_of(type);
  add_building(files, "site_" + std::to_string(std::max(width, height)), 0);
}

// As their vehicles load them: smaller levels would take a third more.
void add_sheets(Resources& files, const std::vector<std::string>& sheets) {
  for (const std::string& sheet : sheets) files.emplace_back(sheet, PictureUse::UNSCALED);
}

void leave_out_doubles(Resources& files) {
  std::ranges::sort(files);
  files.erase(std::unique(files.begin(), files.end()), files.end());
}

}  // namespace

Resources BaseView::next_pictures() {
  Resources files;
  const GameCore& core = game().core;
  // Later there is too much that could come next to keep it all.
  if (BaseRules::hq(core) >= GUIDE_UNTIL_HQ) return files;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (!BaseRules::unlocked(core, slot.id)) continue;
    add_site(files, slot.type);
    if (BaseRules::level(core, slot.id) == 0) add_building(files, slot.type, Buildings::tier(1));
  }
  add_sheets(files, BaseHarvester::texture_paths());
  leave_out_doubles(files);
  return files;
}

Resources BaseView::resources() {
  Resources files;
  const GameCore& core = game().core;
  bool trucks = false;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    const int64_t level = BaseRules::level(core, slot.id);
    const bool building = !BaseRules::build_of(core, slot.id).empty();
    if (level == 0 && !building) continue;
    trucks |= level > 0 && slot.type == "refinery";
    const int tier = Buildings::tier(std::max<int64_t>(level, 1));
    add_building(files, slot.type, tier);
    if (building) add_site(files, slot.type);
  }
  std::ranges::copy(BaseFields::texture_paths(), std::back_inserter(files));
  add_sheets(files, IsoV2VehicleArt::texture_paths(IsoV2TankView::ASSET));
  if (trucks) add_sheets(files, BaseHarvester::texture_paths());
  leave_out_doubles(files);
  return files;
}

}  // namespace kelbrin
