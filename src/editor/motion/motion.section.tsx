import { lazy } from 'react'
import type { PropertySection } from '../properties/section.ts'

export default {
  key: 'motion',
  title: 'Motion',
  order: 80,
  servesSeveral: true,
  isFor: ({ type }) => type !== 'adjustment',
  Summary: lazy(() => import('./MotionSummary.tsx')),
  Section: lazy(() => import('./MotionSection.tsx')),
} satisfies PropertySection
