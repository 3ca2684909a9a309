#!/usr/bin/env python3
"""Compares the texts that players see with their Russian translations.

The sources mark every such text: "Cancel"_t (src/core/message_id.h). The content modules in assets/ have theirs
in a few known members. Each needs an entry in assets/i18n/ru.json with the same placeholders in the same
order. Ids that are no English text themselves, like "power.Troops", are also in assets/i18n/en.json.

  tools/check_texts.py            prints what is wrong, answers 1 then
  tools/check_texts.py --missing  prints the texts without a translation as JSON, to be filled in
  tools/check_texts.py --unused   prints the entries that no marked text uses; some of them arrive as data
"""

import json
import re
import sys
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
I18N = ROOT / "assets" / "i18n"

TOKEN = re.compile(
    r"""//[^\n]*|/\*.*?\*/                       # comments
      |R"(?P<mark>[^(\s]*)\(.*?\)(?P=mark)"      # raw strings
      |'(?:[^'\\\n]|\\.)+'                       # characters
      |(?P<text>"(?:[^"\\\n]|\\.)*"(?:\s*"(?:[^"\\\n]|\\.)*")*)(?P<end>_t\b)?""",
    re.S | re.X)
PIECE = re.compile(r'"((?:[^"\\\n]|\\.)*)"')
ESCAPE = re.compile(r"\\(.)", re.S)
PLACEHOLDER = re.compile(r"%[-+0]*\d*(?:[.,]\d+)?[sdf%]")
KEY = re.compile(r"[a-z_]+\.[A-Za-z_]+")

# Which members of which packaged files are texts.
DATA = {
    "units/tanks/*/module.json": {"name", "about"},
    "effects/*/module.json": {"label", "notice"},
    "events/*/module.json": {"name", "about", "how", "label"},
}


def placeholders(text):
    # Each language has its own decimal mark.
    return [found.replace(",", ".") for found in PLACEHOLDER.findall(text)]


def unescaped(literal):
    return ESCAPE.sub(lambda found: {"n": "\n", "t": "\t"}.get(found[1], found[1]), literal)


def source_texts():
    """Text → the first place that uses it."""
    found = {}
    for path in sorted((ROOT / "src").rglob("*")):
        if path.suffix not in (".h", ".cpp"):
            continue
        source = path.read_text(encoding="utf-8")
        for token in TOKEN.finditer(source):
            if not token["text"]:
                continue
            if not token["end"]:
                continue
            text = "".join(unescaped(piece) for piece in PIECE.findall(token["text"]))
            place = f"{path.relative_to(ROOT)}:{source.count(chr(10), 0, token.start('text')) + 1}"
            found.setdefault(text, place)
    return found


def data_texts():
    found = {}

    def walk(value, members, place):
        if isinstance(value, dict):
            for key, inner in value.items():
                if key in members and isinstance(inner, str) and inner:
                    found.setdefault(inner, place)
                walk(inner, members, place)
        elif isinstance(value, list):
            for inner in value:
                walk(inner, members, place)

    for pattern, members in DATA.items():
        for path in sorted((ROOT / "assets").glob(pattern)):
            walk(json.loads(path.read_text(encoding="utf-8")), members, str(path.relative_to(ROOT)))
    return found


def read_language(name):
    path = I18N / f"{name}.json"
    return json.loads(path.read_text(encoding="utf-8")) if path.exists() else {}


def main():
    texts = {**data_texts(), **source_texts()}
    russian, english = read_language("ru"), read_language("en")

    if "--missing" in sys.argv:
        missing = {text: "" for text in texts if text and text not in russian}
        print(json.dumps(missing, ensure_ascii=False, indent=1))
        return 0

    if "--unused" in sys.argv:
        for name, entries in (("ru", russian), ("en", english)):
            for text in entries:
                if text not in texts:
                    print(f"i18n/{name}.json: {json.dumps(text, ensure_ascii=False)}")
        return 0

    problems = []
    for text, place in texts.items():
        if not text:
            continue
        if not russian.get(text):
            problems.append(f"{place}: no Russian for {json.dumps(text, ensure_ascii=False)}")
        elif placeholders(english.get(text, text)) != placeholders(russian[text]):
            problems.append(f"{place}: other placeholders in the Russian for "
                            f"{json.dumps(text, ensure_ascii=False)}")
        if KEY.fullmatch(text) and text not in english:
            problems.append(f"{place}: the key {text} has no English text")

    print("\n".join(problems) if problems else f"{len(texts)} texts, all translated")
    return 1 if problems else 0


if __name__ == "__main__":
    sys.exit(main())
