import { useCallback, useEffect, useRef, useState } from 'react'
import type { Theme } from '../services/themes/themeRecords.ts'
import { releasePicture } from './useThemeCoverUrls.ts'

export type RenderPreview = (theme: Theme) => Promise<string | null>
/** By theme; null for one that has no picture of the content. */
type Previews = Readonly<Record<string, string | null>>

/** Pictures of the caller's content in each theme: first in the chosen one, then in those that came into view. */
export function useThemePreviews(themes: readonly Theme[], selectedId: string | null, render?: RenderPreview) {
  const [previews, setPreviews] = useState<Previews>({})
  const [visible, setVisible] = useState<readonly string[]>([])
  const made = useRef(new Map<string, string | null>())
  useEffect(() => {
    let isOver = false
    const run = async () => {
      const urls = made.current
      for (const id of [selectedId, ...visible]) {
        const theme = themes.find((one) => one.id === id)
        if (!render || !theme || urls.has(theme.id)) continue
        const url = await render(theme).catch(() => null)
        if (isOver) {
          if (url) releasePicture(url)
          return
        }
        urls.set(theme.id, url)
        setPreviews(Object.fromEntries(urls))
      }
    }
    void run()
    return () => {
      isOver = true
    }
  }, [themes, selectedId, visible, render])
  useEffect(() => {
    const urls = made.current
    return () => {
      for (const url of urls.values()) if (url) releasePicture(url)
      urls.clear()
    }
  }, [])
  const onVisible = useCallback((id: string) => {
    setVisible((former) => (former.includes(id) ? former : [...former, id]))
  }, [])
  return { previews, onVisible }
}
