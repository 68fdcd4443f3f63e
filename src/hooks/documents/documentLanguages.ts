import { create } from 'zustand'
import type { DocumentTranslation, EditorDocument } from '../../model/records.ts'
import type { EditorState } from '../editorStore/state.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { findDocument } from './documentSlides.ts'
import { patchHeldDocument } from './openDocuments.ts'

const get = useEditorStore.getState

/** By document: the translation that is shown in place of its own words. */
export const useShownTranslations = create<Record<string, string | undefined>>()(() => ({}))

export const primaryLanguageOf = (state: EditorState, document: EditorDocument): string =>
  document.primaryLanguage ?? slidesOfFile(state, document.id)[0]?.primaryLanguage ?? 'en'

/** Its own first. A song's words, in every language, are those of its slides. */
export function languagesOfDocument(state: EditorState, document: EditorDocument): string[] {
  const sung = slidesOfFile(state, document.id).flatMap(({ variants }) =>
    Object.values(variants).map(({ languageCode }) => languageCode),
  )
  return [...new Set([primaryLanguageOf(state, document), ...Object.keys(document.languageVariants ?? {}), ...sung])]
}

export function showDocumentLanguage(documentId: string, languageCode: string): void {
  const isPrimary = languageCode === primaryLanguageOf(get(), findDocument(get(), documentId)!)
  useShownTranslations.setState({ [documentId]: isPrimary ? undefined : languageCode })
  window.dispatchEvent(new CustomEvent('edit-language-changed', { detail: { documentId, languageCode, isPrimary } }))
}

/** Without a translation, that language goes. */
export function keepTranslation(
  documentId: string,
  languageCode: string,
  translation: DocumentTranslation | null,
): void {
  const document = findDocument(get(), documentId)
  if (!document) return
  const { [languageCode]: _former, ...others } = document.languageVariants ?? {}
  const patch = { languageVariants: { ...others, ...(translation && { [languageCode]: translation }) } }
  if (document.linkId) patchHeldDocument(documentId, patch)
  else get().updateDocumentMetadata(documentId, patch)
}
