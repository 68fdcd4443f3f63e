/*
 * Carries a project's own settings between the editor's store and the project's manifest, and
 * renews the media addresses in its slides. A save runs from `save` through `syncToProjectFolder`
 * to `sync`, which writes the settings, then drops slides that the store no longer has, then
 * records where the person was. A load goes the other way: the manifest fills the store in one
 * step, and the active file is opened after that. The running sync and the mark of a closed
 * project belong to one instance, while the store is shared. It can change during any wait, so it
 * is read anew afterwards.
 */
import type { Layer } from '../../layers/layer.ts'
import { collectAssetPaints } from '../../model/mediaSpots.ts'
import type { LanguageOption, ProjectManifest, ProjectSettings } from '../../model/records.ts'
import { normalizeCanvasFormat, normalizeFormatList } from '../../model/formatLists.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { writeVariantToDoc } from '../collabDocument/slideSync.ts'
import { buildResolverContext } from '../editorStore/resolverContext.ts'
import type { EditorState } from '../editorStore/state.ts'
import { normalizeHandoffFileIdMap } from '../../model/handoffMap.ts'
import { themeHere } from '../../services/themes/themeContent.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { restoreLayerAssets, stripStaleAssetSources, withKnownSources } from './layerAssets.ts'
import { listStoreFiles } from './projectFiles.ts'
import { projectFormats } from './projectFormats.ts'
import { loadProjectSwatches, saveProjectSwatches } from './projectSwatches.ts'
import { projectTarget, saveState } from './saveState.ts'

/**
 * `slidesSync` counts the slides that were considered, not slides written: those are written with
 * their files. After a sync `variantsSync` is 0 unless the project is new; after a load it counts
 * the variants that the store holds.
 */
export interface SyncResult {
  success: boolean
  slidesSync: number
  variantsSync: number
  errors: string[]
}
/**
 * `restored` counts layers, not pictures: a layer with two pictures counts once as soon as one of
 * them has a source.
 */
export interface RestoreResult {
  restored: number
  errors: string[]
}
type Progress = (message: string, percent: number) => void
/**
 * Both flags keep a sync from deleting old slides. `activeOnly` also narrows the count to the
 * active slide, or to all slides when none is active.
 */
export interface SyncOptions {
  onProgress?: Progress
  activeOnly?: boolean
  isNewProject?: boolean
}
export interface LoadOptions {
  onProgress?: Progress
  /** Leaves the screen as it is. */
  suppressEditorMode?: boolean
  /** Lists the files and opens none. */
  deferActiveFileHydration?: boolean
}

/** Fields of slices that may not be there. */
interface LaterFields {
  defaultLanguageCode?: string
}
/**
 * Gives a snapshot of the moment of the call. After a wait it has to be called again, or the code
 * works with values from before it.
 */
const laterState = () => useEditorStore.getState() as EditorState & LaterFields
const failure = (...errors: string[]): SyncResult => ({ success: false, slidesSync: 0, variantsSync: 0, errors })
const hasEntries = (record: object | undefined) => Boolean(record && Object.keys(record).length)

/**
 * Entries may have only a code and a label. `{ code: 'de', label: 'Deutsch' }` gets "Deutsch" as
 * both names, and a bare `{ code: 'de' }` gets "de" as both.
 */
export const toLanguageOptions = (settings: Partial<ProjectSettings>): LanguageOption[] =>
  (settings.availableLanguages ?? []).map((language) => {
    const { code, label, name, nativeName } = language as typeof language & Partial<LanguageOption>
    return { code, name: name ?? label ?? code, nativeName: nativeName ?? label ?? code }
  })

/**
 * What the next save of the project's settings writes of the store. A project that opens without it would get that of the
 * one before.
 */
export function projectStateOf(manifest: ProjectManifest): Partial<EditorState> {
  // A folder that lost its manifest has none.
  const settings: Partial<ProjectSettings> = (manifest.settings as ProjectSettings | undefined) ?? {}
  // A theme that isn't among the loaded ones is left out here; `fieldsOf` then decides what stands
  // in for it.
  const theme = laterState().themes.find(({ id }) => id === manifest.activeThemeId)
  // A missing theme or language is left out, so the store keeps its value. The other fields become
  // empty records instead, which replace the entries that are there.
  const fields: Partial<EditorState & LaterFields> = {
    ...(theme && { activeThemeId: theme.id }),
    ...(settings.defaultLanguage && { defaultLanguageCode: settings.defaultLanguage }),
    slideOverrides: (manifest.slideOverrides as EditorState['slideOverrides'] | undefined) ?? {},
    handoffFileIdByDocumentId: normalizeHandoffFileIdMap(manifest.handoffFileIdByDocumentId),
    guidesByFormat: (settings.guides as EditorState['guidesByFormat'] | undefined) ?? {},
  }
  return fields
}

/** Carries what belongs to the project itself between the store and `project.hesk`. Slides travel with their files. */
export class EditorProjectSync {
  private readonly projectService: ProjectService
  /**
   * Set exactly while a sync runs; this is what keeps two syncs of one instance from overlapping.
   */
  private syncInProgress: Promise<SyncResult> | null = null
  /**
   * Goes from false to true once and never back, so another project needs another instance.
   */
  private isOver = false
  /**
   * In milliseconds; 0 means that no sync has finished yet, which `getTimeSinceLastSync` turns
   * into Infinity.
   */
  lastSyncTime = 0

  constructor(projectService: ProjectService) {
    this.projectService = projectService
  }
  /** When the project closes: a sync that a silent drive held up must not go on with the next project's state. */
  end(): void {
    this.isOver = true
  }
  /**
   * Throws instead of returning, so that the whole sync rejects and `lastSyncTime` stays as it
   * was.
   */
  private refuseEnded(): void {
    if (this.isOver) throw new Error('The project was closed before its settings were saved')
  }
  getProjectService = (): ProjectService => this.projectService
  hasUnsavedChanges = (): boolean => laterState().isDirty
  getTimeSinceLastSync = (): number => (this.lastSyncTime ? Date.now() - this.lastSyncTime : Infinity)
  isSyncing = (): boolean => this.syncInProgress !== null
  /** One that runs may have read what changed since: whoever needs that saved waits, and starts another. */
  async whenIdle(): Promise<void> {
    // A loop, because another sync may have begun by the time this one continues. Errors are
    // dropped here: whoever started that sync gets them.
    while (this.syncInProgress) await this.syncInProgress.catch(() => {})
  }

  async syncToProjectFolder(options: SyncOptions = {}): Promise<SyncResult> {
    if (this.syncInProgress) return failure('Sync already in progress')
    // Nothing is awaited between the check above and this line, so of two callers in a row the
    // second one is turned away. It isn't queued; `save` is the way to wait for a turn.
    this.syncInProgress = this.sync(options)
    try {
      return await this.syncInProgress
    } finally {
      // Also after a failure: with a settled promise left here, `whenIdle` would loop without end.
      this.syncInProgress = null
    }
  }
  private async sync({ onProgress, activeOnly, isNewProject }: SyncOptions): Promise<SyncResult> {
    onProgress?.('Starting sync...', 0)
    const errors: string[] = []
    if (getProjectFileService().isReadOnly()) return failure('This project can only be read')
    await this.syncProjectSettings()
    // What is on the canvas goes into the slide's variant first, so that the slides read below
    // include it.
    if (laterState().activeSlideId) laterState().saveCurrentLayersToVariant()
    const { slides, activeSlideId } = laterState()
    const considered = activeOnly && activeSlideId ? slides.filter((slide) => slide.id === activeSlideId) : slides
    if (isNewProject) onProgress?.('Slides saved via .hesk files', 5)
    const variants = considered.reduce((count, slide) => count + Object.keys(slide.variants).length, 0)
    if (!activeOnly && !isNewProject) {
      onProgress?.('Cleaning up old slides...', 90)
      // Compared with all slides of the store, since whatever is not in this set gets deleted.
      await this.forgetOldSlides(new Set(slides.map((slide) => slide.id)))
    }
    await this.saveLastState()
    // Reached only when the steps above didn't throw, so a failed sync doesn't pass for a recent
    // one.
    this.lastSyncTime = Date.now()
    onProgress?.('Sync complete', 100)
    return { success: true, slidesSync: considered.length, variantsSync: isNewProject ? variants : 0, errors }
  }

  async syncProjectSettings(): Promise<void> {
    const service = this.projectService
    service.clearCache()
    // Needed before the store's theme is written: only the id in the manifest tells whether the
    // theme in the store was chosen or merely stands in.
    const chosen = (await service.loadProject())?.activeThemeId as string | undefined
    this.refuseEnded()
    // Read after the wait and then kept for the rest of the method, so that what was written can
    // be compared with what the store holds later.
    const state = laterState()
    const { activeThemeId, activeSlideId, activeFileId, slideOverrides, handoffFileIdByDocumentId } = state
    // Say the manifest names theme A, which is missing here, and `themeHere` gives B. As long as
    // the store has B, A is written back; once the person picks C, C is written. The name goes
    // along only when it was changed here, so a rename by somebody else isn't overwritten.
    await service.updateProject({
      ...(state.projectNameDirty && state.currentProjectName && { name: state.currentProjectName }),
      // Whoever shares the project may have the theme for which another one stands in here.
      activeThemeId:
        (chosen && activeThemeId === themeHere(chosen, state.themes) ? chosen : activeThemeId) ?? undefined,
      activeSlideId: activeSlideId ?? undefined,
      activeFileId: activeFileId ?? undefined,
      ...(hasEntries(slideOverrides) && { slideOverrides }),
      handoffFileIdByDocumentId: hasEntries(handoffFileIdByDocumentId) ? handoffFileIdByDocumentId : undefined,
    })
    const listed = (await service.getSettings())?.availableFormats
    this.refuseEnded()
    // Renamed again meanwhile: that name is still to be written.
    if (state.projectNameDirty && laterState().currentProjectName === state.currentProjectName)
      useEditorStore.setState({ projectNameDirty: false })
    // `label` is what `toLanguageOptions` falls back to when it reads the list again. Guides are
    // written even when empty, so that removing the last one reaches the project.
    await service.updateSettings({
      // Until a file is open the store knows none; the project still has its own.
      ...(state.availableFormats.length && { availableFormats: projectFormats(state, listed) }),
      availableLanguages: state.availableLanguages.map((language) => ({ ...language, label: language.name })),
      ...(state.defaultLanguageCode && { defaultLanguage: state.defaultLanguageCode }),
      guides: state.guidesByFormat ?? {},
    })
    // A failure keeps their own mark.
    await saveProjectSwatches().catch((error: unknown) => console.warn('[swatches] persist failed', error))
  }

  private async forgetOldSlides(present: ReadonlySet<string>): Promise<void> {
    const { slideService } = this.projectService
    for (const id of await slideService.getSlideIds()) {
      if (present.has(id)) continue
      console.log(`[EditorProjectSync] Removing orphaned slide: ${id}`)
      // One slide that can't be deleted is logged and doesn't keep the others from their turn.
      await slideService.deleteSlide(id).catch((error: unknown) => {
        console.warn(`[EditorProjectSync] Failed to delete orphaned slide ${id}:`, error)
      })
    }
  }
  private async saveLastState(): Promise<void> {
    // Outside the `try`, so a closed project makes the sync fail, whereas a failed write of this
    // state is only logged.
    this.refuseEnded()
    try {
      this.projectService.clearCache()
      const manifest = await this.projectService.loadProject()
      // If the project closes during this read, the method just ends: the settings themselves are
      // written by now.
      if (!manifest || this.isOver) return
      const { editorMode, activeSlideId, ctrlActivePageId } = useEditorStore.getState()
      const lastState = {
        editorMode,
        ...(activeSlideId && { activeSlideId }),
        ...(ctrlActivePageId && { activeControlPageId: ctrlActivePageId }),
      }
      // Built on the manifest read just above. One from before `syncProjectSettings` would undo
      // the settings which that has written.
      await this.projectService.saveProject({ ...manifest, settings: { ...manifest.settings, lastState } })
    } catch (error) {
      console.warn('[editorProjectSync] Failed to save lastState:', error)
    }
  }
  /**
   * Never rejects because of a failed save: the error is logged, and the caller can go on.
   */
  async flushSync(): Promise<void> {
    // Nobody expects it saved, so it must not show as a failure.
    if (getProjectFileService().isReadOnly()) return
    try {
      await this.whenIdle()
      await this.save({ activeOnly: true })
    } catch (error) {
      console.error('[EditorProjectSync] flushSync failed:', error)
    }
  }
  /** A sync as a save of the project's own state: files that are unsaved stay so. */
  async save(options: SyncOptions): Promise<SyncResult> {
    // Stands as the answer if `write` never gets to its end.
    let result = failure()
    const write = async () => {
      // Not by `whenIdle`: of two that wait for it, the second would find the first one's sync running.
      while (this.syncInProgress) await this.syncInProgress.catch(() => {})
      result = await this.syncToProjectFolder(options)
      return result.success
    }
    // `saveState` learns from the returned boolean whether the save worked; the full result
    // reaches the caller through the variable outside.
    await saveState.save(projectTarget, write, 'The project’s settings were not saved')
    return result
  }

  /** Puts the open project's files and settings into the store, and its active file onto the canvas. */
  async loadFromProjectFolder(options: LoadOptions = {}): Promise<SyncResult> {
    try {
      return await this.load(options)
    } catch (error) {
      return failure(`Load failed: ${String(error)}`)
    }
  }
  private async load({ onProgress, ...options }: LoadOptions): Promise<SyncResult> {
    onProgress?.('Loading project...', 0)
    const manifest = await this.projectService.loadProject()
    if (!manifest) return failure('Project not found')
    // The project opens without them.
    await loadProjectSwatches(this.projectService).catch(() => {})
    onProgress?.('Loading files...', 85)
    const service = getProjectFileService()
    // The file service's own manifest goes first, and the one just loaded serves when it has none.
    const files = await listStoreFiles(service, service.manifest ?? manifest)
    onProgress?.('Updating editor state...', 95)
    // Files and settings go in together, so nobody who watches the store sees one project's files
    // with another's settings. Filling it is no edit, hence no marks.
    saveState.withoutMarks(() => useEditorStore.setState({ ...this.fieldsOf(manifest), files }))
    // Read back from the store, because `fieldsOf` may have put another theme in the place of the
    // manifest's.
    const { activeThemeId } = laterState()
    if (activeThemeId) laterState().setActiveTheme(activeThemeId)
    // If the file that was active is gone, the first one opens; a project without files opens
    // none.
    const active = files.find((file) => file.id === manifest.activeFileId) ?? files[0]
    if (active && !options.deferActiveFileHydration)
      await this.openActiveFile(active.id, manifest, Boolean(options.suppressEditorMode))
    onProgress?.('Load complete', 100)
    return { success: true, slidesSync: laterState().slides.length, variantsSync: countVariants(), errors: [] }
  }
  private async openActiveFile(fileId: string, manifest: ProjectManifest, keepEditorMode: boolean): Promise<void> {
    // Awaited, because the slide is looked for among the slides that the store holds afterwards.
    await laterState().setActiveFile(fileId, { keepEditorMode })
    const { slides } = laterState()
    // The file must match too: the remembered slide may belong to another file when the first one
    // was opened instead. Without a match, the slide that opening the file has chosen stays.
    const slide = slides.find((one) => one.id === manifest.activeSlideId && one.fileId === fileId)
    if (slide) await laterState().setActiveSlide(slide.id)
  }
  private fieldsOf(manifest: ProjectManifest): Partial<EditorState> {
    const settings: Partial<ProjectSettings> = (manifest.settings as ProjectSettings | undefined) ?? {}
    const { themes } = laterState()
    const themeId = manifest.activeThemeId as string | undefined
    const languages = toLanguageOptions(settings)
    // The order counts: `activeThemeId` at the end overrides the one from `projectStateOf`. While
    // no themes are loaded there is nothing to compare with, so the manifest's id is taken as it
    // is.
    return {
      ...projectStateOf(manifest),
      availableFormats: normalizeFormatList(settings.availableFormats?.filter((format) => format?.id) as never).map(
        normalizeCanvasFormat,
      ),
      ...(languages.length && { availableLanguages: languages }),
      currentProjectName: manifest.name,
      activeThemeId: themeId && !themes.length ? themeId : themeHere(themeId, themes),
    }
  }

  /** Makes every media address anew, after those of this window were freed or went stale. */
  async restoreAssetUrls(): Promise<RestoreResult> {
    const { assetService } = this.projectService
    assetService.revokeAllUrls()
    const errors: string[] = []
    let restored = 0
    const context = buildResolverContext(laterState())
    const restore = async (layers: readonly Layer[]) => {
      // Copies, since the next step changes layers in place. The store's own must stay untouched,
      // also because `putLayers` recognises an edit by their identity.
      const copies = structuredClone(layers) as Layer[]
      stripStaleAssetSources(copies)
      const result = withKnownSources(await restoreLayerAssets(copies, assetService, context), layers)
      restored += result.filter((layer) => collectAssetPaints(layer).some((media) => media.src)).length
      return result
    }
    // Canvas edits must be in the slides before the working copy is reloaded at the end, or they
    // would be lost.
    if (laterState().activeSlideId) laterState().saveCurrentLayersToVariant()
    for (const slide of laterState().slides) {
      for (const key of Object.keys(slide.variants)) {
        // Caught for each variant, so one that fails ends up in `errors` and the rest still get
        // their addresses.
        try {
          const before = getVariantLayers(slide, key)
          // Variants without media are passed over, which spares a write to the store and to the
          // document.
          if (!before.some((layer) => collectAssetPaints(layer).length)) continue
          this.putLayers(slide.id, key, before, await restore(before))
        } catch (error) {
          errors.push(`Failed to restore variant ${slide.id}/${key}: ${String(error)}`)
        }
      }
    }
    // Once, after all variants, so that the canvas shows the new addresses too.
    saveState.withoutMarks(() => laterState().reloadWorkingCopy())
    return { restored, errors }
  }
  private putLayers(slideId: string, key: string, before: Layer[], layers: Layer[]): void {
    // Looked up anew, since the slide may have been replaced or deleted while `restore` was
    // waiting.
    const slide = laterState().slides.find((one) => one.id === slideId)
    // Edited while its addresses were looked up.
    if (!slide || getVariantLayers(slide, key) !== before) return
    const next = withVariantLayers(slide, key, layers)
    saveState.withoutMarks(() => {
      // Nothing is awaited since the lookup, so the slide is still found by identity.
      useEditorStore.setState((state) => ({ slides: state.slides.map((one) => (one === slide ? next : one)) }))
      // A save reads the document in preference to the store, so both must hold the same layers.
      if (slide.fileId) writeVariantToDoc(slide.fileId, slideId, key, { layers })
    })
  }
}

const countVariants = () => laterState().slides.reduce((count, slide) => count + Object.keys(slide.variants).length, 0)
