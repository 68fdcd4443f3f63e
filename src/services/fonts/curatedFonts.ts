/**
 * Holds a hand-kept list of families by category and flattens it into the arrays that the rest of
 * the program reads. The strings are split at a comma followed by one space, so a missing or
 * doubled space would end up inside a family name. Order matters: categories follow the order of
 * the keys, and families their place in the string.
 */
const byCategory = {
  'Sans-serif':
    'Alexandria, Inter, Outfit, Figtree, Plus Jakarta Sans, Manrope, Work Sans, DM Sans, Montserrat, Raleway, Rubik, Lexend, Instrument Sans, TikTok Sans, Archivo Narrow, Amaranth',
  'Geometric sans': 'Poppins, Quicksand, Comfortaa, Geom',
  Serif:
    'Lora, Source Serif 4, Newsreader, EB Garamond, Spectral, Alegreya, Eczar, Neuton, Bitter, BioRhyme, Libre Baskerville, Young Serif, Bree Serif',
  'Display serif':
    'Fraunces, Playfair Display, Cormorant, Cormorant Garamond, Abril Fatface, Bodoni Moda, DM Serif Display, Instrument Serif, Gloock, Calistoga, Corben',
  'Display headline':
    'Oswald, Anton, Bebas Neue, Archivo Black, Big Shoulders, Bricolage Grotesque, Syne, Unbounded, Fjalla One, League Gothic, Titan One, Savate',
  'Display decorative':
    'Dela Gothic One, Modak, Oi, Gasoek One, Shrikhand, Caprasimo, Chicle, Bagel Fat One, Agbalumo, Mochiy Pop One, Boldonse, Danfo, Lemon, Smokum, Climate Crisis, Asset',
  Blackletter: 'UnifrakturCook, UnifrakturMaguntia, Manufacturing Consent',
  Monospace: 'Geist Mono, DM Mono, Jersey 10',
  'Signature scripts':
    'Dancing Script, Great Vibes, Pacifico, Yellowtail, Satisfy, Berkshire Swash, Mr Dafoe, Birthstone',
  'Formal & monoline scripts':
    'Meow Script, Sacramento, Style Script, Parisienne, WindSong, Bilbo Swash Caps, Corinthia, Gwendolyn, Imperial Script, Luxurious Script, Oooh Baby',
  Handwritten: 'Caveat, Amatic SC',
} as const

/**
 * Derived from the keys above, so a new category widens this type by itself. Object.entries gives
 * its keys as plain strings, which is why the flattening has to cast them back.
 */
export type FontCategory = keyof typeof byCategory
export interface CuratedFont {
  family: string
  category: FontCategory
}

/** The families that the program offers first, in this order. */
export const CURATED_FONTS: readonly CuratedFont[] = Object.entries(byCategory).flatMap(([category, families]) =>
  families.split(', ').map((family) => ({ family, category: category as FontCategory })),
)
/**
 * Same order as CURATED_FONTS, without the categories.
 */
export const CURATED_FAMILIES: readonly string[] = CURATED_FONTS.map(({ family }) => family)
