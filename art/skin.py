"""Small pictures of the interface's own controls, the grain of its glass and the cloud curtain."""

from pathlib import Path

import numpy as np
from PIL import Image, ImageDraw
from scipy import ndimage

from grade import bleed, save_png
from signs import draw_svg

GRAIN_PX, CLOUD_PX, LOADER_PX, TIP_PX = 256, 1024, 96, 32

# the arrow hangs below a chosen tab; its upper half covers the tab's edge
TAB_ARROW = (
    (40, 28),
    '<linearGradient id="b" x2="0" y2="1"><stop stop-color="#0B69D0"/>'
    '<stop offset="1" stop-color="#0558B4"/></linearGradient>'
    '<path d="M4 10H36V14L22.5 25.5Q20 27.5 17.5 25.5L4 14Z" fill="url(#b)"/>'
    '<path d="M4 14L17.5 25.5Q20 27.5 22.5 25.5L36 14" fill="none" stroke="#46A5E8"'
    ' stroke-width="2" stroke-linejoin="round"/>',
)
GRABBER = (
    (52, 52),
    '<radialGradient id="s" cx=".5" cy=".56" r=".5"><stop offset=".7" stop-opacity=".55"/>'
    '<stop offset="1" stop-opacity="0"/></radialGradient>'
    '<linearGradient id="k" x2="0" y2="1"><stop stop-color="#F5A74E"/>'
    '<stop offset="1" stop-color="#DB7F29"/></linearGradient>'
    '<rect y="2" width="52" height="50" rx="14" fill="url(#s)"/>'
    '<rect x="5" y="4" width="42" height="42" rx="11" fill="url(#k)" stroke="#F2C33F"'
    ' stroke-width="2"/><path d="M14 7.5h24" stroke="#fff" stroke-opacity=".45"'
    ' stroke-width="2" stroke-linecap="round"/>',
)
CHECK_BOX = (
    '<linearGradient id="f" x2="0" y2="1"><stop stop-color="#{top}"/>'
    '<stop offset="1" stop-color="#{foot}"/></linearGradient>'
    '<rect x="2" y="2" width="28" height="28" rx="7" fill="url(#f)" stroke="#{edge}"'
    ' stroke-width="2"/><path d="M8 4.5h16" stroke="#fff" stroke-opacity="{gleam}"'
    ' stroke-width="1.5" stroke-linecap="round"/>'
)
TICK = (
    '<path d="M9 16.5l5 5 9.5-11" fill="none" stroke="#F8FAFC" stroke-width="4"'
    ' stroke-linecap="round" stroke-linejoin="round"/>'
)
CHECK_ON = (
    (32, 32),
    CHECK_BOX.format(top="43A030", foot="2F7A22", edge="5ECF4F", gleam=0.35) + TICK,
)
CHECK_OFF = ((32, 32), CHECK_BOX.format(top="040F1A", foot="0B2235", edge="4E5E72", gleam=0))
CONTROLS = {
    "tab_arrow": TAB_ARROW,
    "grabber": GRABBER,
    "check_on": CHECK_ON,
    "check_off": CHECK_OFF,
}


def write_skin(out):
    """Write every picture of the skin folder."""
    folder = Path(out) / "ui/skin"
    for name, ((width, height), shapes) in CONTROLS.items():
        head = f'<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 {width} {height}">'
        save_png(
            folder / f"{name}@2x.png",
            bleed(draw_svg(head + shapes + "</svg>", width * 2, height * 2)),
        )
    save_png(folder / "loader.png", loader())
    save_png(folder / "grain.png", grain())
    save_png(folder / "sheen.png", sheen())
    save_png(folder / "wear.png", wear())
    save_png(folder / "tip.png", tip())
    save_png(folder / "cloud_left.png", clouds(1, 0))
    save_png(folder / "cloud_right.png", clouds(14, np.pi)[:, ::-1])  # its bays meet the other's heads
    return folder


def _white(alpha):
    return np.concatenate([np.ones((*alpha.shape, 3)), alpha[..., None]], -1)


def sheen(size=64, corner=11, margin=14):
    """Gloss of a box: a bright line under its upper edge and a veil that ends above the middle."""
    down, across = np.mgrid[0:size, 0:size] + 0.5
    reach = size / 2 - corner
    outside = [np.maximum(np.abs(v - size / 2) - reach, 0) for v in (across, down)]
    depth = corner - np.hypot(*outside)  # px from the round edge inward
    inside = np.clip(depth, 0, 1)
    veil = 0.16 * np.clip(1 - down / margin, 0, 1)
    line = (
        0.42 * np.exp(-(((depth - 3) / 0.9) ** 2)) * np.clip(1 - down / (margin - 2), 0, 1) ** 0.6
    )
    return _white(inside * np.maximum(veil, line))


def wear(size=512):
    """Tiling scratches and specks, few and faint."""
    rng = np.random.default_rng(3)
    sheet = Image.new("L", (size, size))
    draw = ImageDraw.Draw(sheet)
    for _ in range(150):
        x, y, length = *rng.uniform(0, size, 2), rng.uniform(4, 46) ** 1.1
        angle, strength = rng.normal(0.5, 0.35), int(rng.uniform(40, 210))
        dx, dy = np.cos(angle) * length, np.sin(angle) * length
        for left in (-size, 0, size):  # what leaves on one side comes back on the other
            for top in (-size, 0, size):
                line = (x + left, y + top, x + left + dx, y + top + dy)
                draw.line(line, fill=strength, width=1)
    scratches = np.asarray(sheet, np.float32) / 255
    specks = ndimage.gaussian_filter(rng.random((size, size)), 1.1, mode="wrap")
    specks = np.clip((specks - np.percentile(specks, 99.2)) * 14, 0, 0.6)
    return _white(
        np.clip(ndimage.gaussian_filter(scratches, 0.5, mode="wrap") + specks, 0, 1) * 0.55
    )


def loader():
    """Ring that fades round from its bright head; the game turns it clockwise."""
    down, across = (np.mgrid[0:LOADER_PX, 0:LOADER_PX] + 0.5) / LOADER_PX * 2 - 1
    radius, turn = np.hypot(across, down), (np.arctan2(down, across) / (2 * np.pi)) % 1
    middle, half = 0.78, 0.105  # of the ring, in shares of half the picture
    head = np.hypot(across - middle, down)  # round end where the ring begins

    def inside(distance):
        return np.clip((half - distance) * LOADER_PX / 2 + 0.5, 0, 1)

    fade = np.clip((turn - 0.08) / 0.92, 0, 1) ** 1.4
    alpha = np.maximum(inside(np.abs(radius - middle)) * fade, inside(head))
    share = np.maximum(fade, inside(head))[..., None]
    colour = np.array([0.275, 0.647, 0.910]) * (1 - share) + np.array([0.97, 0.98, 0.99]) * share
    return np.concatenate([colour, alpha[..., None]], -1)


def tip():
    """Glow at the end of a growing bar."""
    down, across = (np.mgrid[0:TIP_PX, 0:TIP_PX] + 0.5) / TIP_PX * 2 - 1
    alpha = np.clip(1 - np.hypot(across, down), 0, 1) ** 1.8
    colour = np.broadcast_to(np.array([1.0, 0.965, 0.863]), (TIP_PX, TIP_PX, 3))
    return np.concatenate([colour, alpha[..., None]], -1)


def grain():
    """Tiling grey noise, blurred a little; 0.5 on average."""
    noise = np.random.default_rng(7).random((GRAIN_PX, GRAIN_PX))
    fine = ndimage.gaussian_filter(noise, 0.8, mode="wrap")
    coarse = ndimage.gaussian_filter(noise, 6, mode="wrap")
    texture = (fine - fine.mean()) / fine.std() * 0.055 + (coarse - 0.5) / coarse.std() * 0.03
    grey = np.clip(0.5 + texture, 0, 1)[..., None]
    return np.concatenate([grey, grey, grey, np.ones_like(grey)], -1)


# The curtain's halves are shown as high as the view and slide in over its sides. On tall phones only
# their inner part finds room: two ragged edges must not leave a gap there.
SOLID_SHARE = 0.83  # opaque up to here
CLOUD_SHADE, CLOUD_BODY, CLOUD_LIGHT = (
    np.array([int(c[i : i + 2], 16) / 255 for i in (0, 2, 4)])
    for c in ("3F5A74", "A3B9CC", "F7FAFC")
)


def clouds(seed, bays):
    """Bank of storm clouds: heads made of puffs, lit from the upper left, the lower the nearer."""
    rng, size = np.random.default_rng(seed), CLOUD_PX
    colour = np.zeros((size, size, 3)) + CLOUD_SHADE
    cover = np.zeros((size, size)) + (np.arange(size) < SOLID_SHARE * size)
    for row in np.arange(-0.05, 1.20, 0.085):
        reach = 0.88 + 0.05 * np.sin(row * 13 + bays) + 0.03 * np.sin(row * 31)  # the ragged edge
        for x in rng.permutation(np.arange(-0.05, reach, 0.105)):
            radius = rng.uniform(0.075, 0.120)
            centre = min(x + rng.normal(0, 0.02), 0.97 - radius), row + rng.normal(0, 0.022)
            _cloud_head(colour, cover, rng, centre, radius)
    return bleed(np.concatenate([colour, cover[..., None]], -1))


def _cloud_head(colour, cover, rng, centre, radius):
    """Small puffs round the upper rim of a large soft one."""
    rim = []
    for angle in np.linspace(-0.35, np.pi + 0.35, 9) + rng.normal(0, 0.10, 9):
        away, small = radius * rng.uniform(0.62, 0.80), radius * rng.uniform(0.26, 0.44)
        rim.append((centre[0] + np.cos(angle) * away, centre[1] - np.sin(angle) * away, small))
    body = (*centre, radius * 0.88)
    for x, y, r in (body, *rim):  # what lies behind is darker round the head
        _puff(colour, cover, (x, y, r + radius * 0.16), centre, radius, 0.8, shadow=0.30)
    for puff in sorted(rim, key=lambda puff: puff[1]):
        _puff(colour, cover, puff, centre, radius, 0.0)
    _puff(colour, cover, body, centre, radius, 0.45)


def _puff(colour, cover, puff, centre, head_radius, softness, shadow=0.0):
    """One ball of a head, `softness` = share of its radius over which it fades; or its shadow."""
    (x, y, radius), size = puff, CLOUD_PX
    rows, columns = _span(y, radius, size), _span(x, radius, size)
    down, across = np.mgrid[rows, columns] / size
    u, v = (across - x) / radius, (down - y) / radius
    inward, sharp = 1 - np.hypot(u, v), 2.4 / (radius * size)  # a sharp edge is as wide as a pixel
    disc = np.clip(inward / max(softness, sharp), 0, 1)[..., None]
    if shadow:
        colour[rows, columns] += (CLOUD_SHADE - colour[rows, columns]) * disc * shadow
        return
    of_head = ((across - centre[0]) * 0.45 + (down - centre[1]) * 0.90) / head_radius
    lit = np.clip(0.50 - 0.16 * u - 0.26 * v - 0.46 * of_head, 0, 1)
    stops = zip(CLOUD_SHADE, CLOUD_BODY, CLOUD_LIGHT)
    tone = np.stack([np.interp(lit, (0.05, 0.5, 0.95), channel) for channel in stops], -1)
    bare = 1 - cover[rows, columns, None]  # nothing there yet that could shine through the edge
    colour[rows, columns] += (tone - colour[rows, columns]) * np.maximum(disc, bare)
    cover[rows, columns] = np.maximum(cover[rows, columns], np.clip(inward / sharp, 0, 1))


def _span(centre, radius, size):
    low, high = (int(round((centre + side * radius) * size)) for side in (-1, 1))
    return slice(min(max(0, low), size), min(max(0, high), size))
