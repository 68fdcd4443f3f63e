import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { startConsole } from '../consoleFixture.ts'
import { changeWorkspace } from '../outputs/workspace.ts'
import { consolePorts } from '../ports.ts'
import { screenHealthNoteActivity, screenHealthRecompute, screenHealthStartTicking } from './healthRecords.ts'
import { buildRendererRows, healthTextOf } from './rendererRows.ts'

const { getState } = useEditorStore
let count = 0
function have(...all: Partial<OutputDestination>[]): string {
  const usual = { kind: 'popout', label: 'Screen', status: 'armed', opts: {} } as const
  changeWorkspace(({ programRenderSourceId: renderSourceId }) => ({
    destinations: all.map((fields) => ({ id: `output ${++count}`, renderSourceId, ...usual, ...fields })),
  }))
  return `output ${count}`
}
function rows() {
  const { ovcWorkspace, screenHealthRows: healthRows } = getState()
  return buildRendererRows({
    ...ovcWorkspace!,
    healthRows,
    activeFormatId: 'hd',
    renderFormatSources: {},
    shapeCtx: {},
  })
}

beforeEach(() => {
  startConsole()
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const broken = 'Not delivering a picture — '
it.each<[Partial<OutputDestination>[], string]>([
  [[], 'No screen on this renderer yet'],
  [[{ status: 'error' }], 'Not armed'],
  [[{}, { kind: 'ov-device' }], 'Live'],
  [[{ kind: 'ov-device' }], 'Assigned — the screen plays it on its own'],
  [[{}, { recovering: true }], `${broken}recovering`],
  [
    [{ kind: 'native-display', displayCoverage: { covering: false } }],
    `${broken}the window is no longer covering its display`,
  ],
  [[{ kind: 'record' }], `${broken}no frame confirmed in the last few seconds`],
])('tells of %j: %s', (destinations, detail) => {
  have(...destinations)
  screenHealthRecompute()
  expect(rows().map(({ healthDetail }) => healthDetail)).toEqual([detail])
})

it('names the output without a picture, among several', () => {
  have({ label: 'Hall' }, { label: 'Foyer', recovering: true })
  screenHealthRecompute()
  expect(rows().map(healthTextOf)).toEqual([`${broken}recovering · Foyer`])
})

it('lists what no renderer feeds, and the program first', () => {
  have({ renderSourceId: undefined })
  changeWorkspace(() => ({ programRenderSourceId: 'gone', renderSources: [{ id: 's', label: ' ', intent: 'stage' }] }))
  expect(rows().map(({ label }) => label)).toEqual(['Program', 'Confidence Monitor', 'Unrouted'])
})

it('restarts a sender that went silent once, and keeps no clock for windows', async () => {
  const startNdi = vi.fn<() => Promise<object>>().mockResolvedValue({})
  Object.assign(globalThis.desktopAPI!.orvanePopout, { startNdi, stopNdi: async () => ({}) })
  consolePorts.outputs.kinds = ['ndi']
  onTestFinished(screenHealthStartTicking())
  expect(getState().screenHealthRows.map(({ kind }) => kind)).toEqual(['preview', 'popout', 'phones', 'tv', 'site'])
  expect(vi.getTimerCount()).toBe(0)
  const id = have({ kind: 'ndi', armedIntent: true })
  screenHealthNoteActivity(id)
  await vi.advanceTimersByTimeAsync(2999)
  expect(rows()[0]!.health).toBe('live')
  await vi.advanceTimersByTimeAsync(1)
  expect(rows()[0]!.health).toBe('stalled')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(startNdi).toHaveBeenCalledTimes(1)
})
