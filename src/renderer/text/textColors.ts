import type { Fill } from '../../fills/fill.ts'

export type ResolveColor = (reference: unknown, literal: string) => string

export const glyphFills = (fills: readonly Fill[] | undefined): Fill[] =>
  (fills ?? []).filter((fill) => fill.visible && (fill.scope ?? 'glyph') === 'glyph')

/** The colour that one must choose where only one can be had: the topmost plain one. */
export function baseTextColor(fills: readonly Fill[] | undefined, resolveColor: ResolveColor): string {
  const shown = glyphFills(fills)
  const plain = shown.findLast((fill) => fill.type === 'color')
  if (plain) return resolveColor(plain.colorRef, plain.color ?? '#ffffff')
  const stop = shown.findLast((fill) => fill.type === 'gradient')?.gradient?.colorStops[0]
  return stop ? resolveColor(stop.colorRef, stop.color) : '#ffffff'
}
