"""What stands in the lines that are drawn: running text, words of the dictionary, and what receipts and forms have."""
import glob, gzip, random, re

RUNNING_TEXT = {
    'eng': ['/usr/share/doc/**/*.txt', '/usr/share/doc/**/README*', '/usr/share/perl/**/*.pod'],
    'deu': ['{packages}/usr/share/man/de/**/*.gz'],
    'fra': ['{packages}/usr/share/man/fr/**/*.gz'],
    'Fraktur': ['{packages}/usr/share/man/de/**/*.gz'],
}
SHOP = {
    'eng': '''TAX INVOICE TOTAL SUBTOTAL Sub Total CASH CHANGE Change Due ROUNDING Rounding Adjustment AMOUNT Amount QTY Qty PRICE
Price DISC Discount GST SST VAT ITEM Items DESCRIPTION Description CASHIER Cashier COUNTER BILL RECEIPT Receipt NO No. DATE
Date TIME Time TEL Tel: FAX Fax: THANK YOU PLEASE COME AGAIN GOODS SOLD ARE NOT RETURNABLE REFUNDABLE EXCHANGE WITHIN DAYS
WITH ORIGINAL SUMMARY CODE RATE TAXABLE SR ZRL ZR NET GROSS UNIT MEMBER POINTS BALANCE VISA CARD MASTER CREDIT DEBIT APPROVAL
SERVER TABLE PAX COVER TAKE AWAY DINE IN SERVICE CHARGE INCLUSIVE EXCLUDING PAYMENT PAID ID: REG COMPANY STORE BRANCH JALAN
TAMAN BANDAR KUALA LUMPUR SELANGOR JOHOR BAHRU SDN BHD SDN. BHD. LOT GROUND FLOOR STREET ROAD AVENUE TRADING ENTERPRISE
RESTAURANT MARKET HARDWARE PHARMACY BOOKS STATIONERY CENTRE PCS KG ML GM PKT BOX BTL TIN SET POWERED BY WELCOME''',
    'deu': '''RECHNUNG Quittung Beleg Bon-Nr. Summe SUMME Gesamt Gesamtbetrag Zwischensumme BAR Bar EUR EURO Gegeben Rückgeld
Wechselgeld MwSt. MWST USt-IdNr. Steuer-Nr. Netto Brutto Steuer Betrag Datum Uhrzeit Kasse Kassierer Bediener Filiale Markt
Artikel Menge Stück Stk. Einzelpreis Preis Rabatt Pfand Leergut Karte Girocard Kundenbeleg Terminal Genehmigung Vielen Dank
für Ihren Einkauf Besuch Auf Wiedersehen Tel. Telefon Fax Straße Str. Platz GmbH AG KG Inh. Öffnungszeiten Mo-Sa Uhr Tisch
Bedienung Speisen Getränke Umtausch nur gegen Vorlage innerhalb von Tagen kg g ml l Pkg. Dose Fl. Nr. Kunden-Nr.''',
    'fra': '''FACTURE Reçu Ticket TOTAL Total Sous-total ESPECES Espèces Rendu Monnaie Montant TVA T.V.A. TTC HT Taux Remise
Prix Quantité Qté Article Articles Unité Date Heure Caisse Caissier Vendeur Magasin Client Carte Bancaire CB Débit Ticket
MERCI de votre visite A bientôt Merci Bonjour Tél. Fax Rue Avenue Place Boulevard SARL SA SIRET RCS Paris N° Réf. Ouvert du
lundi au samedi Table Couverts Service compris Échange sous jours avec le ticket kg g ml L Pièce Boîte Bouteille € EUR''',
}
REFERENCES = 'S. Z. E. A. B. D. Seite Zeile Kap. Nr. §. Bl. Th. No. — ſtatt lies Anm. Vergl. u. ſ. v. Cap. fol.'.split()
LATIN = re.compile('[A-Z]?[a-z]*([aeiu]m|us|is|ae|tur|que|nt|i|[ao]e[a-z]+)')  # other words are in that dictionary, too
PARTS = 'Part Annex Chapter Title Table Section War Article Appendix Volume Phase Type Louis'.split()
ROMAN = 'I II III IV V VI VII VIII IX X XI XII XIII XIV XV XIX XX XXI'.split()
DIGITS = '0123456789'
CODE_LETTERS = 'ABCDEFGHJKLMNPRTUVWXY' + 4 * DIGITS  # without those that look like figures


def running_text(model, letters, packages):
    words = []
    files = [
        name for pattern in RUNNING_TEXT[model] for name in glob.glob(pattern.format(packages=packages), recursive=True)
    ]
    random.Random(1).shuffle(files)
    for name in files:
        try:
            with (gzip.open if name.endswith('.gz') else open)(name, 'rt', encoding='utf8', errors='ignore') as file:
                text = file.read(60000)
        except OSError:  # a folder
            continue
        for line in text.split('\n'):
            if name.endswith('.gz'):  # a manual's page
                if line.startswith(("'", '.\\"', '.TH', '.SH')):
                    continue
                line = re.sub(r'\\f.|\\&|\\:|^\.\w+', '', line).replace('\\-', '-').replace('\\(en', '–')
                line = line.replace('»', '„').replace('«', '“')
            line = ' '.join(''.join(letter for letter in line if letter in letters).split())
            if len(line) > 30 and sum(letter.isalpha() or letter == ' ' for letter in line) > 0.85 * len(line):
                words += line.split(' ')
        if len(words) > 600000:
            break
    return words


def with_long_s(dictionary):
    """Gives texts the long s where the dictionary has it, else before small letters."""
    known = {
        word.replace('ſ', 's'): word
        for word in dictionary
        if 'ſ' in word and word[-1] != 'ſ' and not re.search('s[a-zäöü]', word)
    }
    return lambda text: re.sub(r'\w+', lambda word: known.get(word[0]) or re.sub('s(?=[a-zäöüßſ])', 'ſ', word[0]), text)


SPELLINGS = [  # of the centuries before 1800
    (r'\bu(?=[bmnr])', 'v'),
    (r'f\b', 'ff'),
    (r'([nr])k', '\\1ck'),
    (r'\bt(?=[aeu])', 'th'),
    (r'ei', 'ey'),
    (r'(?<=[aeiou])m(?=[aeio])', 'mm'),
    (r'(?<=[aeiou])n(?=[e])', 'nn'),
    (r',', '/'),
    (r'ie', 'i'),
]


class Texts:
    """Old prints have words of a second dictionary, too, if there is one."""

    def __init__(self, model, letters, dictionary, latin, packages, seed):
        self.random, self.letters, self.is_german = random.Random(seed), letters | {'ſ'}, model in ('Fraktur', 'deu')
        self.latin = [word for word in latin if LATIN.fullmatch(word) for _ in range(10 if 'ae' in word else 1)]
        self.words, self.dictionary = running_text(model, letters, packages), dictionary
        self.shop = SHOP.get(model, SHOP['deu']).split()
        self.old_spelling = with_long_s(dictionary)
        if model == 'Fraktur':
            self.dictionary = [word for word in dictionary if re.search('[ſäöüß]', word)]
            self.dictionary += random.Random(2).sample(dictionary, 60000)

    def amount(self):
        """Either sign divides thousands and begins decimals."""
        r = self.random
        amount = f'{r.random() * 10 ** r.randint(0, 7):{r.choice([",", ""])}.{r.choice([0, 0, 1, 2, 2, 2, 3, 4])}f}'
        return amount if r.random() < 0.8 else amount.translate(str.maketrans(',.', '.,'))

    def price(self):
        r = self.random
        price = '%.2f' % (r.random() * 10 ** r.randint(1, 4)) if r.random() < 0.6 else self.amount()
        return (
            r.choice(['%s'] * 6 + ['-%s', '$%s', 'RM%s', 'RM %s', 'EUR %s', '£%s', '@%s', 'x%s', '(%s)', '%s%%'])
            % price
        )

    def number(self):
        r = self.random
        return r.choice(
            [
                lambda: ''.join(r.choice(DIGITS) for _ in range(r.randint(1, 13))),
                lambda: '%02d/%02d/%d' % (r.randint(1, 31), r.randint(1, 12), r.randint(1990, 2026)),
                lambda: '%02d-%02d-%02d' % (r.randint(1, 31), r.randint(1, 12), r.randint(0, 99)),
                lambda: '%d:%02d%s'
                % (r.randint(0, 23), r.randint(0, 59), r.choice(['', ':%02d' % r.randint(0, 59), ' PM', 'AM'])),
                lambda: '%02d-%d %04d' % (r.randint(1, 20), r.randint(100, 9999), r.randint(0, 9999)),
                lambda: '%d%s%d' % (r.randint(1, 99), r.choice('-/.'), r.randint(1, 99)),
                lambda: r.choice(['%d', '%d', '%d', '%ds', '(%d)', '[%d]', '%d.', '%d)'])
                % r.choice([r.randint(1, 99), r.randint(1800, 2026)]),
                lambda: '.'.join(str(r.randint(1, 12)) for _ in range(r.randint(2, 4))),
                lambda: ''.join(r.choice(CODE_LETTERS) for _ in range(r.randint(3, 10))),
                lambda: r.choice(CODE_LETTERS[:21]) * r.randint(1, 2) + '-%d' % r.randint(1, 99999),
                lambda: '%d x %s' % (r.randint(1, 50), self.price()),
                lambda: '(%d-%s)' % (r.randint(1000, 999999), r.choice('ADHKMPTUVWX')),
                lambda: r.choice(['www.%s.com', '%s@mail.org', 'www.%s.gov', 'http://%s.net/']) % self.word().lower(),
                lambda: '%d.00' % r.randint(0, 99),
                lambda: '0.%02d' % r.randint(0, 99),
                self.amount,
                self.amount,
                self.price,
                self.price,
                self.price,
                self.price,
            ]
        )()

    def mark(self):
        """Numbers of parts, and signs that stand before numbers and names."""
        r = self.random
        roman = r.choice(ROMAN)
        return r.choice(
            [
                r.choice(PARTS) + ' ' + roman,
                r.choice(PARTS) + ' ' + roman,
                f'({roman.lower()})',
                roman + '.',
                r.choice('§§€£©°¥#') + r.choice(['', ' ']) + str(r.randint(1, 2026)),
                self.word() + r.choice('®™|*'),
                '| ' + self.word(),
                r.choice(['I ', 'I am ', 'A ', 'Oil ', 'If I ', 'In ', 'It is ']) + self.word(),
            ]
        )

    def set(self, text):
        """With the dashes and quotation marks of printed text."""
        text = re.sub('"([^"]*)"', '“\\1”', text).replace(' - ', ' — ').replace(' -- ', ' — ')
        return re.sub(r"(?<!\w)'([^']*)'", '‘\\1’', text)

    def word(self):
        return self.random.choice(self.dictionary if self.random.random() < 0.4 else self.words)

    def rule(self):
        """A line to write on, the dots before a price, or what divides parts of a receipt."""
        r = self.random
        before = r.choice(['', self.word(), self.word() + ' ' + self.word(), self.word() + ':', self.number()])
        after = r.choice(['', '', self.word(), self.number(), '_' * r.randint(5, 20)])
        return ' '.join(part for part in (before, r.choice('___..-=*') * r.randint(5, 40), after) if part)

    def shop_word(self):
        return self.random.choice(self.shop)

    def receipt(self):
        r = self.random
        text = ' '.join(
            r.choice([self.shop_word, self.shop_word, self.word, self.number, self.number])()
            for _ in range(r.randint(1, 7))
        )
        if r.random() < 0.5:
            text = text.upper()
        if r.random() < 0.3:
            text = re.sub(
                r'(\w) ', lambda found: found[1] + r.choice([': ', ' : ', ', ', '. ', ' - ', '/']), text, count=1
            )
        return text

    def old_words(self):
        r = self.random
        if self.is_german and r.random() < 0.2:
            return ' '.join(
                r.choice(REFERENCES) + ' ' + r.choice(['%d.', '%d', '%d,', '%d:']) % r.randint(1, 400)
                for _ in range(r.randint(1, 6))
            )
        dictionary = self.latin if self.latin and r.random() < 0.7 else self.dictionary
        text = ' '.join(
            r.choice(dictionary) + r.choice(['', '', '', '', ',', '.', '/', ' —', ';', ':', '-', ' &'])
            for _ in range(r.randint(1, 8))
        )
        text = text.replace('- ', '-') if r.random() < 0.5 else text
        return r.choice([str.upper, str.title, str, str, str, str])(text) if self.latin else text

    def add_rare_letters(self, text, is_old):
        """What German and its old prints have, but not their dictionaries."""
        r = self.random
        text = re.sub('e', lambda _: r.choice('é' + 60 * 'e'), text)
        text = re.sub(r'(?<=\d) ', lambda _: r.choice([' m² ', *9 * [' ']]), text)
        text = re.sub(r'—|(?<=\d)-(?=\d)', lambda sign: r.choice([sign[0], '–']), text)
        text = re.sub(r'(?<!\S)[\w.]+(?= \d)', lambda word: r.choice(['§', '§§', *4 * [word[0]]]), text)
        if is_old and r.random() < 0.8:
            text = re.sub('ae|oe|AE', lambda two: {'ae': 'æ', 'oe': 'œ', 'AE': 'Æ'}[two[0]], text)
        return text

    def line(self, is_old):
        """At most 70 letters, all of which the model knows, but for the long s of old prints."""
        r, kind = self.random, self.random.random()
        if r.random() < 0.05:
            text = self.rule()
        elif r.random() < 0.15 and not is_old:
            text = ' '.join(r.choice([self.mark, self.word])() for _ in range(r.randint(1, 6)))
        elif is_old and kind < 0.52:
            text = self.old_words()
        elif kind < 0.40:
            text = self.receipt()
        elif kind < 0.46:
            text = r.choice([str.upper, str.title, str])(' '.join(self.word() for _ in range(r.randint(1, 6))))
        elif kind < 0.58:
            text = ' '.join(self.number() for _ in range(r.randint(1, 5)))
        else:
            begin = r.randrange(len(self.words) - 20)
            text = ' '.join(self.words[begin : begin + r.randint(3, 13)])
            if is_old and self.is_german:
                for modern, old in r.sample(SPELLINGS, r.choice([0, 0, 3, 6])):
                    text = re.sub(modern, old, text)
            elif not is_old and r.random() < 0.6:
                text = self.set(
                    text + r.choice([' - ', ' ', ' ']) + r.choice(['"%s"', "'%s'", '%s', '%s']) % self.word()
                )
        text = ' '.join(''.join(letter for letter in text if letter in self.letters).split())
        if is_old and (self.is_german or r.random() < 0.4):
            text = self.old_spelling(text)
        if self.latin:
            text = self.add_rare_letters(text, is_old)
        return text if len(text) <= 70 else text[: r.randint(20, 70)].strip()
