import type { LiveSlide } from '../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { coverCanvas } from '../../layers/fitLayers.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { buildClearedDeck, listOverlays, slideOfLive } from '../../presenting/console/forAudience/index.ts'
import type { Pointers } from '../../services/orvane/client/index.ts'
import { DEFAULT_SCREEN_FORMAT_ID, type LiveSnapshot } from '../../services/orvane/snapshot/records.ts'
import { variantKeyFor } from '../../services/orvane/snapshot/variants.ts'
import { roomOnlyOverlayIds } from '../interaction/overlaySlides.ts'
import { buildDeckSnapshot, loadedDeck, runtimeScreenFormatIdsFor, type Deck } from './decks.ts'

const { getState } = useEditorStore

/** What the console does not know of what the audience is to see. */
export const showing = {
  /** Stands in front of the slide on air, as the countdown of a game does. */
  card: null as HeskSlide | null,
  /** The slide on which the operator cleared the background. */
  clearedOnSlideId: null as string | null,
}

/** The snapshot for what was on air when it was built. */
export interface Built extends Deck {
  raw: LiveSnapshot
  screenFormatIds: string[]
  card: HeskSlide | null
  /** The slide at the end that receivers are pointed at while no slide of the deck is on air. */
  restingId: string | null
}

function restingSlide(): HeskSlide {
  const carried = getState().ovcLiveBackground?.layer
  const layers = carried ? [coverCanvas(carried, DEFAULT_CANVAS_SIZE)] : []
  return buildClearedDeck(DEFAULT_SCREEN_FORMAT_ID, DEFAULT_CANVAS_SIZE, layers).slide
}
const emptyDeck = (): Deck => ({
  file: { ...buildClearedDeck(DEFAULT_SCREEN_FORMAT_ID, DEFAULT_CANVAS_SIZE, []).file, slides: [] },
  projectPath: getState().ovcLiveBackground?.projectPath ?? null,
  themes: {},
})

/** A background that the deck brings itself is found in it: only one from elsewhere has to be named. */
function foreignBackground({ slides }: HeskFile) {
  const layer = getState().ovcLiveBackground?.layer
  const isOwn = slides.some(({ variants }) =>
    Object.values(variants).some(({ layers }) => layers.some(({ id }) => id === layer?.id)),
  )
  return layer && !isOwn ? layer : null
}

/** With nothing on air the loaded deck goes along, so that its media are there before its first slide. A held session shows none. */
export async function buildOnAir({ isHeld = false, goingLive = false } = {}): Promise<Built> {
  const state = getState()
  const live = isHeld ? null : state.ovcLiveSlide
  const { file, projectPath, themes } = live ?? (isHeld ? null : loadedDeck()) ?? emptyDeck()
  const { card, clearedOnSlideId } = showing
  const resting = card ?? (live ? undefined : restingSlide())
  const screenFormatIds = runtimeScreenFormatIdsFor({ goingLive })
  const overlayLibrarySlides = listOverlays(state).map(({ slide }) =>
    roomOnlyOverlayIds.has(slide.id)
      ? { ...slide, overlayFormats: [DEFAULT_SCREEN_FORMAT_ID, ...screenFormatIds] }
      : slide,
  )
  const sent = resting ? { ...file, slides: [...file.slides, resting] } : file
  const snapshot = await buildDeckSnapshot(
    { file: sent, projectPath, themes },
    {
      runtimeScreenFormatIds: screenFormatIds,
      extraLanguages: state.ovFulfilledLanguageRequests,
      liveBackground: { carried: foreignBackground(file), clearedOnSlideId },
      overlayLibrarySlides,
      endsBackgroundAt: resting,
    },
  )
  // Nobody may browse a deck that is not on air.
  const raw = resting ? { ...snapshot, attendeeBrowse: undefined } : snapshot
  return { file, projectPath, themes, raw, screenFormatIds, card, restingId: resting?.id ?? null }
}

export function pointersAt(snapshot: LiveSnapshot, slideId: string, live?: LiveSlide | null): Pointers {
  const slide = snapshot.slides.find(({ id }) => id === slideId)
  const language = live ? slideOfLive(live)?.primaryLanguage : undefined
  const step = typeof live?.buildStep === 'number' && { buildStep: live.buildStep }
  return Object.fromEntries(
    snapshot.formats.flatMap(({ id }) => {
      const variantId = slide && variantKeyFor(slide, id, language)
      return variantId ? [[id, { slideId, variantId, ...step }]] : []
    }),
  )
}

/** Where receivers are to stand now; null when this snapshot does not hold what is on air. */
export function pointersOf(built: Built): Pointers | null {
  const { raw, file, card, restingId } = built
  const { ovcLiveSlide: live } = getState()
  if (card !== showing.card) return null
  if (card || !live) return restingId ? pointersAt(raw, restingId) : null
  const isIn = !restingId && live.file.id === file.id && raw.slides.some(({ id }) => id === live.slideId)
  return isIn ? pointersAt(raw, live.slideId, live) : null
}
