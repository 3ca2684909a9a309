"""Makes the sounds of the game and its sound table, and measures what it made.

python3 make.py                every sound and sounds.json
python3 make.py shot hit       only these; their new measures
python3 make.py sheet          a picture of all sounds: sheet.png, here
python3 make.py fight          a minute of battle to listen to: fight.wav, here, and what stands out in it

--out DIR: where sounds.json and sfx/ lie (default: the game's own).
"""

import argparse
import json
import wave
from pathlib import Path

import numpy as np
from scipy import signal

from catalogue import FALLOFF, SOUNDS, VOICES, files
from fight import fight
from finish import finish, save
from kit import RATE, chance
from measure import Measures, distance, faults, measure, picture
from sheet import sheet

HERE = Path(__file__).resolve().parent


def table():
    sounds = {name: {"files": files(name), **sound.table} for name, sound in SOUNDS.items()}
    return {"bus": "SFX", "falloff": FALLOFF, "voices": VOICES, "sounds": sounds}


def write_table(path):
    """One sound a line."""
    head = table()
    sounds = head.pop("sounds")
    lines = ",\n".join(f"    {json.dumps(name)}: {json.dumps(s)}" for name, s in sounds.items())
    path.write_text(json.dumps(head, indent=2)[:-2] + ',\n  "sounds": {\n' + lines + "\n  }\n}\n")


def load(path, loop=False):
    with wave.open(str(path)) as file:
        x = np.frombuffer(file.readframes(file.getnframes()), "<i2") / 32768
        times = RATE // file.getframerate()
    return signal.resample(x, times * x.size) if loop else signal.resample_poly(x, times, 1)


def load_all(out):
    sounds = SOUNDS.items()
    return {file: load(out / "sfx" / file, s.loop) for name, s in sounds for file in files(name)}


def make(names, out):
    print(f"{'':14}" + "".join(f"{field:>9}" for field in Measures._fields))
    bad = 0
    for name in names:
        sound = SOUNDS[name]
        for file in files(name):
            path = out / "sfx" / file
            save(finish(sound.make(chance(file)), sound.target, sound.loop), path, sound.loop)
            m = measure(load(path, sound.loop), sound.loop)
            wrong = faults(m, sound.target, sound.loop)
            bad += len(wrong)
            print(
                f"{path.stem:14}" + "".join(f"{v:9.2f}" if abs(v) < 99 else f"{v:9.0f}" for v in m),
                *wrong,
            )
    return bad


def compare(out):
    """Which sound each one is most easily taken for."""
    sounds = load_all(out)
    pictures = {
        f: (name, picture(sounds[f], s.loop)) for name, s in SOUNDS.items() for f in files(name)
    }
    for file, (name, own) in pictures.items():
        others = [(distance(own, p), f) for f, (n, p) in pictures.items() if n != name]
        print(f"{file[:-4]:14} most like {min(others)[1][:-4]:14} {min(others)[0]:5.1f} dB apart")


def main():
    parser = argparse.ArgumentParser(
        description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter
    )
    parser.add_argument("what", nargs="*")
    parser.add_argument("--out", type=Path, default=HERE.parent.parent / "assets" / "sound")
    options = parser.parse_args()
    out, what = options.out, options.what
    if what == ["sheet"]:
        sheet(load_all(out), "sheet.png")
    elif what == ["fight"]:
        heard, report = fight(table(), load_all(out))
        save(heard, Path("fight.wav"))
        print("\n".join(report))
    else:
        names = [name for name in SOUNDS if not what or name.removeprefix("duel.") in what]
        if not names:
            parser.error("no such sound")
        bad = make(names, out)
        if not what:
            write_table(out / "sounds.json")
            compare(out)
        raise SystemExit(f"{bad} faults" if bad else 0)


if __name__ == "__main__":
    main()
