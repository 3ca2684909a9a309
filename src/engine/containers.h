// Containers place their children. Hidden children and those marked `laid_out(false)` take no room.
//
//   auto* row = column->add<Row>()->gap(8);
//   row->add<Label>("Power"_t)->expand_x();
//   row->add<Label>(grouped_number(power));
#pragma once

#include "engine/control.h"

namespace kelbrin {

// Base of all containers, own ones included: override `measure_width`, `measure_height` and
// `arrange`. By itself it gives every child its whole rectangle.
class Container : public Control {
 public:
  Container();
  std::string_view kind() const override { return "Container"; }

 protected:
  bool measures_children() const override { return true; }
  double measure_width() const override { return width_of(false); }
  double measure_natural_width() const override { return width_of(true); }
  double measure_height(double width) const override;
  void arrange() override;

  // Least or natural width of the content.
  virtual double width_of(bool natural) const;
  static double width_of(const Control& child, bool natural) {
    return natural ? child.natural_width() : child.least_width();
  }

  // The children that take part in layout.
  template <class Call>
  void each_placed(Call call) const {
    for (Element* element : children()) {
      if (!element->is(Kind::CONTROL)) continue;
      auto& child = static_cast<Control&>(*element);
      if (child.is_laid_out()) call(child);
    }
  }
  size_t placed_count() const;
};

// Row and column. Children get their least size; what is left over goes to those that expand, by
// share.
class Strip : public Container {
 public:
  explicit Strip(bool upright);
  // Space between neighbours; the look's `separation` unless set.
  double gap() const;
  // Where the children stay when none expands.
  Fit align() const { return align_; }
  bool upright() const { return upright_; }
  void set_gap(double gap);
  void set_align(Fit align);

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  const bool upright_;
  Fit align_ = Fit::BEGIN;
};

class Column : public Strip {
 public:
  Column() : Strip(true) {}
  std::string_view kind() const override { return "Column"; }
  using Strip::align, Strip::gap;
  Column* gap(double gap) { return set_gap(gap), this; }
  Column* align(Fit align) { return set_align(align), this; }
};

class Row : public Strip {
 public:
  Row() : Strip(false) {}
  std::string_view kind() const override { return "Row"; }
  using Strip::align, Strip::gap;
  Row* gap(double gap) { return set_gap(gap), this; }
  Row* align(Fit align) { return set_align(align), this; }
};

// A fixed number of columns, as wide as their widest cell; columns and rows with expanding cells
// grow.
class Grid : public Container {
 public:
  explicit Grid(int columns = 2) : columns_(std::max(columns, 1)) {}
  std::string_view kind() const override { return "Grid"; }
  int columns() const { return columns_; }
  Grid* columns(int count);
  Grid* gaps(double across, double down);

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  std::vector<double> widths_in(double width) const;
  std::vector<double> heights_for(const std::vector<double>& widths) const;
  int columns_;
};

// Fills lines from left to right like words in a text.
class Flow : public Container {
 public:
  std::string_view kind() const override { return "Flow"; }
  Flow* gaps(double across, double down);
  Flow* align(Fit align);

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  double walk(double width, bool place) const;
  Fit align_ = Fit::BEGIN;
};

// Keeps its children at their least size in the middle.
class Centre : public Container {
 public:
  std::string_view kind() const override { return "Centre"; }

 protected:
  double measure_height(double width) const override;
  void arrange() override;
};

// Keeps its children away from its edges, or lets them reach beyond them where a margin is
// negative. The look's `margin_left` … `margin_bottom` hold where code sets none.
class Margins : public Container {
 public:
  Margins() = default;
  explicit Margins(const Edges& margins) { set_margins(margins); }
  std::string_view kind() const override { return "Margins"; }
  Edges margins() const;
  Margins* margins(const Edges& margins) { return set_margins(margins), this; }
  Margins* margin(ItemName side, int width) { return own(side, width); }

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  void set_margins(const Edges& margins);
};

// Draws the box `panel` of its look and lays out its children inside that box's margins.
class Panel : public Container {
 public:
  Panel();
  std::string_view kind() const override { return "Panel"; }

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;
  void on_draw(Canvas& canvas) override;
};

// Draws the box `panel` and leaves its children where their anchors put them. Also serves as a
// rule.
class Plate : public Control {
 public:
  Plate();
  std::string_view kind() const override { return "Plate"; }

 protected:
  double measure_width() const override;
  double measure_height(double width) const override;
  void on_draw(Canvas& canvas) override;
};

// Takes room: what is left over in a row or column, or a fixed size.
class Spacer : public Control {
 public:
  Spacer() { pointer(Pointer::IGNORE)->expand_x()->expand_y(); }
  explicit Spacer(Vec2 size) { pointer(Pointer::IGNORE)->least(size); }
  std::string_view kind() const override { return "Spacer"; }
};

}  // namespace kelbrin
