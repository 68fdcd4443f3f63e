import { lazy } from 'react'
import type { PropertySection } from '../../properties/section.ts'

export default {
  key: 'text-warp',
  title: 'Warp',
  order: 70,
  isFor: ({ type, text }) => type === 'text' && !!text,
  Summary: ({ layer }) => (layer.text?.['warp'] ? 'on' : null),
  Section: lazy(async () => ({ default: (await import('./TextBendSection.tsx')).TextWarpSection })),
} satisfies PropertySection
