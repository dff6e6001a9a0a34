"""Teaches a network to tell what words look like: bold, italic, and of which kind of face.

People see whether a word is bold from the shapes of its letters and from the other words of the page, since printers
and scanners make all strokes of a page thicker or thinner. So does the network: some layers look at strokes and give
each word a few numbers, others compare these with those of its line and of the whole page. What it reads are the words
of a line side by side, scaled as the line is; engine/Recognition/Texts/SeenLooks.cpp does the same on real pages."""
import copy, glob, io, os, pickle, random, re, struct, time

import numpy as np
import torch
from PIL import Image, ImageDraw, ImageFilter, ImageFont
from torch import nn

import network, texts

HEIGHT, GAP, LONGEST = 32, 4, 160  # of a line, and in columns: between words, and of the longest one
LIGHT_ON_DARK = 150  # words whose pixels are darker than that
STEP = 4  # columns for which the layers give one answer
SERIF, SANS, TYPEWRITER = range(3)
# How files begin, and how often they are chosen. Their ends tell weight and slant.
FAMILIES = {
    SERIF: '''
        LiberationSerif-6 texgyretermes-5 NimbusRoman-4 FreeSerif-2 Tinos-3 Caladea-5 lmroman10-6
        texgyrepagella-3 P052-2 C059-2 texgyreschola-2 URWBookman-1 texgyrebonum-1 EBGaramond-4 GaramondLibre-3
        CormorantGaramond-1 DejaVuSerif-2 DejaVuSerifCondensed-1 NotoSerif-2 SourceSerifPro-2 IBMPlexSerif-1
        Merriweather-1 LibreBaskerville-2 Crimson-1 CrimsonPro-1 Spectral-1 DroidSerif-1 RobotoSerif-1 XCharter-3
        Heuristica-1 STIXTwoText-3 STEP-2 Cochineal-1 ETbb-1 Domitian-1 Alegreya-1 PlayfairDisplay-1 KpRoman-1
        BaskervilleF-1 InriaSerif-1 Tempora-1 Erewhon-1 LibertinusSerif-2 Baskervaldx-1 Quattrocento-1 Bitter-1
    ''',
    SANS: '''
        LiberationSans-7 LiberationSansNarrow-3 texgyreheros-5 texgyreheroscn-2 NimbusSans-4 NimbusSansNarrow-2
        FreeSans-2 Arimo-3 Carlito-8 DejaVuSans-5 DejaVuSansCondensed-2 OpenSans-3 Roboto-3 RobotoCondensed-2
        Lato-3 NotoSans-2 SourceSansPro-3 FiraSans-2 IBMPlexSans-1 IBMPlexSansCondensed-1 texgyreadventor-1
        URWGothic-1 Raleway-1 Montserrat-2 lmsans10-2 Cantarell-1 MerriweatherSans-1 Nunito-1 Archiv0-1
        LibreFranklin-3 DroidSans-2 CooperHewitt-1 InriaSans-1 KpSans-1 Chivo-1 HindMadurai-1 LibertinusSans-1
        Rosario-1
    ''',
    TYPEWRITER: '''
        LiberationMono-4 texgyrecursor-4 NimbusMonoPS-4 FreeMono-3 Cousine-2 Courier10PitchBT-4 DejaVuSansMono-3
        UMTypewriter-1 RobotoMono-1 SourceCodePro-1 IBMPlexMono-1 FiraMono-1 GoMono-1
    ''',
}  # fmt: skip
STYLE = re.compile(
    '(regular|roman|book|text|light)?(?P<bold>(semi|extra)?bold|demi|bd|black|heavy)?(?P<italic>italic|ita?|oblique)?'
)
CHARACTERS = set(' ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789.,:;-/()&%$€£"\'!?@#*+=–—’“”')
ACCENTS = str.maketrans('aeiouncAEOU', 'äéíöüñçÄÉÖÜ')
OTHER_SCRIPTS = ['оеаинтсрвлкмдпуяыьгзбчйхжшюцщэф', 'αοιετσνηυρπκμλωδγχθφβξζψ']
WORDS_PER_FILE = 6000


def find_fonts(packages):
    """Of each family: how often it is chosen, its kind of face, and the files of its looks, (bold, italic)."""
    files = {}
    for path in sorted(glob.glob(f'{packages}/**/*.[to]tf', recursive=True)):
        files.setdefault(os.path.splitext(os.path.basename(path))[0], path)
    for face, names in FAMILIES.items():
        for name, share in (each.rsplit('-', 1) for each in names.split()):
            looks = {}
            for file, path in files.items():
                style = STYLE.fullmatch(re.sub('[-_]', '', file[len(name) :]).lower())
                if file.startswith(name) and style:
                    looks.setdefault((bool(style['bold']), bool(style['italic'])), []).append(path)
            yield int(share), face, looks


class Page:
    """How all words of a page were printed and scanned."""

    def __init__(self, r, fonts):
        self.random = r
        shares = [share for share, *_ in fonts]
        self.body, other = r.choices(fonts, shares, k=2)
        self.other = other if r.random() < 0.5 else self.body
        self.resolution = r.choice([150, 150, 200, 200, 200, 300, 300])
        self.points = r.choice([r.uniform(6, 9), r.uniform(7.5, 12), r.uniform(9, 12)])
        self.is_bold, self.is_italic = r.random() < 0.04, r.random() < 0.03
        self.script = r.choice(OTHER_SCRIPTS) if r.random() < 0.06 else None
        self.mixed = r.choice([0.05, 0.2, 0.4, 0.8])  # of its lines
        self.stretch = r.uniform(0.85, 1.1) if r.random() < 0.15 else 1
        self.thicker = r.choice([0, 0, 0, 0, 0, 1, 1, 2, -1])
        self.kind, self.blur = r.random(), r.uniform(0.4, 0.8)
        self.middle, self.gray = r.uniform(90, 185), r.choice([0, 0, 0, 0, r.uniform(0, 130)])
        self.quality = r.randint(50, 92)
        self.uneven = r.choice([0, 0, 0, r.uniform(0, 40)])  # as worn ribbons and copies are

    def choose_looks(self, count):
        """Whether each word of a line is bold, and whether it is italic."""
        r, usual = self.random, (self.is_bold, self.is_italic)
        if r.random() > self.mixed:
            return [usual] * count
        kind = r.random()
        if kind < 0.4 or count == 1:
            return [r.choice([(True, False)] * 4 + [(False, True)] * 2 + [(True, True), (False, False)])] * count
        marked = r.choice([(True, False)] * 3 + [(False, True)] * 3 + [(True, True)])
        if kind < 0.65:  # a label
            end = r.randint(1, min(count - 1, 5))
            return [marked] * end + [(False, False)] * (count - end)
        if kind < 0.9:  # some words in the middle
            begin = r.randrange(count)
            end = begin + r.randint(1, 4)
            return [marked if begin <= i < end else usual for i in range(count)]
        return [r.choice([usual, marked]) for _ in range(count)]

    def draw_clouds(self, width):
        """How much more ink than elsewhere some words of a line have got."""
        places = np.arange(0, width + 120, 60)
        return np.interp(np.arange(width), places, self.random.gauss(0, 0.7) + np.random.normal(0, 0.7, len(places)))

    def scan(self, ink):
        """What a scanner sees, 0 for black, of a line drawn as it is on paper, 0 to 255 for ink."""
        r = self.random
        middle = self.middle + self.uneven * self.draw_clouds(ink.width)
        points = 255 - np.asarray(ink.filter(ImageFilter.GaussianBlur(self.blur)), np.float32) * (255 - self.gray) / 255
        if self.kind < 0.6:
            points = points * 0.92 + 12 + np.random.normal(0, 4, points.shape)
        elif self.kind < 0.8:
            points = np.where(points > middle + self.gray / 2, 255, 0)
        else:  # copied
            for _ in range(1 if self.kind < 0.9 else 2):
                points += np.random.normal(0, 12, points.shape)
                points = np.clip((points - (middle + self.gray) / 2 - 60) * 3.5 + 128, 0, 255)
                blurred = Image.fromarray(points.astype(np.uint8)).filter(ImageFilter.GaussianBlur(r.uniform(0.6, 1)))
                points = np.asarray(blurred, np.float32)
        image = Image.fromarray(np.clip(points, 0, 255).astype(np.uint8))
        if self.kind < 0.6:
            stored = io.BytesIO()
            image.save(stored, 'JPEG', quality=self.quality)
            image = Image.open(stored)
        return np.array(image)


def prepare(line, words):
    """The words of a line side by side, 0 to 255 for ink, and the steps from begin to end of each. Words are given by
    their left and right ends."""
    scaled, scale = 255 - network.Leptonica.scale(line, HEIGHT), HEIGHT / len(line)
    parts, places, begin = [], [], 0
    for left, right in words:
        first = max(int(left * scale) - 1, 0)
        part = scaled[:, first : min(int(right * scale) + 2, first + LONGEST)]
        part = 255 - part if part.mean() > LIGHT_ON_DARK else part
        steps = -(-part.shape[1] // STEP)
        parts.append(np.pad(part, ((0, 0), (0, steps * STEP - part.shape[1] + GAP))))
        places.append((begin, begin + steps))
        begin += steps + GAP // STEP
    row = np.concatenate(parts, 1)
    black = max(int(np.sort(row, None)[-(row.size // 20) - 1]), 1)
    return np.minimum(row.astype(np.int32) * 255 // black, 255).astype(np.uint8), places


class Drawer:
    LARGER = 3  # lines are drawn so much larger than they are scanned, since small fonts have rounded strokes

    def __init__(self, packages, seed):
        self.random = random.Random(seed)
        np.random.seed(seed)
        self.fonts = list(find_fonts(packages))
        self.texts = texts.Texts('eng', CHARACTERS, ['and'], [], packages, seed)
        self.texts.dictionary = self.texts.words

    def choose_words(self, script):
        r = self.random
        if script:
            often = range(len(script), 0, -1)
            words = [''.join(r.choices(script, often, k=r.randint(1, 11))) for _ in range(r.randint(1, 9))]
            return r.choice([str, str, str.upper, str.title])(' '.join(words)).split(' ')
        text = self.texts.line(False)
        while re.search(r'__|\.\.|--|==|\*\*', text):  # rules and leaders
            text = self.texts.line(False)
        text = r.choice([str, str, str, str.upper, str.title])(text) if r.random() < 0.3 else text
        if r.random() < 0.1:
            text = re.sub('[aeiouncAEOU]', lambda found: found[0].translate(r.choice([ACCENTS, {}, {}, {}])), text)
        words = text.split(' ')
        return words[: r.choice([1, 2, 3, 5, 20, 20, 20])]

    def draw_line(self, page):
        """The line's words as the network sees them, with what each looks like."""
        r, words = self.random, self.choose_words(page.script)
        looks = page.choose_looks(len(words))
        _, face, files = page.other if r.random() < 0.25 else page.body
        larger = r.uniform(1.1, 2) if looks[0] == looks[-1] and r.random() < 0.15 else 1
        size = round(page.points * larger * page.resolution / 72 * self.LARGER)
        fonts = {}
        for look in set(looks):
            if look not in files:
                raise ValueError(look)
            fonts[look] = ImageFont.truetype(r.choice(files[look]), size, layout_engine=ImageFont.Layout.BASIC)
        if page.script and bytes(fonts[looks[0]].getmask(page.script[0])) == bytes(fonts[looks[0]].getmask('\uffff')):
            raise ValueError(page.script)
        blank = fonts[looks[0]].getlength(' ') * r.uniform(0.8, 1.6)
        ends, x = [], size
        for word, look in zip(words, looks):
            ends.append((x, x + fonts[look].getlength(word)))
            x = ends[-1][1] + blank
        if x > 1500 * self.LARGER:
            raise ValueError(words)
        image = Image.new('L', (int(x) + size, 2 * size), 0)
        canvas, base = ImageDraw.Draw(image), 1.4 * size + r.random() * self.LARGER
        for word, look, (left, _) in zip(words, looks, ends):
            canvas.text((left, base), word, 255, fonts[look], 'ls')
        if r.random() < 0.05:
            below = base + size * r.uniform(0.1, 0.2)
            canvas.line([ends[0][0], below, r.choice(ends)[1], below], 255, max(1, size // 20))
        if page.thicker:
            change = ImageFilter.MaxFilter if page.thicker > 0 else ImageFilter.MinFilter
            image = image.filter(change(2 * abs(page.thicker) + 1))
        width = round(image.width / self.LARGER * page.stretch)
        image = image.resize((width, round(image.height / self.LARGER)), Image.Resampling.BOX)
        return self.cut(page.scan(image), np.asarray(image), ends, width / (x + size), words, looks, face)

    def cut(self, line, ink, ends, scale, words, looks, face):
        r, found = self.random, []
        black = ink > 90
        rows = black.any(1).nonzero()[0]
        for (left, right), word, look in zip(ends, words, looks):
            first = max(int(left * scale) - 2, 0)
            columns = black[:, first : int(right * scale) + 3].any(0).nonzero()[0]
            if len(columns):
                found.append((first + columns[0], first + columns[-1] + 1, look))
        if not found or len(rows) < 6:
            raise ValueError(words)
        top, bottom = rows[0], rows[-1] + 1
        if r.random() < 0.15:  # something else reaches in, or a letter was not seen whole
            top = max(top + round(r.uniform(-0.25, 0.1) * (bottom - top)), 0)
            bottom += round(r.uniform(-0.1, 0.25) * (bottom - top))
        row, places = prepare(line[top:bottom], [place[:2] for place in found])
        return row, places, [(*look, face) for *_, look in found]

    def draw_page(self):
        page, lines, failed = Page(self.random, self.fonts), [], 0
        while len(lines) < 14:
            try:
                lines.append(self.draw_line(page))
            except ValueError:
                failed += 1
                if failed > 100:  # its fonts don't have the letters
                    page, lines, failed = Page(self.random, self.fonts), [], 0
        return lines


def draw(path, packages, seed):
    if os.path.exists(path):
        return
    drawer, pages, count = Drawer(packages, seed), [], 0
    while count < WORDS_PER_FILE:
        pages.append(drawer.draw_page())
        count += sum(len(places) for _, places, _ in pages[-1])
    with open(path + '.new', 'wb') as file:
        pickle.dump(pages, file)
    os.rename(path + '.new', path)


def join(pages):
    """Pages as the layers take them: all words side by side; the word of each step, or one more for none; the line of
    each word, and its page."""
    rows, words, lines, owners = [], [], [], []
    for number, page in enumerate(pages):
        for row, places, *_ in page:
            of_steps = np.full(row.shape[1] // STEP, -1)
            for begin, end in places:
                of_steps[begin:end] = len(lines)
                lines.append(len(rows))
                owners.append(number)
            rows.append(row)
            words.append(of_steps)
    words = np.concatenate(words)
    row = torch.from_numpy(np.concatenate(rows, 1).astype(np.float32) / 255)
    words = np.where(words < 0, len(lines), words)
    return row, *(torch.from_numpy(each) for each in (words, np.array(lines), np.array(owners)))


def average(values, groups, count):
    """The mean of the rows of each group."""
    sums = torch.zeros(count, values.shape[1]).index_add(0, groups, values)
    return sums / torch.bincount(groups, minlength=count).clamp(min=1)[:, None]


class Layers(nn.Module):
    def __init__(self):
        super().__init__()
        self.strokes = nn.ModuleList(
            nn.Sequential(nn.Conv2d(before, after, size, stride, padding, bias=False), nn.BatchNorm2d(after), nn.ReLU())
            for before, after, size, stride, padding in (
                (1, 16, 3, 2, 1),
                (16, 32, 3, 2, 1),
                (32, 48, 3, (2, 1), 1),
                (48, 64, (4, 3), 1, (0, 1)),
                (64, 64, (1, 3), 1, (0, 1)),
            )
        )
        self.word = nn.Linear(64, 64)
        self.among = nn.Linear(3 * 64, 64)
        self.look = nn.Linear(64, 5)

    def forward(self, row, words, lines, pages):
        """For each word: how much speaks for bold, for italics, and for each kind of face."""
        steps = row[None, None]
        for layer in self.strokes:
            steps = layer(steps)
        count = len(lines)
        own = torch.relu(self.word(average(steps[0, :, 0].T, words, count + 1)[:count]))
        of_line = average(own, lines, int(lines[-1]) + 1)[lines]
        of_page = average(own, pages, int(pages[-1]) + 1)[pages]
        return self.look(torch.relu(self.among(torch.cat([own, of_line, of_page], 1))))


def get_loss(found, looks):
    of_marks = nn.functional.binary_cross_entropy_with_logits(found[:, :2], looks[:, :2].float())
    return 2 * of_marks + nn.functional.cross_entropy(found[:, 2:], looks[:, 2])


def teach(worker, workers, folder, seconds, rate, meeting, result):
    """One of the processes that train together; the first one writes the result now and then."""
    torch.set_num_threads(1)
    torch.manual_seed(1)
    torch.distributed.init_process_group('gloo', init_method=f'file://{meeting}', rank=worker, world_size=workers)
    layers, order = Layers(), random.Random(worker)
    smooth = copy.deepcopy(layers)  # the mean of the last steps, which each lean to some pages
    weights = list(layers.parameters())
    optimizer = torch.optim.AdamW(weights, lr=rate, weight_decay=0.01)
    begin, losses, stored = time.time(), [], 0
    for part in endless_pages(folder, order):
        looks = torch.tensor([look for page in part for _, _, found in page for look in found], dtype=torch.long)
        loss = get_loss(layers(*join(part)), looks)
        optimizer.zero_grad()
        loss.backward()
        done = network.agree(weights, (time.time() - begin) / seconds, workers)
        nn.utils.clip_grad_norm_(weights, 5)
        slower = max(0.005, 0.5 + 0.5 * np.cos(np.pi * min(done.item(), 1)))
        optimizer.param_groups[0]['lr'] = rate * min(1, (len(losses) + 1) / 100) * slower
        optimizer.step()
        for mean, value in zip(smooth.state_dict().values(), layers.state_dict().values()):
            mean.copy_(mean.lerp(value, 0.01) if mean.is_floating_point() else value)
        losses.append(loss.item())
        if worker == 0 and len(losses) % 200 == 0:
            print(f'{time.time() - begin:.0f} s, step {len(losses)}: {np.mean(losses[-200:]):.4f}', flush=True)
        if worker == 0 and (done >= 1 or time.time() - stored > 60):
            stored = time.time()
            with open(result, 'wb') as file:
                file.write(store(smooth))
        if done >= 1:
            return


def endless_pages(folder, order):
    """Some pages at a time, of which some have few lines."""
    while True:
        found = glob.glob(f'{folder}/*[0-9]')
        pages = [page for path in order.sample(found, min(len(found), 4)) for page in pickle.load(open(path, 'rb'))]
        order.shuffle(pages)
        pages = [page for page in pages if order.random() < 0.3 or not is_all_bold(page)]
        for first in range(0, len(pages) - 11, 12):
            part = [page[: order.choice([1, 3, 6, 14, 14, 14])] for page in pages[first : first + 12]]
            yield [darken(page, order.uniform(0.8, 2.6), order.choice([0, 0.05, 0.1, 0.25])) for page in part]


def is_all_bold(page):
    return all(look[0] for _, _, looks in page for look in looks)


def darken(page, power, uneven):
    """The library makes the grey edges of strokes darker, on some scans more than on others, and worn ones uneven."""
    darkened = []
    for row, places, looks in page:
        row, of_line = row.copy(), power * np.exp(np.random.normal(0, uneven))
        for begin, end in places:
            word = row[:, begin * STEP : end * STEP]
            table = 255 * (1 - (1 - np.arange(256) / 255) ** (of_line * np.exp(np.random.normal(0, uneven))))
            word[:] = np.round(table).astype(np.uint8)[word]
        darkened.append((row, places, looks))
    return darkened


def store(layers):
    """The file that the library reads; LookLayers.cpp has its form."""
    matrices = []
    for cells, evened, _ in layers.strokes:
        scale = evened.weight / torch.sqrt(evened.running_var + evened.eps)
        weights = (cells.weight * scale[:, None, None, None]).permute(0, 2, 3, 1).flatten(1)
        matrices.append((weights, evened.bias - evened.running_mean * scale))
    matrices += [(layer.weight, layer.bias) for layer in (layers.word, layers.among, layers.look)]
    stored = b''
    for weights, constants in matrices:
        weights = weights.detach().numpy()
        scales = (np.maximum(np.abs(weights).max(1), 1e-9) / 127).astype('<f4')
        stored += struct.pack('<ii', *weights.shape) + scales.tobytes()
        stored += constants.detach().numpy().astype('<f4').tobytes()
        stored += np.rint(weights / scales[:, None]).astype(np.int8).tobytes()
    return stored
