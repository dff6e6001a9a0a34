"""The recogniser's network of a model's letters: read from the model, trained in batches, written back.

A stored network is a tree of layers: kind, sizes and flags, then what the kind has. Only matrices matter here. Each is

    uint8     flags: 1 for small integers, to be scaled row by row, and 128
    int32[2]  rows and columns; the last column is added to what the others give
    int8      0
    int8[]    the matrix
    int32     rows
    double[]  by how much to multiply each row

The file ends with the layers' description, as "[1,36,0,1Ct3,3,16Mp3,3Lfys48Lfx96Lrx96Lfx192O1c1]", and seven numbers."""
import ctypes, struct

import numpy as np
import torch, torch.distributed

INTEGERS = 129


def read_parts(model):
    """What a model's file has, by kind: the number of kinds, where the part of each begins or -1, and the parts."""
    (count,) = struct.unpack_from('<i', model)
    places = list(struct.unpack_from(f'<{count}q', model, 4)) + [len(model)]
    return {
        kind: model[place : min(each for each in places[kind + 1 :] if each > 0)]
        for kind, place in enumerate(places[:-1])
        if place > 0
    }


def join_parts(parts):
    count = max(parts) + 1
    places, place = [-1] * count, 4 + 8 * count
    for kind in sorted(parts):
        places[kind], place = place, place + len(parts[kind])
    return struct.pack(f'<i{count}q', count, *places) + b''.join(parts[kind] for kind in sorted(parts))


def find_changes(old, new):
    """What makes one part of another: how many bytes to keep, how many to leave out, and others, again and again."""
    changes, i, j = b'', 0, 0
    while i < len(old) or j < len(new):
        same = next((k for k, (a, b) in enumerate(zip(old[i:], new[j:])) if a != b), min(len(old) - i, len(new) - j))
        i, j, least = i + same, j + same, 24
        places = ((left, new.find(old[i + left : i + left + least], j)) for left in range(len(old) - i - least))
        left, end = next((place for place in places if place[1] >= 0), (len(old) - i, len(new)))
        changes += struct.pack('<3I', same, left, end - j) + new[j:end]
        i, j = i + left, end
    return changes


class Leptonica:
    """Scales lines as the recogniser does."""

    library = ctypes.CDLL('liblept.so.5')
    pix, number = ctypes.c_void_p, ctypes.c_int
    for name, result, arguments in (
        ('pixCreate', pix, [number] * 3),
        ('pixScale', pix, [pix, ctypes.c_float, ctypes.c_float]),
        ('pixGetData', ctypes.POINTER(ctypes.c_uint32), [pix]),
        ('pixGetWidth', number, [pix]),
        ('pixGetHeight', number, [pix]),
        ('pixGetWpl', number, [pix]),
        ('pixDestroy', None, [ctypes.POINTER(pix)]),
    ):
        function = getattr(library, name)
        function.restype, function.argtypes = result, arguments

    @classmethod
    def words(cls, image):
        shape = cls.library.pixGetHeight(image), cls.library.pixGetWpl(image)
        return np.ctypeslib.as_array(cls.library.pixGetData(image), shape)

    @classmethod
    def scale(cls, line, height):
        image = cls.library.pixCreate(line.shape[1], line.shape[0], 8)
        words = cls.words(image)
        words[:] = np.pad(line, ((0, 0), (0, words.shape[1] * 4 - line.shape[1]))).view(np.uint32).byteswap()
        factor = height / line.shape[0]
        scaled = cls.library.pixScale(image, factor, factor)
        result = cls.words(scaled).byteswap().view(np.uint8)[:height, : cls.library.pixGetWidth(scaled)].copy()
        for each in (image, scaled):
            cls.library.pixDestroy(ctypes.byref(ctypes.c_void_p(each)))
        return np.pad(result, ((0, height - len(result)), (0, 0)), mode='edge')


def prepare(line, height):
    """Evens the contrast by the line's middle row, as the recogniser does: -1 to 1."""
    line = Leptonica.scale(line, height)
    row = line[height // 2].astype(int)
    last, here, next = row[:-2], row[1:-1], row[2:]
    dark = np.sort(here[(here < last) & (here <= next) | (here <= last) & (here < next)])
    light = np.sort(here[(here > last) & (here >= next) | (here >= last) & (here > next)])
    black = dark[len(dark) // 4] if len(dark) else 0
    white = light[min(len(light) - 1, len(light) * 3 // 4)] if len(light) else 255
    return np.clip((line.astype(np.float32) - black) / max((white - black) / 2, 1) - 1, -1, 1)


def add_letters(more, code, letters, codes):
    """Two parts of a model with further letters, behind the others; the first of them has that code."""
    lines, (count,) = letters.decode().rstrip('\n').split('\n')[1:], struct.unpack_from('<i', codes)
    codes = struct.pack('<i', count + len(more)) + codes[4:]
    for code, letter in enumerate(more, code):
        kind = 3 if letter.islower() else 5 if letter.isupper() else 10
        script, direction = ('Latin', 0) if letter.isalpha() else ('Common', 10)
        lines.append(f'{letter} {kind} 0,255,0,255,0,0,0,0,0,0 {script} {len(lines)} {direction} {len(lines)} {letter}')
        codes += struct.pack('<Bii', 1, 1, code)
    return '\n'.join([str(len(lines)), *lines, '']).encode(), codes


class Codes:
    """The numbers that the network has for letters."""

    def __init__(self, letters, codes):
        names = [line.split(' ')[0] for line in letters.decode().split('\n')[1:] if line]
        names[0] = ' '
        self.codes, self.letters, place = {}, {}, 4
        for name in names:
            (length,) = struct.unpack_from('<i', codes, place + 1)
            code = struct.unpack_from(f'<{length}i', codes, place + 5)
            place += 5 + 4 * length
            if len(name) == 1 and length == 1 and name not in 'ﬀﬆﬅﬄ':
                self.codes.setdefault(name, code[0])
                self.letters[code[0]] = name

    def read(self, path, nothing):
        """The text of a path through the letters, one for each step."""
        steps = [code for code, last in zip(path, [nothing] + path) if code != last and code != nothing]
        return ''.join(self.letters.get(code, '?') for code in steps)


class Layers(torch.nn.Module):
    def __init__(self, outputs, strokes, columns, first, second, third):
        super().__init__()
        self.strokes = torch.nn.Conv2d(1, strokes, 3, padding=1)
        self.columns = torch.nn.LSTM(strokes, columns)
        self.lines = torch.nn.ModuleList(
            [torch.nn.LSTM(columns, first), torch.nn.LSTM(first, second), torch.nn.LSTM(second, third)]
        )
        self.letters = torch.nn.Linear(third, outputs)

    def forward(self, lines):
        """From lines, rows and columns to steps, lines and letters."""
        with torch.backends.mkldnn.flags(enabled=False):  # slower here
            cells = torch.tanh(torch.nn.functional.max_pool2d(self.strokes(lines[:, None]), 3))
        count, size, height, steps = cells.shape
        cells = self.columns(cells.permute(2, 0, 3, 1).reshape(height, count * steps, size))[0][-1]
        cells = self.lines[0](cells.view(count, steps, -1).transpose(0, 1))[0]
        cells = self.lines[1](cells.flip(0))[0].flip(0)
        return self.letters(self.lines[2](cells)[0])


class Network:
    """A stored network: the parts between its matrices, and these."""

    def __init__(self, stored):
        self.stored, self.place, self.begin, self.parts, self.matrices, self.sizes = stored, 0, 0, [], [], []
        self.stored_matrices = []
        self.read_layer()
        length = self.number()
        self.height = int(self.take(length).decode().split(',')[1])
        (self.nothing,) = struct.unpack_from('<i', stored, self.place + 12)  # the code between letters

    def take(self, count):
        self.place += count
        return self.stored[self.place - count : self.place]

    def number(self):
        return struct.unpack('<i', self.take(4))[0]

    def read_matrix(self):
        self.parts.append(self.stored[self.begin : self.place])
        begin = self.place
        kind, rows, columns, _ = struct.unpack('<Biib', self.take(10))
        if kind & INTEGERS != INTEGERS:
            raise ValueError('not a quick model')
        matrix = np.frombuffer(self.take(rows * columns), np.int8).reshape(rows, columns)
        self.matrices.append(matrix * np.frombuffer(self.take(8 * self.number()))[:rows, None])
        self.stored_matrices.append(self.stored[begin : self.place])
        self.begin = self.place

    def read_layer(self):
        self.take(1)
        kind = self.take(self.number()).decode()
        self.take(2)
        flags = self.number()
        self.sizes.append((len(self.parts), self.place - self.begin))
        self.take(12)
        self.take(self.number())
        if kind in ('Convolve', 'Maxpool', 'Input'):
            self.take(20 if kind == 'Input' else 8)
        elif kind in ('LSTM', 'SummLSTM'):
            self.number()
            for _ in range(4):
                self.read_matrix()
        elif kind in ('Series', 'RTLReversed', 'XYTranspose'):
            for _ in range(self.number()):
                self.read_layer()
            if flags & 64:
                self.take(4 * self.number())
        else:
            self.read_matrix()

    def count_results(self):
        """One for each letter, and what stands between them."""
        return len(self.matrices[-1])

    def set_results(self, count):
        """Without the last ones, or with more for letters that it has yet to learn."""
        known, cells = self.matrices[-1].shape
        for part, place in self.sizes:
            _, results, weights = struct.unpack_from('<3i', self.parts[part], place)
            if results == known:
                changed = bytearray(self.parts[part])
                struct.pack_into('<2i', changed, place + 4, count, weights + (count - known) * cells)
                self.parts[part] = bytes(changed)
        unlikely = self.matrices[-1].mean(0, keepdims=True)  # as letters are on the average
        self.matrices[-1] = np.concatenate([self.matrices[-1][:count], np.repeat(unlikely, max(count - known, 0), 0)])

    def store_more(self, codes, weights):
        """The network as it was, with these for the results of some codes, among them all that were added."""
        *matrices, last = self.stored_matrices
        stored, cells = struct.unpack_from('<ii', last, 1)
        results, end = self.count_results(), 10 + stored * cells
        matrix, scales = np.zeros((results, cells), np.int8), np.zeros(results)
        kept = min(stored, results)
        matrix[:kept] = np.frombuffer(last[10:end], np.int8).reshape(stored, cells)[:kept]
        scales[:kept] = np.frombuffer(last[end + 4 :])[:kept]
        scales[codes] = np.maximum(np.abs(weights).max(1), 1e-9) / 127
        matrix[codes] = np.rint(weights / scales[codes, None])
        head, count = struct.pack('<Biib', INTEGERS, results, cells, 0), struct.pack('<i', results)
        last = head + matrix.tobytes() + count + scales.tobytes()
        return b''.join(map(bytes.__add__, self.parts, [*matrices, last])) + self.stored[self.begin :]

    def make_layers(self):
        sizes = [len(matrix) for matrix in self.matrices]
        layers = Layers(sizes[17], sizes[0], sizes[1], sizes[5], sizes[9], sizes[13])
        matrices = iter(torch.tensor(matrix, dtype=torch.float32) for matrix in self.matrices)
        with torch.no_grad():
            strokes = next(matrices)
            layers.strokes.weight.copy_(strokes[:, :-1].view(-1, 3, 3).transpose(1, 2)[:, None])
            layers.strokes.bias.copy_(strokes[:, -1])
            for layer in (layers.columns, *layers.lines):
                content, entry, keep, exit = (next(matrices) for _ in range(4))
                gates = torch.cat([entry, keep, content, exit])
                layer.weight_ih_l0.copy_(gates[:, : layer.input_size])
                layer.weight_hh_l0.copy_(gates[:, layer.input_size : -1])
                layer.bias_ih_l0.copy_(gates[:, -1])
                layer.bias_hh_l0.zero_()
            letters = next(matrices)
            layers.letters.weight.copy_(letters[:, :-1])
            layers.letters.bias.copy_(letters[:, -1])
        return layers

    def store(self, layers):
        matrices = [(layers.strokes.weight[:, 0].transpose(1, 2).reshape(-1, 9), layers.strokes.bias)]
        for layer in (layers.columns, *layers.lines):
            gates = zip(
                layer.weight_ih_l0.chunk(4), layer.weight_hh_l0.chunk(4), (layer.bias_ih_l0 + layer.bias_hh_l0).chunk(4)
            )
            entry, keep, content, exit = gates
            matrices += [content, entry, keep, exit]
        matrices.append((layers.letters.weight, layers.letters.bias))
        stored = b''
        for before, parts in zip(self.parts, matrices):
            matrix = (
                torch.cat([part if part.dim() > 1 else part[:, None] for part in parts], 1).detach().double().numpy()
            )
            scales = np.maximum(np.abs(matrix).max(1), 1e-9) / 127
            stored += before + struct.pack('<Biib', INTEGERS, *matrix.shape, 0)
            stored += np.rint(matrix / scales[:, None]).astype(np.int8).tobytes()
            stored += struct.pack('<i', len(scales)) + scales.tobytes()
        return stored + self.stored[self.begin :]


def agree(weights, done, workers):
    """Gives all processes that train together the mean of the changes that each found, and how much the first has done,
    from 0 to 1."""
    done = torch.tensor([done])
    torch.distributed.broadcast(done, 0)
    changes = torch.cat([weight.grad.flatten() for weight in weights])
    torch.distributed.all_reduce(changes)
    for weight, change in zip(weights, (changes / workers).split([weight.numel() for weight in weights])):
        weight.grad.copy_(change.view_as(weight))
    return done
