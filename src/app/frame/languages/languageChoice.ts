import { listUntranslated } from '../../../hooks/editorStore/translateVariants.ts'
import { slidesOfActiveFile } from '../../../hooks/editorStore/slideWrites.ts'
import type { EditorGet, EditorState } from '../../../hooks/editorStore/state.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import { toastService } from '../../../services/app/toastService.ts'
import type { LanguageOption } from '../../../model/records.ts'
import { TranslationService } from '../../../services/translation/translationService.ts'
import { joined } from '../../../ui/requests/joined.ts'

/** Designs and prints are made in one language; slides can be shown in several. */
export const hasLanguageMenu = ({ editorMode, files, activeFileId }: EditorState): boolean =>
  editorMode === 'design' && files.some(({ id, fileType }) => id === activeFileId && fileType === 'presentation')

const known = (state: EditorState): LanguageOption[] => {
  const listed = state.availableLanguages
  const others = TranslationService.getSupportedLanguages().filter(
    ({ code }) => !listed.some((language) => language.code === code),
  )
  return [...listed, ...others]
}

export interface LanguageChoices {
  /** Those that slides of the file have words in. */
  used: LanguageOption[]
  further: LanguageOption[]
}
export function languageChoices(state: EditorState): LanguageChoices {
  const codes = new Set(
    slidesOfActiveFile(state).flatMap((slide) => Object.values(slide.variants).map((variant) => variant.languageCode)),
  ).add(state.activeLanguageCode)
  const all = known(state)
  const used = all.filter(({ code }) => codes.has(code))
  return { used, further: all.filter((language) => !used.includes(language)) }
}

export const languageOfCode = (state: EditorState, code: string): LanguageOption =>
  known(state).find((language) => language.code === code) ?? { code, name: code, nativeName: code }

/** Slides that came after the others were translated. */
export const countUntranslated = (state: EditorState, { code }: LanguageOption): number =>
  new Set(listUntranslated(state, code).map((job) => job.slideId)).size

export interface TranslationRun {
  progress: { current: number; total: number; message: string } | null
}
/** Goes on while the menu is closed. */
export const translationRun = joined<TranslationRun>({ progress: null })

const show = (current: number, total: number, message: string) =>
  translationRun.join({ progress: { current, total, message } })

/** True when the slides are shown in that language now. */
export async function translateInto(get: EditorGet, language: LanguageOption): Promise<boolean> {
  if (translationRun().progress) return false
  const { code, name, nativeName } = language
  show(0, 0, `Starting translation to ${name}...`)
  try {
    const result = await get().translateAllVariants({ code, name, nativeName }, show)
    if (result.ok) toastService.success(`Translated to ${name}`)
    else if (result.reason === 'nothing-to-translate')
      toastService.info('Nothing to translate yet — add some text in your primary language first')
    else toastService.error(`Failed to translate to ${name}${result.message ? `: ${result.message}` : ''}`)
    return result.ok
  } catch (error) {
    console.error('[LanguageDropdown] Translation failed:', error)
    toastService.error(`Translation failed: ${(error as Error | undefined)?.message || 'Unknown error'}`)
    return false
  } finally {
    translationRun.join({ progress: null })
  }
}

/** With the words as they are, for somebody who translates by hand. */
export function addByHand(get: EditorGet, { code, name, nativeName }: LanguageOption): void {
  get().addLanguage({ code, name, nativeName })
  get().setActiveLanguageCode(code)
}

export async function removeWithQuestion(get: EditorGet, { code, name }: LanguageOption): Promise<void> {
  const { activeFileId } = get()
  const isSure = await confirmService.confirm({
    title: `Delete ${name}?`,
    body: `Every slide loses its ${name} words. The other languages stay as they are.`,
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })
  // A slow file may have opened behind the question, which was about the one before.
  if (isSure && get().activeFileId === activeFileId) get().removeLanguage(code)
}
