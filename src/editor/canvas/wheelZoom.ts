import type { Point } from '../../fills/fill.ts'
import type { Size } from '../../layers/mask.ts'
import type { Camera } from './stage.ts'

const tuning = {
  notch: 1.1,
  /** Pixels of a turned wheel. A trackpad sends many small parts of it. */
  notchPx: 100,
  pinchNotchPx: 10,
  linePx: 34,
  least: 0.1,
  most: 10,
}

export function wheelFactor({
  deltaY,
  deltaMode,
  ctrlKey,
}: Pick<WheelEvent, 'deltaY' | 'deltaMode' | 'ctrlKey'>): number {
  const distancePx = deltaMode === 0 ? deltaY : deltaY * tuning.linePx
  const notches = -distancePx / (ctrlKey ? tuning.pinchNotchPx : tuning.notchPx)
  return tuning.notch ** Math.min(1, Math.max(-1, notches))
}

type StageBox = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>

/** The camera after a zoom that leaves the slide's point under the cursor where it is. */
export function zoomAt(camera: Camera, factor: number, cursor: Point, stage: StageBox, design: Size): Camera {
  const zoom = Math.min(tuning.most, Math.max(tuning.least, camera.zoom * factor))
  if (zoom === camera.zoom) return camera
  const along = (at: number, start: number, length: number, pan: number, designLength: number) => {
    const centre = start + length / 2 + pan * camera.zoom
    const origin = at - ((at - start) / camera.zoom) * zoom
    return (centre - (designLength * zoom) / 2 - origin) / zoom
  }
  return {
    x: along(cursor.x, stage.left, stage.width, camera.x, design.width),
    y: along(cursor.y, stage.top, stage.height, camera.y, design.height),
    zoom,
  }
}
