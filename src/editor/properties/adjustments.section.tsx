import { lazy } from 'react'
import type { PropertySection } from './section.ts'

export default {
  key: 'adjustments',
  title: 'Adjustments',
  order: 60,
  isFor: ({ type }) => type !== 'adjustment',
  Section: lazy(() => import('./effects/AdjustmentsSection.tsx')),
} satisfies PropertySection
