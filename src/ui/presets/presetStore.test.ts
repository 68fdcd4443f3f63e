import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createPresetStore } from './presetStore.ts'

let held: Map<string, string>
beforeEach(() => {
  held = new Map()
  vi.stubGlobal('localStorage', { getItem: (key: string) => held.get(key) ?? null, setItem: held.set.bind(held) })
})
afterEach(() => vi.unstubAllGlobals())

const open = () =>
  createPresetStore({
    storageKey: 'inks',
    idPrefix: 'ink',
    builtIns: [{ id: 'fine', name: 'Fine', value: { grain: 1 } }],
  })
const names = (list: { name: string }[]) => list.map(({ name }) => name)

it('keeps a copy of what was saved for the next start, and never loses a built-in one', () => {
  const [store, value] = [open(), { grain: 7 }]
  const own = store.create('Mine', value)
  value.grain = 0
  store.save(store.remove([...store.load(), own], 'fine'))
  expect(open().load()).toMatchObject([{ name: 'Fine' }, { name: 'Mine', value: { grain: 7 }, isBuiltIn: false }])
  store.save(store.remove(store.load(), own.id))
  expect(names(open().load())).toEqual(['Fine'])
})

it.each(['{"version":"2","presets":[{"id":"a","name":"Newer"}]}', '{half', 'null'])('sets %s aside, unread', (text) => {
  held.set('inks', text)
  const store = open()
  expect(names(store.load())).toEqual(['Fine'])
  expect([...held.values()]).toEqual([text])
  store.save([store.create('Mine', { grain: 2 })])
  expect(names(store.load())).toEqual(['Fine', 'Mine'])
  expect([...held.values()]).toContain(text)
})
