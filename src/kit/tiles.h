// Square tiles, and how several of them stand together.
//
//   page->add<RewardRow>()->set_rewards(UiItems::bundle(quest.reward));
#pragma once

#include "engine/containers.h"
#include "engine/label.h"
#include "engine/picture.h"
#include "kit/ui_items.h"

namespace kelbrin {

// A picture, or letters on a tinted plate, with a count in the corner. As large as it is made.
class TileIcon : public Control {
 public:
  static constexpr std::string_view ART_PATH = "TileArt", LETTERS_PATH = "TileLetters",
                                    COUNT_PATH = "TileCount";

  explicit TileIcon(const TileRow& row = {}, double least_side = 0);
  std::string_view kind() const override { return "TileIcon"; }

  void set_item(const TileRow& row);
  bool framed() const { return framed_; }
  TileIcon* framed(bool on);
  // Lets the picture fill the whole tile.
  TileIcon* cover_art(bool on);
  // A tile that can be tapped is about what it shows.
  PressMark press_mark() const override {
    return pointer() == Pointer::IGNORE ? PressMark() : PressMark([] {}, id_);
  }

 protected:
  void on_resized() override;
  void on_draw(Canvas& canvas) override;

 private:
  void show_tag(const std::string& tag);
  Picture* art_;
  Label* letters_;
  Label* count_;
  Label* tag_ = nullptr;
  std::string id_;
  Color tint_;
  bool framed_ = true;
};

// Squares in as many equal columns as fit, filling the width exactly.
class TileGrid : public Container {
 public:
  explicit TileGrid(double cell = 84);
  std::string_view kind() const override { return "TileGrid"; }
  double cell() const { return cell_; }  // least side of a tile
  TileGrid* cell(double side);

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  struct Layout {
    int columns;
    double side, gap;
  };
  Layout layout(double width) const;
  double cell_;
};

// Hidden while it has nothing to show.
class RewardRow : public Flow {
 public:
  explicit RewardRow(double side = 84);
  std::string_view kind() const override { return "RewardRow"; }
  RewardRow* set_rewards(const std::vector<TileRow>& rows);

 private:
  double side_;
};

}  // namespace kelbrin
