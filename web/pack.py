#!/usr/bin/env python3
"""Packs the page: pack.py ASSETS START_LIST PROGRAM OUT, with the program in the folder PROGRAM

Everything but index.html goes under the digest of its bytes, so that browsers may keep it for ever. What the start needs
also lies in two pieces: tables, which the program reads itself, and pictures, in the order of their use. Pictures become WebP (the game tells kinds by content, not by name), large ones with
a loss that nobody sees; fonts of signs keep those that the game shows."""
import concurrent.futures, fnmatch, gzip, hashlib, json, os, pathlib, re, struct, subprocess, sys, tempfile

SMALL = 20000  # bytes
# Pictures whose channels are numbers for a shader must stay as they are.
NUMBERS = ['fx/*', 'world3d/ground/*', 'world3d/shadows.png', 'world/art/ground*', 'world/art/noise*',
           'iso_v2/base_map/art/water_map*', 'iso_v2/base_map/art/ripple*', 'iso_v2/base_map/art/mist*']
# These are WebP already, but without any loss.
LARGE = ['world3d/atlas*']
# The start needs Latin and Russian letters; all others come with the font of signs.
CHARACTERS = {'text.ttf': '0020-024F,0400-045F,2000-2BFF', 'text_bold.ttf': '0020-024F,0400-045F,2000-2BFF',
              'signs.ttf': '0250-03FF,0460-2BFF'}
# Fetched after the start, so that pages open with their pictures.
SOON = ['fonts/*', 'ui/*', 'world3d/shadows.png', 'items/*', 'units/troops/*', 'heroes/*', 'base/art/buildings/*',
        'base/art/harvester*.png']

assets, start_list, program, out = map(pathlib.Path, sys.argv[1:5])
store = out / 'files'
made = out.parent / 'packed'          # what a source became, by its digest
store.mkdir(parents=True, exist_ok=True)
made.mkdir(exist_ok=True)
font_code = (pathlib.Path(__file__).parent.parent / 'src/draw/font.cpp').read_text()
signs = ''.join(sorted({c for c in re.search(r'NEEDED =(.*?);', font_code, re.S)[1] if ord(c) > 0x2000}))


def digest(data):
    return hashlib.sha256(data).hexdigest()[:20]


def matches(name, patterns):
    return any(fnmatch.fnmatch(name, pattern) for pattern in patterns)


def is_picture(data):
    return data[:4] == b'\x89PNG' or data[:2] == b'\xff\xd8' or data[8:12] == b'WEBP'


def packed(path):
    data = path.read_bytes()
    name = path.relative_to(assets).as_posix()
    if is_picture(data) and (data[:4] != b'RIFF' or matches(name, LARGE)):  # some are WebP already
        exact = len(data) < SMALL or matches(name, NUMBERS)
        kind = ['-lossless', '-exact', '-z', '6'] if exact else ['-q', '85', '-alpha_q', '90', '-m', '4']
        command = ['cwebp', '-quiet', *kind, str(path), '-o']
    elif path.name in CHARACTERS:
        command = ['hb-subset', str(path), '--unicodes=' + CHARACTERS[path.name], '-o']
    elif path.name == 'emoji.ttf':
        command = ['hb-subset', str(path), '--text=' + signs, '-o']
    else:
        return data
    kept = made / digest(data + ' '.join(command[:1] + command[2:]).replace(str(path), '').encode())
    if not kept.exists():
        with tempfile.TemporaryDirectory(dir=made) as folder:
            result = pathlib.Path(folder) / 'result'
            subprocess.run(command + [str(result)], check=True)
            result.rename(kept)
    smaller = kept.read_bytes()
    return smaller if len(smaller) < len(data) else data


def size_of(data):
    """Width and height of a picture, nothing for other files."""
    if data[:4] == b'\x89PNG':
        return list(struct.unpack('>II', data[16:24]))
    if data[:2] == b'\xff\xd8':
        at = 2
        while not 0xC0 <= data[at + 1] <= 0xC3:
            at += 2 + int.from_bytes(data[at + 2:at + 4], 'big')
        return list(struct.unpack('>HH', data[at + 5:at + 9]))[::-1]
    if data[8:12] != b'WEBP':
        return []
    if data[12:16] == b'VP8X':
        return [1 + int.from_bytes(data[at:at + 3], 'little') for at in (24, 27)]
    if data[12:16] == b'VP8L':
        bits = int.from_bytes(data[21:25], 'little')
        return [1 + (bits & 0x3FFF), 1 + (bits >> 14 & 0x3FFF)]
    return [side & 0x3FFF for side in struct.unpack('<HH', data[26:30])]


def keep(data, suffix=''):
    name = 'files/' + digest(data) + suffix
    if not (out / name).exists():
        (out / name).write_bytes(data)
    wanted.add(name)
    return name


wanted = set()
paths = sorted(pathlib.Path(folder, name) for folder, _, names in os.walk(assets, followlinks=True) for name in names)
with concurrent.futures.ThreadPoolExecutor(int(os.environ.get('JOBS', 3))) as pool:
    contents = dict(zip((p.relative_to(assets).as_posix() for p in paths), pool.map(packed, paths)))
# Tables and shaders are small and read in one go: all of them are there from the start.
start = [name for name in contents if name.endswith(('.json', '.glsl', '.cfg', '.txt', '_theme'))]
for line in start_list.read_text().split('\n'):
    start += [name for name in fnmatch.filter(contents, line) if name not in start]
pictures = [name for name in start if is_picture(contents[name]) and not matches(name, NUMBERS)]
tables = [name for name in start if name not in pictures]
soon = [name for name in contents if matches(name, SOON) and name not in start]


def joined(names):
    return b''.join(contents[name] for name in names)


index = {'tables': tables, 'pictures': pictures, 'soon': soon,
         'files': {name: [keep(data), len(data), *size_of(data)] for name, data in contents.items()}}
made_here = {'tables.pack': gzip.compress(joined(tables), 9, mtime=0), 'pictures.pack': joined(pictures),
             'files.json': json.dumps(index, ensure_ascii=False, separators=(',', ':')).encode()}


here = pathlib.Path(__file__).parent


def sent_as(found):
    script, kind, name = found.groups()
    # Short scripts come with the page: each would have to wait for its turn.
    if script: return '<script>\n' + (here / script).read_text()
    if name in contents: return '%s="%s"' % (kind, index['files'][name][0])
    data = made_here.get(name) or next(folder / name for folder in (program, here) if (folder / name).exists()).read_bytes()
    return '%s="%s"' % (kind, keep(data, pathlib.Path(name).suffix))


page = re.sub(r'<script src="([\w.]+)">|\b(href|src)="([\w./]+)"', sent_as, (here / 'index.html').read_text())
(out / 'index.html').write_text(page)
for old in store.iterdir():
    if 'files/' + old.name not in wanted:
        old.unlink()


def megabytes(names):
    return len(joined(names)) / 1e6


print('page: %d files, %.1f MB; %.1f for the start, %.1f soon after' % (
    len(contents), megabytes(contents), megabytes(start), megabytes(soon)))
