import type { Fill, RepeatFill, RepeatPrimitive } from '../../fills/fill.ts'

export interface Stamp {
  source: CanvasImageSource
  /** Design units. */
  width: number
  height: number
}
/** A repeating fill as it is drawn: its colours resolved, its picture loaded. */
export interface RepeatSpec {
  primitive: RepeatPrimitive
  tiling: Omit<RepeatFill['tiling'], 'mode'> & { mode: string }
  ink: string
  gapColor?: string
  /** Drawn in place of the primitive. */
  image?: Stamp
}

const line: RepeatPrimitive = { kind: 'line', width: 8, gap: 8 }
const grid = { mode: 'grid', spacing: { x: 100, y: 100 }, offset: 0, angle: 0, scale: 100 }

export function resolveRepeatSpec(
  fill: Fill,
  resolveColor: (reference: unknown, literal: string) => string,
  image?: Stamp | null,
): RepeatSpec | null {
  if (fill.type !== 'repeat') return null
  const { source, tiling, gapColor, gapColorRef } = fill.repeat ?? ({} as Partial<RepeatFill>)
  const isPrimitive = source?.kind !== 'media'
  return {
    primitive: (isPrimitive && source?.primitive) || line,
    tiling: { ...grid, ...tiling, spacing: { ...grid.spacing, ...tiling?.spacing } },
    ink: resolveColor(fill.colorRef, fill.color ?? '#ffffff'),
    ...((gapColor || gapColorRef) && { gapColor: resolveColor(gapColorRef, gapColor ?? 'transparent') }),
    ...(!isPrimitive && image && { image }),
  }
}
