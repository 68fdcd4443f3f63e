import { slideBuildStepCount } from '../../../layers/buildSteps.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide } from '../../../model/records.ts'
import type { PresenterPayload } from '../client/index.ts'

interface ScriptNode {
  type?: string
  text?: string
  attrs?: Record<string, unknown>
  marks?: { type: string; attrs?: Record<string, unknown> }[]
  content?: ScriptNode[]
}
interface Run {
  text: string
  /** The asterisks around it. */
  emphasis: string
  isNote?: boolean
  highlightId?: string
}
/** By highlight: the slide that was made of it. */
type Targets = Map<string, string>

const lineBreak: Run = { text: '\n', emphasis: '' }
function runsOf(node: ScriptNode): Run[] {
  if (node.type === 'hardBreak') return [lineBreak]
  if (node.text === undefined) return (node.content ?? []).flatMap(runsOf)
  const mark = (type: string) => node.marks?.find((one) => one.type === type)
  const { type, hid } = mark('highlightTag')?.attrs ?? {}
  const emphasis = (mark('bold') ? '**' : '') + (mark('italic') ? '*' : '')
  const isAnchor = typeof hid === 'string' && type !== 'note' && type !== 'remove'
  return node.text
    ? [{ text: node.text, emphasis, isNote: type === 'note', ...(isAnchor && { highlightId: hid }) }]
    : []
}

function markdownOf(runs: readonly Run[], targets: Targets) {
  const anchors: { slideId: string; start: number; end: number }[] = []
  let [md, offset] = ['', 0]
  for (const [index, { text, emphasis, highlightId }] of runs.entries()) {
    const [before, after] = [runs[index - 1], runs[index + 1]]
    md += (before?.emphasis === emphasis ? '' : emphasis) + text + (after?.emphasis === emphasis ? '' : emphasis)
    const slideId = targets.get(highlightId ?? '')
    if (slideId && before?.highlightId === highlightId) anchors.at(-1)!.end += text.length
    else if (slideId) anchors.push({ slideId, start: offset, end: offset + text.length })
    offset += text.length
  }
  return { md, ...(anchors.length > 0 && { anchors }) }
}

const scriptureReference = /^(?:[123] )?[\p{L}. ]+ \d+:\d+(?:-\d+)?$/u
function blockOf(node: ScriptNode, targets: Targets): object | null {
  const children = node.content ?? []
  if (node.type === 'bulletList' || node.type === 'orderedList') {
    const items = children.map((item) => markdownOf(runsOf(item), targets)).filter(({ md }) => md.trim())
    return items.length ? { kind: 'list', ordered: node.type === 'orderedList', items } : null
  }
  const isQuote = node.type === 'blockquote'
  if (!isQuote && node.type !== 'heading' && node.type !== 'paragraph') return null
  const first =
    isQuote && children[1]
      ? runsOf(children[0]!)
          .map(({ text }) => text)
          .join('')
          .trim()
      : ''
  const reference = scriptureReference.test(first) ? first : undefined
  const quoted = children
    .slice(reference ? 1 : 0)
    .flatMap((child, index) => [...(index ? [lineBreak] : []), ...runsOf(child)])
  const runs = isQuote ? quoted : runsOf(node)
  const words = markdownOf(runs, targets)
  if (!words.md.trim()) return reference ? { kind: 'scripture', reference, ...words } : null
  if (runs.every(({ isNote, text }) => isNote || !text.trim())) return { kind: 'cue', md: words.md }
  if (isQuote) return { kind: 'scripture', ...(reference && { reference }), ...words }
  const level = Math.min(3, Math.max(1, Math.round(Number(node.attrs?.['level']) || 1)))
  return node.type === 'heading' ? { kind: 'heading', level, ...words } : { kind: 'paragraph', ...words }
}

function entryOf(slide: HeskSlide, index: number) {
  const words = slide.contentSource?.blocks?.map(({ text }) => text.trim()).find(Boolean)
  const title = slide.name?.trim() || words?.split('\n')[0]!.slice(0, 200) || `Slide ${index + 1}`
  const buildSteps = slideBuildStepCount(pickVariantEntry(slide)?.[1].layers ?? [])
  return {
    id: slide.id,
    index,
    title,
    ...(slide.notes && { notes: slide.notes }),
    ...(buildSteps > 0 && { buildSteps }),
  }
}

export function buildPresenterPayload(file: HeskFile, now = Date.now()): PresenterPayload {
  const anchorOf = ({ sourceAnchor }: HeskSlide) => (sourceAnchor ?? {}) as { highlightId?: string; ordinal?: number }
  const targets: Targets = new Map()
  for (const slide of file.slides.toSorted((a, b) => (anchorOf(a).ordinal ?? 0) - (anchorOf(b).ordinal ?? 0))) {
    const { highlightId } = anchorOf(slide)
    if (highlightId && !targets.has(highlightId)) targets.set(highlightId, slide.id)
  }
  const { script } = file as { script?: ScriptNode }
  const blocks = (script?.content ?? []).flatMap((node) => blockOf(node, targets) ?? [])
  const slides = file.slides.toSorted((a, b) => a.order - b.order).map(entryOf)
  return { v: 1, fileId: file.id, title: file.name, slides, ...(blocks.length > 0 && { blocks }), updatedAt: now }
}
