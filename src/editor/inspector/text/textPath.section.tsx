import { lazy } from 'react'
import type { PropertySection } from '../../properties/section.ts'

export default {
  key: 'text-path',
  title: 'Text on a Path',
  order: 71,
  isFor: ({ type, text }) => type === 'text' && !!text,
  Summary: ({ layer }) => (layer.text?.['path'] ? 'on' : null),
  Section: lazy(async () => ({ default: (await import('./TextBendSection.tsx')).TextPathSection })),
} satisfies PropertySection
