import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'action',
  title: 'Action',
  order: 80,
  isFor: ({ type, action }) => type === 'shape' || action !== undefined,
  Section: lazy(() => import('./ActionSection.tsx')),
} satisfies PropertySection
