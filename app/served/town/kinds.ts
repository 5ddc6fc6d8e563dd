// The kinds of shops: their texts in the app, and the icons and colours of their pictures.

import { both } from './texts'
import type { Text } from './texts'

/**
 * What all shops of one kind have in common. `Catalogue` looks an entry up by the shop's kind for
 * each product: `about` becomes the product's long description, `colours` go into its tile, and
 * the first of the `tags` is stored with it. So a change here reaches all products of all shops of
 * that kind, not only the shops themselves.
 */
export interface Kind {
  /**
   * The heading of the kind, in the plural in most entries, because it stands for a group of
   * shops. The strings put Italian first and English after a slash. Sushi has a single word
   * without a slash, since it is the same in both languages.
   */
  title: Text
  /**
   * One line about what such shops offer, in the same notation. It is separate from `about`, which
   * speaks in the voice of a single shop and is the one that ends up in the product rows.
   */
  description: Text
  /** A category icon of the app. */
  icon: string
  /** The text with which a shop of this kind describes itself. */
  about: Text
  /** Words by which its shops are found. */
  tags: readonly string[]
  /** The two colours of the background. */
  colours: readonly [string, string]
  /**
   * Names of the four drawings that stand for this kind. The tuple fixes their number, so an entry
   * with three or five names doesn't compile. Within one kind the four differ, but kinds may share
   * a drawing: `cheese-wedge` occurs for the pizzeria, the wine shop and the delicatessen. Unlike
   * `icon`, these are names of drawings and not of category icons, so the two can't be exchanged.
   */
  scene: readonly [string, string, string, string]
}

/**
 * The keys are more than labels. `sectionsOf` passes a shop's kind to `readMenu`, so a new kind
 * needs a menu of the same name, unless its shops only take bookings. The order of the tags
 * matters as well: products get only the first one, so those of a pizzeria are stored with
 * `["pizza"]` and those of a bakery with `["pane"]`. Put the most fitting word first. The `about`
 * texts are cut to 255 characters in product rows, and all of these are shorter. `satisfies`
 * checks the tuples and texts of each entry and still keeps the exact keys.
 */
export const KINDS = {
  pizzeria: {
    title: both('Pizzerie / Pizzerias'),
    description: both('Dal forno a casa tua in mezz’ora / From the oven to your door in half an hour'),
    icon: 'icons8-pizza',
    about: both(
      'L’impasto lievita due giorni e cuoce in forno a legna. / The dough rises for two days and bakes in a wood-fired oven.',
    ),
    tags: ['pizza', 'cena', 'forno a legna'],
    colours: ['#f6d365', '#e8743b'],
    scene: ['pizza', 'tomato', 'cheese-wedge', 'herb'],
  },
  trattoria: {
    title: both('Trattorie / Trattorias'),
    description: both('La cucina di casa, anche a casa / Home cooking, at home'),
    icon: 'icons8-ristorante',
    about: both(
      'Cuciniamo quello che offre il mercato, come si fa qui da sempre. / We cook what the market offers, as it has always been done here.',
    ),
    tags: ['pranzo', 'cena', 'pasta'],
    colours: ['#fff0c2', '#b5651d'],
    scene: ['spaghetti', 'wine-glass', 'tomato', 'garlic'],
  },
  sushi: {
    title: both('Sushi'),
    description: both('Pesce freschissimo, tagliato al momento / The freshest fish, cut to order'),
    icon: 'icons8-sushi',
    about: both(
      'Il pesce arriva ogni mattina e si taglia solo quando ordini. / The fish arrives every morning and is cut only when you order.',
    ),
    tags: ['sushi', 'giapponese', 'pesce'],
    colours: ['#fbe3d0', '#d96c4e'],
    scene: ['sushi', 'rice-ball', 'fried-shrimp', 'chopsticks'],
  },
  burger: {
    title: both('Burger e panini / Burgers and sandwiches'),
    description: both('Carne del territorio e pane fresco / Local meat and fresh bread'),
    icon: 'icons8-hamburger',
    about: both(
      'La carne viene dagli allevamenti della valle, il pane dal forno accanto. / The meat comes from farms in the valley, the bread from the bakery next door.',
    ),
    tags: ['hamburger', 'panini', 'birra'],
    colours: ['#ffe0ac', '#a63d2f'],
    scene: ['hamburger', 'french-fries', 'beer-mug', 'onion'],
  },
  forno: {
    title: both('Forni / Bakeries'),
    description: both('Pane e focacce appena sfornati / Bread and focaccia fresh from the oven'),
    icon: 'icons8-pane',
    about: both(
      'Accendiamo il forno alle tre di notte: alle sette il pane è caldo. / We light the oven at three in the morning: at seven the bread is warm.',
    ),
    tags: ['pane', 'focaccia', 'colazione'],
    colours: ['#f7ead8', '#b9814a'],
    scene: ['bread', 'baguette-bread', 'pretzel', 'sheaf-of-rice'],
  },
  pasticceria: {
    title: both('Pasticcerie / Pastry shops'),
    description: both('Torte, pasticcini e colazioni / Cakes, pastries and breakfasts'),
    icon: 'icons8-cupcake',
    about: both(
      'Burro, uova e pazienza: i nostri dolci nascono così. / Butter, eggs and patience: that is how our cakes are made.',
    ),
    tags: ['torte', 'dolci', 'colazione'],
    colours: ['#fde2e4', '#e59aa8'],
    scene: ['shortcake', 'cupcake', 'doughnut', 'cookie'],
  },
  gelateria: {
    title: both('Gelaterie / Ice-cream parlours'),
    description: both('Gelato artigianale in vaschetta / Home-made ice cream in tubs'),
    icon: 'icons8-cono-gelato',
    about: both(
      'Latte della valle e frutta di stagione, mantecati ogni mattina. / Milk from the valley and fruit in season, churned every morning.',
    ),
    tags: ['gelato', 'dolci', 'frutta'],
    colours: ['#d7f0fa', '#79b8d6'],
    scene: ['soft-ice-cream', 'ice-cream', 'strawberry', 'cherries'],
  },
  fiori: {
    title: both('Fiori e piante / Flowers and plants'),
    description: both('Un pensiero che profuma / A present with a scent'),
    icon: 'icons8-bouquet-di-fiori',
    about: both(
      'Ogni mazzo si compone al momento, con i fiori arrivati all’alba. / Every bouquet is arranged to order, with flowers that arrived at dawn.',
    ),
    tags: ['fiori', 'piante', 'regali'],
    colours: ['#d4f1c5', '#5aa469'],
    scene: ['bouquet', 'tulip', 'potted-plant', 'sunflower'],
  },
  enoteca: {
    title: both('Enoteche / Wine shops'),
    description: both('Le bottiglie della valle e del mondo / Bottles from the valley and the world'),
    icon: 'icons8-vino-rosso',
    about: both(
      'Assaggiamo tutto quello che vendiamo, e ci ricordiamo cosa ti piace. / We taste all that we sell, and remember what you like.',
    ),
    tags: ['vino', 'aperitivo', 'regali'],
    colours: ['#ead1dc', '#7b2d43'],
    scene: ['wine-glass', 'grapes', 'cheese-wedge', 'clinking-glasses'],
  },
  gastronomia: {
    title: both('Gastronomie / Delicatessens'),
    description: both('Salumi, formaggi e piatti pronti / Cold cuts, cheeses and ready meals'),
    icon: 'icons8-formaggio',
    about: both(
      'Dietro il banco da tre generazioni, con il coltello sempre affilato. / Behind the counter for three generations, with the knife always sharp.',
    ),
    tags: ['salumi', 'formaggi', 'pasta fresca'],
    colours: ['#f2eadf', '#8a7b5c'],
    scene: ['cheese-wedge', 'bacon', 'olive', 'honey-pot'],
  },
  libreria: {
    title: both('Libri e stampe / Books and prints'),
    description: both('Da leggere, scrivere e stampare / To read, write and print'),
    icon: 'icons8-libri',
    about: both(
      'Se un libro non c’è, lo troviamo entro due giorni. / If a book isn’t here, we find it within two days.',
    ),
    tags: ['libri', 'scuola', 'stampa'],
    colours: ['#e3e8f1', '#6f83a8'],
    scene: ['books', 'printer', 'crayon', 'globe-showing-europe-africa'],
  },
  artigiani: {
    title: both('Botteghe artigiane / Workshops'),
    description: both('Fatto a mano, su misura / Made by hand, to measure'),
    icon: 'icons8-squadre',
    about: both(
      'Scrivici che cosa hai in mente: ti rispondiamo con un disegno. / Write to us what you have in mind: we answer with a drawing.',
    ),
    tags: ['su misura', 'legno', 'ceramica'],
    colours: ['#efe1cb', '#b58a5a'],
    scene: ['hammer-and-wrench', 'thread', 'amphora', 'basket'],
  },
  bar: {
    title: both('Bar / Bars'),
    description: both('Caffè e cocktail, dove sei / Coffee and cocktails, wherever you are'),
    icon: 'icons8-bar',
    about: both(
      'Il caffè al mattino e lo spritz alla sera, da sessant’anni in piazza. / Coffee in the morning and spritz in the evening, on the square for sixty years.',
    ),
    tags: ['cocktail', 'aperitivo', 'caffè'],
    colours: ['#fcd5ce', '#d1495b'],
    scene: ['tropical-drink', 'cocktail-glass', 'lemon', 'olive'],
  },
} satisfies Record<string, Kind>

/**
 * The union of the keys above, such as `'pizzeria'` or `'bar'`. It follows `KINDS` by itself: a
 * new entry extends it, and a removed one makes the places that still use its name fail to
 * compile. That only works while `KINDS` has no wider annotation of its own.
 */
export type KindName = keyof typeof KINDS
