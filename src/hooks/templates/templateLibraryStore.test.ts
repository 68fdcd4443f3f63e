import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toastService } from '../../services/app/toastService.ts'
import { templateLibraryStore } from './templateLibraryStore.ts'

const library = templateLibraryStore.getState
const given = { name: 'Own', description: '', layers: [], canvasSize: { width: 1920, height: 1080 } }
let stored: Map<string, string>
beforeEach(() => {
  stored = new Map()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  })
  library().clear()
  library().initialize()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('keeps own templates for the next start, and what it holds when the stored text is damaged', () => {
  const { id } = library().createTemplate(given)
  library().updateTemplate(id, { name: 'Renamed' })
  templateLibraryStore.setState({ userTemplates: [] })
  library().initialize()
  expect(library().userTemplates).toMatchObject([{ id, name: 'Renamed', version: 2 }])
  vi.spyOn(console, 'error').mockImplementation(() => {})
  stored.set('hesk-editor-templates', '[{')
  library().loadTemplates()
  expect(library()).toMatchObject({ userTemplates: [{ id }], isLoading: false })
})

it('puts damaged templates aside and still reads the packs, and says when nothing can be stored', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const pack = library().createTemplatePack({ name: 'Pack', description: '' })
  stored.set('hesk-editor-templates', '[{')
  templateLibraryStore.setState({ userTemplates: [], templatePacks: [] })
  library().initialize()
  library().createTemplate(given)
  expect(library().templatePacks).toEqual([pack])
  expect(stored.get('hesk-editor-templates-damaged')).toBe('[{')
  const notes: string[] = []
  const stop = toastService.subscribe(({ severity }) => notes.push(severity))
  vi.stubGlobal('localStorage', {
    setItem: () => {
      throw new Error('full')
    },
  })
  library().createTemplate(given)
  stop()
  expect(notes).toEqual(['error'])
})

it('adds to what an earlier start stored, also when nobody has opened the library yet', async () => {
  const { id } = library().createTemplate(given)
  vi.resetModules()
  const { templateLibraryStore: next } = await import('./templateLibraryStore.ts')
  next.getState().createTemplate(given)
  expect(JSON.parse(stored.get('hesk-editor-templates')!)).toMatchObject([{ id }, { name: 'Own' }])
})

it('finds templates by words, and makes own copies of the ready-made ones', () => {
  const [lowerThird] = library().searchTemplates(' LOWER ')
  expect(library().searchTemplates('  ')).toEqual(library().getAllTemplates())
  const copy = library().duplicateTemplate(lowerThird!.id)
  expect(copy).toMatchObject({ name: 'Lower Third (Copy)', ownerType: 'user', version: 1 })
  expect(() => library().duplicateTemplate('gone')).toThrow('Template gone not found')
})

it('keeps in a pack what was put there, once', () => {
  const template = library().createTemplate(given)
  const pack = library().createTemplatePack({ name: 'Pack', description: '', templateIds: [template.id, 'gone'] })
  library().addTemplateToPack(pack.id, template.id)
  library().deleteTemplate(template.id)
  expect(library().getPackById(pack.id)!.templates).toEqual([template])
  library().removeTemplateFromPack(pack.id, template.id)
  expect(library().getPackById(pack.id)!.templates).toEqual([])
})
