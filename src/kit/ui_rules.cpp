// The rules, and the glass that they put behind plates.
#include "kit/ui_rules.h"

#include <algorithm>
#include <array>
#include <typeinfo>

#include "engine/containers.h"
#include "engine/scroll_area.h"
#include "engine/tree.h"
#include "kit/dev_mode.h"
#include "kit/page_room.h"
#include "kit/round_outline.h"
#include "kit/tokens.h"

namespace kelbrin {

namespace {

// Elements that enter the tree are sorted by kind, queued, and styled together once whoever added
// them is done. UiRules::on_enter writes the theme and loads the glass, then begins to listen;
// added() picks a rule, wait() queues it and style_added() runs it. The rules tell windows, pages
// and plates apart by the look names of an element and its ancestors. The glass backings share one
// grain texture and two materials, and draw themselves from their own size.
constexpr std::string_view PAGE = "OverlayPage", SCROLL_EDGE = "PageScrollEdge";
constexpr std::array WINDOWS = {std::string_view("ModalPanel"), std::string_view("ModalPanelGold"),
                                PAGE};
constexpr std::array<std::string_view, 8> GLASS_PLATES = {
    "Card",          "CardOn",       "CardPanel", "ChatFeed",
    "SectionTabOff", "SegmentTrack", "PageNote",  "CardRed"};
// Drop their own ground inside an outer plate.
constexpr std::array<std::string_view, 2> INNER_PLATES = {"CardPanel", "ChatFeed"};
// DropPanel gets no glass itself, yet a CardPanel or ChatFeed inside it still drops its ground.
constexpr std::array<std::string_view, 6> OUTER_PLATES = {"Card",     "CardOn",  "CardPanel",
                                                          "ChatFeed", "CardRed", "DropPanel"};
constexpr std::string_view RED_PLATE = "CardRed";
// Holds the open page; belongs to the HUD.
constexpr std::string_view PAGE_HOST = "OverlayContent";

template <size_t N>
bool is_one_of(std::string_view look, const std::array<std::string_view, N>& looks) {
  return std::ranges::find(looks, look) != looks.end();
}

// Only controls have a look; anything else answers an empty one, which is in none of the lists.
std::string_view look_of(const Element& element) {
  return element.is(Kind::CONTROL) ? std::string_view(static_cast<const Control&>(element).look())
                                   : std::string_view();
}

// The look of the nearest window around an element; empty when there is none.
std::string_view window_of(const Element& element) {
  // Starts at the parent, so a window is not its own window. The nearest one wins: a plate in a
  // ModalPanel within an OverlayPage belongs to the ModalPanel.
  for (const Element* outer = element.parent(); outer; outer = outer->parent()) {
    const std::string_view look = look_of(*outer);
    if (is_one_of(look, WINDOWS)) return look;
  }
  return {};
}

// Whichever comes first on the way out decides. A CardPanel in a ModalPanel that itself lies in a
// Card answers false, because the window is met before the Card.
bool is_inside_plate(const Element& element) {
  for (const Element* outer = element.parent(); outer; outer = outer->parent()) {
    const std::string_view look = look_of(*outer);
    if (is_one_of(look, OUTER_PLATES)) return true;
    if (is_one_of(look, WINDOWS)) return false;
  }
  return false;
}

// The element must have a parent. Only a box puts its children one after another, so in other
// parents a later sibling takes no room behind this one.
bool has_visible_sibling_behind(const Element& element) {
  const Element& parent = *element.parent();
  if (!parent.is(Kind::BOX)) return false;
  return std::ranges::any_of(parent.children().subspan(element.index() + 1),
                             [](const Element* sibling) { return sibling->visible(); });
}

// Climbs to the page host and gives up as soon as something visible follows at any level. Without
// a host above, the answer is false.
bool reaches_page_bottom(const Element& element) {
  for (const Element* e = &element; e->parent(); e = e->parent()) {
    if (has_visible_sibling_behind(*e)) return false;
    if (e->parent()->is_named(PAGE_HOST)) return true;
  }
  return false;
}

}  // namespace

// ── Glass ───────────────────────────────────────────────────────────────────────────────────────

GlassBacking::GlassBacking(MaterialRef glass, TextureRef grain) : grain_(std::move(grain)) {
  name(NAME);
  pointer(Pointer::IGNORE);
  material(std::move(glass));
  // A plate's texts may be its own drawing, which the glass must not cover.
  behind_parent(true);
  // Stays out of the plate's arrangement of its content and fills the plate instead, one unit in
  // from each side.
  laid_out(false);
  fill({1, 1, 1, 1});
}

void GlassBacking::on_enter() {
  if (DevMode* switches = DevMode::find()) {
    switches->display_changed.connect(*this, [this] { redraw(); });
  }
}

void GlassBacking::on_leave() {
  if (DevMode* switches = DevMode::find()) switches->display_changed.disconnect(*this);
}

// The shader takes the share of light from the vertex colour.
void GlassBacking::on_draw(Canvas& canvas) {
  constexpr double RADIUS = 9, GRAIN = 256;
  const DevMode* switches = DevMode::find();
  if (switches && !switches->show_glass()) return;
  // Half the shorter side is the limit, so that corners never overlap: a plate 10 high gets a
  // radius of 5, not 9.
  const double height = size().y, radius = std::min(RADIUS, std::min(size().x, height) / 2);
  const std::vector<Vec2> points = round_outline(own_rect(), radius);
  std::vector<Vec2> uvs;
  std::vector<Color> colors;
  for (Vec2 point : points) {
    // The grain repeats every 256 units, which is why the sampling below must repeat: a point at x
    // = 512 has u = 2.
    uvs.push_back(point / GRAIN);
    // Red carries the light, from 1 at the top to 0 at the bottom; at y = 30 of 120 it is 0.75.
    colors.push_back({static_cast<float>(1 - point.y / height), 0, 0});
  }
  canvas.set_sampling({Sampling::Filter::LINEAR, Sampling::Edge::REPEAT});
  canvas.polygon(points, colors, uvs, grain_);
}

// ── Rules ───────────────────────────────────────────────────────────────────────────────────────

UiRules::UiRules() {
  name("UiRules");
}

UiRules* UiRules::find() {
  return Tree::running() ? Tree::current().root().child<UiRules>("UiRules") : nullptr;
}

void UiRules::on_enter() {
  UiKit::apply_tokens(theme());
  UiKit::apply_page_room(theme(), view_shape(tree()->view_size()));
  // First of all who hear it, so that they find the looks as they will be.
  tree()->view_resized.connect(*this, [this, shape = view_shape(tree()->view_size())]() mutable {
    const ViewShape now = view_shape(tree()->view_size());
    if (std::exchange(shape, now) != now) UiKit::apply_page_room(theme(), now);
  });
  grain_ = Texture::load("ui/skin/grain.png");
  glass_ = Material::load("ui/glass_baked");
  if (glass_) {
    // A copy, because setting the tone on the shared material would turn all glass red.
    red_glass_ = glass_->copy();
    red_glass_->set("tone", Color{0.55f, 0.1f, 0.12f, 0.6f});
  }
  tree()->element_added.connect(*this, [this](Element& element) { added(element); });
}

void UiRules::added(Element& element) {
  if (!element.is(Kind::CONTROL)) return;
  auto& control = static_cast<Control&>(element);
  // Done at once rather than queued. The height is only ever raised, so a taller field keeps its
  // own.
  if (element.is(Kind::TEXT_FIELD)) {
    const Vec2 least = control.own_least();
    control.least({least.x, std::max<double>(least.y, UiKit::CONTROL_H)});
  } else if (element.is(Kind::BUTTON)) {
    wait(control, Rule::BUTTON);
  } else if (element.is(Kind::PANEL)) {
    wait(control, Rule::PLATE);
  } else if (element.is(Kind::LABEL)) {
    wait(control, Rule::TEXT);
  } else if (element.is(Kind::SCROLL_AREA) && look_of(*element.parent()) == SCROLL_EDGE) {
    // This depends on nothing around the area. How far the area may grow depends on its
    // surroundings, which may still be incomplete, so that part waits.
    static_cast<ScrollArea&>(control)
        .y_scroll(Scroll::KEPT)
        ->own("scrollbar_h_separation", UiKit::PAD - UiKit::SCROLLBAR);
    wait(control, Rule::SCROLL_EDGE);
  }
}

// Whoever adds an element goes on setting it up; the rules look at it when that is done.
void UiRules::wait(Control& control, Rule rule) {
  // The first entry of a batch orders the run and later ones join it. If style_added() was called
  // by hand in between, the ordered run finds only what came since, or nothing.
  if (waiting_.empty()) later([this] { style_added(); });
  waiting_.push_back({&control, rule});
}

void UiRules::style_added() {
  // Rules add elements themselves, which come back through added(). Taking the queue out first
  // keeps this loop's vector unchanged and lets new entries order a run of their own.
  const std::vector<Waiting> waiting = std::exchange(waiting_, {});
  for (const Waiting& entry : waiting) {
    Control* control = entry.control.get();
    // The control may have been destroyed or taken out of the tree since it was queued.
    if (!control || !control->in_tree()) continue;
    switch (entry.rule) {
      case Rule::BUTTON:
        touch(*control);
        glass(*control);
        break;
      case Rule::PLATE:
        glass(*control);
        break;
      case Rule::TEXT:
        loose_text(*control);
        break;
      case Rule::SCROLL_EDGE:
        scroll_edge(static_cast<ScrollArea&>(*control));
        break;
    }
  }
}

void UiRules::touch(Control& button) {
  if (window_of(button).empty()) return;
  constexpr double TOUCH = UiKit::TOUCH;
  Vec2 least = button.own_least();
  // A square button stays square: both sides grow to TOUCH. One of 200 x 40 grows in height only.
  if (least.x > 0 && least.x == least.y) least.x = std::max(least.x, TOUCH);
  least.y = std::max(least.y, TOUCH);
  button.least(least);
}

void UiRules::glass(Control& plate) {
  const std::string_view look = plate.look();
  const bool wants_glass = is_one_of(look, GLASS_PLATES);
  // glass() runs again when a button changes its look; the backing it has is then shown or hidden,
  // never doubled.
  if (Element* present = plate.child(GlassBacking::NAME)) {
    present->visible(wants_glass);
    return;
  }
  // Connected before the look is judged, so that a button without glass now can gain it later. The
  // mark keeps repeated runs from connecting again.
  if (plate.is(Kind::BUTTON) && !plate.has_mark("glass_follow") && window_of(plate) == PAGE) {
    plate.mark("glass_follow", true);
    plate.look_changed.connect(*this, [this, &plate] {
      if (plate.in_tree()) glass(plate);
    });
  }
  if (!wants_glass) return;
  if (is_one_of(look, INNER_PLATES) && is_inside_plate(plate)) {
    const Box* box = plate.look_box("panel");
    // The exact type is compared because derived boxes also pass as Box; only a plain one has
    // nothing left to drop.
    if (box && typeid(*box) == typeid(Box)) return;
    // Keeps the old margins, so the content does not move when the ground goes.
    plate.own("panel", std::make_shared<Box>(box ? box->margin : Edges{}));
    return;
  }
  if (window_of(plate) != PAGE) return;
  plate.add(std::make_unique<GlassBacking>(look == RED_PLATE ? red_glass_ : glass_, grain_), 0);
}

// A text that lies on the page itself, in no card or button, becomes a note with a ground of its
// own.
void UiRules::loose_text(Control& label) {
  if (!label.look().empty() || label.has_own<int>("outline_size")) return;
  const Element* around = label.parent();
  // The nearest button, panel or bar decides. A label in a Card stops at the Card and stays as it
  // is; only one that meets the page first becomes a note.
  while (around && !around->is(Kind::BUTTON) && !around->is(Kind::PANEL) &&
         !around->is(Kind::RANGE)) {
    around = around->parent();
  }
  if (!around || look_of(*around) != PAGE) return;
  label.look("PageNote");
  // Labels are queued for the text rule alone, so the glass for the new look has to be asked for
  // here.
  glass(label);
}

// The area grows over the gap above it and the page's padding below; its content stays in line with
// the page.
void UiRules::scroll_edge(ScrollArea& area) {
  auto* edge = area.parent()->as<Margins>();
  if (!edge || !edge->parent()) return;
  const Element& outer = *edge->parent();
  auto pad = std::make_shared<Box>();
  // Only with something before it is there a gap to cover. The negative margin pulls the area up
  // and the same padding pushes its content down again: with a gap of 12, -12 and 12 cancel out.
  if (outer.is(Kind::BOX) && edge->index() > 0) {
    const double gap = static_cast<const Strip&>(outer).gap();
    edge->margin("margin_top", -static_cast<int>(gap));
    pad->margin.top = static_cast<float>(gap);
  }
  if (!(outer.is(Kind::PANEL) && outer.is(Kind::CONTAINER)) && reaches_page_bottom(*edge)) {
    edge->margin("margin_bottom", -UiKit::PAD);
    pad->margin.bottom = UiKit::PAD;
  }
  area.own("panel", pad);
}

}  // namespace kelbrin
