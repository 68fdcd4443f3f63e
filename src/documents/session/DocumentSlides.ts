import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { framePorts } from '../../ui/requests/framePorts.ts'
import {
  anchorOf,
  followsDocument,
  findSlidesForSource,
  planSlideNoteUpdates,
  slidesOfPresentation,
} from '../../hooks/documents/documentSlides.ts'
import {
  createSlideFromMedia,
  createSlidesFromHighlight,
  type HighlightRequest,
} from '../../hooks/documents/highlightSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { SlideButtonOptions } from '../../services/document/editor/mediaNodes.ts'
import { sendToSeams } from '../../services/document/editor/slideBreaks.ts'
import {
  collectDocumentMedia,
  collectHighlightNotes,
  extractHighlights,
  highlightAt,
  type DocumentMedia,
  type HighlightRun,
  type OwnerNotes,
} from '../../services/document/highlights/highlightRuns.ts'
import { enqueueHighlightSlideTask, highlightTasksDone } from '../../services/document/highlights/highlightTaskQueue.ts'
import {
  HighlightTracker,
  type DocumentChange,
  type HighlightChange,
} from '../../services/document/highlights/HighlightTracker.ts'
import { isSlideMakingHighlight, normalizeHighlightText } from '../../services/document/highlights/highlightTypes.ts'
import { convertHighlightRange, followersOf, type SlideSourceRef } from '../../services/document/highlights/passages.ts'
import type { StoreSlide } from '../../model/records.ts'
import { cutsOfSlides, findBodyBox } from '../../services/document/highlights/highlightChunks.ts'
import { setDocumentView } from '../documentView.ts'

const { getState: get, subscribe } = useEditorStore

function showSlidesPanel(): void {
  setDocumentView({ panelTab: 'slides' })
  get().setRightPanelOpen(true)
}
export function setCaretSlide(caretSlideId: string | null): void {
  if (framePorts().caretSlideId !== caretSlideId) framePorts.join({ caretSlideId })
}

/** Between the highlights and media of one open document and their slides. */
export class DocumentSlides {
  private readonly documentId: string
  private editor!: Editor
  private tracker!: HighlightTracker
  private notedOwners: OwnerNotes[] = []
  private stopWaiting = () => {}

  constructor(documentId: string) {
    this.documentId = documentId
  }

  readonly buttons: SlideButtonOptions = {
    getSlideStatus: (mediaId) => this.all().find((slide) => anchorOf(slide).highlightId === mediaId)?.id ?? null,
    onMakeSlide: (media) => void this.makeMediaSlide(media),
    onShowSlide(slideId) {
      showSlidesPanel()
      setCaretSlide(slideId)
      void get().setActiveSlide(slideId)
    },
    followSlides: (listener) => subscribe((state, previous) => state.slides !== previous.slides && listener()),
  }

  attach(editor: Editor): void {
    this.editor = editor
    this.tracker = new HighlightTracker(this.doc, (change) => void this.pour(change))
    this.notedOwners = collectHighlightNotes(extractHighlights(editor.state))
    editor.on('selectionUpdate', () => this.reportCaret())
    // Its presentation may still be on its way from the disk.
    const drawOnce = () => {
      if (!this.all().length) return
      this.stopWaiting()
      queueMicrotask(() => editor.isDestroyed || this.drawSeams())
    }
    this.stopWaiting = subscribe((state, previous) => state.slides !== previous.slides && drawOnce())
    drawOnce()
  }
  detach(): void {
    this.stopWaiting()
    setCaretSlide(null)
  }

  /** Where the slides that are there cut their highlights. */
  private drawSeams(): void {
    const wordsOf = ({ layers }: StoreSlide) => findBodyBox(layers)?.text?.content
    for (const run of this.highlights()) {
      const { id: hid, type } = run
      const slides = hid && type !== 'bullets' ? this.slidesOf(run).filter(followsDocument) : []
      for (const { ordinal: segIndex, runs } of slides.length > 1
        ? convertHighlightRange(this.doc, run).segments
        : []) {
        const texts = slides
          .filter((slide) => (anchorOf(slide).ordinal ?? 0) === segIndex)
          .map(wordsOf)
          .filter((text) => typeof text === 'string')
        sendToSeams(this.editor, { replaceSegment: { hid: hid!, segIndex, positions: cutsOfSlides(runs, texts) } })
      }
    }
  }
  syncHighlightTracking = (change: DocumentChange): void => this.tracker.sync(change)
  flush = (): void => this.tracker.flush()
  reset = (): void => this.tracker.reset(this.doc)

  private get doc(): Node {
    return this.editor.state.doc
  }
  private all = () => slidesOfPresentation(get(), this.documentId)
  private ofDocument() {
    const ids = [
      ...extractHighlights(this.editor.state).map(({ id }) => id),
      ...collectDocumentMedia(this.doc).map(({ mediaId }) => mediaId),
    ]
    return { documentId: this.documentId, liveIds: new Set(ids) }
  }
  slidesOf = (source: SlideSourceRef): StoreSlide[] =>
    findSlidesForSource(this.all(), source, this.ofDocument().liveIds)
  highlights = (): HighlightRun[] => extractHighlights(this.editor.state).filter(isSlideMakingHighlight)

  private reportCaret(): void {
    const { from } = this.editor.state.selection
    const run = highlightAt(this.doc, from)
    if (!run) return setCaretSlide(null)
    const ordinal = convertHighlightRange(this.doc, run).segments.findLast(({ runs }) => runs[0]!.pos <= from)?.ordinal
    const slides = this.slidesOf(run)
    setCaretSlide((slides.find((slide) => (anchorOf(slide).ordinal ?? 0) === ordinal) ?? slides[0])?.id ?? null)
  }

  private async pour({ runs, ...change }: HighlightChange, more: Partial<HighlightRequest> = {}): Promise<void> {
    const { doc, editor } = this
    if (change.isAsked) showSlidesPanel()
    for (const { id: hid } of change.replaced)
      if (hid) queueMicrotask(() => editor.isDestroyed || sendToSeams(editor, { clear: { hid } }))
    await createSlidesFromHighlight({
      ...this.ofDocument(),
      ...change,
      passages: runs.map((run) => convertHighlightRange(doc, run)),
      reportAutoCuts({ id: hid }, { ordinal: segIndex }, positions) {
        // After more typing the positions are those of other words.
        if (hid && !editor.isDestroyed && editor.state.doc === doc)
          sendToSeams(editor, { replaceSegment: { hid, segIndex, positions } })
      },
      ...more,
    })
    this.syncNotes()
    if (!editor.isDestroyed) this.reportCaret()
  }

  private makeMediaSlide(media: DocumentMedia): Promise<void> {
    const pos = collectDocumentMedia(this.doc).find(({ mediaId }) => mediaId === media.mediaId)?.pos ?? Infinity
    showSlidesPanel()
    return createSlideFromMedia(this.ofDocument(), media, followersOf(this.doc, pos))
  }

  /** Highlights and media that have no slide yet, and highlights whose words came in anew after theirs were made. */
  unmade() {
    const [slides, { liveIds }] = [this.all(), this.ofDocument()]
    const slidesOf = (source: SlideSourceRef) => findSlidesForSource(slides, source, liveIds)
    const isOld = (slide: StoreSlide, { text }: HighlightRun) =>
      followsDocument(slide) && normalizeHighlightText(slide.sourceHighlightText) !== normalizeHighlightText(text)
    const runs = this.highlights()
    return {
      missing: runs.filter((run) => !slidesOf(run).length),
      outdated: runs.filter((run) => slidesOf(run).some((slide) => isOld(slide, run))),
      media: collectDocumentMedia(this.doc).filter(({ mediaId }) => !slidesOf({ id: mediaId, text: '' }).length),
    }
  }
  async makeSlidesFromHighlights(): Promise<void> {
    this.flush()
    await highlightTasksDone()
    const { missing, outdated, media } = this.unmade()
    const runs = [...missing, ...outdated].toSorted((a, b) => a.from - b.from)
    const highlights = runs.length ? [this.pour({ runs, replaced: runs, isAsked: true })] : []
    await Promise.all([...highlights, ...media.map((medium) => this.makeMediaSlide(medium))])
  }
  rebuild = (): Promise<void> =>
    this.pour({ runs: this.highlights(), replaced: this.highlights(), isAsked: true }, { isRebuild: true })

  syncNotes(): void {
    const [before, owners] = [this.notedOwners, collectHighlightNotes(extractHighlights(this.editor.state))]
    if (!before.length && !owners.length) return
    const { liveIds } = this.ofDocument()
    this.notedOwners = owners
    void enqueueHighlightSlideTask(() => {
      const slides = this.all()
      const applied = planSlideNoteUpdates(slides, before, liveIds, new Map()).nextApplied
      for (const { slideId, notes } of planSlideNoteUpdates(slides, owners, liveIds, applied).updates)
        get().updateSlide(slideId, { notes })
    })
  }

  revealSource(slide: StoreSlide): void {
    const { highlightId, ordinal = 0 } = anchorOf(slide)
    const run = this.highlights().find((one) => this.slidesOf(one).includes(slide))
    const segment = run && convertHighlightRange(this.doc, run).segments.find((one) => one.ordinal === ordinal)
    const medium = collectDocumentMedia(this.doc).find(({ mediaId }) => mediaId === highlightId)
    if (run) this.editor.commands.focus(segment?.runs[0]!.pos ?? run.from)
    else if (medium) this.editor.chain().setNodeSelection(medium.pos).scrollIntoView().run()
    setCaretSlide(slide.id)
  }
}
