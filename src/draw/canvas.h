// What an element draws: triangles and texts, recorded when the element asks for it and replayed
// every frame under the transform, tint and material of that moment.
//
//   canvas.begin(to_screen);
//   canvas.rect({0, 0, 200, 40}, Color::rgb(0x203040));
//   canvas.text("Steel", {12, 10}, {.size = 18}, Color::rgb(0xffffff));
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "draw/canvas_batch.h"
#include "draw/material.h"
#include "draw/mesh.h"
#include "draw/text_layout.h"
#include "draw/texture.h"

namespace kelbrin {

struct Edges {
  float left = 0, top = 0, right = 0, bottom = 0;
  static constexpr Edges all(float width) { return {width, width, width, width}; }
  bool operator==(const Edges&) const = default;
};

// A rounded, bordered, shadowed rectangle.
struct BoxLook {
  Color fill{0, 0, 0, 0};
  std::optional<Color> fill_below{};  // the fill runs from top to bottom into this colour
  Color border_color{0, 0, 0, 0};
  Edges border;
  std::array<float, 4> radius = {0, 0, 0, 0};  // top left, top right, bottom right, bottom left
  Color shadow_color{0, 0, 0, 0};
  float shadow_size = 0;  // how far it fades outward
  Vec2 shadow_offset;
};

class Canvas {
 public:
  // Empties the record. `to_screen` is the canvas's present way to pixels of the screen: soft edges
  // get their width from it. A crisp canvas (any usual control) also puts the edges of boxes on
  // whole pixels and is moved by whole pixels only, so neighbours show no seams.
  void begin(const Transform& to_screen = {}, bool crisp = false);
  void clear() { begin(); }
  bool empty() const { return commands_.empty(); }
  // Everything drawn lies inside, in canvas units.
  const Rect& bounds() const { return bounds_; }
  // Size of a screen pixel in canvas units.
  double pixel() {
    made_for_pixels_ = true;
    return pixel_;
  }
  // Where a crisp canvas draws that rectangle: its edges lie between pixels, and a thin line is
  // never lost between them.
  Rect on_pixels(const Rect& rect);
  // Were edges or widths made for pixels of another size than those on this way to the screen?
  bool outgrown(const Transform& to_screen) const {
    return made_for_pixels_ && !fits_pixels(to_screen) && !nearly_fits(to_screen);
  }

  // State of the commands that follow.
  void set_transform(const Transform& transform) { transform_ = transform; }
  void reset_transform() { transform_ = {}; }
  // Null: the material of the element.
  void set_material(std::shared_ptr<const Material> material) { material_ = std::move(material); }
  void set_sampling(const Sampling& sampling) { sampling_ = sampling; }
  // Only where that picture, stretched over the rectangle, is opaque. Null ends it.
  void set_mask(const TextureRef& texture, const Rect& rect = {});
  // Adds light instead of covering what lies beneath.
  void set_glow(bool glow) { glow_ = glow; }

  // Pictures. Rectangles of a negative size mirror them; a region in the texture's logical px may
  // reach beyond its borders.
  void picture(const TextureRef& texture, Vec2 position, const Color& color = {});
  void picture(const TextureRef& texture, const Rect& to, const Color& color = {});
  void picture(const TextureRef& texture, const Rect& to, const Rect& region,
               const Color& color = {});
  // Corners keep their size, sides stretch one way, the middle both ways or is left out.
  void nine_patch(const TextureRef& texture, const Rect& to, const Edges& margins,
                  const Color& color = {}, bool middle = true);

  // Shapes with hard edges.
  void rect(const Rect& rect, const Color& color);
  void rect_outline(const Rect& rect, const Color& color, double width = 1);
  void quad(const std::array<Vec2, 4>& corners, const std::array<Color, 4>& colors);
  void line(Vec2 a, Vec2 b, const Color& color, double width = 1);
  void polygon(std::span<const Vec2> points, const Color& color);
  void polygon(std::span<const Vec2> points, std::span<const Color> colors,
               std::span<const Vec2> uvs = {}, const TextureRef& texture = nullptr);
  // A line with a colour for each point, without gaps or overlaps at the corners.
  void shaded_line(std::span<const Vec2> points, std::span<const Color> colors, double width);

  // Shapes with smooth edges.
  void box(const Rect& rect, const BoxLook& look);
  void stroke(std::span<const Vec2> points, const Color& color, double width);
  void segment(Vec2 a, Vec2 b, const Color& color, double width);
  void arc(Vec2 centre, double radius, double from, double to, int points, const Color& color,
           double width);
  void disc(Vec2 centre, double radius, const Color& color);
  void ring(Vec2 centre, double radius, const Color& color, double width);
  void ellipse(Vec2 centre, Vec2 half_axes, const Color& color);
  // Dashes run on round the corners; what lies outside `view` is left out but counted.
  void dashes(std::span<const Vec2> points, const Color& color, double width, double dash,
              double gap, double offset, const Rect& view);

  // Texts. A layout is placed by its top left corner. An outline is drawn beneath all letters.
  void text(const TextLayout& layout, Vec2 position, const Color& color,
            const Color& outline = {0, 0, 0, 1});
  // Only the shapes of all letters and signs, in a dark colour.
  void text_shadow(const TextLayout& layout, Vec2 position, const Color& color);
  void text(std::string_view text, Vec2 position, const TextStyle& style, const Color& color,
            const Color& outline = {0, 0, 0, 1});
  // One line at a baseline; aligned in a width above 0, and cut there.
  void text_line(std::string_view text, Vec2 baseline, const TextStyle& style, const Color& color,
                 TextAlign align = TextAlign::LEFT, float width = 0,
                 const Color& outline = {0, 0, 0, 1});

  // The workhorse that everything above comes down to.
  void triangles(const Triangles& triangles, const TextureRef& texture = nullptr);
  void mesh(MeshRef mesh, const TextureRef& texture = nullptr);

 private:
  friend class Renderer;
  // A run of vertices, drawn in order. Quads have no indices; a text or mesh is a number in its
  // list, kept as the first index.
  struct Command {
    enum class Kind : uint8_t { TRIANGLES, QUADS, TEXT, MESH };
    Kind kind = Kind::QUADS;
    bool glow = false;
    bool plain = true;  // no vertex looks at the texture, so any will do
    Sampling sampling;
    int16_t mask = -1;  // in `masks_`
    uint32_t first_vertex = 0, vertex_count = 0;
    uint32_t first_index = 0, index_count = 0;
    TextureRef texture;
    std::shared_ptr<const Material> material;
  };
  struct Mask {
    TextureRef texture;
    Transform place;  // of its unit square
  };
  struct PlacedMesh {
    MeshRef mesh;
    Transform place;
  };
  struct Glyph {
    const FontFace* face;
    uint32_t index;
    float x, y;  // of its origin, from the place of the text
  };
  struct Text {
    Transform place;
    float size, outline;
    Color color, outline_color;
    bool shadow = false;  // colour signs show as shapes too
    uint32_t first_glyph, glyph_count;
    // Quads in px of the screen, without colours, made for one scale and kept until that or the
    // atlas changes: first the outlines, then the letters, then signs with colours of their own.
    mutable std::vector<Vertex> quads;
    mutable size_t outlines_end = 0, letters_end = 0;
    mutable float scale = 0;
    mutable uint32_t atlas_version = 0;
  };

  // The command that the next vertices go to: the last one when nothing has changed since.
  Command& command(Command::Kind kind, const TextureRef& texture, bool plain);
  Vertex* add_vertices(Command& command, size_t count);
  void add_quad(const TextureRef& texture, bool plain, const std::array<Vertex, 4>& corners);
  void include(const Rect& rect);
  double whole_pixels(double width);
  const std::vector<Vertex>& letters(const Text& text, float scale) const;
  // Is the canvas crisp, and still seen at the size that it was recorded for?
  bool fits_pixels(const Transform& to_screen) const { return crisp_ && same_size(to_screen); }
  bool same_size(const Transform& to_screen) const;
  bool nearly_fits(const Transform& to_screen) const;

  std::vector<Vertex> vertices_;
  std::vector<uint32_t> indices_;
  std::vector<Command> commands_;
  std::vector<Glyph> glyphs_;
  std::vector<Text> texts_;
  std::vector<PlacedMesh> meshes_;
  std::vector<Mask> masks_;
  Rect bounds_;

  Transform to_screen_;
  bool wants_crisp_ = false, crisp_ = false;  // only upright canvases can be crisp
  bool made_for_pixels_ = false;
  double pixel_ = 1;
  Transform transform_;
  std::shared_ptr<const Material> material_;
  Sampling sampling_;
  int16_t mask_ = -1;
  bool glow_ = false;
};

}  // namespace kelbrin
