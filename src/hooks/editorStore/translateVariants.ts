import { keepLinesWhole } from '../../content/songs/wholeLines.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LanguageOption, StoreSlide, StoreVariant } from '../../model/records.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { parseVariantKey, type VariantKeyParts } from '../../model/variantKeys.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import { translateVariantLayers } from '../../services/translation/translateVariantLayers.ts'
import { activePlace } from './canvasSize.ts'
import { editorTuning } from './constants.ts'
import { mirrorFileLists } from './fileLists.ts'
import { lookOf } from './formatVariants.ts'
import { slidesOfActiveFile } from './slideWrites.ts'
import type { EditorGet, EditorSet, EditorState } from './state.ts'

export type TranslationProgress = (done: number, total: number, message: string) => void
export type TranslationResult =
  | { ok: true }
  | { ok: false; reason: 'nothing-to-translate' }
  | { ok: false; reason: 'error'; message: string }

interface Job {
  slideId: string
  slideName: string
  sourceKey: string
  target: VariantKeyParts
}

/** Where a translation is missing. Who looks at a slide in a language that it lacks leaves an empty variant there. */
function missingPlace(slide: StoreSlide, sourceKey: string, languageCode: string): VariantKeyParts | null {
  const place = parseVariantKey(sourceKey)
  if (!place || place.languageCode !== slide.primaryLanguage) return null
  const target = { ...place, languageCode }
  const key = findVariantKey(slide, placeKey(target))
  if (!key) return target
  const isLeftEmpty = !getVariantLayers(slide, key).length && getVariantLayers(slide, sourceKey).length > 0
  return isLeftEmpty ? parseVariantKey(key) : null
}

/** What exists only in the primary language of its slide. Other open files have languages of their own. */
export const listUntranslated = (state: EditorState, languageCode: string): Job[] =>
  slidesOfActiveFile(state).flatMap((slide) =>
    Object.keys(slide.variants).flatMap((sourceKey) => {
      const target = missingPlace(slide, sourceKey, languageCode)
      return target ? [{ slideId: slide.id, slideName: slide.name, sourceKey, target }] : []
    }),
  )

/** The next save takes what is open from the canvas, so that has to show the translation too. */
function writeTranslation(get: EditorGet, { slideId, target }: Job, patch: Partial<StoreVariant>): void {
  get().updateVariant(slideId, placeKey(target), patch)
  const { activeSlideId, slides } = get()
  const slide = slides.find((one) => one.id === slideId)
  const openKey = slide && slideId === activeSlideId && findVariantKey(slide, placeKey(activePlace(get())))
  if (openKey && openKey === findVariantKey(slide, placeKey(target))) get().reloadWorkingCopy()
}

/** False when there is no need any more. */
async function translateVariant(get: EditorGet, job: Job, known: Map<string, string>): Promise<boolean> {
  const { slideId, sourceKey, target } = job
  const slide = get().slides.find((one) => one.id === slideId)
  const source = slide?.variants[sourceKey]
  if (!slide || !source) return false
  const copy = structuredClone(getVariantLayers(slide, sourceKey)) as Layer[]
  const languages = [slide.primaryLanguage, target.languageCode] as const
  const layers = await translateVariantLayers(copy, ...languages, { mode: 'reviewed', known })
  if (get().activeSlideId === slideId) get().saveCurrentLayersToVariant()
  // In the meantime the slide may have been deleted, or translated by hand.
  const now = get().slides.find((one) => one.id === slideId)
  if (!now || !missingPlace(now, sourceKey, target.languageCode)) return false
  writeTranslation(get, job, {
    layers,
    ...target,
    snapshotName: source.snapshotName || 'Main',
    canvasSize: source.canvasSize,
    ...lookOf(source),
  })
  return true
}

async function runJobs(
  get: EditorGet,
  jobs: readonly Job[],
  written: Job[],
  onProgress?: TranslationProgress,
): Promise<void> {
  const known = new Map<string, string>()
  for (const [index, job] of jobs.entries()) {
    if (!get().slides.some((slide) => slide.id === job.slideId)) continue
    const message = `Translating "${job.slideName}"...`
    onProgress?.(index, jobs.length, message)
    const asked = known.size
    if (await translateVariant(get, job, known)) written.push(job)
    onProgress?.(index + 1, jobs.length, message)
    // Public translation services refuse callers that come too fast.
    if (index < jobs.length - 1 && known.size > asked)
      await new Promise((resolve) => setTimeout(resolve, editorTuning.translationPauseMs))
  }
}

/** Translated lines have other lengths, and so need a size of their own. */
function keepTranslatedLinesWhole(get: EditorGet, jobs: readonly Job[]): void {
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  const slides = get().slides.filter(({ id }) => jobs.some(({ slideId }) => slideId === id))
  const whole = keepLinesWhole(slides, textEngine.measure)
  for (const job of jobs) {
    const { slideId, target } = job
    const at = slides.findIndex(({ id }) => id === slideId)
    const [before, after] = [slides[at], whole[at]].map((slide) => slide?.variants[placeKey(target)]?.layers)
    if (after && after !== before) writeTranslation(get, job, { layers: after })
  }
}

function listLanguage(set: EditorSet, get: EditorGet, language: LanguageOption): void {
  const { availableLanguages } = get()
  if (availableLanguages.some((known) => known.code === language.code)) return
  set({ availableLanguages: [...availableLanguages, language], isDirty: true })
  mirrorFileLists(get)
}

function withoutTranslations(slide: StoreSlide, jobs: readonly Job[]): StoreSlide {
  const made = jobs.flatMap(({ slideId, target }) =>
    slideId === slide.id ? findVariantKey(slide, placeKey(target)) : [],
  )
  const kept = Object.entries(slide.variants).filter(([key]) => !made.includes(key))
  return kept.length < Object.keys(slide.variants).length ? { ...slide, variants: Object.fromEntries(kept) } : slide
}

/** Each was stored as it came, between edits of the person; undo takes all of them back at once. */
function makeOneStep(set: EditorSet, get: EditorGet, label: string, jobs: readonly Job[], finish: () => void): void {
  const { activeFileId, openFileMutation } = get()
  if (!activeFileId || openFileMutation) return finish()
  get().beginFileMutation(activeFileId, label)
  set(({ openFileMutation: open }) => ({
    openFileMutation: open && { ...open, beforeRefs: open.beforeRefs.map((slide) => withoutTranslations(slide, jobs)) },
  }))
  try {
    finish()
  } finally {
    get().commitFileMutation()
  }
}

export async function translateAllVariants(
  set: EditorSet,
  get: EditorGet,
  language: LanguageOption,
  onProgress?: TranslationProgress,
): Promise<TranslationResult> {
  get().saveCurrentLayersToVariant()
  const { availableLanguages, activeFileId } = get()
  const place = activePlace(get())
  const jobs = listUntranslated(get(), language.code)
  const isKnown =
    availableLanguages.some((known) => known.code === language.code) ||
    slidesOfActiveFile(get()).some((slide) =>
      Object.keys(slide.variants).some((key) => key.startsWith(`${language.code}.`)),
    )
  if (!jobs.length && !isKnown) return { ok: false, reason: 'nothing-to-translate' }
  onProgress?.(0, jobs.length, `Translating to ${language.name}...`)
  // Another file may have been opened meanwhile.
  const isOpen = () => get().activeFileId === activeFileId
  const written: Job[] = []
  const finish = (change = () => {}) =>
    isOpen() ? makeOneStep(set, get, `Translate to ${language.name}`, written, change) : change()
  try {
    await runJobs(get, jobs, written, onProgress)
    finish(() => {
      keepTranslatedLinesWhole(get, jobs)
      if (isOpen()) listLanguage(set, get, language)
    })
  } catch (error) {
    console.error('[translateAllVariants] Translation failed:', error)
    finish()
    return { ok: false, reason: 'error', message: error instanceof Error ? error.message : String(error) }
  }
  if (isOpen()) {
    get().switchToVariant({ ...place, languageCode: language.code })
    get().triggerAutoSave()
  }
  return { ok: true }
}
