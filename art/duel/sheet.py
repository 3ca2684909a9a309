"""Packs the battlefield's pictures and shadows into the sheets that the game reads.

    python3 duel/sheet.py RAW ASSETS [NAME …]

RAW holds what bake.py rendered, ASSETS/world3d/ground the textures of textures.py. With names only these
pictures are new; the others stay as the sheet has them.
"""

import json
import sys
from pathlib import Path

import numpy as np

HERE = Path(__file__).resolve().parent
sys.path[:0] = [str(HERE), str(HERE.parent)]

import layout  # noqa: E402
import turf  # noqa: E402
from grade import bleed, grade_picture, load_png, save_webp  # noqa: E402
from objects import DECKS, GROVES  # noqa: E402
from outline import outline  # noqa: E402

SHEET = "world3d/atlas@2x.png"
SHADOW_PX, SHADOW_REACH = 16, 3  # as in bake.py
SHADOW_WIDTH = 1024
TONES = 85  # a channel of the atlas: a quarter less to load, no step to be seen
CLEAR = 0.5 / TONES
# Cliffs that look away from the sun are lifted and warmed, grass is lifted out of its own shade.
LIFTS = {
    "se": (1.42, 1.34, 1.24),
    "ce": (1.36, 1.29, 1.20),
    "cs": (1.22, 1.18, 1.12),
    "sw": (1.08, 1.05, 1.0),
}
LIFTS |= {
    "cw": LIFTS["sw"],
    "tuft": (1.5, 1.5, 1.4),
    "tuft_dry": (1.4, 1.35, 1.3),
    "rim_grass": (1.5, 1.5, 1.4),
}


def soften_shade(pixels):
    """Keep of the shade on the ground only what the cliff itself throws, not that of the open sky."""
    shade = (pixels[..., :3].max(-1) < 0.02) & (pixels[..., 3] < 0.98)
    alpha = np.where(shade, np.clip(pixels[..., 3] - 0.14, 0, 1) * 0.62, pixels[..., 3])
    return np.concatenate([pixels[..., :3], alpha[..., None]], -1).astype(np.float32)


def picture(name, offset, size, raw, ground):
    """One finished picture at double density."""
    if name == "crater":
        return turf.crater(offset, size, turf.load_layer(ground, 2))
    if name.startswith(turf.PAINTED):
        pixels = np.zeros((size[1] * 2, size[0] * 2, 4), np.float32)
    else:
        pixels = load_png(raw / f"{name.replace('/', '-')}.png")
        if name.startswith("edge/") or name in GROVES:
            pixels = soften_shade(pixels)
        pixels[..., :3] *= LIFTS.get(name[5:7] if name.startswith("edge/") else name, (1, 1, 1))
        pixels = grade_picture(pixels)
    if name.startswith("edge/"):
        kind = name[5:]
        turf.paint_turf(pixels, kind, offset, size, turf.load_layer(ground, 0), sum(map(ord, kind)))
    return pixels


def seen_part(name, made):
    """[x, y, w, h] of what shows anything, in px of single density, and of the ground's pictures the outline."""
    pixels = made[name]
    (top, bottom), (left, right) = (
        (int(lines[0]) // 2, int(lines[-1]) // 2 + 1)
        for lines in (np.flatnonzero(pixels[..., 3].max(axis) > CLEAR) for axis in (1, 0))
    )
    part = [left, top, right - left, bottom - top]
    if name.split("/")[0] in ("edge", *DECKS):
        alpha = not_hidden(name, made)[2 * top : 2 * bottom, 2 * left : 2 * right]
        part.append(outline(alpha, CLEAR))
    return part


def not_hidden(name, made):
    """The opacity of a picture; of a bridge's lower part only where the deck leaves it to be seen."""
    alpha = made[name][..., 3]
    if not name.endswith("/low"):
        return alpha
    deck = name.replace("/low", "/high")
    boxes, opaque = layout.pictures(), made[deck][..., 3] > 0.99
    right, down = (2 * (a - b) for a, b in zip(boxes[name][0], boxes[deck][0]))
    rows, columns = np.indices(alpha.shape)
    rows, columns = rows + down, columns + right
    inside = (rows >= 0) & (columns >= 0) & (rows < opaque.shape[0]) & (columns < opaque.shape[1])
    hidden = opaque[rows.clip(0, opaque.shape[0] - 1), columns.clip(0, opaque.shape[1] - 1)]
    return np.where(inside & hidden, 0, alpha)


def pack_atlas(raw, assets, names=()):
    ground = assets / "world3d/ground/ground_layers.png"
    made = present(assets) if names else {}
    for name, box in layout.pictures().items():
        if not names or name in names:
            made[name] = picture(name, *box, raw, ground)
    write_atlas(made, assets)


def present(assets):
    """The finished pictures, cut out of the present sheet."""
    sheet, seen, made = load_png(assets / SHEET), json.loads(layout.SEEN.read_text()), {}
    for name, frame in layout.pack()[0].items():
        x, y, w, h = (2 * n for n in frame["region"])
        left, top = (2 * n for n in seen[name][:2])
        width, height = layout.pictures()[name][1]
        made[name] = np.zeros((2 * height, 2 * width, 4), np.float32)
        made[name][top : top + h, left : left + w] = sheet[y : y + h, x : x + w]
    return made


def write_atlas(made, assets):
    """Packs the finished pictures; `write.py` tells the game where they lie now."""
    seen = {name: seen_part(name, made) for name in made}
    rows = ",\n ".join(f'"{name}": {json.dumps(part)}' for name, part in seen.items())
    layout.SEEN.write_text(f"{{\n {rows}\n}}\n", encoding="utf-8")
    frames, height = layout.pack()
    sheet = np.zeros((height * 2, layout.SHEET_WIDTH * 2, 4), np.float32)
    for name, frame in frames.items():
        x, y, w, h = (2 * n for n in frame["region"])
        left, top = (2 * n for n in seen[name][:2])
        sheet[y : y + h, x : x + w] = bleed(made[name])[top : top + h, left : left + w]
    save_webp(assets / SHEET, np.round(sheet * TONES) / TONES)


def pack_shadows(raw, assets):
    """Each shadow cut to what is seen, in rows; the file names become the keys of the frames."""
    cut = []
    for file in sorted(raw.glob("*_shadow.png")):
        alpha = load_png(file)[..., 3]
        rows, columns = (np.flatnonzero(alpha.max(axis) > 0.02) for axis in (1, 0))
        if len(rows):
            top, left = rows[0], columns[0]
            part = alpha[top : rows[-1] + 1, left : columns[-1] + 1]
            corner = [int(left) - SHADOW_REACH * SHADOW_PX, int(top) - SHADOW_REACH * SHADOW_PX]
            cut.append((file.name[:-11].replace("-", "/"), corner, part))
    frames, x, y, row = {}, 1, 1, 0
    places = []
    for key, offset, part in sorted(cut, key=lambda entry: -entry[2].shape[0]):
        h, w = part.shape
        if x + w + 1 > SHADOW_WIDTH:
            x, y, row = 1, y + row + 2, 0
        frames[key] = {"region": [x, y, w, h], "offset": offset}
        places.append((x, y, part))
        x, row = x + w + 2, max(row, h)
    sheet = np.zeros((y + row + 1, SHADOW_WIDTH, 4), np.float32)
    for x, y, part in places:
        sheet[y : y + part.shape[0], x : x + part.shape[1], 3] = part
    save_webp(assets / "world3d/shadows.png", sheet)
    rows = ",\n ".join(f'"{key}": {json.dumps(frame)}' for key, frame in sorted(frames.items()))
    text = f'{{"px": {SHADOW_PX}, "frames": {{\n {rows}\n}}}}\n'
    (assets / "world3d/shadows.json").write_text(text, encoding="utf-8")


if __name__ == "__main__":
    raw, assets, *names = sys.argv[1:]
    pack_atlas(Path(raw), Path(assets), names)
    if not names:
        pack_shadows(Path(raw), Path(assets))
