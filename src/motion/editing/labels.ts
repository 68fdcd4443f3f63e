import type { TextBuildRecord } from '../resolveTextBuild.ts'
import { resolveSlideTransition, type TransitionRecord } from '../resolveTransition.ts'
import { transitionPresetTable } from '../transitionPresets.ts'

const buildLabels: Record<string, string> = {
  none: 'None',
  fade: 'Fade',
  'rise-line': 'Rise by line',
  'rise-word': 'Rise by word',
  'pop-word': 'Pop by word',
  'cascade-char': 'Cascade by letter',
  'tracking-char': 'Spread by letter',
}
export const granularityLabels: Record<string, string> = {
  block: 'as one block',
  line: 'by line',
  word: 'by word',
  char: 'by letter',
}

export const formatSeconds = (ms: number): string => `${Number((ms / 1000).toFixed(ms < 1000 ? 2 : 1))}s`
/** Of its preset alone. */
export const textBuildLabel = (build?: TextBuildRecord): string =>
  build?.type ? (buildLabels[build.type] ?? build.type) : 'Default'
export function transitionLabel(transition?: TransitionRecord): string {
  if (!transition?.type) return 'Default'
  const { preset, durationMs } = resolveSlideTransition({ globalDefault: transition })
  return [transitionPresetTable.get(preset)!.label, durationMs ? formatSeconds(durationMs) : ''].join(' ').trim()
}

/** Where what plays comes from, while a scope has no record of its own. */
export interface InheritanceNote {
  scope: 'slide' | 'presentation' | 'global' | 'theme'
  summary: string
}
const defaultLabels = {
  slide: 'the slide’s',
  presentation: 'the presentation’s',
  global: 'the global default',
  theme: 'the theme’s',
}
export const inheritedLabel = (note: InheritanceNote): string => `${note.summary} (${defaultLabels[note.scope]})`
export const inheritanceNotice = (note: InheritanceNote | undefined): string =>
  note ? `Nothing is set here, so ${defaultLabels[note.scope]} plays: ${note.summary}.` : 'Nothing is set here.'
export const defaultButtonLabel = (note: InheritanceNote | undefined): string =>
  note ? `Use ${defaultLabels[note.scope]}` : 'Use the default'
