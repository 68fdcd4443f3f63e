import { lazy } from 'react'
import type { PropertySection } from '../../properties/section.ts'

export default {
  key: 'masks',
  title: 'Masks',
  order: 65,
  isFor: () => true,
  Summary: ({ layer }) => layer.masks?.length || null,
  Section: lazy(() => import('./MasksPanel.tsx')),
} satisfies PropertySection
