import type { OutputDisplayInfo } from '../../bridge/areas/outputs.ts'
import type { Display, Rect, Shell, Win } from '../shell/shell.ts'

const overlap = (a: Rect, b: Rect): Rect => {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)]
  const width = Math.min(a.x + a.width, b.x + b.width) - x
  const height = Math.min(a.y + a.height, b.y + b.height) - y
  return { x, y, width: Math.max(0, width), height: Math.max(0, height) }
}
/** Rectangles that only touch don't. */
export const intersects = (a: Rect, b: Rect): boolean => {
  const { width, height } = overlap(a, b)
  return width > 0 && height > 0
}
export const sameRect = (a: Rect, b: Rect): boolean =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height

const distanceBetween = (a: Rect, b: Rect) =>
  Math.hypot(a.x + a.width / 2 - b.x - b.width / 2, a.y + a.height / 2 - b.y - b.height / 2)

/** The display that holds most of a rectangle; for one that is on none, the nearest. */
function bestDisplayFor(rect: Rect, displays: Display[]): Display | null {
  const rated = displays.map((display) => {
    const { width, height } = overlap(rect, display.bounds)
    return { display, rating: width * height || -distanceBetween(rect, display.bounds) }
  })
  return rated.toSorted((a, b) => b.rating - a.rating)[0]?.display ?? null
}

/** Where the editor is, which no output may cover unasked. */
export async function findEditor(
  editor: Win | null,
  displays: Display[],
): Promise<{ bounds: Rect; display: Display | null } | null> {
  if (!editor || editor.destroyed) return null
  const [bounds, state] = await Promise.all([editor.bounds(), editor.state()])
  const display = bestDisplayFor(bounds, displays)
  // The frame of a maximised window can reach past its display, though nothing of it shows there.
  const isFilling = state === 'maximized' || state === 'fullscreen'
  return { bounds: isFilling && display ? overlap(bounds, display.bounds) : bounds, display }
}

export async function listOutputDisplays(
  shell: Pick<Shell, 'displays'>,
  editor: Win | null,
): Promise<OutputDisplayInfo[]> {
  const displays = await shell.displays()
  const own = await findEditor(editor, displays)
  return displays.map(({ id, label, bounds, workArea, primary, internal }, index) => {
    const { width, height } = bounds
    const name = label || `Display ${index + 1}`
    const hasEditorWindow = own?.display?.id === id
    return {
      id: String(id),
      label: `${name} — ${width}×${height}`,
      bounds,
      workArea,
      size: { width, height },
      primary,
      internal,
      hasEditorWindow,
    }
  })
}
