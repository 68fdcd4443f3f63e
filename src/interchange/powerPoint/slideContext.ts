import type { Layer } from '../../layers/layer.ts'
import type { DeckPart } from './deckPackage.ts'
import type { Maybe } from './xml.ts'

/** What the elements of one slide are read against. */
export interface SlideContext {
  slide: DeckPart
  slideNumber: number
  layout: DeckPart | undefined
  master: DeckPart | undefined
  /** Its `a:themeElements`. */
  theme: Maybe
  defaultTextStyle: Maybe
  /** Canvas pixels for each of the deck's units of length. */
  scale: number
  /** The reference to a part's picture; undefined when the package lacks it. */
  resolvePicture(part: DeckPart, relationshipId: string): string | undefined
  /**
   * Plain rectangles for shapes that can't be drawn. They stay only where words would be lost on what lies behind them.
   */
  standIns: Set<Layer>
  /** `loss`: how the person is told of it. */
  warn(warning: string, loss?: string): void
}
