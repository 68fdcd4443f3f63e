import type { ImportedSlide } from '../../hooks/editorStore/legacy/importedSlides.ts'
import type { SongBlock } from '../../model/records.ts'

/** What differs from the original, in the person's words, with the numbers of the slides on which it does. */
export type Losses = Map<string, Set<number>>
export const noteLoss = (losses: Losses, loss: string, slideNumber: number): void =>
  void losses.set(loss, (losses.get(loss) ?? new Set<number>()).add(slideNumber))

export interface SongFacts {
  musicKey?: string
  ccli?: string
  author?: string
  copyright?: string
}
/** A deck as its reader hands it over. */
export interface SlideImportResult {
  slides: (ImportedSlide & { sectionGroup?: string })[]
  /** By what the slides have as their picture's address. */
  assets: Map<string, Blob>
  context?: SongFacts
  /** For the log. */
  warnings?: string[]
  losses?: Losses
}

const mostNumbers = 8
export const describeLosses = (losses: Losses = new Map()): string[] =>
  Array.from(losses, ([loss, slides]) => {
    const more = slides.size > mostNumbers ? ` and ${slides.size - mostNumbers} more` : ''
    return `${loss} (slide${slides.size > 1 ? 's' : ''} ${[...slides].slice(0, mostNumbers).join(', ')}${more})`
  })

export function songOf({ ccli, musicKey, author, copyright }: SongFacts = {}): SongBlock | undefined {
  const ccliNumber = ccli === '0' ? undefined : ccli
  if (!ccliNumber && !musicKey && !author) return undefined
  return {
    key: musicKey ?? '',
    ...(ccliNumber && { ccliNumber }),
    ...(author && { author }),
    ...(copyright && { copyright }),
  }
}
