import type { Layer } from '../../layers/layer.ts'
import type { LanguageOption } from '../../services/projectFolder/model/records.ts'
import { getVariantLayers } from '../../services/projectFolder/model/variantLayers.ts'
import { parseVariantKey, type VariantKeyParts } from '../../services/projectFolder/model/variantKeys.ts'
import { findVariantKey, placeKey } from '../../services/projectFolder/model/variantPlaces.ts'
import { translateVariantLayers } from '../../services/translation/translateVariantLayers.ts'
import { activePlace } from './canvasSize.ts'
import { editorTuning } from './constants.ts'
import { mirrorFileLists } from './fileLists.ts'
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

/** What exists only in the primary language of its slide. Other open files have languages of their own. */
export const listUntranslated = (state: EditorState, languageCode: string): Job[] =>
  slidesOfActiveFile(state).flatMap((slide) =>
    Object.keys(slide.variants).flatMap((sourceKey) => {
      const place = parseVariantKey(sourceKey)
      if (!place || place.languageCode !== slide.primaryLanguage) return []
      const target = { ...place, languageCode }
      if (findVariantKey(slide, placeKey(target))) return []
      return [{ slideId: slide.id, slideName: slide.name, sourceKey, target }]
    }),
  )

async function translateVariant(get: EditorGet, { slideId, sourceKey, target }: Job): Promise<void> {
  const slide = get().slides.find((one) => one.id === slideId)
  const source = slide?.variants[sourceKey]
  if (!slide || !source) return
  const copy = structuredClone(getVariantLayers(slide, sourceKey)) as Layer[]
  const languages = [slide.primaryLanguage, target.languageCode] as const
  const layers = await translateVariantLayers(copy, ...languages, { mode: 'reviewed' })
  // The slide may have been deleted in the meantime.
  if (!get().slides.some((one) => one.id === slideId)) return
  const { canvasSize, backgroundColor, backgroundUrl } = source
  get().updateVariant(slideId, placeKey(target), {
    layers,
    ...target,
    snapshotName: source.snapshotName || 'Main',
    canvasSize,
    ...(backgroundColor !== undefined && { backgroundColor }),
    ...(backgroundUrl !== undefined && { backgroundUrl }),
  })
}

async function runJobs(get: EditorGet, jobs: readonly Job[], onProgress?: TranslationProgress): Promise<void> {
  for (const [index, job] of jobs.entries()) {
    if (!get().slides.some((slide) => slide.id === job.slideId)) continue
    const message = `Translating "${job.slideName}"...`
    onProgress?.(index, jobs.length, message)
    await translateVariant(get, job)
    onProgress?.(index + 1, jobs.length, message)
    // Public translation services refuse callers that come too fast.
    if (index < jobs.length - 1) await new Promise((resolve) => setTimeout(resolve, editorTuning.translationPauseMs))
  }
}

function showLanguage(set: EditorSet, get: EditorGet, language: LanguageOption, place: VariantKeyParts): void {
  const { availableLanguages } = get()
  if (!availableLanguages.some((known) => known.code === language.code)) {
    set({ availableLanguages: [...availableLanguages, language], isDirty: true })
    mirrorFileLists(get)
  }
  get().switchToVariant({ ...place, languageCode: language.code })
  get().triggerAutoSave()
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
  try {
    await runJobs(get, jobs, onProgress)
  } catch (error) {
    console.error('[translateAllVariants] Translation failed:', error)
    return { ok: false, reason: 'error', message: error instanceof Error ? error.message : String(error) }
  }
  // Another file may have been opened meanwhile.
  if (get().activeFileId === activeFileId) showLanguage(set, get, language, place)
  return { ok: true }
}
