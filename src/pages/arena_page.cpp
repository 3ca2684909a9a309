#include "pages/arena_page.h"

#include <array>

#include "content/tanks.h"
#include "core/command_line.h"
#include "core/text.h"
#include "game/catalogue/tech.h"
#include "game/i18n.h"
#include "game/rules/arena_rules.h"
#include "kit/lists.h"
#include "kit/module_art.h"
#include "kit/page_parts.h"
#include "kit/raised_box.h"
#include "kit/view_shape.h"
#include "pages/unit_view_3d.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr double STAGE_H = 230, LOW_STAGE_H = 150, ROW_H = 92;

BoxRef row_box(const Color& top, const Color& below, const Color& border) {
  auto box = std::make_shared<RaisedBox>(BoxLook{.fill = top,
                                                 .fill_below = below,
                                                 .border_color = border,
                                                 .border = Edges::all(2),
                                                 .radius = {11, 11, 11, 11}},
                                         Edges{14, 8, 26, 8});
  box->light = 0.09f;
  box->step = 3;
  box->step_color = Chrome::PAGE.with_opacity(0.53f);
  return box;
}

// Places 1, 2 and 3 have looks of their own; all others share the last one.
const BoxRef& place_box(int64_t place) {
  constexpr Color GROUND = Color::rgb(0x0B2032);
  static const std::array BOXES = {
      row_box(Color::rgb(0x4A3A12), GROUND, Chrome::GOLD),
      row_box(Color::rgb(0x3C4A5A), GROUND, Color::rgb(0xC0CDE1)),
      row_box(Color::rgb(0x4A2E18), GROUND, Color::rgb(0xDB7F29)),
      row_box(Chrome::CARD_TOP, Chrome::CARD, Color::rgb(0x2B4056)),
  };
  return BOXES[place >= 1 && place <= 3 ? static_cast<size_t>(place - 1) : 3];
}

const BoxRef& own_box() {
  static const BoxRef BOX = row_box(Color::rgb(0x11508C), Color::rgb(0x0A3563), Chrome::BLUE_EDGE);
  return BOX;
}

void add_general(Element* place, const View<Wire::ArenaRow>& general, const BoxRef& box) {
  const int64_t rank = general.whole("rank");
  const bool leads = rank >= 1 && rank <= 3;
  Row* line = place->add<Panel>()
                  ->own("panel", box)
                  ->pointer(Pointer::PASS)
                  ->least({0, ROW_H})
                  ->add<Row>()
                  ->gap(18);
  line->add(label(rank > 0 ? Chrome::grouped_number(rank) : "—", leads ? 38 : 26,
                  leads ? GOLD : TEXT))
      ->font(Font::bold())
      ->align(TextAlign::CENTRE)
      ->least({64, 0});

  std::string name = harmless(general.text("name", tr("General"_t)));
  const std::string id = general.text("id");
  if (!id.empty() && id == net().my_id()) name += tr(" (you)"_t);
  Column* texts = line->add<Column>()->gap(0)->align(Fit::CENTRE)->expand_x();
  texts->add(label(name, 24))->font(Font::bold())->ellipsis();
  texts
      ->add(
          label(I18n::fmt("Tank: %s"_t, {std::string(Tech::name_of(general.view("tank")).shown())}),
                19, DIM))
      ->ellipsis();
  line->add(label("★ " + Chrome::grouped_number(general.whole("stars")), 25, GOLD))
      ->font(Font::bold());
}

// For pictures and demonstrations without a server.
Edit<Wire::ArenaTop> invented_ranking() {
  constexpr std::array NAMES = {"General Wolf", "Falcon", "Thunder", "Cliff", "Poplar",
                                "Maple",        "Bugle",  "Storm",   "Flint", "Loner"};
  const std::vector<TankKind>& kinds = Tanks::kinds();
  List rows;
  for (size_t i = 0; i < NAMES.size(); ++i) {
    rows.add(
        Edit<Wire::ArenaRow>{{"id", "demo_" + std::to_string(i)},
                             {"name", NAMES[i]},
                             {"stars", 160 - 13 * static_cast<int64_t>(i)},
                             {"rank", static_cast<int64_t>(i) + 1},
                             {"tank", kinds.empty() ? std::string() : kinds[i % kinds.size()].id}});
  }
  const std::string name = game().profile().text("name", tr("General"_t));
  return {{"rows", rows},
          {"me", Edit<Wire::ArenaRow>{{"rank", 17}, {"name", name}, {"stars", 35}}},
          {"players", 12}};
}

}  // namespace

Text ArenaPage::info_text() const {
  using namespace ArenaRules;
  return I18n::fmt(
      "First beat a ladder of %d bots: lose and you face the same bot again, win and you move to "
      "the next. At %d ★ battles with generals unlock: %d challenges a day. Against an equal a win "
      "gives +%d ★, a loss −%d ★; beating a stronger foe gives more, losing to a weaker one costs "
      "more. Tap a tank under the model to take it into battle."_t,
      {BOT_COUNT, BOT_TOP, TRIES_PER_DAY, WIN, LOSS});
}

void ArenaPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  body_->refresh_on(game().changed, {ChangeTopic::PROFILE, ChangeTopic::ARENA, ChangeTopic::ALL});
  net().duels.arena_changed.connect(*body_, [this] { body_->refresh(); });
  online_ = game().online();
  if (online_) {
    net().duels.arena_request();
    every(REFRESH, [] { net().duels.arena_request(); });
  } else if (debug_ && command_line().has("arena-demo")) {
    online_ = true;
    net().duels.arena = invented_ranking();
  }
  body_->open();
}

void ArenaPage::fill() {
  show_tank();
  show_ranking();
  show_own_place();
  show_challenge();
}

// ── The tank ────────────────────────────────────────────────────────────────────────────────────

void ArenaPage::show_tank() {
  const std::string chosen = net().duels.arena_tank();
  Column* about = body_->side()->add<Column>()->gap(GAP_TIGHT);
  if (const ModuleFile model = UnitView3D::tank(chosen); !model.path.empty()) {
    const bool above_list = !body_->has_columns();
    body_->keep("model of " + chosen, about, [&] { return std::make_unique<UnitView3D>(model); })
        ->least({0, above_list && is_low(tree()->view_size()) ? LOW_STAGE_H : STAGE_H});
  }
  about->add(label(Tech::name_of(chosen), 26))->font(Font::bold())->align(TextAlign::CENTRE);
  body_->keep("tanks", about, [this] { return tank_picker(); })->select(chosen);
}

std::unique_ptr<TabStrip> ArenaPage::tank_picker() {
  auto picker = std::make_unique<TabStrip>();
  std::vector<Option> options;
  for (const TankKind& tank : Tanks::kinds()) {
    options.push_back(
        {.id = tank.id, .title = {}, .icon = ModuleArt::texture("tanks", tank.id, tank.icon)});
  }
  picker->set_items(std::move(options));
  picker->select(net().duels.arena_tank());
  // Only now, or opening the page would choose the first tank.
  picker->selected.connect(*this, [this](const std::string& kind) {
    if (kind == net().duels.arena_tank()) return;
    game().act("arena_tank", {{"tank", kind}});
    body_->refresh();  // the chosen one is shown before the server has heard of it
  });
  return picker;
}

// ── The ranking ─────────────────────────────────────────────────────────────────────────────────

void ArenaPage::show_ranking() {
  const View<Wire::ArenaTop>& arena = net().duels.arena;
  const auto rows = arena.records<Wire::ArenaRow>("rows");
  Column* column = body_->column()->add<Column>()->gap(GAP_TIGHT);
  for (const View<Wire::ArenaRow> general : rows) {
    const std::string id = general.text("id");
    const bool own = !id.empty() && id == net().my_id();
    add_general(column, general, own ? own_box() : place_box(general.whole("rank")));
  }
  if (!rows.empty()) return;
  if (online_ && !arena.has("rows")) {
    body_->keep("loading", column,
                [] { return std::make_unique<LoadingRows>(5, ROW_H, place_box(0)); });
  } else {
    column->add<EmptyState>(online_ ? "No generals in the ranking yet — be the first."_t
                                    : "The arena works only online."_t);
  }
}

void ArenaPage::show_own_place() {
  // Whoever is alone in the ranking has just been shown.
  const auto rows = net().duels.arena.records<Wire::ArenaRow>("rows");
  if (rows.size() == 1 && rows[0].view("id") == net().my_id()) return;
  Edit<Wire::ArenaRow> me = net().duels.arena.record<Wire::ArenaRow>("me").copy();
  if (me.empty()) {
    me = {{"name", game().profile().text("name", tr("General"_t))},
          {"stars", ArenaRules::stars(game().core)}};
  }
  me.set("tank", net().duels.arena_tank());
  add_general(body_->foot(), me, own_box());
}

void ArenaPage::show_challenge() {
  using ArenaRules::TRIES_PER_DAY;
  const DuelClient& duels = net().duels;
  const bool ladder = duels.arena.flag("ladder", true);
  const bool loading = duels.waiting_wish() == DuelClient::Wish::BATTLE;
  const bool searching = duels.arena_waiting || loading;
  const int64_t tries = duels.arena.whole("tries", TRIES_PER_DAY);
  const bool used_up = !ladder && tries <= 0;

  if (!online_) {
    body_->foot()->add(remark("The arena is closed while the connection is lost."_t));
  } else if (searching) {
    body_->foot()->add(remark(loading ? "Loading"_t : "Finding an opponent…"_t, GOLD));
  } else if (used_up) {
    body_->foot()->add(remark("No challenges left today — new ones tomorrow."_t));
  }

  if (searching) {
    body_->decide("Cancel search"_t, DARK)->disabled(!online_)->on_press([] {
      net().duels.arena_cancel();
    });
    return;
  }
  const std::string battle =
      ladder ? I18n::fmt("Battle: %s"_t, {ArenaRules::bot_name(duels.arena.whole("bot", 1))})
             : I18n::fmt("Challenge (%d/%d)"_t, {tries, TRIES_PER_DAY});
  body_->decide(battle, RED)->disabled(!online_ || used_up)->on_press([] {
    net().duels.arena_find();
  });
}

}  // namespace kelbrin
