export interface SearchEntry {
  label: string
  /** In lower case. */
  keywords?: readonly string[] | undefined
  hint?: string | undefined
}

function scoreOf({ label, keywords = [], hint = '' }: SearchEntry, wanted: string): number {
  const at = label.toLowerCase().indexOf(wanted)
  if (at >= 0) return at ? 2 : 3
  return [...keywords, hint.toLowerCase()].some((words) => words.includes(wanted)) ? 1 : 0
}

/** What a typed search finds, the best first: the start of a label, then any part of it, then what is said about it. */
export function rankSearchEntries<Entry extends SearchEntry>(entries: readonly Entry[], query: string): Entry[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return [...entries]
  return entries
    .map((entry) => ({ entry, score: scoreOf(entry, wanted) }))
    .filter(({ score }) => score)
    .toSorted((one, other) => other.score - one.score)
    .map(({ entry }) => entry)
}
