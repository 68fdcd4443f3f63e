import { create } from 'zustand'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { generateUuid } from '../../model/ids.ts'
import { toastService } from '../../services/app/toastService.ts'
import { broadcastTemplates, slideTemplates } from './platformTemplates.ts'

export interface LibraryTemplate {
  id: string
  name: string
  description: string
  ownerId: string
  ownerType: 'user' | 'organization' | 'platform'
  layers: Layer[]
  canvasSize: Size
  /** Behind the layers, where the slide had one. */
  backgroundColor?: string | undefined
  roleSlots: unknown[]
  applicationMode: 'replace'
  category?: string | undefined
  tags?: string[] | undefined
  suggestedSlideTypes?: string[] | undefined
  thumbnail?: string | undefined
  version: number
  createdAt: number
  updatedAt: number
}
export type NewTemplate = Pick<LibraryTemplate, 'name' | 'description' | 'layers' | 'canvasSize'> &
  Partial<
    Pick<LibraryTemplate, 'roleSlots' | 'backgroundColor' | 'category' | 'tags' | 'suggestedSlideTypes' | 'thumbnail'>
  >
export interface TemplatePack {
  id: string
  name: string
  description: string
  /** As they were when they were added. */
  templates: LibraryTemplate[]
  defaultMappings: Record<string, unknown>
  ownerId: string
  ownerType: 'user'
  thumbnail?: string | undefined
  createdAt: number
  updatedAt: number
}
export type NewTemplatePack = Pick<TemplatePack, 'name' | 'description' | 'thumbnail'> & { templateIds?: string[] }

interface TemplateLists {
  userTemplates: LibraryTemplate[]
  organizationTemplates: LibraryTemplate[]
  platformTemplates: LibraryTemplate[]
  templatePacks: TemplatePack[]
  isLoading: boolean
  editingTemplateId: string | null
}
/** Slide layouts to use again. The user's own are kept in the browser's storage. */
export interface TemplateLibrary extends TemplateLists {
  initialize(): void
  loadTemplates(): void
  loadFromStorage(): void
  saveToStorage(): void
  createTemplate(template: NewTemplate): LibraryTemplate
  updateTemplate(id: string, changes: Partial<LibraryTemplate>): void
  deleteTemplate(id: string): void
  /** An own copy of any template. */
  duplicateTemplate(id: string): LibraryTemplate
  getTemplateById(id: string): LibraryTemplate | undefined
  getAllTemplates(): LibraryTemplate[]
  getTemplatesByCategory(category: string): LibraryTemplate[]
  searchTemplates(query: string): LibraryTemplate[]
  getTemplatesForSlideType(slideType: string): LibraryTemplate[]
  setEditingTemplate(id: string | null): void
  exportTemplate(id: string): Promise<LibraryTemplate>
  importTemplate(template: LibraryTemplate): LibraryTemplate
  createTemplatePack(pack: NewTemplatePack): TemplatePack
  updateTemplatePack(id: string, changes: Partial<TemplatePack>): void
  deleteTemplatePack(id: string): void
  addTemplateToPack(packId: string, templateId: string): void
  removeTemplateFromPack(packId: string, templateId: string): void
  getPackById(id: string): TemplatePack | undefined
  clear(): void
}

const storageKeys = { userTemplates: 'hesk-editor-templates', templatePacks: 'hesk-editor-template-packs' } as const
const noTemplates = (): TemplateLists => ({
  userTemplates: [],
  organizationTemplates: [],
  platformTemplates: [],
  templatePacks: [],
  isLoading: false,
  editingTemplateId: null,
})
const owner = { ownerId: 'user', ownerType: 'user' } as const
const madeNow = () => ({ createdAt: Date.now(), updatedAt: Date.now() })

type Set = (change: Partial<TemplateLists> | ((state: TemplateLibrary) => Partial<TemplateLists>)) => void
type Get = () => TemplateLibrary

function found(get: Get, id: string): LibraryTemplate {
  const template = get().getTemplateById(id)
  if (!template) throw new Error(`Template ${id} not found`)
  return template
}
function matches({ name, description, tags = [], category = '' }: LibraryTemplate, query: string): boolean {
  return [name, description, category, ...tags].some((text) => text.toLowerCase().includes(query))
}

/** A list that is saved before the stored one was read would replace it. */
let isRead = false
const readFirst = (get: Get) => {
  if (!isRead) get().loadFromStorage()
}

function readStored(key: string): unknown {
  const text = localStorage.getItem(key)
  try {
    return text && JSON.parse(text)
  } catch (error) {
    // The next save writes over what can't be read.
    localStorage.setItem(`${key}-damaged`, text!)
    throw error
  }
}

const storage = (set: Set, get: Get) => ({
  loadFromStorage: () => {
    isRead = true
    for (const [list, key] of Object.entries(storageKeys))
      try {
        const stored = readStored(key)
        if (Array.isArray(stored)) set({ [list]: stored })
      } catch (error) {
        console.error('Failed to load templates from storage:', error)
      }
  },
  saveToStorage: () => {
    try {
      for (const [list, key] of Object.entries(storageKeys))
        localStorage.setItem(key, JSON.stringify(get()[list as keyof typeof storageKeys]))
    } catch (error) {
      console.error('Failed to save templates to storage:', error)
      toastService.error('The templates could not be stored. What changed is lost when the program closes.')
    }
  },
  loadTemplates: () => {
    set({ isLoading: true })
    get().loadFromStorage()
    set({ platformTemplates: [...slideTemplates(), ...broadcastTemplates()], isLoading: false })
  },
  initialize: () => get().loadTemplates(),
  clear: () => {
    set(noTemplates())
    try {
      for (const key of Object.values(storageKeys)) localStorage.removeItem(key)
    } catch {
      // Then nothing was kept there.
    }
  },
})

function templates(set: Set, get: Get) {
  const change = (edit: (own: LibraryTemplate[]) => LibraryTemplate[]) => {
    readFirst(get)
    set((state) => ({ userTemplates: edit(state.userTemplates) }))
    get().saveToStorage()
  }
  const add = (template: LibraryTemplate): LibraryTemplate => {
    change((own) => [...own, template])
    return template
  }
  return {
    createTemplate: ({ roleSlots = [], ...given }: NewTemplate) =>
      add({ ...given, ...owner, id: generateUuid(), roleSlots, applicationMode: 'replace', version: 1, ...madeNow() }),
    updateTemplate: (id: string, changes: Partial<LibraryTemplate>) =>
      change((own) =>
        own.map((one) =>
          one.id === id ? { ...one, ...changes, id, updatedAt: Date.now(), version: one.version + 1 } : one,
        ),
      ),
    deleteTemplate: (id: string) => change((own) => own.filter((one) => one.id !== id)),
    duplicateTemplate: (id: string) => {
      const original = structuredClone(found(get, id))
      return add({
        ...original,
        ...owner,
        id: generateUuid(),
        name: `${original.name} (Copy)`,
        version: 1,
        ...madeNow(),
      })
    },
    importTemplate: (template: LibraryTemplate) => add({ ...template, ...owner, id: generateUuid(), ...madeNow() }),
    exportTemplate: async (id: string) => ({ ...found(get, id) }),
    setEditingTemplate: (editingTemplateId: string | null) => set({ editingTemplateId }),
  }
}

const queries = (get: Get) => ({
  getAllTemplates: () => {
    const { userTemplates, organizationTemplates, platformTemplates } = get()
    return [...userTemplates, ...organizationTemplates, ...platformTemplates]
  },
  getTemplateById: (id: string) =>
    get()
      .getAllTemplates()
      .find((one) => one.id === id),
  getTemplatesByCategory: (category: string) =>
    get()
      .getAllTemplates()
      .filter((one) => one.category === category),
  searchTemplates: (query: string) =>
    get()
      .getAllTemplates()
      .filter((one) => matches(one, query.trim().toLowerCase())),
  getTemplatesForSlideType: (slideType: string) =>
    get()
      .getAllTemplates()
      .filter((one) => one.suggestedSlideTypes?.includes(slideType)),
  getPackById: (id: string) => get().templatePacks.find((pack) => pack.id === id),
})

function packs(set: Set, get: Get) {
  const change = (edit: (all: TemplatePack[]) => TemplatePack[]) => {
    readFirst(get)
    set((state) => ({ templatePacks: edit(state.templatePacks) }))
    get().saveToStorage()
  }
  const update = (id: string, edit: (pack: TemplatePack) => Partial<TemplatePack>) =>
    change((all) => all.map((pack) => (pack.id === id ? { ...pack, ...edit(pack), id, updatedAt: Date.now() } : pack)))
  return {
    createTemplatePack: ({ templateIds = [], ...given }: NewTemplatePack) => {
      const members = templateIds.flatMap((id) => get().getTemplateById(id) ?? [])
      const pack: TemplatePack = {
        ...given,
        ...owner,
        id: generateUuid(),
        templates: members,
        defaultMappings: {},
        ...madeNow(),
      }
      change((all) => [...all, pack])
      return pack
    },
    updateTemplatePack: (id: string, changes: Partial<TemplatePack>) => update(id, () => changes),
    deleteTemplatePack: (id: string) => change((all) => all.filter((pack) => pack.id !== id)),
    addTemplateToPack: (packId: string, templateId: string) => {
      const template = get().getTemplateById(templateId)
      const isHeld = get()
        .getPackById(packId)
        ?.templates.some((one) => one.id === templateId)
      if (template && !isHeld) update(packId, (pack) => ({ templates: [...pack.templates, template] }))
    },
    removeTemplateFromPack: (packId: string, templateId: string) =>
      update(packId, (pack) => ({ templates: pack.templates.filter((one) => one.id !== templateId) })),
  }
}

export const templateLibraryStore = create<TemplateLibrary>()((set, get) => ({
  ...noTemplates(),
  ...storage(set, get),
  ...templates(set, get),
  ...queries(get),
  ...packs(set, get),
}))

/** The library with everything in it, read when it is first asked for. */
export function openTemplateLibrary(): TemplateLibrary {
  if (!templateLibraryStore.getState().platformTemplates.length) templateLibraryStore.getState().initialize()
  return templateLibraryStore.getState()
}
