import { lazy } from 'react'
import type { WidgetKind } from './surface.ts'

const shared = {
  View: lazy(async () => ({ default: (await import('./PrimitiveWidget.tsx')).PrimitiveWidget })),
  Fields: lazy(() => import('./PrimitiveFields.tsx')),
}
const fixed = (values: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, { type: 'static', value }]))

/** They can stand on every page. */
export const primitiveWidgets: readonly WidgetKind[] = [
  {
    ...shared,
    type: 'p:button',
    label: 'Button',
    description: 'Runs one action',
    defaultConfig: { primitiveType: 'button', properties: fixed({ text: 'Button', color: '#333333', fontSize: 18 }) },
  },
  {
    ...shared,
    type: 'p:text',
    flexHeight: false,
    label: 'Text',
    description: 'Words, a clock, a timer or another live value',
    defaultConfig: { primitiveType: 'text', properties: fixed({ text: 'Text', color: '#ffffff', fontSize: 40 }) },
  },
]
