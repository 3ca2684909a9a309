#!/usr/bin/env python3
"""Does every folder of src/ include only what it may use? CMakeLists.txt says what that is."""
import pathlib
import re
import sys

root = pathlib.Path(__file__).resolve().parent.parent
uses = {}
for name, rest in re.findall(r"^ *kelbrin_library\((\w+)([^)]*)\)", (root / "CMakeLists.txt").read_text(), re.M):
    uses[name] = {name}.union(*(uses[other] for other in re.findall(r"kelbrin_(\w+)", rest)))

wrong = 0
for path in sorted((root / "src").rglob("*")):
    folder = path.relative_to(root / "src").parts[0]
    if folder == "app" or path.suffix not in (".h", ".cpp"):
        continue
    for number, line in enumerate(path.read_text().splitlines(), 1):
        used = re.match(r'#include "(\w+)/', line)
        if used and used[1] not in uses[folder]:
            print(f"{path.relative_to(root)}:{number}: {folder} may not use {used[1]}")
            wrong += 1
sys.exit(1 if wrong else 0)
