import { beforeEach, expect, it, vi } from 'vitest'
import { box, openSlides, slideOf } from '../../../hooks/editorStore/storeFixture.ts'
import { loadCatalog } from '../../../hooks/packs/catalog.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createFrameLayer } from '../../../layers/factories.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { bakeFrame } from './bakeFrame.ts'

vi.mock('../../../hooks/packs/catalog.ts', () => ({ loadCatalog: vi.fn(async () => {}) }))
const { getState, setState } = useEditorStore
const frame = (id: string) => ({ ...createFrameLayer({ x: 0, y: 0, width: 900, height: 600, existingLayers: [] }), id })
const packs = Array.from({ length: 30 }, (_, at) => ({
  slug: `pack-${at}`,
  name: `Pack ${at}`,
  thumbnailUrl: '',
  categoryIds: [],
  contentHints: [],
}))
const cards = () => getState().layers.filter(({ parentId }) => parentId === 'row')

beforeEach(() => {
  const row = frame('row')
  row.frame!.repeater = { componentSwatchId: 'card', source: { kind: 'catalog', query: 'all', limit: 30 } }
  openSlides([slideOf('s', { 'en.hd': [row, box('beside')] }), slideOf('other', { 'en.hd': [row] })])
  const value = { width: 900, height: 600, children: [frame('root')] }
  const swatches = { card: { id: 'card', kind: 'component', name: 'Card', value } } as never
  setState({ swatches, catalogPacks: packs, catalogError: null })
})

it('bakes up to its cap, keeps what was edited meanwhile, and leaves locked cards', async () => {
  vi.mocked(loadCatalog).mockImplementationOnce(async () => getState().updateLayer('beside', { x: 77 }))
  expect(await bakeFrame('row')).toEqual({ cards: 24, locked: 0 })
  expect(getState().layers.find(({ id }) => id === 'beside')!.x).toBe(77)
  getState().updateLayer(cards()[0]!.id, { locked: true, name: 'Mine' })
  expect(await bakeFrame('row')).toEqual({ cards: 24, locked: 1 })
  expect([cards().length, cards()[0]!.name]).toEqual([24, 'Mine'])
}, 60_000)

it('writes nothing into a slide that was opened meanwhile', async () => {
  vi.mocked(loadCatalog).mockImplementationOnce(async () => void getState().setActiveSlide('other'))
  expect(await bakeFrame('row')).toBeNull()
  expect(cards()).toEqual([])
})

it.each([
  [{ swatches: {} }, 'Card component not found in this project.'],
  [{ catalogPacks: [], catalogError: 'down' }, "Can't reach the catalog — check your connection and try again."],
])('changes nothing with %j', async (state, reason) => {
  const error = vi.spyOn(toastService, 'error')
  setState(state)
  expect(await bakeFrame('row')).toBeNull()
  expect(error).toHaveBeenLastCalledWith(reason)
  expect(cards()).toEqual([])
})
