"""Bakes the game's pictures.

    blender -b -P bake.py -- building hq 0           one building in one tier
    blender -b -P bake.py -- motion radar 0          its moving parts
    blender -b -P bake.py -- vehicle tank_heavy 32   sheets of 32 headings
    blender -b -P bake.py -- tile items/speed        tile pictures whose path begins so
    blender -b -P bake.py -- splash upright          loading art, upright or wide
    blender -b -P bake.py -- prop ore                one family of props
    blender -b -P bake.py -- tank heavy              live model of a duel tank
    blender -b -P bake.py -- flags                   red flags for the bases of others
    blender -b -P bake.py -- manifest                manifest.json of all buildings
    blender -b -P bake.py -- propslist               props.json
    blender -b -P bake.py -- list                    all jobs by family

    python3 bake.py all                              every picture, on all cores
    python3 bake.py family buildings vehicles        only these families
    python3 bake.py many "building hq 0" "tile items" only these jobs
    python3 bake.py signs                            one-colour signs
    python3 bake.py skin                             controls, glass grain, cloud curtain
    python3 bake.py emoji                            the game's own emoji, as a font
    python3 bake.py effects                          clouds, flames and lights of the field
    python3 bake.py ground                           the painted base: tiles, cells, layout
    python3 bake.py contact                          icons, buildings, base and tanks to look at

Files go to the game's asset tree, drafts better to another root: --out /tmp/draft --samples 32
"""

import argparse
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent))  # Blender does not add it

SAMPLES = 256  # no picture takes more; most kinds set a lower limit of their own
ASSETS = Path(__file__).resolve().parent.parent / "assets"


def read_arguments():
    """Blender keeps its own arguments before "--"."""
    words = sys.argv[sys.argv.index("--") + 1 :] if "--" in sys.argv else sys.argv[1:]
    shared = argparse.ArgumentParser(add_help=False)
    shared.add_argument("--out", default=ASSETS, help="root of the asset tree")
    shared.add_argument(
        "--samples", type=int, default=SAMPLES, help="at most so many a pixel: 24 to 48 for drafts"
    )
    parser = argparse.ArgumentParser(
        prog="bake.py", description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter
    )
    commands = parser.add_subparsers(dest="command", required=True, metavar="COMMAND")

    def command(name, /, **arguments):
        sub = commands.add_parser(name, parents=[shared])
        for argument, options in arguments.items():
            sub.add_argument(argument, **options)

    command("building", name={}, tier={"type": int, "choices": (0, 1, 2)})
    command("motion", name={}, tier={"type": int, "choices": (0, 1, 2)})
    command("vehicle", name={}, headings={"type": int, "nargs": "?", "default": 32})
    command("prop", name={})
    command("tank", name={})
    command("tile", name={})
    command("splash", name={"choices": ("upright", "wide")})
    command("many", jobs={"nargs": "+", "metavar": '"COMMAND …"'})
    command("family", names={"nargs": "+"})
    for name in ("manifest", "flags", "propslist", "list", "all", "contact"):
        command(name)
    for name in ("ground", "signs", "skin", "emoji", "effects"):
        command(name)
    return parser.parse_args(words)


def run(options):
    """Do one command, return what was written. Modules load late, as only some need Blender."""
    out, samples = options.out, options.samples
    match options.command:
        case "many":
            from parallel import bake_many

            return bake_many(options.jobs, out, samples)
        case "all":
            from parallel import bake_families

            return bake_families(None, out, samples)
        case "family":
            from parallel import bake_families

            return bake_families(options.names, out, samples)
        case "list":
            from families import print_jobs

            return print_jobs()
        case "signs":
            from signs import write_signs

            return write_signs(out)
        case "skin":
            from skin import write_skin

            return write_skin(out)
        case "emoji":
            from emoji import write_font

            return write_font(out)
        case "effects":
            from field_effects import write_effects

            return write_effects(out)
        case "contact":
            from contact import write_contact_sheets

            return write_contact_sheets(out)
        case "tile":
            from tiles import bake_tile

            return bake_tile(options.name, out, samples)
        case "splash":
            from splash import bake_splash

            return bake_splash(options.name, out, samples)
        case "ground":
            from base_map import paint_base

            return paint_base(out, samples)

    import baking
    import sheets

    match options.command:
        case "building":
            return baking.bake_building(options.name, options.tier, out, samples)
        case "motion":
            return baking.bake_motions(options.name, options.tier, out, samples)
        case "manifest":
            return baking.write_manifest(out)
        case "flags":
            from flags import bake_flags

            return bake_flags(out, samples)
        case "vehicle":
            return sheets.bake_vehicle(options.name, options.headings, out, samples)
        case "prop":
            return sheets.bake_prop(options.name, out, samples)
        case "propslist":
            return sheets.write_props(out)
        case "tank":
            from gltf import export_tank

            return export_tank(options.name, out)


if __name__ == "__main__":
    print("wrote", run(read_arguments()), flush=True)
