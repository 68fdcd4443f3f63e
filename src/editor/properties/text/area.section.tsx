import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'text-area',
  title: 'Area Type',
  order: 32,
  isFor: ({ type }) => type === 'text',
  Section: lazy(() => import('./AreaTypeSection.tsx')),
} satisfies PropertySection
