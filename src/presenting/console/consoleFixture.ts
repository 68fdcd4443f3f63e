import { vi } from 'vitest'
import { initialConsoleDeck } from '../../hooks/editorStore/consoleSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import type { OutputSlidePayload, SlideRenderState } from '../../layers/renderState.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { buildClearedDeck } from './air/renderStates.ts'
import { createDefaultWorkspace } from './outputs/workspace.ts'
import { forgetPosted } from './air/posting.ts'
import { startProviders } from './air/startProviders.ts'

/** The slides that outputs were told to build ahead, by their keys. */
export const prepared: string[] = []

/** By destination: what it shows now, and how often it was told. */
export const screens = new Map<string, { state: SlideRenderState; posts: number }>()
export const layersOn = (id: string) => screens.get(id)?.state.layers.map((layer) => layer.id)

let endProviders = () => {}
/** For the console's tests: one output that is on, and what it was sent to show. */
export function startConsole() {
  const sent: OutputSlidePayload[] = []
  prepared.length = 0
  screens.clear()
  forgetPosted('room')
  const postSlide = async (id: string, payload: OutputSlidePayload) => {
    if (payload.renderState) screens.set(id, { state: payload.renderState, posts: (screens.get(id)?.posts ?? 0) + 1 })
    if (payload.prewarmState) prepared.push(payload.prewarmState.slideKey)
    else sent.push(payload)
  }
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    orvanePopout: { postSlide, open: async () => ({}), close: async () => ({}) },
  })
  // Node has no window that could tell of a sign-in.
  for (const name of ['addEventListener', 'removeEventListener']) vi.stubGlobal(name, () => {})
  const output = { id: 'room', kind: 'popout' as const, label: 'Room', status: 'armed' as const, opts: {} }
  const ovcWorkspace = { ...createDefaultWorkspace(), destinations: [output] }
  useEditorStore.setState({ ...initialConsoleDeck(), ovcWorkspace, ovcHeldDestinationIds: {} })
  endProviders()
  endProviders = startProviders()
  return sent
}

export const layerOf = (id: string, more: Partial<Layer> = {}): Layer =>
  ({ id, type: 'shape', name: id, x: 0, y: 0, width: 9, height: 9, zIndex: 0, ...more }) as Layer

export function deckOf(slides: Record<string, Partial<HeskSlide> & { layers?: Layer[] }>, id = 'deck'): HeskFile {
  const { slide, file } = buildClearedDeck('hd', { width: 1920, height: 1080 }, [])
  return {
    ...file,
    id,
    name: id,
    slides: Object.entries(slides).map(([slideId, { layers, ...more }], order) => ({
      ...slide,
      id: slideId,
      name: slideId,
      order,
      variants: { 'en.hd.main': { canvasSize: file.defaultSize, layers: layers ?? [layerOf(`${slideId}-words`)] } },
      ...more,
    })),
  }
}
