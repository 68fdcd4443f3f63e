import type { OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { localThemeOf } from '../../../services/themes/themeContent.ts'
import { ovcRerenderLiveSlide } from '../air/repost.ts'
import { changeWorkspace } from './workspace.ts'

const { getState, subscribe } = useEditorStore

/** A screen keeps its built-in theme when that was made anew, and so has another id. */
export function ovcHealForeignThemeIds(): void {
  const { themes, ovcWorkspace: workspace } = getState()
  if (!themes.length || !workspace) return
  let hasChanged = false
  const heal = (id: unknown) => {
    const local = typeof id === 'string' ? localThemeOf(id, themes) : null
    hasChanged ||= local !== null
    return local
  }
  const healOptions = (destination: OutputDestination) => {
    const healed = ['stageThemeId', 'screenThemeId'].flatMap((name) => {
      const local = heal(destination.opts[name])
      return local ? [[name, local] as const] : []
    })
    return healed.length
      ? { ...destination, opts: { ...destination.opts, ...Object.fromEntries(healed) } }
      : destination
  }
  const renderSources = workspace.renderSources.map((source) => {
    const themeId = heal(source.themeId)
    return themeId ? { ...source, themeId } : source
  })
  const destinations = workspace.destinations.map(healOptions)
  if (!hasChanged) return
  changeWorkspace(() => ({ renderSources, destinations }))
  void ovcRerenderLiveSlide()
}

/** Whichever comes first, the themes or the outputs. */
export function followThemeIds(): void {
  ovcHealForeignThemeIds()
  subscribe((state, before) => {
    if (state.themes !== before.themes) ovcHealForeignThemeIds()
  })
}
