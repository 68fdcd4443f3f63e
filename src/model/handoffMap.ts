import { isRecord } from './equality.ts'

/** The presentations that were made for one document. */
export interface HandoffEntry {
  /** Oldest first, never empty. */
  presentationFileIds: string[]
  currentId: string
}
/** By the document's link where it has one, else by its id. */
export type HandoffMap = Record<string, HandoffEntry>

/** Older projects hold one file id for each document. */
export function normalizeHandoffFileIdMap(stored: unknown): HandoffMap {
  const entries = Object.entries(isRecord(stored) ? stored : {}).flatMap(([key, value]): [string, HandoffEntry][] => {
    const { currentId, presentationFileIds: ids } = isRecord(value)
      ? value
      : { currentId: value, presentationFileIds: [] }
    if (typeof currentId !== 'string') return []
    return [
      [key, { presentationFileIds: Array.isArray(ids) && ids.length ? (ids as string[]) : [currentId], currentId }],
    ]
  })
  return Object.fromEntries(entries)
}
