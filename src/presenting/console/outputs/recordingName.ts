interface Take {
  at: Date
  renderer: string
  session: string
}

export const defaultRecordingsFolder = (workspaceRoot: string): string => `${workspaceRoot}/Recordings`
export const defaultPattern = '{renderer} {date} {time}'
const containers = ['mp4', 'mov']

const safeName = (name: string): string =>
  name
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, '-')
    .replace(/\s+/g, ' ')
    .replace(/^[. ]+|[. ]+$/g, '')
const twoDigits = (...numbers: number[]) => numbers.map((number) => String(number).padStart(2, '0')).join('-')

/** Where a recording goes. No name that somebody typed can lead out of its folder. */
export function recordingFilePath(workspaceRoot: string, opts: Record<string, unknown>, take: Take): string {
  const { folder, filenamePattern, container = '' } = opts as Record<string, string | undefined>
  const { at } = take
  const tokens: Record<string, string> = {
    date: twoDigits(at.getFullYear(), at.getMonth() + 1, at.getDate()),
    time: twoDigits(at.getHours(), at.getMinutes()),
    renderer: safeName(take.renderer) || 'Program',
    session: safeName(take.session),
  }
  const fill = (pattern: string) =>
    safeName(pattern.replace(/\{(date|time|renderer|session)\}/g, (_, token: string) => tokens[token]!))
  const name = fill(filenamePattern ?? '') || fill(defaultPattern)
  return `${folder || defaultRecordingsFolder(workspaceRoot)}/${name}.${containers.includes(container) ? container : 'mp4'}`
}
