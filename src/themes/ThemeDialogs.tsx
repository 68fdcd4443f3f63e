import { lazy, Suspense, useEffect } from 'react'
import { projectStarted } from '../app/index.ts'
import { useThemeDialog } from './themeDialogs.ts'

const OpenThemeDialog = lazy(async () => ({ default: (await import('./OpenThemeDialog.tsx')).OpenThemeDialog }))
const quietWithinMs = 10_000

/** The list of themes follows the workspace. Reading it waits until the first slide is there. */
function useThemes(): void {
  useEffect(() => {
    let [end, isGone] = [() => {}, false]
    const start = async () => {
      const { followThemes } = await import('../hooks/themes/followThemes.ts')
      if (!isGone) end = followThemes()
    }
    void projectStarted().then(() => requestIdleCallback(() => void start(), { timeout: quietWithinMs }))
    return () => {
      isGone = true
      end()
    }
  }, [])
}

/** Whichever dialog about themes is open; they load when they are first asked for. */
export function ThemeDialogs() {
  const { dialog } = useThemeDialog()
  useThemes()
  return <Suspense fallback={null}>{dialog && <OpenThemeDialog dialog={dialog} />}</Suspense>
}
