"""Teaches a model letters that it doesn't know, as "@" and "%" are to many, on drawn lines.

All else of its network stays as it is, so whatever it knew is read as before, and only what is new has to be stored."""
import os, pickle, random, re

import torch

import drawing, network

LETTERS = '#%&*+<=>@[]{}Qq§°©≥≤±×µ½₹†‡'
BADLY_KNOWN = {'eng': '¥é'}  # it learns them again
ACCENTS = {  # of names and loanwords; an "i" with one looks like a blurred "i"
    'a': 'äáàå',
    'c': 'ç',
    'e': 'éèêë',
    'n': 'ñ',
    'o': 'öóôø',
    'u': 'üú',
    'A': 'ÄÅ',
    'E': 'É',
    'O': 'ÖØ',
    'U': 'Ü',
}
OWN_LETTERS = {'eng': 'ß' + ''.join(ACCENTS.values()).replace('é', ''), 'fin': 'åÅ', 'por': 'ª', 'spa': 'üºª'}
UNWANTED = {'por': '°', 'spa': '°'}  # looks like "º" there
LINES, LINES_PER_STEP = 16000, 32
ROUNDS, RATE = 6, 0.05
RARITY = 1.5  # texts have them less often than the drawn lines, by this power of e


def get_letters(name, known):
    return ''.join(
        letter
        for letter in LETTERS + OWN_LETTERS.get(name, '')
        if letter not in known and letter not in UNWANTED.get(name, '')
    )


class Texts:
    """Words and numbers of any language, with these letters where texts have them."""

    def __init__(self, words, seed):
        self.random = r = random.Random(seed)
        self.words = [word for word in words if re.fullmatch('[A-Za-z]{1,12}', word)]
        self.with_q = [word for word in self.words if 'q' in word.lower()]
        word, number = self.word, self.number
        either = lambda: r.choice([word, number])()
        small = lambda: r.choice(['%d', '%d', '0.%02d', '%d%%', '%d)']) % r.randint(0, 99)
        self.marks = [
            lambda: f'{word().lower()}{r.choice(["", "." + word().lower(), r.randint(1, 99)])}@{word().lower()}.'
            + r.choice(['com', 'org', 'net', 'es', 'pl', 'eu', 'pt', 'cz', 'hu', 'fi', 'se', 'dk']),
            lambda: r.choice([f'{word().title()} & {word().title()}', '&'.join(r.sample('ABCDHMPRST', 2))]),
            lambda: number() + r.choice(['%', ' %', '°', ' °C', 'º', '.º', 'ª', '.ª']),
            lambda: r.choice(['#', '# ', '§', '§ ', 'N° ', 'Nº ', 'n° ', 'nº ', '© ']) + number(),
            lambda: r.choice(['© ', '* ', '*', '# ', '> ', '{', '[']) + word(),
            lambda: word() + r.choice(['*', '}', '},', ']', ']:']),
            lambda: r.choice(['{%s}', '<%s>', '[%s]', '+%s', '%s*']) % either(),
            lambda: either() + r.choice([' + ', '+', '=', ' = ']) + either(),
            lambda: r.choice([str.lower, str.upper, str.title])(r.choice(self.with_q)),
            lambda: r.choice(['', '(', 'p ', word() + ' ']) + r.choice('≥≤') + r.choice(['', ' ']) + small(),
            lambda: r.choice(['', '(', 'p ', word() + ' ']) + r.choice('≥≤') + r.choice(['', ' ']) + small(),
            lambda: r.choice(['', small(), small() + ' ']) + r.choice('±±×') + r.choice(['', ' ']) + small(),
            lambda: r.choice(['', '(', small() + ' ']) + 'µ' + r.choice(['g', 'g/kg', 'g/l', 'g/m', 'm', 'l', 'L', 's']),
            lambda: r.choice(['', str(r.randint(1, 12)), f'{r.randint(1, 12)} ']) + '½' + r.choice(' "'),
            lambda: r.choice(['₹', '₹ ', '(₹) ']) + number(),
            lambda: r.choice([word().title() + r.choice('†‡'), r.choice('†‡') + word().title()]),
            *[lambda: self.add_accent(word())] * 8,
            *[lambda: self.add_accent(word().title())] * 4,
            lambda: re.sub('ss|s$', 'ß', word().lower(), count=1),
            lambda: re.sub('(?<=[aeiou])[a-z]', 'ß', word(), count=1),
        ]
        self.alike = [  # to some of these
            lambda: r.choice('2 s z x p t f $ E F ( |'.split()) + r.choice(['', ' ']) + small(),
            lambda: small() + r.choice(['x', ' x ', '/', ' / ']) + small(),
            lambda: small() + ' ' + r.choice(['mg', 'ug', 'pg', 'kg', 'ml', 'mm', 'um', 'mg/kg']),
            lambda: r.choice(['%', '¥', '¥', '%' + word().title(), '% ' + word().title()]),
            lambda: r.choice('$£€¥¥') + r.choice(['', ' ']) + number(),
            lambda: word().title() + r.choice(['*', '+', '#', '$', '*+', '+#']),
        ]

    def word(self):
        return self.random.choice(self.words)

    def add_accent(self, word):
        places = [place for place, letter in enumerate(word) if letter in ACCENTS]
        place = self.random.choice(places or [0])
        return word[:place] + self.random.choice(ACCENTS.get(word[place], word[place])) + word[place + 1 :]

    def number(self):
        r = self.random
        return r.choice(['%d', '%d', '%d,%02d', '%d.%02d', '%02d.%02d.2024', '%d:%02d']).replace(
            '%d', str(r.randint(0, 10 ** r.randint(1, 4))), 1
        ).replace('%02d', '%02d' % r.randint(0, 59))

    def line(self):
        r = self.random
        share = r.choice([0, 0.4, 0.4])
        text = ''
        for _ in range(r.randint(1, 7)):
            others = [self.word] * 6 + [self.number] + self.alike
            text += r.choice(self.marks if r.random() < share else others)()
            text += r.choice([' '] * 20 + [', ', ': ', '. ', ' - ', '/', ' ('])
        return (text.upper() if r.random() < 0.12 and 'µ' not in text else text)[:60].strip()


def draw(folder, packages, words):
    """Lines with their texts, the same for all models."""
    path, texts, drawer, lines = f'{folder}/lines', Texts(words, 1), drawing.Drawer(packages, False, 1), []
    if not os.path.exists(path):
        os.makedirs(folder, exist_ok=True)
        while len(lines) < LINES:
            text = texts.line()
            try:
                line = drawer.draw(text, False)
            except ValueError:
                continue
            if len(text) * 6 * line.shape[0] < 36 * line.shape[1] < 1600 * line.shape[0]:
                lines.append((line, text))
        with open(path, 'wb') as file:
            pickle.dump(lines, file)
    with open(path, 'rb') as file:
        return pickle.load(file)


def teach(model, lines, gather):
    """The codes of the letters that the model's network has yet to learn, and their weights."""
    torch.set_num_threads(1)
    codes = model.codes.codes
    known = [
        (network.prepare(line, model.original.height) * 127, [codes[letter] for letter in text])
        for line, text in lines
        if codes.keys() >= set(text)
    ]
    known.sort(key=lambda line: line[0].shape[1])
    layers, steps = model.network.make_layers(), []
    layers.letters.register_forward_pre_hook(lambda _, cells: steps[-1].append(cells[0]))
    for begin in range(0, len(known), LINES_PER_STEP):
        part = known[begin : begin + LINES_PER_STEP]
        gathered, lengths = gather(part)
        steps.append([lengths, [text for _, text in part]])
        with torch.no_grad():
            layers(gathered)
    weights, biases = layers.letters.weight.detach(), layers.letters.bias.detach()
    again = [codes[letter] for letter in BADLY_KNOWN.get(model.name, '¥') if codes.get(letter, model.known) < model.known]
    learned = torch.tensor(again + list(range(model.known, len(weights))))
    unlikely = 2 * (learned >= model.known)
    new = [weights[learned].clone().requires_grad_(), (biases[learned] - unlikely).requires_grad_()]
    optimizer = torch.optim.Adam(new, lr=RATE)
    for round in range(ROUNDS):
        random.Random(round).shuffle(steps)
        optimizer.param_groups[0]['lr'] = RATE * (1 - round / ROUNDS)
        losses = []
        for lengths, texts, cells in steps:
            found = cells @ weights.index_copy(0, learned, new[0]).T + biases.index_copy(0, learned, new[1])
            loss = torch.nn.functional.ctc_loss(
                found.log_softmax(2),
                torch.tensor([code for text in texts for code in text]),
                torch.tensor(lengths),
                torch.tensor([len(text) for text in texts]),
                blank=model.network.nothing,
                reduction='none',
                zero_infinity=True,
            ) / torch.tensor(lengths)
            loss = loss.mean()
            optimizer.zero_grad()
            loss.backward()
            optimizer.step()
            losses.append(loss.item())
        print(f'round {round + 1}: {sum(losses) / len(losses):.4f}', flush=True)
    return learned.tolist(), torch.cat([new[0], new[1][:, None] - RARITY], 1).detach().double().numpy()
