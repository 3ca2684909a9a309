"""Writes every module.json below the asset tree, from the tables beside this file."""

import json
import pathlib
import re
import sys

from effects import EFFECTS
from elements import ELEMENTS
from events import EVENTS
from fx import FX
from tanks import TANKS

FOLDERS = {"units/tanks": TANKS, "elements": ELEMENTS, "effects": EFFECTS, "fx": FX, "events": EVENTS}
HEAD = dict(framework=1, version=1)


def written(data):
    """Long rows of whole numbers stay on one line."""
    text = json.dumps(data, indent=1, ensure_ascii=False)
    return re.sub(r"\[\s+((?:-?\d+,\s+){5,}-?\d+)\s+\]", lambda row: "[" + re.sub(r"\s+", " ", row[1]) + "]", text) + "\n"


def main():
    root = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else pathlib.Path(__file__).parents[2] / "assets")
    for folder, modules in FOLDERS.items():
        for id, data in modules.items():
            path = root / folder / id / "module.json"
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_text(written(HEAD | data), encoding="utf-8")


if __name__ == "__main__":
    main()
