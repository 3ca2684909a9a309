"""What flame and acid tanks throw: the start of a flame, and both jets for as long as they run."""

import numpy as np

from energy import bubble
from kit import clock, drive, fall, noise, put, swell, thump
from loops import drive_ring


def flame_start(rng):
    """A valve opens, gas rushes for 20 ms, then catches with a soft blow whose weight climbs from
    170 to 800 hertz. Lies over the jet, which needs 0.3 s to swell."""
    t = clock(0.55)
    valve = noise(rng, t.size, 900, 5000, -2) * fall(t, 0.006)
    rush = noise(rng, t.size, 1500, 7000, -3) * swell(t, 0.012) * fall(t, 0.3)
    climb = swell(t, 0.16)
    weights = ((170, 1 - climb), (420, 0.8), (800, climb))
    burst = sum(part * noise(rng, t.size, hz * 0.6, hz * 1.6, -2) for hz, part in weights)
    burst *= np.exp(0.35 * noise(rng, t.size, 8, 40))
    burst *= swell(t - 0.015, 0.01) * fall(np.maximum(t - 0.02, 0), 0.75)
    push = thump(rng, t, 190, 70, 0.05, 0.2) * swell(t - 0.012, 0.01)
    return drive(0.5 * valve + 0.4 * rush + burst + 0.8 * push, 1.7)


def flame_jet(rng):
    """A roar under pressure that flutters 9 to 16 times a second and never crackles: burning ground
    crackles and never flutters."""
    t = clock(2.0)
    flutter = np.exp(0.55 * np.clip(noise(rng, t.size, 9, 16), -1.6, 1.6))
    roar = noise(rng, t.size, 140, 700, -2) * flutter
    tear = noise(rng, t.size, 900, 4200, -2) * np.roll(flutter, 400) ** 1.5
    return drive_ring(roar / roar.std() + 0.62 * tear / tear.std(), 1.6)


def acid_jet(rng):
    """Liquid under pressure hisses at 2 to 7 kHz, the hose flutters, drops slap and bubble."""
    t = clock(2.0)
    hiss = noise(rng, t.size, 1700, 7500, -3) * np.exp(0.35 * noise(rng, t.size, 7, 26))
    gush = noise(rng, t.size, 280, 1300, -2) * np.exp(0.4 * noise(rng, t.size, 4, 18))
    x = 0.55 * hiss / hiss.std() + 0.5 * gush / gush.std()
    for at in np.sort(rng.uniform(0, 2, 90)):
        drop = 1.3 * rng.lognormal(-0.4, 0.4) * bubble(rng, rng.uniform(420, 1900))
        put(x, at, drop, on_ring=True)
    return drive_ring(x, 1.2)
