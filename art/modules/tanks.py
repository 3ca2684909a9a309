"""The four tank kinds and their twenty weapons, one for each star.

Damage is in whole hit points (for jets per second), distances in cells, times in seconds. The weapons of one
tank all fire the same way: a flame that is burning goes on with the weapon of the star just picked up.
"""

AMBER, BLUE, RED, GREEN = [1.0, 0.72, 0.25], [0.35, 0.75, 1.0], [1.0, 0.42, 0.2], [0.55, 0.95, 0.25]


def shell(id, name, dmg, reload, look, shots=1, charge="shell", **params):
    return dict(id=id, name=name, block="shell", params=dict(dmg=dmg, reload=reload, shots=shots, speed=14.0) | params,
                effects={}, charge=charge, look=dict(color=AMBER, **look))


def beam(id, name, dmg, reload, width, charge="ray", **params):
    numbers = dict(dmg=dmg, reload=reload, shots=1, range=15.0, speed=60.0, length=5.0, width=width)
    return dict(id=id, name=name, block="beam", params={**numbers, **params}, effects={}, charge=charge,
                look=dict(color=BLUE, shell=4))


def jet(id, name, dmg, burn, reload, reach, element, level, zone, look, speed=13.0, **effects):
    return dict(id=id, name=name, block="jet",
                params=dict(dmg=dmg, reload=reload, shots=1, burn=burn, range=reach,
                            jet=dict(speed=speed, near=0.25, far=0.9, carry=0.5)),
                effects=dict(element=element, level=level, zone=dict(radius=zone), **effects),
                charge=element, look=look)


FLAME = dict(color=RED, size=1.0)
ACID = dict(color=GREEN, size=0.9, cloud="gas")

# Equal tanks win about equally often at every star, and one star more wins three fights of four against the same
# tank (bench/duel_fights). For the heavy tank that hangs on two things: its shells are quick enough to hit another
# slow tank, and five Doomsday shells destroy a heavy tank with five stars. If it takes six, the fifth star wins
# far less often.
TANKS = {
    "heavy": dict(
        name="Heavy",
        about="Thick armor and a gun for every occasion. Slow, but on a bridge everybody makes way for it.",
        order=10,
        stats=dict(hp=330, star_hp=0.09, speed=0.7, turn=0.85, tower=0.85, damage=1.0, length=2.2,
                   width=1.3, bound=1.4, weight=4.0, element=0),
        weapons=[
            shell("heavy_gun", "Field gun", 18, 1.35, dict(shell=5, boom=1.5), speed=18.0),
            shell("heavy_twin", "Twin gun", 14, 1.55, dict(shell=5, boom=1.4), shots=2, pattern="double", speed=19.0),
            shell("heavy_volley", "Autoloader", 11, 2.3, dict(shell=4, boom=1.3), volley=4, gap=0.15, speed=25.0),
            shell("heavy_frag", "Fragmentation shells", 32, 1.38, dict(shell=6, boom=1.6), charge="frag",
                  burst="frag", radius=2.6, edge=14, fuse=0, speed=26.0),
            shell("nuke", "Doomsday shell", 90, 3.3, dict(shell=8, boom=1.0, crater=4.0, fire_level=4),
                  charge="bomb", burst="nuke", radius=2.9, edge=25, fuse=0, speed=27.0),
        ],
        look=dict(shell=[1.0, 0.85, 0.5], ultimate=AMBER, color=AMBER, tint=[1.0, 0.9, 0.7]),
        expedition=dict(all_hp=0.10, all_def=0.05),
    ),
    "laser": dict(
        name="Laser",
        about="Light and quick. Its beam strikes at once; pulses and the Nova go straight through wooden walls.",
        order=20,
        stats=dict(hp=268, star_hp=0.12, speed=1.12, turn=1.15, tower=1.1, damage=1.0, length=2.0,
                   width=1.1, bound=1.4, weight=1.0, element=0),
        weapons=[
            beam("laser_pulse", "Pulse emitter", 14, 2.2, 0.3, charge="pierce"),
            beam("laser_double", "Double pulse", 14, 2.55, 0.3, charge="pierce", charges=2),
            beam("laser_lance", "Light lance", 24, 2.5, 0.5, length=7.0),
            beam("laser_sweep", "Wide beam", 28, 2.45, 0.9, length=7.0),
            beam("laser_nova", "Nova emitter", 43, 2.5, 1.2, charge="pierce", length=9.0, range=18.0),
        ],
        look=dict(shell=[0.7, 0.9, 1.0], ultimate=BLUE, color=BLUE, tint=[0.75, 0.9, 1.0]),
        expedition=dict(march_speed=0.15),
    ),
    "flame": dict(
        name="Flame",
        about="Sets the ground, the walls and the opponent on fire. Deadly up close.",
        order=30,
        stats=dict(hp=250, star_hp=0.12, speed=1.0, turn=1.05, tower=1.15, damage=1.0, length=2.0,
                   width=1.2, bound=1.4, weight=1.3, element=0),
        weapons=[
            jet("flame_jet", "Flamethrower", 9, 1.4, 1.3, 5.5, "fire", 1, 0.6, FLAME),
            jet("flame_long", "Long flame", 11, 1.5, 1.3, 6.0, "fire", 2, 0.7, FLAME),
            jet("flame_napalm", "Napalm", 15, 1.6, 1.3, 6.0, "fire", 3, 0.9, FLAME),
            jet("flame_storm", "Firestorm", 15, 1.8, 1.3, 6.5, "fire", 4, 1.0, FLAME),
            jet("flame_dragon", "Dragon", 26, 2.0, 1.2, 7.3, "fire", 5, 1.2, FLAME),
        ],
        look=dict(shell=[1.0, 0.7, 0.4], ultimate=RED, color=RED, tint=[1.0, 0.8, 0.7]),
        expedition=dict(all_atk=0.10),
    ),
    "acid": dict(
        name="Acid",
        about="Its spray eats armor away and leaves a cloud nobody wants to drive into.",
        order=40,
        stats=dict(hp=244, star_hp=0.12, speed=0.98, turn=1.0, tower=1.0, damage=1.0, length=2.1,
                   width=1.2, bound=1.4, weight=1.5, element=0),
        weapons=[
            jet("acid_spray", "Acid spray", 10, 1.2, 1.5, 6.5, "acid", 1, 0.8, ACID, speed=11.0),
            jet("acid_cloud", "Caustic cloud", 10, 1.3, 1.5, 7.0, "acid", 2, 1.0, ACID, speed=11.0),
            jet("acid_stream", "Pressure stream", 11, 1.4, 1.5, 7.5, "acid", 3, 1.0, ACID, speed=13.0),
            jet("acid_rain", "Acid rain", 12, 1.5, 1.4, 7.5, "acid", 4, 1.3, ACID, speed=13.0),
            jet("acid_flood", "Dissolver", 20, 1.7, 1.3, 8.0, "acid", 5, 1.5, ACID, speed=14.0),
        ],
        look=dict(shell=[0.8, 1.0, 0.6], ultimate=GREEN, color=GREEN, tint=[0.85, 1.0, 0.75]),
        expedition=dict(all_def=0.10, all_hp=0.05),
    ),
}

TANKS = {id: dict(name=t["name"], model="model.glb", icon="icon.png", **{k: v for k, v in t.items() if k != "name"})
         for id, t in TANKS.items()}
