import { keepTranslation, primaryLanguageOf, showDocumentLanguage } from '../../../hooks/documents/documentLanguages.ts'
import { findDocument } from '../../../hooks/documents/documentSlides.ts'
import { isSongDocument } from '../../../hooks/documents/songHolders.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { EditorDocument, LanguageOption } from '../../../model/records.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { translateDocumentRecord } from '../../../services/translation/translateDocument.ts'
import { translateInto, translationRun } from './languageChoice.ts'

const get = useEditorStore.getState
const show = (current: number, total: number, message: string) =>
  translationRun.join({ progress: { current, total, message } })

async function translateSong(language: LanguageOption): Promise<boolean> {
  const { activeLanguageCode, activeFileId } = get()
  const isDone = await translateInto(get, language)
  // The slides beside the sheet stay in the language that they were in. A file opened meanwhile has its own.
  if (isDone && get().activeFileId === activeFileId) get().setActiveLanguageCode(activeLanguageCode)
  return isDone
}

async function translateProse(documentId: string, { code, name }: LanguageOption): Promise<boolean> {
  show(0, 0, `Starting translation to ${name}...`)
  try {
    const { content, chordProContent } = await translateDocumentRecord(findDocument(get(), documentId)!, code, show)
    keepTranslation(documentId, code, { content, ...(chordProContent && { chordProContent }) })
    toastService.success(`Translated to ${name}`)
    return true
  } catch (error) {
    console.error('[EditLanguageDropdown] Translation failed:', error)
    toastService.error(`Translation failed: ${(error as Error | undefined)?.message || 'Unknown error'}`)
    return false
  } finally {
    translationRun.join({ progress: null })
  }
}

/** True when the document is shown in that language now. */
export async function translateDocumentInto(document: EditorDocument, language: LanguageOption): Promise<boolean> {
  await get().flushAutoSaveNow()
  if (translationRun().progress) return false
  const isDone = await (isSongDocument(document) ? translateSong(language) : translateProse(document.id, language))
  if (isDone && findDocument(get(), document.id)) showDocumentLanguage(document.id, language.code)
  return isDone
}

export async function removeTranslation(document: EditorDocument, { code, name }: LanguageOption): Promise<void> {
  const body = `"${document.name}" loses its ${name} words. The other languages stay as they are.`
  if (
    !(await confirmService.confirm({ title: `Delete ${name}?`, body, confirmLabel: 'Delete', confirmColor: 'error' }))
  )
    return
  showDocumentLanguage(document.id, primaryLanguageOf(get(), document))
  if (isSongDocument(document)) get().removeLanguage(code)
  else keepTranslation(document.id, code, null)
}
