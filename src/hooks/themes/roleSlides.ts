import type { PourFields } from '../../content/pour/pourItems.ts'
import { setRoleFieldText } from '../../content/pour/roleFields.ts'
import type { MediaFields } from '../../services/content/pourMedia.ts'
import { pourSlide, type PourRequest, type PourResult } from '../../services/content/pourSlide.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { loadThemeSlides } from '../../services/themes/themeProjectService.ts'
import { activePlace, formatSize } from '../editorStore/canvasSize.ts'
import type { EditorGet } from '../editorStore/state.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { prepareTemplates } from './applyTheme.ts'
import { currentProjectPath } from './currentProject.ts'

export interface RoleTemplates {
  /** The brand's first, then the theme's. */
  templates: StoreSlide[]
  themeProjectPath: string | null
  /** Changes whenever the templates may have. */
  cacheKey: string
  brandTemplateIds?: string[]
  brandProjectPath?: string | null
}
export interface AddRoleSlideOptions extends Omit<MediaFields, 'mediaFields'> {
  themeId?: string
  droppedMedia?: PlaceableMedia
  insertBeforeSlideId?: string
  /** Roles that the user added to the template's own. */
  addedFields?: readonly string[]
}

/** Nobody takes templates from the project that he is editing. */
export function lendingBrand(get: EditorGet) {
  const brand = get().brandSnapshots.find(({ brandId }) => brandId === get().activeBrandId)
  return brand?.templates.length && !brand.templatesPending && brand.brandPath !== currentProjectPath(get())
    ? brand
    : null
}

export async function loadActiveThemeRoleTemplates(get: EditorGet): Promise<RoleTemplates> {
  const theme = get().getActiveTheme()
  const none = { templates: [], themeProjectPath: null, cacheKey: 'none' }
  if (!theme?.projectPath || theme.projectPath === currentProjectPath(get())) return none
  try {
    const templates = await loadThemeSlides(theme.projectPath)
    return { templates, themeProjectPath: theme.projectPath, cacheKey: `${theme.id}:${theme.updatedAt ?? 0}` }
  } catch (error) {
    console.warn('[themes:roleTemplates] failed to load templates', error)
    return none
  }
}

export async function getRoleTemplates(get: EditorGet): Promise<RoleTemplates> {
  const ofTheme = await loadActiveThemeRoleTemplates(get)
  const brand = lendingBrand(get)
  if (!brand) return ofTheme
  const lent = brand.templates.map(({ slide, designRole }) => ({ ...slide, designRole }))
  return {
    ...ofTheme,
    templates: [...lent, ...ofTheme.templates],
    cacheKey: `${brand.brandId}:${brand.currentVersion ?? ''}|${ofTheme.cacheKey}`,
    brandTemplateIds: lent.map(({ id }) => id),
    brandProjectPath: brand.brandPath || null,
  }
}

function withAddedFields(slide: StoreSlide, added: PourFields, { templateSlide }: PourResult): StoreSlide {
  const theme = { slides: templateSlide ? [templateSlide] : [slide], templateSlideId: templateSlide?.id }
  return Object.entries(added).reduce(
    (next, [role, value]) => (value?.trim() ? setRoleFieldText({ slide: next, role, value, theme }).slide : next),
    slide,
  )
}

/** Words that need several slides get them, in one step for undo. Answers the first one's id. */
export async function addSlideWithRole(
  get: EditorGet,
  role: string,
  fields: PourFields = {},
  mediaFields: MediaFields['mediaFields'] = {},
  { themeId, insertBeforeSlideId, addedFields = [], ...media }: AddRoleSlideOptions = {},
): Promise<string | null> {
  const state = get()
  const theme = state.getThemeById(themeId ?? null) ?? state.getCreationTheme()
  const brand = lendingBrand(get)
  const { languageCode, formatId } = activePlace(state)
  const fieldsWhere = (isAdded: boolean) =>
    Object.fromEntries(Object.entries(fields).filter(([key]) => addedFields.includes(key) === isAdded))
  const request: PourRequest = {
    role,
    fields: fieldsWhere(false),
    mediaFields,
    ...media,
    brandTemplates: brand?.templates,
    theme: theme?.projectPath ? theme : null,
    skipThemeTemplates: theme?.projectPath === currentProjectPath(state),
    target: {
      canvasSize: formatSize(state, formatId),
      formats: state.availableFormats,
      languageCode,
      primaryFormatId: formatId,
    },
  }
  const poured = await pourSlide(request)
  const lender = { theme: theme?.projectPath, brand: brand?.brandPath }[poured.templateSource as string]
  const whole = poured.slides.map((slide) => withAddedFields(slide, fieldsWhere(true), poured))
  const slides = lender ? await prepareTemplates(get, { projectPath: lender }, whole) : whole
  if (get().activeFileId !== state.activeFileId) return null
  const { droppedMedia } = media
  const mediaName = droppedMedia && (droppedMedia.name || (droppedMedia.kind === 'video' ? 'Video' : 'Image'))
  const ids = withFileMutation(get, state.activeFileId, 'Add slide', () =>
    slides.map((slide, at) =>
      get().createSlide({ ...slide, name: mediaName ?? slide.name, insertBeforeSlideId, setActive: at === 0 }),
    ),
  )
  return ids[0] ?? null
}
