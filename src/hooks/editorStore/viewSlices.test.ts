import { beforeEach, expect, it, vi } from 'vitest'
import { penDraftOverlay } from '../../geometry/penDraft.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { resolveEditorThemeId } from './editorTheme.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

const get = useEditorStore.getState
beforeEach(() => openSlides([slideOf('s', { 'en.hd': [box('a')] })]))

it('keeps sizes and zoom inside their limits', () => {
  for (const [given, kept] of [
    [1, 2],
    [1000.4, 1000],
    [7.5, 8],
  ] as const) {
    get().setGridSize(given)
    expect(get().gridSize).toBe(kept)
  }
  get().setCameraZoom(25)
  expect(get().cameraZoom).toBe(10)
  get().setCameraZoom(0)
  expect(get().cameraZoom).toBe(0.1)
})

it('fits the slide into what the panels leave free', () => {
  useEditorStore.setState({
    viewportDimensions: { width: 1920, height: 1080 },
    leftPanelWidth: 240,
    rightPanelOpen: true,
  })
  get().fitToScreen()
  expect(get().cameraZoom).toBeCloseTo(1172 / 1920)
  useEditorStore.setState({ viewportDimensions: { width: 10, height: 10 } })
  get().fitToScreen()
  expect(get().cameraZoom).toBe(0.05)
})

it('keeps a drawn path when the pen is put down, and clears the selection for the hand', () => {
  const drawn = (...anchors: { x: number; y: number }[]) => {
    get().setActiveTool('pen')
    penDraftOverlay.set({ draft: { anchors }, color: '#ff0000', width: 2 })
    get().setActiveTool('select')
  }
  drawn({ x: 10, y: 10 }, { x: 50, y: 20 })
  expect(get().layers.at(-1)).toMatchObject({ name: 'Path', x: 10, width: 40, vector: { stroke: '#ff0000' } })
  drawn({ x: 10, y: 10 })
  expect(penDraftOverlay.get()).toBeNull()
  get().setActiveTool('pen')
  get().selectLayer('a')
  get().setActiveTool('pan')
  expect(get().layers).toHaveLength(2)
  expect(get().selectedLayerIds).toEqual([])
})

it('saves guides when they are placed and when a drag has ended', () => {
  const triggerAutoSave = vi.fn()
  useEditorStore.setState({ triggerAutoSave })
  const ids = [get().addGuide('hd', 'x', 10.4), get().addGuide('hd', 'y', 5)]
  expect(new Set(ids).size).toBe(2)
  get().moveGuide('hd', ids[0]!, 20.6)
  expect(triggerAutoSave).toHaveBeenCalledTimes(2)
  expect(get().guidesByFormat.hd?.map(({ position }) => position)).toEqual([21, 5])
  get().removeGuide('hd', ids[1]!)
  get().clearGuides('other')
  expect(get().guidesByFormat).toEqual({ hd: [{ id: ids[0], axis: 'x', position: 21 }] })
  expect(triggerAutoSave).toHaveBeenCalledTimes(4)
})

it('ends background tasks whatever their jobs do', () => {
  get().registerTask({ id: 't', kind: 'download', label: 'Pack', progress: 0.4 })
  get().registerTask({
    id: 'u',
    kind: 'upload',
    label: 'Design',
    cancel: () => {
      throw new Error('gone')
    },
  })
  get().cancelTask('u')
  get().updateTask('nobody', { progress: 1 })
  get().failTask('t', 'No connection')
  expect(get().activeTasks).toMatchObject({
    t: { status: 'failed', progress: 0.4, error: 'No connection' },
    u: { status: 'cancelled' },
  })
  expect(Object.keys(get().activeTasks)).toEqual(['t', 'u'])
  get().registerTask({ id: 't', kind: 'download', label: 'Again' })
  get().clearFinishedTasks()
  expect(get().activeTasks).toMatchObject({ t: { label: 'Again', status: 'running' } })
})

it('forgets the tokens of a cloud that is disconnected', () => {
  get().updateCloudDestination({ destination: 'dropbox', status: 'connected', accessToken: 'a', refreshToken: 'r' })
  get().disconnectCloudDestination('dropbox')
  expect(get().cloudDestinations).toEqual([{ destination: 'dropbox', status: 'disconnected' }])
})

it('names the theme of the active slide, and skips one that was deleted', () => {
  useEditorStore.setState({
    slides: [{ ...get().slides[0]!, themeRef: { themeId: 'deleted' } } as never],
    files: [{ id: 'f', name: 'F', themeId: 'song' } as never],
  })
  expect(resolveEditorThemeId(get())).toBe('deleted')
  useEditorStore.setState({ themes: [{ id: 'song' }] } as object)
  expect(resolveEditorThemeId(get())).toBe('song')
})
