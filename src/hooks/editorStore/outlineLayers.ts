import type { Fill, Stroke } from '../../fills/fill.ts'
import { createFill } from '../../fills/createFill.ts'
import { readPath } from '../../geometry/pathData.ts'
import { rebaseLayerBox } from '../../geometry/transform.ts'
import { nextZIndex } from '../../layers/factories.ts'
import type { Layer, VectorRecord } from '../../layers/layer.ts'
import { hasMemberLook, memberLook, withoutMemberLook } from '../../layers/shapeConversion.ts'
import type { OutlineRun, TextOutlines } from '../../renderer/text/outlines.ts'
import { glyphFills } from '../../renderer/text/textColors.ts'
import { getTextStrokes } from '../../renderer/text/textStrokes.ts'
import { generateUuid } from '../../model/ids.ts'
import { glyphPathToPathData, mapGlyphPath } from '../../text/glyphPath.ts'

const turning = ['rotation', 'scaleX', 'scaleY', 'skewX', 'skewY', 'flipX', 'flipY'] as const
const shared = [...turning, ...memberLook, 'visible', 'locked', 'parentId', 'effects', 'fx'] as const

/** Those of the fields that the layer has. */
export const pick = <Name extends keyof Layer>(layer: Layer, names: readonly Name[]): Pick<Layer, Name> =>
  Object.fromEntries(
    names.filter((name) => layer[name] !== undefined).map((name) => [name, layer[name]]),
  ) as unknown as Pick<Layer, Name>

/** A word with a colour of its own keeps that; the others keep the text's fills, but on a circle, which has one colour. */
function fillsOfRun(layer: Layer, { styled, color }: OutlineRun): Fill[] {
  const fills = styled || layer.text?.['path'] ? [] : glyphFills(layer.text?.fills)
  if (!fills.length) return [createFill('color', { color })]
  return fills.map(({ scope: _scope, adjust: _adjust, ...fill }) => fill)
}

/** The strokes around the letters; those around the text's box have no place on them. */
const letterStrokes = (layer: Layer): Stroke[] =>
  getTextStrokes(layer)
    .filter((stroke) => (stroke.scope ?? 'glyph') === 'glyph')
    .map(({ scope: _scope, adjust: _adjust, ...stroke }) => stroke as Stroke)

/** Masks, soft edges, bends and gradients are laid out over the text's box, and would follow another one. */
const needsItsBox = ({ masks, edgeFeather, distort, text }: Layer): boolean =>
  !!masks?.length || !!edgeFeather || !!distort || glyphFills(text?.fills).some((fill) => fill.type !== 'color')

/** A text as vector layers where its letters were, the resulting one first: a path, or a group with one for each colour. */
export function outlineLayers(layer: Layer, { runs, bounds }: TextOutlines, existing: readonly Layer[]): Layer[] {
  const box = { x: 0, y: 0, width: layer.width, height: layer.height }
  const { x, y, width, height } = needsItsBox(layer) ? box : bounds
  const place = rebaseLayerBox(layer, x, y, width, height)
  const moved = (pathData: string) =>
    x || y ? glyphPathToPathData(mapGlyphPath(readPath(pathData), (px, py) => [px - x, py - y])) : pathData
  const strokes = letterStrokes(layer)
  const stacking = layer.text?.strokeStacking
  const strokeFields = { strokes, ...(stacking && { strokeStacking: stacking }) }
  const vectorOf = (run: OutlineRun, own: Partial<VectorRecord>): VectorRecord => ({
    pathData: moved(run.pathData),
    originalBounds: { width, height },
    fillType: 'color',
    fill: run.color,
    fills: fillsOfRun(layer, run),
    fillRule: 'nonzero',
    ...own,
  })
  const common = { ...pick(layer, shared), ...place, name: layer.name, zIndex: nextZIndex(existing) } as Layer
  const id = generateUuid()
  const [only] = runs
  if (runs.length === 1) return [{ ...common, id, type: 'vector', vector: vectorOf(only!, strokeFields) }]
  // A group's strokes have no dashes, and would not fade and be masked with its members.
  const isOnGroup =
    strokes.length > 0 && !hasMemberLook(layer) && !strokes.some((stroke) => stroke.enabled && stroke.dash)
  const bare = withoutMemberLook(common)
  const group: Layer = { ...bare, id, type: 'group', ...(isOnGroup && { group: strokeFields }) }
  const children = runs.map(
    (run, index) =>
      ({
        ...pick(layer, [...turning, ...memberLook]),
        ...place,
        id: generateUuid(),
        type: 'vector',
        name: `${layer.name} — ${index + 1}`,
        visible: true,
        locked: false,
        parentId: id,
        zIndex: common.zIndex + 1 + index,
        vector: vectorOf(run, isOnGroup ? {} : strokeFields),
      }) as Layer,
  )
  return [group, ...children]
}
