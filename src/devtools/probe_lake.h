// A small lake on the painted base, with rocks standing in it, to try out the looks of water: it
// takes the numbers that begin with "lake_".
#pragma once

#include "draw/material.h"
#include "engine/element.h"
#include "fields/water_tuning.h"

namespace kelbrin {

class IsoV2ProbeLake : public Element, public TunedWater {
 public:
  IsoV2ProbeLake();
  std::string_view kind() const override { return "IsoV2ProbeLake"; }
  void set_param(std::string_view name, double value) override;
  const MaterialRef& water() const { return water_; }

 private:
  void add_rocks();
  MaterialRef water_;
};

}  // namespace kelbrin
