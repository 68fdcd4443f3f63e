import { Rectangle, Sprite, Texture, type Container } from 'pixi.js'
import type { Layer } from '../../../layers/layer.ts'
import { computeStructuralHash } from '../../assembly/structuralHash.ts'
import type { BuildContext } from '../../engine/types.ts'
import { dropShadows } from '../../styles/shadows.ts'
import type { Plate, UnitPlates } from './bake.ts'
import type { BakeRow } from './layout.ts'

/** The parts of painted letters, the lowest first. */
export function collectBakeRows(ctx: BuildContext, layer: Layer, letters: Container): BakeRow[] {
  const shadows = dropShadows(ctx, layer, 'glyph')
  return letters.children
    .filter((node) => node !== letters.mask)
    .map((node, index) => {
      const step = shadows[index]?.steps[0]
      if (step) return { node, kind: 'shadow', shift: { x: step.x, y: step.y } }
      return { node, kind: node instanceof Sprite ? 'stroke' : 'fill', shift: { x: 0, y: 0 } }
    })
}

const countNodes = (node: Container): number => node.children.reduce((sum, child) => sum + countNodes(child), 1)

/** Equal for texts that look alike, however much of them is revealed. */
export const plateKeyOf = (ctx: BuildContext, layer: Layer, letters: Container): string =>
  // A picture that has not arrived yet leaves out its node.
  `${computeStructuralHash({ ...ctx, buildStep: null }, layer)}|${countNodes(letters)}`

function spriteOf({ texture, frame, rect }: Plate, { region }: UnitPlates): Sprite {
  const { x, y, resolution } = region
  const cut = new Rectangle(frame.x0, frame.y0, frame.x1 - frame.x0, frame.y1 - frame.y0)
  for (const side of ['x', 'y', 'width', 'height'] as const) cut[side] /= resolution
  const picture = new Texture({ source: texture.source, frame: cut })
  const place = { x: x + rect.x0 / resolution, y: y + rect.y0 / resolution }
  const sprite = new Sprite({ texture: picture, ...place })
  sprite.once('destroyed', () => picture.destroy())
  return sprite
}

export interface PlateMount {
  /** By piece, then by row; nothing where a piece has no ink. */
  units: (Sprite | undefined)[][]
  residuals: Sprite[]
}
export function createPlateSprites(plates: UnitPlates): PlateMount {
  const { rows } = plates
  const show = (plate: Plate | null | undefined) => (plate ? spriteOf(plate, plates) : undefined)
  return {
    units: (rows[0]?.plates ?? []).map((_plate, unit) => rows.map((row) => show(row.plates[unit]))),
    residuals: rows.flatMap(({ residual }) => show(residual) ?? []),
  }
}
