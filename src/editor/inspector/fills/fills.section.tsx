import { lazy } from 'react'
import { hasFillStack } from '../../properties/layerPaint.ts'
import type { PropertySection } from '../../properties/section.ts'

export default {
  key: 'fills-effects',
  title: 'Fills & Effects',
  order: 21,
  isOpenAtFirst: true,
  isFor: hasFillStack,
  Section: lazy(() => import('./FillStackPanel.tsx')),
} satisfies PropertySection
