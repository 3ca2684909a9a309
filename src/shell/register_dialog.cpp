#include "shell/register_dialog.h"

#include <chrono>
#include <cmath>

#include "core/clock.h"
#include "core/files.h"
#include "core/format.h"
#include "core/settings_file.h"
#include "core/text.h"
#include "engine/device.h"
#include "game/i18n.h"
#include "game/lang.h"
#include "game/passwords.h"
#include "game/player_names.h"
#include "kit/button_spinner.h"
#include "kit/keyboard_chain.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/selectors.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"
#include "kit/view_shape.h"
#include "kit/wheel_picker.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

using namespace UiKit;
using std::chrono::year_month_day;

constexpr Color ON_ART{0, 0, 0, 0.7f};  // outline of texts that lie on the picture

struct ModeTexts {
  MessageId title, about, mode_switch, send;
};
constexpr ModeTexts SIGN_IN{"Welcome back"_t, "Sign in with your name and password."_t,
                            "New here? Sign up"_t, "SIGN IN"_t};
constexpr ModeTexts SIGN_UP{"Create your general"_t,
                            "Choose your name — other players will see and find you by it."_t,
                            "Already have an account? Sign in"_t, "SIGN UP"_t};

constexpr MessageId MONTHS[] = {"Jan"_t, "Feb"_t, "Mar"_t, "Apr"_t, "May"_t, "Jun"_t,
                                "Jul"_t, "Aug"_t, "Sep"_t, "Oct"_t, "Nov"_t, "Dec"_t};

year_month_day today() {
  const std::chrono::seconds since{int64_t(clock().unix_time())};
  return std::chrono::floor<std::chrono::days>(std::chrono::sys_seconds(since));
}

std::vector<int> numbers(int from, int to) {
  std::vector<int> list;
  for (int i = from; i <= to; ++i) list.push_back(i);
  return list;
}

std::vector<std::string> month_names() {
  std::vector<std::string> names;
  for (const MessageId month : MONTHS) names.push_back(I18n::text(month));
  return names;
}

// Where rules and privacy policy can be read; empty when this build names no site.
std::string site() {
  return SettingsFile::read(packaged_files(), ContentPack::CONFIG_PATH).text("host", "site");
}

// From clear at the top to nearly opaque, most of it within the first third.
void draw_dark(Canvas& canvas, Vec2 size) {
  constexpr Color DARK{0.02f, 0.035f, 0.07f, 0.88f};
  const Color clear = DARK.with_opacity(0), most = DARK.with_opacity(0.85f * DARK.a);
  const double bend = size.y * 0.3;
  canvas.quad({Vec2{0, 0}, {size.x, 0}, {size.x, bend}, {0, bend}}, {clear, clear, most, most});
  canvas.quad({Vec2{0, bend}, {size.x, bend}, {size.x, size.y}, {0, size.y}},
              {most, most, DARK, DARK});
}

}  // namespace

int RegisterDialog::days_in_month(int year, int month) {
  using namespace std::chrono;
  return int(
      unsigned((std::chrono::year(year) / std::chrono::month(unsigned(month)) / last).day()));
}

// ── Building ────────────────────────────────────────────────────────────────────────────────────

RegisterDialog::RegisterDialog() : Layer(UiLayers::FORM) {
  name("Register");
  shade_ = add<ColorRect>(Color{0, 0, 0, 0.35f})->fill()->pointer(Pointer::STOP);
  dark_ = add<Drawing>(draw_dark)->fill();
  room_ = add<Control>()->fill()->pointer(Pointer::IGNORE);
  scroll_ = room_->add<ScrollArea>();
  scroll_->pointer(Pointer::IGNORE);
  build_form();
  build_date_drop();
}

void RegisterDialog::build_form() {
  card_ = scroll_->add<Margins>();
  Column* column = column_ = card_->add<Column>()->look("UiBlocks");
  title_ = column->add(label({}, 34, GOLD))->font(Font::bold())->outline(5, ON_ART);
  title_->align(TextAlign::CENTRE);
  about_ = column->add(label({}, 21, Color::rgb(0xC3CFDB), true))->outline(4, ON_ART);
  about_->align(TextAlign::CENTRE);

  fields_ = column->add<Grid>(1)->gaps(GAP, GAP);
  name_ = add_field("register.name"_t, "3–16 letters or digits"_t, PlayerNames::MOST);
  password_ = add_field("Password"_t, {}, Passwords::MOST);
  name_->name("NameField");
  password_->masked(true)->keyboard(KeyboardKind::PASSWORD)->name("PasswordField");
  build_sign_up_part();

  error_ = column->add(label({}, 21, LACK, true))->name("FormError")->visible(false);
  error_->outline(4, ON_ART)->align(TextAlign::CENTRE);
  send_ = column->add(button({}, RED, {0, BUTTON_H}, 28))->name("Send");
  spinner_ = ButtonSpinner::attach(send_);
  switch_ = column->add(link({}))->name("ModeSwitch");
}

TextField* RegisterDialog::add_field(Text caption, Text placeholder, int most) {
  Column* group = fields_->add<Column>()->look("UiField")->expand_x();
  group->add(label(std::move(caption), 22))->outline(4, ON_ART);
  auto* field = group->add<TextField>()->placeholder(std::move(placeholder));
  return field->greatest_length(most)->least({0, CONTROL_H})->font_size(26);
}

void RegisterDialog::build_sign_up_part() {
  Column* date = fields_->add<Column>()->look("UiField")->expand_x();
  date->add(label("Date of birth"_t, 22))->outline(4, ON_ART);
  date_ = date->add<Button>("Select date"_t)->look("ButtonField")->name("BirthDate");
  date_->align(TextAlign::LEFT)->least({0, CONTROL_H})->font_size(26);
  date_->own("font_color", password_->look_color("placeholder_color", DIM));

  Column* gender = fields_->add<Column>()->look("UiField")->expand_x();
  gender->add(label("Gender"_t, 22))->outline(4, ON_ART);
  gender_ = gender->add<Segmented>();
  gender_->set_items({{"m", "Male"_t}, {"f", "Female"_t}, {"-", "Prefer not to say"_t}});
  gender_->select("-");

  sign_up_parts_ = {date, gender};
  const std::string address = site();
  if (address.empty()) return;  // nobody accepts what cannot be read
  consent_ = fields_->add<CheckBox>("I accept the Rules and the Privacy Policy"_t);
  consent_->wrap()->least({0, TOUCH})->font_size(21)->name("Consent")->expand_x();

  Row* links = fields_->add(row(PAD))->align(Fit::CENTRE);
  const auto add_link = [&](MessageId title, std::string_view page) {
    links->add(link(title))->on_press(address + std::string(page), [](const auto& address) {
      device().open_address(address);
    });
  };
  add_link("Rules"_t, "/rules");
  add_link("Privacy Policy"_t, "/privacy");
  sign_up_parts_.insert(sign_up_parts_.end(), {consent_, links});
}

void RegisterDialog::build_date_drop() {
  constexpr double SHARES[] = {1.0, 1.3, 1.3};
  drop_ = add<Panel>()->look("DropPanel")->pointer(Pointer::STOP)->visible(false);
  Row* wheels = drop_->add(row(GAP_TIGHT));
  WheelPicker** const places[] = {&day_, &month_, &year_};
  for (size_t i = 0; i < 3; ++i) *places[i] = wheels->add<WheelPicker>()->expand_x(SHARES[i]);

  const year_month_day now = today();
  const int year = int(now.year()), month = int(unsigned(now.month()));
  year_->setup(numbers(year - OLDEST, year - YOUNGEST), year - START_AGE);
  month_->setup(numbers(1, 12), month, month_names());
  const int days = days_in_month(year_->value(), month);
  day_->setup(numbers(1, days), std::min(int(unsigned(now.day())), days));
}

void RegisterDialog::on_ready() {
  KeyboardChain::attach(this, {name_, password_});
  for (TextField* field : {name_, password_}) {
    field->editing_began.connect(*this, [this] { drop_->visible(false); });
  }
  name_->submitted.connect(*this, [this](const std::string&) { password_->take_focus(); });
  password_->submitted.connect(*this, [this](const std::string&) {
    password_->drop_focus();
    if (sign_in_) submit();
  });
  date_->on_press([this] { date_pressed(); });
  for (WheelPicker* wheel : {day_, month_, year_}) {
    wheel->changed.connect(*this, [this](int) { date_changed(); });
  }
  TapOutside::attach(drop_, [this] { drop_->visible(false); }, {date_});
  UiBack::add(drop_, [this] { drop_->visible(false); });
  send_->on_press([this] { submit(); });
  switch_->on_press([this] { set_mode(!sign_in_); });

  net().session.register_asked.connect(this, &RegisterDialog::hear_answer);
  net().changed.connect(this, &RegisterDialog::close_if_welcome);
  tree()->view_resized.connect(this, &RegisterDialog::fit);
  column_->least_changed.connect(this, &RegisterDialog::fit_height);
  lang().changed.connect(*this, [this](const std::string&) { write_filled_texts(); });
  write_filled_texts();
  set_mode(true);
  hear_answer();
  frame_steps(true);
}

// ── Signing in and up ───────────────────────────────────────────────────────────────────────────

void RegisterDialog::set_mode(bool sign_in) {
  sign_in_ = sign_in;
  const ModeTexts& texts = sign_in ? SIGN_IN : SIGN_UP;
  title_->text(texts.title);
  about_->text(texts.about);
  switch_->text(texts.mode_switch);
  send_->text(texts.send);
  for (Control* part : sign_up_parts_) part->visible(!sign_in);
  drop_->visible(false);
  show_error({}, false);
  fit();
}

MessageId RegisterDialog::problem() const {
  if (character_count(trimmed(name_->text())) < PlayerNames::LEAST) {
    return "Enter your name: 3–16 letters or digits"_t;
  }
  if (character_count(password_->text()) < Passwords::LEAST) {
    return "Password: at least 6 characters"_t;
  }
  if (sign_in_) return {};
  if (!date_picked_) return "Choose your date of birth"_t;
  if (consent_ && !consent_->on()) return "Accept the Rules and the Privacy Policy"_t;
  return {};
}

// Those that do not follow the language by themselves.
void RegisterDialog::write_filled_texts() {
  password_->placeholder(I18n::fmt("at least %d characters"_t, {Passwords::LEAST}));
  month_->setup(numbers(1, 12), month_->value(), month_names());
  if (date_picked_) date_changed();
  if (error_->visible() && !hint_) show_answer();
}

void RegisterDialog::submit() {
  if (sent_) return;
  if (const MessageId missing = problem(); !missing.empty()) {
    hint_text_ = missing;
    return show_error(missing, true);
  }
  show_error({}, false);
  sent_ = true;
  const std::string player = trimmed(name_->text());
  if (sign_in_) return net().session.login(player, password_->text());
  net().session.register_player({.name = player,
                                 .year = year_->value(),
                                 .month = month_->value(),
                                 .day = day_->value(),
                                 .gender = gender_->current(),
                                 .password = password_->text()});
}

void RegisterDialog::show_error(const Text& text, bool hint) {
  hint_ = hint;
  error_->text(text)->visible(!text.empty());
}

void RegisterDialog::hear_answer() {
  sent_ = net().session.signs_in();
  show_answer();
}

void RegisterDialog::show_answer() {
  constexpr size_t MOST_TEXT = 300;
  show_error(harmless(net().session.register_error.text(), MOST_TEXT), false);
}

void RegisterDialog::close_if_welcome() {
  if (!net().connected() || closing_) return;
  closing_ = true;
  reachable(false);
  drop_->visible(false);
  for (TextField* field : {name_, password_}) field->drop_focus();
  Animation fade = animate(this);
  for (Control* part : {shade_, dark_, room_}) fade.to(opacity_of(part), 0, FADE_SEC);
  fade.then([this] { free(); });
}

// ── Date of birth ───────────────────────────────────────────────────────────────────────────────

void RegisterDialog::date_pressed() {
  for (TextField* field : {name_, password_}) field->drop_focus();
  drop_->visible(!drop_->visible());
  if (!drop_->visible()) return;
  if (!date_picked_) date_changed();
  place_date_drop();
}

void RegisterDialog::date_changed() {
  const int days = days_in_month(year_->value(), month_->value());
  if (days != day_->count()) day_->setup(numbers(1, days), std::min(day_->value(), days));
  date_picked_ = true;
  date_->text(kelbrin::fill(
      "%d %s %d", {day_->value(), I18n::text(MONTHS[month_->value() - 1]), year_->value()}));
  date_->own("font_color", TEXT);
}

// Below its button, or above it where there is no room.
void RegisterDialog::place_date_drop() {
  const Rect button = date_->view_rect();
  const double height = drop_->least_height(button.w);
  double top = button.bottom() + GAP_TIGHT;
  if (top + height > tree()->view_size().y - GAP) top = button.y - GAP_TIGHT - height;
  drop_->place({button.x, std::max(top, 0.0), button.w, height});
}

// ── Place ───────────────────────────────────────────────────────────────────────────────────────

void RegisterDialog::dock_below(double top) {
  shade_->visible(false);
  if (top == dock_) return;
  dock_ = top;
  fit_height();
}

// Where there is little height everything moves closer, and in low views the fields stand beside
// each other.
void RegisterDialog::fit() {
  if (!in_tree()) return;
  constexpr double WIDTH = 640, WIDE_SIGN_IN = 760, WIDE_SIGN_UP = 900;
  const Vec2 view = tree()->view_size();
  const bool tight = !is_tall(view), low = view_shape(view) != ViewShape::UPRIGHT;
  const double wanted = !low ? WIDTH : sign_in_ ? WIDE_SIGN_IN : WIDE_SIGN_UP;
  const float pad = tight ? GAP_TIGHT : PAD;
  fields_->columns(low ? 2 : 1)->gaps(GAP, tight ? GAP_TIGHT : GAP_BLOCK);
  about_->visible(!tight || sign_in_);
  column_->gap(tight ? 14 : GAP_BLOCK);
  // A narrow form needs all the room beside it, or hints and years are cut.
  const float side = static_cast<float>(std::max((view.x - wanted) / 2 + PAD, double(GAP)));
  card_->margins({side, pad, side, pad});

  fit_height();
}

void RegisterDialog::fit_height() {
  constexpr float FADE_LEAD = 160;  // above the form
  const Vec2 view = tree()->view_size();
  const float top = float(std::max(dock_, 0.0));
  dark_->fill({0, std::max(dock_ < 0 ? 0 : top - FADE_LEAD, 0.0f), 0, 0});
  room_->fill({0, top, 0, float(lift_)});
  const double room = std::max(view.y - top - lift_, double(TOUCH));
  scroll_->pin(CENTRE, {view.x, std::min(card_->least_height(view.x), room)});
}

void RegisterDialog::on_frame(double seconds) {
  lift(seconds);
  if (drop_->visible()) place_date_drop();
  send_->disabled(sent_);
  spinner_->visible(sent_);
  if (hint_ && problem() != hint_text_) show_error({}, false);
}

// The form stands on the on-screen keyboard while that is up.
void RegisterDialog::lift(double seconds) {
  constexpr double RATE = 12;  // a second
  const double height = keyboard_height(tree()->view_size().y);
  if (height < 0) return;
  keyboard_ = height > 0 ? std::max(keyboard_, height) : 0;
  if (lift_ == keyboard_) return;
  const double rest = keyboard_ - lift_;
  const bool arrives = std::abs(rest) <= 1;
  lift_ = arrives ? keyboard_ : lift_ + rest * (1 - std::exp(-RATE * seconds));
  fit_height();
  if (arrives) show_edited_field();
}

void RegisterDialog::show_edited_field() {
  room_->arrange_now();
  for (TextField* field : {name_, password_}) {
    if (field->is_edited()) scroll_->show(*field);
  }
}

}  // namespace kelbrin
