// What a game admin sees about one player, and may do about him.
#pragma once

#include "kit/modal_card.h"

namespace kelbrin {

class AdminPlayerCard : public ModalCard {
 public:
  // The record is the server's answer; whatever is missing in it shows a dash.
  static AdminPlayerCard* open(Element& host, const Dict& player);
  explicit AdminPlayerCard(const Dict& player) : player_(player) {}
  std::string_view kind() const override { return "AdminPlayerCard"; }

  // With the player's id; the card closes afterwards.
  Signal<const std::string&> write_requested, find_requested;

 private:
  void fill();
  void show_ways();
  void show_facts();
  void show_ban();
  void ask_ban();
  void hear_reply(const std::string& command, const std::string& player, const Dict& result);
  bool is_banned() const { return player_.flag("banned"); }

  Dict player_;
  Button* ban_ = nullptr;
};

}  // namespace kelbrin
