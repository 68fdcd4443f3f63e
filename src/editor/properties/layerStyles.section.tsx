import { lazy } from 'react'
import type { PropertySection } from './section.ts'

export default {
  key: 'layer-styles',
  title: 'Layer styles',
  order: 50,
  isFor: ({ type }) => type !== 'adjustment',
  Section: lazy(() => import('./effects/LayerStylesSection.tsx')),
} satisfies PropertySection
