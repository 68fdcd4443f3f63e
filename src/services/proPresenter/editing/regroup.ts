import { playedArrangement, type PlayedCue } from '../reading/cueOrder.ts'
import { Group, CueGroup, type Cue, type Presentation } from '../schema/presentation.ts'
import { freshUuid } from '../writing/elements.ts'

/** A slide of the editor on its way back. */
export interface EditedCue {
  cue: Cue
  /** Equal for slides that show the same. */
  content: string
  name: string
  /** Where it was opened from, and the name that it had then; a new slide has none. */
  origin?: PlayedCue & { name: string }
}
interface Run {
  group: Group | undefined
  /** Set when its slides were given another name. */
  newName: string | undefined
  members: EditedCue[]
}

const idOf = (owner: Cue | Group | undefined) => owner?.uuid?.string

/** A new slide joins the group that it stands in, or the one before it when it has the same name. */
function runsOf(slides: readonly EditedCue[]): Run[] {
  const runs: (Run & { turn: number | undefined })[] = []
  for (const [at, slide] of slides.entries()) {
    const { origin, name } = slide
    const newName = name !== origin?.name && !origin?.cue.name ? name : undefined
    const last = runs.at(-1)
    const turn = slides.slice(at).find((later) => later.origin)?.origin!.turn
    const isInLast = turn !== undefined && turn === last?.turn
    const joins = origin ? isInLast && newName === last.newName : isInLast || name === slides[at - 1]?.name
    if (last && joins) last.members.push(slide)
    else runs.push({ turn: origin?.turn, group: origin?.group, newName, members: [slide] })
  }
  return runs
}

/** A group that is played twice stays one while both places show the same. The first to differ gets a copy. */
function writeRuns(runs: readonly Run[], { mayRepeat }: { mayRepeat: boolean }) {
  const groups = new Map<string, CueGroup>()
  const cues = new Map<string | undefined, Cue>()
  const order = runs.map(({ group, newName, members }, at) => {
    const key = JSON.stringify([mayRepeat || at, idOf(group), newName, members.map(({ content }) => content)])
    if (groups.has(key)) return groups.get(key)!
    const cueIdentifiers = members.map(({ cue }) => {
      const uuid = cue.uuid && !cues.has(idOf(cue)) ? cue.uuid : freshUuid()
      cues.set(uuid.string, { ...cue, uuid })
      return uuid
    })
    const isTaken = !group?.uuid || [...groups.values()].some((other) => idOf(other.group) === idOf(group))
    const header = Group.create({
      ...group,
      ...(isTaken && { uuid: freshUuid() }),
      ...(newName !== undefined && { name: newName, applicationGroupIdentifier: null, applicationGroupName: '' }),
    })
    groups.set(key, CueGroup.create({ group: header, cueIdentifiers }))
    return groups.get(key)!
  })
  return { order, groups: [...groups.values()], cues }
}

/**
 * The presentation with these slides as what it plays. The editor shows only the selected arrangement, so groups outside
 * it, and the other arrangements, stay.
 */
export function regroup(source: Presentation, slides: readonly EditedCue[]): Presentation {
  const played = playedArrangement(source)?.arrangement
  const { order, groups, cues } = writeRuns(runsOf(slides), { mayRepeat: played !== undefined })
  const written = new Map(groups.map((one) => [idOf(one.group), one]))
  for (const { group, unknownFields } of source.cueGroups)
    if (unknownFields) Object.assign(written.get(idOf(group)) ?? {}, { unknownFields })
  const kept = played ? source.cueGroups.map((one) => written.get(idOf(one.group)) ?? one) : []
  const cueGroups = [...new Set([...kept, ...groups])]
  const idsIn = (list: CueGroup[]) =>
    new Set<string | undefined>(list.flatMap((one) => one.cueIdentifiers.map(({ string }) => string)))
  const [listed, wasListed] = [idsIn(cueGroups), idsIn(source.cueGroups)]
  const unseen = source.cues.filter(
    (cue) => played && !cues.has(idOf(cue)) && (listed.has(idOf(cue)) || !wasListed.has(idOf(cue))),
  )
  const isThere = (id: string) => cueGroups.some(({ group }) => idOf(group) === id)
  const arrangements = source.arrangements.map((one) => ({
    ...one,
    groupIdentifiers:
      one === played
        ? order.map(({ group }) => group!.uuid!)
        : one.groupIdentifiers.filter(({ string }) => isThere(string)),
  }))
  return { ...source, cues: [...cues.values(), ...unseen], cueGroups, arrangements }
}
