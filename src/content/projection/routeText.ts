import { repairContentSourceBlocks } from '../../model/contentSourceHeals.ts'
import type { ContentBlock, ContentSlice, ContentSource } from '../../model/records.ts'
import { defaultRoleSchema, roleSchemaFor } from '../pour/roleSchemas.ts'
import { normalizeRoleId } from '../pour/roles.ts'
import { prepareBlocks } from './prepareBlocks.ts'
import { slotOfBlock } from './slotBindings.ts'

export interface RoutedText {
  source: ContentSource
  /** Where the words of a slice are now. */
  moveSlice: (slice: ContentSlice) => ContentSlice
}
/** The blocks that a box shows, and what of the first and of the last lies on other slides. */
interface Shown {
  blocks: ContentBlock[]
  prefix: string
  suffix: string
}

function findShown(source: ContentSource, slot: string, slice: ContentSlice | undefined): Shown | null {
  const schema = roleSchemaFor(source.role) ?? defaultRoleSchema
  const prepared = prepareBlocks(source, new Set()).filter((block) => slotOfBlock(block, schema) === slot)
  const all = prepared.map(({ id }) => source.blocks!.find((block) => block.id === id)!)
  const isSliced = slice !== undefined && slot === schema.primarySlot
  const [from, to] = isSliced ? [slice.from, slice.to].map((id) => all.findIndex((block) => block.id === id)) : []
  // Without streaming, or without words of its own, a slide's slice may reach over other slots.
  const isFound = from !== undefined && to !== undefined && from >= 0 && to >= from
  if (isSliced && !isFound && schema.streaming && all.some(({ text }) => text.trim())) return null
  const blocks = isFound ? all.slice(from, to + 1) : all
  // What is typed holds nothing of the hidden words, and would replace them.
  if (!blocks.length || blocks.some((block) => prepared[all.indexOf(block)]!.text !== block.text)) return null
  const prefix = isFound ? blocks[0]!.text.slice(0, slice!.fromOffset ?? 0) : ''
  return { blocks, prefix, suffix: isFound ? blocks.at(-1)!.text.slice(slice!.toOffset ?? Infinity) : '' }
}

/** Lines that stayed the same keep their blocks, and with them their chords. */
function blocksForLines(old: readonly ContentBlock[], lines: readonly string[], taken: Set<string>): ContentBlock[] {
  const most = Math.min(old.length, lines.length)
  let [head, tail] = [0, 0]
  while (head < most && old[head]!.text === lines[head]) head++
  while (head + tail < most && old.at(-1 - tail)!.text === lines.at(-1 - tail)) tail++
  return lines.map((text, at) => {
    const known = at >= lines.length - tail ? old.at(at - lines.length) : at < old.length - tail ? old[at] : undefined
    if (known) return known.text === text ? known : { ...known, text }
    const model = old[Math.min(at, old.length - 1)]!
    let number = 1
    while (taken.has(`${model.id}+${number}`)) number++
    taken.add(`${model.id}+${number}`)
    return { ...model, id: `${model.id}+${number}`, text }
  })
}

function withFieldTexts(source: ContentSource, written: readonly ContentBlock[]): ContentSource {
  const fields = { ...source.fields }
  for (const { fieldKey, text } of written) {
    const twin = fields[`${fieldKey}Text`]
    if (typeof twin === 'string') fields[`${fieldKey}Text`] = text
    if (typeof twin !== 'string' || !text) fields[fieldKey!] = text
  }
  return repairContentSourceBlocks({ ...source, fields }).source
}

function withBlocks(
  source: ContentSource,
  old: readonly ContentBlock[],
  written: readonly ContentBlock[],
): ContentSource {
  const [oldFirst, first] = [old[0]!.id, written[0]!.id]
  const isOld = (id: string) => old.some((block) => block.id === id)
  const isKept = ({ blockId }: { blockId: string }) => !isOld(blockId) || written.some(({ id }) => id === blockId)
  const blocks = source.blocks!.flatMap((block) => (block.id === oldFirst ? written : isOld(block.id) ? [] : block))
  const { marks, flow } = source
  const slideBreaks = flow?.slideBreaks
    ?.map((one) => (one.blockId === oldFirst ? { ...one, blockId: first } : one))
    .filter(isKept)
  const order = flow?.order?.flatMap((id) => (id === oldFirst ? written.map((block) => block.id) : isOld(id) ? [] : id))
  return {
    ...source,
    blocks,
    ...(marks && { marks: marks.filter(isKept) }),
    ...(flow && { flow: { ...flow, ...(slideBreaks && { slideBreaks }), ...(order && { order }) } }),
  }
}

function sliceMover({ blocks, prefix, suffix }: Shown, written: readonly ContentBlock[]): RoutedText['moveSlice'] {
  const [oldFirst, oldLast, first, last] = [blocks[0]!, blocks.at(-1)!, written[0]!, written.at(-1)!]
  const growth = last.text.length - oldLast.text.length
  const move = (id: string, offset: number | undefined, isEnd: boolean): [string, number | undefined] => {
    const at = offset ?? (isEnd ? Infinity : 0)
    if (id === oldFirst.id && at <= prefix.length) return [first.id, offset]
    if (id === oldLast.id && at >= oldLast.text.length - suffix.length) return [last.id, offset && offset + growth]
    const isGone = blocks.some((block) => block.id === id) && !written.some((block) => block.id === id)
    return isGone ? [(isEnd ? last : first).id, undefined] : [id, offset]
  }
  return (slice) => {
    const [[from, fromOffset], [to, toOffset]] = [
      move(slice.from, slice.fromOffset, false),
      move(slice.to, slice.toOffset, true),
    ]
    return { from, to, ...(fromOffset && { fromOffset }), ...(toOffset !== undefined && { toOffset }) }
  }
}

/** Writes what was typed into a slide's box back into the words that it shows. */
export function routeTextToSource(
  given: ContentSource,
  slice: ContentSlice | undefined,
  slot: string,
  text: string,
): RoutedText | 'unchanged' | 'unroutable' {
  const { source } = repairContentSourceBlocks(given)
  const shown = findShown(source, normalizeRoleId(slot), slice)
  if (!shown) return 'unroutable'
  const { blocks, prefix, suffix } = shown
  const typed = text.replace(/\r\n?/g, '\n')
  const isFields = blocks.every((block) => block.fieldKey)
  if (!isFields && blocks.some((block) => block.fieldKey)) return 'unroutable'
  const staysWhole = blocks.length === 1 && (isFields || blocks[0]!.kind !== 'line')
  const lines = (staysWhole ? [typed] : typed.split('\n')).map(
    (line, at, all) => (at ? '' : prefix) + line + (at === all.length - 1 ? suffix : ''),
  )
  const written = isFields
    ? blocks.map((block, at) => ({
        ...block,
        text: lines.slice(at, at === blocks.length - 1 ? undefined : at + 1).join('\n'),
      }))
    : blocksForLines(blocks, lines, new Set(source.blocks!.map(({ id }) => id)))
  if (written.length === blocks.length && written.every((block, at) => block.text === blocks[at]!.text))
    return 'unchanged'
  const next = isFields ? withFieldTexts(source, written) : withBlocks(source, blocks, written)
  return { source: next, moveSlice: sliceMover(shown, written) }
}
