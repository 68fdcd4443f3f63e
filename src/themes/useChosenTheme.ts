import { useEffect, useState } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'

/** The theme of something new: the active one, also when the themes are read only now, until another is chosen. */
export function useChosenTheme(initialThemeId: string | null): [string | null, (themeId: string | null) => void] {
  const [chosen, setChosen] = useState<string | null | undefined>(initialThemeId ?? undefined)
  const activeThemeId = useEditorStore((state) => state.activeThemeId)
  useEffect(() => {
    if (!useEditorStore.getState().themes.length)
      void import('../hooks/themes/followThemes.ts').then(({ refreshThemes }) => refreshThemes()).catch(() => {})
  }, [])
  return [chosen === undefined ? activeThemeId : chosen, setChosen]
}
