import { lazy, Suspense, useEffect } from 'react'
import { projectStarted } from '../projects/projectStart.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { themesPanel } from './panel/panelState.ts'
import { useThemeDialog, type ThemeDialog } from './themeDialogs.ts'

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

/** Other screens ask by events, so that none of them needs to know these dialogs. */
function useRequests(): void {
  useEffect(() => {
    const open = async (dialog: ThemeDialog) => (await import('./themeActions.ts')).openThemeDialog(dialog)
    const slideIdOf = (event: Event) => (event as CustomEvent<{ slideId?: string }>).detail?.slideId
    const save = (event: Event) =>
      themesPanel.saveAsTheme((event as CustomEvent<{ slideIds?: string[] }>).detail?.slideIds)
    const requests: Record<string, (event: Event) => unknown> = {
      'themes:save-as-theme': save,
      'themes:add-to-theme': save,
      'themes:use-template': (event) => {
        const slideId = slideIdOf(event)
        return slideId && open({ kind: 'use-template', slideId })
      },
      'themes:change-role': (event) => {
        const slideId = slideIdOf(event)
        return slideId && open({ kind: 'role', slideId })
      },
    }
    for (const [name, act] of Object.entries(requests)) window.addEventListener(name, act)
    return () => {
      for (const [name, act] of Object.entries(requests)) window.removeEventListener(name, act)
    }
  }, [])
}

/** Whichever dialog about themes is open; they load when they are first asked for. */
export function ThemeDialogs() {
  const asked = useThemeDialog((state) => state.dialog)
  const style = useEditorStore((state) => state.themeStyle)
  const dialog: ThemeDialog | null = style.open
    ? { kind: 'style', ...(style.themeId && { themeId: style.themeId }) }
    : asked
  useThemes()
  useRequests()
  return <Suspense fallback={null}>{dialog && <OpenThemeDialog dialog={dialog} />}</Suspense>
}
