import { loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import type { PourFields } from '../../content/pour/pourItems.ts'
import { setRoleFieldText } from '../../content/pour/roleFields.ts'
import type { PassageOptions } from '../../content/scripture/passageChunks.ts'
import type { MediaFields } from '../../services/content/pourMedia.ts'
import { pourSlide, type PourRequest, type PourResult } from '../../services/content/pourSlide.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import type { StoreSlide } from '../../model/records.ts'
import { buildScriptureSlides } from '../../services/content/contentSlides.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { activePlace, formatSize } from '../editorStore/canvasSize.ts'
import type { EditorGet } from '../editorStore/state.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { prepareTemplates } from './applyTheme.ts'
import { resolveCurrentProjectPath } from './currentProject.ts'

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
  return brand?.templates.length && !brand.templatesPending && brand.brandPath !== resolveCurrentProjectPath(get())
    ? brand
    : null
}

async function loadActiveThemeRoleTemplates(get: EditorGet): Promise<RoleTemplates> {
  const theme = get().getActiveTheme()
  const none = { templates: [], themeProjectPath: null, cacheKey: 'none' }
  if (!theme?.projectPath || theme.projectPath === resolveCurrentProjectPath(get())) return none
  try {
    const templates = await loadProjectSlides(theme.projectPath)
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

function withAddedFields(
  slide: StoreSlide,
  added: PourFields,
  { templateSlide, siblingTemplates }: PourResult,
): StoreSlide {
  const theme = {
    slides: templateSlide ? siblingTemplates : [slide],
    templateSlideId: templateSlide?.id,
    designRole: slide.designRole,
  }
  return Object.entries(added).reduce(
    (next, [role, value]) => (value?.trim() ? setRoleFieldText({ slide: next, role, value, theme }).slide : next),
    slide,
  )
}

/** Whose templates new slides take, and the formats that they are made in. */
export type PourSetting = Pick<PourRequest, 'theme' | 'skipThemeTemplates' | 'brandTemplates' | 'target'> & {
  brandPath?: string | undefined
}
export function pourSettingOf(get: EditorGet, theme: Theme | null): PourSetting {
  const [state, brand] = [get(), lendingBrand(get)]
  const { languageCode, formatId } = activePlace(state)
  const canvasSize = formatSize(state, formatId)
  return {
    brandTemplates: brand?.templates,
    brandPath: brand?.brandPath,
    theme: theme?.projectPath ? theme : null,
    skipThemeTemplates: theme?.projectPath === resolveCurrentProjectPath(state),
    target: { canvasSize, formats: state.availableFormats, languageCode, primaryFormatId: formatId },
  }
}
/** The project in which a template's pictures and swatches lie. */
export function lenderOf({ theme, brandPath }: PourSetting, { templateSource }: PourResult): string | undefined {
  if (templateSource === 'brand') return brandPath
  return templateSource === 'theme' && typeof theme === 'object' ? theme?.projectPath : undefined
}

export async function pourRoleSlides(request: PourRequest, addedFields: readonly string[] = []): Promise<PourResult> {
  const fieldsWhere = (isAdded: boolean) =>
    Object.fromEntries(Object.entries(request.fields ?? {}).filter(([key]) => addedFields.includes(key) === isAdded))
  const poured = await pourSlide({ ...request, fields: fieldsWhere(false) })
  return { ...poured, slides: poured.slides.map((slide) => withAddedFields(slide, fieldsWhere(true), poured)) }
}

/** Into the file, in one step for undo; none when another file was opened meanwhile. Answers their ids. */
export async function addPouredSlides(
  get: EditorGet,
  poured: readonly StoreSlide[],
  place: { fileId: string | null; lender: string | undefined; insertBeforeSlideId?: string | undefined },
): Promise<string[]> {
  const { fileId, lender, insertBeforeSlideId } = place
  const slides = lender ? await prepareTemplates(get, { projectPath: lender }, poured) : poured
  if (get().activeFileId !== fileId) return []
  return withFileMutation(get, fileId, 'Add slide', () =>
    slides
      .map((slide, at) => get().createSlide({ ...slide, insertBeforeSlideId, setActive: at === 0 }))
      .filter(Boolean),
  )
}

/** Words that need several slides get them. Answers the first one's id. */
export async function addSlideWithRole(
  get: EditorGet,
  role: string,
  fields: PourFields = {},
  mediaFields: MediaFields['mediaFields'] = {},
  { themeId, insertBeforeSlideId, addedFields, ...media }: AddRoleSlideOptions = {},
): Promise<string | null> {
  const fileId = get().activeFileId
  const setting = pourSettingOf(get, get().getThemeById(themeId ?? null) ?? get().getCreationTheme())
  const poured = await pourRoleSlides({ ...setting, role, fields, mediaFields, ...media }, addedFields)
  const { droppedMedia } = media
  const mediaName = droppedMedia && (droppedMedia.name || (droppedMedia.kind === 'video' ? 'Video' : 'Image'))
  const slides = poured.slides.map((slide) => ({ ...slide, name: mediaName ?? slide.name }))
  const [first] = await addPouredSlides(get, slides, { fileId, lender: lenderOf(setting, poured), insertBeforeSlideId })
  return first ?? null
}

export type PassageInput = Parameters<typeof buildScriptureSlides>[0] & PassageOptions
/** In the active theme and in every format of the open file. Answers the new slides' ids. */
export async function addScriptureSlidesFromPassage(get: EditorGet, input: PassageInput): Promise<string[]> {
  const fileId = get().activeFileId
  const setting = pourSettingOf(get, get().getActiveTheme())
  const poured = await buildScriptureSlides(input, { ...setting, theme: setting.theme ?? 'program-default' }, input)
  return addPouredSlides(get, poured.slides, { fileId, lender: lenderOf(setting, poured) })
}
