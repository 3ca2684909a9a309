"""Fire and acid on the ground: how long, how strong, which colours. Ramps run from the dark edge of a
tongue to its core."""


def mix(a, b, share):
    return [round(x + (y - x) * share, 3) for x, y in zip(a, b)]


def ramps(low, high, share):
    return [mix(a, b, share) for a, b in zip(low, high)]


# Level 1 and level 5; those between are mixed.
FIRE_LOW = [[0.16, 0.04, 0.02], [0.62, 0.13, 0.03], [0.95, 0.42, 0.08], [1.0, 0.78, 0.32]]
FIRE_HIGH = [[0.22, 0.05, 0.03], [0.78, 0.15, 0.05], [1.0, 0.55, 0.16], [1.0, 0.95, 0.72]]
ACID_LOW = [[0.05, 0.12, 0.02], [0.20, 0.42, 0.05], [0.48, 0.78, 0.14], [0.80, 0.98, 0.42]]
ACID_HIGH = [[0.06, 0.18, 0.03], [0.24, 0.55, 0.08], [0.60, 0.95, 0.20], [0.92, 1.0, 0.66]]


def levels(low, high, time, dps, size):
    """Numbers are (level 1, step for each further level)."""
    rows = []
    for n in range(5):
        ramp = ramps(low, high, n / 4)
        rows.append(dict(time=time[0] + time[1] * n, dps=dps[0] + dps[1] * n, hot=ramp[3], cold=ramp[1],
                         ramp=ramp, jet_ramp=ramp, size=round(size[0] + size[1] * n, 2), effect=""))
    return rows


ELEMENTS = {
    "fire": dict(order=10, fx="fire", buff="burn",
                 levels=levels(FIRE_LOW, FIRE_HIGH, time=(3.0, 0.5), dps=(3.0, 0.5), size=(0.9, 0.1))),
    "acid": dict(order=20, fx="", buff="acid",
                 levels=levels(ACID_LOW, ACID_HIGH, time=(4.0, 0.5), dps=(3.5, 0.75), size=(0.9, 0.1))),
}
