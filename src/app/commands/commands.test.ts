import { expect, it } from 'vitest'
import { appMenu, listMenuItems } from '../../../bridge/appMenu.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createShapeLayer } from '../../layers/factories.ts'
import { findCommand, handleCommandKeys, listCommands, runCommand } from '../../ui/commands/registry.ts'
import { gatherCommands, givenCommands } from './gatherCommands.ts'

gatherCommands()
const given = givenCommands()
const press = (key: string, more: object = {}) =>
  ({ key, code: '', ctrlKey: false, metaKey: false, shiftKey: false, altKey: false, target: null, ...more }) as never

it('knows every command once, each with a place in the menu and keys of its own', () => {
  const items = new Map(appMenu.flatMap((menu) => listMenuItems(menu.entries)).map((item) => [item.id, item]))
  const ids = given.map(({ id }) => id)
  expect(ids.filter((id, index) => ids.indexOf(id) !== index)).toEqual([])
  expect(
    given.filter(({ id, menuAfter }) => !items.has(id) && !items.has(menuAfter ?? '')).map(({ id }) => id),
  ).toEqual([])
  const keys = listCommands().flatMap((command) => command.keys)
  expect(keys.filter((one, index) => keys.indexOf(one) !== index)).toEqual([])
})

it('runs the same command from menu and key, and leaves a key alone when there is nothing to do', () => {
  useEditorStore.setState({ editorMode: 'home', selectedLayerIds: [] })
  expect(handleCommandKeys(press('Delete'))).toBe(false)
  expect(runCommand('delete')).toBe(false)
  useEditorStore.setState({ editorMode: 'design', fullscreenPreviewOpen: false })
  expect(handleCommandKeys(press('f'))).toBe(true)
  expect(useEditorStore.getState().fullscreenPreviewOpen).toBe(true)
  expect([findCommand('nobody'), runCommand('nobody')]).toEqual([undefined, false])
})

it('converts the selected layer only into what it can become', () => {
  const layer = { ...createShapeLayer(0, 0, 'rect'), id: 'a' }
  useEditorStore.setState({ editorMode: 'design', layers: [layer], selectedLayerIds: ['a'] })
  expect([runCommand('convert-to-outlines'), runCommand('save-as-component')]).toEqual([false, false])
  expect(runCommand('convert-to-path')).toBe(true)
  expect(useEditorStore.getState().layers[0]!.type).toBe('vector')
  useEditorStore.setState({ layers: [], selectedLayerIds: [] })
})

it.each(['group', 'frame'] as const)('cuts, pastes and duplicates a %s with what it holds', (type) => {
  const held = { ...createShapeLayer(0, 0, 'rect'), id: 'held', parentId: 'holder' }
  const holder = { ...createShapeLayer(0, 0, 'rect'), id: 'holder', type }
  const { getState } = useEditorStore
  useEditorStore.setState({
    editorMode: 'design',
    activeSlideId: 'slide',
    layers: [holder, held],
    selectedLayerIds: ['holder'],
  })
  const heldIn = () => getState().layers.map(({ parentId }) => getState().layers.findIndex(({ id }) => id === parentId))
  runCommand('cut')
  expect(getState().layers).toEqual([])
  runCommand('paste')
  expect(heldIn()).toEqual([-1, 0])
  runCommand('duplicate')
  expect(heldIn()).toEqual([-1, 0, -1, 2])
  useEditorStore.setState({ activeSlideId: null, layers: [], selectedLayerIds: [], clipboard: [] })
})

it('leaves keys to the text that has the cursor, and to an open dialog', () => {
  const text = { closest: (selector: string) => (selector.includes('textarea') ? {} : null) }
  useEditorStore.setState({ editorMode: 'design', fullscreenPreviewOpen: false })
  expect(handleCommandKeys(press('f', { target: text }))).toBe(false)
  expect(handleCommandKeys(press('z', { ctrlKey: true, target: text }))).toBe(false)
  const dialog = { closest: (selector: string) => (selector.includes('dialog') ? {} : null) }
  expect(handleCommandKeys(press('s', { ctrlKey: true, target: dialog }))).toBe(false)
})
