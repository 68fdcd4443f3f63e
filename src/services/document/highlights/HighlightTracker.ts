import type { Node, Slice } from '@tiptap/pm/model'
import type { Mapping } from '@tiptap/pm/transform'
import { extractHighlights, highlightKey, type HighlightRun, type Range } from './highlightRuns.ts'
import type { HighlightIntent } from './highlightTag.ts'
import { isSlideMakingHighlight } from './highlightTypes.ts'

/** The slides of `replaced` make way for those of `runs`. */
export interface HighlightChange {
  replaced: HighlightRun[]
  runs: HighlightRun[]
  /** Else slides are made only where the replaced highlights had some. */
  isAsked: boolean
  role?: string | undefined
}
export interface DocumentChange {
  doc: Node
  mapping: Mapping
  intent?: HighlightIntent | undefined
  isUndoRedo: boolean
}
type Tracked = Map<string, { run: HighlightRun; slice: Slice }>

const repourDelayMs = 900
const trackedOf = (doc: Node): Tracked =>
  new Map(
    extractHighlights({ doc })
      .filter(isSlideMakingHighlight)
      .map((run) => [highlightKey(run), { run, slice: doc.slice(run.from, run.to) }]),
  )
const overlaps = (a: Range, b: Range) => a.from < b.to && b.from < a.to

/** Keeps slides in step with the highlights of one open document. */
export class HighlightTracker {
  private tracked: Tracked
  /** Keys of highlights that were deleted: when one comes back, so do its slides. */
  private readonly undone = new Set<string>()
  /** What was edited since the slides were last made: as it was then, and by its keys as it is now. */
  private readonly replaced = new Map<string, HighlightRun>()
  private readonly edited = new Set<string>()
  private timer: ReturnType<typeof setTimeout> | undefined
  private readonly onChange: (change: HighlightChange) => void

  constructor(doc: Node, onChange: (change: HighlightChange) => void) {
    this.tracked = trackedOf(doc)
    this.onChange = onChange
  }

  /** For other content, which says nothing about the slides. */
  reset(doc: Node): void {
    this.flush()
    this.tracked = trackedOf(doc)
    this.undone.clear()
  }

  sync(change: DocumentChange): void {
    const { intent, doc } = change
    const [before, current] = [this.tracked, trackedOf(doc)]
    this.tracked = current
    const touched = [...current].filter(([key, { slice }]) => !before.get(key)?.slice.eq(slice))
    const isAnyEdited = touched.some(([key]) => before.has(key))
    for (const [key, { run }] of before) if (!current.has(key)) this.noteGone(key, run, change, touched)
    for (const [key, { run }] of touched) {
      const old = before.get(key)?.run
      if (this.undone.delete(key)) this.onChange({ replaced: [run], runs: [run], isAsked: true })
      // A new one beside an edited one was split off it.
      else if (old || isAnyEdited || intent) this.noteEdit(key, old ?? run)
    }
    clearTimeout(this.timer)
    if (intent?.kind === 'settle') this.flush(intent)
    else if (!intent && this.replaced.size) this.timer = setTimeout(() => this.flush(), repourDelayMs)
  }

  private noteEdit(key: string, old: HighlightRun): void {
    if (!this.replaced.has(key)) this.replaced.set(key, old)
    this.edited.add(key)
  }

  private noteGone(
    key: string,
    run: HighlightRun,
    change: DocumentChange,
    touched: Iterable<[string, { run: Range }]>,
  ) {
    const { doc, mapping, intent, isUndoRedo } = change
    const words = { from: mapping.map(run.from, 1), to: mapping.map(run.to, -1) }
    const areWordsThere = words.from < words.to && doc.textBetween(words.from, words.to).trim() !== ''
    const heirs = areWordsThere ? [...touched].filter(([, now]) => overlaps(now.run, words)) : []
    if (heirs.length) return heirs.forEach(([heir]) => (this.noteEdit(key, run), this.edited.add(heir)))
    // Only the colour was taken off: the slides stay.
    if (areWordsThere && !isUndoRedo && !intent) return
    this.undone.add(key)
    this.onChange({ replaced: [this.replaced.get(key) ?? run], runs: [], isAsked: false })
    this.replaced.delete(key)
  }

  /** Makes the slides of what was edited now. */
  flush({ range, role }: { range?: Range; role?: string } = {}): void {
    clearTimeout(this.timer)
    const asked = [...this.tracked].filter(([, { run }]) => range && overlaps(run, range))
    for (const [key, { run }] of asked) this.noteEdit(key, run)
    const runs = [...this.tracked].filter(([key]) => this.edited.has(key)).map(([, { run }]) => run)
    const replaced = [...this.replaced.values()]
    this.replaced.clear()
    this.edited.clear()
    if (runs.length) this.onChange({ replaced, runs, isAsked: asked.length > 0, role })
  }
}
