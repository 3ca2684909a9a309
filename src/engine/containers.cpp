// How containers measure and place their children.
#include "engine/containers.h"

#include <algorithm>

namespace kelbrin {

// Measures containers from their children upward and then hands rectangles down to those children
// through put and put_fitted. Heights depend on widths, so each height is asked for a given width,
// and measuring works out the same child widths that arranging uses later; if the two drifted
// apart, children would get heights meant for another width. Strips and grids share divide(),
// which splits a length between fixed and expanding parts, while Flow runs a single walk for both
// measuring and placing. Elements that are not controls or are not laid out are passed over
// throughout.
Container::Container() {
  add_kind(Kind::CONTAINER);
  // Panel replaces this with STOP, which works because its constructor body runs after this one.
  pointer(Pointer::IGNORE);
}

// The children lie on top of each other here, so the widest decides instead of a sum. Without
// children the answer is 0.
double Container::width_of(bool natural) const {
  double widest = 0;
  each_placed([&](const Control& child) { widest = std::max(widest, width_of(child, natural)); });
  return widest;
}

double Container::measure_height(double width) const {
  double highest = 0;
  each_placed([&](const Control& child) {
    // Asks for the height at the width put_fitted will give the child, as a narrower child may
    // need to be taller.
    highest = std::max(highest, child.least_height(fitted_width(child, width)));
  });
  return highest;
}

void Container::arrange() {
  each_placed([this](Control& child) { put_fitted(child, own_rect()); });
}

size_t Container::placed_count() const {
  size_t count = 0;
  each_placed([&count](const Control&) { ++count; });
  return count;
}

// ── Row and column ──────────────────────────────────────────────────────────────────────────────

namespace {

// One child's part of the length of a row or column.
struct Part {
  Control* child;
  // For divide(), least is the lower limit, share the claim on the rest and length the result.
  // Flow uses only length and leaves the other two at 0.
  double least, share, length;
};

// Parts without a share keep their least length. The others divide the rest by their shares; whose
// part would be too short takes its least length and leaves the division.
void divide(std::vector<Part>& parts, double length) {
  // With a length of 300, a fixed part of 50 and two parts of share 1 with least lengths 200 and
  // 0, the rest is 250. An even split gives 125, too short for the first, which takes 200. The
  // other gets the remaining 50.
  double rest = length, shares = 0;
  for (Part& part : parts) {
    // While the division runs, -1 marks a part whose length is still open.
    part.length = part.share > 0 ? -1 : part.least;
    if (part.share > 0) {
      shares += part.share;
    } else {
      rest -= part.least;
    }
  }
  // A part that takes its least length leaves less for the others, so one that had enough before
  // may now fall short. The pass repeats until no part drops out. If the least lengths exceed the
  // whole, every part ends at its least and the sum runs past the length.
  for (bool again = shares > 0; again;) {
    again = false;
    for (Part& part : parts) {
      if (part.length >= 0 || rest * part.share / shares >= part.least) continue;
      part.length = part.least;
      rest -= part.least;
      shares -= part.share;
      // When the last expanding part drops out, the subtractions may leave a tiny remainder in
      // shares; the threshold treats that as 0.
      again = shares > 1e-9;
    }
  }
  for (Part& part : parts) {
    if (part.length < 0) part.length = rest * part.share / shares;
  }
}

// Measuring runs for every container of a page: the list keeps its memory from one to the next.
// Containers measure each other from inside, so each level has its own.
class Parts {
 public:
  Parts() {
    // The pool holds pointers, so when it grows, the lists that outer levels are still using stay
    // where they are.
    if (pool_.size() <= depth_) pool_.emplace_back(std::make_unique<std::vector<Part>>());
    parts_ = pool_[depth_++].get();
    parts_->clear();
  }
  // Gives the level back, so these objects must be destroyed in the reverse order of their making,
  // as locals are.
  ~Parts() { --depth_; }
  std::vector<Part>& operator*() { return *parts_; }
  std::vector<Part>* operator->() { return parts_; }

 private:
  // One pool serves all containers and has no lock, so measuring and arranging must stay on one
  // thread.
  static inline std::vector<std::unique_ptr<std::vector<Part>>> pool_;
  static inline size_t depth_ = 0;
  std::vector<Part>* parts_;
};

double begin_of(Fit align, double free) {
  return align == Fit::CENTRE ? free / 2 : align == Fit::END ? free : 0;
}

}  // namespace

Strip::Strip(bool upright) : upright_(upright) {
  add_kind(Kind::BOX);
}

double Strip::gap() const {
  return look_constant("separation", 8);
}

void Strip::set_gap(double gap) {
  // Stored as a whole number, rounded: 7.6 becomes 8.
  own("separation", static_cast<int>(std::lround(gap)));
}

void Strip::set_align(Fit align) {
  align_ = align;
  ask_arranging();
}

double Strip::width_of(bool natural) const {
  double sum = 0, widest = 0;
  int count = 0;
  each_placed([&](const Control& child) {
    const double width = Container::width_of(child, natural);
    sum += width;
    widest = std::max(widest, width);
    ++count;
  });
  // Widths of 50, 60 and 70 with a gap of 8 make 196 in a row and 70 in a column. The max keeps an
  // empty strip from counting a negative gap.
  return upright_ ? widest : sum + gap() * std::max(count - 1, 0);
}

double Strip::measure_height(double width) const {
  if (upright_) {
    double sum = 0;
    int count = 0;
    each_placed([&](const Control& child) {
      sum += child.least_height(fitted_width(child, width));
      ++count;
    });
    return sum + gap() * std::max(count - 1, 0);
  }
  // A row's height follows from the widths its children will get, so the division arrange() makes
  // is made here first for the given width.
  Parts parts;
  each_placed([&](Control& child) {
    parts->push_back({&child, child.least_width(), child.expand_x_share(), 0});
  });
  // Has to come before the division: size() is unsigned, and size() - 1 would wrap around for an
  // empty list.
  if (parts->empty()) return 0;
  divide(*parts, width - gap() * (parts->size() - 1));
  double highest = 0;
  for (const Part& part : *parts) {
    highest = std::max(highest, part.child->least_height(fitted_width(*part.child, part.length)));
  }
  return highest;
}

void Strip::arrange() {
  Parts parts;
  each_placed([&](Control& child) {
    if (upright_) {
      parts->push_back(
          {&child, child.least_height(fitted_width(child, size().x)), child.expand_y_share(), 0});
    } else {
      parts->push_back({&child, child.least_width(), child.expand_x_share(), 0});
    }
  });
  if (parts->empty()) return;
  const double gap = this->gap(), whole = upright_ ? size().y : size().x;
  divide(*parts, whole - gap * (parts->size() - 1));

  double used = gap * (parts->size() - 1);
  for (const Part& part : *parts) used += part.length;
  // Expanding parts use up all the room, so alignment shows only when none expands. With 200 of
  // room, three parts of 40 and gaps of 10, 60 are free and CENTRE begins at 30. Content that is
  // too long begins at 0.
  double place = begin_of(align_, std::max(whole - used, 0.0));
  for (const Part& part : *parts) {
    put_fitted(*part.child, upright_ ? Rect{0, place, size().x, part.length}
                                     : Rect{place, 0, part.length, size().y});
    place += part.length + gap;
  }
}

// ── Grid ────────────────────────────────────────────────────────────────────────────────────────

Grid* Grid::columns(int count) {
  // At least one column, because cells are numbered by dividing by this count.
  columns_ = std::max(count, 1);
  content_changed();
  return this;
}

Grid* Grid::gaps(double across, double down) {
  // The cast cuts fractions off: 4.8 becomes 4.
  own("h_separation", static_cast<int>(across));
  return own("v_separation", static_cast<int>(down));
}

double Grid::width_of(bool natural) const {
  std::vector<double> widest(columns_, 0.0);
  size_t i = 0;
  each_placed([&](const Control& child) {
    // Cells fill row by row: with 3 columns, the child at index 4 falls into column 1.
    double& width = widest[i++ % columns_];
    width = std::max(width, Container::width_of(child, natural));
  });
  double sum = look_constant("h_separation", 4) * (columns_ - 1);
  for (double width : widest) sum += width;
  return sum;
}

std::vector<double> Grid::widths_in(double width) const {
  std::vector<Part> parts(columns_, Part{nullptr, 0, 0, 0});
  size_t i = 0;
  each_placed([&](const Control& child) {
    Part& part = parts[i++ % columns_];
    part.least = std::max(part.least, child.least_width());
    // One expanding cell is enough to make its whole column expand, and the largest share in the
    // column counts.
    part.share = std::max(part.share, child.expand_x_share());
  });
  divide(parts, width - look_constant("h_separation", 4) * (columns_ - 1));
  std::vector<double> widths;
  for (const Part& part : parts) widths.push_back(part.length);
  return widths;
}

std::vector<double> Grid::heights_for(const std::vector<double>& widths) const {
  std::vector<double> heights;
  size_t i = 0;
  each_placed([&](const Control& child) {
    const size_t column = i++ % columns_;
    // The first column opens a new row, so a last row that is only partly filled counts as well.
    if (column == 0) heights.push_back(0);
    heights.back() =
        std::max(heights.back(), child.least_height(fitted_width(child, widths[column])));
  });
  return heights;
}

double Grid::measure_height(double width) const {
  const std::vector<double> heights = heights_for(widths_in(width));
  if (heights.empty()) return 0;
  double sum = look_constant("v_separation", 4) * (heights.size() - 1.0);
  for (double height : heights) sum += height;
  return sum;
}

void Grid::arrange() {
  const std::vector<double> widths = widths_in(size().x);
  const std::vector<double> heights = heights_for(widths);
  if (heights.empty()) return;
  std::vector<Part> rows;
  // The height the cells need becomes the row's least length; shares are added below, before the
  // rows divide the height.
  for (double height : heights) rows.push_back({nullptr, height, 0, 0});
  size_t i = 0;
  each_placed([&](const Control& child) {
    Part& row = rows[i++ / columns_];
    row.share = std::max(row.share, child.expand_y_share());
  });
  const double across = look_constant("h_separation", 4), down = look_constant("v_separation", 4);
  divide(rows, size().y - down * (rows.size() - 1));

  i = 0;
  Vec2 place;
  each_placed([&](Control& child) {
    const size_t column = i % columns_, row = i / columns_;
    // Each row starts again at the left, below the row before it. Rows of 20 and 30 with a gap of
    // 4 put the first three tops at 0, 24 and 58.
    if (column == 0) place = {0, row == 0 ? 0 : place.y + rows[row - 1].length + down};
    put_fitted(child, {place.x, place.y, widths[column], rows[row].length});
    place.x += widths[column] + across;
    ++i;
  });
}

// ── Flow ────────────────────────────────────────────────────────────────────────────────────────

Flow* Flow::gaps(double across, double down) {
  own("h_separation", static_cast<int>(across));
  return own("v_separation", static_cast<int>(down));
}

Flow* Flow::align(Fit align) {
  align_ = align;
  ask_arranging();
  return this;
}

double Flow::width_of(bool natural) const {
  // At its narrowest every child can have a line to itself, so the widest least width is enough.
  // The natural width is that of all children on one line.
  if (!natural) return Container::width_of(false);
  double sum = 0;
  each_placed([&](const Control& child) { sum += child.natural_width(); });
  return sum + look_constant("h_separation", 4) * std::max<double>(placed_count(), 1) -
         look_constant("h_separation", 4);
}

// Answers the height of all lines; places the children on the way when asked to.
double Flow::walk(double width, bool place) const {
  const double across = look_constant("h_separation", 4), down = look_constant("v_separation", 4);
  Parts line;
  // x is where the next child would begin, so after each child it already includes one gap.
  double x = 0, y = 0, height = 0;
  const auto end_line = [&] {
    // Takes the trailing gap off again before working out the free room. Children wait in the list
    // until here because the line's height is known only once the line is full.
    double left = begin_of(align_, std::max(width - (x - across), 0.0));
    for (const Part& part : *line) {
      if (place) put_fitted(*part.child, {left, y, part.length, height});
      left += part.length + across;
    }
    line->clear();
  };
  each_placed([&](Control& child) {
    const double wide = std::max(child.least_width(), std::min(child.natural_width(), width));
    // With a width of 200 and gaps of 4, children of 90, 90 and 50 break before the third, as 188
    // + 50 is too much. The small tolerance keeps rounding from breaking a line that just fits. A
    // child too wide for any line still gets one, since an empty line is never ended.
    if (!line->empty() && x + wide > width + 1e-6) {
      end_line();
      y += height + down;
      x = height = 0;
    }
    line->push_back({&child, 0, 0, wide});
    x += wide + across;
    height = std::max(height, child.least_height(wide));
  });
  if (line->empty()) return 0;
  // The loop ends a line only when another child follows, so the last one is placed here.
  end_line();
  return y + height;
}

double Flow::measure_height(double width) const {
  return walk(width, false);
}

void Flow::arrange() {
  walk(size().x, true);
}

// ── Centre, margins, panel ──────────────────────────────────────────────────────────────────────

double Centre::measure_height(double width) const {
  double highest = 0;
  each_placed([&](const Control& child) {
    const double wide = std::max(child.least_width(), std::min(child.natural_width(), width));
    highest = std::max(highest, child.least_height(wide));
  });
  return highest;
}

void Centre::arrange() {
  each_placed([this](Control& child) {
    const double wide = std::max(child.least_width(), std::min(child.natural_width(), size().x));
    // Uses put directly, so the child's own fit settings have no say here.
    put(child, Rect::around(size() / 2, {wide, child.least_height(wide)}));
  });
}

void Margins::set_margins(const Edges& margins) {
  own("margin_left", static_cast<int>(margins.left));
  own("margin_top", static_cast<int>(margins.top));
  own("margin_right", static_cast<int>(margins.right));
  own("margin_bottom", static_cast<int>(margins.bottom));
}

Edges Margins::margins() const {
  return {static_cast<float>(look_constant("margin_left")),
          static_cast<float>(look_constant("margin_top")),
          static_cast<float>(look_constant("margin_right")),
          static_cast<float>(look_constant("margin_bottom"))};
}

double Margins::width_of(bool natural) const {
  const Edges edges = margins();
  // Negative margins can outweigh the content: a child of 50 between two margins of -30 would give
  // -10, which becomes 0.
  return std::max(Container::width_of(natural) + edges.left + edges.right, 0.0);
}

double Margins::measure_height(double width) const {
  const Edges edges = margins();
  const double inner = Container::measure_height(width - edges.left - edges.right);
  return std::max(inner + edges.top + edges.bottom, 0.0);
}

void Margins::arrange() {
  const Rect room = Box(margins()).content(own_rect());
  each_placed([&room](Control& child) { put_fitted(child, room); });
}

Panel::Panel() {
  add_kind(Kind::PANEL);
  pointer(Pointer::STOP);
}

double Panel::width_of(bool natural) const {
  const Box* box = look_box("panel");
  return Container::width_of(natural) + (box ? box->margin_size().x : 0);
}

double Panel::measure_height(double width) const {
  const Box* box = look_box("panel");
  const Vec2 margin = box ? box->margin_size() : Vec2{};
  // The children are measured at the width inside the box: of 200 with a horizontal margin of 16
  // they get 184, and the vertical margin is added to the result.
  return Container::measure_height(width - margin.x) + margin.y;
}

void Panel::arrange() {
  const Box* box = look_box("panel");
  const Rect room = box ? box->content(own_rect()) : own_rect();
  each_placed([&room](Control& child) { put_fitted(child, room); });
}

void Panel::on_draw(Canvas& canvas) {
  if (const Box* box = look_box("panel")) box->draw(canvas, own_rect(), *this);
}

Plate::Plate() {
  add_kind(Kind::PANEL);
}

// Children are not asked, since they hang on their anchors; the box's margins alone make up the
// measured size.
double Plate::measure_width() const {
  const Box* box = look_box("panel");
  return box ? box->margin_size().x : 0;
}

double Plate::measure_height(double) const {
  const Box* box = look_box("panel");
  return box ? box->margin_size().y : 0;
}

void Plate::on_draw(Canvas& canvas) {
  if (const Box* box = look_box("panel")) box->draw(canvas, own_rect(), *this);
}

}  // namespace kelbrin
