import { afterEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { recordThemeOrigins } from '../../../services/themes/themeContent.ts'
import type { Theme } from '../../../services/themes/themeRecords.ts'
import { createOutputDestination } from './destinationKinds.ts'
import { ovcHealForeignThemeIds } from './healThemeIds.ts'
import { changeWorkspace } from './workspace.ts'

afterEach(() => vi.unstubAllGlobals())

it('gives a stage screen its built-in theme back after that was made anew', () => {
  const kept = new Map<string, string>()
  const localStorage = { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) }
  vi.stubGlobal('localStorage', localStorage)
  const theme = (id: string, foundationalKey?: string) => ({ id, foundationalKey }) as Theme
  recordThemeOrigins([theme('old', 'stage-screens'), theme('own')])
  const screen = (stageThemeId: string) => createOutputDestination('popout', { opts: { stageThemeId } })!
  changeWorkspace(({ renderSources }) => ({
    renderSources: renderSources.map((source) => ({ ...source, themeId: 'old' })),
    destinations: ['old', 'own', 'unknown'].map(screen),
  }))
  const themes = [theme('new', 'stage-screens')]
  recordThemeOrigins(themes)
  useEditorStore.setState({ themes })
  ovcHealForeignThemeIds()
  const { renderSources, destinations } = useEditorStore.getState().ovcWorkspace!
  expect(renderSources[0]!.themeId).toBe('new')
  expect(destinations.map(({ opts }) => opts['stageThemeId'])).toEqual(['new', 'own', 'unknown'])
})
