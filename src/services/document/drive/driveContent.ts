import type { Node } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import type { EditorDocument } from '../../../model/records.ts'
import { contentOf, readDocumentContent } from '../editor/documentSchema.ts'
import { extractHighlights, type HighlightRun } from '../highlights/highlightRuns.ts'
import { restoreImportedHighlightTypes } from '../highlights/highlightTag.ts'
import { htmlToDocumentNode, tidyForeignHtml } from '../html/htmlToContent.ts'
import { extractPageMetadata } from '../html/pageMetadata.ts'
import { plainTextToContent } from '../import/plainText.ts'
import { googleDocType, type DriveDocumentBody } from './driveFiles.ts'

/** Highlights that were made here are not in Google's version: they go back on their words, where those still stand. */
function carryHighlights(doc: Node, saved: readonly HighlightRun[]): Node {
  const places: number[] = []
  let letters = ''
  doc.descendants(({ text }, pos) => {
    for (const { index } of text?.matchAll(/\S/g) ?? []) places.push(pos + index)
    letters += text?.replace(/\s/g, '') ?? ''
  })
  const present = new Set(extractHighlights({ doc }).map(({ id }) => id))
  const change = new Transform(doc)
  let searched = 0
  for (const { id, text, type, origin } of saved.filter((run) => run.origin === 'user' && !present.has(run.id))) {
    const words = text.replace(/\s/g, '')
    const start = [letters.indexOf(words, searched), letters.indexOf(words)].find((at) => at >= 0)
    if (!words || start === undefined) continue
    searched = start + words.length
    change.addMark(
      places[start]!,
      places[searched - 1]! + 1,
      doc.type.schema.mark('highlightTag', { type, hid: id, origin }),
    )
  }
  return change.doc
}

/** The fields of a document that has just taken Drive's version, with as many of its highlights as that leaves room for. */
export function fieldsFromDrive(file: DriveDocumentBody, before?: Pick<EditorDocument, 'content'> | null) {
  const { text, fileName, fileId, mimeType, modifiedTime } = file
  const isHtml = mimeType === googleDocType || mimeType === 'text/html'
  const read = isHtml ? htmlToDocumentNode(tidyForeignHtml(text)) : readDocumentContent(plainTextToContent(text))
  const saved = before ? extractHighlights({ doc: readDocumentContent(before.content) }) : []
  const now = Date.now()
  return {
    name: fileName,
    content: contentOf(carryHighlights(restoreImportedHighlightTypes(read, saved), saved)),
    pageMetadata: extractPageMetadata(isHtml ? text : ''),
    driveFileId: fileId,
    driveMimeType: mimeType,
    driveModifiedTime: modifiedTime,
    driveLastSynced: now,
    updatedAt: now,
  } satisfies Partial<EditorDocument>
}
