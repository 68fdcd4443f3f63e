/** What a page must know before it can ask the host. It travels in the address, so a reload keeps it. */
export interface PageSettings {
  /** A test drives the program. */
  automation: boolean
  /** Outputs draw at this share of their size: below 1 where drawing is in software. */
  outputResolution: number
}

export function readPageSettings(search = ''): PageSettings {
  const values = new URLSearchParams(search)
  const outputResolution = Number(values.get('output-resolution'))
  return {
    automation: values.has('automation'),
    outputResolution: outputResolution > 0 && outputResolution <= 1 ? outputResolution : 1,
  }
}

export function writePageSettings({ automation, outputResolution }: PageSettings): string {
  const values = new URLSearchParams({
    ...(automation && { automation: '1' }),
    ...(outputResolution !== 1 && { 'output-resolution': String(outputResolution) }),
  })
  return values.size ? `?${values}` : ''
}
