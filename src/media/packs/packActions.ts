import { create } from 'zustand'
import { openProjectAtPath } from '../../projects/files/openProject.ts'
import { hydratePack, runPackTask } from '../../hooks/packs/packHydration.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import type { SyncCounts } from '../../services/packs/mirrorPackFiles.ts'
import { notifyPackInstalled } from '../../services/packs/packFolder.ts'
import { hydratePackExports } from '../../services/packs/packSync.ts'
import type { ClipRendition, PackClip } from '../../services/projectFolder/library/libraryMedia.ts'
import { folderKey } from '../../services/projectFolder/storage/scopeBackend.ts'

export interface PackName {
  slug: string
  name: string
}
export type ClipFormat = keyof PackClip['renditions']
export const formatLabels: Record<ClipFormat, string> = { hd: 'HD', '4k': '4K' }

const { getState } = useEditorStore
const mostAtOnce = 3

/** From 0 to 1, of a pack by its slug and of a clip by its id. Downloads go on while their list is not shown. */
export const useDownloadShares = create<Record<string, number | undefined>>(() => ({}))
const setShare = (key: string, share: number | undefined) => useDownloadShares.setState({ [key]: share })
const isRunning = (key: string) => useDownloadShares.getState()[key] !== undefined
const shareOf = ({ filesDownloaded, filesTotal }: SyncCounts) => (filesTotal ? filesDownloaded / filesTotal : 0)
const tell = (error: unknown, otherwise: string) =>
  toastService.error((error instanceof Error && error.message) || otherwise)
const itemOf = ({ relPath, size }: ClipRendition) => ({ relPath, sizeBytes: size || undefined })

export async function installPack({ slug, name }: PackName): Promise<void> {
  if (isRunning(slug)) return
  setShare(slug, 0)
  const task = {
    slug,
    prefix: 'download',
    kind: 'download',
    label: `Downloading "${name}"`,
    failureText: 'Download failed',
  } as const
  await runPackTask(task, async ({ signal, onProgress }) => {
    await hydratePack(slug, 'full', {
      signal,
      onProgress(progress) {
        setShare(slug, shareOf(progress))
        onProgress?.(progress)
      },
    })
    return `"${name}" added to your collections`
  })
  setShare(slug, undefined)
}

/** False when it is not on this disk afterwards. */
export async function downloadClipRendition(clip: PackClip, format: ClipFormat): Promise<boolean> {
  const rendition = clip.renditions[format]
  if (!rendition || rendition.local) return rendition !== undefined
  setShare(clip.id, 0)
  try {
    await hydratePackExports(clip.packSlug, [itemOf(rendition)], {
      onProgress: (counts) => setShare(clip.id, shareOf(counts)),
    })
    notifyPackInstalled(clip.packSlug)
    return true
  } catch (error) {
    tell(error, 'Download failed')
    return false
  } finally {
    setShare(clip.id, undefined)
  }
}

export async function downloadAllClips({ slug, name }: PackName, clips: readonly PackClip[], format: ClipFormat) {
  const missing = clips.filter(({ renditions }) => renditions[format]?.local === false)
  if (isRunning(slug) || !missing.length) return
  const waiting = [...missing]
  let done = 0
  const work = async () => {
    for (let clip = waiting.shift(); clip; clip = waiting.shift()) {
      // Without a connection every further clip would say the same.
      if (!(await downloadClipRendition(clip, format))) waiting.length = 0
      setShare(slug, ++done / missing.length)
    }
  }
  setShare(slug, 0)
  try {
    await Promise.all(Array.from({ length: mostAtOnce }, work))
    await hydratePack(slug, { items: clips.flatMap(({ renditions }) => renditions[format] ?? []).map(itemOf) })
    toastService.success(`"${name} (${formatLabels[format]})" added to your collections`)
  } catch (error) {
    tell(error, 'Pack download failed')
  } finally {
    setShare(slug, undefined)
  }
}

/** The project that was open stays open when the pack's can't be. */
export async function openPackAsProject(path: string): Promise<boolean> {
  try {
    const isOpen = await openProjectAtPath(path)
    if (isOpen) getState().setEditorMode('design')
    return isOpen
  } catch (error) {
    tell(error, 'Failed to open pack project.')
    return false
  }
}

export async function makePackActiveTheme(path: string, name: string): Promise<boolean> {
  try {
    await getState().loadThemesFromStorage(await getWorkspaceRoot())
    const theme = getState().themes.find(({ projectPath }) => projectPath && folderKey(projectPath) === folderKey(path))
    if (!theme) throw new Error("This pack didn't register as a theme — is it a design pack?")
    getState().setActiveTheme(theme.id)
    toastService.success(`"${name}" is now your active theme`)
    return true
  } catch (error) {
    tell(error, 'Could not set theme')
    return false
  }
}
