import type { Fill } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { componentPaints, paintFill, platePart, wordsPart, type Paint } from './parts.ts'
import { buttonLook, isVoteButton, voteAction } from './question.ts'

/** What the answer buttons of a question have in common. */
export interface OptionButtonStyle {
  fill: string
  strokeColor: string
  /** 0 for no border. */
  strokeWidth: number
  cornerRadius: number
  labelColor: string
  followTheme: boolean
}
const { button, heading } = componentPaints
const colorFillOf = (fills: readonly Fill[] = []) => fills.find(({ type }) => type === 'color')

export function readOptionButtonStyle(children: readonly Layer[]): OptionButtonStyle {
  const first = children.find(isVoteButton)
  const shape = first ? first.shape : buttonLook
  const fill = colorFillOf(first?.shape?.fills)
  return {
    fill: fill?.color ?? button.color,
    strokeColor: shape?.stroke ?? buttonLook.stroke,
    strokeWidth: shape?.strokeEnabled === false ? 0 : (shape?.strokeWidth ?? 0),
    cornerRadius: shape?.cornerRadius ?? buttonLook.cornerRadius,
    labelColor: colorFillOf(first?.text?.fills)?.color ?? heading.color,
    followTheme: !first || Boolean(fill?.colorRef),
  }
}

export function applyOptionButtonStyle(children: readonly Layer[], changes: Partial<OptionButtonStyle>): Layer[] {
  const style = { ...readOptionButtonStyle(children), ...changes }
  const { strokeColor: stroke, strokeWidth, cornerRadius } = style
  const paint = (color: string, { themeRole }: Paint) => ({ color, ...(style.followTheme && { themeRole }) })
  return children.map((child) => {
    if (!isVoteButton(child)) return child
    const border = { strokeEnabled: strokeWidth > 0, stroke, strokeWidth }
    const shape = {
      type: 'rect',
      ...child.shape,
      ...border,
      cornerRadius,
      fills: [paintFill(paint(style.fill, button))],
    }
    const fills = [paintFill(paint(style.labelColor, heading), { scope: 'glyph' })]
    return { ...child, shape, ...(child.text && { text: { ...child.text, fills } }) }
  })
}

/** Words to press, without a look of their own. */
export function buildVoteButton(label: string, choice: string, rect: Rect): Layer {
  const spec = { name: `Vote: ${label}`, ...rect }
  const look = { fontSize: 48, fontWeight: 700, align: 'center', lineHeight: 1, paint: heading }
  return {
    ...platePart(spec, [], 16, wordsPart({ ...spec, ...look, content: label }).text),
    intent: 'vote',
    constraints: { hMode: 'stretch', vMode: 'top' },
    action: voteAction(choice),
  }
}
