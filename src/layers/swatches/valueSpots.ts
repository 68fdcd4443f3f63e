import type { GradientFill, MediaSource, Stroke } from '../../fills/fill.ts'
import type { SwatchRef } from '../../fills/swatchRef.ts'
import type { Layer } from '../layer.ts'

/** The colours of a layer's `effects`; each has its reference in the field of its name with "Ref". */
export const effectColorFields = [
  'shadowColor',
  'innerShadowColor',
  'outerGlowColor',
  'innerGlowColor',
  'bevelHighlightColor',
  'bevelShadowColor',
  'colorOverlayColor',
] as const

/** A value and the link beside it. */
export interface Spot<Value> {
  value: Value | undefined
  ref: SwatchRef | undefined
}
export type ColorPlace = 'paint' | 'gap' | 'gradient-stop' | 'map-stop' | 'shape-fill' | 'stroke' | 'effect'
/** Each answers the spot's new content, or nothing to leave it alone. */
export interface SpotVisitor {
  color?(spot: Spot<string>, place: ColorPlace): Spot<string> | void
  gradient?(spot: Spot<GradientFill>): Spot<GradientFill> | void
  font?(spot: Spot<string>): Spot<string> | void
  picture?(spot: Spot<string>, place: 'paint' | 'record', holder: MediaSource & { name?: string }): Spot<string> | void
}

export const swatchIdOf = (ref: unknown): string | undefined => (ref as { swatchId?: string } | undefined)?.swatchId
/** Follows a brand or a role, so that the project's own swatches have no say in it. */
export const isBrandBound = (ref: SwatchRef | undefined): boolean =>
  Boolean(ref) && ('brandRole' in ref! || 'themeRole' in ref! || ref!.source === 'brand')

type Fields = Record<string, unknown>
type Change = (record: Fields) => Fields

const all =
  (...changes: Change[]): Change =>
  (record) =>
    changes.reduce((current, change) => change(current), record)
/** Changes the record, or each record of the list, that a field holds. */
const within =
  (name: string, change: Change): Change =>
  (record) => {
    const held = record[name]
    if (typeof held !== 'object' || !held) return record
    if (!Array.isArray(held)) {
      const next = change(held as Fields)
      return next === held ? record : { ...record, [name]: next }
    }
    const next = (held as Fields[]).map((entry) => (entry && typeof entry === 'object' ? change(entry) : entry))
    return next.some((entry, at) => entry !== held[at]) ? { ...record, [name]: next } : record
  }
const spot =
  <Value>(name: string, refName: string, visit: (spot: Spot<Value>, holder: Fields) => Spot<Value> | void): Change =>
  (record) => {
    if (!record[name] && !record[refName]) return record
    const next = visit(
      { value: record[name] as Value | undefined, ref: record[refName] as SwatchRef | undefined },
      record,
    )
    if (!next) return record
    const { [name]: _value, [refName]: _ref, ...others } = record
    return {
      ...others,
      ...(next.value !== undefined && { [name]: next.value }),
      ...(next.ref && { [refName]: next.ref }),
    }
  }

function layerChange(visitor: SpotVisitor): Change {
  const color = (place: ColorPlace, name = 'color', refName = `${name}Ref`) =>
    spot<string>(name, refName, (found) => visitor.color?.(found, place))
  const picture = (place: 'paint' | 'record') =>
    spot<string>('assetHash', 'assetRef', (found, holder) => visitor.picture?.(found, place, holder))
  const gradientMap = within('gradientMap', within('stops', color('map-stop')))
  const paints: Record<string, Change> = {
    color: color('paint'),
    repeat: all(within('repeat', color('gap', 'gapColor')), color('paint')),
    image: within('image', picture('paint')),
    gradient: all(
      spot<GradientFill>('gradient', 'gradientRef', (found) => visitor.gradient?.(found)),
      within('gradient', within('colorStops', color('gradient-stop'))),
    ),
    'gradient-map': gradientMap,
  }
  const paint: Change = (fill) =>
    Object.hasOwn(paints, fill.type as string) ? paints[fill.type as string]!(fill) : fill
  const fills = within('fills', paint)
  const strokes = within('strokes', within('paint' satisfies keyof Stroke, paint))
  const stroke = color('stroke', 'stroke', 'strokeColorRef')
  const outline = all(stroke, fills, strokes, within('imageFill', picture('record')))
  const ownPicture = within('image', picture('record'))
  return all(
    stroke,
    fills,
    (layer) => (layer.type === 'image' ? ownPicture(layer) : layer),
    within('shape', all(outline, color('shape-fill', 'fill'))),
    within(
      'text',
      all(
        fills,
        strokes,
        spot<string>('fontFamily', 'fontFamilyRef', (found) => visitor.font?.(found)),
      ),
    ),
    within('vector', outline),
    within('frame', strokes),
    within('group', strokes),
    within('masks', within('textureSource', picture('record'))),
    within('fx', gradientMap),
    within('data', within('filters', gradientMap)),
    within(
      'effects',
      all(stroke, ...effectColorFields.map((name) => color('effect', name)), within('shadows', color('effect'))),
    ),
  )
}

/**
 * The one walk over every place where a layer keeps a colour, gradient, font or picture that can follow a swatch.
 * Whatever holds no change stays the same object.
 */
export const mapValueSpots = (visitor: SpotVisitor) => layerChange(visitor) as unknown as (layer: Layer) => Layer
