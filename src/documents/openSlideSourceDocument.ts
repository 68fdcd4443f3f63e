import type { SourceAnchor } from '../hooks/documents/documentSlides.ts'
import { openDocumentFile } from '../hooks/documents/openDocuments.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { openLibraryFile } from '../projects/files/openProjectFile.ts'
import { toastService } from '../services/app/toastService.ts'
import { loadDocLinks } from '../services/document/drive/docLinks.ts'
import { getLibraryService } from '../services/projectFolder/library/LibraryService.ts'
import { openDocLink } from './drive/linkedDocuments.ts'

const search = { everyMs: 100, times: 50 }

/** The document's screen is loaded and drawn only now. */
async function scrollToHighlight(highlightId: string): Promise<void> {
  const id = CSS.escape(highlightId)
  for (let tries = 0; tries < search.times; tries++) {
    await new Promise((resolve) => setTimeout(resolve, search.everyMs))
    const passage = document.querySelector(`[data-highlight-id="${id}"], [data-media-id="${id}"]`)
    if (passage) return passage.scrollIntoView({ block: 'center' })
  }
}

async function open(documentRef: string): Promise<boolean> {
  const store = useEditorStore.getState()
  if (store.files.some(({ id }) => id === documentRef)) {
    await openDocumentFile(documentRef)
    store.setEditorMode('document')
    return true
  }
  const link = (await loadDocLinks()).find(({ id }) => id === documentRef)
  if (link) return (await openDocLink(link)) !== null
  const entry = getLibraryService()
    .listDocuments()
    .find(({ id }) => id === documentRef)
  if (entry) return openLibraryFile(entry)
  toastService.error("Couldn't find the document this slide was made from — it may have been deleted or moved.")
  return false
}

/** At the passage that the slide was made from. */
export async function openSlideSourceDocument({ documentRef, highlightId }: Partial<SourceAnchor>): Promise<void> {
  try {
    if (documentRef && (await open(documentRef)) && highlightId) await scrollToHighlight(highlightId)
  } catch (error) {
    console.error('[openSlideSourceDocument] failed:', error)
    toastService.error('The document could not be opened.')
  }
}
