import { Editor, type EditorEvents } from '@tiptap/core'
import { Placeholder } from '@tiptap/extensions'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { Mapping } from '@tiptap/pm/transform'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { patchHeldDocument } from '../../hooks/documents/openDocuments.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { keepWorkingCopy } from '../../services/document/drive/workingCopies.ts'
import { contentOf, documentExtensions, readDocumentContent } from '../../services/document/editor/documentSchema.ts'
import { slashCommands, type RunSlashCommand } from '../../services/document/editor/slashCommands.ts'
import { createTrimHandlePlugin } from '../../services/document/editor/trimHandles.ts'
import { intentOf } from '../../services/document/highlights/highlightTag.ts'
import { tidyForeignHtml } from '../../services/document/html/htmlToContent.ts'
import { documentToMarkdown } from '../../services/document/markdown.ts'
import { mergeMarkdownIntoDocument } from '../../services/document/mergeMarkdown.ts'
import type { EditorDocument, RichTextNode, StoreSlide } from '../../model/records.ts'
import { useDocumentView } from '../documentView.ts'
import { DocumentSlides } from './DocumentSlides.ts'
import { createPause, editorAttributes, type EditorSession } from './editorSession.ts'
import { insertMediaFiles, runProseCommand } from './proseCommands.ts'

const { getState: get, subscribe } = useEditorStore
const saveDelayMs = 600

/** A document of running text, whose highlights make slides. */
export class ProseSession implements EditorSession {
  readonly surface = 'prose'
  readonly documentId: string
  readonly editor: Editor
  readonly slides: DocumentSlides
  private readonly saving = createPause(saveDelayMs)
  private readonly sourceEdit = createPause(saveDelayMs)
  private readonly stopFollowing: () => void
  /** The content that the store has from this editor, or gave to it. */
  private stored: RichTextNode
  private isLoading = false
  /** As it was when its Markdown was shown: a tag that is half typed for a moment costs a highlight nothing. */
  private sourceBase: Node | null = null

  constructor(document: EditorDocument) {
    this.documentId = document.id
    this.stored = document.content
    this.slides = new DocumentSlides(document.id)
    this.editor = new Editor({
      content: contentOf(readDocumentContent(document.content)),
      extensions: [
        ...documentExtensions(this.slides.buttons),
        slashCommands('prose', this.runCommand),
        Placeholder.configure({ placeholder: 'Start writing, or type / to add something' }),
      ],
      editorProps: {
        attributes: editorAttributes('Document text'),
        transformPastedHTML: (html) => (html.includes('data-pm-slice') ? html : tidyForeignHtml(html)),
        // What comes with text is a picture of that text.
        handlePaste: (_view, { clipboardData: data }) => !data?.getData('text/plain') && this.takeFiles(data),
        handleDrop: (_view, event) => this.takeFiles(event.dataTransfer, event),
      },
    })
    this.editor.registerPlugin(createTrimHandlePlugin(() => !useDocumentView.getState().activeHighlighter))
    this.slides.attach(this.editor)
    this.editor.on('transaction', this.onEditorUpdate)
    this.stopFollowing = subscribe(this.followStore)
  }

  runCommand: RunSlashCommand = (id, argument) => runProseCommand(this.editor, id, argument)

  private takeFiles(data: DataTransfer | null, drop?: MouseEvent): boolean {
    if (!data?.files.length) return false
    const place = drop && this.editor.view.posAtCoords({ left: drop.clientX, top: drop.clientY })
    if (place) this.editor.commands.setTextSelection(place.pos)
    drop?.stopPropagation()
    void insertMediaFiles(this.editor, [...data.files])
    return true
  }

  private readonly onEditorUpdate = ({ transaction, appendedTransactions }: EditorEvents['transaction']): void => {
    const intent = intentOf(transaction)
    if (this.isLoading || (!transaction.docChanged && !intent)) return
    const mapping = new Mapping()
    for (const one of [transaction, ...appendedTransactions]) mapping.appendMapping(one.mapping)
    this.slides.syncHighlightTracking({
      doc: this.editor.state.doc,
      mapping,
      intent,
      isUndoRedo: isHistoryTransaction(transaction),
    })
    if (!transaction.docChanged) return
    this.markUnsaved()
    this.saving.restart(this.save)
  }

  /** At once, so that nobody closes or reads the file anew before the words have reached it. */
  private markUnsaved(): void {
    if (get().files.some(({ id }) => id === this.documentId)) saveState.markDirty(this.documentId)
  }

  private readonly save = (): void => {
    const document = findDocument(get(), this.documentId)
    if (!document) return
    this.stored = contentOf(this.editor.state.doc)
    const patch = { content: this.stored, updatedAt: Date.now() }
    if (document.linkId) {
      patchHeldDocument(document.id, patch)
      keepWorkingCopy(document.linkId, { ...document, ...patch })
    } else get().updateDocumentMetadata(document.id, patch)
    this.slides.syncNotes()
  }

  /** The file was read again, or Google's version came in. Words that are being typed are newer than both. */
  private readonly followStore = (): void => {
    const content = findDocument(get(), this.documentId)?.content
    if (!content || content === this.stored || this.saving.isWaiting()) return
    this.stored = content
    const doc = this.editor.schema.nodeFromJSON(contentOf(readDocumentContent(content)))
    if (doc.eq(this.editor.state.doc)) return
    this.isLoading = true
    this.editor.commands.setContent(doc)
    this.isLoading = false
    this.slides.reset()
  }

  flush(): void {
    this.sourceEdit.flush()
    this.saving.flush()
    this.slides.flush()
  }

  step = (direction: 'undo' | 'redo'): boolean => this.editor.commands[direction]()
  canStep = (direction: 'undo' | 'redo'): boolean => this.editor.can()[direction]()

  revealSource = (slide: StoreSlide): void => this.slides.revealSource(slide)

  readSource(): string {
    this.sourceBase = this.editor.state.doc
    return documentToMarkdown(contentOf(this.sourceBase))
  }
  writeSource(text: string): void {
    this.markUnsaved()
    this.sourceEdit.restart(() => {
      const { doc, tr } = this.editor.state
      const next = mergeMarkdownIntoDocument(this.sourceBase ?? doc, text)
      const start = doc.content.findDiffStart(next.content)
      if (start === null) return
      const { a, b } = doc.content.findDiffEnd(next.content)!
      const overlap = Math.max(0, start - Math.min(a, b))
      this.editor.view.dispatch(tr.replace(start, a + overlap, next.slice(start, b + overlap)))
    })
  }

  destroy(): void {
    this.flush()
    this.stopFollowing()
    this.slides.detach()
    this.editor.destroy()
  }
}
