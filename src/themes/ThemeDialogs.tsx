import { lazy, Suspense, useEffect } from 'react'
import { projectStarted } from '../app/index.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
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
    const requests: Record<string, (event: Event) => unknown> = {
      'themes:save-as-theme': () => open({ kind: 'save-as' }),
      'themes:add-to-theme': () => open({ kind: 'save-as' }),
      'themes:use-template': async (event) => {
        const slideId = slideIdOf(event)
        // The dialog works on the slide that is shown.
        if (slideId) await useEditorStore.getState().setActiveSlide(slideId)
        await open({ kind: 'templates' })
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
  const { dialog } = useThemeDialog()
  useThemes()
  useRequests()
  return <Suspense fallback={null}>{dialog && <OpenThemeDialog dialog={dialog} />}</Suspense>
}
