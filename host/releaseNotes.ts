export const DEFAULT_MAX_LENGTH = 1500
/** What an update feed gives: one text, or an entry for each release between. */
export type ReleaseNotes = string | { note?: string | null }[] | null | undefined

function stripLine(line: string): string {
  return line
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^ {0,3}#{1,6}\s+/, '')
    .replace(/^(\s*)[-*+]\s+/, '$1• ')
    .replace(/(\*\*|__)(.+?)\1/g, '$2')
    .replace(/`([^`]+)`/g, '$1')
    .trimEnd()
}
export const stripMarkdown = (text: string): string =>
  text
    .replaceAll('\r\n', '\n')
    .split('\n')
    .map(stripLine)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

/** Ends at a word, unless that would cost too much of the text. */
export function truncate(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text
  const start = text.slice(0, maxLength - 1)
  const lastGap = Math.max(start.lastIndexOf(' '), start.lastIndexOf('\n'))
  return `${(lastGap > maxLength * 0.6 ? start.slice(0, lastGap) : start).trimEnd()}…`
}

export function releaseNotesToPlainText(notes: ReleaseNotes, maxLength = DEFAULT_MAX_LENGTH): string {
  const list = Array.isArray(notes) ? notes.map(({ note }) => note?.trim()).filter(Boolean) : [notes ?? '']
  return truncate(stripMarkdown(list.join('\n\n')), maxLength)
}
