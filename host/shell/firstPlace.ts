import type { Display, Rect, WindowOptions } from './shell.ts'
import type { FrameSize } from './x11Desktop.ts'

type Size = Pick<Rect, 'width' | 'height'>
const within = (size: Size, room: Size): Size => ({
  width: Math.min(size.width, room.width),
  height: Math.min(size.height, room.height),
})

/**
 * Where a new window stands: as asked for when that is on a display, else in the middle of the first one. There it fits
 * with its frame, also on a display that is smaller than its smallest size.
 */
export function firstPlace(
  { bounds = {}, minSize, offscreen }: Pick<WindowOptions, 'bounds' | 'minSize' | 'offscreen'>,
  displays: readonly Display[],
  frame: FrameSize,
): { bounds: Rect; minSize?: Size } {
  const { x = NaN, y = NaN, width = 1280, height = 720 } = bounds
  const touches = ({ bounds: on }: Display) =>
    x < on.x + on.width && x + width > on.x && y < on.y + on.height && y + height > on.y
  if (displays.some(touches)) return { bounds: { x, y, width, height }, minSize }
  const first = displays.find(({ primary }) => primary) ?? displays[0]
  if (offscreen || !first) return { bounds: { x: 0, y: 0, width, height }, minSize }
  const { workArea, scale } = first
  const side = (name: keyof FrameSize) => Math.ceil(frame[name] / scale)
  const room = {
    width: workArea.width - side('left') - side('right'),
    height: workArea.height - side('top') - side('bottom'),
  }
  const size = within({ width, height }, room)
  const corner = {
    x: workArea.x + side('left') + Math.round((room.width - size.width) / 2),
    y: workArea.y + side('top') + Math.round((room.height - size.height) / 2),
  }
  return { bounds: { ...corner, ...size }, minSize: minSize && within(minSize, room) }
}
