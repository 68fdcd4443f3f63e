import { createFill } from '../../fills/createFill.ts'
import type { Fill, FillScope, Stroke } from '../../fills/fill.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { generateUuid } from '../../model/ids.ts'
import type { DataBinding } from '../pour/pourItem.ts'
import { roleFamilyOf } from '../pour/roles.ts'
import type { ReflowRules } from '../pour/textFit.ts'
import { baseLayer, type LayerSpec } from './defaultLayers.ts'
import {
  colorOfToken,
  layoutTuning,
  themeStyleForRole,
  tokenRef,
  type ColorToken,
  type LayoutContext,
} from './style.ts'

/** The box that is drawn behind a text. */
export interface Plate {
  fillToken: ColorToken
  fillOpacity: number
  strokeToken: ColorToken
  strokeOpacity: number
  strokeWidth: number
  radius: number
  padX: number
  padY: number
  scope?: FillScope
  offsetX?: number
}
export type PlateOptions = Partial<Plate> & { padEm?: number; radiusEm?: number }
export const plateKinds = {
  pill: { scope: 'content', padEm: 0.026, radiusEm: 0.06, fillToken: 'accent', fillOpacity: 0.14 },
  surface: { padEm: 0.028 },
  chip: { scope: 'content', padEm: 0.022, fillOpacity: 0.06, strokeOpacity: 0.3 },
} satisfies Record<string, PlateOptions>

export function plateMetrics(unit: number, options: PlateOptions = {}): Plate {
  const { padEm = 0.018, radiusEm = layoutTuning.plateRadius, ...given } = options
  const padX = Math.round(unit * padEm)
  return {
    fillToken: 'text',
    fillOpacity: layoutTuning.plateFillOpacity,
    strokeToken: 'accent',
    strokeOpacity: layoutTuning.plateStrokeOpacity,
    strokeWidth: Math.max(2, Math.round(unit * layoutTuning.plateStroke)),
    radius: Math.round(unit * radiusEm),
    padX,
    padY: Math.round(0.75 * padX),
    ...given,
  }
}

export function tokenFill(context: LayoutContext, token: ColorToken, more: Partial<Fill> = {}): Fill {
  const colorRef = tokenRef(context, token)
  return createFill('color', { color: colorOfToken(context, token), ...(colorRef && { colorRef }), ...more })
}
export function platePaint(context: LayoutContext, plate: Plate): { fills: Fill[]; strokes: Stroke[] } {
  const { scope = 'box', padX, padY, offsetX = 0 } = plate
  const place = { scope, adjust: { padX, padY, offsetX } }
  const line = {
    id: generateUuid(),
    enabled: true,
    opacity: plate.strokeOpacity,
    width: plate.strokeWidth,
    offset: 0,
    dash: null,
  }
  return {
    fills: [tokenFill(context, plate.fillToken, { opacity: plate.fillOpacity, ...place })],
    strokes: [{ ...line, paint: tokenFill(context, plate.strokeToken), ...place }],
  }
}

export interface TextLayerSpec extends LayerSpec, Pick<Layer, 'parentId' | 'componentChildRole' | 'action' | 'states'> {
  roleId: string
  content: string
  fontSize: number
  fontWeight?: number | undefined
  fontStyle?: string | undefined
  /** That of the role when absent. */
  colorToken?: 'text' | 'accent'
  /** A colour of its own, which no theme changes. */
  lockColor?: string
  muted?: boolean | undefined
  reflow?: ReflowRules | undefined
  plate?: Plate | undefined
  tabular?: boolean | undefined
  align?: string
  lineHeight?: number
  /** In capitals with room between them, as labels are. */
  tracked?: boolean | undefined
  uppercase?: boolean | undefined
  dataBinding?: DataBinding | undefined
  /** Further fields of the text, such as `chordDisplay`, `templateSlot` and `lyricFlow`. */
  text?: Partial<TextRecord>
}
export const shrinkTo = (maxLines: number): ReflowRules => ({ maxLines, overflow: 'shrink' })
const defaultReflow = (role: string): ReflowRules =>
  roleFamilyOf(role) === 'body'
    ? { maxLines: 8, overflow: 'next-slide' }
    : shrinkTo(roleFamilyOf(role) === 'title' ? 3 : 2)

function glyphFill(context: LayoutContext, { roleId, colorToken, lockColor: lockedColor }: TextLayerSpec): Fill {
  if (lockedColor) return createFill('color', { color: lockedColor, scope: 'glyph' })
  return tokenFill(context, colorToken ?? themeStyleForRole(roleId).color, { scope: 'glyph' })
}

/** A text in the font and colour that the theme has for its role. On the stage it has no plate. */
export function createStyledTextLayer(context: LayoutContext, spec: TextLayerSpec): Layer {
  const { roleId, content, fontWeight = 400, fontStyle = 'normal', align = 'center', lineHeight = 1.2 } = spec
  const { parentId, componentChildRole, action, states, dataBinding } = spec
  const { font } = themeStyleForRole(roleId)
  const plate = context.family === 'stage' ? undefined : spec.plate
  const paint = plate && platePaint(context, plate)
  const text = {
    content,
    fontFamily: context.tokens?.[font] ?? context.style.fontFamily,
    fontFamilyRef: tokenRef(context, font),
    fontSize: Math.round(spec.fontSize),
    fontWeight,
    fontStyle,
    fills: [...(paint?.fills ?? []), glyphFill(context, spec)],
    strokes: paint?.strokes,
    backgroundCornerRadius: plate?.radius,
    align,
    verticalAlign: 'middle',
    lineHeight,
    letterSpacing: spec.tracked ? Math.round(spec.fontSize * layoutTuning.tracking) : 0,
    textCase: spec.uppercase || spec.tracked ? 'upper' : undefined,
    features: spec.tabular ? { tabularNums: true } : undefined,
    resize: 'fixed',
    textFit: 'scale-down',
    reflow: spec.reflow ?? defaultReflow(roleId),
    dataBinding,
    ...spec.text,
  }
  const own = {
    role: roleId,
    opacity: spec.muted ? layoutTuning.mutedOpacity : 1,
    parentId,
    componentChildRole,
    action,
    states,
    text,
  }
  // As it is stored: without what is absent, and sharing nothing with other layers.
  return JSON.parse(JSON.stringify({ ...baseLayer('text', spec), ...own })) as Layer
}
