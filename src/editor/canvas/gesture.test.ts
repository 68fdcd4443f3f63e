import { beforeEach, expect, it, vi } from 'vitest'
import { box, openSlides, slideOf } from '../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { dragOverlay } from './dragOverlay.ts'
import { begin, cancel, commit, handleGestureKey, runningGesture } from './gesture.ts'

const { getState, setState } = useEditorStore
const places = () => getState().layers.map(({ x, y }) => [x, y])
const drag = (x: number) => {
  begin('move', ['a'])
  dragOverlay.set('a', { x })
}

beforeEach(() => {
  cancel()
  openSlides([slideOf('s', { 'en.hd': [box('a'), box('b', { zIndex: 1 })] }), slideOf('t', { 'en.hd': [box('a')] })])
})

it('saves and records each of two quick gestures', () => {
  const flagsAtSave: unknown[][] = []
  const save = () => flagsAtSave.push([getState().isDragging, getState().transformInProgress])
  setState({ triggerAutoSave: save } as never)
  drag(10)
  expect(getState().isDragging).toBe(true)
  commit()
  begin('resize', ['a'])
  expect(getState().transformInProgress).toEqual({ kind: 'resize', layerIds: ['a'] })
  dragOverlay.set('a', { width: 300 })
  commit()
  expect(flagsAtSave.length).toBeGreaterThan(1)
  expect(flagsAtSave.every(([isDragging, transform]) => !isDragging && !transform)).toBe(true)
  getState().undo()
  expect(getState().layers[0]).toMatchObject({ x: 10, width: 150 })
  getState().undo()
  expect(places()[0]).toEqual([0, 0])
})

it.each([
  ['Escape', () => handleGestureKey({ key: 'Escape', ctrlKey: false, metaKey: false })],
  ['its undo keys', () => handleGestureKey({ key: 'z', ctrlKey: true, metaKey: false })],
  ['an undo from the menu', () => getState().undo()],
  ['another slide with a layer of the same id', () => void getState().setActiveSlide('t')],
])('%s takes a running gesture back', (_name, interrupt) => {
  drag(5)
  commit()
  const told = vi.fn()
  begin('move', ['a'], told)
  dragOverlay.set('a', { x: 99 })
  interrupt()
  expect(told).toHaveBeenCalledOnce()
  commit()
  expect([runningGesture(), dragOverlay.hasAny(), getState().isDragging]).toEqual([null, false, false])
  expect(places()[0]![0]).not.toBe(99)
})

it('lets no command through that would change what the hand holds', () => {
  const press = { key: 'Delete', ctrlKey: false, metaKey: false }
  expect(handleGestureKey(press)).toBe(false)
  drag(5)
  expect(handleGestureKey(press)).toBe(true)
  expect(handleGestureKey({ ...press, key: 'Shift' })).toBe(false)
  expect(runningGesture()).toBe('move')
})

it('a gesture that changed nothing leaves no step', () => {
  const before = getState().historyIndex
  begin('move', ['a'])
  commit()
  expect(getState().historyIndex).toBe(before)
})
