import { normalizeRoleId } from '../content/pour/roles.ts'
import { normalizeSlotId } from './contentRules.ts'
import { isRecord } from './equality.ts'

type Records = Record<string, unknown>
const recordsOf = (list: unknown): Records[] => (Array.isArray(list) ? list.filter(isRecord) : [])
const rewrite = (record: Records, key: string, normalize: (id: string) => string) => {
  if (typeof record[key] === 'string') record[key] = normalize(record[key])
}

/** Brings the role and slot ids inside a stored slide's content fields to their current names, in place. */
export function normalizeSlideSlotIds(slide: object): void {
  const { textFlows, contentSource, styleOverrides } = slide as Records
  const source = isRecord(contentSource) ? contentSource : {}
  const boxes = isRecord(source.flow) ? source.flow.boxes : undefined
  for (const flow of [...recordsOf(textFlows), ...recordsOf(boxes)]) rewrite(flow, 'role', normalizeRoleId)
  for (const block of recordsOf(source.blocks)) rewrite(block, 'slot', normalizeRoleId)
  const byTheme = isRecord(styleOverrides) && isRecord(styleOverrides.byTheme) ? styleOverrides.byTheme : {}
  for (const bucket of Object.values(byTheme)) {
    const lists = isRecord(bucket) && isRecord(bucket.byVariant) ? Object.values(bucket.byVariant) : []
    for (const entry of lists.flatMap(recordsOf)) rewrite(entry, 'slot', normalizeSlotId)
  }
}
