import { Container, type Filter } from 'pixi.js'
import { own } from '../gpu/ownership.ts'

/**
 * One row of a fill stack: paint on top of the rows before it, filters over everything below it, or something that
 * replaces everything below it.
 */
export type FillStackRow =
  | { display: Container }
  | { filters: readonly Filter[]; label?: string }
  | { generate(beneath: Container): Container }

/** Nests the rows, the first one lowest. The answer owns the filters. */
export function buildFillStack(rows: readonly FillStackRow[]): Container {
  let current = new Container({ label: 'fill-stack' })
  for (const row of rows) {
    if ('display' in row) {
      current.addChild(row.display)
      continue
    }
    if ('generate' in row) {
      current.label = 'repeater-source'
      current = row.generate(current)
      continue
    }
    if (!row.filters.length) continue
    current.label = row.label ? `effect-row-${row.label}` : 'effect-row'
    current.filters = [...row.filters]
    own(current, ...row.filters)
    current = new Container({ label: 'fill-stack', children: [current] })
  }
  return current
}
