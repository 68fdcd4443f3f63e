import { useEffect, useRef, useState } from 'react'
import { themeCoverSlide } from '../hooks/themes/templatePictures.ts'
import type { StoreSlide } from '../model/records.ts'
import { loadAllTemplates, loadTemplates } from '../hooks/themes/applyTheme.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { isOnDisk } from '../services/projectFolder/project/workspaceFolders.ts'
import { featuredPicture } from '../services/projectFolder/project/workspaceListings.ts'
import { createThemeAssetResolver } from '../services/themes/themeAssets.ts'
import type { Theme } from '../services/themes/themeRecords.ts'

/** A theme of masks has nothing but overlays. */
async function coversOf(theme: Theme): Promise<readonly StoreSlide[]> {
  const templates = await loadTemplates(theme)
  return templates.length ? templates : loadAllTemplates(theme)
}

async function packCoverUrl(packPath: string): Promise<string | null> {
  const [picture] = await featuredPicture(packPath)
  return picture && (await isOnDisk(picture)) ? (globalThis.desktopAPI?.asset?.toProtocolUrl?.(picture) ?? null) : null
}

/** The picture of a theme; the caller releases its address. */
export async function resolveThemeCoverUrl(theme: Theme): Promise<string | null> {
  const { cover, projectPath, missing, source } = theme
  if (!projectPath || missing) return null
  // A featured image that somebody chose for the pack here goes first.
  const packCover = source === 'download' && !cover ? await packCoverUrl(projectPath) : null
  if (packCover) return packCover
  if (cover?.kind === 'image') {
    const url = cover.assetHash && (await createThemeAssetResolver(projectPath).getUrl(cover.assetHash))
    if (url) return url
    if (cover.src) return cover.src
  }
  const picture = await themeCoverSlide(theme, await coversOf(theme))
  return picture && URL.createObjectURL(picture)
}
export const releasePicture = (url: string): void => {
  if (url.startsWith('blob:')) URL.revokeObjectURL(url)
}

type Covers = Readonly<Record<string, string>>
const signatureOf = (themes: readonly Theme[]) =>
  JSON.stringify(themes.map(({ id, cover, projectPath }) => [id, cover, projectPath]))

/** Pictures by theme, as long as they are wanted. Renaming a theme draws nothing anew. */
export function useThemeCoverUrls(isEnabled: boolean): Covers {
  const signature = useEditorStore((state) => (isEnabled ? signatureOf(state.themes) : ''))
  const [covers, setCovers] = useState<Covers>({})
  const held = useRef(new Map<string, string>())
  useEffect(() => {
    const { themes } = useEditorStore.getState()
    const urls = held.current
    let isOver = false
    const show = () => setCovers(Object.fromEntries(urls))
    const put = (themeId: string, url: string | null) => {
      const former = urls.get(themeId)
      if (former === url || (url === null && !former)) return
      if (former) releasePicture(former)
      if (url) urls.set(themeId, url)
      else urls.delete(themeId)
      show()
    }
    const wanted = signature ? themes : []
    for (const id of Array.from(urls.keys())) if (!wanted.some((theme) => theme.id === id)) put(id, null)
    for (const theme of wanted) {
      resolveThemeCoverUrl(theme).then(
        (url) => {
          if (url && isOver) releasePicture(url)
          else if (url) put(theme.id, url)
        },
        (error: unknown) => console.warn('[useThemeCoverUrls] failed to resolve cover for', theme.id, error),
      )
    }
    return () => {
      isOver = true
    }
  }, [signature])
  useEffect(() => {
    const urls = held.current
    return () => {
      for (const url of urls.values()) releasePicture(url)
      urls.clear()
    }
  }, [])
  return covers
}
