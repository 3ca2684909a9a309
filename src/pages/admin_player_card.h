// What a game admin sees about one player, and may do about him.
#pragma once

#include "game/wire.h"
#include "kit/modal_card.h"

namespace kelbrin {

class AdminPlayerCard : public ModalCard {
 public:
  // Whatever is missing in the record shows a dash.
  static AdminPlayerCard* open(Element& host, const View<Wire::PlayerCard>& player);
  explicit AdminPlayerCard(const View<Wire::PlayerCard>& player) : player_(player.copy()) {}
  std::string_view kind() const override { return "AdminPlayerCard"; }

  // With the player's id; the card closes afterwards.
  Signal<const std::string&> write_requested, find_requested;

 private:
  void fill();
  void place_ways();
  void show_ways();
  void leave(const Signal<const std::string&>& wish);
  void show_facts();
  void show_ban();
  void ask_ban();
  void hear_reply(const std::string& command, const std::string& player,
                  const View<Wire::AdminResult>& result);

  Edit<Wire::PlayerCard> player_;
  Column* ways_ = nullptr;
  Column* facts_ = nullptr;
  Button* ban_ = nullptr;
};

}  // namespace kelbrin
