// The scene in which the game is played: one field at a time, the HUD above it, and the clouds
// behind which fields change. It remembers how each field was left.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/element.h"
#include "engine/loader.h"
#include "shell/field_protocol.h"

namespace kelbrin {

class Button;
class CloudCurtain;
class HudChrome;
class Label;
class Layer;

class GameShell : public Element {
 public:
  static constexpr std::string_view SCENE = "screens/game_shell";
  // The base as a painted map, and as generated terrain.
  static constexpr std::string_view V3_SCENE = "iso_v2/base_map/base_map", BASE_SCENE = "base/base";
  static constexpr std::string_view FIELD_ISO_V2 = "field.iso_v2",
                                    FIELD_OLD_BASE = "field.base_old";

  // For the whole program: whether "field.base" is the painted map, and what the next shell starts
  // with (used once).
  static inline bool base_v3 = true;
  static inline std::string start_field;
  static inline PageName start_page;

  GameShell();
  std::string_view kind() const override { return "GameShell"; }

  // Scene of a field; empty for an unknown id.
  static std::string_view route_for(std::string_view field);
  // As which field the HUD shows it.
  static std::string_view hud_mode(std::string_view field);
  // What the first field needs, to be loaded ahead.
  static Resources boot_resources();
  // Starts what else it needs; null for nothing.
  static BackgroundTaskRef warm_up_boot();

  HudChrome& hud() { return *hud_; }
  const std::string& field_id() const { return field_id_; }
  // Null when none could be built.
  Element* field() const { return field_.get(); }
  bool switching() const { return busy_; }
  // Have the pictures of the pages come, which load while the player looks around?
  bool pages_loaded() const { return pages_loaded_; }
  void switch_field(std::string target) { request(std::move(target), false); }
  // Builds the current field anew.
  void reopen_field() { request(field_id_, true); }
  size_t field_child_count() const { return host_->child_count(); }

 protected:
  void on_ready() override;
  void on_frame(double seconds) override;

 private:
  void build_transition();
  void choose_start_field();
  void request(std::string target, bool again);
  Task<> change(std::string target);
  void end_change();
  Task<> load_pages();
  bool build_field(const std::string& id);
  void drop_field();
  void bind_field();
  void go_to(const std::string& target);
  Task<> find_place(std::string key);
  Task<> find_plot(std::string slot);
  Task<> wait_for_field(std::string mode, double seconds);

  void show_transition(std::string text, bool retry);
  static std::string failure_text(std::string_view field);

  Element* host_;
  HudChrome* hud_;
  Layer* transition_;
  Label* transition_text_;
  Button* retry_;
  CloudCurtain* clouds_;

  Weak<Element> field_;
  std::string field_id_;
  std::map<std::string, FieldState> states_;
  bool busy_ = false, pages_loaded_ = false;
  std::string pending_;  // of the running or the last failed change
};

}  // namespace kelbrin
