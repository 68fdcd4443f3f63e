import { create } from 'zustand'

/** Those that wait for the name of their design. */
export const usePsdRequest = create<{ files: readonly File[] }>(() => ({ files: [] }))

export async function requestPsdImport(files: readonly File[]): Promise<void> {
  if (files.length === 1) await (await import('./importPsds.ts')).handleImportPSD(files[0]!)
  else usePsdRequest.setState({ files })
}
