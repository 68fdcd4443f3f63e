import { lazy } from 'react'
import type { PropertySection } from './section.ts'

export default {
  key: 'effects',
  title: 'Effects',
  order: 70,
  isFor: ({ type }) => type === 'shape' || type === 'vector' || type === 'text',
  Section: lazy(() => import('./effects/EffectsSection.tsx')),
} satisfies PropertySection
