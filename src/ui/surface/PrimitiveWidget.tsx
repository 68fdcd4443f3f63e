import type { CSSProperties } from 'react'
import type { WidgetConfig } from '../../hooks/home/layoutTree.ts'
import { useValueSource } from '../../services/providers/index.ts'
import { useWidgetVisibility } from './boundValues.ts'
import { asPrimitive, WidgetPrimitive, type PrimitiveConfig } from './primitives.tsx'

const drawnTypes = ['button', 'text']
const box: CSSProperties = { flex: 1, minHeight: 0, display: 'flex', borderRadius: 'var(--radius-lg)' }

const templateLayoutToStyle = ({ padding }: PrimitiveConfig['layout'] = {}): CSSProperties =>
  padding ? { padding } : {}

function templateStyleToCss({ backgroundColor, opacity, borderColor }: Record<string, unknown>): CSSProperties {
  return {
    ...(typeof backgroundColor === 'string' && { backgroundColor }),
    ...(typeof opacity === 'number' && { opacity }),
    ...(typeof borderColor === 'string' && { border: `2px solid ${borderColor}` }),
  }
}

/** A primitive in its box, whose colours may follow a provider too. */
export function PrimitiveWidget({ config }: { config: WidgetConfig }) {
  const primitive = asPrimitive(config)
  const { primitiveType, layout, style } = primitive
  const backgroundColor = useValueSource(style?.backgroundColor)
  const opacity = useValueSource(style?.opacity)
  const borderColor = useValueSource(style?.border?.color)
  if (!useWidgetVisibility(primitive) || !drawnTypes.includes(primitiveType)) return null
  const look = { ...templateLayoutToStyle(layout), ...templateStyleToCss({ backgroundColor, opacity, borderColor }) }
  const view = <WidgetPrimitive config={config} />
  return Object.keys(look).length ? <div style={{ ...box, ...look }}>{view}</div> : view
}
