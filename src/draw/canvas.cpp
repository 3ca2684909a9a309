// Recording: every shape and text becomes vertices of a few commands.
#include "draw/canvas.h"

#include <algorithm>
#include <cmath>

#include "draw/font_face.h"
#include "draw/glyph_atlas.h"
#include "draw/shaped_word.h"

namespace kelbrin {

namespace {

Vertex plain(Vec2 point, const Color& color) {
  return {float(point.x), float(point.y), NO_PICTURE, 0, color};
}

bool is_upright(const Transform& transform) {
  return transform.x.y == 0 && transform.y.x == 0 && transform.x.x > 0 && transform.y.y > 0;
}

// So many that no side is further than a seventh of a px from the circle.
int round_sides(double radius) {
  return int(std::clamp(std::sqrt(std::max(radius, 0.0)) * 6, 16.0, 256.0));
}

// Smooth shapes are made in one place, whose memory is used again and again.
IsoV2CanvasBatch& smooth(double pixel) {
  static IsoV2CanvasBatch batch;
  batch.set_pixel(pixel);
  return batch;
}

}  // namespace

void Canvas::begin(const Transform& to_screen, bool crisp) {
  vertices_.clear();
  indices_.clear();
  commands_.clear();
  glyphs_.clear();
  texts_.clear();
  meshes_.clear();
  masks_.clear();
  bounds_ = {};
  to_screen_ = to_screen;
  const double scale = std::sqrt(std::abs(to_screen.determinant()));
  pixel_ = scale > 1e-6 ? 1 / scale : 1;
  wants_crisp_ = crisp;
  crisp_ = crisp && is_upright(to_screen);
  made_for_pixels_ = false;
  transform_ = {};
  material_ = nullptr;
  sampling_ = {};
  mask_ = -1;
  glow_ = false;
}

void Canvas::set_mask(const TextureRef& texture, const Rect& rect) {
  mask_ = texture ? int16_t(masks_.size()) : int16_t(-1);
  if (texture) {
    masks_.push_back({texture, transform_ * Transform{{rect.w, 0}, {0, rect.h}, rect.position()}});
  }
}

bool Canvas::same_size(const Transform& to_screen) const {
  // Things of constant size on a zoomed map come back to their scale with a rounding rest.
  const auto equal = [](double a, double b) { return std::abs(a - b) <= 1e-5 * b; };
  return is_upright(to_screen) && equal(to_screen.x.x, to_screen_.x.x) &&
         equal(to_screen.y.y, to_screen_.y.y);
}

// Soft edges may be a little wider or narrower than meant; crisp ones must fit exactly.
bool Canvas::nearly_fits(const Transform& to_screen) const {
  if (crisp_ || (wants_crisp_ && is_upright(to_screen))) return false;
  const double growth = std::sqrt(std::abs(to_screen.determinant())) * pixel_;
  return growth == 0 || (growth > 0.75 && growth < 1.33);
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────

Canvas::Command& Canvas::command(Command::Kind kind, const TextureRef& texture, bool plain) {
  if (!commands_.empty()) {
    Command& last = commands_.back();
    const bool fits =
        plain || last.plain || (last.texture == texture && last.sampling == sampling_);
    if (fits && last.kind == kind && last.glow == glow_ && last.mask == mask_ &&
        last.material == material_ && kind <= Command::Kind::QUADS) {
      if (last.plain && !plain) {
        last.texture = texture;
        last.sampling = sampling_;
        last.plain = false;
      }
      return last;
    }
  }
  Command& fresh = commands_.emplace_back();
  fresh.kind = kind;
  fresh.glow = glow_;
  fresh.plain = plain;
  fresh.sampling = sampling_;
  fresh.mask = mask_;
  fresh.first_vertex = uint32_t(vertices_.size());
  fresh.first_index = uint32_t(indices_.size());
  fresh.texture = texture;
  fresh.material = material_;
  return fresh;
}

Vertex* Canvas::add_vertices(Command& command, size_t count) {
  vertices_.resize(vertices_.size() + count);
  command.vertex_count += uint32_t(count);
  return vertices_.data() + vertices_.size() - count;
}

void Canvas::include(const Rect& rect) {
  bounds_ = bounds_.united(rect);
}

void Canvas::add_quad(const TextureRef& texture, bool plain, const std::array<Vertex, 4>& corners) {
  Vertex* out = add_vertices(command(Command::Kind::QUADS, texture, plain), 4);
  Vec2 least{1e30, 1e30}, most{-1e30, -1e30};
  for (const Vertex& corner : corners) {
    const Vec2 point = transform_ * Vec2{corner.x, corner.y};
    *out = corner;
    out->x = float(point.x);
    out->y = float(point.y);
    ++out;
    least = {std::min(least.x, point.x), std::min(least.y, point.y)};
    most = {std::max(most.x, point.x), std::max(most.y, point.y)};
  }
  include(Rect::between(least, most));
}

void Canvas::triangles(const Triangles& triangles, const TextureRef& texture) {
  if (triangles.empty()) return;
  const bool plain = !texture && triangles.vertices[0].u == NO_PICTURE;
  Command& into = command(Command::Kind::TRIANGLES, texture, plain);
  const uint32_t base = into.vertex_count;
  const size_t start = vertices_.size();
  vertices_.insert(vertices_.end(), triangles.vertices.begin(), triangles.vertices.end());
  into.vertex_count += uint32_t(triangles.vertices.size());
  const std::span<Vertex> added = std::span(vertices_).subspan(start);
  if (transform_ != Transform{}) {
    for (Vertex& vertex : added) {
      const Vec2 point = transform_ * Vec2{vertex.x, vertex.y};
      vertex.x = float(point.x);
      vertex.y = float(point.y);
    }
  }
  float left = 1e30f, top = 1e30f, right = -1e30f, bottom = -1e30f;
  for (const Vertex& vertex : added) {
    left = std::min(left, vertex.x);
    top = std::min(top, vertex.y);
    right = std::max(right, vertex.x);
    bottom = std::max(bottom, vertex.y);
  }
  include(Rect::between({left, top}, {right, bottom}));
  const size_t first = indices_.size(), count = triangles.indices.size();
  indices_.resize(first + count);
  for (size_t i = 0; i < count; ++i) indices_[first + i] = base + triangles.indices[i];
  into.index_count += uint32_t(count);
}

void Canvas::mesh(MeshRef mesh, const TextureRef& texture) {
  if (!mesh) return;
  include(transform_.bounds(mesh->bounds()));
  command(Command::Kind::MESH, texture, false).first_index = uint32_t(meshes_.size());
  meshes_.push_back({std::move(mesh), transform_});
}

// ── Pictures ────────────────────────────────────────────────────────────────────────────────────

void Canvas::picture(const TextureRef& texture, Vec2 position, const Color& color) {
  if (texture)
    picture(texture, Rect{position.x, position.y, texture->size().x, texture->size().y}, color);
}

void Canvas::picture(const TextureRef& texture, const Rect& to, const Color& color) {
  const Vec2 size = texture ? texture->size() : Vec2{1, 1};
  picture(texture, to, {0, 0, size.x, size.y}, color);
}

void Canvas::picture(const TextureRef& texture, const Rect& to, const Rect& region,
                     const Color& color) {
  const Vec2 size = texture ? texture->size() : Vec2{1, 1};
  const auto u0 = float(region.x / size.x), v0 = float(region.y / size.y);
  const auto u1 = float(region.right() / size.x), v1 = float(region.bottom() / size.y);
  const auto x0 = float(to.x), y0 = float(to.y), x1 = float(to.right()), y1 = float(to.bottom());
  add_quad(texture, false,
           {Vertex{x0, y0, u0, v0, color},
            {x1, y0, u1, v0, color},
            {x1, y1, u1, v1, color},
            {x0, y1, u0, v1, color}});
}

void Canvas::nine_patch(const TextureRef& texture, const Rect& to, const Edges& margins,
                        const Color& color, bool middle) {
  if (!texture) return;
  const Vec2 size = texture->size();
  // Corners shrink together when there is no room for them.
  const double across = std::min(1.0, to.w / std::max(1.0, double(margins.left + margins.right)));
  const double down = std::min(1.0, to.h / std::max(1.0, double(margins.top + margins.bottom)));
  const double from_x[] = {0, margins.left, size.x - margins.right, size.x};
  const double from_y[] = {0, margins.top, size.y - margins.bottom, size.y};
  const double to_x[] = {to.x, to.x + margins.left * across, to.right() - margins.right * across,
                         to.right()};
  const double to_y[] = {to.y, to.y + margins.top * down, to.bottom() - margins.bottom * down,
                         to.bottom()};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      if (row == 1 && column == 1 && !middle) continue;
      const Rect part{to_x[column], to_y[row], to_x[column + 1] - to_x[column],
                      to_y[row + 1] - to_y[row]};
      if (part.empty()) continue;
      picture(texture, part,
              {from_x[column], from_y[row], from_x[column + 1] - from_x[column],
               from_y[row + 1] - from_y[row]},
              color);
    }
  }
}

// ── Hard edges ──────────────────────────────────────────────────────────────────────────────────

Rect Canvas::on_pixels(const Rect& rect) {
  made_for_pixels_ |= wants_crisp_;
  if (!crisp_ || !transform_.only_moves()) return rect;
  const Vec2 scale{to_screen_.x.x, to_screen_.y.y},
      shift = to_screen_.origin + transform_.origin * scale;
  // Answers where a stretch begins, and its length. Half a pixel and more counts as a whole one.
  const auto snap = [](double from, double length, double factor, double offset) {
    const double first = std::round(from * factor + offset);
    double pixels = std::round((from + length) * factor + offset) - first;
    if (pixels == 0 && length * factor >= 0.5) pixels = 1;
    return std::pair((first - offset) / factor, pixels / factor);
  };
  const auto [left, width] = snap(rect.x, rect.w, scale.x, shift.x);
  const auto [top, height] = snap(rect.y, rect.h, scale.y, shift.y);
  return {left, top, width, height};
}

// Equal widths must look equal wherever they fall.
double Canvas::whole_pixels(double width) {
  return crisp_ && width > 0 ? std::max(1.0, std::round(width / pixel())) * pixel() : width;
}

void Canvas::rect(const Rect& rect, const Color& color) {
  const Rect r = on_pixels(rect);
  add_quad(nullptr, true,
           {plain({r.x, r.y}, color), plain({r.right(), r.y}, color),
            plain({r.right(), r.bottom()}, color), plain({r.x, r.bottom()}, color)});
}

void Canvas::rect_outline(const Rect& rect, const Color& color, double width) {
  const Rect r = on_pixels(rect);
  const double w = std::min(whole_pixels(width), std::min(r.w, r.h) / 2);
  this->rect({r.x, r.y, r.w, w}, color);
  this->rect({r.x, r.bottom() - w, r.w, w}, color);
  this->rect({r.x, r.y + w, w, r.h - 2 * w}, color);
  this->rect({r.right() - w, r.y + w, w, r.h - 2 * w}, color);
}

void Canvas::quad(const std::array<Vec2, 4>& corners, const std::array<Color, 4>& colors) {
  add_quad(nullptr, true,
           {plain(corners[0], colors[0]), plain(corners[1], colors[1]),
            plain(corners[2], colors[2]), plain(corners[3], colors[3])});
}

void Canvas::line(Vec2 a, Vec2 b, const Color& color, double width) {
  const Vec2 along = (b - a).normalized();
  const Vec2 side = Vec2{along.y, -along.x} * (width / 2);
  quad({a + side, b + side, b - side, a - side}, {color, color, color, color});
}

void Canvas::polygon(std::span<const Vec2> points, const Color& color) {
  IsoV2CanvasBatch& batch = smooth(pixel());
  batch.polygon(points, color);
  batch.draw(*this);
}

void Canvas::polygon(std::span<const Vec2> points, std::span<const Color> colors,
                     std::span<const Vec2> uvs, const TextureRef& texture) {
  IsoV2CanvasBatch& batch = smooth(pixel());
  batch.shaded(points, colors, uvs);
  batch.draw(*this, texture);
}

void Canvas::shaded_line(std::span<const Vec2> points, std::span<const Color> colors,
                         double width) {
  if (points.size() < 2 || colors.size() < points.size()) return;
  auto side_at = [&](size_t i) {
    const Vec2 along = (points[i + 1] - points[i]).normalized();
    return Vec2{along.y, -along.x};
  };
  static Triangles band;
  band.clear();
  for (size_t i = 0; i < points.size(); ++i) {
    const Vec2 before = side_at(i ? i - 1 : 0), after = side_at(std::min(i, points.size() - 2));
    Vec2 join = (before + after).normalized();
    join = join / std::max(join.dot(after), IsoV2CanvasBatch::MITER_MIN) * (width / 2);
    band.vertices.push_back(plain(points[i] + join, colors[i]));
    band.vertices.push_back(plain(points[i] - join, colors[i]));
    if (i == 0) continue;
    const auto v = uint32_t(2 * i);
    band.indices.insert(band.indices.end(), {v - 2, v - 1, v + 1, v - 2, v + 1, v});
  }
  triangles(band);
}

// ── Smooth edges ────────────────────────────────────────────────────────────────────────────────

void Canvas::stroke(std::span<const Vec2> points, const Color& color, double width) {
  IsoV2CanvasBatch& batch = smooth(pixel());
  batch.stroke(points, color, width);
  batch.draw(*this);
}

void Canvas::segment(Vec2 a, Vec2 b, const Color& color, double width) {
  stroke(std::array{a, b}, color, width);
}

void Canvas::arc(Vec2 centre, double radius, double from, double to, int points, const Color& color,
                 double width) {
  IsoV2CanvasBatch& batch = smooth(pixel());
  batch.arc(centre, radius, from, to, points, color, width);
  batch.draw(*this);
}

void Canvas::disc(Vec2 centre, double radius, const Color& color) {
  IsoV2CanvasBatch& batch = smooth(pixel());
  batch.disc(centre, radius, color, round_sides(radius / pixel_));
  batch.draw(*this);
}

void Canvas::ring(Vec2 centre, double radius, const Color& color, double width) {
  arc(centre, radius, 0, TAU, round_sides(radius / pixel()) + 1, color, width);
}

void Canvas::ellipse(Vec2 centre, Vec2 half_axes, const Color& color) {
  const double longer = std::max(half_axes.x, half_axes.y);
  if (longer <= 0) return;
  // A disc under a flattened canvas; its ramp flattens with it, which suits the eye.
  const Transform outer = transform_;
  transform_ = outer * Transform{{half_axes.x / longer, 0}, {0, half_axes.y / longer}, centre};
  disc({}, longer, color);
  transform_ = outer;
}

void Canvas::dashes(std::span<const Vec2> points, const Color& color, double width, double dash,
                    double gap, double offset, const Rect& view) {
  const double period = dash + gap;
  if (period <= 0 || dash <= 0) return;
  const Rect seen = view.grown(width);
  IsoV2CanvasBatch& batch = smooth(pixel());
  std::vector<Vec2> piece;
  double start = -offset;  // where in the pattern the present stretch begins
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    const Vec2 a = points[i], b = points[i + 1];
    const double length = (b - a).length();
    if (length <= 0) continue;
    // Only the stretch inside the view is walked, however long the line is.
    double from = 0, to = length;
    const Vec2 step = (b - a) / length;
    auto limit = [&](double at, double direction, double least, double most) {
      if (std::abs(direction) < 1e-12) {
        if (at < least || at > most) to = -1;
        return;
      }
      const double first = (least - at) / direction, second = (most - at) / direction;
      from = std::max(from, std::min(first, second));
      to = std::min(to, std::max(first, second));
    };
    limit(a.x, step.x, seen.x, seen.right());
    limit(a.y, step.y, seen.y, seen.bottom());
    if (from < to) {
      double at = (std::floor((start + from) / period)) * period - start;
      for (; at < to; at += period) {
        const double begin = std::max(at, from), end = std::min(at + dash, to);
        if (begin >= end) continue;
        const Vec2 first = a + step * begin;
        // A dash that the corner cuts goes on from where the last one ended.
        if (piece.empty() || begin > 1e-9) {
          batch.stroke(piece, color, width);
          piece.assign({first});
        }
        piece.push_back(a + step * end);
      }
    }
    if (!piece.empty() && piece.back().distance(b) > 1e-6) {
      batch.stroke(piece, color, width);
      piece.clear();
    }
    start += length;
  }
  batch.stroke(piece, color, width);
  batch.draw(*this);
}

// ── Texts ───────────────────────────────────────────────────────────────────────────────────────

void Canvas::text(const TextLayout& layout, Vec2 position, const Color& color,
                  const Color& outline) {
  if (layout.pieces_.empty() || color.a <= 0) return;
  Command& command = this->command(Command::Kind::TEXT, nullptr, false);
  command.first_index = uint32_t(texts_.size());
  Text& text = texts_.emplace_back();
  text.place = transform_ * Transform::move(position);
  text.size = layout.style_.size;
  text.outline = outline.a > 0 ? layout.style_.outline : 0;
  text.color = color;
  text.outline_color = outline;
  text.first_glyph = uint32_t(glyphs_.size());
  float baseline = layout.ascent_;
  for (const TextLayout::Line& line : layout.lines_) {
    for (uint32_t i = 0; i < line.piece_count; ++i) {
      const TextLayout::Piece& piece = layout.pieces_[line.first_piece + i];
      for (const ShapedWord::Glyph& glyph : piece.word->glyphs) {
        glyphs_.push_back({glyph.face, glyph.index, line.x + piece.x + glyph.x * text.size,
                           baseline + glyph.y * text.size});
      }
    }
    baseline += layout.line_height_;
  }
  text.glyph_count = uint32_t(glyphs_.size()) - text.first_glyph;
  // Letters lean out of their lines a little.
  const double most = std::max(layout.width_, layout.lines_[0].x + layout.width_);
  include(
      text.place.bounds(Rect{0, 0, most, layout.size().y}.grown(text.outline + text.size * 0.3)));
}

void Canvas::text_shadow(const TextLayout& layout, Vec2 position, const Color& color) {
  const size_t before = texts_.size();
  text(layout, position, color, {0, 0, 0, 0});
  if (texts_.size() > before) texts_.back().shadow = true;
}

void Canvas::text(std::string_view text, Vec2 position, const TextStyle& style, const Color& color,
                  const Color& outline) {
  this->text(TextLayout(text, style), position, color, outline);
}

void Canvas::text_line(std::string_view text, Vec2 baseline, const TextStyle& style,
                       const Color& color, TextAlign align, float width, const Color& outline) {
  const TextLayout layout(text, style,
                          {.width = width, .align = align, .wrap = false, .ellipsis = width > 0});
  double x = baseline.x;
  if (width <= 0 && align != TextAlign::LEFT) {
    x -= layout.size().x * (align == TextAlign::CENTRE ? 0.5 : 1.0);
  }
  this->text(layout, {x, baseline.y - layout.ascent()}, color, outline);
}

const std::vector<Vertex>& Canvas::letters(const Text& text, float scale) const {
  GlyphAtlas& atlas = GlyphAtlas::get();
  if (text.scale == scale && text.atlas_version == atlas.version()) return text.quads;
  text.scale = scale;
  text.atlas_version = atlas.version();
  text.quads.clear();

  const float size = GlyphAtlas::stepped(text.size * scale);
  // Letters above the largest stored size are stretched; all others are shown texel by pixel.
  const float stretch = text.size * scale > size * 1.05f ? text.size * scale / size : 1;
  auto add = [&](const Glyph& glyph, float outline) {
    const float x = glyph.x * scale, left = stretch == 1 ? std::floor(x) : x;
    const float y = stretch == 1 ? std::round(glyph.y * scale) : glyph.y * scale;
    const GlyphSlot& slot = atlas.find(*glyph.face, glyph.index, size, x - left, outline);
    if (slot.width == 0) return;
    const float x0 = left + slot.left * stretch, x1 = x0 + slot.width * stretch;
    const float y0 = y + slot.top * stretch, y1 = y0 + slot.height * stretch;
    text.quads.insert(text.quads.end(), {Vertex{x0, y0, slot.u0, slot.v0},
                                         {x1, y0, slot.u1, slot.v0},
                                         {x1, y1, slot.u1, slot.v1},
                                         {x0, y1, slot.u0, slot.v1}});
  };
  const std::span glyphs(glyphs_.data() + text.first_glyph, text.glyph_count);
  if (text.outline > 0) {
    for (const Glyph& glyph : glyphs) add(glyph, text.outline * scale / stretch);
  }
  const auto has_own_colors = [&text](const Glyph& glyph) {
    return glyph.face->colored() && !text.shadow;
  };
  text.outlines_end = text.quads.size();
  for (const Glyph& glyph : glyphs) {
    if (!has_own_colors(glyph)) add(glyph, 0);
  }
  text.letters_end = text.quads.size();
  for (const Glyph& glyph : glyphs) {
    if (has_own_colors(glyph)) add(glyph, 0);
  }
  return text.quads;
}

}  // namespace kelbrin
