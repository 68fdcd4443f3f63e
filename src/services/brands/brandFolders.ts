import { pickFolder } from '../app/pickFolder.ts'
import { hostFs } from '../projectFolder/project/workspaceFolders.ts'
import type { BrandManifest, BrandMeta, BrandSubscription } from './brandRecords.ts'

export interface BrandFolderPick {
  brandId: string
  brandPath: string
  brandMeta: BrandMeta
}
export const needsDesktopText = 'Browsing for a brand folder needs the desktop app.'

/** Null when cancelled. Fails with a sentence for the user. */
export async function pickBrandFolder(): Promise<BrandFolderPick | null> {
  const fs = hostFs()
  if (!fs) throw new Error(needsDesktopText)
  const brandPath = await pickFolder({ title: 'Choose a Brand Project' })
  if (!brandPath) return null
  const bytes = await fs.readFile(`${brandPath}/project.hesk`)
  if (!bytes) throw new Error('Selected folder has no project.hesk file.')
  const { id: brandId, isBrand, brandMeta } = JSON.parse(new TextDecoder().decode(bytes)) as BrandManifest
  if (isBrand !== true || !brandMeta)
    throw new Error('Selected folder is not a brand project (project.hesk must have isBrand: true)')
  return { brandId, brandPath, brandMeta }
}

export const subscriptionOf = ({ brandId, brandPath, brandMeta: { version } }: BrandFolderPick): BrandSubscription => ({
  brandId,
  brandPath,
  addedAt: Date.now(),
  lastSeenVersion: version,
  acceptedTemplatesVersion: version,
})

type Watch = (folder: string, onEvent: () => void) => () => void
export const watchThroughHost: Watch = (folder, onEvent) => {
  const { fs } = globalThis.desktopAPI!
  fs.watch(folder).catch(() => {})
  const stop = fs.onChanged(({ path }) => path === folder && onEvent())
  return () => {
    stop()
    fs.unwatch(folder).catch(() => {})
  }
}

/** One call for a burst of changes in any of the folders; the answer ends it. */
export function watchBrandFolders({
  brandFolders,
  debounceMs,
  onChange,
  watch,
}: {
  brandFolders: readonly string[]
  debounceMs: number
  onChange: () => void
  watch?: Watch | undefined
}): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const restart = () => {
    clearTimeout(timer)
    timer = setTimeout(onChange, debounceMs)
  }
  const stops = watch ? brandFolders.map((folder) => watch(folder, restart)) : []
  return () => {
    clearTimeout(timer)
    for (const stop of stops) stop()
  }
}
