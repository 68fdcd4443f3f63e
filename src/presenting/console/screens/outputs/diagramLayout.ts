import type { PresentingWorkspace } from '../../../../hooks/editorStore/consoleRecords.ts'

type Place = PresentingWorkspace['diagramPositions'][string]
export const rendererBox = { width: 320, height: 112 }
export const outputBox = { width: 320, height: 56 }
/** An output that failed says why, in up to three lines. */
const GAP = 28
const OUTPUT_OFFSET = rendererBox.width + 190

/** Renderers at the left, each with its outputs beside it. What somebody placed stays there, and the others make room. */
export function layoutRoutingDiagram(
  workspace: Pick<PresentingWorkspace, 'renderSources' | 'destinations' | 'diagramPositions'>,
) {
  const { renderSources, destinations, diagramPositions: saved } = workspace
  const boxes = new Map<string, Place & typeof outputBox>()
  for (const [all, size] of [
    [renderSources, rendererBox],
    [destinations, outputBox],
  ] as const)
    for (const { id } of all) if (saved[id]) boxes.set(id, { ...saved[id], ...size })

  function place(id: string, wanted: Place & typeof outputBox) {
    const box = boxes.get(id) ?? wanted
    const overlaps = (other: typeof box) =>
      box.x < other.x + other.width &&
      other.x < box.x + box.width &&
      box.y < other.y + other.height + GAP &&
      other.y < box.y + box.height + GAP
    const inTheWay = () => (boxes.has(id) ? undefined : [...boxes.values()].find(overlaps))
    for (let other = inTheWay(); other; other = inTheWay()) box.y = other.y + other.height + GAP
    boxes.set(id, box)
    return box
  }

  let cursor = 0
  for (const source of renderSources) {
    const { x, y, height } = place(source.id, { x: 0, y: cursor, ...rendererBox })
    const outputs = destinations
      .filter(({ renderSourceId }) => renderSourceId === source.id)
      .map(({ id }) => place(id, { x: x + OUTPUT_OFFSET, y: y + (height - outputBox.height) / 2, ...outputBox }))
    cursor = Math.max(y + height, ...outputs.map((box) => box.y + box.height)) + GAP
  }
  for (const { id } of destinations) place(id, { x: OUTPUT_OFFSET, y: cursor, ...outputBox })
  return new Map([...boxes].map(([id, { x, y }]) => [id, { x, y }]))
}
