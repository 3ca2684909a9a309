"""Fire and acid on the ground: how long, how strong, which colours. Ramps run from the dark edge of a
tongue to its core."""


def mix(a, b, share):
    return [round(x + (y - x) * share, 3) for x, y in zip(a, b)]


def ramps(low, high, share):
    return [mix(a, b, share) for a, b in zip(low, high)]


def colors(text):
    return [[round(int(code[i:i + 2], 16) / 255, 3) for i in (0, 2, 4)] for code in text.split()]


# Level 1 and level 5; those between are mixed.
FIRE_LOW, FIRE_HIGH = colors("2A0805 8E1408 E2480F FA8E1E FFC63C FFF0B8"), colors("3A0C08 B01C0A F4641A FFA832 FFDD6E FFFDF0")
ACID_LOW, ACID_HIGH = colors("07200A 1E5A0C 55A81A 9BDB32 CDF56A F2FFC8"), colors("0A2A0C 2A7410 6CC81E B4F03C E0FF7E FBFFE6")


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
