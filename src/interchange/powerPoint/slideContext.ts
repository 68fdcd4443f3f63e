import type { DeckPart } from './deckPackage.ts'
import type { Maybe } from './xml.ts'

/** What the elements of one slide are read against. */
export interface SlideContext {
  slide: DeckPart
  layout: DeckPart | undefined
  master: DeckPart | undefined
  /** Its `a:themeElements`. */
  theme: Maybe
  defaultTextStyle: Maybe
  /** Canvas pixels for each of the deck's units of length. */
  scale: number
  /** The reference to a part's picture; undefined when the package lacks it. */
  resolvePicture(part: DeckPart, relationshipId: string): string | undefined
  warn(warning: string): void
}
