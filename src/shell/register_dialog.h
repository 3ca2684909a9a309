// The form over the splash in which the player signs in or creates an account. It closes by itself
// when the server has welcomed the player.
#pragma once

#include <string>

#include "engine/animation.h"
#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "engine/scroll_area.h"
#include "engine/text_field.h"

namespace kelbrin {

class ButtonSpinner;
class Segmented;
class WheelPicker;

class RegisterDialog : public Layer {
 public:
  static constexpr double FADE_SEC = 0.3;
  static constexpr int OLDEST = 100, YOUNGEST = 3, START_AGE = 18;  // years back from now

  RegisterDialog();
  std::string_view kind() const override { return "RegisterDialog"; }
  // Until it begins to fade away.
  bool is_open() const { return !closing_; }
  // From now on the form stands below that height of the view.
  void dock_below(double top);

  static int days_in_month(int year, int month);

 protected:
  void on_ready() override;
  void on_frame(double seconds) override;

 private:
  void build_form();
  void build_sign_up_part();
  void build_date_drop();
  TextField* add_field(Text caption, Text placeholder, int most);

  void set_mode(bool sign_in);
  void write_filled_texts();
  void submit();
  // The first thing that is missing; empty when all is there.
  MessageId problem() const;
  void show_error(const Text& text, bool hint);
  void hear_answer();
  void show_answer();
  void close_if_welcome();

  void date_pressed();
  void date_changed();

  void fit();
  void fit_height();
  void lift(double seconds);
  void show_edited_field();
  void place_date_drop();

  Control* shade_;
  Control* dark_;
  Control* room_;
  ScrollArea* scroll_;
  Margins* card_;
  Column* column_;
  Label *title_, *about_, *error_;
  Grid* fields_;
  TextField *name_, *password_;
  Button* date_;
  Segmented* gender_;
  CheckBox* consent_ = nullptr;  // only with a site
  std::vector<Control*> sign_up_parts_;
  Button* send_;
  ButtonSpinner* spinner_;
  Link* switch_;
  Panel* drop_;
  WheelPicker *day_, *month_, *year_;

  bool sign_in_ = true, sent_ = false, hint_ = false, date_picked_ = false, closing_ = false;
  MessageId hint_text_;
  double dock_ = -1;  // below 0: in the middle of the view
  double keyboard_ = 0, lift_ = 0;
};

}  // namespace kelbrin
