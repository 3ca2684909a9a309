// Birth, motion and looks of particles.
#include "draw/particles.h"

#include <algorithm>
#include <cmath>

namespace kelbrin {

namespace {

// Limit on `look.amount`, whatever the look asks for.
constexpr int MOST_ALIVE = 1000;
// Keeps the birth rate and the share of life from dividing by zero.
constexpr double SHORTEST_LIFE = 0.01;

// Shares have to ascend. With stops at 0, 0.5 and 1, a share of 0.75 passes the first pair and
// mixes the second half and half. Before the first stop and after the last the end colours hold.
// Two stops at the same share make a hard change and never a division by zero, as `share >= to`
// skips the pair.
Color color_at(const std::vector<std::pair<double, Color>>& ramp, double share) {
  if (ramp.empty()) return {};
  for (size_t i = 1; i < ramp.size(); ++i) {
    const auto& [from, first] = ramp[i - 1];
    const auto& [to, second] = ramp[i];
    if (share >= to) continue;
    return share <= from ? first : first.mix(second, float((share - from) / (to - from)));
  }
  return ramp.back().second;
}

}  // namespace

// Seed 0 gives the state 1; a state of 0 would make the generator return 0 forever.
Particles::Particles(ParticleLook look, uint32_t seed)
    : look(std::move(look)), random_(seed * 2654435761u + 1) {}

// Xorshift on 32 bits; the result stays below 1. Equal clouds depend on the order and number of
// these calls, so an added call changes what follows it.
double Particles::random() {
  random_ ^= random_ << 13;
  random_ ^= random_ >> 17;
  random_ ^= random_ << 5;
  return random_ / 4294967296.0;
}

void Particles::step(double seconds) {
  in_field_ = false;
  to_field_ = {};
  advance(seconds);
}

void Particles::step(double seconds, const Transform& to_field) {
  in_field_ = true;
  to_field_ = to_field;
  advance(seconds);
}

// Leaves `started_` alone, so the time in advance is not run again.
void Particles::clear() {
  particles_.clear();
  due_ = 0;
}

// Moves the living, removes the dead, then makes the births that have come due.
void Particles::advance(double seconds) {
  if (!started_) {
    // Set before the loop, because the loop calls this method again.
    started_ = true;
    // Small steps, so that what is born in advance is spread over the whole time.
    for (double left = std::min(look.ahead, 60.0); left > 0; left -= 0.05)
      advance(std::min(left, 0.05));
  }
  // Written this way round so that NaN ends here too.
  if (!(seconds > 0)) return;
  for (Particle& particle : particles_) {
    particle.age += seconds;
    // Exact for constant acceleration, provided the position is moved with the old velocity,
    // before the velocity changes.
    particle.position +=
        particle.velocity * seconds + particle.acceleration * (seconds * seconds / 2);
    particle.velocity += particle.acceleration * seconds;
  }
  // Goes before the births, so that the dead make room within the same step.
  std::erase_if(particles_, [](const Particle& particle) { return particle.age >= particle.life; });
  if (!emitting) return;

  const double life = std::max(look.life, SHORTEST_LIFE);
  const int amount = std::clamp(look.amount, 0, MOST_ALIVE);
  const double rate = amount / life;
  // With 10 particles and a life of 2 s the rate is 5 a second: a step of 0.5 s owes 2.5 births,
  // makes two and keeps 0.5. The cap stops a long pause from owing more than one full set.
  due_ = std::min(due_ + rate * seconds, double(amount));
  while (due_ >= 1) {
    due_ -= 1;
    // The last births of a long frame are the youngest.
    if (int(particles_.size()) < amount) add(std::min(due_ / rate, life * 0.999));
  }
}

void Particles::add(double age) {
  // Particles share one copy of the colours; a new one is made only when the look has changed, and
  // older particles keep theirs.
  if (!ramp_ || *ramp_ != look.colors) ramp_ = std::make_shared<Ramp>(look.colors);
  auto between = [this](double least, double most) { return least + (most - least) * random(); };
  // The braces fix the order of the two random calls, which plain function arguments would not.
  const Vec2 place{between(-1, 1) * look.half_extents.x, between(-1, 1) * look.half_extents.y};
  const double direction = (look.direction + between(-1, 1) * look.spread) * PI / 180;
  const Vec2 velocity = Vec2::from_angle(direction) * between(look.speed_least, look.speed_most);

  Particle particle;
  particle.position = to_field_ * place;
  particle.velocity = to_field_.direction(velocity);
  // Not turned by the emitter's place: in the field, acceleration follows the field's axes.
  particle.acceleration = look.acceleration;
  // Catches up on the time since the birth, by the same formula as in advance().
  particle.position += particle.velocity * age + particle.acceleration * (age * age / 2);
  particle.velocity += particle.acceleration * age;
  particle.age = age;
  particle.life = std::max(look.life, SHORTEST_LIFE);
  particle.scale = between(look.scale_least, look.scale_most);
  // `random()` is below 1, so 3 variants give 0 to 2. With a single variant no number is drawn.
  particle.variant = look.variants > 1 ? int(random() * look.variants) : 0;
  particle.grow_from = look.grow_from;
  particle.grow_to = look.grow_to;
  particle.colors = ramp_;
  particles_.push_back(std::move(particle));
}

void Particles::draw(Canvas& canvas) const {
  Rect region = look.region;
  if (region.empty()) {
    const Vec2 whole = look.texture ? look.texture->size() : Vec2{1, 1};
    region = {0, 0, whole.x, whole.y};
  }
  // Positions are in the field's space then; the inverse brings them back to the emitter's, in
  // which the canvas draws.
  if (in_field_) canvas.set_transform(to_field_.inverse());
  canvas.set_glow(look.glow);
  for (const Particle& particle : particles_) {
    // Below 1, since advance() removes those whose age has reached their life.
    const double share = particle.age / particle.life;
    const double scale = particle.scale * lerp(particle.grow_from, particle.grow_to, share);
    canvas.picture(look.texture, Rect::around(particle.position, region.size() * scale),
                   region.moved({region.w * particle.variant, 0}),
                   color_at(*particle.colors, share));
  }
  canvas.set_glow(false);
  if (in_field_) canvas.reset_transform();
}

}  // namespace kelbrin
