import type { PourFields } from '../../content/pour/pourItems.ts'
import type { SwatchTable } from '../../fills/resolveValue.ts'
import type { Size } from '../../layers/mask.ts'
import type { FieldMedia } from '../../services/content/pourMedia.ts'
import { generateUuid } from '../../model/ids.ts'
import { recordThemeOrigins } from '../../services/themes/themeContent.ts'
import { loadThemes } from '../../services/themes/themePersistence.ts'
import type { TemplateRef, Theme, ThemeCover } from '../../services/themes/themeRecords.ts'
import type { ApplyThemeOptions } from '../themes/applyTheme.ts'
import type { AddRoleSlideOptions, PassageInput, RoleTemplates } from '../themes/roleSlides.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'

type NewTheme = Pick<Theme, 'name' | 'projectPath'> & Partial<Theme>
export interface ThemesSlice {
  themes: Theme[]
  /** Of the open project: new content takes it. */
  activeThemeId: string | null
  /** The last chosen first. */
  recentThemeIds: string[]
  /** What the user chose for single slides; kept with the project. */
  slideOverrides: Record<string, { templateRef?: TemplateRef; roleOverride?: string }>
  /** By theme and swatch id. */
  themeSwatchTables: Record<string, SwatchTable>
  /** The dialog of a theme's colours and fonts. */
  themeStyle: { open: boolean; mode: 'create' | 'edit'; themeId?: string | undefined }
  openThemeStyle(request: Omit<ThemesSlice['themeStyle'], 'open'>): void
  closeThemeStyle(): void
  setCreationThemeForDocument(documentId: string, themeId: string | null): Promise<void>
  /** Answers the id of the copy in the theme. */
  saveSlideAsBroadcastMaskInActiveTheme(slideId: string): Promise<string | null>
  addTheme(theme: NewTheme): Theme
  updateTheme(themeId: string, fields: Partial<Theme>): void
  getActiveTheme(): Theme | null
  getThemeById(themeId: string | null): Theme | null
  /** For new slides: the document's own theme, else the active one. */
  getCreationTheme(documentId?: string): Theme | null
  setActiveTheme(themeId: string | null): void
  ensureThemeSwatchTables(moreThemeIds?: readonly string[]): Promise<void>
  loadThemesFromStorage(workspacePath: string): Promise<void>
  newThemeAndOpen(
    name: string,
    options?: { size?: Size; role?: string },
  ): Promise<{ themeId: string; projectPath: string }>
  createThemeFromBaseAction(options: { baseThemeId: string; roles?: readonly string[]; name: string }): Promise<string>
  saveCurrentDesignAsTheme(name: string): Promise<string | null>
  renameTheme(themeId: string, name: string): Promise<boolean>
  deleteTheme(themeId: string): Promise<boolean>
  setThemeCover(themeId: string, cover: ThemeCover | null): Promise<boolean>
  prepareThemeForDesignerEdit(themeId: string): { effectiveId: string; projectPath: string } | null
  /** Restyles a file's slides in one step, after telling what would change. True when it did. */
  requestThemeApplyToFile(options?: ApplyThemeOptions): Promise<boolean>
  applyThemeToPresentationFile(fileId: string, options?: ApplyThemeOptions): Promise<boolean>
  applyActiveThemeToAllSlides(options?: ApplyThemeOptions): Promise<void>
  /** Gives one slide the look of the template that the theme has for it, or of the one named. */
  applyThemeToSlide(slideId: string, themeId: string): Promise<void>
  applyTemplateToSlide(slideId: string, themeId: string, templateSlideId: string): Promise<boolean>
  applyTemplateRefToCurrentSlide(template: TemplateRef): Promise<void>
  resetSlideToTheme(slideId: string): Promise<void>
  setSlideTemplate(slideId: string, template: TemplateRef): void
  setSlideRoleOverride(slideId: string, role: string): void
  /** Answers the new slide's id. */
  addSlideFromTemplateRef(template: TemplateRef & { insertBeforeSlideId?: string }): Promise<string | null>
  /** From words and media, in the template that the brand or the theme has for the role. */
  addSlideWithRole(
    role: string,
    fields?: PourFields,
    media?: Readonly<Record<string, FieldMedia>>,
    options?: AddRoleSlideOptions,
  ): Promise<string | null>
  addScriptureSlidesFromPassage(input: PassageInput): Promise<string[]>
  getRoleTemplates(): Promise<RoleTemplates>
}

const maxRecentThemes = 10
const applying = () => import('../themes/applyTheme.ts')
const single = () => import('../themes/slideTemplates.ts')
const byRole = () => import('../themes/roleSlides.ts')
const projects = () => import('../themes/themeProjects.ts')
const service = () => import('../../services/themes/themeProjectService.ts')

async function loadSwatchTables(set: EditorSet, get: EditorGet, more: readonly string[]): Promise<void> {
  const { activeThemeId, files, slides, themes } = get()
  const used = new Set([
    activeThemeId,
    ...files.map((file) => file.themeId),
    ...slides.map((slide) => slide.themeRef?.themeId),
    ...more,
  ])
  const wanted = themes.filter(({ id, projectPath, missing }) => used.has(id) && projectPath && !missing)
  if (!wanted.length) return
  const { loadThemeSwatches } = await service()
  const read = async ({ id, projectPath }: Theme) =>
    [id, await loadThemeSwatches(projectPath).catch(() => ({}))] as const
  const tables = (await Promise.all(wanted.map(read))).filter(([, table]) => Object.keys(table).length)
  if (!tables.length) return
  set((state) => ({ themeSwatchTables: { ...state.themeSwatchTables, ...Object.fromEntries(tables) } }))
}

function listActions(set: EditorSet, get: EditorGet) {
  const find = (themeId: string | null | undefined) => get().themes.find(({ id }) => id === themeId) ?? null
  return {
    addTheme(given) {
      const now = Date.now()
      const theme: Theme = { id: generateUuid(), source: 'user', ...given, createdAt: now, updatedAt: now }
      set((state) => ({ themes: [...state.themes.filter(({ id }) => id !== theme.id), theme] }))
      recordThemeOrigins(get().themes)
      return theme
    },
    updateTheme(themeId, fields) {
      const change = (theme: Theme) => (theme.id === themeId ? { ...theme, ...fields, updatedAt: Date.now() } : theme)
      set((state) => ({ themes: state.themes.map(change) }))
    },
    getActiveTheme: () => find(get().activeThemeId),
    getThemeById: find,
    getCreationTheme(documentId) {
      const { documents, activeDocumentId, editorMode } = get()
      const id = documentId ?? (editorMode === 'document' ? activeDocumentId : null)
      return find(documents.find((document) => document.id === id)?.creationThemeId) ?? get().getActiveTheme()
    },
    setActiveTheme(themeId) {
      set((state) => ({
        activeThemeId: themeId,
        ...(themeId && {
          recentThemeIds: [themeId, ...state.recentThemeIds.filter((id) => id !== themeId)].slice(0, maxRecentThemes),
        }),
      }))
      get()
        .ensureThemeSwatchTables()
        .catch((error: unknown) => console.warn('[themes] the theme’s swatches could not be read:', error))
    },
    ensureThemeSwatchTables: (more = []) => loadSwatchTables(set, get, more),
    async loadThemesFromStorage(workspacePath) {
      const themes = await loadThemes(workspacePath)
      set({ themes })
      recordThemeOrigins(themes)
    },
  } satisfies Partial<ThemesSlice>
}

function slideActions(set: EditorSet, get: EditorGet) {
  const note = (slideId: string, choice: ThemesSlice['slideOverrides'][string]) =>
    set(({ slideOverrides }) => ({
      slideOverrides: { ...slideOverrides, [slideId]: { ...slideOverrides[slideId], ...choice } },
    }))
  return {
    setSlideTemplate: (slideId, templateRef) => note(slideId, { templateRef }),
    setSlideRoleOverride: (slideId, roleOverride) => note(slideId, { roleOverride }),
    async applyThemeToSlide(slideId, themeId) {
      await (await single()).applyTemplate(set, get, slideId, themeId)
    },
    applyTemplateToSlide: async (slideId, themeId, templateId) =>
      (await single()).applyTemplate(set, get, slideId, themeId, templateId),
    async applyTemplateRefToCurrentSlide(template) {
      const { applyTemplate, themeOfRef } = await single()
      const [{ activeSlideId }, theme] = [get(), themeOfRef(get, template)]
      if (activeSlideId && theme) await applyTemplate(set, get, activeSlideId, theme.id, template.slideId)
    },
    resetSlideToTheme: async (slideId) => (await single()).resetSlideToTheme(set, get, slideId),
    addSlideFromTemplateRef: async (template) => (await single()).addSlideFromTemplate(get, template),
    addSlideWithRole: async (...given) => (await byRole()).addSlideWithRole(get, ...given),
    addScriptureSlidesFromPassage: async (input) => (await byRole()).addScriptureSlidesFromPassage(get, input),
    getRoleTemplates: async () => (await byRole()).getRoleTemplates(get),
  } satisfies Partial<ThemesSlice>
}

export const createThemesSlice: SliceCreator<ThemesSlice> = (set, get) => ({
  themes: [],
  activeThemeId: null,
  recentThemeIds: [],
  slideOverrides: {},
  themeSwatchTables: {},
  themeStyle: { open: false, mode: 'create' },
  openThemeStyle: (request) => set({ themeStyle: { ...request, open: true } }),
  closeThemeStyle: () => set({ themeStyle: { open: false, mode: 'create' } }),
  setCreationThemeForDocument: async (...given) => (await import('../documents/handoff.ts')).setCreationTheme(...given),
  saveSlideAsBroadcastMaskInActiveTheme: async (slideId) => (await projects()).saveSlideAsBroadcastMask(get, slideId),
  ...listActions(set, get),
  ...slideActions(set, get),
  newThemeAndOpen: async (name, options = {}) => (await projects()).newTheme(get, name, options),
  createThemeFromBaseAction: async (options) => (await projects()).createThemeFromBase(get, options),
  saveCurrentDesignAsTheme: async (name) => (await projects()).saveCurrentDesignAsTheme(get, name),
  renameTheme: async (themeId, name) => (await projects()).renameTheme(get, themeId, name),
  deleteTheme: async (themeId) => (await projects()).deleteTheme(set, get, themeId),
  async setThemeCover(themeId, cover) {
    const theme = get().getThemeById(themeId)
    if (!theme?.projectPath) return false
    get().updateTheme(themeId, { cover: cover ?? undefined })
    return (await service()).persistThemeCoverOnProject(theme.projectPath, cover)
  },
  prepareThemeForDesignerEdit(themeId) {
    const theme = get().getThemeById(themeId)
    return theme?.projectPath && !theme.missing ? { effectiveId: themeId, projectPath: theme.projectPath } : null
  },
  requestThemeApplyToFile: async (options) => (await applying()).requestThemeApplyToFile(set, get, options),
  async applyThemeToPresentationFile(fileId, options) {
    if (get().slides.some((slide) => slide.fileId === fileId))
      return (await applying()).requestThemeApplyToFile(set, get, { ...options, fileId })
    console.warn('[themes:apply] no in-memory slides for file, nothing to re-template', fileId)
    return false
  },
  applyActiveThemeToAllSlides: async (options) => (await applying()).applyActiveThemeToAllSlides(set, get, options),
})
