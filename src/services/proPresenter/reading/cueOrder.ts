import type { Action } from '../schema/actions.ts'
import type { Arrangement, Cue, Group, Presentation, CueGroup } from '../schema/presentation.ts'

/** A cue at one place of the running order. */
export interface PlayedCue {
  cue: Cue
  group: Group | undefined
  /** Counts the groups as they are played, so that a chorus that is sung twice has two numbers. */
  turn: number
}

export const slideActionOf = ({ actions }: Cue): Action | undefined => actions.find(({ slide }) => slide?.presentation)

function play({ cues }: Presentation, cueGroups: readonly CueGroup[]): PlayedCue[] {
  const byId = new Map(cues.map((cue) => [cue.uuid?.string, cue]))
  return cueGroups.flatMap(({ group, cueIdentifiers }, turn) =>
    cueIdentifiers.flatMap(({ string }) => byId.get(string) ?? []).map((cue) => ({ cue, group, turn })),
  )
}

/** The groups tell the order; the file keeps its cues in any. Those that no group lists come last. */
export function cuesInGroupOrder(presentation: Presentation): PlayedCue[] {
  const grouped = play(presentation, presentation.cueGroups)
  const listed = new Set(grouped.map(({ cue }) => cue))
  const loose = presentation.cues.filter((cue) => !listed.has(cue))
  return [...grouped, ...loose.map((cue) => ({ cue, group: undefined, turn: presentation.cueGroups.length }))]
}

/** The names under which playlists know them: of several that share one, all but the first are numbered. */
export function namesOfArrangements({ arrangements }: Presentation): string[] {
  const own = arrangements.map(({ name }) => name.trim() || 'ProPresenter')
  return own.map((name, at) => {
    const earlier = own.slice(0, at).filter((one) => one === name).length
    return earlier ? `${name} (${earlier + 1})` : name
  })
}

function arrangementCalled(presentation: Presentation, name = '') {
  const { arrangements, selectedArrangement: selected } = presentation
  return (
    arrangements[namesOfArrangements(presentation).indexOf(name.trim())] ??
    arrangements.find(({ uuid }) => selected && uuid?.string === selected.string)
  )
}

/** This arrangement, or the one of that name, else the selected one; none when it plays nothing. */
export function playedArrangement(presentation: Presentation, wanted?: string | Arrangement) {
  const { cueGroups } = presentation
  const arrangement = typeof wanted === 'object' ? wanted : arrangementCalled(presentation, wanted)
  const groups = arrangement?.groupIdentifiers.flatMap(
    ({ string }) => cueGroups.find(({ group }) => group?.uuid?.string === string) ?? [],
  )
  const cues = play(presentation, groups ?? [])
  return arrangement && cues.length ? { arrangement, cues } : null
}

export const cuesInArrangementOrder = (presentation: Presentation, name?: string): PlayedCue[] =>
  playedArrangement(presentation, name)?.cues ?? cuesInGroupOrder(presentation)
