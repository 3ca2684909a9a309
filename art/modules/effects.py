"""Timed effects. Their order is their order in duel messages: new ones go to the end."""

EFFECTS = {
    "boost": dict(
        order=10,
        rules=dict(time=7.0, speed=1.45),
        look=dict(label="Boost", color=[0.4, 0.8, 1.0], tint=[0.75, 0.95, 1.0], fx="boost",
                  notice="Boost: the tank drives faster"),
    ),
    "curtain": dict(
        order=20,
        rules=dict(time=8.0, armor=2.0),
        look=dict(label="Curtain", color=[1.0, 0.45, 0.35], tint=[1.0, 0.75, 0.7], fx="curtain",
                  notice="Curtain: damage is halved"),
    ),
    "burn": dict(
        order=30,
        rules=dict(time=1.5, dps=1.0),
        look=dict(label="On fire", color=[1.0, 0.6, 0.2], tint=[1.0, 0.7, 0.45], fx="fire",
                  notice="The tank is on fire"),
        levels=[dict(time=1.5 + 0.25 * n, dps=1.0 + 0.5 * n) for n in range(5)],
        stack="refresh",
    ),
    "acid": dict(
        order=40,
        rules=dict(time=2.5, armor=0.9, speed=0.92),
        look=dict(label="Corroded", color=[0.6, 0.95, 0.3], tint=[0.75, 1.0, 0.55], fx="acid",
                  notice="Acid eats the armor: the tank takes more damage"),
        levels=[dict(time=2.5 + 0.25 * n, armor=round(0.9 - 0.03 * n, 2), speed=round(0.92 - 0.02 * n, 2),
                     dps=0.5 + 0.25 * n) for n in range(5)],
        stack="refresh",
    ),
}
