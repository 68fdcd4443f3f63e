import { applyConstraintLayout } from '../../geometry/frameResize.ts'
import { unionOfRects } from '../../geometry/transform.ts'
import { coversCanvas, fitLayersToCanvas } from '../fitLayers.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { autoReflowLayers } from './autoReflow.ts'
import { applyLearnedAdjustments } from './learnedAdjustments.ts'
import { placeByRole, roleRuleOf } from './placeByRole.ts'
import { reflowBlocks } from './reflowBlocks.ts'
import { analyzeFormatChange, type Gravity, type ReflowOptions, type TurnedTextMode } from './reflowChoices.ts'
import { reflowIntoTemplate } from './reflowIntoTemplate.ts'
import { reflowTemplates } from './reflowTemplates.ts'
import { boxOnCanvas, coverWithUnit, inOrderOf, placeUnit, reflowUnitsOf, type ReflowUnit } from './reflowUnits.ts'
import { rescueTextForFormat } from './rescueText.ts'

const centre: Gravity = 'center'
/** Of the new canvas: how much of it texts may take, and where their middle stands. */
const textRoom = { width: 0.85, height: 0.8, middle: 0.45, margin: 0.05 }

/** Texts as one, smaller where they don't fit and never larger. */
export function fitTextGroup(units: readonly ReflowUnit[], to: Size, mode: TurnedTextMode = 'scale-to-fit'): Layer[] {
  if (!units.length) return []
  const box = unionOfRects(units.map((unit) => unit.box))
  const fits =
    box.width <= to.width * (1 - 2 * textRoom.margin) &&
    box.height <= to.height * (1 - 2 * textRoom.margin) &&
    box.x >= 0 &&
    box.y >= 0 &&
    box.x + box.width <= to.width &&
    box.y + box.height <= to.height
  if (fits) return units.flatMap(({ layers }) => structuredClone(layers))
  const room = { width: to.width * textRoom.width, height: to.height * textRoom.height }
  const scale = mode === 'scale-to-fit' ? Math.min(room.width / box.width, room.height / box.height, 1) : 1
  const [left, top] = [(to.width - box.width * scale) / 2, to.height * textRoom.middle - (box.height * scale) / 2]
  return units.flatMap((unit) => {
    const corner = {
      x: Math.round(left + (unit.box.x - box.x) * scale),
      y: Math.round(top + (unit.box.y - box.y) * scale),
    }
    const placed = placeUnit(unit, scale, corner)
    if (mode !== 'reflow' || unit.root.type !== 'text' || unit.box.width <= room.width) return placed
    // The same words in a narrower box need more lines.
    const height = Math.round((unit.box.height * unit.box.width) / room.width)
    return placed.map((text) => ({ ...text, x: (to.width - room.width) / 2, width: room.width, height }))
  })
}

/** Where a picture lies that is larger than its canvas. */
export function gravityOffset(picture: Size, canvas: Size, gravity: Gravity, offset = { x: 0, y: 0 }) {
  const [roomX, roomY] = [canvas.width - picture.width, canvas.height - picture.height]
  const x = gravity.includes('left') ? 0 : gravity.includes('right') ? roomX : roomX / 2
  const y = gravity.includes('top') ? 0 : gravity.includes('bottom') ? roomY : roomY / 2
  return { x: Math.round(x + offset.x), y: Math.round(y + offset.y) }
}

type Parts = Record<'backgrounds' | 'texts' | 'others', ReflowUnit[]>
function partsOf(layers: readonly Layer[], from: Size): Parts {
  const units = reflowUnitsOf(layers, from)
  const rest = units.filter(({ isBackground }) => !isBackground)
  return {
    backgrounds: units.filter(({ isBackground }) => isBackground),
    texts: rest.filter(({ hasText }) => hasText),
    others: rest.filter(({ hasText }) => !hasText),
  }
}

/** The canvas filled from edge to edge; texts stay whole. */
export function reflowByCrop(
  layers: readonly Layer[],
  from: Size,
  to: Size,
  { cropOptions, roleOverrides }: ReflowOptions,
): Layer[] {
  const { backgrounds, texts, others } = partsOf(layers, from)
  const scale = Math.max(to.width / from.width, to.height / from.height)
  const picture = { width: from.width * scale, height: from.height * scale }
  const shift = gravityOffset(picture, to, cropOptions?.gravity ?? centre, cropOptions?.offset)
  return [
    ...backgrounds.flatMap((unit) => coverWithUnit(unit, to)),
    ...others.flatMap((unit) => {
      const rule = roleRuleOf(unit.root, roleOverrides)
      if (!rule?.positioning.startsWith('anchor'))
        return placeUnit(unit, scale, { x: unit.box.x * scale + shift.x, y: unit.box.y * scale + shift.y })
      const box = placeByRole({ ...unit.root, ...unit.box }, from, to, rule)
      return placeUnit(unit, box.width / unit.box.width, box)
    }),
    ...fitTextGroup(texts, to),
  ]
}

/** The same design in another size, in the middle of the canvas. */
function reflowByScale(layers: readonly Layer[], from: Size, to: Size, { scaleOptions }: ReflowOptions): Layer[] {
  const scale = scaleOptions?.scaleFactor || Math.min(to.width / from.width, to.height / from.height)
  const left = (to.width - from.width * scale) / 2
  const top = (to.height - from.height * scale) / 2
  return reflowUnitsOf(layers, from).flatMap((unit) =>
    unit.isBackground
      ? coverWithUnit(unit, to)
      : placeUnit(unit, scale, { x: left + unit.box.x * scale, y: top + unit.box.y * scale }),
  )
}

/** About the middle of the canvas. What lies in a frame turns with it. */
function turnUnit(unit: ReflowUnit, from: Size, to: Size, direction: 1 | -1): Layer[] {
  const fit = Math.min(to.width / from.height, to.height / from.width)
  const cover = Math.max(to.width / from.height, to.height / from.width)
  const scale = unit.isBackground ? cover : fit
  const standing = new Map(unit.layers.map((layer) => [layer.id, layer]))
  const isCarried = ({ parentId }: Layer): boolean => {
    const parent = parentId ? standing.get(parentId) : undefined
    return parent !== undefined && (parent.type === 'frame' || isCarried(parent))
  }
  return placeUnit(unit, scale, unit.box).map((layer) => {
    const original = standing.get(layer.id)!
    if (isCarried(original)) return layer
    const { pivotOverride: _pivot, ...turned } = layer
    const box = boxOnCanvas(original)
    const dx = box.x + box.width / 2 - from.width / 2
    const dy = box.y + box.height / 2 - from.height / 2
    return {
      ...turned,
      x: to.width / 2 - direction * dy * scale - layer.width / 2,
      y: to.height / 2 + direction * dx * scale - layer.height / 2,
      rotation: (layer.rotation || 0) + direction * 90,
    }
  })
}
export function reflowByRotation(
  layers: readonly Layer[],
  from: Size,
  to: Size,
  { rotateOptions }: ReflowOptions,
): Layer[] {
  const { direction = 'ccw', rotateNonText = true, textMode } = rotateOptions ?? {}
  const { backgrounds, texts, others } = partsOf(layers, from)
  const artwork = [...backgrounds, ...others]
  const placed = rotateNonText
    ? artwork.flatMap((unit) => turnUnit(unit, from, to, direction === 'cw' ? 1 : -1))
    : reflowBlocks(
        artwork.flatMap((unit) => unit.layers),
        from,
        to,
      )
  return [...placed, ...fitTextGroup(texts, to, textMode)]
}

/** Everything but the texts follows the canvas in both directions. */
export function reflowByStretch(layers: readonly Layer[], from: Size, to: Size): Layer[] {
  const { backgrounds, texts, others } = partsOf(layers, from)
  const stretched = applyConstraintLayout(
    others.flatMap((unit) => unit.layers),
    from,
    to,
    () => ({ hMode: 'scale', vMode: 'scale' }),
  )
  return inOrderOf(layers, [
    ...backgrounds.flatMap((unit) => coverWithUnit(unit, to)),
    ...stretched,
    ...fitTextGroup(texts, to),
  ])
}

/** The blocks with their texts wrapped anew. What is the slide's only text also takes the usual column, and may grow. */
function reflowWithText(layers: readonly Layer[], from: Size, to: Size): Layer[] {
  const placed = reflowBlocks(layers, from, to, { rewraps: true })
  const [only, ...others] = placed.filter((layer) => !coversCanvas(layer, to))
  // Among others it would leave its rule behind, or run into them.
  if (!only?.text || others.length || only.rotation) return placed
  const size = layers.find(({ id }) => id === only.id)!.text!.fontSize
  const learned = only.templateProvenance ? applyLearnedAdjustments([only], from, to).layers[0]! : only
  const isWider = learned.width > only.width
  return placed.with(
    placed.indexOf(only),
    rescueTextForFormat(isWider ? { ...only, x: learned.x, width: learned.width } : only, to, size),
  )
}

const ways = { reflow: reflowWithText, scale: reflowByScale, rotate: reflowByRotation, crop: reflowByCrop }

/** A design for another canvas, in the way that was chosen; without one, as it is, with its blocks kept at their edges. */
export function reflowLayers(layers: readonly Layer[], from: Size, to: Size, options?: ReflowOptions): Layer[] {
  if (!options)
    return (analyzeFormatChange(from, to).isSameRatio ? fitLayersToCanvas : autoReflowLayers)(layers, from, to)
  if (options.type !== 'template') return inOrderOf(layers, ways[options.type](layers, from, to, options))
  const id = options.templateOptions?.templateId ?? ''
  const template = reflowTemplates.find((one) => one.id === id)
  if (template) return reflowIntoTemplate(layers, from, to, template)
  console.warn(`[reflowService] Template '${id}' not found, falling back to crop`)
  return reflowLayers(layers, from, to, { type: 'crop' })
}
