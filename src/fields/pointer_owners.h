// Who holds which pointer of a field: the camera, a drive stick, a turret stick. Nobody gets a
// pointer that another one has.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "engine/element.h"
#include "engine/input.h"

namespace kelbrin {

class PointerOwners : public Element {
 public:
  static constexpr int MOUSE = -1;  // fingers have their own numbers
  static constexpr std::string_view NOBODY = "";
  static constexpr std::string_view FREE = "none";  // a finger is down and not claimed yet
  static constexpr std::string_view DRIVE = "move stick";
  static constexpr std::string_view TURRET = "turret stick";
  static constexpr std::string_view WORLD = "world camera";

  PointerOwners() { early_input(true); }
  std::string_view kind() const override { return "PointerOwners"; }

  // Was the event made from another kind of pointer? Those are nobody's business here.
  static bool echo(const InputEvent& event) { return event.echo; }
  // Has a real finger ever touched the screen?
  bool touch_seen() const { return touch_seen_; }

  // False when another one holds the pointer.
  bool claim(int pointer, std::string_view owner);
  std::string_view owner_of(int pointer) const;
  bool mine(int pointer, std::string_view owner) const { return owner_of(pointer) == owner; }
  void release(int pointer) { owners_.erase(pointer); }
  void forget_all() { owners_.clear(); }
  bool held_by(std::string_view owner) const;
  bool vehicle_busy() const { return held_by(DRIVE) || held_by(TURRET); }

  const std::map<int, std::string>& table() const { return owners_; }
  // For developers: "mouse=world camera · 0=none".
  std::string line() const;

 protected:
  void on_early_input(InputEvent& event) override;

 private:
  std::map<int, std::string> owners_;
  bool touch_seen_ = false;
};

}  // namespace kelbrin
