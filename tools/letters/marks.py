"""Teaches a network to read what stands small above a line or below it, as the signs of notes do: alone and enlarged.

Whatever else may stand there, as quotation marks and pieces of letters, it leaves to the recogniser."""
import random, time

import numpy as np
import torch
from PIL import Image, ImageDraw

import drawing, network

MORE_LETTERS = '†‡'
OTHER_SIGNS = '“ ” ’ \' " ° ™ ® ª º • - – = ~ ^ ¢ % : ;'.split()
HEIGHT, MARGIN, SIDE = 24, 6, 12  # of a mark on its line, as ShiftedMarks.cpp draws it
LINES, LINES_PER_STEP = 36000, 64


class Marks:
    def __init__(self, packages, seed):
        self.random, self.drawer = random.Random(seed), drawing.Drawer(packages, False, seed)

    def text(self):
        r, kind = self.random, self.random.random()
        if kind < 0.55:
            longest = r.choice([9, 9, 99, 99, 99, 399])
            return str(r.randint(longest // 10, longest))
        if kind < 0.6:
            return f'{r.randint(1, 30)},{r.randint(1, 30)}'
        if kind < 0.74:
            return r.choice(['st', 'nd', 'rd', 'th', 'th'])
        if kind < 0.86:
            return r.choice('abcdefghijkmnprstuvxyz')
        if kind < 0.91:
            return r.choice('ABCDEFGHKLMNPRSTUVWXZ')
        return r.choice(['*', '*', '**', '***', '†', '†', '‡', '‡', '††', '+', '#', '$', '§', '*+', '+#', '*†'])

    def draw_letters(self, text):
        """At a large size, 0 to 1."""
        font = self.drawer.open_font(self.drawer.choose_font(False))
        missing = bytes(font.getmask('\uffff'))
        if any(bytes(font.getmask(letter)) in (missing, b'') for letter in text):
            raise ValueError(text)
        spacing = self.random.choice([0, 0, 0, 3, 6])
        image = Image.new('L', (int(font.getlength(text)) + 80 + 8 * len(text), 160), 0)
        canvas, x = ImageDraw.Draw(image), 40
        for letter in text:
            canvas.text((x, 100), letter, 255, font, 'ls')
            x += font.getlength(letter) + spacing
        return np.asarray(image, np.float32) / 255

    def draw_piece(self):
        """Of a larger letter that fell into pieces, or of something else."""
        r = self.random
        if r.random() < 0.3:
            return self.draw_letters(r.choice(OTHER_SIGNS))
        if r.random() < 0.2:
            return np.pad(self.drawer.draw_no_text().astype(np.float32) / -255 + 1, 40)
        ink = self.draw_letters(r.choice('abcdefghkmnopqrstuvwxyzABCDEFGHKMNOPQRSTUVWXYZ234568903&%'))
        rows, columns = (ink > 0.3).any(1).nonzero()[0], (ink > 0.3).any(0).nonzero()[0]
        middle = r.uniform(0.3, 0.7)
        if r.random() < 0.6:
            cut = int(rows[0] + (rows[-1] - rows[0]) * middle)
            ink[cut:] = 0
        if r.random() < 0.6:
            cut = int(columns[0] + (columns[-1] - columns[0]) * middle)
            ink[:, slice(cut, None) if r.random() < 0.5 else slice(cut)] = 0
        return ink

    def line(self):
        """A mark as the recogniser is given it, with its text; nothing for what is none."""
        r, text = self.random, self.text() if self.random.random() < 0.8 else ''
        ink = self.draw_letters(text) if text else self.draw_piece()
        height = r.uniform(7, 14) if r.random() < 0.5 else r.uniform(12, 30)
        return self.enlarge(ink, height, not text), text

    def enlarge(self, ink, height, may_be_dirt=False):
        """What was scanned so high, as the recogniser is given it."""
        r, rows = self.random, (ink > 0.3).any(1).nonzero()[0]
        if len(rows) < 3:
            raise ValueError(height)
        mark, _ = self.drawer.scan(ink, height / (rows[-1] + 1 - rows[0]), r.choice([1, 1, r.uniform(0.85, 1.15)]))
        black = mark < 128
        if not black.any():
            raise ValueError(height)
        rows, columns = black.any(1).nonzero()[0], black.any(0).nonzero()[0]
        top, bottom, left, right = rows[0], rows[-1], columns[0], columns[-1]
        shift = lambda: r.choice([0, 0, 0, 0, 1])
        mark = mark[max(top - shift(), 0) : bottom + 1 + shift(), max(left - shift(), 0) : right + 1 + shift()]
        width = max(1, round(mark.shape[1] * HEIGHT / mark.shape[0]))
        if width > 4 * HEIGHT or (not may_be_dirt and mark.shape[0] > 1.3 * height + 2):  # dirt beside it
            raise ValueError(height)
        mark = np.asarray(Image.fromarray(mark).resize((width, HEIGHT), Image.BILINEAR))
        return np.pad(mark, ((MARGIN, MARGIN), (SIDE, SIDE)), constant_values=255)


def draw(kind, packages, seed, count):
    marks, lines = kind(packages, seed), []
    while len(lines) < count:
        try:
            line, text = marks.line()
        except ValueError:
            continue
        lines.append((network.prepare(line, HEIGHT + 2 * MARGIN), text))
    return lines


def gather(lines):
    """Marks of about one length as one array; with the steps that each has."""
    width = max(line.shape[1] for line, _ in lines)
    gathered = torch.ones(len(lines), len(lines[0][0]), width + -width % 3)
    for i, (line, _) in enumerate(lines):
        gathered[i, :, : line.shape[1]] = torch.from_numpy(line)
    return gathered, [line.shape[1] // 3 for line, _ in lines]


def teach(model, lines, seconds, rate):
    """The layers of the model's network, trained for marks."""
    torch.set_num_threads(1)
    codes, layers = model.codes.codes, model.network.make_layers()
    lines = [(line, [codes[letter] for letter in text]) for line, text in lines]
    lines.sort(key=lambda line: line[0].shape[1])
    steps = [lines[begin : begin + LINES_PER_STEP] for begin in range(0, len(lines), LINES_PER_STEP)]
    optimizer, order = torch.optim.Adam(layers.parameters(), lr=rate), random.Random(1)
    begin, losses, done = time.time(), [], 0
    while done < 1:
        order.shuffle(steps)
        for step in steps:
            done = (time.time() - begin) / seconds
            optimizer.param_groups[0]['lr'] = rate * max(0.02, 0.5 + 0.5 * np.cos(np.pi * min(done, 1)))
            gathered, lengths = gather(step)
            loss = torch.nn.functional.ctc_loss(
                layers(gathered).log_softmax(2),
                torch.tensor([code for _, text in step for code in text]),
                torch.tensor(lengths),
                torch.tensor([len(text) for _, text in step]),
                blank=model.network.nothing,
                zero_infinity=True,
            )
            optimizer.zero_grad()
            loss.backward()
            torch.nn.utils.clip_grad_norm_(layers.parameters(), 5)
            optimizer.step()
            losses.append(loss.item())
            if done >= 1:
                break
            if len(losses) % 100 == 0:
                print(f'{time.time() - begin:.0f} s, step {len(losses)}: {np.mean(losses[-100:]):.4f}', flush=True)
    return layers
