import type { OutputDestination, RenderSource } from '../../../hooks/editorStore/consoleRecords.ts'
import { initialConsoleDeck } from '../../../hooks/editorStore/consoleSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { generateUuid } from '../../../model/ids.ts'
import { repostChangedOutputs } from '../air/repost.ts'
import { deckStills } from '../deck/deckStills.ts'
import { tellAudience } from '../ports.ts'
import { withContentChange, type ContentChange } from './contentFlags.ts'
import { isLocalDestination } from './destinationKinds.ts'
import {
  changeDestination,
  findDestination,
  listDestinations,
  ovcAddDestination,
  ovcDisarmDestination,
  routed,
} from './destinations.ts'
import { createBus } from './upkeep.ts'
import { changeWorkspace, createDefaultWorkspace } from './workspace.ts'

const { getState, setState } = useEditorStore

/** After a change of what screens show: those that it concerns get their new picture, the others keep theirs. */
async function followRouting(): Promise<void> {
  await repostChangedOutputs()
  tellAudience((audience) => audience.contentChanged())
}

const findSource = (id: string) => getState().ovcWorkspace?.renderSources.find((source) => source.id === id)
const changeSource = (id: string, change: (source: RenderSource) => RenderSource) =>
  changeWorkspace(({ renderSources }) => ({
    renderSources: renderSources.map((source) => (source.id === id ? change(source) : source)),
  }))
const setOption = (id: string, name: string, value: string | null) =>
  changeDestination(id, ({ opts: { [name]: _before, ...opts }, ...destination }) => ({
    ...destination,
    opts: value ? { ...opts, [name]: value } : opts,
  }))

export function ovcAddRenderSource(seed: Pick<RenderSource, 'label' | 'intent' | 'layoutMode'>): string {
  const source = { intent: null, ...seed, id: generateUuid() }
  changeWorkspace(({ renderSources }) => ({ renderSources: [...renderSources, source] }))
  void followRouting()
  return source.id
}
export function ovcAddOrvanePair(): void {
  const sourceId = ovcAddRenderSource({ label: 'Orvane', intent: 'presentation', layoutMode: 'fluid' })
  void ovcSetDestinationRenderSource(ovcAddDestination('broadcast')!, sourceId)
}
export const ovcRenameRenderSource = (id: string, label: string): void =>
  changeSource(id, (source) => ({ ...source, label }))

/** On a bus of its own, which follows the program until something else is taken there. */
export function ovcDuplicateRenderSource(id: string): string {
  const source = findSource(id)
  if (!source) return ''
  const copy = { ...source, id: generateUuid(), label: `${source.label} copy` }
  changeWorkspace(({ renderSources, buses }) => ({
    renderSources: [...renderSources, copy],
    buses: [...buses, createBus(copy.label, [copy.id])],
  }))
  void followRouting()
  return copy.id
}

export async function ovcRemoveRenderSource(id: string): Promise<void> {
  if (id === getState().ovcWorkspace?.programRenderSourceId) return
  const unrouted = ({ renderSourceId: _gone, ...destination }: OutputDestination) => destination
  changeWorkspace(({ renderSources, buses, destinations, diagramPositions: { [id]: _place, ...places } }) => ({
    renderSources: renderSources.filter((source) => source.id !== id),
    buses: buses.filter(({ renderSourceIds }, index) => !index || renderSourceIds.some((other) => other !== id)),
    destinations: destinations.map((one) => (one.renderSourceId === id ? unrouted(one) : one)),
    diagramPositions: places,
  }))
  const { [id]: _feed, ...ovcFeedRenderStates } = getState().ovcFeedRenderStates
  setState({ ovcFeedRenderStates })
  await followRouting()
}

export function ovcSetRenderSourceIntent(
  id: string,
  intent: RenderSource['intent'],
  { layoutMode }: Pick<RenderSource, 'layoutMode'> = {},
): Promise<void> {
  changeSource(id, (source) => ({ ...source, intent: intent ?? null, ...(layoutMode && { layoutMode }) }))
  return followRouting()
}

/** Its screens give up themes of their own, and so follow every later choice too. */
export function ovcSetRenderSourceStageTheme(id: string, themeId: string | null): Promise<void> {
  changeSource(id, ({ themeId: _before, themeConflict: _settled, ...source }) => ({
    ...source,
    ...(themeId && { themeId }),
  }))
  for (const destination of listDestinations())
    if (destination.renderSourceId === id && isLocalDestination(destination.kind))
      setOption(destination.id, 'stageThemeId', null)
  setState({ ovcStagePreviewFocusToken: performance.now() })
  return followRouting()
}

export function ovcSetDestinationRenderSource(id: string, renderSourceId: string): Promise<void> {
  changeDestination(id, (destination) => routed(destination, renderSourceId))
  return followRouting()
}

const optionSetter = (name: string) => (id: string, value: string | null) => {
  setOption(id, name, value)
  return followRouting()
}
export const ovcSetDestinationFormat = optionSetter('requestedFormatId')
export const ovcSetDestinationStageTheme = optionSetter('stageThemeId')
export const ovcSetDestinationScreenTheme = optionSetter('screenThemeId')

export async function ovcSetDestinationContent(id: string, change: ContentChange): Promise<void> {
  const kind = findDestination(id)?.kind
  if (!kind || !isLocalDestination(kind)) return
  changeDestination(id, (destination) => ({ ...destination, opts: withContentChange(destination.opts, change) }))
  await followRouting()
}

export const ovcSetDiagramNodePosition = (id: string, place: { x: number; y: number }): void =>
  changeWorkspace(({ diagramPositions }) => ({ diagramPositions: { ...diagramPositions, [id]: place } }))

/** What phones or paired screens of a format show of every slide. */
export function ovcSetLayerVisibility(formatId: string, change: ContentChange): void {
  changeWorkspace(({ layerVisibilityByFormat: { [formatId]: before = {}, ...others } }) => {
    const flags = withContentChange(before, change)
    return { layerVisibilityByFormat: Object.keys(flags).length ? { ...others, [formatId]: flags } : others }
  })
  tellAudience((audience) => audience.contentChanged())
}
export function ovcSetBackgroundMotion(formatId: string, mode: string): void {
  changeWorkspace((workspace) => ({
    backgroundMotionByFormat: { ...workspace.backgroundMotionByFormat, [formatId]: mode },
  }))
  tellAudience((audience) => audience.contentChanged())
}

/** Back to one renderer without outputs, and an empty console. What is on goes off first: forgotten, it could never be closed. */
export async function ovcResetWorkspace(): Promise<void> {
  const running = listDestinations().filter(({ status }) => status !== 'not-armed')
  await Promise.all(running.map(({ id }) => ovcDisarmDestination(id)))
  deckStills.clear()
  setState({ ...initialConsoleDeck(), ovcHeldDestinationIds: {} })
  changeWorkspace(createDefaultWorkspace)
}
