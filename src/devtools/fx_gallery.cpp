#include "devtools/fx_gallery.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "content/elements.h"
#include "core/format.h"
#include "core/projection.h"
#include "engine/app.h"
#include "engine/containers.h"
#include "engine/layer.h"
#include "engine/scenes.h"
#include "engine/waits.h"
#include "kit/selectors.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

constexpr double GAP = 6;                    // cells between two spots
constexpr double FACING = 0.6;               // radians, of the tanks on show
constexpr double LONG = 99;                  // seconds that an effect on show still runs
constexpr int OVERVIEW = 1, FIRST_SPOT = 2;  // views
constexpr std::pair<std::string_view, const char*> NAMES[] = {{"burn", "горит"},
                                                              {"fire", "горит"},
                                                              {"acid", "отравлен (кислота)"},
                                                              {"poison", "отравлен"},
                                                              {"slow", "замедлен"},
                                                              {"boost", "ускорен"},
                                                              {"curtain", "железный занавес"},
                                                              {"stun", "оглушён"}};

std::string name_of(std::string_view effect) {
  const auto* found =
      std::ranges::find(NAMES, effect, &std::pair<std::string_view, const char*>::first);
  return found == std::end(NAMES) ? std::string(effect) : found->second;
}

}  // namespace

// ── What lies over the field ─────────────────────────────────────────────────────────────────────

// As large on the screen at every zoom.
class FxGallery::Labels : public Element {
 public:
  explicit Labels(const FxGallery& gallery) : gallery_(gallery) {
    draw_order(100);
    frame_steps(true);
  }

 protected:
  void on_frame(double) override { redraw(); }
  void on_draw(Canvas& canvas) override {
    constexpr double SIZE = 20, BELOW = 34, WIDTH = 2000;
    const double size = std::floor(SIZE / std::max(gallery_.duel_->field().camera().zoom(), 0.2));
    for (const Spot& spot : gallery_.spots_) {
      const Vec2 at = gallery_.ground(spot) + Vec2{-WIDTH / 2, BELOW};
      canvas.text_line(spot.label, at, {.size = float(size), .outline = float(size / 6)},
                       {1, 0.95f, 0.8f}, TextAlign::CENTRE, WIDTH, {0, 0, 0, 0.85f});
    }
  }

 private:
  const FxGallery& gallery_;
};

// A blast in the making, to be compared with those that the game shows.
class FxGallery::NewBoom : public Element {
 public:
  NewBoom() : material_(Material::load("probes/explosion/boom")) {
    if (material_) {
      material_->set("sheet", Texture::load("probes/explosion/boom_sheet.png", PictureUse::DATA));
      own_material(material_);
    }
    frame_steps(true);
  }
  // In the colours of a level of fire, twice as bright.
  void play(int level) {
    constexpr int WIDTH = 64;
    age_ = 0;
    const ElementKind* fire = Elements::find("fire");
    if (!material_ || !fire || fire->looks[level - 1].jet_ramp.size() < 2) return;
    const std::vector<Color>& ramp = fire->looks[level - 1].jet_ramp;
    std::vector<float> texels;
    for (int x = 0; x < WIDTH; ++x) {
      const double place = double(x) / (WIDTH - 1) * double(ramp.size() - 1);
      const size_t i = std::min(size_t(place), ramp.size() - 2);
      const Color color = ramp[i].mix(ramp[i + 1], float(place - double(i)));
      texels.insert(texels.end(), {2 * color.r, 2 * color.g, 2 * color.b, 1});
    }
    material_->set("ramp", Texture::from_data(TexelFormat::RGBA16F, WIDTH, 1, texels.data()));
  }

 protected:
  void on_frame(double seconds) override {
    constexpr double LIFE = 2.4;  // seconds
    age_ += seconds;
    const double k = std::min(1.0, age_ / LIFE);
    if (!material_) return;
    material_->set("age", float(std::pow(k, 1.6)));
    material_->set("fade", float(clamp01((1 - k) / 0.25)));
    redraw();
  }
  void on_draw(Canvas& canvas) override {
    constexpr double SIDE = 220, FOOT = 0.767;
    canvas.picture(Texture::white(), Rect{-SIDE / 2, -SIDE * FOOT, SIDE, SIDE});
  }

 private:
  MaterialRef material_;
  double age_ = 0;
};

// ── The gallery ──────────────────────────────────────────────────────────────────────────────────

// Its frame step comes after the duel's, so that its camera has the last word; its fixed step
// before, so that the shot it asks for leaves at once.
FxGallery::FxGallery() {
  pause(Pause::RUNS);
  frame_order(1)->frame_steps(true);
  fixed_order(-1)->fixed_steps(true);
}

void FxGallery::on_ready() {
  build_controls();
  show_tank("");
  const std::string folder = command_line().value("shots");
  if (!folder.empty()) start(save_pictures(folder));
}

void FxGallery::build_controls() {
  auto* column = add<Layer>(60)->add<Column>()->gap(6);
  column->position({16, 160});
  auto* levels = column->add<Segmented>();
  std::vector<Option> stars, kinds;
  for (int i = 1; i <= Elements::MAX; ++i) {
    stars.push_back({std::to_string(i), fill("Огонь ★%d", {i})});
  }
  levels->set_items(std::move(stars));
  levels->select(std::to_string(level_));
  levels->selected.connect(*this, [this](const std::string& id) { level(std::stoi(id)); });
  auto* shooting = column->add<CheckBox>("Автострельба");
  shooting->set_silently(true);
  shooting->toggled.connect(*this, [this](bool on) { shooting_ = on; });
  tanks_ = column->add<Segmented>();
  for (const TankKind& kind : Tanks::kinds()) kinds.push_back({kind.id, kind.id});
  tanks_->set_items(std::move(kinds));
  tanks_->selected.connect(this, &FxGallery::show_tank);

  auto* views = column->add<Row>()->gap(6);
  const auto step = [this, views](const char* sign, int way) {
    views->add(UiKit::button(sign, UiKit::DARK, {UiKit::TOUCH, UiKit::TOUCH}))
        ->on_press(way, [this](const auto& way) {
          const int count = int(spots_.size()) + FIRST_SPOT;
          look((view_ + way + count) % count);
        });
  };
  step("‹", -1);
  view_name_ = views->add(UiKit::button("", UiKit::DARK, {420, UiKit::TOUCH}, 20));
  view_name_->on_press([this] { look(view_ == OVERVIEW ? 0 : OVERVIEW); });
  step("›", 1);
}

void FxGallery::show_tank(const std::string& kind) {
  if (!tank_.empty() && kind == tank_) return;
  spots_.clear();
  if (duel_) duel_->free();
  std::vector<std::string> switches{"--duel-demo"};
  if (!kind.empty()) switches.push_back("--duel-tank=" + kind);
  duel_ = add(std::make_unique<DuelScreen>(DuelDemo(CommandLine(switches))), 0);
  duel_->pause(Pause::RUNS);
  const DuelTankState& own = duel_->own();
  tank_ = duel_->sim().kind_of(own).id;
  tanks_->select(tank_);
  duel_->field().camera().zoom_min = 0.05;
  lay_out();
}

// ── What is shown ────────────────────────────────────────────────────────────────────────────────

std::vector<FxGallery::Spot> FxGallery::exhibits() {
  DuelFx& fx = duel_->fx();
  const int tank = duel_->own().kind;
  const auto shake = [this](double share) { duel_->show().shake = share * DuelShow::SHAKE; };
  const auto burst = [&](std::string label, std::string kind, double every, int star = 0) {
    return Spot{.label = std::move(label), .every = every, .show = [=, this, &fx](Spot& spot) {
                  fx.burst(kind, spot.at, star > 0 ? star : level_, tank);
                }};
  };
  std::vector<Spot> all;
  all.push_back({.label = "Танк цел", .tank = true});
  all.push_back({.label = "Попадание в танк",
                 .every = 1.6,
                 .show =
                     [=, this, &fx](Spot& spot) {
                       fx.burst("hit", spot.at, std::max(level_, 2), tank);
                       spot.view->hit();
                     },
                 .tank = true});
  for (const DuelEffect& effect : duel_->sim().tables().effects) {
    all.push_back({.label = "Танк: " + name_of(effect.id), .tank = true, .effect = effect.id});
  }
  all.push_back({.label = "Подбит — остов горит", .tank = true, .wreck = true});
  all.push_back({.label = "Взрыв танка (повтор)",
                 .every = 6,
                 .show =
                     [=, this, &fx](Spot& spot) {
                       fx.death(spot.at, level_);
                       burn_out(spot);
                       shake(1);
                     },
                 .tank = true});
  all.push_back(burst("Выстрел (дуло)", "shot", 1.2));
  all.push_back(burst("Пуля ★1", "spark", 1.2, 1));
  all.push_back(burst("Снаряд в скалу/землю", "blast", 2));
  all.push_back(burst("Осколочный разрыв", "frag", 2.5));
  all.push_back(burst("Снаряд погас", "fade", 1.5));
  all.push_back(burst("Кислота (вспышка)", "acid", 2));
  all.push_back({.label = "Клуб огня", .every = 1.5, .show = [this, &fx](Spot& spot) {
                   fx.jets.bloom(spot.at, "fire", level_, DuelJets::LICK_SIZE, DuelJets::LICK_LIFE);
                 }});
  for (const auto& [label, element] :
       {std::pair{"Огонь на земле", "fire"}, std::pair{"Кислота на земле", "acid"}}) {
    all.push_back({.label = label, .every = 2.5, .show = [this, element = element](Spot& spot) {
                     paint_ground(spot, element);
                   }});
  }
  all.push_back({.label = "Ядерный удар", .every = 7, .show = [=, this, &fx](Spot& spot) {
                   fx.burst("nuke", spot.at, level_, tank);
                   fx.burn.mushroom(spot.at, DuelFx::big_level(), big_blast_width());
                   shake(1);
                 }});
  all.push_back({.label = "Валун разбит", .every = 2.5, .show = [&fx](Spot& spot) {
                   fx.rock_break(spot.at, 1);
                 }});
  for (const std::string_view material : DuelFx::MATERIALS) {
    all.push_back({.label = "Попадание в здание: " + std::string(material),
                   .every = 2.5,
                   .show = [&fx, material](Spot& spot) { fx.dust(spot.at, 2, material, false); }});
  }
  all.push_back(
      {.label = "Воронка", .show = [&fx](Spot& spot) { fx.crater(spot.at, 2, "probe"); }});
  all.push_back(burst("Подбор звезды", "pick_star", 1.5));
  all.push_back(burst("Подбор аптечки", "pick_heal", 1.5));
  all.push_back({.label = "НОВЫЙ взрыв", .every = 3, .show = [=, this](Spot& spot) {
                   if (!new_boom_) {
                     new_boom_ = duel_->field().overlays().add<NewBoom>();
                     new_boom_->position(ground(spot));
                   }
                   new_boom_->play(level_);
                   shake(0.6);
                 }});
  return all;
}

// In px of the field.
double FxGallery::big_blast_width() const {
  const DuelTables& tables = duel_->sim().tables();
  const int big = tables.weapon_index("nuke");
  return big < 0
             ? 0
             : 2 * tables.weapons[big].radius * IsoV2Math::project({1, -1}).x / std::numbers::sqrt2;
}

// Rings of places around the own tank, in cells of the simulation.
std::vector<Vec2> FxGallery::free_places(size_t count) const {
  constexpr int MOST_RINGS = 40;
  constexpr double BORDER = 2;
  const DuelSim& sim = duel_->sim();
  double widest = 0;
  for (const DuelTank& kind : sim.tables().tanks) widest = std::max(widest, kind.bound);
  const Rect inside = Rect{0, 0, double(sim.map().size), double(sim.map().size)}.grown(-BORDER);
  const Vec2 middle = duel_->own().pos;
  std::vector<Vec2> found;
  for (int ring = 1; ring < MOST_RINGS && found.size() < count; ++ring) {
    for (int i = 0; i < 6 * ring && found.size() < count; ++i) {
      const Vec2 at = middle + Vec2::from_angle(TAU * i / (6 * ring) + 0.37 * ring) * GAP * ring;
      const auto near = [at](double gap) {
        return [at, gap](Vec2 other) { return other.distance(at) < gap; };
      };
      const std::array<Vec2, 2> tanks{sim.tanks[0].pos, sim.tanks[1].pos};
      if (!inside.contains(at) || !sim.grid().fits(at, widest / 2) ||
          std::ranges::any_of(tanks, near(GAP)) || std::ranges::any_of(found, near(0.9 * GAP))) {
        continue;
      }
      found.push_back(at);
    }
  }
  return found;
}

void FxGallery::lay_out() {
  World3dField& field = duel_->field();
  const DuelTank& kind = duel_->sim().kind_of(duel_->own());
  spots_ = exhibits();
  const std::vector<Vec2> places = free_places(spots_.size());
  spots_.resize(std::min(spots_.size(), places.size()));
  for (size_t i = 0; i < spots_.size(); ++i) {
    Spot& spot = spots_[i];
    spot.at = duel_->seat().point(places[i]);
    spot.next = 0.3 + 0.15 * double(i);
    if (spot.tank) {
      spot.view = field.units().add<DuelTankView>(field.map(), kind.id, kind.length, false);
    }
    if (spot.every == 0 && spot.show) spot.show(spot);
  }
  field.overlays().add<Labels>(*this);
  apply_level();
  look(std::min<int>(view_, int(spots_.size()) + FIRST_SPOT - 1));
}

void FxGallery::level(int level) {
  level_ = level;
  apply_level();
}

void FxGallery::apply_level() {
  DuelTankState& own = duel_->sim().tanks[duel_->seat().side];
  own.star = level_;
  for (Spot& spot : spots_) {
    if (spot.fire) spot.fire->free();
    if (!spot.view) continue;
    spot.view->hp = 100;
    spot.view->effects.clear();
    if (!spot.effect.empty()) spot.view->effects.push_back({spot.effect, LONG, level_});
    if (spot.wreck) burn_out(spot);
  }
}

void FxGallery::burn_out(Spot& spot) {
  spot.view->hp = 0;
  if (spot.fire) spot.fire->free();
  spot.fire = duel_->fx().wreck(spot.at, level_);
}

// Three strokes, the middle one the longest.
void FxGallery::paint_ground(const Spot& spot, std::string_view element) {
  constexpr double WIDTH = 1.6, THIN = 0.2;
  const DuelTables& tables = duel_->sim().tables();
  const int slot = tables.element_slot(element), acid = tables.tank_index("acid");
  for (const double y : {-1.0, 0.0, 1.0}) {
    const Vec2 half{WIDTH - 0.5 * std::abs(y), 0}, at = spot.at + Vec2{0, y};
    duel_->fx().burn.paint(at - half, at + half, THIN, slot, level_, 0);
  }
  if (element != "acid" || acid < 0) return;
  const std::string& cloud = DuelEffects::weapon_look(tables.weapon(acid, level_).id).cloud;
  if (cloud.empty()) return;
  duel_->fx().cloud(spot.at, WIDTH, tables.elements[slot].at(level_).time, acid, cloud);
}

// ── Each frame ───────────────────────────────────────────────────────────────────────────────────

// Nobody dies here, and the own tank shoots at the other one.
void FxGallery::on_fixed_step(double) {
  DuelSim& sim = duel_->sim();
  for (DuelTankState& tank : sim.tanks) tank.hp = sim.max_hp(tank);
  const int side = duel_->seat().side;
  DuelTankState& own = sim.tanks[side];
  if (!shooting_ || !sim.can_fire(own)) return;
  own.turret = positive_angle((sim.tanks[1 - side].pos - own.pos).angle());
  duel_->ask_shot();
}

void FxGallery::on_frame(double seconds) {
  constexpr double WHOLE_AGAIN = 0.4;  // seconds before the next death
  for (Spot& spot : spots_) {
    if (spot.view) spot.view->place(spot.at, FACING, FACING);
    if (spot.every <= 0) continue;
    const double before = spot.next;
    spot.next -= seconds;
    if (spot.fire && !spot.wreck && before > WHOLE_AGAIN && spot.next <= WHOLE_AGAIN) {
      spot.fire->free();
      spot.view->hp = 100;
    }
    if (spot.next > 0) continue;
    spot.next = spot.every;
    spot.show(spot);
  }
  place_camera();
}

Vec2 FxGallery::ground(const Spot& spot) const {
  return IsoV2Math::project(spot.at, duel_->field().map().height_at(spot.at));
}

void FxGallery::look(int view) {
  view_ = view;
  if (view == 0) duel_->field().camera().set_zoom(duel_->demo().zoom);
  view_name_->text(view == 0          ? "Камера: за своим танком"
                   : view == OVERVIEW ? "Камера: вся витрина"
                                      : "Смотреть: " + spots_[view - FIRST_SPOT].label);
}

void FxGallery::place_camera() {
  constexpr double AROUND = 160, CONTROLS = 420, CLOSE = 1.4;
  FieldCamera& camera = duel_->field().camera();
  if (view_ == 0) return;  // the duel's own one
  if (view_ != OVERVIEW) {
    camera.set_zoom(CLOSE);
    camera.position(ground(spots_[view_ - FIRST_SPOT]) - Vec2{0, 40});
    return;
  }
  Rect all = Rect::around(ground(spots_.front()), {1, 1});
  for (const Spot& spot : spots_) all = all.united(Rect::around(ground(spot), {1, 1}));
  all = all.grown(AROUND);
  const Vec2 view = tree()->view_size();
  const double zoom = std::min(view.x / all.w, std::max(view.y - CONTROLS, 100.0) / all.h);
  camera.set_zoom(zoom);
  camera.position(all.centre() + Vec2{0, 60 / zoom});
}

Task<> FxGallery::save_pictures(std::string folder) {
  constexpr int VIEWS[] = {1, 0, 3, 5, 7, 9, 11};
  int failed = 0;
  for (size_t i = 0; i < std::size(VIEWS); ++i) {
    look(VIEWS[i]);
    co_await real_seconds(2.2);
    co_await frame_drawn();
    failed += !App::current()->save_picture(folder + fill("/g_%d.png", {i}));
  }
  App::current()->quit(failed > 0);
}

void add_fx_gallery() {
  scenes().add(std::string(FxGallery::SCENE),
               {[] { return std::make_unique<FxGallery>(); }, &DuelScreen::resources});
}

}  // namespace kelbrin
