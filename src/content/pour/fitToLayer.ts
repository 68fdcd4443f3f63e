import type { Layer } from '../../layers/layer.ts'
import { chunkTextForSlot } from './flowText.ts'
import { roleCategoryOf } from './roles.ts'
import { textFitsBox } from './textFit.ts'
import { describeTextSlot, type Measurer } from './textSlots.ts'

const slotOf = (layer: Layer, role = 'body') =>
  describeTextSlot(layer, roleCategoryOf(role) === 'other' ? 'body' : role)

/** Pieces that each fill the layer's box at most, cut between sentences where there are any. */
export function splitTextToFitLayer(text: string, layer: Layer, measure: Measurer, role?: string): string[] {
  return chunkTextForSlot({ text: text.replace(/\s+/g, ' ').trim() }, slotOf(layer, role), measure, 'sentence')
}

/** Groups of whole lines, measured with the bullets that the layer shows. A group has at least one line. */
export function splitLinesToFitLayer(text: string, layer: Layer, measure: Measurer, role?: string): string[] {
  if (!text.trim()) return []
  const slot = slotOf(layer, role)
  const bullet = (layer.text?.['listStyle'] as { bulletChar?: string } | undefined)?.bulletChar ?? '•'
  const shown = (lines: string[]) => lines.map((line) => (line.trim() ? `${bullet} ${line}` : line)).join('\n')
  const groups: string[][] = []
  for (const line of text.split('\n')) {
    const last = groups.at(-1)
    if (last && textFitsBox(shown([...last, line]), slot, slot.fontSize, measure)) last.push(line)
    else groups.push([line])
  }
  return groups.map((lines) => lines.join('\n'))
}
