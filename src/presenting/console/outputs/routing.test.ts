import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { OutputDestination, PresentingWorkspace } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ovcActivateSlide } from '../air/activation.ts'
import { ovcPreviewScene, ovcSetBusMode, ovcTake } from '../air/buses.ts'
import { ovcClearSlide } from '../air/clears.ts'
import { deckOf, layerOf, layersOn, screens, startConsole } from '../consoleFixture.ts'
import { ovcLoadActivePresentation } from '../deck/deck.ts'
import { resolveDestinationFormat } from './destinationFormat.ts'
import {
  findDestination,
  ovcAddDestination,
  ovcAddDestinationForRenderSource,
  ovcArmDestination,
  ovcDisarmDestination,
  ovcUpdateDestination,
} from './destinations.ts'
import { recordingFilePath } from './recordingName.ts'
import {
  ovcAddRenderSource,
  ovcDuplicateRenderSource,
  ovcRemoveRenderSource,
  ovcSetDestinationContent,
} from './routing.ts'
import { migrateWorkspaceRenderSources } from './upkeep.ts'
import { createDefaultWorkspace } from './workspace.ts'

const { getState } = useEditorStore
const workspace = () => getState().ovcWorkspace!
const output = (id: string, opts: object, kind: OutputDestination['kind'] = 'popout'): OutputDestination => ({
  id,
  kind,
  label: id,
  status: 'not-armed',
  opts: { ...opts },
})

beforeEach(async () => {
  startConsole()
  const deck = deckOf({ a: { layers: [layerOf('words'), layerOf('sea', { tier: 'background' })] }, b: {} })
  deck.slides[0]!.variants['en.stage.main'] = { canvasSize: deck.defaultSize, layers: [layerOf('notes')] }
  await ovcLoadActivePresentation(deck)
})
afterEach(() => vi.unstubAllGlobals())

it.each([
  ['follows the console', {}, {}, [null, 'follow-active', null]],
  ['takes its pin first', { requestedFormatId: 'story' }, { intent: 'stage' }, ['vertical', 'pin', null]],
  [
    'is a sign of its own shape',
    { width: 720, height: 1280 },
    { intent: 'signage' },
    ['signage-portrait', 'resolved', null],
  ],
  ['wears the active theme on stage', {}, { intent: 'stage' }, ['stage', 'resolved', 'active']],
  [
    'wears its own before',
    { stageThemeId: 'own' },
    { intent: 'stage', themeId: 'shared' },
    ['stage', 'resolved', 'own'],
  ],
] as const)('a screen %s', (_case, opts, source, expected) => {
  const context = { workspaceActiveThemeId: 'active' }
  const render = resolveDestinationFormat(output('x', opts), { id: 's', label: '', ...source }, context)
  expect([render.formatId, render.source, render.themeId]).toEqual(expected)
})

it('gives each screen its own picture, and a change only to the screen that it concerns', async () => {
  const stage = (await ovcAddDestinationForRenderSource(
    ovcAddRenderSource({ label: 'Band', intent: 'stage' }),
    'popout',
  ))!
  await ovcActivateSlide('a')
  expect([layersOn('room'), layersOn(stage)]).toEqual([['sea', 'words'], ['notes']])
  expect(screens.get(stage)!.state.motion.preset).toBe('cut')
  await ovcSetDestinationContent(stage, { showBackgrounds: true })
  expect([screens.get('room')!.posts, layersOn(stage)]).toEqual([1, ['sea', 'notes']])
  await ovcSetDestinationContent(stage, { showBackgrounds: null })
  await ovcClearSlide()
  expect([layersOn('room'), layersOn(stage)]).toEqual([['sea'], []])
})

it('lets a bus show a scene of its own until it follows again', async () => {
  const sourceId = ovcDuplicateRenderSource(workspace().programRenderSourceId)
  const lobby = (await ovcAddDestinationForRenderSource(sourceId, 'popout'))!
  const busId = workspace().buses[1]!.id
  await ovcPreviewScene(busId, { projectId: '', fileId: 'deck', slideId: 'b' })
  await ovcTake(busId)
  await ovcActivateSlide('a')
  await ovcDisarmDestination(lobby)
  screens.delete(lobby)
  await ovcArmDestination(lobby)
  expect([layersOn('room'), layersOn(lobby)]).toEqual([['sea', 'words'], ['b-words']])
  await ovcSetBusMode(busId, 'follow')
  expect(layersOn(lobby)).toEqual(['sea', 'words'])
  await ovcRemoveRenderSource(sourceId)
  await ovcActivateSlide('b')
  expect([workspace().buses.length, layersOn(lobby)]).toEqual([1, ['sea', 'b-words']])
})

it('asks once before a stream starts, and gives senders names of their own', async () => {
  const stream = ovcAddDestination('rtmp')!
  await ovcArmDestination(stream)
  await ovcArmDestination(stream)
  expect([getState().ovcPublicPreflight?.ids, findDestination(stream)!.status]).toEqual([[stream], 'not-armed'])
  const [, second] = [1, 2].map(() => ovcAddDestination('ndi', {}, workspace().programRenderSourceId)!)
  expect(findDestination(second!)!.opts['sourceName']).toBe('Program 2')
  ovcUpdateDestination(second!, { opts: { sourceName: 'Program' } })
  expect(findDestination(second!)!.opts).toEqual({ sourceName: 'Program 2', sourceNameIsDefault: false })
})

it('keeps a recording in its folder, whatever it is called', () => {
  const take = { at: new Date(2025, 0, 5, 9, 3), renderer: '../A/B', session: '' }
  const opts = { filenamePattern: '../{renderer} {date} {time} {session}', container: '../x' }
  expect(recordingFilePath('/w', opts, take)).toBe('/w/Recordings/--A-B 2025-01-05 09-03.mp4')
})

it('brings the pins and themes of an older workspace to its renderers, once', () => {
  const destinations = [
    output('one', { requestedFormatId: 'stage', stageThemeId: 'A' }),
    output('two', { requestedFormatId: 'stage', stageThemeId: 'A' }),
    output('wide', { requestedFormatId: 'square', width: 1280, height: 720 }),
    { ...output('x', { stageThemeId: 'A' }), renderSourceId: 'old' },
    { ...output('y', { stageThemeId: 'B' }), renderSourceId: 'old' },
  ]
  const renderSources = [{ id: 'old', label: 'Old', formatId: 'hd' }]
  const old: PresentingWorkspace = { ...createDefaultWorkspace(), renderSources, destinations }
  const migrated = migrateWorkspaceRenderSources(old)!
  expect(migrated.renderSources.map(({ id: _id, ...source }) => source)).toEqual([
    { label: 'Old', intent: 'stage', themeConflict: true },
    { label: 'Render', intent: 'stage', themeId: 'A' },
    { label: 'Render', intent: null, pinConflict: true },
  ])
  expect(migrated.destinations.map(({ opts }) => Object.keys(opts).length)).toEqual([0, 0, 3, 1, 1])
  expect(migrateWorkspaceRenderSources(migrated)).toBeNull()
})
