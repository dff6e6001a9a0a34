"""Teaches a network to tell small pictures in lines of text, as a telephone before its number, from letters and other
signs: alone and enlarged, as marks.py draws them.

Bullets, arrows and boxes to tick are none of them: other means find those."""
import glob, re

import numpy as np
from fontTools.ttLib import TTFont
from PIL import Image, ImageDraw, ImageFont

import marks

TEXT, PICTURE = 'a@'
SIGNS = '§€£¥$¢₹%‰@&#©®™№¶†‡*+-–—=~×±÷<>≤≥≈/|!?¡¿«»„“”°()[]{}•·■▪□○●◦◆►▶▸☐☒∑∫√∞∈∂'
OTHER_LETTERS = 'АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЫЭЮЯабвгдежзиклмнопрстуфхцчшщыэюяαβγδεζηθκλμνξπρστυφχψωΓΔΘΛΞΠΣΦΨΩÄÖÜÉÈÀÇÑØÅŒÆäöüéèàçñøåœæß'
# Parts of names: a picture that has no others looks like letters or signs.
LIKE_SIGNS = set(
    '''adn align alphabetical angle arrow arrows asterisk at bars bitcoin bold btc caret chevron circle close code
    copyright cursor divide division dollar dot dots ellipsis equal equals etsy eur euro exclamation facebook font format
    gbp google greater grip hashtag header heading i ils in info inr italic jpy krw less linkedin lira long math medium
    menu minus multiplication not numeric paragraph paypal percent percentage pinterest plus pound question quote
    registered rub ruble rupee sort square strikethrough subscript superscript text than times trademark tumblr underline
    usd vimeo vine vk window won xing yahoo yen
    1 2 3 4 5 6 7 8 9 alt asc box center desc double down end f g left light m o open outline p right s sign start t
    thick thin up v variant x y'''.split()
)
UNICODE = [
    (0x2600, 0x2606), (0x260E, 0x260F), (0x2614, 0x2623), (0x262D, 0x262F), (0x2638, 0x263C), (0x2654, 0x2668),
    (0x2690, 0x2697), (0x2699, 0x269C), (0x26A0, 0x26A1), (0x26BD, 0x26BF), (0x26EA, 0x26EA), (0x26F0, 0x2714),
    (0x2717, 0x2718), (0x2720, 0x2730), (0x2734, 0x2749), (0x2764, 0x2767), (0x1F300, 0x1F573), (0x1F576, 0x1F6D0),
]  # fmt: skip
OFFICE = b'BEHKQSTUYZbfhjkmoqsvwxy\xa9\xae\xb3\xcd\xcf\xd2\xde\xdf'  # of a font without names


def find_pictures(packages):
    """Fonts, and the characters that are pictures there."""
    find = lambda name: glob.glob(f'{packages}/**/{name}', recursive=True)[0]
    for name in ('forkawesome-webfont.ttf', 'FontAwesome5Free-Solid*.otf', 'FontAwesome5Free-Regular*.otf',
                 'FontAwesome5Brands*.otf', 'materialdesignicons-webfont.ttf'):  # fmt: skip
        named = TTFont(find(name)).getBestCmap().items()
        yield find(name), 'unic', [chr(c) for c, n in named if c > 0xE000 and not set(re.split('[-_]', n)) <= LIKE_SIGNS]
    yield find('typicons.ttf'), 'unic', [chr(c) for c in TTFont(find('typicons.ttf')).getBestCmap() if c > 0xE000]
    yield find('Symbola_hint.ttf'), 'unic', [chr(c) for first, last in UNICODE for c in range(first, last + 1)]
    yield find('marvosym.pfb'), 'ADBC', [chr(c) for c in OFFICE]


class Signs(marks.Marks):
    def __init__(self, packages, seed):
        super().__init__(packages, seed)
        self.pictures = list(find_pictures(packages))

    def draw_picture(self):
        """At a large size, 0 to 1."""
        path, encoding, pictures = self.random.choices(self.pictures, [4, 5, 3, 1, 2, 1, 3, 4])[0]
        font, picture = ImageFont.truetype(path, 80, encoding=encoding), self.random.choice(pictures)
        if not font.getmask(picture).getbbox():
            raise ValueError(picture)
        image = Image.new('L', (int(font.getlength(picture)) + 80, 200), 0)
        ImageDraw.Draw(image).text((40, 120), picture, 255, font, 'ls')
        return np.asarray(image, np.float32) / 255

    def text(self):
        r, kind = self.random, self.random.random()
        letters = lambda count: ''.join(r.choice('abcdefghijklmnopqrstuvwxyz') for _ in range(count))
        if kind < 0.2:
            return r.choice(SIGNS)
        if kind < 0.4:
            return r.choice(['{}', '{}.', '{})', '({})', '[{}]', '{}:']).format(
                r.choice([r.randint(0, 9), r.randint(1, 40), letters(1), letters(1).upper()])
            )
        if kind < 0.5:
            return r.choice(OTHER_LETTERS)
        if kind < 0.75:
            return r.choice('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789')
        word = letters(r.choice([2, 2, 3]))
        return r.choice([word, word.capitalize(), word.upper()])

    def line(self):
        """A sign as the recogniser is given it, with what it is."""
        r, is_picture = self.random, self.random.random() < 0.5
        if not is_picture and r.random() < 0.05:
            return self.enlarge(self.draw_piece(), r.uniform(8, 40), True), TEXT
        ink = self.draw_picture() if is_picture else self.draw_letters(self.text())
        sign = self.enlarge(ink, r.uniform(11, 24) if r.random() < 0.5 else r.uniform(18, 60))
        if is_picture and np.median(sign[marks.MARGIN : -marks.MARGIN, marks.SIDE : -marks.SIDE]) < 40:
            raise ValueError('nearly black')
        return sign, PICTURE if is_picture else TEXT
