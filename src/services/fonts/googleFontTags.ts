export const $comment = 'How web font families look, judged by eye: a start, to be extended family by family.'
export const source = 'own'
/** What each tag stands for. Scores run from 0 to 100. */
export const vocabulary = {
  '/Structure/Sans': { structure: 'sans' },
  '/Structure/Serif': { structure: 'serif' },
  '/Structure/Slab': { structure: 'slab' },
  '/Structure/Display': { structure: 'display' },
  '/Structure/Script': { structure: 'script' },
  '/Structure/Handwritten': { structure: 'handwritten' },
  '/Structure/Monospace': { structure: 'monospace' },
  '/Structure/Blackletter': { structure: 'blackletter' },
  '/Feeling/Calm': { feeling: 'calm' },
  '/Feeling/Friendly': { feeling: 'friendly' },
  '/Feeling/Elegant': { feeling: 'elegant' },
  '/Feeling/Playful': { feeling: 'playful' },
  '/Feeling/Loud': { feeling: 'loud' },
  '/Feeling/Serious': { feeling: 'serious' },
  '/Theme/Vintage': { theme: 'vintage' },
  '/Theme/Modern': { theme: 'modern' },
  '/Theme/Wedding': { theme: 'wedding' },
  '/Theme/Western': { theme: 'western' },
  '/Season/Christmas': { season: 'christmas' },
  '/Season/Easter': { season: 'easter' },
} as const

type Tag = keyof typeof vocabulary
type Scores = Partial<Record<Tag, number>>

const plain: Scores = { '/Structure/Sans': 100, '/Feeling/Calm': 70, '/Theme/Modern': 40 }
const round: Scores = { '/Structure/Sans': 100, '/Feeling/Friendly': 80, '/Theme/Modern': 50 }
const book: Scores = { '/Structure/Serif': 100, '/Feeling/Calm': 60, '/Feeling/Serious': 40 }
const slab: Scores = { '/Structure/Slab': 80, '/Structure/Serif': 40, '/Feeling/Serious': 40 }
const fine: Scores = { '/Structure/Serif': 90, '/Feeling/Elegant': 80, '/Theme/Wedding': 30 }
const headline: Scores = { '/Structure/Sans': 70, '/Structure/Display': 60, '/Feeling/Loud': 80, '/Theme/Modern': 30 }
const poster: Scores = { '/Structure/Display': 100, '/Feeling/Playful': 70, '/Feeling/Loud': 70 }
const gothic: Scores = { '/Structure/Blackletter': 100, '/Feeling/Serious': 70, '/Theme/Vintage': 80 }
const code: Scores = { '/Structure/Monospace': 100, '/Theme/Modern': 50 }
const signature: Scores = { '/Structure/Script': 100, '/Feeling/Friendly': 50, '/Feeling/Elegant': 50 }
const formal: Scores = {
  '/Structure/Script': 100,
  '/Feeling/Elegant': 90,
  '/Theme/Wedding': 80,
  '/Season/Christmas': 30,
}
const hand: Scores = { '/Structure/Handwritten': 100, '/Feeling/Friendly': 80, '/Feeling/Playful': 60 }

const groups: [scores: Scores, families: string][] = [
  [
    plain,
    'Alexandria, Inter, Outfit, Figtree, Manrope, Work Sans, DM Sans, Raleway, Instrument Sans, TikTok Sans, Roboto, Open Sans, Lato, Source Sans 3, Noto Sans, PT Sans, Ubuntu, Fira Sans, Barlow, Mulish, Heebo, Karla, Archivo, Cabin, IBM Plex Sans, Archivo Narrow, Roboto Condensed, Titillium Web',
  ],
  [
    round,
    'Plus Jakarta Sans, Montserrat, Rubik, Lexend, Amaranth, Poppins, Quicksand, Comfortaa, Geom, Nunito, Josefin Sans, Kanit, Exo 2, Space Grotesk',
  ],
  [
    book,
    'Lora, Source Serif 4, Newsreader, EB Garamond, Spectral, Alegreya, Neuton, Libre Baskerville, Merriweather, Crimson Text, PT Serif, Noto Serif',
  ],
  [slab, 'Eczar, Bitter, BioRhyme, Young Serif, Bree Serif, Roboto Slab, Arvo'],
  [
    fine,
    'Fraunces, Playfair Display, Cormorant, Cormorant Garamond, Abril Fatface, Bodoni Moda, DM Serif Display, Instrument Serif, Gloock, Calistoga, Corben',
  ],
  [
    headline,
    'Oswald, Anton, Bebas Neue, Archivo Black, Big Shoulders, Bricolage Grotesque, Syne, Unbounded, Fjalla One, League Gothic, Titan One, Savate, Teko',
  ],
  [
    poster,
    'Dela Gothic One, Modak, Oi, Gasoek One, Shrikhand, Caprasimo, Chicle, Bagel Fat One, Agbalumo, Mochiy Pop One, Boldonse, Danfo, Lemon, Climate Crisis, Asset',
  ],
  [{ ...poster, '/Theme/Western': 90, '/Theme/Vintage': 60 }, 'Smokum'],
  [gothic, 'UnifrakturCook, UnifrakturMaguntia, Manufacturing Consent'],
  [code, 'Geist Mono, DM Mono, Jersey 10'],
  [signature, 'Dancing Script, Pacifico, Yellowtail, Satisfy, Berkshire Swash, Mr Dafoe, Birthstone, Lobster'],
  [
    formal,
    'Great Vibes, Meow Script, Sacramento, Style Script, Parisienne, WindSong, Bilbo Swash Caps, Corinthia, Gwendolyn, Imperial Script, Luxurious Script, Oooh Baby',
  ],
  [hand, 'Caveat, Amatic SC'],
]

export const families: Record<string, Scores> = Object.fromEntries(
  groups.flatMap(([scores, names]) => names.split(', ').map((family) => [family, scores])),
)
