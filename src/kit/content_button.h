// A button that holds a layout of its own and is as large as that needs: cards, rows, tabs.
//
//   auto* row = list->add<ContentButton>()->look("ListRow")->on_press([this] { open(); });
//   row->content()->add<Label>("Mail"_t)->expand_x();
#pragma once

#include <optional>

#include "engine/button.h"
#include "engine/containers.h"

namespace kelbrin {

class ContentButton : public Button {
 public:
  explicit ContentButton(bool upright = false);
  std::string_view kind() const override { return "Button"; }
  // A row, or a column when upright.
  Strip* content() const { return content_; }
  // Around the content; that of the look's box unless it is set.
  ContentButton* padding(const Edges& edges) { return padding_ = edges, this; }

 protected:
  bool measures_children() const override { return true; }
  double measure_width() const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  Edges margin() const;
  Strip* content_;
  std::optional<Edges> padding_;
};

}  // namespace kelbrin
