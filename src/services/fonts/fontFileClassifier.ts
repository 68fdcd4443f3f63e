import type { PartialFontClassification } from './fontClasses.ts'
import { parseFont, type ParsedFont } from './parsedFont.ts'
import { tableReader } from './sfnt.ts'

interface Panose {
  structure: string | null
  displayScore: number
}
/** The ten numbers by which a font describes its look: the kind first, then for Latin text its serifs. */
function readPanose([kind = 0, serifs = 0, weight = 0, proportion = 0]: number[]): Panose {
  const displayScore = weight >= 9 ? 60 : 0
  if (kind === 3) return { structure: 'script', displayScore: 50 }
  if (kind === 4) return { structure: 'display', displayScore: 90 }
  if (kind === 5) return { structure: 'symbol', displayScore: 0 }
  if (kind !== 2) return { structure: null, displayScore }
  if (proportion === 9) return { structure: 'monospace', displayScore }
  if (serifs >= 11 && serifs <= 15) return { structure: 'sans', displayScore }
  if (serifs >= 2 && serifs <= 10) return { structure: serifs === 4 || serifs === 5 ? 'slab' : 'serif', displayScore }
  return { structure: null, displayScore }
}

const hasFixedPitch = (font: ParsedFont): boolean => {
  const [narrow, wide] = ['i', 'W'].map((letter) => font.shape(letter)[0]?.advance)
  return (tableReader(font.table('post')).uint32(12) ?? 0) > 0 || (narrow !== undefined && narrow === wide)
}

function classify(font: ParsedFont): PartialFontClassification {
  const os2 = tableReader(font.table('OS/2'))
  const isMonospace = hasFixedPitch(font)
  const panose = Array.from({ length: 10 }, (_, index) => os2.byte(32 + index) ?? 0)
  const look = !isMonospace && panose.some(Boolean) ? readPanose(panose) : { structure: null, displayScore: 0 }
  const structure = isMonospace ? 'monospace' : look.structure
  const covers = (letter: string) => font.covers(letter.codePointAt(0)!)
  return {
    structure,
    structureConfidence: structure ? (isMonospace ? 0.9 : panose[1]! > 1 ? 0.85 : 0.6) : 0,
    themes: [],
    feelings: {},
    seasons: [],
    displayScore: Math.max(look.displayScore, font.weight >= 900 ? 40 : 0),
    properties: { isMonospace, weight: font.weight, isItalic: font.isItalic, isVariable: font.weightRange !== null },
    scripts: {
      latin: covers('a'),
      greek: covers('α'),
      cyrillic: covers('я'),
      hebrew: covers('ש'),
      arabic: covers('ب'),
    },
    embedding: { isRestricted: ((os2.uint16(8) ?? 0) & 0xf) === 2 },
    source: structure ? 'binary' : 'unknown',
  }
}

/** What the file itself tells; null when it can't be read. */
export function classifyFontFile(family: string, bytes: Uint8Array): PartialFontClassification | null {
  let font: ParsedFont | null
  try {
    font = parseFont(bytes)
  } catch (error) {
    console.warn(`[fontBinaryClassifier] parse failed for "${family}":`, error)
    return null
  }
  if (!font || (!font.unitsPerEm && !font.table('OS/2'))) return null
  try {
    return classify(font)
  } catch (error) {
    console.warn(`[fontBinaryClassifier] read failed for "${family}":`, error)
    return null
  }
}
