import type { ContentSlice, ContentSource, StoreSlide } from '../../model/records.ts'
import { defaultRoleSchema, roleSchemaFor } from '../pour/roleSchemas.ts'
import { sectionOfSlice } from './lyricsSource.ts'
import { cutAtSlice, isShownUnit, prepareBlocks, trimUnit, wholeUnit, type Unit } from './prepareBlocks.ts'
import type { ProjectedSlide, ProjectionInput, ProjectionResult } from './projectContent.ts'
import { slotOfBlock } from './slotBindings.ts'

type Project = (part: Pick<ProjectionInput, 'slice' | 'pinnedSlices'>) => ProjectionResult
/** A newly laid-out slide and where it goes: onto a slide that is there, or as a new one beside `near`. */
export interface Placement {
  projected: ProjectedSlide
  target?: StoreSlide
  /** A new slide takes its settings from this one, and stands before it unless it follows another placement. */
  near: StoreSlide
  after?: Placement | StoreSlide
}
export interface StreamFlow {
  placements: Placement[]
  /** Slides that no words are left for. */
  surplus: StoreSlide[]
  notes: string[]
}
const sliceOf = (slide: StoreSlide) => slide.contentSource!.slice

/** A slide keeps its section, so that arrangements, groups and notes still mean the same words. */
function pairUp(
  source: ContentSource,
  targets: readonly StoreSlide[],
  slides: readonly ProjectedSlide[],
  before?: StoreSlide,
) {
  const sectionOf = (slice: ContentSlice | undefined) => sectionOfSlice(source, slice)?.key
  const free = new Set(targets)
  const placements: Placement[] = []
  for (const projected of slides) {
    const isOfSection = (slide: StoreSlide) => sectionOf(sliceOf(slide)) === sectionOf(projected.slice)
    const target = [...free].find(isOfSection)
    if (target) free.delete(target)
    const near = target ?? targets.findLast(isOfSection) ?? targets[0] ?? before!
    placements.push({ projected, target, near, after: placements.at(-1) ?? before })
  }
  return { placements, surplus: [...free] }
}

/** All words anew, around the slides that were edited by hand. */
function flowWhole(
  source: ContentSource,
  members: readonly StoreSlide[],
  isPinned: (slide: StoreSlide) => boolean,
  project: Project,
): StreamFlow {
  const pins = members.filter((slide) => isPinned(slide) && sliceOf(slide))
  const { slides, pinned, notes } = project({ pinnedSlices: pins.map((slide) => sliceOf(slide)!) })
  const honoured = pins.filter((slide) => pinned.includes(sliceOf(slide)!))
  const pinBefore = (slide: StoreSlide) => honoured.findLast((pin) => members.indexOf(pin) < members.indexOf(slide))
  const runs = [undefined, ...honoured].map((pin) => {
    const targets = members.filter((slide) => !isPinned(slide) && pinBefore(slide) === pin)
    const own = slides.filter(({ insertAfter }) => insertAfter === (pin && sliceOf(pin)))
    const { placements, surplus } = pairUp(source, targets, own, pin)
    return { surplus, placements: placements.map((one) => Object.assign(one, { near: one.near ?? members[0]! })) }
  })
  return { placements: runs.flatMap((run) => run.placements), surplus: runs.flatMap((run) => run.surplus), notes }
}

const firstWords = (units: readonly Unit[]) => units.map(trimUnit).find(isShownUnit)
/** Slides that show words one after the other. Null when a slide's words are not found. */
function unbrokenRuns(source: ContentSource, members: readonly StoreSlide[], isPinned: (slide: StoreSlide) => boolean) {
  const schema = roleSchemaFor(source.role) ?? defaultRoleSchema
  const blocks = prepareBlocks(source, new Set()).filter((block) => slotOfBlock(block, schema) === schema.primarySlot)
  const runs: StoreSlide[][] = []
  let expected: Unit | undefined
  for (const slide of members) {
    const cut = sliceOf(slide) && cutAtSlice(blocks.map(wholeUnit), sliceOf(slide)!)
    if (!cut && !isPinned(slide)) return null
    const first = cut ? firstWords([...cut[1], ...cut[2]]) : undefined
    if (expected && first?.block === expected.block && first.start === expected.start && !isPinned(slide))
      runs.at(-1)!.push(slide)
    else if (!isPinned(slide)) runs.push([slide])
    expected = cut && !isPinned(slide) ? firstWords(cut[2]) : undefined
  }
  return runs
}

/**
 * Lays a stream out anew. While the slides' slices still hold, each unbroken run of slides flows by itself: a slide that
 * the user deleted doesn't come back, and one that he moved or repeated stays where it is.
 */
export function reflowStream(
  source: ContentSource,
  members: readonly StoreSlide[],
  options: { isPinned: (slide: StoreSlide) => boolean; slicesHold: boolean; project: Project },
): StreamFlow {
  const { isPinned, project } = options
  const runs = options.slicesHold ? unbrokenRuns(source, members, isPinned) : null
  if (!runs) return flowWhole(source, members, isPinned, project)
  const paired = runs.map((run) => {
    const [{ from, fromOffset }, { to, toOffset }] = [sliceOf(run[0]!)!, sliceOf(run.at(-1)!)!]
    const slice = { from, to, ...(fromOffset && { fromOffset }), ...(toOffset !== undefined && { toOffset }) }
    return pairUp(source, run, project({ slice }).slides)
  })
  return {
    placements: paired.flatMap((run) => run.placements),
    surplus: paired.flatMap((run) => run.surplus),
    notes: [],
  }
}
