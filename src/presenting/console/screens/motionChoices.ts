import type { TextBuildRecord } from '../../../motion/resolveTextBuild.ts'
import { resolveSlideTransition, type TransitionRecord } from '../../../motion/resolveTransition.ts'
import { textBuildPresetTable } from '../../../motion/textBuildPresets.ts'
import { transitionPresetTable } from '../../../motion/transitionPresets.ts'
import type { StoredTextBuild, StoredTransition } from '../../../services/projectFolder/model/records.ts'
import type { Entry } from './controls.tsx'

const buildLabels: Record<string, string> = {
  none: 'None',
  fade: 'Fade',
  'rise-line': 'Rise by line',
  'rise-word': 'Rise by word',
  'pop-word': 'Pop by word',
  'cascade-char': 'Cascade by letter',
  'tracking-char': 'Spread by letter',
}
const lengthsMs = [250, 500, 1000, 2000]

export const formatSeconds = (ms: number): string => `${Number((ms / 1000).toFixed(ms < 1000 ? 2 : 1))}s`
export const textBuildLabel = (build?: TextBuildRecord): string =>
  build?.type ? (buildLabels[build.type] ?? build.type) : 'Default'
export function transitionLabel(transition?: TransitionRecord): string {
  if (!transition?.type) return 'Default'
  const { preset, durationMs } = resolveSlideTransition({ globalDefault: transition })
  return [transitionPresetTable.get(preset)!.label, durationMs ? formatSeconds(durationMs) : ''].join(' ').trim()
}

/** What else a transition holds, such as its overlap, stays with another kind or length. */
export function transitionEntries(
  current: TransitionRecord | undefined,
  set: (to?: StoredTransition) => unknown,
): Entry[] {
  const now = current?.type ? resolveSlideTransition({ globalDefault: current }) : null
  const choose = (type: string, duration: number) => () =>
    set({ type, duration, ...(current?.params && { params: current.params }) })
  const kinds = [...transitionPresetTable.values()].map(({ name, label, durationMs }) => ({
    label,
    isOn: name === now?.preset,
    act: choose(name, durationMs && (now?.durationMs || durationMs)),
  }))
  const lengths = now?.durationMs
    ? lengthsMs.map((ms) => ({ label: formatSeconds(ms), isOn: ms === now.durationMs, act: choose(now.preset, ms) }))
    : []
  return [
    'Transition',
    { label: 'Default', isOn: !now, act: () => set() },
    ...kinds,
    lengths.length > 0 && 'Length',
    ...lengths,
  ]
}

export const textBuildEntries = (
  current: TextBuildRecord | undefined,
  set: (to?: StoredTextBuild) => unknown,
): Entry[] => [
  'Text animation',
  { label: 'Default', isOn: !current?.type, act: () => set() },
  ...[...textBuildPresetTable.keys()].map((type) => ({
    label: textBuildLabel({ type }),
    isOn: type === current?.type,
    act: () => type !== current?.type && set({ type }),
  })),
]
