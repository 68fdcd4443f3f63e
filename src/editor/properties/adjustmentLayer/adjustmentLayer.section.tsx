import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'adjustment-layer',
  title: 'Adjustment',
  order: 10,
  isOpenAtFirst: true,
  isFor: ({ adjustment }) => adjustment !== undefined,
  Section: lazy(() => import('./AdjustmentLayerSection.tsx')),
} satisfies PropertySection
