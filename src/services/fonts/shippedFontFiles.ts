import arimoLatin400 from '@fontsource/arimo/files/arimo-latin-400-normal.woff?url'
import arimoLatinExt400 from '@fontsource/arimo/files/arimo-latin-ext-400-normal.woff?url'
import arimoVietnamese400 from '@fontsource/arimo/files/arimo-vietnamese-400-normal.woff?url'
import arimoGreek400 from '@fontsource/arimo/files/arimo-greek-400-normal.woff?url'
import arimoCyrillic400 from '@fontsource/arimo/files/arimo-cyrillic-400-normal.woff?url'
import arimoHebrew400 from '@fontsource/arimo/files/arimo-hebrew-400-normal.woff?url'
import arimoLatin400Italic from '@fontsource/arimo/files/arimo-latin-400-italic.woff?url'
import arimoLatinExt400Italic from '@fontsource/arimo/files/arimo-latin-ext-400-italic.woff?url'
import arimoLatin700 from '@fontsource/arimo/files/arimo-latin-700-normal.woff?url'
import arimoLatinExt700 from '@fontsource/arimo/files/arimo-latin-ext-700-normal.woff?url'
import arimoVietnamese700 from '@fontsource/arimo/files/arimo-vietnamese-700-normal.woff?url'
import arimoGreek700 from '@fontsource/arimo/files/arimo-greek-700-normal.woff?url'
import arimoCyrillic700 from '@fontsource/arimo/files/arimo-cyrillic-700-normal.woff?url'
import arimoHebrew700 from '@fontsource/arimo/files/arimo-hebrew-700-normal.woff?url'
import arimoLatin700Italic from '@fontsource/arimo/files/arimo-latin-700-italic.woff?url'
import arimoLatinExt700Italic from '@fontsource/arimo/files/arimo-latin-ext-700-italic.woff?url'
import interLatin400 from '@fontsource/inter/files/inter-latin-400-normal.woff?url'
import interLatinExt400 from '@fontsource/inter/files/inter-latin-ext-400-normal.woff?url'
import interVietnamese400 from '@fontsource/inter/files/inter-vietnamese-400-normal.woff?url'
import interGreek400 from '@fontsource/inter/files/inter-greek-400-normal.woff?url'
import interCyrillic400 from '@fontsource/inter/files/inter-cyrillic-400-normal.woff?url'
import interLatin400Italic from '@fontsource/inter/files/inter-latin-400-italic.woff?url'
import interLatinExt400Italic from '@fontsource/inter/files/inter-latin-ext-400-italic.woff?url'
import interLatin700 from '@fontsource/inter/files/inter-latin-700-normal.woff?url'
import interLatinExt700 from '@fontsource/inter/files/inter-latin-ext-700-normal.woff?url'
import interVietnamese700 from '@fontsource/inter/files/inter-vietnamese-700-normal.woff?url'
import interGreek700 from '@fontsource/inter/files/inter-greek-700-normal.woff?url'
import interCyrillic700 from '@fontsource/inter/files/inter-cyrillic-700-normal.woff?url'
import interLatin700Italic from '@fontsource/inter/files/inter-latin-700-italic.woff?url'
import interLatinExt700Italic from '@fontsource/inter/files/inter-latin-ext-700-italic.woff?url'
import interLatin300 from '@fontsource/inter/files/inter-latin-300-normal.woff?url'
import interLatinExt300 from '@fontsource/inter/files/inter-latin-ext-300-normal.woff?url'
import interLatin500 from '@fontsource/inter/files/inter-latin-500-normal.woff?url'
import interLatinExt500 from '@fontsource/inter/files/inter-latin-ext-500-normal.woff?url'
import interLatin600 from '@fontsource/inter/files/inter-latin-600-normal.woff?url'
import interLatinExt600 from '@fontsource/inter/files/inter-latin-ext-600-normal.woff?url'
import interLatin800 from '@fontsource/inter/files/inter-latin-800-normal.woff?url'
import interLatinExt800 from '@fontsource/inter/files/inter-latin-ext-800-normal.woff?url'
import interLatin900 from '@fontsource/inter/files/inter-latin-900-normal.woff?url'
import interLatinExt900 from '@fontsource/inter/files/inter-latin-ext-900-normal.woff?url'

export interface ShippedFont {
  family: string
  weight: number
  style: 'normal' | 'italic'
  /** The files that share the face's characters. */
  urls: readonly string[]
}

/** Open fonts that come with the program, so that a slide looks the same on every machine. Arial's is of equal widths. */
export const shippedFonts: readonly ShippedFont[] = [
  {
    family: 'Arial',
    weight: 400,
    style: 'normal',
    urls: [arimoLatin400, arimoLatinExt400, arimoVietnamese400, arimoGreek400, arimoCyrillic400, arimoHebrew400],
  },
  { family: 'Arial', weight: 400, style: 'italic', urls: [arimoLatin400Italic, arimoLatinExt400Italic] },
  {
    family: 'Arial',
    weight: 700,
    style: 'normal',
    urls: [arimoLatin700, arimoLatinExt700, arimoVietnamese700, arimoGreek700, arimoCyrillic700, arimoHebrew700],
  },
  { family: 'Arial', weight: 700, style: 'italic', urls: [arimoLatin700Italic, arimoLatinExt700Italic] },
  {
    family: 'Inter',
    weight: 400,
    style: 'normal',
    urls: [interLatin400, interLatinExt400, interVietnamese400, interGreek400, interCyrillic400],
  },
  { family: 'Inter', weight: 400, style: 'italic', urls: [interLatin400Italic, interLatinExt400Italic] },
  {
    family: 'Inter',
    weight: 700,
    style: 'normal',
    urls: [interLatin700, interLatinExt700, interVietnamese700, interGreek700, interCyrillic700],
  },
  { family: 'Inter', weight: 700, style: 'italic', urls: [interLatin700Italic, interLatinExt700Italic] },
  { family: 'Inter', weight: 300, style: 'normal', urls: [interLatin300, interLatinExt300] },
  { family: 'Inter', weight: 500, style: 'normal', urls: [interLatin500, interLatinExt500] },
  { family: 'Inter', weight: 600, style: 'normal', urls: [interLatin600, interLatinExt600] },
  { family: 'Inter', weight: 800, style: 'normal', urls: [interLatin800, interLatinExt800] },
  { family: 'Inter', weight: 900, style: 'normal', urls: [interLatin900, interLatinExt900] },
]
