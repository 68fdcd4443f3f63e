import type { Fill, Stroke } from '../fills/fill.ts'
import { generateUuid } from '../model/ids.ts'
import type { Layer, ShapeRecord, TextRecord } from './layer.ts'

/** The look of a layer, without its content, its place and its size. */
export interface LayerStylePayload extends Partial<Pick<Layer, 'opacity' | 'effects' | 'edgeFeather'>> {
  shapeCornerRadius?: number | undefined
  text?: Partial<TextRecord> | undefined
  fills?: Fill[] | undefined
  strokes?: Stroke[] | undefined
  legacyShapeStroke?: Pick<ShapeRecord, 'stroke' | 'strokeWidth' | 'strokeEnabled'> | undefined
}

const textFields =
  'fontFamily fontFamilyRef fontSize fontWeight fontStyle letterSpacing lineHeight align textCase colorRef shadow'.split(
    ' ',
  )
const firstFilled = <Entry>(lists: (Entry[] | undefined)[]) => lists.find((list) => list?.length)

export function copyLayerStyle({
  opacity,
  effects,
  edgeFeather,
  shape,
  text,
  vector,
  group,
}: Layer): LayerStylePayload {
  const { stroke, strokeWidth, strokeEnabled, cornerRadius } = shape ?? ({} as Partial<ShapeRecord>)
  return structuredClone({
    opacity,
    effects,
    edgeFeather,
    shapeCornerRadius: cornerRadius,
    text:
      text && Object.fromEntries(textFields.flatMap((field) => (text[field] == null ? [] : [[field, text[field]]]))),
    fills: firstFilled([shape?.fills, text?.fills, vector?.fills]),
    strokes: firstFilled([shape?.strokes, text?.strokes, vector?.strokes, group?.strokes]),
    legacyShapeStroke:
      (stroke ?? strokeWidth ?? strokeEnabled) === undefined ? undefined : { stroke, strokeWidth, strokeEnabled },
  })
}

const set = <Values extends object>(values: Values) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value != null))
const anew = <Entry extends { id: string }>(entry: Entry): Entry => ({ ...entry, id: generateUuid() })

/** Only a text has a box behind its letters: on anything else such paint would cover the whole. */
const paintsOn =
  ({ text }: Layer) =>
  (entry: { scope?: string }) =>
    !!text || (entry.scope ?? 'glyph') === 'glyph'

/** What doesn't fit the target is left out; null when nothing does. */
export function pasteLayerStyle(target: Layer, payload: LayerStylePayload): Partial<Layer> | null {
  const { opacity, effects, edgeFeather, ...style } = structuredClone(payload)
  const fills = style.fills?.filter(paintsOn(target)).map(anew)
  const strokes = style.strokes
    ?.filter(paintsOn(target))
    .map((stroke) => ({ ...anew(stroke), paint: anew(stroke.paint) }))
  const paint = set({ fills: fills?.length ? fills : null, strokes })
  const changes = {
    shape: { ...paint, ...set({ cornerRadius: style.shapeCornerRadius }), ...style.legacyShapeStroke },
    // The size that the former letters were fitted to would overrule the new one.
    text: {
      ...paint,
      ...style.text,
      ...(style.text && { fittedFontSize: undefined, fontFamilyRef: style.text['fontFamilyRef'] }),
    },
    vector: paint,
    group: set({ strokes }),
  }
  const holder = (['shape', 'text', 'vector', 'group'] as const).find(
    (name) => target[name] && Object.keys(changes[name]).length,
  )
  const patch = {
    ...set({ opacity, effects, edgeFeather }),
    ...(holder && { [holder]: { ...target[holder], ...changes[holder] } }),
  }
  return Object.keys(patch).length ? patch : null
}
