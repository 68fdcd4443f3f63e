import { formatForCanvasSize } from '../../model/formatOfSize.ts'
import type { Size } from '../../layers/mask.ts'
import { createPackageProjectId, randomBase36 } from '../../model/ids.ts'
import type { EditorDocument, FileKind, RichTextNode, StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import {
  createLegacyDesign,
  createLegacyDocument,
  createLegacyProject,
  deleteLegacyProject,
  readLegacyProject,
  writeLegacyProject,
  type LegacyDesign,
  type LegacyProjectRecord,
} from '../../services/projectFolder/legacy/legacyProjectStore.ts'
import {
  canPickPackageFiles,
  forgetPackageFile,
  getRememberedPackageFile,
  pickProjectPackageFile,
  saveProjectPackageToHandle,
  saveProjectPackageWithPicker,
} from '../../services/projectFolder/packages/packagePickers.ts'
import type { PackageProgress, PackageProjectData } from '../../services/projectFolder/packages/singleFilePackage.ts'
import {
  buildLegacyRecord,
  legacyAutoSave,
  type LegacyDesignManifest,
  type LegacyFields,
} from '../saving/legacyAutoSave.ts'
import { legacyTarget, saveState } from '../saving/saveState.ts'
import { initialHistoryFields } from './historyPlaces.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from './state.ts'

/** Projects that are one record of the browser's database, or one file with everything in it. */
export interface LegacyProjectSlice extends LegacyFields {
  createProject(name?: string, size?: Partial<Size>, fileType?: FileKind): Promise<string>
  loadProject(projectId: string): Promise<void>
  saveProject(): Promise<void>
  deleteProject(projectId: string): Promise<void>
  _getProjectDataForSave(): PackageProjectData
  /** True when the package was written. */
  saveProjectToFile(progress?: PackageProgress): Promise<boolean>
  saveProjectToFileAs(progress?: PackageProgress): Promise<boolean>
  hasFileHandle(): boolean
  clearCurrentFileHandle(): void
  /** False when the user cancelled, or keeps the project that is open. */
  loadProjectFromFile(progress?: PackageProgress): Promise<boolean>
}
type Store = { set: EditorSet; get: EditorGet }
const viewRefitMs = 100

/** What a package holds of the store. */
const packageFields = [
  'slides',
  'activeSlideId',
  'activeLanguageCode',
  'activeFormatId',
  'activeSnapshotId_v2',
  'availableFormats',
  'defaultLanguageCode',
  'slidesEnabled',
  'layers',
  'backgroundUrl',
  'backgroundColor',
  'backgroundEnabled',
  'baseCanvasSize',
  'manifest',
  'activeDesignId',
  'snapshots',
  'activeSnapshotId',
  'designSnapshotCache',
  'documents',
  'activeDocumentId',
  'templatePacks',
  'activeTemplatePackId',
  'userTemplates',
] as const
const pickFields = (source: object): Partial<EditorState> =>
  Object.fromEntries(
    packageFields
      .map((name) => [name, (source as Record<string, unknown>)[name]])
      .filter(([, value]) => value !== undefined),
  ) as Partial<EditorState>

const toManifest = (designs: LegacyDesign[]): LegacyDesignManifest => ({
  formatVersion: '2.0',
  schema: 'multi_artboard',
  designs: designs.map(({ id, name, dimensions, layers, background }) => ({
    id,
    name,
    dimensions,
    layers,
    background: {
      has_flattened_background: false,
      color: background?.color ?? '#ffffff',
      enabled: background?.type === 'color',
    },
  })),
})
const toDocuments = (record: LegacyProjectRecord, type: string): EditorDocument[] =>
  (record.documents ?? []).map((document) => ({
    id: document.id,
    name: document.name,
    type: document.type ?? type,
    content: document.content as RichTextNode,
    createdAt: document.createdAt,
    updatedAt: document.updatedAt,
  }))

/** Puts a project that is saved already into the store, in place of the one that was open. */
function show({ set, get }: Store, fields: Partial<EditorState>, savedAt: number): void {
  saveState.withoutMarks(() =>
    set((state) => {
      const layers = fields.layers ?? []
      const history = { ...initialHistoryFields(), historyStack: [layers] }
      return { ...fields, ...history, selectedLayerIds: [], renderVersion: state.renderVersion + 1 }
    }),
  )
  saveState.reset()
  set({ saveStatus: 'saved', lastSavedAt: savedAt })
  setTimeout(() => get().fitToScreen(), viewRefitMs)
}

function firstSlide(size: Size, fileType: FileKind): { slide: StoreSlide; formatId: string } {
  const formatId = formatForCanvasSize(size).id
  const variant = { ...createMainVariant('en', formatId, [], size), backgroundColor: '#1e1e1e' }
  const slide: StoreSlide = {
    id: `slide_${Date.now()}_${randomBase36(9)}`,
    name: 'Slide 1',
    order: 0,
    fileType,
    layers: [],
    primaryLanguage: 'en',
    primaryFormatId: formatId,
    designRole: 'title',
    createdAt: Date.now(),
    variants: { [getVariantKey('en', formatId, 'main')]: variant },
  }
  return { slide, formatId }
}

/** Loaded when it is needed: closing works on the whole store, which this slice is a part of. */
const closeCurrent = async () => (await import('../projectFolder/openProject.ts')).closeProject()
async function leaveCurrent(): Promise<void> {
  if (!(await closeCurrent())) throw new Error('The open project was kept open')
  legacyAutoSave.cancel()
}

async function createProject(store: Store, name: string, given: Partial<Size>, fileType: FileKind): Promise<string> {
  await leaveCurrent()
  const size = { width: given.width || 1920, height: given.height || 1080 }
  const [document, design] = [createLegacyDocument('Untitled Document'), createLegacyDesign('Slide 1', size)]
  const record = { ...createLegacyProject(name), documents: [document], designs: [design] }
  await writeLegacyProject(record)
  const { slide, formatId } = firstSlide(size, fileType)
  const fields: Partial<EditorState> = {
    currentProjectId: record.id,
    currentProjectName: record.name,
    manifest: toManifest([design]),
    activeDesignId: design.id,
    layers: [],
    documents: toDocuments(record, 'generic'),
    activeDocumentId: document.id,
    slides: [slide],
    slidesEnabled: true,
    activeSlideId: slide.id,
    activeLanguageCode: 'en',
    activeFormatId: formatId,
    activeSnapshotId_v2: 'main',
    availableFormats: [{ ...formatForCanvasSize(size), ...size }],
    availableLanguages: [{ code: 'en', name: 'English', nativeName: 'English' }],
    baseCanvasSize: size,
  }
  show(store, fields, Date.now())
  return record.id
}

async function loadProject(store: Store, projectId: string): Promise<void> {
  const record = await readLegacyProject(projectId)
  if (!record) throw new Error(`Project not found: ${projectId}`)
  await leaveCurrent()
  const [design] = record.designs
  const documents = toDocuments(record, 'general')
  const fields: Partial<EditorState> = {
    currentProjectId: record.id,
    currentProjectName: record.name,
    manifest: toManifest(record.designs),
    activeDesignId: design?.id ?? null,
    layers: design?.layers ?? [],
    documents,
    activeDocumentId: documents[0]?.id ?? null,
    slideLinks: record.slideLinks ?? [],
  }
  show(store, fields, record.updatedAt)
  ;(store.get() as { enableSlidesSystem?(): void }).enableSlidesSystem?.()
}

async function saveProject(get: EditorGet): Promise<void> {
  const { currentProjectId, manifest } = get()
  if (!currentProjectId || !manifest) {
    console.warn('No project to save')
    return
  }
  legacyAutoSave.cancel()
  const write = () => writeLegacyProject(buildLegacyRecord(get())).then(() => true)
  await saveState.save(legacyTarget, write, '').catch((error: unknown) => {
    console.error('Failed to save project:', error)
  })
}

async function deleteProject({ set, get }: Store, projectId: string): Promise<void> {
  const isCurrent = get().currentProjectId === projectId
  // What waits to be written would bring the record back.
  if (isCurrent) legacyAutoSave.cancel()
  await deleteLegacyProject(projectId)
  if (!isCurrent) return
  saveState.withoutMarks(() =>
    set({ currentProjectId: null, currentProjectName: 'Untitled Project', manifest: null, layers: [], documents: [] }),
  )
  saveState.reset()
  set({ lastSavedAt: null })
}

function projectData(get: EditorGet): PackageProjectData {
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  const state = get()
  const now = Date.now()
  return {
    id: state.currentProjectId ?? createPackageProjectId(),
    name: state.currentProjectName ?? '',
    createdAt: now,
    updatedAt: now,
    ...pickFields(state),
    // The slides' files have names of their own.
    files: state.files,
    assets: [],
  }
}
const wholeData = (get: EditorGet) => async () =>
  (await import('../projectFolder/wholePackageData.ts')).wholePackageData(get)
async function saveWithPicker(get: EditorGet, progress?: PackageProgress): Promise<boolean> {
  try {
    const name = get().currentProjectName || undefined
    return (await saveProjectPackageWithPicker(wholeData(get), name, progress)) !== null
  } catch (error) {
    console.error('Failed to save project to file:', error)
    throw error
  }
}
async function saveToFile(get: EditorGet, progress?: PackageProgress): Promise<boolean> {
  const handle = getRememberedPackageFile()
  if (!handle || !canPickPackageFiles()) return saveWithPicker(get, progress)
  const isSaved = await saveProjectPackageToHandle(wholeData(get), handle, progress)
  return isSaved || saveWithPicker(get, progress)
}
/** After it, nothing is unsaved, unless something changed while the package was written. */
async function savePackage(write: () => Promise<boolean>): Promise<boolean> {
  const count = saveState.changeCount()
  const isWritten = await write()
  if (isWritten && saveState.changeCount() === count) await saveState.save(legacyTarget, async () => true, '')
  return isWritten
}

async function loadFromFile(progress?: PackageProgress): Promise<boolean> {
  const picked = await pickProjectPackageFile()
  if (!picked) return false
  try {
    progress?.(0, 'Loading project file...')
    const { readProjectPackage } = await import('../../services/projectFolder/packages/singleFilePackage.ts')
    const data = await readProjectPackage(picked.file, progress)
    const { openPackageData } = await import('../projectFolder/openPackageData.ts')
    return await openPackageData(data)
  } catch (error) {
    console.error('Failed to load project from file:', error)
    throw error
  }
}

export const createLegacyProjectSlice: SliceCreator<LegacyProjectSlice> = (set, get) => {
  const store = { set, get }
  return {
    manifest: null,
    activeDesignId: null,
    slideLinks: [],
    createProject: (name = 'Untitled Project', size = {}, fileType = 'design') =>
      createProject(store, name, size, fileType),
    loadProject: (projectId) => loadProject(store, projectId),
    saveProject: () => saveProject(get),
    deleteProject: (projectId) => deleteProject(store, projectId),
    _getProjectDataForSave: () => projectData(get),
    saveProjectToFile: (progress) => savePackage(() => saveToFile(get, progress)),
    saveProjectToFileAs: (progress) => savePackage(() => saveWithPicker(get, progress)),
    hasFileHandle: () => canPickPackageFiles() && getRememberedPackageFile() !== null,
    clearCurrentFileHandle: forgetPackageFile,
    loadProjectFromFile: (progress) => loadFromFile(progress),
  }
}
