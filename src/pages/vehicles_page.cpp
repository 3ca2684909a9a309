#include "pages/vehicles_page.h"

#include "duel/duel_effects.h"
#include "kit/lists.h"
#include "kit/module_art.h"
#include "kit/selectors.h"
#include "pages/tank_stats.h"
#include "pages/unit_view_3d.h"
#include "shell/client.h"

namespace kelbrin {

Text VehiclesPage::info_text() const {
  return "Pick your arena tank here: you take it to training and challenges. In the arena your "
         "shot "
         "grows with stars: ★1 at the start, each star you pick up adds the next. On an expedition "
         "(a march on the world map) the tank goes with the squad and gives its bonus; one tank "
         "per march at a time."_t;
}

void VehiclesPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  std::vector<Option> tanks;
  for (const TankKind& tank : Tanks::kinds()) {
    tanks.push_back({tank.id, tank.name, ModuleArt::texture("tanks", tank.id, tank.icon)});
  }
  auto* tabs = body_->head()->add<TabStrip>();
  tabs->set_items(std::move(tanks));
  const std::string wanted = params.text("tank");
  tabs->select(Tanks::find(wanted) ? wanted : net().duels.arena_tank());
  tabs->selected.connect(*body_, [this](const std::string& kind) { body_->open(kind); });
  body_->refresh_on(game().changed, {ChangeTopic::PROFILE, ChangeTopic::MARCHES, ChangeTopic::ALL});
  body_->open(tabs->current());
}

void VehiclesPage::fill() {
  const double least_height = body_->has_columns() ? 150 : 244;
  const std::string kind = body_->view();
  if (kind.empty()) return;  // no tank at all
  const TankLook& look = DuelEffects::tank(kind);
  Column* about = UiKit::card(body_->side(), UiKit::GAP_TIGHT);
  auto* stage = about->add<Container>();  // the name lies on it
  if (const ModuleFile model = UnitView3D::tank(kind); !model.path.empty()) {
    body_->keep("model of " + kind, stage, [&] { return std::make_unique<UnitView3D>(model); })
        ->least({0, least_height});
    UiKit::take_free_height(stage);
  }
  // On a low stage the tank reaches behind its name.
  stage->add(UiKit::label(look.name, 28))
      ->outline(3, Chrome::PAGE)
      ->font(Font::bold())
      ->fit_y(Fit::BEGIN);
  if (!look.about.empty()) about->add(UiKit::label(look.about, 22, UiKit::DIM, true));
  about->add(TankStats::numbers(kind));
  TankStats::fill(body_->column(), kind);

  const bool chosen = net().duels.arena_tank() == kind;
  body_
      ->decide(chosen ? "Selected for arena"_t : "Select for arena"_t,
               chosen ? UiKit::DARK : UiKit::LIGHT)
      ->disabled(chosen)
      ->on_press(kind, [](const auto& kind) { game().act("arena_tank", {{"tank", kind}}); });
}

}  // namespace kelbrin
