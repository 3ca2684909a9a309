// The research tree, a tab for each branch, and what the chosen node would bring and cost.
#pragma once

#include "kit/page_body.h"
#include "shell/page.h"

namespace kelbrin {

struct ResearchNode;

class ResearchPage : public Page {
 public:
  Text info_text() const override;

 protected:
  void on_ready() override;

 private:
  void fill();
  void show_tree();
  void show_job();
  void show_node(const ResearchNode& node);
  void show_next_level(Column* rows, const ResearchNode& node);

  PageBody* body_;
  std::string node_;  // chosen
};

}  // namespace kelbrin
