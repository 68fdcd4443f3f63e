import { sectionLabelOfSlide } from '../../../content/songs/sectionNames.ts'
import type { Layer } from '../../../layers/layer.ts'
import { createLayerTree } from '../../../layers/layerTree.ts'
import { remapLayerIds } from '../../../model/layerIds.ts'
import { lookOfLayer, placementOf, type ProPresenterExportDesign } from '../design/convertDesign.ts'
import { slideOfDesign, type SlideWork } from '../design/designSlides.ts'
import { cuesInArrangementOrder, type PlayedCue } from '../reading/cueOrder.ts'
import { Presentation } from '../schema/presentation.ts'
import type { Box, ProPresenterTextLayer } from '../writing/buildInput.ts'
import { buildCue } from '../writing/buildPresentation.ts'
import { freshUuid } from '../writing/elements.ts'
import { originalLayerId } from './layerCopies.ts'
import { regroup, type EditedCue } from './regroup.ts'
import { rewriteCue, type CueChanges } from './rewriteCue.ts'

/** A slide in the parts that are saved one by one, each as a text that changes with it. */
interface Fingerprint {
  texts: Map<string, { look: string; chords: string }>
  artwork: string
  /** Where the layers lie that show nothing. */
  unseen: ReadonlyMap<string, Box>
  notes: string
}
/**
 * A presentation as it was opened. The editor shows only a part of what it holds, so saving starts from this and takes
 * over only what was changed.
 */
export interface OpenedPresentation {
  presentation: Presentation
  slides: Map<string, OpenedSlide>
}
type OpenedSlide = PlayedCue & { name: string; fingerprint: Fingerprint; layerIds: readonly string[] }

/** The element of such a layer may still hold typed chords, a web page or a camera. */
const showsNothing = ({ text, shape, isMaskSourceFor }: Layer) =>
  text
    ? text.content === ''
    : shape?.fills?.length === 0 && !shape.strokes?.length && !shape.strokeEnabled && !isMaskSourceFor?.length

function fingerprintOf({ texts, layers, dimensions, background, notes = '' }: ProPresenterExportDesign): Fingerprint {
  const carried = texts.filter(({ needsBaking }) => !needsBaking)
  const tree = createLayerTree(layers)
  const unseen = new Map(layers.filter(showsNothing).map((layer) => [layer.id, placementOf(layer, tree).box]))
  const artwork = layers.filter(({ id }) => !unseen.has(id) && !carried.some(({ layerId }) => layerId === id))
  const signatures = artwork
    .toSorted((a, b) => a.zIndex - b.zIndex)
    .map((layer) => lookOfLayer({ ...layer, zIndex: 0 }))
  return {
    texts: new Map(
      carried.map(({ layerId, text: { chords = [], ...text } }) => [
        layerId,
        { look: JSON.stringify({ ...text, role: null }), chords: JSON.stringify(chords) },
      ]),
    ),
    artwork: JSON.stringify([dimensions.width, dimensions.height, background, signatures]),
    unseen,
    notes,
  }
}
/** What shows nothing counts only when the file has an element of it. */
const contentOf = ({ texts, artwork, notes, unseen }: Fingerprint, opened: Fingerprint | undefined) =>
  JSON.stringify([
    [...texts.values()],
    artwork,
    notes,
    [...unseen].flatMap(([id, box]) => (opened?.unseen.has(id) ? [box] : [])),
  ])

/** `designs` are its slides, in its play order. */
export function rememberOpened(
  presentation: Presentation,
  designs: readonly ProPresenterExportDesign[],
): OpenedPresentation {
  const played = cuesInArrangementOrder(presentation)
  const entries = designs.map((design, at): [string, OpenedSlide] => {
    const layerIds = design.layers.map(({ id }) => id)
    return [design.id, { ...played[at]!, name: design.name, fingerprint: fingerprintOf(design), layerIds }]
  })
  return { presentation, slides: new Map(entries) }
}

/** A slide beside what it was opened as. A copied one takes the place of the slide that it was copied from. */
function compare({ slides }: OpenedPresentation, design: ProPresenterExportDesign) {
  const origin = slides.get(design.id)
  if (origin) return { origin, base: origin, shown: design }
  const ids = new Map(design.layers.map(({ id }) => [id, originalLayerId(id)]))
  const originals = new Set(ids.values())
  const base = [...slides.values()].find(({ layerIds }) => layerIds.some((id) => originals.has(id)))
  const texts = design.texts.map((text) => ({ ...text, layerId: originalLayerId(text.layerId) }))
  return { origin, base, shown: { ...design, layers: remapLayerIds(design.layers, ids), texts } }
}

function textChanges({ texts }: ProPresenterExportDesign, before: Fingerprint, now: Fingerprint): CueChanges['texts'] {
  return [...now.texts].map(([layerId, { look, chords: written }]) => {
    const was = before.texts.get(layerId)
    const [isUnchanged, hasSameChords] = [was?.look === look, was?.chords === written]
    const shown = texts.find((one) => one.layerId === layerId)!.text
    const { chords } = shown
    // The file may have chords that the editor never showed.
    const areShown = chords?.length || !hasSameChords
    return {
      layerId,
      isUnchanged,
      chords: areShown && !(isUnchanged && hasSameChords) ? chords : undefined,
      was: was && (JSON.parse(was.look) as ProPresenterTextLayer),
      now: shown,
    }
  })
}

const unseenChanges = (before: Fingerprint, now: Fingerprint): CueChanges['unseen'] =>
  new Map(
    [...before.unseen].map(([id, was]) => {
      const box = now.unseen.get(id)
      return [id, { box, isMoved: JSON.stringify(box) !== JSON.stringify(was) }]
    }),
  )

async function editedCue(
  design: ProPresenterExportDesign,
  opened: OpenedPresentation,
  work: SlideWork,
): Promise<EditedCue> {
  const { origin, base, shown } = compare(opened, design)
  const now = fingerprintOf(shown)
  // The number that a slide has in its section is no part of the group's name.
  const name = design.name === origin?.name ? design.name : sectionLabelOfSlide(design.name)
  const madeFrom = `${origin ? '' : 'copy of '}${base?.cue.uuid?.string}`
  const described = { name, origin, content: madeFrom + contentOf(now, base?.fingerprint) }
  if (!base) return { ...described, cue: buildCue(await slideOfDesign(design, work)) }
  const before = base.fingerprint
  const source = {
    ...base.cue,
    ...(!origin && { uuid: freshUuid() }),
    ...(base.cue.name && name !== base.name && { name: design.name }),
  }
  if (contentOf(now, before) === contentOf(before, before)) return { ...described, cue: source }
  const isArtworkUnchanged = now.artwork === before.artwork
  const built = await slideOfDesign(design, isArtworkUnchanged ? { ...work, flattenedImages: new Map() } : work)
  const cue = rewriteCue(source, buildCue(built), {
    texts: textChanges(shown, before, now),
    openedTextIds: new Set([...before.texts.keys(), ...[...before.unseen.keys()].filter((id) => now.texts.has(id))]),
    unseen: unseenChanges(before, now),
    isArtworkUnchanged,
    areNotesUnchanged: now.notes === before.notes,
  })
  return { ...described, cue }
}

/** Changes with everything that saving would write. */
export const signatureOf = (opened: OpenedPresentation, designs: readonly ProPresenterExportDesign[]): string =>
  JSON.stringify(
    designs.map((design) => {
      const { base, shown } = compare(opened, design)
      return [design.id, design.name, contentOf(fingerprintOf(shown), base?.fingerprint)]
    }),
  )

/** Cues, groups and arrangements as they are with these slides. */
export async function applyEdits(
  opened: OpenedPresentation,
  designs: readonly ProPresenterExportDesign[],
  work: SlideWork,
): Promise<RunningOrder> {
  const slides: EditedCue[] = []
  for (const design of designs) slides.push(await editedCue(design, opened, work))
  return runningOrderOf(regroup(opened.presentation, slides))
}

export type RunningOrder = Pick<Presentation, 'cues' | 'cueGroups' | 'arrangements'>
const runningOrderOf = ({ cues, cueGroups, arrangements }: RunningOrder): RunningOrder => ({
  cues,
  cueGroups,
  arrangements,
})

export function isSameRunningOrder(one: RunningOrder, other: RunningOrder): boolean {
  const [a, b] = [one, other].map((order) => Presentation.encode(Presentation.create(runningOrderOf(order))).finish())
  return a!.length === b!.length && a!.every((byte, at) => byte === b![at])
}
