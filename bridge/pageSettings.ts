/** What a page must know before it can ask the host. It travels in the address, so a reload keeps it. */
export interface PageSettings {
  /** A test drives the program. */
  automation: boolean
  /** Outputs draw at this share of their size: below 1 where drawing is in software. */
  outputResolution: number
  /** Opened beside the main editor to join what that one shares: it opens no project and drives no output by itself. */
  isSecondEditor: boolean
  /** When the program started, in epoch milliseconds: backgrounds move by the time since then. */
  startedAt?: number
}

export function readPageSettings(search = ''): PageSettings {
  const values = new URLSearchParams(search)
  const outputResolution = Number(values.get('output-resolution'))
  const startedAt = Number(values.get('started-at'))
  return {
    automation: values.has('automation'),
    outputResolution: outputResolution > 0 && outputResolution <= 1 ? outputResolution : 1,
    isSecondEditor: values.has('second-editor'),
    ...(startedAt > 0 && { startedAt }),
  }
}

export function writePageSettings({ automation, outputResolution, isSecondEditor, startedAt }: PageSettings): string {
  const values = new URLSearchParams({
    ...(automation && { automation: '1' }),
    ...(outputResolution !== 1 && { 'output-resolution': String(outputResolution) }),
    ...(isSecondEditor && { 'second-editor': '1' }),
    ...(startedAt && { 'started-at': String(startedAt) }),
  })
  return values.size ? `?${values}` : ''
}
