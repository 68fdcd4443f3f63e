import { useLayoutEffect, type RefObject } from 'react'
import type { PanelWidth } from './useResizablePanelWidth.ts'

type Side = Pick<PanelWidth, 'width' | 'minWidth'>

/** How much each of two panels gives up so that the middle keeps its place, by what each can spare. */
export function cutsToFit(left: Side, right: Side, availablePx: number): { left: number; right: number } {
  const excess = left.width + right.width - availablePx
  const spare = [left, right].map(({ width, minWidth }) => Math.max(0, width - minWidth)) as [number, number]
  const total = spare[0] + spare[1]
  if (availablePx <= 0 || excess <= 0 || total <= 0) return { left: 0, right: 0 }
  const cut = Math.min(excess, total)
  const ofLeft = Math.round((cut * spare[0]) / total)
  return { left: ofLeft, right: cut - ofLeft }
}

/** Makes two side panels narrower where the window has no room for both. */
export function useFitSidePanels(
  container: RefObject<HTMLElement | null>,
  left: PanelWidth,
  right: PanelWidth,
  gutterPx: number,
  reservedCentrePx = 240,
): void {
  const { width: leftWidth, minWidth: leftMin, clampMax: clampLeft } = left
  const { width: rightWidth, minWidth: rightMin, clampMax: clampRight } = right
  useLayoutEffect(() => {
    const element = container.current
    if (!element) return undefined
    const fit = () => {
      const { clientWidth } = element
      if (!clientWidth) return
      const sides = [
        { width: leftWidth, minWidth: leftMin },
        { width: rightWidth, minWidth: rightMin },
      ] as const
      const cuts = cutsToFit(...sides, clientWidth - reservedCentrePx - 4 * gutterPx)
      if (cuts.left > 0) clampLeft(leftWidth - cuts.left)
      if (cuts.right > 0) clampRight(rightWidth - cuts.right)
    }
    fit()
    if (!('ResizeObserver' in globalThis)) return undefined
    const observer = new ResizeObserver(fit)
    observer.observe(element)
    return () => observer.disconnect()
  }, [container, leftWidth, leftMin, clampLeft, rightWidth, rightMin, clampRight, gutterPx, reservedCentrePx])
}
