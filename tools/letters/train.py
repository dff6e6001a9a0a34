#!/usr/bin/env python3
"""Trains the letters of a model further, on drawn lines of rough print.

    tools/letters/train eng [lines=60000] [minutes=60] [workers=4] [rate=0.001]

Then, or at once with minutes=0, it learns letters that it doesn't know (further.py), which takes some minutes; so do
models without texts in texts.py. "marks" is a network of its own for what stands small above a line or below it
(marks.py), "signs" one that tells small pictures from letters (signs.py), "looks" one that tells bold letters, italic
ones and kinds of faces (looks.py).

The result goes to engine/Recognition/Networks, and back into training when it is run again. What was drawn stays in
build/letters; delete it after a change to texts.py or drawing.py."""
import glob, os, pickle, random, re, struct, subprocess, sys, time, zlib
from concurrent.futures import ProcessPoolExecutor

import numpy as np
import torch
import torch.distributed, torch.multiprocessing

import drawing, further, looks, marks, network, signs, texts

ROOT = os.path.dirname(os.path.dirname(os.path.dirname(os.path.abspath(__file__))))
MODELS, FOLDER = '/usr/share/tesseract-ocr/5/tessdata', f'{ROOT}/build/letters'
NETWORK, WORDS, LETTERS, CODES = 17, 19, 21, 22  # parts of a model
DICTIONARIES = (18, WORDS, 20)
CHANGES = 32  # added to the kind of a part: what makes it of the model's own
LINES_PER_FILE, LINES_PER_STEP = 600, 32
NO_TEXT = 0.05  # of the lines
OLD_PRINT = {'Fraktur': 1, 'deu': 0.4}  # of the lines; for other models, a tenth
MORE_LETTERS = {'deu': '§–éæÆœ²'}  # that the model's own network doesn't know
WORST = 3  # the loss that one line may have: some can't be read by anybody


class Model:
    """A model's network and letters. What was trained before from this very network takes its place."""

    def __init__(self, name, further_letters=''):
        self.parts = network.read_parts(open(f'{MODELS}/{name}.traineddata', 'rb').read())
        self.name, self.result = name, f'{ROOT}/engine/Recognition/Networks/{name}'
        self.original, more = network.Network(self.parts[NETWORK]), MORE_LETTERS.get(name, '')
        self.known = self.original.count_results() + len(more)
        self.letters = network.add_letters(
            more + further_letters, self.original.count_results(), self.parts[LETTERS], self.parts[CODES]
        )
        self.codes = network.Codes(*self.letters)
        self.checksum = struct.pack('<I', zlib.crc32(self.parts[NETWORK]))
        trained = open(self.result, 'rb').read() if os.path.exists(self.result) else b''
        own = network.read_parts(trained[4:]) if trained.startswith(self.checksum) else {}
        self.was_trained = NETWORK in own
        self.network = network.Network(own.get(NETWORK, self.parts[NETWORK]))
        self.network.set_results(self.known)  # without letters that it learned further
        self.network.set_results(self.known + len(further_letters))

    def unpack_dictionary(self):
        for kind in (WORDS, LETTERS):
            with open(f'{FOLDER}/{self.name}.{kind}', 'wb') as file:
                file.write(self.parts[kind])
        subprocess.run(
            [
                'dawg2wordlist',
                f'{FOLDER}/{self.name}.{LETTERS}',
                f'{FOLDER}/{self.name}.{WORDS}',
                f'{FOLDER}/{self.name}.words',
            ],
            check=True,
            capture_output=True,
        )

    def read_dictionary(self):
        with open(f'{FOLDER}/{self.name}.words', encoding='utf8') as file:
            return file.read().split('\n')[:-1]

    def store(self, layers):
        """Behind the checksum of the network whose place it takes; as a model that has only what is new."""
        letters, codes = self.letters
        with open(self.result, 'wb') as file:
            parts = {NETWORK: self.network.store(layers), LETTERS: letters, CODES: codes}
            file.write(self.checksum + network.join_parts(parts))

    def store_further(self, codes, weights):
        """The same for further letters; of a network that else is the model's own, only what is different."""
        parts = dict(zip((LETTERS, CODES), self.letters)) | {NETWORK: self.network.store_more(codes, weights)}
        if not self.was_trained:
            parts = {kind + CHANGES: network.find_changes(self.parts[kind], part) for kind, part in parts.items()}
        with open(self.result, 'wb') as file:
            file.write(self.checksum + network.join_parts(parts))


def gather(lines):
    """Lines of about one length as one array; with the steps that each has."""
    width = max(line.shape[1] for line, *_ in lines)
    gathered = torch.ones(len(lines), len(lines[0][0]), width + -width % 120)
    for i, (line, *_) in enumerate(lines):
        gathered[i, :, : line.shape[1]] = torch.from_numpy(line.astype(np.float32) / 127)
    return gathered, [line.shape[1] // 3 for line, *_ in lines]


def draw(name, number):
    """A file of lines, their codes, and the path of the model's own network through those that it reads."""
    path = f'{FOLDER}/{name}/{number}'
    if os.path.exists(path):
        return
    torch.set_num_threads(1)
    model, lines = Model(name), []
    letters = set(model.codes.codes)
    latin = Model('lat').read_dictionary() if name == 'deu' else []
    source = texts.Texts(name, letters, model.read_dictionary(), latin, f'{FOLDER}/packages', number)
    drawer = drawing.Drawer(f'{FOLDER}/packages', name == 'Fraktur', number)
    while len(lines) < LINES_PER_FILE:
        is_old = drawer.random.random() < OLD_PRINT.get(name, 0.1)
        text = source.line(is_old) if drawer.random.random() > NO_TEXT else ''
        try:
            line = network.prepare(drawer.draw(text, is_old) if text else drawer.draw_no_text(), model.original.height)
        except ValueError:
            continue
        if len(text) * 2 < line.shape[1] // 3 and line.shape[1] < 2200:
            letters_only = re.sub(' ?_{3,} ?', ' ', text).strip()  # lines to write on are found by other means
            codes = [model.codes.codes[letter if letter in letters else 's'] for letter in letters_only]
            lines.append([np.round(line * 127).astype(np.int8), codes, None])
    lines.sort(key=lambda line: line[0].shape[1])
    layers = model.original.make_layers()
    for begin in range(0, len(lines), LINES_PER_STEP):
        part = lines[begin : begin + LINES_PER_STEP]
        gathered, steps = gather(part)
        with torch.no_grad():
            paths = layers(gathered).argmax(2)
        for i, line in enumerate(part):
            found = paths[: steps[i], i].tolist()
            if model.codes.read(found, model.original.nothing) == ''.join(
                model.codes.letters[code] for code in line[1]
            ):
                line[2] = found
    with open(path + '.new', 'wb') as file:
        pickle.dump(lines, file)
    os.rename(path + '.new', path)


def endless_lines(name, seed):
    """Parts of files in random order, each with lines of about one length."""
    order = random.Random(seed)
    while True:
        files = glob.glob(f'{FOLDER}/{name}/*[0-9]')
        order.shuffle(files)
        for begin in range(0, len(files), 2):
            lines = [line for path in files[begin : begin + 2] for line in pickle.load(open(path, 'rb'))]
            lines.sort(key=lambda line: line[0].shape[1] + order.randint(-80, 80))
            parts = [lines[i : i + LINES_PER_STEP] for i in range(0, len(lines), LINES_PER_STEP)]
            order.shuffle(parts)
            yield from parts


def get_loss(layers, lines, nothing):
    gathered, steps = gather(lines)
    found = layers(gathered).log_softmax(2)
    codes = torch.tensor([code for _, text, _ in lines for code in text])
    loss = torch.nn.functional.ctc_loss(
        found,
        codes,
        torch.tensor(steps),
        torch.tensor([len(text) for _, text, _ in lines]),
        blank=nothing,
        reduction='none',
        zero_infinity=True,
    ) / torch.tensor(steps)
    # Letters stay where the model's own network sees them, else their places on the page would drift.
    drift = sum(
        torch.nn.functional.nll_loss(found[: len(path), i], torch.tensor(path))
        for i, (_, _, path) in enumerate(lines)
        if path
    )
    return 10 * loss.clamp(max=WORST).mean() + 0.3 * drift / len(lines)


def train(worker, name, workers, seconds, rate, meeting):
    torch.set_num_threads(1)
    torch.distributed.init_process_group('gloo', init_method=f'file://{meeting}', rank=worker, world_size=workers)
    model = Model(name)
    layers = model.network.make_layers()
    weights = list(layers.parameters())
    before = [weight.detach().clone() for weight in weights]
    optimizer = torch.optim.Adam(weights, lr=rate, betas=(0.9, 0.99))
    begin, losses = time.time(), []
    for step, lines in enumerate(endless_lines(name, worker)):
        loss = get_loss(layers, lines, model.network.nothing)
        optimizer.zero_grad()
        loss.backward()
        torch.nn.utils.clip_grad_norm_(weights, 5)
        done = network.agree(weights, (time.time() - begin) / seconds, workers)
        slower = max(0.02, 0.5 + 0.5 * np.cos(np.pi * min(done.item(), 1)))
        optimizer.param_groups[0]['lr'] = rate * min(1, 0.02 + step / 50) * slower
        optimizer.step()
        losses.append(loss.item())
        if worker == 0 and (step % 100 == 99 or done >= 1):
            print(f'{time.time() - begin:.0f} s, step {step + 1}: {np.mean(losses[-100:]):.3f}', flush=True)
            if done >= 1:  # real papers are read best between the networks before and after
                with torch.no_grad():
                    for weight, old in zip(weights, before):
                        weight.lerp_(old, 0.4)
            model.store(layers)
        if done >= 1:
            return


def teach_further(name):
    words, model = Model('eng'), Model(name, further.get_letters(name, Model(name).codes.codes))
    words.unpack_dictionary()
    lines = further.draw(f'{FOLDER}/further', f'{FOLDER}/packages', words.read_dictionary())
    model.store_further(*further.teach(model, lines, gather))


def teach_marks(name, minutes, workers, rate):
    model, part = Model('eng', marks.MORE_LETTERS), marks.LINES // workers
    path = f'{ROOT}/engine/Recognition/Networks/{name}'
    if os.path.exists(path):
        model.network = network.Network(network.read_parts(open(path, 'rb').read())[NETWORK])
    with ProcessPoolExecutor(workers) as drawers:
        kinds = [marks.Marks if name == 'marks' else signs.Signs] * workers
        parts = drawers.map(marks.draw, kinds, [f'{FOLDER}/packages'] * workers, range(workers), [part] * workers)
        lines = [line for part in parts for line in part]
    layers = marks.teach(model, lines, minutes * 60, rate)
    parts = {kind: part for kind, part in model.parts.items() if kind not in DICTIONARIES}
    parts |= {NETWORK: model.network.store(layers), LETTERS: model.letters[0], CODES: model.letters[1]}
    with open(path, 'wb') as file:
        file.write(network.join_parts(parts))


def teach_looks(name, lines, minutes, workers, rate):
    folder, files = f'{FOLDER}/{name}', range(int(lines) // LINES_PER_FILE)
    os.makedirs(folder, exist_ok=True)
    with ProcessPoolExecutor(workers) as drawers:
        list(drawers.map(looks.draw, [f'{folder}/{i}' for i in files], [f'{FOLDER}/packages'] * len(files), files))
    result, meeting = f'{ROOT}/engine/Recognition/Networks/{name}', begin_meeting(folder)
    torch.multiprocessing.spawn(looks.teach, (workers, folder, minutes * 60, rate, meeting, result), nprocs=workers)


def begin_meeting(folder):
    """Where the processes that train together find each other."""
    meeting = f'{folder}/meeting'
    if os.path.exists(meeting):
        os.remove(meeting)
    return meeting


if __name__ == '__main__':
    name = sys.argv[1]
    chosen = {'lines': 60000, 'minutes': 60, 'workers': 4, 'rate': 0.001} | {
        key: float(value) for key, value in (each.split('=') for each in sys.argv[2:])
    }
    workers = int(chosen['workers'])
    if name in ('marks', 'signs'):
        sys.exit(teach_marks(name, chosen['minutes'], workers, chosen['rate']))
    if name == 'looks':
        sys.exit(teach_looks(name, chosen['lines'], chosen['minutes'], workers, 4 * chosen['rate']))  # from nothing
    if name not in texts.RUNNING_TEXT or not chosen['minutes']:
        sys.exit(teach_further(name))
    os.makedirs(f'{FOLDER}/{name}', exist_ok=True)
    for each in {name, 'lat'} if name == 'deu' else {name}:
        Model(each).unpack_dictionary()
    with ProcessPoolExecutor(workers) as drawers:
        list(drawers.map(draw, [name] * 10**6, range(1, int(chosen['lines']) // LINES_PER_FILE + 1)))
    meeting = begin_meeting(f'{FOLDER}/{name}')
    torch.multiprocessing.spawn(train, (name, workers, chosen['minutes'] * 60, chosen['rate'], meeting), nprocs=workers)
    teach_further(name)
