#!/usr/bin/env python3
"""Packs the page: pack.py ASSETS START_LIST PROGRAM OUT, with the program in the folder PROGRAM

Everything but index.html goes under the digest of its bytes, so that browsers may keep it for ever; files of earlier
builds stay for some days, as open pages still ask for them. What the start needs also lies in two pieces: tables, which
the program reads itself, and pictures, in the order of their use. Pictures become WebP (the game tells kinds by content,
not by name), large ones with a loss that nobody sees. Fonts are cut into what the game shows and what only players
write."""
import base64, concurrent.futures, fnmatch, gzip, hashlib, json, os, pathlib, re, struct, subprocess, sys, tempfile, time

SMALL = 20000  # bytes
# Pictures whose channels are numbers for a shader must stay as they are.
NUMBERS = ['fx/*', 'world3d/ground/*', 'world3d/shadows.png', 'world/art/ground*', 'world/art/noise*',
           'world/relief/stones*', 'iso_v2/base_map/art/water_map*', 'iso_v2/base_map/art/ripple*',
           'iso_v2/base_map/art/mist*', 'iso_v2/art/ground/*', 'iso_v2/art/water_shore/*', 'iso_v2/art/fall_v3/*_map*']
# These are WebP already, but larger than a page needs.
LARGE = ['world3d/atlas*', 'iso_v2/art/vehicles/*', 'base/art/harvester*']
KEPT_DAYS = 3
# Painted surfaces hide a greater loss, and the start waits for some.
PAINTED = ['iso_v2/base_map/art/tile_*', 'ui/splash*']
# The start needs Latin and Russian letters and the game's own signs; all others come in the parts of src/draw/font.cpp.
LETTERS = '0020-024F,0400-045F,2000-2BFF'
# What makes one emoji of two: skin tones, joiners, looks, woman and man.
JOINED = ',1F3FB-1F3FF,200D,FE0F,2640,2642'
# Nobody asks for these before a world with hills is shown.
HILLS = ['world/relief/*']
# The host of a duel waits only a moment for whoever still loads these.
DUEL = ['units/tanks/*/model.glb', 'world3d/*', 'fx/*']
# Fetched after the start, in this order, so that the world map and the pages open with their pictures, also when the
# network has gone meanwhile, and duels without a delay.
SOON = ['world/art/*', 'base/art/buildings/*', 'base/art/harvester*.png', 'ui/*', 'units/troops/*', 'units/tanks/*/icon*',
        'items/*', 'heroes/*', 'sound/*', *DUEL]

assets, start_list, program, out = map(pathlib.Path, sys.argv[1:5])
store = out / 'files'
made = out.parent / 'packed'          # what a source became, by its digest
store.mkdir(parents=True, exist_ok=True)
made.mkdir(exist_ok=True)
font_code = (pathlib.Path(__file__).parent.parent / 'src/draw/font.cpp').read_text()
signs = ','.join(sorted({'%X' % ord(c) for c in re.search(r'NEEDED =(.*?);', font_code, re.S)[1] if 0x2000 < ord(c) < 0x1F000}))


def digest(data):
    return hashlib.sha256(data).hexdigest()[:20]


def matches(name, patterns):
    return any(fnmatch.fnmatch(name, pattern) for pattern in patterns)


def is_picture(data):
    return data[:4] == b'\x89PNG' or data[:2] == b'\xff\xd8' or data[8:12] == b'WEBP'


def packed(path):
    data = path.read_bytes()
    name = path.relative_to(assets).as_posix()
    if is_picture(data) and (data[:4] != b'RIFF' or matches(name, LARGE + PAINTED)):  # some are WebP already
        exact = len(data) < SMALL or matches(name, NUMBERS)
        kind = ['-lossless', '-exact', '-z', '6'] if exact else ['-q', '75' if matches(name, PAINTED) else '85', '-alpha_q', '90', '-m', '4']
        command = ['cwebp', '-quiet', *kind, str(path), '-o']
    elif path.name in ('text.ttf', 'text_bold.ttf', 'signs.ttf'):
        return cut(path, signs if path.name == 'signs.ttf' else LETTERS)
    else:
        return data
    return made_by(command, path, data)


def cut(font, characters):
    return made_by(['hb-subset', str(font), '--unicodes=' + characters, '-o'], font, font.read_bytes())


def made_by(command, path, data):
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
    if not suffix and data[8:12] == b'WEBP': suffix = '.webp'
    name = 'files/' + digest(data) + suffix
    if (out / name).exists():
        os.utime(out / name)  # it belongs to this build, too
    else:
        (out / name).write_bytes(data)
    return name


paths = sorted(pathlib.Path(folder, name) for folder, _, names in os.walk(assets, followlinks=True) for name in names)
with concurrent.futures.ThreadPoolExecutor(int(os.environ.get('JOBS', 3))) as pool:
    contents = dict(zip((p.relative_to(assets).as_posix() for p in paths), pool.map(packed, paths)))
contents.pop('fonts/emoji.ttf')
letters = []  # that only players write
for part, whole, first, last in re.findall(r'{"(fonts/\w+\.ttf)", "(\w+\.ttf)", 0x(\w+), 0x(\w+)}', font_code):
    contents[part] = cut(assets / 'fonts' / whole, first + '-' + last + (JOINED if whole == 'emoji.ttf' else ''))
    letters.append(part)
# Tables and shaders are small and read in one go: all of them are there from the start.
start = [name for name in contents
         if name.endswith(('.json', '.glsl', '.cfg', '.txt', '_theme')) and not matches(name, HILLS)]
for line in start_list.read_text().split('\n'):
    start += [name for name in fnmatch.filter(contents, line) if name not in start]
pictures = [name for name in start if is_picture(contents[name]) and not matches(name, NUMBERS)]
tables = [name for name in start if name not in pictures]


def later(patterns):
    return [name for name in dict.fromkeys(name for pattern in patterns for name in fnmatch.filter(contents, pattern)) if name not in start]


soon = later(SOON)


def joined(names):
    return b''.join(contents[name] for name in names)


index = {'tables': tables, 'pictures': pictures, 'soon': soon, 'duel': later(DUEL), 'letters': letters,
         'code': (program / 'kelbrin.wasm').stat().st_size,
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


def colours_of(found):
    """A picture so small that it comes with the page."""
    path = assets / found[1]
    small = made_by(['cwebp', '-quiet', '-resize', '24', '0', '-q', '40', str(path), '-o'], path, path.read_bytes())
    return 'data:image/webp;base64,' + base64.b64encode(small).decode()


def digests(tag, text):
    found = re.findall('<%s>(.*?)</%s>' % (tag, tag), text, re.S)
    return ' '.join("'sha256-%s'" % base64.b64encode(hashlib.sha256(inner.encode()).digest()).decode() for inner in found)


page = re.sub(r'<script src="([\w.]+)">|\b(href|src|srcset)="([\w./]+)"', sent_as, (here / 'index.html').read_text())
page = re.sub(r'colours:([\w./]+)', colours_of, page)
# Nothing runs but what lies here, and nobody is asked but this host and the one of the content modules.
content_host = re.search(r'^url="(?:(https?://[^/"]+).*)?"', (assets / 'data/content_host.cfg').read_text(), re.M)[1] or ''
policy = ("default-src 'none'; script-src 'self' 'wasm-unsafe-eval' %s; style-src %s; img-src 'self' data:; worker-src 'self'; "
          "connect-src 'self' %s; base-uri 'none'; form-action 'none'" % (digests('script', page), digests('style', page), content_host))
page = page.replace('<title>', '<meta http-equiv="Content-Security-Policy" content="%s">\n<title>' % policy.replace(' ;', ';'), 1)
(out / 'index.html').write_text(page)
for old in store.iterdir():
    if time.time() - old.stat().st_mtime > KEPT_DAYS * 86400:
        old.unlink()


def megabytes(names):
    return len(joined(names)) / 1e6


print('page: %d files, %.1f MB; %.1f for the start, %.1f soon after' % (
    len(contents), megabytes(contents), megabytes(start), megabytes(soon)))
