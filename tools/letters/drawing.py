"""Draws lines of print as scans have them: printers with needles or heat, worn type, faint ink, dirt, low resolution.

What is drawn looks like the lines that the library hands to the recogniser: dark letters on white paper, in grey."""
import glob, gzip, io, os, random, re, struct

import numpy as np
from PIL import Image, ImageDraw, ImageFont, PcfFontFile
from scipy import ndimage

CLEAN = 0.25  # of the lines
NEEDED = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789.,'
UNFIT = re.compile(
    r'''(?ix) italic | oblique | math | symbol | emoji | icon | dingbat | braille | arab | thai | hebr | deva |
    cjk | ornament | swash | initials | smcp | caps | blanken | uma | ume- | vl- | ipag | tlwg | chancery | unifont |
    wingding | creep | hairline | extralight | thin | black | -ui'''
)
USUAL = re.compile(
    r'(?i)liberation|texgyre(heros|termes|cursor)|nimbus|dejavusans|arimo|tinos|cousine|free(sans|mono|serif)|'
    r'courier|ocrb|roboto|open.?sans'
)
SLANTED = re.compile(r'(?i)(liberation|dejavu|carlito|caladea|texgyre|nimbus|lato|free).*(italic|oblique)')
OLD_ROMAN = re.compile(r'(?i)IMFe.*[rm|it]28P|oldstandard|ebgaramond.*(regular|12-r|12-i)|libertine.*R|junicode')
OLD_FIGURES = re.compile(r'(?i)IMFe.*(rm|it)28P|GoudyBookletter')


class Bitmaps:
    """A font of points, as printers and terminals have them: by letter, an array of 0 and 1."""

    def __init__(self, path):
        content = gzip.open(path).read()
        self.letters = self.read_pcf(content) if path.endswith('.pcf.gz') else self.read_psf(content)

    @staticmethod
    def read_pcf(content):
        font, letters = PcfFontFile.PcfFontFile(io.BytesIO(content)), {}
        above = max(-font.glyph[ord(letter)][1][1] for letter in 'Hdl(') + 2
        for code in range(32, 127):
            if font.glyph[code]:
                (width, _), (left, top, right, bottom), _, image = font.glyph[code]
                cell, left = np.zeros((above + 6, width), np.uint8), max(left, 0)
                ink = np.asarray(image, np.uint8)[: bottom - top, : width - left]
                cell[above + top : above + top + len(ink), left : left + ink.shape[1]] = ink
                letters[chr(code)] = cell
        return letters

    @staticmethod
    def read_psf(content):
        places = {}
        if content[:4] == b'\x72\xb5\x4a\x86':
            _, _, head, _, count, size, height, width = struct.unpack('<8I', content[:32])
            for place, names in enumerate(content[head + count * size :].split(b'\xff')[:count]):
                for letter in names.split(b'\xfe')[0].decode('utf8', 'ignore'):
                    places.setdefault(letter, place)
        else:
            head, count, size, width, place = 4, 512 if content[2] & 1 else 256, content[3], 8, 0
            height, table = size, content[head + count * size :]
            for (code,) in struct.iter_unpack('<H', table[: len(table) // 2 * 2]):
                if code == 0xFFFF:
                    place += 1
                elif code != 0xFFFE:
                    places.setdefault(chr(code), place)
        row = (width + 7) // 8
        return {
            letter: np.unpackbits(
                np.frombuffer(content, np.uint8, height * row, head + place * size).reshape(height, row), axis=1
            )[:, :width]
            for letter, place in places.items()
            if place < count
        }


class Drawer:
    """Of lines in the fonts below a folder. Not every line can be drawn: then ValueError is raised."""

    def __init__(self, folder, has_gothic, seed):
        self.random, self.fonts = random.Random(seed), {}
        np.random.seed(seed)
        found = [path for kind in ('ttf', 'otf') for path in sorted(glob.glob(f'{folder}/**/*.{kind}', recursive=True))]
        named = lambda expression: [path for path in found if expression.search(os.path.basename(path))]
        self.upright = [path for path in found if not UNFIT.search(os.path.basename(path)) and 'texlive' not in path]
        self.usual = [path for path in self.upright if USUAL.search(os.path.basename(path))]
        self.slanted, self.old_figures = named(SLANTED), named(OLD_FIGURES)
        self.old_roman = named(OLD_ROMAN) + 4 * self.old_figures
        self.gothic = (
            named(re.compile('yfrak')) * 5 + named(re.compile('yswab')) * 4 + named(re.compile('ygoth|QTFraktur'))
            if has_gothic
            else []
        )
        self.bitmaps = [
            Bitmaps(path)
            for path in sorted(glob.glob(f'{folder}/**/*.gz', recursive=True))
            if re.search(
                r'(Lat15|Uni2)-(Terminus|TerminusBold|VGA|Fixed)(14|13|15|16|18|18x10|20x10|22x11|24x12|28x14)\.psf|'
                r'misc/(5x[78]|6x1[023]|[78]x13|7x14|9x1[58]|10x20)B?-ISO8859-1\.pcf',
                path,
            )
        ]

    # Letters at a large size, 0 to 1, with the rows where capitals begin, where they end, and where "p" ends.

    def choose_font(self, is_old):
        r = self.random
        if is_old:
            return r.choice(self.gothic if self.gothic and r.random() < 0.8 else self.old_roman)
        if r.random() < 0.07:
            return r.choice(self.slanted)
        return r.choice(self.usual if r.random() < 0.6 else self.upright)

    def open_font(self, path, size=64):
        if (path, size) not in self.fonts:
            if len(self.fonts) > 400:
                self.fonts.clear()
            try:
                self.fonts[path, size] = ImageFont.truetype(path, size)
            except OSError as error:
                raise ValueError(path) from error
        return self.fonts[path, size]

    def draw_outlines(self, text, is_old):
        r, path = self.random, self.choose_font(is_old)
        if r.random() < 0.5:  # models have one apostrophe for both shapes
            text = re.sub(r"(?<=\w)'(?=\w)", '’', text)
        font = self.open_font(path)
        missing = bytes(font.getmask('\uffff'))
        if any(bytes(font.getmask(letter)) in (missing, b'') for letter in set(text + NEEDED) - {' '}):
            raise ValueError(text)
        spacing = r.choice([0, 0, 0, 0, -2, 2, 5, r.randint(-6, 10)] if path not in self.gothic else [0] * 12 + [5])
        if text.isupper() and is_old and r.random() < 0.5:
            spacing = r.randint(5, 25)
        smaller = self.open_font(path, 50) if text.isupper() and r.random() < 0.2 else None
        narrowest, widths = (0.35, (0.5, 0.7, 1, 3)) if path in self.gothic else (0.7, (1, 1.6, 3))
        blank = font.getlength(' ') * r.choice([1, *(r.uniform(narrowest, widest) for widest in widths)]) + spacing
        image = Image.new(
            'L',
            (
                int(sum(font.getlength(letter) + max(spacing, 0) for letter in text) * 1.1 + text.count(' ') * blank)
                + 40,
                128,
            ),
            0,
        )
        canvas, x = ImageDraw.Draw(image), 20
        draw = self.draw_with_small_e if path in self.gothic and r.random() < 0.4 else self.draw_word
        choose = self.mix_in_roman(font) if path in self.gothic else lambda word: font
        for word in text.split(' '):
            chosen = choose(word)
            for part in word if spacing or smaller else [word]:
                draw(canvas, x, part, chosen)
                x += chosen.getlength(part) + spacing
                chosen = smaller or chosen
            x += blank
        ink = np.asarray(image, np.float32) / 255
        if r.random() < 0.12:
            ink = ndimage.grey_dilation(ink, (r.choice([1, 3]), 3))
        return ink, 90 + font.getbbox('Hd', anchor='ls')[1], 90, 90 + font.getbbox('pq', anchor='ls')[3]

    def mix_in_roman(self, gothic):
        """Old prints may have other types for figures, and for words from Latin."""
        r, roman = self.random, self.open_font(self.random.choice(self.old_figures))
        figures, words = r.random() < 0.5, r.choice([0, 0, 0, 0.3])
        return lambda word: roman if figures and re.search(r'\d', word) or r.random() < words else gothic

    @staticmethod
    def draw_word(canvas, x, word, font):
        canvas.text((x, 90), word, 255, font, 'ls')

    def draw_with_small_e(self, canvas, x, word, font):
        """Old prints have a small "e" above the letter in place of two dots."""
        small, plain = self.open_font(font.path, 30), word.translate(str.maketrans('äöü', 'aou'))
        self.draw_word(canvas, x, plain, font)
        for i, letter in enumerate(word):
            if letter in 'äöü':
                middle = x + font.getlength(plain[:i]) + font.getlength(plain[i]) / 2
                canvas.text(
                    (middle - small.getlength('e') / 2, 88 + font.getbbox('x', anchor='ls')[1]), 'e', 255, small, 'ls'
                )

    def draw_bitmaps(self, text):
        r, font = self.random, self.random.choice(self.bitmaps).letters
        if any(letter not in font for letter in text):
            raise ValueError(text)
        gap = r.choice([0, 0, 0, 1, 2])
        ink = np.pad(np.concatenate([np.pad(font[letter], ((0, 0), (0, gap))) for letter in text], 1), 2)
        capital, low = font['H'].any(1).nonzero()[0] + 2, font['p'].any(1).nonzero()[0][-1] + 3
        return ink.astype(np.float32), capital[0], capital[-1] + 1, low

    def draw_small_outlines(self, text):
        """As tills print the fonts of a computer."""
        font = self.open_font(self.random.choice(self.usual), self.random.randint(11, 24))
        if any(not font.getmask(letter).getbbox() for letter in set(text) - {' '}):
            raise ValueError(text)
        top, bottom = font.getbbox('Hd', anchor='ls')[1], font.getbbox('pq', anchor='ls')[3]
        image = Image.new('1', (int(font.getlength(text)) + 8, bottom - top + 8), 0)
        ImageDraw.Draw(image).text((4, 4 - top), text, 1, font, 'ls')
        return np.asarray(image, np.float32), 4, 4 - top, 4 - top + bottom

    def draw_points(self, text):
        r = self.random
        ink, capital, base, low = (self.draw_bitmaps if r.random() < 0.7 else self.draw_small_outlines)(text)
        size, kind = max(3, round(40 / (base - capital))), r.random()
        if kind < 0.35:  # round points of a needle printer
            radius = size * r.uniform(0.36, 0.62)
            distance = np.hypot(*np.mgrid[-size : size + 1, -size : size + 1])
            points = np.zeros((len(ink) * size, ink.shape[1] * size), np.float32)
            points[size // 2 :: size, size // 2 :: size] = ink
            ink = np.minimum(1, ndimage.convolve(points, np.clip(radius - distance + 0.5, 0, 1), mode='constant'))
        else:
            ink = np.kron(ink, np.ones((size, size), np.float32))
            if kind < 0.8:  # heat joins them
                ink = (ndimage.gaussian_filter(ink, size * r.uniform(0.3, 0.55)) > r.uniform(0.38, 0.55)).astype(
                    np.float32
                )
        return ink, capital * size, base * size, low * size

    # What happens to them on paper and in the scanner.

    def fade(self, ink):
        """Ink doesn't reach everywhere, or a needle or a heater fails."""
        r = self.random
        if r.random() < 0.5:
            height, width = ink.shape
            rough = np.random.rand(max(2, height // r.choice([6, 12, 30]) + 2), width // r.choice([6, 12, 40, 150]) + 2)
            rough = ndimage.zoom(rough, (height / rough.shape[0], width / rough.shape[1]), order=1)[:height, :width]
            rough = np.pad(rough, ((0, height - rough.shape[0]), (0, width - rough.shape[1])), mode='edge')
            ink = ink * np.clip(1 - r.uniform(0.2, 0.95) * rough, 0, 1)
        if r.random() < 0.12:
            for _ in range(r.randint(1, 3)):
                if r.random() < 0.7:
                    row = r.randrange(40, len(ink) - 40)
                    ink[row : row + r.randint(2, 7)] *= r.uniform(0, 0.6)
                else:
                    column = r.randrange(ink.shape[1])
                    ink[:, column : column + r.randint(2, 8)] *= r.uniform(0, 0.6)
        if r.random() < 0.08:  # hollow letters
            ink = np.clip(ink - r.uniform(0.5, 1) * ndimage.grey_erosion(ink, (5, 5)), 0, 1)
        return ink

    def age(self, ink):
        """Ink spreads, the other page shows through, and paper gets spots."""
        r = self.random
        if r.random() < 0.3:
            behind = ndimage.gaussian_filter(ink[:, ::-1], r.uniform(1, 4)) * r.uniform(0.1, 0.5)
            ink = np.maximum(ink, np.roll(behind, (r.randint(-60, 60), r.randint(-200, 200)), (0, 1)))
        if r.random() < 0.6:
            rough = ndimage.gaussian_filter(np.random.randn(*ink.shape), 2) * r.uniform(0, 1.6)
            ink = ndimage.gaussian_filter(ink + rough, r.uniform(0.5, 2.5)) * r.uniform(1.1, 2.2) - r.uniform(0, 0.5)
        for _ in range(r.randint(1, 5) if r.random() < 0.25 else 0):
            y, x, radius = r.randrange(ink.shape[0]), r.randrange(ink.shape[1]), r.uniform(3, 25)
            rows, columns = np.ogrid[: ink.shape[0], : ink.shape[1]]
            spot = 1.3 - np.hypot(rows - y, (columns - x) * r.uniform(0.5, 1)) / radius
            ink = np.maximum(ink, r.uniform(0.1, 0.7) * np.clip(spot, 0, 1))
        return np.clip(ink, 0, 1)

    def scan(self, ink, scale, stretch):
        """Fewer points, grain, and what is left of both when the paper was made white."""
        r = self.random
        blur = r.uniform(0.25, 0.75) / scale * r.choice([1, 1, 1.3])
        ink = ndimage.gaussian_filter(ink, (blur, blur / stretch))
        size = max(8, round(ink.shape[1] * scale * stretch)), max(8, round(ink.shape[0] * scale))
        image = Image.fromarray((ink * 255).astype(np.uint8)).resize(
            size, r.choice([Image.BILINEAR] * 7 + [Image.BOX] * 3)
        )
        ink, grain = np.asarray(image, np.float32) / 255, r.choice([0, 0, 0.02, 0.04, 0.07, 0.1])
        ink = ink + np.random.randn(*ink.shape) * grain
        if r.random() < 0.3:
            ink = ink + ndimage.gaussian_filter(np.random.randn(*ink.shape), 1) * r.uniform(0, 0.2)
        white = r.uniform(0.06, 0.3) + grain
        black = r.uniform(max(white + 0.15, 0.35), 1.05) if r.random() < 0.8 else white + 0.05
        ink = np.clip((ink - white) / (black - white), 0, 1) ** r.choice([1, 1, 0.7, 1.4]) * r.choice(
            [1, 1, r.uniform(0.5, 1)]
        )
        image = Image.fromarray((255 - ink * 255).astype(np.uint8))
        if r.random() < 0.4:
            stored = io.BytesIO()
            image.save(stored, 'JPEG', quality=r.randint(30, 85))
            image = Image.open(stored).convert('L')
        larger = r.uniform(1, 2.6) if r.random() < 0.5 else 1
        size = round(image.width * larger), round(image.height * larger)
        return np.array(image.resize(size, r.choice([Image.BILINEAR, Image.BICUBIC]))), scale * larger

    def add_surroundings(self, line):
        """The next lines reach in, and some stand above a rule."""
        r, width = self.random, line.shape[1]
        if r.random() < 0.1:
            rows = slice(-r.randint(1, 3), None) if r.random() < 0.5 else slice(0, r.randint(1, 3))
            line[rows] = np.minimum(line[rows], np.where(np.random.rand(width) < 0.25, r.randint(0, 150), 255))
        if r.random() < 0.06:  # dust
            for _ in range(r.randint(2, 30)):
                row, column, size = r.randrange(len(line)), r.randrange(width), r.randint(1, 3)
                line[row : row + size, column : column + size] = r.randint(0, 160)
        if r.random() < 0.08:
            row = len(line) - r.randint(2, 5)
            line[row : row + r.randint(1, 2)] = r.randint(0, 120)

    def draw_no_text(self):
        """What may be taken for a line: dirt, scribbles, and parts of pictures and frames."""
        r, kind = self.random, self.random.random()
        size = 128, r.randint(60, 900)
        if kind < 0.5:
            grain = r.uniform(1.5, 12)
            ink = ndimage.gaussian_filter(np.random.randn(*size), (grain, grain * r.uniform(0.5, 3)))
            ink = ink / ink.std() - r.uniform(-0.5, 1.8)
            ink = np.clip(ink * r.choice([0.3, 1, 8]), 0, 1)
        else:
            image = Image.new('L', size[::-1], 0)
            canvas = ImageDraw.Draw(image)
            for _ in range(r.randint(1, 6)):
                if kind < 0.75:
                    turns = np.cumsum(np.cumsum(np.random.randn(2, r.randint(20, 200)), 1) * r.uniform(0.1, 1), 1)
                    places = turns.T + [r.randrange(size[1]), 64]
                    canvas.line([tuple(place) for place in places], 255, r.randint(2, 7))
                else:
                    x = r.randrange(size[1])
                    canvas.line([(x, 0), (x, 128)], 255, r.randint(1, 12))
            ink = np.asarray(image, np.float32) / 255
        line, _ = self.scan(ink.astype(np.float32), r.uniform(0.2, 0.6), 1)
        if min(line.shape) < 8:
            raise ValueError(kind)
        return line

    def draw(self, text, is_old):
        """The line's picture as the recogniser cuts it out of a page, with a margin of about four points."""
        r, margin = self.random, 40
        ink, top, base, bottom = (
            self.draw_outlines(text, is_old) if is_old or r.random() > 0.38 else self.draw_points(text)
        )
        ink = np.pad(ink, ((margin, margin), (24, 24)))
        top, base, bottom = top + margin, base + margin, bottom + margin
        is_clean = r.random() < CLEAN
        capitals = (
            r.uniform(18, 45)
            if is_clean
            else r.uniform(15, 44)
            if is_old
            else r.uniform(9, 16)
            if r.random() < 0.55
            else r.uniform(14, 34)
        )
        stretch = 1 if is_clean else r.choice([1, 1, r.uniform(0.85, 1.15) if is_old else r.uniform(0.55, 1.2)])
        if r.random() < 0.35:
            slope = r.choice([0.012, 0.012, 0.035]) * r.uniform(-1, 1)
            ink = ndimage.affine_transform(ink, [[1, slope], [0, 1]], [-slope * ink.shape[1] / 2, 0], order=1)
        ink = ink if is_clean else self.fade(ink)
        inked = (ink > 0.15).any(0).nonzero()[0]
        if len(inked) < 4:
            raise ValueError(text)
        ink = self.age(ink) if is_old and not is_clean else ink
        line, scale = self.scan(ink, capitals / (base - top), stretch)
        shift = lambda most: r.choice([0, 0, 0, 1, -1]) * r.uniform(0, most)
        high = (bottom - top) * scale * 0.12
        line = line[
            max(0, round(top * scale - 4 + shift(high))) : round(bottom * scale + 4 + shift(high)),
            max(0, round(inked[0] * scale * stretch - 4 + shift(3))) : round(
                inked[-1] * scale * stretch + 5 + shift(3)
            ),
        ]
        if min(line.shape) < 8:
            raise ValueError(text)
        self.add_surroundings(line)
        return line
