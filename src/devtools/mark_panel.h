// Numbered marks with short notes on a map, sent to the developer host with a picture of the
// screen and what is known of every marked point.
//
// By itself the panel takes the taps on the field and has buttons of its own; embedded, the
// developer sheet hands it the taps and sends its marks.
#pragma once

#include <string>
#include <vector>

#include "core/task.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "engine/text_field.h"

namespace kelbrin {

class IsoV2MarkPanel : public Layer {
 public:
  static constexpr double RING = 26;  // view units

  explicit IsoV2MarkPanel(bool embedded = false);
  std::string_view kind() const override { return "IsoV2MarkPanel"; }

  // A tap on the field, in its own units: a new mark, or the note of the one that stands there.
  void tap(Vec2 place);
  void undo();
  // Takes the note that is being written.
  void commit();
  void clear_marks();
  size_t marks_count() const { return marks_.size(); }
  // [{"n", "note", "info"}]
  List marks() const;
  std::vector<Element*> bars() const { return {top_, bottom_}; }
  void show_status(const std::string& extra = {});

  Signal<> marks_changed;

 protected:
  void on_enter() override;
  void on_leave() override;
  void on_frame(double seconds) override;

 private:
  struct Taps;
  struct Mark {
    Vec2 at;  // on the canvas
    std::string note;
    Dict info;
    Weak<Element> field;
  };
  void build_bars();
  void take_over();
  void fit();
  void edit(int mark);
  void changed();
  void draw(Canvas& canvas) const;
  void draw_cell(Canvas& canvas, const Mark& mark) const;
  Task<> send();
  Task<> send_waiting();

  const bool embedded_;
  const std::string host_;
  std::vector<Mark> marks_;
  int edited_ = -1;
  bool busy_ = false;
  Control* overlay_;
  Panel* top_;
  Panel* bottom_ = nullptr;
  Label* status_;
  Column* editor_;
  Label* editor_title_;
  TextField* note_;
};

}  // namespace kelbrin
