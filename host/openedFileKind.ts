/** A project package (a ZIP archive) or a project document. */
export type OpenedFileKind = 'heskproject' | 'hesk'

export function openedFileKind(path: string): OpenedFileKind | null {
  const name = path.toLowerCase()
  if (name.endsWith('.heskproject')) return 'heskproject'
  return name.endsWith('.hesk') ? 'hesk' : null
}

/** Switches and links can end like a file and are none. */
export const firstOpenableInArgv = (argv: string[]): string | null =>
  argv.find((argument) => !argument.startsWith('-') && !argument.includes('://') && openedFileKind(argument)) ?? null

/** Packages also travel under the name of a document: their first bytes tell. */
export function openedFileKindFromBytes(path: string, firstBytes: Uint8Array | null): OpenedFileKind | null {
  const isZip = firstBytes?.[0] === 0x50 && firstBytes[1] === 0x4b
  return isZip && path.toLowerCase().endsWith('.hesk') ? 'heskproject' : openedFileKind(path)
}
