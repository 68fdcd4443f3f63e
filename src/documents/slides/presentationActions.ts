import {
  findDocument,
  followsDocument,
  presentationFileForDocument,
  slidesOfPresentation,
} from '../../hooks/documents/documentSlides.ts'
import { writeSlides } from '../../hooks/editorStore/slideWrites.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { plainTextOf, type DocumentScript } from '../../services/document/documentScript.ts'
import { highlightTasksDone } from '../../services/document/highlights/highlightTaskQueue.ts'
import { normalizeHighlightText } from '../../services/document/highlights/highlightTypes.ts'
import { firstPromotedSlideId, promoteDocumentSlides } from '../../model/editPresentationBridge.ts'
import type { StoreSlide } from '../../model/records.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import type { ProseSession } from '../session/ProseSession.ts'

const { getState: get, setState: set } = useEditorStore

/** It says something that neither its highlight said, nor the document when its slides were made. */
function isEdited({ layers, sourceHighlightText }: StoreSlide, script: DocumentScript | undefined): boolean {
  const source = normalizeHighlightText(`${sourceHighlightText} ${script?.content ? plainTextOf(script.content) : ''}`)
  const lines = layers.flatMap(({ text }) =>
    typeof text?.content === 'string' ? resolveTextContent(text.content).split('\n') : [],
  )
  return lines.some((line) => !source.includes(normalizeHighlightText(line)))
}

export async function rebuildSlidesFromHighlights(session: ProseSession): Promise<void> {
  const { documentId, slides } = session
  if (!slides.highlights().length || findDocument(get(), documentId)?.linkUnavailable) return
  session.flush()
  await highlightTasksDone()
  const script = get().files.find(({ id }) => id === presentationFileForDocument(get(), documentId))?.script
  const made = slidesOfPresentation(get(), documentId).filter(
    (slide) => followsDocument(slide) && slide.sourceHighlightText,
  )
  const edited = made.filter((slide) => isEdited(slide, script as DocumentScript | undefined)).length
  const body = `${edited > 1 ? `${edited} slides` : 'One slide'} you edited will be rebuilt from the document and your wording replaced. Continue?`
  if (edited && !(await confirmService.confirm({ title: 'Rebuild the slides?', body, confirmLabel: 'Rebuild' }))) return
  await slides.rebuild()
  const [first] = slidesOfPresentation(get(), documentId)
  if (first && get().activeFileId === first.fileId) await get().setActiveSlide(first.id)
}

export async function openSlideInDesigner(fileId: string, slideId: string | undefined): Promise<void> {
  await get().setActiveFile(fileId, { keepEditorMode: true })
  if (slideId) await get().setActiveSlide(slideId)
  get().setEditorMode('design')
}

/** Hands the slides over to be designed: from then on, editing the document leaves them as they are. */
export async function editDocumentPresentation(session: ProseSession): Promise<void> {
  const { documentId } = session
  session.flush()
  await highlightTasksDone()
  if (!slidesOfPresentation(get(), documentId).length) await rebuildSlidesFromHighlights(session)
  const fileId = presentationFileForDocument(get(), documentId)
  if (!fileId) return
  const before = slidesOfPresentation(get(), documentId)
  const promoted = promoteDocumentSlides(before, fileId)
  writeSlides(
    set,
    get,
    promoted.filter((slide) => !before.includes(slide)),
  )
  get().keepPresentationFile(fileId)
  await openSlideInDesigner(fileId, firstPromotedSlideId(before, promoted) ?? before[0]?.id)
}

export async function startOver(documentId: string): Promise<void> {
  const name = get().files.find(({ id }) => id === presentationFileForDocument(get(), documentId))?.name
  const body = 'The presentation and all its slides are deleted. The document and its highlights stay.'
  if (await confirmService.confirm({ title: `Delete "${name}"?`, body, confirmLabel: 'Delete', confirmColor: 'error' }))
    await get().resetPresentationFromDocument()
}
