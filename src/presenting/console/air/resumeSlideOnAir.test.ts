import { beforeEach, expect, it, vi } from 'vitest'
import { isControlOnly, type OutputSlidePayload } from '../../../layers/renderState.ts'

vi.mock('../outputs/outputReports.ts', () => ({ startOutputs: async () => {} }))

/** What outlives the editor's page: the outputs with their pictures, and the window's own storage. */
const shown = new Map<string, OutputSlidePayload>()
const stored = new Map<string, string>()
const sessionStorage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
}

/** The editor's page, as it begins and after a crash. */
async function loadPage() {
  vi.resetModules()
  const { deckOf, layerOf, startConsole } = await import('../consoleFixture.ts')
  const { useEditorStore } = await import('../../../hooks/useEditorStore.ts')
  const { ovcLoadActivePresentation } = await import('../deck/deck.ts')
  const { resumeSlideOnAir } = await import('./resumeSlideOnAir.ts')
  startConsole()
  vi.stubGlobal('sessionStorage', sessionStorage)
  Object.assign(globalThis.desktopAPI!.orvanePopout, {
    postSlide: async (id: string, payload: OutputSlidePayload) => {
      if (!isControlOnly(payload)) shown.set(id, payload)
    },
    requestCurrentPayload: async (id: string) => shown.get(id) ?? null,
  })
  const workspace = useEditorStore.getState().ovcWorkspace!
  const destinations = ['room', 'foyer', 'lounge'].map((id) => ({
    ...workspace.destinations[0]!,
    id,
    ...(id === 'lounge' && { renderSourceId: 'lounge' }),
  }))
  const renderSources = [...workspace.renderSources, { ...workspace.renderSources[0]!, id: 'lounge' }]
  const lounge = { ...workspace.buses[0]!, id: 'lounge', renderSourceIds: ['lounge'], mode: 'follow' as const }
  useEditorStore.setState({
    ovcWorkspace: { ...workspace, destinations, renderSources, buses: [...workspace.buses, lounge] },
  })
  const sea = { layers: [layerOf('sea', { tier: 'background' }), layerOf('words')] }
  await ovcLoadActivePresentation(
    deckOf({ one: sea, two: {}, three: {}, logo: { tier: 'overlay' } }),
    {},
    { isPrepared: true },
  )
  await resumeSlideOnAir()
  const { ovcHoldDestination } = await import('../outputs/destinations.ts')
  const [activation, overlays] = [await import('./activation.ts'), await import('./overlays.ts')]
  const [clears, stepping] = [await import('./clears.ts'), await import('./stepping.ts')]
  const { ovcSetBusMode } = await import('./buses.ts')
  const controls = { ...activation, ...overlays, ...clears, ...stepping, ovcHoldDestination, ovcSetBusMode }
  return { ...controls, getState: useEditorStore.getState }
}
const layersOn = (id: string) => {
  const { layers = [], overlayLayers = [] } = shown.get(id)?.renderState ?? {}
  return [...layers, ...overlayLayers].map((layer) => layer.id)
}

beforeEach(() => {
  shown.clear()
  stored.clear()
})

it('keeps overlays on and held outputs held after a crash of the page, and nothing that was cleared', async () => {
  let page = await loadPage()
  await page.ovcActivateSlide('one')
  await page.ovcHoldDestination('foyer')
  await page.ovcSetBusMode('lounge', 'own')
  await page.ovcSetActiveLayersAction({ stage: { showOverlays: false } })
  await page.ovcToggleOverlay('logo')
  await page.ovcActivateSlide('two')
  const before = [layersOn('room'), layersOn('foyer')]
  expect(before).toEqual([
    ['sea', 'two-words', 'logo-words'],
    ['sea', 'words'],
  ])
  page = await loadPage()
  expect(page.getState()).toMatchObject({
    ovcActiveOverlayIds: ['logo'],
    ovcLiveSlide: { slideId: 'two' },
    ovcActiveLayersAction: { targets: { stage: { showOverlays: false } } },
  })
  expect([layersOn('room'), layersOn('foyer')]).toEqual(before)

  await page.ovcClearOverlays()
  await page.ovcClearSlide()
  page = await loadPage()
  expect([page.getState().ovcLiveSlide, layersOn('room')]).toEqual([null, ['sea']])
  await page.ovcClearBackground()
  expect([layersOn('room'), layersOn('foyer')]).toEqual([[], ['sea', 'words']])
  await page.ovcNextSlide()
  expect([page.getState().ovcLiveSlide?.slideId, layersOn('room')]).toEqual(['three', ['three-words']])
  expect(layersOn('lounge')).toEqual(['sea', 'words'])
})

it('has the slide behind held outputs again after a crash of the page, when there are no others', async () => {
  const outputs = ['room', 'foyer', 'lounge']
  let page = await loadPage()
  await page.ovcActivateSlide('one')
  for (const id of outputs) await page.ovcHoldDestination(id)
  await page.ovcActivateSlide('two')
  page = await loadPage()
  expect([page.getState().ovcLiveSlide?.slideId, layersOn('room')]).toEqual(['two', ['sea', 'words']])
  await page.ovcHoldDestination('room')
  expect(layersOn('room')).toEqual(['sea', 'two-words'])
  await page.ovcHoldDestination('room')
  await page.ovcClearSlide()
  page = await loadPage()
  expect(page.getState().ovcLiveSlide).toBeNull()
})
