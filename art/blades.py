"""Grass that hangs over an edge, painted into a finished picture: blades, their thickness, their colours."""

import numpy as np
from scipy import ndimage

OUTLINE = np.array([0.075, 0.115, 0.085], np.float32)


def dropped(mask, px):
    """The mask and everything up to `px` below it."""
    result = mask.copy()
    for k in range(1, px + 1):
        result[k:] = np.maximum(result[k:], mask[:-k])
    return result


def tips(out, along, seed):
    """Blades that stand up over a far edge; `out` is the way over it, `along` the way along it, in cells."""
    rng = np.random.default_rng(seed)
    tall = ndimage.gaussian_filter1d(rng.random(512), 1.2, mode="wrap")
    at = ((along * 26) % 512).astype(int)
    saw = np.abs((along * 13) % 1 * 2 - 1)
    reach = 0.04 + 0.24 * np.clip(tall[at] - 0.25, 0, 1) * (1 - saw)
    return np.clip((reach - out) * 30, 0, 1)


def lay(picture, colour, cover):
    """Paints a colour over a picture with opacity, in place."""
    cover = cover[..., None]
    alpha = cover + picture[..., 3:] * (1 - cover)
    below = picture[..., :3] * picture[..., 3:] * (1 - cover)
    picture[..., :3] = (colour * cover + below) / np.maximum(alpha, 1e-4)
    picture[..., 3:] = alpha
