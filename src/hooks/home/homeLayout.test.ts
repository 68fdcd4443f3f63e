import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createStore } from 'zustand'
import { createHomeSlice } from '../editorStore/homeSlice.ts'
import type { EditorState } from '../editorStore/state.ts'
import { readHomePage } from './homePage.ts'
import { findZone, listZones, splitKey, type LayoutNode, type Split } from './layoutTree.ts'

const workspace = vi.hoisted(() => ({ projects: [] as object[] }))
vi.mock('../../services/app/workspaceRoot.ts', () => ({ getWorkspaceRoot: async () => '/w' }))
vi.mock('../../services/projectFolder/project/workspaceListings.ts', () => ({
  listWorkspaceProjects: async () => workspace.projects,
  listDownloadedPacks: async () => [],
}))

const stored = new Map<string, string>()
beforeEach(() => {
  stored.clear()
  workspace.projects = []
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key), setItem: stored.set.bind(stored) })
})
afterEach(() => vi.unstubAllGlobals())

const startWindow = () => createStore<EditorState>((set, get) => createHomeSlice(set, get) as EditorState).getState
const types = (layout: LayoutNode) =>
  listZones(layout).map(({ components }) => components.map(({ type }) => type).join())

it.each([
  ['an empty workspace', [], false, 'recentPacks'],
  ['a workspace with a project', [{}], false, 'recentProjects'],
  ['an empty workspace with a stored page', [], true, 'recentProjects'],
])('%s leads with the fitting widget', async (_name, projects, isStored, lead) => {
  workspace.projects = projects
  if (isStored) startWindow()().homeSavePages()
  const get = startWindow()
  await get().homeInitLayout()
  expect(types(get().homePage.layout)[1]).toBe(lead)
})

it('puts back and stores the layout when editing is cancelled', () => {
  const get = startWindow()
  const before = structuredClone(get().homePage.layout)
  get().homeToggleEditLayout()
  get().homeSplitZone('recentPacks', 'vertical')
  get().homeRemoveComponent('quickCreate', 'quickCreate')
  get().homeRemoveZone('calendarWidget')
  expect(types(readHomePage()!.layout)).toEqual(['', 'recentProjects', 'recentPacks', '', 'upcomingSunday'])
  get().homeToggleEditLayout()
  expect([get().homePage.layout, readHomePage()!.layout]).toEqual([before, before])
})

it('moves and duplicates widgets, and loses none on the way to a zone that is gone', () => {
  const get = startWindow()
  get().homeUpdateComponentConfig('recentPacks', 'recentPacks', { limit: 3 })
  get().homeMoveComponent('quickCreate', 'quickCreate', 'recentPacks', 99)
  get().homeDuplicateComponent('recentPacks', 'recentPacks')
  get().homeMoveComponent('recentPacks', 'quickCreate', 'gone', 0)
  const [first, copy, last] = findZone(startWindow()().homePage.layout, 'recentPacks')!.components
  expect([copy!.config, last!.type]).toEqual([{ limit: 3 }, 'quickCreate'])
  expect(copy!.id).not.toBe(first!.id)
})

it('resizes only the named one of nested splits, and leaves both sides in view', () => {
  const get = startWindow()
  get().homeSplitZone('quickCreate', 'horizontal')
  const before = get().homePage.layout as Split
  get().homeResizeZone(splitKey(before.children[0] as Split), 2)
  const after = get().homePage.layout as Split
  expect(after).toMatchObject({ ratio: 0.4, children: [{ ratio: 0.9 }, {}] })
  expect(after.children[1]).toBe(before.children[1])
})

it.each([
  '{',
  '7',
  '{"layout":{"type":"split","ratio":0.5,"children":[null,null]}}',
  '{"layout":{"type":"leaf","id":"a","components":[null]}}',
])('starts with the usual page when %s is stored', (text) => {
  stored.set('hesk-editor-home-page', text)
  expect(types(startWindow()().homePage.layout)).toHaveLength(5)
})
